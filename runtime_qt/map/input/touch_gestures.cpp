/*
 * Sorts each touch event into the start, the course or the end of a sequence and turns it into
 * mouse signals and map movements. The first finger is offered as a mouse press: if a slot accepts
 * it, the sequence goes on as mouse moves and a release, and the map is left alone. Otherwise
 * updates may pan, zoom and rotate, and the last lift is judged as the end of a hold, a two-finger
 * tap, a double tap or a plain release that may snap or fling. What is known of the fingers lives
 * in sequence_, which begin_ and cancel wipe. Slots may end the sequence while a signal is being
 * sent, so sequence_.active has to be looked at again afterwards.
 */
#include "runtime_qt/map/input/touch_gestures.h"

#include "core/map_renderer/animation/map_animator.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/map/view/map_view.h"

#include <cmath>

namespace VorlRuntimeQt {

namespace {

using Touch_curve = Core_map::Map_animator::Curve;
using Touch_point = QTouchEvent::TouchPoint;

// The reach is a square, not a circle: taps 25 pixels apart on one axis and 30 on the other still
// make a double tap.
constexpr double tap_reach = 30; // pixels on either axis between taps that belong together

// The larger of the distances along the two axes.
double axis_distance(const QPointF& a, const QPointF& b) {
    return std::max(std::abs(a.x() - b.x()), std::abs(a.y() - b.y()));
}

// A lifted finger is still listed in the event that reports its lift, so the list has to be
// filtered before fingers are counted or followed. The order is kept.
QList<Touch_point> active_touch_points(const QList<Touch_point>& fingers) {
    QList<Touch_point> down;
    for (const Touch_point& finger : fingers)
        if (finger.state() != Qt::TouchPointReleased)
            down.append(finger);
    return down;
}

// Whether there are exactly two, each in one of the states.
bool are_two_in(const QList<Touch_point>& fingers, Qt::TouchPointStates states) {
    return fingers.size() == 2 && (states & fingers[0].state()) && (states & fingers[1].state());
}

// Of the first two.
Touch_point midpoint_of(const QList<Touch_point>& fingers) {
    // Id and state keep their defaults, so only the positions of the result mean anything. The
    // list must hold at least two fingers.
    Touch_point middle;
    middle.setPos((fingers[0].pos() + fingers[1].pos()) / 2);
    middle.setScenePos((fingers[0].scenePos() + fingers[1].scenePos()) / 2);
    middle.setScreenPos((fingers[0].screenPos() + fingers[1].screenPos()) / 2);
    return middle;
}

// Not accepted.
QMouseEvent as_mouse_event(QEvent::Type type, const Touch_point& finger,
                           Qt::MouseButton button = Qt::LeftButton) {
    QMouseEvent event(type, finger.pos(), finger.scenePos(), finger.screenPos(), button, button,
                      Qt::NoModifier);
    // Qt creates events as accepted. Ignoring it first is what lets the callers learn from
    // isAccepted() whether a slot has claimed it.
    event.ignore();
    return event;
}

// Tells whether the next event could be the second tap. A real mouse press cannot; a synthesized
// one counts wherever it is, while a touch must begin near the first tap.
bool may_double_tap(const Touch_point& tap, const QEvent& next) {
    if (next.type() == QEvent::MouseButtonPress) // the platform makes one up for a finger
        return static_cast<const QMouseEvent&>(next).source() != Qt::MouseEventNotSynthesized;
    if (next.type() != QEvent::TouchBegin)
        return false;
    const auto& fingers = static_cast<const QTouchEvent&>(next).touchPoints();
    return !fingers.isEmpty() &&
           axis_distance(fingers[0].screenPos(), tap.screenPos()) <= tap_reach;
}

} // namespace

void Touch_gestures::handle(const QTouchEvent& event) {
    const Fingers& fingers = event.touchPoints();
    if (fingers.isEmpty() || event.type() == QEvent::TouchCancel)
        return end_touch_();
    // The first finger may have been somebody else's until the second came.
    const bool is_press = event.touchPointStates() & Qt::TouchPointPressed;
    // The exchange stands first so that it runs whatever the other conditions say: a new touch
    // also clears the flag, and a later update cannot begin a second time because of it.
    const bool goes_on = std::exchange(has_lost_finger_, false) &&
                         event.type() == QEvent::TouchUpdate && !sequence_.active;
    if (event.type() == QEvent::TouchBegin || goes_on || (is_press && !sequence_.active)) {
        begin_(goes_on ? active_touch_points(fingers) : fingers);
        // The remaining fingers have been down for a while, but begin_ has just started the age
        // anew. Without this their lift could pass for a quick tap.
        if (goes_on)
            rule_out_tap();
        return;
    }

    draw_(fingers);
    // Read after draw_, whose slots may have ended the sequence.
    const bool is_ours = sequence_.active && !sequence_.left_to_application;
    if (event.type() == QEvent::TouchUpdate) {
        if (is_ours)
            update_(fingers);
        return;
    }
    if (is_ours)
        finish_(fingers);
    end_touch_();
}

void Touch_gestures::cancel() {
    end_drawing_();
    // The hold is shared with the owner of this object, so it is left alone unless a touch
    // sequence is under way.
    if (sequence_.active)
        hold_.reset();
    sequence_ = {};
}

void Touch_gestures::rule_out_tap() {
    // With an invalid age is_quick_ is false: no two-finger tap is recognized any more, and
    // is_pan_ measures from where the finger came down.
    sequence_.age.invalidate();
    hold_.reset();
}

// Whoever accepts a press gets its moves and its release.
void Touch_gestures::draw_(const Fingers& fingers) {
    if (!sequence_.drawing)
        return;
    // Followed by id, because the place of a finger in the list changes as others come and go.
    const auto finger = std::ranges::find(fingers, sequence_.drawing->id(), &Finger::id);
    if (finger == fingers.end())
        return;
    const bool moved = finger->pos() != sequence_.drawing->pos();
    // Stored after the comparison but before any signal, so that the release goes out from the
    // latest position, even if a slot of the move cancels the sequence.
    sequence_.drawing = *finger;
    if (finger->state() == Qt::TouchPointReleased)
        return end_drawing_();
    if (!moved)
        return;
    QMouseEvent move = as_mouse_event(QEvent::MouseMove, *finger);
    emit map_.mouse_move(move);
}

void Touch_gestures::end_drawing_() {
    // Emptied before the signal, so a slot that calls cancel() does not cause a second release.
    if (const auto finger = std::exchange(sequence_.drawing, std::nullopt)) {
        QMouseEvent release = as_mouse_event(QEvent::MouseButtonRelease, *finger);
        emit map_.mouse_release(release);
    }
}

void Touch_gestures::end_touch_() {
    cancel();
    if (MapView* view = map_.map_view())
        view->ungrab_mouse();
}

void Touch_gestures::begin_(const Fingers& fingers) {
    // The application gets the release of an old press before the new one, and it must be sent
    // before the sequence that remembers the finger is wiped.
    end_drawing_();
    sequence_ = {};
    sequence_.active = true;
    sequence_.age.start();
    map_.stop_glide();
    hold_.reset();

    QMouseEvent press = as_mouse_event(QEvent::MouseButtonPress, fingers[0]);
    emit map_.mouse_press(press);
    if (!sequence_.active) // a slot has ended it
        return;
    sequence_.left_to_application = press.isAccepted();
    if (sequence_.left_to_application) {
        sequence_.drawing = fingers[0];
        return;
    }

    note_pinch_pair_(fingers);
    if (fingers.size() == 1) {
        hold_.begin(fingers[0].pos());
    } else if (are_two_in(fingers, Qt::TouchPointPressed)) {
        // Two fingers that land together are no part of a double tap, so the tap before them is
        // forgotten.
        last_tap_age_.invalidate();
        sequence_.begin_midpoint = midpoint_of(fingers);
    }
}

void Touch_gestures::update_(const Fingers& fingers) {
    const Fingers down = active_touch_points(fingers);
    if (down.isEmpty()) {
        end_hold_(fingers[0]);
        return track_two_finger_tap_(fingers);
    }

    if (down.size() > 1 && !hold_.is_active())
        hold_.reset(); // a finger that rests while another pinches is no hold
    hold_.update(down[0].pos());
    QMouseEvent move = as_mouse_event(QEvent::MouseMove, down[0]);
    // While a hold is active the moves belong to it, and the map neither pans nor pinches. A slot
    // that accepts one ends the hold.
    if (hold_.is_active()) {
        emit map_.mouse_move(move);
        if (move.isAccepted())
            end_hold_(down[0]);
        return;
    }

    note_pinch_pair_(down);
    const bool may_move = is_moving_map() || refusal_.is_over(down);
    if (const auto line = may_move ? pinch_line_(down) : std::nullopt; line && !map_.is_ready()) {
        sequence_.pair->start = *line; // there is nothing yet that could follow the fingers
    } else if (line) {
        pinch_(*line);
        if (map_.settings().isRotationByPinchingEnabled())
            twist_(*line);
    }
    // Zoom and rotation have been applied by now; accepting the move keeps the map from panning
    // only.
    emit map_.mouse_move(move);
    if (!sequence_.active) // a slot has ended it
        return;
    if (!move.isAccepted() && may_move)
        pan_(down, fingers.size());
    track_two_finger_tap_(fingers);
}

void Touch_gestures::finish_(const Fingers& fingers) {
    constexpr double zoom_out_seconds = 0.5;

    const Finger& first = fingers[0];
    // Set before any slot runs, so that is_holding_map() is already false when they ask.
    sequence_.lifted = true;
    if (hold_.is_active())
        return end_hold_(first);
    // Asked before the reset, since both the tap check and release_ need the answer.
    const bool is_long = hold_.is_long();
    hold_.reset();

    if (const auto tap = two_finger_tap_(fingers)) {
        click_.report();
        return zoom_for_tap_(*tap, Qt::RightButton, 0.5, zoom_out_seconds);
    }
    if (fingers.size() == 1 && !is_moving_map() && !is_long) {
        if (is_double_tap_(first.pos()))
            return zoom_for_tap_(first, Qt::LeftButton, 2, map_.settings().animationDuration());
        last_tap_age_.start();
        last_tap_position_ = first.pos();
    }
    release_(first, is_long);
}

void Touch_gestures::end_hold_(const Finger& finger) {
    QMouseEvent release = as_mouse_event(QEvent::MouseButtonRelease, finger);
    if (hold_.is_active())
        emit map_.mouse_release(release);
    // Passed on after the signal, so the event carries whether a slot has accepted it.
    hold_.end(release);
}

// The line starts where the fingers are now: the first may have panned before the second came. When
// one of them is lifted, the other goes on with the next that is down or comes.
void Touch_gestures::note_pinch_pair_(const Fingers& down) {
    const auto is_down = [&](int id) {
        return std::ranges::find(down, id, &Finger::id) != down.end();
    };
    std::optional<Pinch_pair>& pair = sequence_.pair;
    if (pair && is_down(pair->first_id) && is_down(pair->second_id))
        return;
    pair.reset();
    // The pinching flag stays set, so a new pair zooms on without a dead zone, while a twist must
    // pass its own again.
    sequence_.last_scale.reset();
    sequence_.last_angle.reset();
    sequence_.twist_lag = 0;
    if (std::exchange(sequence_.rotating, false)) // the next two may only mean to pinch
        sequence_.panning = true;                 // but what has moved the map is no tap
    if (down.size() > 1)
        pair = {down[0].id(), down[1].id(), {down[0].pos(), down[1].pos()}};
}

std::optional<QLineF> Touch_gestures::pinch_line_(const Fingers& down) const {
    // A start without length would make pinch_ divide by zero, and so would two fingers that now
    // lie on the same point, whose scale is 0.
    if (!sequence_.pair || sequence_.pair->start.isNull())
        return std::nullopt;
    const auto first = std::ranges::find(down, sequence_.pair->first_id, &Finger::id);
    const auto second = std::ranges::find(down, sequence_.pair->second_id, &Finger::id);
    if (first == down.end() || second == down.end() || first->pos() == second->pos())
        return std::nullopt;
    return QLineF(first->pos(), second->pos());
}

void Touch_gestures::pinch_(const QLineF& line) {
    constexpr double dead_zone = 0.05;
    constexpr double least_step = 0.01;

    const double scale = line.length() / sequence_.pair->start.length();
    Core_map::Map& core = *map_.get_core_map();
    // The first look at a pair only takes a reference. At 2 units per pixel and a scale of 1.1 the
    // base is 2.2, and 2.2 / 1.1 gives 2 again, so a pinch that goes on with other fingers does
    // not jump.
    if (!sequence_.last_scale) {
        sequence_.last_scale = scale;
        sequence_.base_units_per_pixel = core.units_per_pixel() * scale;
        return;
    }
    // The last scale changes only when a step is taken, so slow movements add up: from 1, a scale
    // of 1.006 is passed over, but 1.012 zooms.
    const double change = std::abs(scale - *sequence_.last_scale);
    if (sequence_.pinching && change > least_step) {
        // Touch positions are in item pixels, while the core map is given device pixels.
        const QPointF pivot = line.center() * map_.device_pixel_ratio();
        core.set_units_per_pixel(sequence_.base_units_per_pixel / scale, pivot.x(), pivot.y());
        sequence_.last_scale = scale;
        sequence_.velocity = {};
        sequence_.velocity_age.invalidate();
    } else if (!sequence_.pinching && change > dead_zone &&
               map_.settings().zoomByPinchingEnabled()) {
        sequence_.pinching = true;
        core.map_animator()->stop_zoom_animations();
        sequence_.base_units_per_pixel = core.units_per_pixel();
        sequence_.last_scale = scale;
    }
}

void Touch_gestures::twist_(const QLineF& line) {
    constexpr double dead_zone = 18.5; // degrees
    constexpr double least_step = 0.2;

    const double reference = sequence_.last_angle.value_or(sequence_.pair->start.angle());
    // The remainder takes the short way round: from 350 to 10 degrees the difference is -340,
    // which becomes a turn of 20.
    double turn = std::remainder(line.angle() - reference, 360);
    if (std::abs(turn) <= (sequence_.rotating ? least_step : dead_zone))
        return;
    const double step = std::abs(turn);
    if (!std::exchange(sequence_.rotating, true)) {
        map_.get_core_map()->map_animator()->stop_rotation_animations();
        sequence_.twist_lag = std::copysign(dead_zone, turn);
        turn -= sequence_.twist_lag;
    } else { // the map does not jump, but makes up for the dead zone with every step
        // At most the step itself is made up, so the map turns up to twice as fast as the fingers.
        // A first turn of 20 moves it by 1.5 and leaves a lag of 18.5; another 5 moves it by 10
        // and leaves 13.5. When the fingers turn back by 5 instead, the map stands still and the
        // lag shrinks.
        const double made_up = std::clamp(sequence_.twist_lag, -step, step);
        sequence_.twist_lag -= made_up;
        turn += made_up;
    }
    sequence_.last_angle = line.angle();

    const QPointF pivot = line.center() * map_.device_pixel_ratio();
    map_.get_core_map()->set_orientation(map_.rotation() + turn, pivot.x(), pivot.y());
}

bool Touch_gestures::is_pan_(const Fingers& down) const {
    return std::ranges::any_of(down.mid(0, 2), [&](const Finger& finger) {
        // A tap may slip slowly.
        const QPointF from = is_quick_() ? finger.lastPos() : finger.startPos();
        return finger.state() != Qt::TouchPointPressed &&
               axis_distance(finger.pos(), from) >= map_.settings().panTolerance();
    });
}

void Touch_gestures::pan_(const Fingers& down, int finger_count) {
    if (!sequence_.panning) {
        sequence_.panning = is_pan_(down);
        sequence_.velocity_age.start();
        return;
    }
    const QPointF point = down.size() > 1 ? midpoint_of(down).pos() : down[0].pos();

    // A finger that comes or goes moves the point, but must not move the map.
    if (down.size() != sequence_.pan_finger_count || down.size() != finger_count) {
        sequence_.pan_finger_count = down.size();
        sequence_.pan_point = point;
    }
    const QPointF step = point - std::exchange(sequence_.pan_point, point);
    calculate_pan_velocity_(step);
    map_.pan_by(step);
}

void Touch_gestures::calculate_pan_velocity_(const QPointF& step) {
    constexpr int shortest_sample_ms = 5;

    QElapsedTimer& age = sequence_.velocity_age;
    // The minimum also keeps the divisor from being zero. A step of 6 pixels after 12 ms gives 500
    // pixels per second.
    if (age.isValid() && age.elapsed() >= shortest_sample_ms)
        sequence_.velocity = step * 1000 / static_cast<double>(age.restart());
}

bool Touch_gestures::is_quick_() const {
    constexpr int longest_tap_ms = 149;
    return sequence_.age.isValid() && sequence_.age.elapsed() <= longest_tap_ms;
}

void Touch_gestures::track_two_finger_tap_(const Fingers& fingers) {
    if (!is_quick_())
        return;
    // Fingers seldom land or lift together. The midpoint is noted once both are down, and again
    // when one lifts while the other rests, because the final event may list the last finger
    // alone.
    if (!sequence_.begin_midpoint) {
        if (are_two_in(fingers, Qt::TouchPointPressed | Qt::TouchPointStationary))
            sequence_.begin_midpoint = midpoint_of(fingers);
    } else if (are_two_in(fingers, Qt::TouchPointReleased | Qt::TouchPointStationary) &&
               axis_distance(midpoint_of(fingers).pos(), sequence_.begin_midpoint->pos()) <
                   tap_reach) {
        sequence_.lift_midpoint = midpoint_of(fingers);
    }
}

std::optional<Touch_point> Touch_gestures::two_finger_tap_(const Fingers& fingers) const {
    if (!is_quick_() || is_moving_map())
        return std::nullopt;
    // The other finger was lifted earlier, so the midpoint noted then stands for the tap; there is
    // none if the fingers had slipped too far or it took too long.
    if (fingers.size() == 1)
        return sequence_.lift_midpoint;
    if (sequence_.begin_midpoint && are_two_in(fingers, Qt::TouchPointReleased) &&
        axis_distance(midpoint_of(fingers).pos(), sequence_.begin_midpoint->pos()) < tap_reach)
        return sequence_.begin_midpoint;
    return std::nullopt;
}

bool Touch_gestures::is_double_tap_(const QPointF& position) const {
    constexpr int longest_pause_ms = 500;
    return click_.is_waiting() && last_tap_age_.isValid() &&
           last_tap_age_.elapsed() <= longest_pause_ms &&
           axis_distance(position, last_tap_position_) <= tap_reach;
}

void Touch_gestures::zoom_for_tap_(const Finger& finger, Qt::MouseButton button, float factor,
                                   double duration) {
    // A third tap must not pair with the second, so it starts afresh.
    last_tap_age_.invalidate();
    click_.cancel();
    QMouseEvent event = as_mouse_event(QEvent::MouseButtonDblClick, finger, button);
    emit map_.mouse_release(event);
    // Both signals carry the same event, so accepting either of them prevents the zoom.
    emit map_.mouse_double_click(event);
    if (event.isAccepted() || !map_.is_ready())
        return;
    const QPointF pivot = map_.zoom_pivot(finger.pos()) * map_.device_pixel_ratio();
    map_.get_core_map()->map_animator()->zoom(factor, pivot.x(), pivot.y(), duration,
                                              Touch_curve::ease_out_quart);
}

void Touch_gestures::release_(const Finger& finger, bool is_long) {
    constexpr double north_snap_degrees = 12.5;
    constexpr double least_fling_speed = 300; // pixels per second
    constexpr int longest_rest_ms = 100;      // a finger at rest sends no events that would tell
    // How long the map glides on after a fling, and how far: as far as the finger would have come
    // in the second of these times.
    constexpr float fling_seconds = 1;
    constexpr double fling_reach_seconds = 0.25;

    // Judged before the slots run, as their time would count as rest. The speed is compared per
    // axis: 250 on both is no fling, 310 on one is.
    const bool flings = sequence_.velocity_age.isValid() &&
                        sequence_.velocity_age.elapsed() <= longest_rest_ms &&
                        axis_distance(sequence_.velocity, {}) > least_fling_speed;

    QMouseEvent release = as_mouse_event(QEvent::MouseButtonRelease, finger);
    emit map_.mouse_release(release);
    if (!is_long && !is_moving_map())
        click_.hold_back(as_mouse_event(QEvent::MouseButtonRelease, finger),
                         [finger](const QEvent& next) { return may_double_tap(finger, next); });
    if (release.isAccepted() || !map_.is_ready())
        return;

    const Core_map::Map& core = *map_.get_core_map();
    Core_map::Map_animator& animator = *core.map_animator();
    // The map starts with its grid upright, and its arrow turns it to true north.
    const double off_grid = std::remainder(core.orientation(), 360);
    const double off_north = std::remainder(core.orientation() - map_.north_up_rotation(), 360);
    // The nearer of the two uprights wins. At an orientation of 350 with north up at 5, the map is
    // off by -10 from the grid and by -15 from north, so it turns on to 360.
    const double off = std::abs(off_north) < std::abs(off_grid) ? off_north : off_grid;
    if (std::abs(off) > 1e-3 && std::abs(off) < north_snap_degrees)
        animator.rotate_to(float(core.orientation() - off), map_.settings().animationDuration(),
                           Touch_curve::ease_out_quad);
    if (flings) {
        // At 800 pixels per second the map glides 200 item pixels, which are 400 device pixels at
        // a ratio of 2.
        const QPointF reach = sequence_.velocity * fling_reach_seconds * map_.device_pixel_ratio();
        animator.stop_pan_animations();
        animator.pan(reach.x(), reach.y(), fling_seconds, Touch_curve::ease_out_quint);
    }
}

} // namespace VorlRuntimeQt
