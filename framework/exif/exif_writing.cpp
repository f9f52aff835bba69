/*
 * Lays an EXIF header out as a TIFF block and puts it into a JPEG. `toTiff` writes 8 bytes of
 * head, the image, extended and GPS directories, then the thumbnail's directory and picture.
 * Offsets come from `calculateSize` before `appendDirectory` writes anything, so the two must
 * agree to the byte. `withBlock` puts the result in place of the old segment, or refuses with an
 * empty array, and then both `saveToJpeg` write nothing.
 */
#include "framework/exif/exif_image_header.h"
#include "utility_qt/file_utility.h"

#include <QBuffer>
#include <QtEndian>

namespace {

// The bytes of a directory: its count, entries and link, and the values too large for an entry.
quint32 calculateSize(const QExifImageHeader::Table& table) {
    // The limit of 4 bytes below must be the one in `appendDirectory`: a table with one rational
    // takes 2 + 12 + 4 + 8 = 26 bytes, with one short number 18.
    quint32 size = 2 + 12 * table.size() + 4;
    for (const QExifValue& value : table)
        if (const int bytes = value.count() * QExifValue::elementSize(value.type()); bytes > 4)
            size += bytes;
    return size;
}

void appendDirectory(QByteArray& tiff, const QExifImageHeader::Table& table, quint32 next,
                     QSysInfo::Endian order) {
    const auto append = [&](const QExifValue& number) { tiff += number.toFileBytes(order); };
    // Offsets count from the start of `tiff`, so it must already hold everything that precedes
    // this directory.
    const quint32 valuesOffset = tiff.size() + 2 + 12 * table.size() + 4;
    QByteArray values;
    append(quint16(table.size()));
    for (auto entry = table.begin(); entry != table.end(); ++entry) {
        append(entry.key());
        append(quint16(entry->type()));
        append(quint32(entry->count()));
        const QByteArray bytes = entry->toFileBytes(order);
        if (bytes.size() <= 4) {
            tiff += bytes.leftJustified(4, '\0');
        } else {
            // Taken before `values` grows, as this is where the value begins.
            append(quint32(valuesOffset + values.size()));
            values += bytes;
        }
    }
    append(next);
    tiff += values;
}

// The size, with its marker, of the segment at `offset` if it is of that kind: 0 for another
// marker, -1 for this marker with other content.
int jpegSegmentSize(const QByteArray& jpeg, int offset, const char* marker,
                    const char* identifier) {
    if (jpeg.mid(offset, 2) != marker)
        return 0;
    // Once four bytes match here, the length in front of them is sure to exist.
    if (jpeg.mid(offset + 4, 4) != identifier)
        return -1;
    // The stored length counts its own two bytes but not the marker.
    const int size = 2 + qFromBigEndian<quint16>(jpeg.constData() + offset + 2);
    return size >= 8 && size <= jpeg.size() - offset ? size : -1;
}

} // namespace

