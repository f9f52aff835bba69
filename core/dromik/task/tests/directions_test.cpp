/*
 * Runs whole solves with directions on small drawn road networks, and checks the maneuvers, texts,
 * times and shapes that come out. A Sketched_trip turns a sketch and its stops into a network, a
 * task and settings, which a test may change before it calls solve(). The result is then boiled
 * down to one string by outline(), while expect_whole_route() checks that the maneuvers add up to
 * the route. One table of cases serves two tests: all its rows in the first, and the crossroads
 * rows again at the antimeridian. Later tests share one task between solves and threads, and the
 * last one drives random trips through a town.
 */
#include "core/dromik/search/route_shape_creator.h"
#include "core/dromik/styles/enums_converter.h"
#include "core/dromik/task/tests/sketched_roads.h"
#include "sample_data/network/osm_network.h"

#include <gmock/gmock.h>

#include <future>
#include <random>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geometry::Point_2D;
using Sample_data::Network::Written_network;
using String_type = Route_result::Direction_string_type;
using testing::ContainsRegex;
using testing::HasSubstr;
using enum Road_class;

// The maneuvers between the route's two ends: each type, its street and a "+" for each event.
std::string outline(const Route_result& route) {
    std::string text;
    // The first and the last maneuver are the route's ends. Written as i + 1 < size, the bound
    // also keeps an empty list from wrapping round below zero.
    for (std::size_t i = 1; i + 1 < route.maneuvers.size(); ++i) {
        const Route_result::Direction_maneuver& maneuver = route.maneuvers[i];
        std::string type;
        Enums_converter::convert(maneuver.type, type);
        // The seven characters of "vorlDMT" are cut off the type's name: "vorlDMTTurnRight" on Oak
        // becomes "TurnRight Oak", and with one event "TurnRight Oak+". A street without a name
        // leaves the type alone.
        text += (i > 1 ? ", " : "") + type.substr(std::string_view("vorlDMT").size());
        if (const auto name = find_string(maneuver.strings, String_type::street_name);
            !name.empty())
            text += ' ' + name;
        text += std::string(maneuver.events.size(), '+');
    }
    return text;
}

// The maneuvers follow one another without a gap, and their lengths and times are the route's.
void expect_whole_route(const Route_result& route) {
    double meters = 0;
    double minutes = 0;
    // The route must have a line, as its first point is where the first shape has to begin.
    Point_2D reached = route.route_line->get_xy(0);
    for (const Route_result::Direction_maneuver& maneuver : route.maneuvers) {
        meters += maneuver.length;
        minutes += maneuver.time;
        const auto line = std::dynamic_pointer_cast<Geometry::Polyline>(maneuver.shape);
        // A maneuver that has no length, or whose shape is missing or no polyline, cannot show a
        // gap. Its length and time are added before this test, so the time of a stay at a stop
        // still counts.
        if (!line || maneuver.length == 0)
            continue;
        // The tolerance grows with the distance from the origin of the coordinates, as rounding
        // does: 5,000,000 metres away from it, a gap may be 5 millimetres wide.
        EXPECT_LT((line->get_xy(0) - reached).length(), 1e-9 * reached.length());
        reached = line->get_points().back();
    }
    EXPECT_NEAR(meters, route.get_total_cost("Meters"), 1e-3);
    // Waiting for a time window is part of the total but of no maneuver's time, so it is taken
    // off.
    EXPECT_NEAR(minutes, route.get_total_cost("Minutes") - route.total_wait_time, 1e-6);
}

// A Sketched_trip is a network and a solve on it that is ready to run.
struct Sketched_trip {
    Sketched_trip(Sample_data::Network::Description description, const std::vector<Point_2D>& stops)
        : roads(std::move(description)), settings(make_directions_settings(task, place_(stops))) {}
    Sketched_trip(const Sketch& sketch, const std::vector<Point_2D>& stops)
        : Sketched_trip(describe_sketch(sketch), stops) {}

    Route_result solve(std::string_view style = "desktop") {
        return solve_with_directions(task, settings, style);
    }

    // The order of these three members is needed. They are initialized from top to bottom: the
    // task takes the network from `roads`, and the settings are made from the task and from places
    // that are computed with the description inside `roads`.
    Written_network roads;
    Route_task task{roads.network};
    Route_settings settings;

private:
    std::vector<Geometry::Point> place_(const std::vector<Point_2D>& stops) const {
        std::vector<Geometry::Point> places;
        // The network's spatial reference tells whether it was written in degrees, so a test gives
        // its stops in the metres of the sketch either way.
        for (const Point_2D stop : stops)
            places.push_back(place_in_sketch(stop, roads.description.spatial_reference == 4326));
        return places;
    }
};

const Date_time c_morning = Date_time::from_string("2024-07-01T08:00:00");

// When each maneuver begins, in seconds after a start in the morning.
std::vector<std::int64_t> list_times(const Route_result& route) {
    std::vector<std::int64_t> times;
    for (const auto& maneuver : route.maneuvers)
        times.push_back(std::llround((maneuver.estimated_arrival - c_morning).count() / 1000.0));
    return times;
}

// The roads share the vertex {0, 0}, which makes it a junction and splits each road into two
// edges. They are numbered in this order: 0 and 1 are Main south and north of it, 2 and 3 are Oak
// west and east of it. The turn in CountWhatTurnsAndJunctionsCost relies on these numbers.
const Sketch c_crossroads{{"Main", {{0, -500}, {0, 0}, {0, 500}}},
                          {"Oak", {{-500, 0}, {0, 0}, {500, 0}}}};

// Driven counter-clockwise. The southern arm has a carriageway for each direction.
Sketch sketch_roundabout(Road_class main_class) {
    // From the south, the ring is entered at {8, -20}. It then passes East at {20, 0}, Main at {0,
    // 20} and West at {-20, 0}, which are the first, second and third exit; the one at {-8, -20}
    // leads back. West must stay the last road, as JudgeEachLegByItsOwnRecords renames whichever
    // is last.
    return {{"Main", {{8, -600}, {8, -300}}, main_class, true},
            {"Main", {{8, -300}, {8, -20}}, main_class, true},
            {"", {{8, -20}, {20, -8}, {20, 0}, {14, 14}, {0, 20}}, roundabout, true},
            {"", {{0, 20}, {-14, 14}, {-20, 0}, {-20, -8}, {-8, -20}, {8, -20}}, roundabout, true},
            {"Main", {{-8, -20}, {-8, -300}}, main_class, true},
            {"Main", {{-8, -300}, {-8, -600}}, main_class, true},
            {"East", {{20, 0}, {500, 0}}},
            {"Main", {{0, 20}, {0, 500}}, main_class},
            {"West", {{-20, 0}, {-500, -50}}, main_class}};
}

