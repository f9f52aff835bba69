#pragma once

// NTv2 files (National Transformation version 2, Natural Resources Canada): a tree of grids of
// datum shifts, finer ones inside coarser ones, in either byte order.
//
// To shift points: open, pe_ntv2_load, then pe_ntv2_fwd and pe_ntv2_inv from any number of threads.
// To work on a file, from one thread: open, read the headers, validate, clip if wanted, read the
// data, then write or print.

#include "core/pe_rs/objects/constants.h"
#include "core/pe_rs/transformations/grid_files.h"

#include <cstring>
#include <vector>

enum ntv2_result : int {
    NTV2_OK = 0,
    NTV2_NO_MEMORY = 1,
    NTV2_IO_ERROR = 2, // also a file that is shorter than its headers say
    NTV2_NULL_FILE = 3,

    // Findings of pe_ntv2_validate that many published files have.
    NTV2_LAT_REVERSED = 101,
    NTV2_LON_REVERSED = 102,
    NTV2_BAD_INCREMENT = 103,
    NTV2_BAD_LON_RANGE = 104,
    NTV2_SUBGRID_SOUTH = 105,
    NTV2_SUBGRID_NORTH = 106,
    NTV2_SUBGRID_EAST = 110,
    NTV2_SUBGRID_LAT_INC = 117,
    NTV2_SUBGRID_LON_INC = 118,
    NTV2_SUBGRID_WEST = 119,

    NTV2_FIRST_FATAL = 200,
    NTV2_BAD_NUM_OREC = 201,
    NTV2_BAD_NUM_SREC = 202,
    NTV2_BAD_NUM_FILE = 203,
    NTV2_BAD_GS_TYPE = 204,
    NTV2_BAD_GS_COUNT = 205,
    NTV2_COUNT_MISMATCH = 206,
    NTV2_OWN_PARENT = 207,
    NTV2_PARENT_NOT_FOUND = 208,
    NTV2_NO_TOP_LEVEL = 209,
    NTV2_PARENT_LOOP = 210,
    NTV2_PARENT_OVERLAP = 211,
    NTV2_SUBGRID_OVERLAP = 212,
    NTV2_OUTSIDE_EXTENT = 213,
    NTV2_HEADERS_NOT_READ = 214,

    NTV2_NO_PATH = 401,
    NTV2_HEADERS_NOT_KEPT = 402,
    NTV2_DATA_NOT_READ = 403,
    NTV2_CANNOT_CREATE = 404,
};

// A line of a header as the standard lays it out, but in the machine's byte order.
struct ntv2_record {
    template <class Number>
    Number get() const {
        Number number;
        std::memcpy(&number, value, sizeof number);
        return number;
    }

    template <class Number>
    void set(Number number) {
        std::memcpy(value, &number, sizeof number);
    }

    char label[8];
    char value[8];
};

using ntv2_header = std::array<ntv2_record, 11>;

// The records of the two kinds of header, and whether each holds an integer, a text or a double.
enum { NTV2_NUM_OREC, NTV2_NUM_SREC, NTV2_NUM_FILE, NTV2_GS_TYPE };
enum {
    NTV2_SUB_NAME,
    NTV2_PARENT,
    NTV2_CREATED,
    NTV2_UPDATED,
    NTV2_S_LAT,
    NTV2_N_LAT,
    NTV2_E_LONG,
    NTV2_W_LONG,
    NTV2_LAT_INC,
    NTV2_LONG_INC,
    NTV2_GS_COUNT
};
inline constexpr std::string_view NTV2_OVERVIEW_TYPES = "iiittttdddd";
inline constexpr std::string_view NTV2_SUBFILE_TYPES = "ttttddddddi";

// A node as the file has it.
struct ntv2_node {
    float lat_shift, lon_shift, lat_accuracy, lon_accuracy;
};

struct ntv2_pair {
    float lon, lat; // longitude positive west
};

// Nodes run by rows from the south, and within a row from the east.
struct ntv2_grid {
    Pe_grids::Box box() const { return {lon_min, lat_min, lon_max, lat_max}; }

    // Where a node lies in the file.
    std::int64_t node_offset(int row, int column) const {
        return data_offset +
               (std::int64_t{row} * stored_columns + column) * std::int64_t{sizeof(ntv2_node)};
    }

    char name[9] = {};
    char parent_name[9] = {};
    bool active = true; // until it is clipped away
    ntv2_grid* parent = nullptr;
    ntv2_grid* first_child = nullptr;
    ntv2_grid* next_sibling = nullptr;
    int num_children = 0;
    int index = 0;
    int count = 0, nrows = 0, ncols = 0;
    double lat_min = 0, lat_max = 0, lat_inc = 0; // degrees, north and east
    double lon_min = 0, lon_max = 0, lon_inc = 0;
    std::int64_t data_offset = 0; // of the first node that clipping has left
    int stored_columns = 0;       // before any clipping
    std::vector<ntv2_pair> shifts;
    std::vector<ntv2_pair> accuracies; // only with `keep_headers`
};

