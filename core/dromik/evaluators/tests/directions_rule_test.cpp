#include "core/dromik/evaluators/directions_rule.h"
#include "core/dromik/evaluators/evaluator_observer.h"
#include "core/dromik/evaluators/recognition_result.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Dromik {
namespace {

// A Listed_values evaluator answers from a list, record by record.
template <class T>
struct Listed_values : Evaluator_base {
    Listed_values(std::string key, Value_type type, std::vector<T> given)
        : Evaluator_base(std::move(key), type), values(std::move(given)) {}

    void get_edge_info(int record, T& value) const override { value = values.at(record); }
    void get_table_info(std::int32_t& count) const override { count = int(values.size()); }
    bool get_fact(int, int record) const override { return values.at(record) != T(); }

    std::vector<T> values;
};

// A street, a ferry in two pieces, stairs, and a street again.
struct Directions_rule_test : testing::Test {
    Listed_values<std::int32_t> classes{"ROADGROUP", Value_type::null, {1, 4, 4, 12, 1}};
    Listed_values<std::string> names{"NAME", Value_type::string, {"Pier", "", "", "up", "Up"}};
    Listed_values<double> turns{"TURNANGLE", Value_type::float64, {0, 0.7, 315.9, 44.9, 180}};
    Listed_values<double> curves{"CURVE_ANGLE", Value_type::float64, {0, 100, 0, 0, 0}};
    Listed_values<std::int32_t> count{"RECORDS_COUNT", Value_type::int32, {0, 0, 0, 0, 0}};
    Listed_values<std::int32_t> odd{"Odd", Value_type::int32, {0, 1, 0, 1, 0}};
    Listed_values<std::int32_t> late{"Late", Value_type::int32, {0, 0, 0, 1, 1}};
    Listed_values<Date_time> times{"ETA", Value_type::date, {}};
    Directions_rule::References references{&classes, &names, &turns, &curves,
                                           &count,   &odd,   &late,  &times};
    Directions_rule rule;
};

TEST_F(Directions_rule_test, HoldsAtTheRightSteps) {
    // A mark for each step into the records 1 to 4.
    const std::pair<const char*, const char*> cases[] = {
        {"Not @Odd And @Late", "...x"},
        {"Not (@Odd And @Late)", "xx.x"},
        {"@Odd Or Not @Odd And @Late", "x.xx"},
        {"(@Odd Or Not @Odd) And @Late", "..xx"},
        {"changed(NAME)", "x.xx"},
        {"changedTo(ROADGROUP, vorlRCFerry)", "x..."},
        {"changedFrom(ROADGROUP, vorlRCFerry)", "..x."},
        {"checkValue(NAME, eNull)", "xx.."},
        {"checkValue(TURNANGLE, 0)", "x..."},
        {"checkRange(TURNANGLE, 45, 315)", ".x.x"},
        {"checkRange(ROADGROUP, vorlRCRamp, vorlRCWalkway)", "xx.."},
        {"checkSource(eSTElevations)", "..x."},
        {"checkTurnAngle(40, 320)", ".xxx"},
        {"checkTurnAngle(120, 320)", "...x"},
        {"checkKey(keyLastRoad)", "...."}};
    for (const auto& [text, expected] : cases) {
        ASSERT_TRUE(rule.create(text, references)) << text;
        std::string marks;
        for (int record = 1; record < 5; ++record)
            marks += rule.evaluate({record - 1, record}) ? 'x' : '.';
        EXPECT_EQ(marks, expected) << text;
    }
}

TEST_F(Directions_rule_test, LooksAtAResultsFirstStepAndItsMarks) {
    Recognition_result result(1, Recognition_result::Result_type::route_start);
    result.set_extra(Extra_data_type::stop_type, 3);
    result.set_extra(Extra_data_type::last_road, 0);
    ASSERT_TRUE(rule.create("checkFact(Odd) And Not @Odd And checkKey(keyStopInfo, Depart) And Not "
                            "checkKey(keyStopInfo, Arrive) And checkKey(keyLastRoad)",
                            references));
    EXPECT_TRUE(rule.evaluate({0, 4, &result}));
    EXPECT_FALSE(rule.evaluate({1, 4, &result}));
}

TEST_F(Directions_rule_test, NeverHoldsIfItNamesWhatThereIsNot) {
    for (const char* text :
         {"@Odd Or @Even", "guess(NAME)", "changed(ETA)", "checkKey(keyOther)"}) {
        ASSERT_TRUE(rule.create("@Odd", references));
        EXPECT_FALSE(rule.create(text, references)) << text;
        EXPECT_FALSE(rule.evaluate({0, 1})) << text;
    }
}

TEST_F(Directions_rule_test, NamesAWrongArgument) {
    const std::pair<const char*, const char*> cases[] = {
        {"checkValue(ROADGROUP, Ramp)", "Unknown road class: Ramp"},
        {"checkKey(keyDepartment, Later)", "Unknown department type: Later"},
        {"checkSource()", "Function 'checkSource' requires parameters."}};
    for (const auto& wrong : cases) {
        EXPECT_THAT([&] { rule.create(wrong.first, references); },
                    testing::ThrowsMessage<std::runtime_error>(testing::StrEq(wrong.second)));
    }
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
