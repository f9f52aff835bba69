/*
 * Turns a file of datum shift grids into a tree in memory, in three steps that share one
 * ntv2_file. The headers are decoded first, into degrees positive east and north, and give each
 * grid the offset of its nodes; parent names then become pointers. Clipping, if wanted, works on
 * those linked grids and moves offsets and edges without touching the file, so the nodes are read
 * last. The pointers lead into the vector of grids, which must therefore not be resized while they
 * are in use.
 */
#include "core/pe_rs/transformations/ntv2.h"

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/support/paths.h"

#include <span>
#include <unordered_map>
#include <utility>

namespace Pe_grids {
namespace {

constexpr std::string_view no_parent = "NONE    ", blank_name = "        ";
// Eleven records of 16 bytes, less the four that may be left out after the only integer: 176 - 4 =
// 172.
constexpr std::int64_t shortest_subfile_header = 172;

char upper_case(char c) {
    return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c;
}

// The two cleaners return whether they changed anything. What follows a stray byte is whatever lay
// in the writer's buffer.
bool clean_text(std::span<char, 8> text) {
    // The first control or non-ASCII byte ends the text, and blanks replace it and all that
    // follows, so a name ended by a zero byte compares equal to one padded with blanks.
    const auto stray =
        std::ranges::find_if(text, [](unsigned char c) { return c < 0x20 || c >= 0x80; });
    std::fill(stray, text.end(), ' ');
    return stray != text.end();
}

// Raises letters to upper case and blanks everything from the first character that is not a
// letter, blank or underscore: "Gs_type1" becomes "GS_TYPE ". The name of the unit goes through
// here too, so "seconds" followed by a zero byte still matches "SECONDS ".
bool clean_label(std::span<char, 8> label) {
    bool changed = false, ended = false;
    for (char& c : label) {
        const char upper = upper_case(c);
        ended = ended || !((upper >= 'A' && upper <= 'Z') || c == ' ' || c == '_');
        const char clean = ended ? ' ' : upper;
        changed = changed || clean != c;
        c = clean;
    }
    return changed;
}

class Ntv2_header_reader {
public:
    explicit Ntv2_header_reader(ntv2_file& file) : file_(file), size_(file_size(file.fp.get())) {}

    // Headers and nodes alternate in the file, so each grid can only be found once the one before
    // it has been decoded. A missing or odd end record is no error; it only marks the headers as
    // corrected.
    ntv2_result read() {
        if (const ntv2_result result = read_overview())
            return result;
        for (ntv2_grid& grid : file_.grids) {
            if (!read_subfile(grid))
                return NTV2_IO_ERROR;
        }
        // The array's last eight bytes are zero, and the comparison includes them.
        constexpr char proper_end[16] = "END     ";
        char end[16];
        if (!read_at(file_.fp.get(), position_, end, sizeof end) ||
            std::memcmp(end, proper_end, sizeof end) != 0)
            file_.headers_fixed = true;
        return NTV2_OK;
    }

private:
    ntv2_result read_overview() {
        std::int32_t start[4];
        if (!read_at(file_.fp.get(), 0, start, sizeof start))
            return NTV2_IO_ERROR;
        // The first record's value starts at byte 8 and must be 11, which reveals the byte order:
        // if it is not 11 as it stands, it has to be 11 once swapped.
        file_.swap_bytes = start[2] != 11;
        if (swapped_if(file_.swap_bytes, start[2]) != 11)
            return NTV2_BAD_NUM_OREC;
        // Bytes 12 to 15 are either padding after the first integer or the start of the next
        // label, whose text is not zero.
        file_.padded_ints = start[3] == 0;

        ntv2_header header;
        if (!read_header(NTV2_OVERVIEW_TYPES, header))
            return NTV2_IO_ERROR;
        if (header[NTV2_NUM_SREC].get<std::int32_t>() != 11)
            return NTV2_BAD_NUM_SREC;
        const int count = header[NTV2_NUM_FILE].get<std::int32_t>();
        if (count < 1)
            return NTV2_BAD_NUM_FILE;
        file_.headers_fixed |= clean_label(header[NTV2_GS_TYPE].value);
        if (!choose_unit({header[NTV2_GS_TYPE].value, 8}))
            return NTV2_BAD_GS_TYPE;
        // Checked before anything is allocated, so that a wild count cannot ask for huge vectors.
        // With 1000 bytes left, at most 1000 / 172 = 5 grids are accepted.
        if (count > (size_ - position_) / shortest_subfile_header)
            return NTV2_IO_ERROR;
        if (!try_resize(file_.grids, count) ||
            !try_resize(file_.subfile_copies, file_.keep_headers ? count : 0))
            return NTV2_NO_MEMORY;
        if (file_.keep_headers)
            file_.overview_copy = cleaned(NTV2_OVERVIEW_TYPES, header);
        return NTV2_OK;
    }

