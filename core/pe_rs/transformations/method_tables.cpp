// The entries of the three registries of transformation methods.

#include "core/pe_rs/objects/transformations.h"
#include "core/pe_rs/projections/registry_support.h"
#include "core/pe_rs/transformations/geographic_methods.h"
#include "core/pe_rs/transformations/method_lists.h"
#include "core/pe_rs/transformations/planar_methods.h"
#include "core/pe_rs/transformations/vertical_methods.h"

#include <array>

namespace {

// Both functions are made from the same list of codes, so a method cannot create one set of
// parameters and check for another.
struct Method_parameters {
    pe_dflts_func dflts;
    pe_valid_func valid;
};

// Puts each parameter in the slot that belongs to its code, so the order of `Codes` does not
// matter here. `parameters` must have room for the highest index among them. Slots of other codes
// are not touched.
template <int... Codes>
int method_defaults(pe_object_t** parameters) {
    int count = 0;
    // The array type is spelled out so that an empty list compiles as well; the loop then does
    // nothing and the count is 0.
    for (const int code : std::array<int, sizeof...(Codes)>{Codes...}) {
        // Errors are not reported from here. A parameter that cannot be made leaves null in its
        // slot and is not counted.
        pe_object_t* parameter = pe_parmlist_parameter_from_code(code, nullptr);
        parameters[pe_parmlist_index_from_code(code)] = parameter;
        count += parameter != nullptr;
    }
    // Equals the number of codes when all were made; with seven codes, a result of 6 means that
    // one slot holds null.
    return count;
}

// Here the order of `Codes` does matter, since the needs are handed over for checking in that
// order.
template <int... Codes>
int method_needs(pe_object_t* const* parameters, const char* name, pe_err_t* err) {
    // Each list of codes has its own table, built at compile time, so a check costs no set-up and
    // shares no changing state between threads.
    static constexpr std::array<Pe_registry::Need, sizeof...(Codes)> needs = {
        Pe_registry::needed(Codes)...};
    return Pe_registry::check_needs(needs, parameters, name, err);
}

// A method needs all its parameters, and misses them in this order.
namespace Takes {

// Instantiates both functions for one list and pairs their addresses, which makes the pair a
// constant that the rows can be built from.
template <int... Codes>
constexpr Method_parameters all = {method_defaults<Codes...>, method_needs<Codes...>};

// Puts the three translations in front of any further codes, so they are the first to be checked
// in every list made this way.
template <int... Codes>
constexpr Method_parameters translations_and =
    all<PE_PAR_X_AXIS_TRANSLATION, PE_PAR_Y_AXIS_TRANSLATION, PE_PAR_Z_AXIS_TRANSLATION, Codes...>;

// An empty list still gives real functions, so rows of methods without parameters have no null
// `dflts` or `valid`.
constexpr auto no_parameters = all<>;
constexpr auto translations = translations_and<>;
// Three translations, three rotations and the scale difference make seven.
constexpr auto seven_parameters = translations_and<PE_PAR_X_AXIS_ROTATION, PE_PAR_Y_AXIS_ROTATION,
                                                   PE_PAR_Z_AXIS_ROTATION, PE_PAR_SCALE_DIFFERENCE>;
// The seven parameters with the three coordinates of the rotation origin put in before the scale
// difference, which stays last.
constexpr auto ten_parameters =
    translations_and<PE_PAR_X_AXIS_ROTATION, PE_PAR_Y_AXIS_ROTATION, PE_PAR_Z_AXIS_ROTATION,
                     PE_PAR_X_COORDINATE_OF_ROTATION_ORIGIN, PE_PAR_Y_COORDINATE_OF_ROTATION_ORIGIN,
                     PE_PAR_Z_COORDINATE_OF_ROTATION_ORIGIN, PE_PAR_SCALE_DIFFERENCE>;
constexpr auto offsets = all<PE_PAR_LONGITUDE_OFFSET, PE_PAR_LATITUDE_OFFSET>;
constexpr auto dataset = all<PE_PAR_DATASET>;
// The interpolation type is checked before the dataset, so it is the first to be missed when both
// are absent.
constexpr auto interpolated_dataset = all<PE_PAR_INTERPOLATION_TYPE, PE_PAR_DATASET>;
constexpr auto vertical_offset = all<PE_PAR_VERTICAL_OFFSET>;
constexpr auto offset_and_slope =
    all<PE_PAR_VERTICAL_OFFSET, PE_PAR_LONGITUDE_OF_EVALUATION, PE_PAR_LATITUDE_OF_EVALUATION,
        PE_PAR_INCLINATION_NORTH, PE_PAR_INCLINATION_EAST>;

} // namespace Takes

// The last three functions default to null, so a method that works from parameters alone stops
// after `inv`, while a grid method passes all three.
constexpr pe_mth_vector_t geographic_row(int code, const char* name, Method_parameters parameters,
                                         pe_mth_func fwd, pe_mth_func inv,
                                         pe_mth_load_func load = nullptr,
                                         pe_unload_func unload = nullptr,
                                         pe_usable_func usable = nullptr) {
    // The code alone decides the authority: 99999 would be given to EPSG, and 100000 is the first
    // that gets the library's own authority and version.
    const bool own = code >= 100000;
    // The values are matched to the members by position, so a change of order in pe_mth_vector_t
    // has to be made here too. Neighbours of the same type, such as `fwd` and `inv`, could be
    // exchanged without a compile error.
    return {code,
            own ? Pe_registry::own_authority : "EPSG",
            own ? Pe_registry::own_version : "8.2.6",
            name,
            fwd,
            inv,
            load,
            unload,
            parameters.dflts,
            parameters.valid,
            usable};
}

// Vertical rows get the library's own authority whatever their code, so there is no test of the
// code as in geographic_row.
constexpr pe_vtm_vector_t vertical_row(int code, const char* name, int coordsys_type,
                                       Method_parameters parameters, pe_vtm_func fwd,
                                       pe_vtm_func inv, pe_vtm_load_func load = nullptr,
                                       pe_unload_func unload = nullptr,
                                       pe_usable_func usable = nullptr) {
    return {code,
            Pe_registry::own_authority,
            Pe_registry::own_version,
            name,
            coordsys_type,
            fwd,
            inv,
            load,
            unload,
            parameters.dflts,
            parameters.valid,
            usable};
}

// The first `Count` elements of the 3 × 3 identity matrix, row by row.
template <int Count>
pe_object_t* identity_coefficients() {
    // Eight values are enough, as the ninth element is not stored. `Count` must not exceed 8. A
    // count of 6 takes 1, 0, 0, 0, 1, 0, the first two rows of the matrix.
    const double identity[] = {1, 0, 0, 0, 1, 0, 0, 0};
    return pe_array_new("Coefficients", Count, identity);
}

// Takes the array function before the two directions, although it is the last member of the row.
constexpr pe_htm_vector_t planar_row(int code, const char* name, pe_object_t* (*array)(),
                                     pe_htm_func fwd, pe_htm_func inv) {
    return {code, Pe_registry::own_authority, Pe_registry::own_version, name, fwd, inv, array};
}

} // namespace

