/*
 * Reads a route's totals from the attributes of its graphic and converts them, with the times of
 * its directions, to common units. The graphic and the directions must therefore be set before
 * update_convenience runs.
 */
#include "runtime_qt/dk/model/route.h"

#include "runtime_qt/dk/model/network_description.h"

namespace VorlRuntimeQt {

// The name "Length" reads the attribute "Total_Length".
double Route::totalCost(const QString& attributeName) const {
    return route() ? route()->attributeValue("Total_" + attributeName).toDouble() : 0;
}

void Route::update_convenience(const Solve_attributes& attributes) {
    if (attributes.time.isEmpty() || attributes.distance.isEmpty())
        return;
    const double distance = totalCost(attributes.distance);
    totals_.miles = distance * attributes.miles_per_unit;
    totals_.kilometers = distance * attributes.kilometers_per_unit;
    // Minutes are read before the loop because it scales them too: a total of 2 with 60 minutes
    // per unit becomes 120.
    totals_.minutes = totalCost(attributes.time);
    for (double* time : {&totals_.minutes, &totals_.drive, &totals_.wait, &totals_.violation})
        *time *= attributes.minutes_per_unit;
    for (RoutingDirection& direction : directions_)
        direction.set_time(direction.time() * attributes.minutes_per_unit);
}

bool Route::isEmpty() const {
    return !route() && name_.isEmpty() && totals_ == Totals() && envelope_.isEmpty();
}

void Route::clear() {
    graphic_ = {};
    name_.clear();
    totals_ = {};
    envelope_.clear();
}

bool Route::operator==(const Route& other) const {
    return id_ == other.id_ && name_ == other.name_ && totals_ == other.totals_ &&
           envelope_ == other.envelope_;
}

} // namespace VorlRuntimeQt
