/*
 * Runs a map in a real window for tests. open handles events itself until the map is ready or 20
 * seconds have passed, so a test needs no running event loop.
 */
#include "runtime_qt/map/tests/map_window.h"

#include <QDeadlineTimer>
#include <QGuiApplication>
#include <QThread>

namespace Testing {

MapWindow::MapWindow() : item(VorlRuntimeQt::MapQuickItem::create(map, contentItem())) {
    resize(400, 300);
    item->setSize({400, 300});
    item->setFocus(true);
    map->setAnimationMode(VorlRuntimeQt::AnimationMode::NoAnimation);
}

bool MapWindow::open(VorlRuntimeQt::Layer* layer) {
    show();
    requestActivate();
    if (!map->addLayer(layer))
        return false;
    const QDeadlineTimer deadline(20'000);
    while (!map->isReady() && !deadline.hasExpired()) {
        QGuiApplication::processEvents();
        QThread::msleep(2);
    }
    map->zoomToResolution(4, {0, 0});
    return map->isReady();
}

QColor MapWindow::colorAt(int x, int y) {
    const QImage image = grabWindow();
    // The grabbed image is in device pixels: at a ratio of 2, (200, 150) is read at (400, 300).
    return image.isNull() ? QColor() : image.pixelColor(QPoint(x, y) * devicePixelRatio());
}

} // namespace Testing
