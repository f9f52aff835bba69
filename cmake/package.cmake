# cpack --config build/release/CPackConfig.cmake  makes a Debian package of the installed tree.
#
# The tree lies whole in /usr/lib/kartix, since its parts find each other by relative paths.

file(STRINGS ${CMAKE_SOURCE_DIR}/framework/base/version.h version_line REGEX velmoraVersion)
string(REGEX MATCH "[0-9.]+[0-9]" CPACK_PACKAGE_VERSION "${version_line}")
execute_process(COMMAND awk "{ sub(/#.*/, \"\") } /^\\[/ { wanted = $1 == \"[play]\"; next } wanted"
    ${CMAKE_SOURCE_DIR}/tools/packages.txt OUTPUT_VARIABLE packages)
string(REGEX MATCHALL "[^ \n]+" packages "${packages}")

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME kartix)
set(CPACK_PACKAGE_CONTACT "The makers of Kartix Velmora <root@localhost>" CACHE STRING "Who answers for the package")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Player and QML modules for apps with maps and field data")
set(CPACK_PACKAGE_DIRECTORY ${CMAKE_BINARY_DIR})
set(CPACK_PACKAGING_INSTALL_PREFIX /usr/lib/kartix)
set(CPACK_STRIP_FILES ON)
set(CPACK_THREADS 0)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION science)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${KARTIX_QML_DIR}/Kartix/Velmora)
list(JOIN packages ", " CPACK_DEBIAN_PACKAGE_DEPENDS)
set(CPACK_PRE_BUILD_SCRIPTS ${CMAKE_SOURCE_DIR}/cmake/complete_package.cmake)
set(CPACK_KARTIX_SOURCE ${CMAKE_SOURCE_DIR})
include(CPack)
