/*
 * Reads, writes, prints and interpolates in a regular grid of floats, stored in records of fixed
 * length behind a file header. Nodes are addressed by row and column from the south-west, and
 * record_of_row turns a row into the file's own order. A header is checked against its file first;
 * then the values are either brought into memory or left in the open file, and pe_vtm_std_nodes
 * hides that difference from the interpolation. An empty `data` is what marks a grid that is read
 * on demand.
 */
#include "core/pe_rs/transformations/vertical_grid.h"

#include "core/pe_rs/support/paths.h"

#include <cmath>

namespace Pe_grids {
namespace {

// The nodes along a side of an interpolation's block; 0 for an unknown type.
int block_size(int type) {
    // The smooth type uses the same 2 × 2 nodes as the bilinear one and differs in its weights.
    // The other two constants equal their block's side, which the last line relies on.
    if (type == PE_VTM_BILINEAR || type == PE_VTM_SMOOTH)
        return 2;
    return type == PE_VTM_BIQUADRATIC || type == PE_VTM_BICUBIC ? type : 0;
}

// The weight of each node along a side, `fraction` of the way along it.
std::array<double, 4> node_weights(int type, double fraction) {
    // The cubic has slope 0 at both ends, so neighbouring cells meet level. A fraction of 0.25
    // becomes 0.0625 * 2.5 = 0.15625.
    if (type == PE_VTM_SMOOTH)
        fraction = fraction * fraction * (3 - 2 * fraction);
    const int size = block_size(type);
    if (size == 2)
        return {1 - fraction, fraction};
    std::array<double, 4> weights{1, 1, 1, 1}; // Lagrange's
    // Node i weighs 1 at its own place and 0 at the other nodes. For three nodes, a fraction of
    // 0.25 is place 0.5, with weights 0.375, 0.75 and -0.125; so a result can lie beyond the
    // block's values.
    for (int i = 0; i < size; ++i) {
        for (int j = 0; j < size; ++j) {
            if (j != i)
                weights[i] *= (fraction * (size - 1) - j) / (i - j);
        }
    }
    return weights;
}

// The file's record for a row counted from the south, and the other way round.
int record_of_row(const vtm_header& h, int lat_dir, int row) {
    // The mapping is its own inverse: of 5 rows from the north, row 1 is record 3 and record 3 is
    // row 1.
    return lat_dir == PE_VTM_SOUTH_FIRST ? row : h.nrows - 1 - row;
}

std::int64_t node_offset(const vtm_header& h, int record, int column) {
    // Worked out in 64 bits, as offsets in a large file can exceed an int. With hdrlen 64, reclen
    // 48 and l_pad 4, column 3 of record 2 starts at 64 + 96 + 4 + 12 = 176.
    return h.hdrlen + std::int64_t{record} * h.reclen + h.l_pad + 4 * std::int64_t{column};
}

// Has to hold before values are read. The scale must still be a usable divisor as a float, and a
// record must have room for its padding and values. Column `ncols` of the last record is the byte
// after the last value, so the padding behind that value need not be there.
bool describes_its_file(const vtm_header& h) {
    return is_sound_grid(h.box(), h.delta_lon, h.delta_lat, h.ncols, h.nrows,
                         std::max(2, block_size(h.interp))) &&
           (h.lat_dir == PE_VTM_SOUTH_FIRST || h.lat_dir == PE_VTM_NORTH_FIRST) &&
           std::isnormal(float(h.scale)) && h.hdrlen >= 0 && h.l_pad >= 0 && h.r_pad >= 0 &&
           h.reclen >= 4 * std::int64_t{h.ncols} + h.l_pad + h.r_pad &&
           node_offset(h, h.nrows - 1, h.ncols) <= file_size(h.fp.get());
}

bool read_row(const vtm_header& h, int row, int column, int count, float* values) {
    if (!read_at(h.fp.get(), node_offset(h, record_of_row(h, h.lat_dir, row), column), values,
                 count * sizeof(float)))
        return false;
    // The mark is narrowed to float because one such as 999.9 differs as a float and as a double,
    // and the comparison would miss it. With a scale of 100, a stored 2534 becomes 25.34.
    const float scale = h.scale, empty = h.empty;
    for (int i = 0; i < count; ++i) {
        const float stored = swapped_if(h.qbyteflip, values[i]);
        values[i] =
            stored == empty ? empty : stored / scale; // scaled, the mark would pass for a value
    }
    return true;
}

// Cuts the grid down to the nodes that cover `part`. The header changes after the last row is
// read, since read_row finds its records by the old `nrows` and `reclen`; a failure leaves it as
// it was.
int read_needed_rows(vtm_header& h, const Box& part) {
    const Cuts cuts = cells_outside(h.box(), part, h.delta_lon, h.delta_lat);
    const std::int64_t columns = std::int64_t{h.ncols} - cuts.west - cuts.east;
    const std::int64_t rows = std::int64_t{h.nrows} - cuts.south - cuts.north;
    if (columns < 2 || rows < 2)
        return PE_CONSTANTS_OUTSIDE_EXTENT;
    std::vector<float> values;
    if (!try_resize(values, rows * columns))
        return PE_CONSTANTS_FAILED;
    for (int row = 0; row < rows; ++row) {
        if (!read_row(h, cuts.south + row, cuts.west, columns, &values[row * columns]))
            return PE_CONSTANTS_FAILED;
    }
    h.data = std::move(values);
    // With 11 columns from 0° to 10°, cutting 2 in the west and 3 in the east leaves 6, from 2° to
    // 7°.
    h.ncols = columns;
    h.nrows = rows;
    h.reclen = h.l_pad + 4 * h.ncols + h.r_pad;
    h.lon_min += cuts.west * h.delta_lon;
    h.lon_max -= cuts.east * h.delta_lon;
    h.lat_min += cuts.south * h.delta_lat;
    h.lat_max -= cuts.north * h.delta_lat;
    h.wrap = h.lon_max - h.lon_min == 360;
    return PE_CONSTANTS_LOADED;
}

// `column` and `row` count nodes, and lie within half a cell of the grid.
std::optional<double> value_by(int type, const vtm_header& h, double column, double row) {
    const int size = block_size(type);
    if (size > h.ncols || size > h.nrows)
        return std::nullopt;
    // Blocks of 3 or 4 start a node before the point's cell and are pushed inwards at the edges.
    // With 10 columns and a bicubic block, column 5.25 gives node 4, and column 9.3 gives 6
    // instead of 8. The size check above keeps the upper limit from going below 0, which
    // std::clamp does not allow.
    const auto first_node = [size](double position, int nodes) {
        return std::clamp(static_cast<int>(position) - (size > 2), 0, nodes - size);
    };
    const int first_column = first_node(column, h.ncols), first_row = first_node(row, h.nrows);
    float block[16];
    for (int i = 0; i < size; ++i) {
        if (pe_vtm_std_nodes(&h, first_row + i, first_column, size, block + i * size) != 0)
            return std::nullopt;
    }
    // A mark that is NaN equals nothing, not even itself; the finite test catches it.
    const float empty = h.empty;
    if (std::any_of(block, block + size * size,
                    [empty](float value) { return value == empty || !std::isfinite(value); }))
        return std::nullopt;
    // Fractions of the block's whole side: (5.25 - 4) / 3 is about 0.417. Near an edge (9.3 - 6) /
    // 3 = 1.1 extrapolates.
    return pe_vtm_interpolate(type, block, (column - first_column) / (size - 1),
                              (row - first_row) / (size - 1));
}

void dump_header_in_detail(std::FILE* out, const vtm_header& h, const char* name) {
    const bool little = h.qbyteflip == (std::endian::native == std::endian::big);
    print(out, "-----------\npathname  = %s\ninfo      = %s\n", name, h.info.c_str());
    print(out, "ncols     = %d\nnrows     = %d\nhdrlen    = %d\nreclen    = %d\n", h.ncols, h.nrows,
          h.hdrlen, h.reclen);
    print(out, "qbyteflip = %s  (file is %s-endian)\n", h.qbyteflip ? "yes" : "no",
          little ? "little" : "big");
    print(out, "l_pad     = %d\nr_pad     = %d\nfile-type = %d\n", h.l_pad, h.r_pad, h.file_type);
    print(out, "lat-dir   = %s\n", h.lat_dir == PE_VTM_SOUTH_FIRST ? "S-N" : "N-S");
    print(out, "wrap      = %s\n", h.wrap ? "yes" : "no");
    print(out, "mode      = %s\n", h.mode == PE_VTM_MODE_ABOVE ? "ABOVE" : "ADD");
    print(out, "version   = %d\n", h.version);
    const std::pair<const char*, double> numbers[] = {
        {"lon-min", h.lon_min},     {"lon-max", h.lon_max},
        {"lat-min", h.lat_min},     {"lat-max", h.lat_max},
        {"delta-lon", h.delta_lon}, {"delta_lat", h.delta_lat},
        {"scale", h.scale},         {"cm", h.cm},
        {"empty", h.empty}};
    for (const auto& [label, number] : numbers)
        print(out, "%-9s = %8.3f\n", label, number);
}

} // namespace
} // namespace Pe_grids

