/*
 * Converts distances between units and places points along polylines, treating the ground as a
 * plane whose x axis may be shrunk for latitude. The arc functions rest on walk_arc, which hands
 * out segments with their running distance from the start. A caller first measures the whole arc
 * and then walks it again to find a position, so both passes must use the same x scale. Free ends
 * and side offsets come from Arc_placement and are applied alike in arc_calc_along and
 * range_arc_find_closest.
 */
#include "core/geocoding/plugins/geometry_helpers.h"

#include "core/geocoding/plugins/plugin_support.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/references/unit.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Geocoding {

namespace {

// This length counts as 180 degrees in to_std_units, which makes one degree about 111195 metres.
constexpr double meters_from_pole_to_pole = 20015077;

double meters_per_unit(Unit_type unit) {
    constexpr double inch = 0.025400050800101603;
    // The factors stand in the order of the enumeration.
    constexpr double factors[] = {1,
                                  inch,
                                  inch / 72,
                                  12 * inch,
                                  36 * inch,
                                  63360 * inch,
                                  72963.24 * inch,
                                  0.001,
                                  0.01,
                                  1,
                                  1000,
                                  meters_from_pole_to_pole / 180,
                                  0.1};
    // A new unit needs its factor at the same position in the table. Values beyond the table count
    // as metres.
    const auto index = static_cast<std::size_t>(unit);
    return index < std::size(factors) ? factors[index] : 1;
}

// An Arc_segment is a stretch between two vertices that has a length.
struct Arc_segment {
    // The point `distance` from the arc's start, moved sideways.
    Geometry::Point_2D at(double distance, double side_offset) const {
        // This is the step turned a quarter to the left in the scaled plane and then brought back
        // to plain x. With a scale of 0.5 and a step of (4, 0), the length is 2 and left is (0,
        // 2), so a side offset of 1 moves the point by (0, 1).
        const Geometry::Point_2D left{-step.y / x_scale, step.x * x_scale};
        return end - share_beyond(distance) * step + left * (side_offset / length);
    }
    // Runs from 1 at the segment's start to 0 at its end. With an end distance of 10 and a length
    // of 4, a distance of 7 gives 0.75.
    double share_beyond(double distance) const { return (end_distance - distance) / length; }

