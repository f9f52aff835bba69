#pragma once

#include <array>
#include <condition_variable>
#include <cstddef>
#include <mutex>
#include <thread>
#include <vector>

namespace Vorl_runtimecore::Common {

// A lock that many readers or one writer may hold. Take it with Read_locker or Write_locker.
//
// Once a writer waits, no new reader gets in, but a thread that already reads may lock again, so
// that it can finish. Nothing else is re-entrant: a writer that locks again and a reader that asks
// to write wait for themselves. Writers get in in no particular order.
class Read_write_lock {
public:
    Read_write_lock() = default;
    Read_write_lock(const Read_write_lock&) = delete;
    Read_write_lock& operator=(const Read_write_lock&) = delete;

    // Stops the process when the lock is still held.
    ~Read_write_lock();

    void lock_read();
    void lock_write();

    // Gives back one read lock of the calling thread, or the write lock. Throws
    // Internal_error_exception, and changes nothing, when there is none to give back.
    void unlock();

private:
    struct Reader {
        std::thread::id thread; // of no thread in a free slot
        std::size_t locks = 0;
    };

    Reader* find_reader_(std::thread::id thread);

    template <class Condition>
    void wait_until_(std::unique_lock<std::mutex>& lock, Condition condition);

    std::mutex mutex_;
    std::condition_variable released_;
    bool writer_ = false; // from the moment a writer announces itself until it unlocks
    std::size_t reader_count_ = 0;
    std::array<Reader, 8> readers_; // reading allocates only when more threads than these do
    std::vector<Reader> more_readers_;
};

// Holds a read lock for a scope.
class [[nodiscard]] Read_locker {
public:
    explicit Read_locker(Read_write_lock& lock) : lock_(lock) { lock_.lock_read(); }
    Read_locker(const Read_locker&) = delete;
    Read_locker& operator=(const Read_locker&) = delete;
    ~Read_locker() { lock_.unlock(); }

private:
    Read_write_lock& lock_;
};

// Holds the write lock for a scope.
class [[nodiscard]] Write_locker {
public:
    explicit Write_locker(Read_write_lock& lock) : lock_(lock) { lock_.lock_write(); }
    Write_locker(const Write_locker&) = delete;
    Write_locker& operator=(const Write_locker&) = delete;
    ~Write_locker() { lock_.unlock(); }

private:
    Read_write_lock& lock_;
};

} // namespace Vorl_runtimecore::Common
