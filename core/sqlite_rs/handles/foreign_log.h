#pragma once

#include <string>

struct sqlite3_file;

namespace Vorl_runtimecore::Sqlite_rs {

// A database's write-ahead log lies beside it and is found by its name alone. If the database was
// replaced while a log was there, SQLite would write that into the new file and damage it. A log
// beside a file that says it has none (core/sqlite_files) belongs to another file.

// The name under which such a log is put aside: the first that `is_taken` denies. Each may hold
// other edits, so none takes the place of another.
template <class Is_taken>
std::string name_aside(const std::string& log, Is_taken is_taken) {
    const std::string first = log + "-of-replaced-file";
    std::string name = first;
    for (int number = 2; is_taken(name); ++number)
        name = first + "-" + std::to_string(number);
    return name;
}

// Where the replaced file itself is kept for such a log, which holds only the pages that have
// changed last. Empty for the name of another journal.
inline std::string name_of_replaced_file(std::string kept_log) {
    const std::size_t position = kept_log.rfind("-wal-of-replaced-file");
    return position == std::string::npos ? std::string()
                                         : kept_log.erase(position, sizeof("-wal") - 1);
}

// For a database that was just opened as `path`. A log of another file is kept under another name,
// and the app's log tells which. Returns a code of SQLite, which is an error if that log has to
// stay.
int put_foreign_log_aside(const char* path, sqlite3_file* file);

// The same for who keeps others from giving the file a log.
int rename_foreign_log(const char* path);

} // namespace Vorl_runtimecore::Sqlite_rs
