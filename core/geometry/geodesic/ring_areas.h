#pragma once

// The areas of simple polygons in geographic coordinates, as sums over their edges of the area
// between the edge and the equator. Square metres, positive for clockwise rings.

#include "core/geometry/geodesic/geodetic_context.h"
#include "core/pe_rs/geodesy/latitudes.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

// The sphere with the spheroid's surface, onto which the authalic latitude maps all areas truly.
class Authalic_sphere {
public:
    explicit Authalic_sphere(const Geodetic_spheroid& spheroid);

    double latitude(double geodetic) const {
        return pe_phi_to_beta_wconst(&constants_, e2_,
                                     std::clamp(geodetic, -PE_HALF_PI, PE_HALF_PI));
    }
    double sqr_radius() const { return sqr_radius_; }

private:
    double e2_;
    double sqr_radius_;
    pe_authalic_consts_t constants_;
};

// For edges of any type but the loxodrome. One that spans more than half a turn follows the map.
double curved_edges_area(const Geodetic_context& context, const Multi_path& rings,
                         Geodetic_curve::Type curve, Progress_tracker* tracker);

// For edges so short that their shape hardly matters.
double chord_edges_area(const Geodetic_context& context, const Multi_path& rings);

// NaN with an edge from one pole to the other that is no meridian.
double loxodrome_area_(const Geodetic_context& context, const Multi_path& rings);

// Sums `piece(from, to)` over ever more pieces of the parameter range from 0 to 1, whose stops come
// from `stop_at(t)`, and extrapolates to the limit (adaptive Romberg). The error of a piece must be
// of third order, as that of a trapezoid is. Five stops are always taken, so an S-shaped curve
// does not pass for a straight one.
template <class Stop, class Stop_at, class Piece>
double sum_over_pieces(const Stop& start, const Stop& end, double tolerance, Stop_at stop_at,
                       Piece piece) {
    constexpr double narrowest = 0x1p-16;
    const auto sum = [&](const auto& self, const Stop& from, const Stop& middle, const Stop& to,
                         double t, double width) -> double {
        const Stop left = stop_at(t + width / 4), right = stop_at(t + width * 3 / 4);
        const double one = piece(from, to), two = piece(from, middle) + piece(middle, to);
        const double four =
            piece(from, left) + piece(left, middle) + piece(middle, right) + piece(right, to);
        const double coarse = two + (two - one) / 3, fine = four + (four - two) / 3;
        if (!(std::abs(fine - coarse) > tolerance) || width <= narrowest)
            return fine + (fine - coarse) / 15;
        return self(self, from, left, middle, t, width / 2) +
               self(self, middle, right, to, t + width / 2, width / 2);
    };
    return sum(sum, start, stop_at(0.5), end, 0, 1);
}

} // namespace Vorl_runtimecore::Geometry