struct ntv2_file {
    std::string path;
    Pe_grids::File fp; // closed once pe_ntv2_load has all in memory
    bool keep_headers = false;
    bool padded_ints = false;
    bool swap_bytes = false;
    bool shifts_in_seconds = false;
    bool headers_fixed = false; // something had to be corrected while reading
    double to_degrees = 0;      // from the file's unit
    double to_seconds = 0;
    std::vector<ntv2_grid> grids; // in the file's order
    ntv2_grid* parents = nullptr; // the first top-level grid
    int num_parents = 0;
    ntv2_header overview_copy{}; // these two with `keep_headers`
    std::vector<ntv2_header> subfile_copies;
};

// `name` is a dataset in the data home's folder "ntv2", or else a path of up to 255 bytes. Null
// when it cannot be opened.
ntv2_file* pe_ntv2_open(const char* name, bool in_data_home);
void pe_ntv2_close(ntv2_file* file);

// Reads all headers, once, and links the grids. Writing and the raw dump need `keep_headers`.
ntv2_result pe_ntv2_hdrs_read(ntv2_file* file, bool keep_headers);

// Links the active grids into their tree anew.
ntv2_result pe_ntv2_fix_ptrs(ntv2_file* file);

// The last finding, or the last fatal one. Describes each in `report`, unless that is null.
ntv2_result pe_ntv2_validate(const ntv2_file* file, std::FILE* report);

// Whether two grids share more than an edge.
bool pe_ntv2_overlap(const ntv2_grid* a, const ntv2_grid* b);

// Drops the grids outside `extent` and trims the others, a sub-grid in whole cells of its parent.
// The data of trimmed grids must be read afterwards.
ntv2_result pe_ntv2_process_ext(ntv2_file* file, const pe_gcs_extent_t* extent);

// Drops a grid and its descendants, and returns `num_active` less their number.
int pe_ntv2_inactivate(ntv2_grid* grid, int num_active);

// Reads the nodes of the active grids, with the shifts in seconds of arc or in the file's unit.
ntv2_result pe_ntv2_data_read(ntv2_file* file, bool in_seconds);

// Makes a freshly opened file ready, whole, provided that a grid overlaps `extent`, and hands it to
// `constants` unless that is null. Returns a constants status; on failure the file is closed.
int pe_ntv2_load(pe_constants_t* constants, ntv2_file* file, bool in_memory,
                 const pe_gcs_extent_t* extent);
void pe_ntv2_unload(pe_constants_t* constants);

// Shift points, in radians, and return how many. The shift fades over one cell around the top-level
// grids; points beyond that stay as they are.
int pe_ntv2_fwd(const ntv2_file* file, int n, double (*coord)[2]);
int pe_ntv2_inv(const ntv2_file* file, int n, double (*coord)[2]);

// Whether a point of the first datum, in radians, lies among nodes with data: the others are 0.
bool pe_ntv2_covers(const ntv2_file* file, const double (&point)[2]);

// Where a point lies in a grid; the smaller, the better its claim.
enum ntv2_case : int {
    NTV2_NOWHERE,
    NTV2_INTERIOR,
    NTV2_NORTH_EDGE,
    NTV2_WEST_EDGE,
    NTV2_NORTH_WEST_CORNER,
    NTV2_MARGIN,
};

// The finest grid for a point in degrees, or null.
const ntv2_grid* pe_ntv2_find_rec(const ntv2_file* file, ntv2_case* where, double lon, double lat);

// A shift in seconds of arc, of longitude for `component` 0 and of latitude for 1; NaN when the
// file cannot be read. At a node; and in a cell, or with NTV2_MARGIN in the fading cell beside it,
// which the flags choose: 1 east or north, -1 west or south.
double pe_ntv2_get_shift(const ntv2_file* file, const ntv2_grid* grid, int row, int column,
                         int component);
double pe_ntv2_calculate_shift(const ntv2_file* file, const ntv2_grid* grid, ntv2_case where,
                               int column, int row, int column_flag, double column_fraction,
                               double row_fraction, int row_flag, int component);

// Writes the active grids in the standard layout and the file's byte order, each followed by its
// descendants. A failure leaves what was at `path`.
ntv2_result pe_ntv2_file_write(const ntv2_file* file, const char* path);
ntv2_result pe_ntv2_write_sf(std::FILE* out, const ntv2_file* file, const ntv2_grid* grid);

inline constexpr int NTV2_DUMP_HEADERS = 1;
inline constexpr int NTV2_DUMP_SUMMARY = 2;
inline constexpr int NTV2_DUMP_NODES = 16;
inline constexpr int NTV2_DUMP_ACCURACIES = 32; // of the nodes, in place of their positions
void pe_ntv2_dump(const ntv2_file* file, std::FILE* out, int options);

// One line for each active grid.
void pe_ntv2_list(const ntv2_file* file, std::FILE* out, bool heading);

// The grid after `grid` in a depth-first walk of the tree under `root`; null at its end.
template <class Grid>
Grid* pe_ntv2_next_under(Grid* root, Grid* grid) {
    if (grid->first_child)
        return grid->first_child;
    while (grid != root && !grid->next_sibling)
        grid = grid->parent;
    return grid == root ? nullptr : grid->next_sibling;
}
