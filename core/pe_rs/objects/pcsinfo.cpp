/*
 * Describes the world of a projected system by calling functions registered for its projection.
 * One fills the record from the spheroid, the parameters and the angular unit; a second, optional
 * step adds the valid area. The first must succeed for a record to be returned, while a missing
 * area only leaves its flag unset.
 */
#include "core/pe_rs/objects/pcsinfo.h"

#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/horizons/horizon_list.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/numbers.h"

namespace {

// Drops the binary residue of a multiple of a decimal step.
double as_written(double value) {
    char text[PE_DTOA_MAX];
    // 3 * 0.1 gives 0.30000000000000004, which 16 digits turn back into 0.3.
    return pe_atod(pe_dtoa(text, 16, value));
}

// Adds 100 m on each side, and rounds outwards to a power of ten of about that size at most.
void widen_domain(double* min, double* max, double metres_per_unit) {
    const double magnitude = std::log10(metres_per_unit);
    // For metres the step is 100. For kilometres the logarithm is 3 and the step 0.1, again 100 m,
    // so an upper bound of 2.53 grows to 2.63 and rounds to 2.7. Units shorter than a metre keep a
    // step of 100 units.
    const double step = std::pow(10.0, 2 - (magnitude >= 0 ? std::floor(magnitude + 0.5) : 0));
    for (int axis = 0; axis < 2; ++axis) {
        const double low = (min[axis] * metres_per_unit - 100) / metres_per_unit;
        const double high = (max[axis] * metres_per_unit + 100) / metres_per_unit;
        min[axis] = as_written(std::floor(low / step) * step);
        max[axis] = as_written(std::ceil(high / step) * step);
    }
}

void add_domain(pe_pcsinfo_t& info, const pe_object_t* projcs, int mode) {
    double min[2], max[2];
    const pe_pcsminmax_func extent = pe_horzlist_get_pcsminmaxfunc(pe_projcs_projection(projcs));
    int found = extent ? extent(projcs, min, max) : 0;
    // Only 0 asks for the default extent; another result than 1 ends without a domain, and min and
    // max are not read.
    if (found == 0)
        found = pe_horizon_default_pcsminmax(projcs, min, max);
    if (found != 1)
        return;

    if (mode != 3)
        widen_domain(min, max, pe_linunit_factor(pe_projcs_unit(projcs)));
    info.domain_minx = min[0];
    info.domain_miny = min[1];
    info.domain_maxx = max[0];
    info.domain_maxy = max[1];
    info.flags |= PE_PCSINFO_DOMAIN_PRESENT;
}

} // namespace

pe_pcsinfo_t* pe_pcsinfo_generate_extended(const pe_object_t* projcs, int mode) {
    const pe_info_func describe = pe_horzlist_get_infofunc(pe_projcs_projection(projcs));
    // An invalid system has no projection and leaves here, before pe_projcs_parm_array, which
    // expects a valid one.
    if (!describe)
        return nullptr;

    double sph[2], parm[PE_PARM_MAX];
    pe_coordsys_spheroid_pair(projcs, sph);
    pe_projcs_parm_array(projcs, parm);
    const double radians_per_unit = pe_angunit_factor(pe_geogcs_unit(pe_projcs_geogcs(projcs)));

    Pe_unique_ptr<pe_pcsinfo_t> info(pe_new<pe_pcsinfo_t>());
    // The smart pointer deletes the half-filled record when the projection reports failure.
    if (!info || describe(info.get(), projcs, sph, parm, radians_per_unit) != 0)
        return nullptr;
    if (mode & 3)
        add_domain(*info, projcs, mode & 3);
    return info.release();
}

pe_pcsinfo_t* pe_pcsinfo_generate(const pe_object_t* projcs) {
    return pe_pcsinfo_generate_extended(projcs, 1);
}

void pe_pcsinfo_del(pe_pcsinfo_t* info) {
    pe_delete(info);
}
