/*
 * Cuts lines into stretches of some 300 map units, each shaped to carry one text, and measures the
 * room for it. stretches_of first joins the ways, so that their breaks do not matter, and then
 * cuts each line evenly. Each stretch gets extra vertices that leave its longest segment in the
 * middle, and room_on starts from that segment to see how far a straight text stays near the line.
 */
#include "sample_data/town_map/named_lines.h"

#include "core/labeling/layout/paths.h"

#include <algorithm>

namespace Sample_data::Town {

namespace {

using namespace Vorl_runtimecore::Labeling;

// In map units.
constexpr double stretch_length = 300;
constexpr double greatest_drift = 10; // of a text from its line

Path part_between(const Points& line, double from, double to) {
    const auto point_at = [&](double distance) {
        return distance >= length_of(line) ? line.points().back()
                                           : place_at_distance_along_line(line, distance).point;
    };
    Path part{point_at(from)};
    // Vertices within 1 unit of a cut are dropped, as they would make tiny segments: from 300 to
    // 600, one at 300.5 goes and one at 450 stays.
    for (std::size_t i = 0; i < line.points().size(); ++i)
        if (const double at = line.calc_cum_lengths()[i]; at > from + 1 && at < to - 1)
            part.push_back(line.points()[i]);
    part.push_back(point_at(to));
    return part;
}

// Appends all but the first vertex, with more between them so that each step is below the limit.
void append_in_steps(Path& path, const Path& part, double limit) {
    for (std::size_t i = 1; i < part.size(); ++i) {
        const Point_2D way = part[i] - part[i - 1];
        // Adding 1 keeps steps below the limit even when it divides evenly: 90 units with a limit
        // of 30 give 4 steps of 22.5.
        const int steps = int(way.length() / limit) + 1;
        for (int step = 1; step < steps; ++step)
            path.push_back(part[i - 1] + way * (double(step) / steps));
        path.push_back(part[i]);
    }
}

Path with_longest_segment_in_the_middle(const Points& line, double from, double to) {
    // A stretch of 300 units is split into 120, 60 and 120.
    const double side = 0.4 * (to - from);
    const Path start = part_between(line, from, from + side);
    const Path middle = part_between(line, from + side, to - side);
    // Both sides are cut into steps shorter than this, so the middle keeps the longest segment.
    // Starting at 1 keeps the limit above zero for very short stretches.
    double longest = 1;
    for (std::size_t i = 1; i < middle.size(); ++i)
        longest = std::max(longest, Point_2D::distance(middle[i - 1], middle[i]));

    Path path{start.front()};
    append_in_steps(path, start, 0.99 * longest);
    path.insert(path.end(), middle.begin() + 1, middle.end());
    append_in_steps(path, part_between(line, to - side, to), 0.99 * longest);
    return path;
}

// Beyond the ends of its stretch a text goes straight on, whatever the line does.
double room_on(const Points& stretch, const Points& line, double from) {
    const double anchor = fraction_of_longest_segment(stretch) * length_of(stretch);
    const auto follows_at = [&](double distance) {
        return from + distance >= 0 && from + distance <= length_of(line) &&
               Point_2D::distance(place_at_distance_along_line(stretch, distance).point,
                                  place_at_distance_along_line(line, from + distance).point) <=
                   greatest_drift;
    };
    double half = 0;
    // Grows both ways alike and stops when either side drifts off or leaves the line. If 95 still
    // fits and 100 does not, the room is 200.
    while (follows_at(anchor - half) && follows_at(anchor + half))
        half += 5;
    return 2 * half;
}

} // namespace

std::vector<Stretch> stretches_of(const std::vector<Path>& ways) {
    std::vector<Points> lines(ways.begin(), ways.end());
    connect_paths(lines);
    std::vector<Stretch> stretches;
    for (const Points& line : lines) {
        const double length = length_of(line);
        // Lengths are rounded to the nearest count: 700 units give 2 stretches of 350, and 100
        // units still give one.
        const int count = std::max(1, int(std::lround(length / stretch_length)));
        for (int i = 0; i < count; ++i) {
            const double from = length * i / count;
            const double to = i + 1 < count ? length * (i + 1) / count : length;
            const Points stretch(with_longest_segment_in_the_middle(line, from, to));
            stretches.push_back({stretch.points(), room_on(stretch, line, from)});
        }
    }
    return stretches;
}

} // namespace Sample_data::Town
