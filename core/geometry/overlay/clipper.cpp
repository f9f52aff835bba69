/*
 * Cuts a geometry down to a box and tries cheap answers first. Clipper::clip goes from emptiness
 * to loose bounds to a raster that the geometry may already carry, then hands what is still
 * undecided to a routine for its type. Polyline_clipper sends a segment past the four sides in
 * turn, each passing its kept part to the next, while the shared flag starts_path_ records a gap
 * since the last segment added. fast_clip_multi_path_ stands apart and thins out a path by way of
 * Edit_shape.
 */
#include "core/geometry/overlay/clipper.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/overlay/polygon_clipper.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class Polyline_clipper {
public:
    Polyline_clipper(const Multi_path& source, const Envelope_2D& box)
        : source_(source), box_(box),
          result_(std::make_shared<Polyline>(source.get_description())) {}

    std::shared_ptr<Geometry> clip() {
        for (std::int64_t path = 0; path < source_.get_path_count(); ++path)
            clip_path_(path);
        return result_;
    }

private:
    // The first side that the point is outside of; -1 if none.
    int side_missed_by_(Point_2D point) const {
        // The negated test makes a NaN depth count as missed, too.
        for (int index = 0; index < 4; ++index) {
            if (!(Clip_side(box_, index).depth(point) >= 0))
                return index;
        }
        return -1;
    }

    // Runs of lines that are all inside, or all outside of one side, are dealt with as a whole.
    void clip_path_(std::int64_t path) {
        const std::span points = source_.get_path_points(path);
        const std::int64_t start = source_.get_path_start(path);
        // An open path with 5 points has 4 segments and a limit of 4, so the lookahead to end + 1
        // stops at the last point. A closed one with 5 points has 5 segments and a limit of 3,
        // which leaves the last two segments to be cut one by one. Curves give 0, as their end
        // points do not tell where they run in between.
        const std::int64_t count = source_.get_segment_count(path);
        // Copying all vertices of a closed path at once would close the copy.
        const std::int64_t run_limit =
            source_.has_non_linear_segments(path) ? 0 : count - 2 * source_.is_closed_path(path);
        starts_path_ = true;
        // For points in, in, out, in, the first run covers segment 0, and segments 1 and 2 are cut
        // alone. An empty run still consumes one segment below, so the loop advances each time.
        for (std::int64_t first = 0, end = 0; first < count; first = end) {
            const int missed = side_missed_by_(points[first]);
            if (missed == -1) {
                while (end < run_limit && box_.contains(points[end + 1]))
                    ++end;
            } else {
                const Clip_side side(box_, missed);
                while (end < run_limit && side.depth(points[end + 1]) < 0)
                    ++end;
            }

            if (end == first) {
                source_.get_segment(start + end++, buffers_[4]);
                clip_segment_(*buffers_[4].get(), 0);
            } else if (missed == -1) {
                // The exchange clears the flag while passing it on: after a gap the run begins a
                // new path, and what follows may join it.
                result_->add_segments_from_path(source_, path, first, end - first,
                                                std::exchange(starts_path_, false));
            } else {
                starts_path_ = true;
            }
        }
    }

    // Passes what one side keeps on to the next.
    void clip_segment_(Segment& segment, int index) {
        if (index == 4)
            return add_(segment);
        const Clip_side side(box_, index);
        if (segment.is_curve())
            return clip_curve_(segment, side, index);

        const Point_2D start = segment.get_start_xy(), end = segment.get_end_xy();
        const Clip_side::Place place = side.check_segment_intersection_(start, end);
        if (place == Clip_side::Place::inside)
            return clip_segment_(segment, index + 1);
        if (place == Clip_side::Place::crossing) {
            // An entering segment keeps the part from t to 1, a leaving one the part from 0 to t.
            // With depths -1 and 3 the crossing is at t = 0.25, and the last three quarters stay.
            const auto [t, point] = side.find_crossing(start, end);
            const bool enters = side.depth(start) < 0;
            // The segment being read lies in the buffer of an earlier side or in buffers_[4], so
            // writing to this side's own buffer does not overwrite the source of the cut.
            segment.cut(enters ? t : 0, enters ? 1 : t, buffers_[index]);
            buffers_[index].get()->set_ends_xy(enters ? point : start, enters ? end : point);
            // Entering opens a new path at the side. Leaving sets the flag after the piece has
            // been passed on, so that the piece can still join its predecessor.
            starts_path_ |= enters;
            clip_segment_(*buffers_[index].get(), index + 1);
            if (enters)
                return;
        }
        starts_path_ = true;
    }

    void clip_curve_(Segment& curve, const Clip_side& side, int index) {
        Clip_side::Crossings ends = side.find_crossings(curve);
        // With the curve's end as the last entry, the loop visits each stretch between neighbours,
        // which needs the crossings in order of t. A single entry means no crossing, and the curve
        // is then used uncut.
        ends.add({1, curve.get_end_xy()});
        Clip_side::Crossing from{0, curve.get_start_xy()};
        for (const Clip_side::Crossing& to : ends) {
            if (ends.size() > 1)
                curve.cut(from.t, to.t, buffers_[index]);
            Segment& piece = ends.size() > 1 ? *buffers_[index].get() : curve;
            if (side.holds(piece)) {
                // A piece that counts as held may still have an end slightly beyond the side,
                // which is moved onto it.
                const auto snap = [&](Point_2D p) {
                    return side.depth(p) < 0 ? side.project(p) : p;
                };
                piece.set_ends_xy(snap(from.point), snap(to.point));
                clip_segment_(piece, index + 1);
            } else {
                starts_path_ = true;
            }
            from = to;
        }
    }

    void add_(const Segment& segment) {
        // The flag is tested first and stays true until something has been added, so back() is not
        // called on an empty result.
        result_->add_segment(segment, starts_path_ ||
                                          result_->get_points().back() != segment.get_start_xy());
        starts_path_ = false;
    }

    const Multi_path& source_;
    Envelope_2D box_;
    std::shared_ptr<Polyline> result_;
    bool starts_path_ = true;
    Segment_buffer buffers_[5]; // for the pieces of each side, and for the source's segment
};

