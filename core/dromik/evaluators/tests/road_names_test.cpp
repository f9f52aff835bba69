#include "core/dromik/evaluators/fix_unnamed_plugin.h"

#include <gtest/gtest.h>

#include <sstream>

namespace Vorl_runtimecore::Dromik {
namespace {

// Each word is a record, and its two letters are its names; "-" is none. A small letter is the
// capital's street with a prefix.
std::vector<Road_names> parse_record_names(const std::string& text) {
    std::vector<Road_names> records;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        Road_names& names = records.emplace_back(word.size());
        for (std::size_t i = 0; i < word.size(); ++i) {
            if (word[i] == '-')
                continue;
            names[i].components[Road_name::full_name] = word.substr(i, 1);
            names[i].components[Road_name::street_name] = std::string(1, char(word[i] & ~0x20));
            names[i].components[Road_name::prefix] = word[i] & 0x20 ? "North" : "";
        }
    }
    return records;
}

std::string format_record_names(const std::vector<Road_names>& records) {
    std::string text;
    for (const Road_names& names : records) {
        text += text.empty() ? "" : " ";
        for (const Road_name& name : names)
            text += name.is_empty() ? "-" : name.get_component(Road_name::full_name);
    }
    return text;
}

TEST(Road_names, KeepOnePrimaryNameAlongARoad) {
    const struct {
        const char* given;
        const char* expected;
        std::vector<bool> are_ramps = {false, false, false};
    } cases[] = {{"AB BA A-", "AB AB A-"},
                 {"AB CB B-", "BA BC B-"},
                 {"A- a- C-", "A- A- C-"},
                 {"A- BA B-", "A- BA B-"},
                 {"A- -- A-", "A- -- A-"},
                 {"AB B- C-", "AB AB C-", {false, true, false}},
                 {"C- B- AB", "C- AB AB", {false, true, false}}};
    for (const auto& [given, expected, are_ramps] : cases) {
        std::vector<Road_names> records = parse_record_names(given);
        sort_road_names(records, are_ramps);
        EXPECT_EQ(format_record_names(records), expected) << given;
    }
}

TEST(Road_names, FillOnlyShortGapsInOneRoad) {
    const struct {
        const char* given;
        std::vector<double> miles;
        const char* expected;
        double sensitivity = 0.5;
        int turn = -1; // where the route turns into another road
    } cases[] = {{"A- -- A-", {2, 0.05, 1}, "A- A- A-"},
                 {"A- -- A-", {2, 0.05, 1}, "A- -- A-", 0.5, 1},
                 {"A- -- -- A-", {2, 0.02, 0.02, 1}, "A- -- -- A-", 0.5, 2},
                 {"A- -- A-", {2, 0.15, 1}, "A- -- A-"},
                 {"A- -- A-", {2, 0.15, 1}, "A- A- A-", 0.75},
                 {"A- A- -- A- A-", {10, 10, 0.2, 10, 5}, "A- A- A- A- A-"},
                 {"B- A- -- A-", {20, 10, 0.2, 15}, "B- A- -- A-"},
                 {"A- -- B- -- B-", {1, 0.05, 1, 0.05, 1}, "A- -- B- B- B-"},
                 {"AB A- -- AB", {1, 0.02, 0.02, 1}, "AB AB AB AB"},
                 {"AB A- -- A-", {1, 1, 0.02, 1}, "AB A- -- A-"},
                 {"-- A- --", {0.001, 1, 0.006}, "-- A- A-"},
                 {"A- --", {1, 0.01}, "A- --"},
                 {"A- --", {1, 0.006}, "A- --", 0.5, 1},
                 {"A- -- --", {1, 0.003, 0.003}, "A- -- --", 0.5, 2},
                 {"AB A-", {1, 0.001}, "AB A-"},
                 {"-- --", {0, 0}, "-- --"}};
    for (const auto& gap : cases) {
        std::vector<Road_names> records = parse_record_names(gap.given);
        const auto is_turn = [&](int record) { return record == gap.turn; };
        Fix_unnamed_plugin(gap.sensitivity, Attribute_units::miles)
            .update_names(records, gap.miles,
                          {is_turn, [&](int record, int) { return is_turn(record); }});
        EXPECT_EQ(format_record_names(records), gap.expected) << gap.given;
    }
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
