#pragma once

#include <QString>

// Databases of Qt's LocalStorage may have come from elsewhere with all that lies beside them. Has
// Qt's driver for SQLite open them by the rules of core/sqlite_files.
void guardLocalStorage();

// For a new folder of these databases. Qt keeps those of other folders open by their names, and
// gives them instead of the new one's until the app ends. The log names them.
void warnOfOpenStorage(const QString& folder);
