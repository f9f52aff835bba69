#pragma once

#include "framework/files/file_folder.h"

#include <QDateTime>
#include <QFileInfo>
#include <QJSValue>
#include <QUrl>

// Describes one entry of the file system, as it was when first asked or at the last refresh().
// Only `permissions` is read anew each time.
class FileInfo : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QString filePath READ filePath WRITE setFilePath NOTIFY filePathChanged)
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY filePathChanged)
    Q_PROPERTY(bool exists READ exists NOTIFY filePathChanged)
    Q_PROPERTY(qint64 size READ size NOTIFY filePathChanged)
    Q_PROPERTY(QString path READ path NOTIFY filePathChanged)
    Q_PROPERTY(QString fileName READ fileName NOTIFY filePathChanged)
    Q_PROPERTY(QString baseName READ baseName NOTIFY filePathChanged)
    Q_PROPERTY(QString suffix READ suffix NOTIFY filePathChanged)
    Q_PROPERTY(QDateTime created READ created NOTIFY filePathChanged)
    Q_PROPERTY(QDateTime lastModified READ lastModified NOTIFY filePathChanged)
    Q_PROPERTY(bool isFile READ isFile NOTIFY filePathChanged)
    Q_PROPERTY(bool isFolder READ isFolder NOTIFY filePathChanged)
    Q_PROPERTY(bool isReadable READ isReadable NOTIFY filePathChanged)
    Q_PROPERTY(bool isWritable READ isWritable NOTIFY filePathChanged)
    Q_PROPERTY(bool isNativePath READ isNativePath NOTIFY filePathChanged)
    Q_PROPERTY(bool isSymLink READ isSymLink NOTIFY filePathChanged)
    Q_PROPERTY(QString symLinkTarget READ symLinkTarget NOTIFY filePathChanged)
    Q_PROPERTY(FileFolder* folder READ folder NOTIFY filePathChanged)
    Q_PROPERTY(int permissions READ permissions WRITE setPermissions NOTIFY permissionsChanged)

public:
    // The flags of QFileDevice::Permission.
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
    bool exists() const { return m_info.exists(); }
    qint64 size() const { return m_info.size(); }
    QString path() const { return m_info.path(); }
    QString fileName() const { return m_info.fileName(); }
    QString baseName() const { return m_info.baseName(); }
    QString suffix() const { return m_info.suffix(); }
    // Where the file system keeps no time of birth, that of the last change of status.
    QDateTime created() const;
    QDateTime lastModified() const { return m_info.lastModified(); }
    bool isFile() const { return m_info.isFile(); }
    bool isFolder() const { return m_info.isDir(); }
    bool isReadable() const { return m_info.isReadable(); }
    bool isWritable() const { return m_info.isWritable(); }
    bool isNativePath() const { return m_info.isNativePath(); }
    bool isSymLink() const { return m_info.isSymLink(); }
    QString symLinkTarget() const { return m_info.symLinkTarget(); }
    // The folder that holds the entry: always the same object, which follows `filePath`.
    FileFolder* folder();
    int permissions() const;

    Q_INVOKABLE void refresh();
    Q_INVOKABLE bool setPermissions(int permission);

    // This platform keeps no extended properties.
    Q_INVOKABLE bool hasExtendedProperty(const QString&) const { return false; }
    Q_INVOKABLE QJSValue getExtendedProperty(const QString&) const { return {}; }
    Q_INVOKABLE bool setExtendedProperty(const QString&, const QJSValue&) { return false; }

signals:
    void filePathChanged();
    void permissionsChanged();

protected:
    // Tells the listeners that `filePath` names another entry.
    virtual void announceEntry();

private:
    QFileInfo m_info;
    FileFolder* m_folder = nullptr;
};
