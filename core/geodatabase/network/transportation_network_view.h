#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/network/ground_lengths.h"
#include "core/geodatabase/network/transportation_network_definition.h"
#include "core/geometry/model/point_2d.h"

#include <array>
#include <map>
#include <memory>
#include <tuple>
#include <unordered_map>
#include <unordered_set>

namespace Vorl_runtimecore::Geodatabase {

class Transportation_network;
class Transportation_network_evaluators;
struct Network_place;

namespace Memory_mapped_network_index {
class Network_index;
struct Edge_info;
} // namespace Memory_mapped_network_index

// A Transportation_network_view is a network as one solve sees it: with its U-turn policy,
// restrictions, parameter values, barriers and cost adjustments, which are fixed at construction.
// It serves one thread at a time; any number of views may share a network.
//
// Element ids count from 1, and -1 stands for none. Edges are directed: 2e - 1 runs along the
// digitized direction of the stored edge e, and 2e against it. Attributes and sources are positions
// in the definition's lists. A wrong argument throws Common::Invalid_argument_exception, damaged
// data Transportation_network_corrupt_exception.
//
// A negative cost means that an element cannot be used. A penalty factor is the product of the soft
// restrictions that hold on an element, or -1 when the element is closed.
class Transportation_network_view {
public:
    // Where a route may turn back. An intersection is a junction of three or more edges.
    enum class Backtrack_policy : std::int32_t {
        nowhere,
        at_dead_ends,
        at_intersections,
        at_dead_ends_and_intersections,
    };

    // Whether a time is that of entering an element or of leaving it.
    enum class Time_usage : std::int32_t { departure, arrival };

    // A turn starts and ends on exterior edges, and passes over interior ones.
    enum class Turn_participation_type : std::int32_t { none, exterior, interior };

    enum class Cost_adjustment_type : std::int32_t { add_cost, scale_cost };

    struct Source_object {
        std::int32_t source_index = -1;
        std::int64_t object_id = -1;

        auto operator<=>(const Source_object&) const = default;
    };

    // Positions on a source feature are fractions of its length, in its digitized direction.
    struct Source_object_position {
        Source_object source_object{};
        double position = -1;
    };

    // A range that runs against the digitized direction ends at the lower position.
    struct Source_object_range {
        Source_object source_object{};
        double from_position = -1;
        double to_position = -1;
    };

    // Positions on an edge are fractions in its direction of travel, and as on a feature of its
    // length in plain coordinates. The costs of its parts go by their lengths on the ground.
    struct Edge_position {
        std::int64_t eid = -1;
        double position = 0;

        bool operator==(const Edge_position&) const = default;
    };

    struct Edge_range {
        std::int64_t eid = -1;
        double from_position = 0;
        double to_position = 1;

        bool operator==(const Edge_range&) const = default;
    };

    struct Traversable_edge_range {
        Edge_range edge_range{};
        bool reaches_from_end = false;
        bool reaches_to_end = false;
        double penalty_factor = -1;
    };

    // An Adjacency is one way to go on from a junction.
    struct Adjacency {
        Edge_range edge_range{}; // as far as barriers allow
        std::int64_t junction_eid = -1;
        std::int64_t turn_eid = -1;
        std::int32_t hierarchy_value = -1;
        bool junction_is_traversable = false; // false too when a barrier lies before it
        double edge_penalty_factor = 1;
        double junction_penalty_factor = -1;
        double turn_penalty_factor = -1;
    };

    // Costs are added at junctions and positions, and scaled at junctions and over ranges.
    struct Cost_adjustment {
        std::int32_t attribute = -1;
        Cost_adjustment_type type = Cost_adjustment_type::add_cost;
        double value = 0;
    };

    struct Network_barriers {
        std::vector<std::int64_t> junctions{};
        std::vector<std::int64_t> edges{};
        std::vector<Edge_position> edge_positions{};
        std::vector<Edge_range> edge_ranges{};
    };

    struct Network_cost_adjustments {
        std::vector<std::pair<std::int64_t, Cost_adjustment>> junctions{};
        std::vector<std::pair<std::int64_t, Cost_adjustment>> edges{};
        std::vector<std::pair<Edge_position, Cost_adjustment>> edge_positions{};
        std::vector<std::pair<Edge_range, Cost_adjustment>> edge_ranges{};
    };

