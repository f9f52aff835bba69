/*
 * Keeps a grid level's lines and labels built for the current view, and draws them. `calculate`
 * tests what it holds with `suits` and sends what no longer fits to `rebuild_`. That turns the
 * view into extents and passes them down the `calc_intersecting_` chain, where a subclass fills
 * the collector, and stores the resulting sequences with the bounds and scale they were built for.
 * They leave as a `Content` of shared pointers, which `draw_through_` loads into a buffer that
 * does not hold them yet. `init` has to come first, for without a buffer `calculate` does nothing.
 */
#include "core/map_renderer/grids/grid_renderer.h"

#include "core/common/report.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/sequences/sequence_visitors.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;

namespace {

// So that a small pan needs nothing new.
Envelope_2D with_pan_margin(const Envelope_2D& box) {
    constexpr double margin = 0.15;
    return box.get_inflated(box.get_width() * margin, box.get_height() * margin);
}

// The parts of copy 0 of the world to build for a view. Tells the collector what they cover.
std::vector<Envelope_2D> extents_to_build(const Display_properties& display,
                                          const Geometry::Spatial_reference& reference,
                                          Grid_sequences& collector) {
    // The bounds are taken before the extent is cut to the map. Cut bounds would not contain a
    // view that reaches past the edge, so `suits` could fail and have the level built again for
    // each frame.
    Envelope_2D extent = collector.bounds = with_pan_margin(display.visible_bounds());
    if (!display.is_wrap_around()) {
        if (has_area(display.maximum_extent()) && !extent.intersect(display.maximum_extent()))
            return {};
        return {extent};
    }
    const Envelope_2D world = reference.get_pannable_extent();
    // One copy of the world serves any place once the extent is as wide as that, so infinite
    // bounds spare a rebuild on a later pan.
    if (extent.get_width() >= world.get_width()) {
        collector.bounds.set_infinite();
        return {world};
    }
    const std::vector<Envelope_2D> parts = normalize_envelope(extent, world.get_width());
    collector.crosses_world_edge = parts.size() > 1;
    return parts;
}

// Keeps what lies on the globe, off the antimeridian.
void append_geographic_extent(Envelope_2D extent, std::vector<Envelope_2D>& out) {
    if (extent.intersect({Grid_util::c_min_lon_degrees, -90, Grid_util::c_max_lon_degrees, 90}) &&
        has_area(extent))
        out.push_back(extent);
}

// Tells only a level's first failure. The rest of the map is to be drawn all the same.
void report_grid_failure(const std::string& level, const std::exception& error, bool& has_failed) {
    if (!std::exchange(has_failed, true))
        Common::report("The grid level %s cannot be drawn: %s", level.c_str(), error.what());
}

} // namespace

// A screen of 192 pixels per inch gives a text scale of 2. Without a known resolution it is 1, as
// a scale of 0 would leave no text.
Grid_renderer::Grid_renderer(std::string name, const Style& style)
    : name_(std::move(name)), style_(style),
      text_scale_(pixels_per_inch() > 0 ? pixels_per_inch() / 96 : 1) {
    long_animation_.set_interval(1);
}

void Grid_renderer::init(const Map& map, std::shared_ptr<Projection_cache> cache) {
    far_cache_ =
        Projection_cache::create(cache->spatial_reference(), Projection_cache::Datum_shifts::none);
    cache_ = exact_cache_ = std::move(cache);
    const bool is_on_earth = cache_->spatial_reference()->get_coordinate_system_type() !=
                             Geometry::Spatial_reference::local;
    geographic_reference_ =
        is_on_earth ? Spatial_reference_factory::create(Grid_util::c_wgs84_wkid) : nullptr;
    for (Filled_buffer* filled : {&line_buffer_, &label_buffer_})
        *filled = {Graphic_buffer::create(map.vector_pipeline(), HAL::Buffer_type::vertices_only,
                                          Graphic_buffer_update_mode::deferred),
                   nullptr};
}

void Grid_renderer::uninitialize(Map* map) {
    for (Filled_buffer* filled : {&line_buffer_, &label_buffer_}) {
        if (map)
            map->dispose_gpresource(filled->buffer);
        *filled = {};
    }
    lines_ = labels_ = {};
    content_ = {};
}

void Grid_renderer::set_style(const Style& style) {
    style_ = style;
    ++style_changes_;
    invalidate_(true, true);
}

void Grid_renderer::apply_properties(const Grid_properties& properties) {
    read_grid_property(properties, Grid_property_tag::animation_flags, animation_flags_);
    read_grid_property(properties, Grid_property_tag::text_scale, text_scale_);
    invalidate_(true, true);
}

// Only the bounds are emptied, which makes `suits` fail. The sequences stay, and can go on being
// shown while an animation holds back the rebuild.
void Grid_renderer::invalidate_(bool lines, bool labels) {
    if (lines)
        lines_.bounds.set_empty();
    if (labels)
        labels_.bounds.set_empty();
}

bool Grid_renderer::has_moved_since_labelling_(const Display_properties& display) const {
    return display.visible_bounds() != labelled_view_ || display.rotation() != labelled_rotation_;
}

