// Writing NTv2 files, and describing them in text.

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/support/paths.h"
#include "core/pe_rs/transformations/ntv2.h"

#include <filesystem>
#include <unistd.h>

namespace Pe_grids {
namespace {

// The header is taken by value because its numbers are byte-swapped in place; the caller's copy
// stays in native order. There must be one type letter per record.
void append_header(std::string& bytes, const ntv2_file& file, std::string_view types,
                   ntv2_header header) {
    for (std::size_t i = 0; i < header.size(); ++i) {
        ntv2_record& record = header[i];
        // Text is never swapped. An integer fills just the first 4 of the 8 value bytes, so only
        // those are reversed.
        if (file.swap_bytes && types[i] != 't')
            std::reverse(record.value, record.value + (types[i] == 'i' ? 4 : 8));
        bytes.append(record.label, 8).append(record.value, 8);
    }
}

// Appends root and the grids under it, each as its header followed by its nodes. On an error,
// bytes may already hold part of the tree, so callers must discard it.
ntv2_result append_tree(std::string& bytes, const ntv2_file& file, const ntv2_grid* root) {
    if (!file.keep_headers)
        return NTV2_HEADERS_NOT_KEPT;
    // Undoes the scaling of shifts held in seconds so that the file gets its own unit back. With a
    // to_seconds of 60, a shift of 90 is written as 1.5; shifts still in file units are divided by
    // 1.
    const double factor = file.shifts_in_seconds ? file.to_seconds : 1;
    for (const ntv2_grid* grid = root; grid; grid = pe_ntv2_next_under(root, grid)) {
        // Inactive grids are left out, but the walk goes on from them.
        if (!grid->active)
            continue;
        if (grid->shifts.empty())
            return NTV2_DATA_NOT_READ;
        append_header(bytes, file, NTV2_SUBFILE_TYPES, file.subfile_copies[grid->index]);
        for (int k = 0; k < grid->count; ++k) {
            const ntv2_pair shift = grid->shifts[k], accuracy = grid->accuracies[k];
            // Each node is four floats, latitude before longitude. The accuracies are written as
            // held, without the factor.
            for (const float value :
                 {float(shift.lat / factor), float(shift.lon / factor), accuracy.lat, accuracy.lon})
                append_number(bytes, file.swap_bytes, value);
        }
    }
    return NTV2_OK;
}

// Tells whether a file could be created at this path: it must not be a directory itself, and its
// folder must exist and be writable. A bare file name is checked against the current folder.
bool can_create(const std::filesystem::path& path) {
    const std::filesystem::path folder = path.has_parent_path() ? path.parent_path() : ".";
    return !pe_path_dir_exists(path.c_str()) && pe_path_dir_exists(folder.c_str()) &&
           access(folder.c_str(), W_OK) == 0;
}

void dump_overview(const ntv2_file& file, std::FILE* out) {
    print(out, "filename %s\n========  hdr ===================================\n",
          file.path.c_str());
    // The type letter picks how the 8 value bytes are read. The %.8s precision matters because
    // labels and text values fill their fields and need no terminating null.
    for (std::size_t i = 0; i < file.overview_copy.size(); ++i) {
        const ntv2_record& record = file.overview_copy[i];
        if (NTV2_OVERVIEW_TYPES[i] == 'i')
            print(out, "%.8s %4d\n", record.label, record.get<std::int32_t>());
        else if (NTV2_OVERVIEW_TYPES[i] == 't')
            print(out, "%.8s %.8s\n", record.label, record.value);
        else
            print(out, "%.8s %16.8f\n", record.label, record.get<double>());
    }
    print(out, "\n");
}

void dump_subfile_header(const ntv2_file& file, const ntv2_grid& grid, std::FILE* out) {
    print(out, "======== %4d ===================================\n", grid.index);
    for (std::size_t i = 0; i < NTV2_SUBFILE_TYPES.size(); ++i) {
        // The copies are indexed by the grid's own index, so this must only be called when
        // subfile_copies is filled.
        const ntv2_record& record = file.subfile_copies[grid.index][i];
        if (NTV2_SUBFILE_TYPES[i] == 'i')
            print(out, "%.8s %6d\n", record.label, record.get<std::int32_t>());
        else if (NTV2_SUBFILE_TYPES[i] == 't')
            print(out, "%.8s %.8s\n", record.label, record.value);
        else
            print(out, "%.8s %16.8f    [ %16.8f ]\n", record.label, record.get<double>(),
                  record.get<double>() * file.to_degrees);
    }
    print(out, "\n");
}

// Only the first line carries the title; later ones pad the same column with blanks. An empty list
// prints nothing at all.
void dump_siblings(const ntv2_grid* first, const char* title, std::FILE* out) {
    for (const ntv2_grid* grid = first; grid; grid = grid->next_sibling)
        print(out, "%-11s %6d [ %s ]\n", grid == first ? title : "", grid->index, grid->name);
}

// Looks the factor up by value through pe_eq, since it may carry rounding error: 1/3600 gives
// seconds. A factor outside the table gives a question mark instead of failing.
const char* unit_name(double to_degrees) {
    constexpr std::pair<double, const char*> units[] = {
        {1.0 / 3600, "seconds"}, {1.0 / 60, "minutes"}, {1, "degrees"}, {180 / PE_PI, "radians"}};
    for (const auto& [degrees, name] : units) {
        if (pe_eq(to_degrees, degrees))
            return name;
    }
    return "?";
}

void dump_file_summary(const ntv2_file& file, std::FILE* out) {
    print(out, "num-recs    %6zu\nnum-parents %6d\n", file.grids.size(), file.num_parents);
    dump_siblings(file.parents, "parents  ", out);
    print(out, "conversion  %16.8f  [ %-7s ]\n\n", file.to_degrees, unit_name(file.to_degrees));
}

void dump_grid_summary(const ntv2_grid& grid, std::FILE* out) {
    print(out, "name        %s\nparent      %s", grid.name, grid.parent_name);
    // The index in brackets appears only for grids linked to a parent; for a top-level grid the
    // name stands alone.
    if (grid.parent)
        print(out, "  [ %d ]", grid.parent->index);
    print(out, "\nnum subs    %6d\n", grid.num_children);
    dump_siblings(grid.first_child, "sub files", out);
    print(out, "num recs    %6d\nnum cols    %6d\nnum rows    %6d\n", grid.count, grid.ncols,
          grid.nrows);
    print(out, "lat min     %16.8f\nlat max     %16.8f\nlat inc     %16.8f\n", grid.lat_min,
          grid.lat_max, grid.lat_inc);
    print(out, "lon min     %16.8f\nlon max     %16.8f\nlon inc     %16.8f\n\n", grid.lon_min,
          grid.lon_max, grid.lon_inc);
}

// Needs shifts loaded, and accuracies too when that table is asked for. The accuracy table has no
// room for coordinates, so it shows the shifts in their place.
void dump_nodes(const ntv2_grid& grid, bool accuracies, std::FILE* out) {
    // The node counter k runs on across rows, matching the row-by-row storage.
    for (int row = 0, k = 0; row < grid.nrows; ++row) {
        print(out, "   row     col  %s\n",
              accuracies ? "     lat-shift       lon-shift    lat-accuracy    lon-accuracy"
                         : "      latitude       longitude       lat-shift       lon-shift");
        print(out,
              "------  ------  --------------  --------------  --------------  --------------\n");
        for (int column = 0; column < grid.ncols; ++column, ++k) {
            const auto line = [&](double a, double b, ntv2_pair last) {
                print(out, "%6d  %6d  %14.8f  %14.8f  %14.8f  %14.8f\n", row, column, a, b,
                      last.lat, last.lon);
            };
            if (accuracies)
                line(grid.shifts[k].lat, grid.shifts[k].lon, grid.accuracies[k]);
            else
                line(grid.lat_min + row * grid.lat_inc, grid.lon_max - column * grid.lon_inc,
                     grid.shifts[k]);
        }
        print(out, "\n");
    }
}

} // namespace
} // namespace Pe_grids

