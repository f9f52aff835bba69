/*
 * Finds the path of least weighted cost between two stops by growing labels from both ends, or
 * from one end when costs depend on the time, and then writes that path out step by step.
 * find_shortest_path places the stops in terminals_, search_ chooses the way to search, and start_
 * has to reset best_ and the fronts before a label is expanded. As the fronts expand,
 * Side_observer offers complete paths to best_, whose cost in turn tells the loops when to stop.
 * best_ points at the fronts' labels, so the result is filled from it before another search
 * starts.
 */
#include "core/dromik/search/shortest_path_search.h"

#include "core/geodatabase/base/exceptions.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {

// A Side_observer notes the paths that one side's search completes: where it comes to the other
// stop, and where it comes to an edge that the other side has labelled.
class Shortest_path_search::Side_observer {
public:
    // terminals_ must already hold both stops, as goal_ refers to an element of that vector.
    Side_observer(Shortest_path_search& search, int side)
        : search_(search), side_(side), goal_(search.terminals_[!side]) {}

    static constexpr bool needs_every_label = false;

    bool wants(std::int64_t edge) const { return goal_.find(edge); }

    // Call it only for an edge that wants() accepts, since the goal's position there is used
    // without a check. The path ends part of the way along this edge, so the offer names the edge
    // itself and the label before it.
    void entered(const Search_front::Entry& entry) const {
        const std::int64_t edge = entry.range.eid;
        if (const auto cost = search_.fronts_[side_].get_cost_to(entry, goal_.find(edge)->position))
            offer_(*cost, entry.parent, edge, nullptr);
    }

    void reached(const Search_record& label) const {
        // A stop on an edge has the junction -1, and a label may have it too. Without the first
        // test, the two would match as if the goal were reached.
        if (label.junction != -1 && label.junction == goal_.junction)
            offer_(label.cost, &label, -1, nullptr);
    }

    void labelled(const Search_record& label, const Search_front::Entry& entry,
                  double junction_cost) const {
        // A label may end at the other stop whether or not the sides may meet, so this comes
        // before the early return.
        reached(label);
        if (!search_.may_meet_ || label.junction == -1)
            return;
        // Both values are noted before the other side is asked, because the stop rule in
        // search_from_both_sides_ also covers paths that have not met yet.
        search_.dearest_junction_ = std::max(search_.dearest_junction_, junction_cost);
        search_.met_interior_edge_ |= label.is_interior;
        const Search_record* other =
            label.is_between_turns() ? search_.fronts_[!side_].find(label) : nullptr;
        if (!other || other->junction == -1)
            return;
        // Both halves contain the cost of the junction where they join, so it is taken off once.
        // With 5 for this side's way to the edge, 7 for the other side's label and 1 for the
        // junction, the path costs 5 + 7 - 1 = 11.
        const Path_cost twice = search_.fronts_[side_].get_junction_cost(other->junction);
        offer_({entry.cost.plain + other->cost.plain - twice.plain,
                entry.cost.weighted + other->cost.weighted - twice.weighted},
               entry.parent, -1, other);
    }

private:
    void offer_(Path_cost cost, const Search_record* own, std::int64_t edge,
                const Search_record* other) const {
        // The first of several equally dear paths stays. Whichever side makes the offer, the label
        // from the path's start goes first, and collect_steps_ relies on that.
        if (cost.weighted < search_.best_.cost.weighted)
            search_.best_ = {cost, {side_ == 0 ? own : other, side_ == 0 ? other : own}, edge};
    }

    Shortest_path_search& search_;
    int side_;
    const Terminal& goal_;
};

Shortest_path_search::Shortest_path_search(const Transportation_network_view& view,
                                           Open_junctions open_junctions)
    : view_(view), given_open_junctions_(std::move(open_junctions)), fronts_{Search_front(view),
                                                                             Search_front(view)} {}

