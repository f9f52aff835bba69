/*
 * Takes a snapshot of QML layer wrappers and later emits signals for those whose map or status has
 * changed. note() must run before the change, and tell() or tellMaps() after it.
 */
#include "runtime_qml/layers/layer_changes.h"

#include "runtime_qt/map/layers/group_layer.h"

void LayerChanges::note(const QList<VorlRuntimeQt::Layer*>& layers) {
    for (VorlRuntimeQt::Layer* const layer : layers) {
        // A layer without a wrapper is not noted, yet the members of its group still are.
        if (auto* const wrapper = qobject_cast<QmlLayer*>(QmlObject::qmlObject(layer)))
            m_former.push_back({wrapper, wrapper->map(), wrapper->status()});
        if (const auto* const group = qobject_cast<VorlRuntimeQt::GroupLayerBase*>(layer))
            note(group->getLayers());
    }
}

void LayerChanges::tellMaps() const {
    for (const Former& former : m_former) {
        if (former.layer && former.layer->map() != former.map)
            emit former.layer->mapChanged();
    }
}

void LayerChanges::tell() const {
    tellMaps();
    for (const Former& former : m_former) {
        // Handlers of mapChanged may have deleted a layer by now.
        if (!former.layer || former.layer->status() == former.status)
            continue;
        emit former.layer->statusChanged();
        if (former.layer) // the source had brought its range of scales
            emit former.layer->minScaleChanged();
        if (former.layer)
            emit former.layer->maxScaleChanged();
    }
}
