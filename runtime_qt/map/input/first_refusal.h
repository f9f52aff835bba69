#pragma once

#include <QGuiApplication>
#include <QPointF>
#include <QStyleHints>
#include <QTouchEvent>

#include <algorithm>

namespace VorlRuntimeQt {

// Leaves the beginning of a drag or a pinch to others: the application's pointer handlers, which
// see each event after the map, and the items that lie in it. They take over with the first event
// that is beyond a click, and the map with the next one.
class First_refusal {
public:
    // With a press; `is_wanted` if there are others.
    void begin(bool is_wanted) { is_open_ = is_wanted; }

    // Whether the map may have the drag, the pointer being `way` from its press.
    bool is_over(const QPointF& way) {
        if (!is_open_)
            return true;
        is_open_ = std::max(qAbs(way.x()), qAbs(way.y())) <=
                   QGuiApplication::styleHints()->startDragDistance();
        return false;
    }

    // The same for the finger that has moved farthest.
    bool is_over(const QList<QTouchEvent::TouchPoint>& fingers) {
        QPointF farthest;
        for (const QTouchEvent::TouchPoint& finger : fingers) {
            const QPointF way = finger.pos() - finger.startPos();
            if (way.manhattanLength() > farthest.manhattanLength())
                farthest = way;
        }
        return is_over(farthest);
    }

private:
    bool is_open_ = false;
};

} // namespace VorlRuntimeQt
