/*
 * Bounds the Mercator projections, on the ellipsoid and on an auxiliary sphere, at 89 degrees of
 * latitude, since the poles lie at infinity. Both variants come down to one cylinder, with its
 * radius taken from the standard parallel and its half height from the limiting latitude. They
 * share the geographic horizon and the description.
 */
#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// At 89 degrees the tangent of 89.5 is about 114.6 and its logarithm 4.74, so the half height is
// 4.74 radii.
Part mercator_cylinder(double radius, double conformal_limit) {
    return cylinder(radius, radius * std::log(std::tan(conformal_limit / 2 + PE_QUARTER_PI)));
}

// The height formula is that of a sphere, so the geodetic limit is made conformal first.
Part pe_hzn_mercator_horizon_pcs(const double* sph, const double* parm) {
    return mercator_cylinder(parallel_radius(sph, parm[PE_SLOT_STANDARD_PARALLEL_1]),
                             pe_phi_to_chi(sph[1], degrees(89)));
}

Part pe_hzn_mercator_auxs_horizon_pcs(const double* sph, const double* parm) {
    const double parallel = auxiliary_latitude(sph, parm, parm[PE_SLOT_STANDARD_PARALLEL_1]);
    return mercator_cylinder(auxiliary_radius(sph, parm) * std::cos(parallel), degrees(89));
}

Points mercator_extremes(const double*, double*) {
    return {{-PE_PI, -degrees(89)}, {PE_PI, degrees(89)}};
}

Points mercator_auxs_extremes(const double* sph, double* parm) {
    // The projected limit is 89 degrees of auxiliary latitude; where that is authalic, the same
    // limit has to be given here as a geodetic one.
    const double limit =
        uses_authalic_latitudes(sph, parm) ? pe_beta_to_phi(sph[1], degrees(89)) : degrees(89);
    return {{-PE_PI, -limit}, {PE_PI, limit}};
}

constexpr auto describe_mercator = always<convex | upright | pannable>;

} // namespace

constinit const pe_hzn_vector_t pe_hzn_mercator_vector =
    entry<pe_hzn_mercator_horizon_gcs, pe_hzn_mercator_horizon_pcs, describe_mercator>(
        43004, defaults_with<PE_PAR_CENTRAL_MERIDIAN, PE_PAR_STANDARD_PARALLEL_1>,
        extent_from<mercator_extremes>);

constinit const pe_hzn_vector_t pe_hzn_mercator_auxs_vector =
    entry<pe_hzn_mercator_horizon_gcs, pe_hzn_mercator_auxs_horizon_pcs, describe_mercator>(
        43104,
        defaults_with<PE_PAR_CENTRAL_MERIDIAN, PE_PAR_STANDARD_PARALLEL_1,
                      PE_PAR_AUXILIARY_SPHERE_TYPE>,
        extent_from<mercator_auxs_extremes>);

} // namespace Pe_horizons
