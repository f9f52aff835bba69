#pragma once

#include "core/labeling/layout/paths.h"

namespace Vorl_runtimecore::Labeling {

// Where the label of a closed ring goes: its centroid if that lies inside and the feature has no
// holes, or else the middle of a large convex part of it. A ring without area gives a vertex.
//
// The result stays in the ring's cache, whatever holes are given later.
Point_2D get_centroid(const Points& ring, const std::vector<Vertices>& holes);

// The centroid or, for a text that would cross an edge there, the nearest place beside it where the
// text lies within the ring and clear of the holes, if there is one. One that is too wide for that
// goes above or below the holes if there is more room. `along` and `up` are the text's width and
// height, as vectors on the map.
Point_2D anchor_for_text(const Points& ring, const std::vector<Vertices>& holes, Point_2D along,
                         Point_2D up);

// Places around `origin` where the text lies within the ring and clear of the holes, the nearest
// first. Those of one row lie `step` widths of the text apart.
std::vector<Point_2D> places_for_text(const Points& ring, const std::vector<Vertices>& holes,
                                      Point_2D origin, Point_2D along, Point_2D up, double step);

// Whether a text around that place lies within the ring and clear of the holes. These may be those
// of other rings, too.
bool has_room_for_text(const Points& ring, const std::vector<Vertices>& holes, Point_2D place,
                       Point_2D along, Point_2D up);

// Whether a text around that place lies wholly outside the ring.
bool keeps_text_out(const Points& ring, Point_2D place, Point_2D along, Point_2D up);

// How much of such a text lies within the ring, from 0 to 1.
double share_of_text_within(const Points& ring, Point_2D place, Point_2D along, Point_2D up);

// The ring may be open or closed, and its outline counts as inside.
bool is_pnt_on_polygon(std::span<const Point_2D> ring, Point_2D point);

} // namespace Vorl_runtimecore::Labeling