// Builds the whole file in memory and only then replaces the target, so missing headers or nodes
// are found before the path is touched.
ntv2_result pe_ntv2_file_write(const ntv2_file* file, const char* path) {
    using namespace Pe_grids;
    if (!file)
        return NTV2_NULL_FILE;
    if (!path || !*path)
        return NTV2_NO_PATH;
    if (!file->keep_headers)
        return NTV2_HEADERS_NOT_KEPT;
    if (!file->parents)
        return NTV2_DATA_NOT_READ;
    // The count is changed in a copy, leaving the loaded overview as it was. It has to equal the
    // number of active grids, as inactive ones are not written.
    ntv2_header overview = file->overview_copy;
    overview[NTV2_NUM_FILE].set<std::int32_t>(
        std::ranges::count_if(file->grids, &ntv2_grid::active));
    std::string bytes;
    append_header(bytes, *file, NTV2_OVERVIEW_TYPES, overview);
    for (const ntv2_grid* top = file->parents; top; top = top->next_sibling) {
        // This test relies on NTV2_OK being zero.
        if (const ntv2_result result = append_tree(bytes, *file, top))
            return result;
    }
    // The closing record has the 16 bytes of a header record: an 8-byte label and 8 zero bytes.
    bytes.append("END     ").append(8, '\0');
    if (pe_path_replace_file(path, bytes) == 0)
        return NTV2_OK;
    // The path is examined only after a failure, to tell an unusable destination from an error
    // while writing.
    return can_create(path) ? NTV2_IO_ERROR : NTV2_CANNOT_CREATE;
}

