/*
 * Checks that a network comes back unchanged from the geodatabase it is written to, and that the
 * tags of a map extract turn into the right roads. The first two tests write random networks and
 * compare what a view returns with the description, going by the layout from a position in one to
 * an ID in the other. The rest build or alter a small extract, pass it to describe_roads and look
 * at the edges, turns and counts that result. Attributes, edges and ways are addressed by index,
 * so these tests depend on the order in which they are made.
 */
#include "core/geodatabase/network/transportation_network_view.h"
#include "sample_data/network/osm_network.h"
#include "sample_data/network/tests/random_network.h"
#include "sample_data/network/tests/written_network.h"

#include <gmock/gmock.h>

#include <numbers>

namespace Sample_data::Network::writer_test {

using Geodatabase::Element_type;
using testing::ElementsAre;
using testing::UnorderedElementsAre;
using Type = Geodatabase::Attribute_value_type;
using View = Geodatabase::Transportation_network_view;

TEST(Writer, values_come_back_from_every_encoding) {
    // Each case takes `distinct` values from `first` on, `step` apart. Some differ by a hair, such
    // as 512 and 513 table entries, or 0 to 255 and -1 to 254. Where rounding is allowed the
    // tolerance follows the range: the linear case spans 89.9 and may be off by 90 / 65536, about
    // 0.0014.
    const struct {
        Type type;
        Encoding encoding;
        int distinct;
        double first, step, tolerance;
    } cases[] = {{Type::boolean, Encoding::whole, 1, 1, 0, 0},
                 {Type::boolean, Encoding::whole, 2, 0, 1, 0},
                 {Type::float64, Encoding::linear, 900, -5, 0.1, 90.0 / 65536},
                 {Type::float64, Encoding::logarithmic, 900, 0, 0.07, 64.0 / 8192},
                 {Type::float64, Encoding::logarithmic, 2, -1, 3, 0},
                 {Type::float64, Encoding::whole, 900, 0, 0.1, 0},
                 {Type::float64, Encoding::table, 1, 0.1, 0, 0},
                 {Type::float64, Encoding::table, 512, 0, 0.1, 0},
                 {Type::float32, Encoding::table, 513, 0, 0.25, 0},
                 {Type::float32, Encoding::table, 3, 0, 0.25, 0},
                 {Type::float32, Encoding::table, 1, 0.5, 0, 0},
                 {Type::integer, Encoding::whole, 256, 0, 1, 0},
                 {Type::integer, Encoding::whole, 256, -1, 1, 0},
                 {Type::integer, Encoding::table, 37, -9, 1000, 0},
                 {Type::integer, Encoding::table, 1, 7, 0, 0}};
    Description description = make_random_network(1, 24);
    // The cases go behind the network's own attributes, so case i is attribute first_case + i in
    // the description and in the view.
    const std::size_t first_case = description.attributes.size();
    for (const auto& each : cases) {
        // The shift differs for the two directions, junctions and turns, so that a mix-up shows
        // wherever a case has several values: with 0, 0.25 and 0.5, the first edge has 0 along and
        // 0.25 against.
        const auto fill = [&](std::size_t count, int shift) {
            std::vector<double> values;
            for (std::size_t i = 0; i < count; ++i)
                values.push_back(each.first + each.step * double((i + shift) % each.distinct));
            return values;
        };
        description.attributes.push_back({{"A" + std::to_string(description.attributes.size()),
                                           Geodatabase::Attribute_type::descriptor, each.type},
                                          fill(description.edges.size(), 0),
                                          fill(description.edges.size(), 1),
                                          fill(description.junctions.size(), 2),
                                          fill(description.turns.size(), 3),
                                          each.encoding});
    }

    const Written_network written(description);
    const View view(written.network);
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const Attribute& attribute = description.attributes[first_case + i];
        // `get_id` leads from a position in the description to the network's ID. A failed ASSERT
        // leaves only this lambda, so the other kinds of element are still compared.
        const auto check = [&](Element_type type, const std::vector<double>& values, auto get_id) {
            for (std::size_t k = 0; k < values.size(); ++k)
                ASSERT_NEAR(view.get_attribute_value(type, get_id(k), first_case + i).as_double(),
                            values[k], cases[i].tolerance)
                    << "case " << i;
        };
        const Layout& layout = written.layout;
        // An edge has two IDs, an odd one along and an even one against: number 5 has 9 and 10.
        // The number comes from the layout, as it need not follow the order of the description.
        check(Element_type::edge, attribute.along,
              [&](int k) { return 2 * layout.edges.ids[k] - 1; });
        check(Element_type::edge, attribute.against,
              [&](int k) { return 2 * layout.edges.ids[k]; });
        check(Element_type::junction, attribute.junctions,
              [&](int k) { return layout.junctions.ids[k]; });
        // Turns are numbered from 1 in the order of the description.
        check(Element_type::turn, attribute.turns, [](int k) { return k + 1; });
    }
}

