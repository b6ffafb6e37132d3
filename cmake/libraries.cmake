# library(NEEDS a/b c [TESTS_NEED d/e] LINKS fmt::fmt [SOURCES generated.cpp] [TASKS] [OPTIMISED] [DISPLAY])
#
# Declares the library of the folder that it is called from: every .cpp below it, except tests, benchmarks and folders
# that declare something themselves. NEEDS names the libraries whose headers it may include, or whole top folders of
# lower floors; TESTS_NEED names what its tests use besides, of any floor. LINKS names installed libraries; SOURCES names
# files that the build generates. TASKS marks a library that holds coroutines. OPTIMISED libraries are optimised in the
# quick build too.
#
# Files that end in _test.cpp and _bench.cpp stand beside what they check and become one program a top folder:
# platform_test, platform_bench, framework_test, ... In battle/ and features/ each second-level folder has its own:
# battle_views_test. Each file that ends in _fuzz.cpp becomes a program of its own in the build with sanitizers; there it
# runs for a moment as a test, and by itself for as long as one likes.
#
# DISPLAY marks a library whose tests draw with the graphics card. They are programs of their own, platform_picture_test
# for platform/picture, and need an X display. Drivers keep memory, so no leaks are sought there.
include(layers)
include(precompiled)
read_libraries()

# Has `count` files of the target compiled as one: most of the time goes into headers. So names in unnamed namespaces
# must differ within a library and within a test program, but for `s_log`. A file with options of its own is left out
# without a word.
function(join_sources target count)
  if(JOIN_SOURCES)
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_BATCH_SIZE ${count}
                          UNITY_BUILD_UNIQUE_ID LOG_OF_FILE
                          UNITY_BUILD_CODE_BEFORE_INCLUDE "#undef s_log\n#define s_log LOG_OF_FILE")
  endif()
endfunction()

# Tests run in the order in which their files are linked, and joined files are linked from the last to the first. So
# this puts the last `count` of them first, then those before.
function(keep_order_when_joined files count)
  set(rest ${${files}})
  set(ordered)
  while(JOIN_SOURCES AND rest)
    list(LENGTH rest length)
    math(EXPR begin "${length} - ${count}")
    if(begin LESS 0)
      set(begin 0)
    endif()
    list(SUBLIST rest ${begin} -1 last)
    list(SUBLIST rest 0 ${begin} rest)
    list(APPEND ordered ${last})
  endwhile()
  set(${files} ${ordered} ${rest} PARENT_SCOPE)
endfunction()

# Sets `result` to the targets of the libraries that the names stand for.
function(targets_of result)
  expand_needs(needs ${ARGN})
  list(TRANSFORM needs REPLACE "/" "_")
  set(${result} ${needs} PARENT_SCOPE)
endfunction()

