#pragma once

#include <sqlite3.h>

namespace Vorl_runtimecore::Sqlite_files {

// When a change outgrows the page cache, SQLite writes a page over its former copy in the log. From
// then on its frames have no checksums until the commit, which gives them to all from the first
// such copy on. If a savepoint or a failed statement is undone in between, that copy may lie behind
// frames that are written later, or behind the end of the log. These are left without checksums,
// and whoever opens the log after a crash ignores this commit and all that follow.

// SQLite begins by reading the checksum that comes before the first of those frames. This reads it,
// but first gives all frames up to there their checksums, or up to the end if that comes earlier.
// Takes the arguments of SQLite's xRead, the file system's own methods, and where the last frame of
// the commit is.
int read_checksum(sqlite3_file* log, const sqlite3_io_methods& system, void* checksum,
                  sqlite3_int64 offset, sqlite3_int64 last_frame);

constexpr int checksum_size = 8;

} // namespace Vorl_runtimecore::Sqlite_files
