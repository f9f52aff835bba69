// The entries of the projection registry.

#include "core/pe_rs/projections/parameter_rules.h"
#include "core/pe_rs/projections/projection_functions.h"
#include "core/pe_rs/projections/projection_list.h"

namespace {

namespace Rules = Pe_registry::Rules;

// Builds one row at compile time, spreading a rule set over valid, comp and parm so that a row
// cannot mix checks from two sets by accident. The returned list is positional and must follow the
// member order of pe_prj_vector_t. fwd and inv have the same type, so exchanging them, here or in
// a row, compiles without complaint and turns the projection round. Authority and version are the
// same for each row. Leaving out the last argument stores a null constants pointer.
constexpr pe_prj_vector_t projection_row(int code, const char* name,
                                         Pe_registry::Parameter_rules rules, pe_prj_func fwd,
                                         pe_prj_func inv,
                                         pe_prj_constants_func constants = nullptr) {
    return {code,
            Pe_registry::own_authority,
            Pe_registry::own_version,
            name,
            fwd,
            inv,
            constants,
            rules.valid,
            rules.comp,
            rules.parm};
}

} // namespace

// With constinit a row that cannot be computed at compile time is an error, so rows are ready
// before any start-up code in other files looks one up. The extern declarations in the header give
// these const objects external linkage; without them each would be private to this file and users
// elsewhere would fail to link. Here five arguments are given, so constants is null and
// pe_projlist_get_constfunc returns null for code 43043.
constinit const pe_prj_vector_t pe_prj_aitoff_vector =
    projection_row(43043, "Aitoff", Rules::world, pe_prj_aitoff_fwd, pe_prj_aitoff_inv);
// Shares Rules::conic with Equidistant_Conic, 43027, so a change to that set reaches both rows.
constinit const pe_prj_vector_t pe_prj_albers_vector = projection_row(
    43007, "Albers", Rules::conic, pe_prj_albers_fwd, pe_prj_albers_inv, pe_prj_albers_constants);
// Rules::with_origin also serves Lambert_Azimuthal_Equal_Area and Polyconic.
constinit const pe_prj_vector_t pe_prj_azimuthal_equidistant_vector = projection_row(
    43032, "Azimuthal_Equidistant", Rules::with_origin, pe_prj_azimuthal_equidistant_fwd,
    pe_prj_azimuthal_equidistant_inv, pe_prj_azimuthal_equidistant_constants);
// An auxiliary sphere row takes the code of its plain row plus 100: 43032 gives 43132. All twelve
// such rows keep to this, use a rule set ending in _auxs and supply a constants function, even
// where the plain row has none.
constinit const pe_prj_vector_t pe_prj_azimuthal_equidistant_auxs_vector =
    projection_row(43132, "Azimuthal_Equidistant_Auxiliary_Sphere", Rules::with_origin_auxs,
                   pe_prj_azimuthal_equidistant_auxs_fwd, pe_prj_azimuthal_equidistant_auxs_inv,
                   pe_prj_azimuthal_equidistant_auxs_constants);
// Rules::world says nothing about constants: Behrmann has a constants function while Aitoff, with
// the same rules, has none.
constinit const pe_prj_vector_t pe_prj_behrmann_vector =
    projection_row(43017, "Behrmann", Rules::world, pe_prj_behrmann_fwd, pe_prj_behrmann_inv,
                   pe_prj_behrmann_constants);
// The only row that uses Rules::berghaus, so that set can change without touching another
// projection.
constinit const pe_prj_vector_t pe_prj_berghaus_star_vector = projection_row(
    43060, "Berghaus_Star", Rules::berghaus, pe_prj_berghaus_star_fwd, pe_prj_berghaus_star_inv);
// Rules::one_parallel is shared by nine rows, from Bonne to Winkel_Tripel, so test them all after
// changing it.
constinit const pe_prj_vector_t pe_prj_bonne_vector =
    projection_row(43024, "Bonne", Rules::one_parallel, pe_prj_bonne_fwd, pe_prj_bonne_inv,
                   pe_prj_bonne_constants);
