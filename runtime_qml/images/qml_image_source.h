#pragma once

#include "runtime_qml/images/qml_image_provider.h"

#include <QImage>
#include <QPointer>
#include <QUrl>

// Mixed into a wrapper that hands pictures to QML as URLs.
//
// `requestImage` may be called on the engine's image-loading thread. So the class that overrides it
// changes what it reads only under QmlImageProvider::lockSources(), and begins its destructor with
// `unregisterImageSource()`. All else is for the GUI thread.
class QmlImageSource {
public:
    explicit QmlImageSource(QObject* owner) : m_owner(owner) {}
    virtual ~QmlImageSource() { unregisterImageSource(); }
    Q_DISABLE_COPY_MOVE(QmlImageSource)

    QObject* owner() const { return m_owner; }

    // The one that was set, else that of the owner's engine, else the global one, else null.
    QmlImageProvider* imageProvider() const;
    // For an owner that has no QML context of its own.
    void setImageProvider(QmlImageProvider* provider) { m_provider = provider; }
    // The provider of the object's engine, or null.
    static QmlImageProvider* imageProvider(const QObject* object);

    // False if there is no provider.
    bool registerImageSource() const;
    void unregisterImageSource();

    // Registers the source if need be; empty if that fails. `imageId` holds no '/' or '#'.
    QUrl requestImageUrl(const QString& imageId) const;

    // Gives the URLs a new "#n": an Image item does not load the same URL again.
    void markImagesChanged() { ++m_revision; }

    // `size` is never null, and gets the picture's own size.
    virtual QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) = 0;
    // The answer for an id that the owner does not know.
    virtual QImage defaultImage(const QString& id, QSize* size, const QSize& requestedSize);

private:
    QObject* const m_owner;
    mutable QUuid m_sourceId;
    mutable QPointer<QmlImageProvider> m_provider;
    mutable int m_revision = 0; // changes since the first URL was handed out
};