QByteArray QExifImageHeader::toTiff() const {
    const Table& extended = m_tables[ExtendedTable];
    const Table& gps = m_tables[GpsTable];
    Table image = m_tables[ImageTable];
    image[ExifIfdPointer] = image[GpsInfoIfdPointer] = quint32(0); // counted before they are known
    if (gps.isEmpty())
        image.remove(GpsInfoIfdPointer);
    // The sizes are added in the order in which the directories are appended below. After the last
    // one, `offset` is where the thumbnail's directory begins.
    quint32 offset = 8 + calculateSize(image);
    image[ExifIfdPointer] = offset;
    offset += calculateSize(extended);
    if (!gps.isEmpty()) {
        image[GpsInfoIfdPointer] = offset;
        offset += calculateSize(gps);
    }

    QByteArray tiff(m_byteOrder == QSysInfo::LittleEndian ? "II*\0\x08\0\0\0" : "MM\0*\0\0\0\x08",
                    8);
    appendDirectory(tiff, image, m_thumbnail.isEmpty() ? 0 : offset, m_byteOrder);
    appendDirectory(tiff, extended, 0, m_byteOrder);
    if (!gps.isEmpty())
        appendDirectory(tiff, gps, 0, m_byteOrder);
    if (m_thumbnail.isEmpty())
        return tiff;

    Table thumbnail{{Compression, quint16(6)},
                    {Orientation, quint16(0)},
                    {XResolution, QExifURational(72, 1)},
                    {YResolution, QExifURational(72, 1)},
                    {ResolutionUnit, quint16(2)},
                    {JpegInterchangeFormat, quint32(0)},
                    {JpegInterchangeFormatLength, quint32(m_thumbnail.size())}};
    for (const ImageTag tag : {Orientation, XResolution, YResolution, ResolutionUnit})
        if (!m_thumbnailTags[tag].isNull())
            thumbnail[tag] = m_thumbnailTags[tag];
    // Must follow the merge of the stored tags, whose values may differ in size. With the defaults
    // the directory takes 2 + 7 * 12 + 4 + 2 * 8 = 106 bytes, and the picture starts right behind
    // them.
    thumbnail[JpegInterchangeFormat] = offset + calculateSize(thumbnail);
    appendDirectory(tiff, thumbnail, 0, m_byteOrder);
    return tiff + m_thumbnail;
}

qint64 QExifImageHeader::write(QIODevice* device) const {
    const QByteArray tiff = toTiff();
    return device->write(tiff) == tiff.size() ? tiff.size() : -1;
}

QByteArray QExifImageHeader::withBlock(const QByteArray& jpeg) const {
    // The JFIF segment is optional and stays in front. With a size of 0, the block goes right
    // behind the two opening bytes.
    const int jfifSize = jpegSegmentSize(jpeg, 2, "\xFF\xE0", "JFIF");
    if (!jpeg.startsWith("\xFF\xD8") || jfifSize < 0)
        return {};
    const int start = 2 + jfifSize;
    const int oldSize = jpegSegmentSize(jpeg, start, "\xFF\xE1", "Exif");
    // Never shorter than the old one, since a device cannot be cut.
    QByteArray segment =
        QByteArray("\xFF\xE1\0\0Exif\0\0", 10).append(toTiff()).leftJustified(oldSize, '\0');
    // The length has 16 bits and leaves out the marker, so a segment can have at most 65537 bytes.
    if (oldSize < 0 || segment.size() - 2 > 0xFFFF)
        return {};
    // Set after the padding, so that the length covers it. An `oldSize` of 0 makes the replacement
    // an insertion.
    qToBigEndian<quint16>(segment.size() - 2, segment.data() + 2);
    return QByteArray(jpeg).replace(start, oldSize, segment);
}

bool QExifImageHeader::saveToJpeg(const QString& fileName) const {
    const QByteArray jpeg = withBlock(FileUtility::readFile(fileName));
    return !jpeg.isEmpty() && FileUtility::writeFile(fileName, jpeg);
}

bool QExifImageHeader::saveToJpeg(QIODevice* device) const {
    if (device->isSequential() || !device->seek(0))
        return false;
    const QByteArray jpeg = withBlock(device->readAll());
    // A file may still hold written bytes in its buffer, and only flushing tells whether they got
    // out.
    auto* file = qobject_cast<QFileDevice*>(device);
    return !jpeg.isEmpty() && device->seek(0) && device->write(jpeg) == jpeg.size() &&
           (!file || file->flush());
}

void QExifImageHeader::setThumbnail(const QImage& image) {
    QBuffer encoded;
    if (image.isNull()) {
        m_thumbnail.clear();
    } else if (image.save(&encoded, "JPG")) {
        m_thumbnail = encoded.data();
        // The old orientation belonged to the old picture. If the encoding fails, both stay.
        m_thumbnailTags.remove(Orientation);
    }
}
