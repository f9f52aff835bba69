/*
 * Works out the text that each token adds to the wording of one maneuver, from the result's
 * position and extras and from attributes looked up in the recognition data. Tokens that hold a
 * wording either run it in the context they got or build a new one, with strings for
 * String_paramater to pick up or with a result narrowed to a part of the maneuver. Sector and
 * switch tokens also write the maneuver type into the shared result. The order in which tokens run
 * therefore matters, since a later turn is combined with the type that an earlier one left.
 */
#include "core/dromik/text/text_tokens.h"

#include "core/common/ascii.h"
#include "core/dromik/evaluators/adjacencies_evaluator.h"
#include "core/dromik/evaluators/recognition_data.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Dromik {

namespace {

using Worded_type = Route_result::Direction_maneuver_type;

std::string without_edge_blanks(const std::string& text) {
    return std::string(Common::Ascii::trim(text));
}

// The record of the road that a maneuver leads onto.
int worded_record(const Recognition_result& result) {
    return result.get_extra(Extra_data_type::target_record).value_or(result.from.record);
}

// The wording sees these strings alone, not those handed to the outer rule. The units go back to
// the defaults of Context, but the result is shared, so a maneuver type settled inside reaches the
// outer rule.
std::string text_with_strings(const Text_generator& wording, const Text_generator::Context& outer,
                              std::vector<std::string> strings) {
    Text_generator::Context context{outer.result, outer.data};
    context.eta_wanted = outer.eta_wanted;
    context.additional_strings = std::move(strings);
    return text_of(wording, context);
}

// A turn_left followed by a bear_right sector gives turn_left_right. Double turns count as neither
// left nor right, so a further sector replaces them, as does a sector that is no turn.
Worded_type type_after_sector(Worded_type before, Worded_type sector) {
    using enum Worded_type;
    const auto is_left = [](Worded_type type) {
        return type == bear_left || type == turn_left || type == sharp_left;
    };
    const auto is_right = [](Worded_type type) {
        return type == bear_right || type == turn_right || type == sharp_right;
    };
    if (sector == unknown || before == ramp_left || before == ramp_right)
        return before;
    if (is_left(sector))
        return is_left(before) ? turn_left_left : is_right(before) ? turn_right_left : sector;
    if (is_right(sector))
        return is_left(before) ? turn_left_right : is_right(before) ? turn_right_right : sector;
    return sector;
}

// Narrows `part`, which starts out like `whole`, to a place. Returns the record of its road.
std::optional<int> narrow_to_place(Recognition_result& part, const Recognition_result& whole,
                                   Position_token::Place place) {
    using enum Directions_configuration::Origin_type;
    std::optional<int> road = whole.get_extra(Extra_data_type::target_record);
    const std::optional<int> second = whole.get_extra(Extra_data_type::origin_record);
    // Take a whole from record 3 to 6 with origin_record 5. The end part starts at 6, the begin
    // part runs from 3 to 5, and any other origin gives 5 to 6. Without an origin_record, that
    // last case leaves the part as long as the whole.
    if (place.origin == end) {
        part.from = whole.to;
    } else if (place.origin == begin) {
        part.to = {second.value_or(whole.to.record), 0};
        // The road of the first part is the last record before the second turn, so 4 if that turn
        // is at 5. It becomes -1 if the part ends at record 0, which the caller replaces.
        road = part.to.record - 1;
    } else if (second) {
        part.from = {*second, 0};
        part.turn_angle =
            whole.get_extra<double>(Extra_data_type::second_turn_angle).value_or(whole.turn_angle);
    }
    // Record 0 has none before it and stays.
    if (place.position == Directions_configuration::Position_type::previous && part.from.record > 0)
        --part.from.record;
    return road;
}

} // namespace

std::string Attribute_token::get_text_(const Context& context) const {
    const auto* attribute = context.data.find(key_);
    const int record = worded_record(context.result);
    if (!attribute)
        return {};
    if (element_ == Element_type::edge)
        return without_edge_blanks(attribute->at_edge<std::string>(record));
    // The junction is read as the end of an earlier record, 6 for road record 7 unless last_road
    // names another. The first record has no such predecessor.
    if (record <= 0)
        return {};
    const std::optional<int> last = context.result.get_extra(Extra_data_type::last_road);
    return without_edge_blanks(attribute->at_to_junction<std::string>(last.value_or(record - 1)));
}

