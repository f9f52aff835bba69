#pragma once

#include "core/geometry/model/point_2d.h"

#include <vector>

namespace Sample_data::Town {

using Path = std::vector<Vorl_runtimecore::Geometry::Point_2D>;

// A Stretch is a piece of a named line that can carry the name in its middle.
struct Stretch {
    Path path;

    // How long a text may be there, in map units, and still lie on the line.
    double room = 0;
};

// Joins the ways of one street or river, which an extract breaks wherever any tag changes, and cuts
// them anew into stretches of even length. A label goes to the longest segment of its line, so each
// stretch gets its longest one near its middle.
std::vector<Stretch> stretches_of(const std::vector<Path>& ways);

} // namespace Sample_data::Town
