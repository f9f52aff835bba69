/*
 * Maps a geometry type code to a new, default-constructed object of the matching class, which the
 * caller owns.
 */
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {

std::unique_ptr<Geometry> Geometry::create(Geometry_type type,
                                           const Vertex_description* description) {
    // The constructors below thus receive a description in either case; without one the geometry
    // gets the default 2D attributes.
    if (!description)
        description = Vertex_description_designer::get_default_description_2D();
    switch (type) {
    case GEOMETRY_POINT:
        return std::make_unique<Point>(description);
    case GEOMETRY_ENVELOPE:
        return std::make_unique<Envelope>(description);
    case GEOMETRY_LINE:
        return std::make_unique<Line>(description);
    case GEOMETRY_MULTI_POINT:
        return std::make_unique<Multi_point>(description);
    case GEOMETRY_POLYLINE:
        return std::make_unique<Polyline>(description);
    case GEOMETRY_POLYGON:
        return std::make_unique<Polygon>(description);
    // Any type without a case above ends in the invalid-argument error, so the result is never
    // null. A new geometry class needs its own case here.
    default:
        throw_invalid_argument_exception();
    }
}

} // namespace Vorl_runtimecore::Geometry