// Rules::scaled is shared by six rows: this one, Double_Stereographic, Gauss_Kruger, Stereographic
// and the two Transverse_Mercator rows.
constinit const pe_prj_vector_t pe_prj_cassini_vector =
    projection_row(43028, "Cassini", Rules::scaled, pe_prj_cassini_fwd, pe_prj_cassini_inv,
                   pe_prj_cassini_constants);
constinit const pe_prj_vector_t pe_prj_craster_parabolic_vector =
    projection_row(43046, "Craster_Parabolic", Rules::world, pe_prj_craster_parabolic_fwd,
                   pe_prj_craster_parabolic_inv, pe_prj_craster_parabolic_constants);
// Shares its rules with Goode_Homolosine, but only that row has constants to compute ahead.
constinit const pe_prj_vector_t pe_prj_cube_vector =
    projection_row(43055, "Cube", Rules::interrupted, pe_prj_cube_fwd, pe_prj_cube_inv);
// Behrmann is a special case of this projection with a fixed parallel, yet it has its own code and
// row, so a lookup of one does not return the other.
constinit const pe_prj_vector_t pe_prj_cylindrical_eqarea_vector = projection_row(
    43034, "Cylindrical_Equal_Area", Rules::one_parallel, pe_prj_cylindrical_eqarea_fwd,
    pe_prj_cylindrical_eqarea_inv, pe_prj_cylindrical_eqarea_constants);
constinit const pe_prj_vector_t pe_prj_double_stereographic_vector =
    projection_row(43038, "Double_Stereographic", Rules::scaled, pe_prj_double_stereographic_fwd,
                   pe_prj_double_stereographic_inv, pe_prj_double_stereographic_constants);
constinit const pe_prj_vector_t pe_prj_eckert_i_vector =
    projection_row(43015, "Eckert_I", Rules::world, pe_prj_eckert_i_fwd, pe_prj_eckert_i_inv);
// "Eckert_I" is the beginning of this name and of two more, so a name search has to compare whole
// names, not prefixes.
constinit const pe_prj_vector_t pe_prj_eckert_ii_vector =
    projection_row(43014, "Eckert_II", Rules::world, pe_prj_eckert_ii_fwd, pe_prj_eckert_ii_inv);
constinit const pe_prj_vector_t pe_prj_eckert_iii_vector =
    projection_row(43013, "Eckert_III", Rules::world, pe_prj_eckert_iii_fwd, pe_prj_eckert_iii_inv);
constinit const pe_prj_vector_t pe_prj_eckert_iv_vector =
    projection_row(43012, "Eckert_IV", Rules::world, pe_prj_eckert_iv_fwd, pe_prj_eckert_iv_inv);
// The plain Eckert_IV row has no constants function but this one does. Copying the plain row and
// forgetting the sixth argument would still compile and leave the pointer null.
constinit const pe_prj_vector_t pe_prj_eckert_iv_auxs_vector = projection_row(
    43112, "Eckert_IV_Auxiliary_Sphere", Rules::world_auxs, pe_prj_eckert_iv_auxs_fwd,
    pe_prj_eckert_iv_auxs_inv, pe_prj_eckert_iv_auxs_constants);
constinit const pe_prj_vector_t pe_prj_eckert_v_vector =
    projection_row(43011, "Eckert_V", Rules::world, pe_prj_eckert_v_fwd, pe_prj_eckert_v_inv);
constinit const pe_prj_vector_t pe_prj_eckert_vi_vector =
    projection_row(43010, "Eckert_VI", Rules::world, pe_prj_eckert_vi_fwd, pe_prj_eckert_vi_inv);
// 43010 plus 100. As with Eckert_IV, only the auxiliary sphere row has a constants function.
constinit const pe_prj_vector_t pe_prj_eckert_vi_auxs_vector = projection_row(
    43110, "Eckert_VI_Auxiliary_Sphere", Rules::world_auxs, pe_prj_eckert_vi_auxs_fwd,
    pe_prj_eckert_vi_auxs_inv, pe_prj_eckert_vi_auxs_constants);
