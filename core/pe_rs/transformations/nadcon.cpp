/*
 * Finds, reads, applies and writes grids of latitude and longitude shifts kept as a pair of files,
 * `.las` and `.los`. A grid is opened first, then its header is read, and only then its nodes,
 * either all into memory or one at a time from the open files. Shifting a point finds the cell
 * around it and interpolates between its nodes. Both ways of reading meet in node_shift, so the
 * code above it need not know which is in use. Writing needs the nodes in memory.
 */
#include "core/pe_rs/transformations/nadcon.h"

#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/support/paths.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/transformations/grid_shifts.h"

#include <filesystem>

namespace Pe_grids {
namespace {

// The fields are laid out as in the file: 64 bytes of text, three integers and five floats, 64 +
// 12 + 20 = 96 bytes.
struct Nadcon_header {
    char identification[64];
    std::int32_t nc, nr, nz;
    float xmin, dx, ymin, dy, angle;
};
// The header is read straight into the structure, so padding between the fields would put wrong
// values in them.
static_assert(sizeof(Nadcon_header) == 96);

constexpr const char* nadcon_extensions[] = {"las", "los"};

Box box_of(const nadcon_grid& grid) {
    return {grid.xmin, grid.ymin, grid.xmax, grid.ymax};
}

// Whether the header, read in this byte order, describes the two files.
bool adopt_header(nadcon_grid& grid, const Nadcon_header& header, bool swap) {
    // Kept in the grid because the nodes are read, and later written, in the same byte order as
    // the header.
    grid.swap = swap;
    grid.nc = swapped_if(swap, header.nc);
    grid.nr = swapped_if(swap, header.nr);
    grid.nz = swapped_if(swap, header.nz);
    grid.xmin = swapped_if(swap, header.xmin);
    grid.dx = swapped_if(swap, header.dx);
    grid.ymin = swapped_if(swap, header.ymin);
    grid.dy = swapped_if(swap, header.dy);
    grid.angle = swapped_if(swap, header.angle);
    // The edges are the outer nodes, so 121 columns make 120 steps: from -131 with a step of 0.25
    // the grid ends at -101.
    grid.xmax = grid.xmin + (grid.nc - 1.0) * grid.dx;
    grid.ymax = grid.ymin + (grid.nr - 1.0) * grid.dy;
    // Summed in 64 bits, as a header read in the wrong byte order can hold counts that overflow an
    // int.
    grid.record_length = 4 * (std::int64_t{grid.nc} + grid.nz);
    // The shorter file sets the limit, so the row count holds for both.
    const std::int64_t size =
        std::min(file_size(grid.halves[0].file.get()), file_size(grid.halves[1].file.get()));
    // The order matters: the record length is known to be at least 96 before it divides. The
    // header fills a record of its own, so ten whole records allow at most nine rows.
    return is_sound_grid(box_of(grid), grid.dx, grid.dy, grid.nc, grid.nr) && grid.nc <= 99999 &&
           grid.nz >= 0 && grid.record_length >= std::int64_t{sizeof header} &&
           grid.nr < size / grid.record_length;
}

bool read_nodes(const nadcon_grid& grid, int which, int row, int column, float* values, int count) {
    // Skips the header record, the earlier rows and the `nz` values that lead each row. With nc
    // 121 and nz 1 a record is 488 bytes, so row 2, column 5 lies at 3 * 488 + 4 * 6 = 1488.
    const std::int64_t offset =
        (row + 1) * grid.record_length + 4 * (std::int64_t{grid.nz} + column);
    if (!read_at(grid.halves[which].file.get(), offset, values, count * sizeof(float)))
        return false;
    for (int i = 0; grid.swap && i < count; ++i)
        values[i] = swapped_if(true, values[i]);
    return true;
}

// Loads both halves, cut down to the extent. A failure can leave one half loaded and its file
// closed, so the callers in this file discard the grid then.
int read_needed_nodes(nadcon_grid& grid, const pe_gcs_extent_t* extent) {
    const std::optional<Box> part = needed_part(box_of(grid), extent);
    if (!part)
        return PE_CONSTANTS_OUTSIDE_EXTENT;
    const Cuts cuts = cells_outside(box_of(grid), *part, grid.dx, grid.dy);
    // Each cell cut off takes one column with it: 121 columns less 10 in the west and 20 in the
    // east leave 91.
    const std::int64_t columns = std::int64_t{grid.nc} - cuts.west - cuts.east;
    const std::int64_t rows = std::int64_t{grid.nr} - cuts.south - cuts.north;
    // A cell needs two nodes each way, so anything narrower cannot be interpolated.
    if (columns < 2 || rows < 2)
        return PE_CONSTANTS_OUTSIDE_EXTENT;
    for (const int which : {PE_NH_LATITUDE, PE_NH_LONGITUDE}) {
        std::vector<float>& values = grid.halves[which].values;
        if (!try_resize(values, rows * columns))
            return PE_CONSTANTS_FAILED;
        for (int row = 0; row < rows; ++row) {
            // The kept columns are contiguous only within a record, so each row is read separately
            // and packed to the new width.
            if (!read_nodes(grid, which, cuts.south + row, cuts.west, &values[row * columns],
                            columns))
                return PE_CONSTANTS_FAILED;
        }
        grid.halves[which].file.reset();
    }
    // The geometry changes only after both halves are read, since the cuts refer to the old one.
    // From here `nc` is the row width of the packed values.
    grid.nc = columns;
    grid.nr = rows;
    grid.xmin += cuts.west * grid.dx;
    grid.xmax -= cuts.east * grid.dx;
    grid.ymin += cuts.south * grid.dy;
    grid.ymax -= cuts.north * grid.dy;
    return PE_CONSTANTS_LOADED;
}

// Uses the values in memory if there are any, or else reads the single node from the file. A
// failed read gives NaN rather than a shift of zero.
Shift node_shift(const nadcon_grid& grid, int row, int column) {
    const auto value = [&](int which) -> double {
        const std::vector<float>& values = grid.halves[which].values;
        if (!values.empty())
            return values[std::int64_t{row} * grid.nc + column];
        float read;
        return read_nodes(grid, which, row, column, &read, 1) ? read : PE_NAN;
    };
    return {value(PE_NH_LONGITUDE), value(PE_NH_LATITUDE)};
}

Shift cell_shift(const nadcon_grid& grid, Grid_step row, Grid_step column) {
    return interpolate([&](int i, int j) { return node_shift(grid, i, j); }, grid.nr, grid.nc, row,
                       column);
}

// The grids of Samoa are stored as if they lay north of the equator.
double hemisphere_of(const double (&point)[2]) {
    const double degrees = point[0] * degrees_per_radian;
    // Longitudes above 140 are first brought below -164 where they belong there: 189 becomes -171.
    // A point at -171, -14 gives -1 and is looked up at latitude 14.
    return point[1] < 0 && (degrees > 140 ? degrees - 360 : degrees) < -164 ? -1 : 1;
}

// The hemisphere is settled once from the starting point and holds for each position evaluated
// with the result. The grid is captured by reference and must outlive it.
auto shifts_around(const nadcon_grid& grid, const double (&point)[2]) {
    const double hemisphere = hemisphere_of(point);
    return [&grid, hemisphere](double lon, double lat) {
        lat *= hemisphere;
        // Positions up to one cell beyond the edge still get a shift. The test is negated so that
        // NaN coordinates fail it and get none.
        if (!(grid.xmin - grid.dx < lon && lon < grid.xmax + grid.dx && grid.ymin - grid.dy < lat &&
              lat < grid.ymax + grid.dy))
            return no_shift;
        const Shift shift = cell_shift(grid, step_at((lat - grid.ymin) / grid.dy, -1, grid.nr - 1),
                                       step_at((lon - grid.xmin) / grid.dx, -1, grid.nc - 1));
        // Mirroring the latitude turns north into south, so that shift changes sign with it; the
        // west shift does not.
        return Shift{shift.west, shift.north * hemisphere};
    };
}

std::string base_name(const nadcon_grid& grid) {
    return std::filesystem::path(grid.halves[PE_NH_LATITUDE].path).stem();
}

} // namespace
} // namespace Pe_grids

