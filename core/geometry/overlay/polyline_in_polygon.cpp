/*
 * Cuts a polyline down to its parts inside a polygon by testing segments against the polygon's
 * edges. Both shapes are first clipped to the area they share, and a raster, if the polygon has
 * one, settles segments that lie clear of the boundary. The splitter then walks the line in order:
 * it cuts undecided segments at their crossings, locates the pieces and gathers whole segments
 * inside into runs that are copied together. Null is returned as soon as a piece can't be placed,
 * if the envelopes don't meet, or if the estimated work is too large.
 */
#include "core/geometry/overlay/polyline_in_polygon.h"

#include "core/geometry/indexes/quad_tree.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/overlay/clipper.h"
#include "core/geometry/relations/point_in_polygon_helper.h"
#include "core/geometry/relations/rasterized_geometry_2d.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

class Polyline_splitter {
public:
    using Hit = Rasterized_geometry_2D::Hit_type;

    Polyline_splitter(const Polyline& line, const Polygon& polygon, double tolerance)
        : line_(line), polygon_(polygon), tolerance_(tolerance),
          result_(std::make_shared<Polyline>(line.get_description())) {
        if (const auto& accelerators = polygon.get_impl_()->get_accelerators_())
            tree_ = accelerators->get_quad_tree();
        // A tree costs as much to build as some dozen passes over the polygon.
        if (!tree_ && polygon.get_point_count() > 20 && line.get_point_count() > 12) {
            own_tree_ = Internal_utils::build_quad_tree(*polygon.get_impl_());
            tree_ = own_tree_.get();
        }
    }

    // `hits` tells what is known of each segment.
    std::shared_ptr<Polyline> run(std::span<const Hit> hits) {
        // Advances with the segments, so the hits must be in the iteration order of the line and
        // number one per segment.
        auto hit = hits.begin();
        for (segments_ = line_.query_segment_iterator(); segments_.next_path();) {
            // A new path doesn't continue the one before, so its first segment can't inherit a
            // place.
            end_place_ = unknown_;
            while (segments_.has_next_segment())
                if (!take_segment_(segments_.next_segment(), *hit++))
                    return nullptr;
            end_stretch_();
        }
        return result_;
    }

private:
    static constexpr int inside_ = PointInPolygonHelper::inside;
    static constexpr int outside_ = PointInPolygonHelper::outside;
    static constexpr int unknown_ = PointInPolygonHelper::boundary;

    bool take_segment_(const Segment& segment, Hit hit) {
        if (hit != Hit::undecided) {
            end_place_ = hit == Hit::inside ? inside_ : outside_;
            return take_whole_(end_place_);
        }
        find_crossings_(Line(segment.get_start_xy(), segment.get_end_xy()));
        if (crossings_.empty()) {
            // Without a crossing, the segment lies wholly where the one before it ended. Its start
            // is located only if that place isn't known.
            if (end_place_ == unknown_)
                end_place_ = locate_(segment.get_start_xy());
            return take_whole_(end_place_);
        }

        // The last crossing may lie at the segment's very end, so the next segment has to find its
        // own place.
        end_place_ = unknown_;
        // The 1 ends the last piece: crossings at 0.25 and 0.75 give pieces up to 0.25, 0.75 and
        // 1. Repeated positions, and a crossing at 0, would give pieces of no length and are
        // skipped.
        crossings_.push_back(1);
        std::ranges::sort(crossings_);
        double from = 0;
        for (const double to : crossings_) {
            if (to == from)
                continue;
            // Crossings at the ends only leave the segment uncut, so it can join a run.
            if (from == 0 && to == 1)
                return take_whole_(_AnalyseClipSegment(segment));
            segment.cut(std::exchange(from, to), to, piece_);
            if (!take_piece_(*piece_.get()))
                return false;
        }
        return true;
    }

    bool take_whole_(int place) {
        if (place != inside_)
            end_stretch_();
        else if (run_length_++ == 0)
            run_start_ = segments_.get_start_point_index();
        // False stands for a place on the boundary and makes the whole run return null.
        return place != unknown_;
    }

    bool take_piece_(const Segment& piece) {
        const int place = _AnalyseClipSegment(piece);
        if (place == inside_) {
            // The waiting run comes earlier on the line, so it has to be copied before this piece.
            flush_run_();
            result_->add_segment(piece, !std::exchange(continues_, true));
        } else {
            end_stretch_();
        }
        return place != unknown_;
    }

    void flush_run_() {
        if (run_length_ == 0)
            return;
        const std::int64_t path = line_.get_path_index_from_point_index(run_start_);
        result_->add_segments_from_path(line_, path, run_start_ - line_.get_path_start(path),
                                        run_length_, !std::exchange(continues_, true));
        // A run through all vertices of a closed path arrives closed, even without its last
        // segment.
        const std::int64_t last = result_->get_path_count() - 1;
        if (run_length_ < line_.get_segment_count(path) && result_->is_closed_path(last))
            result_->get_impl_()->open_path(last);
        run_length_ = 0;
    }

    void end_stretch_() {
        flush_run_();
        continues_ = false;
    }