constinit const pe_prj_vector_t pe_prj_equidistant_conic_vector =
    projection_row(43027, "Equidistant_Conic", Rules::conic, pe_prj_equidistant_conic_fwd,
                   pe_prj_equidistant_conic_inv, pe_prj_equidistant_conic_constants);
// One of three rows for this projection. This one has no constants function; the auxiliary sphere
// and ellipsoidal rows do.
constinit const pe_prj_vector_t pe_prj_equidistant_cylindrical_vector =
    projection_row(43002, "Equidistant_Cylindrical", Rules::one_parallel,
                   pe_prj_equidistant_cylindrical_fwd, pe_prj_equidistant_cylindrical_inv);
constinit const pe_prj_vector_t pe_prj_equidistant_cylindrical_auxs_vector =
    projection_row(43102, "Equidistant_Cylindrical_Auxiliary_Sphere", Rules::one_parallel_auxs,
                   pe_prj_equidistant_cylindrical_auxs_fwd, pe_prj_equidistant_cylindrical_auxs_inv,
                   pe_prj_equidistant_cylindrical_auxs_constants);
// Takes the same rules as the plain row, so the two differ in their functions and not in their
// parameter checks. It is not an auxiliary sphere row, so its code is 43061 and not the plain code
// plus 100.
constinit const pe_prj_vector_t pe_prj_equidistant_cylindrical_ellipsoidal_vector = projection_row(
    43061, "Equidistant_Cylindrical_Ellipsoidal", Rules::one_parallel,
    pe_prj_equidistant_cylindrical_ellipsoidal_fwd, pe_prj_equidistant_cylindrical_ellipsoidal_inv,
    pe_prj_equidistant_cylindrical_ellipsoidal_constants);
constinit const pe_prj_vector_t pe_prj_flat_polar_quartic_vector =
    projection_row(43045, "Flat_Polar_Quartic", Rules::world, pe_prj_flat_polar_quartic_fwd,
                   pe_prj_flat_polar_quartic_inv, pe_prj_flat_polar_quartic_constants);
// Has a rule set of its own and nothing to compute ahead.
constinit const pe_prj_vector_t pe_prj_fuller_vector =
    projection_row(43052, "Fuller", Rules::fuller, pe_prj_fuller_fwd, pe_prj_fuller_inv);
constinit const pe_prj_vector_t pe_prj_gall_stereographic_vector =
    projection_row(43016, "Gall_Stereographic", Rules::world, pe_prj_gall_stereographic_fwd,
                   pe_prj_gall_stereographic_inv, pe_prj_gall_stereographic_constants);
// Has the same rules as Transverse_Mercator, 43006, but its own code, name and functions, so the
// two remain separate entries for lookup.
constinit const pe_prj_vector_t pe_prj_gauss_kruger_vector =
    projection_row(43005, "Gauss_Kruger", Rules::scaled, pe_prj_gauss_kruger_fwd,
                   pe_prj_gauss_kruger_inv, pe_prj_gauss_kruger_constants);
// Rules::centred is shared with Orthographic, and Rules::centred_auxs with its auxiliary sphere
// row in the same way.
constinit const pe_prj_vector_t pe_prj_gnomonic_vector =
    projection_row(43047, "Gnomonic", Rules::centred, pe_prj_gnomonic_fwd, pe_prj_gnomonic_inv,
                   pe_prj_gnomonic_constants);
constinit const pe_prj_vector_t pe_prj_gnomonic_auxs_vector = projection_row(
    43147, "Gnomonic_Auxiliary_Sphere", Rules::centred_auxs, pe_prj_gnomonic_auxs_fwd,
    pe_prj_gnomonic_auxs_inv, pe_prj_gnomonic_auxs_constants);
// The constants function is what sets this row apart from Cube in shape; callers must not infer it
// from the shared rules.
constinit const pe_prj_vector_t pe_prj_goode_homolosine_vector =
    projection_row(43059, "Goode_Homolosine", Rules::interrupted, pe_prj_goode_homolosine_fwd,
                   pe_prj_goode_homolosine_inv, pe_prj_goode_homolosine_constants);
