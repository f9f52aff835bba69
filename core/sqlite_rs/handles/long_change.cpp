/*
 * Keeps a list, shared by all threads under one mutex, of the long writes in progress. The
 * constructor enters a change with its file, thread and start, the destructor removes it, and
 * is_in_way searches the list for whoever waits.
 */
#include "core/sqlite_rs/handles/long_change.h"

#include "core/sqlite_rs/handles/schema_limits.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <thread>
#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

using Clock = std::chrono::steady_clock;

// An edit may wait so long. What takes no longer need not be made again for it.
constexpr std::chrono::milliseconds shortest_long_change(250);

// The owner's address identifies an entry, as one file may be listed more than once. The thread is
// the one that constructed the Long_change.
struct Running_change {
    const Long_change* owner;
    std::string file;
    std::stop_source stop;
    std::thread::id thread;
    Clock::time_point began;
};

struct Running_changes {
    std::mutex mutex;
    std::vector<Running_change> list;
};

// Never destroyed, as other threads may outlast main().
Running_changes& running_changes() {
    static Running_changes& changes = *new Running_changes;
    return changes;
}

} // namespace

Long_change::Long_change(std::string file, std::stop_source stop) {
    const std::lock_guard guard(running_changes().mutex);
    running_changes().list.push_back(
        {this, std::move(file), std::move(stop), std::this_thread::get_id(), Clock::now()});
}

Long_change::~Long_change() {
    const std::lock_guard guard(running_changes().mutex);
    std::erase_if(running_changes().list,
                  [this](const Running_change& change) { return change.owner == this; });
}

bool Long_change::is_in_way(const std::string& file) {
    bool any = false;
    const std::lock_guard guard(running_changes().mutex);
    for (Running_change& change : running_changes().list) {
        // A thread's own change is passed over, since waiting for itself would never end. An empty
        // name matches nothing.
        if (file.empty() || change.file != file || change.thread == std::this_thread::get_id())
            continue;
        any = true;
        // A change that began 100 ms ago is left to finish; at 300 ms it is asked to stop.
        // Callbacks for the stop run right here with the mutex held, so they must not begin or end
        // a Long_change.
        if (Schema_limits::is_thread_of_window() &&
            Clock::now() - change.began > shortest_long_change)
            change.stop.request_stop();
    }
    return any;
}

} // namespace Vorl_runtimecore::Sqlite_rs
