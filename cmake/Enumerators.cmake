# The names in a header's enumeration and their values, as rows of a table.
function(list_enumerators table header scope)
  set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${header})
  file(READ ${CMAKE_SOURCE_DIR}/${header} text)
  string(REGEX MATCHALL "\n  [A-Z][A-Za-z0-9]* =" names "${text}")
  list(TRANSFORM names REPLACE "\n  (.*) =" "{int(${scope}::\\1), \"\\1\"},\n")
  string(CONCAT rows ${names})
  file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/names/${table} CONTENT "${rows}")
endfunction()