// A separate entry from Aitoff, 43043, despite the neighbouring code and the shared word in the
// name.
constinit const pe_prj_vector_t pe_prj_hammer_aitoff_vector = projection_row(
    43044, "Hammer_Aitoff", Rules::world, pe_prj_hammer_aitoff_fwd, pe_prj_hammer_aitoff_inv);
// The center and natural origin rows have equal rules, so parameter checks cannot tell them apart.
// The difference lies in the functions alone, and a row that named the other's functions would
// pass every check and give wrong coordinates.
constinit const pe_prj_vector_t pe_prj_hotine_azimuth_center_vector =
    projection_row(43037, "Hotine_Oblique_Mercator_Azimuth_Center", Rules::oblique,
                   pe_prj_hotine_azimuth_center_fwd, pe_prj_hotine_azimuth_center_inv,
                   pe_prj_hotine_azimuth_center_constants);
constinit const pe_prj_vector_t pe_prj_hotine_azimuth_natorigin_vector =
    projection_row(43036, "Hotine_Oblique_Mercator_Azimuth_Natural_Origin", Rules::oblique,
                   pe_prj_hotine_azimuth_natorigin_fwd, pe_prj_hotine_azimuth_natorigin_inv,
                   pe_prj_hotine_azimuth_natorigin_constants);
// The code of its natural origin partner is 43025, ten lower and not next to it, so do not derive
// one from the other.
constinit const pe_prj_vector_t pe_prj_hotine_two_point_center_vector =
    projection_row(43035, "Hotine_Oblique_Mercator_Two_Point_Center", Rules::oblique_two_points,
                   pe_prj_hotine_two_point_center_fwd, pe_prj_hotine_two_point_center_inv,
                   pe_prj_hotine_two_point_center_constants);
// Uses Rules::oblique_two_points like its center partner, not the Rules::oblique of the azimuth
// rows, because the line is given by two points and not by an azimuth.
constinit const pe_prj_vector_t pe_prj_hotine_two_point_natorigin_vector = projection_row(
    43025, "Hotine_Oblique_Mercator_Two_Point_Natural_Origin", Rules::oblique_two_points,
    pe_prj_hotine_two_point_natorigin_fwd, pe_prj_hotine_two_point_natorigin_inv,
    pe_prj_hotine_two_point_natorigin_constants);
// Holds the highest plain code. The plain codes fill 43001 to 43064 without a gap, so 43065 is the
// next one free. Its rules are shared with Vertical_Near_Side_Perspective.
constinit const pe_prj_vector_t pe_prj_igac_plano_cartesiano_vector =
    projection_row(43064, "IGAC_Plano_Cartesiano", Rules::raised, pe_prj_igac_plano_cartesiano_fwd,
                   pe_prj_igac_plano_cartesiano_inv, pe_prj_igac_plano_cartesiano_constants);
// The only row with Rules::krovak, though it has a constants function like the other oblique
// projections here.
constinit const pe_prj_vector_t pe_prj_krovak_vector = projection_row(
    43039, "Krovak", Rules::krovak, pe_prj_krovak_fwd, pe_prj_krovak_inv, pe_prj_krovak_constants);
// Rules::oblique covers four rows: this one, Local and the two Hotine azimuth rows.
constinit const pe_prj_vector_t pe_prj_laborde_vector =
    projection_row(43063, "Laborde_Oblique_Mercator", Rules::oblique, pe_prj_laborde_fwd,
                   pe_prj_laborde_inv, pe_prj_laborde_constants);
constinit const pe_prj_vector_t pe_prj_lambert_azimuthal_eqarea_vector = projection_row(
    43033, "Lambert_Azimuthal_Equal_Area", Rules::with_origin, pe_prj_lambert_azimuthal_eqarea_fwd,
    pe_prj_lambert_azimuthal_eqarea_inv, pe_prj_lambert_azimuthal_eqarea_constants);
// 43033 plus 100. The auxiliary sphere needs its own rule set as well as its own functions, so
// both have to change when a plain row is copied.
constinit const pe_prj_vector_t pe_prj_lambert_azimuthal_eqarea_auxs_vector = projection_row(
    43133, "Lambert_Azimuthal_Equal_Area_Auxiliary_Sphere", Rules::with_origin_auxs,
    pe_prj_lambert_azimuthal_eqarea_auxs_fwd, pe_prj_lambert_azimuthal_eqarea_auxs_inv,
    pe_prj_lambert_azimuthal_eqarea_auxs_constants);
