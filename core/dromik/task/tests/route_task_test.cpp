/*
 * Solves routes on a small town network with known travel times and checks totals, shapes, clock
 * times, conditions and error codes against sums worked out by hand. Each test alters the
 * fixture's settings step by step and solves again, so later expectations build on what earlier
 * lines left behind. The solver also writes its results for the stops and the start time back into
 * those settings, which the tests read after the solve. Daylight saving changes, time zones and
 * solves in parallel threads are covered as well.
 */
#include "core/dromik/search/route_shape_creator.h"
#include "core/dromik/task/route_task_attribute_helper.h"
#include "core/geodatabase/network/tests/small_network.h"

#include <gmock/gmock.h>

#include <thread>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geometry::Point_2D;
using testing::ElementsAre;
using enum Solve_code;

class Route_task_test : public testing::Test {
protected:
    // The places are metres east and north of the first junction.
    void set_stops(std::initializer_list<Point_2D> places) {
        // Replaces the stops but leaves the other settings alone, so restrictions and barriers set
        // earlier in a test still apply. References into the old stops are invalid afterwards.
        settings.stops.clear();
        for (const auto [east, north] : places)
            settings.stops.emplace_back("", town.at(east, north));
    }

    template <class Shape>
    Shape make_shape(std::initializer_list<Point_2D> places) const {
        std::vector<Point_2D> points;
        for (const auto [east, north] : places)
            points.push_back(town.at(east, north).get_xy());
        Shape shape;
        shape.add_path(points);
        return shape;
    }

    // The settings go in by reference and come back changed: sequence, arrival, wait and
    // cumulative cost are read from the stops after this call.
    Route_result solve() { return task.solve(settings, cancel); }
    double get_minutes() { return solve().get_total_cost("Minutes"); }

    Dromik_exception get_failure() {
        // Returns a copy of the error so that code, text and conditions can be checked together. A
        // solve that succeeds ends in the throw below, which fails the test.
        try {
            solve();
        } catch (const Dromik_exception& error) {
            return error;
        }
        throw std::logic_error("The solve succeeded.");
    }

    static Date_time on_a_summer_day(const std::string& time) {
        return Date_time::from_string("2024-07-01T" + time);
    }

    // Members are initialised in this order, so the town must come before the task that opens it,
    // and the task before the settings it supplies. The expected sums fit a block of four streets:
    // 100 m take 1 minute on Main (north 0), on the street at east 100 and on the one at north
    // 100, which is one-way eastward, but 3 minutes on the street at east 200.
    Geodatabase::Small_network town;
    Route_task task{town.open()};
    Route_settings settings = task.get_default_settings();
    Route_cancel cancel;
};

TEST_F(Route_task_test, ARouteHasTotalsAndAMeasuredShape) {
    set_stops({{50, 5}, {150, -5}, {205, 50}});
    settings.accumulate_attributes = {"Meters", "Minutes"};
    settings.stops[1].set_added_cost("Minutes", 10);
    const Route_result result = solve();
    // 100 m to the second stop and 50 + 50 m to the third make 200. The minutes are 1 + 10 added
    // at the second stop + 0.5 on Main + 1.5 up the slow street.
    EXPECT_EQ(result.total_costs, (Attribute_costs{{"Meters", 200}, {"Minutes", 13}}));
    EXPECT_EQ(settings.stops[1].get_cumulative_cost("Minutes"), 11);
    EXPECT_FALSE(result.times_valid);
    EXPECT_THAT(result.conditions, ElementsAre());

    std::vector<std::array<double, 3>> vertices;
    for (int i = 0; i < result.route_line->get_point_count(); ++i) {
        // Taking off the town's origin gives metres, as in set_stops. The M value holds the
        // minutes so far, so the added cost shows as two vertices at (150, 0), with 1 on arrival
        // and 11 on leaving.
        const Point_2D place = result.route_line->get_xy(i) - town.at(0, 0).get_xy();
        vertices.push_back({place.x, place.y,
                            result.route_line->get_attribute_as_dbl(Geometry::Semantics::M, i, 0)});
    }
    EXPECT_EQ(
        vertices,
        (decltype(vertices){
            {50, 0, 0}, {100, 0, 0.5}, {150, 0, 1}, {150, 0, 11}, {200, 0, 11.5}, {200, 50, 13}}));
}

