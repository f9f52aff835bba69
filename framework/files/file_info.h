#pragma once

#include "framework/files/file_folder.h"

#include <QDateTime>
#include <QFileInfo>
#include <QJSValue>
#include <QUrl>

#include <optional>

// Describes one entry of the file system, as it was when first asked or at the last refresh().
// Only `permissions` is read anew each time.
class FileInfo : public VelmoraObject {
    Q_OBJECT
    // May begin with a path variable when it is written.
    Q_PROPERTY(QString filePath READ filePath WRITE setFilePath NOTIFY filePathChanged)
    // `filePath` as a URL.
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY filePathChanged)
    // False also for a link that leads nowhere.
    Q_PROPERTY(bool exists READ exists NOTIFY filePathChanged)
    // In bytes; 0 for a missing file.
    Q_PROPERTY(qint64 size READ size NOTIFY filePathChanged)
    // The folder's part of `filePath`.
    Q_PROPERTY(QString path READ path NOTIFY filePathChanged)
    // The last name in `filePath`.
    Q_PROPERTY(QString fileName READ fileName NOTIFY filePathChanged)
    // `fileName` up to its first dot.
    Q_PROPERTY(QString baseName READ baseName NOTIFY filePathChanged)
    // What follows the last dot of `fileName`.
    Q_PROPERTY(QString suffix READ suffix NOTIFY filePathChanged)
    Q_PROPERTY(QDateTime created READ created NOTIFY filePathChanged)
    // When the contents were last written.
    Q_PROPERTY(QDateTime lastModified READ lastModified NOTIFY filePathChanged)
    // Also true for a link to a file.
    Q_PROPERTY(bool isFile READ isFile NOTIFY filePathChanged)
    // Also true for a link to a folder.
    Q_PROPERTY(bool isFolder READ isFolder NOTIFY filePathChanged)
    // Whether this process may read it.
    Q_PROPERTY(bool isReadable READ isReadable NOTIFY filePathChanged)
    // Whether this process may change it.
    Q_PROPERTY(bool isWritable READ isWritable NOTIFY filePathChanged)
    // False for a file in the program's own resources.
    Q_PROPERTY(bool isNativePath READ isNativePath NOTIFY filePathChanged)
    // Whether the entry itself is a link.
    Q_PROPERTY(bool isSymLink READ isSymLink NOTIFY filePathChanged)
    // Where the link leads, as an absolute path; empty for anything else.
    Q_PROPERTY(QString symLinkTarget READ symLinkTarget NOTIFY filePathChanged)
    Q_PROPERTY(FileFolder* folder READ folder NOTIFY filePathChanged)
    // A sum of Permission.
    Q_PROPERTY(int permissions READ permissions WRITE setPermissions NOTIFY permissionsChanged)

public:
    // The numbers of QFileDevice::Permission.

    // Add them up. `User` stands for whoever runs the process.
    enum Permission {
        ReadOwner = 0x4000,
        WriteOwner = 0x2000,
        ExeOwner = 0x1000,
        ReadUser = 0x400,
        WriteUser = 0x200,
        ExeUser = 0x100,
        ReadGroup = 0x40,
        WriteGroup = 0x20,
        ExeGroup = 0x10,
        ReadOther = 4,
        WriteOther = 2,
        ExeOther = 1
    };
    Q_ENUM(Permission)

    explicit FileInfo(QObject* parent = nullptr);
    explicit FileInfo(const QString& path, QObject* parent = nullptr);
    explicit FileInfo(const QUrl& url, QObject* parent = nullptr);

    QString filePath() const { return m_info.filePath(); }
    void setFilePath(const QString& path);
    QUrl url() const;
    void setUrl(const QUrl& url);
    bool exists() const;
    qint64 size() const { return exists() ? m_info.size() : 0; }
    QString path() const { return m_info.path(); }
    QString fileName() const { return m_info.fileName(); }
    QString baseName() const { return m_info.baseName(); }
    QString suffix() const { return m_info.suffix(); }
    // When the entry was made. Where the file system does not keep that, when anything about it
    // last changed.
    QDateTime created() const;
    QDateTime lastModified() const { return exists() ? m_info.lastModified() : QDateTime(); }
    bool isFile() const { return exists() && m_info.isFile(); }
    bool isFolder() const { return exists() && m_info.isDir(); }
    bool isReadable() const { return exists() && m_info.isReadable(); }
    bool isWritable() const { return exists() && m_info.isWritable(); }
    bool isNativePath() const { return m_info.isNativePath(); }
    bool isSymLink() const { return m_info.isSymLink(); }
    QString symLinkTarget() const { return m_info.symLinkTarget(); }
    // The folder that holds the entry: always the same object, which follows `filePath`.
    FileFolder* folder();
    int permissions() const;

    // Looks at the file system again.
    Q_INVOKABLE void refresh();
    // A sum of Permission. False where the system refuses.
    Q_INVOKABLE bool setPermissions(int permission);

    // Always false: this platform keeps no extended properties.
    Q_INVOKABLE bool hasExtendedProperty(const QString&) const { return false; }
    // Always undefined: this platform keeps no extended properties.
    Q_INVOKABLE QJSValue getExtendedProperty(const QString&) const { return {}; }
    // Does nothing, and returns false: this platform keeps no extended properties.
    Q_INVOKABLE bool setExtendedProperty(const QString&, const QJSValue&) { return false; }

signals:
    void filePathChanged();
    void permissionsChanged();

protected:
    // Tells the listeners that `filePath` names another entry.
    virtual void announceEntry();

private:
    QFileInfo m_info;
    mutable std::optional<bool> m_exists; // once it has been read
    FileFolder* m_folder = nullptr;
};
