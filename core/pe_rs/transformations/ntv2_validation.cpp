/*
 * Checks the headers of an NTv2 file for consistency and, if given a stream, reports what it
 * finds. Each grid is first checked on its own; only if that turns up nothing are top-level grids
 * compared with each other and with their direct sub-grids, since those checks divide by
 * increments that must already be known to be positive. Findings all pass through one method,
 * which prints them under the current title and folds their codes into a single result. The title
 * is shared state, so it has to be set before a check that may report.
 */
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/transformations/ntv2.h"

namespace Pe_grids {
namespace {

// One direction of a grid, under the name that the report gives it.
struct Ntv2_axis {
    std::string name;
    double min, max, inc;
    int nodes;
};

// Latitude and longitude are put into one shape so that the direction, range and grid line checks
// can serve both.
Ntv2_axis latitudes_of(const ntv2_grid& grid) {
    return {"LAT", grid.lat_min, grid.lat_max, grid.lat_inc, grid.nrows};
}

Ntv2_axis longitudes_of(const ntv2_grid& grid) {
    return {"LON", grid.lon_min, grid.lon_max, grid.lon_inc, grid.ncols};
}

class Ntv2_validator {
public:
    Ntv2_validator(const ntv2_file& file, std::FILE* report) : file_(file), report_(report) {}

    ntv2_result run() {
        for (const ntv2_grid& grid : file_.grids)
            check_grid(grid);
        // Even a non-fatal finding stops here, so the overlap and nesting checks see only grids
        // whose own headers passed.
        if (result_ != NTV2_OK)
            return result_;
        for (const ntv2_grid* top = file_.parents; top; top = top->next_sibling)
            check_later_siblings(*top, NTV2_PARENT_OVERLAP, "parent overlap");
        for (const ntv2_grid* top = file_.parents; top; top = top->next_sibling) {
            for (const ntv2_grid* sub = top->first_child; sub; sub = sub->next_sibling) {
                check_nesting(*sub, *top);
                check_later_siblings(*sub, NTV2_SUBGRID_OVERLAP, "subfile overlap");
            }
        }
        return result_;
    }

private:
    using Details = std::initializer_list<std::pair<std::string, double>>;

    // Titles longer than the buffer are cut off by snprintf rather than written past its end.
    template <class... Indexes>
    void set_title(const char* format, Indexes... indexes) {
        std::snprintf(title_, sizeof title_, format, indexes...);
    }

    // Records one finding. Without a report nothing is printed, yet the result is still updated,
    // so validation gives the same code either way.
    void found(ntv2_result code, const std::string& message, Details details) {
        if (report_) {
            // The file name is printed once, above the first finding, which is why this test must
            // come before result_ is changed.
            if (result_ == NTV2_OK)
                print(report_, "%s:\n", file_.path.c_str());
            print(report_, "  %s: %s\n", title_, message.c_str());
            for (const auto& [label, value] : details)
                print(report_, "    %-11s = %.17g\n", label.c_str(), value);
            print(report_, "\n");
        }
        // The latest finding wins, except that a milder one can't replace a fatal one. After a
        // fatal code and then a non-fatal one, the fatal code is returned.
        if (result_ < NTV2_FIRST_FATAL || code >= NTV2_FIRST_FATAL)
            result_ = code;
    }

    void check_grid(const ntv2_grid& grid) {
        set_title("record %3d", grid.index);
        check_direction(latitudes_of(grid), NTV2_LAT_REVERSED);
        check_direction(longitudes_of(grid), NTV2_LON_REVERSED);
        if (grid.count < 1)
            found(NTV2_BAD_GS_COUNT, "GS_COUNT <= 0", {{"num", grid.count}});
        check_range(latitudes_of(grid), NTV2_BAD_INCREMENT);
        check_range(longitudes_of(grid), NTV2_BAD_LON_RANGE);
        // The product is taken in 64 bits because two valid int dimensions can multiply past the
        // range of int.
        if (std::int64_t{grid.nrows} * grid.ncols != grid.count)
            found(NTV2_COUNT_MISMATCH, "NROWS * NCOLS != COUNT",
                  {{"nrows", grid.nrows}, {"ncols", grid.ncols}, {"num", grid.count}});
    }