// The motorway leads north only. The ramp leaves it at {0, 0} by some 11 degrees, carries the
// sign, and ends in the middle of Quay, where the route can turn either way.
const Sketch c_motorway{{"A1", {{0, -900}, {0, 0}, {0, 900}}, highway, true},
                        {.name = "",
                         .points = {{0, 0}, {20, 100}, {200, 200}},
                         .road_class = ramp,
                         .is_oneway = true,
                         .exit = "12",
                         .destinations = {"Harbour", "Airport"}},
                        {"Quay", {{200, -300}, {200, 200}, {200, 900}}}};

// The outer arms leave the stem at about 17 degrees, since they go 150 metres across for 500
// along, and the middle one leads straight on.
const Sketch c_fork{{"Stem", {{0, -500}, {0, 0}}, street, true},
                    {"Left", {{0, 0}, {-150, 500}}, street, true},
                    {"Middle", {{0, 0}, {0, 500}}, street, true},
                    {"Right", {{0, 0}, {150, 500}}, street, true}};

// The northbound carriageway lies at x = 0 and the southbound one at x = -width, with one link
// between them at y = 0. Over a street 20 metres long, the cases expect one UTurn; over one of 200
// metres, two left turns.
Sketch sketch_divided_road(Road_class link_class, double width) {
    return {{"Avenue", {{0, -500}, {0, 0}, {0, 500}}, street, true},
            {"Avenue", {{-width, 500}, {-width, 0}, {-width, -500}}, street, true},
            {"", {{0, 0}, {-width, 0}}, link_class}};
}

// The route turns right from First into Link and, after `length` metres, left into Last. First and
// Link go on beyond these turns, so that both are real crossings. The cases expect one
// "TurnRightLeft" for 40 metres and two maneuvers for 90.
Sketch sketch_dog_leg(double length) {
    return {{"First", {{0, -500}, {0, 0}, {0, 100}}},
            {"Link", {{0, 0}, {length, 0}, {length + 200, 0}}},
            {"Last", {{length, 0}, {length, 500}}}};
}

// A straight road to the north, in pieces of 500 metres.
Sketch in_a_row(Sketch roads) {
    // The points that a road came with are replaced, so callers leave them empty. Of three roads,
    // the last one runs from y = 1000 to y = 1500.
    for (std::size_t i = 0; i < roads.size(); ++i)
        roads[i].points = {{0, 500.0 * i}, {0, 500.0 * (i + 1)}};
    return roads;
}

// Read forwards, this is a way in: over the lawn, through the door into the Library, along Hall,
// round a short arc into Aisle, and by stairs that rise by 4 to the Gallery on level 1. One case
// walks it in this direction and one walks it back, so the same stairs must be told as up and as
// down.
const Sketch c_campus{
    {.name = "Lawn", .points = {{0, 0}, {0, 50}}, .road_class = walkway, .door = "Porch"},
    {.name = "Hall", .points = {{0, 50}, {0, 80}}, .road_class = walkway, .area = "Library"},
    {.name = "",
     .points = {{0, 80}, {0, 82}, {2, 84}, {4, 84}},
     .road_class = turning_arc,
     .area = "Library"},
    {.name = "Aisle", .points = {{4, 84}, {30, 84}}, .road_class = walkway, .area = "Library"},
    {.name = "",
     .points = {{30, 84}, {40, 84}},
     .road_class = stairs,
     .area = "Library",
     .rise = 4},
    {.name = "Gallery",
     .points = {{40, 84}, {70, 84}},
     .road_class = walkway,
     .area = "Library",
     .level = 1}};

// Ring comes to {40, 14} heading north, turns right to the east for 20 metres, and at {60, 14}
// turns right again to the south. The cases expect these two turns as one "TurnRightRight". Mill,
// Hill and Park leave at the joints, so that there is another way to go at each of them.
const Sketch c_winding{{"Ring", {{0, 0}, {40, 2}, {40, 14}}, street, true},
                       {"Ring", {{40, 14}, {60, 14}}, street, true},
                       {"Ring", {{60, 14}, {40, -45}}, street, true},
                       {"Ring", {{40, -45}, {10, -85}}, street, true},
                       {"Mill", {{40, 14}, {40, 99}}},
                       {"Hill", {{60, 14}, {99, 20}}},
                       {"Park", {{40, -45}, {90, -45}}}};

// The outline must equal `maneuvers` exactly, while `wording` need only match somewhere in the
// texts. Its default matches any text that is not empty.
struct Junction_case {
    const char* name;
    Sketch sketch;
    std::vector<Point_2D> stops;
    const char* maneuvers;
    const char* wording = "."; // a pattern that the English texts hold
    const char* style = "desktop";
};

