#pragma once

#include "core/map_renderer/view/world_transform.h"
#include "core/values/time_extent.h"

#include <memory>
#include <span>

namespace Vorl_runtimecore::Map_renderer {

// The visible area in copy 0 of the world: one box, or two if it crosses the antimeridian.
struct Normalized_extent_2D {
    Geometry::Envelope_2D envelopes[2];
    std::int64_t count = 1;
};

// Everything about one view of the map.
//
// The map changes its live instance under its mutex. Layers get a snapshot with each pulse, which
// any threads may read and keep; whoever wants to change one works on a `copy`.
//
// Arguments x and y are screen pixels: from the top left corner, y downwards. Whatever moves the
// view sets the changed mark; a value that gives no valid view leaves the view as it is.
class Display_properties : public World_transform {
    struct Private_key {};

public:
    using Matrix = std::span<float, 16>; // column after column

    // With `center` in the middle. Null if the values give no valid transform.
    static std::shared_ptr<Display_properties> create(double inches_per_map_unit,
                                                      Geometry::Point_2D center, double scale,
                                                      double rotation, int width, int height,
                                                      int pixels_per_inch);

    Display_properties(Private_key, double pixels_per_inch, double inches_per_map_unit)
        : World_transform(pixels_per_inch, inches_per_map_unit) {}

    void initialize_(Geometry::Point_2D center, double scale, double rotation, int width,
                     int height);

    std::shared_ptr<Display_properties> copy() const {
        return std::make_shared<Display_properties>(*this);
    }

    // The view, and its offset in the window.
    int width() const { return width_; }
    int height() const { return height_; }
    int viewport_x() const { return viewport_x_; }
    int viewport_y() const { return viewport_y_; }

    // The display anchor keeps its relative place. An empty size is ignored.
    void update_window_size(int viewport_x, int viewport_y, int width, int height);

    void move_viewport(int x, int y) {
        viewport_x_ = x;
        viewport_y_ = y;
    }

    // Between screen and display coordinates, either way.
    Geometry::Point_2D flip_y(double x, double y) const { return {x, height_ - y}; }

    // Moving the view. The forms with x and y keep that point of the screen in its place.

    // `update_transform` with clamping.
    void set_view(Geometry::Point_2D anchor, Geometry::Point_2D display_anchor, double scale,
                  double rotation);
    void set_map_anchor(Geometry::Point_2D anchor);

    // The picture stays where it is.
    void set_display_anchor(double x, double y);

    void center_at(Geometry::Point_2D point);
    void set_scale(double scale);
    void set_scale(double scale, double x, double y);
    void set_units_per_pixel(double units_per_pixel);
    void set_units_per_pixel(double units_per_pixel, double x, double y);
    void set_orientation(double degrees, double x, double y);

    double scale_from_units_per_pixel(double units_per_pixel) const;
    double units_per_pixel_from_scale(double scale) const;

    // Limits; one that is not positive is none. A new limit does not pass the opposite one. Unless
    // the application limits zooming out, the maximum extent does.

    double maximum_units_per_pixel() const { return maximum_units_per_pixel_; }
    double minimum_units_per_pixel() const { return minimum_units_per_pixel_; }

    // Forgets the application's limit of zooming out.
    void set_maximum_extent(const Geometry::Envelope_2D& extent);

    // Lets the view reach this too, if a maximum extent limits it.
    void extend_maximum_extent(const Geometry::Envelope_2D& extent);
    void set_minimum_scale(double scale);
    void set_maximum_scale(double scale);
    void set_maximum_units_per_pixel(double units_per_pixel);
    void set_minimum_units_per_pixel(double units_per_pixel);
    void update_maximum_units_per_pixel_();

    // The box around the visible area. When the world wraps it may lie in any copy.
    Geometry::Envelope_2D visible_bounds() const;
    bool query_north_aligned_visible_bounds(Geometry::Point_2D& lower_left,
                                            Geometry::Point_2D& upper_right) const;
    Normalized_extent_2D normalized_view_extent() const;

    // Not positive for a world that cannot wrap.
    double world_width() const { return world_width_; }
    void set_world_width(double width) { world_width_ = width; }

    // Also finds the world index: the copy that holds the middle of the view.
    void set_is_wrap_around(bool on);
    int world_index() const { return world_index_; }

