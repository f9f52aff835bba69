#pragma once

#include <string>

struct sqlite3;
struct sqlite3_file;
struct sqlite3_vfs;

namespace Vorl_runtimecore::Sqlite_files {

// SQLite finds the journals of a database by their names, and trusts what they say. Those that came
// with somebody's database may have it delete any file, or wait for ever at a named pipe.

// Opens a file by that file system, if SQLite may open it, and has it reserve room for its log. The
// arguments are those of SQLite's xOpen.
int open_if_safe(sqlite3_vfs* system, const char* name, sqlite3_file* file, int flags,
                 int* granted);

// Makes this the rule for whatever the process opens from now on by SQLite's default file system,
// such as Qt's databases. Starts SQLite, which takes no settings from then on.
void guard_default_files();

// A database that is opened for changes by this rule. Nothing has been read from it yet. If other
// computers may have it open, too, SQLite takes the only lock to read it, and keeps that.
struct Guarded_database {
    explicit Guarded_database(const std::string& path);
    ~Guarded_database();
    Guarded_database(const Guarded_database&) = delete;

    sqlite3* handle = nullptr;
    sqlite3_file* file = nullptr; // null if it cannot be opened
};

// Writes what a database's journals hold into its own file, as far as nobody else is reading older
// rows. From then on it is whole without them. Leaves a log alone that belongs to another file, and
// whatever is no database.
void write_journals_back(const std::string& path);

// Whether the open file says that it has no write-ahead log. Nothing but a database says so. SQLite
// has a file say that it has a log before it makes one, and removes the log before it takes that
// back.
bool says_it_has_no_log(sqlite3_file* file);
bool says_it_has_log(sqlite3_file* file);

} // namespace Vorl_runtimecore::Sqlite_files
