/*
 * Turns shapes into the bytes of a geometry storage. encode_shapes makes a Shape_encoder, whose
 * constructor finds a common origin and snaps the vertices to whole steps of a grid. Its encode
 * then goes block by block: encode_shape_block writes the points as differences, and add_block
 * notes the block's place, bounds and sizes. The pieces collect in body_, and the header, which
 * holds places of pieces before it, is appended last, with its own place at the front of the item.
 * order_by_place stands apart and sorts records along a Hilbert curve.
 */
#include "sample_data/locator/format/shapes.h"

#include "sample_data/locator/format/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

namespace Sample_data::Locator {

namespace {

// A Grid_point holds x and y, or z and m, in steps of the resolution from the origin.
struct Grid_point {
    std::int32_t x = 0;
    std::int32_t y = 0;

    bool operator==(const Grid_point&) const = default;
};
using Grid_shape = std::vector<std::vector<Grid_point>>;

template <class Number>
struct Box {
    // An empty box has its minima above its maxima, so the first point added replaces both. The
    // later members are initialized from the earlier ones, so their order matters.
    Number x_min = std::numeric_limits<Number>::max(), x_max = -x_min;
    Number y_min = x_min, y_max = x_max;

    bool is_empty() const { return x_min > x_max; }

    template <class Paths>
    void add(const Paths& shape) {
        for (const auto& path : shape) {
            for (const auto& point : path) {
                x_min = std::min(x_min, point.x), x_max = std::max(x_max, point.x);
                y_min = std::min(y_min, point.y), y_max = std::max(y_max, point.y);
            }
        }
    }
};

// Half the range of 32 bits keeps the width of all shapes together within them.
std::int32_t to_steps(double length, double resolution) {
    const double steps = std::round(length / resolution);
    // The negated test also catches NaN and infinity, as a resolution of 0 would give, before the
    // cast.
    if (!(std::abs(steps) < 1 << 30))
        throw std::length_error("The shapes lie too far apart for their resolution.");
    return std::int32_t(steps);
}

template <class Snap>
std::vector<Grid_shape> snap_shapes(std::span<const Shape* const> shapes, Snap snap) {
    std::vector<Grid_shape> snapped;
    for (const Shape* shape : shapes) {
        // Empty paths are dropped, so each part has a first point, on which encode_shape_block
        // relies. A shape without points stays in the list with no parts, which marks it as null
        // and keeps the indexes equal to those of the input.
        Grid_shape& parts = snapped.emplace_back();
        for (const Path& path : *shape)
            if (!path.empty())
                std::ranges::transform(path, std::back_inserter(parts.emplace_back()), snap);
    }
    return snapped;
}

std::size_t count_points(const Grid_shape& shape) {
    return std::accumulate(shape.begin(), shape.end(), std::size_t(0),
                           [](std::size_t sum, const auto& part) { return sum + part.size(); });
}

// Block_numbers are the three sequences of a block of shapes.
struct Block_numbers {
    std::vector<std::uint64_t> coordinates, part_counts, part_sizes;
    std::vector<bool> begins_at_start; // by shape
};

Block_numbers numbers_of(std::span<const Grid_shape> shapes, Grid_point start,
                         const Encoding& encoding) {
    // Differences alternate between x and y, and negative ones wrap to 32 bits. From the start
    // (10, 10) the points (10, 10) and (12, 9) give 0, 0, 2, -1, or just 2, -1 if the first point
    // is implied. The next shape counts from (12, 9), or from (10, 10) again with a fixed start.
    Block_numbers numbers;
    for (const Grid_shape& shape : shapes) {
        bool is_implied = encoding.repeat_first_point && !shape.empty() && shape[0][0] == start;
        // Empty shapes get an entry too, since encode_shape_block looks it up by the shape's
        // index.
        numbers.begins_at_start.push_back(is_implied);
        if (shape.empty())
            continue;
        numbers.part_counts.push_back(shape.size());
        Grid_point previous = start;
        for (const auto& part : shape) {
            numbers.part_sizes.push_back(part.size());
            for (const Grid_point point : part) {
                // The exchange clears the flag, so no point but a shape's first can be left out.
                if (!std::exchange(is_implied, false)) {
                    numbers.coordinates.push_back(std::uint32_t(point.x - previous.x));
                    numbers.coordinates.push_back(std::uint32_t(point.y - previous.y));
                }
                previous = point;
            }
        }
        if (!encoding.fixed_start)
            start = previous;
    }
    return numbers;
}

std::string encode_shape_block(std::span<const Grid_shape> shapes, const Encoding& encoding) {
    Bits bits;
    const auto first = std::ranges::find_if_not(shapes, &Grid_shape::empty);
    const bool has_nulls = std::ranges::any_of(shapes, &Grid_shape::empty);
    bits.add(has_nulls);
    if (has_nulls)
        bits.add(first == shapes.end());
    // With nothing but nulls there is no point to start from, so the block ends after one bit for
    // each shape.
    if (first == shapes.end()) {
        for (std::size_t count = shapes.size(); count > 0; --count)
            bits.add(true);
        return bits.bytes();
    }

    const Grid_point start = first->front().front();
    const bool single_parts =
        std::ranges::all_of(shapes, [](const Grid_shape& shape) { return shape.size() <= 1; });
    bits.add(encoding.repeat_first_point);
    bits.add(encoding.fixed_start);
    bits.add(single_parts);
    bits.add_i32(start.x);
    bits.add_i32(start.y);
    for (int reserved = single_parts ? 2 : 4; reserved > 0; --reserved)
        bits.add_groups(0);

    // The coordinates are differences already, so they count from zero.
    const Block_numbers numbers = numbers_of(shapes, start, encoding);
    Sequence coordinates(numbers.coordinates, {.version = 1, .base = 0}, encoding);
    Sequence part_counts(numbers.part_counts, {.version = 1}, encoding);
    Sequence part_sizes(numbers.part_sizes, {.version = 1}, encoding);
    // The heads come before the first value, and the loop below must write the numbers in the
    // order in which numbers_of gathered them.
    coordinates.write_head(bits);
    if (!single_parts)
        part_counts.write_head(bits);
    part_sizes.write_head(bits);

    for (std::size_t index = 0; index < shapes.size(); ++index) {
        const Grid_shape& shape = shapes[index];
        if (has_nulls)
            bits.add(shape.empty());
        if (shape.empty())
            continue;
        if (!single_parts)
            part_counts.write_next(bits);
        for (std::size_t count = shape.size(); count > 0; --count)
            part_sizes.write_next(bits);
        const bool is_implied = numbers.begins_at_start[index];
        if (encoding.repeat_first_point)
            bits.add(is_implied);
        // An implied point leaves out its x and its y: three points then have 2 * (3 - 1) = 4
        // numbers.
        for (std::size_t count = 2 * (count_points(shape) - is_implied); count > 0; --count)
            coordinates.write_next(bits);
    }
    return bits.bytes();
}

// Lays out a grid of about one cell a block, which lists the blocks that touch each cell.
Words lay_out_grid(std::span<const Box<std::int32_t>> blocks, Grid_point size) {
    const auto side = std::max(1, int(std::sqrt(double(blocks.size()))));
    // The added 1 keeps the largest coordinate within the last cell. Ten blocks give a side of 3,
    // a size of 100 then gives cells of 34, and 100 / 34 is column 2.
    const Grid_point cell{size.x / side + 1, size.y / side + 1};
    std::vector<Words> lists(std::size_t(side * side));
    for (std::uint32_t block = 0; block < blocks.size(); ++block) {
        const Box<std::int32_t>& box = blocks[block];
        if (box.is_empty())
            continue;
        // The boxes must already be shifted to begin at 0, or these indexes could be negative. A
        // box that spans several cells is listed in each of them.
        for (int row = box.y_min / cell.y; row <= box.y_max / cell.y; ++row)
            for (int column = box.x_min / cell.x; column <= box.x_max / cell.x; ++column)
                lists[std::size_t(row * side + column)].push_back(block);
    }

    Words words;
    for (const int word : {side, side, cell.x, cell.y, 0})
        words.push_back(std::uint32_t(word));
    const std::size_t first_cell = words.size();
    words.resize(first_cell + lists.size());
    for (std::size_t index = 0; index < lists.size(); ++index) {
        // A cell's word holds the place of its list, which is a count and then the block numbers.
        // With nine cells the first list is at 5 + 9 = 14.
        words[first_cell + index] = std::uint32_t(words.size());
        words.push_back(std::uint32_t(lists[index].size()));
        words.insert(words.end(), lists[index].begin(), lists[index].end());
    }
    return words;
}

// A Shape_encoder lays out the blocks, their table, their bounds and the grid, and then the header.
class Shape_encoder {
public:
    // The format and the encoding are kept by reference, so both must outlive the encoder.
    Shape_encoder(std::span<const Shape* const> shapes, const Geometry_format& format,
                  const Encoding& encoding)
        : format_(format), encoding_(encoding) {
        Box<double> world;
        for (const Shape* shape : shapes)
            world.add(*shape);
        // An origin in the middle of the extent keeps the number of steps to either side small,
        // which to_steps limits.
        if (!world.is_empty())
            origin_ = {std::round((world.x_min + world.x_max) / 2),
                       std::round((world.y_min + world.y_max) / 2)};
        shapes_ = snap_shapes(shapes, [&](const Vertex& vertex) {
            return Grid_point{to_steps(vertex.x - origin_.x, format.resolution),
                              to_steps(vertex.y - origin_.y, format.resolution)};
        });
        if (has_zm()) {
            measures_ = snap_shapes(shapes, [&](const Vertex& vertex) {
                return Grid_point{to_steps(vertex.z, format.zm_resolution),
                                  to_steps(vertex.m, format.zm_resolution)};
            });
        }

        Box<std::int32_t> all;
        for (const Grid_shape& shape : shapes_)
            all.add(shape);
        if (!all.is_empty()) {
            // Added to a coordinate, the shift moves the least one to 0, where the grid begins.
            shift_ = {-all.x_min, -all.y_min};
            size_ = {all.x_max - all.x_min, all.y_max - all.y_min};
        }
    }

