#pragma once

#include "core/dromik/model/network_types.h"
#include "core/dromik/model/route_result.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Dromik {

inline constexpr std::string_view g_desktop_style = "DK Desktop";
inline constexpr std::string_view g_navigation_style = "DK Navigation";
inline constexpr std::string_view g_campus_style = "DK Doruza";

// Directions_configuration holds the records of a directions style, which decides what is
// recognized along a route and which of a language's strings words it. They are plain values. Every
// list is in the order of the style's document, a `rule` is a text for Directions_rule_tokenizer,
// and a `resource` is the id of a string of the language.
struct Directions_configuration {
    enum class Recognizer_type : std::int32_t {
        stop,
        depart,
        simple,
        sequence,
        fork,
        u_turn,
        event,
        restriction_violation,
        complex,
        area_passage,
        elevation,
        turning_arc,
        time_zone,
    };

    enum class Recognizer_parameter : std::int32_t {
        fact_class_change,
        class_value,
        fact_connection_road,
        fact_intersection,
        distance_threshold,
        depart_toward_threshold,
        connection_threshold,
        roundabout_threshold,
        origin,
        building_name_attribute,
        close_points_threshold,
    };

    enum class Conflict_resolve_action : std::int32_t {
        restrict,
        restrict_beginning,
        restrict_continuation,
        extend,
        merge,
        absorb,
        replace_primary,
        replace_secondary,
        merge_beginning,
        merge_ending,
    };

    enum class Evaluator_type : std::int32_t { single, multiple };

    enum class Instruction_type : std::int32_t {
        turn,
        u_turn,
        ferry,
        header,
        footer,
        depart,
        arrive,
        fork,
        ramp,
        event,
        roundabout,
        complex,
        elevation,
        passage,
    };

    enum class Token_type : std::int32_t { system, sector, select, position };

    enum class Token_feed_type : std::int32_t {
        azimuth,
        turn_angle,
        fork_side,
        landmark_position,
        class_value,
        door_transition,
        elevation_course,
    };

    enum class Sector_type : std::int32_t { range, none, other };

    enum class Token_parameter_type : std::int32_t {
        sign_id,
        threshold,
        sign_id_attribute,
        origin,
        position,
        element_type,
        system_key,
        unknown, // has no name
    };

    enum class Token_resource_key : std::int32_t {
        none,
        below_threshold,
        standard,
        side_left,
        side_right,
    };

    // `recorded` is the place that a recognizer or a conflict has noted in the result.
    enum class Origin_type : std::int32_t { begin, end, recorded };
    enum class Position_type : std::int32_t { previous, current };
    enum class System_key : std::int32_t { department, destination, door_position, unknown };

    enum class Unit_style_type : std::int32_t { singular, plural, neutral };
    enum class Output_group_type : std::int32_t { summary, maneuver, stop };
    enum class Landmark_recognizer_type : std::int32_t { guidance, passage };
    enum class Attribute_origin_type : std::int32_t { none, network, source };

    using Token_parameters = std::vector<std::pair<Token_parameter_type, std::string>>;
    using Token_resources = std::vector<std::pair<Token_resource_key, std::string>>;

    // A Fact is a condition that rules refer to by its id.
    struct Fact {
        std::string id{};
        std::string rule{};
    };

    struct Recognizer {
        std::string id{}; // also that of its results
        Recognizer_type type{};
        std::string rule{};
        std::map<Recognizer_parameter, std::string> params{};
    };

    // A Conflict says what becomes of two results that overlap, which it names by their ids.
    struct Conflict {
        static constexpr double s_invalid_distance_threshold = -1.0;

        std::string primary{};
        std::string secondary{};
        Conflict_resolve_action action{};
        std::int32_t priority = 0;
        std::string result{}; // the id of the combined result, if it gets a new one
        std::string origin{};
        double distance_threshold = s_invalid_distance_threshold; // miles
    };

    struct Instruction {
        Instruction_type type{};
        std::string resource{};
        std::string rule{};               // empty if it always applies
        std::string alternate_resource{}; // words the summary, if not empty
    };

    // An Evaluator turns the results of one id into instructions.
    struct Evaluator {
        std::string recognizer_id{};
        Evaluator_type type{};
        std::vector<Instruction> instructions{};
    };

    // An Attribute is a value along the route that the style reads.
    struct Attribute {
        std::string name{};
        std::string default_value{};
        std::string origin_field{};
        Attribute_origin_type origin{};
    };

    struct Plugin {
        std::string id{};
        double sensitivity = 0;
    };

    struct Network {
        std::vector<Attribute> attributes{};
        std::vector<Plugin> plugins{};
    };

    struct Landmark_recognizer {
        Landmark_recognizer_type type{};
        double distance_threshold = 0;
        std::string resource{};
    };

    // A Sector words the angles from `from` up to, but without, `to`, in degrees.
    struct Sector {
        Sector_type type{};
        double from = 0;
        double to = 0;
        Route_result::Direction_maneuver_type maneuver_type{};
        std::string resource{};
    };

    // A Case words one value of a select token, which it gives by name.
    struct Case {
        std::string value{};
        Route_result::Direction_maneuver_type maneuver_type{};
        std::string resource{};
    };

    // A System_token configures the built-in text function of the same name.
    struct System_token {
        std::string id{};
        Token_type type = Token_type::system;
        Token_parameters params{};
        Token_resources resources{};
    };

    // A Sector_token is a text function that chooses a string by an angle.
    struct Sector_token {
        std::string id{};
        Token_type type = Token_type::sector;
        Token_feed_type feed_type{};
        Sector none_sector{};
        Sector other_sector{}; // for an angle outside all ranges
        std::vector<Sector> sectors{};
    };

    // A Select_token is a text function that chooses a string by an enumeration's value.
    struct Select_token {
        std::string id{};
        Token_type type = Token_type::select;
        Token_feed_type feed_type{};
        std::vector<Case> cases{};
    };

    // A Position_token_definition is a text function that words its argument for one part of a
    // maneuver.
    struct Position_token_definition {
        std::string id{};
        Token_type type = Token_type::position;
        Token_parameters params{};
    };

    struct Unit {
        Attribute_units id{};
        Attribute_units base_unit{};
        double ratio = 1; // how many of `id` make one `base_unit`
        std::vector<std::pair<Unit_style_type, std::string>> resources{};
    };

    // A Group names the strings that accompany the main text of a maneuver or a stop.
    struct Group {
        Output_group_type type{};
        std::vector<std::pair<Route_result::Direction_string_type, std::string>> resources{};
    };

    struct Formatting {
        std::vector<Unit> units{};
        std::vector<Group> groups{};
    };

    struct Style {
        std::string id{};
        bool is_default = false;
        std::vector<Fact> facts{};
        std::vector<Recognizer> recognizers{};
        std::vector<Conflict> conflicts{};
        std::vector<Evaluator> evaluators{};
        std::vector<Sector_token> sector_tokens{};
        std::vector<Select_token> select_tokens{};
        std::vector<System_token> system_tokens{};
        std::vector<Position_token_definition> position_tokens{};
        Formatting formatting{};
        Network network{};
        std::vector<Landmark_recognizer> landmarks{};
    };

    // Reads a built-in style anew. Any other id throws std::runtime_error.
    static std::unique_ptr<Style> create_by_id(std::string_view id);

    static std::string get_default_style() { return std::string(g_desktop_style); }

    // The ids of the built-in styles.
    static std::vector<std::string> get_styles() {
        return {std::string(g_desktop_style), std::string(g_navigation_style),
                std::string(g_campus_style)};
    }
};

} // namespace Vorl_runtimecore::Dromik
