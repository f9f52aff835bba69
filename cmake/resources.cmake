# Resources that are made while building: pictures from SVG files, translations and other
# tables from text files.

find_package(Qt5 5.15 REQUIRED COMPONENTS LinguistTools)
find_program(RSVG_CONVERT rsvg-convert)

# Builds files that other rules make into a target, as :<prefix>/<file name>. What goes below
# :/imports is part of a module written in QML, and is laid out under KARTIX_QML_DIR as well: a host
# that knows only that path must find the module before any plugin is loaded.
function(kartix_add_made_resources target name prefix)
    set(base ${CMAKE_CURRENT_BINARY_DIR}/${name})
    foreach(file IN LISTS ARGN)
        cmake_path(GET file FILENAME alias)
        string(REPLACE "&" "&amp;" path "${file}") # the folder's name may hold one
        string(APPEND entries "<file alias=\"${alias}\">${path}</file>\n")
        if(prefix MATCHES "^/imports/(.*)")
            set(copy ${KARTIX_QML_DIR}/${CMAKE_MATCH_1}/${alias})
            add_custom_command(OUTPUT ${copy} DEPENDS ${file} VERBATIM
                COMMAND ${CMAKE_COMMAND} -E copy ${file} ${copy})
            list(APPEND copies ${copy})
        endif()
    endforeach()
    file(GENERATE OUTPUT ${base}.list CONTENT "<RCC><qresource prefix=\"${prefix}\">\n${entries}</qresource></RCC>\n")
    add_custom_command(OUTPUT ${base}.cpp DEPENDS ${base}.list ${ARGN} ${copies} VERBATIM
        COMMAND Qt5::rcc --name ${name} --output ${base}.cpp ${base}.list)
    set_source_files_properties(${base}.cpp PROPERTIES SKIP_AUTOGEN ON SKIP_PRECOMPILE_HEADERS ON)
    kartix_add_resources(${target} ${base}.cpp)
endfunction()

# kartix_qml_components(<target> <module>)
#
# A module written in QML, from its folder below imports/: the qmldir, the QML and script files, and
# the drawings in images/ as pictures in two densities. The target's plugin holds it as
# :/imports/<folder>.
function(kartix_qml_components target uri)
    string(REPLACE "." "/" folder ${uri})
    # Qt's tools take the imports of all QML files below a plugin's folder for that plugin's own, and
    # qmlplugindump then fails. They pass over a folder that has a file of this kind.
    file(CONFIGURE OUTPUT ${KARTIX_QML_DIR}/${folder}/module.metainfo CONTENT "MetaInfo {}\n")
    set(folder imports/${folder})
    string(MAKE_C_IDENTIFIER ${uri} name)
    file(GLOB files CONFIGURE_DEPENDS ${folder}/qmldir ${folder}/*.qml ${folder}/*.js)
    kartix_add_made_resources(${target} ${name} /${folder} ${files})
    if(IS_DIRECTORY ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/images)
        kartix_pictures(${target} ${folder}/images PREFIX /${folder}/images)
        kartix_pictures(${target} ${folder}/images PREFIX /${folder}/images ZOOM 2 SUFFIX @2x)
    endif()
endfunction()

# kartix_pictures(<target> <folder> PREFIX <resource folder> [ZOOM <factor>] [SUFFIX <text>])
#
# Renders each <folder>/<name>.svg, at its own size times ZOOM, to :<PREFIX>/<name><SUFFIX>.png.
function(kartix_pictures target folder)
    cmake_parse_arguments(PARSE_ARGV 2 arg "" "PREFIX;ZOOM;SUFFIX" "")
    if(NOT arg_ZOOM)
        set(arg_ZOOM 1)
    endif()
    string(MAKE_C_IDENTIFIER "${target}${arg_PREFIX}${arg_SUFFIX}" name)
    file(MAKE_DIRECTORY ${CMAKE_CURRENT_BINARY_DIR}/${name})
    file(GLOB drawings CONFIGURE_DEPENDS ${folder}/*.svg)
    foreach(drawing IN LISTS drawings)
        cmake_path(GET drawing STEM LAST_ONLY stem)
        set(picture ${CMAKE_CURRENT_BINARY_DIR}/${name}/${stem}${arg_SUFFIX}.png)
        add_custom_command(OUTPUT ${picture} DEPENDS ${drawing} VERBATIM
            COMMAND ${RSVG_CONVERT} --zoom ${arg_ZOOM} --output ${picture} ${drawing})
        list(APPEND pictures ${picture})
    endforeach()
    kartix_add_made_resources(${target} ${name} ${arg_PREFIX} ${pictures})
endfunction()

# kartix_translations(<target> <name>): translations.txt as :/languages/<name>_<language>.qm.
function(kartix_translations target name)
    set(folder ${CMAKE_CURRENT_BINARY_DIR}/${target}_languages)
    file(MAKE_DIRECTORY ${folder})
    set(table ${CMAKE_CURRENT_SOURCE_DIR}/translations.txt)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${table})
    file(READ ${table} text)
    string(REGEX MATCHALL "\n    [A-Za-z_]+" languages "${text}")
    list(TRANSFORM languages STRIP)
    list(REMOVE_DUPLICATES languages)
    foreach(language IN LISTS languages ITEMS en)
        list(APPEND sources ${folder}/${name}_${language}.ts)
        list(APPEND translations ${folder}/${name}_${language}.qm)
    endforeach()
    set(write_translations ${CMAKE_SOURCE_DIR}/tools/write_translations)
    add_custom_command(OUTPUT ${translations} DEPENDS ${table} ${write_translations} VERBATIM
        COMMAND ${write_translations} ${table} ${folder}/${name}
        COMMAND Qt5::lrelease -silent ${sources})
    kartix_add_made_resources(${target} ${target}_languages /languages ${translations})
endfunction()

# kartix_texts(<target> <folder> FUNCTION <qualified name>), for libraries without Qt.
#
# Defines a function that returns a span of pairs of string views: for each .txt file below the
# folder, its path from there without the extension, and its text.
function(kartix_texts target folder)
    cmake_parse_arguments(PARSE_ARGV 2 arg "" "FUNCTION" "")
    cmake_path(ABSOLUTE_PATH folder)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${folder} ${folder}/*.txt)
    foreach(file IN LISTS files)
        set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${folder}/${file})
        file(READ ${folder}/${file} text)
        string(REGEX REPLACE "\\.txt$" "" path ${file})
        string(APPEND rows "{\"${path}\", R\"text(${text})text\"},\n")
    endforeach()
    string(REGEX MATCH "^(.*)::(.*)$" qualified ${arg_FUNCTION})
    set(source ${CMAKE_CURRENT_BINARY_DIR}/${CMAKE_MATCH_2}.cpp)
    file(CONFIGURE OUTPUT ${source} @ONLY CONTENT [[
#include <span>
#include <string_view>
#include <utility>

namespace @CMAKE_MATCH_1@ {
std::span<const std::pair<std::string_view, std::string_view>> @CMAKE_MATCH_2@() {
    static constexpr std::pair<std::string_view, std::string_view> files[]{
@rows@};
    return files;
}
}
]])
    target_sources(${target} PRIVATE ${source})
endfunction()
