#include "runtime_qml/layers/qml_open_street_map_layer.h"

QmlOpenStreetMapLayer::QmlOpenStreetMapLayer(QObject* parent)
    : QmlOpenStreetMapLayer(new VorlRuntimeQt::OpenStreetMapLayer, parent) {
    ownRtLayer();
}

void QmlOpenStreetMapLayer::configure(const QStringList& urls, int minLevel, int maxLevel,
                                      const QString& attribution,
                                      void (QmlOpenStreetMapLayer::*changed)()) {
    if (status() == QmlEnums::LayerStatusInitialized ||
        status() == QmlEnums::LayerStatusInitializing) {
        if (urls != tileServerUrls() || minLevel != minZoomLevel() || maxLevel != maxZoomLevel() ||
            attribution != attributionText())
            raiseError(QmlEnums::CategoryProperty,
                       "It is too late to change the servers, the zoom range or the attribution: "
                       "the layer has begun to initialize.");
        return;
    }
    if (urls == tileServerUrls() && minLevel == minZoomLevel() && maxLevel == maxZoomLevel() &&
        attribution == attributionText())
        return;
    rtStreetLayer()->setTileServerUrls(urls, minLevel, maxLevel, attribution);
    const QPointer<QObject> alive(this);
    emit(this->*changed)();
    if (alive)
        emit tileInfoChanged();
}

void QmlOpenStreetMapLayer::setTileServerUrls(const QStringList& urls) {
    configure(urls, minZoomLevel(), maxZoomLevel(), attributionText(),
              &QmlOpenStreetMapLayer::tileServerUrlsChanged);
}

void QmlOpenStreetMapLayer::setAttributionText(const QString& text) {
    configure(tileServerUrls(), minZoomLevel(), maxZoomLevel(), text,
              &QmlOpenStreetMapLayer::attributionTextChanged);
}

void QmlOpenStreetMapLayer::setMinZoomLevel(int level) {
    configure(tileServerUrls(), level, maxZoomLevel(), attributionText(),
              &QmlOpenStreetMapLayer::minZoomLevelChanged);
}

void QmlOpenStreetMapLayer::setMaxZoomLevel(int level) {
    configure(tileServerUrls(), minZoomLevel(), level, attributionText(),
              &QmlOpenStreetMapLayer::maxZoomLevelChanged);
}
