/*
 * Animates the position, angle, scale and alpha of one graphic and merges what the animations
 * yield into single steps for its layer. Each request becomes an animation tagged with its kind,
 * and its start value is set only when it starts, so a relative request builds on what came before
 * it. The callbacks write absolute values and flags to `step_`, which `pulse` then hands on, holds
 * back or drops. Stopping a kind also clears its part of `step_`.
 */
#include "core/map_renderer/graphics/graphic_animator.h"

#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

void Graphic_animator::move(Point_2D offset, const Properties& properties) {
    add_(Kind::move_by, offset, properties);
}

void Graphic_animator::move_to(Point_2D point, const Properties& properties) {
    add_(Kind::move_to, point, properties);
}

void Graphic_animator::rotate(float angle, const Properties& properties) {
    add_(Kind::rotate_by, angle, properties);
}

void Graphic_animator::rotate_to(float angle, const Properties& properties) {
    add_(Kind::rotate_to, angle, properties);
}

void Graphic_animator::scale(float factor, const Properties& properties) {
    add_(Kind::scale_by, factor, properties);
}

void Graphic_animator::scale_to(float scale, const Properties& properties) {
    add_(Kind::scale_to, scale, properties);
}

void Graphic_animator::alpha_to(std::uint8_t alpha, const Properties& properties) {
    add_(Kind::alpha_to, alpha, properties);
}

void Graphic_animator::add_(Kind kind, double value, const Properties& properties) {
    const auto animation = std::make_shared<Basic_animation>();
    // The relative kinds read `change` at the start and overwrite `to`, while scale_to and
    // alpha_to use `to` as set here.
    animation->to = animation->change = value;
    start_(kind, animation, properties);
}

void Graphic_animator::add_(Kind kind, Point_2D value, const Properties& properties) {
    const auto animation = std::make_shared<Point_animation>();
    animation->to = value;
    start_(kind, animation, properties);
}

void Graphic_animator::start_(Kind kind, const std::shared_ptr<Animation>& animation,
                              const Properties& properties) {
    animation->set_type(int(kind));
    // The animator must be owned by a shared_ptr, as `create` makes it, or shared_from_this
    // throws.
    animation->set_callback(shared_from_this());
    animation->set_properties(properties);
    manager_.add_animation(animation);
}

void Graphic_animator::stop_(std::initializer_list<Kind> kinds, Transform_info::Flag flag) {
    for (const Kind kind : kinds)
        manager_.stop_animations_of_type(int(kind));
    // A step still held back would otherwise go out with a later pulse and change the graphic
    // after the stop.
    step_.flags &= ~flag;
}

void Graphic_animator::stop_all_animations() {
    manager_.stop_all_animations();
    step_ = {};
}

// The last step may not have reached the graphic yet, so `step_` counts.
void Graphic_animator::animation_will_start(Animation* animation) {
    const auto kind = Kind(animation->type());
    const auto has = [this](Transform_info::Flag flag) { return (step_.flags & flag) != 0; };
    if (auto* path = dynamic_cast<Point_animation*>(animation)) {
        Geometry::Envelope_2D box;
        if (!is_null_or_empty(graphic_->geometry()))
            graphic_->geometry()->query_loose_envelope(box);
        // Positions are centres of the envelope. When it is empty the start falls on `to`, so a
        // move_to has no way to go.
        path->from = has(Transform_info::move) ? step_.target
                     : box.is_empty()          ? path->to
                                               : box.get_center();
        // For move_by, `to` holds the offset until here: from (10, 0), an offset of (5, 0) ends at
        // (15, 0).
        if (kind == Kind::move_by)
            path->to = path->from + path->to;
        return;
    }

    auto& value = dynamic_cast<Basic_animation&>(*animation);
    if (kind == Kind::alpha_to) {
        value.from = has(Transform_info::fade) ? step_.alpha : graphic_->alpha();
    } else if (kind == Kind::scale_by || kind == Kind::scale_to) {
        value.from = has(Transform_info::resize) ? step_.scale : graphic_->scale_factor();
        // With 1.5 waiting in `step_` and 1 in the graphic, a factor of 2 leads to 3, not 2.
        if (kind == Kind::scale_by)
            value.to = value.from * value.change;
    } else {
        value.from = has(Transform_info::rotate) ? step_.angle : graphic_->orientation_angle();
        // rotate_by keeps its whole turn, so 720 spins twice, while rotate_to from 350 to 10 turns
        // by 20 and not by 340.
        value.to = kind == Kind::rotate_by ? value.from + value.change
                                           : nearest_turn(value.from, value.to);
    }
}

void Graphic_animator::animation_step(Animation* animation) {
    const auto kind = Kind(animation->type());
    if (const auto* path = dynamic_cast<const Point_animation*>(animation)) {
        step_.target = path->current;
        step_.flags |= Transform_info::move;
        return;
    }

    const auto& value = dynamic_cast<const Basic_animation&>(*animation);
    const double current = value.current;
    if (kind == Kind::alpha_to) {
        // Converting a double outside the range of the type is undefined, so a value such as 260
        // is first cut to 255. Fractions are dropped.
        step_.alpha = std::uint8_t(std::clamp(current, 0.0, 255.0));
        step_.flags |= Transform_info::fade;
    } else if (kind == Kind::scale_by || kind == Kind::scale_to) {
        step_.scale = float(current);
        step_.flags |= Transform_info::resize;
    } else {
        step_.angle = float(current);
        step_.flags |= Transform_info::rotate;
    }
}

void Graphic_animator::animation_did_end(Animation* animation) {
    // Several animations may end before `pulse` reads this, so one that ran to its end is not
    // masked by a cancelled one.
    arrives_ |= !animation->is_cancelled();
}

// Compares `step_` with the graphic as it is now. Scale and alpha have no threshold, so a change
// in either lets the whole step through. Angles are compared within half a turn, because rotate_by
// can take 350 to 370, which looks the same as 10.
bool Graphic_animator::is_step_over_(double move, double degrees) const {
    const auto has = [this](Transform_info::Flag flag) { return (step_.flags & flag) != 0; };
    return (has(Transform_info::resize) && step_.scale != graphic_->scale_factor()) ||
           (has(Transform_info::fade) && step_.alpha != graphic_->alpha()) ||
           (has(Transform_info::rotate) &&
            std::abs(within_half_turn(step_.angle - graphic_->orientation_angle())) > degrees) ||
           (has(Transform_info::move) && !is_null_or_empty(graphic_->geometry()) &&
            (step_.target - graphic_->geometry()->get_envelope_2D().get_center()).length() > move);
}

bool Graphic_animator::pulse(double least_move) {
    const auto self = shared_from_this(); // the last animation may be all that holds it
    manager_.pulse();
    const bool arrives = std::exchange(arrives_, false);
    // The held step stays in `step_`. Its values are absolute, so the next one replaces it and
    // nothing adds up: with a `least_move` of 5, a target 3 units away waits and one 6 away goes.
    // An arrival skips the wait, or the graphic could stop short of its end.
    if (least_move > 0 && !arrives && !is_step_over_(least_move, 1))
        return false;
    const bool is_seen = is_step_over_(0, 0.01);
    // Emptied even when the step is too small to see, so later starts read the graphic itself.
    const Transform_info step = std::exchange(step_, {});
    if (!is_seen)
        return false;
    if (layer_->has_graphic(graphic_->id()))
        layer_->transform_graphic(graphic_->id(), step);
    else
        stop_all_animations();
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
