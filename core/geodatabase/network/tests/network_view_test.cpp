/*
 * Tests a Transportation_network_view on the hand-made town of Small_network: turning back,
 * restrictions, barriers, cost adjustments, positions, traffic, and a changed definition or index.
 * A test builds its own town, opens a view on it and compares the results with values worked out
 * from the map in small_network.h. Street n of that map gives two directed edges, 2n - 1 along its
 * digitized direction and 2n against it, so e5 is edge 9 northwards and edge 10 southwards. Tests
 * that change the town open a new view afterwards to see the effect.
 */
#include "core/geodatabase/network/tests/small_network.h"
#include "core/geodatabase/network/transportation_network_evaluators.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using testing::ElementsAre;
using View = Transportation_network_view;
using enum Small_network::Attribute;

constexpr auto usual_policy = View::Backtrack_policy::at_dead_ends_and_intersections;

// The second junction of an edge is where it ends, so this gives the edges open to a traveller who
// has just come along `edge`.
std::vector<std::int64_t> edges_after(const View& view, std::int64_t edge) {
    std::vector<View::Adjacency> adjacencies;
    view.query_traversable_adjacencies(view.get_from_to_junctions(edge).second, edge, edge, true, 1,
                                       adjacencies);
    std::vector<std::int64_t> edges;
    for (const View::Adjacency& adjacency : adjacencies)
        edges.push_back(adjacency.edge_range.eid);
    return edges;
}

Common::Date_time time_at(const char* text) {
    return Common::Date_time::from_string(text);
}

TEST(Network_view, TurningBackFollowsThePolicy) {
    const Small_network town;
    // After a dead end, a junction of two streets, and one of three.
    const std::vector<std::size_t> expected[] = {{0, 1, 2}, {2, 1, 2}, {0, 1, 3}, {2, 1, 3}};
    for (int policy = 0; policy < 4; ++policy) {
        const View view(town.open(), View::Backtrack_policy(policy));
        EXPECT_EQ((std::vector{edges_after(view, 2).size(), edges_after(view, 3).size(),
                               edges_after(view, 1).size()}),
                  expected[policy]);
    }
}

TEST(Network_view, RestrictionsProhibitOrScale) {
    const Small_network town;
    const std::vector<std::int32_t> restrictions{oneway, no_turn, height};
    const View car(town.open(), usual_policy, &restrictions);
    // Edge 5 is missing because the turn from e1 into e3 is forbidden; edge 2 is the way back.
    EXPECT_THAT(edges_after(car, 1), ElementsAre(2, 3));
    EXPECT_THAT(edges_after(car, 4), ElementsAre(2, 3, 5));
    // Edge 9 ends at junction 5, where edge 8 would run against the one-way e4 and turning back is
    // not allowed.
    EXPECT_THAT(edges_after(car, 9), ElementsAre());

    // A Usage of 5 replaces the default of -1, which prohibits, so edge 8 opens with a penalty. At
    // 4 m the vehicle no longer fits the 3.5 m of e3, which closes edge 5.
    const View::Parameter_values values{{oneway, "Usage", Attribute_value(5.0)},
                                        {height, "Vehicle", Attribute_value(4.0)}};
    const View lorry(town.open(), usual_policy, &restrictions, &values);
    EXPECT_THAT(edges_after(lorry, 4), ElementsAre(2, 3));
    EXPECT_THAT(edges_after(lorry, 9), ElementsAre(8));
    EXPECT_EQ(lorry.get_traversable_edge_range({8, 0.5}).penalty_factor, 5);
}

