#pragma once

namespace Vorl_runtimecore::Geometry {

// Special functions, good to a few units in the last place. Pure; nothing throws.
//
// The elliptic integrals take the parameter `m` <= 1, the square of the modulus: 1 - (b / a)^2 for
// an ellipse. `complete_e` is complete_ellipticE(m), or NaN to have it computed.
struct Math_utils {
    // E(m) = E(pi / 2 | m).
    static double complete_ellipticE(double m);

    // E(phi | m), the integral of sqrt(1 - m sin^2) from 0 to any real `phi`.
    static double ellipticE(double phi, double m, double complete_e);

    // The phi at which E(phi | m) is `length`.
    static double inverse_ellipticE(double length, double m, double complete_e);

    // Li2(x); every x >= 1 gives the value at 1.
    static double dilogarithm(double x);

    // Li2(e z) / e, accurate down to its limit z at e = 0.
    static double dilogarithm_ez_over_e(double z, double e);

    // atanh(u) / u, accurate down to its limit 1 at u = 0.
    static double atanh_u_over_u(double u);
};

struct Math_utils_helper {
    // Carlson's symmetric integral R_D, for x, y >= 0, not both 0, and z > 0.
    static double rd(double x, double y, double z);
};

} // namespace Vorl_runtimecore::Geometry
