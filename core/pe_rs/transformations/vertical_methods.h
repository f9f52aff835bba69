#pragma once

// The functions of the built-in vertical methods; objects/functions.h has their contract.
//
// Going forward, `factor1` is metres per unit of the first system and `factor2` units of the second
// per metre. Going back, `factor2` is metres per unit of the second and `factor1` units of the
// first per metre. Longitudes count from Greenwich; the prime meridian is not read. Heights that
// cannot be converted stay as they are. A grid method converts nothing until its constants are
// loaded.

#include "core/pe_rs/objects/functions.h"
#include "core/pe_rs/transformations/vertical_formats.h"

#include <type_traits>

using pe_vtm_signature = std::remove_pointer_t<pe_vtm_func>;

pe_vtm_signature pe_vtm_vertical_offset_fwd, pe_vtm_vertical_offset_inv;
pe_vtm_signature pe_vtm_vertical_offset_and_slope_fwd, pe_vtm_vertical_offset_and_slope_inv;

// By the loaded grid's own interpolation.
pe_vtm_signature pe_vtm_std_fwd, pe_vtm_std_inv;

// By that of the reduced EGM96 model, in cells of 0.5°, 1° or 2° as the geoid's roughness demands.
pe_vtm_signature pe_vtm_egm96_ns_fwd, pe_vtm_egm96_ns_inv;

int pe_vtm_grid_load(const pe_vtm_format_t& format, pe_constants_t* constants, const char* dataset,
                     int interpolation_type, bool in_memory, const pe_gcs_extent_t* extent);
int pe_vtm_grid_usable(const pe_vtm_format_t& format, pe_object_t* const* parameters);

template <const pe_vtm_format_t& format, int default_type>
int pe_vtm_load_of(pe_constants_t* constants, const char* dataset, int interpolation_type,
                   int in_memory, const pe_gcs_extent_t* extent) {
    return pe_vtm_grid_load(format, constants, dataset,
                            interpolation_type != 0 ? interpolation_type : default_type, in_memory,
                            extent);
}

template <const pe_vtm_format_t& format>
int pe_vtm_usable_of(pe_object_t* const* parameters) {
    return pe_vtm_grid_usable(format, parameters);
}

inline constexpr auto pe_vtm_egm84_bl_fwd = pe_vtm_std_fwd;
inline constexpr auto pe_vtm_egm84_bl_inv = pe_vtm_std_inv;
inline constexpr auto pe_vtm_egm84_bl_load = pe_vtm_load_of<pe_vtm_egm84_format, PE_VTM_BILINEAR>;
inline constexpr auto pe_vtm_egm84_bl_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_egm84_bl_usable = pe_vtm_usable_of<pe_vtm_egm84_format>;

inline constexpr auto pe_vtm_egm84_ns_fwd = pe_vtm_std_fwd;
inline constexpr auto pe_vtm_egm84_ns_inv = pe_vtm_std_inv;
inline constexpr auto pe_vtm_egm84_ns_load = pe_vtm_load_of<pe_vtm_egm84_format, PE_VTM_SMOOTH>;
inline constexpr auto pe_vtm_egm84_ns_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_egm84_ns_usable = pe_vtm_usable_of<pe_vtm_egm84_format>;

inline constexpr auto pe_vtm_egm96_bl_fwd = pe_vtm_std_fwd;
inline constexpr auto pe_vtm_egm96_bl_inv = pe_vtm_std_inv;
inline constexpr auto pe_vtm_egm96_bl_load = pe_vtm_load_of<pe_vtm_egm96_format, PE_VTM_BILINEAR>;
inline constexpr auto pe_vtm_egm96_bl_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_egm96_bl_usable = pe_vtm_usable_of<pe_vtm_egm96_format>;

inline constexpr auto pe_vtm_egm96_ns_load = pe_vtm_load_of<pe_vtm_egm96_format, PE_VTM_SMOOTH>;
inline constexpr auto pe_vtm_egm96_ns_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_egm96_ns_usable = pe_vtm_usable_of<pe_vtm_egm96_format>;

inline constexpr auto pe_vtm_geoid_fwd = pe_vtm_std_fwd;
inline constexpr auto pe_vtm_geoid_inv = pe_vtm_std_inv;
inline constexpr auto pe_vtm_geoid_load = pe_vtm_load_of<pe_vtm_geoid_format, PE_VTM_BILINEAR>;
inline constexpr auto pe_vtm_geoid_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_geoid_usable = pe_vtm_usable_of<pe_vtm_geoid_format>;

inline constexpr auto pe_vtm_vertcon_fwd = pe_vtm_std_fwd;
inline constexpr auto pe_vtm_vertcon_inv = pe_vtm_std_inv;
inline constexpr auto pe_vtm_vertcon_load = pe_vtm_load_of<pe_vtm_vertcon_format, PE_VTM_BILINEAR>;
inline constexpr auto pe_vtm_vertcon_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_vertcon_usable = pe_vtm_usable_of<pe_vtm_vertcon_format>;

inline constexpr auto pe_vtm_vtgridfile_fwd = pe_vtm_std_fwd;
inline constexpr auto pe_vtm_vtgridfile_inv = pe_vtm_std_inv;
inline constexpr auto pe_vtm_vtgridfile_load =
    pe_vtm_load_of<pe_vtm_vtgridfile_format, PE_VTM_BILINEAR>;
inline constexpr auto pe_vtm_vtgridfile_unload = pe_vtm_std_unload_constants;
inline constexpr auto pe_vtm_vtgridfile_usable = pe_vtm_usable_of<pe_vtm_vtgridfile_format>;
