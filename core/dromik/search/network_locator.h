#pragma once

#include "core/dromik/model/route_settings.h"
#include "core/dromik/search/feature_positions.h"

namespace Vorl_runtimecore::Dromik {

// A Network_locator places stops and barriers on a network, and writes their places into them.
//
// A point goes to the nearest feature of the locatable sources that the view lets a route use. Of
// equally near ones the earlier source wins, and then the smaller object id.
class Network_locator {
public:
    // The locator takes the impedance, the input spatial reference and the first stop's bearing and
    // advance from the settings. The view must outlive it.
    Network_locator(const Transportation_network_view& view, const Route_settings& settings);

    // Without `relocate` they skip what is located already. They return whether they worked on any.
    bool locate_route_stops(std::vector<Stop>& stops, bool relocate) const;
    bool locate_point_barriers(std::vector<Point_barrier>& barriers, bool relocate) const;
    bool locate_line_barriers(std::vector<Line_barrier>& barriers, bool relocate) const;
    bool locate_polygon_barriers(std::vector<Polygon_barrier>& barriers, bool relocate) const;

    // The place that is reached by going on for a distance, straight ahead at every junction.
    Network_location traverse_forward(const Network_location& location, bool along,
                                      double meters) const;

    // The usable edge that goes on most nearly straight ahead, or -1.
    std::int64_t get_forward_edge_eid(std::int64_t edge) const;

    // From a position to the edge's end. Throws std::runtime_error without a length attribute.
    double get_edge_length_in_meters(const Edge_position& position) const;

    // Whether a position lies within a centimetre of the edge's end. False without lengths.
    bool is_at_edge_end(const Edge_position& position) const;

private:
    struct Bearing {
        double degrees;
        double tolerance;
    };

    // A Point_query has its point in the network's spatial reference.
    struct Point_query {
        Geometry::Point_2D point;
        Local_metric metric;
        Curb_approach curb_approach;
        std::optional<Bearing> bearing;
    };

    struct Candidate {
        Location_status status = Location_status::not_located;
        Network_location location;
        Geometry::Point_2D point{};
        double distance = unbounded; // in the network's units
        bool along = true;           // the direction to move on in
    };

    // Where the box lies in a world that repeats: in its east and in its west, if it crosses the
    // edge.
    std::vector<Geometry::Envelope_2D> copies_in_world_(const Geometry::Envelope_2D& box) const;

    template <class Visit>
    void for_each_feature_in_(int source, const Geometry::Envelope_2D& box, Visit visit) const;
    std::shared_ptr<Geometry::Geometry>
    project_(const std::shared_ptr<Geometry::Geometry>& geometry) const;

    std::shared_ptr<Geometry::Point> locate_override_(Located_point& item) const;
    Candidate query_sources_with_point_(const Located_point& item, Curb_approach approach,
                                        std::optional<Bearing> bearing) const;
    Candidate query_source_with_point_(int source, const Point_query& query, double radius) const;
    bool is_junction_usable_(const Source_object& object) const;
    bool fit_to_edges_(Candidate& candidate, const Geometry::Polyline& line, std::int64_t segment,
                       const Point_query& query) const;
    std::optional<double> find_usable_position_(const Edge_position& at, double position) const;
    bool has_usable_cost_(std::int64_t edge) const;
    void settle_at_edge_end_(Network_location& location) const;

    bool locate_complex_barrier_(Complex_barrier& barrier, bool relocate) const;
    void cover_line_(const std::shared_ptr<Geometry::Geometry>& barrier_shape,
                     const Source_object& object, const std::shared_ptr<Geometry::Polyline>& line,
                     Complex_barrier& barrier) const;
    void get_partial_edge_ranges_(const Source_object_range& range, Complex_barrier& barrier) const;

    const Transportation_network_view& view_;
    const Transportation_network_definition& definition_;
    std::shared_ptr<Geometry::Spatial_reference> network_spatial_reference_;
    std::shared_ptr<Geometry::Spatial_reference> input_spatial_reference_;
    bool is_geographic_ = false;
    double meters_per_native_unit_ = 1;
    Geometry::Envelope_2D world_; // empty if it does not repeat
    int impedance_attribute_index_;
    int length_attribute_index_ = -1;
    std::optional<Bearing> bearing_;
    double advance_meters_ = 0;
    std::vector<int> locatable_sources_;
};

} // namespace Vorl_runtimecore::Dromik
