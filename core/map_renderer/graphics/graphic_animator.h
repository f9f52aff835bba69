#pragma once

#include "core/map_renderer/animation/animation_manager.h"
#include "core/map_renderer/animation/paces.h"
#include "core/map_renderer/renderers/graphic_2d.h"

namespace Vorl_runtimecore::Map_renderer {

class Graphics_layer;

// This animator moves, turns, resizes and fades one graphic of a graphics layer. It is pulsed by
// the thread that changes the graphic.
//
// A running animation keeps the animator alive: call `stop_all_animations` when the pulses end.
class Graphic_animator final : public Animation::Animation_callback {
    struct Private_key {};

public:
    using Point_2D = Geometry::Point_2D;
    using Properties = Animation::Animation_properties;
    using Curve = Animation::Curve;

    // `graphic` is the very one that the layer holds.
    static std::shared_ptr<Graphic_animator> create(std::shared_ptr<Graphic> graphic,
                                                    std::shared_ptr<Graphics_layer> layer) {
        return std::make_shared<Graphic_animator>(Private_key{}, std::move(graphic),
                                                  std::move(layer));
    }
    Graphic_animator(Private_key, std::shared_ptr<Graphic> graphic,
                     std::shared_ptr<Graphics_layer> layer)
        : graphic_(std::move(graphic)), layer_(std::move(layer)) {}

    // Offsets are in map units, and angles in degrees clockwise. `rotate_to` takes the short way
    // from the angle that the graphic has when it starts.
    void move(Point_2D offset, const Properties& properties = Paces::gliding);
    void move_to(Point_2D point, const Properties& properties = Paces::gliding);
    void rotate(float angle, const Properties& properties = Paces::quick);
    void rotate_to(float angle, const Properties& properties = Paces::quick);
    void scale(float factor, const Properties& properties = Paces::quick);
    void scale_to(float scale, const Properties& properties = Paces::quick_in_turn);
    void alpha_to(std::uint8_t alpha, const Properties& properties = Paces::quick_in_turn);

    // The same with another duration, in seconds, and another curve.
    void move(Point_2D offset, float duration, Curve curve) {
        move(offset, {0, duration, curve, Paces::gliding.add_mode});
    }
    void move_to(Point_2D point, float duration, Curve curve) {
        move_to(point, {0, duration, curve, Paces::gliding.add_mode});
    }
    void rotate(float angle, float duration, Curve curve) {
        rotate(angle, {0, duration, curve, Paces::quick.add_mode});
    }
    void rotate_to(float angle, float duration, Curve curve) {
        rotate_to(angle, {0, duration, curve, Paces::quick.add_mode});
    }
    void scale(float factor, float duration, Curve curve) {
        scale(factor, {0, duration, curve, Paces::quick.add_mode});
    }
    void scale_to(float scale, float duration, Curve curve) {
        scale_to(scale, {0, duration, curve, Paces::quick_in_turn.add_mode});
    }
    void alpha_to(std::uint8_t alpha, float duration, Curve curve) {
        alpha_to(alpha, {0, duration, curve, Paces::quick_in_turn.add_mode});
    }

    // Hands one step of all that run to the layer, and tells whether there was one. A graphic that
    // has left it ends them. On the way, a step of less than `least_move` map units and a degree
    // waits until it has grown.
    bool pulse(double least_move = 0);

    void stop_move_animations() { stop_({Kind::move_by, Kind::move_to}, Transform_info::move); }
    void stop_rotation_animations() {
        stop_({Kind::rotate_by, Kind::rotate_to}, Transform_info::rotate);
    }
    void stop_scale_animations() {
        stop_({Kind::scale_by, Kind::scale_to}, Transform_info::resize);
    }
    void stop_alpha_animations() { stop_({Kind::alpha_to}, Transform_info::fade); }
    void stop_all_animations();

    // Running or waiting.
    bool is_moving() const { return has_(Kind::move_by) || has_(Kind::move_to); }
    bool is_rotating() const { return has_(Kind::rotate_by) || has_(Kind::rotate_to); }
    bool is_scaling() const { return has_(Kind::scale_by) || has_(Kind::scale_to); }
    bool is_changing_alpha() const { return has_(Kind::alpha_to); }

    void animation_will_start(Animation* animation) override;
    void animation_step(Animation* animation) override;
    void animation_did_end(Animation* animation) override;

private:
    enum class Kind {
        scale_by = 1120,
        scale_to = 1130,
        move_by = 1140,
        move_to = 1150,
        rotate_by = 1160,
        rotate_to = 1170,
        alpha_to = 1180,
    };

    void add_(Kind kind, double value, const Properties& properties);
    void add_(Kind kind, Point_2D value, const Properties& properties);
    void start_(Kind kind, const std::shared_ptr<Animation>& animation,
                const Properties& properties);
    void stop_(std::initializer_list<Kind> kinds, Transform_info::Flag flag);
    bool is_step_over_(double move, double degrees) const;
    bool has_(Kind kind) const { return manager_.has_animations_of_type(int(kind)); }

    Animation_manager manager_;
    const std::shared_ptr<Graphic> graphic_;
    const std::shared_ptr<Graphics_layer> layer_;
    Transform_info step_;  // not yet the layer's
    bool arrives_ = false; // one of the animations, with that step
};

} // namespace Vorl_runtimecore::Map_renderer
