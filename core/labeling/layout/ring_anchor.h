#pragma once

#include "core/labeling/layout/paths.h"

namespace Vorl_runtimecore::Labeling {

// Where the label of a closed ring goes: its centroid if that lies inside and the feature has no
// holes, or else the middle of a large convex part of it. A ring without area gives a vertex.
//
// The result stays in the ring's cache, whatever holes are given later.
Point_2D get_centroid(const Points& ring, const std::vector<Vertices>& holes);

// The ring may be open or closed, and its outline counts as inside.
bool is_pnt_on_polygon(std::span<const Point_2D> ring, Point_2D point);

} // namespace Vorl_runtimecore::Labeling
