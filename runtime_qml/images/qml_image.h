/*
 * Holds one picture and offers it to QML by URL; a change of picture also changes a URL already
 * handed out.
 */
#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qml/images/qml_image_source.h"

// One picture, which QML shows through its `url`.
class QmlImage : public QmlObject, public QmlImageSource {
    Q_OBJECT
    Q_PROPERTY(QUrl url READ url NOTIFY imageChanged)

public:
    explicit QmlImage(QObject* parent = nullptr) : QmlObject(parent), QmlImageSource(this) {}
    // Unregisters while `m_image` and the override still exist; in the base's destructor, a
    // request could already find them gone.
    ~QmlImage() override { unregisterImageSource(); }

    QUrl url() const { return requestImageUrl("image"); }
    void setImage(const QImage& image);

    // Ignores the requested size.
    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;

signals:
    void imageChanged();

private:
    QImage m_image;
};
