#pragma once

// Grids of height corrections (geoid models, shifts between vertical datums), whatever file they
// come from. vertical_formats.h reads and writes the headers of the files.
//
// Results of 0 and -1 stand for success and failure. Once a grid is loaded, any number of threads
// may interpolate in it.

#include "core/pe_rs/objects/constants.h"
#include "core/pe_rs/transformations/grid_files.h"

#include <vector>

// The order of the rows in a file.
inline constexpr int PE_VTM_SOUTH_FIRST = 1;
inline constexpr int PE_VTM_NORTH_FIRST = 2;

// What the forward direction does with a value.
inline constexpr int PE_VTM_MODE_ABOVE = 1; // subtracts it
inline constexpr int PE_VTM_MODE_ADD = 2;

// Interpolation types.
inline constexpr int PE_VTM_BILINEAR = 2;
inline constexpr int PE_VTM_BIQUADRATIC = 3; // through 3 × 3 nodes
inline constexpr int PE_VTM_BICUBIC = 4;     // through 4 × 4 nodes
inline constexpr int PE_VTM_SMOOTH = 12;     // between 2 × 2 nodes, level at each

struct vtm_header {
    Pe_grids::Box box() const { return {lon_min, lat_min, lon_max, lat_max}; }

    Pe_grids::File fp;       // closed once the values are in memory
    std::vector<float> data; // by rows from the south-west; empty when read on demand
    std::string pathname;
    std::string info;
    int ncols = 0, nrows = 0;

    // The rows start at byte `hdrlen`. Each is `reclen` bytes long, with padding around its values.
    int hdrlen = 0, reclen = 0, l_pad = 0, r_pad = 0;
    bool qbyteflip = false; // the file's byte order is not the machine's
    int lat_dir = 0;

    int mode = 0;
    int version = 0, spare = 0, file_type = 0; // only carried along
    bool wrap = false;                         // it spans 360°
    int interp = 0;
    double lon_min = 0, lon_max = 0, lat_min = 0, lat_max = 0; // degrees
    double delta_lon = 0, delta_lat = 0;
    double scale = 0; // the file's values per value in memory
    double cm = 0;    // longitudes are reduced to within 180° of it
    double empty = 0; // marks a node without a value
};

void pe_vtm_hdr_close(vtm_header* header);

// Reads the nodes that cover `extent`, or all for null, and closes the file. Returns a constants
// status; a header that makes no sense, or promises more than is there, fails.
int pe_vtm_std_read_data(vtm_header* header, const pe_gcs_extent_t* extent);

// Writes the values in memory to `fp`, behind the file's header.
int pe_vtm_std_write_data(const vtm_header* header);

// Makes a grid whose header has been read ready, whole, provided that it overlaps `extent`, and
// hands it to `constants`. Returns a constants status; on failure the header is closed.
int pe_vtm_std_load_constants(pe_constants_t* constants, vtm_header* header, bool in_memory,
                              const pe_gcs_extent_t* extent);
void pe_vtm_std_unload_constants(pe_constants_t* constants);

// `count` nodes eastwards from one of a loaded grid, with rows counted from the south.
int pe_vtm_std_nodes(const vtm_header* header, int row, int column, int count, float* values);

// The value at a point of the grid, in degrees. Next to an empty node the larger blocks fall back
// to bilinear, and that fails.
int pe_vtm_std_interpolate(const vtm_header* header, double* value, double lon, double lat);

// The value in a square block of nodes, given by rows from the south-west, at fractions of its
// width and height. 0 for an unknown type.
double pe_vtm_interpolate(int type, const float* block, double eastwards, double northwards);

// The header in `detail` or as a line of a table; and the values in memory, in the row `order`
// given or else the file's, up to a positive `row_limit`.
void pe_vtm_dump_hdr(std::FILE* out, const vtm_header* header, bool detail, bool heading);
void pe_vtm_dump_data(std::FILE* out, const vtm_header* header, bool record_lines, bool positions,
                      int order, int row_limit);
