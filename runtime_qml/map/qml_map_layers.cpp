/*
 * Keeps the map's list of layers for QML and scripts, passing each change on to m_map and then
 * announcing it. Methods that add or remove layers create a LayerChanges before they touch m_map
 * and let it tell once the change is made. A layer that m_map accepts goes through followLayer(),
 * which ties its signals to those of the map. Null layers and unusable indexes are logged and
 * change nothing.
 */
#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/unadded_child.h"
#include "runtime_qml/layers/layer_changes.h"
#include "runtime_qml/layers/qml_layer_factory.h"
#include "runtime_qml/map/qml_map.h"
#include "utility_qt/secret_utility.h"

QQmlListProperty<QmlLayer> QmlMap::layers() {
    return objectList<&QmlMap::layerCount, &QmlMap::layerAt, &QmlMap::appendLayer,
                      &QmlMap::removeAll>(this);
}

QmlLayer* QmlMap::layerAt(int index) {
    QmlLayer* const layer = layerByIndex(index);
    if (layer)
        layer->setImageProvider(QmlImageSource::imageProvider(this));
    return layer;
}

// Adding initializes a layer, which has to wait until its declared bindings have been evaluated.
void QmlMap::appendLayer(QmlLayer* layer) {
    // A null layer goes straight on to addLayer(), which warns of it.
    if (layer && layer->isInitializing() && m_declared.isDeclaring())
        m_declaredLayers.append(layer);
    else
        addLayer(layer);
}

void QmlMap::childEvent(QChildEvent* event) {
    warnOfUnaddedChild<QmlLayer>(this, *event, "addLayer", QmlLayer::wasAdded);
    QQuickItem::childEvent(event);
}

// A layer that a script destroys leaves the map by itself.
void QmlMap::followLayer(QmlLayer* layer) {
    layer->joinHolder(*this);
    // The connection is queued so that handlers run after the layer's destructor has finished, not
    // in the middle of it. Removing a layer here doesn't disconnect it, so without
    // UniqueConnection a layer added again would send each signal twice.
    connect(layer, &QObject::destroyed, this, &QmlMap::emitLayersChanged,
            Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
    connect(layer, &QmlLayer::nameChanged, this, &QmlMap::layerNamesChanged, Qt::UniqueConnection);
    connect(layer, &QmlLayer::layerIdChanged, this, &QmlMap::layersChanged, Qt::UniqueConnection);
    // A layer that joins after the map became ready has missed that moment and is told here.
    if (m_status == QmlEnums::MapStatusReady)
        layer->onMapReady();
}

void QmlMap::emitLayersChanged() {
    emit layersChanged();
    emit layerCountChanged();
}

void QmlMap::warnOfRefusal(const QmlLayer& layer, bool wasInMap, int index) const {
    // An index equal to the count is a place too, the one after the last layer: with two layers, 2
    // is accepted and 3 is not.
    const bool hasPlace = index >= 0 && index <= layerCount();
    qWarning().noquote() << "Map: the layer" << layer.name() << "is not added"
                         << (wasInMap    ? "because it is in a map already"
                             : !hasPlace ? QString("because the map has no place %1").arg(index)
                                         : "");
}

bool QmlMap::addLayer(QmlLayer* layer) {
    if (!layer) {
        qWarning() << "Map:"
                   << "Null layer";
        return false;
    }
    // Has to be asked before m_map gets the layer, as the answer is meant to explain a refusal.
    const bool wasInMap = QmlLayer::isInMapOrGroup(*layer);
    const LayerChanges changes({layer->rtLayer()});
    std::optional<QmlEnums::LayerStatus> told; // one that needs no source is ready at once
    // The lambda writes to a local variable by reference, so the connection must be cut before
    // this method returns.
    const auto listening =
        connect(layer, &QmlLayer::statusChanged, this, [&] { told = layer->status(); });
    const bool added = m_map->addLayer(layer->rtLayer());
    disconnect(listening);
    if (added)
        followLayer(layer);
    else
        warnOfRefusal(*layer, wasInMap, layerCount());
    changes.tellMaps();
    // An empty optional differs from every status. So the signal is sent if none came while m_map
    // added the layer, or if the status has changed since the last one, and it isn't repeated for
    // a status already told.
    if (told != layer->status())
        emit layer->statusChanged();
    if (m_status == QmlEnums::MapStatusUninitialized)
        setStatus(QmlEnums::MapStatusInitializing);
    if (added)
        emitLayersChanged();
    return added;
}

bool QmlMap::insertLayer(QmlLayer* layer, int index) {
    if (!layer) {
        qWarning() << "Map:"
                   << "Null layer";
        return false;
    }
    // The url may carry credentials in its query, so it is masked for the log.
    qCDebug(QML_MAP) << Q_FUNC_INFO << "index=" << index << layer
                     << SecretUtility::masked(layer->property("url").toString());
    const bool wasInMap = QmlLayer::isInMapOrGroup(*layer);
    const LayerChanges changes({layer->rtLayer()});
    if (!m_map->insertLayer(layer->rtLayer(), index)) {
        warnOfRefusal(*layer, wasInMap, index);
        return false;
    }
    // Comes before the signals, so that their handlers find the layer already joined to this map.
    followLayer(layer);
    emitLayersChanged();
    changes.tell();
    return true;
}

bool QmlMap::moveLayer(int currentIndex, int newIndex) {
    if (!m_map->moveLayer(currentIndex, newIndex))
        return false;
    // The number of layers stays the same, so layerCountChanged is not sent.
    emit layersChanged();
    return true;
}

void QmlMap::removeLayer(QmlLayer* layer) {
    if (!layer) {
        qWarning() << "Map:"
                   << "Null layer";
        return;
    }
    // Taken before the removal, since m_map->layers() no longer has the layer afterwards.
    const LayerChanges changes(m_map->layers());
    m_map->removeLayer(layer->rtLayer());
    emitLayersChanged();
    changes.tell();
}

void QmlMap::removeLayerByIndex(int index) {
    if (index < 0 || index >= layerCount()) {
        qWarning() << "Map:"
                   << "Invalid layer index: " << index;
        return;
    }
    const LayerChanges changes(m_map->layers());
    m_map->removeLayer(index);
    emitLayersChanged();
    changes.tell();
}

void QmlMap::removeAll() {
    // Clearing an empty map sends no signals.
    if (layerCount() == 0)
        return;
    const LayerChanges changes(m_map->layers());
    m_map->removeAll();
    emitLayersChanged();
    changes.tell();
}

bool QmlMap::containsLayer(QmlLayer* layer) const {
    if (!layer)
        qWarning() << "Map:"
                   << "Null layer";
    // The test for null comes first and keeps rtLayer() from being called on a null pointer.
    return layer && m_map->containsLayer(layer->rtLayer());
}

QmlLayer* QmlMap::layer(VorlRuntimeQt::Layer* rtLayer) {
    return QmlLayerFactory::create(rtLayer);
}

int QmlMap::layerIndex(const VorlRuntimeQt::Layer* layer) const {
    if (!layer) {
        qWarning() << "Map:"
                   << "Null layer";
        return -1;
    }
    for (int index = 0; index < layerCount(); ++index) {
        // Layers are matched by id, not by address, so another object with the same id is found as
        // well; the lowest index wins.
        if (m_map->layer(index)->layerId() == layer->layerId())
            return index;
    }
    return -1;
}
