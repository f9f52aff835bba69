/*
 * Tests the search, the location of stops and the path's result on a small made-up town, and the
 * priority queue on random keys. Most expected numbers follow from the town's geometry: its first
 * street runs 200 metres east, so 120 metres along it is position 0.6. The broadest test plays two
 * independent computations against each other, comparing each path's total with a cost matrix. The
 * helpers stop_on, locate and is_on make stops and match their places.
 */
#include "core/common/pplx_extensions.h"
#include "core/dromik/search/network_locator.h"
#include "core/dromik/search/od_search.h"
#include "core/dromik/search/shortest_path_search.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/network/tests/small_network.h"

#include <gmock/gmock.h>

#include <fstream>
#include <random>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geodatabase::Small_network;
using View = Transportation_network_view;

// Makes a stop that is already located, so these tests do not depend on Network_locator. Below,
// source 0 is used for streets and source 1 for junctions.
Stop stop_on(int source, int object, double position, int approach = 0) {
    Stop stop("", Geometry::Point());
    stop.network_location = {source, object, position, true};
    stop.curb_approach = Curb_approach(approach);
    return stop;
}

TEST(Priority_queue, PopsTheLeastKeyThatEachRecordWasGiven) {
    Priority_queue<int, std::hash<int>, std::equal_to<>, double> queue;
    std::mt19937 random;
    // The second round runs on the cleared queue and would show anything that clear() left behind.
    for (int round = 0; round < 2; ++round, queue.clear()) {
        std::map<int, double> least;
        for (int i = 0; i < 20'000; ++i) {
            // 20,000 updates over 5000 records give each about four keys. Multiples of 64 share
            // their low six bits, which is hard on a hash table if the hash is the number itself.
            const int record = int(random() % 5000) * 64;
            const auto key = double(random() % 1000);
            // A key equal to the present one is no improvement, and the queue has to answer with
            // null.
            const bool is_better = !least.contains(record) || key < least[record];
            ASSERT_EQ(queue.update_element_key(record, key) != nullptr, is_better);
            least[record] = is_better ? key : least[record];
        }
        for (double last = 0; !queue.empty();) {
            const auto* element = queue.pop();
            ASSERT_GE(element->key, std::exchange(last, element->key));
            // extract() also removes the record from the map, so the map is empty at the end only
            // if every record came out.
            ASSERT_EQ(element->key, least.extract(element->record).mapped());
            // No key above is negative, so -1 would be the least of all, yet a popped record must
            // not come back.
            ASSERT_EQ(queue.update_element_key(element->record, -1), nullptr);
        }
        EXPECT_TRUE(least.empty());
    }
}

// The matrix comes from searches that run forward only, and a path's totals are summed up anew.
TEST(Searches, PathsCostWhatTheMatrixSays) {
    Common::pplx_extensions::initialize();
    const Small_network town;
    const auto network = town.open();
    std::vector<Stop> stops;
    // Four streets, two positions and three curb approaches make 24 stops. For i = 13 it is street
    // 2, position 0.75 and approach 1.
    for (int i = 0; i < 24; ++i)
        stops.push_back(stop_on(0, 1 + i % 4, i / 4 % 2 ? 0.75 : 0.125, i / 8));
    for (int junction = 1; junction <= 5; ++junction)
        stops.push_back(stop_on(1, junction, 0));
    const int count = int(stops.size());

    // The bits of the variant choose the view: the lowest two the backtrack policy, then
    // restrictions, barriers and cost adjustments. Variant 13 = 8 + 4 + 1 has policy 1,
    // restrictions and barriers, but no adjustments.
    for (int variant = 0; variant < 32; ++variant) {
        const std::vector<std::int32_t> restrictions{Small_network::oneway, Small_network::no_turn};
        const View::Network_barriers barriers{
            .edge_positions = {{10, 0.5}, {4, 0.25}, {12, 0.125}}};
        View::Network_cost_adjustments adjustments;
        for (const int junction : {2, 4})
            adjustments.junctions.push_back(
                {junction, {Small_network::minutes, {}, 1.25 * junction}});
        // OD_search receives this function too, so any view it makes has the same settings as the
        // one searched here.
        const auto make_view = [&] {
            return std::make_unique<const View>(
                network, Backtrack_policy(variant % 4), variant & 4 ? &restrictions : nullptr,
                nullptr, variant & 8 ? &barriers : nullptr, variant & 16 ? &adjustments : nullptr);
        };
        const auto own_view = make_view();
        const View& view = *own_view;

        // Filled with `unbounded`, the value that the comparison below expects for a pair without
        // a path.
        Dense_matrix<double> matrix(count, count, unbounded);
        const Route_cancel cancel;
        OD_search(view, cancel, make_view)
            .populate_matrix(stops, stops, {false, Small_network::minutes}, {}, matrix);
        // One search and one result serve all 29 * 29 = 841 pairs, so state left over from an
        // earlier pair would show up as a wrong cost.
        Shortest_path_search search(view, {});
        Traversal_result path(view);
        Solve_conditions warnings;
        for (int from = 0; from < count; ++from) {
            for (int to = 0; to < count; ++to) {
                const bool found = search.find_shortest_path(
                    stops[from], stops[to],
                    {.cost_attributes = {{"Minutes", Small_network::minutes, 60}}}, path, warnings,
                    true);
                // The comparison is exact. The positions and adjustments used here, such as 0.125,
                // 0.75 and 2.5, have an exact binary form and bring in no rounding of their own.
                ASSERT_EQ(found ? path.totals[0] : unbounded, matrix.get_value(from, to))
                    << variant << ": " << from << " to " << to;
            }
        }
    }
}

