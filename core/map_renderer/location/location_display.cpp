/*
 * Turns position fixes and compass headings into a marker, an accuracy circle and a ping ring on
 * the map's GPS layer, and in the following modes into pans and turns of the map.
 * `update_location` projects a fix into map coordinates, keeps it in `current_`, and places the
 * graphics at once or starts animations, which `pulse` then carries on frame by frame. NaN
 * coordinates in `current_` mean that there is no location. While the marker glides, its geometry
 * lags behind `current_`, so the two are not interchangeable.
 */
#include "core/map_renderer/location/location_display.h"

#include "core/common/background_task.h"
#include "core/geometry/geodesic/operator_geodesic_buffer.h"
#include "core/geometry/model/point.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/animation/paces.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/view/north.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Of the circle and the ring, until the runtime's `PositionDisplay` gives them symbols of its own.
constexpr Color_RGBA location_veil{255, 255, 255, 51};
constexpr Color_RGBA location_blue{0, 127, 255, 230};

Location_display::Marker_ptr aligned_copy(const Location_display::Marker_ptr& symbol,
                                          Marker_angle_alignment alignment) {
    const Location_display::Marker_ptr copy = clone_of(symbol);
    if (copy)
        copy->set_alignment(alignment);
    return copy;
}

// Takes the larger distance along an axis, not the length: at one unit per pixel a step of (0.8,
// 0.8) does not count, though it is 1.13 long.
bool lie_over_a_pixel_apart(const Map& map, Geometry::Point_2D a, Geometry::Point_2D b) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) > map.units_per_pixel();
}

// In the copy of the world that is nearest to `place`. Empty before the map has a view.
Geometry::Envelope_2D visible_extent_near(const Map& map, Geometry::Point_2D place) {
    Geometry::Envelope_2D view;
    if (!map.query_extent(view))
        return {};
    const Geometry::Point_2D center = view.get_center();
    view.move(map.nearest_copy(center, place).x - center.x, 0);
    return view;
}

// On the ground, and in one piece even where it crosses the antimeridian.
std::shared_ptr<Geometry::Geometry> circle_around(const Location_display::Location& location,
                                                  const Spatial_reference_ptr& reference) {
    // The location must be in map coordinates by now, but the accuracy stays in metres, so the
    // circle's size on the map depends on where it lies.
    const auto circle = Geometry::Operator_geodesic_buffer::local()->execute(
        std::make_shared<Geometry::Point>(location.x, location.y), reference,
        Geometry::Geodetic_curve::Type::geodesic, location.accuracy, Geometry::quiet_nan, false,
        nullptr);
    return Geometry::Operator_project::local()->normalize_geometry(circle, reference, location.x);
}

} // namespace

std::shared_ptr<Location_display> Location_display::create(const std::shared_ptr<Map>& map) {
    return map ? std::make_shared<Location_display>(Private_key{}, map) : nullptr;
}

Location_display::Location_display(Private_key, const std::shared_ptr<Map>& map)
    : map_(map), layer_(map->GPS_layer()), fix_reference_(map->spatial_reference()) {
    const auto circle = Simple_fill_symbol::create(location_veil);
    circle->set_outline(Simple_line_symbol::create(location_blue, 1));
    const auto ring =
        Simple_marker_symbol::create(Simple_marker_symbol::Style::Circle, 125, location_veil);
    ring->set_outline(Simple_line_symbol::create(location_blue, 2));

    // The order of these calls sets the draw indexes: circle, ring, marker. The circle starts
    // without a geometry, which `placed_graphics_` takes for no circle; the others get a point
    // that can be moved later.
    accuracy_ = add_graphic_(circle, nullptr);
    ping_ = add_graphic_(ring, std::make_shared<Geometry::Point>(0, 0));
    marker_ = add_graphic_(nullptr, std::make_shared<Geometry::Point>(0, 0));
}

Location_display::~Location_display() {
    for (const Animated_graphic* part : {&accuracy_, &ping_, &marker_})
        part->animator->stop_all_animations();
}

