#pragma once

#include "core/geometry/model/geometry.h"

#include <memory>

namespace Vorl_runtimecore::Geometry {

class Quad_tree_impl;
class Rasterized_geometry_2D;

// How much time and memory to spend on preparing a geometry for many relational tests.
enum class Geometry_acceleration_degree { mild, medium, hot };

// The search structures attached to a polyline or polygon; each may be missing. They are immutable,
// so the copies of a geometry share them, and any change of the geometry drops them.
class Geometry_accelerators {
public:
    // For polylines and polygons that are not empty.
    static bool can_use_rasterized_geometry(const Geometry& geometry);

    // For polylines and polygons of 20 vertices and more.
    static bool can_use_quad_tree(const Geometry& geometry);
    static bool can_use_quad_tree_for_paths(const Geometry& geometry) {
        return can_use_quad_tree(geometry);
    }

    const Rasterized_geometry_2D* get_rasterized_geometry() const { return raster_.get(); }

    // The tree's elements are the start vertices of the segments.
    const Quad_tree_impl* get_quad_tree() const { return segment_tree_.get(); }

    // The tree's elements are path indices.
    const Quad_tree_impl* get_quad_tree_for_paths() const { return path_tree_.get(); }

    void set_rasterized_geometry(std::shared_ptr<const Rasterized_geometry_2D> raster,
                                 std::int64_t bytes) {
        raster_ = std::move(raster);
        raster_bytes_ = bytes;
    }
    void set_quad_tree(std::shared_ptr<const Quad_tree_impl> tree, std::int64_t bytes) {
        segment_tree_ = std::move(tree);
        segment_tree_bytes_ = bytes;
    }
    void set_quad_tree_for_paths(std::shared_ptr<const Quad_tree_impl> tree, std::int64_t bytes) {
        path_tree_ = std::move(tree);
        path_tree_bytes_ = bytes;
    }

    void remove_accelerators() { *this = {}; }

    std::int64_t estimate_memory_size() const {
        return std::int64_t{sizeof(*this)} + raster_bytes_ + segment_tree_bytes_ + path_tree_bytes_;
    }

private:
    std::shared_ptr<const Rasterized_geometry_2D> raster_;
    std::shared_ptr<const Quad_tree_impl> segment_tree_;
    std::shared_ptr<const Quad_tree_impl> path_tree_;
    std::int64_t raster_bytes_ = 0;
    std::int64_t segment_tree_bytes_ = 0;
    std::int64_t path_tree_bytes_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
