/*
 * Declares the player's options and answers questions about them from the parsed command line and,
 * for three of them, from the stored settings as well. The line must be parsed before a getter is
 * called, since QCommandLineParser warns and has no values until then.
 */
#include "framework/player/applets_command_line_parser.h"

#include "framework/player/applets_player_settings.h"

AppletsCommandLineParser::AppletsCommandLineParser() {
    addPositionalArgument("source", "Applet to play", "<folder> | <filename>");
    addOption({"show", "Show option maximized | minimized | fullscreen | normal | default",
               "showOption", "show"});
    addOption({"import", "QML import path", "importPath"});
    addOption({"nosplash", "Don't display splash screen"});
    addOption({"frameless", "Show frameless window"});
    addOption({"home", "User home path", "home"});
}

Qt::WindowState AppletsCommandLineParser::showState() const {
    static const QHash<QString, Qt::WindowState> states{{"maximized", Qt::WindowMaximized},
                                                        {"minimized", Qt::WindowMinimized},
                                                        {"fullscreen", Qt::WindowFullScreen},
                                                        {"normal", Qt::WindowNoState}};
    // Without --show the option's default, the word "show", comes back; it is no key of the table,
    // so the result is Qt::WindowActive. Only an empty value, as in --show=, reaches the setting.
    const QString word =
        value("show").isEmpty() ? AppletsPlayerSettings().value("show").toString() : value("show");
    return states.value(word.toLower(), Qt::WindowActive);
}

bool AppletsCommandLineParser::showSplash() const {
    return !isSet("nosplash") && !AppletsPlayerSettings().value("nosplash").toBool();
}

bool AppletsCommandLineParser::frameless() const {
    return isSet("frameless") || AppletsPlayerSettings().value("frameless").toBool();
}