TEST(Network_view, BarriersMergeAndAdjustmentsMultiply) {
    using enum View::Cost_adjustment_type;
    const Small_network town;
    // The two ranges touch at 0.4 and block 0.2 to 0.6 as one. A position on the border of a
    // barrier, such as 0.6, gets an empty range and not the open stretch beside it.
    const View::Network_barriers barriers{.edge_positions = {{1, 0.8}},
                                          .edge_ranges = {{1, 0.2, 0.4}, {1, 0.4, 0.6}}};
    const View::Network_cost_adjustments adjustments{
        .junctions = {{2, {meters, add_cost, 7}}, {2, {meters, scale_cost, 3}}},
        .edge_positions = {{{3, 0.5}, {meters, add_cost, 5}}, {{3, 0.5}, {meters, add_cost, 5}}},
        .edge_ranges = {{{3, 0, 0.5}, {meters, scale_cost, 2}},
                        {{3, 0.25, 1}, {meters, scale_cost, 3}}}};
    const View view(town.open(), usual_policy, nullptr, nullptr, &barriers, &adjustments);

    const auto open_around = [&](double position) {
        return view.get_traversable_edge_range({1, position}).edge_range;
    };
    EXPECT_EQ(open_around(0), (View::Edge_range{1, 0, 0.2}));
    EXPECT_EQ(open_around(0.6), (View::Edge_range{1, 0.6, 0.6}));
    EXPECT_EQ(open_around(0.7), (View::Edge_range{1, 0.6, 0.8}));
    // Between 0.25 and 0.5 both scales apply, 2 * 3 = 6. The two costs added at 0.5 are not
    // scaled: 50 + 150 + 150 + 10 = 360.
    EXPECT_EQ(view.get_edge_cost(3, meters), 25 * 2 + 25 * 6 + 50 * 3 + 10);
    EXPECT_EQ(view.get_edge_cost({3, 0.5, 1}, meters), 50 * 3 + 10);
    // Edge 4 is the same street in the other direction, and adjustments of edge 3 do not reach it.
    EXPECT_EQ(view.get_edge_cost(4, meters), 100);
    EXPECT_EQ(view.get_junction_cost(2, meters), 7);
}

TEST(Network_view, PositionsMapBetweenFeaturesAndEdges) {
    const Small_network town;
    const View view(town.open());
    using Position = View::Edge_position;
    using Range = View::Edge_range;
    // "Main" is 200 m long, so 0.625 lies 125 m along it and 25 m into e2: 0.25 of edge 3, 0.75 of
    // edge 4. With `true` the hyperedges 11 and 12 are found as well.
    EXPECT_THAT(view.get_edges_for_source_object(View::Source_object_position{{0, 1}, 0.625}, true),
                ElementsAre(Position{3, 0.25}, Position{4, 0.75}, Position{11, 0.625},
                            Position{12, 0.375}));
    // A range from 0.625 down to 0 runs against the feature and so takes the even edges. They come
    // in the order of their numbers, although edge 4 is travelled first.
    EXPECT_THAT(
        view.get_edges_for_source_object(View::Source_object_range{{0, 1}, 0.625, 0}, false),
        ElementsAre(Range{2, 0, 1}, Range{4, 0.75, 1}));
    EXPECT_EQ(view.get_source_object_for_edge(Position{4, 0.75}).position, 0.625);
    EXPECT_EQ(view.get_from_to_azimuths(4), std::pair(270.0, 270.0));
    EXPECT_EQ(town.open()->get_source_index_for_table(town.open()->get_table_id_for_source(1)), 1);
}

TEST(Network_view, TrafficIsChargedSliceBySliceInLocalTime) {
    using enum View::Time_usage;
    const Small_network town;
    const View view(town.open());
    const auto get_minutes = [&](View::Edge_range range, const char* time, View::Time_usage usage) {
        return view.get_edge_cost_at_time(range, traffic, time_at(time), usage);
    };
    // 07:59 in Berlin: half of the edge in one minute, the other half in two.
    EXPECT_DOUBLE_EQ(get_minutes({9}, "2024-07-01T05:59:00", departure), 3);
    // Counted back from 08:02, the second half takes two minutes and the first half the minute
    // before 08:00.
    EXPECT_DOUBLE_EQ(get_minutes({9}, "2024-07-01T06:02:00", arrival), 3);
    // In winter this is 06:59 in Berlin. The first slice begins at 7 and has the factor 1, so the
    // two minutes stay as they are.
    EXPECT_DOUBLE_EQ(get_minutes({9}, "2024-01-01T05:59:00", departure), 2);
    // The trip passes local midnight: three quarters of 200 m at a minute per 100 m.
    EXPECT_DOUBLE_EQ(get_minutes({12, 0.25, 1}, "2024-01-01T22:59:30", departure), 1.5);
    // Without a time, "Traffic" takes the value of "Minutes", its time-neutral attribute.
    EXPECT_EQ(view.get_edge_cost(9, traffic), 3);

    const auto to_utc = [&](const char* local) {
        return view.convert_local_time_to_utc_time(Element_type::edge, 2, time_at(local));
    };
    // This local time occurs twice, and the later one, in standard time, is taken.
    EXPECT_EQ(to_utc("2024-10-27T02:30:00"), time_at("2024-10-27T01:30:00"));
    // The clocks skip this local time. Less the standard hour it is 01:30 UTC, when summer time
    // already holds, so a second hour comes off.
    EXPECT_EQ(to_utc("2024-03-31T02:30:00"), time_at("2024-03-31T00:30:00"));
    EXPECT_EQ(to_utc("2050-01-01T12:00:00"), time_at("2050-01-01T11:00:00"));
}

