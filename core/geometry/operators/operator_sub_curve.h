#pragma once

#include "core/geometry/base/operator.h"

namespace Vorl_runtimecore::Geometry {

class Multi_path;

// The polyline between two planar distances along a polyline or polygon, measured through its paths
// in their order. Curves stay curves, and attributes are interpolated.
class Operator_sub_curve : public Operator_interface<Operator_sub_curve, Operator_type::sub_curve> {
public:
    using Operator_interface::Operator_interface;

    // With `as_ratio` the distances are fractions of the whole length. What lies beyond either end
    // adds nothing; all of a polyline is the polyline itself. Null, NaN and a start behind the end
    // throw the invalid-argument error.
    virtual std::shared_ptr<Multi_path> get_sub_curve(const std::shared_ptr<Multi_path>& multi_path,
                                                      double from_distance, double to_distance,
                                                      bool as_ratio) const = 0;
};

class Operator_sub_curve_local final : public Operator_sub_curve {
public:
    using Operator_sub_curve::Operator_sub_curve;

    std::shared_ptr<Multi_path> get_sub_curve(const std::shared_ptr<Multi_path>& multi_path,
                                              double from_distance, double to_distance,
                                              bool as_ratio) const override;
};

} // namespace Vorl_runtimecore::Geometry
