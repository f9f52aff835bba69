/*
 * Holds the settings of a canvas layer and tells which places its symbols can touch. Most setters
 * swap in the new value and act only if it differs from the old one: some have the map clear its
 * drawables, so that layers are grouped anew, while others just mark the layer dirty. Areas to
 * redraw gather in one envelope under a mutex until they are taken. Fringes are scaled to map
 * units, by which the view is widened before an envelope is tested against it, also across the
 * copies of a wrapped world.
 */
#include "core/map_renderer/canvas/canvas_layer.h"

#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

void Canvas_layer::Item::reset() {
    // The list is moved out before the assignment, which would else replace it, so that any
    // storage it keeps after clear() serves the next symbols.
    Cim_symbol_list storage = std::move(cim_symbols);
    *this = {};
    storage.clear();
    cim_symbols = std::move(storage);
}

Canvas_layer::Canvas_layer(std::shared_ptr<Spatial_reference_status_callback> callback)
    : Layer_2D(std::move(callback), Type::canvas) {
    tester_.set_enabled(false);
}

void Canvas_layer::regroup_() {
    if (const auto map = bound_map())
        map->clear_drawables();
}

void Canvas_layer::set_drawable_break(Drawable_break value) {
    if (drawable_break_.exchange(value) != value)
        regroup_();
}

void Canvas_layer::set_continuous_render(bool on) {
    if (continuous_render_.exchange(on) == on)
        return;
    // The tester is enabled only while continuous render is off, which is why the constructor
    // disables it.
    tester_.set_enabled(!on);
    // Progressive update needs continuous render, so it ends here too;
    // set_progressive_update(true) turns both on, but false leaves continuous render as it is.
    if (!on)
        progressive_update_ = false;
    regroup_();
}

void Canvas_layer::set_progressive_update(bool on) {
    progressive_update_ = on;
    if (on)
        set_continuous_render(true);
}

void Canvas_layer::set_render_pixels_per_inch(float value) {
    // What counts is the effective value: on a screen of 96, a change from 0 to 200 gives 96 both
    // times and regroups nothing.
    const float before = effective_pixels_per_inch();
    Layer::set_render_pixels_per_inch(value);
    if (effective_pixels_per_inch() != before)
        regroup_();
}

float Canvas_layer::effective_pixels_per_inch() const {
    const float own = render_pixels_per_inch();
    return own > 0 ? std::min(own, pixels_per_inch()) : pixels_per_inch();
}

bool Canvas_layer::antialias() const {
    const Antialias_mode mode = antialias_mode_;
    return mode == Antialias_mode::automatic ? effective_pixels_per_inch() <= finest_canvas
                                             : mode != Antialias_mode::never;
}

void Canvas_layer::set_antialias_mode(Antialias_mode mode) {
    if (antialias_mode_.exchange(mode) != mode)
        set_dirty();
}

float Canvas_layer::selection_size() const {
    if (const float own = selection_size_; own > 0)
        return own;
    const auto map = bound_map();
    return map ? float(map->selection_size()) : 7;
}

void Canvas_layer::set_selection_size(float size) {
    if (selection_size_.exchange(size) != size)
        set_dirty();
}

Spatial_reference_ptr Canvas_layer::reference_of_map() const {
    const auto map = bound_map();
    return map ? map->spatial_reference() : spatial_reference();
}

void Canvas_layer::set_reference_scale(double scale) {
    if (reference_scale_.exchange(scale) != scale)
        set_dirty();
}

double Canvas_layer::reference_scale_factor(double scale) const {
    const double reference = reference_scale_;
    // A reference of 10000 at scale 5000 gives 2, and one of 1000000 at scale 10000 stops at 15
    // instead of 100. Without a positive reference or scale, sizes stay as they are.
    return reference > 0 && scale > 0 ? std::clamp(reference / scale, 0.01, 15.0) : 1;
}

void Canvas_layer::set_use_display_list(bool on) {
    if (use_display_list_.exchange(on) != on)
        set_dirty();
}

std::optional<Geometry::Envelope_2D> Canvas_layer::full_extent() const {
    const auto extent = Layer::full_extent();
    return extent && has_area(*extent) ? extent : std::nullopt;
}

void Canvas_layer::update(const Geometry::Envelope_2D& envelope) {
    // An update that comes while the layer is hidden, off the map or out of its scale range is
    // dropped, not kept for later.
    if (envelope.is_empty() || !effective_visible())
        return;
    const auto map = bound_map();
    if (!map || !is_in_scale_range(map->get_scale()))
        return;
    const std::lock_guard lock(update_mutex_);
    update_envelope_.merge(envelope);
}

Geometry::Envelope_2D Canvas_layer::take_update_envelope_() {
    const std::lock_guard lock(update_mutex_);
    // Leaves an empty envelope behind under the same lock, so that no update is lost or handed out
    // twice.
    return std::exchange(update_envelope_, {});
}

Display_properties_ptr Canvas_layer::get_display_properties_() const {
    const auto map = bound_map();
    return map ? map->copy_display_properties() : nullptr;
}

// An image of a lower resolution is stretched on the screen, so the screen's is what counts.
double Canvas_layer::fringe_scale_of_(const Display_properties& display) const {
    return double(pixels_per_inch()) / points_conversion_factor() * display.units_per_pixel() *
           reference_scale_factor(display.scale() * render_scale_factor());
}

double Canvas_layer::get_fringe_scale_() const {
    const auto display = get_display_properties_();
    return display ? fringe_scale_of_(*display) : 0;
}

bool Canvas_layer::envelope_intersects_(const Geometry::Envelope_2D& a,
                                        const Geometry::Envelope_2D& b, double world_width) {
    if (!(world_width > 0))
        return a.is_intersecting(b);
    if (a.is_empty() || b.is_empty() || a.ymin > b.ymax || a.ymax < b.ymin)
        return false;
    // Of the copies that `a` lies in, is there one whose shift brings it onto `b`?
    const double first = std::max<double>(world_index_of(a.xmin, world_width),
                                          std::ceil((a.xmin - b.xmax) / world_width));
    // With a width of 360, `a` from 350 to 370 and `b` from -15 to -5, both bounds are 1: moved
    // back by one world, `a` spans -10 to 10 and meets `b`. Edges that just touch count.
    const double last = std::min<double>(world_index_of(a.xmax, world_width),
                                         std::floor((a.xmax - b.xmin) / world_width));
    return first <= last;
}

bool Canvas_layer::envelope_intersects_display_(const Geometry::Envelope_2D& envelope,
                                                const Geometry::Envelope_2D& fringe) const {
    const auto display = get_display_properties_();
    if (!display)
        return false;
    // An empty fringe becomes one of zero width, which leaves plain numbers to scale.
    Geometry::Envelope_2D reach = fringe.is_empty() ? Geometry::Envelope_2D{0, 0, 0, 0} : fringe;
    reach.scale(fringe_scale_of_(*display));
    const Geometry::Envelope_2D view = places_reaching(display->visible_bounds(), reach);
    if (envelope.is_intersecting(view))
        return true;
    if (!supports_wrap_around() || !display->is_wrap_around())
        return false;
    const double width = display->world_width();
    return std::ranges::any_of(normalize_envelope(view, width), [&](const auto& part) {
        return envelope_intersects_(envelope, part, width);
    });
}

} // namespace Vorl_runtimecore::Map_renderer
