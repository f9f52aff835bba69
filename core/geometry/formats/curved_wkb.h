#pragma once

// The types of well-known binary that GeoPackages hold beside those of Operator_import_from_WKB.

#include "core/geometry/model/geometry.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

// Reads any ISO type: circular strings and compound curves become arcs, surfaces polygons, and
// collections the multi form of their elements. Throws Invalid_shapetype_exception for a collection
// of several kinds, and the invalid-argument error for a record cut short.
std::shared_ptr<Geometry> import_curved_WKB(std::span<const std::byte> bytes);

// Whether only `import_curved_WKB` reads it.
bool is_curved_WKB(std::span<const std::byte> bytes);

} // namespace Vorl_runtimecore::Geometry
