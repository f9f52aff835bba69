/*
 * Forwards the public calls to the implementation, which holds the path and the adjustments;
 * nothing is stored here. The constructors lead to the one that takes an implementation, which
 * passes it on to the base class.
 */
#include "runtime_qt/layers/tiled/kartix_local_tiled_layer.h"

#include "runtime_qt/layers/tiled/kartix_local_tiled_layer_impl.h"

namespace VorlRuntimeQt {

// Starts with an empty path, so setPath has to be called before an initialisation can succeed.
KartixLocalTiledLayer::KartixLocalTiledLayer(QObject* parent)
    : KartixLocalTiledLayer(QString(), parent) {}

KartixLocalTiledLayer::KartixLocalTiledLayer(const QString& path, QObject* parent)
    : KartixLocalTiledLayer(new Kartix_local_tiled_layer_impl(path), parent) {}

KartixLocalTiledLayer::KartixLocalTiledLayer(Kartix_local_tiled_layer_impl* impl, QObject* parent)
    : Layer(impl, parent) {}

// The cast holds because the constructors accept no other type of implementation. A new
// constructor must keep to that.
Kartix_local_tiled_layer_impl* KartixLocalTiledLayer::impl() const {
    return static_cast<Kartix_local_tiled_layer_impl*>(getImpl());
}

QString KartixLocalTiledLayer::path() const {
    return impl()->path();
}

void KartixLocalTiledLayer::setPath(const QString& path) {
    impl()->set_path(path);
}

bool KartixLocalTiledLayer::isCurrent() const {
    return impl()->is_current();
}

float KartixLocalTiledLayer::brightness() const {
    return impl()->brightness();
}

void KartixLocalTiledLayer::setBrightness(const float& value) {
    impl()->set_brightness(value);
}

float KartixLocalTiledLayer::contrast() const {
    return impl()->contrast();
}

void KartixLocalTiledLayer::setContrast(const float& value) {
    impl()->set_contrast(value);
}

float KartixLocalTiledLayer::gamma() const {
    return impl()->gamma();
}

void KartixLocalTiledLayer::setGamma(const float& value) {
    impl()->set_gamma(value);
}

} // namespace VorlRuntimeQt
