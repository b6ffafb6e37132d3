# Precompiled headers that leave the compiler cache its hits.
#
# A precompiled header holds the paths of its own work tree, so no two are alike. The cache therefore takes the file
# NAME.pch.sum for it, which is the hash of the header's preprocessed text.

# Makes NAME.pch from cmake/precompiled/NAME.h, once the targets that it NEEDS are there.
function(add_precompiled_header name)
  cmake_parse_arguments(PARSE_ARGV 1 HEADER "" "" "NEEDS;OPTIONS")
  if(NOT WITH_TASKS)
    return()
  endif()
  string(TOUPPER ${CMAKE_BUILD_TYPE} type)
  separate_arguments(options UNIX_COMMAND "${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${type}}")
  get_directory_property(common COMPILE_OPTIONS)
  set(compile ${CMAKE_CXX_COMPILER} -std=c++20 ${options} ${common} ${HEADER_OPTIONS} -I${CMAKE_SOURCE_DIR}/src
              -I${CMAKE_BINARY_DIR}/generated -x c++-header ${CMAKE_SOURCE_DIR}/cmake/precompiled/${name}.h)
  set(output ${CMAKE_BINARY_DIR}/${name}.pch)
  add_custom_command(
    OUTPUT ${output}
    COMMAND ${compile} -fpch-instantiate-templates -Xclang -fno-pch-timestamp -MD -MF ${output}.d -o ${output}
    COMMAND ${compile} -E -dD | sed "s|${CMAKE_SOURCE_DIR}||g" | sha256sum > ${output}.sum
    DEPENDS ${CMAKE_SOURCE_DIR}/cmake/precompiled/${name}.h ${HEADER_NEEDS}
    DEPFILE ${output}.d
    COMMENT "Precompiling ${name}.h"
    VERBATIM)
  add_custom_target(precompiled_${name} DEPENDS ${output})
endfunction()

# Compiles the target with NAME.pch, except for files that have options of their own: clang may refuse it there.
function(use_precompiled_header target name)
  if(NOT WITH_TASKS)
    return()
  endif()
  set(header ${CMAKE_BINARY_DIR}/${name}.pch)
  add_dependencies(${target} precompiled_${name})
  # Before it compiles a file the compiler cache preprocesses it, and then the header's text is read, not NAME.pch.
  target_include_directories(${target} PRIVATE ${CMAKE_BINARY_DIR}/generated)
  get_target_property(sources ${target} SOURCES)
  foreach(source ${sources})
    get_source_file_property(options ${source} COMPILE_OPTIONS)
    if(NOT options)
      set_property(SOURCE ${source} PROPERTY COMPILE_OPTIONS -Xclang -include-pch -Xclang ${header})
      set_property(SOURCE ${source} APPEND PROPERTY OBJECT_DEPENDS ${header})
    endif()
  endforeach()
endfunction()
