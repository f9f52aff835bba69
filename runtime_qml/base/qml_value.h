#pragma once

#include "runtime_qml/base/qml_object.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <QDebug>

// This is the base of a wrapper that holds a copy of a runtime value. Its text and its JSON are the
// value's, as far as that has `toString`, `toJson` and `fromVariantMap`. The derived class inherits
// the constructors and declares the properties, `json` too if it has one.
template <class Value>
class QmlValue : public QmlObject {
public:
    explicit QmlValue(QObject* parent = nullptr) : QmlObject(parent) {}
    explicit QmlValue(const Value& value, QObject* parent = nullptr)
        : QmlObject(parent), m_value(value) {}

    const Value& rtValue() const { return m_value; }

    // For an argument that is such a wrapper or a JSON object; anything else gives the empty value.
    static Value rtValueOf(const QVariant& argument) {
        const QVariant plain = JsonUtility::unwrapped(argument);
        if (const auto* wrapper = dynamic_cast<const QmlValue*>(plain.value<QObject*>()))
            return wrapper->m_value;
        Value value;
        const PlainValue members(plain);
        if (members.isRefused())
            qWarning().noquote() << members.refusal();
        else if (members.value().userType() == QMetaType::QVariantMap)
            value.fromVariantMap(members.map());
        return value;
    }

    QString toText() const override {
        if constexpr (requires { m_value.toString(); })
            return m_value.toString();
        else
            return QmlObject::toText();
    }

    QString toJsonString() const override {
        if constexpr (requires { m_value.toJson(); })
            return hasJsonForm() ? m_value.toJson() : QString();
        else
            return {};
    }

    QVariantMap json() const override {
        if constexpr (requires { m_value.toVariantMap(); }) {
            if (hasJsonForm())
                return m_value.toVariantMap();
        }
        return QmlObject::json();
    }

    void setJson(const QVariantMap& json) override {
        if constexpr (requires { m_value.fromVariantMap(json); }) {
            if (succeeds([&] { m_value.fromVariantMap(json); }, QmlEnums::CategoryProperty))
                emitPropertiesChanged();
        } else {
            QmlObject::setJson(json);
        }
    }

protected:
    bool takeValue(const QmlObject& other) override {
        m_value = static_cast<const QmlValue&>(other).m_value;
        emitPropertiesChanged();
        return true;
    }

    // False for a type whose JSON can only be written.
    virtual bool hasJsonForm() const { return true; }

    Value m_value;
};
