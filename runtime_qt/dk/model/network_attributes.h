#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"

#include <QVariantMap>

namespace VorlRuntimeQt {

// Numbered like the units of the core's networks.
using AttributeUnits = QmlEnums::AttributeUnits;
using enum QmlEnums::AttributeUnits;

// These functions convert between units and the texts that services have for them.
struct AttributeUnitsUtils {
    static AttributeUnits fromString(const QString& text);
    static QString toString(AttributeUnits units);
};

// An attribute parameter is a named setting of a network attribute, such as a vehicle's height.
class AttributeParameter {
public:
    AttributeParameter() = default;
    AttributeParameter(const QString& name, const QString& defaultValue)
        : name_(name), defaultValue_(defaultValue) {}

    QString name() const { return name_; }
    QString defaultValue() const { return defaultValue_; }

    bool isEmpty() const { return name_.isEmpty() && defaultValue_.isNull(); }
    void clear() { *this = {}; }

    bool operator==(const AttributeParameter&) const = default;

private:
    QString name_;
    QString defaultValue_;
};

// A cost attribute is something that a solve can minimize or add up, such as time or length.
class CostAttribute {
public:
    CostAttribute() = default;
    CostAttribute(const QString& name, AttributeUnits units,
                  const QList<AttributeParameter>& parameters)
        : name_(name), units_(units), parameters_(parameters) {}

    QString name() const { return name_; }
    AttributeUnits units() const { return units_; }
    QList<AttributeParameter> parameters() const { return parameters_; }

    bool isEmpty() const {
        return name_.isEmpty() && units_ == AttributeUnitsUnknown && parameters_.isEmpty();
    }
    void clear() { *this = {}; }

private:
    QString name_;
    AttributeUnits units_ = AttributeUnitsUnknown;
    QList<AttributeParameter> parameters_;
};

// A restriction attribute is something that a solve can forbid, avoid or prefer.
class RestrictionAttribute {
public:
    RestrictionAttribute() = default;
    RestrictionAttribute(const QString& name, const QString& restrictionUsageName,
                         const QList<AttributeParameter>& parameters)
        : name_(name), usageName_(restrictionUsageName), parameters_(parameters) {}

    QString name() const { return name_; }
    // The parameter that says how strictly it applies.
    QString restrictionUsageName() const { return usageName_; }
    QList<AttributeParameter> parameters() const { return parameters_; }

    bool isEmpty() const {
        return name_.isEmpty() && usageName_.isEmpty() && parameters_.isEmpty();
    }
    void clear() { *this = {}; }

private:
    QString name_;
    QString usageName_;
    QList<AttributeParameter> parameters_;
};

// An attribute parameter value takes the place of one parameter's default in a solve.
class AttributeParameterValue : public Object {
    Q_OBJECT

public:
    explicit AttributeParameterValue(QObject* parent = nullptr) : Object(parent) {}
    AttributeParameterValue(const QString& attributeName, const QString& parameterName,
                            const QString& value, QObject* parent = nullptr)
        : Object(parent), attributeName_(attributeName), parameterName_(parameterName),
          value_(value) {}

    QString attributeName() const { return attributeName_; }
    void setAttributeName(const QString& name) { attributeName_ = name; }
    QString parameterName() const { return parameterName_; }
    void setParameterName(const QString& name) { parameterName_ = name; }
    QString value() const { return value_; }
    void setValue(const QString& value) { value_ = value; }

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

private:
    QString attributeName_;
    QString parameterName_;
    QString value_;
};

} // namespace VorlRuntimeQt