Sector_token::Sector_token(std::vector<Sector_description> ranges, Shared_generator other)
    : ranges_(std::move(ranges)), other_(std::move(other)) {
    // NaN has no place in an ordering, so it must go before the sort.
    std::erase_if(ranges_, [](const Sector_description& range) { return std::isnan(range.from); });
    // Ranges that start at the same angle keep their given order, and the earlier one wins where
    // they overlap.
    std::ranges::stable_sort(ranges_, {}, &Sector_description::from);
}

std::string Sector_token::get_text_(const Context& context) const {
    const double angle = get_feed_value_(context);
    for (const Sector_description& range : ranges_) {
        // The upper bound is excluded, so with ranges 0 to 45 and 45 to 90 an angle of 45 belongs
        // to the second. The first match ends the search even if its wording fails; `other_` is
        // then not tried.
        if (range.from <= angle && angle < range.to) {
            std::string text;
            // A reference, read only after the generator has run, so that a type set by a nested
            // token enters the combination.
            Worded_type& type = context.result.maneuver_type;
            if (range.generator->generate(context, text))
                type = type_after_sector(type, range.maneuver_type);
            return text;
        }
    }
    return other_ ? text_of(*other_, context) : std::string();
}

double Turn_angle_token::get_feed_value_(const Context& context) const {
    // The class asked for is that of the record before the maneuver, which record 0 does not have.
    const int record = context.result.from.record;
    if (record > 0 && context.data.get_road_class(record - 1) == Road_class::elevator)
        return 0;
    return context.result.turn_angle;
}

double Azimuth_token::get_feed_value_(const Context& context) const {
    const auto* direction = context.data.find(Recognition_data::s_direction_component_evaluator);
    // The value -1 is compared like any angle, so unless a range contains it, `other_` words it or
    // the text stays empty.
    if (direction && !direction->at_edge<std::string>(worded_record(context.result)).empty())
        return -1;
    return context.result.get_extra<double>(Extra_data_type::azimuth).value_or(-1);
}

std::string Switch_token::get_text_(const Context& context) const {
    const auto choice =
        std::ranges::find(cases_, get_feed_value_(context), &Case_description::value);
    std::string text;
    // Unlike a sector, a case replaces the type without combining it with the earlier one, and
    // does so after its wording has run.
    if (choice != cases_.end() && choice->generator->generate(context, text) &&
        choice->maneuver_type != Worded_type::unknown)
        context.result.maneuver_type = choice->maneuver_type;
    return text;
}

std::int32_t Fork_side_token::get_feed_value_(const Context& context) const {
    // A side noted in the result takes precedence over the evaluator. With neither, no_fork is
    // looked up among the cases like any other value.
    if (const auto side = context.result.get_extra(Extra_data_type::fork_side))
        return *side;
    const auto* sides = context.data.find(Recognition_data::s_fork_side_evaluator);
    const auto no_fork = std::int32_t(Fork_side::no_fork);
    return sides ? sides->at_edge(context.result.from.record, no_fork) : no_fork;
}

std::int32_t Road_class_token::get_feed_value_(const Context& context) const {
    if (const auto road_class = context.result.get_extra(Extra_data_type::road_class))
        return *road_class;
    return std::int32_t(context.data.get_road_class(context.result.from.record));
}

std::string Stop_name::get_text_(const Context& context) const {
    const auto stop = context.result.get_extra(Extra_data_type::stop_index);
    return stop ? context.data[Recognition_data::stop_name].at_stop<std::string>(*stop) : "";
}

std::string Stop_side::get_text_(const Context& context) const {
    const auto side = context.result.get_extra<Stop_side_type>(Extra_data_type::stop_side);
    // An absent side equals neither value and so ends in the empty text.
    if (side == Stop_side_type::left)
        return text_of(*left_, context);
    return side == Stop_side_type::right ? text_of(*right_, context) : "";
}

std::string Exit_number::get_text_(const Context& context) const {
    // The cast of a null pointer is null, so one check covers both a missing key and an evaluator
    // of another type.
    const auto* adjacencies = dynamic_cast<const Adjacencies_evaluator*>(
        context.data.find(Recognition_data::s_adjacencies_evaluator));
    if (!adjacencies)
        return {};
    const Recognition_result& result = context.result;
    const int last = result.get_extra(Extra_data_type::last_record).value_or(result.to.record);
    // The count starts at 1 for the exit taken. From record 10 to a last record of 13, the loop
    // looks at 10, 11 and 12; if two of them have more than one outgoing adjacent, the number is
    // 3. A record adds at most one, however many roads leave there.
    int number = 1;
    for (int record = result.from.record; record < last; ++record)
        number += adjacencies->get_outgoing_adjacents(std::max(record, 0), true).size() > 1;
    return std::to_string(number);
}