// clang-format off
const Junction_case c_junction_cases[] = {
    {"straight over", c_crossroads, {{5, -400}, {-5, 400}}, "Straight Main", "north.*B.*left"},
    {"left", c_crossroads, {{0, -400}, {-400, 5}}, "Straight Main, TurnLeft Oak", "left.*B.*right"},
    {"right", c_crossroads, {{0, 400}, {-400, 0}}, "Straight Main, TurnRight Oak", "south.*right"},
    {"toward the next crossing", c_crossroads, {{0, -400}, {0, 400}}, "Straight Main", "Oak"},
    {"on, from a stop", c_crossroads, {{0, -400}, {0, -200}, {400, 0}},
     "Straight Main, Stop, Depart, Straight Main, TurnRight Oak", "[Cc]ontinue"},
    {"back, from a stop", c_crossroads, {{0, -400}, {0, 200}, {400, 0}},
     "Straight Main, Stop, Depart, Straight Main, TurnLeft Oak", "back"},
    {"no turn into or out of a road that is only touched",
     {{"West", {{-500, 0}, {0, 0}}}, {"East", {{500, 500}, {0, 500}}}, {"Main", {{0, 0}, {0, 500}}}},
     {{0, 0}, {0, 500}}, "Straight Main", "north"},
    {"south, on a road that leads north",
     {{"Main", {{0, 0}, {0, -50}, {50, -50}, {50, 900}}}}, {{0, -1}, {50, 800}}, "Straight Main",
     "south"},
    {"a name changes", in_a_row({{"One", {}}, {"Two", {}}}), {{0, 9}, {0, 990}},
     "Straight One, Straight Two"},
    {"a road bends away from the way straight on",
     {{"Main", {{0, -500}, {0, 0}, {500, 0}}}, {"Oak", {{0, 0}, {0, 500}}}},
     {{0, -400}, {400, 0}}, "Straight Main, TurnRight Main", "stay"},
    {"off the way straight on, which bears the road's name as well",
     {{"Main", {{0, -500}, {0, 0}, {0, 500}}}, {"Main", {{0, 0}, {-300, 400}}}},
     {{0, -400}, {-270, 360}}, "Straight Main, BearLeft Main", "Bear left to stay"},
    {"straight on, where an arm of the road bends off",
     {{"Main", {{0, -500}, {0, 0}, {0, 500}}}, {"Main", {{0, 0}, {-300, 400}}}},
     {{0, -400}, {0, 400}}, "Straight Main"},
    {"along a road that bends, past another",
     {{"Main", {{0, -500}, {0, 0}, {-300, 400}}}, {"Oak", {{0, 0}, {0, 500}}}},
     {{0, -400}, {-270, 360}}, "Straight Main"},
    {"at the neck of a road that closes on itself",
     {{"Ring", {{-300, 0}, {0, 0}, {200, 0}, {200, 200}, {0, 200}, {0, 0}}}},
     {{90, 0}, {0, 90}}, "Straight Ring, TurnRight Ring", "stay"},
    {"off to a stop a few metres into a road without a name",
     {{"Main", {{0, -500}, {0, 0}, {0, 500}}}, {"", {{0, 0}, {90, 0}}}}, {{0, -400}, {8, 0}},
     "Straight Main, TurnRight"},
    {"out of a divided road, away from the street that its crossing is named after",
     {{"Avenue", {{0, 500}, {0, 0}, {0, -500}}, street, true},
      {"Avenue", {{12, -500}, {12, 0}, {12, 500}}, street, true},
      {"Mill", {{-300, 0}, {0, 0}, {12, 0}}}, {"", {{12, 0}, {99, 0}}}},
     {{0, 400}, {20, 0}}, "Straight Avenue, TurnLeft"},
    {"off a road that goes straight on, at first beside it",
     {{"Main", {{0, -500}, {0, 0}, {0, 500}}}, {"Oak", {{0, 0}, {-2, 10}, {-15, 30}, {-300, 200}}}},
     {{0, -400}, {-280, 190}}, "Straight Main, BearLeft Oak"},
    {"a road that bends where its name changes",
     {{"Main", {{0, -500}, {0, 0}}}, {"Oak", {{0, 0}, {-2, 10}, {-15, 30}, {-300, 200}}},
      {"Mill", {{0, 0}, {500, 0}}}},
     {{0, -400}, {-280, 190}}, "Straight Main, Straight Oak"},
    {"a bridge without a name",
     {{"Main", {{0, 0}, {0, 500}}}, {"", {{0, 500}, {5, 600}}}, {"Main", {{5, 600}, {0, 999}}}},
     {{0, 9}, {0, 990}}, "Straight Main"},
    {"a crossing at which the road goes on to the side, at first without a name",
     {{"Main", {{0, -500}, {0, 0}}}, {"", {{0, 0}, {90, 0}}}, {"Main", {{90, 0}, {90, 500}}},
      {"Oak", {{-99, 0}, {0, 0}}}, {"Mill", {{90, 0}, {199, 0}}}},
     {{0, -400}, {90, 400}}, "Straight Main, TurnRight Main, TurnLeft Main"},
    {"off the road and back to it, by a way without a name",
     {{"Main", {{0, -500}, {0, 0}}}, {"Main", {{0, 60}, {0, 0}}, street, true},
      {"Main", {{0, 60}, {0, 500}}}, {"", {{0, 0}, {40, 0}, {40, 60}, {0, 60}}}},
     {{0, -400}, {0, 400}}, "Straight Main, TurnRight, TurnRight Main"},
    {"names that change places",
     in_a_row({{.name = "Main", .points{}, .number = "B5"}, {.name = "B5", .points{}, .number = "Main"},
               {"Main", {}}}), {{0, 9}, {0, 1490}}, "Straight Main"},
    {"two turns at once", sketch_dog_leg(40), {{0, -400}, {40, 400}},
     "Straight First, TurnRightLeft Last", "right.*Link.*left.*Last"},
    {"two turns apart", sketch_dog_leg(90), {{0, -400}, {90, 400}},
     "Straight First, TurnRight Link, TurnLeft Last"},
    {"first exit", sketch_roundabout(street), {{8, -500}, {400, 0}},
     "Straight Main, Roundabout East", "first|1st"},
    {"third exit", sketch_roundabout(major_road), {{8, -500}, {-400, -40}},
     "Straight Main, Roundabout West", "third|3rd"},
    {"a major road through a roundabout", sketch_roundabout(major_road), {{8, -500}, {0, 400}},
     "Straight Main+", "roundabout"},
    {"back by a roundabout", sketch_roundabout(street), {{8, -500}, {-8, -500}},
     "Straight Main, UTurn Main", "roundabout"},
    {"back by a link", sketch_divided_road(street, 20), {{0, -400}, {-20, -400}},
     "Straight Avenue, UTurn Avenue"},
    {"across a divided road, and a little back",
     {{"Avenue", {{0, -500}, {0, 0}, {0, 500}}, street, true},
      {"Avenue", {{-12, 500}, {-12, 0}, {-12, -7}, {-12, -500}}, street, true},
      {"Mill", {{0, 0}, {-12, 0}}}, {"Hill", {{-12, -7}, {-90, -7}, {-500, -7}}}, {"Park", {{-90, -7}, {-90, 99}}}},
     {{0, -400}, {-400, -7}}, "Straight Avenue, TurnLeft Hill"},
    {"out of a divided road",
     {{"Avenue", {{0, -500}, {0, 0}, {0, 500}}, street, true},
      {"Avenue", {{-12, 500}, {-12, 0}, {-12, -500}}, street, true},
      {"Mill", {{300, 0}, {0, 0}, {-12, 0}}}, {"Hill", {{-12, 0}, {-500, 0}}}},
     {{0, -400}, {-400, 0}}, "Straight Avenue, TurnLeft Hill"},
    {"a name that changes right before a turn",
     {{"First", {{0, -500}, {0, 0}}}, {"Second", {{0, 0}, {0, 15}, {0, 500}}}, {"Last", {{0, 15}, {-500, 15}}}},
     {{0, -400}, {-400, 15}}, "Straight First, TurnLeft Last"},
    {"back by a ramp", sketch_divided_road(ramp, 20), {{0, -400}, {-20, -400}},
     "Straight Avenue, TurnLeft Avenue", "ramp.*U-turn"},
    {"back by too long a link", sketch_divided_road(street, 200), {{0, -400}, {-200, -400}},
     "Straight Avenue, TurnLeft, TurnLeft Avenue"},
    {"half round a block, and on",
     {{"Ring", {{100, 0}, {0, 0}}, street, true}, {"Ring", {{0, 0}, {0, -15}}, street, true},
      {"Ring", {{0, -15}, {60, -15}, {60, -3}}, street, true}, {"Ring", {{60, -3}, {300, -3}}},
      {"Mill", {{-99, 0}, {0, 0}}}, {"Hill", {{0, -15}, {0, -99}}}, {"Park", {{60, -3}, {30, -3}}}},
     {{90, 0}, {280, -3}}, "Straight Ring, UTurn Ring, TurnRight Ring"},
    {"round a block, on one road",
     {{"Ring", {{0, -500}, {0, 0}}, street, true}, {"Ring", {{0, 0}, {-40, 0}, {-40, -300}}, street, true},
      {"Mill", {{0, 0}, {0, 99}}}, {"Hill", {{-40, 0}, {-40, 99}}}},
     {{0, -400}, {-40, -200}}, "Straight Ring, TurnLeftLeft Ring"},
    {"on along a road that winds", c_winding, {{5, 0}, {12, -80}}, "Straight Ring, TurnRightRight Ring"},
    {"on along a road that winds, to a stop close by", c_winding, {{5, 0}, {58, 8}},
     "Straight Ring, TurnRightRight Ring"},
    {"on along a road that leads round a wide block",
     {{"Ring", {{0, -300}, {0, 0}}}, {"Ring", {{0, 0}, {150, 0}, {150, -100}}, street, true},
      {"Ring", {{150, -100}, {150, -300}}, street, true}, {"Mill", {{0, 0}, {0, 99}}}, {"Hill", {{150, -100}, {250, -100}}}},
     {{0, -200}, {150, -250}}, "Straight Ring, TurnRight Ring"},
    {"a signed exit", c_motorway, {{0, -800}, {200, 800}},
     "Straight A1, RampRight Quay, TurnLeft Quay", "12.*Harbour.*Airport"},
    {"a ramp into a roundabout and out of it",
     {{"A1", {{0, -900}, {0, 0}, {0, 900}}, highway, true},
      {"", {{0, 0}, {20, 100}, {200, 180}}, ramp, true},
      {"", {{200, 180}, {220, 200}, {200, 220}, {180, 200}, {200, 180}}, roundabout, true},
      {"Farm", {{220, 200}, {500, 200}}}, {"", {{200, 220}, {200, 400}}, ramp, true},
      {"A2", {{100, 100}, {200, 400}, {200, 900}}, highway, true}},
     {{0, -800}, {200, 800}}, "Straight A1, RampRight A2, Roundabout A2", "second exit"},
    {"two arcs at once",
     {{"Hall", {{0, 0}, {0, 50}}, walkway}, {"", {{0, 50}, {0, 52}, {2, 54}, {4, 54}}, turning_arc},
      {"", {{4, 54}, {6, 54}, {8, 56}, {8, 58}}, turning_arc}, {"Aisle", {{8, 58}, {8, 99}}, walkway}},
     {{0, 5}, {8, 90}}, "Straight Hall, TurnRightLeft Aisle", "right.*left", "campus"},
    {"past an exit", c_motorway, {{0, -800}, {0, 800}}, "Straight A1"},
    {"left at a fork", c_fork, {{0, -400}, {-120, 400}}, "Straight Stem, ForkLeft Left"},
    {"the middle of a fork", c_fork, {{0, -400}, {0, 400}}, "Straight Stem, ForkCenter Middle"},
    {"right at a fork", c_fork, {{0, -400}, {120, 400}}, "Straight Stem, ForkRight Right"},
    {"a ferry", in_a_row({{"Pier", {}}, {"Sound", {}, ferry}, {"Beach", {}}}), {{0, 9}, {0, 1490}},
     "Straight Pier, Ferry Sound, Straight Beach"},
    {"a border",
     in_a_row({{.name = "Main", .points{}, .area = "Here"}, {.name = "Main", .points{}, .area = "There"}}),
     {{0, 9}, {0, 990}}, "Straight Main+", "There"},
    {"a border, when navigating",
     in_a_row({{.name = "Main", .points{}, .area = "Here"}, {.name = "Main", .points{}, .area = "There"}}),
     {{0, 9}, {0, 990}}, "Straight Main, Straight Main", "There", "navigation"},
    {"an exit at a border, when navigating",
     {{"A1", {{0, -900}, {0, 0}, {0, 900}}, highway, true},
      {.name = "", .points = {{0, 0}, {200, 200}}, .road_class = ramp, .area = "Town"},
      {.name = "Quay", .points = {{200, 200}, {200, 900}}, .area = "Town"}},
     {{0, -800}, {200, 800}}, "Straight A1, BearRight, RampRight Quay, BearLeft Quay", "Town.*ramp",
     "navigation"},
    {"one stretch to avoid",
     in_a_row({{"Main", {}}, {"Main", {}, street, false, true}, {"Main", {}, street, false, true}}),
     {{0, 9}, {0, 1490}}, "Straight Main+", "Gravel"},
    {"another time zone", in_a_row({{"Main", {}}, {.name = "Main", .points{}, .time_zone = 2}}),
     {{0, 9}, {0, 990}}, "Straight Main+", "1 h"},
    {"in, round a corner and upstairs", c_campus, {{0, 5}, {60, 84}},
     "Straight Lawn, Straight Hall+, TurnRight Aisle, Stairs, Straight Gallery",
     "Porch.*Library.* up", "campus"},
    {"downstairs and out", c_campus, {{60, 84}, {0, 5}},
     "Straight Gallery, Stairs, Straight Aisle, TurnLeft Hall, Straight Lawn+", "down.*Porch",
     "campus"},
    {"upstairs from the start",
     {{"", {{0, 0}, {5, 0}, {5, 5}}, turning_arc},
      {.name = "", .points = {{5, 5}, {5, 15}}, .road_class = stairs, .rise = 4},
      {"Hall", {{5, 15}, {50, 15}}, walkway}}, {{0, 0}, {40, 15}}, "Stairs, TurnRight Hall", "stairs up",
     "campus"},
};
// clang-format on

