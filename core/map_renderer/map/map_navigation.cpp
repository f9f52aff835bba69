/*
 * Keeps what is asked of the view and converts between screen and map. Setters write to requested_
 * under mutex_ and pass the value on when display_() yields the live display; until then
 * requested_ holds it for later. pan and the zoom methods work on the live display alone and
 * return false without one. Methods that walk a whole geometry take a copy of the display
 * properties instead of holding the lock. Screen y runs against display y, so conversions flip it
 * on the way.
 */
#include "core/geometry/model/multi_path.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/map_renderer/map/layer_manager.h"
#include "core/map_renderer/view/flat_view.h"
#include "core/raster/path.h"

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;
using Geometry::Point_2D;

namespace {

// Of the vertices, or of an envelope's corners.
Envelope_2D display_bounds_of(const Geometry::Geometry& geometry,
                              const Display_properties& display) {
    Envelope_2D bounds;
    // Vertices are mapped one by one because a turned envelope can be much larger than what it
    // holds: a line from (0, 0) to (10, 10) turned by 45 degrees has bounds without thickness,
    // whereas the corners of its envelope span a full diagonal both ways. No vertices leave the
    // bounds empty.
    if (const auto* vertices = dynamic_cast<const Geometry::Multi_vertex_geometry*>(&geometry)) {
        for (const Point_2D point : vertices->get_points())
            bounds.merge(display.map_to_display(point));
    } else {
        display.map_to_display_transformation().transform(geometry.get_envelope_2D(), bounds);
    }
    return bounds;
}

} // namespace

void Map::set_maximum_extent(const Envelope_2D& extent) {
    const std::lock_guard lock(mutex_);
    requested_.maximum_extent = extent.is_empty() ? Envelope_2D{0, 0, 0, 0} : extent;
    // Without room make_room_for_ returns at once, so a limit set here is not widened by later
    // anchors and extents.
    requested_.room.reset();
    if (auto* display = display_())
        display->set_maximum_extent(requested_.maximum_extent);
}

Envelope_2D Map::maximum_extent() const {
    const std::lock_guard lock(mutex_);
    return requested_.maximum_extent;
}

void Map::make_room_for(const Envelope_2D& extent) {
    const std::lock_guard lock(mutex_);
    make_room_for_(extent);
}

void Map::make_room_for_(Envelope_2D extent) {
    // Needs mutex_ held. An absent room or one without area means that there is nothing to widen;
    // an infinite or NaN extent would spoil the limit for good, as merging never shrinks it.
    if (!requested_.room || !has_area(*requested_.room) ||
        !std::isfinite(extent.get_width() + extent.get_height()))
        return;
    if (spatial_reference_ && spatial_reference_->is_pannable()) {
        const double x = extent.get_center().x;
        // An extent in another copy of the world is shifted by its centre, keeping its size, and
        // then cut to the pannable area; if nothing is left, the limit stays.
        extent.move(normalize_x(x, world_width_) - x, 0);
        if (!extent.intersect(spatial_reference_->get_pannable_extent()))
            return;
    }
    requested_.room->merge(extent);
    if (auto* display = display_())
        display->extend_maximum_extent(extent);
}

void Map::set_maximum_scale(double scale) {
    const std::lock_guard lock(mutex_);
    // Any number set here keeps adopt_view_of_ from taking the layer's own limit, as that replaces
    // only NaN. Zero also stops it from deriving a finest resolution.
    requested_.maximum_scale = scale;
    if (auto* display = display_())
        display->set_maximum_scale(scale);
}

double Map::maximum_scale() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->maximum_scale() : requested_.maximum_scale;
}

void Map::set_minimum_scale(double scale) {
    const std::lock_guard lock(mutex_);
    requested_.minimum_scale = scale;
    if (auto* display = display_())
        display->set_minimum_scale(scale);
}

double Map::minimum_scale() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->minimum_scale() : requested_.minimum_scale;
}

