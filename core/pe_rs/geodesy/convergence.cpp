#include "core/pe_rs/geodesy/convergence.h"

#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/objects/pcsinfo.h"
#include "core/pe_rs/projections/geog_to_proj.h"
#include "core/pe_rs/support/memory.h"

double pe_convergence_angle(const pe_object_t* projcs, int type, int sign, int check,
                            const pe_horizon_t* horizon, double x, double y) {
    if (!pe_projcs_p(projcs) || (type != PE_HORIZON_GCS && type != PE_HORIZON_PCS) ||
        (check && pe_point_to_horizon_relation(projcs, horizon, type, x, y) == PE_HORIZON_OUTSIDE))
        return PE_NAN;
    double point[2] = {x, y};
    if (type == PE_HORIZON_PCS && pe_proj_to_geog(projcs, 1, &point) != 1)
        return PE_NAN;
    const double unit = pe_angunit_factor(pe_geogcs_unit(pe_projcs_geogcs(projcs)));
    const double phi = point[1] * unit;

    if (pe_is_half_pi(phi)) {
        const Pe_unique_ptr<pe_pcsinfo_t> info(pe_pcsinfo_generate_extended(projcs, 0));
        if (!info)
            return PE_NAN;
        const std::uint32_t pole = info->flags >> (phi > 0 ? PE_PCSINFO_NORTH_POLE_LOCATION_SHIFT
                                                           : PE_PCSINFO_SOUTH_POLE_LOCATION_SHIFT);
        const int location = pole & 3;
        const bool is_point = ((pole >> 2) & 3) == 1;
        if (location == 0)
            return PE_NAN;
        if (is_point && location == 2)
            return 0;
        if (is_point)
            point[0] = info->central_meridian;
    }

    // About a metre of the meridian: north from the point, or up to it where the pole is in the
    // way.
    constexpr double step = PE_HALF_PI * 1e-7;
    double sph[2];
    pe_coordsys_spheroid_pair(projcs, sph);
    const double mu = pe_phi_to_mu(sph[1], phi);
    const int other = mu + step > PE_HALF_PI ? 0 : 1;
    double ends[2][2] = {{point[0], point[1]}, {point[0], point[1]}};
    ends[other][1] = pe_mu_to_phi(sph[1], other == 1 ? mu + step : mu - step) / unit;
    if (pe_geog_to_proj(projcs, 2, ends) != 2)
        return PE_NAN;

    // A projected point is projected again too: the error of the way there and back would count
    // against a step this short.
    const double angle = std::atan2(ends[1][0] - ends[0][0], ends[1][1] - ends[0][1]);
    return sign < 0 ? angle : -angle;
}
