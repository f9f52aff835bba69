#pragma once

// The functions of the built-in geographic methods; objects/functions.h has their contract.
// Formulas: IOGP Guidance Note 7-2, "Coordinate conversions and transformations including
// formulas".

#include "core/pe_rs/objects/functions.h"

#include <type_traits>

enum : int {
    PE_MTH_LONGITUDE_ROTATION = 9601,
    PE_MTH_GEOCENTRIC_TRANSLATION = 9603,
    PE_MTH_MOLODENSKY = 9604,
    PE_MTH_MOLODENSKY_ABRIDGED = 9605,
    PE_MTH_POSITION_VECTOR = 9606,
    PE_MTH_COORDINATE_FRAME = 9607,
    PE_MTH_NADCON = 9613,
    PE_MTH_NTV2 = 9615,
    PE_MTH_GEOGRAPHIC_2D_OFFSET = 9619,
    PE_MTH_MOLODENSKY_BADEKAS = 9636,
    PE_MTH_NULL = 109600,
    PE_MTH_UNIT_CHANGE = 109601,
    PE_MTH_BURSA_WOLF = 109607,
    PE_MTH_HARN = 109613,
};

constexpr bool pe_mth_is_grid(int code) {
    return code == PE_MTH_NADCON || code == PE_MTH_HARN || code == PE_MTH_NTV2;
}

// Whether the loaded grid of a transformation has nodes around a point of its first datum, which is
// in radians from Greenwich.
bool pe_mth_grid_covers(const pe_object_t* geogtran, const double (&point)[2]);

using pe_mth_signature = std::remove_pointer_t<pe_mth_func>;

// Similarities of geocentric space. The rotation matrix is exact, not that for small angles, and
// the inverse undoes the forward function exactly. They rewrite heights.
pe_mth_signature pe_mth_geocentric_translation_fwd, pe_mth_geocentric_translation_inv;
pe_mth_signature pe_mth_bursa_wolf_fwd, pe_mth_bursa_wolf_inv;
pe_mth_signature pe_mth_position_vector_fwd, pe_mth_position_vector_inv;
pe_mth_signature pe_mth_molodensky_badekas_fwd, pe_mth_molodensky_badekas_inv;
inline constexpr pe_mth_func pe_mth_coordinate_frame_fwd = pe_mth_bursa_wolf_fwd;
inline constexpr pe_mth_func pe_mth_coordinate_frame_inv = pe_mth_bursa_wolf_inv;

// Differential formulas for a translation. The inverse is the same formula with everything
// reversed, and returns only to within centimetres. They rewrite heights.
pe_mth_signature pe_mth_molodensky_fwd, pe_mth_molodensky_inv;
pe_mth_signature pe_mth_molodensky_abridged_fwd, pe_mth_molodensky_abridged_inv;

pe_mth_signature pe_mth_geographic_2d_offset_fwd, pe_mth_geographic_2d_offset_inv;

// Adds the rotation about the z axis, which the driver signs for the direction.
pe_mth_signature pe_mth_longitude_rotation_fwd;
inline constexpr pe_mth_func pe_mth_longitude_rotation_inv = pe_mth_longitude_rotation_fwd;

// These leave all the work to the driver.
pe_mth_signature pe_mth_null_fwd;
inline constexpr pe_mth_func pe_mth_null_inv = pe_mth_null_fwd;
inline constexpr pe_mth_func pe_mth_unit_change_fwd = pe_mth_null_fwd;
inline constexpr pe_mth_func pe_mth_unit_change_inv = pe_mth_null_fwd;

// The grids of nadcon.h. The two methods differ only in the folder that they search first.
pe_mth_signature pe_mth_nadcon_fwd, pe_mth_nadcon_inv;
std::remove_pointer_t<pe_mth_load_func> pe_mth_nadcon_load, pe_mth_harn_load;
std::remove_pointer_t<pe_usable_func> pe_mth_nadcon_usable, pe_mth_harn_usable;
void pe_mth_nadcon_unload(pe_constants_t* constants);
inline constexpr pe_mth_func pe_mth_harn_fwd = pe_mth_nadcon_fwd;
inline constexpr pe_mth_func pe_mth_harn_inv = pe_mth_nadcon_inv;
inline constexpr pe_unload_func pe_mth_harn_unload = pe_mth_nadcon_unload;

// The grids of ntv2.h.
pe_mth_signature pe_mth_ntv2_fwd, pe_mth_ntv2_inv;
std::remove_pointer_t<pe_mth_load_func> pe_mth_ntv2_load;
int pe_mth_ntv2_usable(pe_object_t* const* parameters);
void pe_mth_ntv2_unload(pe_constants_t* constants);
