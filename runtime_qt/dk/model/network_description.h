#pragma once

#include "runtime_qt/dk/model/network_attributes.h"

namespace VorlRuntimeQt {

// Solve attributes are the cost attributes of one solve, with one of time and one of distance among
// them for the totals of its routes. A name is empty where the network has no such attribute.
struct Solve_attributes {
    // Whether the solve should use them in the place of those that it was given.
    bool are_complete() const { return !impedance.isEmpty() && !accumulate.isEmpty(); }

    QString impedance;
    QStringList accumulate;
    QString time;
    QString distance;
    double minutes_per_unit = 1;
    double miles_per_unit = 1;
    double kilometers_per_unit = 1;
};

// A network description lists what a solve on a network, local or behind a service, may choose
// from.
class NetworkDescription {
public:
    QString name() const { return name_; }
    QList<CostAttribute> costAttributes() const { return costs_; }
    QList<RestrictionAttribute> restrictionAttributes() const { return restrictions_; }
    QStringList supportedDirectionsLanguages() const { return languages_; }
    QStringList supportedDirectionsStyles() const { return styles_; }

    // "Prohibited", "Avoid_High" and so on.
    static QStringList restrictionUsageParameterValues();

    // `fromJson` and `fromVariantMap` read a service's description, and add to the lists. A cost
    // attribute without a name ends the reading, with false.
    void fromJson(const QString& json);
    bool fromVariantMap(const QVariantMap& json);

    bool isEmpty() const;
    void clear() { *this = {}; }

    // Adds what these lack of the network's time and distance. Two empty arguments stand for the
    // network's defaults.
    Solve_attributes augment_attributes(const QString& impedance,
                                        const QStringList& accumulate) const;

private:
    friend class LocalRouteTask;

    bool read_attributes_(const QVariantList& attributes, const QVariantList& values);

    QString name_;
    QList<CostAttribute> costs_;
    QList<RestrictionAttribute> restrictions_;
    QStringList languages_;
    QStringList styles_;
    QString default_language_;
    QString default_time_attribute_;
    QString default_impedance_;
    QStringList default_accumulates_;
};

} // namespace VorlRuntimeQt