TEST_F(Route_task_test, TurnsOneWaysAndSidesMakeDetours) {
    set_stops({{50, 0}, {100, 50}});
    EXPECT_EQ(get_failure().get_conditions(),
              (Solve_conditions{{no_path_found_between_stops, {0, 1}}}));
    // A failed solve still writes to the stops.
    EXPECT_EQ(settings.stops[0].sequence, -1);
    // Only NoTurn stays in force, so the northern street may now be driven westward. The route
    // passes the junction at east 100 and comes back to it from the north: 0.5 + 1 + 3 + 1 + 0.5.
    settings.restriction_attributes = {"NoTurn"};
    EXPECT_EQ(get_minutes(), 0.5 + 1 + 3 + 1 + 0.5);

    // The turn over three edges costs more than the way round.
    set_stops({{100, 90}, {200, 90}});
    EXPECT_DOUBLE_EQ(get_minutes(), 0.9 + 1 + 2.7);

    set_stops({{150, 0}, {50, -5}, {180, 0}});
    // One minute west to the second stop, a turn there, then 1.3 minutes east.
    EXPECT_DOUBLE_EQ(get_minutes(), 2.3);
    settings.stops[1].curb_approach = Curb_approach::no_uturn;
    EXPECT_DOUBLE_EQ(get_minutes(), 3.3);
    settings.stops[1].curb_approach = Curb_approach::right_side;
    // The stop lies south of Main, so it is on the right only when heading east. The route
    // therefore runs on to the end at east 0 and comes back, which makes 1.5 + 0.5 = 2 minutes at
    // the stop and 2 + 1.3 in all.
    EXPECT_DOUBLE_EQ(get_minutes(), 3.3);
    EXPECT_DOUBLE_EQ(settings.stops[1].get_cumulative_cost("Minutes"), 2);
}

TEST_F(Route_task_test, Barriers) {
    set_stops({{150, 0}, {190, 100}});
    // West 0.5, north 1, east 0.9. The way round over the street at east 200 takes 0.5 + 3 + 0.1 =
    // 3.6 but ends against the one-way street, so it opens up only once the restrictions are
    // cleared.
    ASSERT_DOUBLE_EQ(get_minutes(), 2.4);

    Point_barrier& point = settings.point_barriers.emplace_back(town.at(103, 50));
    EXPECT_EQ(get_failure().code(), 5022); // the other way is the wrong way
    settings.restriction_attributes.clear();
    EXPECT_DOUBLE_EQ(get_minutes(), 3.6);
    // The barrier stands 3 m east of the street, to the right of northbound traffic. Limited to
    // the left side it lets this route pass; on the right side it applies, and as a cost
    // adjustment it adds 0.25 instead of closing the way.
    point.set_curb_approach(Curb_approach::left_side);
    EXPECT_DOUBLE_EQ(get_minutes(), 2.4);
    point.set_curb_approach(Curb_approach::right_side);
    point.barrier_type = Barrier_type::cost_adjustment;
    point.set_added_cost("Minutes", 0.25);
    EXPECT_DOUBLE_EQ(get_minutes(), 2.65);
    settings.point_barriers.clear();

    // Where streets meet, each of them is closed, whichever lies next to the barrier.
    set_stops({{50, 0}, {150, 0}});
    // The barrier is 5 mm up the side street, yet the route along Main fails. Restrictions are
    // already cleared here, so the barrier alone is the cause.
    settings.point_barriers.emplace_back(town.at(100, 0.005));
    EXPECT_EQ(get_failure().code(), 5022);
    settings.point_barriers.clear();
    set_stops({{150, 0}, {190, 100}});

    settings.line_barriers.emplace_back(make_shape<Geometry::Polyline>({{90, 40}, {110, 60}}));
    // This line touches no street. It is reported by its index, 1, while the solve still succeeds
    // and the first line still forces the way round.
    settings.line_barriers.emplace_back(make_shape<Geometry::Polyline>({{10, 40}, {10, 60}}));
    EXPECT_DOUBLE_EQ(get_minutes(), 3.6);
    EXPECT_THAT(solve().conditions, ElementsAre(Solve_condition{
                                        line_barrier_does_not_cover_any_network_elements, {1}}));
    settings.line_barriers.clear();

    Polygon_barrier& area = settings.polygon_barriers.emplace_back(
        make_shape<Geometry::Polygon>({{90, -10}, {90, 110}, {120, 110}, {120, -10}}));
    EXPECT_DOUBLE_EQ(get_minutes(), 3.6);
    area.barrier_type = Barrier_type::cost_adjustment;
    area.set_scale_factor_for_cost("Minutes", 1.5);
    // Inside the area lie 20 m of Main, the whole 100 m street and 20 m of the northern one, 1.4
    // minutes in all. Scaling by 1.5 adds half of that, and 3.1 still beats the 3.6 of the way
    // round.
    EXPECT_NEAR(get_minutes(), 2.4 + 1.4 / 2, 1e-6);
}

