#pragma once

// NADCON grids: a ".las" file of latitude shifts and a ".los" file of longitude shifts (positive
// west), in seconds of arc and either byte order. Both consist of equal records: a header, then the
// rows from south to north.
//
// Once a grid is loaded, any number of threads may shift points with it.

#include "core/pe_rs/objects/constants.h"
#include "core/pe_rs/transformations/grid_files.h"

#include <vector>

// Which file of the pair.
inline constexpr int PE_NH_LATITUDE = 0;
inline constexpr int PE_NH_LONGITUDE = 1;

struct nadcon_grid {
    struct Half {
        std::string path;
        Pe_grids::File file;       // closed once the values are in memory
        std::vector<float> values; // by rows from the south-west; empty when read on demand
    };

    Half halves[2]; // by PE_NH_LATITUDE and PE_NH_LONGITUDE
    int nc = 0;     // columns
    int nr = 0;     // rows
    int nz = 0;     // unused words at the start of each row
    std::int64_t record_length = 0;
    bool swap = false;
    double xmin = 0, xmax = 0, dx = 0, ymin = 0, ymax = 0, dy = 0; // degrees, east and north
    double angle = 0;                                              // only written back
};

// The dataset's two files from the first of the comma-separated `folders` under the data home that
// holds both, or null. No folders stand for the data home itself.
nadcon_grid* pe_mth_nh_open(const char* dataset, const char* folders);
void pe_mth_nh_close(nadcon_grid* grid);

// 0; or -1, with the files closed, for a header that makes no sense or promises more than is there.
int pe_mth_nh_hdr_from_file(nadcon_grid* grid);

// After the header: reads the nodes that cover `extent`, or all for null. Returns a constants
// status; on failure the grid is closed.
int pe_mth_nh_data_from_file(nadcon_grid* grid, const pe_gcs_extent_t* extent);

// Makes a freshly opened grid ready, whole, provided that it overlaps `extent`, and hands it to
// `constants` unless that is null. Returns a constants status; on failure the grid is closed.
int pe_mth_nh_load_constants(pe_constants_t* constants, nadcon_grid* grid, bool in_memory,
                             const pe_gcs_extent_t* extent);
void pe_mth_nh_unload_constants(pe_constants_t* constants);

// Shift points, in radians, and return how many. The shift fades over one cell around the grid;
// points beyond that stay as they are.
int pe_mth_nh_fwd(const nadcon_grid* grid, int n, double (*coord)[2]);
int pe_mth_nh_inv(const nadcon_grid* grid, int n, double (*coord)[2]);

// Whether a point of the first datum, in radians, lies among the nodes.
bool pe_mth_nh_covers(const nadcon_grid* grid, const double (&point)[2]);

// The shift in a cell, or with an edge of -1 or 1 in the fading cell before or after it. NaN when
// the file cannot be read.
double pe_mth_nh_calculate_shift(const nadcon_grid* grid, int column, int row, int column_edge,
                                 int row_edge, int which, double x_fraction, double y_fraction);

// Write a grid that is in memory, in its own byte order: both files under its own name (with
// `subset`, followed by its corners), or one as `path` plus extension. 0 or -1.
int pe_mth_nh_write_files(nadcon_grid* grid, const char* folder, bool subset);
int pe_mth_nh_write_latlon(nadcon_grid* grid, const char* path, const char* identification,
                           int which);

// A line about the grid, whose length is returned; and a table of its nodes.
int pe_mth_nh_dump_hdr(const nadcon_grid* grid, std::FILE* out, bool heading);
void pe_mth_nh_dump_data(const nadcon_grid* grid, std::FILE* out);
