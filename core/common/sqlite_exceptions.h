#pragma once

#include "core/common/exception.h"

#include <cstdint>
#include <string_view>

namespace Vorl_runtimecore::Common {

// The base of the failures that SQLite reports: one class for each of its result codes.
using Sqlite_exception = Coded_exception<Exception, 1000, "Sqlite exception">;

// The code is 1000 plus SQLite's own, except for the last two, SQLITE_ROW and SQLITE_DONE.
using Sqlite_error_exception =
    Coded_exception<Sqlite_exception, 1001, "SQL error or missing database">;
using Sqlite_internal_exception =
    Coded_exception<Sqlite_exception, 1002, "Internal logic error in SQLite">;
using Sqlite_perm_exception = Coded_exception<Sqlite_exception, 1003, "Access permission denied">;
using Sqlite_abort_exception =
    Coded_exception<Sqlite_exception, 1004, "Callback routine requested an abort">;
using Sqlite_busy_exception =
    Coded_exception<Sqlite_exception, 1005, "The database file is locked">;
using Sqlite_locked_exception =
    Coded_exception<Sqlite_exception, 1006, "A table in the database is locked">;
using Sqlite_nomem_exception = Coded_exception<Sqlite_exception, 1007, "A malloc() failed">;
using Sqlite_readonly_exception =
    Coded_exception<Sqlite_exception, 1008, "Attempt to write a readonly database">;
using Sqlite_interrupt_exception =
    Coded_exception<Sqlite_exception, 1009, "Operation terminated by sqlite3_interrupt()">;
using Sqlite_ioerr_exception =
    Coded_exception<Sqlite_exception, 1010, "Some kind of disk I/O error occurred">;
using Sqlite_corrupt_exception =
    Coded_exception<Sqlite_exception, 1011, "The database disk image is malformed">;
using Sqlite_notfound_exception =
    Coded_exception<Sqlite_exception, 1012, "Unknown opcode in sqlite3_file_control()">;
using Sqlite_full_exception =
    Coded_exception<Sqlite_exception, 1013, "Insertion failed because database is full">;
using Sqlite_cantopen_exception =
    Coded_exception<Sqlite_exception, 1014, "Unable to open the database file">;
using Sqlite_protocol_exception =
    Coded_exception<Sqlite_exception, 1015, "Database lock protocol error">;
using Sqlite_empty_exception = Coded_exception<Sqlite_exception, 1016, "Database is empty">;
using Sqlite_schema_exception =
    Coded_exception<Sqlite_exception, 1017, "The database schema changed">;
using Sqlite_toobig_exception =
    Coded_exception<Sqlite_exception, 1018, "String or BLOB exceeds size limit">;
using Sqlite_constraint_exception =
    Coded_exception<Sqlite_exception, 1019, "Abort due to constraint violation">;
using Sqlite_mismatch_exception = Coded_exception<Sqlite_exception, 1020, "Data type mismatch">;
using Sqlite_misuse_exception = Coded_exception<Sqlite_exception, 1021, "Library used incorrectly">;
using Sqlite_nolfs_exception =
    Coded_exception<Sqlite_exception, 1022, "Uses OS features not supported on host">;
using Sqlite_auth_exception = Coded_exception<Sqlite_exception, 1023, "Authorization denied">;
using Sqlite_format_exception =
    Coded_exception<Sqlite_exception, 1024, "Auxiliary database format error">;
using Sqlite_range_exception =
    Coded_exception<Sqlite_exception, 1025, "2nd parameter to sqlite3_bind out of range">;
using Sqlite_notadb_exception =
    Coded_exception<Sqlite_exception, 1026, "File opened that is not a database file">;
using Sqlite_row_exception =
    Coded_exception<Sqlite_exception, 1029, "sqlite3_step() has another row ready">;
using Sqlite_done_exception =
    Coded_exception<Sqlite_exception, 1030, "sqlite3_step() has finished executing">;

// Returns for SQLITE_OK and throws the class of any other `result_code`, also for SQLITE_ROW and
// SQLITE_DONE. A code without a class (SQLITE_NOTICE, SQLITE_WARNING, every extended code) is
// thrown as a std::runtime_error, whose text is the number with `message` directly behind it.
void throw_sqlite_exception(std::int32_t result_code, std::string_view message, Library source);

} // namespace Vorl_runtimecore::Common
