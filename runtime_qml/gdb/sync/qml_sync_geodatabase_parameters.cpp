/*
 * Keeps the QML list of layer directions as copies in m_value, where appending and replacing read
 * the whole list, change it, write it back and then emit layerSyncInfosChanged.
 */
#include "runtime_qml/gdb/sync/qml_sync_geodatabase_parameters.h"

QQmlListProperty<QmlLayerSyncInfo> QmlSyncGeodatabaseParameters::layerSyncInfos() {
    return objectList<&Self::layerCount, &Self::layerAt, &Self::appendLayer, &Self::clearLayers>(
        this);
}

void QmlSyncGeodatabaseParameters::appendLayer(QmlLayerSyncInfo* layer) {
    if (!acceptElement("layerSyncInfos", layer))
        return;
    // The count is taken before the append and so is the new layer's index, 0 for the first.
    m_declared.noteElement("layerSyncInfos", layerCount(), this, &Self::replaceLayer, layer);
    m_value.setLayerSyncInfos(m_value.layerSyncInfos() + QList{layer->rtValue()});
    emit layerSyncInfosChanged();
}

void QmlSyncGeodatabaseParameters::replaceLayer(int index, QmlLayerSyncInfo* layer) {
    auto layers = m_value.layerSyncInfos();
    // The list may be shorter than the index asks for; then nothing is written or emitted.
    if (index >= layers.size())
        return;
    layers[index] = layer->rtValue();
    m_value.setLayerSyncInfos(layers);
    emit layerSyncInfosChanged();
}

void QmlSyncGeodatabaseParameters::clearLayers() {
    m_declared.forget("layerSyncInfos");
    m_value.clear();
    emit layerSyncInfosChanged();
}
