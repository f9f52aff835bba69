#include "core/geometry/operators/offset_outlines.h"

#include "core/geometry/overlay/topological_operations.h"

#include <bit>
#include <utility>

namespace Vorl_runtimecore::Geometry {

Offset_outlines::Offset_outlines(const Polyline& sources, double covered_radius, double tolerance,
                                 Progress_tracker* tracker)
    : vertices_(*sources.get_impl_(), true), covered_radius_(covered_radius),
      margin_(std::max(1e-6 * covered_radius, 100 * tolerance)), tolerance_(tolerance),
      tracker_(tracker) {}

void Offset_outlines::add(std::vector<Point_2D>& outline) {
    // A pass that achieves much brings more vertices within reach of each other.
    for (std::size_t size = outline.size(); covered_radius_ > 4 * margin_; size = outline.size()) {
        shorten_(outline);
        if (outline.size() < 3 || 2 * outline.size() > size)
            break;
    }
    if (outline.size() >= 3) {
        outlines_.add_path(outline);
        outlines_.close_path_with_line();
    }
    outline.clear();
}

void Offset_outlines::shorten_(std::vector<Point_2D>& outline) const {
    const double limit = std::pow(covered_radius_ - 2 * margin_, 2);
    Point_2D centre{quiet_nan, quiet_nan};
    const auto in_disc = [&](Point_2D point) {
        return Point_2D::sqr_distance(point, centre) < limit;
    };
    std::size_t kept = 1;
    for (std::size_t i = 1; i < outline.size(); ++i) {
        if (i % 1024 == 0)
            geometry_progress(tracker_);
        const Point_2D a = outline[kept - 1], b = outline[i];
        const Point_2D c = outline[i + 1 == outline.size() ? 0 : i + 1];
        if (!(in_disc(a) && in_disc(b) && in_disc(c)) && !find_disc_(a, b, c, centre))
            outline[kept++] = b;
    }
    outline.resize(kept);
}

// Gives up after a few steps: a vertex that stays does no harm.
bool Offset_outlines::find_disc_(Point_2D a, Point_2D b, Point_2D c, Point_2D& centre) const {
    const double limit = std::pow(covered_radius_ - 2 * margin_, 2);
    int budget = 96;
    return vertices_.search(
        [&](const Envelope_2D& box) {
            if (--budget < 0)
                return positive_infinity;
            return std::max(std::max(box.sqr_distance(a), box.sqr_distance(b)),
                            box.sqr_distance(c));
        },
        limit,
        [&](std::int64_t, Point_2D vertex, Point_2D) {
            if (!(Point_2D::sqr_distance(vertex, b) < limit &&
                  Point_2D::sqr_distance(vertex, a) < limit &&
                  Point_2D::sqr_distance(vertex, c) < limit))
                return false;
            centre = vertex;
            return true;
        });
}

bool Offset_outlines::is_buried_(Point_2D point) const {
    if (!(covered_radius_ > 4 * margin_))
        return false;
    const double limit = std::pow(covered_radius_ - margin_, 2);
    return vertices_.search([&](const Envelope_2D& box) { return box.sqr_distance(point); }, limit,
                            [&](std::int64_t, Point_2D vertex, Point_2D) {
                                return Point_2D::sqr_distance(vertex, point) < limit;
                            });
}

// Lines of the length L in a cell of the area A cross about L^2 / A times (Cauchy and Crofton).
bool Offset_outlines::is_crowded() const {
    const std::span<const Point_2D> points = outlines_.get_points();
    std::vector<double> lengths(std::bit_ceil(points.size()));
    const double scale = 1 / covered_radius_;
    double crossings = 0;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const Point_2D cell = (points[i - 1] + points[i]) * (0.5 * scale);
        const std::size_t hash =
            std::hash<double>()(std::floor(cell.x) * 65521 + std::floor(cell.y));
        double& sum = lengths[hash & (lengths.size() - 1)];
        const double length = std::min(Point_2D::distance(points[i - 1], points[i]) * scale, 1.0);
        crossings += sum * length;
        sum += length;
    }
    return crossings > 12.0 * static_cast<double>(points.size()) + 4000;
}

Polyline& Offset_outlines::restart() {
    outlines_.set_empty();
    return outlines_;
}

std::shared_ptr<Polygon> Offset_outlines::fill() {
    return resolve_(positive_infinity);
}

// What is wanted has the winding number -1, which a clockwise frame turns into the only 0 in it.
std::shared_ptr<Polygon> Offset_outlines::find_uncovered() {
    if (outlines_.is_empty())
        return std::make_shared<Polygon>();
    const Envelope_2D box = outlines_.get_envelope_2D();
    const double gap = std::max(box.get_width(), box.get_height()) + 100 * tolerance_;
    outlines_.add_envelope(box.get_inflated(gap, gap), false);
    return resolve_(box.get_width() + gap);
}

std::shared_ptr<Polygon> Offset_outlines::resolve_(double widest_ring) {
    if (outlines_.is_empty())
        return std::make_shared<Polygon>();
    const auto filled = std::static_pointer_cast<Polygon>(Topological_operations::planar_simplify(
        std::make_shared<Polyline>(std::exchange(outlines_, {})), tolerance_, true, true,
        tracker_));
    const auto result = std::make_shared<Polygon>();
    for (std::int64_t ring = 0; ring < filled->get_path_count(); ++ring) {
        Envelope_2D box;
        filled->query_path_envelope(ring, box);
        if (box.get_width() <= widest_ring && !is_buried_(filled->get_path_points(ring)[0]))
            result->add_path(*filled, ring, true);
    }
    return result;
}

} // namespace Vorl_runtimecore::Geometry
