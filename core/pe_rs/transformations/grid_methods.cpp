// The geographic methods that shift by a grid under the data home.

#include "core/pe_rs/objects/transformations.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/transformations/geographic_methods.h"
#include "core/pe_rs/transformations/nadcon.h"
#include "core/pe_rs/transformations/ntv2.h"

namespace {

// The cast is unchecked, so `Grid` must be the type that the transformation's own method has
// loaded: `ntv2_file` for NTv2, `nadcon_grid` for the other methods here. A wrong type would read
// the grid's memory under another layout.
template <class Grid>
const Grid* loaded_grid(const pe_object_t* geogtran) {
    return static_cast<const Grid*>(pe_constants_data(pe_geogtran_constants(geogtran)));
}

// A dataset slot left null gives false before its name is read, which makes the method unusable
// rather than an error.
bool has_dataset(pe_object_t* const* parameters, const char* folder, const char* extension,
                 int mode) {
    const pe_object_t* dataset = parameters[PE_SLOT_DATASET];
    return dataset && pe_datahome_find(nullptr, folder, nullptr, dataset->name, extension, mode);
}

// Both files must turn up under the same folder: a "los" in one and a "las" in another do not make
// a pair.
bool has_file_pair(pe_object_t* const* parameters, const char* folder, int mode) {
    return has_dataset(parameters, folder, "los", mode) &&
           has_dataset(parameters, folder, "las", mode);
}

int load_file_pair(pe_constants_t* constants, const char* dataset, const char* folders,
                   int in_memory, const pe_gcs_extent_t* extent) {
    // Tested before the open, so that null constants fail without a file being opened.
    if (!constants)
        return PE_CONSTANTS_FAILED;
    return pe_mth_nh_load_constants(constants, pe_mth_nh_open(dataset, folders), in_memory, extent);
}

} // namespace

// Whatever is not NTv2 is taken to hold a `nadcon_grid`, so callers must pass a transformation by
// one of the grid methods. A further kind of grid needs its own branch here.
bool pe_mth_grid_covers(const pe_object_t* geogtran, const double (&point)[2]) {
    return pe_method_code(pe_geogtran_method(geogtran)) == PE_MTH_NTV2
               ? pe_ntv2_covers(loaded_grid<ntv2_file>(geogtran), point)
               : pe_mth_nh_covers(loaded_grid<nadcon_grid>(geogtran), point);
}

// The unnamed arguments are ignored: the movement comes from the loaded grid, and `coord` is the
// one array handed on to be changed.
int pe_mth_nadcon_fwd(const pe_object_t* geogtran, const double*, const double*, const double*,
                      int n, double (*coord)[2], double*) {
    return pe_mth_nh_fwd(loaded_grid<nadcon_grid>(geogtran), n, coord);
}

int pe_mth_nadcon_inv(const pe_object_t* geogtran, const double*, const double*, const double*,
                      int n, double (*coord)[2], double*) {
    return pe_mth_nh_inv(loaded_grid<nadcon_grid>(geogtran), n, coord);
}

int pe_mth_nadcon_load(pe_constants_t* constants, const char* dataset, int in_memory,
                       const pe_gcs_extent_t* extent) {
    return load_file_pair(constants, dataset, "nadcon,harn", in_memory, extent);
}

// Differs from pe_mth_nadcon_load in nothing but the order of the two folder names.
int pe_mth_harn_load(pe_constants_t* constants, const char* dataset, int in_memory,
                     const pe_gcs_extent_t* extent) {
    return load_file_pair(constants, dataset, "harn,nadcon", in_memory, extent);
}

void pe_mth_nadcon_unload(pe_constants_t* constants) {
    pe_mth_nh_unload_constants(constants);
}

int pe_mth_nadcon_usable(pe_object_t* const* parameters) {
    return has_file_pair(parameters, "nadcon", PE_DATAHOME_ANY_CASE) ||
           has_file_pair(parameters, "harn", PE_DATAHOME_EXACT);
}

// Both methods load with the same two folders, so a dataset that one can use serves the other too.
int pe_mth_harn_usable(pe_object_t* const* parameters) {
    return pe_mth_nadcon_usable(parameters);
}

int pe_mth_ntv2_fwd(const pe_object_t* geogtran, const double*, const double*, const double*, int n,
                    double (*coord)[2], double*) {
    return pe_ntv2_fwd(loaded_grid<ntv2_file>(geogtran), n, coord);
}

int pe_mth_ntv2_inv(const pe_object_t* geogtran, const double*, const double*, const double*, int n,
                    double (*coord)[2], double*) {
    return pe_ntv2_inv(loaded_grid<ntv2_file>(geogtran), n, coord);
}

int pe_mth_ntv2_load(pe_constants_t* constants, const char* dataset, int in_memory,
                     const pe_gcs_extent_t* extent) {
    // As in load_file_pair, null constants must fail before the file is opened.
    if (!constants)
        return PE_CONSTANTS_FAILED;
    return pe_ntv2_load(constants, pe_ntv2_open(dataset, true), in_memory, extent);
}

void pe_mth_ntv2_unload(pe_constants_t* constants) {
    pe_ntv2_unload(constants);
}

int pe_mth_ntv2_usable(pe_object_t* const* parameters) {
    return has_dataset(parameters, "ntv2", "gsb", PE_DATAHOME_ANY_CASE);
}