UPS_grid::Pole_type Grid_renderer::pole_type_() const {
    return UPS_grid::pole_type_from_sr(*cache_->spatial_reference());
}

Grid_util::Screen_axes Grid_renderer::screen_axes_(int style, double offset,
                                                   const Request& request) const {
    return Grid_util::construct_screen_axis_lines(style, request.display,
                                                  offset * pixels_per_point() * text_scale_);
}

// Curves are made of straight pieces that suit one scale, and would show their corners from nearby.
bool Grid_renderer::Bounded_sequences::suits(const Display_properties& display) const {
    // Scales are denominators. Lines built at 10,000,000 serve down to just above 4,000,000, where
    // 2.5 times the view's scale no longer exceeds theirs. Zooming out has no such limit; there
    // the bounds decide, unless the level is complete.
    constexpr double most_magnification = 2.5;
    return !bounds.is_empty() && wrap == display.is_wrap_around() &&
           scale < most_magnification * display.scale() &&
           (complete || bounds.contains(display.visible_bounds()));
}

bool Grid_renderer::calculate(const Display_properties& display, Grid_sequences& collector) {
    using namespace Grid_animation_flags;
    if (!line_buffer_.buffer)
        return false;
    constexpr double far_scale = 4'000'000; // a pixel is a kilometre
    cache_ = display.scale() < far_scale ? exact_cache_ : far_cache_;
    // On a map at rest every flag counts as set. With the initial flags, `keep_labels` and
    // `keep_lines`, an animation shows what is there, and builds only when the timer lets it.
    const auto may = [&](int flag) { return !display.is_animating() || (animation_flags_ & flag); };

    // On a drive one animation follows the other without a rest.
    const bool may_build = long_animation_.test(display.is_animating()) || may(recalculate);

    // While an animation zooms in, the level that it began with stays: the next is not built yet.
    last_steady_scale_ =
        may_build ? display.scale() : std::max(last_steady_scale_, display.scale());
    // Visibility goes by the steady scale, not the current one. If an animation goes from 100,000
    // to 20,000 without a build, it stays at 100,000; going out to 500,000 it follows at once.
    const bool shows_lines = may(keep_lines) && style_.shows_lines_at(last_steady_scale_);
    const bool shows_labels = may(keep_labels) && style_.shows_labels_at(last_steady_scale_);

    if (may_build && (shows_lines || shows_labels)) {
        try {
            // This has a `try` of its own, so that a failure here does not keep the level from
            // being built. It must come before the request, whose tests read the bounds that it
            // may have emptied.
            follow_view_(display);
        } catch (const std::exception& error) {
            report_grid_failure(name_, error, has_failed_);
        }
        const Request request{shows_lines && !lines_.suits(display),
                              shows_labels && !labels_.suits(display), display, collector};
        if (request.lines || request.labels)
            rebuild_(request);
    }
    const Content content{shows_lines ? lines_.sequences : nullptr,
                          shows_labels ? labels_.sequences : nullptr};
    return std::exchange(content_, content) != content;
}

std::vector<Labeling::Rect> Grid_renderer::label_areas(const Display_properties& display) const {
    if (!content_.labels)
        return {};
    return Grid_sequences::areas_of(labels_.labels, text_scale_, display);
}

void Grid_renderer::rebuild_(const Request& request) {
    const auto& [lines, labels, display, collector] = request;
    collector.text_scale = text_scale_;
    const auto extents = extents_to_build(display, *cache_->spatial_reference(), collector);

    // A failure while the collector is filled leaves both parts null; one in the label sequences
    // still leaves the lines. The bounds are stored below in either case, so that a failure is not
    // repeated at every frame.
    Content built;
    try {
        calc_intersecting_map_(extents, request);
        const Sequence_factory factory(
            line_buffer_.buffer, display.is_wrap_around() ? display.world_width() : -1,
            display.units_per_pixel(), Sequence_factory_mode::all_sequences);
        built.lines = collector.create_line_sequences(factory);
        built.labels = collector.create_label_sequences(factory);
    } catch (const std::exception& error) {
        report_grid_failure(name_, error, has_failed_);
    }

    const bool wrap = display.is_wrap_around();
    // Both parts were made, but only a requested one is replaced. The collector may hold nothing
    // for the other, and its empty sequence would wipe out what still serves.
    if (lines)
        lines_ = {built.lines, {}, collector.bounds, display.scale(), collector.lines_complete,
                  wrap};
    if (labels) {
        labels_ = {built.labels,    collector.labels(),        collector.bounds,
                   display.scale(), collector.labels_complete, wrap};
        labelled_view_ = display.visible_bounds();
        labelled_rotation_ = display.rotation();
    }
}

void Grid_renderer::calc_intersecting_map_(std::span<const Envelope_2D> extents,
                                           const Request& request) {
    if (!geographic_reference_)
        return;
    cache_->get_or_create_transformation_(geographic_reference_);
    std::vector<Envelope_2D> geographic;
    for (const Envelope_2D& extent : extents)
        map_to_geographic_(extent, geographic);
    calc_intersecting_geographic_(geographic, request);
}

