#pragma once

#include <string>

struct sqlite3_file;

namespace Vorl_runtimecore::Sqlite_files {

// Edits go into a database's write-ahead log, and a checkpoint copies their pages into the database
// itself. If the disk were full in the middle of that, the file would be damaged without its log.
//
// So a commit that makes the database longer takes the room for that on the disk beforehand, and
// fails if there is none. Then the log can be merged on a full disk, too. A checkpoint that lacks
// room all the same, as for what another program has written, changes nothing.

// For a file that SQLite's default file system has just opened, with the arguments of its xOpen. A
// log also gets the checksums that SQLite leaves out (log_checksums.h). Returns a code of SQLite;
// after an error the file is closed.
int reserve_room_for_log(const char* name, sqlite3_file* file, int flags);

// Has such a database refuse a log, if it is asked by its xFileControl with the name under which it
// was opened; see shared_folder.h.
inline constexpr int refuses_log = 1'801'548'147;

// That of its methods from then on. It has none for a log's index.
inline constexpr int version_without_index = 1;

// Whether the disk has room for a new log and its index beside the file. Without them, a file that
// says it has a log cannot even be read.
bool has_room_for_log(const std::string& file);

} // namespace Vorl_runtimecore::Sqlite_files
