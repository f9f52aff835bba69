#pragma once

// A function of `x`; `data` is whatever the caller gave pe_zeroin.
using pe_zeroin_fn = double (*)(const double* data, double x);

// The root of `f` in [0, π/2], by Brent's method ("Algorithms for minimization without
// derivatives", 1973), to 6e-15. Where a monotone `f` has none, the end at which |f| is smaller.
double pe_zeroin(const double* data, pe_zeroin_fn f);
