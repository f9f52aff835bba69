/*
 * Pairs a distance function with a coordinate function for each line type and builds densification
 * on that pair. Densifying measures the segment once for its length and first azimuth, settles the
 * number of points, then walks from the first point to the distance of each inner one. Nothing is
 * written to `points` until the count is known to fit. The functions named after a single line
 * just fix the type.
 */
#include "core/pe_rs/geodesy/lines.h"

#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/geodesy/geodesic_line.h"

#include <limits>

namespace {

struct Line_functions {
    decltype(&pe_geodesic_distance) distance;
    decltype(&pe_geodesic_coordinate) coordinate;
};

// The geodesic has no case of its own: PE_LINE_GEODESIC and unknown values both reach the default.
Line_functions functions_of_line(int type) {
    switch (type) {
    case PE_LINE_LOXODROME:
        return {pe_loxodrome_distance, pe_loxodrome_coordinate};
    case PE_LINE_GREAT_ELLIPTIC:
        return {pe_great_elliptic_distance, pe_great_elliptic_coordinate};
    case PE_LINE_NORMAL_SECTION:
        return {pe_normal_section_distance, pe_normal_section_coordinate};
    default:
        return {pe_geodesic_distance, pe_geodesic_coordinate};
    }
}

} // namespace

void pe_geodetic_distance(double a, double e2, double lam1, double phi1, double lam2, double phi2,
                          double* distance, double* az12, double* az21, int type) {
    functions_of_line(type).distance(a, e2, lam1, phi1, lam2, phi2, distance, az12, az21);
}

void pe_geodetic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                            double azimuth, double* lam2, double* phi2, int type) {
    functions_of_line(type).coordinate(a, e2, lam1, phi1, distance, azimuth, lam2, phi2);
}

int pe_geodetic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double (*points)[2], double step, int n, int type) {
    lam1 = pe_delta(lam1);
    lam2 = pe_delta(lam2);
    const Line_functions functions = functions_of_line(type);
    double length, azimuth;
    functions.distance(a, e2, lam1, phi1, lam2, phi2, &length, &azimuth, nullptr);
    // Negated so that a NaN length, for which the comparison is false, also gives 0. The test on
    // `n` keeps the divisor `n - 1` below from being zero.
    if (!(length > PE_EPS) || n < 2)
        return 0;

    int count = n;
    if (step > 0) {
        // Length 10 with step 4 gives ceil(3.5) = 4 points, at 0, 4, 8 and 10, so the last gap may
        // be the shorter one. When the step dwarfs the length the sum rounds to 1, and fmax still
        // keeps both ends.
        const double needed = std::fmax(std::ceil(length / step + 1), 2);
        if (needed > std::numeric_limits<int>::max())
            return 0;
        count = static_cast<int>(needed);
        if (count > n)
            return -count;
    } else {
        step = length / (n - 1);
    }

    // One line object serves the whole segment here; the other kinds start afresh from the first
    // point for each distance.
    if (functions.coordinate == pe_geodesic_coordinate) {
        const Pe_geodesic_line line(a, e2, lam1, phi1, azimuth);
        for (int i = 1; i < count - 1; ++i) {
            const pe_lam_phi_t point = line.position(i * step);
            points[i][0] = point.lam;
            points[i][1] = point.phi;
        }
    } else {
        for (int i = 1; i < count - 1; ++i)
            functions.coordinate(a, e2, lam1, phi1, i * step, azimuth, &points[i][0],
                                 &points[i][1]);
    }
    // The ends are the given ones, not computed ones, so segments that share a point meet without
    // a gap from rounding.
    points[0][0] = lam1;
    points[0][1] = phi1;
    points[count - 1][0] = lam2;
    points[count - 1][1] = phi2;
    return count;
}

int pe_geodesic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                double phi2, double (*points)[2], double step, int n) {
    return pe_geodetic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n,
                                       PE_LINE_GEODESIC);
}

int pe_loxodrome_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                 double phi2, double (*points)[2], double step, int n) {
    return pe_geodetic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n,
                                       PE_LINE_LOXODROME);
}

int pe_great_elliptic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                      double phi2, double (*points)[2], double step, int n) {
    return pe_geodetic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n,
                                       PE_LINE_GREAT_ELLIPTIC);
}

int pe_normal_section_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                      double phi2, double (*points)[2], double step, int n) {
    return pe_geodetic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n,
                                       PE_LINE_NORMAL_SECTION);
}
