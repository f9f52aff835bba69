/*
 * Cuts a polygon into triangles and appends them as vertices moved into the home copy of the
 * world. `add_fill` straightens the curves, tessellates, works out the insets for a soft edge, and
 * then cuts those triangles at the seams that span several copies. `leave_room_for_soft_edge` has
 * to come before it, as the flag is read while the vertices are made.
 */
#include "core/map_renderer/sequences/area_sequence.h"

#include "core/common/exception.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/multi_path.h"
#include "core/hal/tessellator.h"
#include "core/map_renderer/sequences/point_sequence.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// With the pixels by which the point moves in to leave room for the soft edge.
struct Corner {
    Geometry::Point_2D point;
    Geometry::Point_2D inset;
};
using Convex_ring = std::vector<Corner>;

// The part of the ring east of `x` for a `side` of 1, west of it for -1.
Convex_ring cut_at_seam(const Convex_ring& ring, double x, double side) {
    // The corners stay in order, so the result is convex again. A corner on the seam is kept by
    // the first test and passed over by the strict second one, so it is not doubled. On a side
    // from x 10 to 30, a cut at 15 gives a share of 0.25, for point and inset alike.
    Convex_ring kept;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        Corner a = ring[i];
        Corner b = ring[(i + 1) % ring.size()];
        if ((a.point.x - x) * side >= 0)
            kept.push_back(a);
        if (b.point.x < a.point.x) // so that neighbouring triangles find the same point
            std::swap(a, b);
        if (a.point.x < x && x < b.point.x) {
            const double share = (x - a.point.x) / (b.point.x - a.point.x);
            kept.push_back({{x, a.point.y + share * (b.point.y - a.point.y)},
                            a.inset + (b.inset - a.inset) * share});
        }
    }
    return kept;
}

// The pixels by which each point of a ring moves so that its sides lie `soft_edge_inset` farther
// in.
void append_insets(std::vector<Geometry::Point_2D>& insets,
                   std::span<const Geometry::Point_2D> ring, double to_the_right) {
    constexpr double longest = 4;
    const std::size_t count = ring.size();
    // A step of `count - 1` walks backwards, modulo the count.
    const auto direction_after = [&](std::size_t index, std::size_t step) {
        for (std::size_t i = 1; i < count; ++i) // past equal points
            if (const auto way = ring[(index + i * step) % count] - ring[index];
                way.sqr_length() > 0)
                return way.get_unit_vector();
        return Geometry::Point_2D{};
    };
    for (std::size_t i = 0; i < count; ++i) {
        const Geometry::Point_2D out = direction_after(i, 1);
        const Geometry::Point_2D in = direction_after(i, count - 1) * -1;
        // The sum of the two unit normals, divided by 1 plus the cosine of the turn, reaches
        // equally far in from both sides. Where a side going up turns right, the sum is (1, -1)
        // and the divisor 1. At a sharp spike the divisor nears 0, hence its lower bound and the
        // limit `longest`.
        const Geometry::Point_2D sum{in.y + out.y, -in.x - out.x}; // of the normals to the right
        const double scale = soft_edge_inset / std::max(1 + in.dot_product(out), 1e-6);
        const double length = sum.length() * scale;
        insets.push_back(sum * (to_the_right * scale * std::min(longest / length, 1.0)));
        // There is no direction to move in if all points are equal or the ring turns straight
        // back. The point still needs its entry, or the later ones would shift.
        if (!(length > 0))
            insets.back() = {};
    }
}

} // namespace

bool lies_left_of_rings(const Geometry::Multi_path& paths) {
    // The sign is that of all paths together. Holes that run against their outer ring have the
    // area on the same side as it does, so one answer serves them all.
    return paths.calculate_area_2D() < 0;
}

void Area_sequence::leave_room_for_soft_edge() {
    has_soft_edge_ = true;
    // This also makes `nearest_optimizable` false.
    set_orientation(HAL::Orientation_mode::map_aligned, 0);
}

Area_sequence::Area_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting,
                             Color_RGBA color)
    : Sequence(std::move(atlas), setting, color, 4) {
    orientation_mode_ = HAL::Orientation_mode::screen_aligned;
}

bool Area_sequence::nearest_optimizable() const {
    return orientation_mode_ == HAL::Orientation_mode::screen_aligned &&
           is_quarter_turn(orientation());
}

