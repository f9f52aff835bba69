#pragma once

#include "core/labeling/engine/feature_store.h"

#include <atomic>

namespace Vorl_runtimecore::Labeling {

// A point feature without a label. Its symbol is in the way of others' labels all the same.
struct Marker {
    bool operator==(const Marker&) const = default;

    std::vector<Point_2D> points;
    double width_pixel = 0;
};

struct Marker_in_layer {
    const Marker* marker;
    int height; // how many layers lie below
};

struct Placement_rules {
    // The map's type limits that of each class.
    Label_class::Label_deconfliction_type deconfliction_type;

    // The labels of other classes are hidden.
    Feature_store::Class_test is_shown;

    // No label that heeds others lies on these.
    std::span<const Rect> taken_areas;

    // Names then do not avoid the edge of the view, or they would jump about.
    bool is_view_moving;

    std::span<const Marker_in_layer> markers;

    // How many layers lie below that of the class.
    std::function<int(const Label_class&)> height_of;
};

// Places the labels that are marked for review, and tells the layer what has changed. Labels that
// are not marked stay, and are obstacles, but make room for a label of an upper layer that would
// have come before them. Of the others, those of a smaller priority number come first, within a
// priority those of upper layers, and within a layer those of points with larger letters or
// symbols, those that are shown already or, of areas, those of which most can be seen. Areas wait
// until all that comes before them has found its place or none. The name of one that has no room
// within it sticks out over its border, or stands beside it. For that, names whose class leaves
// open where they go may move aside, and in the end a large area takes its name's place from those
// of its own points, or from any in clearly smaller letters. Names of points that have found no
// place, and those of long lines, come closer to others in the end, and a few may move aside for
// them. If symbols are still in the way, the name of a point covers those of lesser ones.
//
// Returns false if it was cancelled; the labels that it has not settled are then still marked.
bool place_labels(Feature_store& store, Label_layer_interface& layer, const Extent& extent,
                  const Placement_rules& rules, const std::atomic<bool>& cancel_requested);

} // namespace Vorl_runtimecore::Labeling
