/*
 * Drives merges with one single-shot timer, which each edit and each unfinished merge starts anew,
 * while `mergeBy_` bounds how long edits can put a merge off.
 */
#include "runtime_qt/gdb/tables/log_merger.h"

namespace VorlRuntimeQt {

namespace {

using namespace std::chrono_literals;

constexpr auto soon = 500ms;
constexpr auto quietTime = 3s;
constexpr auto longestDelay = 10s;

} // namespace

LogMerger::LogMerger(std::weak_ptr<Database> database, QObject* parent)
    : QTimer(parent), database_(std::move(database)),
      listener_(listenToEdits(database_, this, [this] { noteEdit(); })) {
    setSingleShot(true);
    callOnTimeout(this, [this] { merge(); });
    start(soon); // a process that was killed may have left edits
}

void LogMerger::noteEdit() {
    const Clock::time_point now = Clock::now();
    if (now - lastEdit_ > quietTime)
        mergeBy_ = now + soon;
    lastEdit_ = now;
    // After a quiet time this gives 500 ms. If a merge ended 8 s ago, `mergeBy_` is 2 s away and
    // wins over the 3 s of quiet. Once it has passed, the difference is negative and the timer
    // gets 0.
    const auto delay = std::min<Clock::duration>(quietTime, mergeBy_ - now);
    start(std::max(0ms, std::chrono::duration_cast<std::chrono::milliseconds>(delay)));
}

void LogMerger::merge() {
    const std::shared_ptr<Database> database = database_.lock();
    if (!database)
        return deleteLater();
    std::string failure;
    const bool isMerged = database->merge_log(&failure);
    if (isMerged || !failure.empty())
        mergeBy_ = Clock::now() + longestDelay;
    if (!isMerged)
        start(failure.empty() ? soon : longestDelay); // or somebody is in the way
    if (!failure.empty() && !hasFailed_)
        qWarning("%s", failure.c_str());
    // Stays set through silent retries, so only a successful merge allows another warning.
    hasFailed_ = !isMerged && (hasFailed_ || !failure.empty());
}

} // namespace VorlRuntimeQt
