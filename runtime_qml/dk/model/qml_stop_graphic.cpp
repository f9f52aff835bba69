#include "runtime_qml/dk/model/qml_stop_graphic.h"

QmlStopGraphic::QmlStopGraphic(QObject* parent) : QmlStopGraphic(new Runtime, parent) {
    adoptRtGraphic();
}

// QML assigns a declaration's properties in an order of its own, and none may be lost to another.
void QmlStopGraphic::setAttributes(const QVariantMap& attributes) {
    QVariantMap all = isInitializing() ? this->attributes() : QVariantMap();
    all.insert(attributes);
    const QVariantMap former = this->attributes();
    QmlGraphic::setAttributes(all);
    if (rtStop() && this->attributes() != former)
        emitPropertiesChanged(QmlGraphic::staticMetaObject);
}

template <class Getter, class Setter, class Value>
void QmlStopGraphic::write(Getter get, Setter set, const Value& value,
                           void (QmlStopGraphic::*changed)()) {
    if (rtStop() && (rtStop()->*get)() != value && succeeds([&] { (rtStop()->*set)(value); }))
        emit(this->*changed)();
}

void QmlStopGraphic::setName(const QString& name) {
    write(&Runtime::name, &Runtime::setName, name, &QmlStopGraphic::nameChanged);
}

void QmlStopGraphic::setRouteName(const QString& name) {
    write(&Runtime::routeName, &Runtime::setRouteName, name, &QmlStopGraphic::routeNameChanged);
}

void QmlStopGraphic::setSequence(int sequence) {
    write(&Runtime::sequence, &Runtime::setSequence, sequence, &QmlStopGraphic::sequenceChanged);
}

QString QmlStopGraphic::timeWindowStart() const {
    return rtStop() ? QString::number(rtStop()->timeWindowStart()) : QString();
}

void QmlStopGraphic::setTimeWindowStart(const QString& time) {
    write(&Runtime::timeWindowStart, &Runtime::setTimeWindowStart, time.toLongLong(),
          &QmlStopGraphic::timeWindowStartChanged);
}

QString QmlStopGraphic::timeWindowEnd() const {
    return rtStop() ? QString::number(rtStop()->timeWindowEnd()) : QString();
}

void QmlStopGraphic::setTimeWindowEnd(const QString& time) {
    write(&Runtime::timeWindowEnd, &Runtime::setTimeWindowEnd, time.toLongLong(),
          &QmlStopGraphic::timeWindowEndChanged);
}
