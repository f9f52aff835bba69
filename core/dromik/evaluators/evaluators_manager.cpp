/*
 * Builds the evaluators that a style needs on a network, and points them at a new leg on each
 * update. The constructor works in stages, because later evaluators hold references to earlier
 * ones, found through the reference table or kept members: costs and shapes come first, then
 * names, times, junction angles and signposts, and last the facts, whose rules are bound to what
 * the table holds by then. An update turns the shared caches to the new path before the
 * evaluators, and the name generator after them, because it reads some of them.
 */
#include "core/dromik/evaluators/evaluators_manager.h"

#include "core/dromik/evaluators/angle_evaluators.h"
#include "core/dromik/evaluators/directions_rule.h"
#include "core/dromik/evaluators/path_evaluators.h"
#include "core/dromik/evaluators/shape_evaluators.h"
#include "core/dromik/evaluators/stop_evaluators.h"
#include "core/dromik/evaluators/time_evaluators.h"
#include "core/dromik/model/attribute_units_converter.h"
#include "core/dromik/model/dromik_exception.h"
#include "core/geodatabase/network/transportation_network.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Keys = Recognition_data;

// A Rule_based_evaluator says whether a rule holds for the step into a record.
class Rule_based_evaluator final : public Evaluator_observer {
public:
    Rule_based_evaluator(std::string key, Directions_rule rule)
        : Evaluator_observer(std::move(key), Value_type::null), rule_(std::move(rule)) {}

    // The step into record 5 is judged as the change from 4 to 5. Record 0 has none before it, so
    // it is compared with itself, from 0 to 0. The context's recognition result stays null here.
    bool get_fact(int, int record) const override {
        return rule_.evaluate({std::max(0, record - 1), record});
    }

private:
    Directions_rule rule_;
};

[[noreturn]] void throw_unfit_network(std::string message, Solve_code code) {
    throw Dromik_exception(Exception_value::invalid_network, std::move(message), {{code}});
}

int find_length_attribute(const Transportation_network_definition& network) {
    const std::string& name = network.get_directions().length_attribute_name;
    const int attribute = network.find_attribute(name);
    // An empty name is refused whatever the lookup returns; the two cases differ in message but
    // share a code.
    if (name.empty() || attribute < 0) {
        throw_unfit_network(name.empty() ? "Directions length attribute cannot be empty."
                                         : "Specified directions length attribute cannot be found.",
                            Solve_code::invalid_directions_distance_attribute);
    }
    return attribute;
}

int find_road_class_attribute(const Transportation_network_definition& network) {
    const std::string& name = network.get_directions().road_class_attribute_name;
    // The road class is optional: without a name the index is -1, while a name that the network
    // does not know is an error.
    if (name.empty())
        return -1;
    const int attribute = network.find_attribute(name);
    if (attribute < 0) {
        throw_unfit_network("Specified directions road class attribute cannot be found.",
                            Solve_code::invalid_directions_road_class_attribute);
    }
    return attribute;
}

} // namespace

Evaluators_manager::Evaluators_manager(const Style& style,
                                       const std::shared_ptr<Transportation_network>& network,
                                       const Route_settings& settings, const Network_metric& metric)
    : references_(Keys::required_key_count) {
    // The table begins as null slots for the required keys, so a stage may dereference a slot only
    // after the stage that fills it. Moving a stage up can therefore break the ones that read its
    // results.
    const Transportation_network_definition& definition = network->get_definition();
    add_path_evaluators_(style, definition, settings.directions_time_attribute);
    add_field_evaluators_(style, definition.get_directions().source_directions);
    add_stop_and_time_evaluators_();
    add_junction_evaluators_(metric);
    if (signposts_.initialize(network))
        add_signpost_evaluators_();
    add_facts_(style);
}

// A required key has a fixed slot, which a later evaluator of the same name would take over;
// others are appended behind the slots. The table's plain pointers stay valid as the owning list
// grows, since the evaluators themselves do not move.
void Evaluators_manager::attach_(std::unique_ptr<Evaluator_observer> evaluator) {
    const auto required = required_keys_.find(evaluator->get_name());
    if (required == required_keys_.end())
        references_.push_back(evaluator.get());
    else
        references_[required->second] = evaluator.get();
    evaluators_.push_back(std::move(evaluator));
}

template <class Evaluator, class... Arguments>
const Evaluator& Evaluators_manager::add_(Arguments&&... arguments) {
    auto evaluator = std::make_unique<Evaluator>(std::forward<Arguments>(arguments)...);
    // The typed reference is taken before ownership moves away, so that callers can pass the
    // evaluator on to others that read it.
    const Evaluator& added = *evaluator;
    attach_(std::move(evaluator));
    return added;
}

