#pragma once

#include "core/common/sqlite_exceptions.h"
#include "core/sqlite_rs/handles/lock_patience.h"
#include "runtime_qt/core/job.h"

namespace VorlRuntimeQt {

// As `on_pool`, for work that only reads a database. While another program has locked the file, it
// is done again and again, and holds no thread in between.
template <class Work, class... Arguments>
Job<std::invoke_result_t<Work, Arguments...>> once_unlocked(Work work, Arguments... arguments) {
    using Result = std::invoke_result_t<Work, Arguments...>;
    using Function = Result (*)(Work, Arguments...);
    const Function read_briefly = [](Work read, Arguments... given) -> Result {
        namespace Sqlite = Vorl_runtimecore::Sqlite_rs;
        const Sqlite::Lock_patience patience(Sqlite::brief_patience);
        return read(std::move(given)...);
    };
    while (true) {
        try {
            co_return co_await on_pool(read_briefly, work, arguments...);
        } catch (const Vorl_runtimecore::Common::Sqlite_busy_exception&) {
        }
        co_await pause_for(std::chrono::milliseconds(250));
    }
}

} // namespace VorlRuntimeQt
