/*
 * Reads a service's description of a network into its attributes, languages, styles and defaults,
 * and completes the cost attributes of a solve from them. JSON text becomes a map, and
 * read_attributes_ then joins the parameters of an attribute with their default values.
 * augment_attributes hands the costs and defaults to the core's helper, so it has something to
 * return only once costs_ is filled.
 */
#include "runtime_qt/dk/model/network_description.h"

#include "core/dromik/task/route_task_attribute_helper.h"
#include "runtime_qt/core/core_texts.h"
#include "runtime_qt/core/enum_cast.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

namespace Dromik = Vorl_runtimecore::Dromik;

QStringList NetworkDescription::restrictionUsageParameterValues() {
    return from_core_texts(
        Dromik::Route_task_network_description::get_restriction_usage_parameter_values());
}

// The result of fromVariantMap is dropped here; a caller that must know whether the reading ended
// early calls that one.
void NetworkDescription::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

bool NetworkDescription::fromVariantMap(const QVariantMap& json) {
    // Without a network dataset the name and the attributes stay as they were, and the rest is
    // still read.
    if (const QVariantMap network = json["networkDataset"].toMap(); !network.isEmpty()) {
        name_ = network["name"].toString();
        if (!read_attributes_(network["networkAttributes"].toList(),
                              json["attributeParameterValues"].toList()))
            return false;
    }
    default_language_ = json["defaultLanguage"].toString();
    // The second key counts only if the first is absent; a first key with an empty value still
    // wins.
    default_time_attribute_ =
        json.value("directionsTimeAttribute", json["directionsTimeAttributeName"]).toString();
    default_impedance_ = json["impedance"].toString();
    // The lists grow while the single values above are replaced, so reading twice without clear()
    // repeats entries.
    languages_ += json["directionsSupportedLanguages"].toStringList();
    styles_ += json["directionsStyleNames"].toStringList();
    default_accumulates_ += json["accumulateAttributeNames"].toStringList();
    return true;
}

bool NetworkDescription::read_attributes_(const QVariantList& attributes,
                                          const QVariantList& values) {
    // The key has both names because two attributes may have parameters of the same name. For a
    // repeated pair the last value wins.
    QMap<QPair<QString, QString>, QString> defaults;
    for (const QVariant& element : values) {
        AttributeParameterValue value;
        value.fromVariantMap(element.toMap());
        defaults[{value.attributeName(), value.parameterName()}] = value.value();
    }
    for (const QVariant& element : attributes) {
        const QVariantMap attribute = element.toMap();
        const QString name = attribute["name"].toString();
        QList<AttributeParameter> parameters;
        // A parameter without a value gets "", which is empty but not null.
        for (const QString& parameter : attribute["parameterNames"].toStringList())
            parameters.append({parameter, defaults.value({name, parameter}, "")});

        const QString usage = attribute["usageType"].toString();
        // An attribute of another usage type matches neither branch and is skipped.
        if (usage == "vorlDKUTCost") {
            // Attributes appended before this one stay in the lists.
            if (name.isEmpty())
                return false;
            costs_.append(
                {name, AttributeUnitsUtils::fromString(attribute["units"].toString()), parameters});
        } else if (usage == "vorlDKUTRestriction") {
            restrictions_.append(
                {name, attribute["restrictionUsageParameterName"].toString(), parameters});
        }
    }
    return true;
}

bool NetworkDescription::isEmpty() const {
    return name_.isEmpty() && costs_.isEmpty() && restrictions_.isEmpty() && languages_.isEmpty() &&
           styles_.isEmpty() && default_language_.isEmpty() && default_time_attribute_.isEmpty() &&
           default_impedance_.isEmpty() && default_accumulates_.isEmpty();
}

Solve_attributes NetworkDescription::augment_attributes(const QString& impedance,
                                                        const QStringList& accumulate) const {
    // The empty result has no impedance, so its are_complete() is false.
    if (costs_.isEmpty())
        return {};
    // The two vectors run in parallel: names[i] and units[i] describe costs_[i].
    std::vector<std::string> names;
    std::vector<Dromik::Attribute_units> units;
    for (const CostAttribute& cost : costs_) {
        names.push_back(cost.name().toStdString());
        units.push_back(enumCast<Dromik::Attribute_units>(cost.units()));
    }
    const Dromik::Route_task_attribute_helper helper(names, units, default_impedance_.toStdString(),
                                                     to_core_texts(default_accumulates_),
                                                     default_time_attribute_.toStdString());
    const auto chosen =
        helper.augment_attributes(impedance.toStdString(), to_core_texts(accumulate));
    // The values fill Solve_attributes by position, so their order must follow its members; two
    // swapped strings or factors would still compile.
    return {QString::fromStdString(chosen.impedance_attribute),
            from_core_texts(chosen.accumulate_attributes),
            QString::fromStdString(chosen.time_attribute),
            QString::fromStdString(chosen.distance_attribute),
            chosen.time_to_minutes,
            chosen.distance_to_miles,
            chosen.distance_to_kilometers};
}

} // namespace VorlRuntimeQt
