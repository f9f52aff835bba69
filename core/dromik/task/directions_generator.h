#pragma once

#include "core/dromik/model/route_result.h"

namespace Vorl_runtimecore::Dromik {

class Directions_wording;
struct Directions_stages;
class Traversal_result;

// A Directions_generator describes the legs of one route, turn by turn. It serves one solve.
class Directions_generator {
public:
    // The wording may be null, which fails the first leg. The settings and the sequence, which
    // holds positions in their stops, must outlive it.
    Directions_generator(std::shared_ptr<const Directions_wording> wording,
                         const Route_settings& settings,
                         const std::vector<std::int32_t>& stop_sequence);
    ~Directions_generator();

    // The maneuvers of the leg that ends at a position of the sequence. Legs must come in order,
    // with their stops' outputs written. Every failure is a Dromik_exception.
    std::vector<Route_result::Direction_maneuver> execute(const Traversal_result& leg,
                                                          std::size_t position);

private:
    std::vector<Route_result::Direction_maneuver> describe_(const Traversal_result& leg,
                                                            std::size_t position);

    const std::shared_ptr<const Directions_wording> wording_;
    const Route_settings& settings_;
    const std::vector<std::int32_t>& sequence_;
    std::unique_ptr<Directions_stages> stages_; // since the first leg
    std::size_t longest_leg_ = 0;
    double previous_azimuth_ = 0;
};

} // namespace Vorl_runtimecore::Dromik
