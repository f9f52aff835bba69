/*
 * Shows pictures that travel inside their own URLs. `url` writes the bytes as base64, and the
 * engine hands that text back as the id of a request. A `Response` decodes it on one of the
 * provider's threads, shrinks the picture if it is large, and emits `finished`, after which the
 * engine asks for the texture or the error.
 */
#include "runtime_qml/images/qml_swatch_provider.h"

#include "runtime_qt/core/decoded_picture.h"

#include <QRunnable>

#include <atomic>
#include <cmath>

namespace {

constexpr int mostAtOnce = 2;
// This bounds the area, 16384 pixels, and not the sides, so a long picture keeps its shape.
constexpr double mostPixels = 128 * 128;

QImage swatchOf(const QByteArray& bytes) {
    const QImage picture =
        VorlRuntimeQt::decoded_picture(bytes, VorlRuntimeQt::most_pixels_of_tile);
    // For 2000 x 500 the share is sqrt(16384 / 1000000) = 0.128, which gives 256 x 64. A null
    // picture divides by zero in floating point, and the next line returns it.
    const double share = std::sqrt(mostPixels / (double(picture.width()) * picture.height()));
    if (picture.isNull() || share >= 1)
        return picture;
    // A thin picture could lose a side: at 100000 x 1 the share is about 0.4 and the height would
    // round to 0, so it is raised to 1.
    const QSize size = (QSizeF(picture.size()) * share).toSize().expandedTo({1, 1});
    return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

class Response : public QQuickImageResponse {
public:
    explicit Response(const QString& id) : m_id(id) {}

    void decode() {
        // A cancelled response skips the decoding but still emits `finished`, because the engine
        // waits for that before it lets the response go.
        if (!m_isCancelled)
            m_swatch = swatchOf(QByteArray::fromBase64(m_id.toLatin1()));
        // It must not go while this thread still emits.
        QMetaObject::invokeMethod(this, &QQuickImageResponse::finished, Qt::QueuedConnection);
    }

    void cancel() override { m_isCancelled = true; }

    // Without the address, which holds the picture.
    QString errorString() const override {
        return m_swatch.isNull() ? "A picture of a legend is missing, damaged or far too large."
                                 : "";
    }

    QQuickTextureFactory* textureFactory() const override {
        return QQuickTextureFactory::textureFactoryForImage(m_swatch);
    }

private:
    const QString m_id;
    // Written by the decoding thread before it queues `finished`, and read after that signal, so
    // it has no lock.
    QImage m_swatch;
    // Atomic, because `cancel` may be called while another thread is in `decode`.
    std::atomic<bool> m_isCancelled = false;
};

} // namespace

QmlSwatchProvider::QmlSwatchProvider() {
    m_threads.setMaxThreadCount(mostAtOnce);
}

QUrl QmlSwatchProvider::url(const QByteArray& picture) {
    return QString("image://%1/%2").arg(providerId, QString::fromLatin1(picture.toBase64()));
}

// The engine keeps the response until that has finished.
QQuickImageResponse* QmlSwatchProvider::requestImageResponse(const QString& id, const QSize&) {
    auto* response = new Response(id);
    // The pool deletes the runnable after its run. With both threads busy, further requests wait
    // in the pool's queue.
    m_threads.start(QRunnable::create([response] { response->decode(); }));
    return response;
}
