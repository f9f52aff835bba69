#pragma once

struct pe_lam_phi_t {
    double lam, phi; // longitude and latitude in radians
};

struct pe_sin_cos_t {
    double sin, cos;
};

// The geodesic that starts at one point in one direction, with the conventions of lines.h.
//
// Holds the series coefficients of the line, so that any number of positions on it cost one
// evaluation each. Method: Karney, "Algorithms for geodesics", 2013, section 3; the error stays
// below 15 nm on Earth, and below 2 mm up to a flattening of 1/10.
class Pe_geodesic_line {
public:
    Pe_geodesic_line(double a, double e2, double lam, double phi, double azimuth);

    // The point `distance` along the line, in the unit of `a`; negative distances go backwards.
    pe_lam_phi_t position(double distance) const;

    struct Crossing {
        pe_lam_phi_t point;
        double distance;
        double back_azimuth; // along this line towards its start
    };

    // The first point ahead that lies `span` of longitude, from 0 to π, away from the start. The
    // line must not be a meridian.
    Crossing after_longitude(double span) const;

    // The first point ahead on the equator. The line must not lead away from it.
    Crossing at_equator() const;

private:
    // Arcs are measured on the auxiliary sphere: `arc` from the start, `sigma` from the node.
    pe_lam_phi_t point_at(double arc, pe_sin_cos_t sigma) const;
    double longitude_lag(double arc, pe_sin_cos_t sigma) const;
    double scaled_distance(double arc, pe_sin_cos_t sigma) const;
    Crossing crossing_at(double arc) const;

    double e2_;
    double b_over_a_;
    double epsilon_; // the series' variable
    double origin_, meridian_;
    pe_sin_cos_t beta1_, alpha1_; // parametric latitude and azimuth at the start
    pe_sin_cos_t alpha0_;         // azimuth at the node
    pe_sin_cos_t sigma1_, tau1_;  // the start's arc from the node, and its distance as an angle
    double radius_;               // distance per radian of tau
    double tau_minus_sigma1_;
    double arc_series_[6];
    double lag_factor_, lag1_;
    double lag_series_[5];
};
