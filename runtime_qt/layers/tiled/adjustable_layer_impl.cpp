#include "runtime_qt/layers/tiled/adjustable_layer_impl.h"

#include "core/map_renderer/tiles/tile_drawing_layer.h"

namespace VorlRuntimeQt {

namespace {

bool is_adjustment(float value) {
    return value >= -100 && value <= 100;
}

} // namespace

float Adjustable_layer_impl::brightness() const {
    const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
    return core ? core->brightness() : -1;
}

void Adjustable_layer_impl::set_brightness(float value) {
    if (const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
        core && is_adjustment(value))
        core->set_brightness(value);
}

float Adjustable_layer_impl::contrast() const {
    const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
    return core ? core->contrast() : 0;
}

void Adjustable_layer_impl::set_contrast(float value) {
    if (const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
        core && is_adjustment(value))
        core->set_contrast(value);
}

float Adjustable_layer_impl::gamma() const {
    const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
    return core ? core->gamma() : 0;
}

void Adjustable_layer_impl::set_gamma(float value) {
    if (const auto core = core_layer_as<Core_map::Tile_drawing_layer>();
        core && is_adjustment(value))
        core->set_gamma(value);
}

void Adjustable_layer_impl::recycle() {
    if (core_layer())
        carried_over_ = {brightness(), contrast(), gamma()};
    Layer_impl::recycle();
}

void Adjustable_layer_impl::create_native_layer() {
    Layer_impl::create_native_layer();
    if (carried_over_) {
        set_brightness(carried_over_->brightness);
        set_contrast(carried_over_->contrast);
        set_gamma(carried_over_->gamma);
    }
}

} // namespace VorlRuntimeQt
