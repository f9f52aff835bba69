/*
 * The settings that all solves share are read from a service's description and passed to the
 * setters of the parameters. Both public forms end in one private reader; they differ in the
 * attribute parameter values they start it with and in whether empty members are dropped first.
 */
#include "runtime_qt/dk/online/service_defaults.h"

namespace VorlRuntimeQt {

void Service_defaults::replace_common() const {
    read_common_({});
}

void Service_defaults::add_common() const {
    QVariantMap filled;
    for (auto member = json_.begin(); member != json_.end(); ++member) {
        const bool is_list = member->userType() == QMetaType::QVariantList;
        const bool is_text = member->userType() == QMetaType::QString;
        // Numbers, flags and objects pass as they are: of an empty text, an empty list and a 0,
        // only the 0 is kept.
        if (is_list ? !member->toList().isEmpty() : !is_text || !member->toString().isEmpty())
            filled.insert(member.key(), *member);
    }
    Service_defaults(filled, parameters_).read_common_(parameters_.attributeParameterValues());
}

void Service_defaults::read_common_(QList<AttributeParameterValue*> values) const {
    using Base = DKTaskParameters;
    read("impedance", &Base::setImpedanceAttributeName);
    read("restrictions", &Base::setRestrictionAttributeNames);
    read("accumulateAttributeNames", &Base::setAccumulateAttributeNames);
    read("useHierarchy", &Base::setUseHierarchy);
    read("restrictUTurns", &Base::setRestrictUTurns, &Base::StringToUTurnRestriction);
    read("outputLineType", &Base::setOutputLines, &Base::StringToDKOutputLine);

    const auto reference =
        SpatialReference::fromVariantMap(json_["outputSpatialReference"].toMap());
    if (!reference.isEmpty())
        parameters_.setOutSpatialReference(reference);

    // Without this member the setter is not called, so the values set before stay, even when
    // replacing.
    if (const auto elements = find<QVariantList>("attributeParameterValues")) {
        for (const QVariant& element : *elements) {
            // An element that is not an object turns into an empty map and is skipped.
            if (const QVariantMap value = element.toMap(); !value.isEmpty()) {
                values.append(new AttributeParameterValue(&parameters_));
                values.last()->fromVariantMap(value);
            }
        }
        parameters_.setAttributeParameterValues(values);
    }
}

} // namespace VorlRuntimeQt
