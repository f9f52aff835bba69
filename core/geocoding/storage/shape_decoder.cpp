/*
 * Decodes the shapes of a block as chains of coordinate differences. The constructor reads the
 * block's flags, start point and sequences once; each call of process then reads an optional null
 * flag, the part sizes and the points. Shapes must be taken in order, because each begins where
 * the last one ended in the stream and, unless the start is fixed, steps on from its last point.
 * The bit position and the count of decoded elements carry over from call to call.
 */
#include "core/geocoding/storage/shape_decoder.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

Shape_bounds Shape_multipart::bounds() const {
    // The box starts inside out, so the first point sets all four sides. A single point (5, 7)
    // gives x from 5 to 6 and y from 7 to 8. In 64 bits, adding one to the largest 32-bit
    // coordinate can't overflow.
    Shape_bounds box{INT64_MAX, INT64_MIN, INT64_MAX, INT64_MIN};
    for (const Shape_point& point : points) {
        const std::int64_t x = point.x, y = point.y;
        box = {std::min(box.xmin, x), std::max(box.xmax, x + 1), std::min(box.ymin, y),
               std::max(box.ymax, y + 1)};
    }
    return box;
}

Shape_line_decompressor_dispatcher::Shape_line_decompressor_dispatcher(Bit_stream& stream,
                                                                       std::int64_t position,
                                                                       std::uint32_t max_parts,
                                                                       std::uint32_t max_points)
    : max_parts_(max_parts), max_points_(max_points) {
    stream.set_position(position);
    has_null_flags_ = stream.read_bit();
    // The second bit is there only after a set first one. When both are set, coordinates_ stays
    // empty, which is how process knows that each shape is null.
    if (has_null_flags_ && stream.read_bit())
        return;
    has_repeat_flags_ = stream.read_bit();
    has_fixed_start_ = stream.read_bit();
    const bool is_single_part = stream.read_bit();
    start_.x = static_cast<std::int32_t>(stream.read_uint32());
    start_.y = static_cast<std::int32_t>(stream.read_uint32());
    // These numbers are not used, but they must be read to reach the sequences behind them.
    for (int reserved = is_single_part ? 2 : 4; reserved > 0; --reserved)
        stream.read_group_number(5);

    coordinates_.emplace(stream, Compressor_version::v1);
    if (!is_single_part)
        part_counts_.emplace(stream, Compressor_version::v1);
    part_sizes_.emplace(stream, Compressor_version::v1);
    bit_position_ = stream.get_bit_position();
}

void Shape_line_decompressor_dispatcher::process(Bit_stream& stream, Shape_multipart& shape) {
    shape.part_sizes.clear();
    shape.points.clear();
    if (!coordinates_)
        return;
    stream.set_bit_position(bit_position_);
    // A null shape takes just its flag bit. Otherwise the part sizes, read while the arguments are
    // evaluated, come off the stream before the points.
    if (!has_null_flags_ || !stream.read_bit())
        read_points_(stream, read_part_sizes_(stream, shape), shape);
    bit_position_ = stream.get_bit_position();
}

// Returns the number of points.
std::uint64_t Shape_line_decompressor_dispatcher::read_part_sizes_(Bit_stream& stream,
                                                                   Shape_multipart& shape) {
    const std::uint32_t part_count = part_counts_ ? part_counts_->process(stream).value : 1;
    if (part_counts_ && part_count > max_parts_)
        throw_unsupported_format("A shape in the locator's data has too many parts");
    // The running total of the block is tested, not this shape alone, and before the resize takes
    // memory.
    stream.require_plausible(decoded_count_ += part_count);

    std::uint64_t point_count = 0;
    shape.part_sizes.resize(part_count);
    for (std::uint32_t& size : shape.part_sizes) {
        size = part_sizes_->process(stream).value;
        // The sum needs 64 bits: two sizes of 0x80000000 would wrap to 0 in 32 bits and pass the
        // limit.
        point_count += size;
    }
    if (point_count > max_points_)
        throw_unsupported_format("A shape in the locator's data has too many points");
    stream.require_plausible(decoded_count_ += point_count);
    return point_count;
}

void Shape_line_decompressor_dispatcher::read_points_(Bit_stream& stream, std::uint64_t count,
                                                      Shape_multipart& shape) {
    // Even a shape without points has a first one in the stream.
    Shape_point point =
        has_repeat_flags_ && stream.read_bit() ? start_ : step_from_(stream, start_);
    // Puts the first point in place. With a count of zero nothing is stored, yet the point can
    // still become the next start.
    shape.points.resize(count, point);
    for (std::size_t i = 1; i < count; ++i)
        shape.points[i] = point = step_from_(stream, point);
    if (!has_fixed_start_)
        start_ = point;
}

Shape_point Shape_line_decompressor_dispatcher::step_from_(Bit_stream& stream, Shape_point from) {
    // Two statements fix the order, x before y. The unsigned sum wraps, which is how steps go
    // backwards: 10 plus 0xFFFFFFFF is 9.
    const std::uint32_t dx = coordinates_->process(stream).value;
    const std::uint32_t dy = coordinates_->process(stream).value;
    return {static_cast<std::int32_t>(static_cast<std::uint32_t>(from.x) + dx),
            static_cast<std::int32_t>(static_cast<std::uint32_t>(from.y) + dy)};
}

} // namespace Vorl_runtimecore::Geocoding
