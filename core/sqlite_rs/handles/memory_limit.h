#pragma once

#include <cstdint>
#include <limits>

namespace Vorl_runtimecore::Sqlite_rs {

// During its life, what SQLite takes on this thread is limited, beyond what it has at the
// beginning; the statement that wants more fails with SQLITE_NOMEM. Other threads don't notice.
//
// The limit can be one of time, too: `Must_stop` is asked before each long piece of memory, and now
// and then before a short one, and there is no more once it says yes. SQLite itself looks at the
// clock neither while it compiles a statement nor between two functions in one row.
class Memory_limit {
public:
    struct Must_stop {
        bool (*ask)(void* subject) = nullptr;
        void* subject = nullptr;
    };

    static constexpr std::int64_t unlimited = std::numeric_limits<std::int64_t>::max();

    explicit Memory_limit(std::int64_t bytes, Must_stop must_stop);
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
    const Must_stop former_must_stop_;
    const std::int64_t bytes_;
};

} // namespace Vorl_runtimecore::Sqlite_rs
