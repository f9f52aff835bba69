#pragma once

#include <functional>
#include <string>

struct sqlite3_file;

namespace Vorl_runtimecore::Sqlite_files {

// A database that is copied without its log, changed elsewhere and copied back finds that log
// again, and still says that it has one. SQLite would cut the file to its former size, or put
// former pages between the new ones.

// Calls `treat` if the log beside a database surely belongs to another state of it: if that cannot
// be the file for which the log was written, or if the file is sound, but not with the log's edits.
// Meanwhile nobody else can read or change the database. Returns what `treat` does, or SQLITE_OK if
// the log may belong to the file, or somebody is using both. The app's log then tells if the file
// is much newer.
//
// Names and times don't count, as copies, sticks and clocks change them. A file into which part of
// the log has been written, before that was cut off, is still the log's.
int treat_log_of_another(const std::string& path, const std::function<int()>& treat);

// The same question about an open database, for who has the only lock on it.
bool is_log_of_another(const std::string& path, sqlite3_file* file);

} // namespace Vorl_runtimecore::Sqlite_files