TEST(Writer, elements_and_features_find_each_other_in_every_form_of_index) {
    for (const Index_options form : {Index_options{3}, {3, true}, {2}, {0}}) {
        const Written_network written(make_random_network(2, 14), form);
        const Description& network = written.description;
        const Layout& layout = written.layout;
        const View view(written.network);
        for (int edge = 0; edge < std::ssize(network.edges); ++edge) {
            const std::int64_t id = 2 * layout.edges.ids[edge] - 1;
            const int street = layout.spans[edge].street;
            // The range from 0 to 1 is the whole edge, so the positions that come back are those
            // of its two ends on the street. They are compared without tolerance.
            const auto [object, from, to] =
                view.get_source_object_for_edge(View::Edge_range{id, 0, 1});
            ASSERT_EQ(object.source_index, network.streets[street].source);
            ASSERT_EQ(object.object_id, layout.chains[street].object_id);
            ASSERT_EQ((std::array{from, to}), layout.get_positions({edge}));
            // The start is compared by its coordinates and the end by its ID, so that both are
            // covered.
            const auto [start, end] = view.get_from_to_junctions(id);
            ASSERT_EQ(view.get_junction_coordinates(start),
                      network.junctions[network.edges[edge].from].place);
            ASSERT_EQ(end, layout.junctions.ids[network.edges[edge].to]);
            ASSERT_EQ(view.get_edge_hierarchy_value(id), network.edges[edge].level);
        }
        for (int junction = 0, row = 0; junction < std::ssize(network.junctions); ++junction) {
            const int id = layout.junctions.ids[junction];
            const bool has_feature = network.junctions[junction].has_feature;
            // `row` counts the junctions with a feature and so is their object ID. It is raised
            // here, before the next assertion reads it. A junction without a feature answers -1.
            ASSERT_EQ(view.get_source_object_for_junction(id).object_id, has_feature ? ++row : -1);
            // The junctions are source 2, after the network's street sources.
            ASSERT_TRUE(!has_feature || view.get_junction_for_source_object({2, row}) == id);
        }
        for (int turn = 1; turn <= std::ssize(network.turns); ++turn)
            ASSERT_THAT(view.get_turns_for_source_object(view.get_source_object_for_turn(turn)),
                        testing::Contains(turn));
    }
}

