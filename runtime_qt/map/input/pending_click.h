#pragma once

#include "runtime_qt/geometry/point.h"

#include <QMouseEvent>
#include <QTimer>

#include <functional>
#include <optional>

namespace VorlRuntimeQt {

class Map_impl;

// A click or tap that is reported after the double-click interval, unless it turns out to be the
// first half of a double one. Whoever meanwhile presses a key, or a button beside the map, means
// what the click does: it is then reported at once, before that.
class Pending_click : public QObject {
public:
    // `is_map_pressed` says whether the next release belongs to the map.
    Pending_click(Map_impl& map, std::function<bool()> is_map_pressed);

    // Takes the place of one that waits, and of its time.
    void hold_back(const QMouseEvent& release);
    void cancel();

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void report_();

    Map_impl& map_;
    std::function<bool()> is_map_pressed_;
    QTimer timer_;
    std::optional<QMouseEvent> release_;
    Point place_; // on the map, which may move on
};

} // namespace VorlRuntimeQt