    std::int64_t end_vertex;
    Geometry::Point_2D end;
    Geometry::Point_2D step;
    double x_scale;
    double length;
    double end_distance; // from the arc's start
};

// Calls `visit` for one segment after the other, for as long as it returns true.
template <class Visit>
void walk_arc(const Geometry::Multi_path& arc, double x_scale, Visit visit) {
    const auto points = arc.get_points();
    double distance = 0;
    for (std::int64_t path = 0; path < arc.get_path_count(); ++path) {
        // Starting at the second vertex of each path keeps the gap to the previous path out, while
        // the running distance carries on across paths.
        for (std::int64_t i = arc.get_path_start(path) + 1; i < arc.get_path_end(path); ++i) {
            const double length = approx_geo_dist(points[i], points[i - 1], x_scale);
            distance += length;
            // Segments without length are skipped because Arc_segment divides by its length. A
            // false from visit ends the whole walk, not just the current path.
            if (length != 0 && !visit(Arc_segment{i, points[i], points[i] - points[i - 1], x_scale,
                                                  length, distance}))
                return;
        }
    }
}

Geometry::Point point_on_segment(const Geometry::Multi_path& arc, const Arc_segment& segment,
                                 double distance, double side_offset) {
    Geometry::Point point(segment.at(distance, side_offset));
    if (arc.has_attribute(Geometry::Semantics::Z)) {
        const double z = arc.get_xyz(segment.end_vertex).z;
        // The height is interpolated between the two vertices and ignores the side offset. With 10
        // at the end, a rise of 4 and a share of 0.25 beyond, it is 9.
        const double rise = z - arc.get_xyz(segment.end_vertex - 1).z;
        point.set_z(z - segment.share_beyond(distance) * rise);
    }
    return point;
}

// One scale serves the whole arc, which must have a vertex.
double x_scale_of_arc(const Geometry::Multi_path& arc, bool geographic) {
    const auto points = arc.get_points();
    // The mean latitude of the first and last vertex stands for the arc, so 59 and 61 give cos 60°
    // = 0.5.
    return geographic ? std::cos((points.front().y + points.back().y) * 0.5 * radians_per_degree)
                      : 1;
}

// The share of the length that stays free at each end.
double free_share_of_arc(const Arc_placement& placement, double length) {
    // Negative offsets and NaN count as none.
    if (!(placement.end_offset > 0))
        return 0;
    if (placement.end_offset_is_fraction)
        return placement.end_offset;
    // An offset of 10 on a length of 100 gives 0.1. On a length of 15 the two ends would overlap,
    // and 0.5 leaves just the middle.
    return length <= 2 * placement.end_offset ? 0.5 : placement.end_offset / length;
}

// The first index from `low` on for which `holds` is false, or `high`; it holds for none after it.
template <class Test>
std::int64_t first_index_failing(std::int64_t low, std::int64_t high, Test holds) {
    // The test holds for every index below low and fails from high on, as far as the range goes.
    // An empty range gives low back.
    while (low < high) {
        const std::int64_t middle = low + (high - low) / 2;
        if (holds(middle))
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

} // namespace

void to_std_units(double distance, Unit_type unit, double& meters, double& radians) {
    meters = distance * meters_per_unit(unit);
    radians = 180 * meters / meters_from_pole_to_pole * radians_per_degree;
}

double get_distance_in_units(const std::shared_ptr<Geometry::Spatial_reference>& reference,
                             Unit_type unit, double distance) {
    using Reference = Geometry::Spatial_reference;
    // This must come before the conversion, which would otherwise take the number for metres.
    if (unit == Unit_type::none)
        return distance;
    double meters = 0;
    double radians = 0;
    to_std_units(distance, unit, meters, radians);
    const Reference::Type type =
        reference ? reference->get_coordinate_system_type() : Reference::local;
    // A missing reference was mapped to local above, so it ends here with degrees and is not
    // dereferenced below.
    if (type == Reference::local)
        return radians / radians_per_degree;
    // The unit's factor is taken as radians per unit for a geographic reference and as metres per
    // unit for the others.
    return (type == Reference::geographic ? radians : meters) /
           reference->get_unit()->get_unit_to_base_factor();
}

double approx_geo_dist(Geometry::Point_2D a, Geometry::Point_2D b) {
    return approx_geo_dist(a, b, std::cos((a.y + b.y) * 0.5 * radians_per_degree));
}

double approx_geo_dist(Geometry::Point_2D a, Geometry::Point_2D b, double x_scale) {
    return Geometry::Point_2D{(a.x - b.x) * x_scale, a.y - b.y}.length();
}

double arc_get_length(const Geometry::Geometry& arc, double x_scale) {
    double length = 0;
    if (Geometry::Geometry::is_multi_path(arc.get_geometry_type())) {
        walk_arc(as_multi_path(&arc), x_scale, [&](const Arc_segment& segment) {
            // The end distance is already a running total, so the last segment's value is the
            // length.
            length = segment.end_distance;
            return true;
        });
    }
    return length;
}

std::shared_ptr<Geometry::Geometry> arc_calc_along(const std::shared_ptr<Geometry::Geometry>& arc,
                                                   const Arc_placement& placement, double ratio) {
    if (arc && Geometry::Geometry::is_point(arc->get_geometry_type()))
        return arc;
    const Geometry::Multi_path& line = as_multi_path(arc.get());
    auto point = std::make_shared<Geometry::Point>();
    if (line.is_empty())
        return point;

    const double x_scale = x_scale_of_arc(line, placement.geographic);
    const double length = arc_get_length(line, x_scale);
    // All vertices coincide, so there is no direction to offset along and no length to divide by.
    // The first vertex is the answer.
    if (length == 0) {
        point->set_xy(line.get_xy(0));
        if (line.has_attribute(Geometry::Semantics::Z))
            point->set_z(line.get_xyz(0).z);
        return point;
    }
    const double free = free_share_of_arc(placement, length);
    // With a length of 100, an end offset of 10 and a ratio of 0.25, this is (0.8 * 0.25 + 0.1) *
    // 100 = 30. The cap matters because a distance rounded past the length would be reached by no
    // segment and leave the point empty.
    const double distance = std::min(((1 - 2 * free) * ratio + free) * length, length);
    walk_arc(line, x_scale, [&](const Arc_segment& segment) {
        const bool reached = segment.end_distance >= distance;
        if (reached)
            *point = point_on_segment(line, segment, distance, placement.side_offset);
        return !reached;
    });
    return point;
}

Closest_house range_arc_find_closest(std::int32_t first, std::int32_t last,
                                     Geometry::Point_2D target, const Geometry::Geometry& arc,
                                     const Arc_placement& placement) {
    const Geometry::Multi_path& line = as_multi_path(&arc);
    Closest_house closest;
    if (line.is_empty())
        return closest;
    // For geographic arcs this scales by the mean latitude of house and target, not by the arc's
    // own scale, which serves only to measure along the line.
    const auto distance_from = [&](Geometry::Point_2D point) {
        return placement.geographic ? approx_geo_dist(point, target)
                                    : Geometry::Point_2D::distance(point, target);
    };
    const double x_scale = x_scale_of_arc(line, placement.geographic);
    const double length = arc_get_length(line, x_scale);
    if (length == 0)
        return {0, Geometry::Point(line.get_xy(0)), distance_from(line.get_xy(0)), first};

    // The difference of two 32-bit numbers may not fit in 32 bits.
    const std::int64_t span = std::int64_t{last} - first;
    // From 1 to 9 the step is 2 with 4 steps, from 10 to 1 it is -1 with 9 steps, and from 7 to 7
    // there are 0 steps and one house.
    const std::int64_t step = (span % 2 == 0 ? 2 : 1) * (span < 0 ? -1 : 1);
    const std::int64_t steps = span / step;
    const double free = free_share_of_arc(placement, length);
    const auto ratio_of = [&](std::int64_t house) {
        const double share = steps == 0 ? 0.5 : double(house) / double(steps);
        return std::min(free + share * (1 - 2 * free), 1.0);
    };

    // A range may hold any number of houses. Those of one segment stand in a row, so their distance
    // falls and then rises, and bisection finds the nearest.
    std::int64_t begin = 0;
    walk_arc(line, x_scale, [&](const Arc_segment& segment) {
        // Finds the houses from begin up to but not including end that stand on this segment. With
        // 1 to 9 on a length of 100 and no free ends, they stand at 0, 25, 50, 75 and 100, so a
        // first segment of 60 holds 1, 3 and 5.
        const std::int64_t end = first_index_failing(begin, steps + 1, [&](std::int64_t house) {
            return length * ratio_of(house) <= segment.end_distance;
        });
        if (begin == end)
            return true;
        const auto distance_of = [&](std::int64_t house) {
            return distance_from(segment.at(length * ratio_of(house), placement.side_offset));
        };
        // Looks for the first house whose successor is not nearer. Stopping at end - 1 keeps that
        // successor on the same segment.
        const std::int64_t house = first_index_failing(begin, end - 1, [&](std::int64_t other) {
            return distance_of(other + 1) < distance_of(other);
        });
        // On a tie between segments the earlier house stays.
        if (const double distance = distance_of(house); distance < closest.distance) {
            const double ratio = ratio_of(house);
            closest = {ratio,
                       point_on_segment(line, segment, length * ratio, placement.side_offset),
                       distance, static_cast<std::int32_t>(first + house * step)};
        }
        // The next segment takes over at the first house not yet placed, and the walk ends once
        // the last one is done.
        begin = end;
        return begin <= steps;
    });
    return closest;
}

} // namespace Vorl_runtimecore::Geocoding
