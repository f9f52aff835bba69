/*
 * Keeps named values in a QQmlPropertyMap and offers them as json, as properties and as
 * replacements for markers in a text. Values go in through JsonUtility::guarded, whether C++ or
 * QML writes them, and are unwrapped for json and comparisons. Changes to the keys also have to
 * tell PropertyLookups, which is why store surrounds the insert.
 */
#include "framework/core/property_set.h"

#include "framework/core/property_lookups.h"
#include "utility_qt/json_utility.h"

#include <QJSEngine>

namespace {

// `around` has the sets in which this one lies.
QVariantMap jsonOf(const PropertySet& set, QList<const PropertySet*> around) {
    constexpr int deepest = 100;
    // If a holds b and b holds a, the json of a is {b: {a: {}}}.
    if (around.contains(&set) || around.size() == deepest) {
        qWarning(
            "A PropertySet lies within itself, or too deep in others. Its json is empty there.");
        return {};
    }
    // The list is passed by value, so only enclosing sets count: one set held under two keys is
    // written out twice.
    around.append(&set);
    QVariantMap map;
    for (const QString& key : set.keys()) {
        const QVariant held = JsonUtility::unwrapped(set.QQmlPropertyMap::value(key));
        const auto* inner = qobject_cast<PropertySet*>(held.value<QObject*>());
        map[key] = inner ? jsonOf(*inner, around) : held;
    }
    return map;
}

} // namespace

// Passing `this` picks the template constructor, which sets up the lookups.
PropertySet::PropertySet(QObject* parent) : PropertySet(this, parent) {}

void PropertySet::watchLookups() {
    m_lookups = PropertyLookups::watch(*this);
    // setObjectName does not go through store, so its signal renews the lookups.
    connect(this, &QObject::objectNameChanged, this, [this] { m_lookups->renew(); });
}

void PropertySet::store(const QString& key, const QVariant& value) {
    // The old list must go before the key comes. keepList acts only between classBegin and
    // componentComplete.
    m_lookups->renew();
    insert(key, JsonUtility::guarded(value));
    m_lookups->keepList();
}

void PropertySet::classBegin() {
    m_lookups->beginMap();
}

void PropertySet::componentComplete() {
    m_lookups->completeMap();
}

QVariantMap PropertySet::json() const {
    return jsonOf(*this, {});
}

void PropertySet::setJson(const QVariantMap& json) {
    for (auto entry = json.begin(); entry != json.end(); ++entry) {
        if (JsonUtility::unwrapped(value(entry.key())) == *entry)
            continue;
        store(entry.key(), *entry);
        // insert emits no valueChanged, so it is emitted here, after the value is in place.
        emit valueChanged(entry.key(), *entry);
    }
}

QVariant PropertySet::updateValue(const QString&, const QVariant& written) {
    // QQmlPropertyMap stores what this returns when QML writes a property.
    return JsonUtility::guarded(written);
}

void PropertySet::clear() {
    for (const QString& key : keys()) {
        QQmlPropertyMap::clear(key);
        emit valueChanged(key, {});
    }
}

QVariant PropertySet::value(const QString& key, const QVariant& defaultValue) const {
    const QVariant held = value(key);
    // Valid values such as 0, false and "" do not give way to the default.
    return held.isValid() ? held : defaultValue;
}

QJSValue PropertySet::replaceVariablesFunction() const {
    // Without an engine the result is undefined. The function uses `this`, so scripts must call it
    // on the set.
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
        // A fresh copy for each key, as replace changes it in place: "${key}" becomes "${tree}"
        // for the key tree. Keys take their turn in order, so a marker inside an inserted value is
        // replaced too if its key comes later.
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
