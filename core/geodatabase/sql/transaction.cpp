/*
 * Passes the start and end of a transaction on to the connection, which knows how deep each one is
 * nested. No state is kept here: the depth is asked for anew, since an outer transaction may have
 * ended this one.
 */
#include "core/geodatabase/sql/transaction.h"

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/sql/sqlite_database.h"

namespace Vorl_runtimecore::Geodatabase {

Transaction::~Transaction() {
    // `depth_` would throw for a transaction that has ended, which a destructor must not do.
    if (const auto depth = connection_->depth_of_(*this))
        connection_->abort_(*depth);
}

void Transaction::start() {
    if (is_started())
        throw Transaction_started_exception("", this_library);
    connection_->begin_(*this);
}

void Transaction::commit() {
    connection_->commit_(depth_());
}

void Transaction::abort() {
    connection_->abort_(depth_());
}

bool Transaction::is_started() const {
    return connection_->depth_of_(*this).has_value();
}

std::size_t Transaction::depth_() const {
    const auto depth = connection_->depth_of_(*this);
    if (!depth)
        throw Transaction_not_started_exception("", this_library);
    return *depth;
}

} // namespace Vorl_runtimecore::Geodatabase
