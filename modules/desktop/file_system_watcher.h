#pragma once

#include "framework/base/velmora_object.h"

#include <QFileSystemWatcher>
#include <QUrl>

// Tells when files and folders change. A file stays watched when another is renamed into its place,
// as editors save. Paths may begin with a path variable.
class FileSystemWatcher : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QStringList files READ files NOTIFY filesChanged)
    Q_PROPERTY(QStringList folders READ folders NOTIFY foldersChanged)
    // Both, sorted. Writing passes over what cannot be watched.
    Q_PROPERTY(QStringList paths READ paths WRITE setPaths NOTIFY pathsChanged)

public:
    explicit FileSystemWatcher(QObject* parent = nullptr);

    QStringList files() const { return m_watcher.files(); }
    QStringList folders() const { return m_watcher.directories(); }
    QStringList paths() const;
    void setPaths(const QStringList& paths);

    Q_INVOKABLE void clear();
    Q_INVOKABLE bool addPath(const QString& path);
    Q_INVOKABLE bool addPath(const QUrl& pathUrl);
    Q_INVOKABLE bool removePath(const QString& path);
    Q_INVOKABLE bool removePath(const QUrl& pathUrl);

signals:
    void filesChanged();
    void foldersChanged();
    void pathsChanged();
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
