#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"

namespace Vorl_runtimecore::Dromik {

// A Shape_evaluator gives what is travelled of an edge, in the network's spatial reference. The
// line is shared and must not be changed; that of a record without an edge is empty. For a route
// with a true shape its measures are the leg's impedance so far.
class Shape_evaluator final : public Evaluator_observer {
public:
    Shape_evaluator()
        : Evaluator_observer(Recognition_data::s_shape_evaluator, Value_type::geometry) {}

    void get_edge_info(int record, Shape& shape) const override;
    void get_edge_info(int record, Points& points) const override;      // the shape's vertices
    void get_edge_info(int record, Measured_line& line) const override; // which goes on along it
    void get_adjacent_info(int record, int adjacent, Shape& shape) const override;

private:
    void reset_() override;

    bool with_measures_ = false;
    std::vector<std::pair<double, double>> measures_; // at both ends of each record's edge
    mutable std::vector<Shape> shapes_;
    mutable std::map<std::pair<int, int>, Shape> adjacent_shapes_;
};

// A Delta_Z_evaluator gives the height that a record gains.
class Delta_Z_evaluator final : public Evaluator_observer {
public:
    explicit Delta_Z_evaluator(const Evaluator_base& shape)
        : Evaluator_observer(Recognition_data::s_delta_z_evaluator, Value_type::float64),
          shape_(shape) {}

    void get_edge_info(int record, double& height) const override;

private:
    const Evaluator_base& shape_;
};

} // namespace Vorl_runtimecore::Dromik
