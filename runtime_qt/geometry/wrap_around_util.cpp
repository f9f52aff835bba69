#include "runtime_qt/geometry/wrap_around_util.h"

#include <cmath>

namespace VorlRuntimeQt {

double Wrap_around_util::wrap_around_bounds(const SpatialReference& reference) {
    if (reference.isAnyWebMercator())
        return 2 * web_mercator_half_width;
    if (reference.isWGS84())
        return 2 * wgs84_half_width;
    const Envelope world = reference.pannableExtent();
    return world.isEmpty() ? 0 : world.width();
}

bool Wrap_around_util::is_crosses_date_line(double xmin, double xmax,
                                            const SpatialReference& reference) {
    const Envelope world = reference.pannableExtent();
    return !world.isEmpty() && (xmin < world.xMin() || xmax > world.xMax());
}

void Wrap_around_util::normalize(Envelope& extent, double low, double high,
                                 const SpatialReference& reference) {
    const double period = 2 * high;
    if (wrap_around_bounds(reference) == 0 || !(period > 0))
        return;
    const double center = extent.centerX();
    if (center > high)
        extent.offset(-std::ceil((center - high) / period) * period, 0);
    else if (center < low)
        extent.offset(std::ceil((low - center) / period) * period, 0);
}

} // namespace VorlRuntimeQt