TEST_F(Route_task_test, SoftRestrictionsAreAvoidedAndReported) {
    set_stops({{200, 90}, {100, 90}});
    const auto with_usage = [&](std::string_view usage) {
        settings.set_attribute_parameter_value("Oneway", "Usage", usage);
        return solve();
    };
    // Strong avoidance takes the legal way, 2.7 + 1 + 0.9. Weak avoidance accepts the wrong way
    // along the northern street, 0.3 + 1 + 0.1, and the total holds the plain minutes without any
    // penalty for it.
    EXPECT_DOUBLE_EQ(with_usage("Avoid_High").get_total_cost("Minutes"), 4.6);
    const Route_result result = with_usage("Avoid_Low");
    EXPECT_NEAR(result.get_total_cost("Minutes"), 1.4, 1e-9);
    EXPECT_THAT(result.conditions,
                ElementsAre(Solve_condition{traversed_soft_restriction_element, {0}}));
}

TEST_F(Route_task_test, AllErrorsComeAtOnce) {
    set_stops({{50, 0}, {0, 0}, {150, 100}});
    settings.stops[1].override_network_location("Streets", 77, 0.5, true);
    settings.stops[2].override_network_location("Streets", 3, 0.5, true);
    settings.stops[2].curb_approach = Curb_approach::left_side;
    settings.stops[1].time_window_start = settings.start_time = on_a_summer_day("09:00:00");
    settings.stops[1].time_window_end = on_a_summer_day("08:00:00");
    settings.accumulate_attributes = {"Meters", "Oneway"};
    // Usage values are case-sensitive: "Avoid_Low" is accepted in the test above, this spelling is
    // not.
    settings.set_attribute_parameter_value("Oneway", "Usage", "avoid_low");
    const Dromik_exception error = get_failure();
    // Code and text belong to the condition that heads the list; the remaining ones are found only
    // through get_conditions(). The numbers in each are indices into the list concerned, such as 1
    // for Oneway among the accumulated attributes.
    EXPECT_EQ(error.code(), 5020);
    EXPECT_STREQ(error.what(), "Invalid attribute parameter restriction usage value.");
    EXPECT_EQ(error.get_conditions(),
              (Solve_conditions{{invalid_attribute_parameters_restriction_usage, {0}},
                                {invalid_accumulate_attribute, {1}},
                                {stop_unlocated, {1}},
                                {stop_located_on_non_traversable_element, {2}},
                                {stops_time_window_inverted, {1}}}));

    // Starts again from the defaults, or the faults set up above would still be reported.
    settings = task.get_default_settings();
    set_stops({{50, 0}, {100, 0}});
    EXPECT_EQ(get_minutes(), 0.5); // exactly where two edges of a feature meet
    cancel.cancel();
    EXPECT_EQ(get_failure().code(), 5003);
    settings.impedance_attribute = "Zone";
    settings.point_barriers.emplace_back(town.at(0, 0));
    // The cancellation is still set, so getting 5012 and not 5003 shows that bad settings are
    // reported ahead of it.
    EXPECT_EQ(get_failure().code(), 5012);
}

