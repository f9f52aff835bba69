#pragma once

#include "core/geocoding/storage/number_codec.h"

namespace Vorl_runtimecore::Geocoding {

// This is a vertex in grid units; in a block's second stream, it holds z and m.
struct Shape_point {
    std::int32_t x;
    std::int32_t y;
};

// This is a box in grid units that includes its edges.
struct Shape_bounds {
    bool meets(const Shape_bounds& other) const {
        return xmax >= other.xmin && xmin <= other.xmax && ymax >= other.ymin && ymin <= other.ymax;
    }

    std::int64_t xmin;
    std::int64_t xmax;
    std::int64_t ymin;
    std::int64_t ymax;
};

// This is one decoded shape. A null shape has neither parts nor points.
struct Shape_multipart {
    // Needs a point. The maxima lie one above the largest coordinates.
    Shape_bounds bounds() const;

    std::vector<std::uint32_t> part_sizes;
    std::vector<Shape_point> points;
};

// A Shape_line_decompressor_dispatcher decodes the shapes of one block in their order. It keeps its
// own place, so others may move the stream between two shapes.
class Shape_line_decompressor_dispatcher {
public:
    // Reads the rules of the block at byte `position`. A shape with more parts or points than
    // allowed throws Unsupported_file_format_exception.
    Shape_line_decompressor_dispatcher(Bit_stream& stream, std::int64_t position,
                                       std::uint32_t max_parts, std::uint32_t max_points);

    // After an exception, the decoder is of no more use.
    void process(Bit_stream& stream, Shape_multipart& shape);

private:
    using Sequence = std::optional<Numlen_decompressor<std::uint32_t>>;

    std::uint64_t read_part_sizes_(Bit_stream& stream, Shape_multipart& shape);
    void read_points_(Bit_stream& stream, std::uint64_t count, Shape_multipart& shape);
    Shape_point step_from_(Bit_stream& stream, Shape_point from);

    std::uint32_t max_parts_;
    std::uint32_t max_points_;
    bool has_null_flags_ = false;
    bool has_repeat_flags_ = false;
    bool has_fixed_start_ = false;
    Shape_point start_{};
    Sequence coordinates_; // none when all shapes are null
    Sequence part_counts_; // none when each shape has one part
    Sequence part_sizes_;
    std::uint64_t bit_position_ = 0;
    std::uint64_t decoded_count_ = 0; // of parts and points, over the whole block
};

} // namespace Vorl_runtimecore::Geocoding
