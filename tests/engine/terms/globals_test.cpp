// A global that a command leaves changed can alter the next result, or a recompute. So each one in
// the engine and the commands is a Transient, a PerComputation, or is listed here with its excuse.
#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <regex>
#include <set>
#include <string>
#include <utility>

namespace {

// clang-format off
const std::set<std::string> kHarmlessGlobals = {
    // They describe the current notebook.
    "gCurrentNotebookRoot", "gDeclarationsChanged", "gDefaultEngineOptions", "gEngineHost",
    "gEngineOptions", "gNameContextTheory", "gNamesDirty",
    // Only a scope object changes them, inside one computation.
    "gAllowDefaultIncrement", "gDeclarationCheckOn", "gEvalLocals", "gEvalMode", "gExpandAllLevels",
    "gExpandStepCount", "gFullResolution", "gGrounds", "gIntegrationLevel",
    "gMainVariable", "gMemoSession", "gOldPrecedence", "gReplayingDerivation", "gResolvingQuietly",
    "gRoundingProbe", "gShaker", "gShapeProbe", "gTermInEvaluation", "gValuelessParts",
    "gValueStack",
    // Written before they are read, or no part of a result.
    "gCells", "gErrorTerm", "gKeptErrorTerm", "gLastShownMessage",
    "gLiveHandles", "gHandleCeiling", "gLiveBytes", "gPeakBytes", "gSpareChunks",
    "gChunksWithRoom", "gSettled", "gFollowers", "gWorkingStatementChanges",
    // Meant to last: the random numbers, and "Don't Ask Again", whose answers each step records.
    "gRandomSeed", "gCubicAnswer", "gExpandAnswer", "gPartialFractionAnswer", "gQuarticAnswer",
    // The developers' test mode, which lasts too.
    "gPlaceholderDropArmed",
};
// clang-format on

// The name of the changeable global that the declaration defines without a safeguard; else empty.
std::string UnguardedGlobal(std::string declaration) {
  static const std::regex templateArguments("<[^<>]*>");
  static const std::regex definition(R"(^[^(=]*[ *&](g[A-Z]\w*) *[;=[{])");
  static const std::regex guarded(
      R"(\b(constexpr|extern|Transient|PerComputation)\b|\bconst\b[^*(=]*\bg[A-Z])");
  for (std::string whole; whole != declaration;) {
    whole = declaration;
    declaration = std::regex_replace(whole, templateArguments, "");
  }
  std::smatch found;
  if (!std::regex_search(declaration, found, definition)) return {};
  return std::regex_search(declaration, guarded) ? "" : found.str(1);
}

// The names of all such globals of a file. A declaration begins at the left edge.
std::set<std::string> UnguardedGlobals(const std::filesystem::path& file) {
  std::set<std::string> names;
  std::ifstream source(file);
  std::string declaration;
  for (std::string line; std::getline(source, line);) {
    if (declaration.empty() && (line.empty() || !std::isalpha(line[0]))) continue;
    declaration += line.substr(0, line.find("//")) + ' ';
    if (declaration.find_first_of(";{") == std::string::npos) continue;
    names.insert(UnguardedGlobal(std::exchange(declaration, {})));
  }
  names.erase("");
  return names;
}

TEST(Globals, NoneOutlivesItsCommandUnawares) {
  namespace fs = std::filesystem;
  std::set<std::string> gone = kHarmlessGlobals;
  for (const char* room : {"engine", "commands"}) {
    for (const fs::path& file :
         fs::recursive_directory_iterator(fs::path(TESTS_FOLDER "/..") / room)) {
      if (!fs::is_regular_file(file)) continue;
      for (const std::string& name : UnguardedGlobals(file)) {
        gone.erase(name);
        EXPECT_TRUE(kHarmlessGlobals.contains(name))
            << file << ": pass " << name << " as an argument, or make it a Transient";
      }
    }
  }
  for (const std::string& name : gone) ADD_FAILURE() << "no such global any more: " << name;
}

}  // namespace
