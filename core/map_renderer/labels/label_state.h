#pragma once

#include "core/geometry/model/point_2d.h"

#include <cstdint>
#include <optional>

namespace Vorl_runtimecore::Map_renderer {

// A value on its way from `start` to `start + change`, and the milliseconds since it set out.
template <class Value>
struct Label_transition {
    Value start;
    Value change;
    double time;
};

// This is what the label layer knows of a label besides its graphic: whether it is meant to show,
// and how far its fade, its move and its turn have come. Times are in milliseconds.
class Label_state {
public:
    static constexpr double frame_time = 20;

    // A label starts invisible, and on its way in.
    Label_state(double opacity, std::uint8_t fade_frames)
        : opacity_(opacity), fade_time_(fade_frames * frame_time) {}

    // Whether it shows or is fading in.
    bool is_shown() const { return shown_; }

    // A fade starts from where the last one has got to. Once the label is leaving, this does
    // nothing.
    void set_shown(bool shown, std::uint8_t fade_frames);

    // Ends a fade out if the map has zoomed out so far that what fades would lie in a heap.
    void follow_zoom(double scale) {
        constexpr double far = 1.3;
        if (!shown_ && min_scale > 0 && scale > far * min_scale)
            presence_ = 0;
    }

    // Fades it out for good.
    void leave(std::uint8_t fade_frames);
    bool is_gone() const { return leaving_ && presence_ == 0; }

    void set_opacity(double opacity) { opacity_ = opacity; }
    std::uint8_t alpha() const;

    // Offsets are in points and angles in degrees. A turn takes the shorter way; half a turn goes
    // the way that the text's direction on the screen decides.
    void start_move(Geometry::Point_2D from, Geometry::Point_2D to);
    void start_turn(double from, double to, double map_orientation);
    void stop_move() { move_.reset(); }
    void stop_turn() { turn_.reset(); }

    struct Step {
        std::optional<Geometry::Point_2D> offset;
        std::optional<double> angle;
    };

    // Advances all three, and returns the values of those two that are under way.
    Step step(double time, std::uint8_t move_frames, std::uint8_t rotate_frames);
    bool is_animating() const { return presence_ != double(shown_) || move_ || turn_; }

    // A limit that is not positive is none.
    bool is_in_scale_range(double scale) const {
        return (min_scale <= 0 || scale <= min_scale) && (max_scale <= 0 || scale >= max_scale);
    }

    double min_scale = 0;
    double max_scale = 0;
    bool hidden_on_request = false; // so no scale brings it back

private:
    double opacity_;
    double fade_time_;
    double presence_ = 0; // from 0 to 1
    bool shown_ = true;
    bool leaving_ = false;
    std::optional<Label_transition<Geometry::Point_2D>> move_;
    std::optional<Label_transition<double>> turn_;
};

} // namespace Vorl_runtimecore::Map_renderer
