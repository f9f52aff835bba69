#pragma once

#include "core/geometry/model/point_2d.h"
#include "core/map_renderer/animation/timer.h"

#include <memory>
#include <optional>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// A value that moves along an easing curve for a time. What it means is the business of its
// callback. It is set up, given to an Animation_manager, and from then on touched only by that and
// by the callback.
class Animation {
public:
    enum class Curve : std::int32_t {
        linear_tween,
        ease_in_quad,
        ease_out_quad,
        ease_in_out_quad,
        ease_in_cubic,
        ease_out_cubic,
        ease_in_out_cubic,
        ease_in_quart,
        ease_out_quart,
        ease_in_out_quart,
        ease_in_quint,
        ease_out_quint,
        ease_in_out_quint,
        ease_in_sine,
        ease_out_sine,
        ease_in_out_sine,
        ease_in_expo,
        ease_out_expo,
        ease_in_out_expo,
        ease_in_circ,
        ease_out_circ,
        ease_in_out_circ,
    };

    // What becomes of the animations of the same type that are there already.
    enum class Add_mode : std::int32_t {
        queue,           // they run first
        replace,         // they are stopped
        take_over,       // the one before is cancelled as soon as this one is next
        replace_pending, // the running one runs first, the others are dropped
        morph,           // the running one heads for this one's target instead
    };

    struct Animation_properties {
        float delay = 0; // in seconds, like the duration
        float duration = 0.25f;
        Curve curve = Curve::ease_out_quad;
        Add_mode add_mode = Add_mode::queue;
    };

    // Called under the manager's lock, so it must not call the manager.
    class Animation_callback : public std::enable_shared_from_this<Animation_callback> {
    public:
        virtual ~Animation_callback() = default;

        // With every pulse, the last included, which lands exactly on the target.
        virtual void animation_step(Animation* animation) = 0;

        // After the delay; the time to set start and target.
        virtual void animation_will_start(Animation* animation) = 0;

        // Once for each that has started, cancelled or not.
        virtual void animation_did_end(Animation* animation) = 0;
    };

    virtual ~Animation() = default;

    virtual void set_duration(float seconds) { properties_.duration = seconds; }
    virtual void set_delay(float seconds) { properties_.delay = seconds; }
    virtual void set_curve(Curve curve) { properties_.curve = curve; }
    virtual void set_add_mode(Add_mode mode) { properties_.add_mode = mode; }
    void set_properties(const Animation_properties& properties) { properties_ = properties; }
    const Animation_properties& properties() const { return properties_; }

    // Animations of different types run side by side.
    int type() const { return type_; }
    void set_type(int type) { type_ = type; }

    // May be null.
    void set_callback(std::shared_ptr<Animation_callback> callback) {
        callback_ = std::move(callback);
    }

    bool is_started() const { return started_; }
    bool is_finished() const { return finished_; }
    bool is_cancelled() const { return cancelled_; }

    // What its curve makes, so many seconds from now, of a movement from one value to another.
    double value_in(double seconds, double from, double to) const {
        return value_at_((started_ ? start_timer_.elapsed() : 0) + seconds, from, to);
    }

    // The one that this took over from, or null.
    const std::shared_ptr<Animation>& previous_animation() const { return previous_animation_; }

    // Whatever else the callback needs.
    std::vector<double> parameters;

protected:
    // Heads for the target of `next`, which is of the same class, from the current value.
    virtual void morph_values_to_next_animation_(const std::shared_ptr<Animation>& next) = 0;

    // `elapsed` is in seconds.
    virtual void process_step_(double elapsed) = 0;

    double value_at_(double elapsed, double from, double to) const;

private:
    friend class Animation_manager;

    bool is_running_() const { return started_ && !finished_; }
    bool is_over_at_(double elapsed) const;
    bool is_delayed_();
    void pulse_();
    void finish_(bool cancelled);
    void morph_to_(const std::shared_ptr<Animation>& next);

    Animation_properties properties_;
    int type_ = 0;
    Timer start_timer_;
    std::optional<Timer> delay_timer_;
    bool started_ = false;
    bool finished_ = false;
    bool cancelled_ = false;
    std::shared_ptr<Animation_callback> callback_;
    std::shared_ptr<Animation> previous_animation_;
};

class Basic_animation : public Animation {
public:
    double from = Geometry::quiet_nan;
    double to = Geometry::quiet_nan;
    double current = Geometry::quiet_nan;
    double previous = Geometry::quiet_nan; // of the step before

    // A relative amount, from which the callback finds the target at the start.
    double change = Geometry::quiet_nan;

protected:
    void morph_values_to_next_animation_(const std::shared_ptr<Animation>& next) override;
    void process_step_(double elapsed) override;
};

class Point_animation : public Animation {
public:
    Geometry::Point_2D from{Geometry::quiet_nan, Geometry::quiet_nan};
    Geometry::Point_2D to = from;
    Geometry::Point_2D current = from;
    Geometry::Point_2D previous = from; // of the step before

protected:
    void morph_values_to_next_animation_(const std::shared_ptr<Animation>& next) override;
    void process_step_(double elapsed) override;
};

} // namespace Vorl_runtimecore::Map_renderer
