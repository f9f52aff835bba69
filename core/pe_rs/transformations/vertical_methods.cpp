/*
 * Corrects batches of heights by a constant offset, a sloping plane or a loaded grid. Each entry
 * point packs its heights and unit factors into a Height_batch; a shared function for both
 * directions then supplies a correction in metres for each point, and the batch applies it and
 * counts the heights it changed. Going back swaps the two factors and makes the sense -1. The grid
 * methods find their header in the transformation's constants, so pe_vtm_grid_load has to succeed
 * before they convert anything.
 */
#include "core/pe_rs/transformations/vertical_methods.h"

#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/objects/transformations.h"
#include "core/pe_rs/projections/parameter_list.h"

namespace Pe_grids {
namespace {

// Heights, and what turns them into metres and back.
struct Height_batch {
    // Adds `correction(i)` metres, in the batch's sense, to each height for which there is one.
    template <class Correction>
    int correct(Correction correction) const {
        int converted = 0;
        for (int i = 0; heights && i < count; ++i) {
            if (const std::optional<double> metres = correction(i)) {
                // From feet to metres with a correction of 5: 100 * 0.3048 + 5 = 35.48, and a
                // `from_metres` of 1 leaves that as it is.
                heights[i] = (heights[i] * to_metres + sense * *metres) * from_metres;
                ++converted;
            }
        }
        return converted;
    }

    // The entry points fill these by position, so exchanging the two factors here would still
    // compile and give wrong heights.
    int count;
    double* heights;
    double to_metres, from_metres;
    double sense; // 1 forward, -1 back
};

int by_offset(const Height_batch& batch, const double* parm) {
    return batch.correct([parm](int) { return parm[PE_SLOT_VERTICAL_OFFSET]; });
}

int by_offset_and_slope(const Height_batch& batch, const double* sph, const double* parm,
                        const double (*coord)[2], double radians_per_unit) {
    if (!coord)
        return 0;
    const double lam0 = parm[PE_SLOT_LONGITUDE_OF_EVALUATION],
                 phi0 = parm[PE_SLOT_LATITUDE_OF_EVALUATION];
    // Both products depend on the parameters alone, so they are worked out once for the whole
    // batch.
    const double northwards = parm[PE_SLOT_INCLINATION_NORTH] * pe_m(sph[0], sph[1], phi0);
    const double eastwards = parm[PE_SLOT_INCLINATION_EAST] * pe_n(sph[0], sph[1], phi0);
    return batch.correct([&](int i) {
        const double lam = coord[i][0] * radians_per_unit, phi = coord[i][1] * radians_per_unit;
        // The eastward part shrinks with the cosine of the point's own latitude, while pe_m and
        // pe_n were taken at the evaluation latitude.
        return parm[PE_SLOT_VERTICAL_OFFSET] + northwards * pe_delta(phi - phi0) +
               eastwards * std::cos(phi) * pe_delta(lam - lam0);
    });
}

// Where the reduced EGM96 model needs cells of half a degree.
constexpr Box rough_geoid_regions[] = {
    {273.5, 74.5, 280, 75.5},   {293.5, 66.5, 295, 67.5},   {133, 62.5, 136.5, 64},
    {208.5, 60.5, 210, 61.5},   {219, 60.5, 220.5, 61},     {172, 51, 174.5, 53},
    {192.5, 52, 194, 53},       {188.5, 51, 191, 52},       {178, 50, 182.5, 52},
    {148, 43, 153.5, 46},       {84, 43, 89.5, 45},         {70.5, 40, 72, 41},
    {78.5, 36.5, 79, 37},       {348, 36, 349.5, 37},       {171, 35, 172.5, 36},
    {140.5, 34, 142, 35},       {78.5, 29.5, 81, 31},       {81.5, 28.5, 83, 30},
    {142, 26.5, 143.5, 30},     {91.5, 26, 96, 29},         {84, 27.5, 86.5, 29},
    {342.5, 28, 344, 29},       {88.5, 26.5, 90, 28},       {189, 25, 190.5, 26},
    {195, 23, 196.5, 24},       {204, 21, 204.5, 21.5},     {283.5, 20, 288, 21},
    {204, 18.5, 205.5, 20.5},   {291, 18, 296.5, 20},       {298, 17, 299.5, 18},
    {122, 15, 123.5, 16},       {144.5, 12, 147, 14},       {141.5, 11, 144, 12},
    {125, 9.5, 127.5, 11.5},    {286, 10, 287.5, 11},       {287, 6, 289.5, 9.5},
    {124, 5, 128.5, 7},         {125, -1, 128.5, 1},        {281, -3, 282.5, -1.5},
    {150.5, -7, 155, -5},       {107, -8, 108.5, -7},       {147, -9, 149.5, -7},
    {161.5, -11, 163, -10},     {166, -14.5, 167.5, -13.5}, {186.5, -18.5, 188, -17},
    {168, -20.5, 169.5, -20},   {184.5, -23, 187, -20},     {288, -27, 290.5, -24},
    {312, -53, 313.5, -52},     {333, -56, 334.5, -55},     {312.5, -61.5, 317, -60},
    {300.5, -61.5, 303, -60.5}, {24.5, -73, 26, -72}};

// In degrees; 0 for the grid's own cells.
double reduced_cell_size(const vtm_header& h, double lon, double lat) {
    // A size of 0 ends up as a stride of one node in Coarse_step.
    if (h.interp != PE_VTM_SMOOTH)
        return 0;
    // The regions and bands below are used for a global quarter-degree grid from 0° to 360°.
    // Others get cells of 0.25°, or their own where those are larger.
    if (!(h.lat_min == -90 && h.lat_max == 90 && h.lon_min == 0 && h.lon_max == 360 &&
          h.delta_lat == 0.25 && h.delta_lon == 0.25))
        return 0.25;
    // Regions go before bands: 302° east, 61° south gets 0.5° and not the 2° of its band. A region
    // includes its south and west edges but not the north and east ones.
    for (const Box& region : rough_geoid_regions) {
        if (region.south <= lat && lat < region.north && region.west <= lon && lon < region.east)
            return 0.5;
    }
    return -60 <= lat && lat < 60 ? 1 : 2;
}

// The two nodes of a coarse cell around a place, along one direction of the grid.
struct Coarse_step {
    Coarse_step(double position, double nodes_per_cell, int nodes, bool circular) {
        // Adding 0.5 rounds to the nearest count: cells of 1° in a grid of 0.25° span 4 nodes. The
        // lower limit of 1 keeps the division below from being by 0.
        const int stride = std::clamp(bounded_int(nodes_per_cell + 0.5), 1, nodes);
        // Integer division lines the cells up with node 0: position 1438.2 with a stride of 4
        // starts at node 1436.
        first = std::clamp(bounded_int(position), 0, nodes - 1) / stride * stride;
        // On a circle of 1440 nodes, the cell from 1436 ends at node 0, and position 1440 gets
        // fraction 1 there, the same node as position 0. Without a circle the last cell is cut
        // short: of 10 nodes with a stride of 4, position 8.5 lies between 8 and 9 at 0.5. On the
        // last node the span can be 0, hence the test before dividing.
        const int span = std::min(stride, nodes - first - !circular);
        second = (first + span) % nodes;
        fraction = span > 0 ? (position - first) / span : 0;
    }

