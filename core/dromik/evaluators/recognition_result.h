#pragma once

#include "core/dromik/model/route_result.h"
#include "core/dromik/styles/directions_configuration.h"
#include "core/dromik/styles/recognition_types.h"

#include <algorithm>
#include <variant>

namespace Vorl_runtimecore::Dromik {

using Instruction_type = Directions_configuration::Instruction_type;

// Where a stop lies, as the traveller sees it.
enum class Stop_side_type : std::int32_t { none = 0, left = 1, right = 3 };

// A Recognition_result is something to speak of along a leg: a stop, a turn, a ramp, an event or a
// landmark. Recognizers find it, and the style's instructions decide how it is worded.
class Recognition_result {
public:
    // A Position is a place along a leg. The end of one record equals the start of the next.
    struct Position {
        static constexpr double s_feature_begin = 0;
        static constexpr double s_feature_end = 1;

        double get_value() const { return record + offset; }

        // The record that starts here, or that this place lies within.
        int get_whole_records() const { return int(get_value()); }

        bool operator==(const Position& other) const { return get_value() == other.get_value(); }
        auto operator<=>(const Position& other) const { return get_value() <=> other.get_value(); }

        std::int32_t record = -1;
        double offset = 0; // a fraction of the record's edge
    };

    enum class Result_type : std::int32_t {
        none = 0,
        route_start = 1,
        stop_arrival = 2,
        door = 3,
        stop_departure = 4,
        route_end = 5,
        first_departure = 8,
        later_departure = 9,
        maneuver = 10,
        event = 11,
    };

    enum class Recognizer_type : std::int32_t {
        none,
        depart,
        fork,
        double_turn,
        elevation,
        restriction,
        rule_based,
        sequence,
        stop,
        u_turn,
        time_zone,
        guidance_landmark,
        passage_landmark,
        door_transition,
        turning_arc,
    };

    using Fork_side = Dromik::Fork_side;
    using Elevation_course = Dromik::Elevation_course;
    using Door_transition_type = Dromik::Door_transition_type;
    using Stop_type = Dromik::Stop_type;
    using Department_type = Dromik::Department_type;
    using Landmark_position = Dromik::Landmark_position;

    // The values are 32-bit integers unless a comment says otherwise.
    enum class Extra_data_type : std::int32_t {
        fork_side = 0,
        first_record = 2,     // the one after the junction whose cross streets are named
        last_record = 3,      // of a ramp or a roundabout
        target_record = 4,    // the road that the maneuver leads onto
        restriction_name = 5, // a string
        origin_record = 6,    // where the second part of a maneuver begins
        door_transition = 7,
        road_class = 8,
        is_turning_arc = 9,
        destination_record = 10,
        is_elevation = 11,
        elevation_course = 12,
        last_road = 13,  // the record at whose end a door ends the leg
        summary_id = 14, // a string
        stop_index = 15,
        stop_type = 16,
        stop_side = 17,
        azimuth = 18,           // a double
        restricted_record = 19, // where a result began that this one overlaps
        second_turn_angle = 20, // a double
        landmark_position = 21,
        landmark_id = 22,
        landmark_source = 23, // a string
        landmark_name = 24,   // a string
        recognizer_type = 25,
        department_type = 26,
    };

    Recognition_result(std::uint64_t result_id, Result_type type)
        : id(result_id), result_type(type) {}

    // The id for a recognizer's name in a style.
    static std::uint64_t make_id(std::string_view name) {
        return std::hash<std::string_view>()(name);
    }

    void set_position(Position from_position, Position to_position) {
        from = from_position;
        to = to_position;
    }

    // Values are std::int32_t, std::int64_t, double or std::string; enumerations count as the
    // first.
    template <class T>
    void set_extra(Extra_data_type type, T value) {
        auto found = std::ranges::find(extra_data_, type, &Extra_datum::first);
        if (found == extra_data_.end()) {
            if (extra_data_.empty())
                extra_data_.reserve(8);
            found = extra_data_.insert(extra_data_.end(), {type, 0});
        }
        if constexpr (std::is_enum_v<T>)
            found->second = std::int32_t(value);
        else
            found->second = std::move(value);
    }

    // Nothing for a value that is missing or of another kind.
    template <class T = std::int32_t>
    std::optional<T> get_extra(Extra_data_type type) const {
        using Stored = std::conditional_t<std::is_enum_v<T>, std::int32_t, T>;
        const auto found = std::ranges::find(extra_data_, type, &Extra_datum::first);
        if (found == extra_data_.end() || !std::holds_alternative<Stored>(found->second))
            return std::nullopt;
        return T(std::get<Stored>(found->second));
    }

    std::uint64_t id;
    Result_type result_type;
    Position from{0, 0};
    Position to{0, 0};
    std::string text_id; // of the language's rule that words it
    Route_result::Direction_maneuver_type maneuver_type{};
    Instruction_type instruction_type{};
    double turn_angle = 0; // degrees clockwise from straight ahead
    double depart_bearing = 0;
    Date_time time; // of the arrival, local
    Date_time utc_time;

private:
    using Extra_datum =
        std::pair<Extra_data_type, std::variant<std::int32_t, std::int64_t, double, std::string>>;

    std::vector<Extra_datum> extra_data_; // few enough to search one by one
};

using Extra_data_type = Recognition_result::Extra_data_type;

// The results that were found at one record, and those of a leg, record by record.
using Recognition_results = std::vector<std::unique_ptr<Recognition_result>>;
using Result_groups = std::vector<Recognition_results>;

} // namespace Vorl_runtimecore::Dromik
