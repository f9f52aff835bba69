#pragma once

#include "framework/files/file_folder.h"

#include <QHash>
#include <QQmlListProperty>
#include <QStorageInfo>

// The mounted volume that holds a path, as it was when the path was set or at the last refresh().
// At first it is the system's root volume.
class StorageInfo : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    // `path` as a URL.
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY pathChanged)
    // The folder at `path`.
    Q_PROPERTY(FileFolder* folder READ folder NOTIFY pathChanged)
    // What this user can still write.
    Q_PROPERTY(qint64 bytesAvailable READ bytesAvailable NOTIFY figuresChanged)
    // Also counts what only the administrator can use.
    Q_PROPERTY(qint64 bytesFree READ bytesFree NOTIFY figuresChanged)
    // What the whole volume holds.
    Q_PROPERTY(qint64 bytesTotal READ bytesTotal NOTIFY figuresChanged)
    // Such as "/dev/sda1".
    Q_PROPERTY(QString device READ device NOTIFY figuresChanged)
    // The volume's name, or its path where it has none.
    Q_PROPERTY(QString displayName READ displayName NOTIFY figuresChanged)
    // Such as "ext4".
    Q_PROPERTY(QString fileSystemType READ fileSystemType NOTIFY figuresChanged)
    // Whether the volume is mounted so that nothing can be written.
    Q_PROPERTY(bool isReadOnly READ isReadOnly NOTIFY figuresChanged)
    // False for a volume that gives no figures, such as a drive without a disk.
    Q_PROPERTY(bool isReady READ isReady NOTIFY figuresChanged)
    // Whether this is the system's root volume.
    Q_PROPERTY(bool isRoot READ isRoot NOTIFY figuresChanged)
    // Whether there is such a volume.
    Q_PROPERTY(bool isValid READ isValid NOTIFY figuresChanged)
    // The label that the volume was given, often none.
    Q_PROPERTY(QString name READ name NOTIFY figuresChanged)
    Q_PROPERTY(QQmlListProperty<StorageInfo> mountedVolumes READ mountedVolumes NOTIFY
                   mountedVolumesChanged)

public:
    // The system's root volume.
    explicit StorageInfo(QObject* parent = nullptr);
    explicit StorageInfo(const QString& path, QObject* parent = nullptr);
    explicit StorageInfo(const QUrl& url, QObject* parent = nullptr);
    explicit StorageInfo(const QStorageInfo& volume, QObject* parent = nullptr);

    // The volume's mount point, whichever path on it was written.
    QString path() const { return m_volume.rootPath(); }
    void setPath(const QString& path);
    QUrl url() const;
    void setUrl(const QUrl& url);
    FileFolder* folder();
    qint64 bytesAvailable() const { return std::max(m_volume.bytesAvailable(), 0LL); }
    qint64 bytesFree() const { return std::max(m_volume.bytesFree(), 0LL); }
    qint64 bytesTotal() const { return std::max(m_volume.bytesTotal(), 0LL); }
    QString device() const { return QString::fromLatin1(m_volume.device()); }
    QString displayName() const { return m_volume.displayName(); }
    QString fileSystemType() const { return QString::fromLatin1(m_volume.fileSystemType()); }
    bool isReadOnly() const { return m_volume.isReadOnly(); }
    bool isReady() const { return m_volume.isReady(); }
    bool isRoot() const { return m_volume.isRoot(); }
    bool isValid() const { return m_volume.isValid(); }
    QString name() const { return m_volume.name(); }
    // Looks for them anew. A volume keeps its object.
    QQmlListProperty<StorageInfo> mountedVolumes();

    // What JSON.stringify writes: all but the `folder` and the other volumes.
    Q_INVOKABLE QVariantMap toJSON() const;

    // Asks for the figures again.
    Q_INVOKABLE void refresh();

signals:
    void pathChanged();
    // After `refresh`, and with another `path`.
    void figuresChanged();
    void mountedVolumesChanged();

private:
    QStorageInfo m_volume;
    QList<StorageInfo*> m_mountedVolumes;
    QHash<QString, StorageInfo*> m_knownVolumes; // by mount point; children, as views use them
    FileFolder* m_folder = nullptr;
};
