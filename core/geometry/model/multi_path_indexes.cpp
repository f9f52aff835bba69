// Where the storage meets the spatial indexes.

#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point_impl.h"
#include "core/geometry/model/segment_iterator.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Both attempts in tree_of_boxes use this height: the first build and the one after a reset to a
// larger extent.
constexpr int geometry_tree_height = 8;

// The next three return a function that calls `visit(element, box)` for every element.

auto segment_boxes(const Multi_path_impl& geometry) {
    return [&geometry](auto visit) {
        const std::span<const Point_2D> points = geometry.get_points();
        const bool has_curves = geometry.has_non_linear_segments();
        Segment_buffer buffer;
        for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
            const std::int64_t start = geometry.get_path_start(path);
            const std::int64_t end = geometry.get_path_end(path);
            const std::int64_t segments_end = start + geometry.get_segment_count(path);
            for (std::int64_t vertex = start; vertex < segments_end; ++vertex) {
                // A curve can bulge out of the box of its two ends, so it is built and asked for
                // its own envelope. Testing has_curves first spares the flag lookup when there are
                // only lines.
                if (has_curves &&
                    !(geometry.get_segment_flags(vertex) & Multi_path_impl::segment_line)) {
                    geometry.get_segment(vertex, buffer, true);
                    visit(vertex, buffer.get()->get_envelope_2D());
                } else {
                    // The wrap happens only where a path has as many segments as vertices. With
                    // start 4, end 7 and three segments, vertex 6 is joined to 4; with two
                    // segments the loop stops after vertex 5.
                    const std::int64_t next = vertex + 1 == end ? start : vertex + 1;
                    visit(vertex, Envelope_2D::from_corners(points[vertex], points[next]));
                }
            }
        }
    };
}

// Elements are path indexes here, and a skipped path leaves a gap rather than renumbering the
// rest. The restriction to exterior rings has an effect on polygons only.
auto path_boxes(const Multi_path_impl& geometry, bool only_exterior_rings) {
    return [&geometry, skip_holes = only_exterior_rings && geometry.is_polygon()](auto visit) {
        for (std::int64_t path = 0; path < geometry.get_path_count(); ++path) {
            Envelope_2D box;
            // A skipped hole keeps its default box, which the emptiness test below drops together
            // with paths that have no extent.
            if (!skip_holes || geometry.is_exterior_ring(path))
                geometry.query_path_envelope(path, box);
            if (!box.is_empty())
                visit(path, box);
        }
    };
}

// A point becomes a box without width or height, and its position in the point array is its
// element.
auto point_boxes(const Multi_point_impl& geometry) {
    return [&geometry](auto visit) {
        std::int64_t index = 0;
        for (const Point_2D point : geometry.get_points())
            visit(index++, Envelope_2D{point.x, point.y, point.x, point.y});
    };
}

Envelope_2D loose_extent_of(const Geometry& geometry) {
    return Internal_utils::get_merged_extent(geometry, Envelope_2D{});
}

// A null filter lets everything pass.
template <class Boxes>
std::unique_ptr<Quad_tree_impl> tree_of_boxes(const Multi_vertex_geometry_impl& geometry,
                                              const Envelope_2D& extent, const Envelope_2D* filter,
                                              Boxes for_each_box) {
    auto tree = std::make_unique<Quad_tree_impl>(extent, geometry_tree_height);
    // Tells whether the tree accepted every box that passed the filter. The iteration cannot be
    // stopped from inside, so after a refusal all_fit turns the remaining calls into no-ops. It
    // may run twice, so for_each_box has to be repeatable.
    const auto fill = [&] {
        bool all_fit = true;
        std::int64_t hint = -1;
        for_each_box([&](std::int64_t element, const Envelope_2D& box) {
            if (!all_fit || (filter && !box.is_intersecting(*filter)))
                return;
            // The last handle is the hint for the next insertion, and a negative one means that
            // the box did not fit. The hint is local to `fill`, so no handle from before a reset
            // is used after it.
            hint = tree->insert(element, box, hint);
            all_fit = hint >= 0;
        });
        return all_fit;
    };
    if (fill())
        return tree;

    // The cached extent may have come from a file, and be too small.
    tree->reset(geometry.calculate_envelope_2D(true), geometry_tree_height);
    // The second attempt starts over with all elements and the same filter. The extent now comes
    // from the coordinates themselves, so another refusal is an internal error.
    if (!fill())
        throw_internal_error_exception();
    return tree;
}

