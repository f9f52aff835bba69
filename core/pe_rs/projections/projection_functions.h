#pragma once

// The functions of each projection, with the signatures of objects/functions.h:
// `pe_prj_mercator_fwd`, `pe_prj_mercator_inv`, `pe_prj_mercator_constants` and so on. They keep no
// state, and without constants they allocate nothing.
//
// A constants record serves only the projection, spheroid and parameters that it was filled for.
// Its layout is private, except that the third double of an oblique Mercator of Hotine's kind is
// the longitude of its natural origin. `hotine_azimuth` and `hotine_two_point` are those without
// their grid: x runs across the central line, y along it from the natural origin.

#include "core/pe_rs/objects/functions.h"

#include <type_traits>

#define PE_PROJECTIONS_WITH_CONSTANTS(X)                                                           \
    X(albers)                                                                                      \
    X(behrmann)                                                                                    \
    X(bonne)                                                                                       \
    X(cassini)                                                                                     \
    X(cylindrical_eqarea)                                                                          \
    X(double_stereographic)                                                                        \
    X(equidistant_conic)                                                                           \
    X(equidistant_cylindrical_auxs)                                                                \
    X(equidistant_cylindrical_ellipsoidal)                                                         \
    X(gall_stereographic)                                                                          \
    X(gauss_kruger)                                                                                \
    X(lambert_conformal_conic)                                                                     \
    X(mercator)                                                                                    \
    X(mercator_auxs)                                                                               \
    X(miller_cylindrical_auxs)                                                                     \
    X(neys)                                                                                        \
    X(polyconic)                                                                                   \
    X(sinusoidal)                                                                                  \
    X(stereographic)                                                                               \
    X(stereographic_auxs)                                                                          \
    X(stereographic_np)                                                                            \
    X(stereographic_sp)                                                                            \
    X(times)                                                                                       \
    X(tm_complex)                                                                                  \
    X(transverse_mercator)

#define PE_PLAIN_PROJECTIONS(X)                                                                    \
    X(equidistant_cylindrical)                                                                     \
    X(miller_cylindrical)                                                                          \
    X(plate_carree)

#define PE_DECLARE_DIRECTIONS(stem)                                                                \
    std::remove_pointer_t<pe_prj_func> pe_prj_##stem##_fwd, pe_prj_##stem##_inv;
#define PE_DECLARE_CONSTANTS(stem)                                                                 \
    std::remove_pointer_t<pe_prj_constants_func> pe_prj_##stem##_constants;
PE_PLAIN_PROJECTIONS(PE_DECLARE_DIRECTIONS)
PE_PROJECTIONS_WITH_CONSTANTS(PE_DECLARE_DIRECTIONS)
PE_PROJECTIONS_WITH_CONSTANTS(PE_DECLARE_CONSTANTS)
#undef PE_DECLARE_DIRECTIONS
#undef PE_DECLARE_CONSTANTS
