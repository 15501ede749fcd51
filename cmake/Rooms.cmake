# Lets a target, and all that link it, include the headers of one folder and of no other: the
# include path holds nothing but a link to that folder.
function(expose_folder target folder)
  set(root ${CMAKE_BINARY_DIR}/rooms/${target})
  get_filename_component(parent ${root}/${folder} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/${folder} ${root}/${folder} SYMBOLIC)
  target_include_directories(${target} PUBLIC ${root})
endfunction()

# A library of all sources under a folder, which sees only the rooms that it uses.
function(add_room target folder)
  cmake_parse_arguments(ROOM "" "" USES ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
  list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
  add_library(${target} STATIC ${sources})
  set_target_properties(${target} PROPERTIES LINKER_LANGUAGE CXX)
  if(NOT sources)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/empty.cpp CONTENT "")
    target_sources(${target} PRIVATE ${CMAKE_BINARY_DIR}/empty.cpp)
  endif()
  target_link_libraries(${target} PUBLIC ${ROOM_USES})
  expose_folder(${target} ${folder})
endfunction()

# Compiles every file under a folder into the target, to be found by its path in that folder.
function(embed_resources target folder)
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*)
  set(listing ${CMAKE_BINARY_DIR}/resource_files.txt)
  set(output ${CMAKE_BINARY_DIR}/resource_files.cpp)
  file(CONFIGURE OUTPUT ${listing} CONTENT "${files}")
  add_custom_command(
    OUTPUT ${output}
    COMMAND ${CMAKE_COMMAND} -DROOT=${CMAKE_SOURCE_DIR}/${folder} -DOUTPUT=${output}
            -P ${CMAKE_SOURCE_DIR}/cmake/EmbedResources.cmake
    DEPENDS ${files} ${listing} ${CMAKE_SOURCE_DIR}/cmake/EmbedResources.cmake
    COMMENT "Embedding resources")
  target_sources(${target} PRIVATE ${output})
endfunction()
