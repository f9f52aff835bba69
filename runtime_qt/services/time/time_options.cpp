/*
 * Binds the values of TimeOptions to their JSON keys and the units to their texts. One table of
 * units serves both the JSON row and the two static conversions, so a new unit needs its text in
 * one place only.
 */
#include "runtime_qt/services/time/time_options.h"

namespace VorlRuntimeQt {

namespace {

const Literals<TimeOptionsUnits>& time_unit_literals() {
    // Built at the first call, so other static objects may use it whatever the order in which they
    // are set up.
    static const Literals<TimeOptionsUnits> literals{
        TimeOptionsUnitsUnknown,
        {
            {TimeOptionsUnitsUnknown, "vorlTimeUnitsUnknown"},
            {TimeOptionsUnitsCenturies, "vorlTimeUnitsCenturies"},
            {TimeOptionsUnitsDecades, "vorlTimeUnitsDecades"},
            {TimeOptionsUnitsYears, "vorlTimeUnitsYears"},
            {TimeOptionsUnitsMonths, "vorlTimeUnitsMonths"},
            {TimeOptionsUnitsWeeks, "vorlTimeUnitsWeeks"},
            {TimeOptionsUnitsDays, "vorlTimeUnitsDays"},
            {TimeOptionsUnitsHours, "vorlTimeUnitsHours"},
            {TimeOptionsUnitsMinutes, "vorlTimeUnitsMinutes"},
            {TimeOptionsUnitsSeconds, "vorlTimeUnitsSeconds"},
            {TimeOptionsUnitsMilliseconds, "vorlTimeUnitsMilliseconds"},
        }};
    return literals;
}

} // namespace

TimeOptions* TimeOptions::clone(QObject* parent) const {
    auto* copy = new TimeOptions(parent);
    // The struct holds the whole state of the object, so a value added to it is copied without a
    // change here.
    copy->values_ = values_;
    return copy;
}

const Record<TimeOptions::Values>& TimeOptions::Values::record() {
    using Row = Record<Values>::Row;
    // The units follow the rule of unitsFromString(): an empty text keeps the present value.
    static const Record<Values> rows{
        Row("useTime", &Values::useTime),
        Row("timeDataCumulative", &Values::cumulative),
        Row("timeOffset", &Values::offset),
        Row("timeOffsetUnits", &Values::units, time_unit_literals()).keeps_if_empty(),
    };
    return rows;
}

QString TimeOptions::unitsToString(TimeOptionsUnits units) {
    return time_unit_literals().text(units);
}

TimeOptionsUnits TimeOptions::unitsFromString(const QString& text, TimeOptionsUnits current) {
    // With days as `current`, an empty text gives days and "vorlTimeUnitsHours" gives hours.
    return text.isEmpty() ? current : time_unit_literals().value(text);
}

} // namespace VorlRuntimeQt
