/*
 * Reads a service's time description from JSON, and copies, compares and prints it. The plain
 * values sit in one struct that is copied and compared whole, while the extent and the export
 * options are child objects behind pointers that may be null and need handling of their own.
 * fromJson() only parses and leaves the work to fromVariantMap().
 */
#include "runtime_qt/services/time/time_info.h"

#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

const Record<TimeReference>& TimeReference::record() {
    static const Record<TimeReference> rows{
        {"timeZone", &TimeReference::timeZone_},
        {"respectsDaylightSaving", &TimeReference::respectsDaylightSaving_}};
    return rows;
}

QString TimeReference::toString() const {
    return QString("TimeReference [timeZone=%1, respectsDaylightSaving=%2]")
        .arg(timeZone_, Service_json::flag(respectsDaylightSaving_));
}

TimeInfo* TimeInfo::clone(QObject* parent) const {
    auto* copy = new TimeInfo(parent);
    copy->values_ = values_;
    // The parts are cloned with the copy as their parent, so they live and die with it and not
    // with this object.
    copy->extent_ = extent_ ? extent_->clone(copy) : nullptr;
    copy->exportOptions_ = exportOptions_ ? exportOptions_->clone(copy) : nullptr;
    return copy;
}

bool TimeInfo::operator==(const TimeInfo& other) const {
    // Two nulls are equal, a null and an object are not, and two objects compare by content.
    const auto same = [](const auto* a, const auto* b) { return a && b ? *a == *b : a == b; };
    return values_ == other.values_ && same(extent_, other.extent_) &&
           same(exportOptions_, other.exportOptions_);
}

void TimeInfo::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void TimeInfo::fromVariantMap(const QVariantMap& json) {
    values_.startField = json["startTimeField"].toString();
    values_.endField = json["endTimeField"].toString();
    values_.trackIdField = json["trackIdField"].toString();
    // Any other number of ends keeps the present extent. A replaced one is not deleted but stays a
    // child of this object, which keeps pointers from timeExtent() usable.
    if (const QVariantList ends = json["timeExtent"].toList(); ends.size() == 2)
        extent_ =
            new TimeExtent(TimeExtent::Core{ends[0].toLongLong(), ends[1].toLongLong()}, this);
    if (const QVariantMap reference = json["timeReference"].toMap(); !reference.isEmpty())
        values_.reference.fromVariantMap(reference);
    // A missing interval becomes 0, just as missing field names become empty.
    values_.interval = json["timeInterval"].toInt();
    values_.units =
        TimeOptions::unitsFromString(json["timeIntervalUnits"].toString(), values_.units);
    if (const QVariantMap options = json["exportOptions"].toMap(); !options.isEmpty()) {
        // A fresh object starts from the defaults, so nothing of earlier options shows through.
        exportOptions_ = new TimeOptions(this);
        exportOptions_->fromVariantMap(options);
    }
}

QString TimeInfo::toString() const {
    // One call of arg() fills all the places in a single pass, so a "%1" inside a field name is
    // not replaced in turn.
    return QString("TimeInfo [startTimeField=%1, endTimeField=%2, trackIdField=%3, timeExtent=%4, "
                   "timeReference=%5, timeInterval=%6, timeIntervalUnits=%7, exportOptions=%8]")
        .arg(values_.startField, values_.endField, values_.trackIdField,
             extent_ ? extent_->toString() : QString(), values_.reference.toString(),
             QString::number(values_.interval), TimeOptions::unitsToString(values_.units),
             exportOptions_ ? exportOptions_->toJson() : QString());
}

} // namespace VorlRuntimeQt
