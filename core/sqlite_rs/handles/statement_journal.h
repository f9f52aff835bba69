#pragma once

namespace Vorl_runtimecore::Sqlite_rs {

// The name of a file system for SQLite that is its default one, but keeps the first megabyte of
// each statement journal in memory.
//
// SQLite moves that journal to a file once one statement has changed 64 KB, as a split in an R-tree
// does. For the rest of the transaction, every page that any statement changes then costs a system
// call.
//
// It also opens nothing that is unsafe (core/sqlite_files), and no database with the write-ahead
// log of another.
const char* statement_journal_vfs();

} // namespace Vorl_runtimecore::Sqlite_rs
