// The solver against a plain router, on networks from the writer. `--gtest_repeat` with
// `--gtest_shuffle` goes through other networks and routes each time.

#include "core/dromik/model/dromik_exception.h"
#include "core/dromik/search/shortest_path_search.h"
#include "core/dromik/task/route_task.h"
#include "sample_data/network/osm_network.h"
#include "sample_data/network/tests/plain_router.h"
#include "sample_data/network/tests/random_network.h"
#include "sample_data/network/tests/written_network.h"

#include <gmock/gmock.h>

#include <numeric>

namespace Sample_data::Network::routes_test {

using namespace Vorl_runtimecore::Dromik;
namespace Geometry = Vorl_runtimecore::Geometry;
using Vorl_runtimecore::Common::Date_time;
using Optional_cost = std::optional<double>;

// With shuffling, gtest has a new random seed for each repeat. The tests take at most 100 seeds in
// a row from here, so the factor keeps runs apart: random seed 7 covers 700 to 799, and 8 starts
// at 800.
unsigned get_seed() {
    return GTEST_FLAG_GET(shuffle) ? 100 * testing::UnitTest::GetInstance()->random_seed() : 0;
}

const Written_network& get_town() {
    // Built on first use and shared by the tests, so what one of them leaves in the network, such
    // as the effect of guide_searches, holds for later ones too.
    static const Written_network town(
        describe_roads(Osm::read_extract(Osm::town_extract_path()), c_town_time_zone).description);
    return town;
}

// A Trial is one random question, put to the solver and to the plain router alike.
class Trial {
public:
    // `barrier_reach` is how far barriers may lie from the stops, in the network's units.
    Trial(const Written_network& written, unsigned seed, double barrier_reach)
        : dice{std::mt19937(seed)}, task(written.network), router(written.description, "Minutes"),
          reach(barrier_reach), written_(written), network_(written.description) {
        // The number works as two flags: 1 allows turning back at dead ends, 2 at intersections,
        // and 3 both. The solver takes it as an enumerator and the router as two booleans, which
        // have to go on meaning the same.
        const int policy = dice.below(4);
        settings.backtrack_policy = Backtrack_policy(policy);
        router.may_turn_at_dead_ends = policy == 1 || policy == 3;
        router.may_turn_at_intersections = policy >= 2;
        settings.use_hierarchy = false;
    }

    void add_stops(int count) {
        int edge = -1;
        for (int i = 0; i < count; ++i) {
            // About one in eight of the later stops stays on the edge of the stop before it, so
            // that routes within a single edge come up too.
            edge = edge >= 0 && dice.one_in(8) ? edge : pick_edge_();
            Stop& stop = settings.stops.emplace_back("", pick_point_(edge));
            stop.curb_approach = stop.effective_curb_approach = Curb_approach(dice.below(4));
            maybe_move_to_junction_(stop, edge);
        }
    }

    void add_barriers() {
        // Set even if the rolls below give no barrier. Stops must have been added by now, since
        // pick_place_ goes by the first and the last of them.
        has_barriers = true;
        for (int count = dice.below(4); count > 0; --count)
            add_point_barrier_();
        for (int count = dice.below(3); count > 0; --count) {
            const Point_2D from = pick_place_(), to = scatter_(from, reach / 2);
            Geometry::Polyline line;
            line.add_path(std::vector{from, to});
            settings.line_barriers.emplace_back(line);
            // Lines and boxes go to the router at once, as their shape is all it needs. Point
            // barriers wait for expect, because the solver first has to find their place on the
            // network.
            router.add_line_barrier(from, to);
        }
        for (int count = dice.below(3); count > 0; --count)
            add_box_barrier_();
    }

    Optional_cost solve() {
        try {
            // This also writes places, sequence and arrival times into `settings`, where expect
            // and the tests read them. If it throws, `result` keeps what an earlier solve left.
            result = task.solve(settings, Route_cancel());
            return result.get_total_cost(settings.impedance_attribute);
        } catch (const Dromik_exception& error) {
            // These two codes count as having no route. Any other fails the test, though the
            // caller still gets an empty cost.
            EXPECT_THAT(error.code(), testing::AnyOf(5008, 5022)) << error.what();
            return std::nullopt;
        }
    }