bool Shortest_path_search::find_shortest_path(const Stop& origin, const Stop& destination,
                                              const Search_settings& settings,
                                              Traversal_result& result, Solve_conditions& warnings,
                                              bool forward) {
    // Throws std::out_of_range when no cost attribute is given, so later code may take the first
    // one without a check.
    const Search_settings::Cost_attribute& impedance = settings.cost_attributes.at(0);
    if (!forward && impedance.start_time && settings.cost_attributes.size() > 1) {
        throw std::runtime_error("Shortest_path_search currently supports only a single cost "
                                 "attribute for backward time-dependent shortest paths.");
    }
    terminals_.clear();
    // The path's start comes first and its end second, which makes the index in terminals_ the
    // same as the side. Without `forward`, the origin is therefore side 1.
    for (const Stop* stop : {forward ? &origin : &destination, forward ? &destination : &origin}) {
        const Curb_approach approach = stop->curb_approach == Curb_approach::no_uturn
                                           ? stop->effective_curb_approach
                                           : stop->curb_approach;
        if (!terminals_.emplace_back(view_, stop->network_location, approach, impedance.number)
                 .is_usable())
            return false;
    }

    // The second argument is the side of the origin, the stop whose time is known: 0 with
    // `forward` and 1 without.
    search_(settings, !forward, settings.use_hierarchy);
    // The greater roads need not be connected among themselves.
    if (best_.cost.weighted == unbounded &&
        (fronts_[0].has_filtered() || fronts_[1].has_filtered()))
        search_(settings, !forward, false);
    if (best_.cost.weighted == unbounded)
        return false;
    populate_traversal_result_(settings, forward, result, warnings);
    return true;
}

void Shortest_path_search::search_(const Search_settings& settings, int origin_side,
                                   bool use_hierarchy) {
    const Search_settings::Cost_attribute& impedance = settings.cost_attributes[0];
    const Cost_clock clock(view_, impedance.number, impedance.start_time,
                           impedance.seconds_per_unit,
                           origin_side == 0 ? Time_usage::departure : Time_usage::arrival);
    // The two halves can be added up only if the cost of an edge is the same at whatever time it
    // is reached.
    may_meet_ = !clock.is_time_dependent();
    const bool has_levels = use_hierarchy && view_.get_max_edge_hierarchy_value() > 1;
    const bool may_be_guided = may_meet_ && !has_levels;
    Search_guide guide;
    if (may_be_guided && view_.has_least_cost_for_distance(impedance.number))
        guide = make_guide_(impedance.number);
    start_(clock, origin_side, use_hierarchy, guide);
    if (!may_meet_) {
        open_junctions_near_(1 - origin_side);
        return search_from_one_side_(origin_side);
    }

    // A guide wants a look at all edges first. That pays for a search that has seen much of the
    // network without an end, and begins anew then.
    const int first_side = use_hierarchy ? 1 - origin_side : origin_side;
    // At least 1000 labels, or an eighth of the junctions if that is more: a network of 4,000
    // junctions gets 1000 and one of 80,000 gets 10,000.
    const std::int64_t patience =
        std::max(std::int64_t(1000), view_.get_element_count(Element_type::junction) / 8);
    if (search_from_both_sides_(first_side, may_be_guided && !guide ? patience : INT64_MAX))
        return;
    guide = make_guide_(impedance.number);
    // With a guide the search starts afresh and drops the best path so far. Without one, the
    // fronts and best_ are left as they are and the next call goes on from there.
    if (guide)
        start_(clock, origin_side, use_hierarchy, guide);
    search_from_both_sides_(first_side, INT64_MAX);
}

Search_guide Shortest_path_search::make_guide_(std::int32_t attribute) const {
    std::array<Geodatabase::Network_place, 2> places;
    for (const int side : {0, 1}) {
        const Terminal& terminal = terminals_[side];
        // A stop on an edge is represented by the junction where its first edge begins.
        places[side] = view_.get_junction_place(
            terminal.junction != -1 ? terminal.junction
                                    : view_.get_from_to_junctions(terminal.positions[0].eid).first);
    }
    return {places[0], places[1], view_.get_least_cost_for_distance(attribute)};
}

