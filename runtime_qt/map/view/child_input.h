#pragma once

#include "runtime_qt/map/input/first_refusal.h"

#include <QHash>
#include <QMouseEvent>
#include <QPointer>
#include <QQuickItem>

#include <optional>

namespace VorlRuntimeQt {

class MapQuickItem;

// In the item's pixels.
QMouseEvent localized(const QMouseEvent& event, const QQuickItem& item);

// Whether the item takes over drags that begin on its children, unasked.
bool flicks(const QQuickItem& item);

// What the items that lie in a map leave to it. They keep their presses, clicks and holds, but a
// drag that begins on them is the map's, unless they make use of it themselves. One that begins on
// a button is the map's only once it has left that. So is a double click on a MouseArea that covers
// the map and has no use for it.
class Child_input {
public:
    // For the item that shows the map. Those that lie in it are in its parent.
    explicit Child_input(MapQuickItem& view) : view_(view) {}

    // Of the children of the view's parent, before they get it.
    void note_press(QQuickItem& child, const QEvent& event);
    // Of the window, before it hands the event on.
    void take_drags(const QEvent& event);
    // Whether the map may zoom for a double click that an item is about to get.
    bool is_for_map(const QObject& receiver, const QMouseEvent& double_click) const;

private:
    using Child = QPointer<QQuickItem>;

    void take_mouse_(const QMouseEvent& move);
    void take_fingers_(const QTouchEvent& event);
    // Both are places in the window.
    bool uses_drag_(const QQuickItem* child, const QPointF& from, const QPointF& to) const;

    MapQuickItem& view_;
    std::optional<QMouseEvent> press_; // of the left button on a child, which still has it
    Child pressed_;
    QHash<int, Child> touched_; // by the fingers that the children have
    First_refusal refusal_;     // theirs
};

} // namespace VorlRuntimeQt
