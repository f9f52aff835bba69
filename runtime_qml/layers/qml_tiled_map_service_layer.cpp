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
    QmlTiledMapServiceLayer::connectSignals();
}

void QmlTiledMapServiceLayer::connectSignals() {
    QmlLayer::connectSignals();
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

void QmlTiledMapServiceLayer::setUrl(const QString& text) {
    if (text == url())
        return;
    changeSource([&] { rtTiledMapServiceLayer()->setUrl(text); });
    emit urlChanged();
}

QmlTileInfo* QmlTiledMapServiceLayer::tileInfo() const {
    return newScriptObject<QmlTileInfo>(rtTiledMapServiceLayer()->tileInfo());
}

void QmlTiledMapServiceLayer::setTileInfo(QmlTileInfo* info) {
    if (!info)
        setPropertyNullWarning("tileInfo");
    m_declared.note("tileInfo", this, &QmlTiledMapServiceLayer::setTileInfo, info);
    rtTiledMapServiceLayer()->setTileInfo(info ? info->rtTileInfo() : VorlRuntimeQt::TileInfo());
    emit tileInfoChanged();
}

void QmlTiledMapServiceLayer::setFullExtent(QmlEnvelope* extent) {
    if (!extent)
        setPropertyNullWarning("fullExtent");
    m_declared.note("fullExtent", this, &QmlTiledMapServiceLayer::setFullExtent, extent);
    rtLayer()->setFullExtent(extent ? extent->rtEnvelope() : VorlRuntimeQt::Envelope());
    emit fullExtentChanged();
}

QmlEnvelope* QmlTiledMapServiceLayer::initialExtent() const {
    return newScriptObject<QmlEnvelope>(rtLayer()->initialExtent());
}

void QmlTiledMapServiceLayer::setInitialExtent(QmlEnvelope* extent) {
    if (!extent)
        setPropertyNullWarning("initialExtent");
    m_declared.note("initialExtent", this, &QmlTiledMapServiceLayer::setInitialExtent, extent);
    rtLayer()->setInitialExtent(extent ? extent->rtEnvelope() : VorlRuntimeQt::Envelope());
    emit initialExtentChanged();
}

void QmlTiledMapServiceLayer::setDefaultSpatialReference(QmlSpatialReference* reference) {
    if (!reference)
        setPropertyNullWarning("defaultSpatialReference");
    m_declared.note("defaultSpatialReference", this,
                    &QmlTiledMapServiceLayer::setDefaultSpatialReference, reference);
    rtLayer()->setDefaultSpatialReference(reference ? reference->rtSpatialReference()
                                                    : VorlRuntimeQt::SpatialReference());
    emit defaultSpatialReferenceChanged();
}

QmlKartixTiledMapServiceLayer::QmlKartixTiledMapServiceLayer(QObject* parent)
    : QmlTiledMapServiceLayer(new VorlRuntimeQt::KartixTiledMapServiceLayer, parent) {
    ownRtLayer();
}

QmlKartixTiledMapServiceLayer::QmlKartixTiledMapServiceLayer(const QVariantMap& json,
                                                             QObject* parent)
    : QmlKartixTiledMapServiceLayer(parent) {
    const QString url = json.value("url").toString();
    qCDebug(QML_LAYER) << Q_FUNC_INFO << SecretUtility::masked(url);
    setUrl(url);
    initializeProperties(json);
}
