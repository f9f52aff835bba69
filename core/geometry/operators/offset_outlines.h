#pragma once

// What buffers and offsets share: outlines that run beside rings, and the area they enclose.

#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/operators/segment_tree.h"

namespace Vorl_runtimecore::Geometry {

inline Point_2D left_normal(Point_2D direction) {
    return {-direction.y, direction.x};
}

// Appends the closed outline that runs at `distance` to the left of a ring, whose neighbouring
// vertices must differ. Where the ring turns right or back, `join(vertex, in, out)` gets the unit
// directions of its edges and appends the way from one offset edge to the next, both ends included.
//
// At a left turn the two offset edges end at their crossing, or else the outline goes through the
// vertex. So it winds around a point as often as the ring does, plus once for each edge's strip and
// each join that the point lies in: however it crosses itself, nothing cancels.
template <class Join>
void trace_offset_outline(std::span<const Point_2D> ring, double distance,
                          std::vector<Point_2D>& outline, Join&& join) {
    Point_2D previous = ring.back();
    double room = Point_2D::distance(previous, ring[0]); // what is left of the incoming edge
    Point_2D in = (ring[0] - previous) / room;
    double first_cut = 0;
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const bool is_last = i + 1 == ring.size();
        const Point_2D vertex = ring[i], next = ring[is_last ? 0 : i + 1];
        const double length = Point_2D::distance(vertex, next);
        const Point_2D out = (next - vertex) / length;
        const int turn = Point_2D::orientation_robust(previous, vertex, next);
        const double cosine = in.dot_product(out);
        double cut = 0;
        if (turn < 0 || (turn == 0 && cosine < 0)) {
            join(vertex, in, out);
        } else {
            const Point_2D edge_end = vertex + distance * left_normal(in);
            cut = distance * (out - in).length() / (out + in).length(); // tan of half the turn
            if (cut <= room && cut <= length - (is_last ? first_cut : 0)) {
                outline.push_back(edge_end - cut * in);
            } else {
                cut = 0;
                outline.insert(outline.end(),
                               {edge_end, vertex, vertex + distance * left_normal(out)});
            }
        }
        if (i == 0)
            first_cut = cut;
        room = length - cut;
        previous = vertex;
        in = out;
    }
}

// Collects offset outlines and resolves their crossings by the winding rule.
//
// At a large distance nearly all of an outline is buried in what it covers, where it crosses itself
// quadratically often. So every stretch that stays within a covered disc around some vertex of the
// sources is replaced by its chord at once. That changes winding numbers inside those discs only,
// where at worst it opens false holes; and these are known by lying there.
class Offset_outlines {
public:
    // The outlines will cover all within `covered_radius` of a vertex of `sources`, which must not
    // be empty and must outlive this.
    Offset_outlines(const Polyline& sources, double covered_radius, double tolerance,
                    Progress_tracker* tracker);

    // Uses up the points of a closed outline.
    void add(std::vector<Point_2D>& outline);

    // Whether what has been added will still cross itself far more often than it has vertices.
    bool is_crowded() const;

    // Starts anew with rings that need no shortening, which are added to the result.
    Polyline& restart();

    // The simple polygon that the outlines wind around.
    std::shared_ptr<Polygon> fill();

    // For the outlines of counter-clockwise rings: the rings around what these enclose and nothing
    // covers, still counter-clockwise and in no particular order.
    std::shared_ptr<Polygon> find_uncovered();

private:
    void shorten_(std::vector<Point_2D>& outline) const;
    bool is_buried_(Point_2D point) const;
    std::shared_ptr<Polygon> resolve_(double widest_ring);

    Segment_tree vertices_;
    double covered_radius_;
    double margin_; // between the discs, the test for false holes, and true rings
    double tolerance_;
    Progress_tracker* tracker_;
    Polyline outlines_;
};

} // namespace Vorl_runtimecore::Geometry
