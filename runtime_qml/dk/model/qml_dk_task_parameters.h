#pragma once

#include "runtime_qml/dk/model/qml_dk_features.h"
#include "runtime_qml/dk/model/qml_network_description.h"
#include "runtime_qml/geometry/qml_spatial_reference.h"
#include "runtime_qt/dk/model/dk_task_parameters.h"

// The QML type DKTaskParameters has the settings that routes, closest facilities and service areas
// share. A task reads them when a solve starts. They keep the features and values that they are
// given.
class QmlDKTaskParameters : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(bool returnZ READ returnZ WRITE setReturnZ NOTIFY returnZChanged)
    Q_PROPERTY(bool useHierarchy READ useHierarchy WRITE setUseHierarchy NOTIFY useHierarchyChanged)
    Q_PROPERTY(double outputGeometryPrecision READ outputGeometryPrecision WRITE
                   setOutputGeometryPrecision NOTIFY outputGeometryPrecisionChanged)
    Q_PROPERTY(QmlEnums::VorlUnit outputGeometryPrecisionUnits READ outputGeometryPrecisionUnits
                   WRITE setOutputGeometryPrecisionUnits NOTIFY outputGeometryPrecisionUnitsChanged)
    Q_PROPERTY(QString outputGeometryPrecisionUnitsString READ outputGeometryPrecisionUnitsString
                   NOTIFY outputGeometryPrecisionUnitsChanged)
    Q_PROPERTY(QmlEnums::UTurnRestriction restrictUTurns READ restrictUTurns WRITE setRestrictUTurns
                   NOTIFY restrictUTurnsChanged)
    Q_PROPERTY(QString restrictUTurnsString READ restrictUTurnsString NOTIFY restrictUTurnsChanged)
    Q_PROPERTY(QStringList restrictionAttributeNames READ restrictionAttributeNames WRITE
                   setRestrictionAttributeNames NOTIFY restrictionAttributeNamesChanged)
    Q_PROPERTY(QString impedanceAttributeName READ impedanceAttributeName WRITE
                   setImpedanceAttributeName NOTIFY impedanceAttributeNameChanged)
    Q_PROPERTY(QStringList accumulateAttributeNames READ accumulateAttributeNames WRITE
                   setAccumulateAttributeNames NOTIFY accumulateAttributeNamesChanged)
    Q_PROPERTY(QmlEnums::DKOutputLine outputLines READ outputLines WRITE setOutputLines NOTIFY
                   outputLinesChanged)
    Q_PROPERTY(QString outputLinesString READ outputLinesString NOTIFY outputLinesChanged)
    Q_PROPERTY(QmlSpatialReference* outSpatialReference READ outSpatialReference WRITE
                   setOutSpatialReference NOTIFY outSpatialReferenceChanged)
    Q_PROPERTY(bool returnPointBarriers READ returnPointBarriers WRITE setReturnPointBarriers NOTIFY
                   returnPointBarriersChanged)
    Q_PROPERTY(bool returnPolylineBarriers READ returnPolylineBarriers WRITE
                   setReturnPolylineBarriers NOTIFY returnPolylineBarriersChanged)
    Q_PROPERTY(bool returnPolygonBarriers READ returnPolygonBarriers WRITE setReturnPolygonBarriers
                   NOTIFY returnPolygonBarriersChanged)
    Q_PROPERTY(QQmlListProperty<QmlAttributeParameterValue> attributeParameterValues READ
                   attributeParameterValues NOTIFY attributeParameterValuesChanged)
    Q_PROPERTY(QmlDKFeatures* pointBarriers READ pointBarriers WRITE setPointBarriers NOTIFY
                   pointBarriersChanged)
    Q_PROPERTY(QmlDKFeatures* polylineBarriers READ polylineBarriers WRITE setPolylineBarriers
                   NOTIFY polylineBarriersChanged)
    Q_PROPERTY(QmlDKFeatures* polygonBarriers READ polygonBarriers WRITE setPolygonBarriers NOTIFY
                   polygonBarriersChanged)

