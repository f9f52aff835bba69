/*
 * Carries points between a system's own unit and prime meridian and the degrees that the notations
 * work in, and runs the grid projections. For writing, to_degrees changes unit and meridian
 * together. For reading, store_point changes only the unit, so a reader whose result counts from
 * Greenwich has to pass it through from_greenwich first.
 */
#include "core/pe_rs/notations/context.h"

#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"

#include <charconv>

pe_not_info_t::pe_not_info_t(const pe_object_t* gcs) {
    if (!gcs)
        return;
    const double unit_factor = pe_angunit_factor(pe_geogcs_unit(gcs));
    // A factor that is a degree but for rounding leaves the 1 untouched, so whole degrees stay
    // whole.
    if (!pe_eq(unit_factor, PE_RADIANS_PER_DEGREE))
        degrees_per_unit = unit_factor / PE_RADIANS_PER_DEGREE;
    if (pe_geogcs_p(gcs))
        prime_meridian = pe_primem_longitude(pe_geogcs_primem(gcs));
    pe_coordsys_spheroid_pair(gcs, sph);
}

namespace Pe_notations {

std::optional<double> parse_decimal(std::string_view text) {
    if (text.empty() || !(Ascii::is_digit(text[0]) || text[0] == '.'))
        return std::nullopt;
    double value;
    const char* end = text.data() + text.size();
    // The fixed format takes no exponent, and stopping short of the end refuses a tail: "1.5" is
    // read, "1.5.2" and "1e3" are not.
    const auto [stop, error] = std::from_chars(text.data(), end, value, std::chars_format::fixed);
    return error == std::errc() && stop == end ? std::optional(value) : std::nullopt;
}

void Grid_projection::convert(const double* sph, bool is_forward, double (&pair)[2]) {
    const pe_prj_vector_t& projection =
        kind_ == utm ? pe_prj_transverse_mercator_vector : pe_prj_stereographic_vector;
    // Made from the spheroid of the first call and kept, so one object must stay with one
    // spheroid. After a failure the next call tries again.
    if (!constants_) {
        parm_[PE_SLOT_SCALE_FACTOR] = kind_ == utm ? 0.9996 : 0.994;
        if (kind_ != utm)
            parm_[PE_SLOT_LATITUDE_OF_ORIGIN] = kind_ == ups_north ? PE_HALF_PI : -PE_HALF_PI;
        constants_.reset(pe_constants_new());
        if (projection.constants(constants_.get(), sph, parm_) < 0)
            constants_.reset(); // the projection then computes them itself, or refuses
    }
    const pe_prj_func function = is_forward ? projection.fwd : projection.inv;
    if (function(sph, parm_, 1, &pair, pe_constants_ivals(constants_.get()),
                 pe_constants_dvals(constants_.get())) != 1)
        pair[0] = pair[1] = PE_NAN;
}

Grid_point Grid_projection::forward(const double* sph, Degrees point) {
    double pair[2] = {point.lon * PE_RADIANS_PER_DEGREE, point.lat * PE_RADIANS_PER_DEGREE};
    convert(sph, true, pair);
    return {pair[0], pair[1]};
}

Degrees Grid_projection::inverse(const double* sph, Grid_point point) {
    double pair[2] = {point.easting, point.northing};
    convert(sph, false, pair);
    return {pair[0] / PE_RADIANS_PER_DEGREE, pair[1] / PE_RADIANS_PER_DEGREE};
}

std::optional<Degrees> to_degrees(const pe_not_info_t& info, const double* point) {
    double lon = point[0] * info.degrees_per_unit + info.prime_meridian;
    const double lat = point[1] * info.degrees_per_unit;
    if (!std::isfinite(lon) || !std::isfinite(lat))
        return std::nullopt;
    if (std::abs(lon) > 180) {
        // Keeps the sign at the antimeridian, where rounding could flip it. Otherwise 190 becomes
        // -170, and 540 becomes 180.
        lon = pe_eq(std::abs(lon), 180) ? std::copysign(180, lon) : std::fmod(lon, 360);
        if (std::abs(lon) > 180)
            lon -= std::copysign(360, lon);
    }
    return Degrees{lon, std::clamp(lat, -90.0, 90.0)};
}

Degrees from_greenwich(const pe_not_info_t& info, Degrees point) {
    const double lon = point.lon - info.prime_meridian;
    // One turn is enough for a longitude and a meridian within ±180: 175 with a meridian of -10
    // gives 185, then -175.
    return {std::abs(lon) > 180 ? lon - std::copysign(360, lon) : lon, point.lat};
}

bool store_point(const pe_not_info_t& info, const pe_not_result_t& result, double* point) {
    point[0] = result ? result->lon / info.degrees_per_unit : PE_NAN;
    point[1] = result ? result->lat / info.degrees_per_unit : PE_NAN;
    return result.has_value();
}

int read_texts(pe_not_info_t& info, pe_not_reader_t* reader, int n, const char* const* strings,
               double (*points)[2]) {
    int count = 0;
    // A null text stores NaN and is not counted, so the points keep the places of their texts.
    for (int i = 0; points && strings && i < n; ++i)
        count += store_point(info, strings[i] ? reader(info, strings[i]) : std::nullopt, points[i]);
    return count;
}

} // namespace Pe_notations