    // An encoder can do this once, as the calls below add to body_, table_ and bounds_.
    std::string encode(std::size_t field) {
        for (std::size_t first = 0; first < shapes_.size(); first += encoding_.shapes_per_block)
            add_block(first,
                      std::min<std::size_t>(encoding_.shapes_per_block, shapes_.size() - first));

        Bits header;
        header.add_u32(0x10000);
        header.add_u32((format_.kind == Geometry_format::Kind::areas) | format_.has_z << 1 |
                       format_.has_m << 2);
        header.add_u64(0);
        // The blocks are in body_ by now. The table, the bounds and the grid follow them in the
        // order of these calls, and the header keeps the place of each.
        header.add_u32(append(table_.bytes()));
        header.add_u32(append(encode_bounds()));
        header.add_u32(append(encode_storage(lay_out_grid(bounds_, size_), encoding_)));
        header.add_u32(field);
        add_utf16(header, format_.spatial_reference);
        header.add_bytes(std::string(5 * 8 + 4, '\0'));
        add_sizes(header);
        add_grid(header);
        header.add_u32(bounds_.size());

        Bits item;
        item.add_u32(append(header.bytes()));
        return item.bytes() + body_;
    }

private:
    bool has_zm() const { return format_.has_z || format_.has_m; }

    // Returns the place in the item, which begins with the place of the header.
    std::size_t append(std::string_view bytes) {
        body_ += bytes;
        // The 4 is for the place of the header, which encode puts in front of body_, so the first
        // block is at 4.
        return 4 + body_.size() - bytes.size();
    }

