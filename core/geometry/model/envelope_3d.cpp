/*
 * Builds and grows the 3D box and keeps its ends in order. Setters that take ranges go through
 * `normalize`, while merging relies on ends already ordered. A NaN `xmin` empties the whole box, a
 * NaN `zmin` just its z range.
 */
#include "core/geometry/model/envelope_3d.h"

namespace Vorl_runtimecore::Geometry {

void Envelope_3D::set_infinite() {
    // Assigned directly, since `normalize` would add -infinity to infinity, get NaN and empty the
    // box.
    xmin = ymin = zmin = -positive_infinity;
    xmax = ymax = zmax = positive_infinity;
}

void Envelope_3D::normalize() {
    if (is_empty())
        return;
    if (xmin > xmax)
        std::swap(xmin, xmax);
    if (ymin > ymax)
        std::swap(ymin, ymax);
    if (zmin > zmax)
        std::swap(zmin, zmax);
    if (std::isnan(ymin + xmax + ymax))
        set_empty();
    if (std::isnan(zmax))
        set_empty_z();
}

void Envelope_3D::set_coords(const Point_3D& center, double width, double height, double depth) {
    const Point_3D low{center.x - width * 0.5, center.y - height * 0.5, center.z - depth * 0.5};
    set_coords(low.x, low.y, low.z, low.x + width, low.y + height, low.z + depth);
}

void Envelope_3D::set_coords(const Envelope_1D& x, const Envelope_1D& y, const Envelope_1D& z) {
    if (x.is_empty() || y.is_empty())
        set_empty();
    else
        set_coords(x.vmin, y.vmin, z.vmin, x.vmax, y.vmax, z.vmax);
}

void Envelope_3D::set_from_points(std::span<const Point_3D> points) {
    set_empty();
    for (const Point_3D& point : points) {
        if (is_empty())
            set_coords(point);
        else
            merge_ne(point);
    }
}

void Envelope_3D::merge(double x, double y, double z) {
    if (std::isnan(x + y + z))
        return;
    // An empty box takes the point as it is; `merge_ne` would keep the NaN in `xmin`.
    if (is_empty())
        set_coords(x, y, z);
    else
        merge_ne(x, y, z);
}

void Envelope_3D::query_corners(Point_3D corners[8]) const {
    // Bit 1 of `i` selects x and bit 1 of `i + 1` selects y, so 5 gives `xmin`, `ymax`, `zmax`.
    for (int i = 0; i < 8; ++i)
        corners[i] = {i & 2 ? xmax : xmin, (i + 1) & 2 ? ymax : ymin, i & 4 ? zmax : zmin};
}

std::ostream& operator<<(std::ostream& stream, const Envelope_3D& box) {
    return stream << '[' << box.xmin << ',' << box.ymin << ',' << box.zmin << ',' << box.xmax << ','
                  << box.ymax << ',' << box.zmax << ']';
}

} // namespace Vorl_runtimecore::Geometry
