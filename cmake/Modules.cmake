include(GoogleTest)

add_custom_target(fuzzers)

# In a unity build, the sources that a target has in one folder are compiled as one unit. They include nearly the same
# headers, and reading those is most of the compiler's work.
function(compile_by_folder)
  foreach(source IN LISTS ARGN)
    cmake_path(GET source PARENT_PATH folder)
    cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${PROJECT_SOURCE_DIR})
    string(MAKE_C_IDENTIFIER ${folder} group)
    set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
  endforeach()
endfunction()

# add_module(<name> [SHARED] [LINK <libraries of its headers>...] [PRIVATE <libraries of its sources>...]
#            [TEST <further libraries of its tests>...])
#
# Makes one library of all sources below the current folder but main.cpp. The X_test.cpp files of each folder become one
# test program (PeerFabric/Bytes/ gives PeerFabric_Bytes_test), each X_fuzzer.cpp a program of its own.
function(add_module name)
  cmake_parse_arguments(ARG "SHARED" "" "LINK;PRIVATE;TEST" ${ARGN})
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp)
  set(tests ${sources})
  set(fuzzers ${sources})
  compile_by_folder(${sources})
  list(FILTER sources EXCLUDE REGEX "(_test|_fuzzer|/main)\\.cpp$")
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER fuzzers INCLUDE REGEX "_fuzzer\\.cpp$")

  if(ARG_SHARED OR SANITIZE) # With a copy of each module in each test program, a sanitized build would take 18 GB.
    add_library(${name} SHARED ${sources})
    install_library(${name})
  else()
    add_library(${name} STATIC ${sources})
  endif()
  set_target_properties(${name} PROPERTIES UNITY_BUILD_MODE GROUP)
  target_include_directories(${name} PUBLIC $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}>)
  target_compile_features(${name} PUBLIC cxx_std_20)
  target_link_libraries(${name} PUBLIC ${ARG_LINK} PRIVATE ${ARG_PRIVATE})

  foreach(test IN LISTS tests)
    add_test_source(${test} ${name} ${ARG_TEST})
  endforeach()
  foreach(fuzzer IN LISTS fuzzers)
    add_fuzzer(${fuzzer} ${name} ${ARG_TEST})
  endforeach()
endfunction()

function(add_test_source source)
  cmake_path(GET source PARENT_PATH folder)
  cmake_path(RELATIVE_PATH folder BASE_DIRECTORY ${PROJECT_SOURCE_DIR})
  string(REPLACE "/" "_" program ${folder}_test)
  if(NOT TARGET ${program})
    add_executable(${program})
    set_target_properties(${program} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/tests
                                                UNITY_BUILD_MODE GROUP)
    target_link_libraries(${program} PRIVATE ${ARGN} GTest::gmock GTest::gtest_main)
    gtest_discover_tests(${program} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 300 NO_PRETTY_VALUES
                         PROPERTIES TIMEOUT 1500)
  endif()
  target_sources(${program} PRIVATE ${source})
endfunction()

# Without libFuzzer, each fuzz target is a test that gives it its first inputs only.
add_library(first_inputs OBJECT EXCLUDE_FROM_ALL testing/FirstInputs.cpp)
target_include_directories(first_inputs PRIVATE ${PROJECT_SOURCE_DIR})

function(add_fuzzer source)
  cmake_path(GET source STEM program)
  add_executable(${program} ${source})
  target_link_libraries(${program} PRIVATE ${ARGN})
  add_dependencies(fuzzers ${program})
  if(FUZZ)
    target_link_options(${program} PRIVATE -fsanitize=fuzzer)
  else()
    target_link_libraries(${program} PRIVATE first_inputs)
    cmake_path(REPLACE_EXTENSION source seeds OUTPUT_VARIABLE seeds)
    add_test(NAME ${program} COMMAND ${program} ${seeds})
  endif()
endfunction()
