#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/dk/model/lent_object.h"
#include "runtime_qt/dk/model/network_description.h"

// The QML type AttributeParameter is a named setting of a network attribute, with its default.
class QmlAttributeParameter : public QmlValue<VorlRuntimeQt::AttributeParameter> {
    Q_OBJECT
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QString defaultValue READ defaultValue CONSTANT)

public:
    using QmlValue::QmlValue;

    // Such as "Vehicle Height".
    QString name() const { return m_value.name(); }
    // What counts unless a solve's `attributeParameterValues` say otherwise.
    QString defaultValue() const { return m_value.defaultValue(); }
};

// The QML type CostAttribute is something that a solve can minimize or add up, such as time.
class QmlCostAttribute : public QmlValue<VorlRuntimeQt::CostAttribute> {
    Q_OBJECT
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QmlEnums::AttributeUnits units READ units CONSTANT)
    Q_PROPERTY(QString unitsString READ unitsString CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlAttributeParameter> parameters READ parameters CONSTANT)

public:
    using QmlValue::QmlValue;

    // The name by which parameters refer to it, such as "TravelTime".
    QString name() const { return m_value.name(); }
    // The unit in which it counts.
    QmlEnums::AttributeUnits units() const { return m_value.units(); }
    // `units` as services call it.
    QString unitsString() const {
        return VorlRuntimeQt::AttributeUnitsUtils::toString(m_value.units());
    }
    // The attribute's settings, which `attributeParameterValues` can change for a solve.
    QQmlListProperty<QmlAttributeParameter> parameters() {
        return valueList<QmlAttributeParameter, &QmlCostAttribute::rtParameters>(this);
    }

private:
    QList<VorlRuntimeQt::AttributeParameter> rtParameters() const { return m_value.parameters(); }
};

// The QML type RestrictionAttribute is something that a solve can forbid, avoid or prefer.
class QmlRestrictionAttribute : public QmlValue<VorlRuntimeQt::RestrictionAttribute> {
    Q_OBJECT
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QString restrictionUsageName READ restrictionUsageName CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlAttributeParameter> parameters READ parameters CONSTANT)

public:
    using QmlValue::QmlValue;

    // The name by which parameters refer to it, such as "Oneway".
    QString name() const { return m_value.name(); }
    // The parameter that says how strictly it applies.
    QString restrictionUsageName() const { return m_value.restrictionUsageName(); }
    // The attribute's settings, which `attributeParameterValues` can change for a solve.
    QQmlListProperty<QmlAttributeParameter> parameters() {
        return valueList<QmlAttributeParameter, &QmlRestrictionAttribute::rtParameters>(this);
    }

private:
    QList<VorlRuntimeQt::AttributeParameter> rtParameters() const { return m_value.parameters(); }
};

// The QML type NetworkDescription lists what a solve on a network may choose from.
class QmlNetworkDescription : public QmlValue<VorlRuntimeQt::NetworkDescription> {
    Q_OBJECT
    Q_PROPERTY(QString name READ name NOTIFY objectChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlCostAttribute> costAttributes READ costAttributes NOTIFY objectChanged)
    Q_PROPERTY(QQmlListProperty<QmlRestrictionAttribute> restrictionAttributes READ
                   restrictionAttributes NOTIFY objectChanged)
    Q_PROPERTY(QVariant supportedDirectionsLanguages READ supportedDirectionsLanguages NOTIFY
                   objectChanged)
    Q_PROPERTY(
        QVariant supportedDirectionsStyles READ supportedDirectionsStyles NOTIFY objectChanged)
    Q_PROPERTY(QVariant restrictionUsageParameterValues READ restrictionUsageParameterValues NOTIFY
                   objectChanged)
    // Can only be written, with a service's description.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // The name of the network.
    QString name() const { return m_value.name(); }
    // What can be the `impedanceAttributeName`, or be among the `accumulateAttributeNames`.
    QQmlListProperty<QmlCostAttribute> costAttributes() {
        return keptList<&QmlNetworkDescription::m_costs, &QmlNetworkDescription::rtCosts>(this);
    }
    // What can be among the `restrictionAttributeNames`.
    QQmlListProperty<QmlRestrictionAttribute> restrictionAttributes() {
        return keptList<&QmlNetworkDescription::m_restrictions,
                        &QmlNetworkDescription::rtRestrictions>(this);
    }
    // What can be the `directionsLanguage`, such as "en".
    QStringList supportedDirectionsLanguages() const {
        return m_value.supportedDirectionsLanguages();
    }
    // What can be the `directionsStyleName`.
    QStringList supportedDirectionsStyles() const { return m_value.supportedDirectionsStyles(); }
    // What the usage parameter of a restriction may be set to, from "Prohibited" to "Prefer_High".
    QStringList restrictionUsageParameterValues() const {
        return m_value.restrictionUsageParameterValues();
    }

private:
    QList<VorlRuntimeQt::CostAttribute> rtCosts() const { return m_value.costAttributes(); }
    QList<VorlRuntimeQt::RestrictionAttribute> rtRestrictions() const {
        return m_value.restrictionAttributes();
    }

    KeptWrappers<QmlCostAttribute> m_costs;
    KeptWrappers<QmlRestrictionAttribute> m_restrictions;
};

// The QML type AttributeParameterValue sets one parameter of one network attribute for a solve.
class QmlAttributeParameterValue : public QmlObject {
    Q_OBJECT
    // The network attribute that has the parameter.
    QML_PROPERTY(QString, attributeName, setAttributeName, *m_value)
    // The name of the parameter.
    QML_PROPERTY(QString, parameterName, setParameterName, *m_value)
    // A number, or one of a network description's `restrictionUsageParameterValues`.
    QML_PROPERTY(QString, value, setValue, *m_value)
    // Can only be written, with the names of these properties.
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::AttributeParameterValue;

    explicit QmlAttributeParameterValue(QObject* parent = nullptr)
        : QmlAttributeParameterValue(nullptr, parent) {}
    // The value stays its owner's.
    QmlAttributeParameterValue(Runtime* value, QObject* parent)
        : QmlObject(parent), m_value(value, this) {}

    Runtime* rtObject() const override { return m_value.get(); }

    void setJson(const QVariantMap& json) override {
        m_value->fromVariantMap(json);
        emitPropertiesChanged();
    }

private:
    LentObject<Runtime> m_value;
};
