/*
 * Keeps the parameters of a local solve in line with what the solver can do. Setters for values
 * that depend on the network record the caller's choice in `chosen_` and pass it to the base
 * class; `set_route_settings` then fills the rest with the network's defaults, as often as it is
 * called. The first such call also switches `attached_` on, after which the other setters adjust
 * or ignore values that the solver does not take. Until then they store what they are given.
 */
#include "runtime_qt/dk/local/local_route_task_parameters.h"

#include "core/dromik/model/route_settings.h"
#include "runtime_qt/core/core_texts.h"
#include "runtime_qt/dk/local/local_solve.h"

namespace VorlRuntimeQt {

namespace {

DKFeatures* listed_features(const char* property, DKFeatures* features) {
    auto* const listed = qobject_cast<DKFeaturesAsFeature*>(features);
    // Null is a valid way to clear the features and gives no warning; another kind gives one and
    // is then stored as null.
    if (features && !listed) {
        qWarning("%s is not set: a route on the device takes its features only as a list.",
                 property);
    }
    return listed;
}

} // namespace

LocalRouteTaskParameters::LocalRouteTaskParameters(QObject* parent) : RouteTaskParameters(parent) {
    setIgnoreInvalidLocations(true);
    // Goes to the base class, because the override would record this as the caller's choice, and
    // the network's default would then never apply.
    Base::setUseHierarchy(true);
    Base::setDirectionsLengthUnit(DirectionsLengthUnitKilometers);
}

void LocalRouteTaskParameters::set_route_settings(
    const Vorl_runtimecore::Dromik::Route_settings& defaults) {
    if (!attached_)
        attach_();
    // The defaults too go past the overrides, so that they are not taken for choices and the next
    // network can replace them.
    Base::setOutSpatialReference(
        chosen_.reference.value_or(SpatialReference(defaults.output_spatial_reference)));
    Base::setImpedanceAttributeName(
        chosen_.impedance.value_or(QString::fromStdString(defaults.impedance_attribute)));
    Base::setAccumulateAttributeNames(
        chosen_.accumulate.value_or(from_core_texts(defaults.accumulate_attributes)));
    Base::setRestrictionAttributeNames(
        chosen_.restrictions.value_or(from_core_texts(defaults.restriction_attributes)));
    Base::setUseHierarchy(chosen_.hierarchy.value_or(defaults.use_hierarchy));
    Base::setDirectionsTimeAttributeName(chosen_.time_attribute.value_or(
        QString::fromStdString(defaults.directions_time_attribute)));
}

// Sets what was chosen so far once more, over the solver's own defaults.
void LocalRouteTaskParameters::attach_() {
    // Must come first, since the setters called below act by it.
    attached_ = true;
    const UTurnRestriction u_turns = restrictUTurns();
    const DirectionsLengthUnit unit = directionsLengthUnit();
    // The old values are saved above, then the solver's defaults are put in place. A setter that
    // ignores its value thus leaves a valid one: with the server's default for U-turns, dead ends
    // and intersections remains.
    Base::setRestrictUTurns(UTurnRestrictionAtDeadEndsAndIntersections);
    Base::setDirectionsLengthUnit(DirectionsLengthUnitKilometers);
    setRestrictUTurns(u_turns);
    setDirectionsLengthUnit(unit);
    // Not idle: now that `attached_` is set, a true shape without measures turns into one with
    // them.
    setOutputLines(outputLines());
    setUseTimeWindows(false);
    if (directionsLanguage().isEmpty())
        setDirectionsLanguage(default_language);
    if (directionsStyleName().isEmpty())
        setDirectionsStyleName(default_style);
}

void LocalRouteTaskParameters::setStops(DKFeatures* stops) {
    Base::setStops(listed_features("stops", stops));
}

void LocalRouteTaskParameters::setPointBarriers(DKFeatures* barriers) {
    Base::setPointBarriers(listed_features("pointBarriers", barriers));
}

void LocalRouteTaskParameters::setPolylineBarriers(DKFeatures* barriers) {
    Base::setPolylineBarriers(listed_features("polylineBarriers", barriers));
}

void LocalRouteTaskParameters::setPolygonBarriers(DKFeatures* barriers) {
    Base::setPolygonBarriers(listed_features("polygonBarriers", barriers));
}

void LocalRouteTaskParameters::setOutSpatialReference(const SpatialReference& reference) {
    // `emplace` returns the value it stored, so one expression records the choice and passes it
    // on. The setters below do the same.
    Base::setOutSpatialReference(chosen_.reference.emplace(reference));
}

void LocalRouteTaskParameters::setImpedanceAttributeName(const QString& name) {
    Base::setImpedanceAttributeName(chosen_.impedance.emplace(name));
}

void LocalRouteTaskParameters::setAccumulateAttributeNames(const QStringList& names) {
    Base::setAccumulateAttributeNames(chosen_.accumulate.emplace(names));
}

void LocalRouteTaskParameters::setRestrictionAttributeNames(const QStringList& names) {
    Base::setRestrictionAttributeNames(chosen_.restrictions.emplace(names));
}

void LocalRouteTaskParameters::setUseHierarchy(bool use) {
    Base::setUseHierarchy(chosen_.hierarchy.emplace(use));
}

void LocalRouteTaskParameters::setDirectionsTimeAttributeName(const QString& name) {
    // An empty name is not recorded either, so the network's default still applies.
    if (!name.isEmpty())
        Base::setDirectionsTimeAttributeName(chosen_.time_attribute.emplace(name));
}

void LocalRouteTaskParameters::setOutputLines(DKOutputLine lines) {
    // Every kind except no line and a straight line counts as a true shape.
    const bool is_true_shape = lines != DKOutputLineNoLine && lines != DKOutputLineStraight;
    Base::setOutputLines(attached_ && is_true_shape ? DKOutputLineTrueShapeWithMeasure : lines);
}

void LocalRouteTaskParameters::setRestrictUTurns(UTurnRestriction restriction) {
    // Backtracking is narrowed to the most that the solver allows, while the server's default
    // leaves the earlier value in place.
    if (attached_ && restriction == UTurnRestrictionAllowBacktrack)
        Base::setRestrictUTurns(UTurnRestrictionAtDeadEndsAndIntersections);
    else if (!attached_ || restriction != UTurnRestrictionServerDefault)
        Base::setRestrictUTurns(restriction);
}

void LocalRouteTaskParameters::setDirectionsLengthUnit(DirectionsLengthUnit unit) {
    // An unsupported unit leaves the earlier one in place. The server's default is passed over
    // silently, as it names no unit that the caller would miss.
    if (!attached_ || distance_units_of(unit))
        Base::setDirectionsLengthUnit(unit);
    else if (unit != DirectionsLengthUnitServerDefault)
        qWarning("directionsLengthUnit is not set: directions made on the device have no such "
                 "unit.");
}

} // namespace VorlRuntimeQt
