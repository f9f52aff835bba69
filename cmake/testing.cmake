# Turns the files of tests/ and fuzz/ folders into programs and tests, by their names:
#
#   <room>/tests/*_test.cpp   GoogleTest; one program a folder: core/common/tests -> test_core_common
#   <room>/tests/tst_*.cpp    Qt Test; one program a file, named like the file
#   <room>/tests/tst_*.qml    Qt Quick Test, run by qml_test_runner
#   <room>/tests/<other>.cpp  support code, given to every test program of the library
#   <room>/fuzz/<name>.cpp    libFuzzer target fuzz_<name>; its kept inputs lie in fuzz/<name>/
#
# A test's label is its room: `ctest -L core/geometry`. Tests start in their own tests/ folder, so
# "data/x" names a fixture; what they write goes to a temporary folder. Qt tests run under
# tools/with_fresh_home, each on a display of its own, where no other takes the focus or the pointer.

enable_testing()

if(BUILD_TESTING AND NOT FUZZ)
    set(KARTIX_TESTS ON)
    find_package(GTest REQUIRED)
    find_package(Qt5 5.15 REQUIRED COMPONENTS Test QuickTest)
    include(GoogleTest)
    # Qt5::Test defines the build folder's path, which would keep ccache from finding any test again.
    set_property(TARGET Qt5::Test PROPERTY INTERFACE_COMPILE_DEFINITIONS QT_TESTLIB_LIB)
endif()
if(FUZZ)
    add_custom_target(fuzzers)
endif()

set(KARTIX_TEST_TIMEOUT 600)

# The room, from the repository's root, that a file of a tests/ or fuzz/ folder belongs to.
function(kartix_room_of file result)
    file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR}/${file})
    string(REGEX REPLACE "/(tests|fuzz)/[^/]*$" "" room ${path})
    set(${result} ${room} PARENT_SCOPE)
endfunction()

function(kartix_add_qt_test room name program)
    add_test(NAME ${room}/${name} COMMAND ${CMAKE_SOURCE_DIR}/tools/with_display
        ${CMAKE_SOURCE_DIR}/tools/with_fresh_home $<TARGET_FILE:${program}> ${ARGN}
        WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/${room}/tests)
    set(environment QML2_IMPORT_PATH=${KARTIX_QML_DIR} QT_PLUGIN_PATH=${CMAKE_BINARY_DIR}/plugins)
    if(SANITIZE STREQUAL "thread") # cannot see how Qt lets the GUI thread wait for the render thread
        list(APPEND environment QSG_RENDER_LOOP=basic)
    endif()
    set_tests_properties(${room}/${name} PROPERTIES
        LABELS ${room} TIMEOUT ${KARTIX_TEST_TIMEOUT} ENVIRONMENT "${environment}")
endfunction()

function(kartix_add_qml_tests)
    if(NOT KARTIX_TESTS)
        return()
    endif()
    kartix_find_files(files tst_*.qml)
    foreach(file IN LISTS files)
        kartix_room_of(${file} room)
        cmake_path(GET file FILENAME name)
        kartix_add_qt_test(${room} ${name} qml_test_runner -input ${name})
    endforeach()
endfunction()

function(kartix_add_qt_tests libraries)
    foreach(file IN LISTS ARGN)
        kartix_room_of(${file} room)
        cmake_path(GET file STEM name)
        add_executable(${name} ${file})
        kartix_use_qt(${name})
        target_link_libraries(${name} PRIVATE ${libraries} testing_qt Qt5::Test)
        kartix_add_qt_test(${room} ${name} ${name})
    endforeach()
endfunction()

function(kartix_add_google_tests libraries)
    foreach(file IN LISTS ARGN)
        kartix_room_of(${file} room)
        string(MAKE_C_IDENTIFIER test_${room} program)
        if(NOT TARGET ${program})
            add_executable(${program})
            # Optimising the test macros' expansions takes longer than running them.
            target_compile_options(${program} PRIVATE -O1)
            set_target_properties(${program} PROPERTIES UNITY_BUILD_BATCH_SIZE 0)
            target_link_libraries(${program} PRIVATE ${libraries} testing GTest::gmock GTest::gtest_main)
            gtest_discover_tests(${program} TEST_PREFIX ${room}/ NO_PRETTY_VALUES
                DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60
                WORKING_DIRECTORY ${CMAKE_SOURCE_DIR}/${room}/tests
                PROPERTIES LABELS ${room} TIMEOUT ${KARTIX_TEST_TIMEOUT})
        endif()
        target_sources(${program} PRIVATE ${file})
    endforeach()
endfunction()

# The tests of the current folder, whose target is `library`; they also link the other arguments.
# A plugin or a program cannot be linked: its tests use it as anybody else would.
function(kartix_add_tests library)
    if(NOT KARTIX_TESTS)
        return()
    endif()
    kartix_find_files(support *.cpp *.h)
    list(FILTER support INCLUDE REGEX "(^|/)tests/[^/]*$")
    set(google_tests ${support})
    set(qt_tests ${support})
    list(FILTER google_tests INCLUDE REGEX "_test\\.cpp$")
    list(FILTER qt_tests INCLUDE REGEX "/tst_[^/]*\\.cpp$")
    list(REMOVE_ITEM support "" ${google_tests} ${qt_tests})

    set(libraries ${ARGN})
    get_target_property(type ${library} TYPE)
    if(type MATCHES "STATIC|SHARED")
        list(PREPEND libraries ${library})
    endif()
    get_target_property(uses_qt ${library} AUTOMOC)
    if(support MATCHES "\\.cpp" OR (uses_qt AND support)) # moc makes code of headers
        add_library(${library}_test_support STATIC ${support})
        set_target_properties(${library}_test_support PROPERTIES UNITY_BUILD OFF)
        target_link_libraries(${library}_test_support PUBLIC ${libraries} testing GTest::gmock)
        if(uses_qt)
            kartix_use_qt(${library}_test_support)
            target_link_libraries(${library}_test_support PUBLIC testing_qt Qt5::Test)
        endif()
        set(libraries ${library}_test_support)
    endif()
    kartix_add_google_tests("${libraries}" ${google_tests})
    kartix_add_qt_tests("${libraries}" ${qt_tests})
    kartix_add_qml_tests()
endfunction()

# As a test, a fuzz target goes through its kept inputs and a fixed series of mutations of them.
# For a real campaign see tools/fuzz.
function(kartix_add_fuzzers library)
    if(NOT FUZZ)
        return()
    endif()
    kartix_find_files(files *.cpp)
    list(FILTER files INCLUDE REGEX "(^|/)fuzz/[^/]*$")
    foreach(file IN LISTS files)
        kartix_room_of(${file} room)
        cmake_path(GET file STEM name)
        add_executable(fuzz_${name} ${file})
        target_link_libraries(fuzz_${name} PRIVATE ${library} -fsanitize=fuzzer)
        add_dependencies(fuzzers fuzz_${name})
        # libFuzzer adds what it finds to the first folder it is given.
        set(found ${CMAKE_BINARY_DIR}/found/${name})
        file(MAKE_DIRECTORY ${found})
        add_test(NAME ${room}/fuzz_${name} COMMAND fuzz_${name} -seed=1 -runs=20000 -max_total_time=10
            -timeout=20 ${found} ${CMAKE_SOURCE_DIR}/${room}/fuzz/${name})
        set_tests_properties(${room}/fuzz_${name} PROPERTIES LABELS ${room} TIMEOUT ${KARTIX_TEST_TIMEOUT})
    endforeach()
endfunction()
