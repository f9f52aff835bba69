#pragma once

// The types of well-known binary that GeoPackages hold beside those of Operator_import_from_WKB.

#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/geometry.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

// Reads any ISO type: circular strings and compound curves become arcs, surfaces polygons, and
// collections the multi form of their elements. Throws Invalid_shapetype_exception for a collection
// of several kinds, and the invalid-argument error for a record cut short.
std::shared_ptr<Geometry> import_curved_WKB(std::span<const std::byte> bytes);

// Whether only `import_curved_WKB` reads it.
bool is_curved_WKB(std::span<const std::byte> bytes);

// A line or an area with its arcs, as a compound curve or a curve polygon, or as the multi form of
// these. Null if there are no curves, or others than circular arcs: these have no form there.
// Throws the invalid-argument error for a `single_part` that isn't one. Rings keep their direction.
std::shared_ptr<Byte_buffer> export_curved_WKB(const Geometry& geometry, bool single_part);

} // namespace Vorl_runtimecore::Geometry
