/*
 * Gives the process one temporary folder and sweeps up those of processes that have died. Each
 * folder holds a mark file that its process keeps locked while it lives. The sweep tries to lock
 * the marks it finds: getting the lock means that the folder's process is gone.
 */
#include "runtime_qt/core/scratch_folder.h"

#include "runtime_qt/core/recovery_folder.h"
#include "utility_qt/path_lock.h"

#include <QDir>
#include <QTemporaryDir>

#include <fcntl.h>
#include <unistd.h>

#include <memory>
#include <mutex>

namespace VorlRuntimeQt {
namespace {

constexpr char prefix[] = "kartix-scratch-";
constexpr char mark_name[] = "/in-use";

struct Scratch {
    Scratch() {
        // The mark gets its name once it is locked, so that nobody takes it for an abandoned one.
        const QString mark = folder.path() + mark_name;
        if (folder.isValid())
            lock = std::make_unique<PathLock>(mark + "-soon", O_RDWR | O_CREAT | O_EXCL);
        if (!lock || !lock->isHeld() || !QFile::rename(mark + "-soon", mark))
            qWarning("A temporary folder cannot be made: %s", qUtf8Printable(folder.errorString()));
    }

    // Declared before the lock and so destroyed after it: the mark is let go first, then
    // QTemporaryDir deletes the folder.
    QTemporaryDir folder{QDir::temp().filePath(QString(prefix) + "XXXXXX")};
    std::unique_ptr<PathLock> lock;
};

} // namespace

void remove_abandoned_scratch_folders() {
    const QFileInfoList folders = QDir::temp().entryInfoList(
        {QString(prefix) + '*'}, QDir::Dirs | QDir::Hidden | QDir::NoSymLinks);
    for (const QFileInfo& folder : folders) {
        if (folder.ownerId() != ::geteuid())
            continue;
        // Without O_CREAT, a folder whose process has not yet given the mark its name is left
        // alone.
        const PathLock mark(folder.filePath() + mark_name, O_RDWR | O_NOFOLLOW);
        if (mark.isHeld() && !clear_directory(folder.filePath(), true))
            qWarning("A temporary folder cannot be removed: %s", qUtf8Printable(folder.filePath()));
    }
}

QString scratch_folder() {
    static std::mutex mutex;
    static std::unique_ptr<const Scratch> scratch;
    const std::lock_guard lock(mutex);
    // Somebody may have tidied up since: apps run for weeks.
    if (!scratch || !QFileInfo::exists(scratch->folder.path()))
        scratch = std::make_unique<const Scratch>();
    // If no folder could be made, callers get the shared temporary path, and the next call tries
    // again.
    return scratch->folder.isValid() ? scratch->folder.path() : QDir::tempPath();
}

} // namespace VorlRuntimeQt