    // The attribute, the parameter's name and its value, which must have the default's type.
    using Parameter_values = std::vector<std::tuple<std::int32_t, std::string, Attribute_value>>;

    static constexpr std::int32_t no_hierarchy_limit = INT32_MAX;

    explicit Transportation_network_view(
        const std::shared_ptr<Transportation_network>& network,
        Backtrack_policy backtrack_policy = Backtrack_policy::at_dead_ends_and_intersections,
        const std::vector<std::int32_t>* restrictions = nullptr,
        const Parameter_values* parameter_values = nullptr,
        const Network_barriers* barriers = nullptr,
        const Network_cost_adjustments* adjustments = nullptr);
    Transportation_network_view(const Transportation_network_view&) = delete;
    Transportation_network_view& operator=(const Transportation_network_view&) = delete;
    ~Transportation_network_view();

    const std::shared_ptr<Transportation_network>& get_network() const { return network_; }
    const Transportation_network_definition& get_definition() const { return definition_; }
    Backtrack_policy get_backtrack_policy() const { return backtrack_policy_; }

    std::int64_t get_element_count(Element_type type) const;
    std::int32_t get_max_valence() const;

    // Lower values are the greater roads; -1 without a hierarchy.
    std::int32_t get_max_edge_hierarchy_value() const;
    std::int32_t get_edge_hierarchy_value(std::int64_t edge) const;

    Edge_direction get_edge_direction(std::int64_t edge) const;
    std::int64_t get_edge_in_other_direction(std::int64_t edge) const;
    std::pair<std::int64_t, std::int64_t> get_from_to_junctions(std::int64_t edge) const;

    // The direction of travel at both ends, in degrees clockwise from north.
    std::pair<double, double> get_from_to_azimuths(std::int64_t edge) const;
    Geometry::Point_2D get_junction_coordinates(std::int64_t junction) const;
    Network_place get_junction_place(std::int64_t junction) const;
    Turn_participation_type get_turn_participation_type(std::int64_t edge) const;

    // A hyperedge spans several consecutive edges of one feature.
    bool get_edge_is_hyperedge(std::int64_t edge) const;

    // The travel time and the profile's id are negative for an edge without historical traffic.
    // Sunday is day 0.
    double get_edge_freeflow_travel_time_in_minutes(std::int64_t edge) const;
    std::int32_t get_edge_traffic_profile_id(std::int64_t edge, std::int32_t day_of_week) const;

    // False for a feature that is no part of the network, such as one added after it was built.
    bool has_elements(const Source_object& object) const;

    // The elements of a feature; -1 or an empty list when it has none.
    std::int64_t get_junction_for_source_object(const Source_object& object) const;
    std::vector<std::int64_t> get_turns_for_source_object(const Source_object& object) const;

    // Gives a pair, along and then against, for each edge that holds the position: there are two
    // pairs where two edges of the feature meet.
    std::vector<Edge_position> get_edges_for_source_object(const Source_object_position& position,
                                                           bool include_hyperedges) const;

    // Gives only edges that run in the range's direction.
    std::vector<Edge_range> get_edges_for_source_object(const Source_object_range& range,
                                                        bool include_hyperedges) const;

    Source_object get_source_object_for_junction(std::int64_t junction) const;
    Source_object get_source_object_for_turn(std::int64_t turn) const;
    Source_object get_source_object_for_edge(std::int64_t edge) const;
    Source_object_position get_source_object_for_edge(const Edge_position& position) const;
    Source_object_range get_source_object_for_edge(const Edge_range& range) const;

    // The junction's penalty factor.
    double check_traversable_junction(std::int64_t junction) const;

    // The stretch around a position that no barrier cuts; only the position when that is closed.
    Traversable_edge_range get_traversable_edge_range(const Edge_position& position) const;

    // Replaces `adjacencies` by the usable edges that leave the junction, or without `forward`
    // arrive at it. `from_edge` is the edge by which the search came, for the U-turn policy, and
    // `turn_edge` the edge that turns are matched from; either may be -1. Edges whose hierarchy
    // value is above the limit are left out.
    void query_traversable_adjacencies(std::int64_t junction, std::int64_t from_edge,
                                       std::int64_t turn_edge, bool forward,
                                       std::int32_t hierarchy_limit,
                                       std::vector<Adjacency>& adjacencies) const;