    void add_block(std::size_t first, std::size_t count) {
        const auto shapes = std::span(shapes_).subspan(first, count);
        // An entry of the table holds the number after the block's last shape, the place of the
        // block and, if there are z or m, the place of their block. 40 shapes in blocks of 32 give
        // entries that begin with 32 and 40.
        table_.add_u32(first + count);
        table_.add_u32(append(encode_shape_block(shapes, encoding_)));
        if (has_zm())
            table_.add_u32(
                append(encode_shape_block(std::span(measures_).subspan(first, count), encoding_)));

        Box<std::int32_t> box;
        std::size_t decoded_size = 0;
        for (const Grid_shape& shape : shapes) {
            box.add(shape);
            // A shape with one part of 5 points counts as 48 + 4 + 40 = 92.
            decoded_size += 48 + 4 * shape.size() + 8 * count_points(shape);
            most_parts_ = std::max(most_parts_, shape.size());
            most_points_ = std::max(most_points_, count_points(shape));
        }
        largest_block_ = std::max(largest_block_, decoded_size);
        // An empty box is not shifted: adding to its extreme limits could overflow, and it must
        // still test as empty in lay_out_grid and encode_bounds.
        if (!box.is_empty())
            box = {box.x_min + shift_.x, box.x_max + shift_.x, box.y_min + shift_.y,
                   box.y_max + shift_.y};
        bounds_.push_back(box);
    }

