/*
 * Turns mouse, wheel, key and touch events into pans, zooms, clicks and holds of a map. Each
 * handler first shows its event to the application with offer_, and the map reacts if nobody has
 * taken or accepted it. A mouse gesture lives in press_, last_pan_point_ and dragging_ from the
 * press until cancel_mouse_ clears them. Mouse and touch share hold_, click_ and refusal_, so the
 * mouse handlers stand back while a touch is active. Apart from this, told_buttons_ records which
 * presses the application has heard of, so that lost ones can be released.
 */
#include "runtime_qt/map/input/map_input.h"

#include "core/map_renderer/layers/group_layer.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/map/map_impl.h"

#include <QGuiApplication>
#include <QStyleHints>

#include <utility>

namespace VorlRuntimeQt {

namespace {

// As Qt decides it.
bool may_double_click(const QMouseEvent& press, const QMouseEvent& next) {
    const QPointF way = next.screenPos() - press.screenPos();
    return next.button() == press.button() &&
           std::max(qAbs(way.x()), qAbs(way.y())) <=
               QGuiApplication::styleHints()->mouseDoubleClickDistance();
}

} // namespace

// click_ gets a way to ask whether a mouse press or a touch is still under way.
Map_input::Map_input(Map_impl& map)
    : map_(map), hold_(map), click_(map, [this] { return press_ || touch_.is_active(); }),
      touch_(map, hold_, click_, refusal_) {
    follow_presses_();
}

void Map_input::follow_presses_() {
    // Listens to the map's own signals instead of the handlers, so any press announced through
    // them is counted, whoever emits it. The slots hold `this`, so this object must last as long
    // as the map emits.
    const auto follow = [this](auto signal, auto note) {
        QObject::connect(&map_, signal, [this, note](const QMouseEvent& event) {
            told_position_ = event.localPos();
            note(event);
        });
    };
    follow(&Map_impl::mouse_press, [this](const auto& event) { told_buttons_ |= event.button(); });
    follow(&Map_impl::mouse_move, [](const auto&) {});
    follow(&Map_impl::mouse_release, [this](const auto& event) {
        told_buttons_ &= event.buttons() & ~event.button(); // a finger's release still names it
    });
}

void Map_input::end_presses_() {
    // Emptied before the first signal goes out, so that a slot which leads back here does not
    // cause a second round of releases. With left and right held, two releases follow, left first.
    const Qt::MouseButtons held = std::exchange(told_buttons_, {});
    for (const Qt::MouseButton button :
         {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton, Qt::BackButton, Qt::ForwardButton}) {
        if (!(held & button))
            continue;
        // No real event lies behind this one, so it takes the last position that the application
        // was told.
        QMouseEvent release(QEvent::MouseButtonRelease, told_position_, button, Qt::NoButton,
                            Qt::NoModifier);
        release.ignore();
        emit map_.mouse_release(release);
    }
}

// Shows the event to the application, and says whether it is left to the map.
template <class Event>
bool Map_input::offer_(void (Map_impl::*signal)(Event&), Event& event, bool taken) {
    // A Qt event may arrive accepted. Cleared first, the flag afterwards shows what the slots
    // decided. Events already taken are shown as well.
    event.ignore();
    emit(map_.*signal)(event);
    return !taken && !event.isAccepted();
}

bool Map_input::is_within_tolerance_(const QPoint& offset) const {
    const NavigationSettings& settings = map_.settings();
    if (!settings.isPanToleranceEnabled())
        return offset.isNull();
    // Each axis counts on its own: with a tolerance of 5, (4, 4) is within and (5, 0) is not.
    return std::max(qAbs(offset.x()), qAbs(offset.y())) < settings.panTolerance();
}

// A button that cannot drag may slip a little in any case.
bool Map_input::is_click_(const QMouseEvent& release) const {
    if (!press_ || dragging_ || hold_.is_long())
        return false;
    const QPoint slip = release.pos() - press_->pos();
    // For the other buttons both axes add up, and the tolerance counts even if it is disabled for
    // panning: at 5, (2, 2) is still a click and (3, 2) is not.
    return is_within_tolerance_(slip) || (release.button() != Qt::LeftButton &&
                                          slip.manhattanLength() < map_.settings().panTolerance());
}

void Map_input::mouse_press_event(QMouseEvent event, bool taken) {
    const Map_impl::Busy_scope busy(map_);
    if (touch_.is_active() || !offer_(&Map_impl::mouse_press, event, taken))
        return;
    // A second button starts afresh. If the right one goes down during a left drag,
    // last_pan_point_ stays empty and further moves do not pan.
    cancel_mouse_();
    press_ = event;
    if (event.button() == Qt::LeftButton) {
        last_pan_point_ = event.pos();
        hold_.begin(event.pos());
    }
}

void Map_input::mouse_move_event(QMouseEvent event, bool taken) {
    const Map_impl::Busy_scope busy(map_);
    if (touch_.is_active() || !offer_(&Map_impl::mouse_move, event, taken))
        return;
    const QPoint position = event.pos();
    const QSize view = map_.view_size();
    // The far edges count as inside: a view of 800 by 600 accepts (800, 600). Moves beyond are
    // skipped without changing last_pan_point_, so the next pan covers the whole way.
    if (!QRect(0, 0, view.width() + 1, view.height() + 1).contains(position))
        return;

    hold_.update(position);
    if (hold_.is_active() || !last_pan_point_)
        return;
    const QPoint offset = position - *last_pan_point_;
    // The offset runs from the last pan, not from the last move, so small steps add up: with a
    // tolerance of 5, steps of 2 pan at the third, by 6. The move that refusal_ holds back is not
    // lost either, as the point advances only with a pan.
    if (is_within_tolerance_(offset) || (!dragging_ && !refusal_.is_over(offset)))
        return;
    last_pan_point_ = position;
    dragging_ = true;
    map_.pan_by(offset);
}

void Map_input::mouse_release_event(QMouseEvent event, bool taken) {
    const Map_impl::Busy_scope busy(map_);
    if (touch_.is_active())
        return;
    last_pan_point_.reset();
    const bool left_to_map = offer_(&Map_impl::mouse_release, event, taken);

    // This must precede hold_.end and end_drag_, which change the state that is_click_ reads. The
    // lambda copies the press because press_ is cleared before the next event arrives.
    if (is_click_(event))
        click_.hold_back(event, [press = *press_](const QEvent& next) {
            // The type is tested first, as the cast is valid for a mouse event alone.
            return next.type() == QEvent::MouseButtonPress &&
                   may_double_click(press, static_cast<const QMouseEvent&>(next));
        });
    if (left_to_map)
        hold_.end(event);

    end_drag_();
}

void Map_input::end_drag_() {
    // Read before cancel_mouse_ clears it. The extent is reported once for a drag, not for every
    // pan.
    const bool dragged = dragging_;
    cancel_mouse_();
    if (dragged && map_.is_ready())
        map_.report_extent();
}

void Map_input::mouse_double_click_event(QMouseEvent event, bool taken) {
    const Map_impl::Busy_scope busy(map_);
    if (touch_.is_active())
        return;
    // The click held back from the first release is dropped, even if the application takes the
    // double click.
    click_.cancel();
    press_.reset(); // the release that follows is no click either
    if (!offer_(&Map_impl::mouse_double_click, event, taken) || hold_.is_active())
        return;
    if (event.x() > 0 && event.y() > 0 &&
        (event.button() == Qt::LeftButton || event.button() == Qt::RightButton))
        map_.zoom_step(event.pos(), event.button() == Qt::LeftButton);
}

void Map_input::wheel_event(QWheelEvent event, bool taken) {
    constexpr int notch = 15;      // degrees
    static int turned_degrees = 0; // by a wheel with finer steps, since the last zoom

    const Map_impl::Busy_scope busy(map_);
    if (touch_.is_active() || !offer_(&Map_impl::mouse_wheel, event, taken))
        return;
    const int degrees = qRound(event.angleDelta().y() / 8.0);
    // Turns either way add up, and the last one gives the direction. A delta of 120 is 15 degrees
    // and zooms at once; with deltas of 40 it takes three events. A delta of 240 still zooms one
    // step, as the rest is discarded. The count is static and thus common to all maps.
    turned_degrees += qAbs(degrees);
    if (turned_degrees < notch)
        return;
    turned_degrees = 0;

    const QPoint position = event.position().toPoint();
    const bool forward_zooms_in =
        map_.settings().mouseWheelZoomDirection() == MouseWheelZoomDirection::ForwardZoomIn;
    // `degrees` is not 0 here: the count was below a notch before this event, which must have
    // added to it.
    if (position.x() > 0 && position.y() > 0)
        map_.zoom_step(position, (degrees > 0) == forward_zooms_in);
}

// True means that the key is used up, by the application or by the map; false leaves it to the
// caller.
bool Map_input::key_press_event(QKeyEvent event, bool taken) {
    static bool escape_seen = false;

    const Map_impl::Busy_scope busy(map_);
    if (!offer_(&Map_impl::key_press, event, taken))
        return true;
    // Happens once in the whole process, at the first Escape left to a map, even with the keyboard
    // disabled. It does not use up the key.
    if (event.key() == Qt::Key_Escape && !std::exchange(escape_seen, true))
        rebuild_bottom_group_();
    if (!map_.settings().isKeyboardEnabled())
        return false;

    constexpr int pans_per_view = 4;
    const int across = map_.view_size().width() / pans_per_view;
    const int down = map_.view_size().height() / pans_per_view;
    switch (event.key()) {
    case Qt::Key_Plus:
        map_.zoom_step(map_.view_center(), true);
        return true;
    case Qt::Key_Minus:
        map_.zoom_step(map_.view_center(), false);
        return true;
    case Qt::Key_Left:
        // A positive offset moves the map to the right, which brings in what lies to the left; a
        // view 800 wide moves by 200.
        map_.pan_by(QPoint(across, 0));
        return true;
    case Qt::Key_Right:
        map_.pan_by(QPoint(-across, 0));
        return true;
    case Qt::Key_Up:
        map_.pan_by(QPoint(0, down));
        return true;
    case Qt::Key_Down:
        map_.pan_by(QPoint(0, -down));
        return true;
    }
    return false;
}

bool Map_input::key_release_event(QKeyEvent event, bool taken) {
    return !offer_(&Map_impl::key_release, event, taken);
}

void Map_input::touch_event(QTouchEvent& event, bool taken) {
    const Map_impl::Busy_scope busy(map_);
    // If others have the event, its end cancels the gesture, while an earlier stage merely stops
    // the hold.
    if (offer_(&Map_impl::touch, event, taken))
        touch_.handle(event);
    else if (event.type() == QEvent::TouchEnd || event.type() == QEvent::TouchCancel)
        touch_.cancel();
    else
        hold_.reset();
    // After the last finger no button may still count as pressed for the application.
    if (event.type() == QEvent::TouchEnd || event.type() == QEvent::TouchCancel)
        end_presses_();
}

void Map_input::lose_mouse() {
    const Map_impl::Busy_scope busy(map_);
    end_drag_();
    // During a touch the announced presses may belong to the fingers, so they are left for
    // touch_event or lose_touch to end.
    if (!touch_.is_active())
        end_presses_();
}

void Map_input::lose_touch() {
    const Map_impl::Busy_scope busy(map_);
    touch_.lose_finger();
    end_presses_();
}

void Map_input::cancel_mouse_() {
    // hold_ may be timing a finger, which the end of a mouse gesture must not disturb.
    if (!touch_.is_active())
        hold_.reset();
    press_.reset();
    last_pan_point_.reset();
    dragging_ = false;
}

void Map_input::cancel_gestures() {
    // The touch goes first, since cancel_mouse_ spares hold_ while one is active. Unlike
    // lose_mouse, this reports no extent and sends no releases.
    touch_.cancel();
    cancel_mouse_();
    click_.cancel();
}

// The group's children are bound anew, and take over the group's present scale range.
void Map_input::rebuild_bottom_group_() {
    const auto layers = map_.get_core_map()->layers();
    auto* group = layers.empty() ? nullptr : dynamic_cast<Core_map::Group_layer*>(layers[0].get());
    if (!group)
        return;
    // `auto` makes this a copy, so clear() does not empty the list that the loop walks, and the
    // children return in their old order.
    const auto children = group->layers();
    group->clear();
    for (const auto& child : children)
        group->add_layer(child);
}

} // namespace VorlRuntimeQt