TEST(Directions, SpeakAtEachKindOfJunction) {
    // Each row gets a network and a task of its own, so that none can affect the next. In the row
    // "left", the route drives 400 metres north and turns at {0, 0}, which gives "Straight Main,
    // TurnLeft Oak". The texts must then say "left", B and "right" in this order, because the stop
    // at {-400, 5} lies north of a road that is driven to the west.
    for (const Junction_case& junction : c_junction_cases) {
        Sketched_trip trip(junction.sketch, junction.stops);
        trip.settings.start_time = c_morning;
        const Route_result route = trip.solve(junction.style);
        const std::string texts = list_instructions(route);
        SCOPED_TRACE(junction.name + (":\n" + texts));
        EXPECT_EQ(outline(route), junction.maneuvers);
        EXPECT_THAT(texts, ContainsRegex(junction.wording));
        expect_whole_route(route);
    }
}

TEST(Directions, TurnRoundWhereAStopMustBeOnTheOtherSide) {
    // The second stop lies west of Main, on the left of a vehicle that drives north. To have it on
    // the right, the route must pass it, turn, and come back south. Maneuver 2 is that turn and
    // maneuver 3 the arrival.
    Sketched_trip trip(c_crossroads, {{5, -400}, {-5, -300}});
    for (Stop& stop : trip.settings.stops)
        stop.curb_approach = Curb_approach::right_side;
    const Route_result route = trip.solve();
    EXPECT_EQ(outline(route), "Straight Main, UTurn Main");
    EXPECT_EQ(route.maneuvers[2].turn_angle, 180);
    EXPECT_THAT(route.maneuvers[3].strings[0].first, HasSubstr("right"));
}