    // The name must be all eight characters, blanks included. Sets both factors: for minutes, 60
    // to seconds and 60 / 3600 to degrees.
    bool choose_unit(std::string_view name) {
        constexpr std::pair<std::string_view, double> seconds_in[] = {
            {"SECONDS ", 1}, {"MINUTES ", 60}, {"DEGREES ", 3600}, {"RADIANS ", 648000 / PE_PI}};
        for (const auto& [unit, seconds] : seconds_in) {
            if (name == unit) {
                file_.to_seconds = seconds;
                file_.to_degrees = seconds / 3600;
                return true;
            }
        }
        return false;
    }

    // Leaves the position after this grid's nodes, where the next header starts. False when the
    // header or the nodes run past the end of the file.
    bool read_subfile(ntv2_grid& grid) {
        ntv2_header header;
        if (!read_header(NTV2_SUBFILE_TYPES, header))
            return false;
        grid.index = &grid - file_.grids.data();
        if (file_.keep_headers)
            file_.subfile_copies[grid.index] = cleaned(NTV2_SUBFILE_TYPES, header);
        // Cleaned here even when no copies are kept, since the grids are linked by these names.
        file_.headers_fixed |= clean_text(header[NTV2_SUB_NAME].value);
        file_.headers_fixed |= clean_text(header[NTV2_PARENT].value);
        std::copy_n(header[NTV2_SUB_NAME].value, 8, grid.name);
        std::copy_n(header[NTV2_PARENT].value, 8, grid.parent_name);

        const auto degrees = [&](int record) {
            return header[record].get<double>() * file_.to_degrees;
        };
        grid.lat_min = degrees(NTV2_S_LAT);
        grid.lat_max = degrees(NTV2_N_LAT);
        grid.lat_inc = degrees(NTV2_LAT_INC);
        // The file counts longitude positive west, so the signs change and west becomes the
        // minimum: a western edge of 432000 seconds gives -120 degrees.
        grid.lon_min = -degrees(NTV2_W_LONG);
        grid.lon_max = -degrees(NTV2_E_LONG);
        grid.lon_inc = degrees(NTV2_LONG_INC);
        // Adding 0.5 rounds to the nearest whole number of cells, as the division is seldom exact;
        // there is one more row than cells. From 49 to 50 degrees in steps of 0.25 there are 4
        // cells and 5 rows.
        grid.nrows = bounded_int((grid.lat_max - grid.lat_min) / grid.lat_inc + 0.5) + 1;
        grid.ncols = bounded_int((grid.lon_max - grid.lon_min) / grid.lon_inc + 0.5) + 1;
        grid.stored_columns = grid.ncols;
        // Taken as the file states it. Whether it equals rows times columns is left to
        // count_is_sound, which runs before clipping and before nodes are read.
        grid.count = header[NTV2_GS_COUNT].get<std::int32_t>();
        grid.data_offset = position_;
        // A negative count must not move the position backwards.
        position_ += std::max(grid.count, 0) * std::int64_t{sizeof(ntv2_node)};
        return position_ <= size_;
    }

    // Some writers leave out the four bytes after an integer.
    bool read_header(std::string_view types, ntv2_header& header) {
        // Without padding the overview header takes 176 - 3 * 4 = 164 bytes, and a sub-file header
        // 172.
        const std::size_t length =
            sizeof header - (file_.padded_ints ? 0 : 4 * std::ranges::count(types, 'i'));
        char bytes[sizeof header];
        if (!read_at(file_.fp.get(), position_, bytes, length))
            return false;
        position_ += length;
        const char* next = bytes;
        for (std::size_t i = 0; i < header.size(); ++i) {
            const bool integer = types[i] == 'i';
            // Zeroed first, because only 12 bytes are copied for an integer; its last four are
            // thus zero in memory with either layout.
            ntv2_record& record = header[i] = {};
            std::memcpy(&record, next, integer ? 12 : 16);
            next += integer && !file_.padded_ints ? 12 : 16;
            // An integer occupies just the first four bytes of the value, so only those are
            // reversed; reversing all eight would move it out of the reach of get.
            if (file_.swap_bytes && types[i] != 't')
                std::reverse(record.value, record.value + (integer ? 4 : 8));
        }
        return true;
    }