Location_display::Animated_graphic
Location_display::add_graphic_(Symbol_ptr symbol, std::shared_ptr<Geometry::Geometry> geometry) {
    const auto graphic = Graphic_2D::create(std::move(symbol), std::move(geometry));
    graphic->set_visible(false);
    graphic->set_draw_index(int(layer_->graphics_count()));
    layer_->add_graphic(graphic);
    return {graphic, Graphic_animator::create(graphic, layer_)};
}

std::vector<const Location_display::Animated_graphic*> Location_display::placed_graphics_() const {
    if (is_null_or_empty(accuracy_.graphic->geometry()))
        return {&ping_, &marker_};
    return {&accuracy_, &ping_, &marker_};
}

// Each step costs a frame. One of less than half a pixel waits until it has grown; where the map
// follows, it waits for the map, or the marker would tremble. For a ping and for a marker at a
// walker's pace 15 steps a second do, which all parts take together.
void Location_display::pulse() {
    const auto map = map_.lock();
    if (!map)
        return;
    constexpr double step_seconds = 1 / 15.0;
    const Geometry::Point_2D anchor = map->map_anchor();
    // Stored even if this pulse returns just below, so the anchor is compared with that of the
    // last pulse, not of the last step.
    const bool map_moves = std::exchange(pulsed_anchor_, anchor) != anchor;
    const bool is_due = map_moves || step_.elapsed() >= step_seconds;
    if (!is_due && !is_fast_)
        return;
    double least_move = 0;
    // In map units: at 2 units per pixel a part waits for a move of 1 unit, or of 2 during a pan
    // that has not moved the map since the last pulse. If the map has moved, the threshold stays
    // 0.
    if (!map_moves)
        least_move = map->units_per_pixel() * (map->map_animator()->is_panning() ? 1 : 0.5);
    const bool pings = ping_.animator->is_scaling() || ping_.animator->is_changing_alpha();
    bool steps = marker_.animator->pulse(least_move);
    // The frame is spent once the marker has stepped or a ping is due, so the other parts may join
    // in with any move.
    if (steps || (pings && is_due))
        least_move = 0;
    // With `|=` the circle is pulsed in any case; `||` would skip it whenever the marker had
    // stepped.
    steps |= accuracy_.animator->pulse(least_move * 2);
    // A running ping is held back if the frame came only because the marker is fast, and the
    // marker did not step.
    if (!pings || least_move == 0)
        steps |= ping_.animator->pulse(least_move * 2);
    // Not restarted by an idle pulse, so after a quiet spell the next change is due at once.
    if (steps)
        step_.restart();
}

void Location_display::stop() {
    // NaN makes `has_location_` false, so `update_visibility_` cannot bring the graphics back, and
    // the next fix jumps. The course stays, and a next fix without one takes it over.
    current_.x = current_.y = Geometry::quiet_nan;
    for (const Animated_graphic* part : {&accuracy_, &ping_, &marker_}) {
        part->animator->stop_all_animations();
        layer_->set_graphic_visibility(part->id(), false);
    }
}

Geometry::Point_2D Location_display::current_map_location() const {
    return layer_->get_geometry(marker_.id())->get_envelope_2D().get_center();
}

// Where true north lies 7.834 degrees clockwise from the grid, a course of 30 gives 37.834. The
// sum is not wrapped to a full turn. Without a location the map's anchor stands in, so a heading
// can turn the map before the first fix.
float Location_display::on_map_(double degrees) const {
    const auto map = map_.lock();
    if (!map)
        return float(degrees);
    const Geometry::Point_2D place = has_location_() ? current_.point() : map->map_anchor();
    return float(degrees + direction_of_north(map->spatial_reference(), place));
}

bool Location_display::project_location_(Location& location) const {
    // One test does for both: the sum is NaN or infinite if either is, even with opposite
    // infinities.
    if (!std::isfinite(location.x + location.y))
        return false;
    // Without a reference the fix is taken as it is, even when the map is gone.
    if (!fix_reference_)
        return true;
    const auto map = map_.lock();
    const Spatial_reference_ptr target = map ? map->spatial_reference() : nullptr;
    if (!target)
        return false;
    if (are_spatial_references_equivalent(fix_reference_, target))
        return true;
    try {
        Geometry::Point_2D point = location.point();
        const auto way = Geometry::Projection_transformation::create(fix_reference_, target);
        if (Geometry::Operator_project::local()->transform(way, &point, 1, &point) != 1)
            return false;
        location.x = point.x;
        location.y = point.y;
        return true;
    } catch (const std::exception&) {
        Common::report_current_exception("Location_display::project_location_");
        return false;
    }
}