void pe_vtm_hdr_close(vtm_header* header) {
    delete header;
}

int pe_vtm_std_read_data(vtm_header* header, const pe_gcs_extent_t* extent) {
    using namespace Pe_grids;
    if (!header)
        return PE_CONSTANTS_FAILED;
    int status = PE_CONSTANTS_FAILED;
    if (describes_its_file(*header)) {
        const std::optional<Box> part = needed_part(header->box(), extent);
        status = part ? read_needed_rows(*header, *part) : PE_CONSTANTS_OUTSIDE_EXTENT;
    }
    // Outside the extent nothing was read or changed, so the file stays open for a try with
    // another extent.
    if (status != PE_CONSTANTS_OUTSIDE_EXTENT)
        header->fp.reset();
    return status;
}

int pe_vtm_std_write_data(const vtm_header* header) {
    using namespace Pe_grids;
    if (!header || !header->fp)
        return -1;
    const vtm_header& h = *header;
    // A grid that is read on demand has no values to write and fails the size test.
    if (h.ncols < 1 || std::ssize(h.data) != std::int64_t{h.nrows} * h.ncols || h.l_pad < 0 ||
        h.r_pad < 0 || std::fseek(h.fp.get(), h.hdrlen, SEEK_SET) != 0)
        return -1;
    const float scale = h.scale, empty = h.empty;
    std::string bytes;
    for (int record = 0; record < h.nrows; ++record) {
        const float* row = &h.data[std::int64_t{record_of_row(h, h.lat_dir, record)} * h.ncols];
        bytes.assign(h.l_pad, '\0');
        for (int column = 0; column < h.ncols; ++column)
            append_number(bytes, h.qbyteflip, row[column] == empty ? empty : row[column] * scale);
        bytes.append(h.r_pad, '\0');
        if (!write_all(h.fp.get(), bytes))
            return -1;
    }
    return 0;
}

