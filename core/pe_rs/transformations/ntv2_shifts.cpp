/*
 * Finds the NTv2 grid that governs a point and interpolates its shift in seconds, from nodes held
 * in memory or read from disk. A lookup starts among the top-level grids and goes down through
 * sub-grids until no child holds the point; the grid and placement case it ends with bound the
 * cell to interpolate. The forward, inverse and coverage entry points share that path through
 * shifts_of, while the lower-level ones take a grid picked by the caller. Loading comes first: it
 * checks the headers, hands the file to the constants object and settles whether nodes come from
 * memory or disk.
 */
#include "core/pe_rs/transformations/grid_shifts.h"
#include "core/pe_rs/transformations/ntv2.h"

namespace Pe_grids {
namespace {

// A null grid goes with NTV2_NOWHERE, which is how a failed lookup is reported.
struct Ntv2_place {
    const ntv2_grid* grid = nullptr;
    ntv2_case where = NTV2_NOWHERE;
};

Ntv2_place place_in_top_level(const ntv2_file& file, double lon, double lat) {
    Ntv2_place best;
    for (const ntv2_grid* g = file.parents; g; g = g->next_sibling) {
        // The west and south edges are excluded so that adjoining grids don't both claim a shared
        // edge: if one grid ends at longitude 10 and the next starts there, longitude 10 belongs
        // to the first.
        if (g->lon_min < lon && lon <= g->lon_max && g->lat_min < lat && lat <= g->lat_max)
            return {g, NTV2_INTERIOR};
        // An exact north-west corner replaces an earlier margin match, while an interior match in
        // a later grid still beats both. Points on the excluded edges, or less than one increment
        // outside, count as margin, and the first such grid is kept.
        if (lon == g->lon_min && lat == g->lat_max && best.where != NTV2_NORTH_WEST_CORNER)
            best = {g, NTV2_NORTH_WEST_CORNER};
        else if (!best.grid && g->lon_min - g->lon_inc < lon && lon < g->lon_max + g->lon_inc &&
                 g->lat_min - g->lat_inc < lat && lat < g->lat_max + g->lat_inc)
            best = {g, NTV2_MARGIN};
    }
    return best;
}

// A sub-grid owns its southern and eastern edges, and the others unless a sibling does.
Ntv2_place place_in_children(const ntv2_grid& parent, double lon, double lat) {
    Ntv2_place best;
    for (const ntv2_grid* g = parent.first_child; g; g = g->next_sibling) {
        if (!(g->lon_min <= lon && lon <= g->lon_max && g->lat_min <= lat && lat <= g->lat_max))
            continue;
        const bool west = lon == g->lon_min, north = lat == g->lat_max;
        if (!west && !north)
            return {g, NTV2_INTERIOR};
        const ntv2_case where = !west    ? NTV2_NORTH_EDGE
                                : !north ? NTV2_WEST_EDGE
                                         : NTV2_NORTH_WEST_CORNER;
        // The lower enum value wins between siblings that share an edge, so the order of the
        // ntv2_case values matters here. On a tie the earlier sibling stays.
        if (!best.grid || where < best.where)
            best = {g, where};
    }
    return best;
}

// Each pass replaces both the grid and the case, so the case describes the finest grid reached.
// Margin points are not looked up in sub-grids.
inline Ntv2_place place_in_file(const ntv2_file& file, double lon, double lat) {
    Ntv2_place place = place_in_top_level(file, lon, lat);
    while (place.grid && place.grid->first_child && place.where != NTV2_MARGIN) {
        const Ntv2_place finer = place_in_children(*place.grid, lon, lat);
        if (!finer.grid)
            break;
        place = finer;
    }
    return place;
}

// Reads nodes from the open file as the interpolation asks for them, fixing byte order before
// scaling to seconds. A failed read makes that node no_shift.
Shift shift_from_disk(const ntv2_file& file, const ntv2_grid& grid, Grid_step row,
                      Grid_step column) {
    const auto node = [&](int i, int j) {
        ntv2_node stored;
        if (!read_at(file.fp.get(), grid.node_offset(i, j), &stored, sizeof stored))
            return no_shift;
        return Shift{swapped_if(file.swap_bytes, stored.lon_shift) * file.to_seconds,
                     swapped_if(file.swap_bytes, stored.lat_shift) * file.to_seconds};
    };
    return interpolate(node, grid.nrows, grid.ncols, row, column);
}

// Empty shifts mean that the nodes were not loaded, which sends the lookup to disk and needs
// file.fp still open.
inline Shift cell_shift(const ntv2_file& file, const ntv2_grid& grid, Grid_step row,
                        Grid_step column) {
    if (grid.shifts.empty())
        return shift_from_disk(file, grid, row, column);
    const auto node = [&](int i, int j) {
        // Nodes lie row by row: with 5 columns, row 2 and column 3 is entry 13.
        const ntv2_pair& pair = grid.shifts[i * grid.ncols + j];
        return Shift{pair.lon, pair.lat};
    };
    const Shift shift = interpolate(node, grid.nrows, grid.ncols, row, column);
    // Values in memory may still be in the file's own unit. Scaling after the interpolation gives
    // the same result as scaling each node, because the factor is common to all of them.
    return file.shifts_in_seconds
               ? shift
               : Shift{shift.west * file.to_seconds, shift.north * file.to_seconds};
}

// The returned function keeps a reference to the file, so the file must outlive it.
auto shifts_of(const ntv2_file& file) {
    return [&file](double lon, double lat) {
        const auto [grid, where] = place_in_file(file, lon, lat);
        if (!grid)
            return no_shift;
        // In the margin the cell bounds widen by one on both sides. With 5 rows they are 0 to 3
        // inside a grid, which keeps a point on lat_max in the last cell, and -1 to 4 in the
        // margin.
        const int margin = where == NTV2_MARGIN;
        // Rows count north from lat_min but columns count west from lon_max: with lon_max 10 and
        // lon_inc 0.5, longitude 8.75 is 2.5 columns in.
        return cell_shift(
            file, *grid,
            step_at((lat - grid->lat_min) / grid->lat_inc, -margin, grid->nrows - 2 + margin),
            step_at((grid->lon_max - lon) / grid->lon_inc, -margin, grid->ncols - 2 + margin));
    };
}

} // namespace
} // namespace Pe_grids

