/*
 * Entries are made only when the items are read; a new map or a change of its layers just empties
 * the list and signals, so the next read builds it anew.
 */
#include "runtime_qml/map/qml_map_legend.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"

void QmlMapLegend::setMap(QmlMap* map) {
    if (map == m_map)
        return;
    if (m_map)
        disconnect(m_map, nullptr, this, nullptr);
    // This comes before discardItems, whose signal may make a binding read the items at once, and
    // they must come from the new map.
    m_map = map;
    if (map)
        connect(map, &QmlMap::layersChanged, this, &QmlMapLegend::onLayersChanged);
    discardItems();
    emit mapChanged();
}

QQmlListProperty<QmlMapLegendItem> QmlMapLegend::items() {
    if (m_items.isEmpty() && m_map) {
        for (int index = 0; index < m_map->layerCount(); ++index)
            m_items += new QmlMapLegendItem(m_map->layerByIndex(index), this);
    }
    return objectList<&QmlMapLegend::itemCount, &QmlMapLegend::itemAt>(this);
}

void QmlMapLegend::onLayersChanged() {
    qCDebug(QML_MAP) << Q_FUNC_INFO;
    discardItems();
}

void QmlMapLegend::discardItems() {
    for (QmlMapLegendItem* item : std::exchange(m_items, {}))
        item->deleteLater();
    emit itemsChanged();
}