int pe_vtm_std_load_constants(pe_constants_t* constants, vtm_header* header, bool in_memory,
                              const pe_gcs_extent_t* extent) {
    // Ownership is taken before the first check, so each early return closes the header.
    std::unique_ptr<vtm_header> owned(header);
    if (!constants || !header || !Pe_grids::describes_its_file(*header))
        return PE_CONSTANTS_FAILED;
    if (!Pe_grids::needed_part(header->box(), extent))
        return PE_CONSTANTS_OUTSIDE_EXTENT;
    // The extent has done its work as a test of overlap; null now asks for the whole grid.
    if (in_memory && pe_vtm_std_read_data(header, nullptr) != PE_CONSTANTS_LOADED)
        return PE_CONSTANTS_FAILED;
    pe_constants_data_set(constants, owned.release());
    return PE_CONSTANTS_LOADED;
}

void pe_vtm_std_unload_constants(pe_constants_t* constants) {
    pe_vtm_hdr_close(static_cast<vtm_header*>(pe_constants_data(constants)));
    // by_grid takes null for a grid that is not loaded and converts nothing.
    pe_constants_data_set(constants, nullptr);
}

int pe_vtm_std_nodes(const vtm_header* header, int row, int column, int count, float* values) {
    // Subtracting `column`, known by then not to be negative, cannot overflow, whereas `column +
    // count` could.
    if (row < 0 || row >= header->nrows || column < 0 || count < 0 ||
        count > header->ncols - column)
        return -1;
    if (header->data.empty())
        return Pe_grids::read_row(*header, row, column, count, values) ? 0 : -1;
    std::copy_n(header->data.begin() + std::int64_t{row} * header->ncols + column, count, values);
    return 0;
}

