#pragma once

#include "framework/base/velmora_object.h"
#include "framework/zip/unzip_file.h"

// One entry of a zip archive.
class ZipFileInfo : public VelmoraObject {
    Q_OBJECT
    // With the folders in the archive.
    Q_PROPERTY(QString filePath READ filePath NOTIFY filePathChanged)
    // The bytes of the unpacked file.
    Q_PROPERTY(qint64 size READ size NOTIFY filePathChanged)
    // The bytes that it takes in the archive.
    Q_PROPERTY(qint64 compressedSize READ compressedSize NOTIFY filePathChanged)
    Q_PROPERTY(QString path READ path NOTIFY filePathChanged)
    // Without the folders.
    Q_PROPERTY(QString fileName READ fileName NOTIFY filePathChanged)
    // What follows the last dot of `fileName`.
    Q_PROPERTY(QString suffix READ suffix NOTIFY filePathChanged)
    // As the archive says, in local time.
    Q_PROPERTY(QDateTime lastModified READ lastModified NOTIFY filePathChanged)
    // The check sum (CRC-32) of the unpacked file.
    Q_PROPERTY(uint crc READ crc NOTIFY filePathChanged)

public:
    explicit ZipFileInfo(QObject* parent = nullptr) : VelmoraObject(parent) {}
    explicit ZipFileInfo(const ZipEntry& entry, QObject* parent = nullptr)
        : VelmoraObject(parent), m_entry(entry) {}

    QString filePath() const { return m_entry.name; }
    qint64 size() const { return m_entry.size; }
    qint64 compressedSize() const { return m_entry.compressedSize; }
    // The folder in the archive; "." at its top.
    QString path() const { return QFileInfo(m_entry.name).path(); }
    QString fileName() const { return QFileInfo(m_entry.name).fileName(); }
    QString suffix() const { return QFileInfo(m_entry.name).suffix(); }
    QDateTime lastModified() const { return m_entry.lastModified; }
    uint crc() const { return m_entry.crc; }

    // Takes an entry of another name.
    void setFilePath(const ZipEntry& entry) {
        if (entry.name == m_entry.name)
            return;
        m_entry = entry;
        emit filePathChanged();
    }

signals:
    void filePathChanged();

private:
    ZipEntry m_entry;
};