// The order of the steps matters: `current_` changes before the symbol is chosen from it, the
// marker jumps before the circle is put where the marker is, and a first fix is placed before
// anything is made visible.
void Location_display::update_location(const Location& fix) {
    Location projected = fix;
    if (!project_location_(projected))
        return;
    if (!std::isfinite(projected.course))
        projected.course = current_.course;
    const auto map = map_.lock();
    const bool is_first = !has_location_();
    // In a world that repeats, a marker at edge - 20 whose next fix is 20 - edge gets x = edge +
    // 20, and so glides 40 units instead of almost a whole world.
    if (map && !is_first) // across the antimeridian it goes on, not back around the world
        projected.x = map->nearest_copy(projected.point(), current_.point()).x;
    const Location before = std::exchange(current_, projected);
    update_symbol_();
    if (!map)
        return;

    const Geometry::Envelope_2D view = visible_extent_near(*map, current_.point());
    // Measured from the place last drawn, not from the fix before, so that small steps add up: at
    // one unit per pixel, of fixes at 0, 0.6 and 1.2 the second has not moved, but the third has.
    const bool moved =
        is_first || lie_over_a_pixel_apart(*map, last_drawn_.point(), current_.point());
    if (moved)
        last_drawn_ = current_;
    const bool follows = mode_ == Auto_pan_mode::navigation || mode_ == Auto_pan_mode::compass;
    // Two cases: the short way leads across the map's edge, or both ends are out of view. The
    // second does not apply while the map follows, since the view comes along.
    const bool jumps =
        (!is_first && map->is_nearer_across_edge(before.point(), current_.point())) ||
        (!follows && !view.contains(current_.point()) && !view.contains(before.point()));

    constexpr double fast = 30; // pixels for each fix
    // Lets `pulse` step between its regular times. On a first fix the length is NaN, and the
    // comparison false.
    is_fast_ = (current_.point() - before.point()).length() > fast * map->units_per_pixel();
    if (is_first || jumps)
        jump_();
    if (moved || current_.accuracy != before.accuracy)
        update_accuracy_graphic_(*map);
    update_visibility_();
    if (is_first)
        update_anchor_(*map);
    if (!jumps)
        start_ping_();

    if (moved && follows)
        pan_animated_to_current_location_(*map);
    else if (moved && !is_first && !jumps)
        glide_();
    if (mode_ == Auto_pan_mode::navigation)
        map->map_animator()->rotate_to(on_map_(current_.course), Paces::between_fixes);
    // Only the map-aligned course symbol turns here; the navigation symbol stays upright while the
    // map turns. A jump has set the angle already.
    if (shows_course_() && !jumps)
        marker_.animator->rotate_to(on_map_(current_.course));
    if (moved && mode_ == Auto_pan_mode::recenter)
        recenter_if_wandered_(*map, view);
}

void Location_display::update_heading(double degrees) {
    if (!std::isfinite(degrees))
        return;
    heading_ = float(degrees);
    knows_heading_ = true;
    if (mode_ == Auto_pan_mode::compass)
        turn_to_heading_();
}

void Location_display::turn_to_heading_() {
    const auto map = map_.lock();
    if (!map)
        return;
    // Comes first because the first heading makes the heading symbol take over.
    update_symbol_();
    Map_animator& animator = *map->map_animator();
    animator.rotate_to(on_map_(heading_), Paces::turning_with_compass);
    // A pan under way is left to finish, and a location within a pixel of the centre needs none,
    // so a stream of headings does not start a pan each time.
    if (has_location_() && !animator.is_panning() &&
        lie_over_a_pixel_apart(*map, visible_extent_near(*map, current_.point()).get_center(),
                               current_.point()))
        pan_animated_to_current_location_(*map);
}

