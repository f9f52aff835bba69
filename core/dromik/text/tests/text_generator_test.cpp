/*
 * Words small rules and whole built-in strings on a Worded_leg and compares the exact text. The
 * Rules fixture holds a language, its style and a leg; word adds the rule to the language as the
 * string Tried, builds a new factory from language and style, and lets the leg word the result.
 * Changes to the leg or the strings last until the end of the test, so the order of steps within a
 * test matters. Further tests check the faults that broken rules and documents raise.
 */
#include "core/dromik/model/dromik_exception.h"
#include "core/dromik/text/built_in_documents.h"
#include "core/dromik/text/measure_tokens.h"
#include "core/dromik/text/tests/worded_leg.h"
#include "core/dromik/text/text_generator_factory.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Dromik {
namespace {

using testing::ThrowsMessage;
using Type = Route_result::Direction_maneuver_type;

// Words a rule with the strings of a built-in language.
class Rules : public testing::Test {
protected:
    Rules() { use("desktop", "en"); }

    void use(const char* style_name, const char* code) {
        language = Directions_resources::load_from_string(*directions_document(style_name, code));
        style = Directions_configuration::create_by_id(language->style_id);
    }

    void define(const std::string& id, const std::string& rule) {
        // New strings go in front, where they win over an earlier string of the same id. Otherwise
        // each call of word after the first would still find the old Tried.
        language->strings.emplace(language->strings.begin(), id, rule);
    }

    std::string word(const std::string& rule) {
        define("Tried", rule);
        // Clears the type left by the previous rule, so that afterwards it tells what this rule
        // settled.
        leg.result.maneuver_type = Type::unknown;
        return leg.word(*Text_generator_factory(*style, *language).create("Tried"));
    }

    void expect(std::initializer_list<std::pair<const char*, const char*>> cases) {
        for (const auto& [rule, text] : cases)
            EXPECT_EQ(word(rule), text) << rule;
    }

