#pragma once

#include "core/geometry/geodesic/buffer_outlines.h"

namespace Vorl_runtimecore::Geometry {

// Builds one result of `Operator_geodesic_buffer`: as the union, in the geographic system, of
// circles and of outlines around a few segments each.
class Geodesic_bufferer {
public:
    static std::shared_ptr<Geometry> buffer(const std::shared_ptr<Geometry>& geometry,
                                            const std::shared_ptr<Spatial_reference>& reference,
                                            Geodetic_curve::Type curve, double distance,
                                            double max_deviation, Progress_tracker* tracker);

private:
    using Pieces = std::vector<std::shared_ptr<Geometry>>;

    Geodesic_bufferer(const Geodetic_context& context, Geodetic_curve::Type curve,
                      double abs_distance, double max_deviation, Progress_tracker* tracker);

    // All within the distance of the points or paths.
    std::shared_ptr<Geometry> band_around_(const Geometry& geometry) const;

    void add_circle_(Point_2D center, Pieces& pieces) const;
    void add_outline_(std::span<const Geodesic_leg> legs, Pieces& pieces) const;
    void add_path_(const Multi_path& paths, std::int64_t path, Pieces& pieces) const;

    // The path as geodesics; none if it stays in one place.
    std::vector<Geodesic_leg> legs_of_(const Multi_path& paths, std::int64_t path) const;
    void add_stops_between_(Point_2D start, Point_2D end, std::vector<Point_2D>& stops) const;
    bool may_reach_pole_(const Geodesic_leg& leg) const;

    const Geodetic_context& context_;
    Geodetic_curve::Type curve_;
    double abs_distance_;
    double max_deviation_;
    double quarter_meridian_;
    Progress_tracker* tracker_;
    Buffer_outlines outlines_;
};

} // namespace Vorl_runtimecore::Geometry
