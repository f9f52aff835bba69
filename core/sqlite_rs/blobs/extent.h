#pragma once

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Sqlite_rs {

// An Extent is the bounding box of a stored geometry, in map units. It begins empty.
struct Extent {
    double xmin = 9.999e35;
    double ymin = 9.999e35;
    double xmax = -9.999e35;
    double ymax = -9.999e35;

    // Also true with a NaN, which some writers put into the header of an empty geometry.
    bool is_empty() const { return !(xmin <= xmax && ymin <= ymax); }

    // A point with a NaN is left out.
    void include(double x, double y) {
        if (!std::isnan(x) && !std::isnan(y))
            *this = {std::min(xmin, x), std::min(ymin, y), std::max(xmax, x), std::max(ymax, y)};
    }

    bool operator==(const Extent&) const = default;
};

// The box widened by more than an R-tree, which keeps single precision, loses in rounding it.
inline Extent db_expand_envelope_for_rtree(const Extent& box) {
    double error = 0;
    for (const double value : {box.xmin, box.ymin, box.xmax, box.ymax}) {
        if (std::abs(value) < 0x1p127)
            error = std::max(error, std::abs(value - float(value)));
    }
    const double margin = error < 0x1p-23 ? 0x1p-22 : 2 * error;
    return {box.xmin - margin, box.ymin - margin, box.xmax + margin, box.ymax + margin};
}

} // namespace Vorl_runtimecore::Sqlite_rs
