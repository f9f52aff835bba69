/*
 * Works out the turns between a route's records, and from directions, names and shapes tells
 * whether the route leaves its own road, comes back beside itself or keeps to one side of a fork.
 * A turn starts from the azimuths at the junction; where it looks straight on although the name
 * changes, the directions thirty metres out may replace it. Each turn is kept by record until
 * reset_. The turn and fork code announces side streets before reading them, so that they are read
 * together.
 */
#include "core/dromik/evaluators/angle_evaluators.h"

#include "core/dromik/model/turn_angles.h"

#include <numbers>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geometry::Point_2D;

// Straight on lies on both sides of 0, so two ranges are joined. The angle must already be from 0
// up to 360: a left turn given as -90 would pass the first test.
bool seems_straight_on(double angle) {
    return angle <= Turn_angles::straight_on || angle >= Turn_angles::bear_left;
}

// A Walk goes along one line after another. Its places are metres from where it starts.
class Walk {
public:
    // Only the steps between points count, so lines join end to end. Backwards, three points give
    // line[1] - line[2], then line[0] - line[1]. The line must have a point, as its first one sets
    // the scale.
    void go_along(std::span<const Point_2D> line, bool backwards, const Network_metric& metric) {
        const Local_metric local = metric.get_local_metric(line.front());
        for (std::size_t i = 1; i < line.size(); ++i) {
            const Point_2D step = backwards ? line[line.size() - i - 1] - line[line.size() - i]
                                            : line[i] - line[i - 1];
            places_.push_back(places_.back() + local.scale(step) / metric.get_units_per_meter());
            lengths_.push_back(lengths_.back() + (places_.back() - places_.end()[-2]).length());
        }
    }

    double get_length() const { return lengths_.back(); }

    // In degrees, over the last twenty metres before a length, or before the end.
    double get_heading(double length) const {
        const double end = std::min(length, get_length());
        const Point_2D way = get_place_(end) - get_place_(std::max(0.0, end - 20));
        return std::atan2(way.x, way.y) * 180 / std::numbers::pi;
    }

private:
    Point_2D get_place_(double length) const {
        // The first entry not below the length ends a step longer than zero, so the division is
        // defined. With lengths 0, 10 and 30, a length of 15 gives next 2 and share 5 / 20 = 0.25.
        // The length must not exceed the walk's.
        const std::size_t next = std::ranges::lower_bound(lengths_, length) - lengths_.begin();
        if (next == 0)
            return places_.front();
        const double share = (length - lengths_[next - 1]) / (lengths_[next] - lengths_[next - 1]);
        return places_[next - 1] + (places_[next] - places_[next - 1]) * share;
    }

    std::vector<Point_2D> places_{{0, 0}};
    std::vector<double> lengths_{0}; // up to each place
};

} // namespace

void Turn_angle_evaluator::get_edge_info(int record, double& angle) const {
    std::optional<double>& known = angles_.at(record);
    if (!known) {
        known = get_angle_at_junction_(record);
        if (record > 0 && seems_straight_on(*known))
            known = get_angle_between_branches_(record).value_or(*known);
    }
    angle = *known;
}

double Turn_angle_evaluator::get_angle_at_junction_(int record) const {
    const auto is_travelled = [&](int at) {
        const Traversal_result_record& step = get_record_(at);
        return step.edge_eid >= 0 && step.edge_to_position > step.edge_from_position;
    };
    const double entered = calculator_.get_from_to_azimuth(record).first;
    // If record 0 was not travelled, record 1 counts as the leg's first edge and is compared with
    // the azimuth carried over from the leg before, or gets 0 on a fresh start. Leaving at 350 and
    // entering at 20 gives -330, normalised to 30.
    if (record > 1 || (record == 1 && is_travelled(0)))
        return normalize_angle(entered - calculator_.get_from_to_azimuth(record - 1).second);
    return get_leg_().is_continuation() ? normalize_angle(entered - get_leg_().previous_azimuth)
                                        : 0;
}