TEST(Directions, TurnIntoADividedRoadAtItsNearCarriageway) {
    // The carriageway at x = 0 leads south, and the one that leads north lies 12 metres further
    // on. Coming from x = -400, the maneuver on Mill must be 400 metres long and not 412: the turn
    // begins at the first carriageway, and the crossing belongs to it. The road without a name at
    // x = 6 puts one more junction into that crossing.
    Sketched_trip trip({{"Mill", {{-500, 0}, {0, 0}}},
                        {"Hill", {{0, 0}, {6, 0}, {12, 0}, {500, 0}}},
                        {"", {{6, 0}, {6, 99}}},
                        {"Avenue", {{0, 500}, {0, 0}, {0, -500}}, street, true},
                        {"Avenue", {{12, -500}, {12, 0}, {12, 500}}, street, true}},
                       {{-400, 0}, {12, 400}});
    const Route_result route = trip.solve();
    ASSERT_EQ(outline(route), "Straight Mill, TurnLeft Avenue");
    EXPECT_NEAR(route.maneuvers[1].length, 400, 0.01);
}

// Where the short piece is cut out of its line, rounding doubles a vertex.
TEST(Directions, PassOverAPieceThatIsShorterThanAnyCar) {
    // Mill and Hill meet at {0.3, 0.15}, about 0.34 metres from the end of Dale. The route has to
    // drive that bit of Mill, against the direction in which it is drawn, but the outline must not
    // name it.
    const Sketch roads{
        {"Dale", {{0, -500}, {0, 0}}},
        {"Mill", {{0.3, 0.15}, {0, 0}, {-170, -29}, {-320, -220}, {-630, -93}, {-840, -113}}},
        {"Hill", {{0.3, 0.15}, {400, 200}}}};
    Sketched_trip trip(describe_sketch(roads, true), {{0, -400}, {300, 150}});
    EXPECT_EQ(outline(trip.solve()), "Straight Dale, TurnRight Hill");
}

// The stop lies to the left of the road, beyond its end.
TEST(Directions, TurnRoundAtTheVeryEndOfARoad) {
    // Main ends at y = 500, so the stop at y = 520 is reached from its end. As no side is asked
    // for, the route arrives there and leaves to the south again, without a UTurn.
    Sketched_trip trip(c_crossroads, {{0, 100}, {-5, 520}, {0, 200}});
    EXPECT_EQ(outline(trip.solve()), "Straight Main, Stop, Depart, Straight Main");

    // Going north, the stop is on the left, so it can be on the right only after a turn at the end
    // of the road. That turn must be told before the arrival: it is maneuver 2, the arrival is 3,
    // and 5 is the way back south.
    trip.settings.stops[1].curb_approach = Curb_approach::right_side;
    for (const char* style : {"navigation", "desktop"}) {
        const Route_result route = trip.solve(style);
        ASSERT_EQ(outline(route), "Straight Main, UTurn Main, Stop, Depart, Straight Main");
        EXPECT_THAT(route.maneuvers[3].strings[0].first, HasSubstr("right"));
        EXPECT_THAT(route.maneuvers[5].strings[0].first, HasSubstr("Continue south"));
        expect_whole_route(route);
    }
}

TEST(Directions, NameTheTrueSideWhereAOneWayRoadAllowsNoOther) {
    // Stem leads north only, and the stop lies west of it, so the right side that it asks for
    // cannot be had. The solve must still succeed, and the arrival must name the side on which the
    // stop really is.
    Sketched_trip trip(c_fork, {{0, -400}, {-5, -100}});
    trip.settings.stops[1].curb_approach = Curb_approach::right_side;
    EXPECT_THAT(trip.solve().maneuvers.back().strings[0].first, HasSubstr("left"));
}

TEST(Directions, CopeWithStopsOnJunctionsAndLegsThatGoNowhere) {
    // Five stops give four legs. The first has no length, as stops 0 and 1 are at one place; the
    // second leads to the crossing, the third stays there, and the fourth goes back south. Legs
    // without length must give a Stop and a Depart, but no road between them.
    auto description = describe_sketch(c_crossroads);
    description.junctions_are_locatable = true;
    Sketched_trip trip(description, {{0, -400}, {0, -400}, {0, 0}, {0, 0}, {0, -300}});
    trip.settings.start_time = c_morning;
    // Stops 2 and 3 are put on the junction of the crossing itself. That needs junctions that can
    // be located, so the description is changed before the network is written from it.
    for (const int stop : {2, 3})
        trip.settings.stops[stop].override_network_location("Roads_Junctions", 2, 0, false);
    for (const char* style : {"campus", "navigation", "desktop"}) {
        const Route_result route = trip.solve(style);
        EXPECT_EQ(outline(route), "Stop, Depart, Straight Main, Stop, Depart, Stop, Depart, "
                                  "Straight Main");
        EXPECT_THAT(route.maneuvers.end()[-2].strings[0].first, HasSubstr("back"));
        expect_whole_route(route);
    }
}

