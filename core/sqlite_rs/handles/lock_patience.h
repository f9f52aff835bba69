#pragma once

#include <chrono>

namespace Vorl_runtimecore::Sqlite_rs {

class Connection;

// During its life its thread waits no longer than that for what others have locked, however patient
// a connection is. The thread of a window never waits for more than two seconds, and not at all for
// a connection on which that has just been in vain.
class Lock_patience {
public:
    explicit Lock_patience(std::chrono::milliseconds most);
    Lock_patience(const Lock_patience&) = delete;
    Lock_patience& operator=(const Lock_patience&) = delete;
    ~Lock_patience();

    // For a connection that has waited for so long: whether to go on. A Long_change ends soon.
    static bool lasts(const Connection& waiting, std::chrono::steady_clock::duration waited,
                      bool is_for_long_change);

private:
    const std::chrono::milliseconds outer_;
};

// For what only reads, and is asked again if that was in vain. Meanwhile it may keep others from
// the only connection to a file.
inline constexpr std::chrono::milliseconds brief_patience(100);

} // namespace Vorl_runtimecore::Sqlite_rs