TEST(Network_view, AnEdgeThatCannotBeReadLeavesTheLeastCostUnknown) {
    const Small_network town;
    EXPECT_GT(View(town.open()).get_least_cost_for_distance(Small_network::meters), 0);
    // The file begins with 80 bytes of junction coordinates. The 6 bytes kept after them are
    // enough for edge 1 but not for the other streets.
    std::filesystem::resize_file(town.get_index_file("_weight_values"), 86);
    const View view(town.open());
    EXPECT_EQ(view.get_least_cost_for_distance(Small_network::meters), 0);
    EXPECT_EQ(view.get_edge_cost(1, Small_network::meters), 100);
}

TEST(Network_view, AnAttributeThatNeedsItselfFailsAlone) {
    Small_network town;
    // This closes a circle: "Height" compares "MaxHeight", which now is computed from "Height".
    town.definition.add_assignment({"MaxHeight",
                                    Element_type::edge,
                                    "Streets",
                                    {},
                                    function_evaluator_clsid,
                                    {{"Arg1AttributeNameOrConstantValue", "string", "Height"},
                                     {"Operator", "string", "*"},
                                     {"Arg2ParameterNameOrConstantValue", "double", "2"}}});
    town.store_definition();
    const View view(town.open());
    EXPECT_THROW(view.get_attribute_value(Element_type::edge, 5, height),
                 Transportation_network_corrupt_exception);
    // Edge 6 is e3 southwards and stays outside the circle: 3.5 < 2 is false.
    EXPECT_EQ(view.get_attribute_value(Element_type::edge, 6, height), Attribute_value(false));
}

TEST(Network_view, AnEvaluatorServesOnlyTheSourceThatHasIt) {
    Small_network town;
    const View before(town.open());
    town.definition.add_source({"Paths", Element_type::edge});
    // Applied to a street by mistake, this would give 200 for its 100 m, which no stored height
    // equals.
    const std::vector<Transportation_network_definition::Assignment::Property> twice_the_length{
        {"Arg1AttributeNameOrConstantValue", "string", "Meters"},
        {"Operator", "string", "*"},
        {"Arg2ParameterNameOrConstantValue", "double", "2"}};
    const auto assign = [&](const char* source, const char* evaluator) {
        for (const auto direction :
             {Edge_direction::along_digitized, Edge_direction::against_digitized}) {
            town.definition.add_assignment(
                {"MaxHeight", Element_type::edge, source, direction, evaluator, twice_the_length});
        }
    };
    const auto expect_stored_heights = [&] {
        town.store_definition();
        const View view(town.open());
        for (std::int64_t edge = 1; edge <= 12; ++edge) {
            EXPECT_EQ(view.get_attribute_value(Element_type::edge, edge, max_height),
                      before.get_attribute_value(Element_type::edge, edge, max_height));
        }
    };
    assign("Paths", function_evaluator_clsid);
    expect_stored_heights();
    // An empty source name sets the default for edges. "Streets" gets an evaluator of its own
    // next, which must keep this default away from it.
    assign("", function_evaluator_clsid);
    assign("Streets", "{00000000-0000-0000-0000-000000000001}"); // one that reads a field
    expect_stored_heights();
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
