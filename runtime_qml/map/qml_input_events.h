#pragma once

#include "runtime_qml/geometry/qml_point.h"

#include <QKeyEvent>
#include <QPointer>
#include <QQmlEngine>

#include <memory>

class QmlMap;

// The QML type InputEvent: what the map's signals for the mouse and the keys carry. A handler that
// sets `accepted` keeps the map from acting on the event.
class QmlInputEvent : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool accepted READ isAccepted WRITE setAccepted)
    Q_PROPERTY(int modifiers READ modifiers CONSTANT)

public:
    virtual QInputEvent* inputEvent() const = 0;

    bool isAccepted() const { return inputEvent()->isAccepted(); }
    void setAccepted(bool accepted) { inputEvent()->setAccepted(accepted); }
    // The sum of the keys that are held meanwhile, such as `Qt.ShiftModifier`.
    int modifiers() const { return int(inputEvent()->modifiers()); }

    // Emits one of the map's signals with an event that a script may keep, as a SignalSpy does. The
    // collector takes it only after all handlers have run.
    template <class Wrapper, class Event, class Map>
    static void tell(Map* map, void (Map::*signal)(Wrapper*), Event& event) {
        const QPointer<Wrapper> wrapper(new Wrapper(event, map));
        QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::CppOwnership);
        emit(map->*signal)(wrapper);
        if (!wrapper)
            return;
        wrapper->m_event.keep();
        if (qjsEngine(wrapper))
            QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::JavaScriptOwnership);
        else
            delete wrapper;
    }

protected:
    // Qt's event, which is gone once it is handled, or a copy.
    template <class Event>
    class Held {
    public:
        explicit Held(Event& event) : m_event(&event) {}
        void keep() {
            m_copy = std::make_unique<Event>(*m_event);
            m_event = m_copy.get();
        }
        Event* get() const { return m_event; }
        Event* operator->() const { return m_event; }

    private:
        Event* m_event;
        std::unique_ptr<Event> m_copy;
    };

    explicit QmlInputEvent(QObject* parent) : QObject(parent) {}
};

// A press, move, release or click on the map. `x` and `y` are its place in the map item, rounded to
// whole pixels; `mapX` and `mapY` are the same place in the map's spatial reference.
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

    QMouseEvent* inputEvent() const override { return m_event.get(); }

    int x() const { return m_event->x(); }
    int y() const { return m_event->y(); }
    // The button that was pressed or released, such as `Qt.LeftButton`. A finger counts as the left
    // one, and a tap with two fingers as the right one.
    int button() const { return m_event->button(); }
    // The sum of the buttons that are held. A finger that is lifted still counts.
    int buttons() const { return int(m_event->buttons()); }
    double mapX() const { return m_mapPoint.x(); }
    double mapY() const { return m_mapPoint.y(); }
    // The place on the map. A new point, which outlives the event.
    QmlPoint* mapPoint() const { return QmlObject::newScriptObject<QmlPoint>(m_mapPoint); }

private:
    friend class QmlInputEvent;

    Held<QMouseEvent> m_event;
    const VorlRuntimeQt::Point m_mapPoint;
};

// A turn of the mouse wheel over the map. `x` and `y` are its place in the map item, truncated to
// whole pixels; `mapX` and `mapY` are the same place in the map's spatial reference.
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

    QWheelEvent* inputEvent() const override { return m_event.get(); }

    int x() const { return int(m_event->position().x()); }
    int y() const { return int(m_event->position().y()); }
    // How far to scroll, in pixels, for devices that tell it. 0, 0 for others.
    QPoint pixelDelta() const { return m_event->pixelDelta(); }
    // How far the wheel was turned, in eighths of a degree: 120 for one step of most wheels.
    QPoint angleDelta() const { return m_event->angleDelta(); }
    // The sum of the mouse buttons that are held.
    int buttons() const { return int(m_event->buttons()); }
    double mapX() const { return m_mapPoint.x(); }
    double mapY() const { return m_mapPoint.y(); }
    // The place on the map. A new point, which outlives the event.
    QmlPoint* mapPoint() const { return QmlObject::newScriptObject<QmlPoint>(m_mapPoint); }

private:
    friend class QmlInputEvent;

    Held<QWheelEvent> m_event;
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
    explicit QmlKeyEvent(QKeyEvent& event, const QmlMap* = nullptr, QObject* parent = nullptr)
        : QmlInputEvent(parent), m_event(event) {}

    QKeyEvent* inputEvent() const override { return m_event.get(); }

    // Such as `Qt.Key_Plus`.
    int key() const { return m_event->key(); }
    // What the key types. Empty for keys such as Shift.
    QString text() const { return m_event->text(); }
    // Whether the event comes from a key that is held down.
    bool isAutoRepeat() const { return m_event->isAutoRepeat(); }
    // How many strokes of the key the event stands for.
    int count() const { return m_event->count(); }

private:
    friend class QmlInputEvent;

    Held<QKeyEvent> m_event;
};
