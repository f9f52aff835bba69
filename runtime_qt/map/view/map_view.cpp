#include "runtime_qt/map/view/map_view.h"

#include <QtGlobal>

namespace VorlRuntimeQt {

int MapView::getWidth() {
    qWarning("WARNING: In MapView::getWidth");
    return 0;
}

int MapView::getHeight() {
    qWarning("WARNING: In MapView::getHeight");
    return 0;
}

void MapView::draw_requested() {
    qWarning("WARNING: In MapView::draw_requested");
}

std::shared_ptr<Vorl_runtimecore::HAL::Device> MapView::device() {
    qWarning("WARNING: In MapView::device");
    return nullptr;
}

void MapView::make_context_current() {
    qWarning("WARNING: In MapView::make_context_current");
}

QObject* MapView::getParent() const {
    qWarning("WARNING: In MapView::getParent");
    return nullptr;
}

} // namespace VorlRuntimeQt
