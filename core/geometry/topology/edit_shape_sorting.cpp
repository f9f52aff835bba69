/*
 * Puts vertex handles in order of their coordinates and leaves the shape itself unchanged. Two of
 * the sorts rearrange a span of handles in place, with vertices at NaN moved behind the rest. The
 * heap merge instead collects the handles itself, using the stretches of each path that already
 * run in order.
 */
#include "core/geometry/topology/edit_shape.h"

#include "core/geometry/indexes/bucket_sort.h"

#include <queue>

namespace Vorl_runtimecore::Geometry {

void Edit_shape::sort_vertices_simple_by_y_(std::span<Handle> vertices) const {
    // The keys travel with the handles: following those for each comparison misses the cache.
    struct Keyed {
        Point_2D xy;
        Link path, vertex;
    };
    Dynamic_array<Keyed, 64> keyed;
    keyed.reserve(std::ssize(vertices));
    for (const Handle vertex : vertices)
        keyed.add({get_xy(vertex), vertices_[vertex].path, link_(vertex)});
    // Path and handle break ties, so coincident vertices come out in the same order however they
    // were passed in, with those of one path together.
    const auto less = [](const Keyed& a, const Keyed& b) {
        if (a.xy.y != b.xy.y)
            return a.xy.y < b.xy.y;
        if (a.xy.x != b.xy.x)
            return a.xy.x < b.xy.x;
        return a.path != b.path ? a.path < b.path : a.vertex < b.vertex;
    };
    // NaN has no place in any order, and would lead a comparison sort out of its range.
    const auto ordered =
        std::partition(keyed.begin(), keyed.end(), [](const Keyed& k) { return !k.xy.is_NAN(); });
    Bucket_sort::sort_by(
        std::span(keyed.begin(), ordered), [](const Keyed& k) { return k.xy.y; }, less);
    // Copies back the NaN tail too, so the span holds the same handles as before.
    std::ranges::transform(keyed, vertices.begin(), &Keyed::vertex);
}

void Edit_shape::sort_vertices_simple_by_x_(std::span<Handle> vertices) const {
    const auto ordered = std::partition(vertices.begin(), vertices.end(),
                                        [&](Handle vertex) { return !get_xy(vertex).is_NAN(); });
    std::sort(vertices.begin(), ordered,
              [&](Handle a, Handle b) { return get_xy(a).compare(get_xy(b)) < 0; });
}

// Among equally low vertices, the first along the path wins.
Edit_shape::Handle Edit_shape::get_min_path_vertex_y(Handle path) const {
    Handle lowest = get_first_vertex(path);
    for_each_vertex(path, [&](Handle vertex) {
        if (get_xy(vertex).compare(get_xy(lowest)) < 0)
            lowest = vertex;
    });
    return lowest;
}

// Cuts the paths into arcs that only rise or only fall, and repeatedly takes the lowest head among
// them. Heights 1, 3, 5, 4, 2 give a rising arc 1, 3, 5 and a falling arc 4, 2, which is entered
// at 2 and followed backwards. Without a list of geometries, all of them take part.
void Edit_shape::sort_vertices_simple_by_y_heap_merge(std::vector<Handle>& sorted,
                                                      const std::vector<Handle>* geometries) const {
    struct Monotone_arc {
        Handle lowest;
        std::int64_t size;
        bool ascends; // along the path
    };
    const auto order = [&](Handle a, Handle b) { return get_xy(a).compare(get_xy(b)); };
    // The queue serves its greatest element first, hence the reversed comparison.
    const auto is_higher = [&](const Monotone_arc& a, const Monotone_arc& b) {
        return order(a.lowest, b.lowest) > 0;
    };
    std::priority_queue<Monotone_arc, std::vector<Monotone_arc>, decltype(is_higher)> arcs(
        is_higher);

    const auto add_arcs = [&](Handle path) {
        Monotone_arc arc{-1, 0, true};
        for_each_vertex(path, [&](Handle vertex) {
            // Equal points count as rising. An arc of one vertex has no direction yet and takes
            // that of its next step.
            const bool ascends = arc.size == 0 || order(get_prev_vertex(vertex), vertex) <= 0;
            if (arc.size > 1 && ascends != arc.ascends) {
                arcs.push(arc);
                arc.size = 0;
            }
            arc = {arc.size > 0 && ascends ? arc.lowest : vertex, arc.size + 1, ascends};
        });
        if (arc.size > 0)
            arcs.push(arc);
    };
    for (Handle g = first_geometry_; g != -1; g = get_next_geometry(g)) {
        if (geometries && std::ranges::find(*geometries, g) == geometries->end())
            continue;
        for (Handle path = get_first_path(g); path != -1; path = get_next_path(path))
            add_arcs(path);
    }

    sorted.clear();
    while (!arcs.empty()) {
        const auto [lowest, size, ascends] = arcs.top();
        arcs.pop();
        sorted.push_back(lowest);
        // The size stops the walk at the end of the arc, where the links would lead on into the
        // next one.
        if (size > 1)
            arcs.push(
                {ascends ? get_next_vertex(lowest) : get_prev_vertex(lowest), size - 1, ascends});
    }
}

} // namespace Vorl_runtimecore::Geometry
