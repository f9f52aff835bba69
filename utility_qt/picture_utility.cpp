#include "utility_qt/picture_utility.h"

#include "core/common/picture_costs.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/gzip_reader.h"
#include "utility_qt/xml_guard.h"

#include <QBuffer>
#include <QImageReader>
#include <QXmlStreamReader>
#include <QtEndian>

#include <limits>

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

// As Qt finds it.
QByteArray inlinePicture(const QString& source) {
    const QString mark = "base64,";
    const int found = source.lastIndexOf(mark);
    return found < 0 ? QByteArray()
                     : QByteArray::fromBase64(source.mid(found + mark.size()).toLatin1());
}

// A picture within a picture may hold another.
bool isDangerousPicture(QByteArray bytes, int depth) {
    constexpr int deepest = 3;
    constexpr qint64 largest = 1 << 26;
    if (Vorl_runtimecore::Picture_costs::are_excessive(
            {bytes.constData(), std::size_t(bytes.size())}))
        return true;
    QBuffer device(&bytes);
    device.open(QIODevice::ReadOnly);
    if (!QImageReader::imageFormat(&device).startsWith("svg"))
        return false;
    if (depth > deepest || bytes.size() > largest ||
        (bytes.startsWith("\x1F\x8B") &&
         GzipReader::unpack(bytes, largest) != GzipReader::Outcome::Whole) ||
        !XmlGuard::dangerIn(XmlGuard::decoded(bytes)).isEmpty())
        return true;
    QXmlStreamReader xml(bytes);
    xml.setNamespaceProcessing(false); // Qt draws pictures whose prefixes are not declared, too
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement ||
            xml.qualifiedName().split(u':').last() != QLatin1String("image"))
            continue;
        const QString source = xml.attributes().value("xlink:href").toString().trimmed();
        const bool isInside = source.startsWith("data");
        if ((!source.isEmpty() && !isInside) ||
            isDangerousPicture(inlinePicture(source), depth + 1))
            return true;
    }
    return false;
}

} // namespace

bool PictureUtility::isDangerous(const QByteArray& bytes) {
    return isDangerousPicture(bytes, 0);
}

QImage PictureUtility::read(QIODevice& device, const QByteArray& format, qreal screenRatio) {
    if (isDangerous(device.peek(device.size())))
        return {};
    QImageReader reader(&device, format);
    if (areTooMany(claimedPixelsOf(reader), device.size()))
        return {};
    constexpr qreal largestFinerSide = 1024;
    qreal ratio = 1;
    if (const QSize size = reader.size(); screenRatio > 1 && reader.format().startsWith("svg")) {
        const int side = std::max({size.width(), size.height(), 1});
        ratio = std::clamp(largestFinerSide / side, 1.0, screenRatio);
        reader.setScaledSize((QSizeF(size) * ratio).toSize());
    }
    QImage image = reader.read();
    image.setDevicePixelRatio(ratio);
    return image;
}

bool PictureUtility::isTooLarge(const QByteArray& bytes) {
    return areTooMany(claimedPixels(bytes), bytes.size());
}

QImage PictureUtility::read(const QByteArray& bytes, const QByteArray& format, qreal screenRatio) {
    QBuffer device;
    device.setData(bytes);
    return device.open(QIODevice::ReadOnly) ? read(device, format, screenRatio) : QImage();
}

QImage PictureUtility::readFile(const QString& path, const QByteArray& format, qreal screenRatio) {
    QFile file(path);
    return FileUtility::openToRead(file) ? read(file, format, screenRatio) : QImage();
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
           byteAt(segment + 1) != startOfScan) {
        const bool isPadding = byteAt(segment + 1) == 0xFF;
        segment += isPadding ? 1 : 2 + byteAt(segment + 2) * 256 + byteAt(segment + 3);
    }
    return bytes.indexOf("\xFF\xD9", segment) < 0;
}

qint64 PictureUtility::claimedPixels(const QByteArray& bytes) {
    if (isDangerous(bytes)) // Qt draws an SVG to learn its size
        return std::numeric_limits<qint64>::max();
    QBuffer device;
    device.setData(bytes);
    device.open(QIODevice::ReadOnly);
    return claimedPixelsOf(QImageReader(&device));
}
