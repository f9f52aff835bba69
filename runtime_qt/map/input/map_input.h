#pragma once

#include "runtime_qt/map/input/touch_gestures.h"

namespace VorlRuntimeQt {

// Turns a view's events into navigation. The application sees each event first, through a signal of
// the map, and keeps the map from acting on it by accepting it; so does a view that says `taken`.
//
// Mouse and wheel events are dropped while a finger is down: the platform makes them up.
class Map_input {
public:
    explicit Map_input(Map_impl& map);

    void mouse_press_event(QMouseEvent event, bool taken);
    void mouse_move_event(QMouseEvent event, bool taken);
    void mouse_release_event(QMouseEvent event, bool taken);
    void mouse_double_click_event(QMouseEvent event, bool taken);
    void wheel_event(QWheelEvent event, bool taken);
    // These two say whether the application or the map has used the key.
    bool key_press_event(QKeyEvent event, bool taken);
    bool key_release_event(QKeyEvent event, bool taken);
    void touch_event(QTouchEvent& event, bool taken);

    bool is_touched() const { return touch_.is_active(); }
    // For fingers that have moved before the view was given them.
    void rule_out_tap() { touch_.rule_out_tap(); }

    // Before a press, or a finger's, that pointer handlers may make a drag or a pinch of.
    void offer_drag(bool is_wanted) { refusal_.begin(is_wanted); }

    // For a view that loses the pointer and will see no release. The application is told of one.
    void lose_mouse();
    void lose_touch();
    void cancel_gestures();

    // Whether the mouse has moved the map and still holds it.
    bool is_dragging() const { return dragging_; }
    bool is_interacting() const { return dragging_ || touch_.is_moving_map(); }
    // The same, but for whoever is told that the map is let go.
    bool is_holding_map() const {
        return (dragging_ && last_pan_point_) || touch_.is_holding_map();
    }

private:
    template <class Event>
    bool offer_(void (Map_impl::*signal)(Event&), Event& event, bool taken);

    void cancel_mouse_();
    void end_drag_();
    void follow_presses_();
    void end_presses_();
    bool is_within_tolerance_(const QPoint& offset) const;
    bool is_click_(const QMouseEvent& release) const;
    void rebuild_bottom_group_();

    Map_impl& map_;
    Press_and_hold hold_;
    Pending_click click_;
    First_refusal refusal_;
    Touch_gestures touch_;

    std::optional<QMouseEvent> press_;     // of any button, until it is released
    std::optional<QPoint> last_pan_point_; // while the left one is down
    bool dragging_ = false;

    // What the application has been told of the mouse, and of the finger that stands for it.
    Qt::MouseButtons told_buttons_;
    QPointF told_position_;
};

} // namespace VorlRuntimeQt
