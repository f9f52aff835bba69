/*
 * Keeps one view of the map consistent and derives from it the visible area, the passes for a
 * wrapped world and the matrices for drawing. Moves end in `set_view`, which clamps and records
 * the change; setters of limits store their value and then send the current view through it again.
 * Each limit is held both as a scale and as units per pixel, and the two must change together. The
 * matrix for map content is relative to the world origin, so the origin has to be settled before
 * vertices and matrix are made.
 */
#include "core/map_renderer/view/display_properties.h"

#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;
using Geometry::Point_2D;
using Geometry::Transformation_2D;

namespace {

// Floats resolve a thousandth of a pixel at this distance.
constexpr double farthest_origin_in_pixels = 16384;

// Elements 0 and 1 are the first column, 4 and 5 the second, and 12 and 13 the shift. The span is
// the caller's memory, so it is cleared first.
void write_matrix(Display_properties::Matrix out, const Transformation_2D& plane, float z_scale) {
    std::ranges::fill(out, 0.0f);
    out[0] = static_cast<float>(plane.xx);
    out[1] = static_cast<float>(plane.yx);
    out[4] = static_cast<float>(plane.xy);
    out[5] = static_cast<float>(plane.yy);
    out[10] = z_scale;
    out[12] = static_cast<float>(plane.xd);
    out[13] = static_cast<float>(plane.yd);
    out[15] = 1;
}

} // namespace

std::shared_ptr<Display_properties> Display_properties::create(double inches_per_map_unit,
                                                               Point_2D center, double scale,
                                                               double rotation, int width,
                                                               int height, int pixels_per_inch) {
    auto display =
        std::make_shared<Display_properties>(Private_key{}, pixels_per_inch, inches_per_map_unit);
    display->initialize_(center, scale, rotation, width, height);
    // Validity is known only once the transform has been set, hence the check after `initialize_`.
    return display->is_valid() ? display : nullptr;
}

void Display_properties::initialize_(Point_2D center, double scale, double rotation, int width,
                                     int height) {
    // The size comes first, because the limit worked out at the end depends on it.
    width_ = width;
    height_ = height;
    set_view(center, {width * 0.5, height * 0.5}, scale, rotation);
    world_origin_ = pattern_origin_ = center;
    update_maximum_units_per_pixel_();
}

void Display_properties::update_window_size(int viewport_x, int viewport_y, int width, int height) {
    if (width < 1 || height < 1)
        return;
    // Taken from the old size, so it must precede the assignments below. An anchor at (200, 150)
    // in 800 by 600 goes to (100, 75) in 400 by 300; without an old size the middle is used.
    const Point_2D anchor =
        width_ > 0 && height_ > 0
            ? Point_2D{width * display_anchor().x / width_, height * display_anchor().y / height_}
            : Point_2D{width * 0.5, height * 0.5};
    viewport_x_ = viewport_x;
    viewport_y_ = viewport_y;
    width_ = width;
    height_ = height;
    set_view(map_anchor(), anchor, scale(), rotation());
    update_maximum_units_per_pixel_();
}

void Display_properties::set_view(Point_2D anchor, Point_2D display_anchor, double scale,
                                  double rotation) {
    // Or-ed in, so that a call that moves nothing does not wipe out an earlier change.
    changed_ |= update_transform(anchor, display_anchor, scale, rotation, true);
}

void Display_properties::set_map_anchor(Point_2D anchor) {
    set_view(anchor, display_anchor(), scale(), rotation());
}

void Display_properties::set_display_anchor(double x, double y) {
    const Point_2D point = flip_y(x, y);
    // Pairs the new anchor with the map point already under it, which is why the picture does not
    // move.
    set_view(display_to_map(point), point, scale(), rotation());
}

void Display_properties::center_at(Point_2D point) {
    // The map distance from anchor to middle stays the same while scale and rotation do. With the
    // anchor at x = 10 and the middle at 30, centring at 100 puts the anchor at 80.
    set_map_anchor(point - (display_to_map({width_ * 0.5, height_ * 0.5}) - map_anchor()));
}

void Display_properties::set_scale(double scale) {
    set_view(map_anchor(), display_anchor(), scale, rotation());
}

void Display_properties::set_scale(double scale, double x, double y) {
    change_about_(x, y, scale, rotation(), true);
}

void Display_properties::set_units_per_pixel(double units_per_pixel) {
    set_scale(scale_from_units_per_pixel(units_per_pixel));
}

