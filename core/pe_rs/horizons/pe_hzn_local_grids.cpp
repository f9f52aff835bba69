// Grids whose series hold only in a small circle around their origin.

#include "core/pe_rs/horizons/builders.h"
#include "core/pe_rs/horizons/entries.h"

namespace Pe_horizons {
namespace {

// The projected horizon below must keep the same centre and radius, or the two would bound
// different areas.
Part pe_hzn_new_zealand_map_grid_horizon_gcs(const double* sph, const double* parm) {
    return pe_horizon_gcs_circle_setup(sph[0], sph[1], parm[PE_SLOT_LONGITUDE_OF_ORIGIN],
                                       parm[PE_SLOT_LATITUDE_OF_ORIGIN], degrees(20), 0.25);
}

Part pe_hzn_new_zealand_map_grid_horizon_pcs(const double* sph, const double* parm) {
    return project(pe_horizon_pcs_circle_setup(sph[0], sph[1], parm[PE_SLOT_LONGITUDE_OF_ORIGIN],
                                               parm[PE_SLOT_LATITUDE_OF_ORIGIN], degrees(20), 0.25),
                   pe_prj_new_zealand_map_grid_vector, sph, parm);
}

Description describe_new_zealand_map_grid(const double*, const double* parm) {
    const double origin = parm[PE_SLOT_LATITUDE_OF_ORIGIN];
    // A circle of 20 degrees reaches a pole once its centre is at 70. An origin at -41 degrees
    // spans -61 to -21 and leaves both poles out.
    const Pole near = std::abs(origin) < degrees(70) ? Pole::outside : Pole::point_inside;
    return {parm[PE_SLOT_LONGITUDE_OF_ORIGIN], poles_from(origin, near)};
}

// Five degrees, but short of the pole.
template <auto circle>
Part igac_circle(const double* sph, const double* parm) {
    const double latitude = parm[PE_SLOT_LATITUDE_OF_CENTER];
    // Beyond 84.9 degrees the radius shrinks so that the circle still ends at 89.9: at 87 it is 5
    // - 2.1 = 2.9.
    const double radius = degrees(5) - std::max(std::abs(latitude) - degrees(84.9), 0.0);
    // Holds from about 89.8 degrees on. The negated comparison also turns away a NaN latitude.
    if (!(radius > degrees(0.1)))
        return {};
    // The 0 is the squared eccentricity: the circle is drawn on a sphere with the semi-major axis
    // as its radius.
    return circle(sph[0], 0, parm[PE_SLOT_LONGITUDE_OF_CENTER], latitude, radius, 0.25);
}

Part pe_hzn_igac_plano_cartesiano_horizon_pcs(const double* sph, const double* parm) {
    return project(igac_circle<pe_horizon_pcs_circle_setup>(sph, parm),
                   pe_prj_igac_plano_cartesiano_vector, sph, parm);
}

} // namespace

constinit const pe_hzn_vector_t pe_hzn_new_zealand_map_grid_vector =
    entry<pe_hzn_new_zealand_map_grid_horizon_gcs, pe_hzn_new_zealand_map_grid_horizon_pcs,
          describe_new_zealand_map_grid>(
        43040, defaults_with<PE_PAR_LONGITUDE_OF_ORIGIN, PE_PAR_LATITUDE_OF_ORIGIN>);

// The circle stops short of the poles, so the description can be constant apart from the
// longitude.
constinit const pe_hzn_vector_t pe_hzn_igac_plano_cartesiano_vector =
    entry<igac_circle<pe_horizon_gcs_circle_setup>, pe_hzn_igac_plano_cartesiano_horizon_pcs,
          always<upright, PE_SLOT_LONGITUDE_OF_CENTER>>(
        43064, defaults_with<PE_PAR_SCALE_FACTOR, PE_PAR_LONGITUDE_OF_CENTER,
                             PE_PAR_LATITUDE_OF_CENTER, PE_PAR_HEIGHT>);

} // namespace Pe_horizons