// Does not use the Rules::conic of Albers and Equidistant_Conic, so copying one of those rows as a
// pattern would bring in the wrong checks.
constinit const pe_prj_vector_t pe_prj_lambert_conformal_conic_vector = projection_row(
    43020, "Lambert_Conformal_Conic", Rules::lambert_conic, pe_prj_lambert_conformal_conic_fwd,
    pe_prj_lambert_conformal_conic_inv, pe_prj_lambert_conformal_conic_constants);
constinit const pe_prj_vector_t pe_prj_local_vector = projection_row(
    43058, "Local", Rules::oblique, pe_prj_local_fwd, pe_prj_local_inv, pe_prj_local_constants);
// One of the rows with a rule set used nowhere else, and without constants.
constinit const pe_prj_vector_t pe_prj_loximuthal_vector = projection_row(
    43023, "Loximuthal", Rules::loximuthal, pe_prj_loximuthal_fwd, pe_prj_loximuthal_inv);
// Neither Mercator row shares its rules with another row.
constinit const pe_prj_vector_t pe_prj_mercator_vector =
    projection_row(43004, "Mercator", Rules::mercator, pe_prj_mercator_fwd, pe_prj_mercator_inv,
                   pe_prj_mercator_constants);
constinit const pe_prj_vector_t pe_prj_mercator_auxs_vector = projection_row(
    43104, "Mercator_Auxiliary_Sphere", Rules::mercator_auxs, pe_prj_mercator_auxs_fwd,
    pe_prj_mercator_auxs_inv, pe_prj_mercator_auxs_constants);
// Without constants here, but with them in the auxiliary sphere row that follows.
constinit const pe_prj_vector_t pe_prj_miller_cylindrical_vector =
    projection_row(43003, "Miller_Cylindrical", Rules::world, pe_prj_miller_cylindrical_fwd,
                   pe_prj_miller_cylindrical_inv);
constinit const pe_prj_vector_t pe_prj_miller_cylindrical_auxs_vector =
    projection_row(43103, "Miller_Cylindrical_Auxiliary_Sphere", Rules::world_auxs,
                   pe_prj_miller_cylindrical_auxs_fwd, pe_prj_miller_cylindrical_auxs_inv,
                   pe_prj_miller_cylindrical_auxs_constants);
// Unlike the plain Eckert_IV and Eckert_VI rows, this one has a constants function, so both
// Mollweide rows do.
constinit const pe_prj_vector_t pe_prj_mollweide_vector =
    projection_row(43009, "Mollweide", Rules::world, pe_prj_mollweide_fwd, pe_prj_mollweide_inv,
                   pe_prj_mollweide_constants);
constinit const pe_prj_vector_t pe_prj_mollweide_auxs_vector = projection_row(
    43109, "Mollweide_Auxiliary_Sphere", Rules::world_auxs, pe_prj_mollweide_auxs_fwd,
    pe_prj_mollweide_auxs_inv, pe_prj_mollweide_auxs_constants);
// Has its own rules and no constants function, so a caller asking for one gets null and must go on
// without it.
constinit const pe_prj_vector_t pe_prj_new_zealand_map_grid_vector =
    projection_row(43040, "New_Zealand_Map_Grid", Rules::new_zealand,
                   pe_prj_new_zealand_map_grid_fwd, pe_prj_new_zealand_map_grid_inv);
// The vector is named ney, the functions neys and the registered name is Ney_Modified_Conic.
// Lookup uses the last of these, so renaming the C++ symbols does not affect it.
constinit const pe_prj_vector_t pe_prj_ney_vector =
    projection_row(43062, "Ney_Modified_Conic", Rules::ney, pe_prj_neys_fwd, pe_prj_neys_inv,
                   pe_prj_neys_constants);
constinit const pe_prj_vector_t pe_prj_orthographic_vector =
    projection_row(43041, "Orthographic", Rules::centred, pe_prj_orthographic_fwd,
                   pe_prj_orthographic_inv, pe_prj_orthographic_constants);
