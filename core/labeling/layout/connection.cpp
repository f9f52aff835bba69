#include "core/labeling/layout/connection.h"

#include "core/labeling/model/label_symbol_interface.h"

#include <algorithm>
#include <utility>

namespace Vorl_runtimecore::Labeling {

namespace {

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

template <class Visit>
void Connection::for_each_neighbour_(const Label_2D& label, const Visit& visit) const {
    for (const Point_2D end : *label.end_points)
        for (auto [entry, last] = ends_.equal_range(end); entry != last; ++entry)
            if (entry->second != &label && look_alike(*entry->second->family, *label.family))
                visit(*entry->second);
}

void Connection::add_label(Label_family& family) {
    if (!is_line(family.label_class.get_placement_position()))
        return;
    for (Label_2D& label : family.labels) {
        const Vertices& line = label.get_geometry().points();
        label.end_points = std::array{line.front(), line.back()};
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
    if (!label.end_points || label.connection_set)
        return;
    const auto set = std::make_shared<Connection_set>();
    std::vector<Label_2D*> unvisited;
    const auto join = [&](Label_2D& member) {
        if (member.connection_set == set)
            return;
        member.connection_set = set;
        member.need_review |= !member.holds_place;
        if (member.visible)
            set->contenders.push_back(&member);
        unvisited.push_back(&member);
    };
    join(label);
    while (!unvisited.empty()) {
        const Label_2D& member = *unvisited.back();
        unvisited.pop_back();
        for_each_neighbour_(member, join);
    }
}

bool Connection::should_attempt_placement(const Label_2D& label) {
    const auto prevails = [&](const Label_2D* other) {
        return other != &label && other->is_placed() &&
               (other->holds_place ||
                length_of(other->get_geometry()) > length_of(label.get_geometry()));
    };
    return !label.connection_set ||
           std::ranges::none_of(label.connection_set->contenders, prevails);
}

std::vector<Label_2D*> Connection::labels_to_remove(Label_2D& label) {
    if (!label.connection_set)
        return {};
    std::vector<Label_2D*> others = std::exchange(label.connection_set->contenders, {&label});
    std::erase(others, &label);
    return others;
}

} // namespace Vorl_runtimecore::Labeling
