#pragma once

#include "core/geometry/base/progress_counter.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Geometry {

class Offset_outlines;

// The planar buffer of one geometry.
class Bufferer {
public:
    // What makes round corners round: the points of a full circle, unless a caller says otherwise.
    static constexpr int usual_circle_points = 96;

    // A polygon whose arcs have their vertices on the true circle. These are as few as keep the
    // chords within `max_deviation` (0 or NaN: 1e-5 of the distance), but for a full circle at
    // least 12, and at most `max_vertex_in_complete_circle` (the usual ones if below 1).
    //
    // Throws the invalid-argument error for null, a negative deviation, and a distance or an extent
    // that is not finite. The reference and the tracker may be null.
    static std::shared_ptr<Geometry> Buffer(const std::shared_ptr<Geometry>& geometry,
                                            double distance,
                                            const std::shared_ptr<Spatial_reference>& reference,
                                            double max_deviation, int max_vertex_in_complete_circle,
                                            Progress_tracker* tracker);

private:
    using Geometry_ptr = std::shared_ptr<Geometry>;
    using Points = std::vector<Point_2D>;

    // On which sides of its sources a buffer is drawn.
    enum class Sides { left, both };

    class Geometry_cursor_for_multi_point;

    Bufferer(const Geometry& geometry, double distance,
             const std::shared_ptr<Spatial_reference>& reference, double max_deviation,
             int max_vertex_in_complete_circle, Progress_tracker* tracker);
    void generate_circle_template_(int vertex_count);

    Geometry_ptr buffer_(const Geometry_ptr& geometry);
    Geometry_ptr buffer_point_(Point_2D centre);
    Geometry_ptr buffer_multi_point_(std::span<const Point_2D> points);
    Geometry_ptr buffer_envelope_(const Geometry_ptr& envelope);
    Geometry_ptr buffer_convex_path_(std::span<const Point_2D> ring);
    Geometry_ptr buffer_polyline_(const Geometry_ptr& polyline);
    Geometry_ptr buffer_polygon_(const Geometry_ptr& polygon);

    Polyline prepare_polyline_(const Geometry_ptr& polyline) const;
    Polyline prepare_rings_(const Polygon& polygon) const;
    void add_source_(Points& path, bool closed, Polyline& sources) const;
    Offset_outlines trace_(const Polyline& sources, Sides sides);
    void add_in_pieces_(const Polyline& sources, Polyline& rings);
    void buffer_closed_path_(std::span<const Point_2D> ring, Points& outline);

    void add_circle_(Point_2D centre, Points& outline);
    void add_join_(Point_2D centre, Point_2D in, Point_2D out, Points& outline);
    bool is_degenerate_(const Envelope_2D& box) const;
    std::shared_ptr<Polygon> make_polygon_() const;

    const Vertex_description* description_;
    const std::shared_ptr<Spatial_reference>& spatial_reference_;
    Progress_tracker* tracker_;
    Progress_counter progress_;
    double distance_;
    double abs_distance_;
    double tolerance_;          // with the reference's
    double geometry_tolerance_; // of rounding only
    double max_deviation_;

    // Clockwise from the x axis, at the distance from the origin; every quarter starts on an axis.
    Points circle_template_;
    double d_angle_ = 0;
};

} // namespace Vorl_runtimecore::Geometry