    // Costs include the adjustments, but no penalty factor. Times are UTC.
    double get_junction_cost(std::int64_t junction, std::int32_t attribute) const;
    double get_turn_cost(std::int64_t turn, std::int32_t attribute) const;
    double get_edge_cost(const Edge_range& range, std::int32_t attribute) const;
    double get_edge_cost(std::int64_t edge, std::int32_t attribute) const {
        return get_edge_cost(Edge_range{edge, 0, 1}, attribute);
    }

    // Whether no junction costs anything.
    bool are_junctions_free(std::int32_t attribute) const;

    // What edges cost at least, with their adjustments and penalty factors, for each unit of the
    // distance between the places of their junctions. It is 0 where nothing is known, as with an
    // evaluator or an edge that costs nothing. The first look takes long in a large network.
    double get_least_cost_for_distance(std::int32_t attribute) const;
    bool has_least_cost_for_distance(std::int32_t attribute) const;

    double get_junction_cost_at_time(std::int64_t junction, std::int32_t attribute,
                                     Common::Date_time time, Time_usage usage) const;
    double get_turn_cost_at_time(std::int64_t turn, std::int32_t attribute, Common::Date_time time,
                                 Time_usage usage) const;
    double get_edge_cost_at_time(const Edge_range& range, std::int32_t attribute,
                                 Common::Date_time time, Time_usage usage) const;
    double get_edge_cost_at_time(std::int64_t edge, std::int32_t attribute, Common::Date_time time,
                                 Time_usage usage) const {
        return get_edge_cost_at_time(Edge_range{edge, 0, 1}, attribute, time, usage);
    }

    bool are_attribute_values_time_aware(Element_type type, std::int32_t attribute) const;
    bool are_attribute_values_time_aware(std::int32_t attribute) const; // on any type

    Attribute_value get_attribute_value(Element_type type, std::int64_t eid,
                                        std::int32_t attribute) const;
    Attribute_value get_attribute_parameter_value(std::int32_t attribute,
                                                  const std::string& name) const;

    // Below 0 a restriction prohibits, at 1 it does nothing, and otherwise it scales costs.
    double get_restriction_attribute_penalty_factor(std::int32_t attribute) const;
    const std::vector<std::int32_t>& get_in_use_restriction_attributes() const {
        return in_use_restrictions_;
    }

    // Lets the device's clock hold for each element whose time zone the network does not tell.
    // Otherwise UTC does.
    void use_device_clock() { uses_device_clock_ = true; }
    bool has_clocks() const { return uses_device_clock_ || time_zone_slot_ >= 0; }

    // Between the element's clock and UTC.
    Common::Date_time convert_local_time_to_utc_time(Element_type type, std::int64_t eid,
                                                     Common::Date_time time) const;
    Common::Date_time convert_utc_time_to_local_time(Element_type type, std::int64_t eid,
                                                     Common::Date_time time) const;

private:
    using Edge_info = Memory_mapped_network_index::Edge_info;

    struct Range {
        double from_position;
        double to_position;
    };

    struct Edge_adjustments {
        void scale(double from, double to, double factor);

        // `cost` is that of the range alone, and `get_share` gives the share of the edge's length
        // up to a position. An added cost counts at both ends of the range too.
        template <class Get_share>
        double apply(double from, double to, double cost, Get_share get_share) const;

        std::map<double, double> factors{{0, 1}, {1, 1}}; // each holds up to the next position
        std::map<double, double> added_costs;
    };

    // The lengths along an edge's feature, and where the edge starts and ends on it.
    struct Edge_lengths {
        Ground_lengths feature{};
        double start = 0;
        double end = 1;
    };

    struct Junction_adjustment {
        double added_cost = 0;
        double factor = 1;
    };

    struct Attribute_state {
        Attribute_type usage{};
        std::map<std::string, Attribute_value> parameters{};
        double penalty_factor = -1;
        std::unordered_map<std::int64_t, Junction_adjustment> junction_adjustments{};
        std::unordered_map<std::int64_t, Edge_adjustments> edge_adjustments{};
    };

    // The restrictions in use that can hold on one type of element.
    struct Restrictions {
        std::vector<std::int32_t> soft;
        std::vector<std::int32_t> prohibited;
        std::vector<std::int32_t> left_to_view; // prohibited ones that adjacency records lack
    };

