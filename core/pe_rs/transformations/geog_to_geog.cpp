/*
 * Runs the method of a transformation on points in place. Parameters are scaled to radians and
 * plain fractions, coordinates are brought to radians from Greenwich, the forward or inverse
 * function shifts them, and they leave in the unit and meridian of the other system. A
 * Geographic_frame holds these conversions for one system, along with its spheroid. A grid is
 * loaded on first use, before any point is changed. Two further functions tell which points a grid
 * leaves uncovered and which files it is expected in.
 */
#include "core/pe_rs/transformations/geog_to_geog.h"

#include "core/common/ascii.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/transformations/geographic_methods.h"

#include <algorithm>
#include <array>
#include <span>

namespace {

// What the driver needs of a geographic system.
struct Geographic_frame {
    explicit Geographic_frame(const pe_object_t* geogcs)
        : datum(pe_geogcs_datum(geogcs)), unit(pe_angunit_factor(pe_geogcs_unit(geogcs))),
          meridian(pe_primem_longitude(pe_geogcs_primem(geogcs)) * PE_RADIANS_PER_DEGREE) {
        const pe_object_t* spheroid = pe_datum_spheroid(datum);
        const double flattening = pe_spheroid_flattening(spheroid);
        sph[0] = pe_spheroid_axis(spheroid);
        // The methods take the squared eccentricity, e² = f(2 - f): a flattening of 1/298.257
        // gives about 0.006694.
        sph[1] = (2 - flattening) * flattening;
    }

    // With a meridian of 0 the longitude is only scaled, so it keeps any full turns it came with.
    // Latitudes are held to the poles, which the scaling may overstep by a rounding error.
    void to_radians(std::span<double[2]> points) const {
        for (auto& [lon, lat] : points) {
            lon = meridian == 0 ? lon * unit : pe_delta(lon * unit + meridian);
            lat = std::clamp(lat * unit, -PE_HALF_PI, PE_HALF_PI);
        }
    }

    void from_radians(std::span<double[2]> points) const {
        for (auto& [lon, lat] : points) {
            lon = (meridian == 0 ? lon : pe_delta(lon - meridian)) / unit;
            lat = std::clamp(lat, -PE_HALF_PI, PE_HALF_PI) / unit;
        }
    }

    const pe_object_t* datum;
    double unit;     // radians
    double meridian; // radians east of Greenwich
    double sph[2];
};

// Definitions state rotations and offsets in seconds of arc, and scales in parts per million.
std::array<double, PE_PARM_MAX> method_values(int method, pe_object_t* const* parameters) {
    // 180 degrees are 648000 seconds of arc.
    constexpr double arc_second = PE_PI / 648000;
    std::array<double, PE_PARM_MAX> values;
    std::transform(parameters, parameters + PE_PARM_MAX, values.begin(), pe_parameter_value);
    switch (method) {
    case PE_MTH_BURSA_WOLF:
    case PE_MTH_COORDINATE_FRAME:
    case PE_MTH_MOLODENSKY_BADEKAS:
    case PE_MTH_POSITION_VECTOR:
        values[PE_SLOT_X_AXIS_ROTATION] *= arc_second;
        values[PE_SLOT_Y_AXIS_ROTATION] *= arc_second;
        values[PE_SLOT_Z_AXIS_ROTATION] *= arc_second;
        values[PE_SLOT_SCALE_DIFFERENCE] *= 1e-6;
        break;
    case PE_MTH_GEOGRAPHIC_2D_OFFSET:
        values[PE_SLOT_LONGITUDE_OFFSET] *= arc_second;
        values[PE_SLOT_LATITUDE_OFFSET] *= arc_second;
        break;
    }
    return values;
}

// Case is ignored, so "a.GSB" stays as it is while "a" becomes "a.gsb".
std::string with_extension(std::string path, std::string_view extension) {
    const bool present =
        path.size() >= extension.size() &&
        Vorl_runtimecore::Common::Ascii::equals_ignoring_case(
            std::string_view(path).substr(path.size() - extension.size()), extension);
    return present ? path : path.append(extension);
}

} // namespace

