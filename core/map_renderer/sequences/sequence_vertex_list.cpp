/*
 * Collects the vertices of a sequence and writes them out in the form the GPU reads. Triangles
 * share corners through indices if the list is indexed, and through copies of the vertex if not,
 * so callers append in the same way for both. Positions stay relative to the list's origin until
 * `append_world_origin_relative_vertices` moves them to the world origin and packs whole worlds
 * into the id.
 */
#include "core/map_renderer/sequences/sequence_vertex_list.h"

#include "core/raster/matrix.h"

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Point_2D;

Clockwise_turn::Clockwise_turn(double degrees, Point_2D centre) : centre_(centre) {
    const Raster::Matrix turn = Raster::Matrix::rotation(degrees);
    cos_ = turn.xx;
    sin_ = turn.yx;
}

Sequence_vertex_list::Sequence_vertex_list(Point_2D origin, std::size_t capacity, bool indexed)
    : indexed_(indexed), origin_(origin) {
    // The capacity counts unique vertices, at 4 for every 6 corners as in a quad: 4 give 4
    // vertices and 6 indices, or 6 vertices without indices.
    vertices_.reserve(indexed ? capacity : capacity * 3 / 2);
    indices_.reserve(indexed ? capacity * 3 / 2 : 0);
}

std::uint32_t Sequence_vertex_list::append_unique_vertex(const Sequence_vertex& vertex) {
    const auto number = std::uint32_t(vertices_.size());
    vertices_.push_back(vertex);
    if (indexed_)
        indices_.push_back(number);
    return number;
}

std::uint32_t Sequence_vertex_list::append_shared_vertex(std::uint32_t number) {
    // `at` throws on an unknown number before the list is changed. The number returned is that of
    // the original, so it can be shared again.
    const Sequence_vertex vertex = vertices_.at(number);
    if (indexed_)
        indices_.push_back(number);
    else
        vertices_.push_back(vertex);
    return number;
}

// Alpha can change alone because the vertex stage multiplies it into the colour later.
void Sequence_vertex_list::set_alpha(std::uint8_t alpha) {
    for (Sequence_vertex& vertex : vertices_)
        vertex.color.alpha = alpha;
}

template <class Change>
void Sequence_vertex_list::change_offsets_(Change change) {
    for (Sequence_vertex& vertex : vertices_) {
        const Point_2D offset = change(Point_2D{vertex.offset_x, vertex.offset_y});
        vertex.offset_x = float(offset.x);
        vertex.offset_y = float(offset.y);
    }
}

void Sequence_vertex_list::move_offsets(Point_2D by) {
    change_offsets_([=](Point_2D offset) { return offset + by; });
}

void Sequence_vertex_list::rotate_delta(double angle, Point_2D centre) {
    change_offsets_(Clockwise_turn(angle, centre));
}

void Sequence_vertex_list::scale_by_ratio(double ratio, Point_2D centre) {
    // A ratio of 0 would collapse all offsets into the centre for good, so it is ignored, as are
    // negative ones and NaN.
    if (ratio > 0)
        change_offsets_([=](Point_2D offset) { return (offset - centre) * ratio + centre; });
}

void Sequence_vertex_list::append_world_origin_relative_vertices(
    std::vector<GPU_vertex>& out, std::span<const Sequence_vertex> vertices, Point_2D world_origin,
    double world_width) const {
    const Point_2D shift = origin_ - world_origin;
    for (const Sequence_vertex& vertex : vertices) {
        Point_2D place = vertex.position + shift;
        int worlds = 0;
        if (world_width > 0 && std::abs(place.x) > world_width / 2) {
            // With a width of 100, a place at 260 becomes -40 and 3 worlds, which the vertex stage
            // adds back. Small numbers keep their precision as floats. The limit of 31 keeps `32 +
            // worlds` between 1 and 63, which fits 6 bits.
            worlds = int(std::clamp(std::round(place.x / world_width), -31.0, 31.0));
            place.x -= worlds * world_width;
        }
        // The top byte holds the opacity step in its upper 2 bits and the worlds in the lower 6:
        // step 1 with 3 worlds gives 64 + 35 = 99, which the vertex stage takes apart again. Only
        // the low 2 bits of the id's own top byte survive.
        out.push_back(
            {float(place.x), float(place.y), vertex.offset_x, vertex.offset_y, vertex.s, vertex.t,
             vertex.color.word(),
             (vertex.id & 0xFFFFFF) | (vertex.id >> 24) << 30 | std::uint32_t(32 + worlds) << 24});
    }
}

} // namespace Vorl_runtimecore::Map_renderer
