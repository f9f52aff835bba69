/*
 * Tells scripts about one file through a QFileInfo, whose answers are cached. Another path and
 * refresh both drop the cached m_exists before they announce anything, so readers look at the disk
 * again. The permissions are not cached here but asked for at each call.
 */
#include "framework/files/file_info.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"

FileInfo::FileInfo(QObject* parent) : VelmoraObject(parent) {}

FileInfo::FileInfo(const QString& path, QObject* parent)
    : VelmoraObject(parent), m_info(FileUtility::resolvedPath(path)) {}

FileInfo::FileInfo(const QUrl& url, QObject* parent)
    : VelmoraObject(parent), m_info(FileUtility::resolvedPath(url)) {}

void FileInfo::setFilePath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    if (resolved == filePath())
        return;
    m_info.setFile(resolved);
    m_exists.reset();
    // The folder object may already be in use, so it is moved along instead of being replaced.
    if (m_folder)
        m_folder->setPath(m_info.absolutePath());
    announceEntry();
}

void FileInfo::announceEntry() {
    emit filePathChanged();
    emit permissionsChanged();
}

QUrl FileInfo::url() const {
    return FileUtility::pathUrl(filePath());
}

void FileInfo::setUrl(const QUrl& newUrl) {
    if (newUrl != url())
        setFilePath(FileUtility::resolvedPath(newUrl));
}

// QFileInfo looks for each thing when it is first asked for, and the file may have changed by then.
// So all is read at once. What was missing stays so, and nothing else is asked.
bool FileInfo::exists() const {
    if (!m_exists) {
        m_exists = m_info.exists();
        m_info.isFile();
        m_info.isReadable();
        m_info.isWritable();
    }
    return *m_exists;
}

QDateTime FileInfo::created() const {
    if (!exists())
        return {};
    // Not every file system records when a file was made, so the last change of its metadata has
    // to do.
    const QDateTime birth = m_info.birthTime();
    return birth.isValid() ? birth : m_info.metadataChangeTime();
}

FileFolder* FileInfo::folder() {
    // Made when first asked for, and owned by this object as its parent.
    if (!m_folder)
        m_folder = new FileFolder(m_info.absolutePath(), this);
    return m_folder;
}

int FileInfo::permissions() const {
    return QFile::permissions(filePath());
}

void FileInfo::refresh() {
    m_info.refresh();
    m_exists.reset();
    announceEntry();
}

// The bits are those of QFile::Permission, one hexadecimal digit for each group: 0x6044 is what
// Unix writes as octal 644.
bool FileInfo::setPermissions(int permission) {
    if (FileUtility::leadsAstray(filePath(), FileUtility::Writing) ||
        !QFile::setPermissions(filePath(), QFile::Permissions(permission))) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Unable to set permissions to" << permission
                                  << "on" << filePath();
        return false;
    }
    emit permissionsChanged();
    return true;
}
