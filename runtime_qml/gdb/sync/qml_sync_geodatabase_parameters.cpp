#include "runtime_qml/gdb/sync/qml_sync_geodatabase_parameters.h"

void QmlSyncGeodatabaseParameters::componentComplete() {
    QmlValue::componentComplete();
    const auto declared = std::exchange(m_declaredLayers, {});
    if (declared.isEmpty())
        return;
    m_value.clear();
    for (QmlLayerSyncInfo* const layer : declared)
        appendLayer(layer);
}

QQmlListProperty<QmlLayerSyncInfo> QmlSyncGeodatabaseParameters::layerSyncInfos() {
    return objectList<&Self::layerCount, &Self::layerAt, &Self::appendLayer, &Self::clearLayers>(
        this);
}

void QmlSyncGeodatabaseParameters::appendLayer(QmlLayerSyncInfo* layer) {
    if (!layer)
        return;
    if (isInitializing())
        m_declaredLayers.append(layer);
    m_value.setLayerSyncInfos(m_value.layerSyncInfos() + QList{layer->rtValue()});
    emit layerSyncInfosChanged();
}

void QmlSyncGeodatabaseParameters::clearLayers() {
    m_declaredLayers.clear();
    m_value.clear();
    emit layerSyncInfosChanged();
}