// The extern declaration in the header gives these constants external linkage, which const alone
// would not. constinit makes the compiler refuse a row that is not ready before any code runs, so
// start-up code elsewhere can use the tables.
constinit const pe_mth_vector_t pe_mth_bursa_wolf_vector =
    geographic_row(PE_MTH_BURSA_WOLF, "Bursa_Wolf", Takes::seven_parameters, pe_mth_bursa_wolf_fwd,
                   pe_mth_bursa_wolf_inv);
constinit const pe_mth_vector_t pe_mth_coordinate_frame_vector =
    geographic_row(PE_MTH_COORDINATE_FRAME, "Coordinate_Frame", Takes::seven_parameters,
                   pe_mth_coordinate_frame_fwd, pe_mth_coordinate_frame_inv);
constinit const pe_mth_vector_t pe_mth_geocentric_translation_vector =
    geographic_row(PE_MTH_GEOCENTRIC_TRANSLATION, "Geocentric_Translation", Takes::translations,
                   pe_mth_geocentric_translation_fwd, pe_mth_geocentric_translation_inv);
constinit const pe_mth_vector_t pe_mth_geographic_2d_offset_vector =
    geographic_row(PE_MTH_GEOGRAPHIC_2D_OFFSET, "Geographic_2D_Offset", Takes::offsets,
                   pe_mth_geographic_2d_offset_fwd, pe_mth_geographic_2d_offset_inv);
// A grid method: it names one dataset as its parameter and supplies the load, unload and usable
// functions together.
constinit const pe_mth_vector_t pe_mth_harn_vector =
    geographic_row(PE_MTH_HARN, "HARN", Takes::dataset, pe_mth_harn_fwd, pe_mth_harn_inv,
                   pe_mth_harn_load, pe_mth_harn_unload, pe_mth_harn_usable);
// Has no parameters to check, so its `valid` function runs over an empty list.
constinit const pe_mth_vector_t pe_mth_longitude_rotation_vector =
    geographic_row(PE_MTH_LONGITUDE_ROTATION, "Longitude_Rotation", Takes::no_parameters,
                   pe_mth_longitude_rotation_fwd, pe_mth_longitude_rotation_inv);