// Takes the first folder in the comma-separated list that has both files. The current folder
// serves when the list is null or empty. The caller owns the result, whose header is still unread.
nadcon_grid* pe_mth_nh_open(const char* dataset, const char* folders) {
    auto grid = std::make_unique<nadcon_grid>();
    pe_token_t tokens;
    const int count = pe_str_tokenize(&tokens, folders && *folders ? folders : ".", ",", 0);
    for (int i = 0; i < count; ++i) {
        for (const int which : {PE_NH_LATITUDE, PE_NH_LONGITUDE}) {
            char path[PE_PATH_MAX];
            // Resetting closes a half left over from the folder before, so the two halves never
            // come from different folders.
            grid->halves[which].file.reset(
                pe_datahome_open(path, tokens.tokens[i], nullptr, dataset,
                                 Pe_grids::nadcon_extensions[which], PE_DATAHOME_ANY_CASE));
            grid->halves[which].path = path;
        }
        if (grid->halves[0].file && grid->halves[1].file)
            return grid.release();
    }
    return nullptr;
}

// Accepts null, which the failure path of pe_mth_nh_data_from_file relies on.
void pe_mth_nh_close(nadcon_grid* grid) {
    delete grid;
}

int pe_mth_nh_hdr_from_file(nadcon_grid* grid) {
    using namespace Pe_grids;
    if (!grid)
        return -1;
    Nadcon_header header;
    // The header of the latitude file serves both halves. The wrong byte order shows in the
    // counts: 121 columns would read as 2030043136, far above the limit of 99999.
    if (read_at(grid->halves[PE_NH_LATITUDE].file.get(), 0, &header, sizeof header) &&
        (adopt_header(*grid, header, false) || adopt_header(*grid, header, true)))
        return 0;
    for (nadcon_grid::Half& half : grid->halves)
        half.file.reset();
    // With no columns, a later pe_mth_nh_data_from_file fails at its first test instead of reading
    // from closed files.
    grid->nc = grid->nr = 0;
    return -1;
}