void Map::set_maximum_units_per_pixel(double units_per_pixel) {
    const std::lock_guard lock(mutex_);
    requested_.maximum_units_per_pixel = units_per_pixel;
    if (auto* display = display_())
        display->set_maximum_units_per_pixel(units_per_pixel);
}

double Map::maximum_units_per_pixel() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->maximum_units_per_pixel() : requested_.maximum_units_per_pixel;
}

void Map::set_minimum_units_per_pixel(double units_per_pixel) {
    const std::lock_guard lock(mutex_);
    requested_.minimum_units_per_pixel = units_per_pixel;
    if (auto* display = display_())
        display->set_minimum_units_per_pixel(units_per_pixel);
}

double Map::minimum_units_per_pixel() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->minimum_units_per_pixel() : requested_.minimum_units_per_pixel;
}

bool Map::set_scale(double scale) {
    std::unique_lock lock(mutex_);
    requested_.scale = scale;
    if (auto* display = display_())
        display->set_scale(scale);
    // The lock goes in by reference and may be released there, so guarded state must not be read
    // after this call.
    initialize_layer_manager_(lock);
    return true;
}

bool Map::set_scale(double scale, float x, float y) {
    std::unique_lock lock(mutex_);
    requested_.scale = scale;
    // The screen position is not kept: without a display only the scale is remembered.
    if (auto* display = display_())
        display->set_scale(scale, x, y);
    initialize_layer_manager_(lock);
    return true;
}

double Map::get_scale() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->scale() : requested_.scale;
}

bool Map::set_units_per_pixel(double units_per_pixel) {
    std::unique_lock lock(mutex_);
    requested_.units_per_pixel = units_per_pixel;
    if (auto* display = display_())
        display->set_units_per_pixel(units_per_pixel);
    return initialize_layer_manager_(lock);
}

bool Map::set_units_per_pixel(double units_per_pixel, float x, float y) {
    std::unique_lock lock(mutex_);
    requested_.units_per_pixel = units_per_pixel;
    if (auto* display = display_())
        display->set_units_per_pixel(units_per_pixel, x, y);
    return initialize_layer_manager_(lock);
}

double Map::units_per_pixel() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->units_per_pixel() : requested_.units_per_pixel;
}

void Map::set_display_anchor(float x, float y) {
    const std::lock_guard lock(mutex_);
    requested_.display_anchor = {x, y};
    if (auto* display = display_())
        display->set_display_anchor(x, y);
}

void Map::query_display_anchor(float& x, float& y) const {
    const std::lock_guard lock(mutex_);
    Point_2D anchor = requested_.display_anchor;
    if (const auto* display = display_())
        anchor = display->flip_y(display->display_anchor().x, display->display_anchor().y);
    x = static_cast<float>(anchor.x);
    y = static_cast<float>(anchor.y);
}

void Map::set_map_anchor(double x, double y) {
    std::unique_lock lock(mutex_);
    // A display without repeated worlds shows a place once, so x is converted before it is stored,
    // and requested_ and the display are given the same value.
    if (const auto* display = display_(); display && !display->is_wrap_around())
        x = x_in_flat_view(x, display->maximum_extent(), world_width_);
    requested_.map_anchor = {x, y};
    // Room is made before the anchor is set, so that the display meets the new anchor with the
    // wider limit. A box without size is enough for a point.
    make_room_for_({x, y, x, y});
    if (auto* display = display_())
        display->set_map_anchor({x, y});
    initialize_layer_manager_(lock);
}

Point_2D Map::map_anchor() const {
    const std::lock_guard lock(mutex_);
    return display_() ? display_()->map_anchor() : requested_.map_anchor;
}

void Map::query_world_origin(Point_2D& origin) const {
    const std::lock_guard lock(mutex_);
    if (const auto* display = display_())
        origin = display->world_origin();
}

void Map::set_orientation(double degrees) {
    if (!std::isfinite(degrees))
        return;
    const std::lock_guard lock(mutex_);
    requested_.orientation = within_half_turn(degrees);
    // Passing the current anchors and scale changes the rotation alone, and the map turns about
    // the display anchor.
    if (auto* display = display_())
        display->set_view(display->map_anchor(), display->display_anchor(), display->scale(),
                          requested_.orientation);
}

