#pragma once

#include <QString>

#include <functional>

// SQLite finds a database's journals by their names alone. After an app was killed they hold its
// last edits, and SQLite would write those into whatever has taken the database's place. So such a
// file comes by `replaceFile`, which puts the journals of the former one aside under other names.
// With a log of edits it keeps the former file itself, since the log is of no use without it.

// Has `replace` put a new file at `path`, and returns what that returns. Until then the former
// database is there with its last edits, whether in its journals or in itself, and so it is if this
// fails. Journals that cannot be renamed keep the new file away.
bool replaceFile(const QString& path, const std::function<bool()>& replace);

// The database that a journal belongs to by its name; null for any other file.
QString databaseOfJournal(const QString& path);

// For a file that is copied, moved or sent by itself. If it is a database that has edits in a log
// beside it, as after a full disk or while it is being edited, the app's log says so.
void warnOfLeftLog(const QString& path);
