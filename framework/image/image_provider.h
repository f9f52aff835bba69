#pragma once

#include <QQuickImageProvider>

class ImageObject;

// Serves the images of the living ImageObjects as "image://imageobject/<number>:<cache key>".
class ImageProvider : public QQuickImageProvider {
public:
    ImageProvider();

    // Gives the engine a provider of its own.
    static void initialize(QQmlEngine* engine);
    // Changes whenever the image does; empty for a null image.
    static QUrl url(const ImageObject& object);

    // At full size. The engine may call it on its loading thread.
    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;
};
