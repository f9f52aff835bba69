/*
 * Wraps QFileSystemWatcher for QML and keeps no list of its own: `files`, `folders` and `paths`
 * are asked of m_watcher anew. Paths from callers are resolved first, so that adding and removing
 * compare the same form. Changes of the watched set are reported through announce(), while changes
 * on disk come in through onFileChanged() and onFolderChanged().
 */
#include "modules/desktop/file_system_watcher.h"

#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"

FileSystemWatcher::FileSystemWatcher(QObject* parent) : VelmoraObject(parent) {
    connect(&m_watcher, &QFileSystemWatcher::fileChanged, this, &FileSystemWatcher::onFileChanged);
    connect(&m_watcher, &QFileSystemWatcher::directoryChanged, this,
            &FileSystemWatcher::onFolderChanged);
}

// The path is watched again before fileChanged goes out, so that a handler finds it in `files`.
// Only if that fails does the list count as changed.
void FileSystemWatcher::onFileChanged(const QString& path) {
    // Qt drops a file that was replaced as well as one that is gone.
    if (!files().contains(path) && !(QFileInfo::exists(path) && m_watcher.addPath(path)))
        announce(true, false);
    emit fileChanged(path);
}

void FileSystemWatcher::onFolderChanged(const QString& path) {
    // Qt drops a folder that is gone, even if there is a new one by now.
    if (!folders().contains(path) && !(QFileInfo(path).isDir() && m_watcher.addPath(path)))
        announce(false, true);
    emit folderChanged(path);
}

QStringList FileSystemWatcher::paths() const {
    QStringList all = files() + folders();
    all.sort();
    return all;
}

void FileSystemWatcher::setPaths(const QStringList& paths) {
    removeAll();
    for (const QString& path : paths)
        m_watcher.addPath(FileUtility::resolvedPath(path));
    // Both lists are announced, even if the new paths equal the old ones.
    announce(true, true);
}

void FileSystemWatcher::clear() {
    // Asked before removeAll(), as both lists are meant to be empty afterwards.
    const bool hadFiles = !files().isEmpty();
    const bool hadFolders = !folders().isEmpty();
    removeAll();
    announce(hadFiles, hadFolders);
}

bool FileSystemWatcher::addPath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    if (paths().contains(resolved) || !m_watcher.addPath(resolved)) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Path not added" << resolved;
        return false;
    }
    // m_watcher sorts the path into files or folders as it takes it, so the kind is known only
    // now. removePath() has to ask before it removes.
    const bool isFolder = folders().contains(resolved);
    announce(!isFolder, isFolder);
    return true;
}

bool FileSystemWatcher::addPath(const QUrl& pathUrl) {
    return addPath(FileUtility::resolvedPath(pathUrl));
}

bool FileSystemWatcher::removePath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path);
    const bool isFolder = folders().contains(resolved);
    if (!m_watcher.removePath(resolved)) {
        qCWarning(FRAMEWORK_FILE) << Q_FUNC_INFO << "Path not removed" << resolved;
        return false;
    }
    announce(!isFolder, isFolder);
    return true;
}

bool FileSystemWatcher::removePath(const QUrl& pathUrl) {
    return removePath(FileUtility::resolvedPath(pathUrl));
}

void FileSystemWatcher::announce(bool ofFiles, bool ofFolders) {
    if (ofFiles)
        emit filesChanged();
    if (ofFolders)
        emit foldersChanged();
    if (ofFiles || ofFolders)
        emit pathsChanged();
}

void FileSystemWatcher::removeAll() {
    // paths() gives a copy, so removing does not disturb the loop.
    for (const QString& path : paths())
        m_watcher.removePath(path);
}
