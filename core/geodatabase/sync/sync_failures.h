#pragma once

// Which failures of a download leave room to go on.

#include "core/common/sqlite_exceptions.h"

namespace Vorl_runtimecore::Geodatabase {

template <class... Classes>
bool is_one_of(const Common::Exception& error) {
    return (dynamic_cast<const Classes*>(&error) || ...);
}

// Going on after these would pass over sound data, which the service never sends again.
inline bool is_storage_failure(const Common::Exception& error) {
    using namespace Common;
    return is_one_of<Sqlite_full_exception, Sqlite_ioerr_exception, Sqlite_nomem_exception,
                     Sqlite_busy_exception, Sqlite_abort_exception, Sqlite_readonly_exception,
                     Sqlite_cantopen_exception, Sqlite_interrupt_exception>(error);
}

// Whether the rows beside this one can still be written.
inline bool is_fault_of_row(const Common::Exception& error) {
    using namespace Common;
    return !is_storage_failure(error) &&
           !is_one_of<Sqlite_corrupt_exception, Sqlite_locked_exception>(error);
}

} // namespace Vorl_runtimecore::Geodatabase
