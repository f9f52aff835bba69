#pragma once

#include "runtime_qt/map/map.h"
#include "runtime_qt/map/view/map_quick_item.h"

#include <QPointer>
#include <QQuickWindow>

namespace Testing {

// A window of 400 by 300 pixels that a map fills. The map does not animate.
class MapWindow : public QQuickWindow {
public:
    MapWindow();

    // Shows the window, adds the layer, and waits until the map shows the origin at 4 m a pixel.
    [[nodiscard]] bool open(VorlRuntimeQt::Layer* layer);

    QColor colorAt(int x, int y);
    // In map coordinates.
    QPointF center() const { return map->extent().center().toQPointF(); }

    QPointer<VorlRuntimeQt::Map> map = new VorlRuntimeQt::Map;
    QPointer<VorlRuntimeQt::MapQuickItem> item;
};

inline bool isNear(const QPointF& a, const QPointF& b, double distance = 0.01) {
    return QLineF(a, b).length() < distance;
}

} // namespace Testing
