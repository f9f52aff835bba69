#include "framework/core/property_set.h"

#include "framework/core/property_lookups.h"
#include "utility_qt/json_utility.h"

#include <QJSEngine>

PropertySet::PropertySet(QObject* parent) : PropertySet(this, parent) {}

void PropertySet::watchLookups() {
    m_lookups = PropertyLookups::watch(*this);
    connect(this, &QObject::objectNameChanged, this, &PropertySet::renewLookups);
}

void PropertySet::renewLookups() {
    m_lookups->renew();
}

void PropertySet::componentComplete() {
    renewLookups();
}

QVariantMap PropertySet::json() const {
    QVariantMap map;
    for (const QString& key : keys()) {
        const QVariant held = value(key);
        const auto* set = qobject_cast<PropertySet*>(held.value<QObject*>());
        map[key] = set ? set->json() : JsonUtility::unwrapped(held);
    }
    return map;
}

void PropertySet::setJson(const QVariantMap& json) {
    renewLookups();
    for (auto entry = json.begin(); entry != json.end(); ++entry) {
        if (value(entry.key()) == *entry)
            continue;
        insert(entry.key(), *entry);
        emit valueChanged(entry.key(), *entry);
    }
}

void PropertySet::clear() {
    for (const QString& key : keys()) {
        QQmlPropertyMap::clear(key);
        emit valueChanged(key, {});
    }
}

QVariant PropertySet::value(const QString& key, const QVariant& defaultValue) const {
    const QVariant held = value(key);
    return held.isValid() ? held : defaultValue;
}

QJSValue PropertySet::replaceVariablesFunction() const {
    QJSEngine* engine = qjsEngine(this);
    return engine ? engine->evaluate(
                        "(function(text, caseSensitive, format) {"
                        "return this.replaceMarkers(text, !!caseSensitive, format || '') })")
                  : QJSValue();
}

QString PropertySet::replaceMarkers(const QString& text, bool caseSensitive,
                                    const QString& variableFormat) const {
    QString result = text;
    for (const QString& key : keys()) {
        QString marker = variableFormat.isEmpty() ? "@key@" : variableFormat;
        result.replace(marker.replace("key", key), value(key).toString(),
                       caseSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive);
    }
    return result;
}

bool PropertySet::containsKey(const QString& key) const {
    return contains(key);
}

QStringList PropertySet::containsValue(const QVariant& wanted) const {
    QStringList holders;
    for (const QString& key : keys())
        if (JsonUtility::unwrapped(value(key)) == JsonUtility::unwrapped(wanted))
            holders += key;
    return holders;
}
