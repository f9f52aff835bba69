/*
 * Projects geometries and points into one target reference and back, by transformations that are
 * made when first needed and then kept in a list. The forms that take a reference add what the
 * list lacks, while those that take a well-known id only search it. The way back uses the inverse
 * of the same entry, so both directions share one. Single points travel as point geometries,
 * whereas spans are changed in place.
 */
#include "core/map_renderer/view/projection_cache.h"

#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Without a transformation the caller gets its own pointer back, not a copy.
Projection_cache::Geometry_ptr projected(const Projection_cache::Geometry_ptr& geometry,
                                         const Projection_cache::Transformation_ptr& by) {
    return by ? Geometry::Operator_project::local()->execute(geometry, by, nullptr) : geometry;
}

// Points stay as they are if there is no transformation, and an empty span never reaches the
// utility.
void project_in_place(std::span<Geometry::Point_2D> points,
                      const Projection_cache::Transformation_ptr& by) {
    if (by && !points.empty())
        Geometry::Projection_utils::transform_points_in_place(by, points.data(), points.size(),
                                                              points.data());
}

// Serves both single-point forms: `Cache` is const for the one with an id, and the type of
// `source` picks the overload of `project_to`. `out` is written only after the projection has
// succeeded, so a caller keeps its old value on failure.
template <class Cache, class Source>
bool project_point(Cache& cache, const Source& source, Geometry::Point_2D in,
                   Geometry::Point_2D& out) {
    try {
        const auto result = cache.project_to(source, std::make_shared<Geometry::Point>(in));
        if (is_null_or_empty(result))
            return false;
        out = static_cast<const Geometry::Point&>(*result).get_xy();
        return true;
    } catch (const std::exception&) {
        return false;
    }
}

} // namespace

std::shared_ptr<Projection_cache> Projection_cache::create(Spatial_reference_ptr target,
                                                           Datum_shifts shifts) {
    return target ? std::make_shared<Projection_cache>(std::move(target), shifts) : nullptr;
}

Projection_cache::Transformation_ptr
Projection_cache::get_or_create_transformation_(const Spatial_reference_ptr& source) {
    if (!source)
        throw Common::Invalid_argument_exception("A projection needs a source.",
                                                 Common::Library::map_renderer);
    // The pointers are compared first, which spares the full comparison for a reference seen
    // before. Equal references in different objects share one entry.
    for (const auto& [known, transformation] : transformations_)
        if (known == source || known->equals(*source))
            return transformation;
    // `shifts_` is fixed for the life of the cache, so the entries need not tell which kind they
    // are.
    auto transformation = shifts_ == Datum_shifts::usual
                              ? Geometry::Projection_transformation::create(source, target_)
                              : Geometry::Projection_transformation::create_ex(source, target_);
    // A null result is not kept: the next call tries again, and searches never meet an entry
    // without a transformation.
    if (transformation)
        transformations_.emplace_back(source, transformation);
    return transformation;
}

Projection_cache::Transformation_ptr
Projection_cache::get_transformation_(int well_known_id) const {
    // Only the numbers are compared here, so a source that was added under another id is not
    // found, even if it is equal.
    for (const auto& [known, transformation] : transformations_)
        if (known->get_ID() == well_known_id)
            return transformation;
    return nullptr;
}

Projection_cache::Geometry_ptr Projection_cache::project_to(const Spatial_reference_ptr& source,
                                                            const Geometry_ptr& geometry) {
    // A null geometry returns before the source is looked at, so a null source throws only if
    // there is something to project. Only the target object itself takes the short way; an equal
    // reference in another object still gets a transformation.
    if (!geometry || source == target_)
        return geometry;
    return projected(geometry, get_or_create_transformation_(source));
}

Projection_cache::Geometry_ptr Projection_cache::project_to(int well_known_id,
                                                            const Geometry_ptr& geometry) const {
    if (!geometry || target_->get_ID() == well_known_id)
        return geometry;
    return projected(geometry, get_transformation_(well_known_id));
}

Projection_cache::Geometry_ptr Projection_cache::project_from(const Spatial_reference_ptr& to,
                                                              const Geometry_ptr& geometry) {
    if (!geometry || to == target_)
        return geometry;
    // The entry is filed under `to` and leads from there to the target, hence the inverse. It also
    // serves later calls of `project_to` with the same reference.
    const Transformation_ptr forward = get_or_create_transformation_(to);
    return projected(geometry, forward ? forward->get_inverse() : nullptr);
}

bool Projection_cache::project_to(const Spatial_reference_ptr& source, Geometry::Point_2D in,
                                  Geometry::Point_2D& out) {
    return project_point(*this, source, in, out);
}

bool Projection_cache::project_to(int well_known_id, Geometry::Point_2D in,
                                  Geometry::Point_2D& out) const {
    return project_point(*this, well_known_id, in, out);
}

// Unlike the form for geometries, this one gets a transformation even if the source is the target,
// and a null source throws even for an empty span.
void Projection_cache::project_to(const Spatial_reference_ptr& source,
                                  std::span<Geometry::Point_2D> points) {
    project_in_place(points, get_or_create_transformation_(source));
}

void Projection_cache::project_to(int well_known_id, std::span<Geometry::Point_2D> points) const {
    if (target_->get_ID() != well_known_id)
        project_in_place(points, get_transformation_(well_known_id));
}

// The points come in the target's coordinates and leave in those of `to`.
void Projection_cache::project_from(const Spatial_reference_ptr& to,
                                    std::span<Geometry::Point_2D> points) {
    const Transformation_ptr forward = get_or_create_transformation_(to);
    project_in_place(points, forward ? forward->get_inverse() : nullptr);
}

} // namespace Vorl_runtimecore::Map_renderer
