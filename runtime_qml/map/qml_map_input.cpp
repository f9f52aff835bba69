#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/map/qml_map.h"

using VorlRuntimeQt::Map;

namespace {

template <class Enum>
bool isEnumerator(Enum value) {
    const QMetaEnum enumeration = QMetaEnum::fromType<Enum>();
    if (!enumeration.valueToKey(value))
        qCWarning(QML_MAP) << int(value) << "is no value of" << enumeration.name();
    return enumeration.valueToKey(value);
}

} // namespace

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
    const auto relayMouse = [this](auto from, auto to) {
        connect(m_map, from, this, [this, to](QMouseEvent& event) {
            QmlMouseEvent mouse(event, this);
            emit(this->*to)(&mouse);
        });
    };
    const auto relayKey = [this](auto from, auto to) {
        connect(m_map, from, this, [this, to](QKeyEvent& event) {
            QmlKeyEvent key(event);
            emit(this->*to)(&key);
        });
    };
    relayMouse(&Map::mousePress, &QmlMap::mousePressed);
    relayMouse(&Map::mouseMove, &QmlMap::mousePositionChanged);
    relayMouse(&Map::mouseRelease, &QmlMap::mouseReleased);
    relayMouse(&Map::mousePressRelease, &QmlMap::mouseClicked);
    relayMouse(&Map::mouseDoubleClick, &QmlMap::mouseDoubleClicked);
    relayMouse(&Map::mousePressAndHold, &QmlMap::mousePressAndHold);
    relayKey(&Map::keyPress, &QmlMap::keyPressed);
    relayKey(&Map::keyRelease, &QmlMap::keyReleased);
    connect(m_map, &Map::mouseWheel, this, [this](QWheelEvent& event) {
        QmlWheelEvent wheel(event, this);
        emit mouseWheel(&wheel);
    });

    if (m_view)
        m_view->installEventFilter(this);

    // What the handlers that outlast a reset have switched on.
    if (m_moveHandlers > 0 && m_view)
        m_view->setAcceptHoverEvents(true);
    if (m_keyHandlers > 0)
        setKeyboardEnabled(true);
}

// The view gets the hover events, and has no use for them. Qt Quick repeats the last one with every
// frame.
bool QmlMap::eventFilter(QObject* watched, QEvent* event) {
    if (watched != m_view || m_moveHandlers == 0)
        return QQuickItem::eventFilter(watched, event);
    if (event->type() == QEvent::HoverLeave) {
        m_hoverPosition.reset();
    } else if (event->type() == QEvent::HoverEnter || event->type() == QEvent::HoverMove) {
        const auto* hover = static_cast<QHoverEvent*>(event);
        if (std::exchange(m_hoverPosition, hover->posF()) == hover->posF())
            return false;
        QMouseEvent move(QEvent::MouseMove, hover->posF(), Qt::NoButton, Qt::NoButton,
                         hover->modifiers());
        move.ignore();
        QmlMouseEvent mouse(move, this);
        emit mousePositionChanged(&mouse);
    }
    return false;
}

// This item keeps the focus: handing it to the view would take it away from here. What a focused
// child has left over is not for the map.
void QmlMap::forwardKey(QKeyEvent* event) {
    if (m_view && hasActiveFocus())
        QCoreApplication::sendEvent(m_view, event);
    else
        event->ignore();
}

void QmlMap::connectNotify(const QMetaMethod& signal) {
    if (isMoveSignal(signal)) {
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal connect:" << signal.name();
        ++m_moveHandlers;
        setAcceptHoverEvents(true);
        if (m_view)
            m_view->setAcceptHoverEvents(true);
    } else if (isKeySignal(signal)) {
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal connect:" << signal.name();
        ++m_keyHandlers;
        setKeyboardEnabled(true);
    }
    QQuickItem::connectNotify(signal);
}

void QmlMap::disconnectNotify(const QMetaMethod& signal) {
    if (isMoveSignal(signal)) {
        const bool wanted = --m_moveHandlers > 0;
        if (m_view)
            m_view->setAcceptHoverEvents(wanted);
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal disconnect:" << signal.name() << wanted;
    } else if (isKeySignal(signal)) {
        const bool wanted = --m_keyHandlers > 0;
        setKeyboardEnabled(wanted);
        qCDebug(QML_MAP) << Q_FUNC_INFO << "Signal disconnect:" << signal.name() << wanted;
    }
    QQuickItem::disconnectNotify(signal);
}

void QmlMap::setAnimationMode(QmlEnums::AnimationMode mode) {
    if (isEnumerator(mode))
        changeProperty(this, m_map, &Map::animationMode, &Map::setAnimationMode, mode,
                       &QmlMap::animationModeChanged);
}

void QmlMap::setWheelZoomDirection(QmlEnums::MouseWheelZoomDirection direction) {
    if (isEnumerator(direction))
        changeProperty(this, m_map, &Map::mouseWheelZoomDirection, &Map::setMouseWheelZoomDirection,
                       direction, &QmlMap::wheelZoomDirectionChanged);
}

void QmlMap::setPanAnimationEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::isPanAnimationEnabled, &Map::setPanAnimationEnabled, enabled,
                   &QmlMap::panAnimationEnabledChanged);
}

void QmlMap::setAnimationDuration(double seconds) {
    changeProperty(this, m_map, &Map::animationDuration, &Map::setAnimationDuration, seconds,
                   &QmlMap::animationDurationChanged);
}

void QmlMap::setPanTolerance(int pixels) {
    changeProperty(this, m_map, &Map::panTolerance, &Map::setPanTolerance, pixels,
                   &QmlMap::panToleranceChanged);
}

void QmlMap::setPanToleranceEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::isPanToleranceEnabled, &Map::setPanToleranceEnabled, enabled,
                   &QmlMap::panToleranceEnabledChanged);
}

void QmlMap::setZoomSnapEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::isZoomSnapEnabled, &Map::setZoomSnapEnabled, enabled,
                   &QmlMap::zoomSnapEnabledChanged);
}

void QmlMap::setRotationByPinchingEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::isRotationByPinchingEnabled,
                   &Map::setRotationByPinchingEnabled, enabled,
                   &QmlMap::rotationByPinchingEnabledChanged);
}

void QmlMap::setZoomByPinchingEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::zoomByPinchingEnabled, &Map::enableZoomByPinching, enabled,
                   &QmlMap::zoomByPinchingEnabledChanged);
}

void QmlMap::setMagnifierOnPressAndHoldEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::magnifierOnPressAndHoldEnabled,
                   &Map::enableMagnifierOnPressAndHold, enabled,
                   &QmlMap::magnifierOnPressAndHoldEnabledChanged);
}

void QmlMap::setMapPanningByMagnifierEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::mapPanningByMagnifierEnabled,
                   &Map::enableMapPanningByMagnifier, enabled,
                   &QmlMap::mapPanningByMagnifierEnabledChanged);
}

void QmlMap::setKeyboardEnabled(bool enabled) {
    changeProperty(this, m_map, &Map::isKeyboardEnabled, &Map::setKeyboardEnabled, enabled,
                   &QmlMap::keyboardEnabledChanged);
}