void Display_properties::set_units_per_pixel(double units_per_pixel, double x, double y) {
    change_about_(x, y, scale_from_units_per_pixel(units_per_pixel), rotation(), false);
}

void Display_properties::set_orientation(double degrees, double x, double y) {
    change_about_(x, y, scale(), degrees, false);
}

// Scale and rotation leave only the anchor in place, so the pivot becomes the anchor for the
// change. Then the display anchor returns home, paired with the map point that has come to lie
// under it. `clamp` governs the first step alone; `set_view` clamps in any case.
void Display_properties::change_about_(double x, double y, double new_scale, double new_rotation,
                                       bool clamp) {
    const Point_2D home = display_anchor();
    const Point_2D pivot = flip_y(x, y);
    if (update_transform(display_to_map(pivot), pivot, new_scale, new_rotation, clamp))
        set_view(display_to_map(home), home, scale(), rotation());
}

double Display_properties::scale_from_units_per_pixel(double units_per_pixel) const {
    // The resolution is cut to whole pixels here and in the inverse below; both must do so, or the
    // two forms of a limit would disagree. At 96.7 pixels per inch and 40 inches per map unit, 2
    // units per pixel give 2 * 96 * 40 = 7680.
    return units_per_pixel * std::trunc(pixels_per_inch()) * inches_per_map_unit();
}

double Display_properties::units_per_pixel_from_scale(double scale) const {
    return scale / (std::trunc(pixels_per_inch()) * inches_per_map_unit());
}

void Display_properties::set_maximum_extent(const Envelope_2D& extent) {
    maximum_extent_ = extent;
    // An empty extent leaves the application's wish as it was.
    if (!extent.is_empty()) {
        requested_maximum_units_per_pixel_ = 0;
        zooms_out_freely_ = false;
    }
    apply_limits_();
    update_maximum_units_per_pixel_();
}

void Display_properties::extend_maximum_extent(const Envelope_2D& extent) {
    if (!has_area(maximum_extent_) || maximum_extent_.contains(extent))
        return;
    maximum_extent_.merge(extent);
    update_maximum_units_per_pixel_();
}

void Display_properties::set_minimum_scale(double scale) {
    // Scales are denominators, so the minimum scale is the larger number. With a maximum scale of
    // 1000, asking for 500 gives 1000.
    minimum_scale_ = scale > 0 && maximum_scale_ > scale ? maximum_scale_ : scale;
    maximum_units_per_pixel_ = units_per_pixel_from_scale(minimum_scale_);
    requested_maximum_units_per_pixel_ = maximum_units_per_pixel_;
    // Without a positive scale the maximum extent does not limit zooming out either, unlike after
    // `set_maximum_units_per_pixel(0)`, which leaves that to the extent.
    zooms_out_freely_ = !(scale > 0);
    apply_limits_();
}

void Display_properties::set_maximum_scale(double scale) {
    maximum_scale_ = minimum_scale_ > 0 && minimum_scale_ < scale ? minimum_scale_ : scale;
    minimum_units_per_pixel_ = units_per_pixel_from_scale(maximum_scale_);
    apply_limits_();
}

void Display_properties::set_maximum_units_per_pixel(double units_per_pixel) {
    // Only the wish is stored; the update weighs it against the wrapped world and the opposite
    // limit.
    requested_maximum_units_per_pixel_ = units_per_pixel;
    zooms_out_freely_ = false;
    update_maximum_units_per_pixel_();
}

void Display_properties::set_minimum_units_per_pixel(double units_per_pixel) {
    if (maximum_units_per_pixel_ > 0 && units_per_pixel > maximum_units_per_pixel_)
        units_per_pixel = maximum_units_per_pixel_;
    minimum_units_per_pixel_ = units_per_pixel;
    // Derived after the bounding above, so that both forms describe the same limit.
    maximum_scale_ = scale_from_units_per_pixel(units_per_pixel);
    apply_limits_();
}

