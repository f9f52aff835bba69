#pragma once

#include "core/map_renderer/map/layer_manager.h"
#include "runtime_qt/map/map_impl.h"

#include <functional>
#include <memory>

namespace VorlRuntimeQt {

// Whether that map, if it has no spatial reference yet, is to take the layer's. The layer may still
// be on its way into the map.
inline bool gives_reference_to(const Map& map, const Layer_impl& layer) {
    std::vector<Core_map::Layer_ptr> layers = map.getImpl()->get_core_map()->layers();
    layers.push_back(layer.core_layer());
    const auto giver = Core_map::find_reference_layer(layers);
    return !giver || giver == layer.core_layer() || Core_map::has_local_system(*giver);
}

// Calls `look_again` when the map is ready, and when one of its layers turns out to give it a
// spatial reference or none. That ends with the object that it returns.
inline std::unique_ptr<QObject> await_reference(const Map& map,
                                                const std::function<void()>& look_again) {
    auto waiting = std::make_unique<QObject>();
    QObject::connect(&map, &Map::mapReady, waiting.get(), look_again);
    for (const Layer* other : map.layers()) {
        QObject::connect(other, &Layer::layerCreateComplete, waiting.get(), look_again,
                         Qt::QueuedConnection);
        QObject::connect(other, &Layer::layerCreateError, waiting.get(), look_again,
                         Qt::QueuedConnection);
    }
    return waiting;
}

} // namespace VorlRuntimeQt
