/*
 * Claims a path by locking a file beside it, either in a single try or again every 50 ms until
 * that succeeds. The lock goes with the last copy of the pointer.
 */
#include "runtime_qt/gdb/sync/file_claim.h"

#include "utility_qt/path_lock.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>

namespace VorlRuntimeQt {

File_claim try_to_claim(const QString& path) {
    const QString name = path + ".lock";
    for (;;) {
        auto lock = std::make_unique<PathLock>(name, O_RDWR | O_CREAT | O_NOFOLLOW);
        if (lock->error() == EWOULDBLOCK)
            return nullptr;
        if (!lock->isHeld())
            throw Job_failure("Unable to write file: " + name);
        // Its former holder removes it before it lets go.
        if (lock->isInPlace())
            return File_claim(lock.release(), [name](PathLock* held) {
                // Removed while still locked: whoever gets the lock next then finds it out of
                // place and opens a new file.
                QFile::remove(name);
                delete held;
            });
    }
}

Job<File_claim> claim(QString path) {
    File_claim lock;
    while (!(lock = try_to_claim(path)))
        co_await pause_for(std::chrono::milliseconds(50));
    co_return lock;
}

} // namespace VorlRuntimeQt