void Shortest_path_search::start_(const Cost_clock& clock, int origin_side, bool use_hierarchy,
                                  const Search_guide& guide) {
    best_ = {};
    greatest_lead_ = guide.get_greatest_lead();
    met_interior_edge_ = false;
    dearest_junction_ = 0;
    open_junctions_ = given_open_junctions_;

    // While the origin's side is being set up, the other front has not yet been started for this
    // search. Only checks that do without the other front's labels are made here, so labelled() is
    // not called.
    for (const int side : {origin_side, 1 - origin_side}) {
        Search_front& front = fronts_[side];
        front.start(terminals_[side], side == 0, side == origin_side ? clock : clock.without_time(),
                    use_hierarchy, open_junctions_, guide);
        // Without the time, this side's costs are no true path costs, so it must not offer a path.
        if (side != origin_side && !may_meet_)
            continue;
        const Side_observer observer(*this, side);
        // These offers cover paths that need no expansion, such as one between two places on the
        // same edge.
        for (const Search_front::Entry& entry : front.get_start_entries()) {
            if (observer.wants(entry.range.eid))
                observer.entered(entry);
        }
        for (const Search_record* label : front.get_start_labels()) {
            observer.reached(*label);
            if (label->junction != -1) {
                // Start labels do not pass through labelled() here, so their junction costs have
                // to be counted now for the stop rule to hold.
                dearest_junction_ =
                    std::max(dearest_junction_, front.get_junction_cost(label->junction).weighted);
            }
        }
    }
}

void Shortest_path_search::advance_(int side) {
    const Search_record& label = fronts_[side].pop();
    fronts_[side].update_hierarchical_filtering(label);
    fronts_[side].expand(label, Side_observer(*this, side));
}

// Returns false when it has expanded that many labels and is not done; it can then go on.
bool Shortest_path_search::search_from_both_sides_(int side, std::int64_t most_labels) {
    // A path that neither side has seen has an unexpanded label of each, which have at most the
    // cost of one junction in common.
    for (; !fronts_[0].empty() && !fronts_[1].empty(); side = 1 - side) {
        // A limit of 2 expands two labels and returns false on the third round, before anything is
        // popped, so the fronts stay fit to go on.
        if (most_labels-- == 0)
            return false;
        const double from_start = fronts_[0].get_top_key();
        const double from_end = fronts_[1].get_top_key();
        // A key exceeds its label's cost by at most greatest_lead_. With a best path of 10 and a
        // lead of 3, a side whose least key is 13 has only labels of cost 10 or more left and
        // cannot add a better path.
        if (std::max(from_start, from_end) >= best_.cost.weighted + greatest_lead_)
            return true;
        // With keys 6 and 5 and a dearest junction of 1, an unseen path costs at least 6 + 5 - 1 =
        // 10, so a best path of 10 stands. This bound assumes that the sides can meet, hence the
        // break to the step below instead of a return.
        if (from_start + from_end - dearest_junction_ >= best_.cost.weighted)
            break;
        advance_(side);
    }

    // The sides cannot meet in the middle of a turn, so those turns are followed to their ends.
    Search_front& front = fronts_[0];
    // If side 1 has run empty, it has followed its own labels as far as they lead, and side 0 need
    // not finish any turn for it.
    if (!met_interior_edge_ || fronts_[1].empty())
        return true;
    // Labels outside a turn are popped and dropped, so this front cannot be searched further
    // afterwards. Once a turn ends, labelled() can find the other side's label and offer the
    // joined path.
    while (!front.empty() && front.get_top_key() < best_.cost.weighted + greatest_lead_) {
        if (const Search_record& label = front.pop(); label.is_interior)
            front.expand(label, Side_observer(*this, 0));
    }
    return true;
}

// A search from one side alone would pass by the lesser roads that lead to the other stop.
void Shortest_path_search::open_junctions_near_(int side) {
    Search_front& front = fronts_[side];
    Open_junctions near;
    // Expands from the far stop until the front leaves the lowest level, noting each junction on
    // the way. The passive observer offers no paths, because costs on this side lack the time.
    while (!front.empty() && front.get_hierarchy_level() > 1) {
        const Search_record& label = front.pop();
        front.update_hierarchical_filtering(label);
        near.insert(label.junction);
        front.expand(label, Passive_observer());
    }
    // This is the object that start_ passed to both fronts. start_ sets it back to the given
    // junctions, so those found for one leg do not pile up in the next.
    open_junctions_.merge(near);
}

