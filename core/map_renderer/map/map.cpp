/*
 * Creates and destroys a map, and brings its view into being once enough is known. Setters store
 * what is asked for in requested_, and initialize_layer_manager_ makes the display properties from
 * that when there are a spatial reference, a window size and a usable centre and resolution. From
 * then on the getters for size and position answer from the view instead of the request. mutex_
 * guards the view and the request, draw_mutex_ the background and the overlays; where both are
 * held, mutex_ is taken first.
 */
#include "core/map_renderer/map/map.h"

#include "core/common/pplx_extensions.h"
#include "core/common/report.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/hal/magnifier.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/map/layer_manager.h"
#include "core/map_renderer/map/map_screen_overlay.h"
#include "core/map_renderer/map/pulse_thread.h"
#include "core/map_renderer/map/simple_grid.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/view/flat_view.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Inches on the ground for one map unit. A foot of 0.3048 metres gives 0.3048 * 39.37, about 12,
// and a degree about 4.38 million. Without a unit, or for area units, the result is NaN, which a
// scale computed from it inherits.
double calc_inches_per_unit_(const Geometry::Spatial_reference& spatial_reference) {
    constexpr double inches_per_metre = 39.37;
    constexpr double inches_per_radian = 250826146.76335776; // on a sphere of the Earth's size

    const auto& unit = spatial_reference.get_unit();
    if (!unit)
        return Geometry::quiet_nan;
    switch (unit->get_unit_type()) {
    case Geometry::Unit::linear:
        return unit->get_unit_to_base_factor() * inches_per_metre;
    case Geometry::Unit::angular:
        return unit->get_unit_to_base_factor() * inches_per_radian;
    case Geometry::Unit::area:
        Common::report("Area units are not supported!");
        break;
    }
    return Geometry::quiet_nan;
}

} // namespace

std::shared_ptr<Map>
Map::create(std::shared_ptr<Spatial_reference_initialized_callback> spatial_reference_callback,
            std::shared_ptr<Draw_request_callback> draw_request_callback, float dpi,
            float points_factor, bool, bool use_pulse_thread, HAL::Frame_buffer::Color_byte_order,
            std::shared_ptr<Track_drawing_callback> tracking_callback,
            Cim_rasterizer::Color_RGBA offscreen_clear_color) {
    // The comparison is false for NaN, too, so that gets the default like zero and negative
    // values.
    dpi = dpi > 0 ? dpi : 96;
    set_pixels_per_inch(dpi);
    set_points_conversion_factor(points_factor > 0 ? points_factor : 72);

    // Not make_shared, which takes no deleter: the last owner must go through destroy_, which
    // picks the thread for the deletion.
    std::shared_ptr<Map> map(new Map(Private_key{}, Geometry::convert_value<int>(dpi)), destroy_);
    map->spatial_reference_callback_ = std::move(spatial_reference_callback);
    map->draw_request_callback_ = std::move(draw_request_callback);
    map->tracking_callback_ = std::move(tracking_callback);
    map->offscreen_clear_color_ = offscreen_clear_color;
    // The animator needs the shared pointer, which doesn't exist yet within the constructor. The
    // pulse thread comes last, when callbacks and animator are in place.
    map->animator_ = Map_animator::create(map);
    if (use_pulse_thread)
        map->m_p_pulse_thread = std::make_unique<Pulse_thread>(*map);
    return map;
}

Map::Map(Private_key, int dpi)
    : dpi_(dpi), magnifier_(HAL::Magnifier::create()), pipeline_(Vector_pipeline::create()),
      background_grid_(std::make_unique<Simple_grid>()), layer_manager_(Layer_manager::create()) {
    release_list_.reserve(100);
    Common::pplx_extensions::initialize();
}

// A pulse holds the map for moments, and may be the last to let go; its thread cannot join itself.
void Map::destroy_(Map* map) {
    if (map->m_p_pulse_thread && map->m_p_pulse_thread->is_current())
        std::thread([map] { delete map; }).detach();
    else
        delete map;
}

Map::~Map() {
    // The thread works on this map, so it goes before the things it may use. The drawables are
    // cleared next, ahead of the layers they show.
    m_p_pulse_thread.reset();
    if (animator_)
        animator_->stop_all_animations();
    clear_drawables_and_snapshot();

    // Unbinding may wait for a layer's tasks, and on another thread this may be one of them. Layers
    // that are left bound to a dead map unbind when they get their next.
    if (std::this_thread::get_id() == creating_thread_) {
        // The layers from last to first, then the map's own and those whose unbinding was put off.
        // Each must be a Layer_2D: the cast throws for others, and an exception that leaves a
        // destructor ends the program.
        std::vector<Layer_ptr> all = layers();
        std::ranges::reverse(all);
        std::ranges::copy(own_layers_(), std::back_inserter(all));
        std::ranges::copy(deferred_unbinds_, std::back_inserter(all));
        for (const Layer_ptr& layer : all)
            dynamic_cast<Layer_2D&>(*layer).unbind_from_map_(false);
    }
    layer_manager_.reset();
    location_display_.reset();
    GPS_layer_.reset();
    sketch_layer_.reset();
    label_layer_.reset();
    grid_layer_.reset();
    deferred_unbinds_.clear();

    Common::pplx_extensions::release();
    report_gpu_resource_leaks(release_list_);
}

