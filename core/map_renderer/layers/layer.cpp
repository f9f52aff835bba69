/*
 * Holds the state that layers share and decides when a change matters. Setters for a layer's own
 * values and for those of its group meet in the change_ methods, which store the value, then call
 * a hook and mark the layer dirty if the effective result can differ. Plain values are atomics;
 * strings, extents, the spatial reference and writes of the status go under layer_mutex_. A new
 * spatial reference makes the status pending, verify_spatial_reference settles it against a map,
 * and forget_verification_ reopens it for the next one.
 */
#include "core/map_renderer/layers/layer.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

Layer::Layer(const Layer* source)
    : id_(source->id_), type_(source->type_), initialized_(source->is_initialized()),
      visible_(source->visible()), opacity_(source->opacity()),
      minimum_scale_(source->minimum_scale()), maximum_scale_(source->maximum_scale()),
      render_pixels_per_inch_(source->render_pixels_per_inch()),
      selection_color_(source->selection_color()) {
    const std::lock_guard lock(source->layer_mutex_);
    status_ = source->spatial_reference_status();
    spatial_reference_ = source->spatial_reference_;
    supported_spatial_references_ = source->supported_spatial_references_;
    status_callback_ = source->status_callback_;
    full_extent_ = source->full_extent_;
    initial_extent_ = source->initial_extent_;
    name_ = source->name_;
}

void Layer::set_up_(std::shared_ptr<Spatial_reference_status_callback> callback, Type type) {
    status_callback_ = std::move(callback);
    type_ = type;
}

std::string Layer::name() const {
    const std::lock_guard lock(layer_mutex_);
    return name_;
}

void Layer::set_name(std::string name) {
    const std::lock_guard lock(layer_mutex_);
    name_ = std::move(name);
}

// A larger number is the looser limit here, so the smaller positive one wins. Own 50000 with group
// 20000 gives 20000; own 0, no limit, with group 20000 gives 20000 too; group 0 leaves the own
// value.
double Layer::effective_minimum_scale() const {
    const double own = minimum_scale_;
    const double group = group_minimum_scale_;
    return group > 0 && (group < own || !(own > 0)) ? group : own;
}

// Here the larger number is the tighter limit: own 1000 with group 5000 gives 5000, and own 0
// loses to any positive group limit without a test of its own.
double Layer::effective_maximum_scale() const {
    const double own = maximum_scale_;
    const double group = group_maximum_scale_;
    return group > 0 && !(own > group) ? group : own;
}

bool Layer::is_in_scale_range(double scale) const {
    const double minimum = effective_minimum_scale();
    // With limits 50000 and 1000, the scales 50000 and 1000 are in range, 60000 and 500 are not. A
    // maximum of 0 shuts out no positive scale, so it needs no check.
    return !(minimum > 0 && scale > minimum) && !(scale < effective_maximum_scale());
}

void Layer::set_visible(bool visible) {
    change_visibility_(visible_, visible, group_visible_);
}

void Layer::set_group_visible_(bool visible) {
    change_visibility_(group_visible_, visible, visible_);
}

void Layer::set_opacity(float opacity) {
    change_opacity_(opacity_, opacity, group_opacity_);
}

void Layer::set_group_opacity_(float opacity) {
    change_opacity_(group_opacity_, opacity, opacity_);
}

void Layer::set_minimum_scale(double scale) {
    change_minimum_scale_(minimum_scale_, scale);
}

void Layer::set_group_minimum_scale_(double scale) {
    change_minimum_scale_(group_minimum_scale_, scale);
}

void Layer::set_maximum_scale(double scale) {
    change_maximum_scale_(maximum_scale_, scale);
}

void Layer::set_group_maximum_scale_(double scale) {
    change_maximum_scale_(group_maximum_scale_, scale);
}

void Layer::reset_group_values_() {
    group_visible_ = true;
    group_opacity_ = 1;
    group_minimum_scale_ = 0;
    group_maximum_scale_ = 0;
}

void Layer::change_visibility_(std::atomic<bool>& field, bool value, bool other_factor) {
    // The exchange comes first, so the value is stored even when the other factor hides the layer
    // and the hook is skipped.
    if (field.exchange(value) == value || !other_factor)
        return;
    on_visibility_changed_();
    set_dirty();
}

void Layer::change_opacity_(std::atomic<float>& field, float value, float other_factor) {
    value = std::clamp(value, 0.0f, 1.0f);
    // The clamp lets NaN through, so it is caught before the exchange and the old opacity stays.
    // Setting 1.5 over 1 clamps to 1 and changes nothing; while the other factor is 0, a new value
    // is stored but no hook runs.
    if (std::isnan(value) || field.exchange(value) == value || other_factor == 0)
        return;
    on_opacity_changed_();
    set_dirty();
}

