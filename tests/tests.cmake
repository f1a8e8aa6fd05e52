# What the tests need beside their rooms. The programs ROOM_tests themselves are made by zel_room.

# Small photo files that tests write. They stand on base/ alone, so that the tests of every room can use them.
file(GLOB ZEL_TEST_SUPPORT CONFIGURE_DEPENDS tests/support/*.cpp)
add_library(zel_test_support STATIC ${ZEL_TEST_SUPPORT})
target_include_directories(zel_test_support PUBLIC ${CMAKE_SOURCE_DIR})
target_link_libraries(zel_test_support PUBLIC zel_base)
set_source_files_properties(tests/support/source_folder.cpp PROPERTIES COMPILE_DEFINITIONS ZEL_SOURCE_DIR="${CMAKE_SOURCE_DIR}")

# Independent libraries as judges.
target_link_libraries(codec_tests PRIVATE turbojpeg jpeg tiff)
target_link_libraries(image_tests PRIVATE turbojpeg tiff)
target_link_libraries(platform_profiledata_tests PRIVATE PkgConfig::LCMS)
target_link_libraries(platform_colourmatching_tests PRIVATE PkgConfig::LCMS)
target_link_libraries(pipeline_tests PRIVATE jpeg)
target_link_libraries(api_tests PRIVATE jpeg PkgConfig::LCMS)

get_property(shipped GLOBAL PROPERTY ZEL_SHIPPED_MODULES)
foreach(room platform_colourmatching platform_heif colour run modules proc pipeline api)
  add_dependencies(${room}_tests ${shipped})
endforeach()

# Plug-ins for tests.
foreach(priority 5 9)
  zel_module(recorder${priority} FOLDER TestModel SOURCES tests/plugins/recording_model_plugin.cpp
             DEFINES PRIORITY=${priority} MODEL=0x12345678)
  add_dependencies(modules_tests recorder${priority} Vcm32P)
endforeach()
zel_module(ZelMWare SOURCES tests/plugins/monitor.cpp)
target_link_options(ZelMWare PRIVATE -Wl,-soname,ZelMWare.so)

# Hosts in C and C++ against the built library.
add_executable(c_host tests/host/host.c)
target_link_libraries(c_host PRIVATE ZelCore zel_options)
set_target_properties(c_host PROPERTIES C_STANDARD 11 C_EXTENSIONS OFF)
target_compile_options(c_host PRIVATE -Wall -Wextra -Wpedantic -Werror)
add_test(NAME c_host COMMAND c_host)
add_executable(host_tests tests/host/start_test.cpp)
target_link_libraries(host_tests PRIVATE zel_test_support GTest::gtest_main)
add_test(NAME host COMMAND host_tests)
foreach(host c_host host_tests)
  add_dependencies(${host} ZelCore Vcm32P Vcm32P316 CameraModel ZelMWare recorder5)
endforeach()

# The built library with test modules in the places of the optional ones.
file(GLOB with_modules CONFIGURE_DEPENDS tests/host/modules/*.cpp)
add_executable(host_module_tests ${with_modules})
target_link_libraries(host_module_tests PRIVATE ZelCore zel_camera zel_test_support GTest::gtest)
target_link_options(host_module_tests PRIVATE -Wl,--enable-new-dtags)  # so that a test can choose another library
add_dependencies(host_module_tests ${shipped})
add_test(NAME host_modules COMMAND host_module_tests)
set_property(TEST host_modules PROPERTY ENVIRONMENT
             LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/known_leaks.txt:print_suppressions=0)
foreach(module analyzer special_plugin legacy_engine gpu_module mask_engine incomplete)
  zel_module(test_${module} FOLDER TestModules SOURCES tests/plugins/${module}.c)
  target_link_libraries(test_${module} PRIVATE m)
  add_dependencies(host_module_tests test_${module})
endforeach()

if(NOT ZEL_SANITIZE)
  add_test(NAME install COMMAND ${CMAKE_SOURCE_DIR}/tests/host/install_test ${CMAKE_SOURCE_DIR} ${CMAKE_BINARY_DIR})
endif()
if(ZEL_SANITIZE STREQUAL thread)
  add_custom_target(thread_tests)
  # Each pattern is tried by itself, and fails where no test has such a name any more.
  function(zel_thread_tests room)
    add_dependencies(thread_tests ${room}_tests)
    foreach(pattern ${ARGN})
      set(test threads_${room}_${pattern})
      add_test(NAME ${test} COMMAND ${room}_tests --gtest_filter=${pattern})
      set_tests_properties(${test} PROPERTIES FAIL_REGULAR_EXPRESSION "Running 0 tests"
                           ENVIRONMENT TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/tests/known_races.txt)
    endforeach()
  endfunction()
  zel_thread_tests(base "Parallel.*")
  zel_thread_tests(core "Locks.*")
  zel_thread_tests(property "*Threads")
  zel_thread_tests(colour "*Threads*")
  zel_thread_tests(retouch "CopyStampApplyer.*")
  zel_thread_tests(engine "*NeverMeet")
  zel_thread_tests(api "*Threads" "*AtTheSameTime" "OpenedPhotos.AStop*" "OpenedPhotos.TwoThatHandEachOther*"
                   "*Dust.GoesByHand*" "DoubleExposures.*Stopped" "FocusStacking.*Stops*" "HdrSeries.*Stopped*"
                   "*.WorkersAndStops*" "*.ThreadsDevelop*")
endif()
if(ZEL_SANITIZE MATCHES fuzzer)
  add_subdirectory(tests/fuzz)
endif()
