/*
 * Builds the running lengths of a path when first asked and drops them whenever the vertices are
 * opened for change.
 */
#include "core/labeling/model/points.h"

namespace Vorl_runtimecore::Labeling {

std::vector<Geometry::Point_2D>& Points::edit_points() {
    cum_lengths_.clear();
    cache_ = {};
    return points_;
}

const std::vector<double>& Points::calc_cum_lengths() const {
    if (cum_lengths_.empty()) {
        // The new elements are zero, which gives vertex 0 its length.
        cum_lengths_.resize(points_.size());
        for (std::size_t i = 1; i < points_.size(); ++i)
            cum_lengths_[i] = cum_lengths_[i - 1] + (points_[i] - points_[i - 1]).length();
    }
    return cum_lengths_;
}

} // namespace Vorl_runtimecore::Labeling
