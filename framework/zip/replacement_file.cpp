#include "framework/zip/replacement_file.h"

#include <QFile>
#include <QRandomGenerator>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

ReplacementFile::ReplacementFile(const QString& path) : m_path(QFile::encodeName(path)) {
    if (path.isEmpty())
        return;
    const QByteArray name = m_path.left(m_path.lastIndexOf('/') + 1) + ".partial-" +
                            QByteArray::number(QRandomGenerator::global()->generate64(), 36);
    m_descriptor = ::open(name, O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (isOpen())
        m_temporaryPath = name;
}

ReplacementFile::~ReplacementFile() {
    if (isOpen())
        ::close(m_descriptor);
    if (!m_temporaryPath.isEmpty())
        ::unlink(m_temporaryPath);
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
    struct stat old;
    if (::lstat(m_path, &old) == 0 && !S_ISLNK(old.st_mode)) {
        if (!S_ISREG(old.st_mode) || ::fdatasync(m_descriptor) != 0)
            return false;
        ::fchmod(m_descriptor, old.st_mode & 0777);
    }
    if (time.isValid()) {
        const timespec moment{time.toSecsSinceEpoch(), 0};
        const timespec times[] = {moment, moment};
        ::futimens(m_descriptor, times);
    }
    if (::close(std::exchange(m_descriptor, -1)) != 0 || ::rename(m_temporaryPath, m_path) != 0)
        return false;
    m_temporaryPath.clear();
    return true;
}