void Map::set_orientation(double degrees, float x, float y) {
    if (!std::isfinite(degrees))
        return;
    const std::lock_guard lock(mutex_);
    requested_.orientation = within_half_turn(degrees);
    if (auto* display = display_())
        display->set_orientation(requested_.orientation, x, y);
}

double Map::orientation() const {
    const std::lock_guard lock(mutex_);
    return requested_.orientation;
}

bool Map::pan(float dx, float dy) {
    const std::lock_guard lock(mutex_);
    auto* display = display_();
    // The map point now dx left of the anchor and dy above it becomes the anchor: pan(10, 5) moves
    // the picture 10 pixels right and 5 down. dy keeps its sign because display y points up.
    if (display)
        display->set_map_anchor(
            display->display_to_map(display->display_anchor() + Point_2D{-dx, dy}));
    return display;
}

bool Map::zoom(double factor) {
    const std::lock_guard lock(mutex_);
    auto* display = display_();
    if (display)
        display->set_units_per_pixel(display->units_per_pixel() / factor);
    return display;
}

bool Map::zoom(double factor, float x, float y) {
    const std::lock_guard lock(mutex_);
    auto* display = display_();
    if (display)
        display->set_units_per_pixel(display->units_per_pixel() / factor, x, y);
    return display;
}

bool Map::zoom_to(double factor, float x, float y) {
    const std::lock_guard lock(mutex_);
    auto* display = display_();
    if (display)
        display->set_view(display->display_to_map(display->flip_y(x, y)), display->display_anchor(),
                          display->scale() / factor, display->rotation());
    return display;
}

void Map::set_extent(const Envelope_2D& extent) {
    std::unique_lock lock(mutex_);
    requested_.initial_extent = extent;
    make_room_for_(extent);
    // An extent without area is stored but does not move the view, and adopt_view_of_ may later
    // replace it by the layer's.
    if (display_() && has_area(extent))
        layer_manager_->fit_view(extent, world_width_);
    initialize_layer_manager_(lock);
}

bool Map::query_extent(Envelope_2D& extent) const {
    const std::lock_guard lock(mutex_);
    extent = display_() ? display_()->visible_bounds() : requested_.initial_extent;
    return has_area(extent);
}

void Map::calculate_resolution_and_center(const Geometry::Geometry& geometry, float margin,
                                          double& resolution, double& center_x,
                                          double& center_y) const {
    const auto display = copy_display_properties();
    const int view_width = display ? display->width() : width();
    const int view_height = display ? display->height() : height();
    // The margin is the total for both sides. One that reaches the shorter side would leave
    // nothing to draw in and counts as 0: in a view of 400 by 300, 299 is kept and 300 is dropped.
    const double spare = margin < std::min(view_width, view_height) ? margin : 0;

    Point_2D center{};
    if (geometry.get_geometry_type() == Geometry::Geometry::GEOMETRY_POINT) {
        resolution = units_per_pixel();
        center = map_anchor();
    } else if (display && display->rotation() != 0) {
        // In a turned view the map's axes do not match the window's, so the bounds are measured in
        // pixels. A box twice as large as the space gives 2, which times the present 5 units per
        // pixel makes 10.
        const Envelope_2D box = display_bounds_of(geometry, *display);
        resolution = units_per_pixel_to_fit(box, view_width - spare, view_height - spare) *
                     display->units_per_pixel();
        center = display->display_to_map(box.get_center());
    } else {
        Envelope_2D box = geometry.get_envelope_2D();
        // With the view's aspect the width alone decides: a box 2000 wide in a view 800 wide with
        // no margin gives 2.5 units per pixel.
        box.reaspect(view_width, view_height);
        resolution = box.get_width() / (view_width - spare);
        center = box.get_center();
    }
    center_x = center.x;
    center_y = center.y;
}

