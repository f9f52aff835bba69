/*
 * Works out where the letters of a text go along a line. The constructor cuts the stretch out of
 * the line, turns it into pixels around the anchor and tries to replace it by a straight way. If
 * that fails, at() averages the line over the reach to both sides, using running integrals so that
 * no vertices need to be summed up again.
 */
#include "core/labeling/layout/text_path.h"

#include <algorithm>

namespace Vorl_runtimecore::Labeling {

Text_path::Text_path(const Points& line, double from, double to, Point_2D anchor, double unit,
                     double reach)
    : reach_(reach) {
    // The second call starts over with a stretch longer by the reach at both ends, since at()
    // looks that far to either side. at() also divides by the reach, so it must be above 0.
    take_stretch_(line, from, to, anchor, unit);
    straighten_(reach / 8);
    if (!is_straight_)
        take_stretch_(line, from - reach, to + reach, anchor, unit);
}

void Text_path::take_stretch_(const Points& line, double from, double to, Point_2D anchor,
                              double unit) {
    const auto append_place = [&](double distance) {
        append_(distance,
                (place_at_distance_along_line(line, distance * unit).point - anchor) / unit);
    };
    const std::vector<double>& lengths = line.calc_cum_lengths();
    // Vertices exactly at `from` or `to` are left out, as both ends are appended on their own. So
    // there are at least two vertices, and none twice.
    const auto first = std::ranges::upper_bound(lengths, from * unit);
    const auto end = std::lower_bound(first, lengths.end(), to * unit);
    vertices_.clear();
    vertices_.reserve(end - first + 2);
    append_place(from);
    for (auto length = first; length != end; ++length)
        append_(*length / unit, (line.points()[length - lengths.begin()] - anchor) / unit);
    append_place(to);
}

void Text_path::append_(double distance, Point_2D point) {
    Point_2D integral{};
    if (!vertices_.empty()) {
        const Vertex& last = vertices_.back();
        // The mean of both ends times the distance is exact on a straight segment: from (0, 0) to
        // (10, 0) it adds (50, 0).
        integral = last.integral + (last.point + point) * ((distance - last.distance) / 2);
    }
    vertices_.push_back({distance, point, integral});
}

// If no vertex lies farther than that from the straight way between the ends, it takes their place.
void Text_path::straighten_(double tolerance) {
    const Vertex& first = vertices_.front();
    const Vertex& last = vertices_.back();
    const Point_2D way = last.point - first.point;
    const double length = way.length();
    // This catches a line that doubles back on itself, whose vertices may all lie on the straight
    // way: 50 out and 20 back gives 70 - 30 = 40.
    const double detour = last.distance - first.distance - length;
    is_straight_ = detour < reach_ && std::ranges::all_of(vertices_, [&](const Vertex& vertex) {
                       // The product is the distance from the way times `length`, so the tolerance
                       // is scaled likewise and the maxima are divided below.
                       const double left = way.cross_product(vertex.point - first.point);
                       most_left_ = std::max(most_left_, left);
                       most_right_ = std::max(most_right_, -left);
                       return std::abs(left) <= tolerance * length;
                   });
    if (is_straight_ && length > 0) {
        most_left_ /= length;
        most_right_ /= length;
    }
    // The detour is taken off half at each end, so that a step in distance is an equal step on the
    // way: 0 to 102 over a way of 100 becomes 1 to 101.
    if (is_straight_)
        vertices_ = {{first.distance + detour / 2, first.point, {}},
                     {last.distance - detour / 2, last.point, {}}};
}

Text_path::Mean Text_path::up_to_(double distance) const {
    // The search leaves out both end vertices, so there is one on either side of the result. A
    // distance beyond the ends continues the first or last segment.
    const auto end = std::ranges::upper_bound(vertices_.begin() + 1, vertices_.end() - 1, distance,
                                              {}, &Vertex::distance);
    const Vertex& from = end[-1];
    const double length = end->distance - from.distance;
    const double part = distance - from.distance;
    const Point_2D point =
        length > 0 ? from.point + (end->point - from.point) * (part / length) : from.point;
    return {point, from.integral + (from.point + point) * (part / 2)};
}

// The middle of all places within the reach. As it moves, it follows the line between the farthest
// of them.
Place_on_line Text_path::at(double distance) const {
    if (is_straight_) {
        const Point_2D tangent = (vertices_[1].point - vertices_[0].point).get_unit_vector();
        return {vertices_[0].point + tangent * (distance - vertices_[0].distance), tangent};
    }
    const Mean behind = up_to_(distance - reach_);
    const Mean ahead = up_to_(distance + reach_);
    const Point_2D way = ahead.point - behind.point;
    // At a right angle with a reach of 10, the averaged place lies 2.5 inside the corner along
    // both legs, and the tangent is at 45 degrees.
    return {(ahead.integral - behind.integral) / (2 * reach_),
            way == Point_2D{} ? way : way.get_unit_vector()};
}

double Text_path::reach_of_line(int side) const {
    if (is_straight_)
        return side > 0 ? most_left_ : most_right_;
    double reach = 0;
    for (const Vertex& vertex : vertices_) {
        // The extra stretch at both ends carries no text and lacks neighbours for the average.
        if (vertex.distance < vertices_.front().distance + reach_ ||
            vertex.distance > vertices_.back().distance - reach_)
            continue;
        const Place_on_line place = at(vertex.distance);
        reach = std::max(reach, place.tangent.cross_product(vertex.point - place.point) * side);
    }
    return reach;
}

} // namespace Vorl_runtimecore::Labeling
