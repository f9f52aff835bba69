/*
 * Compares two references in steps, from the cheap test of equal systems to the engine's
 * comparison of their parts. Grids, tolerances and vertical systems play no role.
 */
#include "core/geometry/references/same_coordinates.h"

#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/objects/projcs.h"

namespace Vorl_runtimecore::Geometry {

bool have_same_coordinates(const Spatial_reference& a, const Spatial_reference& b) {
    // Two local systems count as horizontally equal whatever their units, so the units are
    // compared here.
    if (a.equal_horizontal(b))
        return a.get_coordinate_system_type() != Spatial_reference::local ||
               a.get_unit()->equals(*b.get_unit());
    if (a.get_coordinate_system_type() != b.get_coordinate_system_type())
        return false;
    const PE_coord_sys_value& one = Spatial_reference_impl::of(a).get_value();
    const PE_coord_sys_value& other = Spatial_reference_impl::of(b).get_value();
    // The types are equal at this point, so a projection in one implies a projection in the other.
    if (one.get_projcs())
        return pe_projcs_eqnn(one.get_projcs()->getObj(), other.get_projcs()->getObj());
    return pe_object_eq(one.get_geogcs().getDatum()->getObj(),
                        other.get_geogcs().getDatum()->getObj()) &&
           pe_near_equal(one.get_prime_meridian(), other.get_prime_meridian()) &&
           pe_near_equal(one.get_GCS_unit_factor(), other.get_GCS_unit_factor());
}

} // namespace Vorl_runtimecore::Geometry
