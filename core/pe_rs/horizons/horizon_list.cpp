/*
 * Gathers the addresses of the projections' records in one table and finds a function by
 * projection code. The getters share one linear search and differ only in the member pointer they
 * pass to it. The table is initialised at compile time, so it can already be searched while other
 * static objects are being constructed.
 */
#include "core/pe_rs/horizons/horizon_list.h"

#include "core/pe_rs/horizons/vectors.h"

#include <iterator>

// Each expansion ends in a comma, so the closing null can follow the list directly.
#define PE_HORIZON_ADDRESS(name) &Pe_horizons::pe_hzn_##name##_vector,
constinit const pe_hzn_vector_t* const pe_horzlist_tbl[] = {
    PE_HORIZON_VECTORS(PE_HORIZON_ADDRESS) nullptr};
#undef PE_HORIZON_ADDRESS
constinit const int pe_horzlist_tbl_cnt = std::size(pe_horzlist_tbl) - 1;

namespace {

// Null means either that no entry has the code or that the entry lacks this function.
template <class Function>
Function horizon_function(const pe_object_t* projection, Function pe_hzn_vector_t::*member) {
    const int code = pe_projection_code(projection);
    for (const pe_hzn_vector_t* entry : pe_horzlist_tbl) {
        // The loop also visits the closing null, hence the first test.
        if (entry && entry->code == code)
            return entry->*member;
    }
    return nullptr;
}

} // namespace

pe_horizon_func pe_horzlist_get_horizon_gcs(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::horizon_gcs);
}

pe_horizon_func pe_horzlist_get_horizon_pcs(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::horizon_pcs);
}

pe_horizon_func pe_horzlist_get_raster_gcs(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::raster_gcs);
}

pe_horizon_func pe_horzlist_get_raster_pcs(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::raster_pcs);
}

pe_info_func pe_horzlist_get_infofunc(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::infofunc);
}

pe_dflts_func pe_horzlist_get_dfltsfunc(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::dfltsfunc);
}

pe_pcsminmax_func pe_horzlist_get_pcsminmaxfunc(const pe_object_t* projection) {
    return horizon_function(projection, &pe_hzn_vector_t::pcsminmaxfunc);
}