int pe_ntv2_load(pe_constants_t* constants, ntv2_file* file, bool in_memory,
                 const pe_gcs_extent_t* extent) {
    using namespace Pe_grids;
    // Ownership is taken at once, so each early return below also destroys the file; the caller
    // must not use it after a failure.
    std::unique_ptr<ntv2_file> owned(file);
    // Findings below NTV2_FIRST_FATAL are tolerated, and the null report keeps validation silent.
    if (pe_ntv2_hdrs_read(file, false) != NTV2_OK ||
        pe_ntv2_validate(file, nullptr) >= NTV2_FIRST_FATAL)
        return PE_CONSTANTS_FAILED;
    bool wanted = false;
    // The soundness check runs for all grids, even once one is known to be wanted.
    for (const ntv2_grid& grid : file->grids) {
        if (!is_sound_grid(grid.box(), grid.lon_inc, grid.lat_inc, grid.ncols, grid.nrows))
            return PE_CONSTANTS_FAILED;
        wanted = wanted || needed_part(grid.box(), extent);
    }
    if (!wanted)
        return PE_CONSTANTS_OUTSIDE_EXTENT;
    if (in_memory) {
        if (pe_ntv2_data_read(file, true) != NTV2_OK)
            return PE_CONSTANTS_FAILED;
        // With the nodes in memory the file handle is no longer needed; otherwise it stays open
        // for shift_from_disk.
        file->fp.reset();
    }
    pe_constants_data_set(constants, owned.release());
    return PE_CONSTANTS_LOADED;
}

void pe_ntv2_unload(pe_constants_t* constants) {
    pe_ntv2_close(static_cast<ntv2_file*>(pe_constants_data(constants)));
    // Clearing the pointer keeps the constants from referring to the closed file.
    pe_constants_data_set(constants, nullptr);
}

// Coordinates are changed in place. A null file or array leaves the loop unentered and gives 0.
int pe_ntv2_fwd(const ntv2_file* file, int n, double (*coord)[2]) {
    int shifted = 0;
    for (int i = 0; file && coord && i < n; ++i)
        shifted += Pe_grids::shift_forward(Pe_grids::shifts_of(*file), coord[i]);
    return shifted;
}

int pe_ntv2_inv(const ntv2_file* file, int n, double (*coord)[2]) {
    int shifted = 0;
    for (int i = 0; file && coord && i < n; ++i)
        shifted += Pe_grids::shift_backward(Pe_grids::shifts_of(*file), coord[i]);
    return shifted;
}

bool pe_ntv2_covers(const ntv2_file* file, const double (&point)[2]) {
    using namespace Pe_grids;
    // A cheap pass over the top-level extents rules out distant points before any interpolation.
    const ntv2_grid* grid = file ? file->parents : nullptr;
    while (grid && !lies_between(point, grid->lon_min, grid->lat_min, grid->lon_max, grid->lat_max))
        grid = grid->next_sibling;
    if (!grid)
        return false;
    const Shift shift = shift_in_any_turn(shifts_of(*file), point[0] * degrees_per_radian,
                                          point[1] * degrees_per_radian);
    // A shift of exactly zero in both directions counts as not covered.
    return shift.exists() && (shift.west != 0 || shift.north != 0);
}

const ntv2_grid* pe_ntv2_find_rec(const ntv2_file* file, ntv2_case* where, double lon, double lat) {
    const auto place = file ? Pe_grids::place_in_file(*file, lon, lat) : Pe_grids::Ntv2_place{};
    // The case is written even when nothing is found, as NTV2_NOWHERE.
    if (where)
        *where = place.where;
    return place.grid;
}

double pe_ntv2_get_shift(const ntv2_file* file, const ntv2_grid* grid, int row, int column,
                         int component) {
    // Zero fractions select the node itself, with rows counted from the south and columns from the
    // east.
    const auto shift = Pe_grids::cell_shift(*file, *grid, {row, 0}, {column, 0});
    return component == 0 ? shift.west : shift.north;
}

double pe_ntv2_calculate_shift(const ntv2_file* file, const ntv2_grid* grid, ntv2_case where,
                               int column, int row, int column_flag, double column_fraction,
                               double row_fraction, int row_flag, int component) {
    if (where < NTV2_INTERIOR || where > NTV2_MARGIN)
        return 0;
    // A point on a shared outer edge takes its values along that edge alone, so the fraction
    // leading across it is dropped.
    if (where == NTV2_NORTH_EDGE || where == NTV2_NORTH_WEST_CORNER)
        row_fraction = 0;
    if (where == NTV2_WEST_EDGE || where == NTV2_NORTH_WEST_CORNER)
        column_fraction = 0;
    // The flags move the cell into the margin: a row_flag of 1 goes one row north, while a
    // column_flag of 1 goes one column east, since columns grow westwards.
    if (where == NTV2_MARGIN) {
        row += row_flag;
        column -= column_flag;
    }
    const auto shift =
        Pe_grids::cell_shift(*file, *grid, {row, row_fraction}, {column, column_fraction});
    return component == 0 ? shift.west : shift.north;
}
