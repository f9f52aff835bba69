#include "framework/image/image_provider.h"

#include "framework/base/debug.h"
#include "framework/image/image_object.h"

ImageProvider::ImageProvider() : QQuickImageProvider(Image) {
    qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << int(flags());
}

void ImageProvider::initialize(QQmlEngine* engine) {
    qCDebug(FRAMEWORK_IMAGE) << Q_FUNC_INFO << engine;
    engine->addImageProvider("imageobject", new ImageProvider);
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
