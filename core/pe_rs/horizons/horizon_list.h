#pragma once

// The registry of what is known about the domain of each projection: constant data, for any thread
// at any time.

#include "core/pe_rs/objects/functions.h"

// Any of the functions may be null.
struct pe_hzn_vector_t {
    int code; // the projection's
    pe_horizon_func horizon_gcs;
    pe_horizon_func horizon_pcs;
    pe_horizon_func raster_gcs;
    pe_horizon_func raster_pcs;
    pe_info_func infofunc;
    pe_dflts_func dfltsfunc;
    pe_pcsminmax_func pcsminmaxfunc;
};

// Ends with null, after `pe_horzlist_tbl_cnt` entries.
extern const pe_hzn_vector_t* const pe_horzlist_tbl[];
extern const int pe_horzlist_tbl_cnt;

// The function of the entry with the projection's code, or null.
pe_horizon_func pe_horzlist_get_horizon_gcs(const pe_object_t* projection);
pe_horizon_func pe_horzlist_get_horizon_pcs(const pe_object_t* projection);
pe_horizon_func pe_horzlist_get_raster_gcs(const pe_object_t* projection);
pe_horizon_func pe_horzlist_get_raster_pcs(const pe_object_t* projection);
pe_info_func pe_horzlist_get_infofunc(const pe_object_t* projection);
pe_dflts_func pe_horzlist_get_dfltsfunc(const pe_object_t* projection);
pe_pcsminmax_func pe_horzlist_get_pcsminmaxfunc(const pe_object_t* projection);
