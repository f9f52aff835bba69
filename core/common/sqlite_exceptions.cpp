/*
 * Turns a numeric SQLite result into a C++ exception, so that callers can catch a failure by its
 * class. The switch ties the numbers to the classes by hand, so a new class is thrown only once it
 * has a case here.
 */
#include "core/common/sqlite_exceptions.h"

#include <stdexcept>
#include <string>

namespace Vorl_runtimecore::Common {

void throw_sqlite_exception(std::int32_t result_code, std::string_view message, Library source) {
    if (result_code == 0)
        return;
    // Copied only after the test for 0, so that a successful call allocates nothing.
    const std::string text(message);
    switch (result_code) {
    case 1:
        throw Sqlite_error_exception(text, source);
    case 2:
        throw Sqlite_internal_exception(text, source);
    case 3:
        throw Sqlite_perm_exception(text, source);
    case 4:
        throw Sqlite_abort_exception(text, source);
    case 5:
        throw Sqlite_busy_exception(text, source);
    case 6:
        throw Sqlite_locked_exception(text, source);
    case 7:
        throw Sqlite_nomem_exception(text, source);
    case 8:
        throw Sqlite_readonly_exception(text, source);
    case 9:
        throw Sqlite_interrupt_exception(text, source);
    case 10:
        throw Sqlite_ioerr_exception(text, source);
    case 11:
        throw Sqlite_corrupt_exception(text, source);
    case 12:
        throw Sqlite_notfound_exception(text, source);
    case 13:
        throw Sqlite_full_exception(text, source);
    case 14:
        throw Sqlite_cantopen_exception(text, source);
    case 15:
        throw Sqlite_protocol_exception(text, source);
    case 16:
        throw Sqlite_empty_exception(text, source);
    case 17:
        throw Sqlite_schema_exception(text, source);
    case 18:
        throw Sqlite_toobig_exception(text, source);
    case 19:
        throw Sqlite_constraint_exception(text, source);
    case 20:
        throw Sqlite_mismatch_exception(text, source);
    case 21:
        throw Sqlite_misuse_exception(text, source);
    case 22:
        throw Sqlite_nolfs_exception(text, source);
    case 23:
        throw Sqlite_auth_exception(text, source);
    case 24:
        throw Sqlite_format_exception(text, source);
    case 25:
        throw Sqlite_range_exception(text, source);
    case 26:
        throw Sqlite_notadb_exception(text, source);
    // The two step results leave the pattern of the cases above: 100 becomes the class with code
    // 1029, not 1100.
    case 100:
        throw Sqlite_row_exception(text, source);
    case 101:
        throw Sqlite_done_exception(text, source);
    default:
        // The switch compares the whole number, not its low byte: the extended code 2067, a kind
        // of constraint failure, ends here and not at case 19. A handler for Sqlite_exception does
        // not catch this type, and `source` is not carried along.
        throw std::runtime_error(std::to_string(result_code) + text);
    }
}

} // namespace Vorl_runtimecore::Common
