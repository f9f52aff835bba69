/*
 * Reads and writes the time options of a layer as JSON, key by key. fromJson() goes through
 * fromVariantMap(), and the units pass through a list of texts whose positions serve as the
 * numbers of the enumeration.
 */
#include "runtime_qt/services/time_options.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/services/service_json.h"

namespace VorlRuntimeQt {

namespace {

// In the order of the enumeration.
const QStringList& time_unit_literals() {
    // The index is cast to the unit and back: "vorlTimeUnitsDays" stands at 6 and is read as unit
    // 6. A text put in the middle shifts all that follow, so the enumeration must change with it.
    static const QStringList literals{
        "vorlTimeUnitsUnknown", "vorlTimeUnitsCenturies",   "vorlTimeUnitsDecades",
        "vorlTimeUnitsYears",   "vorlTimeUnitsMonths",      "vorlTimeUnitsWeeks",
        "vorlTimeUnitsDays",    "vorlTimeUnitsHours",       "vorlTimeUnitsMinutes",
        "vorlTimeUnitsSeconds", "vorlTimeUnitsMilliseconds"};
    return literals;
}

} // namespace

TimeOptions* TimeOptions::clone(QObject* parent) const {
    auto* copy = new TimeOptions(parent);
    copy->values_ = values_;
    return copy;
}

void TimeOptions::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void TimeOptions::fromVariantMap(const QVariantMap& json) {
    // A missing key sets its value to false or 0; only the units can keep what they had.
    values_.useTime = json["useTime"].toBool();
    values_.cumulative = json["timeDataCumulative"].toBool();
    values_.offset = json["timeOffset"].toInt();
    values_.units = unitsFromString(json["timeOffsetUnits"].toString(), values_.units);
}

QString TimeOptions::toJson() const {
    return JSON_helper::variant_map_to_JSON({{"useTime", values_.useTime},
                                             {"timeDataCumulative", values_.cumulative},
                                             {"timeOffset", values_.offset},
                                             {"timeOffsetUnits", unitsToString(values_.units)}});
}

QString TimeOptions::unitsToString(TimeOptionsUnits units) {
    // A number outside the list gives an empty text, where at() or [] would go out of range.
    return time_unit_literals().value(units, "");
}

TimeOptionsUnits TimeOptions::unitsFromString(const QString& text, TimeOptionsUnits current) {
    if (text.isEmpty())
        return current;
    // indexOf() gives -1 for an unlisted text, which becomes 0, the unknown unit. So an unlisted
    // text replaces `current`, while an empty one keeps it.
    return TimeOptionsUnits(std::max(time_unit_literals().indexOf(text), 0));
}

} // namespace VorlRuntimeQt
