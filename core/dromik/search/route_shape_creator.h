#pragma once

#include "core/dromik/model/route_result.h"
#include "core/dromik/search/traversal_result.h"

namespace Vorl_runtimecore::Dromik {

// The reference of a network's own geometries; null when it has none.
std::shared_ptr<Geometry::Spatial_reference>
create_network_spatial_reference(const Transportation_network_definition& definition);

// Moves a geometry between two references, by the usual datum shift. If either is null it stays as
// it is. The result may be the geometry itself.
std::shared_ptr<Geometry::Geometry>
project_between(const std::shared_ptr<Geometry::Geometry>& geometry,
                const std::shared_ptr<Geometry::Spatial_reference>& from,
                const std::shared_ptr<Geometry::Spatial_reference>& to);

// A geometry whose line crosses the edge of a world that repeats has a jump there. This gives it
// without: what lies behind the edge goes on beyond it. The line starts where it did, or for a
// number in the copy of the world nearest to `near_x`. The result may be the geometry itself.
std::shared_ptr<Geometry::Geometry>
continue_past_edge(const std::shared_ptr<Geometry::Geometry>& geometry,
                   const std::shared_ptr<Geometry::Spatial_reference>& reference,
                   double near_x = Geometry::quiet_nan);

// What a route is drawn with: `project_between` for pieces that were joined up. A line that
// crosses the edge of the output's world is cut there.
std::shared_ptr<Geometry::Geometry>
project_to_output(const std::shared_ptr<Geometry::Geometry>& geometry,
                  const std::shared_ptr<Geometry::Spatial_reference>& from,
                  const std::shared_ptr<Geometry::Spatial_reference>& to);

// A Route_shape_creator builds the line of one route.
class Route_shape_creator {
public:
    // The settings must outlive it.
    Route_shape_creator(const Transportation_network_definition& definition,
                        const Route_settings& settings);

    // Appends a leg's true shape. Its measures start at `measure` and grow with the impedance, and
    // at the leg's end by the added cost of its last stop.
    void create_route_shape_with_measures(const Traversal_result& leg, double measure,
                                          double added_cost);

    // The line of the settings' type in the output spatial reference: the legs that were appended,
    // or straight lines between the stops by their sequence numbers.
    std::shared_ptr<Geometry::Polyline> create_route_shape();

private:
    std::shared_ptr<Geometry::Polyline> create_straight_line_route_shape_() const;

    const Route_settings& settings_;
    std::shared_ptr<Geometry::Spatial_reference> network_reference_;
    Measured_line shape_;
};

} // namespace Vorl_runtimecore::Dromik
