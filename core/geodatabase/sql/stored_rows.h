#pragma once

#include "core/sqlite_rs/handles/connection.h"

#include <exception>

namespace Vorl_runtimecore::Geodatabase {

// Stored_rows are the current and the remaining rows of a query, copied into a temporary database
// so that the query can give up its lock. Few rows stay in memory; many go to the disk.
class Stored_rows {
public:
    // `query` is on a row, and is left rewound. If this throws it has not moved; a failure at a
    // later row is kept for `step` to throw.
    explicit Stored_rows(Sqlite_rs::Statement& query);

    // Like those of a Statement.
    bool step();
    Sqlite_rs::Value operator[](int column) const { return row_[column]; }

private:
    Sqlite_rs::Connection store_{"", Sqlite_rs::Connection::Access::create};
    Sqlite_rs::Statement row_; // holds the first row as its parameters, or walks the others
    Sqlite_rs::Statement later_rows_;
    std::exception_ptr failure_;
};

} // namespace Vorl_runtimecore::Geodatabase