int pe_geog_to_geog(const pe_object_t* geogtran, int n, double (*coord)[2], double* heights,
                    int direction) {
    if (!pe_geogtran_p(geogtran) || !coord || n < 0)
        return -1;
    const pe_object_t* method = pe_geogtran_method(geogtran);
    // Index 0 is forward and 1 is inverse, as in `way` below. A method needs both functions of one
    // kind to be used at all.
    const pe_mth_func extended[] = {pe_method_forward_ext(method), pe_method_inverse_ext(method)};
    const pe_mth_plain_func plain[] = {pe_method_forward(method), pe_method_inverse(method)};
    if (!(extended[0] && extended[1]) && !(plain[0] && plain[1]))
        return 0;

    Geographic_frame frames[] = {Geographic_frame(pe_geogtran_geogcs1(geogtran)),
                                 Geographic_frame(pe_geogtran_geogcs2(geogtran))};
    const int way = direction != 0;
    // These are references, so clearing the meridians below changes what to_radians and
    // from_radians do.
    Geographic_frame &source = frames[way], &target = frames[1 - way];
    const int code = pe_method_code(method);
    auto values = method_values(code, pe_geogtran_parameters_ptr(geogtran));
    if (code == PE_MTH_LONGITUDE_ROTATION) {
        if (!pe_datum_eq(source.datum, target.datum))
            return 0;
        // The difference is already signed for the direction, so one function serves both ways:
        // from a meridian at 2.5° to Greenwich it adds 2.5°.
        values[PE_SLOT_Z_AXIS_ROTATION] = source.meridian - target.meridian;
    }
    // This must follow the subtraction above. If the meridians stayed, a longitude rotation would
    // be applied twice; for the null method, longitudes keep their numbers apart from the unit.
    if (code == PE_MTH_LONGITUDE_ROTATION || code == PE_MTH_NULL)
        source.meridian = target.meridian = 0;
    if (pe_mth_is_grid(code)) {
        const int status = pe_geogtran_constants_status(geogtran);
        // Leaving here, before to_radians, keeps the points untouched.
        if (status < 0)
            return -1;
        if (status == PE_CONSTANTS_NOT_LOADED) // without its grid the method converts no point
            pe_geogtran_load_constants_with_extent(geogtran, values[PE_SLOT_DATASET] == 0, nullptr);
    }

    const std::span points(coord, n);
    source.to_radians(points);
    // The spheroids keep the order of the transformation in both directions; the inverse functions
    // swap them themselves.
    const double *sph1 = frames[0].sph, *sph2 = frames[1].sph;
    const int converted =
        extended[way] ? extended[way](geogtran, sph1, sph2, values.data(), n, coord, heights)
                      : plain[way](sph1, sph2, values.data(), nullptr, n, coord, heights, nullptr,
                                   nullptr, nullptr);
    // This covers all points, also those the method did not shift.
    target.from_radians(points);
    return converted;
}

// Flags are only ever cleared, so a caller sets them first. Each point is converted in a copy,
// which leaves `coord` as it was.
void pe_geogtran_clear_uncovered(const pe_object_t* geogtran, int n, const double (*coord)[2],
                                 char* covered) {
    if (!pe_mth_is_grid(pe_method_code(pe_geogtran_method(geogtran))))
        return;
    const Geographic_frame frame(pe_geogtran_geogcs1(geogtran));
    for (int i = 0; i < n; ++i) {
        double point[1][2] = {{coord[i][0], coord[i][1]}};
        frame.to_radians(point);
        if (!pe_mth_grid_covers(geogtran, point[0]))
            covered[i] = false;
    }
}

std::string pe_geogtran_grid_files(const pe_object_t* geogtran) {
    const int code = pe_method_code(pe_geogtran_method(geogtran));
    if (!pe_mth_is_grid(code))
        return {};
    char name[PE_NAME_MAX];
    std::string dataset =
        pe_parameter_name(pe_geogtran_parameters_ptr(geogtran)[PE_SLOT_DATASET], name);
    // The parameter's name carries the file: "Dataset_conus" leads to "nadcon/conus.las and
    // nadcon/conus.los".
    dataset.erase(0, std::string_view("Dataset_").size());
    if (code == PE_MTH_NTV2)
        return with_extension("ntv2/" + dataset, ".gsb");
    dataset.insert(0, code == PE_MTH_HARN ? "harn/" : "nadcon/");
    return with_extension(dataset, ".las") + " and " + with_extension(dataset, ".los");
}
