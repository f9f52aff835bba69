#include "runtime_qml/layers/qml_legend_info.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"

namespace {

constexpr char legendItemImageId[] = "legendItem";

} // namespace

void QmlLegendItemInfo::setJson(const QVariantMap& json) {
    const auto lock = QmlImageProvider::lockSources();
    m_item.fromVariantMap(json);
    markImagesChanged();
}

QUrl QmlLegendItemInfo::image() const {
    const QUrl url = requestImageUrl(legendItemImageId);
    qCDebug(QML_LAYER) << "LegendItemInfo image url:" << url;
    return url;
}

QImage QmlLegendItemInfo::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    if (id != legendItemImageId)
        return defaultImage(id, size, requestedSize);
    const QImage image = m_item.image();
    *size = image.size();
    return image;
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

QmlLegendItemInfo* QmlLayerLegendInfo::legendItemAt(int index) {
    auto* item = m_wrappers.at(this, index, m_items[index]);
    item->setImageProvider(imageProvider());
    return item;
}
