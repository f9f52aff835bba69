#pragma once

#include "core/geometry/model/envelope_2d.h"

#include <optional>
#include <vector>

namespace Vorl_runtimecore::Labeling {

// This is a stretch of a path, in fractions of its length; empty if it ends before it begins.
struct Stretch {
    double from = 1;
    double to = 0;
};

// This is one path or ring of a feature, with the values that placement derives from it. They are
// kept until the vertices change; as reading may fill them in, it belongs to one thread at a time.
class Points {
public:
    // Whoever first needs one of these works it out and leaves it here.
    struct Cache {
        std::optional<Geometry::Envelope_2D> box;
        std::optional<Geometry::Point_2D> centroid; // the anchor of a ring's label
        std::optional<Stretch> longest_segment;
        std::optional<double> seen_area; // of a ring, in the present view
    };

    Points() = default;
    explicit Points(std::vector<Geometry::Point_2D> points) : points_(std::move(points)) {}

    const std::vector<Geometry::Point_2D>& points() const { return points_; }

    // Forgets the derived values. Ask again for each change, and don't keep the reference.
    std::vector<Geometry::Point_2D>& edit_points();

    // For each vertex, the length of the path up to it.
    const std::vector<double>& calc_cum_lengths() const;

    Cache& cache() const { return cache_; }

private:
    std::vector<Geometry::Point_2D> points_;
    mutable std::vector<double> cum_lengths_; // empty until asked for
    mutable Cache cache_;
};

} // namespace Vorl_runtimecore::Labeling
