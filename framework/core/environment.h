#pragma once

#include <QJSValue>
#include <QObject>
#include <QVariantMap>

// The environment variables of the process, as UTF-8.
class Environment : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    // `defaultValue` only for a variable that is not set; an empty one is set.
    Q_INVOKABLE QJSValue value(const QString& variable, const QJSValue& defaultValue = "") const;
    // Null and undefined unset the variable. Returns its former text, or undefined.
    Q_INVOKABLE QJSValue setValue(const QString& name, const QJSValue& value);
    // Unsets the variable. Returns its former text, or undefined.
    Q_INVOKABLE QJSValue remove(const QString& name);
    // Also true for an empty variable.
    Q_INVOKABLE bool isSet(const QString& name) const;
    // Also true for a variable that is not set.
    Q_INVOKABLE bool isEmpty(const QString& name) const;

    static void setValues(const QVariantMap& values, bool overwrite);

signals:
    // Only setValue emits it.
    void valueChanged(const QString& name, const QJSValue& value);
};
