#pragma once

#include <QJSValue>
#include <QQmlParserStatus>
#include <QQmlPropertyMap>

class PropertyLookups;

// Named values, each of which QML reads and writes as a property of the set. Keys stay when their
// value is cleared. They keep the order in which they were first set, but in `json` that of the
// alphabet. `createObject` gives a new set its values by `{ json: { tree: "oak" } }`.
class PropertySet : public QQmlPropertyMap, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    // All values as one object. Writing leaves keys alone that the new object lacks.
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)
    // A function of text, caseSensitive and variableFormat that does what `replaceMarkers` does.
    // The last two can be left out; then case does not count.
    Q_PROPERTY(QJSValue replaceVariables READ replaceVariablesFunction CONSTANT)

public:
    explicit PropertySet(QObject* parent = nullptr);

    QVariantMap json() const;
    // Keys that `json` lacks keep their values.
    void setJson(const QVariantMap& json);

    // Makes all values undefined. The keys stay.
    Q_INVOKABLE void clear();
    using QQmlPropertyMap::value;
    // `defaultValue` for a key that is missing or has been cleared.
    Q_INVOKABLE QVariant value(const QString& key, const QVariant& defaultValue) const;
    // Puts each value in place of its marker: `variableFormat` with the key's name for "key". An
    // empty one stands for "@key@".
    Q_INVOKABLE QString replaceMarkers(const QString& text, bool caseSensitive,
                                       const QString& variableFormat) const;
    // Also true for a key that has been cleared.
    Q_INVOKABLE bool containsKey(const QString& key) const;
    // The keys that hold the value.
    Q_INVOKABLE QStringList containsValue(const QVariant& value) const;

    void classBegin() override;
    void componentComplete() override;

protected:
    // For derived classes, whose own members QML would not see otherwise.
    template <class Derived>
    PropertySet(Derived* derived, QObject* parent) : QQmlPropertyMap(derived, parent) {
        watchLookups();
    }

    QVariant updateValue(const QString& key, const QVariant& written) override;
    // For the setters of declared properties, in place of `insert`, before they emit signals.
    void store(const QString& key, const QVariant& value);

private:
    using QQmlPropertyMap::insert;
    void watchLookups();
    // The engine knows no optional arguments on a property map's methods, so this one is a script.
    QJSValue replaceVariablesFunction() const;

    PropertyLookups* m_lookups = nullptr;
};