std::shared_ptr<Geometry> clip_multi_point(const std::shared_ptr<Geometry>& geometry,
                                           const Envelope_2D& box) {
    const auto& source = static_cast<const Multi_point&>(*geometry);
    const std::span points = source.get_points();
    const auto result = std::make_shared<Multi_point>(source.get_description());
    // For points in, in, out, in, this copies the ranges 0 to 2 and 3 to 4, ends excluded. The
    // step ++end skips the point that stopped the run.
    for (std::int64_t first = 0, end = 0; first < std::ssize(points); first = ++end) {
        while (end < std::ssize(points) && box.contains(points[end]))
            ++end;
        if (end - first == std::ssize(points))
            return geometry;
        if (end > first)
            result->add(source, first, end);
    }
    return result;
}

std::shared_ptr<Geometry> clip_envelope(const Envelope& envelope, const Envelope_2D& box) {
    Envelope_2D common = envelope.get_envelope_2D();
    if (!common.intersect(box))
        return envelope.create_instance();
    const auto result = std::make_shared<Envelope>(envelope);
    result->set_envelope(common);
    return result;
}

// Builds no raster. If storage, accelerators or raster are absent, the answer is undecided and the
// caller goes on to the full clip.
Rasterized_geometry_2D::Hit_type ask_raster_about(const Geometry& geometry,
                                                  const Envelope_2D& box) {
    const Multi_vertex_geometry_impl* storage = geometry.get_impl_();
    const Geometry_accelerators* accelerators =
        storage ? storage->get_accelerators_().get() : nullptr;
    const auto* raster = accelerators ? accelerators->get_rasterized_geometry() : nullptr;
    return raster ? raster->query_envelope_in_geometry(box) : Rasterized_geometry_2D::undecided;
}

} // namespace

