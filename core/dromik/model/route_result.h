#pragma once

#include "core/dromik/model/route_settings.h"
#include "core/dromik/model/solve_condition.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {

// A Route_result is what a solve finds out about the route as a whole; what concerns single stops
// is written into the settings. Geometries are in the output spatial reference, and copies share
// them.
struct Route_result {
    enum class Direction_string_type : std::int32_t {
        general = 0,
        depart = 1,
        arrive = 2,
        length = 3,
        time = 4,
        summary = 5,
        time_window = 6,
        violation_time = 7,
        wait_time = 8,
        service_time = 9,
        estimated_arrival_time = 10,
        cumulative_length = 11,
        street_name = 12,
        alternative_name = 13,
        branch = 14,
        toward = 15,
        cross_street = 16,
        exit = 17,
    };

    enum class Direction_maneuver_type : std::int32_t {
        unknown = 0,
        stop = 1,
        straight = 2,
        bear_left = 3,
        bear_right = 4,
        turn_left = 5,
        turn_right = 6,
        sharp_left = 7,
        sharp_right = 8,
        u_turn = 9,
        ferry = 10,
        roundabout = 11,
        highway_merge = 12,
        highway_exit = 13,
        highway_change = 14,
        fork_center = 15,
        fork_left = 16,
        fork_right = 17,
        depart = 18,
        trip_item = 19,
        end_of_ferry = 20,
        ramp_right = 21,
        ramp_left = 22,
        turn_left_right = 23,
        turn_right_left = 24,
        turn_right_right = 25,
        turn_left_left = 26,
        pedestrian_ramp = 27,
        elevator = 28,
        escalator = 29,
        stairs = 30,
        passage = 31,
    };

    using Direction_strings = std::vector<std::pair<std::string, Direction_string_type>>;

    // A Direction_event is something that the route passes in the course of a maneuver.
    struct Direction_event {
        // Keeps a copy of the point.
        void set_shape(const std::shared_ptr<Geometry::Point>& point) {
            shape = point ? std::make_shared<Geometry::Point>(*point) : nullptr;
        }

        std::shared_ptr<Geometry::Geometry> shape;
        Date_time time; // local, as is a maneuver's arrival
        Date_time utc_time;
        Direction_strings strings;
    };

    // A Direction_maneuver is one step of the directions. Angles are degrees, clockwise.
    struct Direction_maneuver {
        std::shared_ptr<Geometry::Geometry> shape; // a point or a line; null without route lines
        Direction_maneuver_type type = Direction_maneuver_type::unknown;
        double time = 0;   // in the units of the directions time attribute
        double length = 0; // in the directions length units
        Date_time estimated_arrival;
        Date_time utc_arrival;
        double turn_angle = 0;
        double depart_bearing = 0;
        double azimuth = 0; // from the shape's first vertex to its last
        Direction_strings strings;
        std::vector<Direction_event> events;
    };

    // Throws std::runtime_error for an attribute that was not accumulated.
    double get_total_cost(const std::string& attribute) const {
        if (!total_costs.contains(attribute))
            throw std::runtime_error(attribute + " is an invalid cost attribute name.");
        return total_costs.at(attribute);
    }

    void add_condition(const Solve_condition& condition) { conditions.push_back(condition); }

    // The measures of a true shape are the impedance so far.
    std::shared_ptr<Geometry::Polyline> route_line = std::make_shared<Geometry::Polyline>();
    Route_shape_type output_lines = Route_shape_type::true_shape_with_measures;
    Attribute_costs total_costs; // with the stops' added costs and waits

    // The arrival at the first stop and the departure from the last, each in its local time.
    bool times_valid = false;
    std::optional<Date_time> start_time;
    std::optional<Date_time> end_time;
    std::optional<Date_time> utc_start_time;
    std::optional<Date_time> utc_end_time;
    double total_wait_time = 0; // these two are in the units of the impedance
    double total_violation_time = 0;

    Solve_conditions conditions; // the warnings
    std::vector<Direction_maneuver> maneuvers;
};

} // namespace Vorl_runtimecore::Dromik
