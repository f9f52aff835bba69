/*
 * Writes the settings that all kinds of solve share as the items of a service request, and
 * translates the enums to and from the service's words. Each enum has one table that serves both
 * directions, and the static converters only look things up in it.
 * generate_common_request_params() leaves out what is unset, so that the service applies its own
 * defaults; a derived kind has to add its own items, the output lines among them.
 */
#include "runtime_qt/dk/model/dk_task_parameters.h"

#include "runtime_qt/core/literals.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/tasks/request_values.h"

namespace VorlRuntimeQt {
namespace {

// The value in front of the pairs is what an unknown text reads as. A new enumerator needs a pair
// here, or it has no word of its own. Tables like this are built during static initialization, so
// initializers in other source files should not call the converters: the table may not exist yet.
const Literals<DKOutputLine> output_line_literals{
    DKOutputLineServerDefault,
    {{DKOutputLineNoLine, "vorlDKOutputLineNone"},
     {DKOutputLineStraight, "vorlDKOutputLineStraight"},
     {DKOutputLineTrueShape, "vorlDKOutputLineTrueShape"},
     {DKOutputLineTrueShapeWithMeasure, "vorlDKOutputLineTrueShapeWithMeasure"},
     {DKOutputLineServerDefault, "default"}}};

const Literals<UTurnRestriction> u_turn_literals{
    UTurnRestrictionServerDefault,
    {{UTurnRestrictionAllowBacktrack, "vorlNFSBAllowBacktrack"},
     {UTurnRestrictionAtDeadEndsOnly, "vorlNFSBAtDeadEndsOnly"},
     {UTurnRestrictionNoBackTrack, "vorlNFSBNoBacktrack"},
     {UTurnRestrictionAtDeadEndsAndIntersections, "vorlNFSBAtDeadEndsAndIntersections"},
     {UTurnRestrictionServerDefault, "default"}}};

const Literals<DKOutputPolygon> output_polygon_literals{
    DKOutputPolygonServerDefault,
    {{DKOutputPolygonNoOutput, "vorlDKOutputPolygonNone"},
     {DKOutputPolygonSimplified, "vorlDKOutputPolygonSimplified"},
     {DKOutputPolygonDetailed, "vorlDKOutputPolygonDetailed"},
     {DKOutputPolygonServerDefault, "default"}}};

const Literals<DKTravelDirection> travel_direction_literals{
    DKTravelDirectionServerDefault,
    {{DKTravelDirectionFromFacility, "vorlDKTravelDirectionFromFacility"},
     {DKTravelDirectionToFacility, "vorlDKTravelDirectionToFacility"},
     {DKTravelDirectionServerDefault, "default"}}};

// The standard type has no pair: DirectionsOutputTypeToString() supplies its word, and reading
// that word back ends at the value in front.
const Literals<DirectionsOutputType> output_type_literals{
    DirectionsOutputTypeStandard,
    {{DirectionsOutputTypeComplete, "vorlDOTComplete"},
     {DirectionsOutputTypeCompleteNoEvents, "vorlDOTCompleteNoEvents"},
     {DirectionsOutputTypeInstructionsOnly, "vorlDOTInstructionsOnly"},
     {DirectionsOutputTypeSummaryOnly, "vorlDOTSummaryOnly"}}};

// The server default has no pair here, unlike in the tables above for lines, U-turns, polygons and
// travel directions. "default" reads back correctly all the same, because it counts as an unknown
// text.
const Literals<DirectionsLengthUnit> length_unit_literals{
    DirectionsLengthUnitServerDefault,
    {{DirectionsLengthUnitFeet, "vorlDKUFeet"},
     {DirectionsLengthUnitKilometers, "vorlDKUKilometers"},
     {DirectionsLengthUnitMeters, "vorlDKUMeters"},
     {DirectionsLengthUnitMiles, "vorlDKUMiles"},
     {DirectionsLengthUnitNauticalMiles, "vorlDKUNauticalMiles"},
     {DirectionsLengthUnitYards, "vorlDKUYards"}}};

const Literals<DKTimeOfDayUsage> time_usage_literals{
    DKTimeOfDayUsageServerDefault,
    {{DKTimeOfDayUsageStartTime, "vorlDKTimeOfDayUseAsStartTime"},
     {DKTimeOfDayUsageEndTime, "vorlDKTimeOfDayUseAsEndTime"},
     {DKTimeOfDayUsageNotUsed, "vorlDKTimeOfDayNotUsed"}}};

// Values deleted by their owner are null by now and are skipped, so the result can be shorter than
// the list.
QVariantList write_parameter_values(const QList<AttributeParameterValue*>& values) {
    QVariantList written;
    for (const AttributeParameterValue* const value : values) {
        if (!value)
            continue;
        written.append(QVariantMap{{"attributeName", Service_json::text(value->attributeName())},
                                   {"parameterName", Service_json::text(value->parameterName())},
                                   {"value", Service_json::text(value->value())}});
    }
    return written;
}

} // namespace

// Overwrites the impedance and the accumulated costs, even with empty ones, which then drop out of
// the request. Restrictions and the other settings here stay as they were set.
void DKTaskParameters::take_attributes(const Solve_attributes& attributes) {
    impedance_ = attributes.impedance;
    accumulate_ = attributes.accumulate;
}

QVariantMap DKTaskParameters::generate_common_request_params() const {
    QVariantMap items;
    // Only the first entry names std::pair, and the others take their type from it. The pointers
    // are copied as QPointer, so barriers that were never set and barriers since deleted both fail
    // the test below.
    for (const auto& [key, barriers] : {std::pair("barriers", pointBarriers_),
                                        {"polylineBarriers", polylineBarriers_},
                                        {"polygonBarriers", polygonBarriers_}}) {
        if (barriers)
            items[key] = barriers->request_value();
    }
    // A false flag is not sent at all, so the service cannot tell it from one that was never set.
    for (const auto& [key, wanted] : {std::pair("returnBarriers", returnPointBarriers_),
                                      {"returnPolylineBarriers", returnPolylineBarriers_},
                                      {"returnPolygonBarriers", returnPolygonBarriers_},
                                      {"returnZ", returnZ_}}) {
        if (wanted)
            items[key] = true;
    }
    // The test counts deleted values too, so if all are gone, an empty list is still sent.
    if (!values_.isEmpty())
        items["attributeParameterValues"] = write_parameter_values(attributeParameterValues());
    // A reference with a positive WKID goes as the bare number, such as 4326; any other that is
    // not empty is written out by Request_values.
    if (!outReference_.isEmpty()) {
        items["outSR"] = outReference_.wkid() > 0 ? outReference_.wkid()
                                                  : Request_values::Reference::write(outReference_);
    }
    // Names are joined without spaces, so "Time" and "Length" become "Time,Length".
    if (!accumulate_.isEmpty())
        items["accumulateAttributeNames"] = accumulate_.join(',');
    if (!impedance_.isEmpty())
        items["impedanceAttributeName"] = impedance_;
    if (!restrictions_.isEmpty())
        items["restrictionAttributeNames"] = restrictions_.join(',');
    // The word "default" from the table is thus never sent from here; the missing item stands for
    // it.
    if (uTurns_ != UTurnRestrictionServerDefault)
        items["restrictUTurns"] = UTurnRestrictionToString(uTurns_);
    // This tests whether a value was set, not the value itself: a false that was set is sent,
    // although useHierarchy() also reads false when nothing was set.
    if (hierarchy_)
        items["useHierarchy"] = *hierarchy_;
    // NaN marks the unset state and equals nothing, not even itself, hence qIsNaN(). A precision
    // of 0 counts as set and is sent.
    if (!qIsNaN(precision_))
        items["outputGeometryPrecision"] = precision_;
    // The units do not depend on the precision: either can be sent without the other.
    if (precisionUnits_ != VorlUnit::Unknown)
        items["outputGeometryPrecisionUnits"] = Unit::VorlUnitToString(precisionUnits_);
    return items;
}

QString DKTaskParameters::DKOutputLineToString(DKOutputLine value) {
    return output_line_literals.text(value);
}

DKOutputLine DKTaskParameters::StringToDKOutputLine(const QString& text) {
    return output_line_literals.value(text);
}

QString DKTaskParameters::UTurnRestrictionToString(UTurnRestriction value) {
    return u_turn_literals.text(value);
}

UTurnRestriction DKTaskParameters::StringToUTurnRestriction(const QString& text) {
    return u_turn_literals.value(text);
}

QString DKTaskParameters::DKOutputPolygonToString(DKOutputPolygon value) {
    return output_polygon_literals.text(value);
}

DKOutputPolygon DKTaskParameters::StringToDKOutputPolygon(const QString& text) {
    return output_polygon_literals.value(text);
}

QString DKTaskParameters::DKTravelDirectionToString(DKTravelDirection value) {
    return travel_direction_literals.text(value);
}

DKTravelDirection DKTaskParameters::StringToDKTravelDirection(const QString& text) {
    return travel_direction_literals.value(text);
}

QString DKTaskParameters::DirectionsOutputTypeToString(DirectionsOutputType value) {
    // The second argument is the word for the standard type, which the table leaves out.
    return output_type_literals.text(value, "vorlDOTStandard");
}

// "vorlDOTStandard" and an unknown text give the same value, so a caller cannot detect a misspelt
// word by the result.
DirectionsOutputType DKTaskParameters::StringToDirectionsOutputType(const QString& text) {
    return output_type_literals.value(text);
}

QString DKTaskParameters::DirectionsLengthUnitToString(DirectionsLengthUnit value) {
    // Without this word the server default would have no text, as its table has no pair for it.
    return length_unit_literals.text(value, "default");
}

DirectionsLengthUnit DKTaskParameters::StringToDirectionsLengthUnit(const QString& text) {
    return length_unit_literals.value(text);
}

QString DKTaskParameters::DKTimeOfDayUsageToString(DKTimeOfDayUsage value) {
    // As with the length units, the word for the server default is given here and not in the
    // table.
    return time_usage_literals.text(value, "default");
}

DKTimeOfDayUsage DKTaskParameters::StringToDKTimeOfDayUsage(const QString& text) {
    return time_usage_literals.value(text);
}

} // namespace VorlRuntimeQt
