#pragma once

#include "core/geometry/model/geometry_accelerators.h"
#include "core/geometry/model/transformation_2d.h"

#include <filesystem>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Byte_buffer;

// A coarse picture of lines and areas that answers most questions about points and boxes in
// constant time: a square grid with two bits a cell, "interior" and "near a boundary".
//
// `outside` and `inside` are certain, and also mean further than the tolerance from any line or
// boundary. Add geometries, call `finish`, then query, from any number of threads.
class Rasterized_geometry_2D {
public:
    enum Hit_type { outside = 0, inside = 1, undecided = 2 };

    // Throws the internal error for an unknown degree.
    static int raster_size_from_acceleration_degree(Geometry_acceleration_degree degree);

    // The side is twice the root of the requested size, and at least 64 cells; a cell is no smaller
    // than the tolerance.
    Rasterized_geometry_2D(const Envelope_2D& extent, double tolerance, int requested_size);

    // The finished picture of one geometry.
    Rasterized_geometry_2D(const Geometry& geometry, double tolerance, int requested_size);

    Rasterized_geometry_2D(Rasterized_geometry_2D&&) noexcept;
    Rasterized_geometry_2D& operator=(Rasterized_geometry_2D&&) noexcept;
    ~Rasterized_geometry_2D();

    // Polygons are filled by their own rule. Throws the internal error for points and multipoints,
    // and std::logic_error once finished, as do the next two.
    void add_geometry(const Geometry& geometry);

    // Marks a box of at most a few cells as boundary. False, with nothing painted, for a larger
    // one.
    bool try_render_as_small_envelope(const Envelope_2D& box);

    void finish();

    Hit_type query_point_in_geometry(double x, double y) const {
        const double column = x * to_cells_.xx + to_cells_.xd + 0.5;
        const double row = y * to_cells_.yy + to_cells_.yd + 0.5;
        if (!(column >= 0 && column < side_ && row >= 0 && row < side_))
            return is_blind_ ? undecided : outside;
        const unsigned value = cell_(levels_[0], static_cast<int>(column), static_cast<int>(row));
        return static_cast<Hit_type>(std::min(value, 2u));
    }
    Hit_type query_point_in_geometry(Point_2D point) const {
        return query_point_in_geometry(point.x, point.y);
    }
    Hit_type query_envelope_in_geometry(const Envelope_2D& box) const;

    // The x of a point that is not undecided, at the same height and as near to the left as the
    // cells tell; with `only_outside`, of one that is outside. Minus infinity if none is found.
    double find_decided_x_left_of(Point_2D point, bool only_outside) const;

    // One bit for each point of a grid over the region, row by row from the top left and from the
    // high bit of a byte: set unless the point is outside. Throws Buffer_is_too_small_exception.
    void query_region_in_geometry(const Envelope_2D& region, double dx, double dy,
                                  Byte_buffer& out) const;

    double get_tolerance_xy() const { return tolerance_; }
    int get_requested_raster_size() const { return requested_size_; }

    // In 32-bit words, without the coarser levels.
    int get_raster_size() const { return side_ * levels_[0].words_per_row; }

    // In the units of the geometry.
    double get_pixel_size() const;

    std::int64_t estimate_memory_size() const;

    // A BMP picture with a pixel for each cell; false if it cannot be written.
    [[nodiscard]] bool dbg_save_to_bitmap(const std::filesystem::path& file) const;

private:
    class Painter;

    // Each level has half the side of the one before, a cell being the union of four.
    struct Level {
        std::size_t first_word;
        int side;
        int words_per_row;
    };

    unsigned cell_(const Level& level, int column, int row) const {
        const std::size_t word =
            level.first_word + static_cast<std::size_t>(row) * level.words_per_row + column / 16;
        return cells_[word] >> (column % 16 * 2) & 3;
    }
    Painter& open_painter_();
    void build_level_(const Level& fine, const Level& coarse);

    std::vector<std::uint32_t> cells_;
    std::vector<Level> levels_;
    Transformation_2D to_cells_;
    Envelope_2D extent_;
    double tolerance_;
    int requested_size_;
    int side_;
    bool is_blind_ = false;            // the extent is too large to be measured in doubles
    std::unique_ptr<Painter> painter_; // null once finished
};

// The raster that a geometry has been accelerated with, or null.
const Rasterized_geometry_2D* raster_of(const Geometry& geometry);

} // namespace Vorl_runtimecore::Geometry
