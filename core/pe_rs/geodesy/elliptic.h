#pragma once

// Elliptic integrals and Jacobi's elliptic functions, in the notation of Abramowitz and Stegun:
// parameter `m` (the squared modulus), amplitude `phi`, characteristic `n`, argument `u`. Arguments
// outside a function's domain give NaN, singular ones a signed infinity.

// Runs the arithmetic-geometric mean from a[0] and b[0] through arrays of `count` values, until the
// half difference c falls below PE_EPS. Returns the last index written.
int pe_agm(double* a, double* b, double* c, int count);

// Carlson's symmetric integrals (Numerische Mathematik 33, 1979). No argument may be negative, and
// at most one zero.
double pe_rf(double x, double y, double z);
double pe_rd(double x, double y, double z);
double pe_rc(double x, double y);
double pe_rj(double x, double y, double z, double p);

// The complete integrals K(m), E(m) and Π(n|m).
double pe_ellint1(double m);
double pe_ellint2(double m);
double pe_ellint3(double n, double m);

// The incomplete integrals F(φ|m), E(φ|m) and Π(n; φ|m) for any real amplitude.
double pe_iellint1amp(double phi, double m);
double pe_iellint2amp(double phi, double m);
double pe_iellint3amp(double n, double phi, double m);

// The same six under their longer names.
inline double pe_elliptic1_complete(double m) {
    return pe_ellint1(m);
}
inline double pe_elliptic2_complete(double m) {
    return pe_ellint2(m);
}
inline double pe_elliptic3_complete(double n, double m) {
    return pe_ellint3(n, m);
}
inline double pe_elliptic1(double phi, double m) {
    return pe_iellint1amp(phi, m);
}
inline double pe_elliptic2(double phi, double m) {
    return pe_iellint2amp(phi, m);
}
inline double pe_elliptic3(double n, double phi, double m) {
    return pe_iellint3amp(n, phi, m);
}

// The amplitude am(u|m), Jacobi's epsilon function E(am u|m), and Π(n; am u|m).
double pe_iellint1(double u, double m);
double pe_iellint2(double u, double m);
double pe_iellint3(double n, double u, double m);

struct pe_jacobi_t {
    double sn, cn, dn;
};

// All three Jacobi functions for the price of one.
pe_jacobi_t pe_jacobi(double u, double m);

inline double pe_sn(double u, double m) {
    return pe_jacobi(u, m).sn;
}
inline double pe_cn(double u, double m) {
    return pe_jacobi(u, m).cn;
}
inline double pe_dn(double u, double m) {
    return pe_jacobi(u, m).dn;
}

// sn, cn, dn and the epsilon function of u = x + iy.
void pe_zsn(double x, double y, double m, double* re, double* im);
void pe_zcn(double x, double y, double m, double* re, double* im);
void pe_zdn(double x, double y, double m, double* re, double* im);
void pe_ziellint2(double x, double y, double m, double* re, double* im);
