#pragma once

#include "core/common/string_utils.h"
#include "core/geometry/model/geometry.h"
#include "core/geometry/references/spatial_reference.h"

#include <memory>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Envelope_2D_intersector_impl;
class Multi_path;
class Multi_path_impl;
class Multi_point_impl;
class Multi_vertex_geometry;
class Quad_tree_impl;

// What the operators of the geometry engine share.
struct Internal_utils : private Common::String_utils {
    using String_utils::append_double;
    using String_utils::next_utf8;
    using String_utils::str_to_double;
    using String_utils::str_to_int32;
    using String_utils::UTF8_is_ASCII;

    // The tolerance of the whole engine: the reference's, which may be null, or what rounding at
    // coordinates of this size demands, whichever is larger. `conservative` adds a margin to both.
    static double calculate_tolerance_from_geometry(const Spatial_reference* reference,
                                                    const Envelope_2D& extent, bool conservative);
    static double calculate_tolerance_from_geometry(const Spatial_reference* reference,
                                                    const Geometry& geometry, bool conservative) {
        return calculate_tolerance_from_geometry(reference, geometry.get_envelope_2D(),
                                                 conservative);
    }
    template <class Reference, class Extent>
    static double calculate_tolerance_from_geometry(const std::shared_ptr<Reference>& reference,
                                                    const Extent& extent, bool conservative) {
        return calculate_tolerance_from_geometry(reference.get(), extent, conservative);
    }
    static double calculate_z_tolerance_from_geometry(const Spatial_reference* reference,
                                                      const Geometry& geometry, bool conservative);

    // Of the loose envelopes.
    static Envelope_2D get_merged_extent(const Geometry& a, const Geometry& b);
    static Envelope_2D get_merged_extent(const Geometry& geometry, const Envelope_2D& box);

    // Of the type of the first. Throws the invalid-argument error for an empty list.
    static std::shared_ptr<Multi_path> combine_all_multi_paths_into_single_geometry(
        const std::vector<std::shared_ptr<Multi_path>>& geometries);

    // An envelope as a polygon, a segment as a polyline, anything else itself.
    static std::shared_ptr<Geometry> convert_geometry(const std::shared_ptr<Geometry>& geometry);

    // For a ring that does not cross itself: by the turn at its highest vertex, else by its area.
    static bool is_clockwise_ring(const Multi_path_impl& geometry, std::int64_t ring);

    // Whether the geometry has been recorded as simple at this tolerance.
    static bool is_weak_simple(const Multi_vertex_geometry& geometry, double tolerance);

    // Trees of segments (by start vertex), of paths or of points; with an extent, only of those
    // that meet it. Throw the internal error for coordinates that fit no extent.
    static std::unique_ptr<Quad_tree_impl> build_quad_tree(const Multi_path_impl& geometry);
    static std::unique_ptr<Quad_tree_impl> build_quad_tree(const Multi_path_impl& geometry,
                                                           const Envelope_2D& extent);
    static std::unique_ptr<Quad_tree_impl>
    build_quad_tree_for_paths(const Multi_path_impl& geometry);
    static std::unique_ptr<Quad_tree_impl> build_quad_tree(const Multi_point_impl& geometry);
    static std::unique_ptr<Quad_tree_impl> build_quad_tree(const Multi_point_impl& geometry,
                                                           const Envelope_2D& extent);

    // Pairs up the segments (by start vertex), or the paths, of two geometries that lie near each
    // other. Null when either has none near the other.
    static std::unique_ptr<Envelope_2D_intersector_impl>
    get_envelope_2D_intersector(const Multi_path_impl& red, const Multi_path_impl& blue,
                                double tolerance);
    static std::unique_ptr<Envelope_2D_intersector_impl>
    get_envelope_2D_intersector_for_parts(const Multi_path_impl& red, const Multi_path_impl& blue,
                                          double tolerance, bool only_red_exterior_rings,
                                          bool only_blue_exterior_rings);
};

} // namespace Vorl_runtimecore::Geometry