// Picks the limit of zooming out: the application's wish, else what fits the maximum extent, else
// none. It depends on window size, extent and wrapping, so it has to run after any of them
// changes.
void Display_properties::update_maximum_units_per_pixel_() {
    if (width_ < 1 || height_ < 1)
        return;
    double limit = requested_maximum_units_per_pixel_;
    if (!(limit > 0) && !zooms_out_freely_)
        limit = has_area(maximum_extent_) ? units_per_pixel_to_fit(maximum_extent_, width_, height_)
                                          : 0;
    // A wrapped world may not become narrower than the window. A world 40000 wide in 800 pixels
    // caps the limit at 50: 80 becomes 50, 30 stays, and no limit becomes 50.
    if (const double whole_world = world_width_ / width_;
        wrap_around_ && !(limit > 0 && limit <= whole_world))
        limit = whole_world;

    if (limit > 0) {
        if (are_nearly_equal(maximum_units_per_pixel_, limit))
            return;
        // The opposite limit wins: an extent that fits at 4 units per pixel gives 10 if the
        // minimum is 10.
        limit = std::max(limit, minimum_units_per_pixel_);
    } else if (maximum_extent_.is_empty()) {
        return; // whereas an extent without area lifts the limit
    }
    maximum_units_per_pixel_ = limit;
    minimum_scale_ = scale_from_units_per_pixel(limit);
    apply_limits_();
}

// In a rotated view the box is larger than what is seen: a square of 100 pixels at 1 unit per
// pixel, turned by 45 degrees, has a box about 141 wide.
Envelope_2D Display_properties::visible_bounds() const {
    Envelope_2D bounds{0, 0, static_cast<double>(width_), static_cast<double>(height_)};
    display_to_map_transformation().transform(bounds);
    return bounds;
}

bool Display_properties::query_north_aligned_visible_bounds(Point_2D& lower_left,
                                                            Point_2D& upper_right) const {
    if (!is_valid())
        return false;
    const Envelope_2D bounds = visible_bounds();
    lower_left = {bounds.xmin, bounds.ymin};
    upper_right = {bounds.xmax, bounds.ymax};
    return true;
}

Normalized_extent_2D Display_properties::normalized_view_extent() const {
    const auto boxes = normalize_envelope(visible_bounds(), wrap_around_ ? world_width_ : 0);
    Normalized_extent_2D extent;
    // The array has room for two boxes, so the normalizing must yield no more.
    std::ranges::copy(boxes, extent.envelopes);
    extent.count = std::ssize(boxes);
    return extent;
}

void Display_properties::set_is_wrap_around(bool on) {
    if (on != wrap_around_) {
        wrap_around_ = on;
        apply_limits_();
        update_maximum_units_per_pixel_();
    }
    // Outside the condition, so calling again with the same value refreshes the index after a pan.
    // It also has to follow the limits, which may have moved the view.
    world_index_ = on ? world_index_of(visible_bounds().get_center().x, world_width_) : 0;
}

void Display_properties::normalized_anchor_and_offset(float margin, Point_2D& anchor,
                                                      double& offset, int& count) const {
    anchor = map_anchor();
    offset = 0;
    count = 1;
    if (!wrap_around_ || !(world_width_ > 0))
        return;

    // The copy that holds the middle of the view need not hold an anchor that is off centre.
    const Envelope_2D view = visible_bounds();
    // Middle of the copy in view. In a world 360 wide, a view from 100 to 220 has middle 0 and
    // crosses 180, so an anchor at 160 gives two passes, at 160 and -200.
    const double middle = world_index_of(view.get_center().x, world_width_) * world_width_;
    anchor.x -= middle;
    // Content just outside the view can still reach into it by the margin, so a neighbouring copy
    // counts that much earlier.
    const double reach = margin * units_per_pixel();
    if (view.xmax + reach > middle + world_width_ / 2)
        ++count;
    if (view.xmin - reach < middle - world_width_ / 2) {
        // Passes step downwards in x, so the copy on the left must come first, with its anchor one
        // world higher. A view from -220 to -100 anchored at -160 starts at 200 and goes on to
        // -160.
        anchor.x += world_width_;
        ++count;
    }
    if (count > 1)
        offset = world_width_;
}

void Display_properties::normalized_anchor_and_offset(Point_2D& anchor, double& offset) const {
    int count = 0;
    normalized_anchor_and_offset(0, anchor, offset, count);
    // The caller does not learn the count, so with three passes the anchor goes back from the left
    // copy to the one in the middle.
    if (count == 3)
        anchor.x -= world_width_;
}

void Display_properties::set_world_origin(Point_2D origin) {
    world_origin_ = origin;
    // The view has not moved, but matrices and vertices made for the old origin no longer fit.
    changed_ = true;
}

