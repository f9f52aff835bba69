/*
 * Keeps one list of names and turns it into declarations, so that the horizon vectors are listed
 * in a single place. The list is a macro that takes another macro and applies it to each name;
 * here it is applied once, to declare the matching constants in Pe_horizons. It stays defined
 * afterwards, so a source that includes this header can expand it again with a macro of its own,
 * for instance to fill a table in the same order. Nothing is defined here: a name in the list only
 * promises an object, and the linker misses it only where it is used.
 */
#pragma once

// The entries of the horizon registry, in the order of the projections' names. Each is defined in
// the file of its family.

#include "core/pe_rs/horizons/horizon_list.h"

// Entries stand side by side without commas, so the macro passed as X has to bring its own
// punctuation: a semicolon for declarations, a comma for the elements of an array. A new name goes
// at its place in the order, since a table expanded from the list takes its order from here. Every
// line but the last ends in a backslash, and a name added at the end needs one on the line before
// it. A // comment among the entries would swallow the rest of the list, because lines are joined
// before comments are removed.
#define PE_HORIZON_VECTORS(X)                                                                      \
    X(aitoff)                                                                                      \
    X(albers)                                                                                      \
    X(azimuthal_equidistant)                                                                       \
    X(azimuthal_equidistant_auxs)                                                                  \
    X(behrmann)                                                                                    \
    X(berghaus_star)                                                                               \
    X(bonne)                                                                                       \
    X(cassini)                                                                                     \
    X(craster_parabolic)                                                                           \
    X(cube)                                                                                        \
    X(cylindrical_eqarea)                                                                          \
    X(double_stereographic)                                                                        \
    X(eckert_i)                                                                                    \
    X(eckert_ii)                                                                                   \
    X(eckert_iii)                                                                                  \
    X(eckert_iv)                                                                                   \
    X(eckert_iv_auxs)                                                                              \
    X(eckert_v)                                                                                    \
    X(eckert_vi)                                                                                   \
    X(eckert_vi_auxs)                                                                              \
    X(equidistant_conic)                                                                           \
    X(equidistant_cylindrical)                                                                     \
    X(equidistant_cylindrical_auxs)                                                                \
    X(equidistant_cylindrical_ellipsoidal)                                                         \
    X(flat_polar_quartic)                                                                          \
    X(fuller)                                                                                      \
    X(gall_stereographic)                                                                          \
    X(gauss_kruger)                                                                                \
    X(gnomonic)                                                                                    \
    X(gnomonic_auxs)                                                                               \
    X(goode_homolosine)                                                                            \
    X(hammer_aitoff)                                                                               \
    X(hotine_azimuth_center)                                                                       \
    X(hotine_azimuth_natorigin)                                                                    \
    X(hotine_two_point_center)                                                                     \
    X(hotine_two_point_natorigin)                                                                  \
    X(igac_plano_cartesiano)                                                                       \
    X(krovak)                                                                                      \
    X(laborde)                                                                                     \
    X(lambert_azimuthal_eqarea)                                                                    \
    X(lambert_azimuthal_eqarea_auxs)                                                               \
    X(lambert_conformal_conic)                                                                     \
    X(local)                                                                                       \
    X(loximuthal)                                                                                  \
    X(mercator)                                                                                    \
    X(mercator_auxs)                                                                               \
    X(miller_cylindrical)                                                                          \
    X(miller_cylindrical_auxs)                                                                     \
    X(mollweide)                                                                                   \
    X(mollweide_auxs)                                                                              \
    X(new_zealand_map_grid)                                                                        \
    X(ney)                                                                                         \
    X(orthographic)                                                                                \
    X(orthographic_auxs)                                                                           \
    X(plate_carree)                                                                                \
    X(polyconic)                                                                                   \
    X(quartic_authalic)                                                                            \
    X(rso_center)                                                                                  \
    X(rso_natorigin)                                                                               \
    X(robinson)                                                                                    \
    X(robinson_tarvin)                                                                             \
    X(sinusoidal)                                                                                  \
    X(stereographic)                                                                               \
    X(stereographic_auxs)                                                                          \
    X(stereographic_north_pole)                                                                    \
    X(stereographic_south_pole)                                                                    \
    X(times)                                                                                       \
    X(transverse_mercator)                                                                         \
    X(transverse_mercator_complex)                                                                 \
    X(two_point_equidistant)                                                                       \
    X(van_der_grinten_i)                                                                           \
    X(van_der_grinten_i_auxs)                                                                      \
    X(vertical_near_side_perspective)                                                              \
    X(winkel_i)                                                                                    \
    X(winkel_ii)                                                                                   \
    X(winkel_tripel)

namespace Pe_horizons {

// Pastes the name between a fixed prefix and suffix: X(bonne) becomes extern const pe_hzn_vector_t
// pe_hzn_bonne_vector. An entry must therefore consist of letters, digits and underscores only,
// spelled as in the name of its object. Without extern this would be a definition, and a const at
// namespace scope has internal linkage by default, so each source file would get an object of its
// own. For the same reason a defining file has to see this declaration first, or say extern
// itself, or the linker will not find its object from other files.
#define PE_HORIZON_DECLARATION(name) extern const pe_hzn_vector_t pe_hzn_##name##_vector;
// Expanded inside the namespace, so the definitions have to be placed in Pe_horizons too; an
// object of the same name elsewhere is a different one. No semicolon follows, as each declaration
// ends with its own. The type pe_hzn_vector_t must be known by this point. The helper macro is
// dropped right after its only use, because macros ignore namespaces and it would otherwise reach
// every file that includes this header. A name listed twice would pass unnoticed here, since a
// repeated extern declaration is legal, but a table would get the entry twice.
PE_HORIZON_VECTORS(PE_HORIZON_DECLARATION)
#undef PE_HORIZON_DECLARATION

} // namespace Pe_horizons