void Location_display::jump_() {
    for (const Animated_graphic* part : placed_graphics_()) {
        // Stopped first, or the next pulse would take the part back to its old path.
        part->animator->stop_move_animations();
        layer_->move_graphic(part->id(), current_.x, current_.y);
    }
    if (shows_course_()) {
        marker_.animator->stop_rotation_animations();
        layer_->rotate_graphic(marker_.id(), on_map_(current_.course));
    }
}

void Location_display::glide_() {
    for (const Animated_graphic* part : placed_graphics_())
        part->animator->move_to(current_.point(), Paces::between_fixes);
}

void Location_display::pan_animated_to_current_location_(const Map& map) {
    // Map and marker share one duration and curve, so the marker keeps its place on the screen
    // while both move.
    map.map_animator()->pan_to(current_.point(), Paces::between_fixes.duration,
                               Paces::between_fixes.curve);
    glide_();
}

void Location_display::recenter_if_wandered_(const Map& map, Geometry::Envelope_2D view) {
    // A view from -100 to 100 with the factor 0.5 shrinks to -50 to 50: a location at 45 leaves
    // the map alone, one at 55 makes it pan. With the factor 0 the map pans for each move.
    view.set_coords(view.get_center(), view.get_width() * wander_extent_factor_,
                    view.get_height() * wander_extent_factor_);
    if (wander_extent_factor_ == 0 || !view.contains(current_.point()))
        map.map_animator()->pan_to(current_.point(), Paces::recentering);
}

void Location_display::start_ping_() {
    Graphic_animator& animator = *ping_.animator;
    // Fixes that come faster than a ping lasts do not restart it.
    if (!shows_ping_ || animator.is_scaling() || animator.is_changing_alpha())
        return;
    // The last ping left the ring large and transparent, so the start values are set anew. The
    // product is computed as an int and cannot overflow: an alpha of 128 gives 28800 / 255 = 112.
    layer_->set_graphic_alpha(ping_.id(), std::uint8_t(alpha_ * 225 / 255));
    layer_->scale_graphic(ping_.id(), 0.1f);
    layer_->set_graphic_visibility(ping_.id(), true);
    animator.scale_to(0.75f, Paces::ping_seconds, Animation::Curve::ease_in_out_quad);
    animator.alpha_to(0, Paces::ping_seconds, Animation::Curve::linear_tween);
}

void Location_display::update_symbol_() {
    // A known heading in compass mode goes before movement. A NaN speed counts as being at rest.
    Marker_ptr symbol = default_symbol_;
    if (mode_ == Auto_pan_mode::compass && knows_heading_)
        symbol = heading_symbol_;
    else if (current_.speed > 0)
        symbol = mode_ == Auto_pan_mode::navigation ? navigation_symbol_ : course_symbol_;
    if (symbol == graphic()->symbol())
        return;
    marker_.animator->stop_rotation_animations();
    marker_.animator->stop_scale_animations();
    // Has to precede `shows_course_`, which looks at the symbol that the graphic now has.
    layer_->set_symbol(marker_.id(), symbol);
    marker_.animator->rotate_to(shows_course_() ? on_map_(current_.course) : 0);
}

void Location_display::update_visibility_() {
    layer_->set_graphic_visibility(marker_.id(), shows_location_ && has_location_());
    layer_->set_graphic_visibility(accuracy_.id(), shows_accuracy_ && has_location_());
}

// The circle has the size that it will have at the fix, and starts where the marker is.
void Location_display::update_accuracy_graphic_(const Map& map) {
    std::shared_ptr<Geometry::Geometry> circle;
    try {
        // If the accuracy is unknown, the reference missing or the buffer fails, the circle stays
        // null, and setting that removes the old one.
        if (const auto reference = map.spatial_reference(); reference && current_.accuracy > 0)
            circle = circle_around(current_, reference);
    } catch (const std::exception&) {
        Common::report_current_exception("Location_display::update_accuracy_graphic_");
    }
    const bool is_new = is_null_or_empty(accuracy_.graphic->geometry());
    layer_->set_geometry(accuracy_.id(), circle);
    if (is_null_or_empty(circle))
        return accuracy_.animator->stop_move_animations();
    const Geometry::Point_2D start = current_map_location();
    layer_->move_graphic(accuracy_.id(), start.x, start.y);
    // A new circle was not among the placed graphics when the marker set off, so the glide starts
    // again with it included.
    if (is_new && marker_.animator->is_moving())
        glide_();
}

