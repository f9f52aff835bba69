#pragma once

#include "core/dromik/model/network_types.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

#include <optional>

namespace Vorl_runtimecore::Dromik {

// On which side of the vehicle a stop must lie. With `no_uturn` it may be either, but the vehicle
// leaves in the direction in which it came.
enum class Curb_approach : std::int32_t { either_side, left_side, right_side, no_uturn };

enum class Route_shape_type : std::int32_t { none, straight_line, true_shape_with_measures };
enum class Distance_units : std::int32_t { feet, miles, meters, kilometers };

// The last means that a nearer element could not be used.
enum class Location_status : std::int32_t { not_located, located, located_on_farther };

// A barrier closes what it covers, or changes its cost.
enum class Barrier_type : std::int32_t { restriction, cost_adjustment };

// The names that may stand for the penalty factor of a restriction.
inline constexpr std::pair<std::string_view, double> c_restriction_usage_parameter_values[] = {
    {"Prohibited", -1},  {"Avoid_High", 5},      {"Avoid_Medium", 2}, {"Avoid_Low", 1.3},
    {"Prefer_Low", 0.8}, {"Prefer_Medium", 0.5}, {"Prefer_High", 0.2}};

// Numbers by the names of cost attributes.
using Attribute_costs = std::map<std::string, double>;

// A Network_location is a place on a feature of a network source.
struct Network_location {
    Source_object get_source_object() const { return {source_index, object_id}; }
    Source_object_position get_source_position() const { return {get_source_object(), position}; }

    // Whether a vehicle that travels in the digitized direction, or against it, has this place on
    // the side that the curb approach asks for.
    bool allows(Curb_approach approach, bool along) const {
        return (approach != Curb_approach::left_side && approach != Curb_approach::right_side) ||
               (side == along) == (approach == Curb_approach::right_side);
    }

    std::int32_t source_index = -1;
    std::int64_t object_id = -1;
    double position = -1; // a fraction of the feature's length
    bool side = false;    // true for the right of the digitized direction
};

// A Located_point is what stops and point barriers have in common. Copies share their geometries.
struct Located_point {
    explicit Located_point(const Geometry::Point& shape)
        : point(std::make_shared<Geometry::Point>(shape)) {}

    // An attribute without an entry adds 0.
    void set_added_cost(const std::string& attribute, double cost) {
        added_costs[attribute] = cost;
    }
    double get_added_cost(const std::string& attribute) const;

    // Makes solves take this place instead of searching one near the point.
    void override_network_location(const std::string& source_name, std::int64_t object_id,
                                   double position, bool side);

    std::shared_ptr<Geometry::Point> point; // in the input spatial reference
    Curb_approach curb_approach = Curb_approach::either_side;
    Attribute_costs added_costs;
    std::string source_name_override;

    // The solve writes these two.
    Location_status location_status = Location_status::not_located;
    Network_location network_location;
};

// A Stop is a place that a route visits, with what the last solve found out about it. Its times are
// local, and its added cost for a time attribute is the time spent there.
struct Stop : Located_point {
    Stop(std::string stop_name, const Geometry::Point& shape)
        : Located_point(shape), name(std::move(stop_name)) {
        network_location.position = 0;
    }

    // Throws std::runtime_error for an attribute that was not accumulated.
    double get_cumulative_cost(const std::string& attribute) const;

    // The name is empty while the stop is not located.
    void get_network_location(std::string& source_name, std::int64_t& object_id, double& position,
                              bool& side) const;

    std::shared_ptr<Geometry::Point> get_shape_copy() const {
        return std::make_shared<Geometry::Point>(*point);
    }

    std::string name;
    std::optional<Date_time> time_window_start;
    std::optional<Date_time> time_window_end;

    // Whoever knows these instants sets them, and the solve finds what the clock at the stop shows.
    std::optional<Date_time> utc_time_window_start;
    std::optional<Date_time> utc_time_window_end;

    // The solve writes all that follows.

    // The curb approach, with a side chosen in place of `no_uturn`.
    Curb_approach effective_curb_approach = Curb_approach::either_side;
    std::string located_source_name;
    std::shared_ptr<Geometry::Point> located_point; // in the network's spatial reference
    double distance_to_network = -1;                // metres
    std::int32_t sequence = 0;                      // from 1; -1 when the solve did not reach it
    Attribute_costs cumulative_costs;               // this stop's own costs included
    std::optional<Date_time> arrive_time;
    std::optional<Date_time> depart_time;
    std::optional<Date_time> utc_arrive_time; // a clock that is put back tells an hour twice
    std::optional<Date_time> utc_depart_time;
    double wait_time = 0; // these two are in the units of the impedance
    double violation_time = 0;
};

// A Point_barrier closes a place, or adds costs to passing it.
struct Point_barrier : Located_point {
    using Located_point::Located_point;

    // Throws std::runtime_error for `no_uturn`.
    void set_curb_approach(Curb_approach approach);

    Barrier_type barrier_type = Barrier_type::restriction;
};

// A Complex_barrier closes what a line or a polygon covers, or scales its costs.
struct Complex_barrier {
    // An attribute without an entry has the factor 1.
    void set_scale_factor_for_cost(const std::string& attribute, double factor) {
        scale_factors[attribute] = factor;
    }
    double get_scale_factor_for_cost(const std::string& attribute) const;