    // The plain router's cost for the places that the last solve found, in the stops' own order or,
    // where the settings ask for it, in the best of all.
    Optional_cost expect() {
        // Has to come after solve, which settles the barriers' network locations, and to run once
        // in a trial: a second call would hand the router the same point barriers again.
        for (const Point_barrier& barrier : settings.point_barriers) {
            const bool closes = barrier.barrier_type == Barrier_type::restriction;
            router.add_point_barrier(to_spot(barrier, barrier.curb_approach),
                                     closes ? Optional_cost() : barrier.get_added_cost("Minutes"));
        }
        std::vector<int> order(settings.stops.size());
        // Sorted at first, because next_permutation then goes through all orders before it returns
        // false.
        std::iota(order.begin(), order.end(), 0);
        double best = unbounded;
        do
            best = std::min(best, follow_(order));
        // Without find_best_sequence the body runs once, for the order as given. The two flags
        // count as 0 or 1 and keep an end out of the shuffle: four stops with both ends kept leave
        // two orders.
        while (settings.find_best_sequence &&
               std::next_permutation(order.begin() + settings.preserve_first_stop,
                                     order.end() - settings.preserve_last_stop));
        return best < unbounded ? Optional_cost(best) : std::nullopt;
    }

    Spot to_spot(const Located_point& point, Curb_approach approach) const {
        const auto [source, object, position, on_right] = point.network_location;
        // Street sources are numbered from 0, so the index after the last of them is that of the
        // junctions.
        if (source == std::ssize(network_.street_sources)) {
            int junction = -1;
            // Object IDs count only the junctions that have a feature, from 1. With features on
            // the first and third, object 2 sees `row` go 1, 1, 2 and ends at index 2. An ID
            // beyond the last makes `at` throw.
            for (std::int64_t row = 0; row < object;)
                row += network_.junctions.at(++junction).has_feature;
            return {junction};
        }
        for (std::size_t street = 0; street < network_.streets.size(); ++street) {
            if (network_.streets[street].source != source ||
                written_.layout.chains[street].object_id != object)
                continue;
            for (const int edge : network_.streets[street].edges) {
                const auto [from, to] = written_.layout.get_positions({edge});
                // A place on the right has its curb on the right when driving along the edge, and
                // one on the left when driving against it; for the left side it is the other way
                // round. So left_side with `on_right` false also gives along.
                const bool along = (approach == Curb_approach::right_side) == on_right;
                const bool any = approach == Curb_approach::either_side;
                // The share is reckoned within the edge's own stretch of the street: position 0.4
                // on an edge from 0.25 to 0.75 gives 0.3. On the border of two edges, the first in
                // the street's list is taken.
                if (from <= position && position <= to)
                    return {-1, edge, (position - from) / (to - from), any || along, any || !along};
            }
        }
        throw std::logic_error("A place is not on the network.");
    }

    Dice dice;
    Route_task task;
    // Members are initialised in the order of their declaration, so `task` has to stay above this.
    Route_settings settings = task.get_default_settings();
    Route_result result;
    Plain_router router;
    const double reach;
    bool has_barriers = false; // a stop in one moves out of it, but keeps its located point

private:
    using Visit = std::pair<int, Curb_approach>; // of a stop

    int pick_edge_() {
        const std::vector<int>& edges = network_.streets[dice.below(network_.streets.size())].edges;
        return edges[dice.below(edges.size())];
    }

    Point_2D scatter_(Point_2D place, double most) {
        // Braces evaluate from left to right, so x is rolled before y. The arguments of a plain
        // call have no such order, and a seed could then mean different questions with different
        // compilers.
        return {place.x + dice.real(-most, most), place.y + dice.real(-most, most)};
    }

