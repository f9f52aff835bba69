#pragma once

#include "core/dromik/styles/recognition_types.h"
#include "core/dromik/task/route_task.h"
#include "sample_data/network/tests/written_network.h"

namespace Vorl_runtimecore::Dromik {

// A Sketched_road is a line feature. Its points are metres east and north; its ends and the points
// that it shares with others are junctions. It is driven at 10 metres a second.
struct Sketched_road {
    std::string name;
    std::vector<Geometry::Point_2D> points;
    Road_class road_class = Road_class::street;
    bool is_oneway = false;
    bool is_avoided = false; // by the restriction "Gravel"
    std::string area{};
    std::string number{}; // a second name
    int time_zone = 1;    // Berlin's; 2 is Helsinki's
    double rise = 0;      // the height of its end
    std::string door{};   // the name of the junction at its end
    std::int32_t level = 0;

    // The sign for it, on the first road of the sketch.
    std::string exit{};
    std::vector<std::string> destinations{};
};

using Sketch = std::vector<Sketched_road>;

// In UTM zone 33, or in degrees around 15° E, 50° N.
Geometry::Point place_in_sketch(Geometry::Point_2D point, bool in_degrees = false);
Sample_data::Network::Description describe_sketch(const Sketch& sketch, bool in_degrees = false);

// With directions in metres, from stops named "A", "B" and so on.
Route_settings make_directions_settings(const Route_task& task,
                                        const std::vector<Geometry::Point>& stops);

Route_result solve_with_directions(Route_task& task, Route_settings& settings,
                                   std::string_view style = "desktop",
                                   std::string_view language = "en");

// Empty if there is none of that type.
std::string find_string(const Route_result::Direction_strings& strings,
                        Route_result::Direction_string_type type);

// The main texts of the maneuvers and of their events, one a line.
std::string list_instructions(const Route_result& route);

} // namespace Vorl_runtimecore::Dromik
