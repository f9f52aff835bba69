/*
 * Areas of rings on the spheroid and in the plane, and a great-circle distance with adjusted
 * azimuths. pe_geodetic_polygon_area walks the ring from its first point off the poles, handles
 * edges at a pole itself and leaves the others to Edge_areas. That class works on the unit sphere
 * and cuts long edges into short arcs; only the finished sum is scaled by the authalic radius.
 */
#include "core/pe_rs/geodesy/areas.h"

#include "core/pe_rs/geodesy/geodesic_line.h"
#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/support/memory.h"

#include <algorithm>

namespace {

bool same_to_last_bit(double x, double y) {
    return pe_eq_eps(x, y, PE_EPS52);
}

// Measures the area between an edge and the south pole on the authalic sphere of radius 1, positive
// for an edge that runs east.
class Edge_areas {
public:
    // The step is 1000 for a semi-major axis of 6378137 and scales with it, so the number of
    // pieces does not depend on the unit. On a sphere only loxodromes are cut up.
    Edge_areas(double a, double e2, int type, bool parallels)
        : a_(a), e2_(e2), step_(1000 * a / 6378137), type_(type),
          follows_parallels_(parallels || type == PE_LINE_LOXODROME),
          densifies_(e2 >= PE_EPS || type == PE_LINE_LOXODROME) {
        pe_beta_authalic_constants(&authalic_, PE_AUX_FORWARD, e2);
    }

    // Neither end is a pole.
    double of(pe_lam_phi_t from, pe_lam_phi_t to) {
        // A strip from the south pole up to a parallel has the area sin + 1 per radian of
        // longitude: 1 at the equator, so 2π all the way round, half the sphere.
        if (follows_parallels_ && same_to_last_bit(from.phi, to.phi))
            return pe_delta(to.lam - from.lam) * (std::sin(authalic(from.phi)) + 1);
        if (same_to_last_bit(from.lam, to.lam))
            return 0;
        double length = 0;
        if (densifies_) {
            pe_geodetic_distance(a_, e2_, from.lam, from.phi, to.lam, to.phi, &length, nullptr,
                                 nullptr, type_);
        }
        // A length of 2.5 steps gives 3 + 2 = 5 points: four for the ends of three pieces, and one
        // to spare.
        if (length > step_)
            return of_pieces(from, to, static_cast<int>(std::ceil(length / step_)) + 2);
        const double ends[2][2] = {{from.lam, from.phi}, {to.lam, to.phi}};
        return of_arcs(ends, 2);
    }

private:
    double authalic(double phi) const { return pe_phi_to_beta_wconst(&authalic_, e2_, phi); }

    double of_pieces(pe_lam_phi_t from, pe_lam_phi_t to, int most_points) {
        // The buffer only grows and serves later edges too. After a failed allocation the capacity
        // is 0, so the next long edge tries again, but the NaN already returned stays in the sum.
        if (most_points > capacity_) {
            buffer_.reset(static_cast<double*>(pe_allocate_rtn(most_points * sizeof(double[2]))));
            capacity_ = buffer_ ? most_points : 0;
        }
        if (!buffer_)
            return PE_NAN;
        const auto points = reinterpret_cast<double(*)[2]>(buffer_.get());
        return of_arcs(points,
                       pe_geodetic_densify_segment(a_, e2_, from.lam, from.phi, to.lam, to.phi,
                                                   points, step_, capacity_, type_));
    }

    // Each great-circle arc counts with its span of longitude, which is the area south of the
    // equator, and the excess of its trapezium with the equator. Unlike a sum of azimuths the
    // half-angle formula for that loses no digits on short arcs.
    double of_arcs(const double (*points)[2], int n) const {
        double sum = 0;
        double t1 = n > 0 ? std::tan(authalic(points[0][1]) / 2) : 0;
        for (int i = 1; i < n; ++i) {
            const double t2 = std::tan(authalic(points[i][1]) / 2);
            const double span = pe_delta(points[i][0] - points[i - 1][0]);
            // On the equator both tangents are 0, so the arc counts with its span alone, as the
            // strip of a parallel does there.
            sum += span + 2 * std::atan2(std::tan(span / 2) * (t1 + t2), 1 + t1 * t2);
            t1 = t2;
        }
        return sum;
    }

