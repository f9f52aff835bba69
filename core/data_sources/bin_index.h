#pragma once

#include "core/data_sources/v_file.h"
#include "core/geometry/model/envelope_2d.h"

namespace Vorl_runtimecore::Data_sources::Shape_file {

// A Bin_index is the spatial index that may lie beside a shapefile as a .sbn and a .sbx file.
//
// It holds the features' boxes on a grid of 256 by 256 cells, filed in the bins of a tree that
// halves the grid along x and y in turn. Damaged records throw std::runtime_error.
class Bin_index {
public:
    // One that cannot be opened finds nothing.
    explicit Bin_index(const std::string& path);

    static bool index_exists(const std::string& path);

    // Removes that one file; false if there was none.
    static bool delete_index(const std::string& path);

    bool is_open() const { return file_ != nullptr; }

    // Whether the box holds all that is indexed.
    bool is_covered_by(const Geometry::Envelope_2D& box) const { return box.contains(extent_); }

    // The features that may overlap the box, counted from 1.
    std::vector<std::int32_t> search(const Geometry::Envelope_2D& box);

    double estimate_cost() const;

private:
    // A Search_box is a range of cells along each axis, both ends included.
    struct Search_box {
        std::array<int, 2> min;
        std::array<int, 2> max;

        bool is_over(const Search_box& other) const;
    };

    // A Cell_map_record says where the bin of one node begins. It may go on in the next records.
    struct Cell_map_record {
        std::int32_t first_record; // from 1
        std::int32_t feature_count;
    };

    struct Search {
        Search_box box;
        std::int64_t bytes_left; // a sound index has each entry in one bin
        std::vector<std::int32_t> ids;
    };

    void search_cell_(std::size_t node, int depth, Search_box cells, Search& search);
    void read_bin_(const Cell_map_record& bin, Search& search);

    std::unique_ptr<V_file> file_;
    std::int32_t feature_count_ = 0;
    Geometry::Envelope_2D extent_;
    std::vector<Cell_map_record>
        cell_map_; // node n is at n - 1, and has the children 2n and 2n + 1
};

} // namespace Vorl_runtimecore::Data_sources::Shape_file