void Evaluators_manager::add_path_evaluators_(const Style& style,
                                              const Transportation_network_definition& network,
                                              const std::string& time_attribute) {
    // An empty name still adds an evaluator, with attribute -1, so that its key can be looked up.
    // A given name must be found in the network and its key among the style's attributes, or
    // construction fails.
    const auto add_cost = [&](const char* key, const std::string& name) -> const Evaluator_base& {
        const int attribute = name.empty() ? -1 : network.find_attribute(name);
        if (!name.empty() &&
            (attribute < 0 || !find_style_attribute(style.network.attributes, key)))
            throw std::runtime_error("Invalid cost specified: " + name);
        return add_<Cost_evaluator_ex>(key, network, attribute);
    };
    const auto& length = network.get_attributes()[find_length_attribute(network)];
    // The name stage needs these units for the widest road and for the plugin, so they are set
    // before it runs.
    length_units_ = length.units;
    // The argument is evaluated first, so the length evaluator is attached ahead of the one that
    // reads it. The shape evaluator below relies on the same order.
    add_<Cumulative_length_evaluator>(add_cost(Keys::s_length_evaluator, length.name));
    add_cost(Keys::s_time_evaluator, time_attribute);
    add_<Road_class_evaluator>(find_road_class_attribute(network));

    add_<Records_count_evaluator>();
    add_<Sid_evaluator>();
    add_<Eid_evaluator>();
    add_<Oid_evaluator>();
    add_<Position_difference_evaluator>();
    add_<Edge_position_evaluator>(Keys::s_from_position_evaluator,
                                  &Traversal_result_record::edge_from_position);
    add_<Edge_position_evaluator>(Keys::s_to_position_evaluator,
                                  &Traversal_result_record::edge_to_position);
    add_<Delta_Z_evaluator>(add_<Shape_evaluator>());
    add_<Violated_restrictions_evaluator>();
    add_<Oneway_fact_evaluator>();
}

void Evaluators_manager::add_field_evaluators_(const Style& style,
                                               const std::vector<Source_directions>& sources) {
    const Style_attributes& attributes = style.network.attributes;
    if (auto areas = Field_evaluator_factory::create_admin_area_field(attributes, sources))
        attach_(std::move(areas));
    for (auto& mapped : Field_evaluator_factory::create_mapping_fields(attributes, sources))
        attach_(std::move(mapped));

    std::optional<Fix_unnamed_plugin> fix_unnamed;
    for (const auto& plugin : style.network.plugins) {
        // The first plugin with this id wins; later ones are skipped, whatever their sensitivity.
        if (!fix_unnamed && plugin.id == Directions_name_generator::s_fix_unnamed_plugin)
            fix_unnamed.emplace(plugin.sensitivity, length_units_);
    }
    // The evaluators below keep a reference to this generator, so it must not be emplaced again
    // while they live.
    Directions_name_generator& names =
        names_.emplace(attributes, sources, fix_unnamed,
                       Attribute_units_converter::miles(Keys::s_widest_road).to(length_units_));
    // The index of a key is also the position that the generator is asked for, so the two must
    // keep the same order.
    for (std::size_t i = 0; i < names.get_names().size(); ++i)
        add_<Road_name_evaluator>(names.get_names()[i], names, i, Road_name::full_name);
    // This gives just the street part of the primary name, at position 0. The pointer is kept for
    // the way back evaluator, which is added two stages later.
    base_name_ =
        &add_<Road_name_evaluator>(Keys::s_base_name_evaluator, names, 0, Road_name::street_name);
    add_<Road_name_evaluator>(Keys::s_direction_component_evaluator, names, 0,
                              Road_name::highway_direction);
}

void Evaluators_manager::add_stop_and_time_evaluators_() {
    add_<Stops_evaluator>(Keys::s_stops_evaluator, Stops_evaluator::Ends::both);
    add_<Stops_evaluator>(Keys::s_begin_stops_position_evaluator, Stops_evaluator::Ends::begin);
    add_<Stops_evaluator>(Keys::s_end_stops_position_evaluator, Stops_evaluator::Ends::end);
    add_<Stop_name_evaluator>();
    add_<Stops_side_evaluator>();
    add_<Stop_type_evaluator>();
    add_<Stop_time_evaluator>(Keys::s_stop_arrive_time_evaluator, &Stop::arrive_time, Date_time());
    add_<Stop_time_evaluator>(Keys::s_stop_depart_time_evaluator, &Stop::depart_time, Date_time());
    add_<Stop_time_evaluator>(Keys::s_stop_UTC_arrive_time_evaluator, &Stop::utc_arrive_time,
                              Date_time());
    add_<Stop_time_evaluator>(Keys::s_stop_UTC_depart_time_evaluator, &Stop::utc_depart_time,
                              Date_time());
    add_<Stop_time_evaluator>(Keys::s_stop_time_window_start, &Stop::time_window_start,
                              Date_time::min());
    add_<Stop_time_evaluator>(Keys::s_stop_time_window_end, &Stop::time_window_end,
                              Date_time::max());
    add_<Stop_wait_time>();

    // The path stage has added the time evaluator even if the settings name no time attribute, so
    // this slot can be dereferenced.
    const Evaluator_base& time = *references_[Keys::time];
    add_<Stop_stay_time_evaluator>(time);
    const Evaluator_base& utc_time = add_<UTC_arrival_time_evaluator>(time);
    // The shift reads both times, and the local one is itself built on UTC, so the local evaluator
    // is attached first, as an argument.
    add_<UTC_shift_evaluator>(utc_time, add_<Local_arrival_time_evaluator>(utc_time));
}

