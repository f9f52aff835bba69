/*
 * Works out the map point at construction, so an event that a script keeps names the same place
 * after the map has moved.
 */
#include "runtime_qml/map/qml_input_events.h"

#include "runtime_qml/map/qml_map.h"

// `x()` and `y()` read `m_event`, so it has to stay declared before `m_mapPoint`.
QmlMouseEvent::QmlMouseEvent(QMouseEvent& event, const QmlMap* map, QObject* parent)
    : QmlInputEvent(parent), m_event(event),
      m_mapPoint(map ? map->rtMap()->toMapPoint(x(), y()) : VorlRuntimeQt::Point()) {}

QmlWheelEvent::QmlWheelEvent(QWheelEvent& event, const QmlMap* map, QObject* parent)
    : QmlInputEvent(parent), m_event(event),
      m_mapPoint(map ? map->rtMap()->toMapPoint(x(), y()) : VorlRuntimeQt::Point()) {}