TEST(Directions, TellRoadsApartByTheirFullNamesAlone) {
    auto description = describe_sketch(c_crossroads);
    description.directions.source_directions[0].street_name_fields = {
        {.full_name_field_name = "Name"}};
    EXPECT_EQ(outline(Sketched_trip(description, {{0, -400}, {400, 0}}).solve()),
              "Straight Main, TurnRight Oak");
}

// The first leg has fewer records than lie before the second one's roundabout.
TEST(Directions, JudgeEachLegByItsOwnRecords) {
    // The last road of the sketch is West. Under the name Main it carries the road on by the third
    // exit, and as the route leaves the ring to the side, a Roundabout maneuver is still due. On
    // the way straight across, the table expects no more than an event.
    Sketch sketch = sketch_roundabout(major_road);
    sketch.back().name = "Main";
    Sketched_trip trip(sketch, {{8, -550}, {8, -500}, {-400, 0}});
    EXPECT_EQ(outline(trip.solve()), "Straight Main, Stop, Depart, Straight Main, Roundabout Main");
}

TEST(Directions, MeasureTrueAnglesInDegreesAndProjectAllShapes) {
    // On the ground the roads lead to 45 and to 315 degrees, so the turn to the left is 270,
    // counted clockwise. A degree of longitude is only some 71,700 metres long here, against about
    // 111,000 for one of latitude. An angle taken from raw degrees would therefore give about 57
    // instead of 45.
    Sketched_trip trip(describe_sketch({{"Up", {{-300, -300}, {0, 0}}},
                                        {"Over", {{0, 0}, {-300, 300}}, street, false, true}},
                                       true),
                       {{-200, -200}, {-200, 200}});
    trip.settings.output_spatial_reference = Geometry::Spatial_reference::create(3857);
    const Route_result route = trip.solve();
    ASSERT_EQ(outline(route), "Straight Up, TurnLeft Over+");
    EXPECT_NEAR(route.maneuvers[1].azimuth, 45, 0.2);
    EXPECT_NEAR(route.maneuvers[2].turn_angle, 270, 0.3);
    expect_whole_route(route);

    // 15° E, 50° N by the spherical formulas.
    const auto& corner = dynamic_cast<Geometry::Point&>(*route.maneuvers[2].events[0].shape);
    EXPECT_LT((corner.get_xy() - Point_2D{1669792.36, 6446275.84}).length(), 0.1);
}

