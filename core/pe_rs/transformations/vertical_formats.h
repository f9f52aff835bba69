#pragma once

// The files that vertical grids come in. Results of 0 and -1 stand for success and failure.
//
// Each format has four functions:
//   `_hdr_open`       a new header for the dataset `name` under the data home, or one that takes
//                     over `stream`; null when there is no such file
//   `_hdr_from_file`  reads the file's header
//   `_hdr_default`    sets up the header of a new, big-endian file, all but its size and place
//   `_hdr_to_file`    writes the file's header, and sets the lengths of header and rows to match

#include "core/pe_rs/transformations/vertical_grid.h"

// Where a format's files lie below "vertical" in the data home.
struct pe_vtm_format_t {
    const char* folder;
    const char* extension;
    int (*hdr_from_file)(vtm_header* header, int interp, int file_type);
};

extern const pe_vtm_format_t pe_vtm_egm84_format, pe_vtm_egm96_format, pe_vtm_geoid_format,
    pe_vtm_vertcon_format, pe_vtm_vtgridfile_format;

vtm_header* pe_vtm_hdr_open(const pe_vtm_format_t& format, const char* name, std::FILE* stream);
bool pe_vtm_dataset_exists(const pe_vtm_format_t& format, const char* name);

// No header: the world in big-endian rows of 10°, from the north pole and from Greenwich.
vtm_header* pe_vtm_egm84_hdr_open(const char* name, std::FILE* stream);
int pe_vtm_egm84_hdr_from_file(vtm_header* header, int interp, int file_type);
void pe_vtm_egm84_hdr_default(vtm_header* header, int interp, int file_type);
int pe_vtm_egm84_hdr_to_file(vtm_header* header);

// Six floats (south, north, west, east, the two spacings), then the rows from the north.
vtm_header* pe_vtm_egm96_hdr_open(const char* name, std::FILE* stream);
int pe_vtm_egm96_hdr_from_file(vtm_header* header, int interp, int file_type);
void pe_vtm_egm96_hdr_default(vtm_header* header, int interp, int file_type);
int pe_vtm_egm96_hdr_to_file(vtm_header* header);

// The geoid models of the US National Geodetic Survey.
vtm_header* pe_vtm_geoid_hdr_open(const char* name, std::FILE* stream);
int pe_vtm_geoid_hdr_from_file(vtm_header* header, int interp, int file_type);
void pe_vtm_geoid_hdr_default(vtm_header* header, int interp, int file_type);
int pe_vtm_geoid_hdr_to_file(vtm_header* header);

// Shifts in millimetres, laid out like a NADCON file. The header needs rows of 22 nodes or more.
vtm_header* pe_vtm_vertcon_hdr_open(const char* name, std::FILE* stream);
int pe_vtm_vertcon_hdr_from_file(vtm_header* header, int interp, int file_type);
void pe_vtm_vertcon_hdr_default(vtm_header* header, int interp, int file_type);
int pe_vtm_vertcon_hdr_to_file(vtm_header* header);

// The engine's own format: a vtm_file_header, then the rows.
vtm_header* pe_vtm_vtgridfile_hdr_open(const char* name, std::FILE* stream);
int pe_vtm_vtgridfile_hdr_from_file(vtm_header* header, int interp, int file_type);
void pe_vtm_vtgridfile_hdr_default(vtm_header* header, int interp, int file_type);
int pe_vtm_vtgridfile_hdr_to_file(vtm_header* header);

struct vtm_file_header {
    std::int32_t magic;
    std::int32_t byte_order; // 1, in the file's order
    std::int32_t version, spare;
    char info[128];
    std::int32_t ncols, nrows, hdrlen, reclen, lat_dir, mode;
    double lon_min, lon_max, lat_min, lat_max, delta_lon, delta_lat, scale, cm, empty;
};
static_assert(sizeof(vtm_file_header) == 240);

bool pe_vtm_file_hdr_is_valid(const vtm_file_header* stored);
bool pe_vtm_file_hdr_needs_flipping(const vtm_file_header* stored);
int pe_vtm_file_hdr_read(vtm_file_header* stored, std::FILE* stream);
int pe_vtm_file_hdr_write(const vtm_file_header* stored, std::FILE* stream);

// Reverse the bytes of each number that the file holds.
void pe_vtm_file_hdr_flip(vtm_file_header* stored);
void pe_vtm_hdr_flip(vtm_header* header);

void pe_vtm_file_hdr_to_intr_hdr(const vtm_file_header* stored, int interp, vtm_header* header);
void pe_vtm_intr_hdr_to_file_hdr(vtm_file_header* stored, const vtm_header* header);

// The same from and to the header's `fp`.
int pe_vtm_std_hdr_from_file(vtm_header* header, int interp, int file_type);
int pe_vtm_std_hdr_to_file(vtm_header* header);
