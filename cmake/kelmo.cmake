# kelmo_library(kit_runtime LINKS Qt5::Core [PRIVATE ZLIB::ZLIB])
# One library from all sources of this folder. LINKS are the arrows of the architecture: the test
# "floors" fails where a source includes what they don't reach. RECURSE takes the folders below it as well, but for EXCLUDE. SHARED is
# for what has to exist once for the program and its plug-ins.
function(kelmo_library name)
  cmake_parse_arguments(ARG "RECURSE;SHARED" "EXCLUDE" "LINKS;PRIVATE" ${ARGN})
  if(ARG_RECURSE)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  else()
    file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  endif()
  if(ARG_EXCLUDE)
    list(FILTER sources EXCLUDE REGEX "/${ARG_EXCLUDE}/")
  endif()
  if(ARG_SHARED)
    add_library(${name} SHARED ${sources})
  else()
    add_library(${name} STATIC ${sources})
  endif()
  # Headers are included by their path from the root of the tree: "kit/runtime/OdError.h".
  target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} PUBLIC ${ARG_LINKS} PRIVATE ${ARG_PRIVATE})
endfunction()

# kelmo_test(kit/runtime LINKS kit_runtime): one test program from all sources of tests/kit/runtime.
function(kelmo_test folder)
  cmake_parse_arguments(ARG "" "" "LINKS" ${ARGN})
  string(REPLACE "/" "_" name test_${folder})
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${folder}/*.cpp)
  if(NOT sources)
    return()
  endif()
  add_executable(${name} ${sources})
  target_compile_options(${name} PRIVATE -O0)  # half the time to build, and the libraries stay fast
  target_link_libraries(${name} PRIVATE ${ARG_LINKS} test_support GTest::gmock GTest::gtest)
  gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
                       PROPERTIES TIMEOUT 300)
endfunction()
