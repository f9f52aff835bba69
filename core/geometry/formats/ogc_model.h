#pragma once

// Between our geometries and the OGC simple-feature model, whose rings repeat their first vertex,
// run the other way round, and are grouped into polygons.

#include "core/geometry/formats/geometry_builder.h"
#include "core/geometry/formats/ogc_flags.h"
#include "core/geometry/formats/vertex_view.h"

namespace Vorl_runtimecore::Geometry {

enum class OGC_type {
    ring = 0, // only as a part of a polygon
    point = 1,
    line_string = 2,
    polygon = 3,
    multi_point = 4,
    multi_line_string = 5,
    multi_polygon = 6,
};

constexpr bool is_multi(OGC_type type) {
    return type >= OGC_type::multi_point;
}

// What a multi form consists of; any other itself.
constexpr OGC_type element_of(OGC_type type) {
    return is_multi(type) ? OGC_type(int(type) - 3) : type;
}

// What it is read into. Throws Invalid_shapetype_exception if another type is `wanted`.
Geometry_type geometry_type_for(OGC_type type, Geometry_type wanted = Geometry::GEOMETRY_UNKNOWN);

// Ends the open path if it has a vertex, and says so. A lone vertex is doubled, and a ring loses
// its closing one. `flags` are `Path_flags`.
bool end_OGC_path(Vertex_collector& vertices, int flags);

// The `Path_flags` of a ring that is read.
constexpr int OGC_ring_flags(bool is_exterior) {
    return Multi_path_impl::path_closed | (is_exterior ? Multi_path_impl::path_exterior : 0);
}

// The last step of reading a polygon: turns each ring the way its `path_exterior` flag demands and
// lets the flags stand. Leaves any other geometry alone.
void orient_OGC_rings(Geometry& geometry, int import_flags);

// Whether `require_simple` is set and the geometry is of `type` but recorded as less than `level`.
bool lacks_required_simplicity(int export_flags, const Geometry& geometry, Geometry_type type,
                               int level);

// A geometry, which must outlive this, as the export flags want it written. Curves become lines.
class OGC_view {
public:
    // Throws the invalid-argument error for flags that don't fit, the internal error for a segment,
    // and Corrupted_geometry_exception for a polygon of holes only. `reference` may be null.
    OGC_view(int flags, const Geometry& geometry, const Spatial_reference* reference = nullptr);
    OGC_view(const OGC_view&) = delete;
    OGC_view& operator=(const OGC_view&) = delete;

    OGC_type type() const { return type_; }
    bool has_z() const { return has_z_; }
    bool has_m() const { return has_m_; }
    const Vertex_view& vertices() const { return vertices_; }

    // Tells a writer of each thing in turn: of a point, line string or ring by
    // `add(OGC_type, Vertex_run)`, of the others by `open(OGC_type, count)`, parts and `close()`.
    template <class Writer>
    void write(Writer& writer) const {
        if (!is_multi(type_))
            return write_element_(writer, 0);
        writer.open(type_, element_count_);
        for (std::int64_t element = 0; element < element_count_; ++element)
            write_element_(writer, element);
        writer.close();
    }

private:
    void view_point_(const Point& point);
    void view_paths_(const Geometry& geometry, const Spatial_reference* reference);
    void group_rings_(bool is_envelope);

    template <class Writer>
    void write_element_(Writer& writer, std::int64_t element) const {
        const OGC_type type = element_of(type_);
        const bool exists = element < element_count_;
        if (type == OGC_type::point)
            return writer.add(type, Vertex_run(element, element + exists));
        if (type == OGC_type::line_string)
            return writer.add(type, exists ? Vertex_run(*paths_, element, false) : Vertex_run());
        const std::int64_t first = exists ? first_rings_[element] : 0;
        const std::int64_t end = exists ? first_rings_[element + 1] : 0;
        writer.open(type, end - first);
        for (std::int64_t ring = first; ring < end; ++ring)
            writer.add(OGC_type::ring, Vertex_run(*paths_, ring, true));
        writer.close();
    }

    OGC_type type_;
    bool has_z_;
    bool has_m_;
    Vertex_view vertices_;
    std::int64_t element_count_ = 0;
    const Multi_path_impl* paths_ = nullptr;
    Dynamic_array<std::int64_t> first_rings_; // of each polygon, then the ring count
    std::shared_ptr<Geometry> stand_in_;      // for an envelope or for curves
    Point_2D point_xy_{};
    double point_z_ = 0;
    double point_m_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