    void check_direction(const Ntv2_axis& axis, ntv2_result reversed) {
        const std::string min = axis.name + "_MIN", max = axis.name + "_MAX",
                          inc = axis.name + "_INC";
        // Written as a negated comparison so that a NaN increment is also rejected; the test below
        // treats NaN limits the same way.
        if (!(axis.inc > 0))
            found(NTV2_BAD_INCREMENT, inc + " <= 0", {{inc, axis.inc}});
        if (!(axis.max > axis.min))
            found(reversed, min + " >= " + max, {{min, axis.min}, {max, axis.max}});
    }

    void check_range(const Ntv2_axis& axis, ntv2_result code) {
        // The last node follows from the first by whole increments: min 40, increment 0.5 and 5
        // nodes put it at 42, which must match the stated maximum.
        const double last_node = (axis.nodes - 1) * axis.inc + axis.min;
        if (!pe_eq(axis.max, last_node))
            found(code, axis.name + " range not a multiple of " + axis.name + "_INC",
                  {{axis.name + "_MIN", axis.min},
                   {axis.name + "_MAX", axis.max},
                   {"range", axis.max - axis.min},
                   {axis.name + "_INC", axis.inc},
                   {"n", axis.nodes - 1},
                   {"t", last_node}});
    }

    // Compares a sub-grid with its parent in three respects per axis: the parent increment must be
    // a whole number of sub-grid increments, the edges must not pass the parent's, and they must
    // fall on parent grid lines. Several findings can come from one pair.
    void check_nesting(const ntv2_grid& sub, const ntv2_grid& parent) {
        set_title("record %3d : parent %3d", sub.index, parent.index);
        // Adding 0.5 turns the conversion to int into rounding. A parent increment of 1 over 0.25
        // gives 4.5, so 4 cells, and 4 * 0.25 matches; over 0.3 it gives 3 cells, and 0.9 does not
        // match.
        int cells = bounded_int(parent.lat_inc / sub.lat_inc + 0.5);
        if (!pe_eq(parent.lat_inc, cells * sub.lat_inc))
            found(NTV2_SUBGRID_LAT_INC, "subfile LAT_INC not a multiple of parent LAT_INC",
                  {{"sub lat_inc", sub.lat_inc},
                   {"par lat_inc", parent.lat_inc},
                   {"num cells", cells},
                   {"should be", cells * sub.lat_inc}});

        set_title("record %3d: parent %3d", sub.index, parent.index);
        // Limits that pe_eq takes as equal are not below one another, so rounding noise on a
        // shared edge isn't reported as sticking out.
        const auto below = [](double a, double b) { return a < b && !pe_eq(a, b); };
        const Ntv2_axis lat = latitudes_of(parent), lon = longitudes_of(parent);
        if (below(sub.lat_min, parent.lat_min))
            found(NTV2_SUBGRID_SOUTH, "subfile LAT_MIN < parent LAT_MIN",
                  {{"sub lat_min", sub.lat_min}, {"par lat_min", parent.lat_min}});
        check_on_line(NTV2_SUBGRID_SOUTH, lat, "LAT_MIN", sub.lat_min, lat.min, 1);
        if (below(parent.lat_max, sub.lat_max))
            found(NTV2_SUBGRID_NORTH, "subfile LAT_MAX > parent LAT_MAX",
                  {{"par lat_max", parent.lat_max}, {"sub lat_max", sub.lat_max}});
        check_on_line(NTV2_SUBGRID_NORTH, lat, "LAT_MAX", sub.lat_max, lat.max, -1);

        // The cell count is reused for longitude, where it again holds sub-grid cells per parent
        // cell.
        cells = bounded_int(parent.lon_inc / sub.lon_inc + 0.5);
        if (!pe_eq(parent.lon_inc, cells * sub.lon_inc))
            found(NTV2_SUBGRID_LON_INC, "subfile LON_INC not a multiple of parent LON_INC",
                  {{"sub lon_inc", sub.lon_inc},
                   {"num cells", cells},
                   {"par lon_inc", parent.lon_inc},
                   {"should be", cells * sub.lon_inc}});
        if (below(sub.lon_min, parent.lon_min))
            found(NTV2_SUBGRID_WEST, "subfile LON_MIN < parent LON_MIN",
                  {{"par lon_min", parent.lon_min}, {"sub lon_min", sub.lon_min}});
        check_on_line(NTV2_SUBGRID_WEST, lon, "LON_MIN", sub.lon_min, lon.min, 1);
        if (below(parent.lon_max, sub.lon_max))
            found(NTV2_SUBGRID_EAST, "subfile LON_MAX > parent LON_MAX",
                  {{"par lon_max", parent.lon_max}, {"sub lon_max", sub.lon_max}});
        check_on_line(NTV2_SUBGRID_EAST, lon, "LON_MAX", sub.lon_max, lon.max, -1);
    }