// Writes one grid with those under it, without the overview or the closing record. Nothing reaches
// the stream unless the whole tree could be assembled.
ntv2_result pe_ntv2_write_sf(std::FILE* out, const ntv2_file* file, const ntv2_grid* grid) {
    if (!file)
        return NTV2_NULL_FILE;
    std::string bytes;
    if (const ntv2_result result = Pe_grids::append_tree(bytes, *file, grid))
        return result;
    return Pe_grids::write_all(out, bytes) ? NTV2_OK : NTV2_IO_ERROR;
}

void pe_ntv2_dump(const ntv2_file* file, std::FILE* out, int options) {
    using namespace Pe_grids;
    if (!file || !out)
        return;
    const bool headers = options & NTV2_DUMP_HEADERS, summary = options & NTV2_DUMP_SUMMARY;
    // Raw headers can be shown only if copies were kept at reading; without them the request for
    // headers is passed over.
    const bool raw = headers && !file->subfile_copies.empty();
    if (raw)
        dump_overview(*file, out);
    // The raw header dump brings its own file heading, so the summary prints one only when headers
    // were not requested. The same holds for the grid headings below.
    if (summary && !headers)
        print(out, "filename    %s\n========  hdr ==============\n", file->path.c_str());
    if (summary)
        dump_file_summary(*file, out);
    for (const ntv2_grid& grid : file->grids) {
        if (!grid.active)
            continue;
        if (raw)
            dump_subfile_header(*file, grid, out);
        if (summary && !headers)
            print(out, "======== %4d ==============\n", grid.index);
        if (summary)
            dump_grid_summary(grid, out);
        // Nodes are printed only from memory, never read from disk here. If accuracies are wanted
        // but absent, the table with coordinates is printed instead.
        if ((options & NTV2_DUMP_NODES) && !grid.shifts.empty())
            dump_nodes(grid, (options & NTV2_DUMP_ACCURACIES) && !grid.accuracies.empty(), out);
    }
}

void pe_ntv2_list(const ntv2_file* file, std::FILE* out, bool heading) {
    using namespace Pe_grids;
    if (!file || !out)
        return;
    if (heading)
        print(out,
              "filename\n"
              "  num sub-file par  lon-min  lat-min  lon-max  lat-max  d-lon  d-lat nrow ncol\n"
              "  --- -------- --- -------- -------- -------- -------- ------ ------ ---- ----\n");
    print(out, "%s\n", file->path.c_str());
    // The box starts inside out, so the first top-level grid sets all four sides through min and
    // max.
    Box total{360, 90, -360, -90};
    for (const ntv2_grid& grid : file->grids) {
        if (!grid.active)
            continue;
        const std::string parent = grid.parent ? std::to_string(grid.parent->index) : "--";
        print(out, "  %3d %-8s %3s %8.3f %8.3f %8.3f %8.3f %6.3f %6.3f %4d %4d\n", grid.index,
              grid.name, parent.c_str(), grid.lon_min, grid.lat_min, grid.lon_max, grid.lat_max,
              grid.lon_inc, grid.lat_inc, grid.nrows, grid.ncols);
        // Only top-level grids widen the total; sub-grids are listed but do not affect it.
        if (!grid.parent)
            total = {std::min(total.west, grid.lon_min), std::min(total.south, grid.lat_min),
                     std::max(total.east, grid.lon_max), std::max(total.north, grid.lat_max)};
    }
    // This counts inactive grids too, so the total line can follow a single listed grid.
    if (file->grids.size() > 1)
        print(out, "  tot --------     %8.3f %8.3f %8.3f %8.3f\n", total.west, total.south,
              total.east, total.north);
    print(out, "\n");
}
