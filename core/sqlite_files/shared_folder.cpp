#include "core/sqlite_files/shared_folder.h"

#include "core/sqlite_files/log_origin.h"
#include "core/sqlite_files/reserved_room.h"
#include "core/sqlite_files/safe_files.h"

#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

namespace Vorl_runtimecore::Sqlite_files {

namespace {

// Those of one computer that tell no device of their own, and those that several computers have on
// one device.
constexpr std::uint32_t zfs = 0x2fc12fc1, bcachefs = 0xca451a4e, ubifs = 0x24051905,
                        aufs = 0x61756673, gfs2 = 0x01161970;
constexpr std::uint32_t local_without_device[] = {BTRFS_SUPER_MAGIC,
                                                  OVERLAYFS_SUPER_MAGIC,
                                                  TMPFS_MAGIC,
                                                  RAMFS_MAGIC,
                                                  ECRYPTFS_SUPER_MAGIC,
                                                  zfs,
                                                  bcachefs,
                                                  ubifs,
                                                  aufs};
constexpr std::uint32_t shared_on_device[] = {OCFS2_SUPER_MAGIC, gfs2};

bool contains(const auto& list, std::uint32_t type) {
    return std::ranges::find(list, type) != std::end(list);
}

// Writes the log of a database into it, and leaves it without one. Returns a code of SQLite:
// SQLITE_BUSY if somebody has the database open with its log, or is reading, and SQLITE_CANTOPEN if
// the file or its folder cannot be written, or the log belongs to another file.
int end_shared_log(const std::string& path) {
    const Guarded_database opened(path);
    const std::string folder = path.substr(0, path.rfind('/') + 1);
    if (!opened.file || sqlite3_db_readonly(opened.handle, "main") == 1 ||
        access(folder.c_str(), W_OK) != 0)
        return SQLITE_CANTOPEN;
    const auto run = [&](const char* sql) {
        return sqlite3_exec(opened.handle, sql, nullptr, nullptr, nullptr);
    };
    int code = run("PRAGMA schema_version"); // which takes the only lock
    if (code == SQLITE_OK && is_log_of_another(path, opened.file)) {
        sqlite3_db_config(opened.handle, SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        code = SQLITE_CANTOPEN;
    }
    if (code == SQLITE_OK)
        code = run("PRAGMA journal_mode = DELETE");
    if (code == SQLITE_OK)
        unlink((path + "-shm").c_str()); // the index of who had the log
    return code;
}

// SQLite takes a file's lock by the descriptor of the first connection of the process that needs
// it, and gives it back by that of the last. File servers may count a lock to its descriptor, and
// keep it until that is closed. So the first is made to be the last, too, and only it may write. If
// it cannot wait so long, the last gives the lock back for it.
class Lock_order {
public:
    // Takes the lock to read. It is busy if another thread has it, but has not got it yet or is
    // giving it back, or if another is to write next.
    int join(const char* path, sqlite3_file* file, const sqlite3_io_methods& system) {
        std::unique_lock guard(mutex_);
        Lock& lock = locks_[path];
        const bool is_open =
            lock.admits_others || lock.users.empty() || lock.users[0].thread == this_thread_();
        const bool has_joined = std::ranges::count(lock.users, this_thread_(), &User::thread) > 0;
        if (!has_joined && (!is_open || lock.is_kept_for_another())) // who has joined is waited for
            return SQLITE_BUSY;
        const bool is_first = lock.users.empty();
        if (is_first) {
            lock.holder = file;
            lock.users.push_back({file, this_thread_()});
            guard.unlock();
        }
        const int code = system.xLock(file, SQLITE_LOCK_SHARED); // only the first asks the server
        if (!is_first && code == SQLITE_OK)
            lock.users.push_back({file, this_thread_()});
        return code;
    }

    // For who has joined. Whoever may not write yet tries again soon. Until then no other thread
    // joins, as there might always be one that reads.
    bool may_write(const char* path, sqlite3_file* file) {
        constexpr std::chrono::milliseconds longest_pause(100);

        const std::lock_guard guard(mutex_);
        Lock& lock = locks_[path];
        const bool is_holder = lock.holder == file;
        if (!lock.is_kept_for_another()) {
            lock.next_writer = this_thread_();
            lock.kept_until = is_holder ? Clock::time_point() : Clock::now() + longest_pause;
        }
        return is_holder;
    }

    // For who has joined, and keeps the lock.
    void admit_others(const char* path, sqlite3_file* file) {
        const std::lock_guard guard(mutex_);
        Lock& lock = locks_[path];
        lock.admits_others |= lock.holder == file;
    }

    // Gives the lock back, if the file has it. What others read takes no longer than copying it,
    // but they could be waiting for this thread.
    int leave(const char* path, sqlite3_file* file, const sqlite3_io_methods& system) {
        std::unique_lock guard(mutex_);
        Lock& lock = locks_[path];
        if (std::ranges::count(lock.users, file, &User::file) == 0)
            return SQLITE_OK;
        if (lock.holder == file) {
            lock.admits_others = false;
            changed_.wait_for(guard, std::chrono::seconds(2), [&] {
                return std::ranges::all_of(
                    lock.users, [](const User& user) { return user.thread == this_thread_(); });
            });
        }
        int code = SQLITE_OK;
        if (lock.users.size() > 1) {
            code = system.xUnlock(file, SQLITE_LOCK_NONE); // the server hears nothing of it
            std::erase_if(lock.users, [&](const User& user) { return user.file == file; });
            lock.admits_others |= lock.holder == file;
        } else {
            sqlite3_file* const absent = lock.holder == file ? nullptr : lock.holder;
            lock.admits_others = false;
            lock.is_given_back = true;
            guard.unlock();
            if (absent)
                system.xLock(absent, SQLITE_LOCK_SHARED); // as above
            code = system.xUnlock(file, SQLITE_LOCK_NONE);
            if (absent)
                code = system.xUnlock(absent, SQLITE_LOCK_NONE);
            guard.lock();
            lock.users.clear();
            lock.holder = nullptr;
            lock.is_given_back = false;
        }
        changed_.notify_all();
        return code;
    }

    // For a file that has left and will be closed. SQLite keeps its descriptor open for as long as
    // others have the lock.
    void forget(const char* path, sqlite3_file* file) {
        std::unique_lock guard(mutex_);
        Lock& lock = locks_[path];
        changed_.wait(guard, [&] { return lock.holder != file || !lock.is_given_back; });
        if (lock.holder == file)
            lock.holder = nullptr;
    }

private:
    using Clock = std::chrono::steady_clock;

    struct User {
        sqlite3_file* file;
        std::thread::id thread;
    };
    struct Lock {
        std::vector<User> users;
        sqlite3_file* holder = nullptr; // whose descriptor has the lock, also if it has left
        bool admits_others = false;
        bool is_given_back = false;
        std::thread::id next_writer;
        Clock::time_point kept_until; // for that thread

        bool is_kept_for_another() const {
            return next_writer != this_thread_() && Clock::now() < kept_until;
        }
    };

    static std::thread::id this_thread_() { return std::this_thread::get_id(); }

    std::mutex mutex_;
    std::condition_variable changed_;
    std::map<std::string, Lock, std::less<>> locks_; // by the file's path
};

// Never destroyed, as other threads may outlast main().
Lock_order& lock_order() {
    static Lock_order& order = *new Lock_order;
    return order;
}

} // namespace

bool may_be_shared(const std::string& file) {
    struct statfs system {};
    struct stat status {};
    if (statfs(file.c_str(), &system) != 0 || stat(file.c_str(), &status) != 0)
        return true;
    const auto type = std::uint32_t(system.f_type);
    return major(status.st_dev) != 0 ? contains(shared_on_device, type)
                                     : !contains(local_without_device, type);
}

void refuse_shared_log(const char* path, sqlite3_file* file) {
    if (may_be_shared(path))
        file->pMethods->xFileControl(file, refuses_log, const_cast<char*>(path));
}

bool is_shared(sqlite3* database) {
    sqlite3_file* file = nullptr;
    return sqlite3_file_control(database, "main", SQLITE_FCNTL_FILE_POINTER, &file) == SQLITE_OK &&
           file && file->pMethods && file->pMethods->iVersion == version_without_index;
}

int lock_shared(const char* path, sqlite3_file* file, const sqlite3_io_methods& system, int level) {
    if (level != SQLITE_LOCK_SHARED)
        return lock_order().may_write(path, file) ? system.xLock(file, level) : SQLITE_BUSY;
    int code = lock_order().join(path, file, system);
    // Who has a log open holds such a lock throughout, and to begin one takes the only lock.
    while (code == SQLITE_OK && says_it_has_log(file)) {
        system.xUnlock(file, SQLITE_LOCK_NONE);
        code = end_shared_log(path);
        if (code == SQLITE_OK)
            code = system.xLock(file, level);
    }
    if (code == SQLITE_OK)
        lock_order().admit_others(path, file);
    else
        lock_order().leave(path, file, system);
    return code;
}

int unlock_shared(const char* path, sqlite3_file* file, const sqlite3_io_methods& system,
                  int level) {
    return level == SQLITE_LOCK_NONE ? lock_order().leave(path, file, system)
                                     : system.xUnlock(file, level);
}

void close_shared(const char* path, sqlite3_file* file, const sqlite3_io_methods& system) {
    lock_order().leave(path, file, system);
    lock_order().forget(path, file);
}

} // namespace Vorl_runtimecore::Sqlite_files
