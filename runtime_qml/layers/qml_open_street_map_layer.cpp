/*
 * Makes the servers, zoom range and attribution of a tile layer writable. The runtime takes all
 * four in one call, so each setter passes its new value with the three present ones to
 * `configure`, which returns early if nothing differs.
 */
#include "runtime_qml/layers/qml_open_street_map_layer.h"

#include "utility_qt/network_utility.h"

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
    const auto change = [&] {
        rtStreetLayer()->setTileServerUrls(urls, minLevel, maxLevel, attribution);
    };
    // A script's handler may delete this layer during the change, so this is checked before the
    // last signal.
    const QPointer<QObject> alive(this);
    bool isChanged = false;
    // One end of the zoom range may move the other.
    changeTogether({"tileServerUrls", "attributionText", "minZoomLevel", "maxZoomLevel"}, [&] {
        isChanged = changeStart("the servers, the zoom range or the attribution", change);
    });
    if (alive && isChanged)
        emit tileInfoChanged();
}

void QmlOpenStreetMapLayer::setTileServerUrls(const QStringList& urls) {
    QStringList templates;
    std::ranges::transform(urls, std::back_inserter(templates), NetworkUtility::addressTemplate);
    configure(templates, minZoomLevel(), maxZoomLevel(), attributionText());
}

void QmlOpenStreetMapLayer::setAttributionText(const QString& text) {
    configure(tileServerUrls(), minZoomLevel(), maxZoomLevel(), text);
}

// With a range of 0 to 18, a level of 20 is passed on as 20 and 18, which then change places.
void QmlOpenStreetMapLayer::setMinZoomLevel(int level) {
    configure(tileServerUrls(), level, maxZoomLevel(), attributionText());
}

void QmlOpenStreetMapLayer::setMaxZoomLevel(int level) {
    configure(tileServerUrls(), minZoomLevel(), level, attributionText());
}
