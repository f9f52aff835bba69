/*
 * Decodes pictures only after estimating from their bytes what that would cost. The estimate walks
 * an SVG and the pictures embedded in it, adding up pixels and drawing steps, and comes to nothing
 * when something in it must be refused. Reading, the question of danger and that of size rest on
 * it, and the pixels are held against a limit that grows with the file. The test for a missing end
 * stands apart: it looks at marks in the bytes and decodes nothing.
 */
#include "utility_qt/picture_utility.h"

#include "core/common/picture_costs.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/gzip_reader.h"
#include "utility_qt/svg_guard.h"
#include "utility_qt/xml_guard.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <cmath>
#include <limits>
#include <optional>

namespace {

qint64 claimedPixelsOf(const QImageReader& reader) {
    const QSize size = reader.size();
    return size.isValid() ? qint64{size.width()} * size.height() : 0;
}

// Larger photos are rare, and have a byte for every few of their pixels.
bool areTooMany(qint64 pixels, qint64 bytes) {
    constexpr qint64 usualPixels = qint64{1} << 26;
    constexpr qint64 pixelsPerByte = 16;
    // Up to 4 MiB of file the limit is 67,108,864 pixels; beyond that it grows, so that 10 MiB may
    // claim 167,772,160.
    return pixels > std::max(usualPixels, pixelsPerByte * bytes);
}

// As Qt finds it.
QByteArray inlinePicture(const QString& source) {
    const QString mark = "base64,";
    const int found = source.lastIndexOf(mark);
    return found < 0 ? QByteArray()
                     : QByteArray::fromBase64(source.mid(found + mark.size()).toLatin1());
}

// What it takes to show a picture and those within it.
struct Demand {
    qint64 pixels = 0;
    double drawingSteps = 0;
};

// Adds to it what a picture takes, which may hold others. Returns whether all of it can be shown,
// as far as that doesn't depend on the number of pixels; `fileSize` is the outermost picture's.
bool addDemand(Demand& demand, QByteArray bytes, qint64 fileSize, int depth = 0) {
    constexpr int deepest = 3;
    constexpr qint64 largest = 1 << 26;
    const std::string_view examined(bytes.constData(), std::size_t(bytes.size()));
    if (Vorl_runtimecore::Picture_costs::are_excessive(examined))
        return false;
    QBuffer device(&bytes);
    device.open(QIODevice::ReadOnly);
    if (!QImageReader::imageFormat(&device).startsWith("svg")) {
        demand.pixels += std::max<qint64>(claimedPixelsOf(QImageReader(&device)),
                                          Vorl_runtimecore::Picture_costs::gif_pixels(examined));
        return true;
    }
    // Depth counts from 0, so SVGs are followed four deep. What is packed has to be unpacked
    // before the XML is looked at, as the checks after it read the same `bytes`.
    if (depth > deepest || bytes.size() > largest ||
        (bytes.startsWith("\x1F\x8B") &&
         GzipReader::unpack(bytes, largest) != GzipReader::Outcome::Whole) ||
        !XmlGuard::dangerIn(XmlGuard::decoded(bytes)).isEmpty())
        return false;
    const SvgGuard::Contents contents = SvgGuard::contentsOf(bytes);
    if (contents.isTangled)
        return false;
    for (const QString& source : contents.pictures) {
        const bool isInside = source.isEmpty() || source.startsWith("data:");
        if (!isInside || !addDemand(demand, inlinePicture(source), fileSize, depth + 1))
            return false;
    }
    // True means here that nothing forbidden was found so far; `read` and `isTooLarge` compare the
    // pixels again and refuse it.
    if (areTooMany(demand.pixels, fileSize)) // to measure it would make room for them
        return true;
    const SvgGuard::Drawing drawing = SvgGuard::measure(bytes);
    demand.pixels += qint64{drawing.size.width()} * drawing.size.height();
    demand.drawingSteps += drawing.steps;
    return demand.drawingSteps <= SvgGuard::mostSteps; // false if it is no number
}

std::optional<Demand> demandOf(const QByteArray& bytes) {
    Demand demand;
    return addDemand(demand, bytes, bytes.size()) ? std::optional(demand) : std::nullopt;
}

} // namespace