// 43041 plus 100, with the same rules as Gnomonic_Auxiliary_Sphere.
constinit const pe_prj_vector_t pe_prj_orthographic_auxs_vector = projection_row(
    43141, "Orthographic_Auxiliary_Sphere", Rules::centred_auxs, pe_prj_orthographic_auxs_fwd,
    pe_prj_orthographic_auxs_inv, pe_prj_orthographic_auxs_constants);
// Holds the lowest code, but its place in the table follows its name.
constinit const pe_prj_vector_t pe_prj_plate_carree_vector = projection_row(
    43001, "Plate_Carree", Rules::world, pe_prj_plate_carree_fwd, pe_prj_plate_carree_inv);
// Takes the rules of the two azimuthal projections above, although it is not azimuthal: rule sets
// group rows by parameters, not by geometry.
constinit const pe_prj_vector_t pe_prj_polyconic_vector =
    projection_row(43021, "Polyconic", Rules::with_origin, pe_prj_polyconic_fwd,
                   pe_prj_polyconic_inv, pe_prj_polyconic_constants);
constinit const pe_prj_vector_t pe_prj_quartic_authalic_vector =
    projection_row(43022, "Quartic_Authalic", Rules::world, pe_prj_quartic_authalic_fwd,
                   pe_prj_quartic_authalic_inv);
// Paired with the natural origin row as the Hotine rows are: equal rules, neighbouring codes 43054
// and 43053, different functions.
constinit const pe_prj_vector_t pe_prj_rso_center_vector =
    projection_row(43054, "Rectified_Skew_Orthomorphic_Center", Rules::rectified,
                   pe_prj_rso_center_fwd, pe_prj_rso_center_inv, pe_prj_rso_center_constants);
constinit const pe_prj_vector_t pe_prj_rso_natorigin_vector = projection_row(
    43053, "Rectified_Skew_Orthomorphic_Natural_Origin", Rules::rectified, pe_prj_rso_natorigin_fwd,
    pe_prj_rso_natorigin_inv, pe_prj_rso_natorigin_constants);
// Robinson and Robinson_TARVIN have equal rules but separate functions, and only this one has a
// constants function.
constinit const pe_prj_vector_t pe_prj_robinson_vector =
    projection_row(43030, "Robinson", Rules::world, pe_prj_robinson_fwd, pe_prj_robinson_inv,
                   pe_prj_robinson_constants);
constinit const pe_prj_vector_t pe_prj_robinson_tarvin_vector = projection_row(
    43057, "Robinson_TARVIN", Rules::world, pe_prj_robinson_tarvin_fwd, pe_prj_robinson_tarvin_inv);
constinit const pe_prj_vector_t pe_prj_sinusoidal_vector =
    projection_row(43008, "Sinusoidal", Rules::world, pe_prj_sinusoidal_fwd, pe_prj_sinusoidal_inv,
                   pe_prj_sinusoidal_constants);
// The polar rows below do not share this rule set; they use Rules::one_parallel.
constinit const pe_prj_vector_t pe_prj_stereographic_vector =
    projection_row(43026, "Stereographic", Rules::scaled, pe_prj_stereographic_fwd,
                   pe_prj_stereographic_inv, pe_prj_stereographic_constants);
constinit const pe_prj_vector_t pe_prj_stereographic_auxs_vector = projection_row(
    43126, "Stereographic_Auxiliary_Sphere", Rules::scaled_auxs, pe_prj_stereographic_auxs_fwd,
    pe_prj_stereographic_auxs_inv, pe_prj_stereographic_auxs_constants);
// The functions are named with np here and sp in the next row. The two rows have equal rules, so
// an exchanged pair would go unnoticed by the compiler and by the parameter checks.
constinit const pe_prj_vector_t pe_prj_stereographic_north_pole_vector = projection_row(
    43050, "Stereographic_North_Pole", Rules::one_parallel, pe_prj_stereographic_np_fwd,
    pe_prj_stereographic_np_inv, pe_prj_stereographic_np_constants);
