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

// Shows pictures that servers have sent, as "image://picture/<their bytes in base64>", upright. A
// "data:" address would have Qt make room for whatever size they claim. Large ones are scaled down.
class PictureProvider : public QQuickImageProvider {
public:
    PictureProvider();

    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;
};

// Shows the pictures in the user's folders, as "image://thumbnail/<the file's path in base64>",
// upright and no larger than asked for. A file may claim any size, and Qt would make room for it.
class ThumbnailProvider : public QQuickImageProvider {
public:
    ThumbnailProvider();

    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;
};
