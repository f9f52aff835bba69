/*
 * Feeds QML's Image with pictures at three kinds of address. ImageProvider copies an ImageObject's
 * present picture out of the registry at full size. The other two decode bytes, from the address
 * itself or from a file, and go through showPicture, which asks for limited sides, counts the
 * pixels against one room shared by the whole process, and puts a transparent pixel in place of an
 * unreadable picture.
 */
#include "framework/image/image_provider.h"

#include "core/common/shared_room.h"
#include "framework/base/debug.h"
#include "framework/image/image_object.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"

namespace {

constexpr int longestSide = 2048;

// A side of 0 or less sets no limit of its own. 300 x 0 gives 300 x 2048, and 5000 x 100 gives
// 2048 x 100.
QSize mostOf(const QSize& requested) {
    const QSize most(requested.width() > 0 ? requested.width() : longestSide,
                     requested.height() > 0 ? requested.height() : longestSide);
    return most.boundedTo({longestSide, longestSide});
}

using Vorl_runtimecore::Common::Shared_room;

constexpr qint64 pixelsOfAll = 40'000'000;
constinit Shared_room roomOfAll(pixelsOfAll);

// Holds its part of the room for as long as anybody holds the image.
QImage keptWith(Shared_room::Part part, const QImage& image) {
    struct Kept {
        QImage image;
        Shared_room::Part part;
    };
    // The engine would copy another format.
    auto* kept =
        new Kept{image.convertToFormat(QImage::Format_ARGB32_Premultiplied), std::move(part)};
    const QImage& pixels = kept->image;
    // Borrows the pixels of `kept` rather than copying them. Qt calls the function once the last
    // copy that shares them is gone, and that frees the pixels and the part together.
    return QImage(
        pixels.constBits(), pixels.width(), pixels.height(), pixels.bytesPerLine(), pixels.format(),
        [](void* owner) { delete static_cast<Kept*>(owner); }, kept);
}

// A page can show hundreds of pictures, each of which takes a few bytes to send. The more there
// are, the coarser further ones become.
QImage withinRoom(const QImage& image) {
    constexpr int sharp = 1024, coarse = 128;
    const auto smaller = [&](int side) {
        return std::max(image.width(), image.height()) > side
                   ? image.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation)
                   : image;
    };
    const auto pixelsOf = [](const QImage& of) { return qint64{of.width()} * of.height(); };
    // Three tries, each cheaper: 2048 x 1536 asks for 3145728 pixels of the room, or 786432 once
    // reduced to 1024 x 768. If both are refused, 128 x 96 is returned without being counted, so a
    // full room still yields a picture.
    if (auto part = roomOfAll.take(pixelsOf(image), pixelsOfAll / 2))
        return keptWith(std::move(part), image);
    const QImage reduced = smaller(sharp);
    if (auto part = roomOfAll.take(pixelsOf(reduced)))
        return keptWith(std::move(part), reduced);
    return smaller(coarse);
}

QImage showPicture(const QByteArray& bytes, const QString& name, const QSize& requested,
                   QSize* size) {
    QImage image = PictureUtility::readUpright(bytes, mostOf(requested));
    if (image.isNull()) {
        qWarning("%s is not shown: it is damaged or far too large.", qUtf8Printable(name));
        image = QImage(1, 1, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent); // the engine would log all of the address for a null image
    }
    image = withinRoom(image);
    if (size)
        *size = image.size();
    return image;
}

} // namespace

ImageProvider::ImageProvider() : QQuickImageProvider(Image) {
    qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << int(flags());
}

void ImageProvider::initialize(QQmlEngine* engine) {
    qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << engine;
    engine->addImageProvider("imageobject", new ImageProvider);
    engine->addImageProvider("picture", new PictureProvider);
    engine->addImageProvider("thumbnail", new ThumbnailProvider);
}

QUrl ImageProvider::url(const ImageObject& object) {
    if (object.empty())
        return {};
    // The cache key makes the address differ after a change, so that the engine does not reuse the
    // picture it has cached; requestImage reads just the number.
    return QString("image://imageobject/%1:%2")
        .arg(object.registrationNumber())
        .arg(object.image().cacheKey());
}

QImage ImageProvider::requestImage(const QString& id, QSize* size, const QSize&) {
    // "7:123" gives 7. An unreadable number gives 0, which no object has.
    const QImage image = ImageObject::registeredImage(id.section(':', 0, 0).toULongLong());
    if (size)
        *size = image.size();
    return image;
}

// The flag puts the decoding on the engine's loading thread, so the interface does not wait for
// it.
PictureProvider::PictureProvider() : QQuickImageProvider(Image, ForceAsynchronousImageLoading) {}

QImage PictureProvider::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    return showPicture(QByteArray::fromBase64(id.toLatin1()), "A picture", requestedSize, size);
}

ThumbnailProvider::ThumbnailProvider()
    : QQuickImageProvider(Image, ForceAsynchronousImageLoading) {}

QImage ThumbnailProvider::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    const QString path = QString::fromUtf8(QByteArray::fromBase64(id.toLatin1()));
    return showPicture(FileUtility::readFile(path), path, requestedSize, size);
}
