#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"
#include "core/dromik/search/feature_positions.h"

namespace Vorl_runtimecore::Dromik {

// A Network_metric measures short distances and directions in a network's own coordinates.
class Network_metric {
public:
    // Without a reference the coordinates are metres.
    explicit Network_metric(const std::shared_ptr<Geometry::Spatial_reference>& reference);

    // Northwards, for degrees.
    double get_units_per_meter() const { return units_per_meter_; }

    Local_metric get_local_metric(Geometry::Point_2D place) const;

    // Degrees clockwise from north; 0 for equal points.
    double calculate_azimuth(Geometry::Point_2D from, Geometry::Point_2D to) const;

private:
    bool is_geographic_ = false;
    double units_per_meter_ = 1;
    double world_width_ = 0; // of a world that repeats, or 0
};

// An Azimuth_calculator finds the directions in which an edge is entered and left. They are taken
// over ten metres, or one on stairs and the like, so that a kink at a junction does not decide
// them.
class Azimuth_calculator {
public:
    using Azimuths = std::pair<double, double>;

    Azimuth_calculator(const Evaluator_base& shape, const Evaluator_base& road_class,
                       Network_metric metric)
        : shape_(shape), road_class_(road_class), metric_(metric) {}

    // The path must stay for as long as it is asked about.
    void reset(const Traversal_result& path);

    Azimuths get_from_to_azimuth(int record);
    Azimuths get_from_to_azimuth(int record, int adjacent);

    // The direction of an adjacent edge's first thirty metres. Roads that part gradually still seem
    // to be one after ten.
    double get_azimuth_ahead(int record, int adjacent) const;

private:
    Azimuths calculate_own_(int record);
    Azimuths measure_(Evaluator_base::Points points, std::int32_t road_class,
                      std::int64_t edge) const;

    const Evaluator_base& shape_;
    const Evaluator_base& road_class_;
    const Network_metric metric_;
    const Traversal_result* path_ = nullptr;
    std::vector<std::optional<Azimuths>> own_;
    std::map<std::pair<int, int>, Azimuths> adjacent_;
};

} // namespace Vorl_runtimecore::Dromik
