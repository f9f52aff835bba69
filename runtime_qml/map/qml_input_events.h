#pragma once

#include "runtime_qml/geometry/qml_point.h"

#include <QKeyEvent>

class QmlMap;

// The QML type InputEvent: a view of a Qt event, which lives only while the signal that carries it
// runs. A handler that sets `accepted` keeps the map from acting on the event.
class QmlInputEvent : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool accepted READ isAccepted WRITE setAccepted)
    Q_PROPERTY(int modifiers READ modifiers CONSTANT)

public:
    virtual QInputEvent* inputEvent() const = 0;

    bool isAccepted() const { return inputEvent()->isAccepted(); }
    void setAccepted(bool accepted) { inputEvent()->setAccepted(accepted); }
    int modifiers() const { return int(inputEvent()->modifiers()); }

protected:
    explicit QmlInputEvent(QObject* parent) : QObject(parent) {}
};

// A press, move, release or click on the map, with its place there. Its position is rounded to
// whole pixels.
class QmlMouseEvent : public QmlInputEvent {
    Q_OBJECT
    Q_PROPERTY(int x READ x CONSTANT)
    Q_PROPERTY(int y READ y CONSTANT)
    Q_PROPERTY(int button READ button CONSTANT)
    Q_PROPERTY(int buttons READ buttons CONSTANT)
    Q_PROPERTY(double mapX READ mapX CONSTANT)
    Q_PROPERTY(double mapY READ mapY CONSTANT)
    Q_PROPERTY(QmlPoint* mapPoint READ mapPoint CONSTANT)

public:
    // Without a map, the map point is empty.
    QmlMouseEvent(QMouseEvent& event, const QmlMap* map, QObject* parent = nullptr);

    QMouseEvent* inputEvent() const override { return &m_event; }

    int x() const { return m_event.x(); }
    int y() const { return m_event.y(); }
    int button() const { return m_event.button(); }
    int buttons() const { return int(m_event.buttons()); }
    double mapX() const { return m_mapPoint.x(); }
    double mapY() const { return m_mapPoint.y(); }
    // A new point, which outlives the event.
    QmlPoint* mapPoint() const { return QmlObject::newScriptObject<QmlPoint>(m_mapPoint); }

private:
    QMouseEvent& m_event;
    const VorlRuntimeQt::Point m_mapPoint;
};

// A turn of the mouse wheel over the map. Its position is truncated to whole pixels.
class QmlWheelEvent : public QmlInputEvent {
    Q_OBJECT
    Q_PROPERTY(int x READ x CONSTANT)
    Q_PROPERTY(int y READ y CONSTANT)
    Q_PROPERTY(QPoint pixelDelta READ pixelDelta CONSTANT)
    Q_PROPERTY(QPoint angleDelta READ angleDelta CONSTANT)
    Q_PROPERTY(int buttons READ buttons CONSTANT)
    Q_PROPERTY(double mapX READ mapX CONSTANT)
    Q_PROPERTY(double mapY READ mapY CONSTANT)
    Q_PROPERTY(QmlPoint* mapPoint READ mapPoint CONSTANT)

public:
    // Without a map, the map point is empty.
    QmlWheelEvent(QWheelEvent& event, const QmlMap* map, QObject* parent = nullptr);

    QWheelEvent* inputEvent() const override { return &m_event; }

    int x() const { return int(m_event.position().x()); }
    int y() const { return int(m_event.position().y()); }
    QPoint pixelDelta() const { return m_event.pixelDelta(); }
    QPoint angleDelta() const { return m_event.angleDelta(); }
    int buttons() const { return int(m_event.buttons()); }
    double mapX() const { return m_mapPoint.x(); }
    double mapY() const { return m_mapPoint.y(); }
    // A new point, which outlives the event.
    QmlPoint* mapPoint() const { return QmlObject::newScriptObject<QmlPoint>(m_mapPoint); }

private:
    QWheelEvent& m_event;
    const VorlRuntimeQt::Point m_mapPoint;
};

// A key that was pressed or released on the map.
class QmlKeyEvent : public QmlInputEvent {
    Q_OBJECT
    Q_PROPERTY(int key READ key CONSTANT)
    Q_PROPERTY(QString text READ text CONSTANT)
    Q_PROPERTY(bool isAutoRepeat READ isAutoRepeat CONSTANT)
    Q_PROPERTY(int count READ count CONSTANT)

public:
    explicit QmlKeyEvent(QKeyEvent& event, QObject* parent = nullptr)
        : QmlInputEvent(parent), m_event(event) {}

    QKeyEvent* inputEvent() const override { return &m_event; }

    int key() const { return m_event.key(); }
    QString text() const { return m_event.text(); }
    bool isAutoRepeat() const { return m_event.isAutoRepeat(); }
    int count() const { return m_event.count(); }

private:
    QKeyEvent& m_event;
};
