#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/geometry/model/point_2d.h"

#include <cstdint>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

// This is a vertex as a sequence keeps it.
struct Sequence_vertex {
    // In map units from the list's origin. Floats would move the far ends of a long line by whole
    // pixels at the scale of a street.
    Geometry::Point_2D position;

    float offset_x, offset_y; // pixels from there, y upwards
    float s, t;               // in the atlas
    Cim_rasterizer::Color_RGBA color;
    std::uint32_t id; // the low 24 bits are picked, and the rest is the opacity step
};

// This is a vertex as the programs read it.
//
// In a world that wraps, `x` is that of the copy nearest to the world origin, and the top byte of
// `id` holds 32 plus the number of worlds from there back to the true place. So floats are as
// exact on the far side of the antimeridian as on the near one.
//
// That byte also holds 64 times the opacity step: of a line's tile, 1 shows only what is at least
// half opaque, and 2 only what is wholly so.
struct GPU_vertex {
    float x, y; // from the buffer's world origin
    float offset_x, offset_y;
    float s, t;
    std::uint32_t color;
    std::uint32_t id;
};

// Pixels from a ring inwards to where an area with a soft edge is whole.
inline constexpr double soft_edge_inset = 0.5;

// A vertex list holds triangles: three vertices each, or if it is indexed three indices each.
class Sequence_vertex_list {
public:
    static constexpr int vertex_size_in_bytes = sizeof(GPU_vertex);

    Sequence_vertex_list(Geometry::Point_2D origin, std::size_t capacity, bool indexed);

    bool is_indexed() const { return indexed_; }
    Geometry::Point_2D origin() const { return origin_; }
    std::span<const Sequence_vertex> vertices() const { return vertices_; }
    std::span<const std::uint32_t> indices() const { return indices_; }
    bool is_empty() const { return vertices_.empty(); }

    // Each adds the next corner of a triangle, and returns the number by which to use it again.
    std::uint32_t append_unique_vertex(const Sequence_vertex& vertex);
    std::uint32_t append_shared_vertex(std::uint32_t number);

    void set_origin(Geometry::Point_2D origin) { origin_ = origin; }
    void set_alpha(std::uint8_t alpha);

    // These change the offsets. The angle is in degrees clockwise; a ratio must be positive to
    // count.
    void move_offsets(Geometry::Point_2D by);
    void rotate_delta(double angle, Geometry::Point_2D centre);
    void scale_by_ratio(double ratio, Geometry::Point_2D centre);

    // Of these of its vertices. `world_width` is not positive for a world that does not wrap.
    void append_world_origin_relative_vertices(std::vector<GPU_vertex>& out,
                                               std::span<const Sequence_vertex> vertices,
                                               Geometry::Point_2D world_origin,
                                               double world_width) const;

private:
    template <class Change>
    void change_offsets_(Change change);

    bool indexed_;
    Geometry::Point_2D origin_;
    std::vector<Sequence_vertex> vertices_;
    std::vector<std::uint32_t> indices_;
};

// This function object turns points clockwise about a centre. Quarter turns are exact.
class Clockwise_turn {
public:
    Clockwise_turn(double degrees, Geometry::Point_2D centre);

    Geometry::Point_2D operator()(Geometry::Point_2D point) const {
        const Geometry::Point_2D d = point - centre_;
        return centre_ + Geometry::Point_2D{d.x * cos_ + d.y * sin_, d.y * cos_ - d.x * sin_};
    }

private:
    Geometry::Point_2D centre_;
    double cos_;
    double sin_;
};

} // namespace Vorl_runtimecore::Map_renderer
