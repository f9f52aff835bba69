/*
 * Keeps one geometry in one piece and lays others next to it by moving them whole worlds east or
 * west. The constructor joins the geometry and fixes a window one world wide around it; `beside`
 * turns another geometry into that window, and folds it at the window's edge if it sticks out.
 * While `world_` is empty, `beside` hands back what it gets.
 */
#include "core/geometry/projecting/neighbourhood.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference.h"

#include <cmath>

namespace Vorl_runtimecore::Geometry {

Neighbourhood::Neighbourhood(Geometry_ptr geometry, std::shared_ptr<Spatial_reference> reference)
    : geometry_(std::move(geometry)), reference_(std::move(reference)) {
    if (!geometry_ || geometry_->is_empty() || !reference_ || !reference_->is_pannable())
        return;
    world_ = reference_->get_pannable_extent();
    const double width = world_.get_width();
    geometry_ = in_one_piece_(geometry_);
    if (geometry_->get_envelope_2D().get_width() > width * (1 + 1e-12))
        geometry_ = folded_(geometry_, world_.xmin);

    const Envelope_2D box = geometry_->get_envelope_2D();
    const double margin = 1e-6 * width;
    reaches_edge_ = !(box.xmin > world_.xmin + margin && box.xmax < world_.xmax - margin);
    // A geometry that reaches the edge gets a window centred on itself: in a world from -180 to
    // 180, one from 170 to 190 has its centre at 180, so the window runs from 0 to 360.
    west_ = reaches_edge_ ? box.get_center().x - width / 2 : world_.xmin;
}

Neighbourhood::Geometry_ptr Neighbourhood::in_one_piece_(const Geometry_ptr& geometry) const {
    return Projection_utils::rejoin_at_edge(
        Projection_utils::by_short_way(geometry, world_.get_width()), reference_);
}

Neighbourhood::Geometry_ptr Neighbourhood::beside(const Geometry_ptr& other) const {
    if (world_.is_empty() || other->is_empty())
        return other;
    const double width = world_.get_width();
    const auto lies_around = [&](const Envelope_2D& box) {
        const double rounding = 1e-12 * width;
        return box.xmin >= west_ - rounding && box.xmax <= west_ + width + rounding;
    };
    // What the edge has cut needs no joining for a geometry that does not reach it.
    Geometry_ptr placed =
        reaches_edge_ ? in_one_piece_(other) : Projection_utils::by_short_way(other, width);
    Envelope_2D box = placed->get_envelope_2D();
    // The whole worlds that bring the two centres nearest: for a window from 0 to 360, a box from
    // -175 to -170 turns by round(352.5 / 360) = 1 world, to 185 to 190.
    const double turn = std::round((west_ + width / 2 - box.get_center().x) / width) * width;
    box.move(turn, 0);
    if (lies_around(box)) {
        if (turn == 0)
            return placed;
        // `placed` may be `other` itself, which has to stay as it is.
        placed = placed->clone();
        placed->apply_transformation(Transformation_2D{.xd = turn});
        return placed;
    }
    return folded_(placed, west_);
}

Neighbourhood::Geometry_ptr Neighbourhood::folded_(const Geometry_ptr& geometry,
                                                   double west) const {
    return Projection_utils::fold_geometry(Internal_utils::convert_geometry(geometry), west,
                                           world_.get_width(), reference_, false, 0, false);
}

} // namespace Vorl_runtimecore::Geometry
