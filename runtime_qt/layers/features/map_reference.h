#pragma once

#include "core/map_renderer/map/layer_manager.h"
#include "runtime_qt/map/map_impl.h"

namespace VorlRuntimeQt {

// Whether that map, if it has no spatial reference yet, is to take the layer's. The layer may still
// be on its way into the map.
inline bool gives_reference_to(const Map& map, const Layer_impl& layer) {
    std::vector<Core_map::Layer_ptr> layers = map.getImpl()->get_core_map()->layers();
    layers.push_back(layer.core_layer());
    const auto giver = Core_map::find_reference_layer(layers);
    return !giver || giver == layer.core_layer() || Core_map::has_local_system(*giver);
}

} // namespace VorlRuntimeQt
