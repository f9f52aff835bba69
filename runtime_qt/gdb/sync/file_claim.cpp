#include "runtime_qt/gdb/sync/file_claim.h"

#include <QLockFile>

namespace VorlRuntimeQt {

File_claim try_to_claim(const QString& path) {
    auto lock = std::make_shared<QLockFile>(path + ".lock");
    lock->setStaleLockTime(0);
    if (lock->tryLock())
        return lock;
    if (lock->error() != QLockFile::LockFailedError)
        throw Job_failure("Unable to write file: " + path + ".lock");
    return nullptr;
}

Job<File_claim> claim(QString path) {
    File_claim lock;
    while (!(lock = try_to_claim(path)))
        co_await pause_for(std::chrono::milliseconds(50));
    co_return lock;
}

} // namespace VorlRuntimeQt
