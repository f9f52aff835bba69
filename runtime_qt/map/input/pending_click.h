#pragma once

#include <QMouseEvent>
#include <QTimer>

#include <optional>

namespace VorlRuntimeQt {

class Map_impl;

// A click or tap that is reported after the double-click interval, unless it turns out to be the
// first half of a double one.
class Pending_click {
public:
    explicit Pending_click(Map_impl& map);

    // Takes the place of one that waits, and of its time.
    void hold_back(const QMouseEvent& release);
    void cancel() { timer_.stop(); }

private:
    void on_double_click_timer();

    Map_impl& map_;
    QTimer timer_;
    std::optional<QMouseEvent> release_;
};

} // namespace VorlRuntimeQt
