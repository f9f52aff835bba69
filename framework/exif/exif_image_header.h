#pragma once

#include "framework/exif/exif_value.h"

#include <QImage>
#include <QMap>

// The EXIF block of a JPEG file: the tags of the image, of the Exif and of the GPS directory, and a
// thumbnail. A table keeps every tag it finds, named below or not; the pointers between the
// directories are not among them.
class QExifImageHeader {
public:
    enum ImageTag : quint16 {
        ImageWidth = 0x100,
        ImageLength,
        BitsPerSample,
        Compression,
        PhotometricInterpretation = 0x106,
        ImageDescription = 0x10E,
        Make,
        Model,
        StripOffsets,
        Orientation,
        SamplesPerPixel = 0x115,
        XResolution = 0x11A,
        YResolution,
        PlanarConfiguration,
        ResolutionUnit = 0x128,
        Software = 0x131,
        DateTime,
        Artist = 0x13B,
        JpegInterchangeFormat = 0x201,
        JpegInterchangeFormatLength,
        YCbCrCoefficients = 0x211,
        YCbCrSubSampling,
        YCbCrPositioning,
        Copyright = 0x8298,
        ExifIfdPointer = 0x8769,
        GpsInfoIfdPointer = 0x8825
    };
    enum ExifExtendedTag : quint16 {
        ExposureTime = 0x829A,
        FNumber = 0x829D,
        ExposureProgram = 0x8822,
        IsoSpeedRatings = 0x8827,
        ExifVersion = 0x9000,
        DateTimeOriginal = 0x9003,
        DateTimeDigitized,
        ComponentsConfiguration = 0x9101,
        ShutterSpeedValue = 0x9201,
        ApertureValue,
        BrightnessValue,
        ExposureBiasValue,
        MaxApertureValue,
        SubjectDistance,
        MeteringMode,
        LightSource,
        Flash,
        FocalLength,
        MakerNote = 0x927C,
        UserComment = 0x9286,
        FlashpixVersion = 0xA000,
        ColorSpace,
        PixelXDimension,
        PixelYDimension,
        InteroperabilityIfdPointer = 0xA005,
        FocalLengthIn35mmFilm = 0xA405,
        ImageUniqueId = 0xA420
    };
    enum GpsTag : quint16 {
        GpsVersionId,
        GpsLatitudeRef,
        GpsLatitude,
        GpsLongitudeRef,
        GpsLongitude,
        GpsAltitudeRef,
        GpsAltitude,
        GpsTimeStamp,
        GpsSatellites,
        GpsStatus,
        GpsMeasureMode,
        GpsDop,
        GpsSpeedRef,
        GpsSpeed,
        GpsTrackRef,
        GpsTrack,
        GpsImageDirectionRef,
        GpsImageDirection,
        GpsMapDatum,
        GpsDestLatitudeRef,
        GpsDestLatitude,
        GpsDestLongitudeRef,
        GpsDestLongitude,
        GpsDestBearingRef,
        GpsDestBearing,
        GpsDestDistanceRef,
        GpsDestDistance,
        GpsProcessingMethod,
        GpsAreaInformation,
        GpsDateStamp,
        GpsDifferential
    };
    using Table = QMap<quint16, QExifValue>;

    QExifImageHeader() = default;
    explicit QExifImageHeader(const QString& fileName) { loadFromJpeg(fileName); }

    // False, with empty tables, unless an APP1 segment holds an EXIF block.
    bool loadFromJpeg(const QString& fileName);
    bool loadFromJpeg(QIODevice* device);
    static QByteArray extractExif(QIODevice* device);
    // A bare TIFF structure, from the device's position on.
    bool read(QIODevice* device);

    // Replaces the file's EXIF block or gives it one. False, with the file as it was, when it is no
    // JPEG, when something else stands in the block's place, or when the block exceeds 64 KB.
    bool saveToJpeg(const QString& fileName) const;
    // The same in place, on a device that can seek.
    bool saveToJpeg(QIODevice* device) const;
    // A bare TIFF structure; returns its size, or -1.
    qint64 write(QIODevice* device) const;
    qint64 size() const { return toTiff().size(); }

    // That of the block last read.
    QSysInfo::Endian byteOrder() const { return m_byteOrder; }
    void clear();

    // The type of the tag says which table is meant. An absent tag has the null value.
    template <class Tag>
    bool contains(Tag tag) const {
        return m_tables[tableOf(tag)].contains(tag);
    }
    template <class Tag>
    QExifValue value(Tag tag) const {
        return m_tables[tableOf(tag)].value(tag);
    }
    template <class Tag>
    void setValue(Tag tag, const QExifValue& value) {
        m_tables[tableOf(tag)][tag] = value;
    }
    template <class Tag>
    void remove(Tag tag) {
        m_tables[tableOf(tag)].remove(tag);
    }
    QList<quint16> imageTags() const { return m_tables[ImageTable].keys(); }
    QList<quint16> extendedTags() const { return m_tables[ExtendedTable].keys(); }
    QList<quint16> gpsTags() const { return m_tables[GpsTable].keys(); }

    // Upright; null when there is none.
    QImage thumbnail() const;
    void setThumbnail(const QImage& image);

private:
    enum TableIndex { ImageTable, ExtendedTable, GpsTable };
    static TableIndex tableOf(ImageTag) { return ImageTable; }
    static TableIndex tableOf(ExifExtendedTag) { return ExtendedTable; }
    static TableIndex tableOf(GpsTag) { return GpsTable; }

    bool fromTiff(const QByteArray& block);
    QByteArray toTiff() const;
    // Empty when the block cannot go into that file.
    QByteArray withBlock(const QByteArray& jpeg) const;

    QSysInfo::Endian m_byteOrder = QSysInfo::LittleEndian;
    Table m_tables[3];
    Table m_thumbnailTags;
    QByteArray m_thumbnail;
};