// Needs the header to have been read. Unless it returns PE_CONSTANTS_LOADED the grid has been
// deleted, and the caller must not use it again.
int pe_mth_nh_data_from_file(nadcon_grid* grid, const pe_gcs_extent_t* extent) {
    const int status =
        grid && grid->nc > 0 ? Pe_grids::read_needed_nodes(*grid, extent) : PE_CONSTANTS_FAILED;
    if (status != PE_CONSTANTS_LOADED)
        pe_mth_nh_close(grid);
    return status;
}

int pe_mth_nh_load_constants(pe_constants_t* constants, nadcon_grid* grid, bool in_memory,
                             const pe_gcs_extent_t* extent) {
    using namespace Pe_grids;
    // Ownership passes in at once, so each early return deletes the grid.
    std::unique_ptr<nadcon_grid> owned(grid);
    if (pe_mth_nh_hdr_from_file(grid) != 0)
        return PE_CONSTANTS_FAILED;
    if (!needed_part(box_of(*grid), extent))
        return PE_CONSTANTS_OUTSIDE_EXTENT;
    // The extent only decides whether the grid is wanted; the nodes are loaded whole. Without
    // `in_memory` the files stay open and node_shift reads from them.
    if (in_memory && read_needed_nodes(*grid, nullptr) != PE_CONSTANTS_LOADED)
        return PE_CONSTANTS_FAILED;
    pe_constants_data_set(constants, owned.release());
    return PE_CONSTANTS_LOADED;
}

void pe_mth_nh_unload_constants(pe_constants_t* constants) {
    pe_mth_nh_close(static_cast<nadcon_grid*>(pe_constants_data(constants)));
    // Cleared so that a second unload finds null and does not delete the grid twice.
    pe_constants_data_set(constants, nullptr);
}

// Tests the box itself, without the extra cell that shifts_around allows, so a point just outside
// can be shifted and yet not be covered.
bool pe_mth_nh_covers(const nadcon_grid* grid, const double (&point)[2]) {
    return grid && Pe_grids::lies_between({point[0], point[1] * Pe_grids::hemisphere_of(point)},
                                          grid->xmin, grid->ymin, grid->xmax, grid->ymax);
}

int pe_mth_nh_fwd(const nadcon_grid* grid, int n, double (*coord)[2]) {
    int shifted = 0;
    // The shifts are set up anew for each point because the hemisphere depends on it. A null grid
    // or array ends the loop at once and gives 0.
    for (int i = 0; grid && coord && i < n; ++i)
        shifted += Pe_grids::shift_forward(Pe_grids::shifts_around(*grid, coord[i]), coord[i]);
    return shifted;
}

// Works back from points already shifted, in place, and counts those that were changed.
int pe_mth_nh_inv(const nadcon_grid* grid, int n, double (*coord)[2]) {
    int shifted = 0;
    for (int i = 0; grid && coord && i < n; ++i)
        shifted += Pe_grids::shift_backward(Pe_grids::shifts_around(*grid, coord[i]), coord[i]);
    return shifted;
}

double pe_mth_nh_calculate_shift(const nadcon_grid* grid, int column, int row, int column_edge,
                                 int row_edge, int which, double x_fraction, double y_fraction) {
    // Rows go before columns here, the reverse of the parameter order. The grid is not tested for
    // null.
    const auto shift = Pe_grids::cell_shift(*grid, {row + row_edge, y_fraction},
                                            {column + column_edge, x_fraction});
    return which == PE_NH_LONGITUDE ? shift.west : shift.north;
}

