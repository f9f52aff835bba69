/*
 * Reads and changes the process's environment variables for scripts, converting names and texts to
 * and from UTF-8.
 */
#include "framework/core/environment.h"

QJSValue Environment::value(const QString& variable, const QJSValue& defaultValue) const {
    return isSet(variable) ? QString::fromUtf8(qgetenv(variable.toUtf8())) : defaultValue;
}

QJSValue Environment::setValue(const QString& name, const QJSValue& newValue) {
    // Must be read before the change. The undefined default tells a variable that was not set from
    // an empty one.
    const QJSValue former = value(name, QJSValue());
    if (newValue.isUndefined() || newValue.isNull())
        qunsetenv(name.toUtf8());
    else
        qputenv(name.toUtf8(), newValue.toString().toUtf8());
    // Reads the variable back, so after an unset the signal carries the default "".
    emit valueChanged(name, value(name));
    return former;
}

QJSValue Environment::remove(const QString& name) {
    const QJSValue former = value(name, QJSValue());
    qunsetenv(name.toUtf8());
    return former;
}

bool Environment::isSet(const QString& name) const {
    return qEnvironmentVariableIsSet(name.toUtf8());
}

bool Environment::isEmpty(const QString& name) const {
    return qEnvironmentVariableIsEmpty(name.toUtf8());
}

void Environment::setValues(const QVariantMap& values, bool overwrite) {
    for (auto entry = values.begin(); entry != values.end(); ++entry) {
        const QByteArray name = entry.key().toUtf8();
        // Without overwrite, a variable that is set but empty also keeps its text.
        if (overwrite || !qEnvironmentVariableIsSet(name))
            qputenv(name, entry->toString().toUtf8());
    }
}
