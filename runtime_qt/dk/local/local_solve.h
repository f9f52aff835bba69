#pragma once

#include "core/dromik/task/route_task.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/dk/local/local_route_task_parameters.h"
#include "runtime_qt/dk/local/solver_features.h"
#include "runtime_qt/dk/model/routing_result.h"
#include "runtime_qt/dk/model/solve_condition.h"

#include <stop_token>

namespace VorlRuntimeQt {

// The message of a solve that failed. The error's details say why.
inline constexpr char failed_solve_message[] = "An unknown error occurred.";

// The details for the exception being handled: what has happened and, in a line of its own, what
// the core adds to that, which may be no more than the name of a function.
QString reason_of_current_exception();

// Null for units that directions made on the device do not have.
std::optional<Vorl_runtimecore::Dromik::Distance_units>
distance_units_of(DirectionsLengthUnit unit);

// A sentence for each thing that the parameters, their stops and barriers ask for and that counts
// only with a service, or on a network with other `costs`. The reference says so too, but whoever
// has overlooked it would take the route for one in the order of the stops' `sequence`, say.
QStringList unheeded_choices(const LocalRouteTaskParameters& parameters, const QStringList& costs);

// A local solve is one run of the solver. It copies all that it needs when it is made, on the
// thread of its parameters; any thread may then run it.
class Local_solve {
public:
    using Settings = Vorl_runtimecore::Dromik::Route_settings;

    // `parameters` are attached to the network that has `defaults`, and have taken `attributes`.
    Local_solve(const LocalRouteTaskParameters& parameters, const Settings& defaults,
                const Solve_attributes& attributes);

    // The warning becomes a message of the result.
    void add_warning(SolveCode code) { warnings_.append(code); }

    // Throws Job_failure with the texts of the solver's conditions, one in each line.
    std::unique_ptr<RoutingResult> run(Vorl_runtimecore::Dromik::Route_task& solver,
                                       const std::stop_token& stop);

private:
    void copy_choices_(const LocalRouteTaskParameters& parameters);
    void copy_parameter_values_(const QList<AttributeParameterValue*>& values);

    QStringList messages_of_(const Vorl_runtimecore::Dromik::Solve_conditions& conditions) const;
    // Which stops have no path between them, by the solver's pairs, in as few sentences as will do.
    QStringList dead_ends_(std::vector<std::pair<int, int>> pairs) const;
    int given_index_(Condition_texts::Subject subject, std::size_t index) const;
    std::unique_ptr<RoutingResult> result_of_(const Vorl_runtimecore::Dromik::Route_result&) const;

    Settings settings_;
    Solver_features features_;
    std::vector<int> value_indexes_; // where each of the settings' parameter values was given
    Solve_attributes attributes_;
    Condition_texts texts_;
    QList<SolveCode> warnings_;
    bool returns_stops_;
    bool returns_point_barriers_;
    bool returns_polyline_barriers_;
    bool returns_polygon_barriers_;
};

} // namespace VorlRuntimeQt
