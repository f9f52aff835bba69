#pragma once

#include "core/dromik/evaluators/recognition_result.h"
#include "core/dromik/recognizers/landmark_browser.h"

namespace Vorl_runtimecore::Dromik {

// A Landmarks_recognizer adds events for landmarks to a leg's maneuvers: for guidance the one that
// stands nearest to a turn, and in passing all those beside the way. None is named at two maneuvers
// in a row.
class Landmarks_recognizer {
public:
    // The recognizer searches the network's landmark sources of the kinds that the style declares.
    // The reference is the network's.
    Landmarks_recognizer(const Directions_configuration::Style& style,
                         const std::shared_ptr<Transportation_network>& network,
                         const std::shared_ptr<Geometry::Spatial_reference>& reference);

    // The groups are those of a Recognition_launcher.
    void recognize(const Recognition_data& data, Result_groups& groups) const;

private:
    class Item_recognizer;

    struct Item {
        Recognition_result::Recognizer_type kind;
        std::string resource_id;
        Landmarks_context context;
    };

    std::vector<Item> items_;
};

} // namespace Vorl_runtimecore::Dromik
