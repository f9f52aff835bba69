/*
 * Turns each line of a style's recognizer list into the recognizer object that its type calls for.
 * Recognizers_factory::create wraps one line at a time in a temporary Recognizer_entry, whose
 * create picks the class and reads the line's parameters as text or as distances converted from
 * miles. A null pointer signals that the line lacks something it needs, and the factory then skips
 * it. Every entry of one call sees the same data and length units.
 */
#include "core/dromik/recognizers/recognizers_factory.h"

#include "core/common/string_utils.h"
#include "core/dromik/model/attribute_units_converter.h"
#include "core/dromik/recognizers/event_recognizers.h"
#include "core/dromik/recognizers/indoor_recognizers.h"
#include "core/dromik/recognizers/stop_recognizers.h"
#include "core/dromik/recognizers/turn_recognizers.h"
#include "core/dromik/recognizers/uturn_recognizer.h"
#include "core/dromik/styles/enums_converter.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// A Recognizer_entry is one line of a style's list of recognizers.
class Recognizer_entry {
public:
    using Made = std::unique_ptr<Maneuver_recognizer>;

    // The entry, its id and the data are held by reference, so all three must live until create
    // has returned.
    Recognizer_entry(const Directions_configuration::Recognizer& entry,
                     const Recognition_data& data, Attribute_units units)
        : entry_(entry), id_(entry.id), data_(data), units_(units) {}

    Made create() const {
        using Type = Directions_configuration::Recognizer_type;
        switch (entry_.type) {
        case Type::stop:
            return std::make_unique<Stop_recognizer>(id_);
        case Type::depart:
            // Neither parameter is required. Without a threshold the distance is 0, and
            // Depart_recognizer then gives up before the first junction if the road to it has any
            // length.
            return std::make_unique<Depart_recognizer>(
                id_, get_text_(Parameter::fact_connection_road),
                get_distance_(Parameter::depart_toward_threshold));
        case Type::simple:
            return create_rule_based_(Recognition_result::Result_type::maneuver);
        case Type::event:
            return create_rule_based_(Recognition_result::Result_type::event);
        case Type::sequence:
            return create_sequence_();
        case Type::fork:
            if (!has_(Parameter::fact_intersection))
                return nullptr;
            return std::make_unique<Fork_recognizer>(id_, get_text_(Parameter::fact_intersection));
        case Type::u_turn:
            return create_uturn_();
        case Type::restriction_violation:
            return std::make_unique<Restriction_recognizer>(id_);
        case Type::complex:
            return create_double_turn_();
        case Type::area_passage:
            return std::make_unique<Door_transition_recognizer>(
                id_, get_text_(Parameter::building_name_attribute));
        case Type::elevation:
            return std::make_unique<Elevation_recognizer>(id_);
        case Type::turning_arc:
            return std::make_unique<Turning_arc_recognizer>(id_);
        case Type::time_zone:
            return std::make_unique<Time_zone_recognizer>(id_);
        }
        return nullptr;
    }

private:
    using Parameter = Directions_configuration::Recognizer_parameter;

    bool has_(Parameter parameter) const { return entry_.params.contains(parameter); }
    std::string get_text_(Parameter parameter) const {
        return has_(parameter) ? entry_.params.at(parameter) : "";
    }
    // The second argument is in miles and stands when the style names no such parameter. A double
    // turn without a threshold thus gets 0.04 miles, about 64 when the units are metres.
    double get_distance_(Parameter parameter, double miles = 0) const {
        if (has_(parameter))
            Common::String_utils::str_to_double(get_text_(parameter), miles);
        return Attribute_units_converter::miles(miles).to(units_);
    }

    Made create_rule_based_(Recognition_result::Result_type type) const {
        // Only a missing rule is caught here. One that names something the data lack still makes a
        // recognizer, whose start_ then returns false.
        if (entry_.rule.empty())
            return nullptr;
        return std::make_unique<Rule_based_recognizer>(id_, entry_.rule, data_, type);
    }

    Made create_sequence_() const {
        Road_class road_class{};
        // The class is used only after a successful conversion; otherwise its initial value could
        // pass for one that the style asked for.
        if (!Enums_converter::convert(get_text_(Parameter::class_value), road_class))
            return nullptr;
        return std::make_unique<Sequence_recognizer>(id_, road_class);
    }

    Made create_uturn_() const {
        // get_distance_ would turn a missing threshold into 0 without a sign of it, so presence is
        // checked first.
        if (!has_(Parameter::fact_class_change) || !has_(Parameter::connection_threshold) ||
            !has_(Parameter::roundabout_threshold))
            return nullptr;
        return std::make_unique<UTurn_recognizer>(id_, get_text_(Parameter::fact_class_change),
                                                  get_distance_(Parameter::connection_threshold),
                                                  get_distance_(Parameter::roundabout_threshold));
    }

    Made create_double_turn_() const {
        // These exceptions also leave Recognizers_factory::create, so the caller gets no list at
        // all, not one without this entry.
        if (!has_(Parameter::origin))
            throw std::runtime_error("Origin parameter was not found");
        if (entry_.rule.empty())
            throw std::runtime_error("Recognizer rule is empty");
        return std::make_unique<Double_turn_recognizer>(
            id_, entry_.rule, get_distance_(Parameter::distance_threshold, 0.04), data_);
    }

    const Directions_configuration::Recognizer& entry_;
    const std::string& id_;
    const Recognition_data& data_;
    const Attribute_units units_;
};

} // namespace

std::vector<std::unique_ptr<Maneuver_recognizer>>
Recognizers_factory::create(const std::vector<Directions_configuration::Recognizer>& entries,
                            const Recognition_data& data, Attribute_units length_units) {
    std::vector<std::unique_ptr<Maneuver_recognizer>> recognizers;
    for (const auto& entry : entries) {
        // The list keeps the style's order and holds no null pointers. It can be shorter than the
        // entries, so an index into one need not fit the other.
        if (auto recognizer = Recognizer_entry(entry, data, length_units).create())
            recognizers.push_back(std::move(recognizer));
    }
    return recognizers;
}

} // namespace Vorl_runtimecore::Dromik
