#pragma once

namespace Vorl_runtimecore::Geometry {

// A position in space. An aggregate: `Point_3D p;` is uninitialised, `Point_3D{}` the origin.
struct Point_3D {
    double x;
    double y;
    double z;

    friend constexpr bool operator==(const Point_3D&, const Point_3D&) = default;
};

} // namespace Vorl_runtimecore::Geometry