function(library)
  cmake_parse_arguments(PARSE_ARGV 0 LIB "TASKS;OPTIMISED;DISPLAY" "" "NEEDS;TESTS_NEED;LINKS;SOURCES")
  if(LIB_TASKS AND NOT WITH_TASKS)
    return()
  endif()
  file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR}/src ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "_" target ${folder})
  string(REGEX MATCH "^((battle|features)/)?[^/]+" top ${folder})
  string(REPLACE "/" "_" top ${top})
  if(LIB_DISPLAY)
    set(top ${target})
    set_property(GLOBAL PROPERTY ${top}_ENVIRONMENT ASAN_OPTIONS=detect_leaks=0)
  endif()

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  file(GLOB_RECURSE inner CONFIGURE_DEPENDS */CMakeLists.txt)
  foreach(declaration ${inner})
    get_filename_component(declaration ${declaration} DIRECTORY)
    list(FILTER sources EXCLUDE REGEX "^${declaration}/")
  endforeach()
  set(tests ${sources})
  set(benchmarks ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER benchmarks INCLUDE REGEX "_bench\\.cpp$")
  set(fuzzers ${sources})
  list(FILTER fuzzers INCLUDE REGEX "_fuzz\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "_(test|bench|fuzz|main)\\.cpp$")
  list(APPEND sources ${LIB_SOURCES})

  if(sources)
    add_library(${target} STATIC ${sources})
    set(scope PUBLIC)
  else()
    add_library(${target} INTERFACE)
    set(scope INTERFACE)
  endif()
  join_sources(${target} 10)
  target_include_directories(${target} ${scope} ${CMAKE_SOURCE_DIR}/src)
  target_link_libraries(${target} ${scope} ${LIB_LINKS})
  targets_of(needs ${LIB_NEEDS})
  target_link_libraries(${target} ${scope} ${needs})
  if(LIB_OPTIMISED AND sources)
    target_compile_options(${target} PRIVATE $<$<CONFIG:Quick>:-O2>)
  endif()

  floor_of(${folder} floor)
  floor_of(meta first_precompiled)
  if(LIB_TASKS AND floor GREATER_EQUAL first_precompiled)
    set_property(GLOBAL PROPERTY ${top}_HAS_PRECOMPILED_TESTS ON)
    # Clang refuses a header that was precompiled with other options.
    if(sources AND NOT LIB_OPTIMISED AND NOT (SANITIZE AND fuzzers))
      use_precompiled_header(${target} client)
    endif()
  endif()

  targets_of(test_needs ${LIB_TESTS_NEED})
  set_property(GLOBAL APPEND PROPERTY TOP_FOLDERS ${top})
  set_property(GLOBAL APPEND PROPERTY ${top}_LIBRARIES ${target} ${test_needs})
  set_property(GLOBAL APPEND PROPERTY ${top}_TESTS ${tests})
  set_property(GLOBAL APPEND PROPERTY ${top}_BENCHMARKS ${benchmarks})
  if(SANITIZE AND fuzzers)
    target_compile_options(${target} PRIVATE -fsanitize=fuzzer-no-link)
    foreach(fuzzer ${fuzzers})
      get_filename_component(name ${fuzzer} NAME_WE)
      add_executable(${name} ${fuzzer})
      target_link_libraries(${name} PRIVATE ${target})
      target_link_options(${name} PRIVATE -fsanitize=fuzzer)
      add_test(NAME ${name} COMMAND ${name} -runs=20000 -seed=1 -verbosity=0)
    endforeach()
  endif()
endfunction()

# Programs that play whole battles or journeys run in shards side by side: client.0, client.1, ...
function(add_test_shards top)
  set(shards 0)
  set(filter)
  if(SANITIZE AND top STREQUAL client)
    set(filter "--gtest_filter=Newcomer.*Desktop")  # All journeys would take too long there, and one sees a lot.
  elseif(top STREQUAL client)
    set(shards 0 1 2 3 4 5 6 7 8 9 10 11)
  elseif(top MATCHES "^(battle_(hud|input|launch|views)|features_(friends|game_over|team_hub)|tools.*)$")
    set(shards 0 1 2 3 4 5)
  endif()
  list(LENGTH shards count)
  set(cost ${count})  # The longest come first.
  if(top MATCHES "^(net|features_(custom_match|login|settings))$")
    set(cost 100)  # They wait more than they work, and would be alone in the end.
  endif()
  get_property(environment GLOBAL PROPERTY ${top}_ENVIRONMENT)
  foreach(shard ${shards})
    add_test(NAME ${top}.${shard} COMMAND ${top}_test --gtest_brief=1 ${filter})
    set_tests_properties(${top}.${shard} PROPERTIES TIMEOUT 1500 COST ${cost}
                         ENVIRONMENT "GTEST_TOTAL_SHARDS=${count};GTEST_SHARD_INDEX=${shard};${environment}")
  endforeach()
endfunction()

# Called once, after all libraries: the test and benchmark program of each top folder.
function(add_test_programs)
  find_package(GTest REQUIRED)
  find_package(benchmark REQUIRED)
  get_property(tops GLOBAL PROPERTY TOP_FOLDERS)
  list(REMOVE_DUPLICATES tops)
  add_custom_target(benchmarks)
  foreach(top ${tops})
    get_property(libraries GLOBAL PROPERTY ${top}_LIBRARIES)
    get_property(tests GLOBAL PROPERTY ${top}_TESTS)
    get_property(benchmarks GLOBAL PROPERTY ${top}_BENCHMARKS)
    if(tests)
      keep_order_when_joined(tests 5)
      add_executable(${top}_test ${tests})
      join_sources(${top}_test 5)
      target_link_libraries(${top}_test PRIVATE ${libraries} GTest::gmock_main)
      target_compile_options(${top}_test PRIVATE -O0)
      get_property(is_precompiled GLOBAL PROPERTY ${top}_HAS_PRECOMPILED_TESTS)
      if(is_precompiled)
        use_precompiled_header(${top}_test tests)
      endif()
      if(SANITIZE AND top MATCHES "^tools")  # Its whole battles would take too long there.
        set_target_properties(${top}_test PROPERTIES EXCLUDE_FROM_ALL ON)
      else()
        add_test_shards(${top})
      endif()
    endif()
    if(benchmarks)
      add_executable(${top}_bench EXCLUDE_FROM_ALL ${benchmarks})
      add_dependencies(benchmarks ${top}_bench)
      target_link_libraries(${top}_bench PRIVATE ${libraries} benchmark::benchmark_main)
    endif()
  endforeach()
endfunction()
