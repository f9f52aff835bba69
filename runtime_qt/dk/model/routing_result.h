#pragma once

#include "runtime_qt/dk/model/dk_result.h"
#include "runtime_qt/dk/model/route.h"

namespace VorlRuntimeQt {

// This is the base of the results that have routes. In a service's reply these are the features of
// "routes", each with the directions whose "routeId" is its "ObjectID".
class Result_with_routes : public DKResult {
public:
    using DKResult::DKResult;

    // Copies, with graphics of their own.
    QList<Route> routes() const { return {routes_.begin(), routes_.end()}; }
    // The result's own, which costs no copy.
    const std::vector<Route>& own_routes() const { return routes_; }
    void add_route(Route route);

    // See Route::update_convenience.
    void update_convenience(const Solve_attributes& attributes);

protected:
    void read_members(const QVariantMap& json) override;

private:
    std::vector<Route> routes_; // their graphics are children, so that they follow to any thread
};

// A routing result is the answer of a route task, local or online.
class RoutingResult : public Result_with_routes {
    Q_OBJECT

public:
    explicit RoutingResult(QObject* parent = nullptr) : Result_with_routes(parent) {}

    FeatureSet* stops() const { return feature_set("stops"); }

    void fromJson(const QString& json) { fromJsonUtf8(json.toUtf8()); }
};

} // namespace VorlRuntimeQt