std::shared_ptr<Geometry> Clipper::clip(const std::shared_ptr<Geometry>& geometry,
                                        const Envelope_2D& box, double /*tolerance*/,
                                        double densify_distance) {
    if (geometry->is_empty())
        return geometry;
    if (box.is_empty())
        return geometry->create_instance();
    const Geometry_type type = geometry->get_geometry_type();
    if (type == Geometry::GEOMETRY_ENVELOPE)
        return clip_envelope(static_cast<const Envelope&>(*geometry), box);

    // These bounds may be larger than the geometry. Both tests allow for that: a box that contains
    // or misses the bounds does the same to the geometry.
    Envelope_2D bounds;
    geometry->query_loose_envelope(bounds);
    if (box.contains(bounds))
        return geometry;
    if (!box.is_intersecting(bounds))
        return geometry->create_instance();

    const Rasterized_geometry_2D::Hit_type hit = ask_raster_about(*geometry, box);
    if (hit == Rasterized_geometry_2D::outside)
        return geometry->create_instance();
    if (hit == Rasterized_geometry_2D::inside) {
        if (type != Geometry::GEOMETRY_POLYGON)
            throw_internal_error_exception();
        // The box lies within the polygon, so the box itself is the result. Clipping that ring to
        // its own box serves to divide its sides by the densify distance.
        const auto whole = std::make_shared<Polygon>(geometry->get_description());
        whole->add_envelope(box, false);
        whole->set_fill_rule(static_cast<const Polygon&>(*geometry).get_fill_rule());
        return densify_distance > 0 && box.get_width() > 0 && box.get_height() > 0
                   ? Polygon_clipper(*whole, box).clip(densify_distance)
                   : whole;
    }

    // A single point has no case here, as its bounds either lie in the box or miss it.
    switch (type) {
    case Geometry::GEOMETRY_POLYGON:
        if (box.get_width() == 0 || box.get_height() == 0)
            return geometry->create_instance();
        return Polygon_clipper(static_cast<const Polygon&>(*geometry), box).clip(densify_distance);
    case Geometry::GEOMETRY_POLYLINE:
        return Polyline_clipper(static_cast<const Polyline&>(*geometry), box).clip();
    case Geometry::GEOMETRY_MULTI_POINT:
        return clip_multi_point(geometry, box);
    default:
        throw_internal_error_exception();
    }
}

std::shared_ptr<Multi_path>
Clipper::fast_clip_multi_path_(const std::shared_ptr<Multi_path>& geometry,
                               const Envelope_2D& box) {
    // The tolerance covers both extents and widens the box for the containment test alone. Without
    // a quad tree the input is returned, as none is built here.
    const double tolerance = Internal_utils::calculate_tolerance_from_geometry(
        nullptr, Internal_utils::get_merged_extent(*geometry, box), true);
    const auto& accelerators = geometry->get_impl_()->get_accelerators_();
    if (box.get_inflated(tolerance, tolerance).contains(geometry->get_envelope_2D()) ||
        !accelerators || !accelerators->get_quad_tree())
        return geometry;

    Edit_shape shape;
    shape.keep_curves();
    const Edit_shape::Handle near = shape.add_geometry(*geometry, box);
    // If no vertex was dropped, the rebuilt copy gains nothing and the input is kept.
    if (shape.get_point_count(near) >= geometry->get_point_count())
        return geometry;
    const auto result = std::static_pointer_cast<Multi_path>(shape.get_geometry(near));
    if (result->get_impl_()->is_polygon())
        result->get_impl_()->set_fill_rule(geometry->get_impl_()->get_fill_rule());
    return result;
}

} // namespace Vorl_runtimecore::Geometry