    // Works on its own copy of the header, which is what gets kept for writing; the caller's stays
    // as read.
    ntv2_header cleaned(std::string_view types, ntv2_header header) {
        for (std::size_t i = 0; i < header.size(); ++i) {
            file_.headers_fixed |= clean_label(header[i].label);
            if (types[i] == 't')
                file_.headers_fixed |= clean_text(header[i].value);
        }
        return header;
    }

    ntv2_file& file_;
    const std::int64_t size_;
    std::int64_t position_ = 0;
};

// Names are equal without regard to case, and with '-' for '_'.
std::string grid_key(std::string name) {
    for (char& c : name)
        c = c == '-' ? '_' : upper_case(c);
    return name;
}

// Fills in the parent pointers of active grids only. Where several grids share a name, emplace
// keeps the first in the file, and that one becomes the parent.
ntv2_result find_parents(ntv2_file& file) {
    std::unordered_map<std::string, ntv2_grid*> by_name;
    for (ntv2_grid& grid : file.grids) {
        if (grid.active)
            by_name.emplace(grid_key(grid.name), &grid);
    }
    for (ntv2_grid& grid : file.grids) {
        const std::string key = grid_key(grid.parent_name);
        if (!grid.active || key == no_parent)
            continue;
        if (key == grid_key(grid.name))
            return NTV2_OWN_PARENT;
        if (const auto found = by_name.find(key); found != by_name.end()) {
            grid.parent = found->second;
            continue;
        }
        if (key != blank_name)
            return NTV2_PARENT_NOT_FOUND;
        // A blank parent name that matches no grid means a top-level grid. The name is rewritten,
        // in the kept header too, so that later linking and writing see the proper form.
        no_parent.copy(grid.parent_name, 8);
        if (file.keep_headers)
            no_parent.copy(file.subfile_copies[grid.index][NTV2_PARENT].value, 8);
        file.headers_fixed = true;
    }
    return NTV2_OK;
}

// Has to come before link_grids, which adds to whatever lists and counts it finds.
void unlink_grids(ntv2_file& file) {
    file.parents = nullptr;
    file.num_parents = 0;
    for (ntv2_grid& grid : file.grids) {
        grid.parent = grid.first_child = grid.next_sibling = nullptr;
        grid.num_children = 0;
    }
}

ntv2_result link_grids(ntv2_file& file) {
    if (const ntv2_result result = find_parents(file))
        return result;
    int unreached = 0;
    // Each grid is put at the front of its list, so walking backwards leaves siblings and
    // top-level grids in the file's order.
    for (auto grid = file.grids.rbegin(); grid != file.grids.rend(); ++grid) {
        if (!grid->active)
            continue;
        ntv2_grid*& first = grid->parent ? grid->parent->first_child : file.parents;
        grid->next_sibling = std::exchange(first, &*grid);
        ++(grid->parent ? grid->parent->num_children : file.num_parents);
        ++unreached;
    }
    if (!file.parents)
        return NTV2_NO_TOP_LEVEL;
    // Grids whose parents form a loop hang under no top-level grid, so this walk misses them. If A
    // and B name each other as parent, two remain unreached.
    for (ntv2_grid* top = file.parents; top; top = top->next_sibling) {
        for (ntv2_grid* grid = top; grid; grid = pe_ntv2_next_under(top, grid))
            --unreached;
    }
    return unreached == 0 ? NTV2_OK : NTV2_PARENT_LOOP;
}

// False when nothing of the grid is left.
bool trim_grid(ntv2_file& file, ntv2_grid& grid, const Box& part) {
    // Only the parent's increments are used, and trimming does not change those, so it does not
    // matter whether parent or child is trimmed first.
    const ntv2_grid& coarse = grid.parent ? *grid.parent : grid;
    const Cuts cuts = cells_outside(grid.box(), part, coarse.lon_inc, coarse.lat_inc);
    // Own cells per coarse cell, rounded: 0.5 / 0.125 gives 4, so cutting two parent cells in the
    // west removes 8 columns. For a top-level grid the ratio is 1.
    const std::int64_t across = std::max(0, bounded_int(coarse.lon_inc / grid.lon_inc + 0.5));
    const std::int64_t up = std::max(0, bounded_int(coarse.lat_inc / grid.lat_inc + 0.5));
    const std::int64_t west = cuts.west * across, east = cuts.east * across;
    const std::int64_t south = cuts.south * up, north = cuts.north * up;
    // Two rows and two columns are the least that form a cell. This is decided before anything is
    // changed.
    if (grid.ncols - west - east < 2 || grid.nrows - south - north < 2)
        return false;
    if (west + east + south + north == 0)
        return true;

    // Columns run from the east, so the eastern cut is the one that moves the start. With 10
    // stored columns, cuts of 2 rows in the south and 3 columns in the east skip 23 nodes, or 368
    // bytes. stored_columns stays as it was, since rows in the file keep their length.
    grid.data_offset = grid.node_offset(south, east);
    grid.ncols -= west + east;
    grid.nrows -= south + north;
    grid.count = grid.nrows * grid.ncols;
    grid.lon_min += west * grid.lon_inc;
    grid.lon_max -= east * grid.lon_inc;
    grid.lat_min += south * grid.lat_inc;
    grid.lat_max -= north * grid.lat_inc;
    grid.shifts.clear();
    grid.accuracies.clear();
    if (file.keep_headers) {
        // In the file's own unit, where the edges are round numbers.
        ntv2_header& header = file.subfile_copies[grid.index];
        const auto move = [&](int edge, std::int64_t cells, int increment) {
            header[edge].set(header[edge].get<double>() + cells * header[increment].get<double>());
        };
        // Longitudes in the header are positive west: cutting in the east raises the eastern edge,
        // and cutting in the west lowers the western one.
        move(NTV2_S_LAT, south, NTV2_LAT_INC);
        move(NTV2_N_LAT, -north, NTV2_LAT_INC);
        move(NTV2_E_LONG, east, NTV2_LONG_INC);
        move(NTV2_W_LONG, -west, NTV2_LONG_INC);
        header[NTV2_GS_COUNT].set<std::int32_t>(grid.count);
    }
    return true;
}

// The count has been checked against the file's length, and this ties rows and columns to it.
bool count_is_sound(const ntv2_grid& grid) {
    // Multiplied in 64 bits, as the product of two large ints could overflow.
    return grid.nrows > 0 && grid.ncols > 0 && std::int64_t{grid.nrows} * grid.ncols == grid.count;
}

// Reads one row at a time through a buffer, because the rows of a clipped grid do not adjoin in
// the file.
ntv2_result read_grid_nodes(const ntv2_file& file, ntv2_grid& grid) {
    if (!count_is_sound(grid))
        return NTV2_COUNT_MISMATCH;
    std::vector<ntv2_node> nodes;
    if (!try_resize(nodes, grid.ncols) || !try_resize(grid.shifts, grid.count) ||
        !try_resize(grid.accuracies, file.keep_headers ? grid.count : 0))
        return NTV2_NO_MEMORY;
    // Applies to the shifts alone; accuracies stay in the file's unit.
    const double factor = file.shifts_in_seconds ? file.to_seconds : 1;
    const auto value = [&](float stored) { return swapped_if(file.swap_bytes, stored); };
    for (int row = 0, k = 0; row < grid.nrows; ++row) {
        if (!read_at(file.fp.get(), grid.node_offset(row, 0), nodes.data(),
                     nodes.size() * sizeof(ntv2_node)))
            return NTV2_IO_ERROR;
        for (const ntv2_node& node : nodes) {
            // A node has latitude first, a pair longitude first.
            grid.shifts[k] = {float(value(node.lon_shift) * factor),
                              float(value(node.lat_shift) * factor)};
            if (file.keep_headers)
                grid.accuracies[k] = {value(node.lon_accuracy), value(node.lat_accuracy)};
            ++k;
        }
    }
    return NTV2_OK;
}

} // namespace
} // namespace Pe_grids

