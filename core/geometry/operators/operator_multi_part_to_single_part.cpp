/*
 * Hands out the pieces of composite geometries one at a time. execute() only wraps the input in a
 * cursor; the splitting happens as next() is called. A call takes one part out of the geometry
 * held in geometry_, and the input is asked for another geometry once those parts are used up.
 * part_index_ counts the parts while path_index_ follows along in the list of paths, since one
 * part of a polygon can take several.
 */
#include "core/geometry/operators/operator_multi_part_to_single_part.h"

#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/geometry/topology/operator_simplify.h"

namespace Vorl_runtimecore::Geometry {
namespace {

class Operator_multi_part_to_single_part_cursor final : public Geometry_cursor {
public:
    Operator_multi_part_to_single_part_cursor(std::shared_ptr<Geometry_cursor> input,
                                              std::shared_ptr<Spatial_reference> reference,
                                              Progress_tracker* tracker)
        : input_(std::move(input)), reference_(std::move(reference)), tracker_(tracker) {}

    std::shared_ptr<Geometry> next() override {
        // Both are 0 at the start, so the first call fetches. A part count is at least 1, hence a
        // fetched geometry yields something before the next one is read.
        if (part_index_ == part_count_) {
            std::shared_ptr<Geometry> geometry = input_->next();
            if (!geometry)
                return nullptr;
            // Counting and splitting rely on the ring order of a simple polygon, so this has to
            // come first.
            if (geometry->get_geometry_type() == Geometry::GEOMETRY_POLYGON)
                geometry =
                    Operator_simplify::local()->execute(geometry, reference_, false, &tracker_);
            geometry_ = std::move(geometry);
            part_count_ = get_single_part_count(*geometry_);
            part_index_ = path_index_ = 0;
            id_ = input_->get_geometry_ID();
        }
        std::shared_ptr<Geometry> part = get_single_geometry();
        // Moves past the paths just copied: if an exterior ring and its two holes are paths 0 to
        // 2, the part has three paths and the next one starts at 3.
        if (Geometry::is_multi_path(part->get_geometry_type()))
            path_index_ += static_cast<const Multi_path&>(*part).get_path_count();
        ++part_index_;
        return part;
    }

    std::int64_t get_geometry_ID() const override { return id_; }

private:
    static std::int64_t get_single_part_count(const Geometry& geometry) {
        if (geometry.is_empty() || !Geometry::is_multi_vertex(geometry.get_geometry_type()))
            return 1;
        if (geometry.get_dimension() == 0)
            return geometry.get_impl_()->get_point_count();
        const Multi_path_impl& paths = *static_cast<const Multi_path&>(geometry).get_impl_();
        // A polygon for which no exterior ring is counted is still one part, and is then returned
        // whole.
        return paths.is_polygon() ? std::max<std::int64_t>(paths.get_OGC_polygon_count(), 1)
                                  : paths.get_path_count();
    }

    std::shared_ptr<Geometry> get_single_geometry() const {
        geometry_progress(tracker_);
        if (geometry_->get_geometry_type() == Geometry::GEOMETRY_MULTI_POINT) {
            const auto point = std::make_shared<Point>(geometry_->get_description());
            if (!geometry_->is_empty())
                geometry_->get_impl_()->get_point_by_val(part_index_, *point);
            return point;
        }
        // Nothing to split, so the geometry itself is shared. Points, envelopes and empty
        // geometries end here, which leaves only paths for the cast below.
        if (part_count_ == 1)
            return geometry_;

        // A simple polygon lists every exterior ring before its holes.
        const auto& paths = static_cast<const Multi_path&>(*geometry_);
        std::shared_ptr<Geometry> part = paths.create_instance();
        std::int64_t path = path_index_;
        // The first path is taken untested, as it starts the part. A polyline stops after it; a
        // polygon goes on through the holes up to the next exterior ring.
        do {
            geometry_progress(tracker_);
            static_cast<Multi_path&>(*part).add_path(paths, path++, true);
        } while (paths.get_impl_()->is_polygon() && path < paths.get_path_count() &&
                 !paths.get_impl_()->is_exterior_ring(path));
        return part;
    }

    std::shared_ptr<Geometry_cursor> input_;
    std::shared_ptr<Spatial_reference> reference_;
    Progress_tracker tracker_;

    std::shared_ptr<Geometry> geometry_; // the one being split
    // Read when the geometry is fetched and kept for all its parts; -1 before that.
    std::int64_t id_ = -1;
    std::int64_t part_count_ = 0;
    std::int64_t part_index_ = 0; // of the next part
    std::int64_t path_index_ = 0; // where that starts
};

} // namespace

std::shared_ptr<Geometry_cursor> Operator_multi_part_to_single_part_local::execute(
    std::shared_ptr<Geometry_cursor> input, const std::shared_ptr<Spatial_reference>& reference,
    Progress_tracker* tracker) const {
    if (!input)
        throw_invalid_argument_exception();
    return std::make_shared<Operator_multi_part_to_single_part_cursor>(std::move(input), reference,
                                                                       tracker);
}

} // namespace Vorl_runtimecore::Geometry