TEST_F(Route_task_test, TheBestSequenceAndStraightLinesInOtherCoordinates) {
    const auto mercator = Geometry::Spatial_reference::create(3857);
    set_stops({{10, 0}, {200, 50}, {50, 0}, {150, 0}});
    for (Stop& stop : settings.stops) {
        stop.point = std::static_pointer_cast<Geometry::Point>(
            project_between(stop.point, settings.input_spatial_reference, mercator));
    }
    // Changed only after the loop, because the projection above reads the old reference as its
    // source.
    settings.input_spatial_reference = mercator;
    settings.find_best_sequence = settings.preserve_first_stop = true;
    settings.output_lines = Route_shape_type::straight_line;
    const Route_result result = solve();
    EXPECT_NEAR(result.get_total_cost("Minutes"), 3.4, 1e-6);
    // The stops keep their places in the settings; the best order is told by their sequence,
    // counted from 1. The second stop is visited last: 0.4 + 1 + 0.5 + 1.5 = 3.4 minutes.
    EXPECT_EQ(settings.stops[1].sequence, 4);
    EXPECT_TRUE(result.route_line->equals(
        make_shape<Geometry::Polyline>({{10, 0}, {50, 0}, {150, 0}, {200, 50}}), 1e-4));
}

// Both ends of Main on the old German datum by PROJ 9.1, some 160 m away as plain numbers.
TEST_F(Route_task_test, StopsAndLinesKeepTheirPlaceOnAnotherDatum) {
    const Point_2D from{5'500'134.27, 5'901'916.757}, to{5'500'334.348, 5'901'916.761};
    // Makes two stops whose points are replaced at once by coordinates on the other datum.
    set_stops({{}, {}});
    settings.stops[0].point = std::make_shared<Geometry::Point>(from);
    settings.stops[1].point = std::make_shared<Geometry::Point>(to);
    settings.input_spatial_reference = settings.output_spatial_reference =
        Geometry::Spatial_reference::create(31469);
    const Route_result result = solve();
    EXPECT_NEAR(result.get_total_cost("Minutes"), 2, 0.2);
    EXPECT_LT(settings.stops[0].distance_to_network, 5); // the accuracy of that shift
    EXPECT_LT(Point_2D::distance(result.route_line->get_points().front(), from), 5);
    EXPECT_LT(Point_2D::distance(result.route_line->get_points().back(), to), 5);
}

TEST_F(Route_task_test, WaitingAndLateness) {
    set_stops({{0, 0}, {50, 0}, {150, 0}});
    // The references stay valid because no stop is added or removed below, and each solve updates
    // them.
    Stop &first = settings.stops[0], &second = settings.stops[1], &third = settings.stops[2];
    second.set_added_cost("Minutes", 5);

    third.time_window_end = on_a_summer_day("10:00:00");
    // With no start time given, the start is counted back from the closing window: 10:00 less 0.5
    // + 5 + 1 minutes.
    EXPECT_EQ(solve().start_time, on_a_summer_day("09:53:30"));
    second.time_window_start = on_a_summer_day("09:00:00");
    // Starting at 09:53:30 would still be in time, but the solver picks the start that reaches the
    // second stop just as it opens.
    EXPECT_EQ(solve().start_time, on_a_summer_day("08:59:30"));
    EXPECT_EQ(second.wait_time, 0);

    first.time_window_end = on_a_summer_day("08:30:00");
    // Leaving by 08:30 forces a wait, which counts in the total: 0.5 travel + 29.5 wait + 5 added
    // + 1 travel.
    EXPECT_NEAR(get_minutes(), 36, 1e-6);
    EXPECT_NEAR(second.wait_time, 29.5, 1e-6);
    EXPECT_NEAR(third.get_cumulative_cost("Minutes"), 36, 1e-6);

    settings.start_time = on_a_summer_day("08:00:00");
    third.time_window_end = on_a_summer_day("09:04:00");
    const Route_result result = solve();
    EXPECT_EQ(second.depart_time, on_a_summer_day("09:05:00"));
    EXPECT_EQ(result.end_time, on_a_summer_day("09:06:00"));
    // A fixed start at 08:00 reaches the second stop at 08:00:30 and waits until 09:00. The end at
    // 09:06 is 2 minutes past the third window, which counts as a violation and not as a failure.
    EXPECT_EQ(result.total_wait_time, 59.5);
    EXPECT_EQ(result.total_violation_time, 2);
}