    // A little beside the edge.
    Geometry::Point pick_point_(int edge) {
        const std::vector<Point_2D> vertices = router.get_vertices(edge);
        // Needs at least two vertices. The place lies 10 to 90 percent along one segment and at
        // most a hundredth of its length off on each axis: 1 metre for a segment of 100.
        const int first = dice.below(vertices.size() - 1);
        const Point_2D step = vertices[first + 1] - vertices[first];
        const Point_2D place =
            scatter_(vertices[first] + step * dice.real(0.1, 0.9), step.length() / 100);
        return {place.x, place.y};
    }

    // Somewhere on the way from the first stop to the last.
    Point_2D pick_place_() {
        const Point_2D from = settings.stops.front().point->get_xy();
        const Point_2D to = settings.stops.back().point->get_xy();
        return scatter_(from + (to - from) * dice.real(0, 1), reach);
    }

    void maybe_move_to_junction_(Located_point& point, int edge) {
        const auto begin = network_.junctions.begin(), junction = begin + network_.edges[edge].to;
        // The object ID is the junction's rank among those with a feature, itself included, which
        // is what to_spot undoes.
        if (junction->has_feature && dice.one_in(5))
            point.override_network_location(
                network_.name + "_Junctions",
                std::ranges::count_if(begin, junction + 1, &Junction::has_feature), 0, true);
    }

    void add_point_barrier_() {
        const int edge = pick_edge_();
        Point_barrier& barrier = settings.point_barriers.emplace_back(pick_point_(edge));
        barrier.set_curb_approach(Curb_approach(dice.below(3)));
        barrier.barrier_type = Barrier_type(dice.below(2));
        // Set for either type of barrier; expect passes over it for a restriction.
        barrier.set_added_cost("Minutes", dice.real(0, 3));
        maybe_move_to_junction_(barrier, edge);
        if (dice.one_in(2))
            barrier.point->set_xy(pick_place_());
    }

    void add_box_barrier_() {
        const Point_2D low = pick_place_();
        const Point_2D high{low.x + dice.real(0, reach), low.y + dice.real(0, reach)};
        Geometry::Polygon box;
        box.add_path(std::vector<Point_2D>{low, {low.x, high.y}, high, {high.x, low.y}});
        Polygon_barrier& barrier = settings.polygon_barriers.emplace_back(box);
        Optional_cost factor;
        // One box in three goes to the router without a factor. The others scale the minutes by
        // 0.2 to 4, so a box can attract a route as well as repel it.
        if (!dice.one_in(3)) {
            factor = dice.real(0.2, 4);
            barrier.barrier_type = Barrier_type::cost_adjustment;
            barrier.set_scale_factor_for_cost("Minutes", *factor);
        }
        router.add_box_barrier(low, high, factor);
    }

    // A stop without U-turns is passed on the left or on the right, whichever costs less in all.
    double follow_(const std::vector<int>& order) {
        // Least cost so far for each side of the current stop. The side is kept because the next
        // leg leaves from it: arriving for 4 on the left or 5 on the right, with 9 and 2 still to
        // go, makes 7 and not the 13 of the cheaper arrival.
        std::map<Visit, double> totals;
        for (const int stop : order) {
            const Curb_approach approach = settings.stops[stop].curb_approach;
            std::map<Visit, double> next;
            for (const Curb_approach side :
                 approach == Curb_approach::no_uturn
                     ? std::vector{Curb_approach::left_side, Curb_approach::right_side}
                     : std::vector{approach}) {
                double& total = next[{stop, side}] = totals.empty() ? 0 : unbounded;
                for (const auto& [before, so_far] : totals)
                    total = std::min(total, so_far + get_leg_(before, {stop, side}));
            }
            totals = next;
        }
        // There are one or two entries here, so the first and the last are all of them. An empty
        // order would leave none to read.
        return std::min(totals.begin()->second, totals.rbegin()->second);
    }