constinit const pe_mth_vector_t pe_mth_molodensky_vector =
    geographic_row(PE_MTH_MOLODENSKY, "Molodensky", Takes::translations, pe_mth_molodensky_fwd,
                   pe_mth_molodensky_inv);
// Takes the same three translations as the full Molodensky row and differs in its code, name and
// functions.
constinit const pe_mth_vector_t pe_mth_molodensky_abridged_vector =
    geographic_row(PE_MTH_MOLODENSKY_ABRIDGED, "Molodensky_Abridged", Takes::translations,
                   pe_mth_molodensky_abridged_fwd, pe_mth_molodensky_abridged_inv);
// The only row that takes the coordinates of a rotation origin.
constinit const pe_mth_vector_t pe_mth_molodensky_badekas_vector =
    geographic_row(PE_MTH_MOLODENSKY_BADEKAS, "Molodensky_Badekas", Takes::ten_parameters,
                   pe_mth_molodensky_badekas_fwd, pe_mth_molodensky_badekas_inv);
constinit const pe_mth_vector_t pe_mth_nadcon_vector =
    geographic_row(PE_MTH_NADCON, "NADCON", Takes::dataset, pe_mth_nadcon_fwd, pe_mth_nadcon_inv,
                   pe_mth_nadcon_load, pe_mth_nadcon_unload, pe_mth_nadcon_usable);
constinit const pe_mth_vector_t pe_mth_ntv2_vector =
    geographic_row(PE_MTH_NTV2, "NTv2", Takes::dataset, pe_mth_ntv2_fwd, pe_mth_ntv2_inv,
                   pe_mth_ntv2_load, pe_mth_ntv2_unload, pe_mth_ntv2_usable);
constinit const pe_mth_vector_t pe_mth_null_vector =
    geographic_row(PE_MTH_NULL, "Null", Takes::no_parameters, pe_mth_null_fwd, pe_mth_null_inv);
constinit const pe_mth_vector_t pe_mth_position_vector_vector =
    geographic_row(PE_MTH_POSITION_VECTOR, "Position_Vector", Takes::seven_parameters,
                   pe_mth_position_vector_fwd, pe_mth_position_vector_inv);
constinit const pe_mth_vector_t pe_mth_unit_change_vector =
    geographic_row(PE_MTH_UNIT_CHANGE, "Unit_Change", Takes::no_parameters, pe_mth_unit_change_fwd,
                   pe_mth_unit_change_inv);

// The plain and the natural spline row of a model take the same parameter and differ in code, name
// and functions, so the name or code chosen decides which set runs.
constinit const pe_vtm_vector_t pe_vtm_egm84_vector = vertical_row(
    129861, "EGM84", PE_TYPE_GEOGCS, Takes::dataset, pe_vtm_egm84_bl_fwd, pe_vtm_egm84_bl_inv,
    pe_vtm_egm84_bl_load, pe_vtm_egm84_bl_unload, pe_vtm_egm84_bl_usable);
constinit const pe_vtm_vector_t pe_vtm_egm84_ns_vector = vertical_row(
    129961, "EGM84_Natural_Spline", PE_TYPE_GEOGCS, Takes::dataset, pe_vtm_egm84_ns_fwd,
    pe_vtm_egm84_ns_inv, pe_vtm_egm84_ns_load, pe_vtm_egm84_ns_unload, pe_vtm_egm84_ns_usable);
constinit const pe_vtm_vector_t pe_vtm_egm96_vector = vertical_row(
    129661, "EGM96", PE_TYPE_GEOGCS, Takes::dataset, pe_vtm_egm96_bl_fwd, pe_vtm_egm96_bl_inv,
    pe_vtm_egm96_bl_load, pe_vtm_egm96_bl_unload, pe_vtm_egm96_bl_usable);
constinit const pe_vtm_vector_t pe_vtm_egm96_ns_vector = vertical_row(
    129761, "EGM96_Natural_Spline", PE_TYPE_GEOGCS, Takes::dataset, pe_vtm_egm96_ns_fwd,
    pe_vtm_egm96_ns_inv, pe_vtm_egm96_ns_load, pe_vtm_egm96_ns_unload, pe_vtm_egm96_ns_usable);
constinit const pe_vtm_vector_t pe_vtm_geoid_vector =
    vertical_row(129665, "GEOID", PE_TYPE_GEOGCS, Takes::dataset, pe_vtm_geoid_fwd,
                 pe_vtm_geoid_inv, pe_vtm_geoid_load, pe_vtm_geoid_unload, pe_vtm_geoid_usable);
