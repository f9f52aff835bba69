/*
 * Declares the forward, inverse and constants functions of the projections from two lists of
 * stems, so that a projection is added by one line in the right list. The bodies come from
 * elsewhere, for instance from the PE_DEFINE macros of projection_class.h, which paste the same
 * stem into the same names. A caller with many batches of points fills a constants record once and
 * hands its doubles to both directions; a caller without one passes null, and the directions made
 * by those macros then compute the constants anew in each call. Points are converted in place, so
 * the input is gone afterwards.
 */
#pragma once

// The functions of each projection, with the signatures of objects/functions.h:
// `pe_prj_mercator_fwd`, `pe_prj_mercator_inv`, `pe_prj_mercator_constants` and so on. They keep no
// state, and without constants they allocate nothing.
//
// A constants record serves only the projection, spheroid and parameters that it was filled for.
// Its layout is private, except that an oblique Mercator of Hotine's kind starts with B, ln E, the
// longitude of its natural origin, and the sine and cosine of the azimuth there. `hotine_azimuth`
// and `hotine_two_point` are those without their grid: x runs across the central line, y along it
// from the natural origin.

#include "core/pe_rs/objects/functions.h"

#include <type_traits>

// Applies the macro X to each stem whose projection has a constants function as well as the two
// directions. The stem is pasted into function names, so it must be spelled exactly as in the
// definition, and the choice of list must agree with the defining macro: PE_DEFINE_PROJECTION for
// this one, PE_DEFINE_PLAIN_PROJECTION for the other. A stem listed here without a constants
// function still compiles, and fails only when something that uses the function is linked. The
// order has no effect on the declarations. Lines are joined before comments are removed, so a stem
// commented out with two slashes would take all those after it along.
#define PE_PROJECTIONS_WITH_CONSTANTS(X)                                                           \
    X(albers)                                                                                      \
    X(azimuthal_equidistant)                                                                       \
    X(azimuthal_equidistant_auxs)                                                                  \
    X(behrmann)                                                                                    \
    X(bonne)                                                                                       \
    X(cassini)                                                                                     \
    X(craster_parabolic)                                                                           \
    X(cylindrical_eqarea)                                                                          \
    X(double_stereographic)                                                                        \
    X(eckert_iv_auxs)                                                                              \
    X(eckert_vi_auxs)                                                                              \
    X(equidistant_conic)                                                                           \
    X(equidistant_cylindrical_auxs)                                                                \
    X(equidistant_cylindrical_ellipsoidal)                                                         \
    X(flat_polar_quartic)                                                                          \
    X(gall_stereographic)                                                                          \
    X(gauss_kruger)                                                                                \
    X(gnomonic)                                                                                    \
    X(gnomonic_auxs)                                                                               \
    X(goode_homolosine)                                                                            \
    X(hotine_azimuth)                                                                              \
    X(hotine_azimuth_center)                                                                       \
    X(hotine_azimuth_natorigin)                                                                    \
    X(hotine_two_point)                                                                            \
    X(hotine_two_point_center)                                                                     \
    X(hotine_two_point_natorigin)                                                                  \
    X(igac_plano_cartesiano)                                                                       \
    X(krovak)                                                                                      \
    X(laborde)                                                                                     \
    X(lambert_azimuthal_eqarea)                                                                    \
    X(lambert_azimuthal_eqarea_auxs)                                                               \
    X(lambert_conformal_conic)                                                                     \
    X(local)                                                                                       \
    X(mercator)                                                                                    \
    X(mercator_auxs)                                                                               \
    X(miller_cylindrical_auxs)                                                                     \
    X(mollweide)                                                                                   \
    X(mollweide_auxs)                                                                              \
    X(neys)                                                                                        \
    X(orthographic)                                                                                \
    X(orthographic_auxs)                                                                           \
    X(polyconic)                                                                                   \
    X(robinson)                                                                                    \
    X(rso_center)                                                                                  \
    X(rso_natorigin)                                                                               \
    X(sinusoidal)                                                                                  \
    X(stereographic)                                                                               \
    X(stereographic_auxs)                                                                          \
    X(stereographic_np)                                                                            \
    X(stereographic_sp)                                                                            \
    X(times)                                                                                       \
    X(tm_complex)                                                                                  \
    X(transverse_mercator)                                                                         \
    X(van_der_grinten_i_auxs)                                                                      \
    X(vertical_ns_perspective)                                                                     \
    X(winkel_tripel)

// Applies X to each stem that has only the two directions. Variants are separate stems:
// `eckert_iv` is here, while `eckert_iv_auxs` is in the list above. With the macros of
// projection_class.h the constants are computed once per call, not once per point, so 1000 points
// in one call cost one computation and 1000 calls with one point each cost 1000. Such functions
// take any non-null `dvals` for an object of their own class, so these projections must be given
// null there, never the record of a related projection.
#define PE_PLAIN_PROJECTIONS(X)                                                                    \
    X(aitoff)                                                                                      \
    X(berghaus_star)                                                                               \
    X(cube)                                                                                        \
    X(eckert_i)                                                                                    \
    X(eckert_ii)                                                                                   \
    X(eckert_iii)                                                                                  \
    X(eckert_iv)                                                                                   \
    X(eckert_v)                                                                                    \
    X(eckert_vi)                                                                                   \
    X(equidistant_cylindrical)                                                                     \
    X(fuller)                                                                                      \
    X(hammer_aitoff)                                                                               \
    X(loximuthal)                                                                                  \
    X(miller_cylindrical)                                                                          \
    X(new_zealand_map_grid)                                                                        \
    X(plate_carree)                                                                                \
    X(quartic_authalic)                                                                            \
    X(robinson_tarvin)                                                                             \
    X(two_point_equidistant)                                                                       \
    X(van_der_grinten_i)                                                                           \
    X(winkel_i)                                                                                    \
    X(winkel_ii)

// For `cube` this gives pe_prj_cube_fwd and pe_prj_cube_inv. The type in functions.h is a pointer
// to a function, and stripping the pointer leaves the function type, which declares functions;
// with the pointer left on, each source that includes the header would define two variables
// instead. A definition whose parameters differ from that type becomes an overload, and the
// function declared here stays undefined.
#define PE_DECLARE_DIRECTIONS(stem)                                                                \
    std::remove_pointer_t<pe_prj_func> pe_prj_##stem##_fwd, pe_prj_##stem##_inv;
// When made by PE_DEFINE_PROJECTION, the function returns the number of doubles stored, or -1 for
// a null record, parameters that the projection finds impossible, or lack of memory. Both arrays
// are allocated before either is handed to the record, so a failure leaves the record as it was. A
// class of five doubles, for example, stores the integers 2 and 5 and returns 5.
#define PE_DECLARE_CONSTANTS(stem)                                                                 \
    std::remove_pointer_t<pe_prj_constants_func> pe_prj_##stem##_constants;
// The helper macros are passed by name and expand only once the list has put a stem behind them.
// They bring their own semicolons, so none follow here. The helpers are removed afterwards, but
// the two lists stay defined, and a source that includes this header can apply a macro of its own
// to them.
PE_PLAIN_PROJECTIONS(PE_DECLARE_DIRECTIONS)
PE_PROJECTIONS_WITH_CONSTANTS(PE_DECLARE_DIRECTIONS)
PE_PROJECTIONS_WITH_CONSTANTS(PE_DECLARE_CONSTANTS)
#undef PE_DECLARE_DIRECTIONS
#undef PE_DECLARE_CONSTANTS