    double get_leg_(Visit from, Visit to) {
        // The orders tried by expect share their legs, so each is routed once. Barriers and the
        // pricer therefore have to be in place before the first leg is asked for.
        const auto [leg, is_new] = legs_.try_emplace({from, to});
        if (is_new)
            leg->second = router
                              .route(to_spot(settings.stops[from.first], from.second),
                                     to_spot(settings.stops[to.first], to.second))
                              .value_or(unbounded);
        return leg->second;
    }

    // Held by reference, so the written network must outlive the trial.
    const Written_network& written_;
    const Description& network_;
    std::map<std::pair<Visit, Visit>, double> legs_;
};

// The line runs from the first stop to the last, and its measures rise to the total cost.
void check_line(const Trial& trial, double total) {
    const Geometry::Polyline& line = *trial.result.route_line;
    if (line.is_empty())
        return; // from a junction to itself
    Geometry::Point vertex;
    double measure = 0;
    for (int i = 0; i < line.get_point_count(); ++i) {
        line.get_point_by_val(i, vertex);
        EXPECT_GE(vertex.get_m(), measure - 1e-9);
        measure = vertex.get_m();
    }
    // After the loop `measure` is that of the last vertex.
    EXPECT_NEAR(measure, total, 1e-9);
    EXPECT_EQ(line.get_path_count(), 1);
    for (const Stop& stop : trial.settings.stops) {
        // `sequence` counts from 1 along the route, which need not be the order of
        // `settings.stops` once the solver has sequenced them.
        const bool is_last = stop.sequence == std::ssize(trial.settings.stops);
        if ((stop.sequence == 1 || is_last) && !trial.has_barriers) {
            EXPECT_NEAR((line.get_xy(is_last ? line.get_point_count() - 1 : 0) -
                         stop.located_point->get_xy())
                            .length(),
                        0, 1e-6 * trial.reach);
        }
    }
}

// Barriers are cut out to a millimetre. Returns whether there is a route.
bool check(Trial& trial) {
    // The initialisers run from left to right, as they must: expect reads the places that solve
    // has found.
    const Optional_cost found = trial.solve(), expected = trial.expect();
    // No route counts as -1 on both sides, so the two also have to agree on whether there is one.
    EXPECT_NEAR(found.value_or(-1), expected.value_or(-1), 1e-3);
    if (found)
        check_line(trial, *found);
    return found.has_value();
}

// Solves on the network then lead their searches by what edges cost at least, as those in a large
// network do in the end.
void guide_searches(const Written_network& written) {
    // The call itself does the work, and its effect outlasts this temporary view. A least cost of
    // 0 would give a search nothing to go by.
    EXPECT_GT(Transportation_network_view(written.network).get_least_cost_for_distance(0), 0);
}

// Ten seeds in a row meet each of the five forms twice and each size from 5 to 14 once.
TEST(Routes, cost_what_a_plain_search_says_in_every_form_of_index) {
    const Index_options forms[] = {{3}, {3, true}, {3, false, false}, {2}, {0}};
    int solved = 0;
    for (unsigned seed = get_seed(); seed < get_seed() + 10; ++seed) {
        Description description = make_random_network(seed, 5 + seed % 10);
        if (seed % 3 == 0) // what is avoided elsewhere is preferred here
            description.attributes[2].definition.parameters[0].value =
                Geodatabase::Attribute_value(0.4);
        // The description is moved away here, so the trials take theirs from `written`.
        const Written_network written(std::move(description), forms[seed % 5]);
        if (seed % 4 != 0)
            guide_searches(written);
        for (unsigned route = 0; route < 100; ++route) {
            SCOPED_TRACE(testing::Message() << "network " << seed << ", route " << route);
            Trial trial(written, seed * 100 + route, 200);
            trial.add_stops(route % 4 == 0 ? 3 : 2);
            if (route % 3 != 0)
                trial.add_barriers();
            solved += check(trial);
        }
    }
    // Solver and router would also agree if neither found anything, so a good part of the 1000
    // questions must have a route.
    EXPECT_GT(solved, 400);
    RecordProperty("solved", solved);
}

TEST(Routes, cost_what_a_plain_search_says_in_the_town) {
    int solved = 0;
    for (unsigned route = get_seed(); route < get_seed() + 100; ++route) {
        // The second half of the routes is solved with guided searches. As the town is shared, it
        // stays guided afterwards.
        if (route % 100 == 50)
            guide_searches(get_town());
        SCOPED_TRACE(route);
        Trial trial(get_town(), route, 0.004);
        trial.add_stops(2);
        if (route % 2 != 0)
            trial.add_barriers();
        solved += check(trial);
    }
    EXPECT_GT(solved, 50);
    RecordProperty("solved", solved);
}

TEST(Routes, are_sequenced_as_well_as_by_brute_force) {
    const Written_network written(make_random_network(get_seed() + 1, 12));
    int solved = 0;
    for (unsigned route = get_seed(); route < get_seed() + 40; ++route) {
        SCOPED_TRACE(route);
        Trial trial(written, route, 200);
        // Three to eight stops. Eight free ones make 40320 orders for expect, which get_leg_ keeps
        // affordable. Barriers fall to routes of three or six stops.
        trial.add_stops(3 + route % 6);
        if (route % 3 == 0)
            trial.add_barriers();
        trial.settings.find_best_sequence = true;
        // Rolled with the trial's own dice, so the seed still settles the whole question.
        trial.settings.preserve_first_stop = trial.dice.one_in(2);
        trial.settings.preserve_last_stop = trial.dice.one_in(2);
        solved += check(trial);
    }
    EXPECT_GT(solved, 4);
    RecordProperty("solved", solved);
}

// The hierarchy may cost a detour, but never the route.
TEST(Routes, over_the_hierarchy_are_found_and_nearly_the_best) {
    const Written_network grid(make_random_network(get_seed(), 70));
    for (const Written_network* written : {&get_town(), &grid}) {
        double best_sum = 0, sum = 0, worst = 1;
        for (unsigned route = get_seed(); route < get_seed() + 24; ++route) {
            SCOPED_TRACE(route);
            Trial trial(*written, route, written == &grid ? 400 : 0.004);
            trial.add_stops(route % 4 == 0 ? 4 : 2);
            if (route % 3 == 0)
                trial.add_barriers();
            // Relies on the avoided attribute being the last of the default restrictions in both
            // networks.
            trial.settings.restriction_attributes.pop_back(); // what is only avoided
            trial.settings.find_best_sequence = route % 4 == 0;
            if (written == &grid && route % 2 != 0) {
                trial.settings.set_impedance_attribute("Traffic");
                trial.settings.start_time = Date_time::from_string("2024-07-01T08:00:00");
            }
            // Trial has switched the hierarchy off, so this is the true best. The second solve
            // differs in that one setting.
            const double best = trial.solve().value_or(-1);
            trial.settings.use_hierarchy = true;
            const double found = trial.solve().value_or(-1);
            // If neither solve finds a route, both are -1: each sum drops by 1, and the quotient
            // of 1 leaves `worst` as it is.
            ASSERT_EQ(found < 0, best < 0);
            EXPECT_GE(found, best - 1e-6);
            best_sum += best;
            sum += found;
            worst = std::max(worst, found / best);
        }
        EXPECT_LT(sum, 1.03 * best_sum);
        // A route of 24 minutes where the best takes 20 passes with 1.2; one of 26 would not.
        EXPECT_LT(worst, 1.25);
        RecordProperty(written == &grid ? "grid" : "town",
                       std::to_string(sum / best_sum) + ", at worst " + std::to_string(worst));
    }
}

// The minutes for a share of an edge from a moment in UTC in July, found slice by slice.
double drive(const Description& network, Directed_edge way, double share, double minute) {
    const Traffic& traffic = network.traffic;
    const Attribute& minutes = network.attributes[0];
    const double fallback = (way.along ? minutes.along : minutes.against)[way.edge];
    // Traffic is tied to an edge in one direction, so the other direction may still go by its
    // fixed minutes.
    const auto tied = std::ranges::find(traffic.edges, way, &Edge_traffic::edge);
    if (tied == traffic.edges.end())
        return fallback * share;

    // The clock is local from here on, 2 or 9 hours ahead of UTC by the edge's zone. The offset
    // drops out again when `start` is subtracted.
    const double start = minute + (network.attributes[4].along[way.edge] == 1 ? 120 : 540);
    double now = start;
    for (auto slice = std::int64_t(now / 5);; now = double(++slice * 5)) {
        // Slices last five minutes, 288 to a day, counted from 1 January 1970. That was a
        // Thursday, so day 0 gives 4 and a Sunday 0. Day 19905, 1 July 2024, gives 19909 % 7 = 1,
        // a Monday.
        const int profile = tied->profiles[(slice / 288 + 4) % 7];
        // Columns start twelve slices after midnight, at 01:00, and 270 of them reach to 23:30.
        // Outside them the free flow holds.
        const std::int64_t column = slice % 288 - 12;
        double whole = profile == 0 ? fallback : tied->freeflow_seconds / 60;
        // A speed factor divides the time and a cost factor multiplies it: 2 minutes of free flow
        // with 0.5 become 4 or 1.
        if (profile != 0 && column >= 0 && column < 270)
            whole *=
                std::pow(traffic.profiles[profile - 1][column], traffic.are_speed_factors ? -1 : 1);
        const double left = double((slice + 1) * 5) - now;
        if (whole * share <= left)
            return now + whole * share - start;
        // Takes off what was driven in this slice. With 1 minute left in it and 4 for the whole
        // edge, 0.75 remains; if the next slice needs 2 for the whole edge, that takes 1.5, so 2.5
        // in all.
        share -= left / whole;
    }
}

// A Timed_trial goes between two stops by the traffic, at some time of a week in July.
struct Timed_trial : Trial {
    Timed_trial(const Written_network& written, unsigned seed) : Trial(written, seed, 0) {
        add_stops(2);
        for (Stop& stop : settings.stops)
            stop.curb_approach = Curb_approach(dice.below(3));
        settings.set_impedance_attribute("Traffic");
        // Some second between Monday 00:00 and the end of Sunday, 7 July.
        settings.start_time = Date_time::from_string("2024-07-01T00:00:00") +
                              std::chrono::seconds(dice.below(7 * 86'400));
    }
};

double to_minutes(Date_time time) {
    // Counts by whatever clock the time is given in. Those of stops are local, so the tests take
    // off the zone's offset before they compare.
    return double(time.to_unix_milliseconds()) / 60'000;
}

TEST(Routes, in_traffic_agree_with_a_plain_search_and_from_either_end) {
    Description description = make_random_network(get_seed(), 12);
    // With penalties, the best way to a junction need not be a part of the best way beyond it.
    description.attributes[2] = {description.attributes[2].definition};
    // The plain router reads "Minutes", but "Traffic" is of edges alone.
    description.attributes[0].junctions.clear();
    description.attributes[0].turns.clear();
    const Written_network written(description);
    // Only "Closed" applies. The view gets the address of this list, so it has to live as long as
    // the views below.
    const std::vector<std::int32_t> restrictions{1};

    int solved = 0;
    for (unsigned route = get_seed(); route < get_seed() + 100; ++route) {
        SCOPED_TRACE(route);
        Timed_trial trial(written, route);
        Route_settings& settings = trial.settings;
        const Optional_cost minutes = trial.solve();
        // Works only after a solve, which gives the stop its place. The approach makes no
        // difference to the zone.
        const auto get_offset = [&](const Stop& stop) {
            const Spot spot = trial.to_spot(stop, {});
            const Attribute& zones = description.attributes[4];
            return (spot.edge < 0 ? zones.junctions[spot.junction] : zones.along[spot.edge]) == 1
                       ? 120
                       : 540;
        };
        // References, so the changes below reach the next solve, while `start` is a copy that
        // survives the reset of the setting.
        Stop &first = settings.stops[0], &last = settings.stops[1];
        const Date_time start = *settings.start_time;
        const double departure = to_minutes(start) - get_offset(first);
        // `so_far` counts from the start of the leg, which is the departure because these trials
        // have a single leg. It has to be set before expect, which prices by it.
        trial.router.pricer = [&](Directed_edge way, double share, double so_far) {
            return drive(description, way, share, departure + so_far);
        };
        ASSERT_NEAR(minutes.value_or(-1), trial.expect().value_or(-1), 2e-3);
        if (!minutes)
            continue;
        ++solved;
        const Date_time arrival = *last.arrive_time;
        EXPECT_NEAR(to_minutes(arrival) - get_offset(last), departure + *minutes, 1e-3);

        // Who must be there by then has to leave just then.
        const Transportation_network_view view(written.network, settings.backtrack_policy,
                                               &restrictions);
        Traversal_result path(view);
        Solve_conditions warnings;
        const Date_time utc = arrival - std::chrono::minutes(get_offset(last));
        // Goes from the last stop back to the first with the arrival as its time, so the same
        // minutes must come out when reckoned backwards.
        ASSERT_TRUE(Shortest_path_search(view, {}).find_shortest_path(
            last, first, {.cost_attributes{{"Traffic", 5, 60, utc}}}, path, warnings, false));
        EXPECT_NEAR(path.totals[0], *minutes, 1e-2);

        settings.start_time.reset();
        // With the start gone, the end of this window is what the solver has to find its departure
        // from.
        last.time_window_end = arrival;
        EXPECT_NEAR(trial.solve().value_or(-1), *minutes, 1e-2);
        EXPECT_NEAR(to_minutes(trial.result.start_time.value()), to_minutes(start), 1e-2);
        EXPECT_NEAR(trial.result.total_violation_time, 0, 1e-2);
    }
    EXPECT_GT(solved, 50);
}

// A timed route shows that windows around its arrivals can be kept, with or without a start time.
TEST(Routes, in_traffic_keep_windows_that_can_be_kept) {
    Description description = make_random_network(get_seed() + 1, 12);
    description.attributes[2] = {description.attributes[2].definition};
    const Written_network written(description);
    for (unsigned route = get_seed(); route < get_seed() + 100; ++route) {
        SCOPED_TRACE(route);
        Timed_trial trial(written, route);
        // These join the two from the constructor, which makes four.
        trial.add_stops(2);
        for (Stop& stop : trial.settings.stops) {
            stop.curb_approach = Curb_approach(trial.dice.below(3));
            stop.set_added_cost("Traffic", trial.dice.real(0, 10));
        }
        if (!trial.solve())
            continue;
        // The windows are laid round the arrivals just found, so leaving at the old start would
        // keep them all.
        for (Stop& stop : trial.settings.stops) {
            if (trial.dice.one_in(2))
                stop.time_window_start =
                    *stop.arrive_time - std::chrono::minutes(trial.dice.below(3));
            // The last stop has an end in any case, so that a solve without a start has at least
            // one time to hold to.
            if (trial.dice.one_in(2) || stop.sequence == 4)
                stop.time_window_end = *stop.arrive_time + std::chrono::seconds(5);
        }
        trial.settings.start_time.reset();
        const double minutes = trial.solve().value();
        EXPECT_NEAR(trial.result.total_violation_time, 0, 1e-3);
        // Start and end are local times, perhaps in zones 420 minutes apart. The difference is
        // then 420 too much or too little, and the remainder brings either to 0.
        EXPECT_NEAR(std::remainder(to_minutes(*trial.result.end_time) -
                                       to_minutes(*trial.result.start_time) - minutes,
                                   540 - 120),
                    0, 1e-3);
    }
}

} // namespace Sample_data::Network::routes_test