// The caller owns the result and releases it with pe_ntv2_close. No header is read yet.
ntv2_file* pe_ntv2_open(const char* name, bool in_data_home) {
    if (!name || std::strlen(name) >= PE_PATH_MAX)
        return nullptr;
    auto file = std::make_unique<ntv2_file>();
    char found[PE_PATH_MAX];
    file->fp.reset(in_data_home
                       ? pe_datahome_open(found, "ntv2", nullptr, name, "gsb", PE_DATAHOME_ANY_CASE)
                       : pe_path_fopen(name, "rb"));
    if (!file->fp)
        return nullptr;
    file->path = in_data_home ? found : name;
    return file.release();
}

void pe_ntv2_close(ntv2_file* file) {
    delete file;
}

ntv2_result pe_ntv2_hdrs_read(ntv2_file* file, bool keep_headers) {
    if (!file)
        return NTV2_NULL_FILE;
    // Grids are present only after a successful read, so they serve as the mark of it. A later
    // call changes nothing, not even keep_headers.
    if (!file->grids.empty())
        return NTV2_OK;
    file->keep_headers = keep_headers;
    ntv2_result result = Pe_grids::Ntv2_header_reader(*file).read();
    if (result == NTV2_OK)
        result = pe_ntv2_fix_ptrs(file);
    if (result != NTV2_OK) { // or a second call would take the headers for read
        file->grids.clear();
        file->subfile_copies.clear();
    }
    return result;
}

