/*
 * Groups line labels that look alike and meet end to end into connection sets, and gives sets that
 * meet a common number. `add_label` enters the ends of each line into `ends_`, and `regroup`
 * follows shared ends to build one set for a whole chain. Placement then consults and changes the
 * set's contenders. `remove_label` undoes the entries and clears the sets of the neighbours, which
 * need `regroup` again. `ends_` and the sets hold plain pointers, so labels must stay at their
 * address while they are entered.
 */
#include "core/labeling/layout/connection.h"

#include "core/labeling/model/label_symbol_interface.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

namespace Vorl_runtimecore::Labeling {

namespace {

// Families that share one symbol object need no comparison of its properties. Different symbols
// count as alike if size, colour and font name agree.
bool look_alike(const Label_family& a, const Label_family& b) {
    if (a.text() != b.text())
        return false;
    const Label_symbol_interface& one = *a.label_class.get_label_symbol();
    const Label_symbol_interface& other = *b.label_class.get_label_symbol();
    return &one == &other || (one.get_text_size() == other.get_text_size() &&
                              one.get_text_color_RGBA() == other.get_text_color_RGBA() &&
                              one.get_font_name() == other.get_font_name());
}

} // namespace

// The label must have its end points. A neighbour that meets it at both ends is visited twice, so
// `visit` must bear repetition; it must also leave `ends_` alone, because the loop is walking
// through it.
template <class Visit>
void Connection::for_each_neighbour_(const Label_2D& label, const Visit& visit) const {
    for (const Point_2D end : *label.end_points)
        for (auto [entry, last] = ends_.equal_range(end); entry != last; ++entry)
            if (entry->second != &label && look_alike(*entry->second->family, *label.family))
                visit(*entry->second);
}

void Connection::add_label(Label_family& family) {
    // Labels of other placements get no end points, and by that the other methods know to pass
    // over them.
    if (!is_line(family.placement_position()))
        return;
    for (Label_2D& label : family.labels) {
        const Vertices& line = label.get_geometry().points();
        label.end_points = std::array{line.front(), line.back()};
        // A closed line is entered twice under the same point, and `remove_label` erases one entry
        // for each end to match.
        for (const Point_2D end : *label.end_points)
            ends_.emplace(end, &label);
    }
}

// Whatever shared a set with a label hangs on one of its neighbours, so regrouping those replaces
// every set that still points to it.
void Connection::remove_label(Label_family& family) {
    for (Label_2D& label : family.labels) {
        if (!label.end_points)
            continue;
        // This must come before the end points are reset, since they are what leads to the
        // neighbours.
        for_each_neighbour_(label, [](Label_2D& other) { other.connection_set.reset(); });
        for (const Point_2D end : *label.end_points) {
            const auto [first, last] = ends_.equal_range(end);
            ends_.erase(std::find_if(first, last,
                                     [&](const auto& entry) { return entry.second == &label; }));
        }
        label.end_points.reset();
        label.connection_set.reset();
    }
}

void Connection::regroup(Label_2D& label) {
    // A label that has a set was reached from another member, so calling this for every label in
    // turn builds each set once.
    if (!label.end_points || label.connection_set)
        return;
    const auto set = std::make_shared<Connection_set>();
    std::vector<Label_2D*> unvisited;
    const auto join = [&](Label_2D& member) {
        // The test is for this very set and not for any set, so a member that still has an old one
        // is moved over. It also ends the walk in closed chains.
        if (member.connection_set == set)
            return;
        member.connection_set = set;
        set->members.push_back(&member);
        member.need_review |= !member.holds_place;
        // All labels of the chain are members, but only visible ones compete for the place.
        if (member.visible)
            set->contenders.push_back(&member);
        unvisited.push_back(&member);
    };
    join(label);
    while (!unvisited.empty()) {
        // The reference is to the label and not to the vector's slot, so it outlives the
        // `pop_back` and the growth of the vector in `join`.
        const Label_2D& member = *unvisited.back();
        unvisited.pop_back();
        for_each_neighbour_(member, join);
    }
}

bool Connection::should_attempt_placement(const Label_2D& label) {
    return !label.connection_set ||
           std::ranges::none_of(label.connection_set->contenders, [&](const Label_2D* other) {
               return other != &label && prevails(*other, label);
           });
}

// A label that is not placed never prevails. One that is placed without holding its place or
// spanning pieces must be strictly longer: 80 against 80 does not stop the new label.
bool Connection::prevails(const Label_2D& other, const Label_2D& label) {
    return other.is_placed() && (other.holds_place || other.spans_pieces ||
                                 length_of(other.get_geometry()) > length_of(label.get_geometry()));
}

bool Connection::has_placed_label(const Label_2D& label) {
    return label.connection_set &&
           std::ranges::any_of(label.connection_set->contenders, &Label_2D::is_placed);
}

std::vector<Label_2D*> Connection::labels_to_remove(Label_2D& label) {
    if (!label.connection_set)
        return {};
    // The label becomes the only contender, and the former ones are returned without it, so it is
    // never listed for its own removal.
    std::vector<Label_2D*> others = std::exchange(label.connection_set->contenders, {&label});
    std::erase(others, &label);
    return others;
}

std::vector<Points> Connection::joined_lines(const Label_2D& label, double shortest) {
    if (!label.connection_set || label.connection_set->members.size() < 2 ||
        has_placed_label(label))
        return {};
    std::vector<Points> lines;
    // The geometries are copied, so joining them leaves the members' own lines as they are.
    for (const Label_2D* member : label.connection_set->members)
        lines.push_back(member->get_geometry());
    connect_paths(lines);
    // Length is judged after joining, so pieces of 30 and 40 that become one line of 70 pass a
    // limit of 60. The longest line then comes first.
    std::erase_if(lines, [&](const Points& line) { return length_of(line) < shortest; });
    std::ranges::stable_sort(lines, std::greater(), length_of);
    return lines;
}

// Tests whether an end of `set` touches any segment of `other`, as where one street runs into the
// middle of another. It does not look the other way round, which is why `number_sets_` asks in
// both directions.
bool Street_arms::ends_on_(const Connection_set& set, const Connection_set& other,
                           double tolerance) {
    const auto is_on_other = [&](Point_2D end) {
        return std::ranges::any_of(other.members, [&](const Label_2D* member) {
            const Vertices& line = member->get_geometry().points();
            for (std::size_t i = 1; i < line.size(); ++i)
                if (line_closest_pnt_dist_sqr(line[i - 1], line[i], end) <= tolerance * tolerance)
                    return true;
            return false;
        });
    };
    return std::ranges::any_of(set.members, [&](const Label_2D* member) {
        return std::ranges::any_of(*member->end_points, is_on_other);
    });
}

// Unlike `ends_on_`, this accepts only an end that lies near another end.
bool Street_arms::ends_at_(const Connection_set& set, const Connection_set& other,
                           double tolerance) {
    const auto is_at_other = [&](Point_2D end) {
        return std::ranges::any_of(other.members, [&](const Label_2D* member) {
            return std::ranges::any_of(*member->end_points, [&](Point_2D other_end) {
                return Point_2D::distance(end, other_end) <= tolerance;
            });
        });
    };
    return std::ranges::any_of(set.members, [&](const Label_2D* member) {
        return std::ranges::any_of(*member->end_points, is_at_other);
    });
}

void Street_arms::find_sets_() {
    // Many labels share one set, so each set is listed only when it is first met.
    std::unordered_set<const Connection_set*> found;
    for (const Feature_family& feature : features_)
        for (const auto& family : feature.label_families)
            for (const Label_2D& label : family->labels)
                if (label.connection_set && found.insert(label.connection_set.get()).second)
                    sets_of_[family->text()].push_back(label.connection_set.get());
}

void Street_arms::number_sets_(const std::vector<const Connection_set*>& sets, double tolerance,
                               Numbers& numbers, Relation& are_related) {
    constexpr std::size_t most_arms = 40; // more share a height or a width, not a name
    std::vector<const Connection_set*> unvisited;
    for (const Connection_set* first : sets) {
        // The number is the count of entries so far, so it is new but may leave gaps: if A meets B
        // and C stands alone, A and B get 0 and C gets 2. With too many sets each still gets a
        // number of its own, but no pairs are compared.
        if (!numbers.try_emplace(first, int(numbers.size())).second || sets.size() > most_arms)
            continue;
        unvisited = {first};
        while (!unvisited.empty()) {
            const Connection_set& arm = *unvisited.back();
            unvisited.pop_back();
            for (const Connection_set* other : sets) {
                if (numbers.contains(other) ||
                    !(are_related(arm, *other, tolerance) || are_related(*other, arm, tolerance)))
                    continue;
                // Numbers spread from arm to arm, so two sets can share one without touching each
                // other.
                numbers.emplace(other, numbers.at(first));
                unvisited.push_back(other);
            }
        }
    }
}

bool Street_arms::share_number_(const Label_2D& label, const Label_2D& other, Numbers& numbers,
                                Relation& are_related, double distance) {
    const Connection_set* const set = label.connection_set.get();
    const Connection_set* const other_set = other.connection_set.get();
    if (!set || !other_set || set == other_set || !look_alike(*label.family, *other.family))
        return false;
    // The sets are collected once, at the first question, and kept as plain pointers. They must
    // therefore be complete by then and outlive this use.
    if (sets_of_.empty())
        find_sets_();
    // One call numbers all sets of this text, including the other label's, as both texts are
    // equal. The distance counts text heights: 2 with a height of 10 pixels and 0.5 units per
    // pixel gives 10 units. Later calls reuse the numbers, so one map must go with one relation
    // and one distance.
    if (!numbers.contains(set))
        number_sets_(sets_of_.at(label.family->text()),
                     distance * label.family->text_box().get_height() * units_per_pixel_, numbers,
                     are_related);
    return numbers.at(set) == numbers.at(other_set);
}

} // namespace Vorl_runtimecore::Labeling
