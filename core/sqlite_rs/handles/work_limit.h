#pragma once

#include <cstdint>

struct sqlite3;

namespace Vorl_runtimecore::Sqlite_rs {

// A work limit ends queries that would never end. During its life, the statements that its thread
// runs on any connection fail with Sqlite_interrupt_exception once they have together taken that
// many steps of SQLite's machine. It is not for edits, whose transaction would be rolled back.
class Work_limit {
public:
    explicit Work_limit(std::int64_t steps);
    Work_limit(const Work_limit&) = delete;
    Work_limit& operator=(const Work_limit&) = delete;
    ~Work_limit();

    bool is_exceeded() const { return steps_left_ < 0; }

    // Each Connection calls this when it opens.
    static void watch(sqlite3* connection);

private:
    std::int64_t steps_left_;
    Work_limit* const outer_;
};

} // namespace Vorl_runtimecore::Sqlite_rs
