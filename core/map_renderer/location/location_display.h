#pragma once

#include "core/map_renderer/graphics/graphic_animator.h"
#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

class Map;

// The location display shows where the device is: a marker, a circle for the accuracy, and a ring
// that grows and fades with each fix. It can also make the map follow. Nothing shows before the
// first fix.
//
// It is for the thread that pulses the map, which it does not keep alive.
class Location_display {
    struct Private_key {};

public:
    using Marker_ptr = std::shared_ptr<Marker_symbol>;

    struct Location {
        Geometry::Point_2D point() const { return {x, y}; }

        double x = Geometry::quiet_nan;
        double y = Geometry::quiet_nan;
        double accuracy = 0; // a radius in metres; unknown unless positive
        double course = 0;   // degrees clockwise from true north; NaN for that of the fix before
        double speed = 0;    // it is moving if this is positive
    };

    enum class Auto_pan_mode : std::int32_t {
        off = 0,
        recenter = 1,   // whenever the location leaves the wander extent
        navigation = 2, // the course points up, and the location lies low on the screen
        compass = 3,    // the heading points up
    };

    // The display's graphics go into the map's GPS layer. Null for null.
    static std::shared_ptr<Location_display> create(const std::shared_ptr<Map>& map);
    Location_display(Private_key, const std::shared_ptr<Map>& map);
    Location_display(const Location_display&) = delete;
    Location_display& operator=(const Location_display&) = delete;
    ~Location_display();

    // A fix that cannot be projected, or is not finite, is ignored.
    void update_location(const Location& fix);

    // In degrees clockwise from where the compass has north, which counts as true north. 0 at
    // first.
    void update_heading(double degrees);
    float heading() const { return heading_; }

    void pulse();

    // Hides everything; the next fix counts as a first one.
    void stop();

    // That of the fixes; at first the map's. With null they are in map coordinates.
    const Spatial_reference_ptr& locations_spatial_reference() const { return fix_reference_; }
    void set_locations_spatial_reference(Spatial_reference_ptr reference) {
        fix_reference_ = std::move(reference);
    }

    // Both places are in map coordinates: the last fix, and where the marker has got on its way
    // there. In a world that repeats they may lie in any copy.
    const Location& currentLocation() const { return current_; }
    Geometry::Point_2D current_map_location() const;

    // The marker's, which only the layer may change.
    const std::shared_ptr<Graphic_2D>& graphic() const { return marker_.graphic; }

    Auto_pan_mode auto_pan_mode() const { return mode_; }
    void set_auto_pan_mode(Auto_pan_mode mode);

    // The wander extent is the view, shrunk about its centre by this factor, from 0 to 1.
    float wander_extent_factor() const { return wander_extent_factor_; }
    void set_wander_extent_factor(float factor);

    // How far up the view the location lies while navigating, as a part of its height.
    float navigation_point_height_factor() const { return navigation_point_height_factor_; }
    void set_navigation_point_height_factor(float factor);

    std::uint8_t alpha() const { return alpha_; }
    void set_alpha(std::uint8_t alpha);

    bool shows_ping() const { return shows_ping_; }
    bool shows_accuracy() const { return shows_accuracy_; }
    bool shows_location() const { return shows_location_; }
    void set_shows_ping(bool shows);
    void set_shows_accuracy(bool shows);
    void set_shows_location(bool shows);

    // The marker at rest, on the move, and in compass mode once there is a heading; null at first.
    // The setters keep copies, aligned as each needs to be.
    const Marker_ptr& default_symbol() const { return default_symbol_; }
    const Marker_ptr& course_symbol() const { return course_symbol_; }
    const Marker_ptr& heading_symbol() const { return heading_symbol_; }
    void set_default_symbol(const Marker_ptr& symbol);
    void set_course_symbol(const Marker_ptr& symbol);
    void set_heading_symbol(const Marker_ptr& symbol);

    // Of the circle that shows the accuracy, and of the ring that spreads with a fix. They are
    // shared, and must not be changed afterwards.
    std::shared_ptr<Fill_symbol> accuracy_symbol() const;
    Marker_ptr ping_symbol() const;
    void set_accuracy_symbol(const std::shared_ptr<Fill_symbol>& symbol);
    void set_ping_symbol(const Marker_ptr& symbol);

private:
    struct Animated_graphic {
        int id() const { return graphic->id(); }

        std::shared_ptr<Graphic_2D> graphic;
        std::shared_ptr<Graphic_animator> animator;
    };

    Animated_graphic add_graphic_(Symbol_ptr symbol, std::shared_ptr<Geometry::Geometry> geometry);

    // All three, but for an accuracy circle that there is not.
    std::vector<const Animated_graphic*> placed_graphics_() const;

    bool has_location_() const { return !current_.point().is_NAN(); }
    bool shows_course_() const { return course_symbol_ && graphic()->symbol() == course_symbol_; }

    // Of a direction from true north, where the location is: degrees clockwise from the map's grid.
    float on_map_(double degrees) const;

    bool project_location_(Location& location) const;
    void turn_to_heading_();
    void update_symbol_();
    void update_visibility_();
    void update_accuracy_graphic_(const Map& map);
    void update_anchor_(Map& map);
    void start_ping_();
    void jump_();
    void glide_();
    void pan_animated_to_current_location_(const Map& map);
    void recenter_if_wandered_(const Map& map, Geometry::Envelope_2D view);

    const std::weak_ptr<Map> map_;
    const std::shared_ptr<Graphics_layer> layer_;
    Geometry::Point_2D pulsed_anchor_{}; // the map's, with the last pulse
    Timer step_;                         // since the last one
    bool is_fast_ = false;               // on the screen, on the way to the last fix
    Animated_graphic accuracy_;
    Animated_graphic ping_;
    Animated_graphic marker_;

    Marker_ptr default_symbol_;
    Marker_ptr course_symbol_;
    Marker_ptr heading_symbol_;
    Marker_ptr navigation_symbol_; // the course symbol, upright on the screen

    Spatial_reference_ptr fix_reference_;
    Location current_;
    Location last_drawn_;
    float heading_ = 0;
    bool knows_heading_ = false; // a compass has told it

    // The runtime's `PositionDisplay` sets all of these, as apps have them at first.
    Auto_pan_mode mode_ = Auto_pan_mode::off;
    float wander_extent_factor_ = 0.5f;
    float navigation_point_height_factor_ = 0.125f;
    std::uint8_t alpha_ = 255;
    bool shows_ping_ = true;
    bool shows_accuracy_ = true;
    bool shows_location_ = true;
};

} // namespace Vorl_runtimecore::Map_renderer
