#pragma once

#include "core/pe_rs/facade/numbers.h"
#include "core/pe_rs/geodesy/latitudes.h"
#include "core/pe_rs/geodesy/lines.h"
#include "core/pe_rs/geodesy/radii.h"

namespace VORL_Kartix_PE {

// Lines on a spheroid; conventions and meanings are those of core/pe_rs/geodesy/lines.h.
class PeLineType {
public:
    PeLineType() = delete;

    static void geodetic_distance(double a, double e2, double lam1, double phi1, double lam2,
                                  double phi2, PeDouble* distance, PeDouble* az12, PeDouble* az21,
                                  int type) {
        pe_geodetic_distance(a, e2, lam1, phi1, lam2, phi2, PeDouble::slot(distance),
                             PeDouble::slot(az12), PeDouble::slot(az21), type);
    }
    static void geodesic_distance(double a, double e2, double lam1, double phi1, double lam2,
                                  double phi2, PeDouble* distance, PeDouble* az12, PeDouble* az21) {
        pe_geodesic_distance(a, e2, lam1, phi1, lam2, phi2, PeDouble::slot(distance),
                             PeDouble::slot(az12), PeDouble::slot(az21));
    }
    static void loxodrome_distance(double a, double e2, double lam1, double phi1, double lam2,
                                   double phi2, PeDouble* distance, PeDouble* az12,
                                   PeDouble* az21) {
        pe_loxodrome_distance(a, e2, lam1, phi1, lam2, phi2, PeDouble::slot(distance),
                              PeDouble::slot(az12), PeDouble::slot(az21));
    }
    static void great_elliptic_distance(double a, double e2, double lam1, double phi1, double lam2,
                                        double phi2, PeDouble* distance, PeDouble* az12,
                                        PeDouble* az21) {
        pe_great_elliptic_distance(a, e2, lam1, phi1, lam2, phi2, PeDouble::slot(distance),
                                   PeDouble::slot(az12), PeDouble::slot(az21));
    }
    static void normal_section_distance(double a, double e2, double lam1, double phi1, double lam2,
                                        double phi2, PeDouble* distance, PeDouble* az12,
                                        PeDouble* az21) {
        pe_normal_section_distance(a, e2, lam1, phi1, lam2, phi2, PeDouble::slot(distance),
                                   PeDouble::slot(az12), PeDouble::slot(az21));
    }

    static void geodetic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                    double azimuth, PeDouble* lam2, PeDouble* phi2, int type) {
        pe_geodetic_coordinate(a, e2, lam1, phi1, distance, azimuth, PeDouble::slot(lam2),
                               PeDouble::slot(phi2), type);
    }
    static void geodesic_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                    double azimuth, PeDouble* lam2, PeDouble* phi2) {
        pe_geodesic_coordinate(a, e2, lam1, phi1, distance, azimuth, PeDouble::slot(lam2),
                               PeDouble::slot(phi2));
    }
    static void loxodrome_coordinate(double a, double e2, double lam1, double phi1, double distance,
                                     double azimuth, PeDouble* lam2, PeDouble* phi2) {
        pe_loxodrome_coordinate(a, e2, lam1, phi1, distance, azimuth, PeDouble::slot(lam2),
                                PeDouble::slot(phi2));
    }
    static void great_elliptic_coordinate(double a, double e2, double lam1, double phi1,
                                          double distance, double azimuth, PeDouble* lam2,
                                          PeDouble* phi2) {
        pe_great_elliptic_coordinate(a, e2, lam1, phi1, distance, azimuth, PeDouble::slot(lam2),
                                     PeDouble::slot(phi2));
    }
    static void normal_section_coordinate(double a, double e2, double lam1, double phi1,
                                          double distance, double azimuth, PeDouble* lam2,
                                          PeDouble* phi2) {
        pe_normal_section_coordinate(a, e2, lam1, phi1, distance, azimuth, PeDouble::slot(lam2),
                                     PeDouble::slot(phi2));
    }

    static int geodetic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                        double phi2, double (*points)[2], double step, int n,
                                        int type) {
        return pe_geodetic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n, type);
    }
    static int geodesic_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                        double phi2, double (*points)[2], double step, int n) {
        return pe_geodesic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n);
    }
    static int loxodrome_densify_segment(double a, double e2, double lam1, double phi1, double lam2,
                                         double phi2, double (*points)[2], double step, int n) {
        return pe_loxodrome_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n);
    }
    static int great_elliptic_densify_segment(double a, double e2, double lam1, double phi1,
                                              double lam2, double phi2, double (*points)[2],
                                              double step, int n) {
        return pe_great_elliptic_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n);
    }
    static int normal_section_densify_segment(double a, double e2, double lam1, double phi1,
                                              double lam2, double phi2, double (*points)[2],
                                              double step, int n) {
        return pe_normal_section_densify_segment(a, e2, lam1, phi1, lam2, phi2, points, step, n);
    }

    static void geodesic_longitude_intersect(double a, double e2, double lam1, double phi1,
                                             double azimuth, double lam, PeDouble* phi,
                                             PeDouble* distance, PeDouble* azimuth_used,
                                             PeDouble* back_azimuth) {
        pe_geodesic_longitude_intersect(a, e2, lam1, phi1, azimuth, lam, PeDouble::slot(phi),
                                        PeDouble::slot(distance), PeDouble::slot(azimuth_used),
                                        PeDouble::slot(back_azimuth));
    }
    static void geodesic_equator_intersect(double a, double e2, double lam1, double phi1,
                                           double azimuth, PeDouble* lam, PeDouble* distance,
                                           PeDouble* azimuth_used, PeDouble* back_azimuth) {
        pe_geodesic_equator_intersect(a, e2, lam1, phi1, azimuth, PeDouble::slot(lam),
                                      PeDouble::slot(distance), PeDouble::slot(azimuth_used),
                                      PeDouble::slot(back_azimuth));
    }
};

