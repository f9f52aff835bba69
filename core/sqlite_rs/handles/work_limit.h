#pragma once

#include <cstdint>
#include <stop_token>

namespace Vorl_runtimecore::Sqlite_rs {

// A work limit ends queries that would never end. During its life, the statements that its thread
// runs on any connection fail with Sqlite_interrupt_exception once they have together taken that
// many steps of SQLite's machine, or once nobody waits for them any more. It is not for edits,
// whose transaction would be rolled back.
class Work_limit {
public:
    explicit Work_limit(std::int64_t steps);
    explicit Work_limit(std::stop_token stop);
    Work_limit(const Work_limit&) = delete;
    Work_limit& operator=(const Work_limit&) = delete;
    ~Work_limit();

    bool is_exceeded() const { return steps_left_ < 0; }

    // Each connection's progress handler calls this. Takes so many steps from the thread's limit,
    // if it has one, and returns whether that is exceeded.
    static bool count(int steps);

    // Whether nobody waits any more for what this thread does.
    static bool is_unwanted();

private:
    std::int64_t steps_left_;
    const std::stop_token stop_;
    Work_limit* const outer_;
};

} // namespace Vorl_runtimecore::Sqlite_rs
