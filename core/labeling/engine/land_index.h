#pragma once

#include "core/labeling/engine/box_grid.h"
#include "core/labeling/engine/view_geometry.h"

#include <list>
#include <utility>

namespace Vorl_runtimecore::Labeling {

// This knows which areas the view shows where. It looks at them when it is first asked, since most
// passes never do.
class Land_index {
public:
    // Both must outlive it.
    Land_index(const std::list<Feature_family>& features, const View_geometry& view)
        : features_(features), view_(view),
          rings_(pixels_per_cell * view.units_per_pixel, view.wrap_width) {}

    // Tests the rings of other areas whose boxes meet that of a text until one passes. `along` and
    // `up` are its width and height as vectors on the map. The test also gets the text's middle in
    // the copy of the world where the ring lies.
    template <class Test>
    bool any_around_text(const Feature_family& own, Point_2D middle, Point_2D along, Point_2D up,
                         const Test& test) {
        if (!std::exchange(is_filled_, true))
            fill_();
        const Point_2D reach{(std::abs(along.x) + std::abs(up.x)) / 2,
                             (std::abs(along.y) + std::abs(up.y)) / 2};
        const Point_2D centre = in_central_world(middle, view_.wrap_width);
        return rings_.any_of(
            Envelope_2D::from_corners(centre - reach, centre + reach), [&](const Ring& ring) {
                return ring.feature != &own &&
                       test(*ring.feature, *ring.points, view_.beside(*ring.points, middle));
            });
    }

private:
    static constexpr double pixels_per_cell = 96;

    struct Ring {
        const Feature_family* feature;
        const Points* points;
    };

    void fill_() {
        for (const Feature_family& feature : features_) {
            if (feature.type() != Label_feature_type::feature_polygon)
                continue;
            for (const Points& ring : feature.geometry()) {
                Envelope_2D seen;
                seen.set_from_points(view_.window_beside(ring));
                if (!seen.is_intersecting(box_of(ring)))
                    continue;
                seen.intersect(box_of(ring));
                seen.move(shift_to_central_world(seen.xmax, view_.wrap_width), 0);
                rings_.insert(seen, {&feature, &ring});
            }
        }
    }

    const std::list<Feature_family>& features_;
    const View_geometry& view_;
    Box_grid<Ring> rings_;
    bool is_filled_ = false;
};

} // namespace Vorl_runtimecore::Labeling
