/*
 * Generates the horizon of a coordinate system in that system's own units, manages the memory of
 * horizons and derives a default extent from one. The generators pick a builder and a unit factor
 * and hand both to one helper, which runs the builder on the spheroid and parameters and then
 * rescales the points in place. The caller owns the result and gives it back through
 * `pe_horizon_del`.
 */
#include "core/pe_rs/horizons/horizon.h"

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/numbers.h"

namespace {

// Reads the number of parts from the first part, and treats a null horizon as one without parts.
template <class Visit>
void for_each_horizon_point(pe_horizon_t* horizon, Visit visit) {
    for (int part = 0; horizon && part < horizon->nump; ++part) {
        for (int i = 0; i < horizon[part].size; ++i)
            visit(horizon[part].coord[i]);
    }
}

enum class False_origin { add, leave };

// Builds a horizon and converts it to a unit of `factor` radians or metres.
pe_horizon_t* generate_horizon(const pe_object_t* coordsys, pe_horizon_func build, double factor,
                               False_origin false_origin) {
    if (!build)
        return nullptr;
    // Zeroed because a geographic system fills in no parameters: its builder then finds a central
    // meridian of 0.
    double sph[2], parm[PE_PARM_MAX] = {};
    pe_coordsys_spheroid_pair(coordsys, sph);
    if (pe_projcs_p(coordsys))
        pe_projcs_parm_array(coordsys, parm);
    // Read before the builder runs, since it gets `parm` as writable and may change it.
    const double x0 = false_origin == False_origin::add ? parm[PE_SLOT_FALSE_EASTING] : 0;
    const double y0 = false_origin == False_origin::add ? parm[PE_SLOT_FALSE_NORTHING] : 0;

    pe_horizon_t* horizon = build(sph, parm);
    for_each_horizon_point(horizon, [=](double* point) {
        // Offset and point are both in radians or metres here, so the division comes last: 200 000
        // m with a false easting of 500 000 m and a unit of 1000 m gives 700.
        point[0] = (point[0] + x0) / factor;
        point[1] = (point[1] + y0) / factor;
    });
    return horizon;
}

// Geographic horizons of a projected system use the angular unit of the geographic system beneath
// it.
double angular_factor_of(const pe_object_t* projcs) {
    return pe_angunit_factor(pe_geogcs_unit(pe_projcs_geogcs(projcs)));
}

} // namespace

pe_horizon_t* pe_horizon_allocate(int count) {
    if (count <= 0)
        return nullptr;
    auto* parts = static_cast<pe_horizon_t*>(pe_allocate_rtn(count * sizeof(pe_horizon_t)));
    // The memory is raw, so the parts are constructed here. Each one starts with the full count
    // and null points, which lets `pe_horizon_del` take a horizon that is only partly filled.
    if (parts)
        std::uninitialized_fill_n(parts, count, pe_horizon_t{.nump = count});
    return parts;
}

void pe_horizon_del(pe_horizon_t* horizon) {
    if (!horizon)
        return;
    // Points go first, because their pointers and the count lie in the array that is freed last.
    for (int part = 0; part < horizon->nump; ++part)
        pe_deallocate_rtn(horizon[part].coord);
    pe_deallocate_rtn(horizon);
}

pe_horizon_t* pe_horizon_gcs_generate(const pe_object_t* coordsys) {
    if (pe_geogcs_p(coordsys))
        return generate_horizon(coordsys, pe_horizon_gcs_normal_cylindrical,
                                pe_angunit_factor(pe_geogcs_unit(coordsys)), False_origin::leave);
    return generate_horizon(coordsys, pe_projection_horizon_gcs(pe_projcs_projection(coordsys)),
                            angular_factor_of(coordsys), False_origin::leave);
}

pe_horizon_t* pe_horizon_pcs_generate(const pe_object_t* projcs) {
    return generate_horizon(projcs, pe_projection_horizon_pcs(pe_projcs_projection(projcs)),
                            pe_linunit_factor(pe_projcs_unit(projcs)), False_origin::add);
}

pe_horizon_t* pe_horizon_gcs_raster_generate(const pe_object_t* projcs) {
    return generate_horizon(projcs, pe_projection_horizon_gcs_raster(pe_projcs_projection(projcs)),
                            angular_factor_of(projcs), False_origin::leave);
}

// A raster function adds the false origin itself.
pe_horizon_t* pe_horizon_pcs_raster_generate(const pe_object_t* projcs) {
    return generate_horizon(projcs, pe_projection_horizon_pcs_raster(pe_projcs_projection(projcs)),
                            pe_linunit_factor(pe_projcs_unit(projcs)), False_origin::leave);
}

int pe_horizon_default_pcsminmax(const pe_object_t* projcs, double* min, double* max) {
    pe_horizon_t* horizon = pe_horizon_pcs_generate(projcs);
    if (!horizon) {
        min[0] = min[1] = max[0] = max[1] = pe_double_nan();
        return 0;
    }
    // Start values far outside real coordinates, so the first point replaces them. `fmin` and
    // `fmax` pass over a NaN coordinate in favour of the number.
    min[0] = min[1] = 1e100;
    max[0] = max[1] = -1e100;
    for_each_horizon_point(horizon, [=](const double* point) {
        for (int axis = 0; axis < 2; ++axis) {
            min[axis] = std::fmin(min[axis], point[axis]);
            max[axis] = std::fmax(max[axis], point[axis]);
        }
    });
    pe_horizon_del(horizon);
    return 1;
}
