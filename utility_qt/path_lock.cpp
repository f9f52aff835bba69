/*
 * Opens a path and holds an exclusive flock on the descriptor until the destructor closes it.
 */
#include "utility_qt/path_lock.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

// The descriptor is declared before the error, so the file is open when the lock is tried.
PathLock::PathLock(const QString& path, int flags, Wait wait)
    : m_path(path), m_descriptor(::open(QFile::encodeName(path), flags | O_CLOEXEC, 0666)),
      m_error(m_descriptor >= 0 &&
                      ::flock(m_descriptor, LOCK_EX | (wait == Wait::No ? LOCK_NB : 0)) == 0
                  ? 0
                  : errno) {}

PathLock::~PathLock() {
    if (m_descriptor >= 0)
        ::close(m_descriptor);
}

// While the locked file is open here, a new one under its name can't have the same inode.
bool PathLock::isInPlace() const {
    struct stat locked, named;
    return ::fstat(m_descriptor, &locked) == 0 && ::stat(QFile::encodeName(m_path), &named) == 0 &&
           locked.st_dev == named.st_dev && locked.st_ino == named.st_ino;
}
