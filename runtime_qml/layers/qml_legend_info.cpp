/*
 * Serves the symbols of a legend to QML as a list, which is copied from the legend info when it is
 * first read. Wrappers are kept by index, so `setJson` has to drop them together with the copied
 * items.
 */
#include "runtime_qml/layers/qml_legend_info.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/images/qml_swatch_provider.h"

QUrl QmlLegendItemInfo::image() const {
    return QmlSwatchProvider::url(m_item.imageData());
}

void QmlLayerLegendInfo::setJson(const QVariantMap& json) {
    m_info.fromVariantMap(json, {});
    m_items.clear();
    m_wrappers.clear();
    emit legendItemsChanged();
}

QQmlListProperty<QmlLegendItemInfo> QmlLayerLegendInfo::legendItems() {
    if (m_items.isEmpty()) {
        m_items = m_info.legendItemInfos();
        qCDebug(QML_LAYER) << Q_FUNC_INFO << "count=" << m_items.size();
    }
    return objectList<&QmlLayerLegendInfo::legendItemCount, &QmlLayerLegendInfo::legendItemAt>(
        this);
}
