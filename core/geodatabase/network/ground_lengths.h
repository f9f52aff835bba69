#pragma once

#include "core/geometry/model/polyline.h"

#include <vector>

namespace Vorl_runtimecore::Geodatabase {

// Ground_lengths tell how far along a line a position is on the ground. Positions are fractions of
// the length in plain coordinates; in degrees, those count a step east for as much as one north.
class Ground_lengths {
public:
    // Lengths are the same as positions.
    Ground_lengths() = default;

    // Of a line in geographic coordinates.
    Ground_lengths(const Geometry::Polyline& line, double radians_per_unit);

    bool are_positions() const { return vertices_.empty(); }

    // In proportion to the true length.
    double get_length(double position) const;

private:
    struct Vertex {
        double position;
        double length;
    };
    std::vector<Vertex> vertices_; // at least three, or none
};

} // namespace Vorl_runtimecore::Geodatabase
