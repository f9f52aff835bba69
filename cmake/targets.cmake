# The kinds of target a folder can be. A folder's sources are found, not listed: everything below
# it but its tests/ and fuzz/ folders and subfolders that have a CMakeLists.txt of their own.

find_package(Qt5 5.15 REQUIRED COMPONENTS Core Gui Network Qml Quick Svg Widgets)

set(KARTIX_QML_DIR ${CMAKE_BINARY_DIR}/qml) # the import path of the built modules
set(KARTIX_RESOURCE_DIR ${CMAKE_BINARY_DIR}/resources) # files that the runtime reads, beside them

# The files below the current folder that match one of the patterns and belong to its target.
function(kartix_find_files result)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} ${ARGN})
    file(GLOB_RECURSE nested RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CMakeLists.txt)
    list(REMOVE_ITEM nested CMakeLists.txt)
    foreach(list_file IN LISTS nested)
        cmake_path(GET list_file PARENT_PATH folder)
        list(FILTER files EXCLUDE REGEX "^${folder}/")
    endforeach()
    set(${result} ${files} PARENT_SCOPE)
endfunction()

# Builds .qrc files into a target; their names must differ within a plugin or program. Nothing refers
# to a resource's code, so the linker would leave it in a static library: there it becomes an object
# file that goes to whatever links the library, and nobody needs Q_INIT_RESOURCE.
function(kartix_add_resources target)
    get_target_property(type ${target} TYPE)
    if(ARGN AND type STREQUAL "STATIC_LIBRARY")
        if(NOT TARGET ${target}_resources)
            add_library(${target}_resources OBJECT)
            set_target_properties(${target}_resources PROPERTIES AUTORCC ON UNITY_BUILD OFF)
            target_link_libraries(${target}_resources PRIVATE Qt5::Core)
            target_link_libraries(${target} INTERFACE $<TARGET_OBJECTS:${target}_resources>)
            add_dependencies(${target} ${target}_resources)
        endif()
        set(target ${target}_resources)
    endif()
    target_sources(${target} PRIVATE ${ARGN})
endfunction()

# Gives a target the current folder's sources. A unity build compiles each folder as one file, so
# file-local names must differ within a folder, and only there.
function(kartix_add_sources target)
    kartix_find_files(sources *.cpp *.h *.qrc)
    list(FILTER sources EXCLUDE REGEX "(^|/)(tests|fuzz)/")
    set(resources ${sources})
    list(FILTER resources INCLUDE REGEX "\\.qrc$")
    list(FILTER sources EXCLUDE REGEX "\\.qrc$")
    kartix_add_resources(${target} ${resources})
    target_sources(${target} PRIVATE ${sources})
    set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP)
    list(FILTER sources INCLUDE REGEX "\\.cpp$")
    foreach(source IN LISTS sources)
        cmake_path(GET source PARENT_PATH folder)
        string(MAKE_C_IDENTIFIER "${target}/${folder}" group)
        set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${group})
    endforeach()
endfunction()

# One precompiled header serves all Qt code: it costs 9 s and 240 MB.
set(KARTIX_QT_LIBRARIES Qt5::Core Qt5::Gui Qt5::Network Qt5::Qml Qt5::Quick)
if(NOT FUZZ)
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/qt_precompiled.cpp CONTENT "\n")
    add_library(qt_precompiled OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/qt_precompiled.cpp)
    target_link_libraries(qt_precompiled PRIVATE ${KARTIX_QT_LIBRARIES})
    set(headers <QtCore> <QColor> <QImage> <QJSValue> <QNetworkReply> <QQmlEngine> <QQuickItem>
        <algorithm> <functional> <map> <memory> <mutex> <optional> <span> <string> <unordered_map> <vector>)
    target_precompile_headers(qt_precompiled PRIVATE ${headers})
    # ccache takes this text for the header's bytes, which differ from folder to folder.
    file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/CMakeFiles/qt_precompiled.dir/cmake_pch.hxx.gch.sum
        CONTENT "${CMAKE_CXX_COMPILER_VERSION} ${Qt5Core_VERSION} ${headers}\n")