//       5
//       |
//  1 -- 2 -- 3 -- 4     The ramp from 3 to 6 is an exit, and the way from 2 to 5 is one way south.
//            |
//            6
Osm::Extract make_extract() {
    Osm::Extract extract;
    const Osm::Position places[] = {{0, 0},    {0.01, 0},    {0.02, 0},
                                    {0.03, 0}, {0.01, 0.01}, {0.02, -0.01}};
    // The size is read before the node is added, so IDs run from 1 and node n has its place at
    // index n - 1.
    for (const Osm::Position place : places)
        extract.nodes.push_back({std::ssize(extract.nodes) + 1, place, {}});
    // Node 3, where the ramp leaves. Its `ref` becomes the name of the exit on the signpost.
    extract.nodes[2].tags = {{{"highway", "motorway_junction"}, {"ref", "7"}}};
    // The ID spells the two nodes, so the way from 2 to 3 is 23. Restrictions and expected turns
    // below are written in these numbers.
    const auto add_way = [&](std::int64_t from, std::int64_t to, Osm::Tags tags) {
        extract.ways.push_back(
            {10 * from + to, {from, to}, {places[from - 1], places[to - 1]}, tags});
    };
    add_way(1, 2, {{{"highway", "primary"}, {"maxspeed", "50"}}});
    // A footway gives no edge. From here on a way's index is one more than its edge's: `ways[2]`,
    // which several tests change, is edge 1.
    add_way(1, 5, {{{"highway", "footway"}}});
    add_way(2, 3, {{{"highway", "primary"}}});
    // The value -1 reverses the direction, so this is open from 5 to 2 only.
    add_way(2, 5, {{{"highway", "residential"}, {"oneway", "-1"}}});
    add_way(3, 4, {{{"highway", "primary"}, {"junction", "roundabout"}}});
    add_way(3, 6, {{{"highway", "trunk_link"}, {"destination", "Ulm; Hof"}}});
    return extract;
}

Osm::Relation make_restriction(std::int64_t id, const std::string& kind, std::int64_t from,
                               std::int64_t via, std::int64_t to) {
    using enum Osm::Member::Kind;
    // Nodes have IDs of one digit and ways of two, which tells what `via` is.
    return {id,
            {{way, from, "from"}, {via < 10 ? node : way, via, "via"}, {way, to, "to"}},
            {{{"type", "restriction"}, {"restriction", kind}}}};
}

TEST(Osm_network, follows_the_tags) {
    const Description roads = describe_roads(make_extract(), "UTC").description;
    ASSERT_EQ(roads.edges.size(), 5u);
    EXPECT_NEAR(roads.attributes[0].along[0], 1113.195, 1e-3); // from GeodSolve
    // Also a hundredth of a degree, but northward, where it is shorter than along the equator.
    EXPECT_NEAR(roads.attributes[0].along[2], 1105.743, 1e-3);
    // Two primary roads of the same length, so the limit of 50 is what makes the first one slower.
    EXPECT_GT(roads.attributes[1].along[0], roads.attributes[1].along[1]);
    // Edge 2 is closed along by its -1, and edge 3 against, since a roundabout is one way without
    // being tagged so.
    EXPECT_THAT(roads.attributes[2].along, ElementsAre(0, 0, 1, 0, 0));
    EXPECT_THAT(roads.attributes[2].against, ElementsAre(0, 0, 0, 1, 0));
    // A residential street has class 1, a ramp 3 and a roundabout 5; the two primary roads here
    // have 6.
    EXPECT_THAT(roads.attributes[6].along, ElementsAre(6, 6, 1, 5, 3));

    const Written_network written(roads);
    auto rows = written.database->query(
        "SELECT printf('%s %s %s: %d %d %g-%g', ExitName, Toward0, Toward1, Sequence, EdgeFID, "
        "EdgeFrmPos, EdgeToPos), EdgeFCID FROM Roads_SignpostStreets "
        "JOIN Roads_Signposts ON SignpostID = Roads_Signposts.OBJECTID ORDER BY Sequence");
    std::vector<std::string> signs;
    while (rows.next()) {
        signs.push_back(rows[0].as<std::string>());
        EXPECT_EQ(written.network->get_source_index_for_table(rows[1].as<std::int64_t>()), 0);
    }
    // The sign leads over way 23 and up the ramp 36, features 2 and 5 when counted from 1 without
    // the footway. The destination is split at its semicolon, and 0-1 is the whole of a street.
    EXPECT_THAT(signs, ElementsAre("7 Ulm Hof: 1 2 0-1", "7 Ulm Hof: 2 5 0-1"));
}