bool Map::display_to_map(double& x, double& y, float screen_x, float screen_y) const {
    const std::lock_guard lock(mutex_);
    const auto* display = display_();
    if (!display)
        return false;
    const Point_2D point = display->display_to_map(display->flip_y(screen_x, screen_y));
    x = point.x;
    y = point.y;
    return true;
}

bool Map::map_to_display(float& screen_x, float& screen_y, double x, double y) const {
    const std::lock_guard lock(mutex_);
    const auto* display = display_();
    if (!display)
        return false;
    const Point_2D point = display->map_to_display({x, y});
    screen_x = static_cast<float>(point.x);
    screen_y = static_cast<float>(display->height() - point.y);
    return true;
}

bool Map::display_to_map(Geometry::Multi_path& out, const Raster::Path& path) const {
    const auto display = copy_display_properties();
    if (!display || path.is_empty())
        return false;
    out.set_empty();
    std::vector<Point_2D> points;
    for (std::size_t i = 0; i < path.contour_count(); ++i) {
        points.clear();
        for (const Raster::Point& point : path.contour(i).points)
            points.push_back(display->display_to_map(display->flip_y(point.x, point.y)));
        // Neighbouring equal points are dropped, so a contour that stays in one place shrinks to a
        // single point and is left out; if all do, the result is false and out is empty.
        points.erase(std::unique(points.begin(), points.end()), points.end());
        if (points.size() > 1)
            out.add_path(points);
    }
    return !out.is_empty();
}

bool Map::map_to_display(Raster::Path& out, const Geometry::Multi_path& path) const {
    const auto display = copy_display_properties();
    if (!display || path.is_empty())
        return false;
    const auto on_screen = [&](Point_2D map_point) {
        // Display y 200 in a view 800 high becomes 600, counted from the other edge.
        const Point_2D point = display->map_to_display(map_point);
        return Raster::Point{point.x, display->height() - point.y};
    };
    out.clear();
    out.reserve(path.get_point_count());
    for (std::int64_t i = 0; i < path.get_path_count(); ++i) {
        const auto points = path.get_path_points(i);
        if (points.empty())
            continue;
        out.move_to(on_screen(points.front()));
        for (const Point_2D point : points.subspan(1))
            out.line_to(on_screen(point));
        if (path.is_closed_path(i))
            out.close();
    }
    return out.points().size() > 1;
}

void Map::enable_wrap_around() {
    Drawable_list outdated; // dies without the lock
    const std::lock_guard lock(mutex_);
    // Requested, active and unavailable all count as on, so a second call keeps what
    // settle_wrap_around_ decided in a pulse.
    if (wrap_around_ != Wrap_around_state::off)
        return;
    wrap_around_ = Wrap_around_state::requested;
    outdated = layer_manager_->clear_drawables();
}

void Map::disable_wrap_around() {
    Drawable_list outdated;
    const std::lock_guard lock(mutex_);
    if (wrap_around_.exchange(Wrap_around_state::off) == Wrap_around_state::off)
        return;
    Point_2D& anchor = requested_.map_anchor;
    if (display_())
        anchor = display_()->map_anchor();
    // The view may be on another copy of the world, which is gone without wrap-around. Its anchor
    // moves to the same place in the world and goes to requested_ as well.
    anchor.x = normalize_x(anchor.x, world_width_);
    if (display_())
        display_()->set_map_anchor(anchor);
    outdated = layer_manager_->clear_drawables();
}

void Map::normalize_extent(Envelope_2D& extent) const {
    if (wrap_around_ != Wrap_around_state::active || extent.is_empty())
        return;
    const double x = extent.get_center().x;
    // Only the centre is brought into the world; the sides may still reach across its edge, since
    // the width is kept.
    extent.move(normalize_x(x, world_width_) - x, 0);
}

Point_2D Map::nearest_copy(Point_2D point, Point_2D to) const {
    // In a world 360 wide, x = 170 seen from -175 becomes -190, which is 15 away instead of 345.
    if (wrap_around_ == Wrap_around_state::active)
        point.x = nearest_x(point.x, to.x, world_width_);
    return point;
}

} // namespace Vorl_runtimecore::Map_renderer