    std::unique_ptr<Directions_resources::Language> language;
    std::unique_ptr<Directions_configuration::Style> style;
    Worded_leg leg;
};

TEST_F(Rules, let_a_group_vanish_that_has_nothing_to_say) {
    // On this leg the roads, the stop and its side have no text. A group whose tokens all lack
    // text vanishes together with its constants, while @Names succeeds without text and keeps { on
    // }. Blanks between tokens write nothing: a space that is to be shown must stand within
    // braces.
    expect({
        {"{a} ({ at } #StopName) 12\n{ (b)}", "a12 (b)"},
        {"{a} ({, on the } #StopSide)", "a"},
        {"{a} ({ on } @@Names)", "a"},
        {"{a} ({ on } @Names)", "a on "},
        {"{a} #StopName", ""},
        {"#LocalRoadAction {!} #StopSide", "turn left!"},
        {"#Select(@Names, {b}) #Select({c}, {d})", "bc"},
        {"{a} ({b} #Select(NAME, NAME))", "a"},
        {"{a} (#HoursOfDay(0) { hr })", "a"},
        {"@@ExitNumberString(2) { } @@ExitNumberString(11)", "second 11"},
        {"#FirstUpper({éa}) #FirstUpper({жж}) #FirstUpper({左})", "ÉaЖж左"},
    });
}

TEST_F(Rules, read_the_names_of_a_maneuver) {
    leg.furnish();
    expect({
        {"@ManeuverAnyRoad", "Go southeast on Birch toward Elm"},
        {"@ManeuverTurnOntoLocalRoad", "Turn left at Oak on Birch"},
        {"@ManeuverArrive", "Arrive at Home, on the right"},
        {"@EventTimeChanged", "Entering a new time zone. Time change: +1 hr 30 min"},
        {"#FirstTurn(NAME) {/} #FirstTurn(#Intersection(NAME))", "Birch/Oak"},
    });
    leg.add_signpost();
    // With the signpost and a direction on record 1, the compass direction is no longer told. The
    // expected 12 and Pine also show that the spaces around these texts are cut off.
    leg["DIRECTION"].texts = {"", "N"};
    expect({
        {"@ManeuverFork", "At exit 12 keep left on A7 toward Pine / Rowan"},
        {"@ManeuverAnyRoad", "Go on Birch toward Elm"},
    });
}

TEST_F(Rules, settle_the_maneuver_type) {
    leg.furnish();
    leg.result.set_extra(Extra_data_type::target_record, 2);
    // Angle 45 already belongs to the next sector, while 44.9 still bears right. The fork takes
    // its side from the leg and not from the angle, so it settles fork_left at 0. The double turn
    // combines 270 with the second angle of 90 from furnish into turn_left_right.
    const std::tuple<const char*, double, const char*, Type> cases[]{
        {"#LocalRoadAction", 44.9, "bear right", Type::bear_right},
        {"#LocalRoadAction", 45, "turn right", Type::turn_right},
        {"#LocalRoadAction", 360, "continue", Type::unknown},
        {"#SkipHighwayRampAction", 0, "take the ramp on the left", Type::ramp_left},
        {"#ForkAction", 0, "keep", Type::fork_left},
        {"@ManeuverDoubleTurn", 270,
         "Turn left at Oak on Birch and immediately turn right on Cedar", Type::turn_left_right},
    };
    for (const auto& [rule, angle, text, type] : cases) {
        leg.result.turn_angle = angle;
        EXPECT_EQ(word(rule), text);
        EXPECT_EQ(leg.result.maneuver_type, type) << text;
    }
}

TEST_F(Rules, name_the_level_at_the_end_of_the_stairs) {
    use("campus", "en");
    leg.furnish();
    leg["TO_FLOOR_NAME"].texts = {"0", "1", "2"};
    leg.result.set_extra(Extra_data_type::destination_record, 2);
    EXPECT_EQ(word("@campusManeuverElevation"), "Turn left and take the stairs up to level 2");
    // Once record 0 is an elevator, the turn onto the stairs is no longer told.
    leg["ROADGROUP"].numbers = {double(Road_class::elevator)};
    EXPECT_EQ(word("@campusManeuverElevation"), "Take the stairs up to level 2");
    EXPECT_EQ(leg.result.maneuver_type, Type::stairs);
}

TEST_F(Rules, round_distances_and_durations) {
    // The lengths are given in miles and shown in the unit: 0.06 miles are 0.097 km and stay below
    // 0.1, while 0.07 miles are 0.113 km and round to 0.1.
    const std::tuple<double, Distance_units, const char*> lengths[]{
        {0.05, Distance_units::miles, "< 0.1 mi"},
        {0.099995, Distance_units::miles, "0.1 mi"},
        {2.94, Distance_units::miles, "2.9 mi"},
        {2.96, Distance_units::miles, "3 mi"},
        {0.06, Distance_units::kilometers, "< 0.1 km"},
        {0.07, Distance_units::kilometers, "0.1 km"},
        {0.5, Distance_units::feet, "2640 ft"},
    };
    for (const auto& [miles, units, text] : lengths) {
        // The item is made of records 1 and 2 with half the length each; the 9s around them would
        // show in the text if they were added.
        leg["LENGTH"].numbers = {9, miles / 2, miles / 2, 9};
        leg.distance_units = units;
        EXPECT_EQ(word("#ItemLength"), text);
    }
    // Minutes are rounded first and then carried into hours: 3569 seconds are 59.48 minutes and
    // give 59, 3599 seconds round to 60 and give an hour, and 90090 seconds are 25 hours and 1.5
    // minutes, which round to 2.
    const std::pair<double, const char*> durations[]{
        {59, "< 1 min"}, {60, "1 min"}, {3569, "59 min"}, {3599, "1 hr "}, {90090, "25 hr 2 min"}};
    for (const auto& [seconds, text] : durations) {
        leg["TIME"].numbers = {9, seconds};
        EXPECT_EQ(word("#ItemTime"), text);
    }
    leg.time_units = Attribute_units::unknown;
    EXPECT_EQ(word("#ItemTime"), "");

    leg.furnish();
    // The loop above left the unit at feet. The lengths 1, 2, 0.5 and 4 from furnish add up to 7.5
    // miles.
    leg.distance_units = Distance_units::miles;
    EXPECT_EQ(word("#TotalLength"), "7.5 mi");
}

TEST_F(Rules, write_decimals_as_the_language_does) {
    const std::tuple<const char*, const char*, const char*> cases[]{
        {"es", "6,5 km", "< 0,1 km"},
        {"pt-BR", "6,5 km", "< 0,1 km"},
        {"en", "6.5 km", "< 0.1 km"},
        {"zh-CN", "6.5 公里", "< 0.1 公里"},
    };
    leg.distance_units = Distance_units::kilometers;
    for (const auto& [language, length, threshold] : cases) {
        use("navigation", language);
        // 4.04 miles are 6.502 km, and 0.01 miles fall below the threshold.
        for (const auto& [miles, text] : {std::pair(4.04, length), std::pair(0.01, threshold)}) {
            leg["LENGTH"].numbers = {9, miles / 2, miles / 2, 9};
            EXPECT_EQ(word("#ItemLength"), text);
        }
    }
}

TEST_F(Rules, tell_a_stop_on_arrival_only) {
    leg.furnish();
    leg["STOP_STAY_TIME"].at_stops = {600};
    leg["STOP_WAIT_TIME"].at_stops = {300};
    leg["STOP_TIME_WINDOW_START"].time = Date_time::min();
    leg["STOP_TIME_WINDOW_END"].time = Date_time::max();
    // The full time is 600 seconds of stay plus 300 of wait. A window from the least to the
    // greatest time sets no bounds and has no text.
    expect({{"#StopFullTime {, } #StopStayTime", "15 min, 10 min"}, {"@StopTimeWindow", ""}});
    // On departure neither stay nor wait is counted, so the full time is worded as below the
    // threshold.
    leg.result.result_type = Recognition_result::Result_type::stop_departure;
    EXPECT_EQ(word("#StopFullTime"), "< 1 min");
}

TEST(Clock_times, have_no_seconds) {
    const Date_time time = Date_time::from_string("2024-03-09T11:11:11");
    EXPECT_EQ(time_to_string(time, std::locale::classic(), false), "11:11");
    EXPECT_EQ(time_to_string(time, std::locale::classic(), true), "03/09/24 11:11");
    EXPECT_EQ(time_to_string({}, std::locale::classic(), true), "");
}

TEST_F(Rules, name_their_faults) {
    define("Circle", "{a} @Circle");
    define("Double0", "{a}");
    // Each string holds the one before it twice, so Double40 would expand to 2 to the power of 40
    // copies of Double0, about 1.1 trillion. The limit has to stop it long before that.
    for (int i = 0; i < 40; ++i) {
        const std::string half = " @Double" + std::to_string(i);
        define("Double" + std::to_string(i + 1), half + half);
    }
    language->lookups.push_back({"Bare"});
    const std::pair<const char*, const char*> cases[]{
        {"{Start", "Unexpected end of expression at \"{Start \""},
        {"({a}", "Unexpected end of expression at \"{a} \""},
        {")", "Unexpected end of expression at"},
        {"@ a", "Variable identifier is expected."},
        {"{a}.", "Token identifier is expected"},
        {"{a}, {b}", "Unknown token"},
        {"@Missing", "Failed to parse string: "},
        {"#Missing", "Unknown function: Missing"},
        {"#Select()", "Unexpected expression in the parameters list"},
        {"#Select({a} {b})", "Comma symbol is unexpected at"},
        {"#Select({a},,{b})", "Comma symbol is unexpected at \",{b} \""},
        {"@@Bare(1)", "Failed to create lookup map: Bare"},
        {"@Circle", "The string is nested too deeply, or contains itself."},
        {"@Double40", "The string has too many tokens."},
    };
    for (const auto& fault : cases)
        EXPECT_THAT([&] { word(fault.first); }, ThrowsMessage<std::runtime_error>(fault.second));

    style->system_tokens.clear();
    EXPECT_THAT([&] { word("#StopSide"); },
                ThrowsMessage<std::runtime_error>("No system token: StopSide"));
}

TEST(Language_document, needs_a_style_and_ids) {
    const auto load = [](const std::string& style) {
        return Directions_resources::load_from_string(R"({"directions": {"settings": [{"style": )" +
                                                      style + "}]}}");
    };
    EXPECT_FALSE(load(R"({"language": {"id": "en"}})"));
    EXPECT_THAT([&] { load(R"({"id": "S", "language": {}})"); },
                ThrowsMessage<std::runtime_error>("Required item is empty: language.id"));
    // This document also lacks a style id and a language id, yet the string's fault is the one
    // told, so the strings are checked before these.
    EXPECT_THAT([&] { load(R"({"language": {"strings": [{"rule": "{a}"}]}})"); },
                ThrowsMessage<std::runtime_error>("Required item is empty: strings.id"));
    EXPECT_THAT([] { Directions_resources::load_from_string(""); },
                ThrowsMessage<Dromik_exception>("Language was not recognized."));
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
