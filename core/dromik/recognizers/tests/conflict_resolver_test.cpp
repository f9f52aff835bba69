/*
 * Checks Conflict_resolver through short strings in which each word stands for one maneuver.
 * resolve_results parses the words into groups by record, runs the resolver over records of equal
 * length, and prints what is left in the same notation, so that an expectation reads as before and
 * after. The tests cover the effect of each listed action, the order of priorities with a second
 * look after a merge, and the distance threshold.
 */
#include "core/dromik/recognizers/conflict_resolver.h"

#include <gtest/gtest.h>

#include <sstream>

namespace Vorl_runtimecore::Dromik {
namespace {

using Conflict = Directions_configuration::Conflict;
using enum Directions_configuration::Conflict_resolve_action;

// Each record is 40 metres long, so distances follow from the record numbers: from the start of
// record 1 to that of record 3 it is 80 metres.
struct Even_lengths : Recognition_data::Evaluator_base {
    Even_lengths() : Evaluator_base("LENGTH", Geodatabase::Value_type::float64) {}

    void get_edge_info(int, double& meters) const override { meters = 40; }
};

// "P13" is a result with the id "P" from the start of record 1 to that of record 3.
std::string resolve_results(const std::string& given, const std::vector<Conflict>& conflicts) {
    // There are groups for records 0 to 8, and the first digit of a word is the index into them,
    // so it must not be 9.
    Result_groups groups(9);
    std::istringstream words(given);
    for (std::string word; words >> word;) {
        groups[word[1] - '0']
            .emplace_back(
                std::make_unique<Recognition_result>(Recognition_result::make_id(word.substr(0, 1)),
                                                     Recognition_result::Result_type::maneuver))
            ->set_position({word[1] - '0', 0}, {word[2] - '0', 0});
    }
    const Even_lengths lengths;
    Recognition_data::Evaluator_references references(Recognition_data::required_key_count);
    references[Recognition_data::length] = &lengths;
    Conflict_resolver(conflicts, Attribute_units::meters).resolve({references, {}, {}}, groups);

    std::string left;
    for (const Recognition_results& group : groups) {
        for (const auto& result : group) {
            left += left.empty() ? "" : " ";
            for (const char* id : {"P", "R", "S", "T"})
                left += result->id == Recognition_result::make_id(id) ? id : "";
            left += std::to_string(result->from.record) + std::to_string(result->to.record);
        }
    }
    return left;
}

TEST(Conflict_resolver, AppliesEachActionWhereItsConditionHolds) {
    // The secondary starts with the primary, within it, at its end, and behind it.
    const char* const overlaps[] = {"P13 S12", "P13 S24", "P13 S34", "P13 S45"};
    // restrict and restrict_continuation differ only for S34, which touches the end of P13. For
    // S24, merge gives R14, from the start of P to the end of S, while extend gives the same R14
    // but keeps S24.
    const std::pair<Directions_configuration::Conflict_resolve_action, std::array<const char*, 4>>
        cases[] = {{restrict, {"P13", "P13", "P13", "P13 S45"}},
                   {restrict_beginning, {"P13", "P13 S24", "P13 S34", "P13 S45"}},
                   {restrict_continuation, {"P13", "P13", "P13 S34", "P13 S45"}},
                   {extend, {"R13 S12", "R14 S24", "R14 S34", "P13 S45"}},
                   {merge, {"R13", "R14", "R14", "P13 S45"}},
                   {absorb, {"R13", "P13 S24", "P13 S34", "P13 S45"}},
                   {merge_beginning, {"R13", "P13 S24", "P13 S34", "P13 S45"}},
                   {merge_ending, {"P13 S12", "P13 S24", "R14", "P13 S45"}},
                   {replace_primary, {"R12 S12", "R24 S24", "R34 S34", "P13 S45"}},
                   {replace_secondary, {"P13 R12", "P13 R24", "P13 R34", "P13 S45"}}};
    for (const auto& [action, expected] : cases) {
        for (std::size_t i = 0; i < expected.size(); ++i) {
            EXPECT_EQ(resolve_results(overlaps[i], {{"P", "S", action, 1, "R"}}), expected[i])
                << "action " << int(action) << " on " << overlaps[i];
        }
    }
    // Without a new id the primary goes and nothing takes its place.
    EXPECT_EQ(resolve_results("P13 S24", {{"P", "S", replace_primary}}), "S24");
}

// P14 and S33 merge into R14, and only then is there an R that can restrict T22. At priority 2 or
// 7 this happens although the restriction is listed first. At priority 1, ahead of the merge's 2,
// it is not tried again, and T22 stays.
TEST(Conflict_resolver, GoesByPriorityAndLooksAgainAfterAMerge) {
    const Conflict merges{"P", "S", merge, 2, "R"};
    EXPECT_EQ(resolve_results("P14 T22 S33", {{"R", "T", restrict, 2}, merges}), "R14");
    EXPECT_EQ(resolve_results("P14 T22 S33", {{"R", "T", restrict, 7}, merges}), "R14");
    EXPECT_EQ(resolve_results("P14 T22 S33", {merges, {"R", "T", restrict, 1}}), "R14 T22");
}

// S22 starts 40 metres after the start of P15 and is dropped; S33 starts 80 metres after it and
// stays.
TEST(Conflict_resolver, LeavesWhatStartsBeyondTheThreshold) {
    // 0.04 miles are 64 metres.
    EXPECT_EQ(resolve_results("P15 S22 S33", {{"P", "S", restrict, 1, "", "", 0.04}}), "P15 S33");
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