void Location_display::update_anchor_(Map& map) {
    const bool lies_low = mode_ == Auto_pan_mode::navigation && has_location_();
    // The anchor counts from the top: with the factor 0.125, a view 200 pixels high has it at
    // 0.875 * 200 = 175.
    const float from_top = lies_low ? 1 - navigation_point_height_factor_ : 0.5f;
    if (map.width() > 0)
        map.set_display_anchor(float(map.width()) * 0.5f, float(map.height()) * from_top);
    if (has_location_() && mode_ != Auto_pan_mode::off)
        pan_animated_to_current_location_(map);
}

void Location_display::set_auto_pan_mode(Auto_pan_mode mode) {
    // Set before the calls below, as `update_anchor_` and `update_symbol_` read `mode_`.
    const Auto_pan_mode former = std::exchange(mode_, mode);
    if (former == mode)
        return;
    if (const auto map = map_.lock()) {
        // Otherwise the map would complete the following it had begun. The marker's own glide goes
        // on.
        if (mode == Auto_pan_mode::off) {
            map->map_animator()->stop_pan_animations();
            map->map_animator()->stop_rotation_animations();
        }
        update_anchor_(*map);
    }
    update_symbol_();
    // Without a compass, a map that the course has turned would pass for one that shows a heading.
    if (former == Auto_pan_mode::navigation && mode == Auto_pan_mode::compass)
        turn_to_heading_();
}

void Location_display::set_wander_extent_factor(float factor) {
    // `std::clamp` would let a NaN through.
    if (!std::isnan(factor))
        wander_extent_factor_ = std::clamp(factor, 0.0f, 1.0f);
}

void Location_display::set_navigation_point_height_factor(float factor) {
    if (!std::isfinite(factor))
        return;
    navigation_point_height_factor_ = factor;
    if (const auto map = map_.lock(); map && has_location_())
        update_anchor_(*map);
}

void Location_display::set_alpha(std::uint8_t alpha) {
    alpha_ = alpha;
    // The ring is left out, since a running fade owns its alpha; `start_ping_` applies the new
    // value to the next ping.
    layer_->set_graphic_alpha(marker_.id(), alpha);
    layer_->set_graphic_alpha(accuracy_.id(), alpha);
}

void Location_display::set_shows_ping(bool shows) {
    shows_ping_ = shows;
    if (!shows)
        layer_->set_graphic_visibility(ping_.id(), false);
}

void Location_display::set_shows_accuracy(bool shows) {
    shows_accuracy_ = shows;
    update_visibility_();
}

void Location_display::set_shows_location(bool shows) {
    shows_location_ = shows;
    update_visibility_();
}

void Location_display::set_default_symbol(const Marker_ptr& symbol) {
    default_symbol_ = aligned_copy(symbol, Marker_angle_alignment::screen);
    update_symbol_();
}

void Location_display::set_course_symbol(const Marker_ptr& symbol) {
    // The first copy shows the course by its own angle on the map. The second is for navigation,
    // where the turned map already has the course pointing up.
    course_symbol_ = aligned_copy(symbol, Marker_angle_alignment::map);
    navigation_symbol_ = aligned_copy(symbol, Marker_angle_alignment::screen);
    update_symbol_();
}

void Location_display::set_heading_symbol(const Marker_ptr& symbol) {
    heading_symbol_ = aligned_copy(symbol, Marker_angle_alignment::screen);
    update_symbol_();
}

std::shared_ptr<Fill_symbol> Location_display::accuracy_symbol() const {
    return std::dynamic_pointer_cast<Fill_symbol>(accuracy_.graphic->symbol());
}

Location_display::Marker_ptr Location_display::ping_symbol() const {
    return std::dynamic_pointer_cast<Marker_symbol>(ping_.graphic->symbol());
}

void Location_display::set_accuracy_symbol(const std::shared_ptr<Fill_symbol>& symbol) {
    layer_->set_symbol(accuracy_.id(), symbol);
}

void Location_display::set_ping_symbol(const Marker_ptr& symbol) {
    layer_->set_symbol(ping_.id(), symbol);
}

} // namespace Vorl_runtimecore::Map_renderer
