#pragma once

#include "core/dromik/evaluators/adjacencies_evaluator.h"
#include "core/dromik/evaluators/azimuth_calculator.h"
#include "core/dromik/evaluators/directions_name_generator.h"

// The evaluators of directions and of the junctions' forms. Angles are degrees clockwise, from 0 up
// to 360.
namespace Vorl_runtimecore::Dromik {

// An Azimuth_evaluator gives the direction in which an edge is entered, or left.
class Azimuth_evaluator final : public Evaluator_observer {
public:
    using End = double Azimuth_calculator::Azimuths::*;

    Azimuth_evaluator(std::string key, Azimuth_calculator& calculator, End end)
        : Evaluator_observer(std::move(key), Value_type::float64), calculator_(calculator),
          end_(end) {}

    void get_edge_info(int record, double& azimuth) const override {
        azimuth = calculator_.get_from_to_azimuth(record).*end_;
    }
    void get_adjacent_info(int record, int adjacent, double& azimuth) const override {
        azimuth = calculator_.get_from_to_azimuth(record, adjacent).*end_;
    }

private:
    Azimuth_calculator& calculator_;
    End end_;
};

// A Turn_angle_evaluator gives the turn into a record, or from a record into an adjacent edge. The
// first edge that a leg travels is turned into from the leg before. Where the route leaves a road
// that goes straight on, and both part so gradually that the route seems to go on as well, the turn
// is the angle between the two.
class Turn_angle_evaluator final : public Evaluator_observer {
public:
    Turn_angle_evaluator(Azimuth_calculator& calculator, const Adjacencies_evaluator& adjacencies,
                         Directions_name_generator& names)
        : Evaluator_observer(Recognition_data::s_turn_angle_evaluator, Value_type::float64),
          calculator_(calculator), adjacencies_(adjacencies), names_(names) {}

    void get_edge_info(int record, double& angle) const override;
    void get_adjacent_info(int record, int adjacent, double& angle) const override;

    // Whether the route bends off where the road forks, and another arm that bears its name goes on
    // at least about as straight.
    bool leaves_own_road(int record) const;

private:
    void reset_() override {
        angles_.assign(get_record_count_(), std::nullopt);
        has_announced_side_streets_ = false;
    }
    double get_angle_at_junction_(int record) const;
    bool changes_road_(int record) const;
    void announce_side_streets_() const;
    std::optional<double> get_angle_between_branches_(int record) const;
    bool goes_on_(int record, int adjacent) const;

    Azimuth_calculator& calculator_;
    const Adjacencies_evaluator& adjacencies_;
    Directions_name_generator& names_;
    mutable std::vector<std::optional<double>> angles_;
    mutable bool has_announced_side_streets_ = false;
};

// An Own_fork_evaluator says whether a driver who just follows the road's name could miss the way
// where a record starts.
class Own_fork_evaluator final : public Evaluator_observer {
public:
    explicit Own_fork_evaluator(const Turn_angle_evaluator& turn_angle)
        : Evaluator_observer(Recognition_data::s_own_fork_evaluator, Value_type::null),
          turn_angle_(turn_angle) {}

    bool get_fact(int, int record) const override { return turn_angle_.leaves_own_road(record); }

private:
    const Turn_angle_evaluator& turn_angle_;
};

// A Curve_angle_evaluator gives the angle by which a record bends between its ends.
class Curve_angle_evaluator final : public Evaluator_observer {
public:
    explicit Curve_angle_evaluator(Azimuth_calculator& calculator)
        : Evaluator_observer(Recognition_data::s_curve_angle_evaluator, Value_type::float64),
          calculator_(calculator) {}

    void get_edge_info(int record, double& angle) const override {
        const auto [from, to] = calculator_.get_from_to_azimuth(record);
        angle = normalize_angle(to - from);
    }

private:
    Azimuth_calculator& calculator_;
};

// A Way_back_evaluator says of a route that turns round by way of the records from one up to, not
// including, another, whether it then goes back beside the road that it came on. Where that road
// only winds, the two part soon.
class Way_back_evaluator final : public Evaluator_observer {
public:
    Way_back_evaluator(const Evaluator_base& shape, const Evaluator_base& name,
                       const Adjacencies_evaluator& adjacencies, const Network_metric& metric)
        : Evaluator_observer(Recognition_data::s_way_back_evaluator, Value_type::null),
          shape_(shape), name_(name), adjacencies_(adjacencies), metric_(metric) {}

    bool get_fact(int first, int end) const override;

private:
    Shape get_shape_ahead_(int record) const;

    const Evaluator_base& shape_;
    const Evaluator_base& name_;
    const Adjacencies_evaluator& adjacencies_;
    const Network_metric metric_;
};

// A Valency_evaluator counts the ways on from the junction at a record's start, or at its end.
class Valency_evaluator final : public Evaluator_observer {
public:
    Valency_evaluator(const Evaluator_base& adjacencies, bool at_start)
        : Evaluator_observer(at_start ? Recognition_data::s_from_valency_evaluator
                                      : Recognition_data::s_to_valency_evaluator,
                             Value_type::int32),
          adjacencies_(adjacencies), at_start_(at_start) {}

    void get_edge_info(int record, std::int32_t& count) const override {
        const int ending = at_start_ ? record - 1 : record;
        count = ending < 0 ? 1 : adjacencies_.at_edge<std::int32_t>(ending);
    }

private:
    const Evaluator_base& adjacencies_;
    bool at_start_;
};

// An Intersection_evaluator says whether there is a choice of ways where a record starts.
class Intersection_evaluator final : public Evaluator_observer {
public:
    explicit Intersection_evaluator(const Evaluator_base& from_valency)
        : Evaluator_observer(Recognition_data::s_intersection_evaluator, Value_type::null),
          from_valency_(from_valency) {}

    bool get_fact(int, int record) const override {
        return from_valency_.at_edge<std::int32_t>(record) > 1;
    }

private:
    const Evaluator_base& from_valency_;
};

// A Fork_side_evaluator gives the Fork_side of a record among the open roads that leave its start
// within 45 degrees of it. Only a junction with a single way in is a fork.
class Fork_side_evaluator final : public Evaluator_observer {
public:
    Fork_side_evaluator(const Evaluator_base& turn_angle, const Adjacencies_evaluator& adjacencies)
        : Evaluator_observer(Recognition_data::s_fork_side_evaluator, Value_type::null),
          turn_angle_(turn_angle), adjacencies_(adjacencies) {}

    void get_edge_info(int record, std::int32_t& side) const override {
        side = std::int32_t(get_fork_side_(record));
    }

private:
    Fork_side get_fork_side_(int record) const;

    const Evaluator_base& turn_angle_;
    const Adjacencies_evaluator& adjacencies_;
};

} // namespace Vorl_runtimecore::Dromik
