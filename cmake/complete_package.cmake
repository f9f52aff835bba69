# Adds to the staged package what lies outside /usr/lib/kartix.

set(usr ${CPACK_TEMPORARY_INSTALL_DIRECTORY}/usr)
set(source ${CPACK_KARTIX_SOURCE}/player/package)
file(MAKE_DIRECTORY ${usr}/bin ${usr}/share/man/man1)
file(CREATE_LINK ../lib/kartix/bin/player ${usr}/bin/kartix-player SYMBOLIC)
file(COPY ${source}/kartix-town.desktop DESTINATION ${usr}/share/applications)
file(COPY ${source}/kartix-player.svg DESTINATION ${usr}/share/icons/hicolor/scalable/apps)
execute_process(COMMAND gzip -9n INPUT_FILE ${source}/kartix-player.1
    OUTPUT_FILE ${usr}/share/man/man1/kartix-player.1.gz COMMAND_ERROR_IS_FATAL ANY)