    bool is_element_(Element_type type, std::int64_t eid) const {
        return std::size_t(type) < 3 && eid >= 1 && eid <= element_counts_[std::size_t(type)];
    }
    bool is_edge_(std::int64_t eid) const { return is_element_(Element_type::edge, eid); }
    bool is_edge_range_(const Edge_range& range) const {
        return is_edge_(range.eid) && range.from_position >= 0 &&
               range.from_position <= range.to_position && range.to_position <= 1;
    }
    bool is_attribute_(std::int32_t attribute) const {
        return attribute >= 0 && attribute < std::ssize(attributes_);
    }
    bool is_attribute_(std::int32_t attribute, Attribute_type usage) const {
        return is_attribute_(attribute) && attributes_[attribute].usage == usage;
    }
    bool is_source_object_(const Source_object& object) const;
    static void require_(bool condition, const char* operation) {
        if (!condition) [[unlikely]]
            throw_invalid_argument_(operation);
    }
    [[noreturn]] static void throw_invalid_argument_(const char* operation);

    void set_parameter_values_(const Parameter_values& values);
    void separate_in_use_restrictions_();
    void add_barriers_(const Network_barriers& barriers);
    void add_barrier_(const Edge_range& range);
    void adjust_costs_(const Network_cost_adjustments& adjustments);
    void adjust_cost_(const Edge_range& range, const Cost_adjustment& adjustment);

    const std::vector<Edge_info>& get_pieces_(const Source_object& object, bool hyperedges) const;
    Edge_info get_piece_(std::int64_t edge, const char* operation) const;
    Source_object_range get_source_range_(const Edge_range& range, const char* operation) const;

    // The share of the edge's length on the ground that lies before a position.
    double get_length_share_(std::int64_t edge, double position) const;
    Edge_lengths read_edge_lengths_(std::int64_t edge) const;

    template <class... Time>
    double get_point_cost_(Element_type type, std::int64_t eid, std::int32_t attribute,
                           const char* operation, Time... time) const;
    template <class... Time>
    double get_range_cost_(const Edge_range& range, std::int32_t attribute, const char* operation,
                           Time... time) const;
    double get_system_value_(std::int64_t edge, int slot) const;
    double get_stored_value_(Element_type type, std::int64_t eid, std::int32_t attribute) const;
    bool is_restricted_(Element_type type, std::int64_t eid, std::int32_t attribute) const;
    double get_penalty_factor_(Element_type type, std::int64_t eid, bool as_adjacency) const;
    Traversable_edge_range cut_at_barriers_(const Edge_position& position, double factor) const;
    double get_adjusted_junction_cost_(std::int64_t junction, std::int32_t attribute,
                                       double cost) const;
    double get_adjusted_edge_range_cost_(const Edge_range& range, std::int32_t attribute,
                                         double cost) const;
    std::int32_t get_time_zone_(Element_type type, std::int64_t eid) const;
    Common::Date_time::Duration get_device_offset_(Common::Date_time time) const;

    std::shared_ptr<Transportation_network> network_;
    const Transportation_network_definition& definition_;
    std::unique_ptr<Memory_mapped_network_index::Network_index> index_;
    std::unique_ptr<Transportation_network_evaluators> evaluators_;
    std::array<std::int64_t, 3> element_counts_{};
    std::int32_t first_system_slot_ = 0;
    std::int32_t time_zone_slot_ = -1;
    bool uses_device_clock_ = false;
    Backtrack_policy backtrack_policy_;
    std::vector<Attribute_state> attributes_;
    std::vector<std::int32_t> in_use_restrictions_;
    std::array<Restrictions, 3> restrictions_;
    std::unordered_set<std::int64_t> junction_barriers_;

    // An edge's ranges are sorted, disjoint and closed at both ends.
    std::unordered_map<std::int64_t, std::vector<Range>> edge_barriers_;

    mutable std::unordered_map<std::int32_t, Edge_lengths> edge_lengths_; // read on first use

    // The device's offset in the quarter of an hour that was asked for last.
    mutable std::pair<std::int64_t, Common::Date_time::Duration> device_offset_{INT64_MIN, {}};
};

} // namespace Vorl_runtimecore::Geodatabase