void Grid_renderer::calc_intersecting_geographic_(std::span<const Envelope_2D> extents,
                                                  const Request& request) {
    for (const Envelope_2D& extent : extents)
        calc_intersecting_geographic_(extent, request);
}

void Grid_renderer::map_to_geographic_(Envelope_2D extent, std::vector<Envelope_2D>& out) const {
    const Envelope_2D domain = get_xydomain_();
    if ((!domain.is_empty() && !extent.intersect(domain)) || !has_area(extent))
        return;
    if (cache_->spatial_reference()->is_pannable())
        return cylindrical_to_geographic_(extent, out);

    // Projecting cuts it at the horizon and the antimeridian, and closes it over a pole.
    const auto outline = std::make_shared<Geometry::Polygon>();
    outline->add_path(Grid_util::outline_of(extent, 16));
    const auto projected = std::dynamic_pointer_cast<Geometry::Multi_path>(
        cache_->project_from(geographic_reference_, outline));
    // Each path gets a box of its own. One box around parts on both sides of the antimeridian
    // would run around the whole world. If nothing comes back, no extent is added.
    for (std::int64_t path = 0; projected && path < projected->get_path_count(); ++path) {
        Envelope_2D box;
        box.set_from_points(projected->get_path_points(path));
        constexpr double inside_horizon = 1e-6; // degrees; a point right on it may not come back
        append_geographic_extent(box.get_inflated(-inside_horizon, -inside_horizon), out);
    }
}

void Grid_renderer::cylindrical_to_geographic_(Envelope_2D extent,
                                               std::vector<Envelope_2D>& out) const {
    // Just inside the world, whose rim may not project, or come back on its other side.
    const Envelope_2D world = cache_->spatial_reference()->get_pannable_extent();
    // Longitude grows evenly with x on such a map. In Web Mercator the world is some 40,075,017
    // metres wide, which makes about 111,319 per degree.
    const double units_per_degree = world.get_width() / 360;
    const double rim = (180 - Grid_util::c_max_lon_degrees) * units_per_degree;
    const Envelope_2D inside = world.get_inflated(-rim, -rim);
    if (!extent.intersect(inside))
        return;
    // Two opposite corners are enough here, since x depends on longitude alone and y on latitude
    // alone.
    Point_2D corners[] = {{extent.xmin, extent.ymin}, {extent.xmax, extent.ymax}};
    cache_->project_from(geographic_reference_, corners);
    if (corners[0].is_NAN() || corners[1].is_NAN())
        return;

    // The antimeridian lies inside a map that is centred elsewhere than on Greenwich, or has
    // another datum.
    Envelope_2D box;
    // The eastern edge comes from the width, as the projected corner may have come back on the
    // other side. A view 30 degrees wide from 170 has corners at 170 and -160, and gives a box
    // from 170 to 200. Its part up to the antimeridian is kept; moved by -360 the box runs from
    // -190 to -160, and what lies beyond the antimeridian is kept as well.
    box.set_coords(corners[0].x, corners[0].y, corners[0].x + extent.get_width() / units_per_degree,
                   corners[1].y);
    append_geographic_extent(box, out);
    box.move(-360, 0);
    append_geographic_extent(box, out);
}

void Grid_renderer::draw_lines(const HAL::Device_ptr& device, const Display_properties_ptr& display,
                               const Content& content) {
    draw_through_(line_buffer_, content.lines, device, display);
}

void Grid_renderer::draw_labels(const HAL::Device_ptr& device,
                                const Display_properties_ptr& display, const Content& content) {
    draw_through_(label_buffer_, content.labels, device, display);
}

void Grid_renderer::draw_through_(Filled_buffer& filled, const Multi_sequence_ptr& sequences,
                                  const HAL::Device_ptr& device,
                                  const Display_properties_ptr& display) {
    constexpr float label_reach = 100; // pixels
    if (!filled.buffer || !sequences)
        return;
    // The buffer's entry holds on to its sequences, so their address cannot be taken by new ones,
    // and comparing pointers is enough.
    if (filled.sequences != sequences) {
        filled.buffer->clear_buffer();
        filled.sequences = sequences;
        sequences->add_to_buffer(filled.buffer);
    }
    filled.buffer->on_world_origin_changed(display->world_origin());
    const auto visitor = Sequence_draw_visitor::create(device, display, label_reach);
    visitor->allow_nearest_sampling = !display->is_animating() && !display->is_interacting();
    filled.buffer->visit_sequences(device, visitor, Graphic_buffer::Allow_throttling::no);
}

// Unlike `uninitialize`, this keeps the buffers and the note of what they hold, so the next draw
// does not fill them again for the same sequences.
void Grid_renderer::release_hardware_resources() {
    for (const Filled_buffer* filled : {&line_buffer_, &label_buffer_})
        if (filled->buffer)
            filled->buffer->release_renderer_resources();
}

} // namespace Vorl_runtimecore::Map_renderer