    std::shared_ptr<Geometry::Multi_path> geometry; // in the input spatial reference
    Barrier_type barrier_type = Barrier_type::restriction;
    Attribute_costs scale_factors;

    // The solve writes these.
    Location_status location_status = Location_status::not_located;
    std::vector<std::int32_t> covered_edges;
    std::vector<Edge_range> covered_edge_ranges;
    std::vector<std::int32_t> covered_junctions;
};

struct Line_barrier : Complex_barrier {
    explicit Line_barrier(const Geometry::Polyline& line) {
        geometry = std::make_shared<Geometry::Polyline>(line);
    }
};

struct Polygon_barrier : Complex_barrier {
    explicit Polygon_barrier(const Geometry::Polygon& polygon) {
        geometry = std::make_shared<Geometry::Polygon>(polygon);
    }
};

// Route_settings are the input of a solve, and the solve writes what it finds about the stops and
// barriers back into them. Only one solve may use them at a time.
struct Route_settings {
    struct Attribute_parameter_value {
        std::string attribute_name;
        std::string parameter_name;
        Attribute_value value;
    };

    // Another impedance also has the stops located anew.
    void set_impedance_attribute(const std::string& name);

    // Empty for a source without a clause. Another clause also has the barriers located anew.
    std::string get_search_where_clause(const std::string& source_name) const;
    void set_search_where_clause(const std::string& source_name, const std::string& clause);

    // A parameter that was never set has no value.
    Attribute_value get_attribute_parameter_value(const std::string& attribute,
                                                  const std::string& parameter) const;
    void set_attribute_parameter_value(const std::string& attribute, const std::string& parameter,
                                       const Attribute_value& value);

    // Stores a double: that of a restriction usage's name, or the number that the text starts with,
    // or 0.
    void set_attribute_parameter_value(const std::string& attribute, const std::string& parameter,
                                       std::string_view text);

    // Without these, only what is not located yet is located. No solve clears them.
    bool relocate_stops = false;
    bool relocate_barriers = false;

    std::string impedance_attribute; // the cost that the solve minimizes
    std::vector<std::string> accumulate_attributes;
    std::vector<std::string> restriction_attributes;
    std::vector<Attribute_parameter_value> attribute_parameter_values;

    std::vector<Stop> stops;
    std::vector<Point_barrier> point_barriers;
    std::vector<Line_barrier> line_barriers;
    std::vector<Polygon_barrier> polygon_barriers;

    // Source names and their clauses. They are kept for the caller; no solve uses them.
    std::vector<std::pair<std::string, std::string>> search_where_clauses;

    Backtrack_policy backtrack_policy = Backtrack_policy::at_dead_ends_and_intersections;
    bool use_hierarchy = true;
    bool find_best_sequence = false;
    bool preserve_first_stop = false;
    bool preserve_last_stop = false;
    std::optional<Date_time> start_time; // local at the first stop

    // Whoever knows the instant sets this one, and the solve finds `start_time`.
    std::optional<Date_time> utc_start_time;

    // Lets the device's clock hold where the network tells no time zone. Otherwise UTC does.
    bool uses_device_clock = false;

    // Unless one is negative, the first stop is placed only where the direction of travel is within
    // the tolerance of the bearing. Both are degrees, clockwise from north.
    double start_bearing = -1;
    double start_bearing_tolerance = -1;

    // If both are positive, the first stop moves on along the network by their product, in metres.
    double start_advance_factor_a = -1;
    double start_advance_factor_b = -1;

    Route_shape_type output_lines = Route_shape_type::true_shape_with_measures;
    bool return_directions = false;
    std::string directions_time_attribute;
    Distance_units directions_length_units = Distance_units::kilometers;
    std::string directions_language;
    std::string directions_style_name;

    // Null stands for the network's.
    std::shared_ptr<Geometry::Spatial_reference> input_spatial_reference;
    std::shared_ptr<Geometry::Spatial_reference> output_spatial_reference;
};

// Convert in the time zone of a place on a feature.
Date_time convert_source_object_local_time_to_utc_time(const Transportation_network_view& view,
                                                       const Source_object_position& position,
                                                       Date_time time);
Date_time convert_source_object_utc_time_to_local_time(const Transportation_network_view& view,
                                                       const Source_object_position& position,
                                                       Date_time time);

// When the time window of a located stop opens and closes.
std::optional<Date_time> get_utc_window_start(const Transportation_network_view& view,
                                              const Stop& stop);
std::optional<Date_time> get_utc_window_end(const Transportation_network_view& view,
                                            const Stop& stop);

// Whether the feature is a junction; otherwise it is a line.
bool is_junction_feature(const Transportation_network_view& view, const Source_object& object);

// A place on a line feature as positions on one edge: in the digitized direction, and against it.
// Throws std::runtime_error where the feature has no edge.
std::array<Edge_position, 2> get_edge_positions(const Transportation_network_view& view,
                                                const Source_object_position& position);

} // namespace Vorl_runtimecore::Dromik
