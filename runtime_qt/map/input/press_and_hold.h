#pragma once

#include <QMouseEvent>
#include <QTimer>

#include <optional>

namespace VorlRuntimeQt {

class Map_impl;

// A long press: a button or a finger that rests on the map, and the magnifier that then follows it.
// Positions are in item pixels.
class Press_and_hold {
public:
    explicit Press_and_hold(Map_impl& map);

    // Whether it has rested long enough, and the application has left the hold to the map.
    bool is_active() const { return active_; }
    // Whether it has rested long enough, whoever acts on it: then its end is no click.
    bool is_long() const { return long_; }

    void begin(const QPointF& position);
    // Moves the magnifier, or gives up a hold that is not active yet if the pointer has strayed.
    void update(const QPointF& position);
    // With the magnifier switched on, an active hold ends in a click where it was let go.
    void end(QMouseEvent& release);
    void reset();

private:
    void on_press_and_hold_timer();
    void display_magnifier_();
    void pan_at_edge_();

    Map_impl& map_;
    QTimer timer_;
    std::optional<QPointF> anchor_;
    bool active_ = false;
    bool long_ = false;
    float magnifier_half_width_ = 0;
};

} // namespace VorlRuntimeQt
