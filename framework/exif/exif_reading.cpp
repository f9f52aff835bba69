#include "framework/exif/exif_image_header.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"

#include <QDebug>
#include <QFile>
#include <QtEndian>

namespace {

// Reads the directories of a TIFF structure. Numbers beyond its end are zero.
struct TiffReader {
    QByteArray block;
    QSysInfo::Endian order;

    quint32 number(QExifValue::Type type, qint64 offset) const {
        return QExifValue::fromBlock(type, 1, block, offset, order).toLong();
    }

    qint64 endOfEntries(qint64 directory) const {
        return directory + 2 + 12 * number(QExifValue::Short, directory);
    }

    QExifImageHeader::Table readIfdValues(qint64 directory) const {
        QExifImageHeader::Table table;
        const qint64 end = std::min<qint64>(endOfEntries(directory), block.size());
        for (qint64 entry = directory + 2; entry + 12 <= end; entry += 12)
            table[number(QExifValue::Short, entry)] = readIfdValue(entry);
        return table;
    }

    QExifValue readIfdValue(qint64 entry) const {
        const int type = number(QExifValue::Short, entry + 2);
        const qint64 elementSize = QExifValue::elementSize(type);
        if (elementSize == 0) {
            qWarning() << "Invalid Ifd Type" << type;
            return {};
        }
        const quint32 count = number(QExifValue::Long, entry + 4);
        const qint64 offset =
            count * elementSize <= 4 ? entry + 8 : number(QExifValue::Long, entry + 8);
        return QExifValue::fromBlock(QExifValue::Type(type), count, block, offset, order);
    }
};

bool isSingleLong(const QExifValue& value) {
    return value.type() == QExifValue::Long && value.count() == 1;
}

} // namespace

void QExifImageHeader::clear() {
    for (Table& table : m_tables)
        table.clear();
    m_thumbnail.clear();
}

bool QExifImageHeader::loadFromJpeg(const QString& fileName) {
    clear();
    QFile file(fileName);
    return FileUtility::openToRead(file) && loadFromJpeg(&file);
}

bool QExifImageHeader::loadFromJpeg(QIODevice* device) {
    return fromTiff(extractExif(device));
}

bool QExifImageHeader::read(QIODevice* device) {
    return fromTiff(device->readAll());
}

QByteArray QExifImageHeader::extractExif(QIODevice* device) {
    if (device->read(2) != "\xFF\xD8")
        return {};
    for (QByteArray head; (head = device->read(4)).size() == 4;) {
        const int length = qFromBigEndian<quint16>(head.constData() + 2) - 2;
        if (length < 0 || head.startsWith("\xFF\xDA")) // the pixels are no segments
            break;
        if (head.startsWith("\xFF\xE1")) {
            const QByteArray payload = device->read(length);
            if (payload.startsWith("Exif"))
                return payload.mid(6);
        } else {
            device->skip(length);
        }
    }
    return {};
}

bool QExifImageHeader::fromTiff(const QByteArray& block) {
    clear();
    if (!block.startsWith("II") && !block.startsWith("MM"))
        return false;
    const TiffReader reader{block,
                            block.startsWith("II") ? QSysInfo::LittleEndian : QSysInfo::BigEndian};
    if (reader.number(QExifValue::Short, 2) != 42)
        return false;
    m_byteOrder = reader.order;

    const qint64 firstDirectory = reader.number(QExifValue::Long, 4);
    m_tables[ImageTable] = reader.readIfdValues(firstDirectory);
    const auto follow = [&](ImageTag tag) {
        const QExifValue pointer = m_tables[ImageTable].take(tag);
        return isSingleLong(pointer) ? reader.readIfdValues(pointer.toLong()) : Table();
    };
    m_tables[ExtendedTable] = follow(ExifIfdPointer);
    m_tables[GpsTable] = follow(GpsInfoIfdPointer);
    remove(InteroperabilityIfdPointer);

    if (const qint64 next = reader.number(QExifValue::Long, reader.endOfEntries(firstDirectory))) {
        const Table tags = reader.readIfdValues(next);
        const QExifValue offset = tags[JpegInterchangeFormat];
        const QExifValue length = tags[JpegInterchangeFormatLength];
        if (isSingleLong(offset) && isSingleLong(length)) {
            m_thumbnail = QExifValue::fromBlock(QExifValue::Undefined, length.toLong(), block,
                                                offset.toLong(), m_byteOrder)
                              .toByteArray();
            m_thumbnailTags = tags;
        }
    }
    return true;
}

QImage QExifImageHeader::thumbnail() const {
    const QImage image = PictureUtility::read(m_thumbnail, "JPG");
    const int orientation = m_thumbnailTags[Orientation].toShort();
    if (orientation < 2 || orientation > 8)
        return image;
    const QImage turned = orientation >= 5 ? image.transformed(QTransform().rotate(90)) : image;
    return turned.mirrored(orientation == 2 || orientation == 3 || orientation == 5 ||
                               orientation == 8,
                           orientation == 3 || orientation == 4 || orientation >= 7);
}
