#include "core/dromik/evaluators/road_name.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// By how much a difference in each part makes two names differ.
constexpr int g_components[Road_name::component_count] = {1, 3, 3, 1, 2, 1, 1, 1};

Road_names::iterator find_like_alternate(Road_names& names, const Road_name& wanted) {
    return std::find_if(names.begin() + 1, names.end(),
                        [&](const Road_name& name) { return wanted.compare(name) <= 1; });
}

// Gives a record its neighbour's primary name if it has that or nearly that, but not if the road
// goes on as `next` under the record's own name alone.
void follow_primary_name(const Road_name& primary, Road_names& names, Road_names* next) {
    int difference = primary.compare(names[0]);
    if (difference >= 2) {
        const auto alternate = find_like_alternate(names, primary);
        if (alternate == names.end() || alternate->is_empty())
            return;
        if (next && names[0].compare(next->front()) <= 1 &&
            find_like_alternate(*next, *alternate) == next->end())
            return;
        std::swap(names[0], *alternate);
        difference = primary.compare(names[0]);
    }
    if (difference == 1)
        names[0] = primary;
}

void follow_neighbour(const Road_names& neighbour, bool is_neighbour_ramp, Road_names& names,
                      bool is_ramp, Road_names* next) {
    const auto is_own = [&](const Road_name& name) { return names[0].compare(name) <= 1; };
    if (is_ramp && !names[0].is_empty() &&
        std::any_of(neighbour.begin() + 1, neighbour.end(), is_own))
        names = neighbour;
    else if (is_ramp || !is_neighbour_ramp)
        follow_primary_name(neighbour[0], names, next);
}

} // namespace

const std::string& Road_name::get_component(Component_type type) const {
    static const std::string empty;
    return components[type] ? *components[type] : empty;
}

bool Road_name::is_empty() const {
    return std::ranges::none_of(components,
                                [](const auto& part) { return part && !part->empty(); });
}

int Road_name::compare(const Road_name& other) const {
    // Where a source keeps only full names, those must tell the roads apart.
    if (get_component(street_name).empty() && other.get_component(street_name).empty() &&
        get_component(full_name) != other.get_component(full_name))
        return 3;
    int difference = 0;
    for (int type = 0; type < component_count; ++type) {
        if (g_components[type] > difference && components[type] != other.components[type])
            difference = g_components[type];
    }
    return difference;
}

void sort_road_names(std::vector<Road_names>& records, const std::vector<bool>& are_ramps) {
    const std::size_t count = records.size();
    for (std::size_t i = 1; i < count; ++i) {
        follow_neighbour(records[i - 1], are_ramps[i - 1], records[i], are_ramps[i],
                         i + 1 < count ? &records[i + 1] : nullptr);
    }
    for (std::size_t i = count; i-- > 1;) {
        follow_neighbour(records[i], are_ramps[i], records[i - 1], are_ramps[i - 1], nullptr);
    }
}

} // namespace Vorl_runtimecore::Dromik
