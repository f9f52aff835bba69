#include "runtime_qt/gdb/sync/file_claim.h"

#include <QFile>

#include <sys/file.h>
#include <sys/stat.h>

namespace VorlRuntimeQt {
namespace {

bool is_still_in_place(const QFile& file) {
    struct stat opened, named;
    return ::fstat(file.handle(), &opened) == 0 &&
           ::stat(QFile::encodeName(file.fileName()), &named) == 0 && opened.st_ino == named.st_ino;
}

} // namespace

// The lock is the kernel's, and ends with its process. QLockFile goes by what its file says, and so
// takes one that a power cut has left empty for held, for ever.
File_claim try_to_claim(const QString& path) {
    const Job_failure unwritable("Unable to write file: " + path + ".lock");
    for (;;) {
        auto file = std::make_unique<QFile>(path + ".lock");
        if (!file->open(QIODevice::ReadWrite))
            throw unwritable;
        if (::flock(file->handle(), LOCK_EX | LOCK_NB) != 0)
            return errno == EWOULDBLOCK ? nullptr : throw unwritable;
        // Its former holder may have removed it meanwhile, which it does before it lets go.
        if (is_still_in_place(*file))
            return File_claim(file.release(), [](QFile* held) {
                QFile::remove(held->fileName());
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