int pe_vtm_std_interpolate(const vtm_header* header, double* value, double lon, double lat) {
    using namespace Pe_grids;
    if (!header || !value || block_size(header->interp) == 0)
        return -1;
    const double column = (lon - header->lon_min) / header->delta_lon;
    const double row = (lat - header->lat_min) / header->delta_lat;
    // Negated so that NaN, for which these comparisons are false, is turned away too. Points up to
    // half a cell beyond the outer nodes are accepted.
    if (!(column > -0.5 && column < header->ncols - 0.5 && row > -0.5 && row < header->nrows - 0.5))
        return -1;
    std::optional<double> found = value_by(header->interp, *header, column, row);
    // The 2 × 2 nodes may miss the empty one, or fit a grid too small for the larger block.
    if (!found && block_size(header->interp) > 2)
        found = value_by(PE_VTM_BILINEAR, *header, column, row);
    if (!found)
        return -1;
    *value = *found;
    return 0;
}

double pe_vtm_interpolate(int type, const float* block, double eastwards, double northwards) {
    const int size = block ? Pe_grids::block_size(type) : 0;
    const auto across = Pe_grids::node_weights(type, eastwards),
               up = Pe_grids::node_weights(type, northwards);
    double sum = 0;
    // A null block or unknown type has size 0, and the sum stays 0. For a bilinear block of 10,
    // 20, 30, 40 at 0.25 east and 0.5 north, the south side gives 12.5 and the north 32.5, hence
    // 22.5.
    for (int i = 0; i < size; ++i) {
        for (int j = 0; j < size; ++j)
            sum += up[i] * across[j] * block[i * size + j];
    }
    return sum;
}

void pe_vtm_dump_hdr(std::FILE* out, const vtm_header* header, bool detail, bool heading) {
    using namespace Pe_grids;
    if (!out || !header)
        return;
    const vtm_header& h = *header;
    const char* name = pe_path_basename(h.pathname.c_str());
    if (detail)
        return dump_header_in_detail(out, h, name);
    if (heading)
        print(out,
              "filename         nrow  ncol   lonmin   lonmax   latmin   latmax   d-lon   d-lat\n"
              "--------------- ----- ----- -------- -------- -------- -------- ------- -------\n");
    if (std::string_view(name).size() > 15) {
        print(out, "%s\n", name);
        name = "";
    }
    print(out, "%-15s %5d %5d %8.3f %8.3f %8.3f %8.3f %7.3f %7.3f\n", name, h.nrows, h.ncols,
          h.lon_min, h.lon_max, h.lat_min, h.lat_max, h.delta_lon, h.delta_lat);
}

void pe_vtm_dump_data(std::FILE* out, const vtm_header* header, bool record_lines, bool positions,
                      int order, int row_limit) {
    using namespace Pe_grids;
    if (!out || !header || header->data.empty())
        return;
    const vtm_header& h = *header;
    if (order != PE_VTM_SOUTH_FIRST && order != PE_VTM_NORTH_FIRST)
        order = h.lat_dir;
    for (int i = 0; i < h.nrows && (row_limit <= 0 || i < row_limit); ++i) {
        // Records are numbered from 1 as printed, rows from 0 in the south: 5 rows printed north
        // first begin with Record 1, Row 4.
        const int row = record_of_row(h, order, i);
        const double lat = h.lat_min + row * h.delta_lat;
        if (record_lines)
            print(out, "-------- Record %6d Row %6d - (%8.3f, %8.3f)\n", i + 1, row, h.lon_min,
                  lat);
        for (int j = 0; j < h.ncols; ++j) {
            if (j > 0 && j % 10 == 0 && record_lines && positions)
                print(out, "--------                            (%8.3f, %8.3f)\n",
                      h.lon_min + j * h.delta_lon, lat);
            const bool ends_line = j % 10 == 9 || j == h.ncols - 1;
            print(out, "%8.3f%s", h.data[std::int64_t{row} * h.ncols + j], ends_line ? "\n" : "");
        }
    }
    print(out, "\n");
}
