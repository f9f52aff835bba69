/*
 * Keeps a stop's properties as attributes of its graphic. The property setters go through `write`,
 * which emits nothing itself: the signals follow from `attributesChanged`, to which the
 * constructor connects.
 */
#include "runtime_qml/dk/model/qml_stop_graphic.h"

QmlStopGraphic::QmlStopGraphic(QObject* parent) : QmlStopGraphic(new Runtime, parent) {
    // The other constructor leaves the stop to its owner, so the one made here must be taken over
    // afterwards.
    adoptRtGraphic();
}

// The properties are attributes, whoever changes those.
QmlStopGraphic::QmlStopGraphic(Runtime* stop, QObject* parent) : QmlGraphic(stop, parent) {
    connect(this, &QmlFeature::attributesChanged, this,
            [this] { emitPropertiesChanged(QmlGraphic::staticMetaObject); });
}

// QML assigns a declaration's properties in an order of its own, and none may be lost to another.
void QmlStopGraphic::setAttributes(const QVariantMap& attributes) {
    // After `name: "Depot"`, a declared map with only "Sequence" gives both; once initialized, it
    // replaces the name too. For a key in both, the new map wins.
    QVariantMap all = isInitializing() ? this->attributes() : QVariantMap();
    all.insert(attributes);
    QmlGraphic::setAttributes(all);
}

template <class Getter, class Setter, class Value>
void QmlStopGraphic::write(Getter get, Setter set, const Value& value) {
    // An equal value is not written: a sequence of 0 on a stop without one changes nothing.
    if (rtStop() && (rtStop()->*get)() != value)
        succeeds([&] { (rtStop()->*set)(value); });
}

void QmlStopGraphic::setName(const QString& name) {
    write(&Runtime::name, &Runtime::setName, name);
}

void QmlStopGraphic::setRouteName(const QString& name) {
    write(&Runtime::routeName, &Runtime::setRouteName, name);
}

void QmlStopGraphic::setSequence(int sequence) {
    write(&Runtime::sequence, &Runtime::setSequence, sequence);
}

QString QmlStopGraphic::timeWindowStart() const {
    return rtStop() ? QString::number(rtStop()->timeWindowStart()) : QString();
}

void QmlStopGraphic::setTimeWindowStart(const QString& time) {
    // Text that is no whole number becomes 0, which stands for no time.
    write(&Runtime::timeWindowStart, &Runtime::setTimeWindowStart, time.toLongLong());
}

QString QmlStopGraphic::timeWindowEnd() const {
    return rtStop() ? QString::number(rtStop()->timeWindowEnd()) : QString();
}

void QmlStopGraphic::setTimeWindowEnd(const QString& time) {
    write(&Runtime::timeWindowEnd, &Runtime::setTimeWindowEnd, time.toLongLong());
}
