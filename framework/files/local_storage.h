#pragma once

// Databases of Qt's LocalStorage may have come from elsewhere with all that lies beside them. Has
// Qt's driver for SQLite open them by the rules of core/sqlite_files.
void guardLocalStorage();