    // `inwards` is the sign of the way from the parent's edge into it.
    void check_on_line(ntv2_result code, const Ntv2_axis& parent, const std::string& edge,
                       double own, double parents, double inwards) {
        // Multiplying by the direction makes the distance positive for an edge inside the parent.
        // For a northern edge at 41 under a parent maximum of 42 with increment 0.5, this is -1 *
        // (41 - 42) / 0.5 = 2 cells.
        const int cells = bounded_int(inwards * (own - parents) / parent.inc + 0.5);
        // Walking the same number of cells back from the parent edge gives the expected line: 42 -
        // 2 * 0.5 = 41.
        const double line = parents + inwards * cells * parent.inc;
        if (!pe_eq(own, line))
            found(code, "subfile " + edge + " not on parent grid line",
                  {{"par " + edge, parents},
                   {"par " + parent.name + "_INC", parent.inc},
                   {"num cells", cells},
                   {"sub " + edge, own},
                   {"should be", line}});
    }

    void check_later_siblings(const ntv2_grid& grid, ntv2_result code, const char* message) {
        // Only siblings further down the list are compared, so each pair is tested, and reported,
        // once.
        for (const ntv2_grid* other = grid.next_sibling; other; other = other->next_sibling) {
            if (pe_ntv2_overlap(&grid, other)) {
                set_title("record %d: record %3d", grid.index, other->index);
                found(code, message, {});
            }
        }
    }

    // Held by reference, so the file must outlive the validator.
    const ntv2_file& file_;
    // May be null, which turns printing off.
    std::FILE* report_;
    // Besides being the return value, this decides whether the file name has been printed and
    // whether the second stage runs.
    ntv2_result result_ = NTV2_OK;
    char title_[64] = {};
};

} // namespace
} // namespace Pe_grids

// The returned code must be compared with NTV2_FIRST_FATAL to tell a usable file from a rejected
// one, as the loader does.
ntv2_result pe_ntv2_validate(const ntv2_file* file, std::FILE* report) {
    return file ? Pe_grids::Ntv2_validator(*file, report).run() : NTV2_NULL_FILE;
}

// Two grids overlap unless one ends before the other starts on some axis. Touching is allowed:
// latitudes 40 to 42 and 42 to 44 share only an edge, so the result is false. Both pointers must
// be non-null.
bool pe_ntv2_overlap(const ntv2_grid* a, const ntv2_grid* b) {
    const auto before = [](double end, double start) { return end <= start || pe_eq(end, start); };
    return !(before(b->lat_max, a->lat_min) || before(a->lat_max, b->lat_min) ||
             before(b->lon_max, a->lon_min) || before(a->lon_max, b->lon_min));
}
