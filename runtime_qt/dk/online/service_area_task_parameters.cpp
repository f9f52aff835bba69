/*
 * The settings of a service area search are written into a request and set from a service's
 * description. NaN, 0, an empty list, an empty optional or a server default marks a setting as
 * unset; it stays out of the request and the service decides. One table of flags serves both
 * directions, so a flag added to it is written and read without more code.
 */
#include "runtime_qt/dk/online/service_area_task_parameters.h"

#include "runtime_qt/core/record.h"
#include "runtime_qt/dk/online/service_defaults.h"
#include "runtime_qt/services/base/service_json.h"

#include <QLocale>

namespace VorlRuntimeQt {
namespace {

// Each number gets the shortest text that reads back as the same value, and NaN is skipped: 5, NaN
// and 7.5 give "5,7.5".
QString write_breaks(const QList<double>& breaks) {
    QStringList texts;
    for (const double value : breaks) {
        if (!qIsNaN(value))
            texts.append(QString::number(value, 'g', QLocale::FloatingPointShortest));
    }
    return texts.join(',');
}

} // namespace

// The header fixes the size of this table at 6, so another row needs that number raised too.
const ServiceAreaTaskParameters::Flag ServiceAreaTaskParameters::flags_[] = {
    {"mergeSimilarPolygonRanges", &ServiceAreaTaskParameters::mergeRanges_},
    {"overlapLines", &ServiceAreaTaskParameters::overlapLines_},
    {"overlapPolygons", &ServiceAreaTaskParameters::overlapPolygons_},
    {"splitLinesAtBreaks", &ServiceAreaTaskParameters::splitLines_},
    {"splitPolygonsAtBreaks", &ServiceAreaTaskParameters::splitPolygons_},
    {"trimOuterPolygon", &ServiceAreaTaskParameters::trim_},
};

QVariantMap ServiceAreaTaskParameters::generateRequestParams() const {
    QVariantMap items = generate_common_request_params();
    if (outputLines() != DKOutputLineServerDefault && outputLines() != DKOutputLineStraight)
        items["outputLines"] = DKOutputLineToString(outputLines());
    if (facilities_)
        items["facilities"] = facilities_->request_value();
    if (returnFacilities_)
        items["returnFacilities"] = true;
    if (!breaks_.isEmpty())
        items["defaultBreaks"] = write_breaks(breaks_);
    if (!excludedSources_.isEmpty())
        items["excludeSourcesFromPolygons"] = excludedSources_.join(',');
    if (outputPolygons_ != DKOutputPolygonServerDefault)
        items["outputPolygons"] = DKOutputPolygonToString(outputPolygons_);
    for (const auto& [key, flag] : flags_) {
        // This asks whether the flag was set, not whether it is true. A flag set to false must be
        // sent, since the service's own default may be true.
        if (this->*flag)
            items[key] = *(this->*flag);
    }
    if (!qIsNaN(trimDistance_))
        items["trimPolygonDistance"] = trimDistance_;
    if (trimUnits_ != VorlUnit::Unknown)
        items["trimPolygonDistanceUnits"] = Unit::VorlUnitToString(trimUnits_);
    if (time_ != 0)
        items["timeOfDay"] = time_;
    if (direction_ != DKTravelDirectionServerDefault)
        items["travelDirection"] = DKTravelDirectionToString(direction_);
    return items;
}

void ServiceAreaTaskParameters::fromJSON(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void ServiceAreaTaskParameters::fromVariantMap(const QVariantMap& json) {
    using Self = ServiceAreaTaskParameters;
    const Service_defaults defaults(json, *this);
    // Attribute parameter values that were set before are kept, and those of the description come
    // after them.
    defaults.add_common();
    if (const QVariantList breaks = json["defaultBreaks"].toList(); !breaks.isEmpty())
        breaks_ = Json_codec<QList<double>>::read(breaks);
    // These names are added to the earlier ones, whereas the breaks above replace theirs: "A" set
    // before and "B" described give both.
    excludedSources_ +=
        defaults.find<QStringList>("excludeSourcesFromPolygons").value_or(QStringList());
    for (const auto& [key, flag] : flags_) {
        // Only a value that was found is stored; storing an empty optional would unset a flag
        // chosen before.
        if (const std::optional<bool> value = defaults.find<bool>(key))
            this->*flag = value;
    }
    // The common settings have already read "outputLineType" through the same setter, so this key
    // wins where a description has both.
    defaults.read("outputLines", &Self::setOutputLines, &StringToDKOutputLine);
    defaults.read("outputPolygons", &Self::setOutputPolygons, &StringToDKOutputPolygon);
    defaults.read("trimPolygonDistance", &Self::setTrimPolygonDistance);
    defaults.read("trimPolygonDistanceUnits", &Self::setTrimPolygonDistanceUnits,
                  &Unit::StringToVorlUnit);
    defaults.read("travelDirection", &Self::setTravelDirection, &StringToDKTravelDirection);
    defaults.read("timeOfDay", &Self::setTimeOfDay);
}

} // namespace VorlRuntimeQt
