/*
 * Writes a script's solve settings through to the runtime's parameters, which hold them; the
 * getters read them back from there. The simple setters go through `assign`, which sets the value
 * whatever it was, then gives the former value and the one read back to `tellIfOther`. Barriers
 * first pass through `keepFeatures`, because the runtime takes a plain pointer whose owner has to
 * be kept. The attribute parameter values form a list that QML edits, and its kept references
 * change together with the runtime's list.
 */
#include "runtime_qml/dk/model/qml_dk_task_parameters.h"

#include "runtime_qml/base/qml_list.h"

using VorlRuntimeQt::AttributeParameterValue;

QmlDKTaskParameters::QmlDKTaskParameters(Runtime* parameters, QObject* parent)
    : QmlObject(parent), m_parameters(parameters) {
    // As a child, the runtime object is deleted with this wrapper. It is used unchecked, so it
    // must not be null.
    parameters->setParent(this);
}

// Writing true over false, for instance, gives `tellIfOther` false as the former value and
// whatever the runtime then returns as the new one.
void QmlDKTaskParameters::setReturnZ(bool value) {
    assign(&Runtime::isReturnZ, &Runtime::setReturnZ, value, &QmlDKTaskParameters::returnZChanged);
}

void QmlDKTaskParameters::setUseHierarchy(bool value) {
    assign(&Runtime::useHierarchy, &Runtime::setUseHierarchy, value,
           &QmlDKTaskParameters::useHierarchyChanged);
}

void QmlDKTaskParameters::setOutputGeometryPrecision(double value) {
    assign(&Runtime::outputGeometryPrecision, &Runtime::setOutputGeometryPrecision, value,
           &QmlDKTaskParameters::outputGeometryPrecisionChanged);
}

// An enum must first pass `acceptEnum`; if it doesn't, `assign` returns before the setter and the
// signal.
void QmlDKTaskParameters::setOutputGeometryPrecisionUnits(QmlEnums::VorlUnit value) {
    assign(&Runtime::outputGeometryPrecisionUnits, &Runtime::setOutputGeometryPrecisionUnits, value,
           &QmlDKTaskParameters::outputGeometryPrecisionUnitsChanged);
}

void QmlDKTaskParameters::setRestrictUTurns(QmlEnums::UTurnRestriction value) {
    assign(&Runtime::restrictUTurns, &Runtime::setRestrictUTurns, value,
           &QmlDKTaskParameters::restrictUTurnsChanged);
}

void QmlDKTaskParameters::setRestrictionAttributeNames(const QStringList& value) {
    assign(&Runtime::restrictionAttributeNames, &Runtime::setRestrictionAttributeNames, value,
           &QmlDKTaskParameters::restrictionAttributeNamesChanged);
}

void QmlDKTaskParameters::setImpedanceAttributeName(const QString& value) {
    assign(&Runtime::impedanceAttributeName, &Runtime::setImpedanceAttributeName, value,
           &QmlDKTaskParameters::impedanceAttributeNameChanged);
}

void QmlDKTaskParameters::setAccumulateAttributeNames(const QStringList& value) {
    assign(&Runtime::accumulateAttributeNames, &Runtime::setAccumulateAttributeNames, value,
           &QmlDKTaskParameters::accumulateAttributeNamesChanged);
}

// The signal also serves `outputLinesString`, which is derived from the same value.
void QmlDKTaskParameters::setOutputLines(QmlEnums::DKOutputLine value) {
    assign(&Runtime::outputLines, &Runtime::setOutputLines, value,
           &QmlDKTaskParameters::outputLinesChanged);
}

// An object that isn't accepted doesn't end the call: a default-constructed spatial reference
// replaces the former one, and `value` is not dereferenced.
void QmlDKTaskParameters::setOutSpatialReference(QmlSpatialReference* value) {
    const bool given =
        acceptObject("outSpatialReference", &QmlDKTaskParameters::setOutSpatialReference, value);
    assign(&Runtime::outSpatialReference, &Runtime::setOutSpatialReference,
           given ? value->rtSpatialReference() : VorlRuntimeQt::SpatialReference(),
           &QmlDKTaskParameters::outSpatialReferenceChanged);
}

