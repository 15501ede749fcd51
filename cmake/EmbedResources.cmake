# Writes the files under ROOT as one table of C++ literals, sorted by path, into OUTPUT.
file(GLOB_RECURSE paths RELATIVE ${ROOT} ${ROOT}/*)
list(SORT paths)
set(rows "")
foreach(path IN LISTS paths)
  file(READ ${ROOT}/${path} bytes HEX)
  string(REGEX REPLACE "(..)" "\\\\x\\1" bytes "${bytes}")
  string(APPEND rows "    {\"${path}\", \"${bytes}\"sv},\n")
endforeach()
file(WRITE ${OUTPUT} "#include \"portable/runtime/resources.h\"
using namespace std::string_view_literals;
std::span<const ResourceFile> oResourceFiles() {
  static constexpr ResourceFile kFiles[] = {
${rows}  };
  return kFiles;
}
")
