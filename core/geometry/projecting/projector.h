#pragma once

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/model/progress_tracker.h"
#include "core/geometry/references/projection_transformation.h"

#include <optional>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference_impl;

// Carries out a transformation; what that means is told at `Operator_project`. Costs next to
// nothing to make. The transformation and the tracker, which may be null, must outlive it.
class Projector {
public:
    Projector(const std::shared_ptr<Projection_transformation>& transformation,
              Progress_tracker* tracker);

    std::shared_ptr<Geometry> project(const std::shared_ptr<Geometry>& geometry) const;

    // In place. Moves the points that survive to the front and returns their number; `indices`,
    // which may be null, are moved alike.
    std::size_t project_points(Point_2D* points, std::size_t count, std::size_t* indices) const;

    // Like `project_points`, but points on the outline of the input's horizon are lost too, and
    // `indices` receives where the others stood.
    std::size_t project_array_2D(const Point_2D* input, std::size_t count, Point_2D* output,
                                 std::size_t* indices) const;

    // Between local systems all that happens is a scaling by this; else it is empty.
    std::optional<double> get_local_scale() const;

    // What heights are multiplied by.
    double get_height_scale() const { return height_scale_; }

private:
    std::shared_ptr<Geometry> project_positions_(const std::shared_ptr<Geometry>& geometry) const;
    std::shared_ptr<Geometry> ProjectPoint(const Geometry& point) const;
    std::shared_ptr<Geometry> ProjectEnvelope(const std::shared_ptr<Geometry>& envelope) const;
    std::shared_ptr<Geometry> ProjectPolyPath(const std::shared_ptr<Geometry>& geometry) const;

    std::size_t points_to_output_GCS_(Point_2D* points, std::size_t count,
                                      std::size_t* indices) const;
    std::size_t points_from_output_GCS_(Point_2D* points, std::size_t count,
                                        std::size_t* indices) const;

    // These take a working copy, and return that or another.
    std::shared_ptr<Geometry> clip_to_input_world_(std::shared_ptr<Geometry> paths) const;
    std::shared_ptr<Geometry> unproject_paths_(std::shared_ptr<Geometry> paths) const;
    std::shared_ptr<Geometry> unproject_cut_polygon_(std::shared_ptr<Geometry> polygon) const;
    std::shared_ptr<Geometry> shift_and_mend_paths_(std::shared_ptr<Geometry> paths,
                                                    int enclosed_poles) const;
    std::shared_ptr<Geometry> join_across_cuts_(std::shared_ptr<Geometry> polygon) const;
    std::shared_ptr<Geometry> project_paths_(std::shared_ptr<Geometry> paths, int poles) const;

    bool meets_shaped_outline_(const Geometry& paths) const;
    Envelope_2D without_endless_sides_(Envelope_2D box) const;
    bool input_is_projected_() const;
    bool output_is_projected_() const;
    double output_meridian_() const;

    const Projection_transformation& transformation_;
    const Spatial_reference_impl& input_;
    const Spatial_reference_impl& output_;
    Projection_transformation::Extended_params params_;
    Progress_tracker* tracker_;
    double height_scale_ = 1;
};

class OperatorProjectCursor final : public Mapping_cursor {
public:
    OperatorProjectCursor(std::shared_ptr<Geometry_cursor> input,
                          std::shared_ptr<Projection_transformation> transformation,
                          Progress_tracker* tracker)
        : Mapping_cursor(std::move(input)), transformation_(std::move(transformation)),
          tracker_(tracker), projector_(transformation_, &tracker_) {}
    OperatorProjectCursor(const OperatorProjectCursor&) = delete;

private:
    std::shared_ptr<Geometry> map_(const std::shared_ptr<Geometry>& geometry) override {
        return projector_.project(geometry);
    }

    std::shared_ptr<Projection_transformation> transformation_;
    Progress_tracker tracker_;
    Projector projector_;
};

// A copy whose vertices may be moved one by one: curves are replaced by lines that stay within the
// reference's tolerance of them.
std::shared_ptr<Geometry> copy_without_curves(const std::shared_ptr<Geometry>& geometry,
                                              const Spatial_reference& reference,
                                              Progress_tracker* tracker);

} // namespace Vorl_runtimecore::Geometry
