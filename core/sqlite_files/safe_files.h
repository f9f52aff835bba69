#pragma once

namespace Vorl_runtimecore::Sqlite_files {

// SQLite finds the journals of a database by their names, and trusts what they say. Those that came
// with somebody's database may have it delete any file, or wait for ever at a named pipe.

// Whether SQLite may open a file. The arguments are those of its xOpen, and the name may be null.
bool is_safe_to_open(const char* name, int flags);

// Makes this the rule for whatever the process opens from now on by SQLite's default file system,
// such as Qt's databases. Starts SQLite, which takes no settings from then on.
void guard_default_files();

} // namespace Vorl_runtimecore::Sqlite_files