void Map::initialize_resource_request_manager(std::shared_ptr<Resource_request_callback> callback) {
    resources_->initialize(std::move(callback));
    pipeline_->set_resource_request_manager(resources_);
}

void Map::set_selection_size(int points) {
    Vector_pipeline::set_selection_size(points);
}

int Map::selection_size() const {
    return Vector_pipeline::selection_size();
}

// Doesn't lock, so the caller must hold mutex_. Null until the view exists.
Display_properties* Map::display_() const {
    return layer_manager_->display_properties.get();
}

Display_properties_ptr Map::display_properties() const {
    const std::lock_guard lock(mutex_);
    return layer_manager_->display_properties;
}

std::shared_ptr<Display_properties> Map::copy_display_properties() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->copy() : nullptr;
}

Spatial_reference_ptr Map::spatial_reference() const {
    const std::lock_guard lock(mutex_);
    return spatial_reference_;
}

bool Map::set_spatial_reference(Spatial_reference_ptr spatial_reference) {
    std::unique_lock lock(mutex_);
    if (spatial_reference_ || !spatial_reference)
        return false;
    set_spatial_reference_(std::move(spatial_reference));
    initialize_layer_manager_(lock);
    return true;
}

// The caller holds mutex_, and draw_mutex_ is added for the reference, so that a reader needs just
// one of them. Taking the two in the opposite order elsewhere could deadlock.
void Map::set_spatial_reference_(Spatial_reference_ptr spatial_reference) {
    if (spatial_reference->is_pannable())
        world_width_ = spatial_reference->get_pannable_extent().get_width();
    const std::lock_guard lock(draw_mutex_);
    spatial_reference_ = std::move(spatial_reference);
}

// Takes the lock held and gives it back released, so callers must not touch guarded state
// afterwards. The callback runs unlocked, free to call methods that lock mutex_, and just when
// this call has made the view.
bool Map::initialize_layer_manager_(std::unique_lock<std::mutex>& lock) {
    const bool existed = display_();
    if (!existed) {
        // Worked out beforehand, as making the view fills in the missing centre and resolution. An
        // initial extent that is shown counts as fitted, so that a first window of few pixels
        // doesn't settle the scale.
        const bool shows_extent = requested_.map_anchor.is_NAN() &&
                                  !(requested_.units_per_pixel > 0) && !(requested_.scale > 0);
        layer_manager_->display_properties = create_display_properties_();
        if (display_() && shows_extent)
            layer_manager_->note_fitted(requested_.initial_extent);
    }
    const bool exists = display_();
    lock.unlock();
    if (exists && !existed && spatial_reference_callback_)
        spatial_reference_callback_->spatial_reference_initialized_callback();
    return exists;
}

// Takes what is missing of centre and resolution from the initial extent.
bool Map::convert_initial_extent_() {
    const bool needs_anchor = requested_.map_anchor.is_NAN();
    const bool needs_resolution = !(requested_.units_per_pixel > 0);
    // Nothing is changed on failure, so a later call can try again. On success the results stay in
    // the request.
    if ((needs_anchor || needs_resolution) && !has_area(requested_.initial_extent))
        return false;
    if (needs_anchor)
        requested_.map_anchor = requested_.initial_extent.get_center();
    if (needs_resolution)
        requested_.units_per_pixel =
            units_per_pixel_to_fit(requested_.initial_extent, requested_.width, requested_.height);
    return true;
}

std::shared_ptr<Display_properties> Map::create_display_properties_() {
    // A reference, not a copy: convert_initial_extent_ fills in the centre and resolution that are
    // read through it further down.
    const Requested_view& view = requested_;
    if (!spatial_reference_ || view.width < 1 || view.height < 1 || !convert_initial_extent_())
        return nullptr;
    const double inches_per_unit = calc_inches_per_unit_(*spatial_reference_);
    // A requested scale wins. Otherwise 10 metres per pixel at 96 dpi, for example, make 10 * 96 *
    // 39.37, about 37795.
    const double scale =
        view.scale > 0 ? view.scale : view.units_per_pixel * dpi_ * inches_per_unit;
    const double rotation = Geometry::Angle_utils::convert_to_360_range(view.orientation);
    // Until the layers have had their say, the limits must not move a view across the world's edge.
    const bool may_wrap = world_width_ > 0 && wrap_around_ != Wrap_around_state::off;
    Geometry::Point_2D anchor = view.map_anchor;
    if (!may_wrap)
        anchor.x = x_in_flat_view(anchor.x, requested_.room.value_or(requested_.maximum_extent),
                                  world_width_);
    auto display = Display_properties::create(inches_per_unit, anchor, scale, rotation, view.width,
                                              view.height, dpi_);
    if (!display)
        return nullptr;
    display->set_world_width(world_width_);
    display->set_is_wrap_around(may_wrap);
    display->update_window_size(view.viewport_x, view.viewport_y, view.width, view.height);
    if (!view.display_anchor.is_NAN())
        display->set_display_anchor(view.display_anchor.x, view.display_anchor.y);
    display->set_time_extent(view.time_extent);
    apply_requested_limits_(*display);
    return display;
}

