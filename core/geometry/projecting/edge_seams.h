#pragma once

#include "core/geometry/model/polygon.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {

// Joins the rings of a polygon that the edges of its `world` have cut: two that run along the same
// stretch, one on either edge, lose it and become one that reaches out beyond the world. The other
// rings follow to where all lie together most narrowly.
//
// This takes one walk over the vertices, and so suits the coast of a country. Null if nothing can
// be joined, or only to a ring that goes round the world. Nothing if it takes a union to tell:
// where stretches overlap without being the same, or rings don't run clockwise.
//
// There must be no curves.
std::optional<std::shared_ptr<Polygon>>
join_along_edges(const Polygon& polygon, const Envelope_2D& world, double tolerance);

} // namespace Vorl_runtimecore::Geometry