public:
    using Runtime = VorlRuntimeQt::DKTaskParameters;

    Runtime* rtDKTaskParameters() const { return m_parameters; }
    QObject* rtObject() const override { return m_parameters; }

    // Whether a service's results have heights. At first false.
    bool returnZ() const { return m_parameters->isReturnZ(); }
    void setReturnZ(bool value);
    // Whether the solve prefers major roads, which is faster and may miss the best route.
    bool useHierarchy() const { return m_parameters->useHierarchy(); }
    void setUseHierarchy(bool value);
    // How far a service may generalize the lines; NaN leaves that to it.
    double outputGeometryPrecision() const { return m_parameters->outputGeometryPrecision(); }
    void setOutputGeometryPrecision(double value);
    // The unit of `outputGeometryPrecision`.
    QmlEnums::VorlUnit outputGeometryPrecisionUnits() const {
        return enumCast<QmlEnums::VorlUnit>(m_parameters->outputGeometryPrecisionUnits());
    }
    void setOutputGeometryPrecisionUnits(QmlEnums::VorlUnit value);
    // `outputGeometryPrecisionUnits` as services call it.
    QString outputGeometryPrecisionUnitsString() const {
        return VorlRuntimeQt::Unit::VorlUnitToString(m_parameters->outputGeometryPrecisionUnits());
    }
    // Where the vehicle may turn round. With a local solve it may do so at most at dead ends and
    // intersections.
    QmlEnums::UTurnRestriction restrictUTurns() const { return m_parameters->restrictUTurns(); }
    void setRestrictUTurns(QmlEnums::UTurnRestriction value);
    // `restrictUTurns` as services call it.
    QString restrictUTurnsString() const {
        return Runtime::UTurnRestrictionToString(m_parameters->restrictUTurns());
    }
    // The restrictions to heed, by the names in the network description. Those that are left out
    // don't count, but an empty list leaves the choice to a service.
    QStringList restrictionAttributeNames() const {
        return m_parameters->restrictionAttributeNames();
    }
    void setRestrictionAttributeNames(const QStringList& value);
    // The cost that the solve minimizes.
    QString impedanceAttributeName() const { return m_parameters->impedanceAttributeName(); }
    void setImpedanceAttributeName(const QString& value);
    // The costs that it adds up besides. A solve for routes adds a time and a distance where they
    // are missing.
    QStringList accumulateAttributeNames() const {
        return m_parameters->accumulateAttributeNames();
    }
    void setAccumulateAttributeNames(const QStringList& value);
    // Whether routes come with no lines, with straight ones between the stops, or along the
    // streets. A ClosestFacilityTask leaves it to the service.
    QmlEnums::DKOutputLine outputLines() const { return m_parameters->outputLines(); }
    void setOutputLines(QmlEnums::DKOutputLine value);
    // `outputLines` as services call it.
    QString outputLinesString() const {
        return Runtime::DKOutputLineToString(m_parameters->outputLines());
    }
    // The spatial reference of the result's geometries. From a LocalRouteTask, stops and barriers
    // come back in the one that they were given in. Both reading and writing copy it.
    QmlSpatialReference* outSpatialReference() const {
        return writablePart(
            this, "outSpatialReference",
            newScriptObject<QmlSpatialReference>(m_parameters->outSpatialReference()));
    }
    void setOutSpatialReference(QmlSpatialReference* value);

    // Whether the result has the point barriers. At first false.
    bool returnPointBarriers() const { return m_parameters->isReturnPointBarriers(); }
    void setReturnPointBarriers(bool value);
    // Whether the result has the line barriers. At first false.
    bool returnPolylineBarriers() const { return m_parameters->isReturnPolylineBarriers(); }
    void setReturnPolylineBarriers(bool value);
    // Whether the result has the area barriers. At first false.
    bool returnPolygonBarriers() const { return m_parameters->isReturnPolygonBarriers(); }
    void setReturnPolygonBarriers(bool value);
    // These values take the place of the defaults of the network attributes' parameters.
    QQmlListProperty<QmlAttributeParameterValue> attributeParameterValues();

    // A barrier closes its place; with "BarrierType" 2 it adds costs instead, by attributes such as
    // "Attr_Minutes", where the network has a cost of the name "Minutes".
    QmlDKFeatures* pointBarriers() const {
        return QmlDKFeaturesFactory::create(m_parameters->pointBarriers());
    }
    void setPointBarriers(QmlDKFeatures* value);
    // A barrier closes the streets that it covers; with "BarrierType" 1 it scales their costs
    // instead, by attributes as with `pointBarriers`.
    QmlDKFeatures* polylineBarriers() const {
        return QmlDKFeaturesFactory::create(m_parameters->polylineBarriers());
    }
    void setPolylineBarriers(QmlDKFeatures* value);
    // Areas that are closed or, like `polylineBarriers`, only scale the costs in them.
    QmlDKFeatures* polygonBarriers() const {
        return QmlDKFeaturesFactory::create(m_parameters->polygonBarriers());
    }
    void setPolygonBarriers(QmlDKFeatures* value);

signals:
    void returnZChanged();
    void useHierarchyChanged();
    void outputGeometryPrecisionChanged();
    void outputGeometryPrecisionUnitsChanged();
    void restrictUTurnsChanged();
    void restrictionAttributeNamesChanged();
    void impedanceAttributeNameChanged();
    void accumulateAttributeNamesChanged();
    void outputLinesChanged();
    void outSpatialReferenceChanged();
    void returnPointBarriersChanged();
    void returnPolylineBarriersChanged();
    void returnPolygonBarriersChanged();
    void attributeParameterValuesChanged();
    void pointBarriersChanged();
    void polylineBarriersChanged();
    void polygonBarriersChanged();

protected:
    // Takes over the runtime's parameters, so that they outlive the task that made them.
    QmlDKTaskParameters(Runtime* parameters, QObject* parent);

    // Like `change`, but it sets the value whatever it was.
    template <class Parameters, class Getter, class Target, class Value, class Owner>
    void assign(Getter get, void (Parameters::*set)(Target), const Value& value,
                void (Owner::*changed)()) {
        auto* const parameters = static_cast<Parameters*>(m_parameters);
        const auto former = (parameters->*get)();
        if constexpr (std::is_enum_v<Value>) {
            if (!acceptEnum(value))
                return;
            (parameters->*set)(enumCast<Target>(value));
        } else {
            (parameters->*set)(value);
        }
        tellIfOther(former, (parameters->*get)(), changed);
    }

    template <class Getter, class Setter, class Signal>
    void assignFeatures(const char* property, Getter get, Setter set, QmlDKFeatures* features,
                        Signal changed) {
        assign(get, set, keepFeatures(property, features), changed);
    }

    // For the types that have a JSON form.
    template <class Parameters>
    void readDefaults(Parameters* parameters, const QVariantMap& json) {
        if (succeeds([&] { parameters->fromVariantMap(json); }, QmlEnums::CategoryProperty))
            emitPropertiesChanged();
    }

private:
    VorlRuntimeQt::DKFeatures* keepFeatures(const char* property, QmlDKFeatures* features);

    int valueCount() const { return m_parameters->attributeParameterValues().size(); }
    QmlAttributeParameterValue* valueAt(int index) const;
    void appendValue(QmlAttributeParameterValue* value);
    void clearValues();

    Runtime* const m_parameters;
    ScriptReferences m_keptValues;
};
