#pragma once

#include "framework/exif/exif_image_header.h"
#include "framework/files/file_info.h"
#include "utility_qt/number_list.h"

// A file's description with its EXIF data, which is read whenever `filePath` or `url` changes.
class ExifInfo : public FileInfo {
    Q_OBJECT
    // Whether the file is a JPEG picture with EXIF data that can be read.
    Q_PROPERTY(bool isExifValid READ isExifValid NOTIFY exifChanged)
    // The numbers that `imageValue` has a value for.
    Q_PROPERTY(QVariant imageTags READ imageTags NOTIFY exifChanged)
    // The numbers that `extendedValue` has a value for.
    Q_PROPERTY(QVariant extendedTags READ extendedTags NOTIFY exifChanged)
    // The numbers that `gpsValue` has a value for.
    Q_PROPERTY(QVariant gpsTags READ gpsTags NOTIFY exifChanged)
    Q_PROPERTY(double gpsLongitude READ gpsLongitude NOTIFY exifChanged)
    // In degrees, negative in the south; NaN where the file has none.
    Q_PROPERTY(double gpsLatitude READ gpsLatitude NOTIFY exifChanged)
    // In metres, positive also below the sea; NaN where the file has none.
    Q_PROPERTY(double gpsAltitude READ gpsAltitude NOTIFY exifChanged)

public:
    explicit ExifInfo(QObject* parent = nullptr);
    explicit ExifInfo(const QString& path, QObject* parent = nullptr);

    bool isExifValid() const { return m_isExifValid; }
    NumberList<int> imageTags() const;
    NumberList<int> extendedTags() const;
    NumberList<int> gpsTags() const;
    // In degrees, negative in the west; NaN where the file has none.
    double gpsLongitude() const;
    double gpsLatitude() const;
    double gpsAltitude() const;

    // Undefined for an absent tag; a list when its count exceeds 1, so for a text a list of one.
    Q_INVOKABLE QVariant imageValue(int imageTag) const;
    // As `imageValue`, for the picture's extended tags, such as the exposure time.
    Q_INVOKABLE QVariant extendedValue(int extendedTag) const;
    // As `imageValue`, for tags of the place.
    Q_INVOKABLE QVariant gpsValue(int gpsTag) const;

    // Writes all tags to the debug log.
    void log() const;

signals:
    // The data of another file was read.
    void exifChanged();

protected:
    void announceEntry() override;

private:
    void loadExif();

    QExifImageHeader m_header;
    bool m_isExifValid = false;
};