bool Display_properties::compute_world_origin() {
    Point_2D anchor = map_anchor();
    if (wrap_around_)
        anchor.x = normalize_x(anchor.x, world_width_);
    // The distance is in pixels, so zooming in alone can exceed it: 30000 map units are 15000
    // pixels at 2 units per pixel, but 30000 at 1.
    if (!(((anchor - world_origin_) / units_per_pixel()).length() > farthest_origin_in_pixels))
        return false;
    set_world_origin(anchor);
    return true;
}

void Display_properties::compute_pattern_origin() {
    if (wrap_around_)
        pattern_origin_.x = nearest_x(pattern_origin_.x, map_anchor().x, world_width_);
    // The exchange stores the new resolution and hands back the old one for comparison. The
    // initial 0 makes the first frame count as zoomed.
    const bool has_zoomed =
        std::exchange(pattern_resolution_, units_per_pixel()) != units_per_pixel();
    if (has_zoomed && !visible_bounds().contains(pattern_origin_))
        pattern_origin_ = map_anchor();
}

std::shared_ptr<const Display_properties> Display_properties::with_origin_in_view() const {
    // Works on a copy and sets the origin directly, so this view stays as it is and the copy's
    // changed mark is not raised.
    const auto moved = copy();
    // Not by the copy that holds the middle of the view: at its edge, the origin may lie on either.
    if (wrap_around_)
        moved->world_origin_.x =
            nearest_x(world_origin_.x, visible_bounds().get_center().x, world_width_);
    return moved;
}

void Display_properties::query_model_view_proj_mat(Matrix out) const {
    const double half_width = width_ * 0.5;
    const double half_height = height_ * 0.5;
    Transformation_2D plane;
    // The large coordinates are subtracted as doubles, and only the small difference becomes
    // float. The steps then go from map units to pixels, turn about the anchor, move to the middle
    // of the window and end in -1 to 1; each relies on the units left by the one before.
    plane.set_shift(world_origin_.x - map_anchor().x, world_origin_.y - map_anchor().y);
    plane.scale(1 / units_per_pixel(), 1 / units_per_pixel());
    plane.rotate(within_half_turn(rotation()) * radians_per_degree);
    plane.shift(display_anchor().x - half_width, display_anchor().y - half_height);
    plane.scale(1 / half_width, 1 / half_height);
    write_matrix(out, plane, -1);
}

double Display_properties::symbol_rotation_(float angle, bool ignore_map_rotation) const {
    const double of_map = ignore_map_rotation ? 0 : within_half_turn(rotation());
    // Sums are brought back into half a turn: 170 and 30 degrees give -160.
    return within_half_turn(of_map + within_half_turn(angle)) * radians_per_degree;
}

void Display_properties::query_anti_scale_rotate_mat(Matrix out, float angle,
                                                     bool ignore_map_rotation,
                                                     float size_factor) const {
    // Undoes the scale of the view matrix: at 2 units per pixel and factor 1.5, an offset of 10
    // becomes 30 map units, which are drawn as 15 pixels.
    const float factor = static_cast<float>(units_per_pixel()) * size_factor;
    Transformation_2D plane;
    plane.rotate(-symbol_rotation_(angle, ignore_map_rotation));
    plane.scale(factor, factor);
    write_matrix(out, plane, 1);
}

void Display_properties::query_anti_scale_rotate_tex_mat_2d(Matrix out, float angle,
                                                            bool ignore_map_rotation,
                                                            float size_factor) const {
    const auto resolution = static_cast<float>(units_per_pixel());
    Transformation_2D plane;
    plane.rotate(symbol_rotation_(angle, ignore_map_rotation));
    // The size factor stretches x alone, so the rotation has to come first for the stretch to
    // follow the pattern's own axis.
    plane.scale(size_factor / resolution, 1 / resolution);
    write_matrix(out, plane, 1);
}

void Display_properties::query_anti_scale_rotate_tex_mat_1d(Matrix out) const {
    write_matrix(out, {.xx = 1 / static_cast<float>(units_per_pixel())}, 1);
}

void Display_properties::set_time_extent(const Values::Time_extent& extent) {
    // Compared before the assignment, and or-ed, so changing the extent and back again still
    // leaves the mark set.
    time_changed_ |= extent != time_extent_;
    time_extent_ = extent;
}

void Display_properties::set_animating(bool animating) {
    // Stops at 0, since a surplus stop would otherwise cancel the next start.
    animation_count_ = std::max(animation_count_ + (animating ? 1 : -1), 0);
}

} // namespace Vorl_runtimecore::Map_renderer
