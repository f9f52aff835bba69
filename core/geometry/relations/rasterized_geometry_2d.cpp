/*
 * Draws geometries into a square picture of two-bit cells, from which queries tell whether a box
 * or point is inside, outside or in need of an exact test. The constructor fixes the mapping from
 * world to cells and opens a painter, through which geometries and small boxes reach the finest
 * level. finish writes out what the painter still holds, closes it and builds the coarser levels,
 * so it belongs after all painting and before the queries. Boundaries are painted wider than they
 * are, so that rounding to cells leads to undecided rather than to a wrong answer.
 */
#include "core/geometry/relations/rasterized_geometry_2d.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/byte_buffer.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/relations/scanline_rasterizer.h"

#include <fstream>

namespace Vorl_runtimecore::Geometry {
namespace {

// A word holds sixteen cells, the first in its lowest bits. A cell reads 0 when empty, 1 for
// interior, 2 for boundary and 3 for both.
constexpr std::uint32_t interior_bits = 0x55555555;
constexpr std::uint32_t boundary_bits = 0xAAAAAAAA;

// The bits of the cells [begin, end) that lie in one word of their row.
std::uint32_t cells_in_word(int word, int begin, int end) {
    // For word 0 and cells 3 to 5 the mask is 0xFC0; for word 1 and cells 18 to 39 it is
    // 0xFFFFFFF0. The range must share a cell with the word, or the shifts become invalid.
    const int first = std::max(begin - word * 16, 0);
    const int last = std::min(end - word * 16, 16) - 1;
    return (~0u << first * 2) & (~0u >> (15 - last) * 2);
}

// Joins neighbouring cells of a word, giving the eight cells of the lower half.
std::uint32_t join_cell_pairs(std::uint32_t word) {
    // The first step ors each odd cell into the even one before it, and the others close the gaps.
    // With 1 in cell 0 and 2 in cell 1, the word 9 becomes 3, so neither bit is lost.
    word = (word | word >> 2) & 0x33333333;
    word = (word | word >> 2) & 0x0F0F0F0F;
    word = (word | word >> 4) & 0x00FF00FF;
    return (word | word >> 8) & 0xFFFF;
}

// Ors `bits` into the cells of the spans it receives, so overlapping shapes add up in any order.
// `cells` points into the raster's own storage, which mustn't be reallocated while a painter is
// open.
struct Cell_painter final : Scanline_rasterizer::Scan_callback {
    std::uint32_t* cells = nullptr;
    int words_per_row = 0;
    std::uint32_t bits = 0;

    void flush(std::span<const Scanline_rasterizer::Span> spans) override {
        for (const auto [begin, end, row] : spans) {
            std::uint32_t* words = cells + static_cast<std::size_t>(row) * words_per_row;
            for (int word = begin / 16; word * 16 < end; ++word)
                words[word] |= bits & cells_in_word(word, begin, end);
        }
    }
};

} // namespace

class Rasterized_geometry_2D::Painter {
public:
    explicit Painter(Rasterized_geometry_2D& raster)
        : to_cells_(raster.to_cells_), side_(raster.side_) {
        cells_->cells = raster.cells_.data();
        cells_->words_per_row = raster.levels_[0].words_per_row;
        rasterizer_.set_rendering_surface(side_, side_, cells_);
    }

    void fill(const Multi_path_impl& polygon) {
        begin_(interior_bits, to_cells_);
        rasterizer_.fill_multi_path(polygon, polygon.get_fill_rule() == Fill_rule::winding);
    }

    void mark_box(const Envelope_2D& box_in_cells) {
        begin_(boundary_bits, {});
        rasterizer_.fill_envelope(box_in_cells);
    }

    // Marks every cell that comes within `reach` cells of a segment.
    void stroke(const Multi_path_impl& geometry, double reach) {
        begin_(boundary_bits, {});
        // The rasterizer decides by one point of a cell, at most a diagonal from any other.
        const double half_width = reach + 1.5;
        for (std::int64_t path = 0; path < geometry.get_path_count(); ++path)
            stroke_path_(geometry.get_path_points(path), geometry.is_closed_path(path), half_width);
    }

