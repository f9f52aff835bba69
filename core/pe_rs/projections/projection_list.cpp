/*
 * Answers questions about map projections by searching the constant table pe_projlist_tbl, so
 * nothing here allocates or changes an entry. Callers find a row by code, name or index, build a
 * projection object from it, or ask for one of its functions. The function getters search by the
 * object's code, not its name, so an object known only by name needs pe_projlist_set_code first.
 * Horizon, raster, info and defaults functions are fetched from the horizon list instead.
 */
#include "core/pe_rs/projections/projection_list.h"

#include "core/pe_rs/horizons/horizon_list.h"
#include "core/pe_rs/objects/methods.h"
#include "core/pe_rs/projections/registry_support.h"

const pe_prj_vector_t* pe_projlist_from_code(int code) {
    return Pe_registry::find_code(pe_projlist_tbl, code);
}

const pe_prj_vector_t* pe_projlist_from_name(const char* name) {
    return Pe_registry::find_name(pe_projlist_tbl, name);
}

const pe_prj_vector_t* pe_projlist_from_indx(int index) {
    return Pe_registry::at(pe_projlist_tbl, index);
}

int pe_projlist_count() {
    return int(pe_projlist_tbl.size());
}

// Other kinds of object are left untouched. An unknown name hands a null entry to stamp, which has
// to accept it.
void pe_projlist_set_code(pe_object_t* projection) {
    if (pe_projection_p(projection))
        Pe_registry::stamp(projection, pe_projlist_from_name(projection->name));
}

// The failure report carries __func__, so the call has to stay in this body to name the right
// function.
pe_object_t* pe_projlist_projection_from_code(int code, pe_err_t* err) {
    if (const pe_prj_vector_t* entry = pe_projlist_from_code(code))
        return Pe_registry::with_status(pe_projection_new_projlist(entry, err), PE_STATUS_CODE);
    return Pe_registry::unknown_code(err, 217, __func__, code);
}

pe_object_t* pe_projlist_projection_from_name(const char* name, pe_err_t* err) {
    if (const pe_prj_vector_t* entry = pe_projlist_from_name(name))
        return Pe_registry::with_status(pe_projection_new_projlist(entry, err), PE_STATUS_STRING);
    return Pe_registry::unknown_name(err, 309, __func__, name);
}

// Null can mean an unknown code or a row without that function: get_constfunc gives null for
// Aitoff, 43043, although the row exists.
pe_prj_func pe_projlist_get_forward(const pe_object_t* projection) {
    return Pe_registry::function_of(pe_projlist_from_code(pe_projection_code(projection)),
                                    &pe_prj_vector_t::fwd);
}

pe_prj_func pe_projlist_get_inverse(const pe_object_t* projection) {
    return Pe_registry::function_of(pe_projlist_from_code(pe_projection_code(projection)),
                                    &pe_prj_vector_t::inv);
}

pe_prj_constants_func pe_projlist_get_constfunc(const pe_object_t* projection) {
    return Pe_registry::function_of(pe_projlist_from_code(pe_projection_code(projection)),
                                    &pe_prj_vector_t::constants);
}

pe_valid_func pe_projlist_get_validfunc(const pe_object_t* projection) {
    return Pe_registry::function_of(pe_projlist_from_code(pe_projection_code(projection)),
                                    &pe_prj_vector_t::valid);
}

pe_prj_comp_func pe_projlist_get_compfunc(const pe_object_t* projection) {
    return Pe_registry::function_of(pe_projlist_from_code(pe_projection_code(projection)),
                                    &pe_prj_vector_t::comp);
}

pe_prj_parm_func pe_projlist_get_parmfunc(const pe_object_t* projection) {
    return Pe_registry::function_of(pe_projlist_from_code(pe_projection_code(projection)),
                                    &pe_prj_vector_t::parm);
}

// pe_prj_vector_t has no member for these, so a new row in pe_projlist_tbl does not supply them.
pe_horizon_func pe_projlist_get_horizon_gcs(const pe_object_t* projection) {
    return pe_horzlist_get_horizon_gcs(projection);
}

pe_horizon_func pe_projlist_get_horizon_pcs(const pe_object_t* projection) {
    return pe_horzlist_get_horizon_pcs(projection);
}

pe_horizon_func pe_projlist_get_raster_gcs(const pe_object_t* projection) {
    return pe_horzlist_get_raster_gcs(projection);
}

pe_horizon_func pe_projlist_get_raster_pcs(const pe_object_t* projection) {
    return pe_horzlist_get_raster_pcs(projection);
}

pe_info_func pe_projlist_get_infofunc(const pe_object_t* projection) {
    return pe_horzlist_get_infofunc(projection);
}

pe_dflts_func pe_projlist_get_dfltsfunc(const pe_object_t* projection) {
    return pe_horzlist_get_dfltsfunc(projection);
}
