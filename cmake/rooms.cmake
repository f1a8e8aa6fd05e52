# zel_room(NAME [KERNELS] USES lower rooms...): a static library zel_NAME from src/NAME, and NAME_tests from tests/NAME,
# linked with the room and with what it uses, nothing above. KERNELS: rooms whose loops run over pixels are optimised in
# every build type; without these options common loops run 8 to 10 times slower.
# Without the two about floating point, limits such as x < 1 ? x : 1 keep a loop from using vectors.
set(ZEL_KERNEL_OPTIONS -O3 -fno-math-errno -fno-trapping-math)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
  list(APPEND ZEL_KERNEL_OPTIONS --param=vect-max-version-for-alias-checks=64)
endif()
set(ZEL_OBJECTS "")
function(zel_room name)
  cmake_parse_arguments(ROOM "KERNELS" "" "USES" ${ARGN})
  string(REPLACE "/" "_" room ${name})
  list(TRANSFORM ROOM_USES REPLACE "/" "_")
  list(TRANSFORM ROOM_USES PREPEND zel_)

  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${name}/*.cpp)
  if(NOT sources)
    add_library(zel_${room} INTERFACE)
    target_link_libraries(zel_${room} INTERFACE ${ROOM_USES} zel_options)
  else()
    add_library(zel_${room} STATIC ${sources})
    target_link_libraries(zel_${room} PUBLIC ${ROOM_USES} zel_options)
    if(ROOM_KERNELS)
      target_compile_options(zel_${room} PRIVATE ${ZEL_KERNEL_OPTIONS})
      zel_precompile(zel_${room} kernels)
    else()
      zel_precompile(zel_${room} rooms)
    endif()
    set(ZEL_OBJECTS ${ZEL_OBJECTS} $<TARGET_OBJECTS:zel_${room}> PARENT_SCOPE)
  endif()

  file(GLOB_RECURSE tests CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/tests/${name}/*.cpp)
  if(tests AND BUILD_TESTING)
    add_executable(${room}_tests ${tests})
    target_include_directories(${room}_tests PRIVATE ${CMAKE_SOURCE_DIR})
    zel_precompile(${room}_tests tests)
    target_link_libraries(${room}_tests PRIVATE zel_${room} zel_test_support GTest::gtest_main)
    add_test(NAME ${room} COMMAND ${room}_tests)
    set_tests_properties(${room} PROPERTIES
      ENVIRONMENT "LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/known_leaks.txt:print_suppressions=0")
  endif()
endfunction()

# zel_precompile(TARGET rooms|kernels|tests): targets that are compiled alike share one precompiled header.
function(zel_precompile target kind)
  if(NOT ZEL_PRECOMPILE)
    return()
  endif()
  set(holder zel_headers_of_${kind})
  if(NOT TARGET ${holder})
    file(CONFIGURE OUTPUT ${holder}.cpp CONTENT "")
    add_library(${holder} OBJECT ${CMAKE_BINARY_DIR}/${holder}.cpp)
    target_link_libraries(${holder} PRIVATE zel_options)
    target_precompile_headers(${holder} PRIVATE <algorithm> <array> <atomic> <bit> <cmath> <cstring> <functional> <map>
                              <memory> <mutex> <numeric> <optional> <span> <string> <string_view> <vector>)
    if(kind STREQUAL kernels)
      target_compile_options(${holder} PRIVATE ${ZEL_KERNEL_OPTIONS})
    elseif(kind STREQUAL tests)
      target_link_libraries(${holder} PRIVATE GTest::gtest)
      target_precompile_headers(${holder} PRIVATE <filesystem> <fstream> <random> <thread> <gtest/gtest.h>)
    endif()
  endif()
  target_precompile_headers(${target} REUSE_FROM ${holder})
  target_compile_options(${target} PRIVATE -fPIC)  # as the header was, also in programs
endfunction()

# zel_module(NAME [SHIPPED] [FOLDER Model|Extension] SOURCES files... USES lower rooms...): a module that the engine loads at run
# time, beside the library or in that folder there. It shows what it marks with ZEL_API. SHIPPED: it is installed.
function(zel_module name)
  cmake_parse_arguments(MODULE "SHIPPED" "FOLDER" "SOURCES;USES;DEFINES" ${ARGN})
  list(TRANSFORM MODULE_USES REPLACE "/" "_")
  list(TRANSFORM MODULE_USES PREPEND zel_)
  add_library(${name} MODULE ${MODULE_SOURCES})
  target_link_libraries(${name} PRIVATE ${MODULE_USES} zel_options)
  target_link_options(${name} PRIVATE -Wl,--exclude-libs,ALL)
  target_compile_definitions(${name} PRIVATE ${MODULE_DEFINES})
  set_target_properties(${name} PROPERTIES PREFIX "" LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib/${MODULE_FOLDER}
                                           ZEL_FOLDER "./${MODULE_FOLDER}")
  if(MODULE_SHIPPED)
    set_property(GLOBAL APPEND PROPERTY ZEL_SHIPPED_MODULES ${name})
  endif()
endfunction()

# libZelCore.so from the objects of all rooms.
function(zel_library)
  file(CONFIGURE OUTPUT empty.cpp CONTENT "")
  add_library(ZelCore SHARED ${CMAKE_BINARY_DIR}/empty.cpp ${ZEL_OBJECTS})
  target_link_libraries(ZelCore PRIVATE zel_options)
  target_include_directories(ZelCore INTERFACE ${CMAKE_SOURCE_DIR}/include)
  # The library shows the functions of ZelCore.h and nothing else.
  set(exports ${CMAKE_SOURCE_DIR}/src/api/exports.map)
  target_link_options(ZelCore PRIVATE -Wl,--version-script=${exports} -Wl,--no-undefined-version)
  set_target_properties(ZelCore PROPERTIES LINK_DEPENDS ${exports} VERSION ${PROJECT_VERSION}
                                           SOVERSION ${PROJECT_VERSION_MAJOR})
  if(NOT ZEL_SANITIZE)
    target_link_options(ZelCore PRIVATE -Wl,-z,defs)
  endif()
endfunction()
