#pragma once

#include "core/geometry/model/vertex_description.h"

namespace Vorl_runtimecore::Geometry {

// Says in which coordinate system a geometry lies and how precise its coordinates are. Immutable,
// and held by shared pointers.
class Spatial_reference {
public:
    virtual ~Spatial_reference() = default;

    // The distance within which two values of the attribute count as equal, in its own unit.
    virtual double get_tolerance(Semantics semantics) const = 0;
};

} // namespace Vorl_runtimecore::Geometry