template <class Boxes>
std::unique_ptr<Envelope_2D_intersector_impl>
intersector_of_boxes(const Geometry& red, Boxes red_boxes, const Geometry& blue, Boxes blue_boxes,
                     double tolerance) {
    // Both extents grow by the tolerance before they are intersected. With tolerance 0.5, red
    // ending at x = 10 and blue starting at 10.4, they reach 10.5 and 9.9, so `common` spans 9.9
    // to 10.5 and holds both edges. Boxes can therefore be tested against it below without being
    // inflated.
    Envelope_2D common = loose_extent_of(red).get_inflated(tolerance, tolerance);
    if (!common.intersect(loose_extent_of(blue).get_inflated(tolerance, tolerance)))
        return nullptr;
    auto intersector = std::make_unique<Envelope_2D_intersector_impl>();
    intersector->set_tolerance(tolerance);
    const auto add_near = [&](Boxes for_each_box, auto add) {
        bool any = false;
        for_each_box([&](std::int64_t element, const Envelope_2D& box) {
            if (!box.is_intersecting(common))
                return;
            (*intersector.*add)(element, box);
            any = true;
        });
        return any;
    };

    // Each colour goes in between its own start and end calls, red before blue. If either has
    // nothing near `common`, no pair can meet, and the unfinished intersector is dropped. Callers
    // must expect null.
    intersector->start_red_construction();
    if (!add_near(red_boxes, &Envelope_2D_intersector_impl::add_red_envelope))
        return nullptr;
    intersector->end_red_construction();
    intersector->start_blue_construction();
    if (!add_near(blue_boxes, &Envelope_2D_intersector_impl::add_blue_envelope))
        return nullptr;
    intersector->end_blue_construction();
    return intersector;
}

} // namespace

std::unique_ptr<Quad_tree_impl> Internal_utils::build_quad_tree(const Multi_path_impl& geometry) {
    return tree_of_boxes(geometry, loose_extent_of(geometry), nullptr, segment_boxes(geometry));
}

// The tree spans the whole geometry although only segments that meet `extent` are added, since
// such a segment may stick out of it.
std::unique_ptr<Quad_tree_impl> Internal_utils::build_quad_tree(const Multi_path_impl& geometry,
                                                                const Envelope_2D& extent) {
    return tree_of_boxes(geometry, loose_extent_of(geometry), &extent, segment_boxes(geometry));
}

std::unique_ptr<Quad_tree_impl>
Internal_utils::build_quad_tree_for_paths(const Multi_path_impl& geometry) {
    return tree_of_boxes(geometry, loose_extent_of(geometry), nullptr, path_boxes(geometry, false));
}

std::unique_ptr<Quad_tree_impl> Internal_utils::build_quad_tree(const Multi_point_impl& geometry) {
    return tree_of_boxes(geometry, loose_extent_of(geometry), nullptr, point_boxes(geometry));
}

// The filter can also be the extent of the tree here, because a point that meets it lies within
// it.
std::unique_ptr<Quad_tree_impl> Internal_utils::build_quad_tree(const Multi_point_impl& geometry,
                                                                const Envelope_2D& extent) {
    return tree_of_boxes(geometry, extent, &extent, point_boxes(geometry));
}

