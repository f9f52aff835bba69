#include "core/dromik/evaluators/adjacencies_evaluator.h"

namespace Vorl_runtimecore::Dromik {

std::vector<std::int32_t> get_restrictions_in_use(const Evaluators_settings& leg) {
    const auto& attributes = leg.traversal_result.get_view().get_definition().get_attributes();
    std::vector<std::int32_t> numbers;
    for (std::int32_t i = 0; i < std::ssize(attributes); ++i) {
        if (attributes[i].usage_type == Attribute_type::restriction &&
            std::ranges::count(leg.route_settings.restriction_attributes, attributes[i].name) > 0)
            numbers.push_back(i);
    }
    return numbers;
}

Adjacencies_evaluator::Adjacencies_evaluator()
    : Evaluator_observer(Recognition_data::s_adjacencies_evaluator, Geodatabase::Value_type::null) {
}

void Adjacencies_evaluator::reset_() {
    restrictions_ = get_restrictions_in_use(get_leg_());
    junctions_.assign(get_record_count_(), std::nullopt);
}

bool Adjacencies_evaluator::is_restricted_adjacency_(int record, int adjacent) const {
    return std::ranges::any_of(restrictions_, [&](std::int32_t restriction) {
        return get_path_().get_is_adjacent_edge_element_restricted(record, adjacent, restriction);
    });
}

const Adjacencies_evaluator::Junction& Adjacencies_evaluator::get_adjacencies_(int record) const {
    std::optional<Junction>& known = junctions_.at(record);
    if (known)
        return *known;
    if (get_record_(record).edge_eid < 0)
        return known.emplace();

    const Traversal_result& path = get_path_();
    const auto reverse = [&](int of) {
        const std::int64_t edge = of < get_record_count_() ? get_record_(of).edge_eid : -1;
        return edge < 0 ? edge : get_view_().get_edge_in_other_direction(edge);
    };
    const std::int64_t back = reverse(record);
    const std::int64_t back_next = reverse(record + 1);

    // A feature is there twice where a hyperedge lies over its edges.
    std::vector<std::tuple<bool, Source_object, Geodatabase::Edge_direction>> seen;
    Junction junction;
    const int count = int(path.get_adjacent_edge_count(record));
    for (int k = 0; k < count; ++k) {
        const std::int64_t edge = path.get_adjacent_edge_element_info(record, k).eid;
        const bool outgoing = path.get_is_adjacent_edge_element_outgoing(record, k);
        if (edge == (outgoing ? back : back_next))
            continue;
        const std::tuple way(outgoing, path.get_adjacent_edge_source_info(record, k),
                             get_view_().get_edge_direction(edge));
        if (std::ranges::count(seen, way) > 0)
            continue;
        seen.push_back(way);
        (outgoing ? junction.outgoing : junction.incoming)[!is_restricted_adjacency_(record, k)]
            .push_back(k);
    }
    return known.emplace(std::move(junction));
}

Evaluator_base::Numbers Adjacencies_evaluator::get_outgoing_adjacents(int record,
                                                                      bool unrestricted) const {
    return get_adjacencies_(record).outgoing[unrestricted];
}

Evaluator_base::Numbers Adjacencies_evaluator::get_incoming_adjacents(int record,
                                                                      bool unrestricted) const {
    return record == 0 ? Numbers() : get_adjacencies_(record - 1).incoming[unrestricted];
}

void Adjacencies_evaluator::get_edge_info(int record, Numbers& adjacents) const {
    for (const Numbers& some : get_adjacencies_(record).outgoing)
        adjacents.insert(adjacents.end(), some.begin(), some.end());
    std::ranges::sort(adjacents);
}

void Adjacencies_evaluator::get_edge_info(int record, std::int32_t& count) const {
    const Junction& junction = get_adjacencies_(record);
    count = std::int32_t(junction.outgoing[0].size() + junction.outgoing[1].size());
}

} // namespace Vorl_runtimecore::Dromik