    // How to draw content of copy 0 into a wrapped view: in `count` passes, the first with the map
    // anchor at `anchor`, each further one with its x less by `offset`. `margin` is in pixels.
    void normalized_anchor_and_offset(float margin, Geometry::Point_2D& anchor, double& offset,
                                      int& count) const;
    void normalized_anchor_and_offset(Geometry::Point_2D& anchor, double& offset) const;

    // Vertices on the GPU are relative to this map point, near the anchor's place in copy 0, so
    // that floats can hold them.
    Geometry::Point_2D world_origin() const { return world_origin_; }
    void set_world_origin(Geometry::Point_2D origin);

    // Moves the origin to the anchor if that is over 16384 pixels away, and says whether it did.
    bool compute_world_origin();

    // Where the fill patterns of all areas begin. It stays while the map pans; but when the map
    // zooms, patterns keep their size, and stand still only near this place. So it then comes into
    // the view, which `compute_pattern_origin` is to be called for before each frame.
    Geometry::Point_2D pattern_origin() const { return pattern_origin_; }
    void set_pattern_origin(Geometry::Point_2D origin) { pattern_origin_ = origin; }
    void compute_pattern_origin();

    // The same view with its origin in the copy of the world that it shows, for content that lies
    // there.
    std::shared_ptr<const Display_properties> with_origin_in_view() const;

    // From map units relative to the world origin to clip coordinates.
    void query_model_view_proj_mat(Matrix out) const;

    // From pixel offsets to map units, for symbols that keep size and direction on the screen.
    void query_anti_scale_rotate_mat(Matrix out, float angle, bool ignore_map_rotation,
                                     float size_factor) const;

    // From map units to the pixels of a fill pattern, and to those along a line.
    void query_anti_scale_rotate_tex_mat_2d(Matrix out, float angle, bool ignore_map_rotation,
                                            float size_factor) const;
    void query_anti_scale_rotate_tex_mat_1d(Matrix out) const;

    const Values::Time_extent& time_extent() const { return time_extent_; }
    void set_time_extent(const Values::Time_extent& extent);

    // In a snapshot: whether the view, or the time extent, has changed since the pulse before.
    bool is_changed() const { return changed_; }
    bool is_time_changed() const { return time_changed_; }
    void mark_changed() { changed_ = true; }
    void clear_change_marks() { changed_ = time_changed_ = false; }
    void restore_change_marks(const Display_properties& snapshot) {
        changed_ |= snapshot.changed_;
        time_changed_ |= snapshot.time_changed_;
    }

    // In a snapshot: it is drawn although the view has not changed.
    bool is_steady_view() const { return steady_view_; }
    void mark_steady_view() { steady_view_ = true; }

    // Counts the running animations up or down.
    void set_animating(bool animating);
    bool is_animating() const { return animation_count_ > 0; }

    // Whether the user drags or pinches.
    bool is_interacting() const { return interacting_; }
    void set_interacting(bool interacting) { interacting_ = interacting; }

private:
    void change_about_(double x, double y, double scale, double rotation, bool clamp);
    void apply_limits_() { set_map_anchor(map_anchor()); }
    double symbol_rotation_(float angle, bool ignore_map_rotation) const;

    Geometry::Point_2D world_origin_{Geometry::quiet_nan, Geometry::quiet_nan};
    Geometry::Point_2D pattern_origin_{};
    double pattern_resolution_ = 0; // the map units per pixel of the frame before
    int width_ = 0;
    int height_ = 0;
    int viewport_x_ = 0;
    int viewport_y_ = 0;
    double maximum_units_per_pixel_ = 0;
    double minimum_units_per_pixel_ = 0;
    double requested_maximum_units_per_pixel_ = -1;
    bool zooms_out_freely_ = false; // by the application's wish, whatever the maximum extent
    double world_width_ = -1;
    int world_index_ = 0;
    int animation_count_ = 0;
    Values::Time_extent time_extent_;
    bool changed_ = false;
    bool time_changed_ = false;
    bool steady_view_ = false;
    bool interacting_ = false;
};

// A snapshot.
using Display_properties_ptr = std::shared_ptr<const Display_properties>;

} // namespace Vorl_runtimecore::Map_renderer
