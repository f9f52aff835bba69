/*
 * Converts units to and from the texts of a service through one table, and fills an attribute
 * parameter value from a service's JSON. JSON text is parsed to a map first, so both forms of
 * input share one reader.
 */
#include "runtime_qt/dk/model/network_attributes.h"

#include "runtime_qt/core/literals.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

// AttributeUnitsUnknown has no row, so toString passes a text of its own for it.
const Literals<AttributeUnits> attribute_units_literals{
    AttributeUnitsUnknown,
    {{AttributeUnitsFeet, "vorlDKUFeet"},
     {AttributeUnitsMiles, "vorlDKUMiles"},
     {AttributeUnitsMeters, "vorlDKUMeters"},
     {AttributeUnitsKilometers, "vorlDKUKilometers"},
     {AttributeUnitsNauticalMiles, "vorlDKUNauticalMiles"},
     {AttributeUnitsDecimalDegrees, "vorlDKUDecimalDegrees"},
     {AttributeUnitsMinutes, "vorlDKUMinutes"},
     {AttributeUnitsHours, "vorlDKUHours"}}};

} // namespace

AttributeUnits AttributeUnitsUtils::fromString(const QString& text) {
    return attribute_units_literals.value(text);
}

QString AttributeUnitsUtils::toString(AttributeUnits units) {
    return attribute_units_literals.text(units, "vorlUnknownUnits");
}

void AttributeParameterValue::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

// A missing key empties its field, so nothing of an earlier read remains.
void AttributeParameterValue::fromVariantMap(const QVariantMap& json) {
    attributeName_ = json["attributeName"].toString();
    parameterName_ = json["parameterName"].toString();
    value_ = json["value"].toString();
}

} // namespace VorlRuntimeQt
