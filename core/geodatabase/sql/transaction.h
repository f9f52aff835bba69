#pragma once

#include <memory>

namespace Vorl_runtimecore::Geodatabase {

class Sqlite_database;

// A Transaction makes the edits between its start and its commit one change. It is aborted if it
// is destroyed before it has ended, and can be started again afterwards.
//
// The outermost one of a database holds the write lock from its start: other writers wait, readers
// do not until it commits. One that starts while another is open is nested in it, and ends with it
// at the latest.
class Transaction {
public:
    // The pointer keeps the whole Database alive; see Database::create_transaction.
    explicit Transaction(std::shared_ptr<Sqlite_database> connection)
        : connection_(std::move(connection)) {}
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
    ~Transaction();

    // Throws Transaction_started_exception if it is started already.
    void start();

    // These throw Transaction_not_started_exception unless it is started. After a failed commit it
    // still is, and can only be relied on to abort.
    void commit();
    void abort();

    bool is_started() const;

private:
    std::size_t depth_() const;

    std::shared_ptr<Sqlite_database> connection_;
};

} // namespace Vorl_runtimecore::Geodatabase