TEST(Osm_network, avoids_roads_that_are_closed_to_through_traffic) {
    const auto is_avoided = [](const Osm::Tags& tags) {
        Osm::Extract extract = make_extract();
        extract.ways[2].tags = tags;
        return describe_roads(extract, "UTC").description.attributes[4].along[1] > 0;
    };
    EXPECT_FALSE(is_avoided({{{"highway", "residential"}}}));
    EXPECT_TRUE(is_avoided({{{"highway", "residential"}, {"access", "private"}}}));
    EXPECT_TRUE(is_avoided({{{"highway", "residential"}, {"access", "destination"}}}));
    EXPECT_TRUE(is_avoided({{{"highway", "service"}, {"motor_vehicle", "delivery"}}}));
    // What is said of cars in particular prevails over the general `access`.
    EXPECT_FALSE(
        is_avoided({{{"highway", "residential"}, {"access", "destination"}, {"motorcar", "yes"}}}));
}

TEST(Osm_network, takes_the_tracks_that_are_open_to_cars) {
    // The tags, the edges left and the tracks omitted. `motor_vehicle` prevails over `access` both
    // ways: "yes" opens a track in spite of "no", and "agricultural" keeps it out in spite of
    // "yes".
    const std::tuple<Osm::Tags, std::size_t, int> cases[]{
        {{{{"highway", "track"}, {"motorcar", "yes"}}}, 5, 0},
        {{{{"highway", "track"}, {"motor_vehicle", "yes"}, {"access", "no"}}}, 5, 0},
        {{{{"highway", "track"}}}, 4, 1},
        {{{{"highway", "track"}, {"motor_vehicle", "agricultural"}, {"access", "yes"}}}, 4, 1},
    };
    for (const auto& [tags, edges, omitted] : cases) {
        Osm::Extract extract = make_extract();
        extract.ways[2].tags = tags;
        const Osm_network roads = describe_roads(extract, "UTC");
        EXPECT_EQ(roads.description.edges.size(), edges);
        EXPECT_EQ(roads.omitted_tracks, omitted);
        // A track left out has its own count and is not among the roads.
        EXPECT_EQ(roads.omitted_roads, 0);
    }
}

TEST(Osm_network, counts_the_roads_that_are_closed_at_times) {
    // Closures by date or weekday count here, but not those by weight, for bicycles, or at night
    // with destinations still allowed. The second case has two clauses and yet is one road.
    const std::tuple<const char*, const char*, int> cases[]{
        {"motor_vehicle:conditional", "no @ (Nov 15-Jun 1)", 1},
        {"access:conditional", "delivery @ (Mo-Fr); no @ Nov-May", 1},
        {"access:conditional", "no @ (weight>7.5)", 0},
        {"motor_vehicle:conditional", "destination @ (22:00-06:00)", 0},
        {"bicycle:conditional", "no @ (Nov-May)", 0},
    };
    for (const auto& [key, value, count] : cases) {
        Osm::Extract extract = make_extract();
        extract.ways[2].tags.emplace_back(key, value);
        EXPECT_EQ(describe_roads(extract, "UTC").roads_closed_at_times, count) << value;
        // Joins the conditional tag, which stays in place, so the count can fall to 0 only because
        // this one outranks it.
        extract.ways[2].tags.emplace_back("motorcar", "yes"); // which holds for cars
        EXPECT_EQ(describe_roads(extract, "UTC").roads_closed_at_times, 0) << value;
    }
}

