#pragma once

#include "runtime_qt/geometry/point.h"

#include <QMouseEvent>
#include <QTimer>

#include <functional>
#include <optional>

namespace VorlRuntimeQt {

class Map_impl;

// A click or tap that is reported after the double-click interval, unless it turns out to be the
// first half of a double one. Whoever meanwhile presses a key, or at another place, means what the
// click does: it is then reported at once, before that.
class Pending_click : public QObject {
public:
    // `is_map_pressed` says whether the next release belongs to the map.
    Pending_click(Map_impl& map, std::function<bool()> is_map_pressed);

    // `may_double` says whether a press, of a button or a finger, may begin the second half.
    void hold_back(const QMouseEvent& release, std::function<bool(const QEvent&)> may_double);
    bool is_waiting() const { return release_.has_value(); }
    // At once, if it waits.
    void report();
    void cancel();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void wait_();
    void on_timeout_();

    Map_impl& map_;
    std::function<bool()> is_map_pressed_;
    std::function<bool(const QEvent&)> may_double_;
    QTimer timer_;
    bool is_late_ = false;               // only input that has come already can double it
    std::optional<QMouseEvent> release_; // while it waits
    Point place_;                        // on the map, which may move on
};

} // namespace VorlRuntimeQt
