#pragma once

#include <cstdint>

namespace Vorl_runtimecore::Sqlite_rs {

// During its life, what SQLite takes on this thread is limited, beyond what it has at the
// beginning; the statement that wants more fails with SQLITE_NOMEM. Other threads don't notice.
class Memory_limit {
public:
    explicit Memory_limit(std::int64_t bytes);
    Memory_limit(const Memory_limit&) = delete;
    Memory_limit& operator=(const Memory_limit&) = delete;
    ~Memory_limit();

    // SQLite can be told to count for each thread only before its first use in the process. Where
    // that was too late, a statement must ask now and then whether it has to stop. That goes by the
    // memory of all threads.
    static bool is_exceeded();

private:
    const std::int64_t former_left_;
    const std::int64_t former_ceiling_;
    const std::int64_t bytes_;
};

} // namespace Vorl_runtimecore::Sqlite_rs
