/*
 * Passes the address, the tiling description and the extents of a tile layer between QML and the
 * runtime, and forwards the runtime's tile requests as signals. The setters of the tile info, the
 * full extent and the spatial reference share `changeDescription`, while the initial extent is
 * written directly. The layer for cached map services builds on this and can start from JSON.
 */
#include "runtime_qml/layers/qml_tiled_map_service_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qt/layers/tiled/kartix_tiled_map_service_layer.h"
#include "utility_qt/secret_utility.h"

using VorlRuntimeQt::TiledMapServiceLayer;

QmlTiledMapServiceLayer::QmlTiledMapServiceLayer(QObject* parent)
    : QmlTiledMapServiceLayer(new TiledMapServiceLayer, parent) {
    ownRtLayer();
}

QmlTiledMapServiceLayer::QmlTiledMapServiceLayer(TiledMapServiceLayer* layer, QObject* parent)
    : QmlLayer(layer, parent) {
    // Qualified, since virtual dispatch doesn't reach a subclass's override while this constructor
    // runs.
    QmlTiledMapServiceLayer::connectSignals();
}

void QmlTiledMapServiceLayer::connectSignals() {
    QmlLayer::connectSignals();
    // The runtime's values may become known only as the layer initializes, so every change of
    // status announces all four, even where a value is the same. The unique connections keep a
    // second call from doubling the signals.
    for (const auto signal :
         {&QmlTiledMapServiceLayer::initialExtentChanged,
          &QmlTiledMapServiceLayer::fullExtentChanged, &QmlTiledMapServiceLayer::tileInfoChanged,
          &QmlTiledMapServiceLayer::defaultSpatialReferenceChanged})
        connect(this, &QmlLayer::statusChanged, this, signal, Qt::UniqueConnection);
    connect(rtTiledMapServiceLayer(), &TiledMapServiceLayer::requestTile, this,
            &QmlTiledMapServiceLayer::requestTile, Qt::UniqueConnection);
    connect(rtTiledMapServiceLayer(), &TiledMapServiceLayer::cancelTile, this,
            &QmlTiledMapServiceLayer::cancelTile, Qt::UniqueConnection);
}

// Writing the present address again returns here, so it doesn't start the layer afresh.
void QmlTiledMapServiceLayer::setUrl(const QString& text) {
    if (text == url())
        return;
    changeSource([&] { rtTiledMapServiceLayer()->setUrl(text); });
    emit urlChanged();
}

// What describes the tiles, which the layer takes when it begins.
template <class Layer, class Getter, class Setter, class Value>
void QmlTiledMapServiceLayer::changeDescription(const QString& part, Layer* layer, Getter get,
                                                Setter set, const Value& value,
                                                void (QmlTiledMapServiceLayer::*changed)()) {
    // Used twice: against the new value, to skip a write that would change nothing, and against
    // what the runtime holds afterwards, to decide whether to signal.
    const auto former = std::invoke(get, layer);
    if (readsAlike(value, former))
        return;
    // Script may run within `changeStart` and delete this wrapper. The condition therefore tests
    // `alive` after that call and before anything else is touched.
    const QPointer<QObject> alive(this);
    if (changeStart(part, [&] { std::invoke(set, layer, value); }) && alive)
        tellIfOther(former, std::invoke(get, layer), changed);
}

QmlTileInfo* QmlTiledMapServiceLayer::tileInfo() const {
    return writablePart(this, "tileInfo",
                        newScriptObject<QmlTileInfo>(rtTiledMapServiceLayer()->tileInfo()));
}

void QmlTiledMapServiceLayer::setTileInfo(QmlTileInfo* info) {
    // Null gives a warning but isn't refused: the code goes on and writes an empty `TileInfo`.
    if (!info)
        setPropertyNullWarning("tileInfo");
    // Noted before the comparison, so the object is recorded even if its value equals the present
    // one and nothing is written.
    m_declared.note("tileInfo", this, &QmlTiledMapServiceLayer::setTileInfo, info);
    changeDescription("the tile info", rtTiledMapServiceLayer(), &TiledMapServiceLayer::tileInfo,
                      &TiledMapServiceLayer::setTileInfo,
                      info ? info->rtTileInfo() : VorlRuntimeQt::TileInfo(),
                      &QmlTiledMapServiceLayer::tileInfoChanged);
}

void QmlTiledMapServiceLayer::setFullExtent(QmlEnvelope* extent) {
    if (!extent)
        setPropertyNullWarning("fullExtent");
    m_declared.note("fullExtent", this, &QmlTiledMapServiceLayer::setFullExtent, extent);
    changeDescription("the full extent", rtLayer(), &VorlRuntimeQt::Layer::fullExtent,
                      &VorlRuntimeQt::Layer::setFullExtent,
                      extent ? extent->rtEnvelope() : VorlRuntimeQt::Envelope(),
                      &QmlTiledMapServiceLayer::fullExtentChanged);
}

QmlEnvelope* QmlTiledMapServiceLayer::initialExtent() const {
    return writablePart(this, "initialExtent",
                        newScriptObject<QmlEnvelope>(rtLayer()->initialExtent()));
}

// Goes without `changeStart`, unlike the other parts. The value is read back after the write, so
// the signal depends on what the runtime really holds and not on what was passed.
void QmlTiledMapServiceLayer::setInitialExtent(QmlEnvelope* extent) {
    if (!extent)
        setPropertyNullWarning("initialExtent");
    m_declared.note("initialExtent", this, &QmlTiledMapServiceLayer::setInitialExtent, extent);
    const auto former = rtLayer()->initialExtent();
    rtLayer()->setInitialExtent(extent ? extent->rtEnvelope() : VorlRuntimeQt::Envelope());
    tellIfOther(former, rtLayer()->initialExtent(), &QmlTiledMapServiceLayer::initialExtentChanged);
}

void QmlTiledMapServiceLayer::setDefaultSpatialReference(QmlSpatialReference* reference) {
    if (!reference)
        setPropertyNullWarning("defaultSpatialReference");
    m_declared.note("defaultSpatialReference", this,
                    &QmlTiledMapServiceLayer::setDefaultSpatialReference, reference);
    // The getter and setter are those of the runtime's base `Layer`, as for the full extent, hence
    // `rtLayer()`. Null writes a default-constructed reference.
    changeDescription(
        "the spatial reference", rtLayer(), &VorlRuntimeQt::Layer::defaultSpatialReference,
        &VorlRuntimeQt::Layer::setDefaultSpatialReference,
        reference ? reference->rtSpatialReference() : VorlRuntimeQt::SpatialReference(),
        &QmlTiledMapServiceLayer::defaultSpatialReferenceChanged);
}

QmlKartixTiledMapServiceLayer::QmlKartixTiledMapServiceLayer(QObject* parent)
    : QmlTiledMapServiceLayer(new VorlRuntimeQt::KartixTiledMapServiceLayer, parent) {
    ownRtLayer();
}

// Delegates first, so the runtime layer exists before the address and then the other properties
// are applied to it.
QmlKartixTiledMapServiceLayer::QmlKartixTiledMapServiceLayer(const QVariantMap& json,
                                                             QObject* parent)
    : QmlKartixTiledMapServiceLayer(parent) {
    const QString url = json.value("url").toString();
    // An address can carry a key or token in its query, so the log gets the masked form.
    qCDebug(QML_LAYER) << Q_FUNC_INFO << SecretUtility::masked(url);
    setUrl(url);
    initializeProperties(json);
}