TEST(Osm_network, shares_out_the_duration_of_a_ferry_by_length) {
    // Minutes, hours with minutes, also with seconds, and ISO 8601 durations; 1:10:30 is 70.5
    // minutes. The last two cases give no usable time and fall back on the length: 3340 metres at
    // 200 a minute take 16.7.
    const std::pair<const char*, double> cases[]{
        {"40", 40},     {"00:40", 40}, {"1:10:30", 70.5},      {"PT40M", 40},
        {"PT1H5M", 65}, {"PT2H", 120}, {"about 40 min", 16.7}, {"00:00", 16.7}}; // at 12 km/h
    for (const auto& [duration, minutes] : cases) {
        Osm::Extract extract = make_extract();
        // Other ways meet the ferry at node 2, so it is cut there into edges 1 and 2, which are
        // 0.01 and 0.02 degrees long. Of 40 minutes they get 13.33 and 26.67.
        extract.ways[2] = {
            23,
            {1, 2, 4},
            {{0, 0}, {0.01, 0}, {0.03, 0}},
            {{{"route", "ferry"}, {"motor_vehicle", "yes"}, {"duration", duration}}}};
        const Attribute times = describe_roads(extract, "UTC").description.attributes[1];
        EXPECT_NEAR(times.along[1], minutes / 3, 0.01) << duration;
        EXPECT_NEAR(times.against[2], minutes / 3 * 2, 0.01) << duration;
    }
}

TEST(Osm_network, takes_a_one_way_circle_for_a_roundabout) {
    const auto get_class = [](int corners, const char* oneway) {
        Osm::Way way{1, {}, {}, {{{"highway", "residential"}, {"oneway", oneway}}}};
        // Runs one past the last corner, where the ID wraps round and closes the ring: four
        // corners give 1, 2, 3, 4, 1.
        for (int i = 0; i <= corners; ++i) {
            const double angle = 2 * std::numbers::pi * i / corners;
            way.node_ids.push_back(1 + i % corners);
            // At 60 degrees north a degree of longitude is half as long as one of latitude. Twice
            // the factor thus makes a true circle, some 11 metres in radius.
            way.positions.push_back({13 + 2e-4 * std::cos(angle), 60 + 1e-4 * std::sin(angle)});
        }
        Osm::Extract extract;
        extract.ways = {way};
        return describe_roads(extract, "UTC").description.attributes[6].along.at(0);
    };
    EXPECT_EQ(get_class(12, "yes"), 5);
    // Either direction will do, as long as there is only one.
    EXPECT_EQ(get_class(12, "-1"), 5);
    EXPECT_EQ(get_class(12, "no"), 1);
    EXPECT_EQ(get_class(4, "yes"), 1); // round a block
}

// Links of 11 metres: the first crosses over to a carriageway, and the other ends a ramp.
TEST(Osm_network, tells_a_crossing_from_the_last_piece_of_a_ramp) {
    constexpr Osm::Position places[] = {{0, 0}, {1e-4, 0}, {0, 0.01}, {1e-4, 0.01}, {0.001, 0}};
    const auto get_class = [&](std::vector<int> ways) {
        Osm::Extract extract;
        for (const int way : ways) {
            // The digits are the nodes. Ways that end at 3 or 4 are main roads and those that end
            // at 2 are links. The class returned is that of the first way, which is 12 in both
            // cases.
            const int from = way / 10, to = way % 10;
            extract.ways.push_back({way,
                                    {from, to},
                                    {places[from - 1], places[to - 1]},
                                    {{{"highway", to > 2 ? "primary" : "primary_link"}}}});
        }
        return describe_roads(extract, "UTC").description.attributes[6].along.at(0);
    };
    // Link 12 only ties the roads 13 and 24 together, so it counts as an ordinary road.
    EXPECT_EQ(get_class({12, 13, 24}), 1);
    // Here another link, 52, meets it at node 2, so 12 carries on a ramp.
    EXPECT_EQ(get_class({12, 13, 52}), 3);
}