void Shortest_path_search::search_from_one_side_(int side) {
    // The first path offered need not be the best, as an edge is offered as soon as it is entered.
    // The search ends when no open label is cheaper. No lead is added, since this search runs
    // without a guide.
    while (!fronts_[side].empty() && fronts_[side].get_top_key() < best_.cost.weighted)
        advance_(side);
}

// The path in the order of travel. It starts with a step without an edge if it starts at a
// junction.
std::vector<Shortest_path_search::Step> Shortest_path_search::collect_steps_() const {
    std::vector<Step> steps;
    // Parents lead back to the start, so these steps are gathered in reverse and turned round.
    for (const Search_record* label = best_.labels[0]; label; label = label->parent)
        steps.push_back({label->edge, label->junction});
    std::ranges::reverse(steps);

    const Search_record* rest = best_.labels[1];
    // Adds the edge on which the path was completed, or the start junction if side 1 found the
    // whole path alone. If side 1 comes by edge 5 to the start junction 7 from junction 9, the
    // steps are {-1, 7} and {5, 9}.
    if (best_.edge != -1 || steps.empty())
        steps.push_back({best_.edge, rest ? rest->junction : -1});
    // Side 1's labels name the junction nearer to the start, so the junction at an edge's end is
    // that of the parent. A label without an edge is the end junction itself, which the step
    // before has already named.
    for (; rest && rest->edge != -1; rest = rest->parent)
        steps.push_back({rest->edge, rest->parent ? rest->parent->junction : -1});
    return steps;
}

// The turn from one step into the next edge, or -1.
std::int64_t Shortest_path_search::find_turn_(const Step& previous, std::int64_t turn_anchor,
                                              std::int64_t edge) {
    if (turn_anchor == -1)
        return -1;
    // The hierarchy limit is lifted so that the next edge is found whatever its level. The list
    // goes into a member that is reused from step to step.
    view_.query_traversable_adjacencies(previous.junction, previous.edge, turn_anchor, true,
                                        Transportation_network_view::no_hierarchy_limit,
                                        adjacencies_);
    for (const Adjacency& adjacency : adjacencies_) {
        if (adjacency.edge_range.eid == edge)
            return adjacency.turn_eid;
    }
    return -1;
}

// The search went by what the junctions list. In a damaged network the edge's own line may tell
// otherwise, and the route would jump. -1 stands for a place on the edge.
void Shortest_path_search::require_edge_between_(std::int64_t from, std::int64_t edge,
                                                 std::int64_t to) const {
    const auto [start, end] = view_.get_from_to_junctions(edge);
    if ((from != -1 && from != start) || (to != -1 && to != end)) {
        throw Geodatabase::Transportation_network_corrupt_exception(
            "Shortest_path_search::require_edge_between_", Common::Library::dromik);
    }
}

// A step's edge and junction, with their features.
Traversal_result_record Shortest_path_search::make_record_(const std::vector<Step>& steps,
                                                           std::size_t i) const {
    Traversal_result_record record;
    const std::int64_t edge = record.edge_eid = steps[i].edge;
    record.junction_eid = steps[i].junction;
    // The index matters as well as the edge, since a path may come back to the edge it began on.
    // From 0.75 round to 0.25 on one edge, the first record starts at 0.75, the last ends at 0.25,
    // and neither takes the other's position.
    if (const Edge_position* start = terminals_[0].find(edge); start && i == 0)
        record.edge_from_position = start->position;
    if (const Edge_position* end = terminals_[1].find(edge); end && i + 1 == steps.size())
        record.edge_to_position = end->position;
    if (edge != -1) {
        require_edge_between_(i > 0 ? steps[i - 1].junction : -1, edge, steps[i].junction);
        record.edge_source = view_.get_source_object_for_edge(
            Edge_range{edge, record.edge_from_position, record.edge_to_position});
    }
    if (record.junction_eid != -1)
        record.junction_source = view_.get_source_object_for_junction(record.junction_eid);
    return record;
}

