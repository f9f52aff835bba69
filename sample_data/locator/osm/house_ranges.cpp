/*
 * Turns the positions of houses along a road into ranges of numbers, each with the piece of line
 * it covers. Sections are first joined into longer lines; then each usable house is projected onto
 * its nearest line, which gives its distance from the start and its side. Sorted by number, the
 * houses fall into rows by line, side and parity, and each row is cut into ranges. Bridges come
 * last, because they are added only where no finished range covers the gap.
 */
#include "sample_data/locator/osm/house_ranges.h"

#include "sample_data/locator/osm/ground.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <list>
#include <map>
#include <tuple>

namespace Sample_data::Locator {

namespace {

using Line = std::vector<Osm::Position>;

// Lengths are in metres.
constexpr double c_farthest_from_street = 150;
// Limits the distance along the line between two neighbours, and also the straight distance within
// which a third house comes between them.
constexpr double c_longest_gap = 400; // between neighbours in a range
// Compares with the difference of the numbers: 2 and 42 may still be neighbours, 2 and 44 may not.
constexpr int c_most_numbers_skipped = 40;
constexpr double c_spacing_tolerance = 10;
constexpr double c_shortest_range = 2;
constexpr double c_longest_bridge = 100;
// A difference too, so a bridge takes in at most three missing numbers, such as 4, 6 and 8 between
// 2 and 10.
constexpr int c_most_numbers_bridged = 8;

// A Foot is the place on a line that is nearest to a position.
struct Foot {
    double along = 0;
    double away = std::numeric_limits<double>::infinity();
    bool on_left = false;
};

// A Measured_line is a line whose places are given by their distance from its start.
class Measured_line {
public:
    explicit Measured_line(Line line) : line_(std::move(line)), along_{0} {
        for (std::size_t end = 1; end < line_.size(); ++end)
            along_.push_back(along_.back() + meters_between(line_[end - 1], line_[end]));
    }

    double length() const { return along_.back(); }

    // Projects the position onto each segment and keeps the closest result; on a tie the earlier
    // segment wins. A line without a segment of some length leaves the distance infinite.
    Foot foot_of(Osm::Position position) const {
        Foot nearest;
        for (std::size_t end = 1; end < line_.size(); ++end) {
            const Offset step(line_[end - 1], line_[end]), aside(line_[end - 1], position);
            // A repeated point would make the division below one by zero.
            if (step.length() == 0)
                continue;
            // Clamping keeps the foot on the segment, so a house beyond its end gets the end
            // point.
            const double share = std::clamp(step.dot(aside) / step.dot(step), 0.0, 1.0);
            const double away =
                std::hypot(aside.east - share * step.east, aside.north - share * step.north);
            if (away < nearest.away)
                nearest = {std::lerp(along_[end - 1], along_[end], share), away,
                           step.has_on_left(aside)};
        }
        return nearest;
    }

    // Places before the start or past the end become the first or last point. In between, the
    // entry found is strictly greater than `along` and the one before it is not, so the divisor is
    // positive even where points repeat.
    Osm::Position at(double along) const {
        const auto end = std::size_t(std::ranges::upper_bound(along_, along) - along_.begin());
        if (end == 0 || end == line_.size())
            return end == 0 ? line_.front() : line_.back();
        const double share = (along - along_[end - 1]) / (along_[end] - along_[end - 1]);
        return {std::lerp(line_[end - 1].lon, line_[end].lon, share),
                std::lerp(line_[end - 1].lat, line_[end].lat, share)};
    }

