// Whole solves on the town's roads, from coordinates to a shape.

#include "core/common/pplx_extensions.h"
#include "core/dromik/task/route_task.h"
#include "core/dromik/text/built_in_documents.h"
#include "sample_data/network/osm_network.h"
#include "sample_data/network/tests/written_network.h"

#include <benchmark/benchmark.h>
#include <routino.h>

#include <random>

namespace {

using namespace Sample_data;
using namespace Vorl_runtimecore;
using Geometry::Point_2D;

// The extract is read and the network written on the first call, which each benchmark makes before
// its timed loop.
const Network::Written_network& get_town() {
    static const Network::Written_network town(
        Network::describe_roads(Osm::read_extract(Osm::town_extract_path()),
                                Network::c_town_time_zone)
            .description);
    return town;
}

// From one edge of the town to the opposite one.
constexpr Point_2D c_trips[][2] = {{{13.2150, 53.5620}, {13.3080, 53.5540}},
                                   {{13.2650, 53.5200}, {13.2760, 53.5790}},
                                   {{13.3050, 53.5760}, {13.2290, 53.5530}},
                                   {{13.2560, 53.5750}, {13.2990, 53.5340}}};

// One iteration solves all four trips. Only the stops are replaced between solves, so whatever
// else the caller has set holds for each of them.
void solve_trips(benchmark::State& state, Dromik::Route_task& task,
                 Dromik::Route_settings& settings) {
    for (auto _ : state) {
        for (const auto& [from, to] : c_trips) {
            settings.stops = {{"", Geometry::Point(from)}, {"", Geometry::Point(to)}};
            benchmark::DoNotOptimize(task.solve(settings, Dromik::Route_cancel()));
        }
    }
}

// Both variants start from the task's default settings and differ in this one flag.
void route_ours(benchmark::State& state, bool use_hierarchy) {
    Dromik::Route_task task(get_town().network);
    Dromik::Route_settings settings = task.get_default_settings();
    settings.use_hierarchy = use_hierarchy;
    solve_trips(state, task, settings);
}
BENCHMARK_CAPTURE(route_ours, , true)->Name("town_routes/ours")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(route_ours, , false)
    ->Name("town_routes/ours_without_hierarchy")
    ->Unit(benchmark::kMillisecond);

// Directions should add at most half to a solve.
void route_with_directions(benchmark::State& state, bool with_directions) {
    Dromik::Route_task task(get_town().network);
    // The texts are loaded in both variants and ahead of the timing, so the two differ only in
    // whether directions are returned. value() throws if there is no such document.
    task.set_directions_json_content(Dromik::directions_document("desktop", "en").value());
    Dromik::Route_settings settings = task.get_default_settings();
    settings.accumulate_attributes = {"Meters"};
    settings.return_directions = with_directions;
    solve_trips(state, task, settings);
}
BENCHMARK_CAPTURE(route_with_directions, , true)
    ->Name("town_directions/ours")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(route_with_directions, , false)
    ->Name("town_directions/without")
    ->Unit(benchmark::kMillisecond);

void route_routino(benchmark::State& state) {
    // Declared before the database, the folder is destroyed after it, so the files are still there
    // when the database is unloaded.
    const Testing::Temporary_folder folder;
    // Routino needs its own database, which planetsplitter builds from the same extract, outside
    // the timed loop. The quotes keep paths with spaces whole.
    const std::string command = "planetsplitter --loggable --tagging=/usr/share/routino/"
                                "tagging-drive.xml --dir='" +
                                folder.path().string() + "' '" + Osm::town_extract_path() +
                                "' >/dev/null";
    // The steps stop at the first failure; each of these calls returns 0 on success.
    if (std::system(command.c_str()) != 0 ||
        Routino_ParseXMLProfiles("/usr/share/routino/profiles.xml") != 0 ||
        Routino_ParseXMLTranslations("/usr/share/routino/translations.xml") != 0)
        return state.SkipWithError("Routino could not read the town.");
    // The deleter unloads the database on the early returns as well.
    const std::unique_ptr<Routino_Database, void (*)(Routino_Database*)> database(
        Routino_LoadDatabase(folder.path().c_str(), nullptr), Routino_UnloadDatabase);
    Routino_Profile* car = Routino_GetProfile("motorcar");
    // The profile has to be checked against this database before waypoints are sought with it.
    Routino_ValidateProfile(database.get(), car);
    for (auto _ : state) {
        for (const auto& [from, to] : c_trips) {
            // Routino takes the latitude first, hence y before x.
            Routino_Waypoint* ends[] = {Routino_FindWaypoint(database.get(), car, from.y, from.x),
                                        Routino_FindWaypoint(database.get(), car, to.y, to.x)};
            // Besides the search, the flags ask for a list of the route's points, so a result is
            // built here too.
            Routino_Output* route = Routino_CalculateRoute(
                database.get(), car, Routino_GetTranslation("en"), ends, 2,
                ROUTINO_ROUTE_QUICKEST | ROUTINO_ROUTE_LIST_TEXT_ALL, nullptr);
            // The waypoints belong to the caller. They are freed before the route is tested, so
            // that the early return does not leak them.
            std::ranges::for_each(ends, std::free);
            if (!route)
                return state.SkipWithError("Routino found no route.");
            Routino_DeleteRoute(route);
        }
    }
}
BENCHMARK(route_routino)->Name("town_routes/routino")->Unit(benchmark::kMillisecond);

// Fifty stops on the greater roads, of which every other one may have a window of two hours.
void sequence_stops(benchmark::State& state, bool with_windows) {
    Common::pplx_extensions::initialize();
    const Network::Description& roads = get_town().description;
    Dromik::Route_task task(get_town().network);
    Dromik::Route_settings settings = task.get_default_settings();
    settings.find_best_sequence = true;
    const auto morning = Common::Date_time::from_string("2024-07-01T08:00:00");
    // The header counts nothing up, because a draw may be turned down below; the loop ends when
    // fifty stops have been accepted. The fixed seed repeats the same stops on each run.
    for (std::mt19937 random(1); settings.stops.size() < 50;) {
        const Network::Edge& edge = roads.edges[random() % roads.edges.size()];
        const Point_2D place = roads.junctions[edge.from].place;
        // Keeps edges of levels 1 and 2 that start within 0.06 degrees of the middle of the town,
        // measured in plain degrees without regard to the latitude.
        if (edge.level > 2 || (place - Point_2D{13.26, 53.55}).length() > 0.06)
            continue;
        Dromik::Stop& stop = settings.stops.emplace_back("", Geometry::Point(place));
        // The new stop is already counted, so the 2nd, 4th and on to the 50th get a window, 25 in
        // all. A draw of 45 gives 08:45 to 10:45. These extra draws shift the random sequence, so
        // after the second stop the two benchmarks no longer have the same list of places.
        if (with_windows && settings.stops.size() % 2 == 0) {
            stop.time_window_start = morning + std::chrono::minutes(random() % 120);
            stop.time_window_end = *stop.time_window_start + std::chrono::hours(2);
        }
    }
    // One iteration is a single solve of all fifty stops.
    for (auto _ : state)
        benchmark::DoNotOptimize(task.solve(settings, Dromik::Route_cancel()));
}
BENCHMARK_CAPTURE(sequence_stops, , false)->Name("50_stops/ours")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(sequence_stops, , true)
    ->Name("50_stops_with_windows/ours")
    ->Unit(benchmark::kMillisecond);

} // namespace
