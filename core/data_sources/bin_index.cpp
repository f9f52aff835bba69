/*
 * Finds the features whose boxes, rounded to grid cells, overlap a query box. The constructor
 * reads the count, the extent and the table of tree nodes; `search` turns the query into a range
 * of cells, `search_cell_` walks down the nodes that overlap it, and `read_bin_` collects the ids
 * from their bins. The result is a list of candidates, since two boxes can share a cell without
 * touching. An index that could not be opened keeps a count of 0, which ends a search before the
 * file is used.
 */
#include "core/data_sources/bin_index.h"

#include <cfloat>
#include <cmath>
#include <numeric>
#include <stdexcept>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

constexpr int last_cell = 255;
constexpr std::size_t bin_entry_size = 8; // a node's descriptor is as long

// The four bounds follow each other from byte 32, in the width of `T`: floats at 32, 36, 40 and
// 44, doubles at 32, 40, 48 and 56.
template <class T>
Geometry::Envelope_2D read_index_extent(Bytes header) {
    const auto bound = [&](std::size_t i) { return big_endian<T>(header, 32 + i * sizeof(T)); };
    return {bound(0), bound(1), bound(2), bound(3)};
}

// The cells that `low` to `high` reach into, on an axis that runs from `start` to `end`. Along an
// axis without length, that is all of them.
std::pair<int, int> cell_range(double low, double high, double start, double end) {
    // On an axis from 0 to 510 the scale is 0.5, so 100 to 200 gives the cells 50 to 101. The 1
    // added to the upper end widens the range, which can only add candidates.
    const double scale = last_cell / (end - start);
    const double first = (low - start) * scale;
    const double last = (high - start) * scale + 1;
    // Written as a negation so that NaN, which fails each comparison, also selects the whole axis.
    // NaN must not reach the conversions to int below, which are undefined for it.
    if (!std::isfinite(scale) || !(first <= last))
        return {0, last_cell};
    return {int(std::clamp<double>(first, 0, last_cell)),
            int(std::clamp<double>(last, 0, last_cell))};
}

} // namespace

bool Bin_index::Search_box::is_over(const Search_box& other) const {
    return min[0] <= other.max[0] && other.min[0] <= max[0] && min[1] <= other.max[1] &&
           other.min[1] <= max[1];
}

Bin_index::Bin_index(const std::string& path) : file_(V_file::open(path, "sbx")) {
    if (!file_)
        return;
    const Bytes header = file_->get_header();
    feature_count_ = big_endian<std::int32_t>(header, 28);
    // `search` allocates a vector of this length, so the count is first held against the file's
    // size: 800 bytes have room for at most 100 entries.
    if (feature_count_ > file_->size() / std::int64_t(bin_entry_size))
        throw std::runtime_error("Shape_file::Bin_index counts more features than it holds.");
    if (feature_count_ <= 0)
        return;
    extent_ = big_endian<std::int32_t>(header, 4) < 0 ? read_index_extent<double>(header)
                                                      : read_index_extent<float>(header);
    const Bytes nodes = file_->get_record(0);
    for (std::size_t at = 0; at + bin_entry_size <= nodes.size(); at += bin_entry_size)
        cell_map_.push_back(
            {big_endian<std::int32_t>(nodes, at), big_endian<std::int32_t>(nodes, at + 4)});
}

bool Bin_index::index_exists(const std::string& path) {
    return Common::File_stream::file_exists(path);
}

bool Bin_index::delete_index(const std::string& path) {
    return Common::File_stream::file_delete(path);
}

double Bin_index::estimate_cost() const {
    return is_open() ? 0.5 * double(cell_map_.size()) : DBL_MAX;
}

std::vector<std::int32_t> Bin_index::search(const Geometry::Envelope_2D& box) {
    if (feature_count_ <= 0 || !box.is_intersecting(extent_))
        return {};
    // The ids are then simply 1 to the count, and no bin has to be read.
    if (is_covered_by(box)) {
        std::vector<std::int32_t> all(feature_count_);
        std::iota(all.begin(), all.end(), 1);
        return all;
    }
    const auto [left, right] = cell_range(box.xmin, box.xmax, extent_.xmin, extent_.xmax);
    const auto [bottom, top] = cell_range(box.ymin, box.ymax, extent_.ymin, extent_.ymax);
    Search search{{{left, bottom}, {right, top}}, file_->size(), {}};
    search_cell_(1, 0, {{0, 0}, {last_cell, last_cell}}, search);
    return std::move(search.ids);
}

// Nodes count from 1. Their number at least doubles with each level, so the recursion soon passes
// the end of the table and stops there.
void Bin_index::search_cell_(std::size_t node, int depth, Search_box cells, Search& search) {
    if (node > cell_map_.size() || !cells.is_over(search.box))
        return;
    read_bin_(cell_map_[node - 1], search);

    // Even depths halve x, odd ones y. Both halves keep the middle cell: 0 to 255 splits into 0 to
    // 127 and 127 to 255, so a query on cell 127 goes down both sides. The upper half belongs to
    // child 2n, the lower one to 2n + 1.
    const int axis = depth % 2;
    Search_box lower = cells;
    Search_box upper = cells;
    lower.max[axis] = upper.min[axis] = std::midpoint(cells.min[axis], cells.max[axis]);
    search_cell_(2 * node, depth + 1, upper, search);
    search_cell_(2 * node + 1, depth + 1, lower, search);
}

void Bin_index::read_bin_(const Cell_map_record& bin, Search& search) {
    std::int64_t left = bin.feature_count;
    // Records count from 1 in the table but from 0 in `get_record`. The maximum keeps the
    // subtraction from overflowing for the least int32. A node with no features reads nothing.
    for (std::int32_t record = std::max(bin.first_record, 0) - 1; left > 0; ++record) {
        const Bytes entries = file_->get_record(record);
        // One search may read no more bytes than the file has. Without this limit, a damaged table
        // whose nodes all name the same bin would have it read again for each of them.
        search.bytes_left -= std::ssize(entries);
        if (search.bytes_left < 0)
            throw std::runtime_error("Shape_file::Bin_index has bins that overlap.");
        for (std::size_t at = 0; at + bin_entry_size <= entries.size();
             at += bin_entry_size, --left) {
            // An entry is four cell numbers of one byte, then the feature's id: 10, 20, 12, 25 is
            // x from 10 to 12 and y from 20 to 25.
            const auto cell = [&](std::size_t i) { return std::to_integer<int>(entries[at + i]); };
            if (search.box.is_over({{cell(0), cell(1)}, {cell(2), cell(3)}}))
                search.ids.push_back(big_endian<std::int32_t>(entries, at + 4));
        }
    }
}

} // namespace Vorl_runtimecore::Data_sources::Shape_file
