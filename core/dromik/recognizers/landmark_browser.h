#pragma once

#include "core/dromik/evaluators/azimuth_calculator.h"

namespace Vorl_runtimecore::Dromik {

// A Landmarks_context is one table of landmarks, and how to search it.
struct Landmarks_context {
    std::shared_ptr<Transportation_network> network;
    Transportation_network_definition::Directions::Landmark_source source;
    double search_tolerance = 0;                            // metres
    std::shared_ptr<Geometry::Spatial_reference> reference; // the network's; null for plain metres
};

// A Route_segment is a piece of a record's shape, or a single point of it.
struct Route_segment {
    std::int32_t record = -1;
    std::shared_ptr<const Geometry::Polyline> line{}; // null for a point
    Geometry::Point_2D point{};
    std::int32_t level = -1;
    double from = 0; // fractions of the record
    double to = 0;
};

// A Landmark_location is a landmark and the nearest place of the route, in the network's
// coordinates.
struct Landmark_location {
    std::int32_t object_id = -1;
    std::string label;
    Geometry::Point_2D point;
    const Route_segment* segment = nullptr;
    Place_on_line nearest{}; // its distance is in metres
    double azimuth = 0;      // from there to the landmark, in degrees
};

// A Landmark_browser finds the landmarks of one table that lie near pieces of a route.
class Landmark_browser {
public:
    // The context must outlive it.
    explicit Landmark_browser(const Landmarks_context& context)
        : context_(context), metric_(context.reference) {}

    // The landmarks within the tolerance of a segment, each at the first of the nearest. With
    // `use_levels` the two must be on the same level, which is -1 for a landmark without one.
    std::vector<Landmark_location> search(const std::vector<Route_segment>& segments,
                                          bool use_levels) const;

private:
    Geometry::Envelope_2D get_search_extent_(const std::vector<Route_segment>& segments) const;
    void search_nearest_section_(const Route_segment& segment, Landmark_location& best) const;
    std::pair<double, double> measure_(Geometry::Point_2D from, Geometry::Point_2D to) const;

    const Landmarks_context& context_;
    const Network_metric metric_;
};

} // namespace Vorl_runtimecore::Dromik
