#include "runtime_qml/layers/qml_group_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/layers/qml_layer_factory.h"
#include "runtime_qml/map/qml_map.h"

QQmlListProperty<QmlLayer> QmlGroupLayerBase::layers() {
    using List = QQmlListProperty<QmlLayer>;
    static constexpr auto group = [](List* list) {
        return static_cast<QmlGroupLayerBase*>(list->object);
    };
    return {this,
            nullptr,
            [](List* list, QmlLayer* layer) { group(list)->add(layer); },
            [](List* list) { return group(list)->size(); },
            [](List* list, int index) { return group(list)->layerByIndex(index); },
            [](List* list) { group(list)->removeAllLayers(); }};
}

QmlEnvelope* QmlGroupLayerBase::fullExtent() const {
    return newScriptObject<QmlEnvelope>(rtGroupLayerBase()->fullExtent());
}

bool QmlGroupLayerBase::contains(QmlLayer* layer) const {
    return layer && rtGroupLayerBase()->contains(layer->rtLayer());
}

int QmlGroupLayerBase::add(QmlLayer* layer) {
    if (!layer) {
        qCWarning(QML_LAYER) << Q_FUNC_INFO << "Null layer not added";
        return -1;
    }
    const int index = rtGroupLayerBase()->add(layer->rtLayer());
    if (index != -1) {
        setLayerParentToMap(layer);
        emit layersChanged();
    }
    qCDebug(QML_LAYER) << Q_FUNC_INFO << "Layer added @" << index;
    return index;
}

bool QmlGroupLayerBase::addLayerByIndex(QmlLayer* layer, int index) {
    if (!layer) {
        qCWarning(QML_LAYER) << Q_FUNC_INFO << "Null layer not added";
        return false;
    }
    if (index == size()) // the runtime inserts only below a layer
        return add(layer) != -1;
    const bool added =
        guarded(false, [&] { return rtGroupLayerBase()->addLayerAt(layer->rtLayer(), index); });
    qCDebug(QML_LAYER) << Q_FUNC_INFO << "Layer add at index" << index << added;
    if (added) {
        setLayerParentToMap(layer);
        emit layersChanged();
    }
    return added;
}

void QmlGroupLayerBase::setLayerParentToMap(QmlLayer* layer) {
    if (QmlMap* item = map())
        layer->setParent(item);
    else if (!layer->parent())
        layer->setParent(this);
}

QmlLayer* QmlGroupLayerBase::layerByIndex(int index) const {
    return QmlLayerFactory::create(rtGroupLayerBase()->get(index));
}

QmlLayer* QmlGroupLayerBase::layerByName(const QString& layerName) const {
    return QmlLayerFactory::create(rtGroupLayerBase()->getLayer(layerName));
}

void QmlGroupLayerBase::removeLayerByIndex(int index) {
    rtGroupLayerBase()->remove(index);
    emit layersChanged();
}

void QmlGroupLayerBase::removeLayerByName(const QString& layerName) {
    rtGroupLayerBase()->remove(layerName);
    emit layersChanged();
}

void QmlGroupLayerBase::removeAllLayers() {
    rtGroupLayerBase()->removeAllLayers();
    emit layersChanged();
}

QmlGroupLayer::QmlGroupLayer(QObject* parent)
    : QmlGroupLayer(new VorlRuntimeQt::GroupLayer, parent) {
    ownRtLayer();
}

QmlGroupLayer::QmlGroupLayer(const QVariantMap& json, QObject* parent) : QmlGroupLayer(parent) {
    initializeProperties(json);
}