    int first, second;
    double fraction;
};

// Uses four nodes whatever the grid's type, so types with larger blocks are treated as bilinear.
// `header` must not be null, which by_grid has checked.
int interpolate_reduced(const vtm_header* header, double* value, double lon, double lat) {
    const vtm_header& h = *header;
    const double size = reduced_cell_size(h, lon, lat);
    // True when the last column stops one cell short of the first: 1440 columns of 0.25° make
    // 360°. With 1441 the last repeats the first, and 360.25° is off by more than half a cell.
    const bool circular = std::abs(h.ncols * h.delta_lon - 360) < h.delta_lon / 2;
    const Coarse_step row((lat - h.lat_min) / h.delta_lat, size / h.delta_lat, h.nrows, false);
    const Coarse_step column((lon - h.lon_min) / h.delta_lon, size / h.delta_lon, h.ncols,
                             circular);
    // Filled by rows from the south-west, as pe_vtm_interpolate expects. The nodes are fetched
    // singly because a cell's two columns need not be neighbours.
    float block[4], *next = block;
    for (const int i : {row.first, row.second}) {
        for (const int j : {column.first, column.second}) {
            if (pe_vtm_std_nodes(header, i, j, 1, next++) != 0)
                return -1;
        }
    }
    *value = pe_vtm_interpolate(h.interp == PE_VTM_SMOOTH ? PE_VTM_SMOOTH : PE_VTM_BILINEAR, block,
                                column.fraction, row.fraction);
    return 0;
}

// `degrees` if it lies between the ends, which rounding may have missed.
std::optional<double> within(double degrees, double low, double high) {
    // A match with an end becomes that end exactly, so rounding does not push a point off the
    // grid. NaN and infinities skip this and fail the range test below.
    if (std::isfinite(degrees) && (pe_eq(degrees, low) || pe_eq(degrees, high)))
        return pe_eq(degrees, low) ? low : high;
    return low <= degrees && degrees <= high ? std::optional(degrees) : std::nullopt;
}

int by_grid(const Height_batch& batch, const pe_object_t* verttran,
            decltype(&pe_vtm_std_interpolate) interpolation, const double (*coord)[2],
            double radians_per_unit) {
    const auto* grid =
        static_cast<const vtm_header*>(pe_constants_data(pe_verttran_constants(verttran)));
    if (!grid || !coord || (grid->mode != PE_VTM_MODE_ABOVE && grid->mode != PE_VTM_MODE_ADD))
        return 0;
    const double degrees = radians_per_unit / PE_RADIANS_PER_DEGREE;
    return batch.correct([&](int i) -> std::optional<double> {
        const double east = coord[i][0] * degrees;
        // Whole turns bring the longitude to within 180° of `cm` before the range is tested: with
        // `cm` 180, -75° gives -255 / 360, rounded to -1, and so 285°.
        const auto lon = within(east - 360 * std::nearbyint((east - grid->cm) / 360), grid->lon_min,
                                grid->lon_max);
        const auto lat = within(coord[i][1] * degrees, grid->lat_min, grid->lat_max);
        double value;
        // The order matters: the interpolation runs for places inside the grid, and `value` is
        // read once it has been set.
        if (!lon || !lat || interpolation(grid, &value, *lon, *lat) != 0)
            return std::nullopt;
        // The batch's sense is applied on top of this sign, so a grid whose values are subtracted
        // going forward has them added going back.
        return grid->mode == PE_VTM_MODE_ADD ? value : -value;
    });
}

} // namespace
} // namespace Pe_grids

