#pragma once

#include <QString>

// The system's lock on a file or folder, which other processes respect that lock it too. It ends
// with its process, however that comes about. QLockFile goes by what its file says, and so takes
// one that a power cut has left empty for held, for ever.
class PathLock {
public:
    enum class Wait { No, Yes };

    // `flags` are those of open(2).
    explicit PathLock(const QString& path, int flags, Wait wait = Wait::No);
    ~PathLock();
    Q_DISABLE_COPY_MOVE(PathLock)

    bool isHeld() const { return m_error == 0; }
    // Why it isn't held, as an errno: EWOULDBLOCK while somebody else holds it. A file system
    // without locks gives another.
    int error() const { return m_error; }
    // Whether the path still names what is locked: its former holder may have removed that.
    bool isInPlace() const;

private:
    const QString m_path;
    const int m_descriptor;
    const int m_error;
};