int pe_mth_nh_write_files(nadcon_grid* grid, const char* folder, bool subset) {
    using namespace Pe_grids;
    if (!grid)
        return -1;
    std::string identification = base_name(*grid);
    std::string path = (folder ? folder : ".") + ("/" + identification);
    if (subset) {
        const auto whole = [](double degrees) { return std::to_string(bounded_int(degrees)); };
        const std::string west = whole(grid->xmin), south = whole(grid->ymin);
        const std::string east = whole(grid->xmax + 0.999), north = whole(grid->ymax + 0.999);
        // The bounds in the name keep a subset apart from the file of the whole grid, as in
        // `name_-131_20_-101_50`.
        path += "_" + west + "_" + south + "_" + east + "_" + north;
        identification += " subset (" + west + ", " + south + ") to (" + east + ", " + north + ")";
    }
    // The path and text are fixed before this call, which changes the path that base_name reads. A
    // separate statement makes the latitude file come first, and the longitude file is tried even
    // if it fails.
    const int first =
        pe_mth_nh_write_latlon(grid, path.c_str(), identification.c_str(), PE_NH_LATITUDE);
    return first |
           pe_mth_nh_write_latlon(grid, path.c_str(), identification.c_str(), PE_NH_LONGITUDE);
}

int pe_mth_nh_write_latlon(nadcon_grid* grid, const char* path, const char* identification,
                           int which) {
    using namespace Pe_grids;
    // Any value other than PE_NH_LATITUDE selects the longitude, so the index is 0 or 1.
    which = which != PE_NH_LATITUDE;
    if (!grid || !path || grid->halves[which].values.empty())
        return -1;
    const std::string name = std::string(path) + "." + nadcon_extensions[which];
    if (name.size() >= PE_PATH_MAX)
        return -1;

    // A narrow grid is padded until a record has room for the header.
    const int nz = std::max(grid->nz, int{sizeof(Nadcon_header) / 4} - grid->nc);
    std::string bytes = identification ? identification : "";
    // Cuts a longer text or fills a shorter one with blanks to exactly 64 bytes, so the counts
    // start where the reader expects them.
    bytes.resize(sizeof Nadcon_header::identification, ' ');
    for (const std::int32_t count : {grid->nc, grid->nr, nz})
        append_number(bytes, grid->swap, count);
    // The float loop variable makes each value four bytes long, whatever type the grid keeps it
    // in.
    for (const float degrees : {grid->xmin, grid->dx, grid->ymin, grid->dy, grid->angle})
        append_number(bytes, grid->swap, degrees);
    // Zeros fill the rest of the header record. With 10 columns nz is at least 14, which gives 96
    // bytes, so this never cuts the header short.
    bytes.resize(4 * (std::size_t(nz) + grid->nc));
    const float* value = grid->halves[which].values.data();
    for (int row = 0; row < grid->nr; ++row) {
        bytes.append(4 * std::size_t(nz), '\0');
        for (int column = 0; column < grid->nc; ++column)
            append_number(bytes, grid->swap, *value++);
    }
    if (pe_path_replace_file(name.c_str(), bytes) != 0)
        return -1;
    // Changed only after a successful write; base_name then follows the new file.
    grid->halves[which].path = name;
    return 0;
}

int pe_mth_nh_dump_hdr(const nadcon_grid* grid, std::FILE* out, bool heading) {
    using namespace Pe_grids;
    if (!grid || !out)
        return 0;
    int length = 0;
    if (heading)
        length += print(
            out,
            "name           cols rows   lon-min  lat-min  lon-max  lat-max  lon-inc  lat-inc\n"
            "-------------- ---- ---- --------- -------- -------- -------- -------- --------\n");
    std::string name = base_name(*grid);
    // A name too long for its column gets a line of its own, and the blank left in the row keeps
    // the numbers aligned.
    if (name.size() > 14) {
        length += print(out, "%s\n", name.c_str());
        name.clear();
    }
    return length + print(out, "%-14s %4d %4d %8.3f %8.3f %8.3f %8.3f %8.3f %8.3f\n", name.c_str(),
                          grid->nc, grid->nr, grid->xmin, grid->ymin, grid->xmax, grid->ymax,
                          grid->dx, grid->dy);
}

void pe_mth_nh_dump_data(const nadcon_grid* grid, std::FILE* out) {
    using namespace Pe_grids;
    for (int row = 0; grid && out && row < grid->nr; ++row) {
        print(out, "\n row   col       longitude        latitude       lon-shift       lat-shift\n"
                   "----  ----  --------------  --------------  --------------  --------------\n");
        for (int column = 0; column < grid->nc; ++column) {
            // These are the stored node values, with neither interpolation nor a change of
            // hemisphere; a node that cannot be read shows as NaN.
            const Shift shift = node_shift(*grid, row, column);
            print(out, "%4d  %4d  %14.8f  %14.8f  %14.8f  %14.8f\n", row, column,
                  grid->xmin + column * grid->dx, grid->ymin + row * grid->dy, shift.west,
                  shift.north);
        }
    }
}
