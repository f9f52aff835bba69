#pragma once

#include "runtime_qt/map/input/first_refusal.h"
#include "runtime_qt/map/input/pending_click.h"
#include "runtime_qt/map/input/press_and_hold.h"

#include <QElapsedTimer>
#include <QLineF>

namespace VorlRuntimeQt {

// Turns touch sequences into navigation: fingers pan and fling, two pinch and twist, a double tap
// zooms in and a tap with two fingers out. The first finger is also told to the application as if
// it were the mouse. Positions are in item pixels.
class Touch_gestures {
public:
    Touch_gestures(Map_impl& map, Press_and_hold& hold, Pending_click& click,
                   First_refusal& refusal)
        : map_(map), hold_(hold), click_(click), refusal_(refusal) {}

    void handle(const QTouchEvent& event);
    // Ends the sequence, if there is one, without any effect on the map.
    void cancel();

    // The same, when somebody else has taken a finger. With those that are left it begins anew.
    void lose_finger() {
        cancel();
        has_lost_finger_ = true;
    }

    // What has begun is a drag or a pinch, however quick it is.
    void rule_out_tap();

    bool is_active() const { return sequence_.active; }
    bool is_moving_map() const {
        return sequence_.panning || sequence_.pinching || sequence_.rotating;
    }

    bool is_holding_map() const { return is_moving_map() && !sequence_.lifted; }

private:
    using Finger = QTouchEvent::TouchPoint;
    using Fingers = QList<Finger>;

    // The first two fingers that were down together; later ones never take their place.
    struct Pinch_pair {
        int first_id;
        int second_id;
        QLineF start;
    };

    // What is known of the touches from the first finger down to the last one up.
    struct Sequence {
        bool active = false;
        std::optional<Finger> drawing; // the first one, while its press is the application's
        bool left_to_application = false;
        bool lifted = false; // the last finger
        QElapsedTimer age;

        bool panning = false;
        int pan_finger_count = 0;
        QPointF pan_point;
        QPointF velocity;           // per second
        QElapsedTimer velocity_age; // invalid once a pinch has ruled out a fling

        std::optional<Pinch_pair> pair;
        bool pinching = false;
        double base_units_per_pixel = 0;
        std::optional<double> last_scale;
        bool rotating = false;
        std::optional<double> last_angle;
        double twist_lag = 0; // degrees that the map is behind the fingers

        // Between two fingers: as they came down, and as the first was lifted.
        std::optional<Finger> begin_midpoint;
        std::optional<Finger> lift_midpoint;
    };

    void begin_(const Fingers& fingers);
    void update_(const Fingers& fingers);
    void finish_(const Fingers& fingers);
    void draw_(const Fingers& fingers);
    void end_drawing_();
    void end_touch_();

    void end_hold_(const Finger& finger);
    void note_pinch_pair_(const Fingers& down);
    std::optional<QLineF> pinch_line_(const Fingers& down) const;
    void pinch_(const QLineF& line);
    void twist_(const QLineF& line);
    bool is_pan_(const Fingers& down) const;
    void pan_(const Fingers& down, int finger_count);
    void calculate_pan_velocity_(const QPointF& step);

    bool is_quick_() const;
    void track_two_finger_tap_(const Fingers& fingers);
    std::optional<Finger> two_finger_tap_(const Fingers& fingers) const;
    bool is_double_tap_(const QPointF& position) const;
    void zoom_for_tap_(const Finger& finger, Qt::MouseButton button, float factor, double duration);
    void release_(const Finger& finger, bool is_long);

    Map_impl& map_;
    Press_and_hold& hold_;
    Pending_click& click_;
    First_refusal& refusal_;

    Sequence sequence_;
    bool has_lost_finger_ = false; // since one came down
    QElapsedTimer last_tap_age_;
    QPointF last_tap_position_;
};

} // namespace VorlRuntimeQt