void Evaluators_manager::add_junction_evaluators_(const Network_metric& metric) {
    using Azimuths = Azimuth_calculator::Azimuths;
    // The shape and road class slots were filled by the path stage. One calculator serves the
    // azimuth, curve and turn evaluators, so a single reset per leg covers them all.
    Azimuth_calculator& azimuths =
        azimuths_.emplace(*references_[Keys::shape], *references_[Keys::road_class], metric);
    add_<Azimuth_evaluator>(Keys::s_from_azimuth_evaluator, azimuths, &Azimuths::first);
    add_<Azimuth_evaluator>(Keys::s_to_azimuth_evaluator, azimuths, &Azimuths::second);
    add_<Curve_angle_evaluator>(azimuths);

    const Adjacencies_evaluator& adjacencies = add_<Adjacencies_evaluator>();
    // The turn angle also reads the road names, which is why the field stage must have run before
    // this one.
    const auto& turn_angle = add_<Turn_angle_evaluator>(azimuths, adjacencies, *names_);
    add_<Own_fork_evaluator>(turn_angle);
    // The pointer is kept because the intersection fact, if the style asks for it, is built on
    // this evaluator in the last stage.
    from_valency_ = &add_<Valency_evaluator>(adjacencies, true);
    add_<Valency_evaluator>(adjacencies, false);
    add_<Fork_side_evaluator>(turn_angle, adjacencies);
    add_<Way_back_evaluator>(*references_[Keys::shape], *base_name_, adjacencies, metric);
}

void Evaluators_manager::add_signpost_evaluators_() {
    using Sign = Signpost_cache::Signpost_data;
    using Texts_evaluator = Signpost_text_evaluator<Evaluator_base::Texts>;
    // These evaluators share one cache, which an update turns to the new path before it reaches
    // them.
    add_<Signpost_evaluator>(signposts_);
    add_<Signpost_text_evaluator<std::string>>(Keys::s_exit_name_evaluator, signposts_,
                                               &Sign::exit_name);
    add_<Texts_evaluator>(Keys::s_branch_evaluator, signposts_, &Sign::branches);
    add_<Texts_evaluator>(Keys::s_destination_evaluator, signposts_, &Sign::destinations);
}

// A fact that needs something that the network lacks is left out.
void Evaluators_manager::add_facts_(const Style& style) {
    // Each fact joins the table once added, so a rule can name facts listed before it but not
    // those after. A rule that cannot be bound skips its fact, and so does an empty rule, except
    // for the intersection fact, which is built in. A malformed rule throws out of the
    // constructor.
    for (const auto& fact : style.facts) {
        if (Directions_rule rule; !fact.rule.empty() && rule.create(fact.rule, references_))
            add_<Rule_based_evaluator>(fact.id, std::move(rule));
        else if (fact.rule.empty() && fact.id == Keys::s_intersection_evaluator)
            add_<Intersection_evaluator>(*from_valency_);
    }
}

void Evaluators_manager::update(const Evaluators_settings& settings) {
    // The evaluators keep the address of this copy, so the caller's settings object itself may go,
    // though not what it refers to. It is emplaced because a struct with reference members cannot
    // be assigned.
    leg_.emplace(settings);
    signposts_.update(settings.traversal_result);
    azimuths_->reset(settings.traversal_result);
    // The order of creation is kept, so an evaluator is reset after those it reads.
    for (const auto& evaluator : evaluators_)
        evaluator->update(*leg_);
    // The generator asks the length and road class evaluators about the new path, so they must
    // already have been moved to it.
    names_->update(settings.traversal_result, *references_[Keys::length],
                   *references_[Keys::road_class], *azimuths_);
}

} // namespace Vorl_runtimecore::Dromik
