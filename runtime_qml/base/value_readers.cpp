/*
 * Lets a QML binding that calls a method follow the value behind it: the binding is made to read a
 * property here, and the value's change signals are passed on as that property's.
 */
#include "runtime_qml/base/value_readers.h"

#include <QJSValue>
#include <QMetaMethod>
#include <QMetaProperty>
#include <QQmlEngine>

#include <set>

bool ValueReaders::add(const QObject& value, const QMetaObject& type, int anyChange) {
    static const QMetaMethod changed = QMetaMethod::fromSignal(&ValueReaders::valueChanged);
    // Must go through the engine: a plain call of `value()` would not be noted for the binding.
    qjsEngine(&value)->toScriptValue<QObject*>(this).property(QStringLiteral("value"));
    if (m_follows || !isSignalConnected(changed))
        return m_follows;
    m_follows = true;
    std::set<int> notifiers{anyChange};
    if (anyChange == -1) {
        for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i)
            notifiers.insert(type.property(i).notifySignalIndex());
        // Properties without a change signal have given -1, which is no method.
        notifiers.erase(-1);
    }
    for (const int notifier : notifiers)
        connect(&value, type.method(notifier), this, changed);
    return true;
}