std::string String_paramater::get_text_(const Context& context) const {
    // The index is unsigned, so a negative one given to the constructor becomes huge and yields no
    // text.
    return index_ < context.additional_strings.size() ? context.additional_strings[index_] : "";
}

std::string Cross_names::get_text_(const Context& context) const {
    const Recognition_data& data = context.data;
    // Record first - 1 leads up to the junction, and its adjacents are the streets there, so a
    // maneuver at record 0 has nothing to list.
    const int first = context.result.get_extra(Extra_data_type::first_record).value_or(0);
    const auto* adjacencies = data.find(Recognition_data::s_adjacencies_evaluator);
    if (first <= 0 || !adjacencies || data.get_road_name_indexes().empty())
        return {};

    const auto& names = data[data.get_road_name_indexes().front()];
    const int after = context.result.get_extra(Extra_data_type::target_record).value_or(first);
    const std::string name_before = names.at_edge<std::string>(first - 1);
    const std::string name_after = names.at_edge<std::string>(after < 0 ? first : after);

    std::vector<std::string> crossing;
    // Coming along Oak and leaving on Elm, the adjacents Oak, Elm, Pine and Pine leave just one
    // Pine.
    for (const int adjacent : adjacencies->at_edge<std::vector<std::int32_t>>(first - 1)) {
        std::string name = names.at_adjacent<std::string>(first - 1, adjacent);
        if (!name.empty() && name != name_before && name != name_after &&
            std::ranges::find(crossing, name) == crossing.end())
            crossing.push_back(std::move(name));
    }
    // The list may be empty here; the wording runs all the same and decides what that gives.
    return text_with_strings(*wording_, context, std::move(crossing));
}

std::string Signpost_exit_token::get_text_(const Context& context) const {
    const auto* exits = context.data.find(Recognition_data::s_exit_name_evaluator);
    // Goes by the record where the maneuver starts, not by target_record as Attribute_token does.
    return exits ? without_edge_blanks(exits->at_edge<std::string>(context.result.from.record))
                 : "";
}

std::string Signpost_list_token::get_text_(const Context& context) const {
    const auto* signposts = context.data.find(key_);
    if (!signposts)
        return {};
    auto texts = signposts->at_edge<std::vector<std::string>>(context.result.from.record);
    // Without entries the wording is not run at all, unlike in Cross_names.
    if (texts.empty())
        return {};
    std::ranges::transform(texts, texts.begin(), without_edge_blanks);
    return text_with_strings(*wording_, context, std::move(texts));
}

// The base keeps the key as a bare pointer, so it must be a string that outlives the token.
Branch_token::Branch_token(Shared_generator wording)
    : Signpost_list_token(Recognition_data::s_branch_evaluator, std::move(wording)) {}

Destination_token::Destination_token(Shared_generator wording)
    : Signpost_list_token(Recognition_data::s_destination_evaluator, std::move(wording)) {}

std::string Position_token::get_text_(const Context& context) const {
    using System_key = Directions_configuration::System_key;
    const Place* place = std::get_if<Place>(&part_);
    // For any other system key the inner rule words the whole result itself.
    if (!place && std::get<System_key>(part_) != System_key::destination)
        return text_of(*inner_, context);

    Recognition_result& whole = context.result;
    // The whole's extras are not copied, so inner tokens do not find its stop, azimuth or fork
    // side. The type is copied, so that a second turn can combine with the first.
    Recognition_result part(whole.id, whole.result_type);
    part.set_position(whole.from, whole.to);
    part.turn_angle = whole.turn_angle;
    part.maneuver_type = whole.maneuver_type;

    std::optional<int> road = place ? narrow_to_place(part, whole, *place)
                                    : whole.get_extra(Extra_data_type::destination_record);
    if (!road)
        road = whole.get_extra(Extra_data_type::target_record);
    // A part that reaches to the end of the leg has no record behind it.
    if (road.value_or(-1) < 0)
        road = std::min(part.to.get_whole_records(), context.data.get_record_count() - 1);
    // If the part ends at 12 whole records and the data has 12, the cap gives 11, the last valid
    // record.
    part.set_extra(Extra_data_type::target_record, *road);

    Context inner{part, context.data};
    inner.length_units = context.length_units;
    inner.eta_wanted = context.eta_wanted;
    std::string text = text_of(*inner_, inner);
    // Must follow the wording, which is what settles the part's type.
    whole.maneuver_type = part.maneuver_type;
    return text;
}

} // namespace Vorl_runtimecore::Dromik