TEST_F(Route_task_test, WaitsLeaveOutTheHourThatClocksSkip) {
    set_stops({{0, 0}, {50, 0}, {150, 0}});
    settings.start_time = Date_time::from_string("2024-03-31T01:50:00");
    settings.stops[1].time_window_start = Date_time::from_string("2024-03-31T03:10:00");
    const Route_result result = solve();
    // From 01:50:30 it is 9.5 minutes to 02:00, when the clock jumps to 03:00, and 10 more to
    // 03:10.
    EXPECT_EQ(result.total_wait_time, 19.5);
    EXPECT_EQ(result.end_time, Date_time::from_string("2024-03-31T03:11:00"));
}

TEST_F(Route_task_test, AWindowMayCloseInTheHourThatClocksRepeat) {
    set_stops({{0, 0}, {50, 0}, {150, 0}});
    settings.utc_start_time = Date_time::from_string("2024-10-27T00:20:00");
    settings.stops[1].utc_time_window_start = Date_time::from_string("2024-10-27T00:30:00");
    settings.stops[1].utc_time_window_end = Date_time::from_string("2024-10-27T01:10:00");
    EXPECT_EQ(solve().total_wait_time, 9.5);
    // By the clock this window runs from 02:30 to 02:10, across the change back from summer time.
    // Given in UTC it is not taken for inverted, and the solve fills in the local reading.
    EXPECT_EQ(settings.stops[1].time_window_end, Date_time::from_string("2024-10-27T02:10:00"));
}

TEST_F(Route_task_test, TrafficDecidesWhenToStart) {
    set_stops({{150, 0}, {200, 90}});
    settings.set_impedance_attribute("Traffic");
    settings.stops[0].set_added_cost("Traffic", 1);
    settings.stops[1].time_window_end = on_a_summer_day("08:30:00");
    settings.backtrack_policy = Backtrack_policy::nowhere;
    settings.stops[0].curb_approach = Curb_approach::left_side;
    settings.stops[0].override_network_location("Streets", 1, 0.75, false);
    const Route_result result = solve();
    // Traffic doubles the 1.8 minutes for 90 m of the eastern street between 8 and 9. With 1 added
    // at the first stop and 0.5 on Main that makes 5.1 minutes, or 5:06 before 08:30.
    EXPECT_EQ(result.start_time, on_a_summer_day("08:24:54"));
    EXPECT_EQ(result.end_time, on_a_summer_day("08:30:00"));
    // A start time that the solver worked out goes into the result only, so the next solve works
    // it out afresh.
    EXPECT_EQ(settings.start_time, std::nullopt);

    // The route starts in the hour that the clocks tell twice, before they are put back.
    settings.stops[1].time_window_end = Date_time::from_string("2024-10-27T02:02:00");
    EXPECT_EQ(solve().end_time, settings.stops[1].time_window_end);
    // The trip now takes 1 + 0.5 + 1.8 = 3.3 minutes, so it starts at 02:58:42 in the first
    // telling of the hour and ends at 02:02 in the second.
    EXPECT_GT(settings.stops[0].arrive_time, Date_time::from_string("2024-10-27T02:50:00"));
}