void Shortest_path_search::populate_traversal_result_(const Search_settings& settings, bool forward,
                                                      Traversal_result& result,
                                                      Solve_conditions& warnings) {
    std::vector<std::string> names;
    std::vector<Cost_clock> clocks;
    for (auto [name, number, seconds_per_unit, start_time] : settings.cost_attributes) {
        // The totals are summed in the order of travel, so an arrival time is first turned into a
        // departure. Arriving at 08:00:00 after 2.5 units of 60 seconds means leaving at 07:57:30.
        // The loop variable is a copy, and the settings keep their time.
        if (start_time && !forward)
            start_time = add_seconds(*start_time, -best_.cost.plain * seconds_per_unit);
        names.push_back(name);
        clocks.emplace_back(view_, number, start_time, seconds_per_unit, Time_usage::departure);
    }
    std::vector<double> totals(clocks.size());
    std::set<std::int32_t> avoided;
    const auto pass = [&](Element_type type, const Edge_range& element,
                          Traversal_result_record::Values& values,
                          std::vector<std::string>& restrictions) {
        // Sized before the early return, so that a record without a turn or junction still has one
        // value for each attribute.
        values.resize(clocks.size());
        if (element.eid == -1)
            return;
        for (std::size_t k = 0; k < clocks.size(); ++k) {
            values[k] = type == Element_type::edge ? clocks[k].get_edge_cost(element, totals[k])
                        : type == Element_type::turn
                            ? clocks[k].get_turn_cost(element.eid, totals[k])
                            : clocks[k].get_junction_cost(element.eid, totals[k]);
            // Added at once, because the clocks take the total so far as the moment at which the
            // next element is reached.
            totals[k] += values[k];
        }
        restrictions = get_applicable_restriction_names(settings, type, element.eid, avoided);
    };

    const std::vector<Step> steps = collect_steps_();
    result.start_editing(names);
    result.records.reserve(steps.size());
    std::int64_t turn_anchor = -1;
    for (std::size_t i = 0; i < steps.size(); ++i) {
        Traversal_result_record record = make_record_(steps, i);
        if (i > 0)
            record.turn_eid = find_turn_(steps[i - 1], turn_anchor, record.edge_eid);
        if (record.turn_eid != -1)
            record.turn_source = view_.get_source_object_for_turn(record.turn_eid);
        // Turn, edge and junction follow in the order of travel. Another order would give
        // time-dependent costs the wrong moment.
        pass(Element_type::turn, {record.turn_eid}, record.turn_values, record.turn_restrictions);
        pass(Element_type::edge,
             {record.edge_eid, record.edge_from_position, record.edge_to_position},
             record.edge_values, record.edge_restrictions);
        pass(Element_type::junction, {record.junction_eid}, record.junction_values,
             record.junction_restrictions);
        if (record.edge_eid != -1) {
            // Updated only after find_turn_ has run, which needs the anchor as it was before this
            // step's edge was taken.
            turn_anchor = get_turn_anchor(view_.get_turn_participation_type(record.edge_eid),
                                          record.edge_eid, turn_anchor);
        }
        result.add_record(std::move(record));
    }
    result.stop_editing(std::move(totals));
    // One warning covers the whole path, with each restriction's position named once and in
    // ascending order.
    if (!avoided.empty())
        warnings.push_back(
            {Solve_code::traversed_soft_restriction_element, {avoided.begin(), avoided.end()}});
}

std::vector<std::string>
Shortest_path_search::get_applicable_restriction_names(const Search_settings& settings,
                                                       Element_type type, std::int64_t eid,
                                                       std::set<std::int32_t>& positions) const {
    std::vector<std::string> names;
    for (std::int32_t i = 0; i < std::ssize(settings.restriction_attributes); ++i) {
        const auto& [name, number] = settings.restriction_attributes[i];
        // A factor of 1 makes nothing dearer and is not reported. With a factor of 1.3, the
        // restriction is named if its value for this element is true.
        if (view_.get_restriction_attribute_penalty_factor(number) > 1 &&
            view_.get_attribute_value(type, eid, number).as_bool()) {
            names.push_back(name);
            positions.insert(i);
        }
    }
    return names;
}

} // namespace Vorl_runtimecore::Dromik