    double a_, e2_, step_;
    int type_;
    bool follows_parallels_, densifies_;
    pe_authalic_consts_t authalic_{};
    Pe_unique_ptr<double> buffer_;
    int capacity_ = 0; // in points
};

} // namespace

double pe_geodetic_polygon_area(int n, const double (*points)[2], int clockwise, int parallels,
                                int type, double a, double e2) {
    if (n < 3 || !points)
        return 0;
    if (!std::all_of(points, points + n,
                     [](const double* p) { return std::isfinite(p[0]) && std::isfinite(p[1]); }))
        return PE_NAN;
    // The longitude of a pole says nothing, so the walk needs a start that has a real one.
    const auto* start =
        std::find_if(points, points + n, [](const double* p) { return !pe_is_half_pi(p[1]); });
    if (start == points + n)
        return 0;

    const auto is_pole = [](double phi) { return same_to_last_bit(std::abs(phi), PE_HALF_PI); };
    Edge_areas areas(a, e2, type, parallels != 0);
    pe_lam_phi_t from{(*start)[0], (*start)[1]};
    double sum = 0;
    // Running up to n closes the ring through the remainder. If the first point is repeated at the
    // end, that last edge has no length and adds 0.
    for (std::ptrdiff_t i = 1; i <= n; ++i) {
        const double* next = points[(start - points + i) % n];
        pe_lam_phi_t to{next[0], next[1]};
        // The edge that arrives adds nothing. The one that leaves brings in the turn: 2 per radian
        // at the north pole, where the whole sphere lies to the south, and 0 at the south pole.
        if (is_pole(to.phi))
            to.lam = from.lam; // a pole is reached along a meridian, and left along another
        else if (is_pole(from.phi))
            sum += from.phi > 0 ? 2 * pe_delta(to.lam - from.lam) : 0;
        else
            sum += areas.of(from, to);
        from = to;
    }

    // An edge running east counts what lies south of it, which is on its right; the left side
    // needs the other sign.
    if (!clockwise)
        sum = -sum;
    // A sum of -1 stands for the rest of the sphere, 4π - 1. Tiny negative sums are taken as
    // rounding and lose their sign. NaN fails the comparison and stays NaN.
    sum = sum > -4e-13 ? std::abs(sum) : sum + 4 * PE_PI;
    const double radius = pe_auth_r(a, e2);
    return sum * radius * radius;
}

double pe_cartesian_polygon_area(int n, const double (*points)[2]) {
    if (n < 3 || !points)
        return 0;
    const double x0 = points[0][0], y0 = points[0][1];
    // Without the repeated point a closed triangle still has its three corners.
    if (pe_eq(points[n - 1][0], x0) && pe_eq(points[n - 1][1], y0))
        --n;
    // Twice the signed area of the triangles fanned out from the first point. The unit square
    // gives 1 + 1, and half of that is 1.
    double sum = 0;
    for (int i = 2; i < n; ++i) {
        sum += (points[i - 1][0] - x0) * (points[i][1] - y0) -
               (points[i - 1][1] - y0) * (points[i][0] - x0);
    }
    return std::abs(sum) / 2;
}

void pe_great_circle_distance_by_vectors(double* distance, double* az12, double* az21,
                                         double radius, double lam1, double phi1, double lam2,
                                         double phi2) {
    pe_great_circle_distance(radius, lam1, phi1, lam2, phi2, distance, az12, az21);
    // Both values are the same direction; a null pointer is passed over.
    for (double* azimuth : {az12, az21}) {
        if (azimuth && *azimuth == -PE_PI)
            *azimuth = PE_PI;
    }
}
