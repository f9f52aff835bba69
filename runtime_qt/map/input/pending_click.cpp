/*
 * Keeps a finished click back until the double-click interval has run out, while an event filter
 * on the application watches for input that settles it earlier. hold_back() stores the release
 * with its map point; the timer, the filter or the next hold_back() then ends the wait through
 * report(), unless cancel() drops the click. release_ alone tells whether one waits.
 */
#include "runtime_qt/map/input/pending_click.h"

#include "runtime_qt/map/map_impl.h"

#include <QGuiApplication>
#include <QPointer>
#include <QStyleHints>

#include <utility>

namespace VorlRuntimeQt {

Pending_click::Pending_click(Map_impl& map, std::function<bool()> is_map_pressed)
    : map_(map), is_map_pressed_(std::move(is_map_pressed)) {
    timer_.setSingleShot(true);
    QObject::connect(&timer_, &QTimer::timeout, [this] { on_timeout_(); });
}

void Pending_click::hold_back(const QMouseEvent& release,
                              std::function<bool(const QEvent&)> may_double) {
    report();
    release_.emplace(release);
    may_double_ = std::move(may_double);
    place_ = map_.to_map_point(release.x(), release.y());
    wait_();
    QCoreApplication::instance()->installEventFilter(this);
}

void Pending_click::wait_() {
    is_late_ = false;
    timer_.start(QGuiApplication::styleHints()->mouseDoubleClickInterval());
}

// While the application was busy, the second half may have come and lie in the queue.
void Pending_click::on_timeout_() {
    // The first timeout sets the flag and gives the event loop one more turn; the second reports.
    if (std::exchange(is_late_, true))
        report();
    else
        timer_.start(0);
}

void Pending_click::cancel() {
    timer_.stop();
    release_.reset();
    if (QCoreApplication* const application = QCoreApplication::instance()) // it may have ended
        application->removeEventFilter(this);
}

bool Pending_click::eventFilter(QObject* watched, QEvent* event) {
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::TouchBegin:
        if (may_double_(*event)) {
            wait_(); // until it ends
            return false;
        }
        break;
    case QEvent::MouseButtonRelease:
    case QEvent::TouchEnd:
        if (is_map_pressed_())
            return false;
        break;
    case QEvent::KeyPress:
    case QEvent::ShortcutOverride:
        break;
    default:
        return false;
    }
    // Slots run by report() may delete the receiver. Returning true then keeps Qt from delivering
    // the event to it.
    const QPointer receiver(watched);
    report();
    return !receiver; // the click may have closed it
}

void Pending_click::report() {
    if (!is_waiting())
        return;
    const Map_impl::Busy_scope busy(map_);
    // Copied and cancelled before the signal, so that a slot which leads back here finds nothing
    // waiting.
    QMouseEvent click = *release_;
    cancel();
    const Point moved = map_.to_screen_point(place_);
    // If what lay at x = 300 has moved to 200, the three positions shift by -100 alike.
    if (!moved.isEmpty() && map_.to_map_point(click.x(), click.y()) != place_) {
        const QPointF way = moved.toQPointF() - click.localPos();
        click = QMouseEvent(click.type(), click.localPos() + way, click.windowPos() + way,
                            click.screenPos() + way, click.button(), click.buttons(),
                            click.modifiers());
        click.ignore();
    }
    emit map_.mouse_press_release(click);
}

} // namespace VorlRuntimeQt
