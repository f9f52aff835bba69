/*
 * Flattens paths into numbered nodes and ranks their positions, so that later work can compare
 * integers in place of coordinates. A first pass numbers the nodes, links them within their paths
 * and collects a sort key for each. The keys are then sorted by height, and one walk over them
 * numbers the distinct positions and lists the nodes at each.
 */
#include "core/geometry/topology/ranked_vertices.h"

#include "core/geometry/indexes/bucket_sort.h"
#include "core/geometry/topology/edit_shape.h"

namespace Vorl_runtimecore::Geometry {

Ranked_vertices::Ranked_vertices(const Edit_shape& shape,
                                 std::span<const std::int64_t> geometries) {
    std::int64_t count = 0;
    for (const std::int64_t geometry : geometries)
        count += shape.get_point_count(geometry);
    if (count > std::numeric_limits<Index>::max() / 2) // there are two half-edges to each
        throw_out_of_range_exception();

    struct Key {
        Point_2D xy;
        Index node;
    };
    std::vector<Key> keys;
    keys.reserve(count);
    nodes.reserve(count);
    for (Index g = 0; g < std::ssize(geometries); ++g) {
        const Geometry_type type = shape.get_geometry_type(geometries[g]);
        const bool linked = Geometry::is_multi_path(type);
        for (auto path = shape.get_first_path(geometries[g]); path != -1;
             path = shape.get_next_path(path)) {
            const auto first = static_cast<Index>(nodes.size());
            // An empty path leaves `last` below `first`, so no ends are patched for it.
            Index last = first - 1;
            shape.for_each_vertex(path, [&](std::int64_t vertex) {
                ++last;
                keys.push_back({shape.get_xy(vertex), last});
                // A NaN compares false with everything and would break the sort below.
                if (keys.back().xy.is_NAN())
                    throw_invalid_argument_exception();
                // The links are simply the adjacent numbers at first; those at the two ends of the
                // path are corrected after the loop.
                nodes.push_back({static_cast<Index>(vertex), g, linked ? last - 1 : -1,
                                 linked ? last + 1 : -1, -1});
            });
            if (linked && last >= first) {
                const bool closed = Geometry::is_area(type) || shape.is_closed_path(path);
                nodes[first].prev = closed ? last : -1;
                nodes[last].next = closed ? first : -1;
            }
        }
    }

    Bucket_sort::sort_by(
        std::span(keys), [](const Key& key) { return key.xy.y; },
        [](const Key& a, const Key& b) {
            if (a.xy.y != b.xy.y)
                return a.xy.y < b.xy.y;
            return a.xy.x != b.xy.x ? a.xy.x < b.xy.x : a.node < b.node;
        });

    sites.reserve(keys.size());
    by_site.reserve(keys.size());
    site_starts.reserve(keys.size() + 1);
    for (const Key& key : keys) {
        if (sites.empty() || sites.back() != key.xy) {
            sites.push_back(key.xy);
            site_starts.push_back(static_cast<Index>(by_site.size()));
        }
        nodes[key.node].site = site_count() - 1;
        by_site.push_back(key.node);
    }
    // The closing entry gives nodes_at the end of the last site. Nodes 0, 1, 2 at A, B, A, with A
    // the lower, give by_site 0, 2, 1 and site_starts 0, 2, 3.
    site_starts.push_back(static_cast<Index>(by_site.size()));
}

} // namespace Vorl_runtimecore::Geometry
