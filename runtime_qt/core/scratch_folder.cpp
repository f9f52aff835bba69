#include "runtime_qt/core/scratch_folder.h"

#include "runtime_qt/core/recovery_folder.h"

#include <QDir>
#include <QTemporaryDir>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <memory>
#include <mutex>

namespace VorlRuntimeQt {
namespace {

constexpr char prefix[] = "kartix-scratch-";
constexpr char mark_name[] = "/in-use";

// The system gives the lock up when its process ends, however that comes about.
class Locked_file {
public:
    Locked_file(const QString& path, int flags)
        : file_(::open(QFile::encodeName(path), flags | O_CLOEXEC | O_NOFOLLOW, 0600)),
          is_locked_(file_ >= 0 && ::flock(file_, LOCK_EX | LOCK_NB) == 0) {}
    ~Locked_file() {
        if (file_ >= 0)
            ::close(file_);
    }
    Q_DISABLE_COPY_MOVE(Locked_file)

    bool is_locked() const { return is_locked_; }

private:
    const int file_;
    const bool is_locked_;
};

struct Scratch {
    Scratch() {
        // The mark gets its name once it is locked, so that nobody takes it for an abandoned one.
        const QString mark = folder.path() + mark_name;
        if (folder.isValid())
            lock = std::make_unique<Locked_file>(mark + "-soon", O_RDWR | O_CREAT | O_EXCL);
        if (!lock || !lock->is_locked() || !QFile::rename(mark + "-soon", mark))
            qWarning("A temporary folder cannot be made: %s", qUtf8Printable(folder.errorString()));
    }

    QTemporaryDir folder{QDir::temp().filePath(QString(prefix) + "XXXXXX")};
    std::unique_ptr<Locked_file> lock;
};

} // namespace

void remove_abandoned_scratch_folders() {
    const QFileInfoList folders = QDir::temp().entryInfoList(
        {QString(prefix) + '*'}, QDir::Dirs | QDir::Hidden | QDir::NoSymLinks);
    for (const QFileInfo& folder : folders) {
        if (folder.ownerId() != ::geteuid())
            continue;
        const Locked_file mark(folder.filePath() + mark_name, O_RDWR);
        if (mark.is_locked() && !clear_directory(folder.filePath(), true))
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
    return scratch->folder.isValid() ? scratch->folder.path() : QDir::tempPath();
}

} // namespace VorlRuntimeQt
