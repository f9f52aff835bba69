/*
 * Carries geometries from a client's spatial reference into the locator's and back. Initialization
 * sets both transformations or neither, and with neither, projecting hands the geometry back
 * untouched. On the way in, a box across the edge of the client's world is projected in two pieces
 * and merged. Other geometries are first folded into one world if they reach beyond it. On the way
 * out, geometries are projected as they are.
 */
#include "core/geocoding/plugins/reprojector.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/projection_transformation.h"
#include "core/geometry/references/spatial_reference.h"

#include <cmath>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// A map that wraps around reaches beyond the edges of its world, where projecting would cut off.
Geometry_reprojector::Shape
within_one_world(const Geometry_reprojector::Shape& geometry,
                 const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    if (!reference->is_pannable() || geometry->is_empty())
        return geometry;
    const Geometry::Envelope_2D box = geometry->get_envelope_2D();
    const Geometry::Envelope_2D world = reference->get_pannable_extent();
    // Only x decides, because the world wraps around in that direction. A geometry within these
    // bounds stays the same object.
    if (box.xmin >= world.xmin && box.xmax <= world.xmax)
        return geometry;
    const auto folded =
        Geometry::Operator_project::local()->fold_into_360_range(geometry, reference);
    // Folding may change the type of the geometry, so a box is made a box again from the bounds of
    // the folded result.
    if (geometry->get_geometry_type() != Geometry::Geometry::GEOMETRY_ENVELOPE)
        return folded;
    return std::make_shared<Geometry::Envelope>(folded->get_envelope_2D());
}

// A box across the edge of the client's world, in one piece if the other world has that edge, too.
// Null for all others.
Geometry_reprojector::Shape
projected_across_edge(const Geometry_reprojector::Shape& geometry,
                      const std::shared_ptr<Geometry::Projection_transformation>& transformation) {
    const auto from = transformation->get_input_SR();
    const auto to = transformation->get_output_SR();
    if (geometry->get_geometry_type() != Geometry::Geometry::GEOMETRY_ENVELOPE ||
        geometry->is_empty() || !from->is_pannable())
        return nullptr;
    const Geometry::Envelope_2D world = from->get_pannable_extent();
    Geometry::Envelope_2D box = geometry->get_envelope_2D();
    // Whole world widths are taken off until xmin lies within the world. In a world from -180 to
    // 180, a box from 530 to 550 moves by -360 and becomes 170 to 190.
    box.move(-std::floor((box.xmin - world.xmin) / world.get_width()) * world.get_width(), 0);
    // A box that now fits, or that spans a whole world, needs no cutting and is left to
    // within_one_world().
    if (box.xmax <= world.xmax || box.get_width() >= world.get_width())
        return nullptr;
    const auto projected = [&](double xmin, double xmax) {
        return Geometry::Operator_project::local()
            ->execute(std::make_shared<Geometry::Envelope>(
                          Geometry::Envelope_2D{xmin, box.ymin, xmax, box.ymax}),
                      transformation, nullptr)
            ->get_envelope_2D();
    };
    // The box from 170 to 190 is cut into 170 to 180 and -180 to -170, so that neither piece
    // leaves the world.
    Geometry::Envelope_2D whole = projected(box.xmin, world.xmax);
    Geometry::Envelope_2D beyond = projected(world.xmin, box.xmax - world.get_width());
    // Without this shift, the merged box would reach around the whole world instead of across its
    // edge.
    if (to->is_pannable())
        beyond.move(to->get_pannable_extent().get_width(), 0);
    whole.merge(beyond);
    return std::make_shared<Geometry::Envelope>(whole);
}

} // namespace

std::shared_ptr<Geometry::Spatial_reference> create_default_spatial_reference() {
    return Geometry::Spatial_reference::create(Geometry::Spatial_reference::WGS_1984);
}

void Geometry_reprojector::initialize(const std::shared_ptr<Geometry::Spatial_reference>& internal,
                                      const std::shared_ptr<Geometry::Spatial_reference>& client) {
    // Both are cleared first, so that an early return or an exception leaves a reprojector that
    // projects nothing, not one with old transformations.
    forward_ = inverse_ = nullptr;
    if (!internal || !client || internal == client)
        return;
    auto forward = Geometry::Projection_transformation::create(client, internal);
    if (forward->is_identity())
        return;
    if (!forward->get_input_SR() || !forward->get_output_SR())
        throw Unsupported_projection_transformation_exception("", Common::Library::geocoding);
    // The inverse is taken before the move empties `forward`. Setting forward_ last matters, as
    // project() tests only that one.
    inverse_ = forward->get_inverse();
    forward_ = std::move(forward);
}

auto Geometry_reprojector::project(const Shape& geometry, bool inwards) const -> Shape {
    // Null is refused even where nothing would be projected.
    if (!geometry)
        throw std::invalid_argument("geometry");
    if (!forward_)
        return geometry;
    const auto& transformation = inwards ? forward_ : inverse_;
    if (const Shape box = inwards ? projected_across_edge(geometry, forward_) : nullptr)
        return box;
    return Geometry::Operator_project::local()->execute(
        inwards ? within_one_world(geometry, forward_->get_input_SR()) : geometry, transformation,
        nullptr);
}

} // namespace Vorl_runtimecore::Geocoding
