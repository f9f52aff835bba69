#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/map/qml_map.h"

#include <QQuickWindow>

namespace {

bool isMoveSignal(const QMetaMethod& signal) {
    return signal == QMetaMethod::fromSignal(&QmlMap::mousePositionChanged);
}

bool isKeySignal(const QMetaMethod& signal) {
    return signal == QMetaMethod::fromSignal(&QmlMap::keyPressed) ||
           signal == QMetaMethod::fromSignal(&QmlMap::keyReleased);
}

} // namespace

void QmlMap::connectInput() {
    using VorlRuntimeQt::Map;
    const auto relay = [this](auto from, auto to) {
        connect(m_map, from, this,
                [this, to](auto& event) { QmlInputEvent::tell(this, to, event); });
    };
    relay(&Map::mousePress, &QmlMap::mousePressed);
    relay(&Map::mouseMove, &QmlMap::mousePositionChanged);
    relay(&Map::mouseRelease, &QmlMap::mouseReleased);
    relay(&Map::mousePressRelease, &QmlMap::mouseClicked);
    relay(&Map::mouseDoubleClick, &QmlMap::mouseDoubleClicked);
    relay(&Map::mousePressAndHold, &QmlMap::mousePressAndHold);
    relay(&Map::keyPress, &QmlMap::keyPressed);
    relay(&Map::keyRelease, &QmlMap::keyReleased);
    relay(&Map::mouseWheel, &QmlMap::mouseWheel);

    // What the handlers that outlast a reset have switched on.
    if (m_keyHandlers > 0)
        setKeyboardEnabled(true);
}

// Qt Quick repeats the last event with every frame.
void QmlMap::hoverMoveEvent(QHoverEvent* event) {
    if (m_moveHandlers == 0 ||
        std::exchange(m_hoverPosition, event->posF()) == std::optional(event->posF()))
        return;
    QMouseEvent move(QEvent::MouseMove, event->posF(), Qt::NoButton, Qt::NoButton,
                     event->modifiers());
    move.ignore();
    QmlInputEvent::tell(this, &QmlMap::mousePositionChanged, move);
}

void QmlMap::hoverLeaveEvent(QHoverEvent*) {
    m_hoverPosition.reset();
}

// This item keeps the focus: handing it to the view would take it away from here. What a focused
// child has left over is not for the map.
void QmlMap::forwardKey(QKeyEvent* event) {
    // `Keys.forwardTo` gives keys to a map without the focus. What an item within the map has left
    // is not for the map.
    const QQuickItem* const focused = window() ? window()->activeFocusItem() : nullptr;
    if (m_view && !(focused && isAncestorOf(focused)))
        QCoreApplication::sendEvent(m_view, event);
    else
        event->ignore();
}

void QmlMap::connectNotify(const QMetaMethod& signal) {
    if (isMoveSignal(signal)) {
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal connect:" << signal.name();
        ++m_moveHandlers;
        setAcceptHoverEvents(true); // for good: a HoverHandler may need it, too
    } else if (isKeySignal(signal)) {
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal connect:" << signal.name();
        ++m_keyHandlers;
        setKeyboardEnabled(true);
    }
    QQuickItem::connectNotify(signal);
}

void QmlMap::disconnectNotify(const QMetaMethod& signal) {
    if (isMoveSignal(signal)) {
        --m_moveHandlers;
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal disconnect:" << signal.name();
    } else if (isKeySignal(signal)) {
        const bool wanted = --m_keyHandlers > 0;
        setKeyboardEnabled(wanted);
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal disconnect:" << signal.name() << wanted;
    }
    QQuickItem::disconnectNotify(signal);
}
