/*
 * Each cylinder makes x proportional to the longitude offset from the central meridian, with the
 * radius of the standard parallel as the factor, and leaves y to a helper for latitude on the
 * ellipsoid. The constructors prepare the radii and helpers once, and forward and inverse then
 * only read them, so one object can serve many points.
 */
#pragma once

// The three cylinders with an ellipsoidal form, which are also what the cones become when their
// standard parallels mirror each other.

#include "core/pe_rs/projections/spheres.h"

namespace Pe_projections {

// The same radius scales x and the isometric latitude, which keeps the scale equal in both
// directions at a point.
class Mercator {
public:
    Mercator(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]),
          radius_(spheroid.a * spheroid.parallel(parm[PE_SLOT_STANDARD_PARALLEL_1])),
          conformal_(spheroid) {}

    Plane forward(Lon_lat p) const {
        return {radius_ * meridian_.offset_of(p.lam), radius_ * conformal_.isometric(p.phi)};
    }
    Lon_lat inverse(Plane p) const {
        return {meridian_.longitude_at(p.x / radius_), conformal_.from_isometric(p.y / radius_)};
    }

private:
    Meridian meridian_;
    double radius_;
    Conformal conformal_;
};

// The meridian arc is already a length, so y is not multiplied by radius_ and the standard
// parallel changes only the width.
class Equidistant_cylinder {
public:
    Equidistant_cylinder(Spheroid spheroid, const double* parm)
        : meridian_(parm[PE_SLOT_CENTRAL_MERIDIAN]),
          radius_(spheroid.a * spheroid.parallel(parm[PE_SLOT_STANDARD_PARALLEL_1])),
          arc_(spheroid) {}

    Plane forward(Lon_lat p) const {
        return {radius_ * meridian_.offset_of(p.lam), arc_.to(p.phi)};
    }
    Lon_lat inverse(Plane p) const {
        return {meridian_.longitude_at(p.x / radius_), arc_.latitude_at(p.y)};
    }

private:
    Meridian meridian_;
    double radius_;
    Meridian_arc arc_;
};

class Equal_area_cylinder {
public:
    Equal_area_cylinder(Spheroid spheroid, double central_meridian, double parallel)
        : meridian_(central_meridian), radius_(spheroid.a * spheroid.parallel(parallel)),
          height_(square(authalic_radius(spheroid)) / radius_), authalic_(spheroid) {}

    Plane forward(Lon_lat p) const {
        return {radius_ * meridian_.offset_of(p.lam), height_ * authalic_.sin_cos_of(p.phi).sin};
    }
    Lon_lat inverse(Plane p) const {
        return {meridian_.longitude_at(p.x / radius_),
                from_authalic_sine(authalic_, p.y / height_)};
    }

private:
    Meridian meridian_;
    // height_ is initialised from radius_, so this order must stay.
    double radius_, height_;
    Authalic authalic_;
};

} // namespace Pe_projections