    void find_crossings_(const Line& segment) {
        crossings_.clear();
        const Envelope_2D box = segment.get_envelope_2D().get_inflated(tolerance_, tolerance_);
        const auto cross = [&](Point_2D from, Point_2D to) {
            if (!box.is_intersecting(Envelope_2D::from_corners(from, to)))
                return;
            double t[2];
            const int count = Line::intersect_line_line_(segment, Line(from, to), nullptr, t,
                                                         nullptr, tolerance_);
            crossings_.insert(crossings_.end(), t, t + count);
        };
        if (!tree_) {
            for (std::int64_t ring = 0; ring < polygon_.get_path_count(); ++ring) {
                const auto points = polygon_.get_path_points(ring);
                // The first point is paired with the last, which gives the edge that closes the
                // ring.
                for (std::size_t i = 0; i < points.size(); ++i)
                    cross(points[(i == 0 ? points.size() : i) - 1], points[i]);
            }
            return;
        }
        auto near = tree_->get_iterator(segment.get_start_xy(), segment.get_end_xy(), tolerance_);
        for (std::int64_t handle; (handle = near.next()) != -1;) {
            const std::int64_t from = tree_->get_element(handle);
            ring_ = polygon_.get_path_index_from_point_index(from, ring_);
            // An element is the index of an edge's first point, and the edge from a ring's last
            // point leads back to its first.
            const std::int64_t to =
                from + 1 < polygon_.get_path_end(ring_) ? from + 1 : polygon_.get_path_start(ring_);
            cross(polygon_.get_xy(from), polygon_.get_xy(to));
        }
    }

    int locate_(Point_2D point) const {
        // The polygon holds no reference to a tree built here, so it has to be passed along.
        if (own_tree_)
            return PointInPolygonHelper::is_point_in_polygon_internal_with_quad_tree_(
                *polygon_.get_impl_(), *own_tree_, point, tolerance_);
        return PointInPolygonHelper::IsPointInPolygon(polygon_, point, tolerance_);
    }

    // For a piece that meets the boundary in its ends at most.
    int _AnalyseClipSegment(const Segment& piece) const {
        const int start = locate_(piece.get_start_xy());
        const int end = locate_(piece.get_end_xy());
        // An end on the boundary decides nothing, so the other end does, or the middle if both are
        // there. One end inside and one outside contradict a piece without crossings, so that
        // counts as unknown.
        if (start == unknown_)
            return end != unknown_ ? end : locate_(piece.get_coord_2D(0.5));
        return end == unknown_ || end == start ? start : unknown_;
    }

    const Polyline& line_;
    const Polygon& polygon_;
    double tolerance_;
    const Quad_tree_impl* tree_ = nullptr;
    std::unique_ptr<Quad_tree_impl> own_tree_;
    std::int64_t ring_ = 0;

    Segment_iterator segments_;
    int end_place_ = unknown_; // of the segment before
    std::vector<double> crossings_;
    Segment_buffer piece_;

    std::shared_ptr<Polyline> result_;
    bool continues_ = false;     // whether what comes next joins the result's last path
    std::int64_t run_start_ = 0; // whole segments inside, not yet copied
    std::int64_t run_length_ = 0;
};

} // namespace

std::shared_ptr<Polyline>
try_fast_intersect_polyline_polygon(const std::shared_ptr<Polyline>& polyline,
                                    const std::shared_ptr<Polygon>& polygon, double tolerance) {
    Envelope_2D box = polygon->get_envelope_2D();
    if (!box.intersect(polyline->get_envelope_2D().get_inflated(2 * tolerance, 2 * tolerance)))
        return nullptr;
    // Keeps the cuts made by clipping away from the comparison. With a tolerance of 1, a side
    // taken from the line's envelope ends up 12 beyond the line, and one taken from the polygon's
    // envelope 10 beyond the polygon. New polygon edges along the box therefore can't be mistaken
    // for crossings.
    box.inflate(10 * tolerance, 10 * tolerance);
    const auto line = std::static_pointer_cast<Polyline>(Clipper::clip(polyline, box, 0, 0));

    // Sized for the clipped line, which is also the one the splitter walks. Without a raster every
    // segment stays undecided.
    std::vector<Polyline_splitter::Hit> hits(line->get_segment_count(),
                                             Rasterized_geometry_2D::undecided);
    if (const Rasterized_geometry_2D* raster = raster_of(*polygon)) {
        auto hit = hits.begin();
        for (auto segments = line->query_segment_iterator(); segments.next_path();)
            while (segments.has_next_segment())
                *hit++ =
                    raster->query_envelope_in_geometry(segments.next_segment().get_envelope_2D());
    }
    const auto undecided =
        static_cast<double>(std::ranges::count(hits, Rasterized_geometry_2D::undecided));

    const auto area = polygon->get_point_count() < 6
                          ? polygon
                          : std::static_pointer_cast<Polygon>(Clipper::clip(polygon, box, 0, 0));
    const auto total = static_cast<double>(line->get_point_count() + area->get_point_count());
    // Weighs testing each undecided segment against all edges against an overlay that grows as n
    // log n. With 100 points in each shape the limit is about 4239, so 43 undecided segments are
    // too many. If no points are left, the right side is NaN, the test fails and the result is an
    // empty polyline.
    if (undecided * static_cast<double>(area->get_point_count()) > 4 * total * std::log(total))
        return nullptr;
    return Polyline_splitter(*line, *area, tolerance).run(hits);
}

} // namespace Vorl_runtimecore::Geometry