std::unique_ptr<Envelope_2D_intersector_impl>
Internal_utils::get_envelope_2D_intersector(const Multi_path_impl& red, const Multi_path_impl& blue,
                                            double tolerance) {
    return intersector_of_boxes(red, segment_boxes(red), blue, segment_boxes(blue), tolerance);
}

std::unique_ptr<Envelope_2D_intersector_impl> Internal_utils::get_envelope_2D_intersector_for_parts(
    const Multi_path_impl& red, const Multi_path_impl& blue, double tolerance,
    bool only_red_exterior_rings, bool only_blue_exterior_rings) {
    return intersector_of_boxes(red, path_boxes(red, only_red_exterior_rings), blue,
                                path_boxes(blue, only_blue_exterior_rings), tolerance);
}

bool Geometry_accelerators::can_use_rasterized_geometry(const Geometry& geometry) {
    return Geometry::is_multi_path(geometry.get_geometry_type()) && !geometry.is_empty();
}

// The limit is inclusive: 19 points are refused and 20 accepted. The first test also refuses
// multipoints, although a tree can be built for them directly.
bool Geometry_accelerators::can_use_quad_tree(const Geometry& geometry) {
    return can_use_rasterized_geometry(geometry) && geometry.get_impl_()->get_point_count() >= 20;
}

bool Multi_path_impl::build_rasterized_geometry_accelerator_(double tolerance,
                                                             Geometry_acceleration_degree degree) {
    const int size = Rasterized_geometry_2D::raster_size_from_acceleration_degree(degree);
    const Rasterized_geometry_2D* old = raster_of(*this);
    // A raster is kept if both its tolerance and its size are at least those requested. One made
    // for 0.01 and 512 serves a request for 0.001 and 256, but a request for 0.02 replaces it.
    if (old && old->get_tolerance_xy() >= tolerance && old->get_requested_raster_size() >= size)
        return true;
    const auto raster = std::make_shared<Rasterized_geometry_2D>(*this, tolerance, size);
    ensure_accelerators_().set_rasterized_geometry(raster, raster->estimate_memory_size());
    return true;
}

// The degree is ignored, and every call builds a new tree, even if one is already set.
bool Multi_path_impl::build_quad_tree_accelerator_(Geometry_acceleration_degree) {
    const std::shared_ptr<const Quad_tree_impl> tree = Internal_utils::build_quad_tree(*this);
    ensure_accelerators_().set_quad_tree(tree, tree->estimate_memory_size());
    return true;
}

bool Multi_path_impl::build_quad_tree_for_paths_accelerator_(Geometry_acceleration_degree) {
    const std::shared_ptr<const Quad_tree_impl> tree =
        Internal_utils::build_quad_tree_for_paths(*this);
    ensure_accelerators_().set_quad_tree_for_paths(tree, tree->estimate_memory_size());
    return true;
}

// Without a tree found_ stays unset. That differs from set but empty, which means that the tree
// was searched and no segment meets the box.
Limited_segment_iterator::Limited_segment_iterator(const Multi_path_impl& parent,
                                                   const Envelope_2D& box)
    : parent_(&parent), box_(box), iterator_(parent) {
    const auto& accelerators = parent.get_accelerators_();
    const Quad_tree_impl* tree = accelerators ? accelerators->get_quad_tree() : nullptr;
    if (!tree)
        return;
    std::vector<std::int64_t>& vertices = found_.emplace();
    auto hits = tree->get_iterator(box, 0.0);
    // A handle is a place in the tree, and get_element turns it back into the vertex index that
    // segment_boxes supplied. A negative handle ends the search.
    for (std::int64_t handle = hits.next(); handle >= 0; handle = hits.next())
        vertices.push_back(tree->get_element(handle));
    // Descending order leaves the lowest vertex at the back, the end from which a vector gives up
    // elements cheaply.
    std::ranges::sort(vertices, std::greater());
}

} // namespace Vorl_runtimecore::Geometry