TEST(Searches, ARouteThatWouldJumpIsRefused) {
    const Small_network town;
    // Opening for reading as well as writing keeps the file's content; writing alone would empty
    // it.
    std::fstream file(town.get_index_file("_adjacencies"),
                      std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(1);
    file.put(0); // the list of junction 1 now leads by e1 to junction 3
    // The changed byte must have reached the file before the view opens the network.
    file.close();
    const View view(town.open());
    Shortest_path_search search(view, {});
    Traversal_result path(view);
    Solve_conditions warnings;
    const Shortest_path_search::Search_settings settings{
        .cost_attributes = {{"Minutes", Small_network::minutes, 60}}};
    EXPECT_THROW(search.find_shortest_path(stop_on(1, 1, 0), stop_on(1, 3, 0), settings, path,
                                           warnings, true),
                 Geodatabase::Transportation_network_corrupt_exception);
    // The same object has to find another route after the exception, so a refused path must not
    // spoil the next search.
    EXPECT_TRUE(search.find_shortest_path(stop_on(1, 4, 0), stop_on(1, 5, 0), settings, path,
                                          warnings, true));
}

TEST(Searches, ArrivingAtTheEndOfADepartureLeadsBackToItsStart) {
    const Small_network town;
    const View view(town.open());
    Shortest_path_search search(view, {});
    Traversal_result path(view);
    Solve_conditions warnings;
    const Stop start = stop_on(0, 1, 0.75), end = stop_on(0, 4, 0.75);
    const Date_time departure = Date_time::from_string("2024-07-01T05:58:30");
    Shortest_path_search::Search_settings settings{
        .cost_attributes = {{"Traffic", Small_network::traffic, 60, departure}}};
    ASSERT_TRUE(search.find_shortest_path(start, end, settings, path, warnings, true));
    // Half a minute and twice one minute make 2.5 minutes, so the trip that leaves at 05:58:30
    // arrives at 06:01:00.
    EXPECT_NEAR(path.totals[0], 0.5 + 1 + 1, 1e-9);

    settings.cost_attributes[0].start_time = add_seconds(departure, 60 * path.totals[0]);
    // The stops change places because the origin is now where the path arrives. The search has to
    // find the departure at 05:58:30 again, or the time-dependent costs could add up to something
    // else.
    ASSERT_TRUE(search.find_shortest_path(end, start, settings, path, warnings, false));
    EXPECT_NEAR(path.totals[0], 2.5, 1e-9);
}

TEST(Traversal_result, KnowsTheNamesShapesAndSideStreetsOfItsPath) {
    const Small_network town;
    const View view(town.open());
    Traversal_result path(view);
    Solve_conditions warnings;
    // The search is a temporary, and the path is read after it is gone. The -1 marks metres as a
    // cost that is no time.
    ASSERT_TRUE(Shortest_path_search(view, {}).find_shortest_path(
        stop_on(0, 1, 0.75), stop_on(0, 3, 0.5), {false, {{"Meters", Small_network::meters, -1}}},
        path, warnings, true));
    ASSERT_EQ(path.records.size(), 3u);
    std::vector<std::string> names;
    for (const Traversal_result_record& record : path.records)
        names.push_back(
            path.get_field_value(record.edge_source.source_object, "Order").as<std::string>());
    EXPECT_THAT(names, testing::ElementsAre("Main", "Low", ""));
    EXPECT_THROW(path.get_field_value({0, 99}, "Order"), std::runtime_error);

    std::shared_ptr<Geometry::Polyline> line;
    // The path runs west along the first street, from 0.75 to 0.5 of its 200 metres, so the line
    // goes from 150 to 100. The measures 10 and 60 belong to its two ends.
    path.get_partial_edge_geometry(0, line, true, 10, 60);
    EXPECT_THAT(line->get_points(),
                testing::ElementsAre(town.at(150, 0).get_xy(), town.at(100, 0).get_xy()));
    EXPECT_EQ(line->get_attribute_as_dbl(Geometry::Semantics::M, 1, 0), 60);

    ASSERT_EQ(path.get_adjacent_edge_count(0), 6u);
    EXPECT_FALSE(path.get_is_adjacent_edge_element_outgoing(0, 3));
    EXPECT_TRUE(path.get_is_adjacent_edge_element_restricted(0, 3, Small_network::no_turn));
    // The path ends halfway along a street, so its last record has no junction where side streets
    // could join.
    EXPECT_EQ(path.get_adjacent_edge_count(2), 0u);
    // With six edges the last index is 5, so 6 is the first one out of range.
    EXPECT_THROW(path.get_adjacent_edge_source_info(0, 6), std::out_of_range);
}

Stop locate(const Small_network& town, const View& view, double east, double north,
            Route_settings settings = {}) {
    settings.impedance_attribute = "Minutes";
    std::vector<Stop> stops{{"", town.at(east, north)}};
    Network_locator(view, settings).locate_route_stops(stops, true);
    return stops[0];
}

// The side of the street is left open, and the position may differ by 0.0001.
auto is_on(int object, double position) {
    return testing::Field(
        &Stop::network_location,
        testing::FieldsAre(0, object, testing::DoubleNear(position, 1e-4), testing::_));
}

TEST(Network_locator, FindsTheNearestStreetOnTheGround) {
    for (const bool in_degrees : {false, true}) {
        const Small_network town(in_degrees);
        const View view(town.open());
        // In degrees, "Main" seems nearer.
        const Stop stop = locate(town, view, 120, 30);
        // The second street runs north from 100 metres east, so the point lies 20 metres beside it
        // and 30 metres from "Main". Far from the equator a degree of longitude is much shorter
        // than one of latitude, which can reverse the order if degrees are compared.
        EXPECT_THAT(stop, is_on(2, 0.3));
        EXPECT_TRUE(stop.network_location.side);
        EXPECT_NEAR(stop.distance_to_network, 20, 0.01);
        // A point 90 kilometres to the west still goes to the nearest end of the first street.
        EXPECT_THAT(locate(town, view, -90'000, 0), is_on(1, 0));

        Route_settings heading_west;
        // 620 degrees has to count as 260. With a tolerance of 20 it admits 240 to 280, which
        // includes due west but not the street that runs north.
        heading_west.start_bearing = 260 + 360;
        heading_west.start_bearing_tolerance = 20;
        EXPECT_THAT(locate(town, view, 120, 30, heading_west), is_on(1, 0.6));
        heading_west.start_advance_factor_a = 10;
        heading_west.start_advance_factor_b = 7;
        // The advance moves the stop in its direction of travel, from 120 to 50 metres along the
        // street: 50 / 200 = 0.25.
        EXPECT_THAT(locate(town, view, 120, 30, heading_west), is_on(1, 0.25));
    }
}

TEST(Network_locator, AvoidsWhatIsClosed) {
    const Small_network town;
    View::Network_barriers barriers{.edges = {5, 6},
                                    .edge_ranges = {{9, 0.2, 0.5}, {10, 0.5, 0.8}}};
    const View view(town.open(), {}, nullptr, nullptr, &barriers);
    // The street 10 metres away is closed, so the stop goes to the one 40 metres to the north.
    EXPECT_THAT(locate(town, view, 110, 60), is_on(3, 0.1));
    // The nearest point, at 0.45, lies in the closed stretch from 0.2 to 0.5, so the stop slides
    // to just beyond its end. Measured from the other end of a street, 0.5 to 0.8 is that same
    // stretch.
    EXPECT_THAT(locate(town, view, 205, 45), is_on(4, 0.505));

    barriers = {{1, 2, 3, 4, 5}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}};
    EXPECT_EQ(
        locate(town, View(town.open(), {}, nullptr, nullptr, &barriers), 0, 0).location_status,
        Location_status::not_located);
}

TEST(Network_locator, APartOfARingMayRunOverItsSeam) {
    Geometry::Polyline ring, part;
    ring.add_path(std::vector<Geometry::Point_2D>{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}});
    part.add_path(std::vector<Geometry::Point_2D>{{0.5, 0}, {0, 0}, {0, 1}});
    // The ring is 4 long and its seam is at (0, 0). The part starts at 0.5 / 4 = 0.125, runs back
    // over the seam and ends at 3 / 4 = 0.75, so it covers two ranges, given in ascending order
    // although it runs against the ring.
    EXPECT_THAT(find_covered_ranges(ring, part, 1e-9),
                testing::ElementsAre(std::pair(0.0, 0.125), std::pair(0.75, 1.0)));
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
