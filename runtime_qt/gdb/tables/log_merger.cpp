#include "runtime_qt/gdb/tables/log_merger.h"

namespace VorlRuntimeQt {

namespace {

using namespace std::chrono_literals;

constexpr auto soon = 500ms;
constexpr auto quietTime = 3s;
constexpr auto longestDelay = 10s;

} // namespace

// Edits come from several threads, and from syncs.
struct LogMerger::Bell {
    std::mutex mutex;
    LogMerger* merger; // null once it is gone
    bool isRinging = false;

    void ring() {
        const std::lock_guard lock(mutex);
        if (merger && !std::exchange(isRinging, true))
            QMetaObject::invokeMethod(
                merger, [target = merger] { target->noteEdit(); }, Qt::QueuedConnection);
    }
};

LogMerger::LogMerger(std::weak_ptr<Database> database, QObject* parent)
    : QTimer(parent), database_(std::move(database)), bell_(new Bell{{}, this}),
      listener_(std::make_shared<Database::Listener>([bell = bell_] { bell->ring(); })) {
    setSingleShot(true);
    callOnTimeout(this, [this] { merge(); });
    if (const auto opened = database_.lock())
        opened->add_edit_listener(listener_);
    start(soon); // a process that was killed may have left edits
}

LogMerger::~LogMerger() {
    const std::lock_guard lock(bell_->mutex);
    bell_->merger = nullptr;
}

void LogMerger::noteEdit() {
    {
        const std::lock_guard lock(bell_->mutex);
        bell_->isRinging = false;
    }
    const Clock::time_point now = Clock::now();
    if (now - lastEdit_ > quietTime)
        mergeBy_ = now + soon;
    lastEdit_ = now;
    const auto delay = std::min<Clock::duration>(quietTime, mergeBy_ - now);
    start(std::max(0ms, std::chrono::duration_cast<std::chrono::milliseconds>(delay)));
}

void LogMerger::merge() {
    const std::shared_ptr<Database> database = database_.lock();
    if (!database)
        deleteLater();
    else if (database->merge_log())
        mergeBy_ = Clock::now() + longestDelay;
    else
        start(soon); // somebody is in the way
}

} // namespace VorlRuntimeQt
