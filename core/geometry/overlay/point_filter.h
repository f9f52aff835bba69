#pragma once

#include "core/geometry/model/multi_point.h"

#include <memory>
#include <numbers>

namespace Vorl_runtimecore::Geometry {

// The points for whose position `keeps` is true, in order and with their attributes; the multipoint
// itself if that is all of them.
template <class Predicate>
std::shared_ptr<Multi_point> filter_points(const std::shared_ptr<Multi_point>& points,
                                           Predicate keeps) {
    const std::span<const Point_2D> positions = points->get_points();
    std::shared_ptr<Multi_point> kept;
    std::int64_t run = 0;
    const auto end_run = [&](std::int64_t end) {
        if (run < end)
            kept->add(*points, run, end);
        run = end + 1;
    };
    for (std::int64_t i = 0; i < std::ssize(positions); ++i) {
        if (keeps(positions[i]))
            continue;
        if (!kept)
            kept = std::make_shared<Multi_point>(points->get_description());
        end_run(i);
    }
    if (!kept)
        return points;
    end_run(std::ssize(positions));
    return kept;
}

// The square of the distance within which the point cases of the differences take two points for
// one: the diagonal of a cell of the tolerance, and a little more.
inline double sqr_point_distance(double tolerance) {
    const double distance = tolerance * std::numbers::sqrt2 * 1.00001;
    return distance * distance;
}

} // namespace Vorl_runtimecore::Geometry