ntv2_result pe_ntv2_fix_ptrs(ntv2_file* file) {
    if (!file)
        return NTV2_NULL_FILE;
    Pe_grids::unlink_grids(*file);
    const ntv2_result result = Pe_grids::link_grids(*file);
    // A failure leaves no links at all rather than a partial tree.
    if (result != NTV2_OK)
        Pe_grids::unlink_grids(*file);
    return result;
}

// The exchange yields the old flag, so a descendant that was dropped before is not subtracted
// twice. The walk needs the links as they were before the drop.
int pe_ntv2_inactivate(ntv2_grid* grid, int num_active) {
    for (ntv2_grid* next = grid; next; next = pe_ntv2_next_under(grid, next))
        num_active -= std::exchange(next->active, false);
    return num_active;
}

ntv2_result pe_ntv2_process_ext(ntv2_file* file, const pe_gcs_extent_t* extent) {
    using namespace Pe_grids;
    if (!file)
        return NTV2_NULL_FILE;
    if (pe_gcs_extent_is_empty(extent) || file->grids.empty())
        return NTV2_OK;
    // Must precede trimming, which sets the count to rows times columns and would hide a mismatch.
    if (std::ranges::any_of(file->grids, [](const ntv2_grid& grid) {
            return grid.active && !count_is_sound(grid);
        }))
        return NTV2_COUNT_MISMATCH;

    int num_active = std::ranges::count_if(file->grids, &ntv2_grid::active);
    for (ntv2_grid& grid : file->grids) {
        // May have been dropped along with an ancestor earlier in this loop.
        if (!grid.active)
            continue;
        const std::optional<Box> part = needed_part(grid.box(), extent);
        if (!part || !trim_grid(*file, grid, *part))
            num_active = pe_ntv2_inactivate(&grid, num_active);
    }
    file->overview_copy[NTV2_NUM_FILE].set<std::int32_t>(num_active);
    // The old links were needed until here to drop whole branches; now the tree is rebuilt from
    // what is left. With no grid left this reports a missing top level, which the return replaces
    // by the more telling result.
    const ntv2_result result = pe_ntv2_fix_ptrs(file);
    return num_active == 0 ? NTV2_OUTSIDE_EXTENT : result;
}

ntv2_result pe_ntv2_data_read(ntv2_file* file, bool in_seconds) {
    if (!file)
        return NTV2_NULL_FILE;
    if (file->grids.empty())
        return NTV2_HEADERS_NOT_READ;
    if (!file->fp)
        return NTV2_IO_ERROR;
    file->shifts_in_seconds = in_seconds;
    // Assigning an empty vector gives the memory back, which clear would not. All grids are
    // emptied before the first is read, so old and new nodes do not add up.
    const auto forget_nodes = [](ntv2_grid& grid) {
        grid.shifts = std::vector<ntv2_pair>();
        grid.accuracies = std::vector<ntv2_pair>();
    };
    std::ranges::for_each(file->grids, forget_nodes);
    for (ntv2_grid& grid : file->grids) {
        if (const ntv2_result result =
                grid.active ? Pe_grids::read_grid_nodes(*file, grid) : NTV2_OK) {
            // The failing grid may be partly filled and is emptied; grids read before it keep
            // their nodes.
            forget_nodes(grid);
            return result;
        }
    }
    return NTV2_OK;
}
