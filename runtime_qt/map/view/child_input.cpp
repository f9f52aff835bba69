/*
 * Hands a drag to the map when the QML item it began on has no use for it. note_press() remembers
 * which item a button or finger came down on, and take_drags() sees the events that follow; once
 * the way is long enough for refusal_, uses_drag_() asks the item and its ancestors up to the map.
 * If none wants the drag, the view grabs the pointer and may get a press made from the starting
 * place, so the map follows from there. is_for_map() decides separately about double clicks.
 */
#include "runtime_qt/map/view/child_input.h"

#include "runtime_qt/map/input/map_input.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/map/view/map_quick_item.h"

#include <QMetaMethod>
#include <QPointer>
#include <QQuickWindow>

#include <algorithm>

namespace VorlRuntimeQt {

namespace {

using Finger = QTouchEvent::TouchPoint;

bool keeps_grab(const QQuickItem& item) {
    return item.keepMouseGrab() || item.keepTouchGrab();
}

// Before it has begun to, too: a MouseArea may be bound to one axis.
bool drags_target(const QQuickItem& item) {
    if (!item.inherits("QQuickMouseArea"))
        return false;
    const auto* const drag = item.property("drag").value<QObject*>();
    return drag && drag->property("target").value<QObject*>();
}

// A DragHandler or a PinchHandler, on the item itself.
bool has_active_handler(const QQuickItem& item) {
    // Looks at direct children only; handlers of the ancestors count when the walk in uses_drag_()
    // reaches those items.
    return std::ranges::any_of(item.children(), [](const QObject* child) {
        return child->inherits("QQuickMultiPointHandler") && child->property("active").toBool();
    });
}

// A finger may slide on a button, most of all one in a glove, and still means to press it.
bool is_pressed(const QQuickItem* item, const QPointF& place) {
    return item && item->inherits("QQuickAbstractButton") &&
           item->contains(item->mapFromScene(place));
}

// The place on a PathView's path that is nearest to a place in the window.
QPointF nearest_on_path(const QQuickItem& view, const QPointF& place) {
    constexpr int pieces = 100;
    QObject* const path = view.property("path").value<QObject*>();
    const auto corner = [path](int number) {
        QPointF point;
        QMetaObject::invokeMethod(path, "pointAtPercent", Q_RETURN_ARG(QPointF, point),
                                  Q_ARG(qreal, qreal(number) / pieces));
        return point;
    };
    const auto squared = [](const QPointF& way) { return QPointF::dotProduct(way, way); };
    const QPointF wanted = view.mapFromScene(place);
    QPointF from = corner(0);
    QPointF nearest = from;
    for (int number = 1; number <= pieces; ++number) {
        const QPointF to = corner(number);
        // How far along this piece the foot lies: for a piece from (0, 0) to (10, 0), the place
        // (4, 3) gives 40 / 100 = 0.4 and the foot (4, 0). A piece without length gives 0 / 0,
        // which is not above 0, so the foot stays at `from`.
        const qreal share = QPointF::dotProduct(wanted - from, to - from) / squared(to - from);
        const QPointF foot = share > 0 ? from + std::min(share, 1.0) * (to - from) : from;
        if (squared(foot - wanted) < squared(nearest - wanted))
            nearest = foot;
        from = to;
    }
    return nearest;
}

// Whether it can move its content the way that a pointer has come, unless that leads clearly
// across.
bool flicks_along(const QQuickItem& item, const QPointF& from, const QPointF& to) {
    constexpr int horizontal = 1, vertical = 2; // neither where the content's size decides
    if (!flicks(item))
        return false;
    const QPointF way = to - from;
    if (item.inherits("QQuickPathView")) {
        const QPointF along = nearest_on_path(item, to) - nearest_on_path(item, from);
        // What the path cannot follow may be at most twice what it can. On a level path the way
        // (10, 20) passes with 20 <= 20, and (10, 30) fails with 30 > 20.
        return (way - along).manhattanLength() <= 2 * along.manhattanLength();
    }
    if (!item.inherits("QQuickFlickable"))
        return true;
    const int directions = item.property("flickableDirection").toInt();
    const bool is_free = !(directions & (horizontal | vertical));
    const auto flicks_on = [&](int direction, const char* content, qreal size) {
        return (directions & direction) || (is_free && item.property(content).toReal() > size);
    };
    // An axis counts while the way across it is at most twice as long: (30, 50) suits both, (10,
    // 30) only the vertical one.
    return (qAbs(way.y()) <= 2 * qAbs(way.x()) &&
            flicks_on(horizontal, "contentWidth", item.width())) ||
           (qAbs(way.x()) <= 2 * qAbs(way.y()) &&
            flicks_on(vertical, "contentHeight", item.height()));
}

bool has_map(const QQuickItem& item) {
    return item.findChild<MapQuickItem*>(QString(), Qt::FindDirectChildrenOnly);
}

bool is_connected(const QObject& object, const char* signal) {
    // isSignalConnected() is protected in QObject. The using declaration opens it, and the pointer
    // taken through Access is still one to a member of QObject, so it works on any object without
    // a cast.
    struct Access : QObject {
        using QObject::isSignalConnected;
    };
    const QMetaObject& type = *object.metaObject();
    return (object.*&Access::isSignalConnected)(type.method(type.indexOfSignal(signal)));
}

// As they came down.
QList<Finger> begun(QList<Finger> fingers, const QQuickItem& view) {
    for (Finger& finger : fingers) {
        const QPointF place = finger.startPos(); // the window's events have no other scene position
        // The present, last and start places become the same, so the begin shows no movement.
        finger.setState(Qt::TouchPointPressed);
        finger.setScreenPos(finger.startScreenPos());
        finger.setLastScreenPos(finger.startScreenPos());
        finger.setScenePos(place);
        finger.setStartScenePos(place);
        finger.setLastScenePos(place);
        finger.setPos(view.mapFromScene(place));
        finger.setStartPos(finger.pos());
        finger.setLastPos(finger.pos());
    }
    return fingers;
}

} // namespace

QMouseEvent localized(const QMouseEvent& event, const QQuickItem& item) {
    return QMouseEvent(event.type(), item.mapFromScene(event.windowPos()), event.windowPos(),
                       event.screenPos(), event.button(), event.buttons(), event.modifiers());
}

// What the view is offered, no child has taken.
void Child_input::note_press(QQuickItem& child, const QEvent& event) {
    const bool is_view = &child == &view_;
    if (event.type() == QEvent::TouchBegin || event.type() == QEvent::TouchUpdate) {
        for (const Finger& finger : static_cast<const QTouchEvent&>(event).touchPoints()) {
            if (finger.state() != Qt::TouchPointPressed)
                continue;
            // Finger ids are used again, so an old entry must go even if the view has the finger
            // now.
            touched_.remove(finger.id());
            if (!is_view)
                touched_.insert(finger.id(), &child);
            refusal_.begin(true);
        }
    } else if (event.type() == QEvent::MouseButtonPress) {
        const auto& press = static_cast<const QMouseEvent&>(event);
        // Mouse events that Qt makes from touches are left out, as the fingers are followed in
        // touched_.
        if (press.button() != Qt::LeftButton || press.source() == Qt::MouseEventSynthesizedByQt)
            return;
        press_.reset();
        if (!is_view)
            press_ = press;
        pressed_ = &child;
        refusal_.begin(true);
    }
}

void Child_input::take_drags(const QEvent& event) {
    switch (event.type()) {
    case QEvent::MouseMove:
        if (press_)
            take_mouse_(static_cast<const QMouseEvent&>(event));
        break;
    case QEvent::MouseButtonRelease:
        if (static_cast<const QMouseEvent&>(event).button() == Qt::LeftButton)
            press_.reset();
        break;
    case QEvent::TouchUpdate:
        if (!touched_.isEmpty())
            take_fingers_(static_cast<const QTouchEvent&>(event));
        break;
    case QEvent::TouchEnd:
    case QEvent::TouchCancel:
        touched_.clear();
        break;
    default:
        break;
    }
}

bool Child_input::uses_drag_(const QQuickItem* child, const QPointF& from,
                             const QPointF& to) const {
    // True leaves the drag alone, which is also the answer when the item is gone or has left its
    // window.
    if (!child || !child->window() || drags_target(*child))
        return true;
    const QQuickItem* const map = view_.parentItem();
    while (child && child != map) {
        if (keeps_grab(*child) || has_active_handler(*child) || has_map(*child) ||
            flicks_along(*child, from, to))
            return true;
        child = child->parentItem();
    }
    // Null here means that the walk never met the map, so the item does not lie on it and keeps
    // its drag. The map's own item is asked only for a grab or an active handler.
    return !child || keeps_grab(*child) || has_active_handler(*child);
}

void Child_input::take_mouse_(const QMouseEvent& move) {
    const QPointF from = press_->windowPos();
    const QPointF to = move.localPos();
    // press_ stays, so the next move asks again. Past this point it is reset, and the press is
    // judged only once.
    if (!refusal_.is_over(to - from) || is_pressed(pressed_, to))
        return;
    QMouseEvent press = localized(*press_, view_);
    press_.reset();
    if (!(move.buttons() & Qt::LeftButton) || !view_.map() || uses_drag_(pressed_, from, to))
        return;
    view_.grabMouse();
    if (view_.window()->mouseGrabberItem() == &view_) // unless a handler has refused
        QCoreApplication::sendEvent(&view_, &press);
}

void Child_input::take_fingers_(const QTouchEvent& event) {
    const QList<Finger>& all = event.touchPoints();
    if (!refusal_.is_over(all) || !view_.map())
        return;
    if (all.size() == 1 && is_pressed(touched_.value(all[0].id()), all[0].pos()))
        return;

    QVector<int> ids;
    QList<Finger> fingers;
    for (const Finger& finger : all) {
        const auto touched = touched_.find(finger.id());
        if (touched == touched_.end())
            continue;
        // Judged finger by finger, so one may stay with its item while another goes to the map.
        // The entry is erased whatever the answer, so no finger is judged twice.
        if (finger.state() != Qt::TouchPointReleased &&
            !uses_drag_(*touched, finger.startPos(), finger.pos())) {
            ids.append(finger.id());
            fingers.append(finger);
        }
        touched_.erase(touched);
    }
    if (ids.isEmpty())
        return;
    view_.grabTouchPoints(ids);
    if (view_.map()->getImpl()->input().is_touched()) // they join the fingers that it has
        return;
    QTouchEvent begin(QEvent::TouchBegin, event.device(), event.modifiers(), Qt::TouchPointPressed,
                      begun(fingers, view_));
    begin.setWindow(view_.window());
    begin.setTarget(&view_);
    begin.setTimestamp(event.timestamp());
    const QPointer<MapQuickItem> view(&view_); // a slot of the map may delete it
    QCoreApplication::sendEvent(view, &begin);
    // The begin shows the fingers at rest where they came down, so the input has to be told that
    // this is no tap.
    if (view && view->map())
        view->map()->getImpl()->input().rule_out_tap();
}

bool flicks(const QQuickItem& item) {
    const bool can_flick = item.inherits("QQuickFlickable") || item.inherits("QQuickPathView") ||
                           item.inherits("QQuickPopupItem"); // a drawer's
    // Without this filter the item does not see its children's events and cannot take over a drag
    // that began on one.
    return can_flick && item.filtersChildMouseEvents();
}

bool Child_input::is_for_map(const QObject& receiver, const QMouseEvent& double_click) const {
    const auto* const area = qobject_cast<const QQuickItem*>(&receiver);
    const QQuickItem* const map = view_.parentItem();
    if (!area || !map || !area->inherits("QQuickMouseArea") || !map->isAncestorOf(area) ||
        keeps_grab(*area) || !(area->acceptedMouseButtons() & double_click.button()))
        return false;
    // The area has to cover the whole map: on one of 400 by 300, an area of 400 by 299 is not
    // enough. One with a doubleClicked handler keeps its double clicks too.
    const QRectF covered = area->mapRectToItem(map, area->boundingRect());
    return covered.contains(map->boundingRect()) &&
           !is_connected(*area, "doubleClicked(QQuickMouseEvent*)");
}

} // namespace VorlRuntimeQt