    void flush() { rasterizer_.flush(); }

private:
    // Spans still waiting belong to the previous shape and need its bits, so the flush has to come
    // before the change.
    void begin_(std::uint32_t bits, const Transformation_2D& transformation) {
        flush();
        cells_->bits = bits;
        rasterizer_.set_transformation(transformation);
    }

    // With vertices at 0, 0.3, 0.4 and 5 cells along a line, the middle two are skipped and one
    // widened stroke from 0 to 5 covers them. Nearness is measured from the stroke's start, not
    // from the previous vertex, so many tiny steps can't drift out of reach. A closed path gets
    // one more round, back to vertex 0.
    void stroke_path_(std::span<const Point_2D> points, bool closed, double half_width) {
        if (points.empty())
            return;
        // Vertices this near to the start of a stroke are covered by widening it.
        constexpr double merged_within = 0.5;
        Point_2D start = to_cells_.transform(points[0]);
        bool has_merged = false;
        for (std::size_t i = 1; i < points.size() + closed; ++i) {
            const Point_2D end = to_cells_.transform(points[i < points.size() ? i : 0]);
            if (Point_2D::sqr_distance(start, end) < merged_within * merged_within) {
                has_merged = true;
                continue;
            }
            stroke_line_(start, end, half_width + (has_merged ? merged_within : 0));
            start = end;
            has_merged = false;
        }
        // Vertices merged at the end have no later stroke to cover them, and a lone point has none
        // at all, so a dot is drawn.
        if (has_merged || points.size() == 1)
            stroke_line_(start, start, half_width + merged_within);
    }

    void stroke_line_(Point_2D start, Point_2D end, double half_width) {
        // The picture is enlarged by half the width because a line just outside it can still
        // colour cells at its edge.
        const Envelope_2D surface{-half_width, -half_width, side_ + half_width, side_ + half_width};
        if (start.is_NAN() || end.is_NAN() || surface.clip_line(start, end) == 0)
            return;
        const Point_2D along = (end - start).get_unit_vector() * half_width;
        const Point_2D across{-along.y, along.x};
        // Lengthening covers what lies around the ends. From (10, 10) to (20, 10) at a half width
        // of 2, the rectangle spans 8 to 22 in x and 8 to 12 in y.
        start -= along;
        end += along;
        const Point_2D corners[] = {start + across, start - across, end - across, end + across};
        rasterizer_.fill_convex_polygon(corners);
    }

