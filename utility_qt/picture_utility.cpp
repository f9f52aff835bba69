#include "utility_qt/picture_utility.h"

#include "utility_qt/file_utility.h"

#include <QBuffer>
#include <QImageReader>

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

qint64 PictureUtility::claimedPixels(const QByteArray& bytes) {
    QBuffer device;
    device.setData(bytes);
    device.open(QIODevice::ReadOnly);
    return claimedPixelsOf(QImageReader(&device));
}
