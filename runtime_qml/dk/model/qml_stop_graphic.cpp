#include "runtime_qml/dk/model/qml_stop_graphic.h"

QmlStopGraphic::QmlStopGraphic(QObject* parent) : QmlStopGraphic(new Runtime, parent) {
    adoptRtGraphic();
}

// QML assigns a declaration's properties in an order of its own, and none may be lost to another.
void QmlStopGraphic::setAttributes(const QVariantMap& attributes) {
    QVariantMap all = isInitializing() ? this->attributes() : QVariantMap();
    all.insert(attributes);
    QmlGraphic::setAttributes(all);
    if (rtStop())
        emitPropertiesChanged(QmlGraphic::staticMetaObject);
}

template <class Setter, class Value>
void QmlStopGraphic::write(Setter set, const Value& value, void (QmlStopGraphic::*changed)()) {
    if (rtStop() && succeeds([&] { (rtStop()->*set)(value); })) {
        emit(this->*changed)();
        emit attributesChanged();
    }
}

void QmlStopGraphic::setName(const QString& name) {
    write(&Runtime::setName, name, &QmlStopGraphic::nameChanged);
}

void QmlStopGraphic::setRouteName(const QString& name) {
    write(&Runtime::setRouteName, name, &QmlStopGraphic::routeNameChanged);
}

void QmlStopGraphic::setSequence(int sequence) {
    write(&Runtime::setSequence, sequence, &QmlStopGraphic::sequenceChanged);
}

QString QmlStopGraphic::timeWindowStart() const {
    return rtStop() ? QString::number(rtStop()->timeWindowStart()) : QString();
}

void QmlStopGraphic::setTimeWindowStart(const QString& time) {
    write(&Runtime::setTimeWindowStart, time.toLongLong(), &QmlStopGraphic::timeWindowStartChanged);
}

QString QmlStopGraphic::timeWindowEnd() const {
    return rtStop() ? QString::number(rtStop()->timeWindowEnd()) : QString();
}

void QmlStopGraphic::setTimeWindowEnd(const QString& time) {
    write(&Runtime::setTimeWindowEnd, time.toLongLong(), &QmlStopGraphic::timeWindowEndChanged);
}