    const Transformation_2D to_cells_;
    const int side_;
    std::shared_ptr<Cell_painter> cells_ = std::make_shared<Cell_painter>();
    Scanline_rasterizer rasterizer_;
};

// These sizes equal the bytes of the finest level: 1024 gives a side of 64, and 64 * 64 cells of
// two bits fill 1024 bytes. The others give sides of 256 and 1024.
int Rasterized_geometry_2D::raster_size_from_acceleration_degree(
    Geometry_acceleration_degree degree) {
    switch (degree) {
    case Geometry_acceleration_degree::mild:
        return 1024;
    case Geometry_acceleration_degree::medium:
        return 16384;
    case Geometry_acceleration_degree::hot:
        return 262144;
    }
    throw_internal_error_exception();
}

Rasterized_geometry_2D::Rasterized_geometry_2D(const Envelope_2D& extent, double tolerance,
                                               int requested_size)
    : extent_(extent.get_inflated(tolerance, tolerance)), tolerance_(tolerance),
      requested_size_(requested_size),
      side_(std::max(64, static_cast<int>(2 * std::sqrt(std::max(requested_size, 0)) + 0.5))) {
    std::size_t words = 0;
    // Sides are halved, rounding up so that an odd last row or column keeps its place, until one
    // is at most 15. A side of 64 gives levels of 64, 32, 16 and 8 cells, with 4, 2, 1 and 1 words
    // a row: 344 words in all.
    for (int side = side_;; side = (side + 1) / 2) {
        levels_.push_back({words, side, (side + 15) / 16});
        words += static_cast<std::size_t>(side) * levels_.back().words_per_row;
        if (side <= 15)
            break;
    }
    cells_.resize(words);

    // One cell of margin surrounds the picture.
    const double least_size =
        (side_ - 3) * std::max(tolerance, extent.calculate_tolerance_from_envelope());
    Envelope_2D world;
    // The least size keeps cells from being smaller than the tolerance: at a side of 64 and a
    // tolerance of 1, the world is at least 61 wide. Each axis is sized on its own, so cells
    // needn't be square.
    world.set_coords(extent_.get_center(), std::max(extent_.get_width(), least_size),
                     std::max(extent_.get_height(), least_size));
    if (std::isfinite(world.get_width() + world.get_height())) {
        to_cells_.initialize_from_rect(world, {1, 1, side_ - 2.0, side_ - 2.0});
    } else {
        to_cells_.set_scale(quiet_nan, quiet_nan);
        is_blind_ = !extent.is_empty();
    }
    // This comes last because the painter copies the mapping and takes the address of the cells.
    painter_ = std::make_unique<Painter>(*this);
}

Rasterized_geometry_2D::Rasterized_geometry_2D(const Geometry& geometry, double tolerance,
                                               int requested_size)
    : Rasterized_geometry_2D(geometry.get_envelope_2D(), tolerance, requested_size) {
    add_geometry(geometry);
    finish();
}

Rasterized_geometry_2D::Rasterized_geometry_2D(Rasterized_geometry_2D&&) noexcept = default;
Rasterized_geometry_2D&
Rasterized_geometry_2D::operator=(Rasterized_geometry_2D&&) noexcept = default;
Rasterized_geometry_2D::~Rasterized_geometry_2D() = default;

Rasterized_geometry_2D::Painter& Rasterized_geometry_2D::open_painter_() {
    if (!painter_)
        throw_logic_error_exception("calling add_geometry after finish");
    return *painter_;
}

void Rasterized_geometry_2D::add_geometry(const Geometry& geometry) {
    if (geometry.is_empty())
        return;
    Painter& painter = open_painter_();
    if (geometry.get_dimension() == 0)
        throw_internal_error_exception();
    const Envelope_2D reached = geometry.get_envelope_2D().get_inflated(tolerance_, tolerance_);
    if (is_blind_ || !reached.is_intersecting(extent_))
        return;

    // The larger scale makes the reach sufficient along both axes and merely generous along the
    // coarser one. The deviation from straightening is added to the reach, so that the stroke
    // still covers the true curve.
    const double scale = std::max(to_cells_.xx, to_cells_.yy);
    const double deviation =
        has_curves(geometry) ? Straightened::practical_deviation(geometry, 0.25 / scale) : 0;
    const Straightened lines(geometry, deviation);
    if (lines.get_paths().is_polygon())
        painter.fill(lines.get_paths());
    painter.stroke(lines.get_paths(), (tolerance_ + deviation) * scale);
}

// Paints a box of a few cells as boundary throughout. False means that it is too large and nothing
// was painted; true is also returned when there is nothing to paint, for a blind raster or a box
// off the extent.
bool Rasterized_geometry_2D::try_render_as_small_envelope(const Envelope_2D& box) {
    Painter& painter = open_painter_();
    if (is_blind_ || !box.is_intersecting(extent_))
        return true;
    const double reach_x = std::max(1.0, to_cells_.xx * tolerance_);
    const double reach_y = std::max(1.0, to_cells_.yy * tolerance_);
    Envelope_2D cells;
    to_cells_.transform(box, cells);
    // At a reach of 1 the limit is 3 cells each way. No point of such a box is more than 1.5 cells
    // from an edge, so little interior is given up.
    if (cells.get_width() > 2 * reach_x + 1 || cells.get_height() > 2 * reach_y + 1)
        return false;
    painter.mark_box({cells.xmin - reach_x, cells.ymin - reach_y, cells.xmax + reach_x + 1,
                      cells.ymax + reach_y + 1});
    return true;
}

// Before this, spans may still be waiting and the coarser levels are blank, which a query would
// take for outside. Levels are built from fine to coarse, as each is read from the one before.
void Rasterized_geometry_2D::finish() {
    if (!painter_)
        throw_logic_error_exception("duplicate call");
    painter_->flush();
    painter_.reset();
    for (std::size_t level = 1; level < levels_.size(); ++level)
        build_level_(levels_[level - 1], levels_[level]);
}

// Word 3 of row 5 goes to the upper half of word 1 in row 2; even words fill lower halves.
void Rasterized_geometry_2D::build_level_(const Level& fine, const Level& coarse) {
    for (std::size_t row = 0; row < static_cast<std::size_t>(fine.side); ++row) {
        const std::uint32_t* from = &cells_[fine.first_word + row * fine.words_per_row];
        std::uint32_t* to = &cells_[coarse.first_word + row / 2 * coarse.words_per_row];
        for (int word = 0; word < fine.words_per_row; ++word)
            to[word / 2] |= join_cell_pairs(from[word]) << word % 2 * 16;
    }
}

// Gathers the bits of the cells that the box touches, on a level where few rows need reading. A
// coarse cell holds the bits of its fine ones, so a coarser level may turn a clear answer into
// undecided, but not into the opposite.
Rasterized_geometry_2D::Hit_type
Rasterized_geometry_2D::query_envelope_in_geometry(const Envelope_2D& box) const {
    if (is_blind_)
        return undecided;
    if (!box.is_intersecting(extent_))
        return outside;
    // Cell k spans k - 0.5 to k + 0.5, so 7.4 falls in cell 7 and 7.6 in cell 8.
    const auto cell_at = [this](double position) {
        return static_cast<int>(std::clamp(position + 0.5, 0.0, side_ - 1.0));
    };
    int left = cell_at(std::max(box.xmin, extent_.xmin) * to_cells_.xx + to_cells_.xd);
    int right = cell_at(std::min(box.xmax, extent_.xmax) * to_cells_.xx + to_cells_.xd);
    int bottom = cell_at(std::max(box.ymin, extent_.ymin) * to_cells_.yy + to_cells_.yd);
    int top = cell_at(std::min(box.ymax, extent_.ymax) * to_cells_.yy + to_cells_.yd);

    // Rows are read by the word, so only their number and much greater widths cost time.
    const Level* level = levels_.data();
    for (; (top - bottom > 16 || right - left > 32) && level != &levels_.back(); ++level) {
        left /= 2;
        right /= 2;
        bottom /= 2;
        top /= 2;
    }

    std::uint32_t seen = 0;
    for (std::size_t row = bottom; row <= static_cast<std::size_t>(top); ++row) {
        const std::uint32_t* words = &cells_[level->first_word + row * level->words_per_row];
        for (int word = left / 16; word <= right / 16; ++word)
            seen |= words[word] & cells_in_word(word, left, right + 1);
        if (seen & boundary_bits)
            return undecided;
    }
    // Boundary cells always lie between interior and empty ones.
    if (seen == 0)
        return outside;
    // Only the part within the extent was read, so a box reaching beyond it can't be called
    // inside.
    return extent_.contains(box) ? inside : undecided;
}

// Walks left along the point's row on the finest level to the first cell without a boundary bit,
// or with only_outside to the first empty one, and returns the x of its centre. Negative infinity
// means that there is none or that the point is off the picture, which includes NaN.
double Rasterized_geometry_2D::find_decided_x_left_of(Point_2D point, bool only_outside) const {
    const Point_2D cell = to_cells_.transform(point) + Point_2D{0.5, 0.5};
    if (!(cell.x >= 0 && cell.x < side_ && cell.y >= 0 && cell.y < side_))
        return -positive_infinity;
    for (int column = static_cast<int>(cell.x) - 1; column >= 0; --column) {
        if (cell_(levels_[0], column, static_cast<int>(cell.y)) < (only_outside ? 1 : 2))
            return (column - to_cells_.xd) / to_cells_.xx;
    }
    return -positive_infinity;
}

// Samples a grid into bits, top row first and the highest bit of each byte first. Rows aren't
// padded: 10 columns and 3 rows take 4 bytes, and the second row starts at mask 0x20 of byte 1.
void Rasterized_geometry_2D::query_region_in_geometry(const Envelope_2D& region, double dx,
                                                      double dy, Byte_buffer& out) const {
    const double columns = std::floor(region.get_width() / dx + 0.5);
    const double rows = std::floor(region.get_height() / dy + 0.5);
    // The negated form also rejects NaN and infinite counts, as from a step of zero, before the
    // cast to an integer.
    if (!(columns >= 0 && rows >= 0 && columns * rows <= 8.0 * static_cast<double>(out.size())))
        throw_Buffer_is_too_small_exception("query_region_in_geometry");
    const auto count = static_cast<std::int64_t>(columns * rows);
    std::fill_n(out.data(), (count + 7) / 8, 0);
    std::int64_t bit = 0;
    for (double row = 0; bit < count; ++row) {
        for (double column = 0; column < columns; ++column, ++bit) {
            if (query_point_in_geometry(region.xmin + column * dx, region.ymax - row * dy))
                out.data()[bit / 8] |= static_cast<char>(0x80 >> bit % 8);
        }
    }
}

double Rasterized_geometry_2D::get_pixel_size() const {
    Transformation_2D to_world = to_cells_;
    to_world.invert();
    return to_world.transform(1.0);
}

std::int64_t Rasterized_geometry_2D::estimate_memory_size() const {
    return sizeof(*this) + cells_.capacity() * sizeof(std::uint32_t) +
           levels_.capacity() * sizeof(Level);
}

bool Rasterized_geometry_2D::dbg_save_to_bitmap(const std::filesystem::path& file) const {
    constexpr int header_size = 54;
    constexpr std::int32_t colours[] = {0xFFFFFF, 0x80C080, 0x000000, 0x004000};
    // At four bytes a pixel, rows need no padding. A side of 64 gives 54 + 16384 = 16438 bytes.
    Byte_buffer bytes(header_size + std::int64_t{4} * side_ * side_);
    bytes.write_int_16(0, 'B' | 'M' << 8);
    bytes.write_int32(2, static_cast<std::int32_t>(bytes.size()));
    bytes.write_int32(10, header_size);
    bytes.write_int32(14, 40); // the size of the picture's own header
    bytes.write_int32(18, side_);
    bytes.write_int32(22, side_);
    bytes.write_int_16(26, 1);  // planes
    bytes.write_int_16(28, 32); // bits a pixel
    std::int64_t offset = header_size;
    for (int row = 0; row < side_; ++row) {
        for (int column = 0; column < side_; ++column, offset += 4)
            bytes.write_int32(offset, colours[cell_(levels_[0], column, row)]);
    }
    std::ofstream stream(file, std::ios::binary);
    stream.write(bytes.data(), bytes.size());
    // Closing before the check makes a failure to write the last buffered bytes count too.
    stream.close();
    return stream.good();
}

// Null if the geometry has no vertex storage or no accelerators. The caller doesn't own the
// result.
const Rasterized_geometry_2D* raster_of(const Geometry& geometry) {
    const Multi_vertex_geometry_impl* storage = geometry.get_impl_();
    if (!storage || !storage->get_accelerators_())
        return nullptr;
    return storage->get_accelerators_()->get_rasterized_geometry();
}

} // namespace Vorl_runtimecore::Geometry
