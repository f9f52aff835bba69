#include "core/geometry/operators/offset_outlines.h"

#include "core/geometry/overlay/topological_operations.h"

#include <array>
#include <bit>
#include <utility>

namespace Vorl_runtimecore::Geometry {
namespace {

// Looks for a disc around a vertex that holds three points. It may miss one where the search would
// take long.
class Disc_finder {
public:
    Disc_finder(const Segment_tree& vertices, double radius)
        : vertices_(vertices), limit_(radius * radius) {}

    // The next middle points are among these. If few discs reach them, a list beats the tree.
    void focus_on(std::span<const Point_2D> points) {
        Envelope_2D place;
        place.set_from_points(points);
        near_count_ = 0;
        has_list_ = !vertices_.search(
            [&](const Envelope_2D& box) { return box.sqr_distance(place) < limit_; },
            [&](std::int64_t, Point_2D vertex, Point_2D) {
                near_[near_count_] = vertex;
                near_count_ += place.sqr_distance(vertex) < limit_;
                return near_count_ == near_.size();
            });
    }

    bool share_a_disc(Point_2D a, Point_2D middle, Point_2D c) {
        const auto fits = [&](Point_2D centre) {
            if (!(Point_2D::sqr_distance(centre, middle) < limit_ &&
                  std::max(Point_2D::sqr_distance(centre, a), Point_2D::sqr_distance(centre, c)) <
                      limit_))
                return false;
            last_centre_ = centre;
            return true;
        };
        if (fits(last_centre_))
            return true;
        if (has_list_)
            return std::ranges::any_of(std::span(near_).first(near_count_), fits);
        int budget = 96;
        const auto gap = [&](const Envelope_2D& box) {
            return --budget < 0 ? positive_infinity
                                : std::max({box.sqr_distance(a), box.sqr_distance(middle),
                                            box.sqr_distance(c)});
        };
        return vertices_.search(
            gap, limit_, [&](std::int64_t, Point_2D vertex, Point_2D) { return fits(vertex); });
    }

private:
    const Segment_tree& vertices_;
    double limit_; // the radius, squared
    Point_2D last_centre_{quiet_nan, quiet_nan};
    std::array<Point_2D, 128> near_;
    std::size_t near_count_ = 0;
    bool has_list_ = false;
};

} // namespace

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
    constexpr std::size_t block_size = 32;
    Disc_finder discs(vertices_, covered_radius_ - 2 * margin_);
    std::size_t kept = 1;
    for (std::size_t i = 1; i < outline.size(); ++i) {
        if (i % 1024 == 0)
            geometry_progress(tracker_);
        if (i % block_size == 1)
            discs.focus_on(std::span(outline).subspan(i, std::min(block_size, outline.size() - i)));
        if (!discs.share_a_disc(outline[kept - 1], outline[i],
                                outline[i + 1 == outline.size() ? 0 : i + 1]))
            outline[kept++] = outline[i];
    }
    outline.resize(kept);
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
