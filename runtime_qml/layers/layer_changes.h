#pragma once

#include "runtime_qml/layers/qml_layer.h"

#include <vector>

// Notes the map and the status of layers, and of those in their groups, before some of them join or
// leave a map or a group. The runtime layers don't tell of that.
class LayerChanges {
public:
    explicit LayerChanges(const QList<VorlRuntimeQt::Layer*>& layers) { note(layers); }

    // Emits the signals of what differs. Handlers may delete layers.
    void tell() const;
    // The same without the status.
    void tellMaps() const;

private:
    struct Former {
        QPointer<QmlLayer> layer;
        const QmlMap* map;
        QmlEnums::LayerStatus status;
    };

    void note(const QList<VorlRuntimeQt::Layer*>& layers);

    std::vector<Former> m_former;
};
