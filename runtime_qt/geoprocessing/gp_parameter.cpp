/*
 * Holds what the kinds of parameter share: writing the entry of name, data type and value, and
 * reading one back before the kind's own readValue gets the rest.
 */
#include "runtime_qt/geoprocessing/gp_parameter.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

GPParameter* GPParameter::clone(QObject* parent) const {
    return new GPParameter(name_, dataType_, parent);
}

QVariantMap GPParameter::generateRequestParams() const {
    return {{"paramName", Service_json::text(name_)},
            {"dataType", Service_json::text(dataType_)},
            {"value", generateValueParams()}};
}

QVariant GPParameter::generateValueParams() const {
    qWarning("WARNING: GPParameter::generateValueParams() called.");
    return {};
}

void GPParameter::readValue(const QVariantMap&) {
    qWarning("WARNING: GPParameter::fromJson() called.");
}

void GPParameter::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void GPParameter::fromVariantMap(const QVariantMap& json) {
    name_ = json.value("paramName", name_).toString();
    QVariantMap members = json;
    // Gone before readValue, since a kind that takes the first scalar it finds could mistake the
    // name for its value.
    members.remove("paramName");
    members.remove("dataType");
    // An object is spread out, so {"value": {"distance": 5}} reaches readValue as {"distance": 5}.
    if (members.value("value").userType() == QMetaType::QVariantMap)
        members.insert(members.take("value").toMap());
    readValue(members);
}

} // namespace VorlRuntimeQt
