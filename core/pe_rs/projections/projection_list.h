#pragma once

// The registry of map projections: constant data, for any thread at any time.

#include "core/pe_rs/objects/functions.h"

#include <span>

struct pe_prj_vector_t {
    int code;
    const char* auth_name;
    const char* auth_version;
    const char* name;
    pe_prj_func fwd;
    pe_prj_func inv;
    pe_prj_constants_func constants; // null when there is nothing to compute ahead
    pe_valid_func valid;
    pe_prj_comp_func comp; // null when only equal parameter lists are equivalent
    pe_prj_parm_func parm; // null for most
};

extern const pe_prj_vector_t pe_prj_aitoff_vector, pe_prj_albers_vector,
    pe_prj_azimuthal_equidistant_vector, pe_prj_azimuthal_equidistant_auxs_vector,
    pe_prj_behrmann_vector, pe_prj_berghaus_star_vector, pe_prj_bonne_vector, pe_prj_cassini_vector,
    pe_prj_craster_parabolic_vector, pe_prj_cube_vector, pe_prj_cylindrical_eqarea_vector,
    pe_prj_double_stereographic_vector, pe_prj_eckert_i_vector, pe_prj_eckert_ii_vector,
    pe_prj_eckert_iii_vector, pe_prj_eckert_iv_vector, pe_prj_eckert_iv_auxs_vector,
    pe_prj_eckert_v_vector, pe_prj_eckert_vi_vector, pe_prj_eckert_vi_auxs_vector,
    pe_prj_equidistant_conic_vector, pe_prj_equidistant_cylindrical_vector,
    pe_prj_equidistant_cylindrical_auxs_vector, pe_prj_equidistant_cylindrical_ellipsoidal_vector,
    pe_prj_flat_polar_quartic_vector, pe_prj_fuller_vector, pe_prj_gall_stereographic_vector,
    pe_prj_gauss_kruger_vector, pe_prj_gnomonic_vector, pe_prj_gnomonic_auxs_vector,
    pe_prj_goode_homolosine_vector, pe_prj_hammer_aitoff_vector,
    pe_prj_hotine_azimuth_center_vector, pe_prj_hotine_azimuth_natorigin_vector,
    pe_prj_hotine_two_point_center_vector, pe_prj_hotine_two_point_natorigin_vector,
    pe_prj_igac_plano_cartesiano_vector, pe_prj_krovak_vector, pe_prj_laborde_vector,
    pe_prj_lambert_azimuthal_eqarea_vector, pe_prj_lambert_azimuthal_eqarea_auxs_vector,
    pe_prj_lambert_conformal_conic_vector, pe_prj_local_vector, pe_prj_loximuthal_vector,
    pe_prj_mercator_vector, pe_prj_mercator_auxs_vector, pe_prj_miller_cylindrical_vector,
    pe_prj_miller_cylindrical_auxs_vector, pe_prj_mollweide_vector, pe_prj_mollweide_auxs_vector,
    pe_prj_new_zealand_map_grid_vector, pe_prj_ney_vector, pe_prj_orthographic_vector,
    pe_prj_orthographic_auxs_vector, pe_prj_plate_carree_vector, pe_prj_polyconic_vector,
    pe_prj_quartic_authalic_vector, pe_prj_rso_center_vector, pe_prj_rso_natorigin_vector,
    pe_prj_robinson_vector, pe_prj_robinson_tarvin_vector, pe_prj_sinusoidal_vector,
    pe_prj_stereographic_vector, pe_prj_stereographic_auxs_vector,
    pe_prj_stereographic_north_pole_vector, pe_prj_stereographic_south_pole_vector,
    pe_prj_times_vector, pe_prj_transverse_mercator_vector,
    pe_prj_transverse_mercator_complex_vector, pe_prj_two_point_equidistant_vector,
    pe_prj_van_der_grinten_i_vector, pe_prj_van_der_grinten_i_auxs_vector,
    pe_prj_vertical_near_side_perspective_vector, pe_prj_winkel_i_vector, pe_prj_winkel_ii_vector,
    pe_prj_winkel_tripel_vector;

extern const std::span<const pe_prj_vector_t* const> pe_projlist_tbl;

// Null when there is no such entry. Names compare loosely.
const pe_prj_vector_t* pe_projlist_from_code(int code);
const pe_prj_vector_t* pe_projlist_from_name(const char* name);
const pe_prj_vector_t* pe_projlist_from_indx(int index);
int pe_projlist_count();

// Gives a projection the code and authority of the entry of its name, if there is one.
void pe_projlist_set_code(pe_object_t* projection);

// A new projection object, or null and a report.
pe_object_t* pe_projlist_projection_from_code(int code, pe_err_t* err);
pe_object_t* pe_projlist_projection_from_name(const char* name, pe_err_t* err);

// The functions of the entry with the projection's code, or null.
pe_prj_func pe_projlist_get_forward(const pe_object_t* projection);
pe_prj_func pe_projlist_get_inverse(const pe_object_t* projection);
pe_prj_constants_func pe_projlist_get_constfunc(const pe_object_t* projection);
pe_valid_func pe_projlist_get_validfunc(const pe_object_t* projection);
pe_prj_comp_func pe_projlist_get_compfunc(const pe_object_t* projection);
pe_prj_parm_func pe_projlist_get_parmfunc(const pe_object_t* projection);

// These come from the horizon list.
pe_horizon_func pe_projlist_get_horizon_gcs(const pe_object_t* projection);
pe_horizon_func pe_projlist_get_horizon_pcs(const pe_object_t* projection);
pe_horizon_func pe_projlist_get_raster_gcs(const pe_object_t* projection);
pe_horizon_func pe_projlist_get_raster_pcs(const pe_object_t* projection);
pe_info_func pe_projlist_get_infofunc(const pe_object_t* projection);
pe_dflts_func pe_projlist_get_dfltsfunc(const pe_object_t* projection);
