/*
 * Moves the view of the map: each request for an extent, scale, rotation, zoom or pan is checked,
 * brought into the map's spatial reference and device pixels, and then either handed to the core's
 * animator as a glide or set on the core at once. Resolutions and points from callers count
 * logical pixels, the core counts device pixels, and `screen_.ratio` converts between them.
 * Requests that follow each other closely count as one steering movement: they carry on a running
 * animation or take effect at once. Further zoom steps reckon from the resolution that a running
 * zoom leads to, so that they add up.
 */
#include "core/geometry/model/envelope.h"
#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/north.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/map/input/map_input.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/map/position/position_display.h"

#include <cmath>

namespace VorlRuntimeQt {

namespace {

constexpr auto navigation_curve = Core_map::Map_animator::Curve::ease_out_quad;

// NaN fails the first comparison and infinity the second, so callers can drop zero, negative and
// undefined values with this one test.
bool is_usable_measure(double value) {
    return value > 0 && std::isfinite(value);
}

// But for rounding.
bool is_same_view(const Envelope::Box& left, const Envelope::Box& right) {
    // The tolerance grows with the extent: for one that is 1000 units wide it is a millionth of a
    // unit.
    return left.equals(right, 1e-9 * std::max(left.get_width(), left.get_height()));
}

// Whether `wanted` is what a view of another shape makes of `shown`: the same, with more on two
// sides.
bool is_same_in_other_shape(const Envelope::Box& shown, const Envelope::Box& wanted) {
    // Looser than in `is_same_view`, as the centers and sides compared here come from views of
    // different shapes.
    const double tolerance = 1e-6 * std::max(shown.get_width(), shown.get_height());
    const auto is_near = [&](double left, double right) {
        return std::abs(left - right) <= tolerance;
    };
    // With the same center, 100 by 50 shown and 100 by 80 wanted count as the same; 100 by 40
    // wanted does not, as the view would have to show less.
    return is_near(shown.get_center().x, wanted.get_center().x) &&
           is_near(shown.get_center().y, wanted.get_center().y) &&
           ((is_near(shown.get_width(), wanted.get_width()) &&
             shown.get_height() <= wanted.get_height()) ||
            (is_near(shown.get_height(), wanted.get_height()) &&
             shown.get_width() <= wanted.get_width()));
}

// A straight line along an axis gets a sliver of a width, as a map shows only what has an area.
Envelope::Box with_area(Envelope::Box box) {
    // Taken from the longer side before either side grows. A single point has no longer side, so
    // its sliver is 0 and it stays without an area.
    const double sliver = 1e-6 * std::max(box.get_width(), box.get_height());
    if (box.get_width() == 0)
        box.inflate(sliver, 0);
    if (box.get_height() == 0)
        box.inflate(0, sliver);
    return box;
}

} // namespace

// A duration of NaN turns animation off. A duration of 0 still passes here, which is why
// `zoom_map_to_resolution_` tests for it separately.
bool Map_impl::animates_() const {
    return ready_ && settings().animationMode() == AnimationMode::Animate &&
           !std::isnan(settings().animationDuration());
}

// The next move of somebody's hand would stop a map that glides, and leave it half-way.
bool Map_impl::glides_() const {
    return animates_() && !input_->is_holding_map();
}

PositionDisplay* Map_impl::position_display() {
    if (!position_display_) {
        auto* const display = new PositionDisplay(this);
        // Stored before `set_map`, so that a call that came back here from within it would find
        // this display and not make a second one.
        position_display_ = display;
        display->set_map(this);
    }
    return static_cast<PositionDisplay*>(position_display_.data());
}

// Auto pan goes on unless it is what holds the map in place, so callers may use this before any
// move of their own.
void Map_impl::release_auto_pan_() {
    if (is_anchored_on_position_display())
        auto_pan_->release();
}

bool Map_impl::is_wrap_around_enabled() const {
    return core_->wrap_around_state() != Core_map::Map::Wrap_around_state::off;
}

void Map_impl::set_wrap_around_enabled(bool enabled) {
    if (enabled)
        core_->enable_wrap_around();
    else
        core_->disable_wrap_around();
}

// Empty until the map is ready, and also when the core cannot tell what it shows.
Envelope Map_impl::extent() const {
    Envelope::Box box;
    return ready_ && core_->query_extent(box) ? Envelope(box, spatial_reference()) : Envelope();
}

// Reported at once, and only if it changes the view: maps may follow each other by this signal, and
// a later one would undo what the user has done in the meantime. If their shapes differ, the
// other's answer would zoom this map out, and its own answer the other, for ever. So it changes
// nothing, and another change from within the report is reported with the next pulse.
void Map_impl::set_extent(const Geometry& geometry) {
    if (geometry.isEmpty())
        return;
    // Nothing is projected here, unlike in `zoom_to`: the coordinates are used as they are given.
    Geometry placed = geometry;
    placed.setSpatialReference(spatial_reference());
    const Envelope::Box wanted = with_area(Wrap_around_util::narrowest_extent(placed).box());
    // Stopped before the comparison, so that even a request for the extent already shown ends a
    // glide that would lead away from it.
    core_->map_animator()->stop_zoom_animations();
    hold_center_();
    Envelope::Box shown;
    // The looser comparison holds only within a report, where maps answer each other. Outside of
    // one, a request for the same center with more on two sides does change the view.
    if (ready_ && core_->query_extent(shown) &&
        (is_same_view(shown, wanted) || (reporting_ && is_same_in_other_shape(shown, wanted))))
        return;
    // Also reached before the map is ready; the core then gets the extent, but nothing is compared
    // or reported.
    core_->set_extent(wanted);
    Envelope::Box reached; // a limit may have kept it where it was
    if (ready_ && !reporting_ && core_->query_extent(reached) && !is_same_view(shown, reached))
        report_extent();
}

Envelope Map_impl::full_extent() const {
    const Envelope::Box box = core_->maximum_extent();
    return ready_ && box.get_width() > 0 ? Envelope(box, spatial_reference()) : Envelope();
}

void Map_impl::set_full_extent(const Envelope& extent) {
    const Busy_scope busy(*this);

    // The former limits would keep the map from showing a larger or a distant extent.
    core_->set_maximum_extent(extent.box());
    // An empty extent is only passed on as the core's limit: there is nothing to fit the view to.
    if (extent.isEmpty())
        return;
    core_->map_animator()->stop_zoom_animations();
    hold_center_();
    core_->set_extent(extent.box());
    // Read after the extent is set, as the resolution that fits it depends on the shape of the
    // view. It becomes the coarsest one allowed, so that nobody can zoom out past the full extent.
    if (const double fitted = core_->units_per_pixel(); ready_ && is_usable_measure(fitted))
        core_->set_maximum_units_per_pixel(fitted);
}

void Map_impl::set_scale(double scale) {
    if (!is_usable_measure(scale))
        return;
    core_->map_animator()->stop_zoom_animations();
    core_->set_scale(scale);
}

void Map_impl::set_scale(double scale, const QPointF& pivot) {
    if (!is_usable_measure(scale))
        return;
    // The pivot comes in logical pixels: (100, 50) at a ratio of 2 is the device pixel (200, 100).
    const QPointF pixel = pivot * screen_.ratio;
    core_->map_animator()->stop_zoom_animations();
    core_->set_scale(scale, pixel.x(), pixel.y());
}

// Map units for each logical pixel: 5 units per device pixel at a ratio of 2 make 10.
double Map_impl::resolution() const {
    return core_->units_per_pixel() * screen_.ratio;
}

double Map_impl::rotation() const {
    return Vorl_runtimecore::Geometry::Angle_utils::convert_to_360_range(core_->orientation());
}

// The angle that a turn under way leads to, whereas `rotation` gives the one shown at this moment.
double Map_impl::coming_rotation() const {
    return Vorl_runtimecore::Geometry::Angle_utils::convert_to_360_range(
        core_->map_animator()->turn_target());
}

// Puts the view at once where the running animations would have brought it, and reports it without
// waiting for a pulse.
void Map_impl::finish_moves() {
    Core_map::Map_animator& animator = *core_->map_animator();
    const auto view = core_->display_properties();
    const bool is_moving = animator.is_zooming() || animator.is_panning() || animator.is_rotating();
    if (!ready_ || !view || !is_moving)
        return;
    // Both targets are read before the animations stop, as they belong to the animations that are
    // about to end.
    const auto end = animator.destination_of(*view);
    const double orientation = animator.turn_target();
    animator.stop_all_animations();
    core_->set_orientation(orientation);
    if (end) {
        core_->set_units_per_pixel(end->units_per_pixel());
        core_->set_map_anchor(end->map_anchor().x, end->map_anchor().y);
    }
    report_extent();
}

double Map_impl::north_up_rotation() const {
    return Core_map::direction_of_north(core_->spatial_reference(), core_->map_anchor());
}

// Tells whether a move continues the one before it. The first call in a pulse decides and later
// ones in that pulse get the same answer, so a method may ask again through another without
// turning its own first move into a continued one. The very first call gives false.
bool Map_impl::Steering::goes_on(quint64 pulse) {
    constexpr int few_frames_ms = 80;
    constexpr int slow_frame_ms = 500;

    if (!last_.isValid() || pulse != pulse_) {
        // In the next pulse a gap of up to 500 ms is allowed, since a slow frame may be the cause;
        // otherwise only 80 ms. Moves 300 ms apart go on from pulse 7 to 8, but not from pulse 7
        // to 10.
        const bool is_next_frame = pulse == pulse_ + 1;
        goes_on_ =
            last_.isValid() && !last_.hasExpired(is_next_frame ? slow_frame_ms : few_frames_ms);
        pulse_ = pulse;
        last_.start();
    }
    return goes_on_;
}

void Map_impl::set_rotation(double angle, const std::optional<QPointF>& pivot) {
    if (!std::isfinite(angle))
        return;
    if (is_navigating())
        auto_pan_->release();
    Core_map::Map_animator& animator = *core_->map_animator();
    // Asked before any branch, because the call also records this move for the next one to be
    // measured against.
    const bool goes_on = turns_.goes_on(pulses_);
    if (goes_on && animates_() && animator.carry_turn_to(angle))
        return;
    animator.stop_rotation_animations();

    const QPointF pixel = pivot.value_or(QPointF()) * screen_.ratio;
    // Later moves of a steering are set at once if no running turn could take them over: a new
    // glide for each would lag behind the hand.
    if (goes_on || !animates_()) {
        if (pivot)
            core_->set_orientation(angle, pixel.x(), pixel.y());
        else
            core_->set_orientation(angle);
    } else if (angle != rotation()) {
        // Brings the angle between -180 and 180, so 270 becomes -90 and 350 becomes -10.
        const double target = std::remainder(angle, 360);
        if (pivot)
            animator.rotate_to(target, pixel.x(), pixel.y(), duration_(), navigation_curve);
        else
            animator.rotate_to(target, duration_(), navigation_curve);
    }
}

// The factor multiplies the resolution, so less than 1 zooms in. It applies to the resolution that
// is coming: two calls with 0.5 during a glide to 100 lead to 25.
void Map_impl::zoom(double factor, const std::optional<Point>& pivot) {
    release_auto_pan_();
    if (pivot && core_->map_animator()->is_panning())
        return zoom_coming_view_(factor, *pivot);
    // A pivot that has no place on the screen gives an empty point, and the zoom is dropped.
    const Point pixel = pivot ? to_screen_point(*pivot) : Point(view_center());
    if (!pixel.isEmpty())
        zoom_map_to_resolution_(snapped_(coming_resolution_() * factor), pixel.toQPointF(),
                                zooms_.goes_on(pulses_));
}

// About a map point, which keeps the place that it has once the pan that is under way has ended.
void Map_impl::zoom_coming_view_(double factor, const Point& pivot) {
    const Point place = envelope_in_map_(pivot).center();
    const auto view = core_->display_properties();
    const auto end = view ? core_->map_animator()->destination_of(*view) : nullptr;
    if (place.isEmpty() || !end || !is_usable_measure(factor))
        return;
    const double coming = coming_resolution_();
    // Limited before the center is worked out; otherwise the center would shift for a part of the
    // zoom that the limit then cuts off.
    const double target = within_limits_(snapped_(coming * factor));
    const Core_geometry::Point_2D center = end->map_anchor();
    const Core_geometry::Point_2D fixed = core_->nearest_copy({place.x(), place.y()}, center);
    // The distance from pivot to center shrinks as the resolution does. From 100 to 50 with the
    // center at 0 and the pivot at 10, the new center is 5: the pivot was 10 / 100 of a pixel away
    // and is now 5 / 50, the same.
    const Core_geometry::Point_2D moved = fixed + (center - fixed) * (target / coming);
    zoom_to_resolution(target, Point(moved.x, moved.y, spatial_reference()));
}

// What has no spatial reference lies in the map's.
Envelope Map_impl::envelope_in_map_(const Geometry& given) const {
    const SpatialReference own = spatial_reference();
    Geometry geometry = given;
    geometry.setSpatialReference(own);
    // Projected only if both references are known and differ. Callers take an empty result as no
    // place to go to.
    if (own.isEmpty() || geometry.spatialReference() == own)
        return Wrap_around_util::narrowest_extent(geometry);
    return GeometryEngine::projectedEnvelope(geometry, own);
}

void Map_impl::zoom_to(const Geometry& geometry) {
    release_auto_pan_();
    const Envelope target = envelope_in_map_(geometry);
    if (target.isEmpty())
        return;
    // A point has no size to fit, so the map is centered on it and keeps its resolution.
    if (target.width() == 0 && target.height() == 0)
        return center_at_(target.center());
    if (!ready_)
        return core_->set_extent(target.box());

    core_->make_room_for(target.box());
    double units_per_pixel = 0;
    Core_geometry::Point_2D center{};
    core_->calculate_resolution_and_center(Core_geometry::Envelope(target.box()), 0,
                                           units_per_pixel, center.x, center.y);
    // Snapped towards the coarser levels, as the nearest level might be too fine to show the whole
    // target.
    const double fitted = snapped_outwards_(units_per_pixel * screen_.ratio);
    if (animates_() && settings().isPanAnimationEnabled())
        return zoom_to_resolution(within_limits_(fitted), target.center());
    // The center goes first, because the zoom then turns about the middle of the view, where the
    // target must already lie.
    center_at_(target.center());
    zoom_map_to_resolution_(fitted, view_center(), zooms_.goes_on(pulses_));
}

// The first of several zooms glides to place and resolution together. Those that follow set the
// center and hand the new resolution to the running zoom, or set it at once if there is none.
// Without a point the center stays, and the resolution is set without a new glide.
void Map_impl::zoom_to_resolution(double resolution, const Point& point) {
    const Busy_scope busy(*this);
    release_auto_pan_();
    if (!is_usable_measure(resolution))
        return;
    const Point center = envelope_in_map_(point).center();
    const double units_per_pixel = resolution / screen_.ratio;
    const bool goes_on = zooms_.goes_on(pulses_);
    if (!goes_on && glides_() && !center.isEmpty())
        return core_->map_animator()->zoom_to(units_per_pixel, {center.x(), center.y()},
                                              duration_(), navigation_curve);
    follow_center_(center, goes_on);
    if (goes_on && glides_() && core_->map_animator()->carry_zoom_to(units_per_pixel))
        return;
    core_->map_animator()->stop_zoom_animations();
    core_->set_units_per_pixel(units_per_pixel);
}

void Map_impl::zoom_to_scale(double scale, const Point& point) {
    release_auto_pan_();
    if (!is_usable_measure(scale))
        return;
    const Point center = envelope_in_map_(point).center();
    const bool goes_on = zooms_.goes_on(pulses_);
    if (!goes_on && glides_() && !center.isEmpty())
        return core_->map_animator()->zoom_to_scale(scale, {center.x(), center.y()}, duration_(),
                                                    navigation_curve);
    follow_center_(center, goes_on);
    const auto view = core_->display_properties();
    // The running zoom takes a resolution, not a scale, so the scale is converted with the present
    // view; without a view, or with no zoom to carry on, it is set directly.
    if (!goes_on || !glides_() || !view ||
        !core_->map_animator()->carry_zoom_to(view->units_per_pixel_from_scale(scale)))
        set_scale(scale);
}

void Map_impl::pan_to(const Geometry& geometry) {
    release_auto_pan_();
    if (const Envelope target = envelope_in_map_(geometry); !target.isEmpty())
        center_at_(target.center());
}

// Ends what would move the center away from where the application puts it now.
void Map_impl::hold_center_() {
    core_->map_animator()->stop_pan_animations();
    core_->map_animator()->release_screen_points();
}

void Map_impl::center_at_(const Point& point) {
    const bool goes_on = pans_.goes_on(pulses_);
    // A stream of positions is followed directly, as a fresh glide for each would never catch up.
    if (goes_on || !glides_() || !settings().isPanAnimationEnabled())
        return follow_center_(point, goes_on);
    hold_center_();
    core_->map_animator()->pan_to({point.x(), point.y()}, duration_(), navigation_curve);
}

// At once, but for what the first of these moves has left to make up for.
void Map_impl::follow_center_(const Point& point, bool goes_on) {
    // An empty point changes nothing, and leaves a running pan alone.
    if (point.isEmpty() ||
        (goes_on && glides_() && core_->map_animator()->carry_pan_to({point.x(), point.y()})))
        return;
    hold_center_();
    core_->set_map_anchor(point.x(), point.y());
}

// A zoom to a place would end at another one without its pan.
void Map_impl::stop_glide() {
    Core_map::Map_animator& animator = *core_->map_animator();
    // Asked before the pan is stopped, as afterwards the answer would be lost. A zoom without a
    // pan goes on, so dragging does not cut it short.
    if (animator.is_panning())
        animator.stop_zoom_animations();
    animator.stop_pan_animations();
}

void Map_impl::pan_by(const QPointF& offset) {
    const QPointF way = offset * screen_.ratio;
    stop_glide();
    // The animator's screen points move as far as the map does: an offset of 10 at a ratio of 2
    // shifts both by 20 device pixels.
    core_->map_animator()->move_screen_points(way.x(), way.y());
    core_->pan(way.x(), way.y());
    release_auto_pan_();
}

// While navigating, zooms turn about the display anchor instead of the given point, so that the
// followed position keeps its place on the screen.
QPointF Map_impl::zoom_pivot(const QPointF& point) const {
    if (!is_navigating())
        return point;
    float x = 0;
    float y = 0;
    core_->query_display_anchor(x, y);
    return QPointF(x, y) / screen_.ratio;
}

void Map_impl::zoom_step(const QPointF& point, bool zoom_in) {
    const QPointF pivot = zoom_pivot(point);
    const double current = coming_resolution_();
    // Without levels a step halves or doubles the resolution: from 100 to 50 or 200. With levels,
    // a step past either end gives NaN, which `zoom_map_to_resolution_` ignores.
    if (!settings().isZoomSnapEnabled() || resolution_list_.isEmpty())
        return zoom_map_to_resolution_(zoom_in ? current / 2 : current * 2, pivot);

    // NaN at the end of the list and beyond it, where a step would go the wrong way.
    zoom_map_to_resolution_(
        zoom_in ? resolution_list_.higher(current) : resolution_list_.lower(current), pivot);
}

// The nearest level; of two that are as near, the finer.
double Map_impl::snapped_(double resolution) const {
    if (!settings().isZoomSnapEnabled() || resolution_list_.isEmpty() ||
        !is_usable_measure(resolution))
        return resolution;
    double nearest = resolution_list_.lowest();
    // The list runs from coarse to fine, so `<=` lets the finer level win a tie: with levels 100
    // and 50, 75 becomes 50 and 80 becomes 100.
    for (const double level : resolution_list_)
        if (std::abs(level - resolution) <= std::abs(nearest - resolution))
            nearest = level;
    return nearest;
}

// The finest level that shows as much. Where none does, there is nothing to snap to.
double Map_impl::snapped_outwards_(double resolution) const {
    double snapped = resolution;
    // Each finer level that still suffices replaces the one before: with 100, 50 and 25, a
    // resolution of 40 gives 50, while 120 stays 120. The test for the same level keeps rounding
    // from pushing a fitting level one step out.
    for (const double level : resolution_list_) // the coarsest first
        if (settings().isZoomSnapEnabled() &&
            (level >= resolution || ResolutionList::isSameLevel(level, resolution)))
            snapped = level;
    return snapped;
}

double Map_impl::within_limits_(double resolution) const {
    // The core's limits count device pixels, and 0 or less means none. With a finest of 1 at a
    // ratio of 2, a resolution of 1.5 becomes 2. The coarsest is applied last and wins if the two
    // contradict each other.
    if (const double finest = core_->minimum_units_per_pixel(); finest > 0)
        resolution = std::max(resolution, finest * screen_.ratio);
    if (const double coarsest = core_->maximum_units_per_pixel(); coarsest > 0)
        resolution = std::min(resolution, coarsest * screen_.ratio);
    return resolution;
}

// Where a zoom that is under way leads: the next step goes on from there.
double Map_impl::coming_resolution_() const {
    return core_->map_animator()->zoom_target() * screen_.ratio;
}

void Map_impl::zoom_map_to_resolution_(double target, const QPointF& pivot, bool at_once) {
    if (!ready_ || !is_usable_measure(target))
        return;
    const QPointF pixel = pivot * screen_.ratio;
    if (!at_once && animates_() && settings().animationDuration() > 0) {
        // Measured against where the running zoom leads, whereas the branch below uses what is
        // shown. On the way from 100 to 50, now at 80, a target of 25 gives a factor of 2 here and
        // 3.2 there.
        const double factor = coming_resolution_() / within_limits_(target);
        core_->map_animator()->zoom(static_cast<float>(factor), pixel.x(), pixel.y(), duration_(),
                                    navigation_curve);
    } else {
        core_->map_animator()->stop_zoom_animations();
        core_->zoom(resolution() / within_limits_(target), pixel.x(), pixel.y());
    }
}

// Empty if the core finds no map place for the pixel.
Point Map_impl::to_map_point(int x, int y) const {
    double map_x = 0;
    double map_y = 0;
    if (!core_->display_to_map(map_x, map_y, x * screen_.ratio, y * screen_.ratio))
        return {};
    return {map_x, map_y, spatial_reference()};
}

Point Map_impl::to_screen_point(const Point& point) const {
    const Point place = envelope_in_map_(point).center();
    if (place.isEmpty())
        return {};
    // Where the world repeats, a place has several copies; the one nearest to the center is the
    // one most likely in view.
    const Core_geometry::Point_2D shown =
        core_->nearest_copy({place.x(), place.y()}, core_->map_anchor());
    float x = 0;
    float y = 0;
    if (!core_->map_to_display(x, y, shown.x, shown.y))
        return {};
    return {x / screen_.ratio, y / screen_.ratio};
}

} // namespace VorlRuntimeQt