constinit const pe_prj_vector_t pe_prj_stereographic_south_pole_vector = projection_row(
    43051, "Stereographic_South_Pole", Rules::one_parallel, pe_prj_stereographic_sp_fwd,
    pe_prj_stereographic_sp_inv, pe_prj_stereographic_sp_constants);
constinit const pe_prj_vector_t pe_prj_times_vector = projection_row(
    43048, "Times", Rules::world, pe_prj_times_fwd, pe_prj_times_inv, pe_prj_times_constants);
constinit const pe_prj_vector_t pe_prj_transverse_mercator_vector =
    projection_row(43006, "Transverse_Mercator", Rules::scaled, pe_prj_transverse_mercator_fwd,
                   pe_prj_transverse_mercator_inv, pe_prj_transverse_mercator_constants);
// Has the same rules as Transverse_Mercator, so both are checked alike; choosing code 43056 over
// 43006 changes which functions do the work.
constinit const pe_prj_vector_t pe_prj_transverse_mercator_complex_vector =
    projection_row(43056, "Transverse_Mercator_Complex", Rules::scaled, pe_prj_tm_complex_fwd,
                   pe_prj_tm_complex_inv, pe_prj_tm_complex_constants);
// Uses Rules::two_points, which is not the set of the Hotine two point rows.
constinit const pe_prj_vector_t pe_prj_two_point_equidistant_vector =
    projection_row(43031, "Two_Point_Equidistant", Rules::two_points,
                   pe_prj_two_point_equidistant_fwd, pe_prj_two_point_equidistant_inv);
// Only the auxiliary sphere row, 43129, has constants to compute ahead.
constinit const pe_prj_vector_t pe_prj_van_der_grinten_i_vector =
    projection_row(43029, "Van_der_Grinten_I", Rules::world, pe_prj_van_der_grinten_i_fwd,
                   pe_prj_van_der_grinten_i_inv);
constinit const pe_prj_vector_t pe_prj_van_der_grinten_i_auxs_vector =
    projection_row(43129, "Van_der_Grinten_I_Auxiliary_Sphere", Rules::world_auxs,
                   pe_prj_van_der_grinten_i_auxs_fwd, pe_prj_van_der_grinten_i_auxs_inv,
                   pe_prj_van_der_grinten_i_auxs_constants);
// The functions shorten near side to ns, while the registered name spells it out.
constinit const pe_prj_vector_t pe_prj_vertical_near_side_perspective_vector = projection_row(
    43049, "Vertical_Near_Side_Perspective", Rules::raised, pe_prj_vertical_ns_perspective_fwd,
    pe_prj_vertical_ns_perspective_inv, pe_prj_vertical_ns_perspective_constants);
// Winkel_I and Winkel_II have no constants function, but Winkel_Tripel does, although all three
// share their rules.
constinit const pe_prj_vector_t pe_prj_winkel_i_vector = projection_row(
    43018, "Winkel_I", Rules::one_parallel, pe_prj_winkel_i_fwd, pe_prj_winkel_i_inv);
constinit const pe_prj_vector_t pe_prj_winkel_ii_vector = projection_row(
    43019, "Winkel_II", Rules::one_parallel, pe_prj_winkel_ii_fwd, pe_prj_winkel_ii_inv);
constinit const pe_prj_vector_t pe_prj_winkel_tripel_vector =
    projection_row(43042, "Winkel_Tripel", Rules::one_parallel, pe_prj_winkel_tripel_fwd,
                   pe_prj_winkel_tripel_inv, pe_prj_winkel_tripel_constants);

