#pragma once

namespace Vorl_runtimecore::Sqlite_rs {

class Connection;

// Some of SQLite's functions take time in proportion to the product of their arguments' lengths, or
// to a number among them, and SQLite looks at no limit during a call. Where the file's own SQL
// names one, it is replaced with one that first counts its work, and asks
// Schema_limits::admits_call. The answers are those of SQLite's own.
void watch_slow_functions(Connection& connection);

} // namespace Vorl_runtimecore::Sqlite_rs