void Map::apply_requested_limits_(Display_properties& display) const {
    // The room, if set, takes the place of the maximum extent and is not combined with it. An
    // extent without area sets no limit.
    const auto& extent = requested_.room ? *requested_.room : requested_.maximum_extent;
    if (has_area(extent))
        display.set_maximum_extent(extent);
    // Scale and units per pixel are two ways to state one limit, and the scale wins if both are
    // given. Zero counts as a given minimum scale, but not as a given maximum.
    if (requested_.minimum_scale >= 0) // which NaN is not
        display.set_minimum_scale(requested_.minimum_scale);
    else if (requested_.maximum_units_per_pixel > 0)
        display.set_maximum_units_per_pixel(requested_.maximum_units_per_pixel);
    if (requested_.maximum_scale > 0)
        display.set_maximum_scale(requested_.maximum_scale);
    else if (requested_.minimum_units_per_pixel > 0)
        display.set_minimum_units_per_pixel(requested_.minimum_units_per_pixel);
}

void Map::set_viewport(int x, int y, int width, int height) {
    std::unique_lock lock(mutex_);
    // A tuple of references, so the assignment further down writes to the members of requested_
    // themselves.
    auto stored =
        std::tie(requested_.viewport_x, requested_.viewport_y, requested_.width, requested_.height);
    if (stored == std::tie(x, y, width, height))
        return;
    stored = std::tie(x, y, width, height);
    if (display_())
        layer_manager_->resize_view(x, y, width, height, world_width_);
    initialize_layer_manager_(lock);
}

int Map::width() const {
    // Before there is a view, this and the next three getters answer with what was requested.
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->width() : requested_.width;
}

int Map::height() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->height() : requested_.height;
}

int Map::viewport_anchor_x() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->viewport_x() : requested_.viewport_x;
}

int Map::viewport_anchor_y() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->viewport_y() : requested_.viewport_y;
}

void Map::set_background(Cim_rasterizer::Color_RGBA color, Cim_rasterizer::Color_RGBA grid_color,
                         float grid_size, float line_width, bool draw_background) {
    {
        // Released before request_redraw_ takes mutex_, which must not be waited for while
        // draw_mutex_ is held.
        const std::lock_guard lock(draw_mutex_);
        background_ = {color, draw_background};
    }
    background_grid_->set_color(grid_color);
    background_grid_->set_grid_size(grid_size);
    background_grid_->set_line_size(line_width);
    request_redraw_();
}

void Map::request_redraw_() {
    const std::lock_guard lock(mutex_);
    redraw_requested_ = true;
}

void Map::set_time_extent(const Values::Time_extent& extent) {
    std::unique_lock lock(mutex_);
    // Stored even if there is a view, since time_extent() answers from here. A view made later
    // starts with it.
    requested_.time_extent = extent;
    if (auto* display = display_())
        display->set_time_extent(extent);
    initialize_layer_manager_(lock);
}

Values::Time_extent Map::time_extent() const {
    const std::lock_guard lock(mutex_);
    return requested_.time_extent;
}

unsigned Map::add_screen_overlay(std::shared_ptr<Map_screen_overlay> overlay) {
    if (!overlay)
        return std::numeric_limits<unsigned>::max();
    // Read before the pointer is moved away. If the id is taken, emplace leaves the earlier
    // overlay in place and the id is returned all the same.
    const auto id = static_cast<unsigned>(overlay->id());
    {
        const std::lock_guard lock(draw_mutex_);
        overlays_.emplace(id, std::move(overlay));
    }
    request_redraw_();
    return id;
}

std::shared_ptr<Map_screen_overlay> Map::get_screen_overlay(unsigned id) const {
    const std::lock_guard lock(draw_mutex_);
    const auto found = overlays_.find(id);
    return found == overlays_.end() ? nullptr : found->second;
}

void Map::remove_screen_overlay(unsigned id) {
    std::unique_lock lock(draw_mutex_);
    // Takes the overlay out under the lock, so that its graphics resources can be released after
    // unlocking. An unknown id gives an empty node, and nothing is redrawn.
    const auto removed = overlays_.extract(id);
    lock.unlock();
    if (!removed)
        return;
    dispose_gpresource(removed.mapped()->release_graphics_hardware_resources());
    request_redraw_();
}

Map::Overlays Map::screen_overlays_() const {
    // The copied pointers let the caller go through the overlays without draw_mutex_ and keep
    // alive any that is removed meanwhile.
    Overlays result;
    const std::lock_guard lock(draw_mutex_);
    for (const auto& [id, overlay] : overlays_)
        result.push_back(overlay);
    return result;
}

} // namespace Vorl_runtimecore::Map_renderer
