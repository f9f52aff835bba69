/*
 * Routes the three adjustments to the core layer if there is one, and to carried_over_ otherwise.
 * Recycling copies the values out of the core layer, and creating the next one writes them back
 * through the setters, so they outlast the exchange.
 */
#include "runtime_qt/layers/tiled/adjustable_layer_impl.h"

#include "core/map_renderer/tiles/tile_drawing_layer.h"

namespace VorlRuntimeQt {

namespace {

// The bounds themselves pass: 100 is accepted and 100.5 is not. NaN fails both comparisons and is
// refused too.
bool is_adjustment(float value) {
    return value >= -100 && value <= 100;
}

} // namespace

float Adjustable_layer_impl::brightness() const {
    const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
    return core ? core->brightness() : carried_over_.brightness;
}

void Adjustable_layer_impl::set_brightness(float value) {
    if (!is_adjustment(value))
        return;
    if (const auto core = core_layer_as<Core_map::Tile_drawing_layer>())
        core->set_brightness(value);
    else
        carried_over_.brightness = value;
}

float Adjustable_layer_impl::contrast() const {
    const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
    return core ? core->contrast() : carried_over_.contrast;
}

void Adjustable_layer_impl::set_contrast(float value) {
    if (!is_adjustment(value))
        return;
    if (const auto core = core_layer_as<Core_map::Tile_drawing_layer>())
        core->set_contrast(value);
    else
        carried_over_.contrast = value;
}

float Adjustable_layer_impl::gamma() const {
    const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
    return core ? core->gamma() : carried_over_.gamma;
}

void Adjustable_layer_impl::set_gamma(float value) {
    if (!is_adjustment(value))
        return;
    if (const auto core = core_layer_as<Core_map::Tile_drawing_layer>())
        core->set_gamma(value);
    else
        carried_over_.gamma = value;
}

void Adjustable_layer_impl::recycle() {
    // Must come before the base call, while the getters can still read the core layer. Without
    // one, the carried values are already the present ones.
    if (core_layer())
        carried_over_ = {brightness(), contrast(), gamma()};
    Layer_impl::recycle();
}

void Adjustable_layer_impl::create_native_layer() {
    Layer_impl::create_native_layer();
    // The derived class must have set its new core layer by now; otherwise the setters would
    // merely write the values back into carried_over_.
    set_brightness(carried_over_.brightness);
    set_contrast(carried_over_.contrast);
    set_gamma(carried_over_.gamma);
}

} // namespace VorlRuntimeQt
