# What is done with the modules once all are known: describing their types, and installing them.

get_property(plugins GLOBAL PROPERTY KARTIX_PLUGINS)
get_property(modules GLOBAL PROPERTY KARTIX_MODULES)

# Each module with a plugin gets a plugins.qmltypes, from which editors and qmllint learn its types;
# of the others they read the QML files. Qt's program cannot load plugins built with a sanitizer.
if(NOT SANITIZE)
    get_target_property(moc Qt5::moc IMPORTED_LOCATION)
    cmake_path(GET moc PARENT_PATH KARTIX_QT_PROGRAMS)
    foreach(uri IN LISTS modules)
        string(REPLACE "." "/" folder ${uri})
        set(description ${KARTIX_QML_DIR}/${folder}/plugins.qmltypes)
        add_custom_command(OUTPUT ${description} DEPENDS ${plugins} tools/describe_module VERBATIM
            COMMAND ${CMAKE_SOURCE_DIR}/tools/describe_module ${KARTIX_QT_PROGRAMS} ${KARTIX_QML_DIR} ${uri})
        list(APPEND descriptions ${description})
    endforeach()
    add_custom_target(type_descriptions ALL DEPENDS ${descriptions})
    add_dependencies(playable type_descriptions)
endif()

# The installed tree has the layout of the build folder, and all its parts find each other by
# relative paths.
set(CMAKE_INSTALL_MESSAGE NEVER)
set_target_properties(player PROPERTIES INSTALL_RPATH $ORIGIN/../qml/Kartix/Velmora)
install(TARGETS player DESTINATION bin)
install(DIRECTORY ${KARTIX_QML_DIR} ${CMAKE_BINARY_DIR}/plugins DESTINATION . USE_SOURCE_PERMISSIONS)
install(DIRECTORY ${KARTIX_RESOURCE_DIR} DESTINATION . OPTIONAL)
install(FILES ${CMAKE_BINARY_DIR}/VERSION DESTINATION .)

if(KARTIX_TESTS AND NOT SANITIZE)
    add_test(NAME examples/installation COMMAND tools/with_display tools/with_fresh_home
        examples/tests/check_installation ${CMAKE_BINARY_DIR} ${KARTIX_QT_PROGRAMS}
        WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    add_test(NAME docs/reference COMMAND ${CMAKE_SOURCE_DIR}/tools/generate_reference --check ${KARTIX_QML_DIR})
    add_test(NAME docs/architecture COMMAND ${CMAKE_SOURCE_DIR}/tools/check_architecture)
    foreach(translations framework/translations.txt runtime_qml/translations.txt
            modules/sensors/translations.txt examples/town/i18n)
        cmake_path(GET translations PARENT_PATH sources)
        add_test(NAME ${translations} COMMAND tools/check_translations ${sources} ${translations}
            WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    endforeach()
    set_tests_properties(examples/installation docs/reference PROPERTIES TIMEOUT ${KARTIX_TEST_TIMEOUT})
endif()
