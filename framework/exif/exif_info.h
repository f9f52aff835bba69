#pragma once

#include "framework/exif/exif_image_header.h"
#include "framework/files/file_info.h"

// A file's description with its EXIF data, which is read whenever `filePath` or `url` changes.
class ExifInfo : public FileInfo {
    Q_OBJECT
    Q_PROPERTY(bool isExifValid READ isExifValid NOTIFY exifChanged)
    Q_PROPERTY(QList<int> imageTags READ imageTags NOTIFY exifChanged)
    Q_PROPERTY(QList<int> extendedTags READ extendedTags NOTIFY exifChanged)
    Q_PROPERTY(QList<int> gpsTags READ gpsTags NOTIFY exifChanged)
    Q_PROPERTY(double gpsLongitude READ gpsLongitude NOTIFY exifChanged)
    Q_PROPERTY(double gpsLatitude READ gpsLatitude NOTIFY exifChanged)
    Q_PROPERTY(double gpsAltitude READ gpsAltitude NOTIFY exifChanged)

public:
    explicit ExifInfo(QObject* parent = nullptr);
    explicit ExifInfo(const QString& path, QObject* parent = nullptr);

    bool isExifValid() const { return m_isExifValid; }
    QList<int> imageTags() const;
    QList<int> extendedTags() const;
    QList<int> gpsTags() const;
    // Degrees and metres; NaN where the file has none. The altitude is positive also below the sea.
    double gpsLongitude() const;
    double gpsLatitude() const;
    double gpsAltitude() const;

    // Undefined for an absent tag; a list when its count exceeds 1, so for a text a list of one.
    Q_INVOKABLE QVariant imageValue(int imageTag) const;
    Q_INVOKABLE QVariant extendedValue(int extendedTag) const;
    Q_INVOKABLE QVariant gpsValue(int gpsTag) const;

    // Writes all tags to the debug log.
    void log() const;

signals:
    void exifChanged();

protected:
    void announceEntry() override;

private:
    void loadExif();

    QExifImageHeader m_header;
    bool m_isExifValid = false;
};