endif()

# Makes a target Qt code: the common Qt libraries, moc, resources, the precompiled header.
function(kartix_use_qt target)
    target_link_libraries(${target} PUBLIC ${KARTIX_QT_LIBRARIES})
    set_target_properties(${target} PROPERTIES AUTOMOC ON AUTORCC ON DEFINE_SYMBOL ""
        AUTOGEN_ORIGIN_DEPENDS OFF) # or nothing compiles until all the layers below are linked
    # g++ takes the text of an empty QByteArray, which lies behind its header, for out of bounds.
    target_compile_options(${target} PRIVATE $<$<CXX_COMPILER_ID:GNU>:-Wno-stringop-overread>)
    if(NOT FUZZ)
        target_precompile_headers(${target} REUSE_FROM qt_precompiled)
    endif()
endfunction()

# kartix_library(<name> [QT] [SHARED] [LINKS <library>...] [TEST_LINKS <library>...])
#
# The current folder as a library, static unless SHARED, with its tests and fuzz targets.
# TEST_LINKS are what only these need; they are ignored in a build without tests.
function(kartix_library name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "QT;SHARED" "" "LINKS;TEST_LINKS")
    if(arg_SHARED)
        add_library(${name} SHARED)
    else()
        add_library(${name} STATIC)
    endif()
    kartix_add_sources(${name})
    target_link_libraries(${name} PUBLIC ${arg_LINKS})
    if(arg_QT)
        kartix_use_qt(${name})
    endif()
    kartix_add_tests(${name} ${arg_TEST_LINKS})
    kartix_add_fuzzers(${name})
endfunction()

# kartix_qml_plugin(<name> URI <module> [SHARED] [LINKS <library>...] [TEST_LINKS <library>...])
#
# The current folder as the plugin of a QML module, laid out under KARTIX_QML_DIR as an import path
# wants it. Its tests, those in C++ too, reach it by importing the module. Programs can link a
# SHARED one, and then share its classes with their QML.
function(kartix_qml_plugin name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "SHARED" "URI" "LINKS;TEST_LINKS")
    string(REPLACE "." "/" folder ${arg_URI})
    if(arg_SHARED)
        add_library(${name} SHARED)
    else()
        add_library(${name} MODULE)
        # What another plugin exports, of a library that both hold, stays this one's own copy.
        target_link_options(${name} PRIVATE LINKER:--exclude-libs,ALL)
    endif()
    kartix_add_sources(${name})
    kartix_use_qt(${name})
    target_link_libraries(${name} PRIVATE ${arg_LINKS})
    if(NOT SANITIZE) # the sanitizers' runtime comes with the program
        target_link_options(${name} PRIVATE LINKER:--no-undefined)
    endif()
    set_target_properties(${name} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${KARTIX_QML_DIR}/${folder})
    set_property(GLOBAL APPEND PROPERTY KARTIX_PLUGINS ${name})
    set_property(GLOBAL APPEND PROPERTY KARTIX_MODULES ${arg_URI})
    file(CONFIGURE OUTPUT ${KARTIX_QML_DIR}/${folder}/qmldir
        CONTENT "module ${arg_URI}\nplugin ${name}\ntypeinfo plugins.qmltypes\n")
    if(arg_SHARED) # its tests link it, and must not get a second copy of what it holds
        kartix_add_tests(${name} ${arg_TEST_LINKS})
    else()
        kartix_add_tests(${name} ${arg_LINKS} ${arg_TEST_LINKS})
    endif()
endfunction()

# kartix_program(<name> [QT] [LINKS <library>...]): the current folder as a program in bin/.
function(kartix_program name)
    cmake_parse_arguments(PARSE_ARGV 1 arg "QT" "" "LINKS")
    add_executable(${name})
    kartix_add_sources(${name})
    target_link_libraries(${name} PUBLIC ${arg_LINKS})
    if(arg_QT)
        kartix_use_qt(${name})
    endif()
    kartix_add_tests(${name} ${arg_LINKS})
endfunction()