int pe_vtm_vertical_offset_fwd(const pe_object_t*, const double*, const double* parm, int n,
                               const double (*)[2], double* heights, double, double, double factor1,
                               double factor2) {
    return Pe_grids::by_offset({n, heights, factor1, factor2, 1}, parm);
}

int pe_vtm_vertical_offset_inv(const pe_object_t*, const double*, const double* parm, int n,
                               const double (*)[2], double* heights, double, double, double factor1,
                               double factor2) {
    // Undoes the forward example: (35.48 - 5) * 3.28084 is about 100 feet.
    return Pe_grids::by_offset({n, heights, factor2, factor1, -1}, parm);
}

int pe_vtm_vertical_offset_and_slope_fwd(const pe_object_t*, const double* sph, const double* parm,
                                         int n, const double (*coord)[2], double* heights,
                                         double radians_per_unit, double, double factor1,
                                         double factor2) {
    return Pe_grids::by_offset_and_slope({n, heights, factor1, factor2, 1}, sph, parm, coord,
                                         radians_per_unit);
}

int pe_vtm_vertical_offset_and_slope_inv(const pe_object_t*, const double* sph, const double* parm,
                                         int n, const double (*coord)[2], double* heights,
                                         double radians_per_unit, double, double factor1,
                                         double factor2) {
    return Pe_grids::by_offset_and_slope({n, heights, factor2, factor1, -1}, sph, parm, coord,
                                         radians_per_unit);
}

int pe_vtm_std_fwd(const pe_object_t* verttran, const double*, const double*, int n,
                   const double (*coord)[2], double* heights, double radians_per_unit, double,
                   double factor1, double factor2) {
    return Pe_grids::by_grid({n, heights, factor1, factor2, 1}, verttran, pe_vtm_std_interpolate,
                             coord, radians_per_unit);
}

// The correction depends on the place and not on the height, so the same lookup with the opposite
// sense undoes the forward direction without iteration.
int pe_vtm_std_inv(const pe_object_t* verttran, const double*, const double*, int n,
                   const double (*coord)[2], double* heights, double radians_per_unit, double,
                   double factor1, double factor2) {
    return Pe_grids::by_grid({n, heights, factor2, factor1, -1}, verttran, pe_vtm_std_interpolate,
                             coord, radians_per_unit);
}

// Differs from pe_vtm_std_fwd in the interpolation passed to by_grid, whose signature has to match
// that of pe_vtm_std_interpolate.
int pe_vtm_egm96_ns_fwd(const pe_object_t* verttran, const double*, const double*, int n,
                        const double (*coord)[2], double* heights, double radians_per_unit, double,
                        double factor1, double factor2) {
    return Pe_grids::by_grid({n, heights, factor1, factor2, 1}, verttran,
                             Pe_grids::interpolate_reduced, coord, radians_per_unit);
}

int pe_vtm_egm96_ns_inv(const pe_object_t* verttran, const double*, const double*, int n,
                        const double (*coord)[2], double* heights, double radians_per_unit, double,
                        double factor1, double factor2) {
    return Pe_grids::by_grid({n, heights, factor2, factor1, -1}, verttran,
                             Pe_grids::interpolate_reduced, coord, radians_per_unit);
}

int pe_vtm_grid_load(const pe_vtm_format_t& format, pe_constants_t* constants, const char* dataset,
                     int interpolation_type, bool in_memory, const pe_gcs_extent_t* extent) {
    std::unique_ptr<vtm_header> header(pe_vtm_hdr_open(format, dataset, nullptr));
    if (!header || format.hdr_from_file(header.get(), interpolation_type, 0) != 0)
        return PE_CONSTANTS_FAILED;
    // Ownership goes with the header, which pe_vtm_std_load_constants also closes on failure, so
    // nothing is left to free here.
    return pe_vtm_std_load_constants(constants, header.release(), in_memory, extent);
}

int pe_vtm_grid_usable(const pe_vtm_format_t& format, pe_object_t* const* parameters) {
    const pe_object_t* dataset = parameters[PE_SLOT_DATASET];
    // A missing dataset parameter makes the method unusable; `parameters` itself must not be null.
    return dataset && pe_vtm_dataset_exists(format, dataset->name);
}