void Area_sequence::add_fill(const Geometry::Geometry& geometry, const Texture_glyph& glyph,
                             Color_RGBA color, double scale_x, double scale_y) {
    const auto kind = geometry.get_geometry_type();
    if (!Geometry::Geometry::is_multi_path(kind) && kind != Geometry::Geometry::GEOMETRY_ENVELOPE)
        throw Common::Invalid_argument_exception("Invalid geometry type for area sequence",
                                                 Common::Library::map_renderer);
    const Geometry::Envelope_2D box = geometry.get_envelope_2D();
    const Geometry::Straightened straight(
        geometry, Geometry::Straightened::practical_deviation(
                      geometry, (box.get_width() + box.get_height()) * 1e-5));
    const auto& paths = static_cast<const Geometry::Multi_path&>(straight.get());

    HAL::Tessellator tessellator;
    if (tessellator.tesselate(paths) != 0)
        throw Common::Internal_error_exception("Area sequence tesselation failed",
                                               Common::Library::map_renderer);

    // Zero, subnormal, infinite and NaN scales count as 1; a negative one passes.
    const auto usable = [](double scale) { return std::isnormal(scale) ? scale : 1; };
    tile_size_ = {glyph.nominal_size.x * usable(scale_x), glyph.nominal_size.y * usable(scale_y)};
    std::vector<Point_2D> insets; // of the first vertices
    // The insets are looked up by vertex number below, so their order has to be that of the
    // tessellator's vertices. Vertices past the end of the list get no inset.
    for (std::int64_t path = 0; has_soft_edge_ && path < paths.get_path_count(); ++path)
        if (paths.get_path_size(path) > 2)
            append_insets(insets, paths.get_path_points(path), lies_left_of_rings(paths) ? -1 : 1);
    tints_once_ = has_soft_edge_;

    const double width = world_width();
    // With a width of 360, x 190 in world 1 becomes -170. World 0 subtracts a plain 0, as 0 times
    // an infinite width would be NaN.
    const auto append = [&](Point_2D point, int world, Point_2D inset = {}) {
        const Point_2D home{point.x - (world == 0 ? 0 : world * width), point.y};
        return append_unique_vertex(home - vertex_list().origin(), inset, 0, 0, color);
    };

    // A vertex is shared by the whole triangles that lie in the same copy of the world.
    struct Appended {
        int world;
        std::uint32_t number;
    };
    const auto points = tessellator.vertices();
    std::vector<std::optional<Appended>> appended(points.size());
    for (const HAL::Tessellator::Triangle& triangle : tessellator.triangles()) {
        const auto corner_at = [&](std::uint32_t corner) {
            return Corner{points[corner], corner < insets.size() ? insets[corner] : zero_zero};
        };
        const Point_2D a = points[triangle[0]], b = points[triangle[1]], c = points[triangle[2]];
        const auto [first, last] =
            world_copies_between(std::min({a.x, b.x, c.x}), std::max({a.x, b.x, c.x}), width);
        if (first == last) {
            // A vertex remembers only the last copy of the world it was appended for; a triangle
            // in another copy appends it anew and takes over the entry.
            for (const std::uint32_t corner : triangle)
                if (auto& known = appended[corner]; known && known->world == first)
                    append_shared_vertex(known->number);
                else
                    known = {first, append(points[corner], first, corner_at(corner).inset)};
            continue;
        }
        // With a width of 360, a triangle from x 170 to 200 is cut at 180, and its eastern part
        // lands at -180 to -160.
        for (int world = first; world <= last; ++world) {
            const Convex_ring whole{corner_at(triangle[0]), corner_at(triangle[1]),
                                    corner_at(triangle[2])};
            const Convex_ring piece = cut_at_seam(cut_at_seam(whole, (world - 0.5) * width, 1),
                                                  (world + 0.5) * width, -1);
            // Two cuts leave at most five corners, which a fan from the first one turns into three
            // triangles; fewer than three corners give none.
            for (std::size_t i = 2; i < piece.size(); ++i)
                for (const auto& [point, inset] : {piece[0], piece[i - 1], piece[i]})
                    append(point, world, inset);
        }
    }
}

} // namespace Vorl_runtimecore::Map_renderer