// The formulas of angles.h, radii.h and latitudes.h in core/pe_rs/geodesy.
class PeMath {
public:
    PeMath() = delete;

    static double delta(double x) { return pe_delta(x); }
    static double delta_center(double x, double center) { return pe_delta_center(x, center); }
    static double w(double e2, double phi) { return pe_w(e2, phi); }
    static double m(double a, double e2, double phi) { return pe_m(a, e2, phi); }
    static double n(double a, double e2, double phi) { return pe_n(a, e2, phi); }
    static double auth_r(double a, double e2) { return pe_auth_r(a, e2); }
    static double rect_r(double a, double e2) { return pe_rect_r(a, e2); }
    static double q(double a, double e2, double phi) { return pe_q(a, e2, phi); }
    static double q90(double a, double e2) { return pe_q90(a, e2); }

    static double phi_to_chi(double e2, double phi) { return pe_phi_to_chi(e2, phi); }
    static double chi_to_phi(double e2, double chi) { return pe_chi_to_phi(e2, chi); }
    static double phi_to_beta(double e2, double phi) { return pe_phi_to_beta(e2, phi); }
    static double beta_to_phi(double e2, double beta) { return pe_beta_to_phi(e2, beta); }
    static double phi_to_mu(double e2, double phi) { return pe_phi_to_mu(e2, phi); }
    static double mu_to_phi(double e2, double mu) { return pe_mu_to_phi(e2, mu); }
    static double phi_to_eta(double e2, double phi) { return pe_phi_to_eta(e2, phi); }
    static double eta_to_phi(double e2, double eta) { return pe_eta_to_phi(e2, eta); }
    static double phi_to_phig(double e2, double phi) { return pe_phi_to_phig(e2, phi); }
    static double phig_to_phi(double e2, double phig) { return pe_phig_to_phi(e2, phig); }

    static void cart_to_curv(double a, double e2, double x, double y, double z, PeDouble* phi,
                             PeDouble* lam, PeDouble* h) {
        pe_cart_to_curv(a, e2, x, y, z, PeDouble::slot(phi), PeDouble::slot(lam),
                        PeDouble::slot(h));
    }
    static void curv_to_cart(double a, double e2, double phi, double lam, double h, PeDouble* x,
                             PeDouble* y, PeDouble* z) {
        pe_curv_to_cart(a, e2, phi, lam, h, PeDouble::slot(x), PeDouble::slot(y),
                        PeDouble::slot(z));
    }
    static double lune_surface_area(double a, double e2, double phi1, double phi2,
                                    double delta_lam) {
        return pe_lune_surface_area(a, e2, phi1, phi2, delta_lam);
    }
};

} // namespace VORL_Kartix_PE
