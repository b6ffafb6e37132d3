# The floors of src/, and what each library says that it needs. Both the build and the test "layers" read this.

# A library may need only libraries of its own floor or of a lower one.
set(FLOORS
    "platform"
    "simulation framework"
    "protomodel"
    "net"
    "meta"
    "telemetry services"
    "ui"
    "battle"
    "features"
    "tutorial"
    "startup"
    "client backend tools")

get_filename_component(SOURCE_ROOT ${CMAKE_CURRENT_LIST_DIR}/../src ABSOLUTE)

# Sets `result` to the floor of a path below src/, counted from 1, or to 0 when its top folder has no floor.
function(floor_of path result)
  string(REGEX MATCH "^[^/]+" top ${path})
  set(${result} 0 PARENT_SCOPE)
  set(number 0)
  foreach(floor ${FLOORS})
    math(EXPR number "${number} + 1")
    if(" ${floor} " MATCHES " ${top} ")
      set(${result} ${number} PARENT_SCOPE)
    endif()
  endforeach()
endfunction()

# Sets LIBRARIES to the folders that declare a library, and DECLARATION_<folder> to the arguments of each.
macro(read_libraries)
  file(GLOB_RECURSE declarations RELATIVE ${SOURCE_ROOT} ${SOURCE_ROOT}/*/CMakeLists.txt)
  set(LIBRARIES)
  foreach(declaration ${declarations})
    get_filename_component(folder ${declaration} DIRECTORY)
    file(READ ${SOURCE_ROOT}/${declaration} text)
    string(REGEX REPLACE "#[^\n]*" "" text "\n${text}")
    if(text MATCHES "\nlibrary\\(([^)]*)\\)")
      list(APPEND LIBRARIES ${folder})
      string(REGEX MATCHALL "[^ \n]+" DECLARATION_${folder} "${CMAKE_MATCH_1}")
    endif()
  endforeach()
endmacro()

# Sets `result` to the libraries that the names stand for. A top folder that is no library itself stands for all of its
# libraries, except those for tests and those that need a display.
function(expand_needs result)
  set(needs)
  foreach(name ${ARGN})
    if(name IN_LIST LIBRARIES OR name MATCHES "/")
      list(APPEND needs ${name})
      continue()
    endif()
    foreach(library ${LIBRARIES})
      if(library MATCHES "^${name}/" AND NOT library MATCHES "/testing" AND NOT DISPLAY IN_LIST DECLARATION_${library})
        list(APPEND needs ${library})
      endif()
    endforeach()
  endforeach()
  set(${result} ${needs} PARENT_SCOPE)
endfunction()
