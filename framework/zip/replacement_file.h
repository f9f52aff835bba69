#pragma once

#include <QByteArray>
#include <QDateTime>

// A new file beside `path` that takes its place on commit(), and is removed otherwise.
//
// Unlike QSaveFile it waits for the disk only when an old file is at stake, which makes unpacking
// thousands of files many times faster; and it replaces a link at `path`, never what that leads to.
class ReplacementFile {
public:
    // A private file is for its owner alone from its first byte on, whatever the old one was.
    explicit ReplacementFile(const QString& path, bool isPrivate = false);
    ~ReplacementFile();
    Q_DISABLE_COPY_MOVE(ReplacementFile)

    bool isOpen() const { return m_descriptor >= 0; }
    // For code that opens the file itself. In the file system's encoding.
    const QByteArray& temporaryPath() const { return m_temporaryPath; }

    bool write(const char* bytes, size_t count);
    // A valid `time` becomes that of the last access and modification.
    bool commit(const QDateTime& time = {});

private:
    QByteArray besidePath(const QByteArray& name) const;
    QByteArray unusedPath() const;
    bool openUnnamed();
    void openNamed();
    bool linkTo(const QByteArray& path) const;

    QByteArray m_path;
    QByteArray m_temporaryPath;
    int m_mode;
    int m_descriptor = -1;
    bool m_isNamed = false; // the temporary path is an entry of the folder
};