// Lists the rows that lookups can find, 76 in all: 64 plain and 12 for the auxiliary sphere. A
// vector that is defined above but missing here still compiles and links, yet no search returns
// it, so a new projection needs its extern declaration, its definition and a line here. The order
// follows the names, not the codes: Aitoff, 43043, stands before Albers, 43007, so a binary search
// by code would fail. A row inserted in the middle moves the later ones, so keep codes, not
// positions, in stored data.
constexpr const pe_prj_vector_t* projection_rows[] = {
    &pe_prj_aitoff_vector,
    &pe_prj_albers_vector,
    &pe_prj_azimuthal_equidistant_vector,
    &pe_prj_azimuthal_equidistant_auxs_vector,
    &pe_prj_behrmann_vector,
    &pe_prj_berghaus_star_vector,
    &pe_prj_bonne_vector,
    &pe_prj_cassini_vector,
    &pe_prj_craster_parabolic_vector,
    &pe_prj_cube_vector,
    &pe_prj_cylindrical_eqarea_vector,
    &pe_prj_double_stereographic_vector,
    &pe_prj_eckert_i_vector,
    &pe_prj_eckert_ii_vector,
    &pe_prj_eckert_iii_vector,
    &pe_prj_eckert_iv_vector,
    &pe_prj_eckert_iv_auxs_vector,
    &pe_prj_eckert_v_vector,
    &pe_prj_eckert_vi_vector,
    &pe_prj_eckert_vi_auxs_vector,
    &pe_prj_equidistant_conic_vector,
    &pe_prj_equidistant_cylindrical_vector,
    &pe_prj_equidistant_cylindrical_auxs_vector,
    &pe_prj_equidistant_cylindrical_ellipsoidal_vector,
    &pe_prj_flat_polar_quartic_vector,
    &pe_prj_fuller_vector,
    &pe_prj_gall_stereographic_vector,
    &pe_prj_gauss_kruger_vector,
    &pe_prj_gnomonic_vector,
    &pe_prj_gnomonic_auxs_vector,
    &pe_prj_goode_homolosine_vector,
    &pe_prj_hammer_aitoff_vector,
    &pe_prj_hotine_azimuth_center_vector,
    &pe_prj_hotine_azimuth_natorigin_vector,
    &pe_prj_hotine_two_point_center_vector,
    &pe_prj_hotine_two_point_natorigin_vector,
    &pe_prj_igac_plano_cartesiano_vector,
    &pe_prj_krovak_vector,
    &pe_prj_laborde_vector,
    &pe_prj_lambert_azimuthal_eqarea_vector,
    &pe_prj_lambert_azimuthal_eqarea_auxs_vector,
    &pe_prj_lambert_conformal_conic_vector,
    &pe_prj_local_vector,
    &pe_prj_loximuthal_vector,
    &pe_prj_mercator_vector,
    &pe_prj_mercator_auxs_vector,
    &pe_prj_miller_cylindrical_vector,
    &pe_prj_miller_cylindrical_auxs_vector,
    &pe_prj_mollweide_vector,
    &pe_prj_mollweide_auxs_vector,
    &pe_prj_new_zealand_map_grid_vector,
    &pe_prj_ney_vector,
    &pe_prj_orthographic_vector,
    &pe_prj_orthographic_auxs_vector,
    &pe_prj_plate_carree_vector,
    &pe_prj_polyconic_vector,
    &pe_prj_quartic_authalic_vector,
    &pe_prj_rso_center_vector,
    &pe_prj_rso_natorigin_vector,
    &pe_prj_robinson_vector,
    &pe_prj_robinson_tarvin_vector,
    &pe_prj_sinusoidal_vector,
    &pe_prj_stereographic_vector,
    &pe_prj_stereographic_auxs_vector,
    &pe_prj_stereographic_north_pole_vector,
    &pe_prj_stereographic_south_pole_vector,
    &pe_prj_times_vector,
    &pe_prj_transverse_mercator_vector,
    &pe_prj_transverse_mercator_complex_vector,
    &pe_prj_two_point_equidistant_vector,
    &pe_prj_van_der_grinten_i_vector,
    &pe_prj_van_der_grinten_i_auxs_vector,
    &pe_prj_vertical_near_side_perspective_vector,
    &pe_prj_winkel_i_vector,
    &pe_prj_winkel_ii_vector,
    &pe_prj_winkel_tripel_vector,
};
// Views the array without copying it, which is sound because both last for the whole run. The
// length is taken from the array, so pe_projlist_count follows when a row is added. Being
// constinit matters here too: a span filled in at start-up could still be empty when another
// file's initialiser makes a lookup. Pointers and rows are both const, so threads can read them
// without a lock.
constinit const std::span<const pe_prj_vector_t* const> pe_projlist_tbl = projection_rows;
