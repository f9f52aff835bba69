#pragma once

#include <QObject>
#include <QQuickImageProvider>
#include <QUuid>

#include <mutex>

class QmlImageSource;

// Serves the pictures of image sources to QML, as image://KartixRuntimeImageProvider/<source>/<id>.
//
// Each engine owns a provider, but they share one register of sources: a wrapper can be used in
// several engines, and can outlive the one that it was made in.
class QmlImageProvider : public QObject, public QQuickImageProvider {
public:
    // Of the provider in its engine, and of the application's property that holds the global one.
    static constexpr char providerId[] = "KartixRuntimeImageProvider";

    explicit QmlImageProvider(Flags flags = {});
    // If it is the global provider, the next oldest takes its place.
    ~QmlImageProvider() override;

    // The one for objects without an engine; may be null.
    static QmlImageProvider* global();
    void makeGlobal();

    // Without braces.
    static QString idToString(const QUuid& id) { return id.toString(QUuid::WithoutBraces); }
    static QUuid stringToId(const QString& text) { return QUuid(text); }
    static QUrl requestImageUrl(const QUuid& sourceId, const QString& imageId);

    static QUuid registerSource(QmlImageSource* source);
    // Waits for a request that the source is answering.
    static void unregisterSource(const QUuid& sourceId);

    // While it is held, no source is asked for an image.
    [[nodiscard]] static std::unique_lock<std::recursive_mutex> lockSources();

    // Called on the engine's thread, or on its image-loading thread.
    QImage requestImage(const QString& id, QSize* size, const QSize& requestedSize) override;
};
