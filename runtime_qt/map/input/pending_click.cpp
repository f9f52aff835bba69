#include "runtime_qt/map/input/pending_click.h"

#include "runtime_qt/map/map_impl.h"

#include <QGuiApplication>
#include <QPointer>
#include <QStyleHints>

namespace VorlRuntimeQt {

Pending_click::Pending_click(Map_impl& map, std::function<bool()> is_map_pressed)
    : map_(map), is_map_pressed_(std::move(is_map_pressed)) {
    timer_.setSingleShot(true);
    QObject::connect(&timer_, &QTimer::timeout, [this] { report_(); });
}

void Pending_click::hold_back(const QMouseEvent& release) {
    release_.emplace(release);
    place_ = map_.to_map_point(release.x(), release.y());
    if (timer_.isActive())
        return;
    timer_.start(QGuiApplication::styleHints()->mouseDoubleClickInterval());
    QCoreApplication::instance()->installEventFilter(this);
}

void Pending_click::cancel() {
    timer_.stop();
    if (QCoreApplication* const application = QCoreApplication::instance()) // it may have ended
        application->removeEventFilter(this);
}

bool Pending_click::eventFilter(QObject* watched, QEvent* event) {
    const QEvent::Type type = event->type();
    const bool is_release = type == QEvent::MouseButtonRelease || type == QEvent::TouchEnd;
    const bool is_key = type == QEvent::KeyPress || type == QEvent::ShortcutOverride;
    if (!is_key && (!is_release || is_map_pressed_()))
        return false;
    const QPointer receiver(watched);
    report_();
    return !receiver; // the click may have closed it
}

void Pending_click::report_() {
    cancel();
    const Map_impl::Busy_scope busy(map_);
    QMouseEvent click = *release_;
    const Point moved = map_.to_screen_point(place_);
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
