#pragma once

#include "runtime_qt/dk/model/route_task_parameters.h"

namespace Vorl_runtimecore::Dromik {
struct Route_settings;
}

namespace VorlRuntimeQt {

// These are the parameters of a solve on the device. What was never set takes the default of the
// network, once a task has attached them to one; from then on they read as the solver will take
// them.
//
// Features must be lists of graphics: any other kind reads as null. Time windows always count,
// a stop that cannot be located always fails the solve, and the route always comes back.
class LocalRouteTaskParameters : public RouteTaskParameters {
    Q_OBJECT

public:
    static constexpr char default_language[] = "en";
    static constexpr char default_style[] = "DK Desktop";

    explicit LocalRouteTaskParameters(QObject* parent = nullptr);

    // Attaches them to the network that has these defaults, which may be another than before.
    void set_route_settings(const Vorl_runtimecore::Dromik::Route_settings& defaults);

    void setStops(DKFeatures* stops) override;
    void setPointBarriers(DKFeatures* barriers) override;
    void setPolylineBarriers(DKFeatures* barriers) override;
    void setPolygonBarriers(DKFeatures* barriers) override;

    void setOutSpatialReference(const SpatialReference& reference) override;
    void setImpedanceAttributeName(const QString& name) override;
    void setAccumulateAttributeNames(const QStringList& names) override;
    void setRestrictionAttributeNames(const QStringList& names) override;
    void setUseHierarchy(bool use) override;
    // An empty name changes nothing.
    void setDirectionsTimeAttributeName(const QString& name) override;

    // The solver's true shapes always have measures.
    void setOutputLines(DKOutputLine lines) override;
    // `setRestrictUTurns` allows U-turns at most at dead ends and intersections. The server's
    // default changes nothing.
    void setRestrictUTurns(UTurnRestriction restriction) override;
    // Units other than feet, miles, metres and kilometres change nothing.
    void setDirectionsLengthUnit(DirectionsLengthUnit unit) override;
    void setUseTimeWindows(bool use) override { Base::setUseTimeWindows(use && !attached_); }

private:
    using Base = RouteTaskParameters;

    void attach_();

    // What the caller has chosen, of the settings whose defaults depend on the network.
    struct {
        std::optional<SpatialReference> reference;
        std::optional<QString> impedance;
        std::optional<QStringList> accumulate;
        std::optional<QStringList> restrictions;
        std::optional<bool> hierarchy;
        std::optional<QString> time_attribute;
    } chosen_;
    bool attached_ = false;
};

} // namespace VorlRuntimeQt