// On the street to the north a minute becomes two from 8 to 9 by the clock at the stop, which is
// Berlin's as long as the network tells zones, and then New York's.
TEST_F(Route_task_test, InstantsMeetTheClockAtTheStop) {
    setenv("TZ", "EST5EDT,M3.2.0,M11.1.0", 1);
    tzset();
    set_stops({{200, 0}, {200, 50}});
    settings.set_impedance_attribute("Traffic");
    settings.uses_device_clock = true;
    const auto check = [&](Route_task& solver, const std::string& instant, const std::string& clock,
                           int minutes) {
        settings.utc_start_time = Date_time::from_string(instant);
        // Closing the window at the very start makes the violation equal the travel time. The UTC
        // values override the local times that the previous call left in the settings.
        settings.stops[1].utc_time_window_end = settings.utc_start_time;
        const Route_result result = solver.solve(settings, cancel);
        EXPECT_EQ(settings.start_time, Date_time::from_string(clock)) << instant;
        EXPECT_EQ(settings.stops[1].time_window_end, settings.start_time) << instant;
        EXPECT_NEAR(result.get_total_cost("Traffic"), minutes, 1e-6) << instant;
        EXPECT_EQ(result.utc_start_time, settings.utc_start_time) << instant;
        EXPECT_EQ(result.utc_end_time, *settings.utc_start_time + std::chrono::minutes(minutes))
            << instant;
        EXPECT_NEAR(result.total_violation_time, minutes, 1e-6) << instant;
    };
    check(task, "2024-07-01T06:30:00", "2024-07-01T08:30:00", 2);
    check(task, "2024-07-01T08:30:00", "2024-07-01T10:30:00", 1);
    check(task, "2024-10-27T00:30:00", "2024-10-27T02:30:00", 1);
    check(task, "2024-10-27T01:30:00", "2024-10-27T02:30:00", 1); // told for the second time

    Geodatabase::Small_network other;
    other.definition.set_time_zone_attribute_name("");
    // Stored before the task below opens the network, so that it finds no zones and falls back on
    // the device's clock.
    other.store_definition();
    Route_task without_zones(other.open());
    check(without_zones, "2024-07-01T06:30:00", "2024-07-01T02:30:00", 1);
    check(without_zones, "2024-07-01T12:30:00", "2024-07-01T08:30:00", 2);
    // New York's clocks went back half an hour before this instant, so 01:30 is told for the
    // second time.
    check(without_zones, "2024-11-03T06:30:00", "2024-11-03T01:30:00", 1);
    // TZ holds for the whole process, so later tests would otherwise run on New York's clock.
    unsetenv("TZ");
    tzset();
}

TEST_F(Route_task_test, SolvesRunSideBySide) {
    set_stops({{150, 0}, {190, 100}});
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
        // Each thread solves with its own copy of the settings, since solve writes to them; the
        // task and the cancel object are shared. The threads join when the vector is destroyed at
        // the end of the body, before the fixture's members go.
        threads.emplace_back([&, own = settings]() mutable {
            for (int round = 0; round < 20; ++round)
                EXPECT_NEAR(task.solve(own, cancel).route_line->calculate_length_2D(), 240, 1e-6);
        });
    }
    // The geodatabase is still its own thread's to use.
    for (int round = 0; round < 50; ++round)
        EXPECT_EQ(town.open()->get_database()->open<Geodatabase::Table>("Streets")->get_row_count(),
                  4);
}

TEST_F(Route_task_test, ReportedAttributesIncludeATimeAndADistance) {
    const Route_task_attribute_helper helper(task);
    EXPECT_THAT(helper.augment_attributes("", {}),
                testing::FieldsAre("Minutes", ElementsAre("Meters"), "Minutes", 1, "Meters",
                                   testing::DoubleEq(1 / 1609.344), 0.001));
    // Meters as impedance already gives a distance and Traffic a time, so nothing is added to the
    // list. In the call above, Minutes lacked a distance and Meters was added.
    EXPECT_THAT(helper.augment_attributes("Meters", {"Traffic"}).accumulate_attributes,
                ElementsAre("Traffic"));
    EXPECT_EQ(task.get_network_description()
                  .restriction_attributes.at(0)
                  .restriction_usage_parameter_name,
              "Usage");
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
