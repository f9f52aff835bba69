#pragma once

#include "core/labeling/engine/box_grid.h"
#include "core/labeling/engine/placement_pass.h"

namespace Vorl_runtimecore::Labeling {

// This knows the symbols of point features and the labels that have been placed.
class Obstacles {
public:
    explicit Obstacles(const Extent& extent);

    void add_taken_area(const Rect& area);
    void add_marker(const Marker_in_layer& added);
    void add_point_feature(Feature_family& feature);

    // A label that gives way later need not be taken out.
    void add_label(Label_2D& label);

    // A feature is no obstacle to its own labels. `clearance_of` tells how far the label has to
    // keep from another, in widths of its symbol; nothing if it may cover that.
    template <class Clearance>
    bool overlaps_feature(const Label_2D& label, const Footprint& footprint,
                          const Clearance& clearance_of) const {
        return points_.any_of(footprint.envelope, [&](Point_feature_ref point) {
            if (point.feature == &label.family->feature_family)
                return false;
            const std::optional<double> clearance = clearance_of(*point.feature);
            return clearance && point.feature->overlaps(footprint, extent_, point.part, *clearance);
        });
    }
    bool overlaps_new_feature(const Label_2D& label) const;

    // Whether the margin lies on a point that still looks for a place for its own label.
    bool crowds_feature(const Label_2D& label, const Footprint& with_margin) const;

    // The same for symbols without a label.
    template <class Clearance>
    bool overlaps_marker(const Footprint& footprint, const Clearance& clearance_of) const {
        return markers_.any_of(footprint.envelope, [&](const Symbol& symbol) {
            const std::optional<double> clearance = clearance_of(symbol.source);
            return clearance &&
                   footprint.overlaps_circle(symbol.centre,
                                             *clearance * symbol.source.marker->width_pixel * unit_,
                                             wrap_width_);
        });
    }

    // Whether the point of the label lies under the name of another.
    bool is_symbol_covered(const Label_2D& label) const;

    // Tests the placed labels that the footprint covers until one passes.
    template <class Test>
    bool any_label_under(const Footprint& footprint, const Test& test) const {
        return labels_.any_of(footprint.envelope, [&](Label_2D* other) {
            return other->is_placed() && footprint.overlaps(other->footprint, wrap_width_) &&
                   test(*other);
        });
    }

    // The same for those that lie within that distance of a point.
    template <class Test>
    bool any_label_near(Point_2D point, double distance, const Test& test) const {
        const Envelope_2D area =
            Envelope_2D::from_corners(point, point).get_inflated(distance, distance);
        return labels_.any_of(area, [&](const Label_2D* other) {
            return other->is_placed() &&
                   other->footprint.overlaps_circle(point, distance, wrap_width_) && test(*other);
        });
    }
    bool overlaps_taken_area(const Footprint& footprint) const;
    bool has_label_like(const Label_2D& label) const;

    // Tests the placed labels with the same text until one passes. What very many labels say is
    // the height or the width of something, and no name.
    template <class Test>
    bool any_label_like(const Label_2D& label, const Test& test) const {
        constexpr int most_labels = 100;
        auto [entry, last] = by_text_.equal_range(label.family->text());
        for (int count = 0; entry != last && count < most_labels; ++entry, ++count)
            if (entry->second != &label && entry->second->is_placed() && test(*entry->second))
                return true;
        return false;
    }
    bool is_duplicate_already_placed(const Label_family& family) const;

    // The scale at which the label meets another of those that have been placed, as the map zooms
    // out, but at least the present one; or else the class's own limit. The other one stays, unless
    // it has gone by then.
    double calc_label_visibility_minscale(const Label_2D& label) const;

private:
    struct Anchored_label {
        const Label_2D* label;
        Hanging_footprint footprint;
    };

    struct Point_feature_ref {
        const Feature_family* feature;
        std::size_t part;
    };

    struct Symbol {
        Point_2D centre;
        Marker_in_layer source;
    };

    Hanging_footprint hanging_(const Label_2D& label) const;
    Envelope_2D anchor_box_(const Hanging_footprint& footprint) const;

    const Extent& extent_;
    const double unit_;
    const double wrap_width_;
    Box_grid<Point_feature_ref> points_;
    Box_grid<Symbol> markers_;
    Box_grid<Label_2D*> labels_;
    Box_grid<Anchored_label> anchors_;
    Box_grid<std::shared_ptr<const Footprint>> areas_;
    std::unordered_multimap<std::string_view, Label_2D*> by_text_;
    double greatest_reach_ = 0; // of a label from its anchor
    bool has_covered_symbols_ = false;
};

} // namespace Vorl_runtimecore::Labeling
