/*
 * Writes a file that gets its final name only in commit(). The constructor opens it without a name
 * if the system can do that, and under a random one otherwise; isOpen() tells whether either
 * worked. After the writes, commit() links or renames it to the path, and the destructor closes
 * and removes what is left.
 */
#include "framework/zip/replacement_file.h"

#include <QFile>
#include <QRandomGenerator>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

ReplacementFile::ReplacementFile(const QString& path, bool isPrivate)
    : m_path(QFile::encodeName(path)), m_mode(isPrivate ? 0600 : 0666) {
    if (!path.isEmpty() && !openUnnamed())
        openNamed();
}

ReplacementFile::~ReplacementFile() {
    if (isOpen())
        ::close(m_descriptor);
    if (m_isNamed)
        ::unlink(m_temporaryPath);
}

// The same folder means the same file system, which link and rename need. For "out/a.zip" this
// gives "out/" and the name; for "a.zip" the bare name.
QByteArray ReplacementFile::besidePath(const QByteArray& name) const {
    return m_path.left(m_path.lastIndexOf('/') + 1) + name;
}

QByteArray ReplacementFile::unusedPath() const {
    return besidePath(".partial-" +
                      QByteArray::number(QRandomGenerator::global()->generate64(), 36));
}

// Such a file needs no renaming, and a crash leaves nothing of it. Memory cards don't have them.
bool ReplacementFile::openUnnamed() {
    static const bool canBeLinked = ::access("/proc/self/fd", X_OK) == 0;
    if (canBeLinked)
        m_descriptor = ::open(besidePath("."), O_WRONLY | O_TMPFILE | O_CLOEXEC, m_mode);
    if (isOpen())
        m_temporaryPath = "/proc/self/fd/" + QByteArray::number(m_descriptor);
    return isOpen();
}

void ReplacementFile::openNamed() {
    const QByteArray name = unusedPath();
    m_descriptor = ::open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, m_mode);
    m_isNamed = isOpen();
    if (m_isNamed)
        m_temporaryPath = name;
}

// The path in /proc is a symbolic link, which has to be followed to reach the file itself. An
// existing file at `path` makes this fail.
bool ReplacementFile::linkTo(const QByteArray& path) const {
    return ::linkat(AT_FDCWD, m_temporaryPath, AT_FDCWD, path, AT_SYMLINK_FOLLOW) == 0;
}

bool ReplacementFile::write(const char* bytes, size_t count) {
    while (count > 0) {
        const ssize_t written = ::write(m_descriptor, bytes, count);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return false;
        bytes += written;
        count -= written;
    }
    return true;
}

bool ReplacementFile::commit(const QDateTime& time) {
    // Modes and times are extras that some file systems of memory cards refuse.
    if (time.isValid()) {
        const timespec moment{time.toSecsSinceEpoch(), 0};
        const timespec times[] = {moment, moment};
        ::futimens(m_descriptor, times);
    }
    if (!m_isNamed) {
        if (linkTo(m_path)) // fails when there is an old file
            return ::close(std::exchange(m_descriptor, -1)) == 0;
        // Only a rename can replace a file, and it needs a name to start from. Once m_isNamed is
        // set, the destructor removes that name if a later step fails.
        const QByteArray name = unusedPath();
        if (!linkTo(name))
            return false;
        m_temporaryPath = name;
        m_isNamed = true;
    }
    struct stat old;
    if (::lstat(m_path, &old) == 0 && !S_ISLNK(old.st_mode)) {
        // Without the wait, a power cut after the rename could leave neither the old content nor
        // the new. The old file's mode is then taken over, for a private file just the owner's
        // part: 0644 becomes 0600.
        if (!S_ISREG(old.st_mode) || ::fdatasync(m_descriptor) != 0)
            return false;
        ::fchmod(m_descriptor, old.st_mode & (m_mode == 0600 ? 0700 : 0777));
    }
    if (::close(std::exchange(m_descriptor, -1)) != 0 || ::rename(m_temporaryPath, m_path) != 0)
        return false;
    m_isNamed = false;
    return true;
}
