#pragma once

#include "framework/base/velmora_object.h"

#include <QFileSystemWatcher>
#include <QUrl>

// Tells when files and folders change. A file stays watched when another is renamed into its place,
// as editors save. Paths may begin with a path variable.
class FileSystemWatcher : public VelmoraObject {
    Q_OBJECT
    // The paths of the files that are watched.
    Q_PROPERTY(QVariant files READ files NOTIFY filesChanged)
    // The paths of the folders that are watched.
    Q_PROPERTY(QVariant folders READ folders NOTIFY foldersChanged)
    // All that is watched, sorted. Writing replaces it, and passes over what cannot be watched.
    Q_PROPERTY(QStringList paths READ paths WRITE setPaths NOTIFY pathsChanged)

public:
    explicit FileSystemWatcher(QObject* parent = nullptr);

    QStringList files() const { return m_watcher.files(); }
    QStringList folders() const { return m_watcher.directories(); }
    QStringList paths() const;
    void setPaths(const QStringList& paths);

    // Watches nothing any more.
    Q_INVOKABLE void clear();
    // False for what is watched already or cannot be watched, such as a missing file.
    Q_INVOKABLE bool addPath(const QString& path);
    Q_INVOKABLE bool addPath(const QUrl& pathUrl);
    // False for what is not watched.
    Q_INVOKABLE bool removePath(const QString& path);
    Q_INVOKABLE bool removePath(const QUrl& pathUrl);

signals:
    void filesChanged();
    void foldersChanged();
    void pathsChanged();
    // The file has new contents or other rights, or is gone.
    void fileChanged(const QString& path);
    // An entry came, went or was renamed. For new contents of a file, watch the file.
    void folderChanged(const QString& path);

private:
    void onFileChanged(const QString& path);
    void onFolderChanged(const QString& path);
    void announce(bool ofFiles, bool ofFolders);
    void removeAll();

    QFileSystemWatcher m_watcher;
};