void QmlDKTaskParameters::setReturnPointBarriers(bool value) {
    assign(&Runtime::isReturnPointBarriers, &Runtime::setReturnPointBarriers, value,
           &QmlDKTaskParameters::returnPointBarriersChanged);
}

void QmlDKTaskParameters::setReturnPolylineBarriers(bool value) {
    assign(&Runtime::isReturnPolylineBarriers, &Runtime::setReturnPolylineBarriers, value,
           &QmlDKTaskParameters::returnPolylineBarriersChanged);
}

void QmlDKTaskParameters::setReturnPolygonBarriers(bool value) {
    assign(&Runtime::isReturnPolygonBarriers, &Runtime::setReturnPolygonBarriers, value,
           &QmlDKTaskParameters::returnPolygonBarriersChanged);
}

// The name serves both the warning about null and the choice of the references to keep, so it has
// to match the property.
void QmlDKTaskParameters::setPointBarriers(QmlDKFeatures* value) {
    assignFeatures("pointBarriers", &Runtime::pointBarriers, &Runtime::setPointBarriers, value,
                   &QmlDKTaskParameters::pointBarriersChanged);
}

void QmlDKTaskParameters::setPolylineBarriers(QmlDKFeatures* value) {
    assignFeatures("polylineBarriers", &Runtime::polylineBarriers, &Runtime::setPolylineBarriers,
                   value, &QmlDKTaskParameters::polylineBarriersChanged);
}

void QmlDKTaskParameters::setPolygonBarriers(QmlDKFeatures* value) {
    assignFeatures("polygonBarriers", &Runtime::polygonBarriers, &Runtime::setPolygonBarriers,
                   value, &QmlDKTaskParameters::polygonBarriersChanged);
}

// Runs while the arguments of `assign` are evaluated, so the owner is kept before the runtime gets
// the pointer.
VorlRuntimeQt::DKFeatures* QmlDKTaskParameters::keepFeatures(const char* property,
                                                             QmlDKFeatures* features) {
    // Null brings a warning but still goes through: the former references are dropped and the
    // runtime is given null.
    if (!features)
        setPropertyNullWarning(property);
    VorlRuntimeQt::DKFeatures* const rtFeatures = features ? features->rtDKFeatures() : nullptr;
    ScriptReferences& kept = ScriptReferences::of(m_parameters, property);
    kept.clear();
    kept.keepOwnerOf(rtFeatures, this);
    return rtFeatures;
}

QQmlListProperty<QmlAttributeParameterValue> QmlDKTaskParameters::attributeParameterValues() {
    using Self = QmlDKTaskParameters;
    return objectList<&Self::valueCount, &Self::valueAt, &Self::appendValue, &Self::clearValues>(
        this);
}

// `index` isn't checked here and must be below `valueCount()`.
QmlAttributeParameterValue* QmlDKTaskParameters::valueAt(int index) const {
    return getWrapper<AttributeParameterValue, QmlAttributeParameterValue>(
        m_parameters->attributeParameterValues()[index]);
}

void QmlDKTaskParameters::appendValue(QmlAttributeParameterValue* value) {
    if (!acceptElement("attributeParameterValues", value))
        return;
    m_keptValues.keepOwnerOf(value->rtObject(), this);
    // The setter takes a whole list, so with two values there, the runtime is handed three.
    // Nothing here looks for duplicates.
    m_parameters->setAttributeParameterValues(m_parameters->attributeParameterValues()
                                              << value->rtObject());
    emit attributeParameterValuesChanged();
}

// Both sides are emptied together, as a pointer left in the runtime's list would have no kept
// owner. The signal comes even if the list was already empty.
void QmlDKTaskParameters::clearValues() {
    m_keptValues.clear();
    m_parameters->setAttributeParameterValues({});
    emit attributeParameterValuesChanged();
}
