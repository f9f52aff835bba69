#include "core/geodatabase/database/long_change.h"

#include "core/geodatabase/database/database.h"
#include "core/sqlite_rs/handles/long_change.h"
#include "core/sqlite_rs/handles/work_limit.h"

#include <thread>

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr int most_interruptions = 10;

// Edits often come in groups, such as an observation and its photos.
constexpr std::chrono::seconds pause_for_edits(2);

} // namespace

void make_long_change(Database& database, const std::function<void()>& make) {
    make_long_change([&](bool gives_way) { return try_long_change(database, gives_way, make); });
}

void make_long_change(const std::function<bool(bool gives_way)>& attempt) {
    for (int left = most_interruptions; !attempt(left > 0); --left)
        std::this_thread::sleep_for(pause_for_edits);
}

// Its statements fail by a limit of their thread. After sqlite3_interrupt, all others of the
// connection would fail too, the edit's included, for as long as any is active.
bool try_long_change(Database& database, bool gives_way, const std::function<void()>& make) {
    gives_way &= !database.in_transaction();
    const auto transaction = database.start_transaction();
    const std::stop_source stop =
        gives_way ? std::stop_source() : std::stop_source(std::nostopstate);
    const Sqlite_rs::Long_change marked(database.get_file(), stop);
    std::exception_ptr failure;
    try {
        std::optional<Sqlite_rs::Work_limit> limit;
        if (gives_way)
            limit.emplace(stop.get_token());
        make();
    } catch (...) {
        failure = std::current_exception();
    }
    if (stop.stop_requested())
        return false;
    if (failure)
        std::rethrow_exception(failure);
    transaction->commit();
    return true;
}

} // namespace Vorl_runtimecore::Geodatabase
