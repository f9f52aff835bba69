#pragma once

#include "core/dromik/evaluators/road_name.h"
#include "core/dromik/model/network_types.h"

#include <functional>

namespace Vorl_runtimecore::Dromik {

// A Fix_unnamed_plugin names the short stretches of a road that lack some of its names, such as
// bridges, and a nameless driveway at a leg's end, so that directions announce no change there.
class Fix_unnamed_plugin {
public:
    // At a sensitivity of 0.5, short is a tenth of a mile; further from 0.5 it is more.
    Fix_unnamed_plugin(double sensitivity, Attribute_units length_units);

    // Where the route comes to another road, which stays nameless.
    struct Side_roads {
        std::function<bool(int)> is_turned_into; // for an end

        // For a gap: whether the route turns into a record while a road, which is that of another
        // record, goes on elsewhere.
        std::function<bool(int record, int road)> is_road_left;
    };

    // `names` and `lengths` have an entry for each record. Only full names are written.
    void update_names(std::vector<Road_names>& names, const std::vector<double>& lengths,
                      const Side_roads& side_roads) const;

private:
    class Repair;

    double middle_threshold_;
    double ending_threshold_;
    double length_ratio_threshold_;
};

} // namespace Vorl_runtimecore::Dromik
