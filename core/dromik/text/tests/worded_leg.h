/*
 * Supplies made-up route data so that generators can be worded without a road network. A
 * Worded_leg keeps one Listed_evaluator for each attribute key, and operator[] creates it on first
 * use. Tests fill the lists directly or through furnish, classify and add_signpost, set extras in
 * result, and then call word, which puts the evaluators into a Recognition_data and runs the
 * generator on it. A maneuver type that a generator settles is left in result, where tests read
 * it.
 */
#pragma once

#include "core/dromik/evaluators/recognition_data.h"
#include "core/dromik/evaluators/recognition_result.h"
#include "core/dromik/text/text_generator.h"

#include <deque>

namespace Vorl_runtimecore::Dromik {

// A Listed_evaluator answers from lists, by record, adjacent or stop. Beyond them it has no answer.
struct Listed_evaluator final : Recognition_data::Evaluator_base {
    explicit Listed_evaluator(std::string key) : Evaluator_base(std::move(key), {}) {}

    void get_table_info(std::int32_t& count) const override { count = 4; }
    void get_edge_info(int r, std::int32_t& value) const override { pick(numbers, r, value); }
    void get_edge_info(int r, double& value) const override { pick(numbers, r, value); }
    void get_edge_info(int r, std::string& value) const override { pick(texts, r, value); }
    void get_edge_info(int, Date_time& value) const override { value = time; }
    // Gives each of the four records its own index, whatever the list of numbers holds.
    void get_edge_info(int, Numbers& value) const override { value = {0, 1, 2, 3}; }
    void get_edge_info(int, Texts& value) const override { value = texts; }
    void get_adjacent_info(int, int a, std::string& value) const override {
        pick(adjacents, a, value);
    }
    void get_to_junction_info(int r, std::string& value) const override {
        pick(junctions, r, value);
    }
    void get_stop_info(int s, double& value) const override { pick(at_stops, s, value); }
    void get_stop_info(int s, std::string& value) const override { pick(texts, s, value); }
    void get_stop_info(int, Date_time& value) const override { value = time; }

    template <class List, class Value>
    static void pick(const List& list, std::size_t index, Value& value) {
        // Beyond the list, value keeps what the caller put there. A negative index becomes a huge
        // size_t and so is out of range too.
        if (index < list.size())
            value = Value(list[index]);
    }

    std::vector<double> numbers, at_stops;
    Texts texts, adjacents, junctions;
    Date_time time;
};

// A Worded_leg is a leg of four records without any names, and a left turn onto the second.
class Worded_leg {
public:
    Worded_leg() {
        // Creates the required evaluators in the order of their indices, so that each one's place
        // in references_ is its index; keys added later come behind them.
        std::vector<std::string> keys(Recognition_data::required_key_count);
        for (const auto& [key, index] : Recognition_data::get_required_keys())
            keys[index] = key;
        for (const std::string& key : keys)
            (*this)[key];
        (*this)["NAME"];
        (*this)["ADJACENCIES"];
        result.set_position({1, 0}, {2, 1});
        result.turn_angle = 270;
        result.set_extra(Extra_data_type::first_record, 1);
        result.set_extra(Extra_data_type::target_record, 1);
    }

    Listed_evaluator& operator[](const std::string& key) {
        for (Listed_evaluator& evaluator : evaluators_) {
            if (evaluator.get_name() == key)
                return evaluator;
        }
        // references_ points into evaluators_, which must therefore be a container that leaves its
        // elements in place when it grows at the end, as a deque does.
        references_.push_back(&evaluators_.emplace_back(key));
        return evaluators_.back();
    }

    // Gives everything a name or a value.
    void furnish() {
        Worded_leg& leg = *this;
        // The names are listed by record and the target is record 1, so Birch is the road that the
        // turn leads to. Roads, junction, stop and area differ in name, so a text shows where it
        // took a name from.
        leg["NAME"].texts = {"Ash", "Birch", "Cedar", "Dogwood"};
        leg["NAME"].adjacents = {"Ash", "Birch", "Elm", "Elm"};
        leg["NAME"].junctions = {"Oak"};
        leg["STOP_NAME"].texts = {"Home"};
        leg["CROSSADMINBORDER"].texts = {"Wood", "Wood", "Wood"};
        leg["TO_FLOOR_NAME"].texts = {"1", "2"};
        leg["LENGTH"].numbers = {1, 2, 0.5, 4};
        leg["TIME"].numbers = {60, 3600, 300, 60};
        // The step from 0 to 5400 seconds makes a time change of 1 hr 30 min between the first two
        // records.
        leg["UTC_SHIFT"].numbers = {0, 5400};
        result.set_extra(Extra_data_type::stop_index, 0);
        result.set_extra(Extra_data_type::stop_side, Stop_side_type::right);
        result.set_extra(Extra_data_type::azimuth, 135.0);
        result.set_extra(Extra_data_type::origin_record, 2);
        result.set_extra(Extra_data_type::second_turn_angle, 90.0);
        result.set_extra(Extra_data_type::restriction_name, std::string("Toll"));
        result.set_extra(Extra_data_type::elevation_course, Elevation_course::up);
        result.set_extra(Extra_data_type::landmark_name, std::string("Yew"));
        classify();
    }

    // Adds what recognizers always note, whatever the network lacks.
    void classify() {
        result.set_extra(Extra_data_type::fork_side, Fork_side::left);
        result.set_extra(Extra_data_type::road_class, Road_class::stairs);
        result.set_extra(Extra_data_type::door_transition, Door_transition_type::enter);
        result.set_extra(Extra_data_type::landmark_position, Landmark_position::far_corner_left);
    }

    // The exit number stands at record 1, the target. Some texts have spaces around them, which
    // must not reach the worded text.
    void add_signpost() {
        (*this)["EXIT_NAME"].texts = {"", " 12 "};
        (*this)["BRANCH"].texts = {"A7"};
        (*this)["DESTINATION"].texts = {" Pine ", "Rowan"};
    }

    std::string word(const Text_generator& generator) {
        // The data is built anew for each call, so changes to the lists since the last one count.
        // The answer of generate is dropped: a failure shows as an empty text.
        const Recognition_data data(references_, {"NAME"}, {});
        std::string text;
        generator.generate({result, data, distance_units, time_units}, text);
        return text;
    }

    Recognition_result result{1, Recognition_result::Result_type::maneuver};
    Distance_units distance_units = Distance_units::miles;
    Attribute_units time_units = Attribute_units::minutes;

private:
    std::deque<Listed_evaluator> evaluators_;
    Recognition_data::Evaluator_references references_;
};

} // namespace Vorl_runtimecore::Dromik
