#include "runtime_qml/layers/qml_open_street_map_layer.h"

QmlOpenStreetMapLayer::QmlOpenStreetMapLayer(QObject* parent)
    : QmlOpenStreetMapLayer(new VorlRuntimeQt::OpenStreetMapLayer, parent) {
    ownRtLayer();
}

bool QmlOpenStreetMapLayer::configure(const QStringList& urls, int minLevel, int maxLevel,
                                      const QString& attribution) {
    if (status() == QmlEnums::LayerStatusInitialized ||
        status() == QmlEnums::LayerStatusInitializing)
        return false;
    rtStreetLayer()->setTileServerUrls(urls, minLevel, maxLevel, attribution);
    return true;
}

void QmlOpenStreetMapLayer::onLevelsChanged(void (QmlOpenStreetMapLayer::*changed)()) {
    const QPointer<QObject> alive(this);
    emit(this->*changed)();
    if (alive)
        emit tileInfoChanged();
}

void QmlOpenStreetMapLayer::setTileServerUrls(const QStringList& urls) {
    if (configure(urls, minZoomLevel(), maxZoomLevel(), attributionText()))
        emit tileServerUrlsChanged();
}

void QmlOpenStreetMapLayer::setAttributionText(const QString& text) {
    if (configure(tileServerUrls(), minZoomLevel(), maxZoomLevel(), text))
        emit attributionTextChanged();
}

void QmlOpenStreetMapLayer::setMinZoomLevel(int level) {
    if (configure(tileServerUrls(), level, maxZoomLevel(), attributionText()))
        onLevelsChanged(&QmlOpenStreetMapLayer::minZoomLevelChanged);
}

void QmlOpenStreetMapLayer::setMaxZoomLevel(int level) {
    if (configure(tileServerUrls(), minZoomLevel(), level, attributionText()))
        onLevelsChanged(&QmlOpenStreetMapLayer::maxZoomLevelChanged);
}
