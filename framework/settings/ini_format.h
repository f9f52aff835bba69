#pragma once

#include <QSettings>

// Qt's INI files, byte for byte, under a format that notices a full disk.
//
// Qt 5.15's own INI format puts a new file in place although its end could not be written. This one
// lets Qt write the text elsewhere, and checks it before it replaces the old file.
namespace CheckedIni {

// The format to open the INI file `path` with.
QSettings::Format formatFor(const QString& path);

// Has the application's default store written in this way from now on; its file stays the same.
// That holds for the whole process, since any QSettings on a file writes the changes of all others.
// A default format of the application's own making is left alone.
void useForDefaultStore();

// Gives Qt's default store to one app: a file of its own below this name, which begins as a copy of
// what apps have shared: one that some had together, or else the program's. The program's stays the
// store of SettingsBase.
void separateAppStore(const QString& name);

// The format of the program's own store.
QSettings::Format programFormat();

} // namespace CheckedIni
