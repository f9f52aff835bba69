/*
 * Admits readers and writers through one mutex and one condition variable, with a slot for each
 * reading thread. A writer sets `writer_`, which holds off new readers, then waits for
 * `reader_count_` to fall to 0. Unlocking tells from that count whether a reader or the writer
 * leaves.
 */
#include "core/common/read_write_lock.h"

#include "core/common/exception.h"
#include "core/common/report.h"

namespace Vorl_runtimecore::Common {

namespace {

// The exception ends the process, whose last words would show only its label.
[[noreturn]] void report_lock_in_place() {
    const char* message = "Lock is in-place during destruction!";
    report("%s", message);
    throw Internal_error_exception(message, Library::common);
}

} // namespace

Read_write_lock::~Read_write_lock() {
    if (writer_ || reader_count_ != 0)
        report_lock_in_place();
}

// Most critical sections are over sooner than a thread could fall asleep and be woken.
template <class Condition>
void Read_write_lock::wait_until_(std::unique_lock<std::mutex>& lock, Condition condition) {
    constexpr int yields_before_sleep = 4;
    for (int i = 0; i < yields_before_sleep && !condition(); ++i) {
        lock.unlock();
        std::this_thread::yield();
        lock.lock();
    }
    released_.wait(lock, condition);
}

void Read_write_lock::lock_read() {
    const std::thread::id self = std::this_thread::get_id();
    std::unique_lock lock(mutex_);
    // Must come before the wait: a thread that already reads would otherwise wait for a writer
    // that waits for it.
    if (Reader* reader = reader_count_ != 0 ? find_reader_(self) : nullptr) {
        ++reader->locks;
        return;
    }
    wait_until_(lock, [this] { return !writer_; });
    Reader* slot = find_reader_(std::thread::id());
    if (!slot)
        slot = &more_readers_.emplace_back();
    *slot = {self, 1};
    // Counts threads, not locks: one that locks three times adds 1 here and has 3 in its slot.
    ++reader_count_;
}

void Read_write_lock::lock_write() {
    std::unique_lock lock(mutex_);
    wait_until_(lock, [this] { return !writer_; });
    writer_ = true;
    wait_until_(lock, [this] { return reader_count_ == 0; });
}

void Read_write_lock::unlock() {
    const std::lock_guard lock(mutex_);
    // While there are readers, a set `writer_` only announces a writer, so the lock given back
    // must be a reader's.
    if (reader_count_ == 0) {
        if (!writer_)
            throw Internal_error_exception("Unlock called with no current locks!", Library::common);
        writer_ = false;
        // New readers and other writers sleep on the same event, so all are woken to check their
        // own conditions.
        released_.notify_all();
        return;
    }
    Reader* reader = find_reader_(std::this_thread::get_id());
    if (!reader)
        throw Internal_error_exception("Unlock called by thread that does not own lock!",
                                       Library::common);
    if (--reader->locks != 0)
        return;
    *reader = {};
    if (--reader_count_ == 0 && writer_)
        released_.notify_all();
}

Read_write_lock::Reader* Read_write_lock::find_reader_(std::thread::id thread) {
    for (Reader& reader : readers_)
        if (reader.thread == thread)
            return &reader;
    for (Reader& reader : more_readers_)
        if (reader.thread == thread)
            return &reader;
    return nullptr;
}

} // namespace Vorl_runtimecore::Common
