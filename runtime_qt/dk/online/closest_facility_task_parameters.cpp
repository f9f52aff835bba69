/*
 * Writes the parameters of a closest facility search as request items, and reads their defaults
 * from a service's description. A value that still has its "not set" marker is left out of the
 * request, so that the service decides; the three return flags are sent in any case.
 */
#include "runtime_qt/dk/online/closest_facility_task_parameters.h"

#include "runtime_qt/dk/online/directions_items.h"

namespace VorlRuntimeQt {

QVariantMap ClosestFacilityTaskParameters::generateRequestParams() const {
    QVariantMap items = generate_common_request_params();
    write_directions_items(*this, items);
    // This is also null if the features were deleted after they were set, and the item is then
    // left out.
    if (facilities_)
        items["facilities"] = facilities_->request_value();
    if (incidents_)
        items["incidents"] = incidents_->request_value();
    items["returnCFRoutes"] = Service_json::flag(returnRoutes_);
    items["returnFacilities"] = Service_json::flag(returnFacilities_);
    items["returnIncidents"] = Service_json::flag(returnIncidents_);
    // NaN is not equal even to itself, so it needs this test. A cutoff of 5 is sent as
    // "5.00000000000000", and 0 is sent too.
    if (!qIsNaN(cutoff_))
        items["defaultCutoff"] = QString::number(cutoff_, 'f', 14);
    // Only the lowest int counts as not set, so 0 and other negative counts are sent.
    if (count_ != no_count)
        items["defaultTargetFacilityCount"] = QString::number(count_);
    if (direction_ != DKTravelDirectionServerDefault)
        items["travelDirection"] = DKTravelDirectionToString(direction_);
    if (time_ != 0)
        items["timeOfDay"] = QString::number(time_);
    if (timeUsage_ != DKTimeOfDayUsageServerDefault)
        items["timeOfDayUsage"] = DKTimeOfDayUsageToString(timeUsage_);
    return items;
}

void ClosestFacilityTaskParameters::fromJSON(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void ClosestFacilityTaskParameters::fromVariantMap(const QVariantMap& json) {
    using Self = ClosestFacilityTaskParameters;
    const Service_defaults defaults(json, *this);
    defaults.add_common();
    read_directions_defaults<Self>(defaults);
    // The description says "defaultCutoffValue" and "facilityCount" where a request says
    // "defaultCutoff" and "defaultTargetFacilityCount", so its keys cannot be shared with
    // generateRequestParams.
    defaults.read("defaultCutoffValue", &Self::setDefaultCutoff);
    defaults.read("facilityCount", &Self::setDefaultTargetFacilityCount);
    defaults.read("travelDirection", &Self::setTravelDirection, &StringToDKTravelDirection);
    defaults.read("timeOfDay", &Self::setTimeOfDay);
    defaults.read("timeOfDayUsage", &Self::setTimeOfDayUsage, &StringToDKTimeOfDayUsage);
}

} // namespace VorlRuntimeQt