// Each as the nodes that it passes, whose names are in the order of the junctions.
std::vector<std::string> name_turns(const Description& roads, const char* nodes) {
    std::vector<std::string> turns;
    for (const Turn& turn : roads.turns) {
        // Starts with the node where the first edge begins, and each edge then adds the node where
        // it ends, so a turn over two edges has three letters.
        turns.emplace_back(1, nodes[roads.start_of(turn.edges[0])]);
        for (const Directed_edge way : turn.edges)
            turns.back() += nodes[roads.end_of(way)];
    }
    return turns;
}

TEST(Osm_network, forbids_turns_or_says_that_it_cannot) {
    const auto list_turns = [](std::vector<Osm::Relation> relations,
                               std::vector<std::int64_t> omitted) {
        Osm::Extract extract = make_extract();
        extract.relations = relations;
        const Osm_network roads = describe_roads(extract, "UTC");
        EXPECT_EQ(roads.omitted_restrictions, omitted);
        // Junctions come in the order in which the usable ways first name their nodes: 12, 23, 25,
        // 34 and 36 give 1, 2, 3, 5, 4, 6.
        return name_turns(roads.description, "123546");
    };
    // From way 25 over the whole of 23 into 36, hence one turn of three edges, "5236".
    const Osm::Relation through_way = make_restriction(1, "no_right_turn", 25, 23, 36);
    // An "only" is written as bans on the other ways out of 23 at node 3: into 36, and back to 2.
    const Osm::Relation only_on = make_restriction(2, "only_straight_on", 23, 3, 34);
    EXPECT_THAT(list_turns({through_way}, {}), ElementsAre("5236"));
    // With "236" forbidden, the end of "5236" is barred already. The longer turn is not written,
    // and its relation is reported as omitted.
    EXPECT_THAT(list_turns({through_way, only_on}, {1}), UnorderedElementsAre("232", "236"));
    // Way 12 does not touch node 3, so no path fits the restriction.
    EXPECT_THAT(list_turns({make_restriction(3, "no_left_turn", 12, 3, 34)}, {3}), ElementsAre());
}

//  4 <- 3     A road north from 1 and one south to 6, with a crossing between them.
//  |    |
//  5 -> 2
//  |    |
//  6    1
TEST(Osm_network, forbids_driving_round_a_crossing_to_turn_back_after_all) {
    constexpr Osm::Position places[] = {{0.01, 0}, {0.01, 0.01}, {0.01, 0.02},
                                        {0, 0.02}, {0, 0.01},    {0, 0}};
    Osm::Extract extract;
    for (const int way : {12, 23, 34, 45, 52, 56}) {
        const int from = way / 10, to = way % 10;
        extract.ways.push_back({way,
                                {from, to},
                                {places[from - 1], places[to - 1]},
                                {{{"highway", "primary"}, {"oneway", "yes"}}}});
    }
    Osm::Relation restriction = make_restriction(1, "no_u_turn", 12, 23, 56);
    // The path goes over 23, 34 and 45. These two stand behind the "to" member, but the "via"
    // members are still in driving order.
    for (const int way : {34, 45})
        restriction.members.push_back({Osm::Member::Kind::way, way, "via"});
    extract.relations = {restriction};
    // The first turn is the restriction itself. The second keeps a driver who has come round from
    // taking the crossing back to 2, from where the same loop would lead to 6 with 52 and not 12
    // as the way of approach.
    EXPECT_THAT(name_turns(describe_roads(extract, "UTC").description, "123456"),
                ElementsAre("123456", "123452"));
}

