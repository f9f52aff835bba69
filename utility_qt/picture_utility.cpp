#include "utility_qt/picture_utility.h"

#include "utility_qt/file_utility.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

namespace {

qint64 claimedPixelsOf(const QImageReader& reader) {
    const QSize size = reader.size();
    return size.isValid() ? qint64{size.width()} * size.height() : 0;
}

// Larger photos are rare, and have a byte for every few of their pixels.
bool areTooMany(qint64 pixels, qint64 bytes) {
    constexpr qint64 usualPixels = qint64{1} << 26;
    constexpr qint64 pixelsPerByte = 16;
    return pixels > std::max(usualPixels, pixelsPerByte * bytes);
}

} // namespace

QImage PictureUtility::read(QIODevice& device, const QByteArray& format) {
    QImageReader reader(&device, format);
    return areTooMany(claimedPixelsOf(reader), device.size()) ? QImage() : reader.read();
}

bool PictureUtility::isTooLarge(const QByteArray& bytes) {
    return areTooMany(claimedPixels(bytes), bytes.size());
}

QImage PictureUtility::read(const QByteArray& bytes, const QByteArray& format) {
    QBuffer device;
    device.setData(bytes);
    return device.open(QIODevice::ReadOnly) ? read(device, format) : QImage();
}

QImage PictureUtility::readFile(const QString& path, const QByteArray& format) {
    QFile file(path);
    return FileUtility::openToRead(file) ? read(file, format) : QImage();
}

bool PictureUtility::isCutShort(const QByteArray& bytes) {
    const auto byteAt = [&](int index) { return static_cast<quint8>(bytes[index]); };
    if (bytes.startsWith("\x89PNG"))
        return !bytes.contains("IEND");
    if (bytes.startsWith("GIF8"))
        return !bytes.contains(QByteArray("\0;", 2));
    if (bytes.startsWith("RIFF") && bytes.mid(8, 4) == "WEBP")
        return qFromLittleEndian<quint32>(bytes.constData() + 4) > quint32(bytes.size()) - 8;
    if (!bytes.startsWith("\xFF\xD8\xFF"))
        return false;
    // The segments before the scan may hold a small picture with an end of its own.
    constexpr int startOfScan = 0xDA;
    int segment = 2;
    while (segment + 4 <= bytes.size() && byteAt(segment) == 0xFF &&
           byteAt(segment + 1) != startOfScan)
        segment += 2 + byteAt(segment + 2) * 256 + byteAt(segment + 3);
    return bytes.indexOf("\xFF\xD9", segment) < 0;
}

qint64 PictureUtility::claimedPixels(const QByteArray& bytes) {
    QBuffer device;
    device.setData(bytes);
    device.open(QIODevice::ReadOnly);
    return claimedPixelsOf(QImageReader(&device));
}
