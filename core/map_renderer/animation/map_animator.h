#pragma once

#include "core/map_renderer/animation/animation_manager.h"

#include <span>

namespace Vorl_runtimecore::Map_renderer {

class Display_properties;
class Map;

// Animates the navigation of one map, a step with each of its pulses. Any thread may use it.
//
// Durations are in seconds, angles in degrees. Arguments x and y name a point of the screen that
// keeps its place. Unless said otherwise, an animation is `quick` (`paces.h` has the times), and
// replaces a running one of the same kind. It always ends those of another kind that move the same:
// zooms end zooms, pans end pans, and turns end turns.
class Map_animator final : public Animation::Animation_callback {
    struct Private_key {};

public:
    using Curve = Animation::Curve;
    using Properties = Animation::Animation_properties;

    // Does not keep the map alive; without it, animations have no effect.
    static std::shared_ptr<Map_animator> create(const std::shared_ptr<Map>& map);

    Map_animator(Private_key, const std::shared_ptr<Map>& map) : map_(map) {}

    // In by a factor above 1.
    void zoom(float factor);
    void zoom(float factor, float duration, Curve curve);
    void zoom(float factor, const Properties& properties);

    // One that follows any other zoom before its end goes on from where that was heading.
    void zoom(float factor, float x, float y);
    void zoom(float factor, float x, float y, float duration, Curve curve);
    void zoom(float factor, float x, float y, const Properties& properties);

    // `resolution` is in map units per pixel.
    void zoom_to(double resolution);
    void zoom_to(double resolution, float duration, Curve curve);
    void zoom_to(double resolution, const Properties& properties);

    // These pan to `center` at the same time.
    void zoom_to(double resolution, Geometry::Point_2D center);
    void zoom_to(double resolution, Geometry::Point_2D center, float duration, Curve curve);
    void zoom_to(double resolution, Geometry::Point_2D center, const Properties& properties);
    void zoom_to_scale(double scale, Geometry::Point_2D center);
    void zoom_to_scale(double scale, Geometry::Point_2D center, float duration, Curve curve);
    void zoom_to_scale(double scale, Geometry::Point_2D center, const Properties& properties);

    // For a target that keeps changing: redirects the running one, and is `following`.
    void zoom_to_resolution(double resolution);
    void zoom_to_resolution(double resolution, const Properties& properties);
    void zoom_to_resolution(double resolution, float x, float y);
    void zoom_to_resolution(double resolution, float x, float y, float duration);
    void zoom_to_resolution(double resolution, float x, float y, const Properties& properties);

    // By pixels to the right and down, `gliding`.
    void pan(float dx, float dy);
    void pan(float dx, float dy, float duration, Curve curve);
    void pan(float dx, float dy, const Properties& properties);

    // Brings a map point to the display anchor, `gliding`, by the short way where the world
    // repeats.
    void pan_to(Geometry::Point_2D point);
    void pan_to(Geometry::Point_2D point, float duration, Curve curve);
    void pan_to(Geometry::Point_2D point, const Properties& properties);

    // For a target that keeps changing: redirects the running one, and is `following`.
    void pan_continuous_to(Geometry::Point_2D point);
    void pan_continuous_to(Geometry::Point_2D point, float duration, Curve curve);
    void pan_continuous_to(Geometry::Point_2D point, const Properties& properties);

    void rotate(float angle);
    void rotate(float angle, float duration, Curve curve);
    void rotate(float angle, const Properties& properties);
    void rotate(float angle, float x, float y);
    void rotate(float angle, float x, float y, float duration, Curve curve);
    void rotate(float angle, float x, float y, const Properties& properties);

    // The short way from wherever the map points when the animation starts.
    void rotate_to(double angle);
    void rotate_to(double angle, float duration, Curve curve);
    void rotate_to(double angle, const Properties& properties);
    void rotate_to(double angle, float x, float y);
    void rotate_to(double angle, float x, float y, float duration, Curve curve);
    void rotate_to(double angle, float x, float y, const Properties& properties);

    // For a target that moves with each frame, while the map is still on its way to it: the map
    // moves on by as much at once, and the animation goes on making up for the distance of the
    // beginning. False if none is under way.
    bool carry_pan_to(Geometry::Point_2D point);
    bool carry_zoom_to(double resolution);
    bool carry_turn_to(double angle);

    void pulse() { manager_.pulse(); }

    void stop_pan_animations();
    void stop_rotation_animations();
    void stop_zoom_animations();
    void stop_all_animations() { manager_.stop_all_animations(); }

    // Lets zooms and turns that have begun about a screen point go on about the display anchor, so
    // that they no longer move the map.
    void release_screen_points();
    // Lets them go on about a point that is so much farther to the right and down, as the map has
    // been moved.
    void move_screen_points(float dx, float dy);

    // The map units per pixel to which a zoom leads; the map's own without any.
    double zoom_target();
    // The orientation to which a turn leads; the map's own without any.
    double turn_target();

    // The view to which the animations lead from `view`, rotation aside; null without any.
    std::shared_ptr<const Display_properties> destination_of(const Display_properties& view);

    // The same, but null unless they zoom out, and `view` is part of what shows at the end.
    std::shared_ptr<const Display_properties> wider_destination_of(const Display_properties& view);

    // The view that they will have reached in so many seconds.
    std::shared_ptr<const Display_properties> view_in(double seconds,
                                                      const Display_properties& view);

    // Running or waiting.
    bool is_zooming() const;
    bool is_panning() const;
    bool is_rotating() const;

    // Whether one has started and not finished.
    bool has_pending_animations() const { return manager_.animating(); }

    void animation_step(Animation* animation) override;
    void animation_will_start(Animation* animation) override;
    void animation_did_end(Animation* animation) override;

private:
    void add_(const std::shared_ptr<Animation>& animation, int type, const Properties& properties,
              std::vector<double> screen_anchor = {});
    void add_pan_(Geometry::Point_2D point, int type, const Properties& properties);

    // Calls it with the screen point of each zoom and turn, which may be empty.
    template <class Visit>
    void visit_screen_points_(const Visit& visit);

    void stop_(std::span<const int> types);
    bool has_any_of_(std::span<const int> types) const;

    Animation_manager manager_;
    const std::weak_ptr<Map> map_;
};

} // namespace Vorl_runtimecore::Map_renderer
