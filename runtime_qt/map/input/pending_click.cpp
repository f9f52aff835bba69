#include "runtime_qt/map/input/pending_click.h"

#include "runtime_qt/map/map_impl.h"

#include <QGuiApplication>
#include <QStyleHints>

namespace VorlRuntimeQt {

Pending_click::Pending_click(Map_impl& map) : map_(map) {
    timer_.setSingleShot(true);
    QObject::connect(&timer_, &QTimer::timeout, [this] { on_double_click_timer(); });
}

void Pending_click::hold_back(const QMouseEvent& release) {
    release_.emplace(release);
    if (!timer_.isActive())
        timer_.start(QGuiApplication::styleHints()->mouseDoubleClickInterval());
}

void Pending_click::on_double_click_timer() {
    const Map_impl::Busy_scope busy(map_);
    QMouseEvent click = *release_;
    emit map_.mouse_press_release(click);
}

} // namespace VorlRuntimeQt