bool PictureUtility::isDangerous(const QByteArray& bytes) {
    return !demandOf(bytes);
}

QImage PictureUtility::read(QIODevice& device, const QByteArray& format, qreal screenRatio) {
    // Peeking leaves the device where it was, so that the reader below still finds the start.
    const std::optional<Demand> demand = demandOf(device.peek(device.size()));
    if (!demand || areTooMany(demand->pixels, device.size()))
        return {};
    QImageReader reader(&device, format);
    if (areTooMany(claimedPixelsOf(reader), device.size())) // it may tell only in that format
        return {};
    constexpr qreal largestFinerSide = 1024;
    qreal ratio = 1;
    if (const QSize size = reader.size(); screenRatio > 1 && reader.format().startsWith("svg")) {
        const int side = std::max({size.width(), size.height(), 1});
        const double bearable = std::sqrt(SvgGuard::mostSteps / (demand->drawingSteps + 1));
        // An 800 by 600 drawing on a screen of ratio 2 gets 1024 / 800 = 1.28, unless its steps
        // allow less, and is drawn at 1024 by 768. The steps are taken to grow with the area,
        // hence the root above. The ratio never falls below 1, so larger drawings keep their size.
        ratio = std::clamp(std::min(largestFinerSide / side, bearable), 1.0, screenRatio);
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

// Some formats are decoded at the smaller size, which is far faster.
QImage PictureUtility::readUpright(const QByteArray& bytes, QSize most) {
    if (isTooLarge(bytes))
        return {};
    QBuffer device;
    device.setData(bytes);
    QImageReader reader(&device);
    reader.setAutoTransform(true);
    // The size is scaled before the picture is turned, so the box is turned instead: with 2048 by
    // 1000 allowed, a 4000 by 3000 photo on its side is decoded at 1000 by 750 and ends up 750 by
    // 1000.
    if (reader.transformation() & QImageIOHandler::TransformationRotate90)
        most.transpose();
    const QSize size = reader.size();
    // A very narrow picture would be scaled to a side of 0, which is raised to 1.
    if (size.width() > most.width() || size.height() > most.height())
        reader.setScaledSize(size.scaled(most, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

QImage PictureUtility::readFile(const QString& path, const QByteArray& format, qreal screenRatio) {
    QFile file(path);
    return FileUtility::openToReadWhole(file) ? read(file, format, screenRatio) : QImage();
}

bool PictureUtility::isCutShort(const QByteArray& bytes) {
    const auto byteAt = [&](int index) { return static_cast<quint8>(bytes[index]); };
    if (bytes.startsWith("\x89PNG"))
        return !bytes.contains("IEND");
    if (bytes.startsWith("GIF8"))
        return !bytes.contains(QByteArray("\0;", 2));
    // The header's number leaves out the first 8 bytes, so a whole file of 100 bytes says 92. The
    // match at 8 ensures at least 12 bytes, so the subtraction can't wrap.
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
        // A segment's length counts its own two bytes but not the two of its marker: 0x00 0x10
        // means 16, and the next segment is 18 further on. After a length that leads past the end
        // no end mark is found below, and the picture counts as cut short.
        segment += isPadding ? 1 : 2 + byteAt(segment + 2) * 256 + byteAt(segment + 3);
    }
    return bytes.indexOf("\xFF\xD9", segment) < 0;
}

qint64 PictureUtility::claimedPixels(const QByteArray& bytes) {
    const std::optional<Demand> demand = demandOf(bytes);
    return demand ? demand->pixels : std::numeric_limits<qint64>::max();
}