constinit const pe_vtm_vector_t pe_vtm_vertcon_vector = vertical_row(
    129658, "VERTCON", PE_TYPE_GEOGCS, Takes::dataset, pe_vtm_vertcon_fwd, pe_vtm_vertcon_inv,
    pe_vtm_vertcon_load, pe_vtm_vertcon_unload, pe_vtm_vertcon_usable);
// The only vertical grid row that takes an interpolation type besides its dataset.
constinit const pe_vtm_vector_t pe_vtm_vtgridfile_vector =
    vertical_row(129600, "VTGridFile", PE_TYPE_GEOGCS, Takes::interpolated_dataset,
                 pe_vtm_vtgridfile_fwd, pe_vtm_vtgridfile_inv, pe_vtm_vtgridfile_load,
                 pe_vtm_vtgridfile_unload, pe_vtm_vtgridfile_usable);
// Has no dataset, so the load, unload and usable functions stay null.
constinit const pe_vtm_vector_t pe_vtm_vertical_offset_vector =
    vertical_row(129616, "Vertical_Offset", PE_TYPE_NONE, Takes::vertical_offset,
                 pe_vtm_vertical_offset_fwd, pe_vtm_vertical_offset_inv);
// Accepts PE_TYPE_COORDSYS, where the grid rows ask for PE_TYPE_GEOGCS. It needs a point of
// evaluation and two inclinations besides the offset.
constinit const pe_vtm_vector_t pe_vtm_vertical_offset_slope_vector =
    vertical_row(129657, "Vertical_Offset_and_Slope", PE_TYPE_COORDSYS, Takes::offset_and_slope,
                 pe_vtm_vertical_offset_and_slope_fwd, pe_vtm_vertical_offset_and_slope_inv);

// Eight coefficients start as the 3 × 3 identity without its last element.
constinit const pe_htm_vector_t pe_htm_2d_projective_parametric_vector =
    planar_row(119625, "2D_Projective_Parametric", identity_coefficients<8>,
               pe_htm_2d_projective_parametric_fwd, pe_htm_2d_projective_parametric_inv);
// Six coefficients start as the upper two rows of the identity.
constinit const pe_htm_vector_t pe_htm_affine_parametric_vector =
    planar_row(119624, "Affine_Parametric", identity_coefficients<6>, pe_htm_affine_parametric_fwd,
               pe_htm_affine_parametric_inv);

// The order here is the order of the indexes: 0 is Bursa_Wolf and 13 is Unit_Change. A row put in
// the middle moves the indexes after it. A new method is not found until its address is listed
// here.
constexpr const pe_mth_vector_t* geographic_rows[] = {
    &pe_mth_bursa_wolf_vector,
    &pe_mth_coordinate_frame_vector,
    &pe_mth_geocentric_translation_vector,
    &pe_mth_geographic_2d_offset_vector,
    &pe_mth_harn_vector,
    &pe_mth_longitude_rotation_vector,
    &pe_mth_molodensky_vector,
    &pe_mth_molodensky_abridged_vector,
    &pe_mth_molodensky_badekas_vector,
    &pe_mth_nadcon_vector,
    &pe_mth_ntv2_vector,
    &pe_mth_null_vector,
    &pe_mth_position_vector_vector,
    &pe_mth_unit_change_vector,
};
// The span takes its length from the array, so the count and the look-ups follow a new row without
// further change.
constinit const std::span<const pe_mth_vector_t* const> pe_methlist_tbl = geographic_rows;

constexpr const pe_vtm_vector_t* vertical_rows[] = {
    &pe_vtm_egm84_vector,      &pe_vtm_egm84_ns_vector,        &pe_vtm_egm96_vector,
    &pe_vtm_egm96_ns_vector,   &pe_vtm_geoid_vector,           &pe_vtm_vertcon_vector,
    &pe_vtm_vtgridfile_vector, &pe_vtm_vertical_offset_vector, &pe_vtm_vertical_offset_slope_vector,
};
// Refers to a static array, so pointers handed out by the look-ups stay valid for the whole run.
constinit const std::span<const pe_vtm_vector_t* const> pe_vtmethlist_tbl = vertical_rows;

// Index 0 is the projective method and index 1 the affine one.
constexpr const pe_htm_vector_t* planar_rows[] = {
    &pe_htm_2d_projective_parametric_vector,
    &pe_htm_affine_parametric_vector,
};
constinit const std::span<const pe_htm_vector_t* const> pe_htmethlist_tbl = planar_rows;
