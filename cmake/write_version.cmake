# cmake -D SOURCE=<repository> -D HEADER=<file> -D TEXT=<file> -P cmake/write_version.cmake
#
# Writes the version with the commit that is checked out, if it has changed.

file(STRINGS ${SOURCE}/framework/base/version.h line REGEX velmoraVersion)
string(REGEX MATCH "[0-9.]+[0-9]" version "${line}")
if(EXISTS ${SOURCE}/.git)
    execute_process(COMMAND git describe --always --dirty --exclude=* WORKING_DIRECTORY ${SOURCE}
        OUTPUT_VARIABLE commit OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
    if(commit)
        string(APPEND version " (${commit})")
    endif()
endif()
file(CONFIGURE OUTPUT ${HEADER} CONTENT "#pragma once

inline constexpr char playerVersion[] = \"${version}\";
")
file(CONFIGURE OUTPUT ${TEXT} CONTENT "${version}\n")
