/*
 * Reads road names from the network's sources and hands them out by record, adjacent edge or
 * junction. The constructor settles which fields make up the name at each position. update then
 * reads the names of a path's records, clears those of some crossings, lets the plugin, if there
 * is one, change them and has them sorted. It must run before names are asked for, and the path
 * must stay, as only a pointer is kept. Names of adjacent edges are read on first request and kept
 * until the next update.
 */
#include "core/dromik/evaluators/directions_name_generator.h"

#include "core/common/string_utils.h"
#include "core/dromik/model/turn_angles.h"

#include <ranges>
#include <stdexcept>

namespace Vorl_runtimecore::Dromik {
namespace {

using Street_name_fields = Transportation_network_definition::Directions::Street_name_fields;

// Indexed by Road_name's component type, so the order must match that enumeration.
constexpr std::string Street_name_fields::*c_component_field_names[Road_name::component_count] = {
    &Street_name_fields::prefix_direction_field_name,
    &Street_name_fields::prefix_type_field_name,
    &Street_name_fields::street_name_field_name,
    &Street_name_fields::suffix_direction_field_name,
    &Street_name_fields::suffix_type_field_name,
    &Street_name_fields::highway_direction_field_name,
    &Street_name_fields::language_field_name,
    &Street_name_fields::full_name_field_name};

// Returned by reference for positions without fields, so it must outlive the calls.
const Road_name c_no_road_name;

std::vector<std::string> list_name_keys(const Style_attributes& attributes) {
    if (!find_style_attribute(attributes, Directions_name_generator::s_name_evaluator))
        throw std::runtime_error("Primary name is not defined at configuration file.");
    constexpr std::string_view stem = Directions_name_generator::s_alt_name_evaluator;
    std::vector<std::string> keys{Directions_name_generator::s_name_evaluator};
    std::vector<std::int32_t> numbers;
    for (const auto& attribute : attributes) {
        if (!attribute.name.starts_with(stem))
            continue;
        keys.push_back(attribute.name);
        std::int32_t& number = numbers.emplace_back(1);
        if (attribute.name != stem)
            Common::String_utils::str_to_int32(attribute.name.substr(stem.size()), number);
    }
    // The bare stem counts as number 1. Numbers must follow on without gap or repeat: 1, 2, 3
    // passes, while 1, 3 throws, and so does the bare stem beside one numbered 1. The comparison
    // is in 64 bits, so that a + 1 cannot overflow.
    std::ranges::sort(numbers);
    const auto is_gap = [](std::int64_t a, std::int64_t b) { return b != a + 1; };
    if (std::ranges::adjacent_find(numbers, is_gap) != numbers.end())
        throw std::runtime_error("Invalid index range of attribute names to access road names.");
    // Sorting starts behind the primary name, which has to keep position 0.
    std::sort(keys.begin() + 1, keys.end());
    return keys;
}

// Empty names never match, or two nameless roads would count as one.
bool share_a_name(const Road_names& some, const Road_names& others) {
    return std::ranges::any_of(some, [&](const Road_name& name) {
        const std::string& full = name.get_component(Road_name::full_name);
        return !full.empty() && std::ranges::any_of(others, [&](const Road_name& other) {
            return other.get_component(Road_name::full_name) == full;
        });
    });
}

bool is_turned_into(int record, Azimuth_calculator& azimuths) {
    const double angle = normalize_angle(azimuths.get_from_to_azimuth(record).first -
                                         azimuths.get_from_to_azimuth(record - 1).second);
    return angle >= Turn_angles::bear_right && angle <= Turn_angles::turn_left;
}

} // namespace

Directions_name_generator::Directions_name_generator(const Style_attributes& attributes,
                                                     const std::vector<Source_directions>& sources,
                                                     std::optional<Fix_unnamed_plugin> plugin,
                                                     double widest_road)
    : names_(list_name_keys(attributes)), fields_(names_.size()), plugin_(plugin),
      widest_road_(widest_road) {
    for (std::size_t position = 0; position < names_.size(); ++position) {
        const std::string& missing =
            find_style_attribute(attributes, names_[position])->default_value;
        for (int type = 0; type < Name::component_count; ++type) {
            // Holds one field name per source, in the sources' order, and an empty one where a
            // source has fewer name sets. A component that no source fills gets no field.
            Source_fields names;
            for (const Source_directions& source : sources) {
                const auto& sets = source.street_name_fields;
                names.push_back(
                    position < sets.size() ? sets[position].*c_component_field_names[type] : "");
            }
            if (!std::ranges::all_of(names, &std::string::empty)) {
                fields_[position].emplace_back(Name::Component_type(type),
                                               make_simple_field(names, missing));
            }
        }
    }
    // Only trailing positions go, so the others keep their numbers. One always stays, which
    // generate_adjacent_road_name relies on to tell names not yet read from those that are.
    while (fields_.size() > 1 && fields_.back().empty())
        fields_.pop_back();
}

template <class Read>
Road_name Directions_name_generator::read_name_(std::size_t position, Read read) const {
    Name name;
    for (const auto& [type, field] : fields_[position])
        name.components[type].emplace(Common::Ascii::trim(read(field).template as<std::string>()));

    // Another source may be the only one that keeps full names.
    if (name.get_component(Name::full_name).empty()) {
        // The parts before the language are joined in the order of their types, without the empty
        // ones: N, Main and St become "N Main St". If all are empty, so is the full name.
        std::string& full = name.components[Name::full_name].emplace();
        for (int type = 0; type < Name::language; ++type) {
            if (const std::string& part = name.get_component(Name::Component_type(type));
                !part.empty())
                full.append(full.empty() ? "" : " ").append(part);
        }
    }
    return name;
}

// A name that repeats an earlier one is left out.
Road_names Directions_name_generator::read_record_names_(int record) const {
    Road_names names(fields_.size());
    if (path_->records[record].edge_source.source_object.source_index < 0)
        return names;
    for (std::size_t position = 0; position < names.size(); ++position) {
        Name name = read_name_(
            position, [&](const Directed_field& field) -> auto& {
                return field.get_edge_info(*path_, record);
            });
        // A repeated name leaves a blank, so the list keeps one entry for each position in
        // fields_.
        if (std::ranges::all_of(names, [&](const Name& other) { return other.compare(name) == 3; }))
            names[position] = std::move(name);
    }
    reorder_local_names_(names);
    return names;
}

// Afterwards a position no longer tells which fields a name came from: names in the local language
// lead, and each group keeps its order. With de as the local language, de-AT counts too.
void Directions_name_generator::reorder_local_names_(Road_names& names) const {
    const auto is_local = [&](const Name& name) {
        return name.get_component(Name::language).starts_with(local_language_);
    };
    if (!std::ranges::is_partitioned(names, is_local))
        std::ranges::stable_partition(names, is_local);
}

void Directions_name_generator::update(const Traversal_result& path, const Evaluator_base& length,
                                       const Evaluator_base& road_class,
                                       Azimuth_calculator& azimuths) {
    path_ = &path;
    adjacent_names_.clear();
    record_names_.clear();
    are_nameless_.clear();
    std::vector<double> lengths;
    std::vector<bool> are_ramps;
    record_names_.reserve(path.records.size());
    const auto is_same_road = [](const Source_object_range& a, const Source_object_range& b) {
        return a.source_object == b.source_object &&
               (a.from_position < a.to_position) == (b.from_position < b.to_position);
    };
    for (int record = 0; record < std::ssize(path.records); ++record) {
        // A feature cut in two, from 0 to 0.4 and from 0.4 to 1, hands its names on without
        // another read. Travelled the other way it is read anew, as its directed fields may then
        // differ.
        const bool repeats = record > 0 && is_same_road(path.records[record - 1].edge_source,
                                                        path.records[record].edge_source);
        record_names_.push_back(repeats ? record_names_.back() : read_record_names_(record));
        are_nameless_.push_back(std::ranges::all_of(record_names_.back(), &Name::is_empty));
        lengths.push_back(length.at_edge<double>(record));
        are_ramps.push_back(Road_class(road_class.at_edge<std::int32_t>(record)) ==
                            Road_class::ramp);
    }
    // are_nameless_ is complete by now and keeps the state from before names are cleared or given.
    // The turns are measured from the calculator, which must already be reset to this path.
    unname_crossings_(lengths, azimuths);
    if (plugin_) {
        plugin_->update_names(record_names_, lengths,
                              {[&](int record) { return is_turned_into(record, azimuths); },
                               [&](int record, int road) {
                                   return is_turned_into(record, azimuths) &&
                                          is_left_(record, road);
                               }});
    }
    sort_road_names(record_names_, are_ramps);
}

// Where the route turns off a divided road and crosses its other carriageway, the crossing may bear
// the name of a street on the near side. It goes without where the road beyond has no name.
void Directions_name_generator::unname_crossings_(const std::vector<double>& lengths,
                                                  Azimuth_calculator& azimuths) {
    for (int beyond = 2; beyond < std::ssize(record_names_); ++beyond) {
        if (!are_nameless_[beyond] || are_nameless_[beyond - 1])
            continue;
        int crossing = beyond - 1;
        double length = lengths[crossing];
        // Walks back from the nameless road to the last turn, adding up lengths. With widest_road_
        // at 50, beyond at 5, lengths of 12 and 15 for records 4 and 3 and a turn into 3, it stops
        // at 3 with 27, and records 3 and 4 can lose their names. It goes no further than record
        // 1, because the road before the crossing is needed below.
        while (crossing > 1 && length <= widest_road_ && !is_turned_into(crossing, azimuths))
            length += lengths[--crossing];
        // The names stay if the crossing is too long or not turned into, if the route turns again
        // at its far side, if the old road's name goes along round the corner, or if that road is
        // not met again beyond.
        if (length <= widest_road_ && is_turned_into(crossing, azimuths) &&
            !is_turned_into(beyond, azimuths) &&
            !share_a_name(record_names_[crossing - 1], record_names_[crossing]) &&
            is_met_(beyond, crossing - 1))
            std::fill(record_names_.begin() + crossing, record_names_.begin() + beyond,
                      record_names_[beyond]);
    }
}

// Whether one of the roads that meet the route where a record starts has a name of another record's
// road.
bool Directions_name_generator::is_met_(int record, int road) {
    // Edges that come in count as well, since the other carriageway may run towards the junction.
    const int count = int(path_->get_adjacent_edge_count(record - 1));
    return std::ranges::any_of(std::views::iota(0, count), [&](int adjacent) {
        return has_name_of_(record - 1, adjacent, road);
    });
}

// Whether another record's road goes on elsewhere than along a record.
bool Directions_name_generator::is_left_(int record, int road) {
    const auto& records = path_->records;
    const std::int64_t back =
        path_->get_view().get_edge_in_other_direction(records[record - 1].edge_eid);
    const auto edges = path_->get_adjacent_edges(record - 1);
    for (int adjacent = 0; adjacent < std::ssize(edges); ++adjacent) {
        const auto& [range, turn, is_outgoing] = edges[adjacent];
        // The way back would bear the name of the record just travelled, so it is left out, as is
        // the edge that the route takes. Edges that only come in do not lead on.
        if (is_outgoing && range.eid != back && range.eid != records[record].edge_eid &&
            has_name_of_(record - 1, adjacent, road))
            return true;
    }
    return false;
}

bool Directions_name_generator::has_name_of_(int record, int adjacent, int road) {
    Road_names names;
    for (std::size_t i = 0; i < fields_.size(); ++i)
        names.push_back(generate_adjacent_road_name(i, record, adjacent));
    return share_a_name(names, record_names_[road]);
}

const Road_name& Directions_name_generator::generate_road_name(std::size_t position,
                                                               int record) const {
    return position < fields_.size() ? record_names_.at(record)[position] : c_no_road_name;
}

const Road_name& Directions_name_generator::generate_adjacent_road_name(std::size_t position,
                                                                        int record, int adjacent) {
    if (position >= fields_.size())
        return c_no_road_name;
    // The route's next edge answers with its record's names, so that the changes made by update
    // show here too.
    if (record + 1 < std::ssize(record_names_) &&
        path_->records[record + 1].edge_eid ==
            path_->get_adjacent_edge_element_info(record, adjacent).eid)
        return generate_road_name(position, record + 1);

    Road_names& names = adjacent_names_[{record, adjacent}];
    // An empty list means not read yet. All positions are read at once, because reordering needs
    // them together. Unlike in a record's list, repeated names stay.
    if (names.empty()) {
        for (std::size_t i = 0; i < fields_.size(); ++i) {
            names.push_back(read_name_(
                i, [&](const Directed_field& field) -> auto& {
                    return field.get_adjacent_edge_info(*path_, record, adjacent);
                }));
        }
        reorder_local_names_(names);
    }
    return names.at(position);
}

Road_name Directions_name_generator::generate_intersection_name(std::size_t position,
                                                                int record) const {
    // A junction without a source has no name. The result is not kept, so each call reads the
    // fields again.
    if (position >= fields_.size() || path_->records.at(record).junction_source.source_index < 0)
        return {};
    return read_name_(
        position, [&](const Directed_field& field) -> auto& {
            return field.get_junction_info(*path_, record);
        });
}

} // namespace Vorl_runtimecore::Dromik
