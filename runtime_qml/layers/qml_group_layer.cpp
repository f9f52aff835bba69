/*
 * Wraps a runtime group of layers for QML. The runtime group holds the list, and the methods here
 * pass each change on to it, then announce it. Both ways of adding end in `welcome` on success,
 * which ties the layer's signals to the group's and may initialize it, or in `tellRefusal` when
 * the runtime declines. Around a change, a `LayerChanges` is made before the runtime is called and
 * told after `layersChanged`.
 */
#include "runtime_qml/layers/qml_group_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/unadded_child.h"
#include "runtime_qml/layers/layer_changes.h"
#include "runtime_qml/layers/qml_layer_factory.h"

QmlGroupLayerBase::QmlGroupLayerBase(VorlRuntimeQt::GroupLayerBase* group, QObject* parent)
    : QmlLayer(group, parent) {
    // The group's scales come from its layers, so a change of the list can change them too.
    connect(this, &QmlGroupLayerBase::layersChanged, this, &QmlLayer::minScaleChanged);
    connect(this, &QmlGroupLayerBase::layersChanged, this, &QmlLayer::maxScaleChanged);
}

// A layer that the group has just taken. Its range of scales is a part of the group's.
void QmlGroupLayerBase::welcome(QmlLayer& layer, const LayerChanges& changes) {
    layer.joinHolder(*this);
    // The connection is unique because a layer may be removed and added again, and the removing
    // methods here leave it connected.
    connect(&layer, &QmlLayer::minScaleChanged, this, &QmlLayer::minScaleChanged,
            Qt::UniqueConnection);
    connect(&layer, &QmlLayer::maxScaleChanged, this, &QmlLayer::maxScaleChanged,
            Qt::UniqueConnection);
    // One that a script destroys leaves the group by itself.
    connect(&layer, &QObject::destroyed, this, &QmlGroupLayerBase::layersChanged,
            Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
    // Handlers of `layersChanged` run at once and may delete the layer; the reference would then
    // dangle, whereas the pointer turns null.
    const QPointer<QmlLayer> alive(&layer);
    emit layersChanged();
    changes.tell();
    if (alive && layer.map() && layer.status() == QmlEnums::LayerStatusUninitialized)
        layer.initialize(); // as the map has done for the others
}

QQmlListProperty<QmlLayer> QmlGroupLayerBase::layers() {
    using Group = QmlGroupLayerBase;
    // Layers declared in QML are appended through `add`, so they get the same checks and welcome
    // as those added by a script.
    return objectList<&Group::size, &Group::layerByIndex, &Group::add, &Group::removeAllLayers>(
        this);
}

QmlEnvelope* QmlGroupLayerBase::fullExtent() const {
    return newScriptObject<QmlEnvelope>(rtGroupLayerBase()->fullExtent());
}

bool QmlGroupLayerBase::contains(QmlLayer* layer) const {
    return layer && rtGroupLayerBase()->contains(layer->rtLayer());
}

int QmlGroupLayerBase::add(QmlLayer* layer) {
    if (!layer) {
        raiseError(QmlEnums::CategoryParameter, "Null layer not added");
        return -1;
    }
    const LayerChanges changes({layer->rtLayer()});
    const int index = rtGroupLayerBase()->add(layer->rtLayer());
    if (index != -1) {
        welcome(*layer, changes);
    } else {
        tellRefusal(*layer);
    }
    qCDebug(QML_LAYER) << Q_FUNC_INFO << "Layer added @" << index;
    return index;
}

bool QmlGroupLayerBase::addLayerByIndex(QmlLayer* layer, int index) {
    if (!layer) {
        raiseError(QmlEnums::CategoryParameter, "Null layer not added");
        return false;
    }
    // With three layers, index 3 goes to `add`, which gives 3 and so true; 0 to 2 go on to the
    // insertion below.
    if (index == size()) // the runtime inserts only below a layer
        return add(layer) != -1;
    const LayerChanges changes({layer->rtLayer()});
    // Has three outcomes: true, false for a refusal, and empty, the fallback given to `guarded`.
    // Empty skips both branches below, so no refusal is told, and the method returns false.
    const auto added = guarded(std::optional<bool>(), [&] {
        return std::optional(rtGroupLayerBase()->addLayerAt(layer->rtLayer(), index));
    });
    qCDebug(QML_LAYER) << Q_FUNC_INFO << "Layer add at index" << index << added.value_or(false);
    if (added == true) {
        welcome(*layer, changes);
    } else if (added == false) {
        tellRefusal(*layer);
    }
    return added.value_or(false);
}

void QmlGroupLayerBase::tellRefusal(const QmlLayer& layer) {
    // Climbs from this group through the groups around it. If A holds B and A is added to B, the
    // climb goes from B to A and stops there. This reason is tested first, as A may also be in a
    // map.
    const VorlRuntimeQt::Layer* holder = rtLayer();
    while (holder && holder != layer.rtLayer())
        holder = holder->group();
    const char* const reason = holder                  ? "because a group cannot contain itself"
                               : isInMapOrGroup(layer) ? "because it is in a map or a group already"
                                                       : "because the group's map refuses it";
    raiseError(QmlEnums::CategoryParameter,
               QString("The layer %1 is not added %2.").arg(layer.name(), reason));
}

void QmlGroupLayerBase::childEvent(QChildEvent* event) {
    warnOfUnaddedChild<QmlLayer>(this, *event, "add", wasAdded);
}

QmlLayer* QmlGroupLayerBase::layerByIndex(int index) const {
    return QmlLayerFactory::create(rtGroupLayerBase()->get(index));
}

QmlLayer* QmlGroupLayerBase::layerByName(const QString& layerName) const {
    return QmlLayerFactory::create(rtGroupLayerBase()->getLayer(layerName));
}

void QmlGroupLayerBase::removeLayerByIndex(int index) {
    // Takes all the layers, as the index is not checked here and may match none. The signal below
    // is emitted even then.
    const LayerChanges changes(rtGroupLayerBase()->getLayers());
    rtGroupLayerBase()->remove(index);
    emit layersChanged();
    changes.tell();
}

void QmlGroupLayerBase::removeLayerByName(const QString& layerName) {
    const LayerChanges changes(rtGroupLayerBase()->getLayers());
    rtGroupLayerBase()->remove(layerName);
    emit layersChanged();
    changes.tell();
}

void QmlGroupLayerBase::removeAllLayers() {
    // An empty group stays silent: no signal is emitted.
    if (size() == 0)
        return;
    const LayerChanges changes(rtGroupLayerBase()->getLayers());
    rtGroupLayerBase()->removeAllLayers();
    emit layersChanged();
    changes.tell();
}

QmlGroupLayer::QmlGroupLayer(QObject* parent)
    : QmlGroupLayer(new VorlRuntimeQt::GroupLayer, parent) {
    // Only a group created here is owned this way; the constructor that takes an existing runtime
    // group does not call this.
    ownRtLayer();
}

QmlGroupLayer::QmlGroupLayer(const QVariantMap& json, QObject* parent) : QmlGroupLayer(parent) {
    initializeProperties(json);
}
