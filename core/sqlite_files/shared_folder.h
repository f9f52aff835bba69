#pragma once

#include <sqlite3.h>

#include <string>

namespace Vorl_runtimecore::Sqlite_files {

// A write-ahead log has an index in memory, which all programs share that have the database open.
// Computers share none: on a file server, a log has them undo each other's edits, and damages the
// file. So a database there has a rollback journal, and is locked while anybody reads or writes.

// Whether other computers may have the file open: it lies on a file server, or on a file system of
// which that is not known.
bool may_be_shared(const std::string& file);

// For a database that SQLite has just opened as `path`, with reserve_room_for_log, and has not read
// yet. If other computers may have it open, this connection never uses a log there, but ends one
// that is left. While another program has such a log open, the database is locked.
void refuse_shared_log(const char* path, sqlite3_file* file);

// Whether that holds for an open database. Then nobody can write while a query is on a row.
bool is_shared(sqlite3* database);

// They do so for the arguments of SQLite's xLock and xUnlock, with the file system's own methods.
int lock_shared(const char* path, sqlite3_file* file, const sqlite3_io_methods& system, int level);
int unlock_shared(const char* path, sqlite3_file* file, const sqlite3_io_methods& system,
                  int level);

// To be called before such a file is closed.
void close_shared(const char* path, sqlite3_file* file, const sqlite3_io_methods& system);

} // namespace Vorl_runtimecore::Sqlite_files