bool Turn_angle_evaluator::changes_road_(int record) const {
    const auto get_name = [&](int at) -> const std::string& {
        return names_.generate_road_name(0, at).get_component(Road_name::full_name);
    };
    return get_record_(record - 1).edge_eid >= 0 && get_name(record - 1) != get_name(record);
}

// One query then reads the names of all side streets that directions are likely to mention: where
// the route changes roads or turns, and at its first crossing.
void Turn_angle_evaluator::announce_side_streets_() const {
    if (std::exchange(has_announced_side_streets_, true))
        return;
    bool has_crossed = false;
    for (int record = 1; record < get_record_count_(); ++record) {
        const bool crosses = adjacencies_.at_edge<std::int32_t>(record - 1) > 1;
        // The exchange runs just where there is a crossing, so the first one counts whatever the
        // route does there. The angle is not taken from get_edge_info, which could lead back here
        // through get_angle_between_branches_.
        if (crosses && (!std::exchange(has_crossed, true) || changes_road_(record) ||
                        !seems_straight_on(get_angle_at_junction_(record))))
            get_path_().add_adjacent_records(record - 1, false);
    }
    adjacencies_.announce_forks();
}

std::optional<double> Turn_angle_evaluator::get_angle_between_branches_(int record) const {
    const int before = record - 1;
    if (!changes_road_(record))
        return std::nullopt;

    const auto get_edge = [&](int way) {
        return get_path_().get_adjacent_edge_element_info(before, way).eid;
    };
    const std::int64_t own_edge = get_record_(record).edge_eid;
    const Numbers ways = adjacencies_.get_outgoing_adjacents(before, true);
    const auto own = std::ranges::find(ways, own_edge, get_edge);
    if (own == ways.end())
        return std::nullopt;
    if (ways.size() > 1)
        announce_side_streets_();
    const double entered = calculator_.get_from_to_azimuth(before).second;
    for (const int way : ways) {
        if (way == *own || !goes_on_(before, way))
            continue;
        const double ahead = calculator_.get_azimuth_ahead(before, way);
        // With the old road at 80 and the route's edge at 100 the angle is 20; swapped, it is 340,
        // a bend to the left. It is used only if the old road carries straight on and the route
        // clearly parts from it.
        const double angle = normalize_angle(calculator_.get_azimuth_ahead(before, *own) - ahead);
        if (seems_straight_on(normalize_angle(ahead - entered)) && !seems_straight_on(angle))
            return angle;
    }
    return std::nullopt;
}

bool Turn_angle_evaluator::leaves_own_road(int record) const {
    const int before = record - 1;
    const double own = record > 0 ? normalize_angle(get_angle_at_junction_(record), -180) : 0;
    if (seems_straight_on(normalize_angle(own)) || changes_road_(record) ||
        names_.has_lent_name(record))
        return false;
    const Numbers ways = adjacencies_.get_outgoing_adjacents(before, true);
    if (ways.size() < 2)
        return false;
    announce_side_streets_();
    const double entered = calculator_.get_from_to_azimuth(before).second;
    return std::ranges::any_of(ways, [&](int way) {
        if (get_path_().get_adjacent_edge_element_info(before, way).eid ==
                get_record_(record).edge_eid ||
            !goes_on_(before, way))
            return false;
        const double other =
            normalize_angle(calculator_.get_from_to_azimuth(before, way).first - entered, -180);
        // Positive where the other arm lies on the straighter side of the route's own. With own
        // -40 and other 10, apart is 50 and 10 is below 40, so the arm counts if 50 exceeds
        // straight_on. With own 40 and other 70, apart is -30 and it does not.
        const double apart = own < 0 ? other - own : own - other;
        return apart > Turn_angles::straight_on &&
               std::abs(other) < std::abs(own) + Turn_angles::straight_on;
    });
}

