#pragma once

#include <QGuiApplication>
#include <QPointF>
#include <QStyleHints>

#include <algorithm>

namespace VorlRuntimeQt {

// Leaves the beginning of a drag or a pinch to the application's pointer handlers. They see each
// event after the map, and take over with the first one that is beyond a click.
class First_refusal {
public:
    // With a press; `is_wanted` if there are such handlers.
    void begin(bool is_wanted) { is_open_ = is_wanted; }

    // Whether the map may move, the pointer being `way` from its press.
    bool is_over(const QPointF& way) {
        if (!is_open_)
            return true;
        is_open_ = std::max(qAbs(way.x()), qAbs(way.y())) <=
                   QGuiApplication::styleHints()->startDragDistance();
        return false;
    }

private:
    bool is_open_ = false;
};

} // namespace VorlRuntimeQt
