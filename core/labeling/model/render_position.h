#pragma once

#include "core/geometry/model/numbers.h"
#include "core/labeling/model/graphemes.h"

#include <cmath>
#include <memory>

namespace Vorl_runtimecore::Labeling {

// A render position says where and how one label is drawn. The text layout and the placement pass
// write its members, and the label layer makes a graphic of it.
struct Render_position {
    // Whether the label's graphic stays where it is: scales, opacity and graphemes don't count.
    bool operator==(const Render_position& other) const {
        return feature_anchor == other.feature_anchor && offset == other.offset &&
               label_orientation == other.label_orientation && align_to_map == other.align_to_map;
    }

    // The clockwise turn of the baseline.
    double get_angle_deg() const {
        return -std::atan2(label_orientation.y, label_orientation.x) *
               Geometry::Angle_utils::radian_to_degree_factor;
    }

    Geometry::Point_2D get_feature_anchor_finish() const {
        return feature_anchor + label_orientation;
    }

    // Whether each grapheme has a place of its own; if not, the whole text is turned by the angle.
    bool uses_exact_positioning() const { return !grapheme_positions.empty(); }

    Geometry::Point_2D feature_anchor{};    // in map units
    Geometry::Point_2D offset{};            // of the text from the anchor, on the screen
    Geometry::Point_2D label_orientation{}; // from the anchor to the baseline's end, in map units
    bool align_to_map = false;              // whether the text turns with the map
    double minscale = -1;                   // -1 is no limit
    double maxscale = -1;
    double opacity = 1;
    std::vector<Grapheme_position> grapheme_positions;

    // The metrics of the label's text, shared with its family; null until they are measured.
    std::shared_ptr<const Grapheme_metrics> grapheme_metrics;
};

} // namespace Vorl_runtimecore::Labeling
