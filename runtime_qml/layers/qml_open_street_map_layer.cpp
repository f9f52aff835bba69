#include "runtime_qml/layers/qml_open_street_map_layer.h"

#include "utility_qt/network_utility.h"

#include <QTimer>

#include <algorithm>

QmlOpenStreetMapLayer::QmlOpenStreetMapLayer(QObject* parent)
    : QmlOpenStreetMapLayer(new VorlRuntimeQt::OpenStreetMapLayer, parent) {
    ownRtLayer();
}

void QmlOpenStreetMapLayer::configure(const QStringList& urls, int minLevel, int maxLevel,
                                      const QString& attribution) {
    if (urls == tileServerUrls() && minLevel == minZoomLevel() && maxLevel == maxZoomLevel() &&
        attribution == attributionText())
        return;
    const bool hasBegun = status() == QmlEnums::LayerStatusInitialized ||
                          status() == QmlEnums::LayerStatusInitializing;
    if (hasBegun && !m_isJustDeclared)
        return raiseError(QmlEnums::CategoryProperty,
                          "It is too late to change the servers, the zoom range or the "
                          "attribution: the layer has begun to initialize.");
    const QStringList formerUrls = tileServerUrls();
    const QString formerText = attributionText();
    const int formerMinimum = minZoomLevel();
    const int formerMaximum = maxZoomLevel();
    const QPointer<QObject> alive(this);
    const auto change = [&] {
        rtStreetLayer()->setTileServerUrls(urls, minLevel, maxLevel, attribution);
    };
    hasBegun ? changeSource(change) : change();
    // One end of the zoom range may have moved the other.
    if (alive && tileServerUrls() != formerUrls)
        emit tileServerUrlsChanged();
    if (alive && attributionText() != formerText)
        emit attributionTextChanged();
    if (alive && minZoomLevel() != formerMinimum)
        emit minZoomLevelChanged();
    if (alive && maxZoomLevel() != formerMaximum)
        emit maxZoomLevelChanged();
    if (alive)
        emit tileInfoChanged();
}

void QmlOpenStreetMapLayer::componentComplete() {
    QmlTiledMapServiceLayer::componentComplete();
    m_isJustDeclared = true;
    QTimer::singleShot(0, this, [this] { m_isJustDeclared = false; });
}

void QmlOpenStreetMapLayer::setTileServerUrls(const QStringList& urls) {
    QStringList templates;
    std::ranges::transform(urls, std::back_inserter(templates), NetworkUtility::addressTemplate);
    configure(templates, minZoomLevel(), maxZoomLevel(), attributionText());
}

void QmlOpenStreetMapLayer::setAttributionText(const QString& text) {
    configure(tileServerUrls(), minZoomLevel(), maxZoomLevel(), text);
}

void QmlOpenStreetMapLayer::setMinZoomLevel(int level) {
    configure(tileServerUrls(), level, maxZoomLevel(), attributionText());
}

void QmlOpenStreetMapLayer::setMaxZoomLevel(int level) {
    configure(tileServerUrls(), minZoomLevel(), level, attributionText());
}