// The antimeridian runs through the crossroads, or cuts an edge 30 metres to either side.
TEST(Directions, AreTheSameOnBothSidesOfTheAntimeridian) {
    // The first six rows are the ones on c_crossroads. A row put in among them changes what is
    // tested here.
    for (const Junction_case& junction : std::span(c_junction_cases).first(6)) {
        for (const double meters : {-30, 0, 30}) {
            SCOPED_TRACE(junction.name + std::to_string(meters));
            // The sketch lies at 15 degrees east, and 165 more bring its origin to 180. The
            // remainder folds back what goes beyond: 180.001 becomes -179.999. Thirty metres are
            // about 0.0004 degrees. Junctions and stops must be moved alike, or the stops would no
            // longer lie by their roads.
            const auto move = [&](Point_2D& place) {
                place.x = std::remainder(place.x + 165 + meters / 71'696, 360);
            };
            auto description = describe_sketch(junction.sketch, true);
            for (auto& place : description.junctions)
                move(place.place);
            Sketched_trip trip(description, junction.stops);
            for (Stop& stop : trip.settings.stops) {
                Point_2D place = stop.point->get_xy();
                move(place);
                stop.point = std::make_shared<Geometry::Point>(place);
            }
            const Route_result route = trip.solve(junction.style);
            EXPECT_EQ(outline(route), junction.maneuvers);
            EXPECT_THAT(list_instructions(route), ContainsRegex(junction.wording));

            const Geometry::Polyline& line = *route.route_line;
            EXPECT_LE(line.get_envelope_2D().xmax, 180);
            // A path drawn across the antimeridian in one piece would have one end near 180 and
            // the other near -180. The line must be split there, so that the ends of each path are
            // at most one degree apart.
            for (std::int64_t path = 0; path < line.get_path_count(); ++path) {
                const std::span<const Point_2D> points = line.get_path_points(path);
                EXPECT_NEAR(points.front().x, points.back().x, 1);
            }
        }
    }
}

TEST(Directions, HaveTheShapesThatTheRouteHas) {
    // Maneuver 2 is "Roundabout East". It begins where the ring is entered, at {8, -20}, and ends
    // at the last stop. As a straight line it keeps these two points and none of the ring's.
    Sketched_trip trip(sketch_roundabout(street), {{8, -500}, {400, 0}});
    trip.settings.output_lines = Route_shape_type::straight_line;
    const Route_result straight = trip.solve();
    const auto& line = dynamic_cast<Geometry::Polyline&>(*straight.maneuvers[2].shape);
    ASSERT_EQ(line.get_point_count(), 2);
    EXPECT_LT((line.get_xy(0) - place_in_sketch({8, -20}).get_xy()).length(), 0.01);
    EXPECT_LT((line.get_xy(1) - place_in_sketch({400, 0}).get_xy()).length(), 0.01);

    trip.settings.output_lines = Route_shape_type::none;
    const Route_result bare = trip.solve();
    EXPECT_FALSE(bare.maneuvers[2].shape);
    EXPECT_EQ(list_instructions(bare), list_instructions(straight));
}

TEST(Directions, FollowTheClockThroughWaitsAndStays) {
    using std::chrono::seconds;
    // Roads are driven at 10 metres a second, so the first stop is reached after 30 seconds. Its
    // window opens at 930: the route waits 900 seconds and stays 300 more, until 1230. The
    // crossing is 100 metres on, at 1240, and the end another 400, at 1280. The stop's time tells
    // wait and service together, 20 minutes, and its service time the 5 minutes alone.
    Sketched_trip trip(c_crossroads, {{0, -400}, {0, -100}, {400, 0}});
    trip.settings.start_time = c_morning;
    trip.settings.stops[1].time_window_start = c_morning + seconds(930);
    trip.settings.stops[1].set_added_cost("Minutes", 5);
    const Route_result route = trip.solve();
    EXPECT_THAT(list_times(route), testing::ElementsAre(0, 0, 30, 1230, 1230, 1240, 1280));
    EXPECT_THAT(find_string(route.maneuvers[2].strings, String_type::time), HasSubstr("20 min"));
    EXPECT_THAT(find_string(route.maneuvers[2].strings, String_type::service_time),
                HasSubstr("5 min"));
    EXPECT_THAT(find_string(route.maneuvers[5].strings, String_type::cumulative_length),
                HasSubstr("400"));
    EXPECT_THAT(find_string(route.maneuvers[5].strings, String_type::estimated_arrival_time),
                HasSubstr("8:2"));
    expect_whole_route(route);

    // The second leg begins in the hour that the clocks tell twice.
    trip.settings.start_time = Date_time::from_string("2024-10-27T01:58:00");
    // Without the window there is no wait: 30 seconds of driving, 5 minutes of service and 50 more
    // seconds lead from 1:58:00 to 2:04:20. That is in the first of the two equal hours, which is
    // two hours ahead of UTC, hence 0:04:20.
    trip.settings.stops[1].time_window_start.reset();
    const auto last = trip.solve().maneuvers.back();
    EXPECT_EQ(last.estimated_arrival, Date_time::from_string("2024-10-27T02:04:20"));
    EXPECT_EQ(last.utc_arrival, Date_time::from_string("2024-10-27T00:04:20"));

    // A solve by distance gives its stops no times to count from.
    trip.settings.set_impedance_attribute("Meters");
    // The maneuvers are a member of a temporary result, and binding them to the loop's range keeps
    // the whole result alive until the loop ends.
    for (const auto& maneuver : trip.solve().maneuvers) {
        EXPECT_EQ(maneuver.estimated_arrival, Date_time());
        EXPECT_EQ(find_string(maneuver.strings, String_type::estimated_arrival_time), "");
    }
}

TEST(Directions, CountWhatTurnsAndJunctionsCost) {
    Sketch sketch = c_crossroads;
    sketch.push_back({"Elm", {{500, 0}, {500, 500}}});
    Sample_data::Network::Description roads = describe_sketch(sketch);
    roads.turns = {{{{0}, {3}}}}; // from Main into Oak, to the right
    for (Sample_data::Network::Attribute& attribute : roads.attributes) {
        if (attribute.definition.name == "Minutes") {
            attribute.turns = {2};
            attribute.junctions.assign(roads.junctions.size(), 0.5);
        }
    }
    Sketched_trip trip(std::move(roads), {{0, -300}, {500, 200}});
    trip.settings.start_time = c_morning;
    const Route_result route = trip.solve();
    // In order, the terms are 300 metres of Main, the junction at the crossing, the turn, 500
    // metres of Oak, the junction at {500, 0} and 200 metres of Elm. A junction counts to the
    // maneuver that leads up to it, and a turn to the one that it begins. So Oak starts at 30 + 30
    // = 60, and Elm at 60 + 120 + 50 + 30 = 260.
    EXPECT_DOUBLE_EQ(route.get_total_cost("Minutes") * 60, 30 + 30 + 120 + 50 + 30 + 20);
    expect_whole_route(route);
    EXPECT_THAT(list_times(route), testing::ElementsAre(0, 0, 60, 260, 280));

    // The line of the second road begins when the turn is over.
    const auto& line = dynamic_cast<Geometry::Polyline&>(*route.maneuvers[2].shape);
    // M holds minutes since the start: 60 seconds before the turn and 120 for the turn make 3.
    EXPECT_EQ(line.get_attribute_as_dbl(Geometry::Semantics::M, 0, 0), 3);
}

TEST(Directions, NameTheLandmarksOfTheirOwnLevelOnce) {
    using Geodatabase::Value_type;
    auto description = describe_sketch(c_campus, true);
    auto& source = description.directions.source_directions[0];
    source.landmark_event_sources = {{"Sights", "Group", "Floor", 3, true}};
    source.landmark_maneuver_sources = {{"Sights", "Group", "", -1, true}};
    Sketched_trip trip(description, {{0, 5}, {60, 84}});
    trip.settings.output_spatial_reference = Geometry::Spatial_reference::create(3857);

    Geodatabase::Table_definition table;
    table.set_name("Sights");
    table.add_field({"OBJECTID", Value_type::object_id});
    table.add_field({"Group", Value_type::string, 64});
    table.add_field({"Floor", Value_type::int32});
    table.add_field(
        {"Shape", Geometry::Geometry::GEOMETRY_POINT, Geometry::Spatial_reference::Code(4326)});
    const auto sights = trip.roads.database->create(table);
    // Each row tries one rule. Elm and Oak stand 2.9 metres beside the way, within the 3 that the
    // event source allows, and Pond stands 3.1 away. Oak is passed before Elm, though it is
    // inserted after it. Bust is close to the turn at the end of Hall and may be named only once.
    // Globe and Safe both lie beside the Gallery, but Safe is on level 0, and the Gallery on level
    // 1.
    const std::tuple<const char*, Point_2D, std::int32_t> rows[] = {
        {"Elm", {2.9, 30}, 0},   {"Oak", {-2.9, 20}, 0}, {"Pond", {3.1, 10}, 0},
        {"Bust", {-1, 78.5}, 0}, {"Globe", {50, 85}, 1}, {"Safe", {55, 85}, 0}};
    for (const auto& [label, place, level] : rows) {
        sights->insert(
            {{"Group", label},
             {"Floor", level},
             {"Shape", std::make_shared<Geometry::Point>(place_in_sketch(place, true))}});
    }

    std::vector<std::string> events;
    const Route_result route = trip.solve("campus");
    for (const auto& maneuver : route.maneuvers) {
        for (const auto& event : maneuver.events)
            events.push_back(event.strings.at(0).first);
    }
    EXPECT_THAT(events, testing::ElementsAre(ContainsRegex("Oak.*left"),
                                             ContainsRegex("Elm.*right"), HasSubstr("Library"),
                                             HasSubstr("Bust"), ContainsRegex("Globe.*left")));
    EXPECT_TRUE(route.maneuvers.back().events.empty());
}

TEST(Directions, PassOverSignsWithImpossibleSequences) {
    // The numbers are changed after the network is written and before the solve reads them. With a
    // negative, a huge or a missing one, the solve must still succeed and leave the sign out.
    for (const char* sequence : {"-1", "2000000000", "NULL"}) {
        Sketched_trip trip(c_motorway, {{0, -800}, {200, 800}});
        trip.roads.database->execute_sql_(
            std::string("UPDATE Roads_SignpostStreets SET Sequence = ") + sequence +
            " WHERE Sequence = 2");
        EXPECT_THAT(list_instructions(trip.solve()), Not(HasSubstr("Harbour")));
    }
}

TEST(Directions, FindASignThatGivesOnlyItsFirstAndLastEdge) {
    // Unlike the numbers in the test before, 0 is accepted here in place of the 2, and the sign
    // must be read out.
    Sketched_trip trip(c_motorway, {{0, -800}, {200, 800}});
    trip.roads.database->execute_sql_(
        "UPDATE Roads_SignpostStreets SET Sequence = 0 WHERE Sequence = 2");
    EXPECT_THAT(list_instructions(trip.solve()), HasSubstr("Harbour"));
}

TEST(Directions, FailClearlyWithoutALanguageAndRecover) {
    Sketched_trip trip(c_crossroads, {{0, -400}, {400, 0}});
    // The task is called directly, because trip.solve() would give it a language first. An empty
    // optional means that the solve went through.
    const auto failure = [&]() -> std::optional<Exception_value> {
        try {
            trip.task.solve(trip.settings, Route_cancel());
        } catch (const Dromik_exception& error) {
            return error.get_kind();
        }
        return std::nullopt;
    };
    EXPECT_EQ(failure(), Exception_value::invalid_route_settings);
    // This JSON breaks off, yet setting it throws nothing: the error comes with the solve, and
    // again with the next one. After trip.solve() has set a language, all is well. An empty text
    // is refused at once and leaves that language in place, so the last solve succeeds.
    trip.task.set_directions_json_content("{\"directions\": [");
    EXPECT_EQ(failure(), Exception_value::directions_error);
    EXPECT_EQ(failure(), Exception_value::directions_error);
    EXPECT_EQ(outline(trip.solve()), "Straight Main, TurnRight Oak");
    EXPECT_THROW(trip.task.set_directions_json_content(""), Dromik_exception);
    EXPECT_EQ(failure(), std::nullopt);
}

TEST(Directions, KeepOneLanguageThroughASolveWhileOthersChangeIt) {
    Sketched_trip trip(c_crossroads, {{0, -400}, {0, 200}, {400, 0}, {-400, 0}, {0, -100}});
    const auto run = [&](const char* language) {
        // Each run works on its own copy of the settings, so that the threads share the task
        // alone.
        Route_settings settings = trip.settings;
        return list_instructions(solve_with_directions(trip.task, settings, "desktop", language));
    };
    const std::string english = run("en");
    const std::string german = run("de");
    ASSERT_NE(english, german);
    // Another thread may change the language between the moment when a run sets it and its solve,
    // so either text is right for each of them. A mix of the two is not.
    std::vector<std::future<std::string>> solves;
    for (int i = 0; i < 12; ++i)
        solves.push_back(std::async(std::launch::async, run, i % 2 ? "en" : "de"));
    for (auto& solve : solves)
        EXPECT_THAT(solve.get(), testing::AnyOf(english, german));
}

TEST(Directions, OweNothingToTheSolvesBefore) {
    Sketch sketch = c_motorway;
    // The third stop lies on Track, so the route has to use it, and its texts show whether
    // stretches to avoid are looked at.
    sketch.push_back({.name = "Track", .points = {{200, 900}, {0, 900}}, .is_avoided = true});
    const Written_network roads(describe_sketch(sketch));
    Route_task task(roads.network);
    const auto run = [&](Route_task& solver, bool avoids, bool tells_time, double end) {
        Route_settings settings = make_directions_settings(
            solver,
            {place_in_sketch({0, -800}), place_in_sketch({200, end}), place_in_sketch({100, 900})});
        if (!avoids)
            settings.restriction_attributes = {"Oneway"};
        if (!tells_time)
            settings.directions_time_attribute.clear();
        const Route_result route = solve_with_directions(solver, settings);
        std::string text = list_instructions(route);
        for (const auto& maneuver : route.maneuvers)
            text += find_string(maneuver.strings, String_type::summary) + '\n';
        return text;
    };
    std::set<std::string> texts;
    for (const double end : {800, 300}) {
        // The fourth pair repeats the first, after solves with one switch or the other turned off.
        // Whatever those left behind in the shared task would make its text differ from that of a
        // fresh one.
        for (const auto& [avoids, tells_time] :
             {std::pair(true, true), {false, true}, {true, false}, {true, true}}) {
            Route_task fresh(roads.network);
            const std::string text = run(task, avoids, tells_time, end);
            EXPECT_EQ(text, run(fresh, avoids, tells_time, end));
            texts.insert(text);
        }
    }
    // Two ends times three different pairs make six texts, as the fourth pair repeats the first.
    // If a switch had no effect, there would be fewer, and the comparisons above would prove less.
    EXPECT_EQ(texts.size(), 6u);
}

TEST(Directions, CoverAnyRouteThroughTheTown) {
    namespace Osm = Sample_data::Osm;
    const Written_network town(
        Sample_data::Network::describe_roads(Osm::read_extract(Osm::town_extract_path()),
                                             Sample_data::Network::c_town_time_zone)
            .description);
    Route_task task(town.network);
    // The seed is fixed, so that a failing trip comes up again in the next run.
    std::mt19937 random(5);
    int solved = 0;
    for (const char* style : {"desktop", "navigation", "campus"}) {
        for (int i = 0; i < 30; ++i) {
            // Every other stop lies on a junction, but for the rounding of a projection.
            std::vector<Geometry::Point> stops;
            for (const auto& all = town.description.junctions; stops.size() < 3;)
                stops.emplace_back(all[random() % all.size()].place +
                                   Point_2D{random() % 2 ? 2e-4 : 3e-14, 0});
            Route_settings settings = make_directions_settings(task, stops);
            settings.start_time = c_morning;
            try {
                const Route_result route = solve_with_directions(task, settings, style);
                SCOPED_TRACE(list_instructions(route));
                expect_whole_route(route);
                // A maneuver has either no length at all or at least a centimetre, so no sliver of
                // a road is told as one.
                for (const auto& maneuver : route.maneuvers)
                    EXPECT_FALSE(maneuver.length > 0 && maneuver.length < 0.01);
                ++solved;
            } catch (const Dromik_exception& error) {
                // Some random stops have no way between them. That is the only error allowed here.
                EXPECT_EQ(error.get_kind(), Exception_value::no_solution) << error.what();
            }
        }
    }
    // Three styles with 30 trips each make 90. More than 75 must be solved, since a trip that
    // fails skips the checks on its route.
    EXPECT_GT(solved, 75);
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