void Layer::change_minimum_scale_(std::atomic<double>& field, double value) {
    // The effective value is compared before and after: with a group limit of 20000, raising the
    // own one from 50000 to 80000 is stored but leaves 20000 in force, so no hook runs.
    const double before = effective_minimum_scale();
    field = value;
    if (Geometry::equal_values(before, effective_minimum_scale()))
        return;
    on_min_scale_changed_();
    set_dirty();
}

void Layer::change_maximum_scale_(std::atomic<double>& field, double value) {
    const double before = effective_maximum_scale();
    field = value;
    if (Geometry::equal_values(before, effective_maximum_scale()))
        return;
    on_max_scale_changed_();
    set_dirty();
}

Spatial_reference_ptr Layer::spatial_reference() const {
    const std::lock_guard lock(layer_mutex_);
    return spatial_reference_;
}

void Layer::set_spatial_reference_(Spatial_reference_ptr spatial_reference,
                                   const std::vector<Spatial_reference_ptr>* supported) {
    const std::lock_guard lock(layer_mutex_);
    spatial_reference_ = std::move(spatial_reference);
    supported_spatial_references_ = supported ? *supported : std::vector<Spatial_reference_ptr>();
    // Set under the same lock as the reference, so that no verification pairs the new one with an
    // old result.
    status_ = Spatial_reference_status::pending;
}

// A status other than pending makes verify_spatial_reference go by it as it is, without a
// comparison or a callback.
void Layer::set_spatial_reference_(Spatial_reference_ptr spatial_reference,
                                   Spatial_reference_status status) {
    const std::lock_guard lock(layer_mutex_);
    spatial_reference_ = std::move(spatial_reference);
    supported_spatial_references_.clear();
    status_ = status;
}

Layer::Spatial_reference_status
Layer::judge_(const Spatial_reference_ptr& map_spatial_reference) const {
    const auto suits_map = [&](const Spatial_reference_ptr& reference) {
        return are_spatial_references_equivalent(reference, map_spatial_reference);
    };
    const auto& others = supported_spatial_references_;
    if (!spatial_reference_)
        return Spatial_reference_status::any;
    if (suits_map(spatial_reference_))
        return Spatial_reference_status::equivalent;

    // Listing nothing but its own is how a layer says that it can draw in any.
    const bool projects = others.size() == 1 && others.front() == spatial_reference_;
    return projects || std::ranges::any_of(others, suits_map)
               ? Spatial_reference_status::supported
               : Spatial_reference_status::unsupported;
}

bool Layer::verify_spatial_reference(const Spatial_reference_ptr& map_spatial_reference) {
    std::unique_lock lock(layer_mutex_);
    Spatial_reference_status status = status_;
    if (status == Spatial_reference_status::pending) {
        status_ = status = judge_(map_spatial_reference);
        set_dirty();
        // The callback is taken out under the lock and called after its release, so it may use the
        // layer's locking methods, and a second verification finds none left to call.
        const auto callback = std::move(status_callback_);
        lock.unlock();
        if (callback)
            callback->callback(status);
    }
    return status > Spatial_reference_status::unsupported;
}

void Layer::forget_verification_() {
    // Destroyed after the lock guard, so a destructor that calls back into the layer doesn't meet
    // a held mutex.
    std::shared_ptr<Spatial_reference_status_callback> callback; // outlives the lock
    const std::lock_guard lock(layer_mutex_);
    callback = std::move(status_callback_);
    // An unset layer stays unset, as it has no reference to compare yet.
    if (status_ != Spatial_reference_status::unset)
        status_ = Spatial_reference_status::pending;
}

std::optional<Geometry::Envelope_2D> Layer::full_extent() const {
    const std::lock_guard lock(layer_mutex_);
    return full_extent_.is_empty() ? std::nullopt : std::optional(full_extent_);
}

void Layer::set_full_extent_(const Geometry::Envelope_2D& extent) {
    const std::lock_guard lock(layer_mutex_);
    full_extent_ = extent;
}

Geometry::Envelope_2D Layer::initial_extent() const {
    const std::lock_guard lock(layer_mutex_);
    return initial_extent_;
}

void Layer::set_initial_extent(const Geometry::Envelope_2D& extent) {
    const std::lock_guard lock(layer_mutex_);
    initial_extent_ = extent;
}

std::string Layer::legend_json() const {
    const std::lock_guard lock(layer_mutex_);
    return legend_json_;
}

void Layer::set_legend_json(std::string json) {
    const std::lock_guard lock(layer_mutex_);
    legend_json_ = std::move(json);
}

std::shared_ptr<const HAL::Image_ARGB_32> Layer::thumbnail() const {
    const std::lock_guard lock(layer_mutex_);
    return thumbnail_;
}

void Layer::set_thumbnail(std::shared_ptr<const HAL::Image_ARGB_32> thumbnail) {
    const std::lock_guard lock(layer_mutex_);
    thumbnail_ = std::move(thumbnail);
}

void Layer::set_selection_color(Cim_rasterizer::Color_RGBA color) {
    if (selection_color_.exchange(color) != color)
        set_dirty();
}

} // namespace Vorl_runtimecore::Map_renderer