//  1 -- 2 -- 3 -- 4     A road with barriers at 2 and 3. There may be another way over 5, and one
//  |              |     from there to 2.
//  +------ 5 -----+
TEST(Osm_network, leads_through_a_barrier_only_if_there_is_no_other_way) {
    constexpr Osm::Position places[] = {{0, 0}, {0.01, 0}, {0.02, 0}, {0.03, 0}, {0.01, -0.01}};
    enum Roads { round, dead_end, one_way, crossing };
    const auto describe = [&](const Osm::Tags& first, const Osm::Tags& second, Roads form) {
        Osm::Extract extract;
        const auto add_way = [&](std::vector<std::int64_t> nodes, const char* oneway) {
            // IDs go by order: 10 is the road with the barriers, 11 the way round over 5, or the
            // only other one, and 12 the crossing.
            Osm::Way way{10 + std::ssize(extract.ways), nodes, {}, {}};
            way.tags = {{{"highway", "residential"}, {"oneway", oneway}}};
            for (const std::int64_t node : nodes)
                way.positions.push_back(places[node - 1]);
            extract.ways.push_back(way);
        };
        // Only the nodes that may carry a barrier are listed; the ways bring the positions of all.
        extract.nodes = {{2, places[1], first}, {3, places[2], second}};
        add_way({1, 2, 3, 4}, form == one_way ? "yes" : "");
        if (form != dead_end)
            add_way({4, 5, 1}, "");
        if (form == crossing)
            add_way({2, 5}, "");
        // Leads over way 10, which a barrier may cut, and names a way 11 that does not exist in
        // the dead end. Writing the network must succeed all the same.
        extract.relations = {make_restriction(1, "no_left_turn", 11, 10, 11)};
        const Description roads = describe_roads(extract, "UTC").description;
        EXPECT_NO_THROW(Written_network{roads});

        std::string states;
        for (const Osm::Position place : {places[1], places[2]}) {
            int parts = 0, avoided = 0;
            for (int junction = 0; junction < std::ssize(roads.junctions); ++junction) {
                // An exact comparison will do, since both sides stem from the same table of
                // places.
                if (roads.junctions[junction].place != Point_2D{place.lon, place.lat})
                    continue;
                ++parts;
                for (int edge = 0; edge < std::ssize(roads.edges); ++edge)
                    if (roads.edges[edge].from == junction || roads.edges[edge].to == junction)
                        avoided += roads.attributes[4].along[edge] > 0;
            }
            // A closed barrier splits the road, which leaves two junctions at one place. That goes
            // before "avoided", which only says that an edge at the place is. Node 2 is named
            // first, then node 3.
            states += parts > 1 ? "closed " : avoided > 0 ? "avoided " : "open ";
        }
        return states;
    };
    const auto barrier = [](const char* kind, const char* key = "", const char* value = "") {
        return Osm::Tags{{{"barrier", kind}, {key, value}}};
    };
    const Osm::Tags none, bollard = barrier("bollard"), gate = barrier("gate");
    // The way over 5 reaches both sides of node 2, so the road can be cut there.
    EXPECT_EQ(describe(bollard, none, round), "closed open ");
    EXPECT_EQ(describe(gate, none, round), "closed open ");
    EXPECT_EQ(describe(barrier("gate", "access", "private"), none, round), "closed open ");
    EXPECT_EQ(describe(barrier("gate", "motorcar", "yes"), none, round), "open open ");
    EXPECT_EQ(describe(barrier("gate", "locked", "no"), none, round), "open open ");
    EXPECT_EQ(describe(barrier("cattle_grid"), none, round), "open open ");
    EXPECT_EQ(describe(barrier("cattle_grid", "locked", "yes"), none, round), "closed open ");
    // Three roads meet at node 2 here, and the barrier has no effect.
    EXPECT_EQ(describe(bollard, none, crossing), "open open ");
    // Nodes 3 and 4 can be reached only past the bollard, so it stays passable but avoided.
    EXPECT_EQ(describe(bollard, none, dead_end), "avoided open ");
    // On a one-way road the stretch between the barriers is entered at 2 and left at 3, so neither
    // can be cut.
    EXPECT_EQ(describe(bollard, gate, one_way), "avoided avoided ");

    // What lies between two is reached through the one that opens.
    EXPECT_EQ(describe(bollard, gate, round), "closed avoided ");
    EXPECT_EQ(describe(gate, bollard, round), "avoided closed ");
}

} // namespace Sample_data::Network::writer_test
