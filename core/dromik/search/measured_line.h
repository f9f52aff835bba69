#pragma once

#include "core/geometry/model/polyline.h"

#include <vector>

namespace Vorl_runtimecore::Dromik {

// A Measured_line joins the pieces of a route to one path. The point that two pieces share occurs
// twice only where the measure jumps. Vertices are gathered here and reach the polyline together.
class Measured_line {
public:
    bool is_empty() const { return points_.empty() && line_->is_empty(); }

    // Adds straight segments between two or more points. The measures grow with the distance.
    // `heights` is empty or has one for each point.
    void add(std::span<const Geometry::Point_2D> points, std::span<const double> heights,
             double from_measure, double to_measure);

    // Adds a piece of any form that has its measures.
    void add(const Geometry::Polyline& piece);

    // Repeats the last point, with a measure that is greater by that. The line must have a point.
    void add_measure(double rest);

    // The pieces so far. The line is shared, and grows if more are added.
    std::shared_ptr<Geometry::Polyline> get_line();

private:
    void add_vertex_(Geometry::Point_2D point, const double* height, double measure);
    void write_(Geometry::Semantics semantics, std::int64_t first,
                const std::vector<double>& values);
    void flush_();

    std::vector<Geometry::Point_2D> points_;
    std::vector<double> heights_; // empty or as many
    std::vector<double> measures_;
    double last_measure_ = 0;
    std::shared_ptr<Geometry::Polyline> line_ = std::make_shared<Geometry::Polyline>();
};

} // namespace Vorl_runtimecore::Dromik
