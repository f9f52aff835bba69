/*
 * Makes parameters of the right kind from a data type's name. One table pairs each kind's name
 * with two functions that construct it, and both creators search it from the top:
 * createFromVariantMap wants the exact name, while createPrototype accepts a text that contains
 * it. An unmatched name gives null.
 */
#include "runtime_qt/geoprocessing/gp_record_sets.h"
#include "runtime_qt/geoprocessing/gp_values.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {
namespace {

struct Parameter_kind {
    const char* name;
    GPParameter* (*named)(const QString& name, QObject* parent);
    GPParameter* (*nameless)();
};

template <class Kind>
constexpr Parameter_kind kind_row{
    Kind::typeName,
    [](const QString& name, QObject* parent) -> GPParameter* { return new Kind(name, parent); },
    []() -> GPParameter* { return new Kind; }};

// A name comes before those that are a part of it.
constexpr Parameter_kind parameter_kinds[] = {
    kind_row<GPBoolean>,
    kind_row<GPDataFile>,
    kind_row<GPDate>,
    kind_row<GPDouble>,
    kind_row<GPFeatureRecordSetLayer>,
    kind_row<GPLinearUnit>,
    kind_row<GPLong>,
    kind_row<GPRasterDataLayer>,
    kind_row<GPRasterData>,
    kind_row<GPRecordSet>,
    kind_row<GPString>,
};

} // namespace

GPParameter* GPParameter::createFromJson(const QString& json, QObject* parent) {
    return createFromVariantMap(Service_json::parse(json), parent);
}

GPParameter* GPParameter::createFromVariantMap(const QVariantMap& json, QObject* parent) {
    const QString dataType = json.value("dataType").toString();
    for (const Parameter_kind& kind : parameter_kinds) {
        if (dataType != kind.name)
            continue;
        // Deletes the parameter if reading its value throws.
        std::unique_ptr<GPParameter> parameter(kind.named(json["paramName"].toString(), parent));
        // An empty or null value leaves the parameter as constructed, but 0 and false are read, as
        // their texts "0" and "false" are not empty.
        if (!json["value"].toString().isEmpty() || !json["value"].toMap().isEmpty())
            parameter->fromVariantMap(json);
        return parameter.release();
    }
    return nullptr;
}

GPParameter* GPParameter::createPrototype(const QString& dataType) {
    for (const Parameter_kind& kind : parameter_kinds) {
        // The order of the table decides here: "GPRasterDataLayer" also contains "GPRasterData",
        // but meets its own row first.
        if (dataType.contains(kind.name))
            return kind.nameless();
    }
    return nullptr;
}

} // namespace VorlRuntimeQt
