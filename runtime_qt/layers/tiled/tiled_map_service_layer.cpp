/*
 * Passes the public calls of a tiled layer on to its Tiled_map_service_layer_impl, which holds the
 * state and does the work. Requests travel the other way: signals of the impl come out as signals
 * of the layer, and the application answers them with one of the setTile overloads. Only the
 * setters of the URL and the tile info look at the layer's status first.
 */
#include "runtime_qt/layers/tiled/tiled_map_service_layer.h"

#include "runtime_qt/layers/tiled/tiled_map_service_layer_impl.h"

namespace VorlRuntimeQt {

TiledMapServiceLayer::TiledMapServiceLayer(QObject* parent)
    : TiledMapServiceLayer(QString(), nullptr, parent) {}

TiledMapServiceLayer::TiledMapServiceLayer(const QString& url, QObject* parent)
    : TiledMapServiceLayer(url, nullptr, parent) {}

TiledMapServiceLayer::TiledMapServiceLayer(const QString& url, UserCredentials* credentials,
                                           QObject* parent)
    : TiledMapServiceLayer(new Tiled_map_service_layer_impl(url, credentials), parent) {}

TiledMapServiceLayer::TiledMapServiceLayer(Tiled_map_service_layer_impl* impl, QObject* parent)
    : Layer(impl, parent) {
    // Passed on whether or not a TileHandler is set, so an application can listen here even while
    // a handler answers.
    connect(impl, &Tiled_map_service_layer_impl::request_tile_async, this,
            &TiledMapServiceLayer::requestTile);
    connect(impl, &Tiled_map_service_layer_impl::cancel_tile_async, this,
            &TiledMapServiceLayer::cancelTile);
}

Tiled_map_service_layer_impl* TiledMapServiceLayer::impl() const {
    // The cast holds because each constructor ends in the one that takes a
    // Tiled_map_service_layer_impl and gives it to Layer.
    return static_cast<Tiled_map_service_layer_impl*>(getImpl());
}

void TiledMapServiceLayer::setUrl(const QString& url) {
    if (status() == LayerStatus::Uninitialized)
        impl()->set_url(url);
}

TileInfo TiledMapServiceLayer::tileInfo() const {
    return impl()->tile_info();
}

void TiledMapServiceLayer::setTileInfo(const TileInfo& info) {
    // Errored counts too, unlike in setUrl, so the tile info can still be replaced in that status.
    // In others the call has no effect.
    if (status() == LayerStatus::Uninitialized || status() == LayerStatus::Errored)
        impl()->set_tile_info(info);
}

TileHandler* TiledMapServiceLayer::tileHandler() const {
    return impl()->tile_handler();
}

void TiledMapServiceLayer::setTileHandler(TileHandler* handler) {
    impl()->set_tile_handler(handler);
}

void TiledMapServiceLayer::clearTiles() {
    impl()->clear_tiles();
}

float TiledMapServiceLayer::brightness() const {
    return impl()->brightness();
}

void TiledMapServiceLayer::setBrightness(const float& value) {
    impl()->set_brightness(value);
}

float TiledMapServiceLayer::contrast() const {
    return impl()->contrast();
}

void TiledMapServiceLayer::setContrast(const float& value) {
    impl()->set_contrast(value);
}

float TiledMapServiceLayer::gamma() const {
    return impl()->gamma();
}

void TiledMapServiceLayer::setGamma(const float& value) {
    impl()->set_gamma(value);
}

void TiledMapServiceLayer::setTile(int level, int col, int row, const QByteArray& data) {
    impl()->on_set_tile(level, col, row, data);
}

void TiledMapServiceLayer::setTile(int level, int col, int row, QIODevice* device) {
    impl()->set_tile_from_device(level, col, row, device);
}

void TiledMapServiceLayer::setTile(int level, int col, int row, const QUrl& url) {
    impl()->set_tile_from_url(level, col, row, url);
}

} // namespace VorlRuntimeQt