    Line between(double start, double end) const {
        Line piece{at(start)};
        // Strict comparisons keep a vertex that coincides with either end from entering twice.
        for (std::size_t vertex = 0; vertex < line_.size(); ++vertex)
            if (along_[vertex] > start && along_[vertex] < end)
                piece.push_back(line_[vertex]);
        piece.push_back(at(end));
        return piece;
    }

private:
    Line line_;
    // Runs parallel to `line_` and never falls: each entry is the distance of that vertex from the
    // start, which lets at() use a binary search.
    std::vector<double> along_;
};

// Lengthens a line at its end by the piece that goes on most nearly straight, while there is one.
void extend(Line& line, std::list<Line>& pieces) {
    // Needs at least two points in the line and in each piece, as directions are taken from the
    // last two points and the first two.
    for (;;) {
        const Offset heading(line[line.size() - 2], line.back());
        auto best = pieces.end();
        // The cosine of -0.2 admits turns of up to about 101 degrees.
        double best_cosine = -0.2; // a sharper turn belongs to another carriageway
        for (auto piece = pieces.begin(); piece != pieces.end(); ++piece) {
            // A piece that touches with its far end is turned round first, so the test below
            // handles both directions.
            if (piece->back() == line.back())
                std::ranges::reverse(*piece);
            if (piece->front() != line.back())
                continue;
            const Offset next(line.back(), (*piece)[1]);
            const double cosine = heading.dot(next) / (heading.length() * next.length());
            if (cosine > best_cosine)
                best = piece, best_cosine = cosine;
        }
        if (best == pieces.end())
            return;
        // Leaves out the first point of the piece, which the line already ends with.
        line.insert(line.end(), best->begin() + 1, best->end());
        pieces.erase(best);
    }
}

std::vector<Measured_line> join_sections(std::span<const Street_section> sections) {
    std::list<Line> pieces;
    for (const Street_section& section : sections)
        pieces.push_back(section.line);
    std::vector<Measured_line> joined;
    while (!pieces.empty()) {
        Line line = std::move(pieces.front());
        pieces.pop_front();
        // Lengthens the far end, then the near one; the second reversal restores the direction of
        // the first piece.
        for (int end = 0; end < 2; ++end) {
            extend(line, pieces);
            std::ranges::reverse(line);
        }
        joined.emplace_back(std::move(line));
    }
    return joined;
}

struct House {
    const Address* address = nullptr;
    int number = 0; // without its letter
    Foot foot = {};
};

// Expects a.number below b.number. The houses in `all` carry no feet, so the one between is judged
// by its straight distance from `a`, whichever line or side it belongs to.
bool are_neighbours(const House& a, const House& b, std::span<const House> all) {
    const auto stands_between = [&](const House& other) {
        return other.number > a.number && other.number < b.number &&
               other.number % 2 == a.number % 2 &&
               meters_between(other.address->position, a.address->position) < c_longest_gap;
    };
    return a.address->zone == b.address->zone && b.number - a.number <= c_most_numbers_skipped &&
           std::abs(b.foot.along - a.foot.along) <= c_longest_gap &&
           std::ranges::none_of(all, stands_between);
}

// Needs two houses or more with rising numbers, or the divisor is zero. Numbers are placed evenly
// between the first and last house: with 2 at 0 m and 8 at 60 m, house 4 belongs at 20 m and may
// stand from 10 to 30 m. A run of just two passes.
bool are_evenly_spaced(std::span<const House> run) {
    const auto place_of = [&](int number) {
        return std::lerp(run.front().foot.along, run.back().foot.along,
                         double(number - run.front().number) /
                             (run.back().number - run.front().number));
    };
    for (std::size_t index = 1; index < run.size(); ++index) {
        const House &before = run[index - 1], &house = run[index];
        if (std::abs(place_of(house.number) - house.foot.along) > c_spacing_tolerance)
            return false;
        // A missing number must fall between its known neighbours. With 2 at 0 m, 4 at 13 m and 8
        // at 12 m, house 4 is within tolerance, but 6 would come at 8 m, outside 12 to 13, so the
        // run fails.
        for (int number = before.number + 2; number < house.number; number += 2)
            if ((place_of(number) - before.foot.along) * (place_of(number) - house.foot.along) > 0)
                return false;
    }
    return true;
}

// The swap makes the piece follow the line's direction, which keeps `on_left` valid; `from` may
// then exceed `to`. The margin gives close houses a piece of some length: a single house at 50 m
// gets 49 to 51 m, unless the line ends sooner.
Street_section range_of(const Measured_line& line, House first, House last) {
    if (first.foot.along > last.foot.along)
        std::swap(first, last);
    const double margin = std::max(0.0, c_shortest_range - last.foot.along + first.foot.along) / 2;
    return {first.address->street,
            first.address->zone,
            line.between(first.foot.along - margin, last.foot.along + margin),
            first.number,
            last.number,
            first.foot.on_left};
}

// Cuts the odd or the even houses on one side of a line into ranges. Neighbouring ones share a
// house.
void add_ranges(std::vector<Street_section>& ranges, const Measured_line& line,
                std::span<const House> row, std::span<const House> all) {
    std::size_t first = 0;
    // Goes one step past the last house, so that the final run is written too.
    for (std::size_t next = 1; next <= row.size(); ++next) {
        const bool joins = next < row.size() && are_neighbours(row[next - 1], row[next], all);
        if (joins && are_evenly_spaced(row.subspan(first, next + 1 - first)))
            continue;
        ranges.push_back(range_of(line, row[first], row[next - 1]));
        // When only the spacing fails, the next range starts at the house that ended this one: 2,
        // 4, 6 cut before 6 gives 2 to 4 and 4 to 6. Houses that are no neighbours share nothing.
        first = joins ? next - 1 : next;
    }
}

// At a corner or a side lane, near neighbours belong to different lines, or to different sides of
// one. A straight range from house to house takes the numbers between them.
void add_bridges(std::vector<Street_section>& ranges, std::span<const House> houses) {
    for (auto first = houses.begin(); first != houses.end(); ++first) {
        const Address& start = *first->address;
        // As the houses are sorted by number, this finds the next higher one of the same parity
        // and zone.
        const auto last = std::find_if(first, houses.end(), [&](const House& other) {
            return other.number > first->number && other.number % 2 == first->number % 2 &&
                   other.address->zone == start.zone;
        });
        if (last == houses.end())
            continue;
        const auto covers_gap = [&](const Street_section& range) {
            return range.zone == start.zone && range.from % 2 == first->number % 2 &&
                   std::min(range.from, range.to) <= first->number &&
                   std::max(range.from, range.to) >= last->number;
        };
        const int step = last->number - first->number;
        const double length = meters_between(start.position, last->address->position);
        // Houses 10 and 16 that stand 60 m apart get a range that takes in 12 and 14. Bridges
        // already added count as cover, so after one from "12" a "12a" adds no second one to the
        // same house.
        if (step > 2 && step <= c_most_numbers_bridged && length >= c_shortest_range &&
            length <= c_longest_bridge && std::ranges::none_of(ranges, covers_gap))
            ranges.push_back({start.street,
                              start.zone,
                              {start.position, last->address->position},
                              first->number,
                              last->number});
    }
}

// Returns both numbers of "112-114", and otherwise 0 for what is missing.
std::pair<int, int> numbers_of(const std::string& house) {
    std::pair<int, int> numbers;
    const char* const end = house.data() + house.size();
    const char* const joint = std::from_chars(house.data(), end, numbers.first).ptr;
    if (joint != end && *joint == '-')
        std::from_chars(joint + 1, end, numbers.second);
    return numbers;
}

} // namespace

std::vector<Street_section> derive_ranges(std::span<const Street_section> sections,
                                          std::span<const Address> addresses) {
    const std::vector<Measured_line> lines = join_sections(sections);
    // "37-12" is a house in a block. Where there is one, the first of two numbers says nothing of
    // the place along the street.
    const bool has_blocks = std::ranges::any_of(addresses, [](const Address& address) {
        const auto [first, second] = numbers_of(address.house);
        return second > 0 && second <= first;
    });
    std::vector<House> houses;
    for (const Address& address : addresses) {
        const auto [first, second] = numbers_of(address.house);
        // Drops a house whose text does not start with a positive number. Once one block is found,
        // all houses with a second number go, even "112-114".
        if (first > 0 && (second == 0 || !has_blocks))
            houses.push_back({&address, first});
    }
    // Of "12" and "12a" the first stands for the number.
    std::ranges::stable_sort(houses, {}, [](const House& house) {
        return std::tie(house.number, house.address->house);
    });

    std::map<std::tuple<std::size_t, bool, int>, std::vector<House>> rows; // by line, side, parity
    // Works on a copy, so the feet reach the rows but not `houses`. Without lines each distance
    // stays infinite and no row arises.
    for (House house : houses) {
        std::size_t nearest = 0;
        for (std::size_t line = 0; line < lines.size(); ++line)
            if (const Foot foot = lines[line].foot_of(house.address->position);
                foot.away < house.foot.away)
                nearest = line, house.foot = foot;
        if (house.foot.away > c_farthest_from_street)
            continue;
        std::vector<House>& row = rows[{nearest, house.foot.on_left, house.number % 2}];
        // Keeps the first house of each number, so numbers in a row rise strictly.
        if (row.empty() || row.back().number != house.number)
            row.push_back(house);
    }

    std::vector<Street_section> ranges;
    for (const auto& [key, row] : rows)
        add_ranges(ranges, lines[std::get<0>(key)], row, houses);
    add_bridges(ranges, houses);
    return ranges;
}

// Halves the length, not the count of points: with points at 0, 10 and 100 m the result lies at 50
// m.
Osm::Position middle_of(const std::vector<Osm::Position>& line) {
    const Measured_line measured(line);
    return measured.at(measured.length() / 2);
}

} // namespace Sample_data::Locator
