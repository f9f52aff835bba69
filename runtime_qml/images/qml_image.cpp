/*
 * Swaps the picture under the source lock, renews its URL, and hands the picture to the provider
 * on request.
 */
#include "runtime_qml/images/qml_image.h"

void QmlImage::setImage(const QImage& image) {
    {
        const auto lock = QmlImageProvider::lockSources();
        m_image = image;
    }
    // The revision must rise before the signal, because QML reads `url` again on hearing it.
    markImagesChanged();
    emit imageChanged();
}

QImage QmlImage::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    if (id != "image")
        return defaultImage(id, size, requestedSize);
    *size = m_image.size();
    return m_image;
}