// Whether an adjacent edge bears a name of the record's road.
bool Turn_angle_evaluator::goes_on_(int record, int adjacent) const {
    const std::size_t count = names_.get_names().size();
    for (std::size_t i = 0; i < count; ++i) {
        const std::string& name =
            names_.generate_road_name(i, record).get_component(Road_name::full_name);
        // An empty name skips this loop, or two nameless roads would seem to be one. Names are
        // matched across positions, as two edges may list them in different orders.
        for (std::size_t j = 0; j < count && !name.empty(); ++j) {
            if (names_.generate_adjacent_road_name(j, record, adjacent)
                    .get_component(Road_name::full_name) == name)
                return true;
        }
    }
    return false;
}

void Turn_angle_evaluator::get_adjacent_info(int record, int adjacent, double& angle) const {
    angle = normalize_angle(calculator_.get_from_to_azimuth(record, adjacent).first -
                            calculator_.get_from_to_azimuth(record).second);
}

// A stop may lie on the last edge, which goes on behind it.
Evaluator_base::Shape Way_back_evaluator::get_shape_ahead_(int record) const {
    // The adjacent edge brings its whole shape, while the record's may end at the stop. If the
    // edge is not among the unrestricted ways, the record's own shape has to do.
    if (record == get_record_count_() - 1) {
        for (const int way : adjacencies_.get_outgoing_adjacents(record - 1, true)) {
            if (get_path_().get_adjacent_edge_element_info(record - 1, way).eid ==
                get_record_(record).edge_eid)
                return shape_.at_adjacent<Shape>(record - 1, way);
        }
    }
    return shape_.at_edge<Shape>(record);
}

bool Way_back_evaluator::get_fact(int first, int end) const {
    const double enough = 50;
    const std::string name = name_.at_edge<std::string>(first - 1);
    // Both walks set out from where the route turns round, one back over the road it came on and
    // one onwards, so parallel courses have equal headings. Empty shapes are passed over because
    // go_along reads a first point.
    const auto walk = [&](int record, int step, auto get_shape) {
        Walk walk;
        for (; record >= 0 && record < get_record_count_() && walk.get_length() < enough &&
               name_.at_edge<std::string>(record) == name;
             record += step) {
            if (const Shape line = get_shape(record); !line->is_empty())
                walk.go_along(line->get_points(), step < 0, metric_);
        }
        return walk;
    };
    const Walk there =
        walk(first - 1, -1, [&](int record) { return shape_.at_edge<Shape>(record); });
    const Walk back = walk(end, 1, [&](int record) { return get_shape_ahead_(record); });
    // Both headings are taken at the same distance. If no road of that name follows, nothing can
    // be compared and the answer is yes. Headings of 10 and 50 differ by 40 and pass; 10 and 80 do
    // not.
    const double length = std::min(enough, back.get_length());
    return length == 0 ||
           get_angular_delta(there.get_heading(length), back.get_heading(length)) <= 60;
}

Fork_side Fork_side_evaluator::get_fork_side_(int record) const {
    if (!adjacencies_.starts_at_fork(record))
        return Fork_side::no_fork;
    adjacencies_.announce_forks();

    const double own = normalize_angle(turn_angle_.at_edge<double>(record), -180);
    bool on_left = false;
    bool on_right = false;
    for (const int way : adjacencies_.get_outgoing_adjacents(record - 1, true)) {
        // The route's own edge may be cut short by a stop, and would then seem to be another road.
        if (get_path_().get_adjacent_edge_element_info(record - 1, way).eid ==
            get_record_(record).edge_eid)
            continue;
        const double other =
            normalize_angle(turn_angle_.at_adjacent<double>(record - 1, way), -180);
        // A road on the left puts the route on the right. With own at 10, a road at -20 gives
        // right, one at 40 gives left and both give center; one at 60 is too far off to count.
        on_left |= other < own && other >= own - 45;
        on_right |= other > own && other <= own + 45;
    }
    if (on_left)
        return on_right ? Fork_side::center : Fork_side::right;
    return on_right ? Fork_side::left : Fork_side::no_fork;
}

} // namespace Vorl_runtimecore::Dromik
