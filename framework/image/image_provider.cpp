#include "framework/image/image_provider.h"

#include "framework/base/debug.h"
#include "framework/image/image_object.h"
#include "utility_qt/picture_utility.h"

ImageProvider::ImageProvider() : QQuickImageProvider(Image) {
    qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << int(flags());
}

void ImageProvider::initialize(QQmlEngine* engine) {
    qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << engine;
    engine->addImageProvider("imageobject", new ImageProvider);
    engine->addImageProvider("picture", new PictureProvider);
}

QUrl ImageProvider::url(const ImageObject& object) {
    if (object.empty())
        return {};
    return QString("image://imageobject/%1:%2")
        .arg(object.registrationNumber())
        .arg(object.image().cacheKey());
}

QImage ImageProvider::requestImage(const QString& id, QSize* size, const QSize&) {
    const QImage image = ImageObject::registeredImage(id.section(':', 0, 0).toULongLong());
    if (size)
        *size = image.size();
    return image;
}

PictureProvider::PictureProvider() : QQuickImageProvider(Image, ForceAsynchronousImageLoading) {}

QImage PictureProvider::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    constexpr int longestSide = 2048;
    QImage image = PictureUtility::read(QByteArray::fromBase64(id.toLatin1()));
    if (image.isNull()) { // the engine would log all of its address
        qWarning("A picture is not shown: it is damaged or far too large.");
        image = QImage(1, 1, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
    }
    if (size)
        *size = image.size();
    QSize most(requestedSize.width() > 0 ? requestedSize.width() : longestSide,
               requestedSize.height() > 0 ? requestedSize.height() : longestSide);
    most = most.boundedTo({longestSide, longestSide});
    const bool fits = image.width() <= most.width() && image.height() <= most.height();
    return fits ? image : image.scaled(most, Qt::KeepAspectRatio, Qt::SmoothTransformation);
}