    // The maxima of stored bounds lie one above the largest coordinate.
    std::string encode_bounds() const {
        Bits bits;
        for (const Box<std::int32_t>& box : bounds_)
            for (const std::int32_t bound : {box.x_min, box.x_max + 1, box.y_min, box.y_max + 1})
                bits.add_i32(box.is_empty() ? 0 : bound);
        return bits.bytes();
    }

    void add_sizes(Bits& header) const {
        const std::size_t per_block =
            std::min<std::size_t>(encoding_.shapes_per_block, shapes_.size());
        // The first block has per_block shapes and counts at least 48 for each, so the subtraction
        // cannot go below 0.
        for (const std::size_t size : {per_block, largest_block_ - 12 * per_block, shapes_.size(),
                                       most_parts_, most_points_})
            header.add_u32(size);
    }

    void add_grid(Bits& header) const {
        for (const double number : {format_.resolution, origin_.x, origin_.y})
            header.add_f64(number);
        // The zeros stand for the origins of z and m, which the constructor snaps without
        // subtracting anything.
        if (has_zm())
            for (const double number : {format_.zm_resolution, 0.0, format_.zm_resolution, 0.0})
                header.add_f64(number);
        for (const std::int32_t number : {shift_.x, shift_.y, size_.x, size_.y})
            header.add_i32(number);
    }

    const Geometry_format& format_;
    const Encoding& encoding_;
    Vertex origin_;
    Grid_point shift_, size_;
    std::vector<Grid_shape> shapes_, measures_;

    std::string body_;
    Bits table_;
    std::vector<Box<std::int32_t>> bounds_; // shifted
    std::size_t most_parts_ = 0, most_points_ = 0, largest_block_ = 0;
};

// Returns the distance along a Hilbert curve through a square of 2^16 cells a side.
std::uint32_t hilbert_distance(std::uint32_t x, std::uint32_t y) {
    std::uint32_t distance = 0;
    for (std::uint32_t half = 1 << 15; half > 0; half /= 2) {
        const bool right = x & half, up = y & half;
        // The quadrants rank 0 at lower left, 1 at upper left, 2 at upper right and 3 at lower
        // right, and each holds half * half cells. The cell (0, 32768) is the first of the second
        // quadrant: it gains 2^30 here and nothing in later rounds.
        distance += half * half * (3 * right ^ up);
        // The curve is turned in the lower quadrants, so their coordinates are swapped, and on the
        // right mirrored too. Whole words can be complemented because later rounds look at bits
        // below `half` alone.
        if (!up) {
            if (right)
                x = ~x, y = ~y;
            std::swap(x, y);
        }
    }
    return distance;
}

} // namespace

Words order_by_place(std::span<const Record> records) {
    Box<double> world;
    for (const Record& record : records)
        world.add(record.shape);
    const auto cell_of = [](double value, double low, double high) {
        // If all centres share one coordinate and the world has no width, this is 0 / 0, and the
        // NaN fails both tests and gives cell 0. A value a quarter of the way along gives 0.25 *
        // 65535, cut to 16383.
        const double share = (value - low) / (high - low);
        return share > 0 && share <= 1 ? std::uint32_t(share * 0xFFFF) : 0;
    };

    Words distances;
    for (const Record& record : records) {
        // The limits of an empty box add up to 0, so a shape without points is placed as if its
        // centre were at 0.
        Box<double> box;
        box.add(record.shape);
        distances.push_back(
            hilbert_distance(cell_of((box.x_min + box.x_max) / 2, world.x_min, world.x_max),
                             cell_of((box.y_min + box.y_max) / 2, world.y_min, world.y_max)));
    }
    Words order(records.size());
    std::iota(order.begin(), order.end(), 0);
    // Being stable, the sort keeps records of equal distance in their given order.
    std::ranges::stable_sort(order, {}, [&](std::uint32_t record) { return distances[record]; });
    return order;
}

std::string encode_shapes(std::span<const Shape* const> shapes, const Geometry_format& format,
                          std::size_t field, const Encoding& encoding) {
    // A step of 0 would keep the loop in Shape_encoder::encode from ever advancing.
    if (encoding.shapes_per_block == 0)
        throw std::invalid_argument("A block of shapes cannot be empty.");
    return Shape_encoder(shapes, format, encoding).encode(field);
}

} // namespace Sample_data::Locator
