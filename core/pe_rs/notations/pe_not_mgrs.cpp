/*
 * Converts between points and MGRS references, with Mgrs_reference as the common form between
 * geometry and text. When writing, utm_reference or polar_reference fills it and write_reference
 * prints it; when reading, pe_not_mgrs_to_lat_lon parses it and from_utm_reference or
 * from_polar_reference finds the place. The lettering travels in pe_not_info_t, so set_mgrs_mode
 * must run before either direction starts. Zone 0 marks a polar cap throughout.
 */
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/notations/utm_zones.h"

namespace Pe_notations {
namespace {

constexpr int square_size = 100'000;
constexpr int utm_row_count = 20; // the row letters repeat after so many squares
constexpr int column_count = 8;   // of a zone
constexpr double ups_false_origin = 2'000'000;

// The squares of a polar cap. Its western half has the first of the two zone letters.
struct Polar_cap {
    std::string_view zone_letters, columns;
    double origin; // of the first column and row
};

// The columns must cover twice the distance from `origin` to the false origin, so that the pole
// lies in the middle of the string: 14 squares from 1,300,000 to 2,700,000 here, and 24 from
// 800,000 to 3,200,000 in the south.
constexpr Polar_cap north_cap{"YZ", "RSTUXYZABCFGHJ", 1'300'000};
constexpr Polar_cap south_cap{"AB", "JKLPQRSTUXYZABCFGHJKLPQR", 800'000};

// A reference in its parts. Letters are places in `grid_alphabet`.
struct Mgrs_reference {
    int zone; // 0 for a polar cap
    int band, column, row;
    Grid_point within; // the square
};

// The letters repeat every three zones: zone 1 starts at place 0, zone 2 at 8, zone 3 at 16 and
// zone 4 at 0 again. Zone 0 must not come here.
int first_column_letter(int zone) {
    return column_count * ((zone - 1) % 3);
}

// The letter of the row that starts at the equator.
int first_row_letter(const pe_not_info_t& info, int zone) {
    const bool is_old =
        info.mgrs_old_letters && !(info.mgrs_clarke1866 && zone >= 47 && zone <= 55);
    // Even zones start five letters further on and the old lettering ten, so zone 18 has place 5
    // at the equator, or 15 with old letters. On Clarke's spheroid of 1866, zones 47 to 55 keep
    // the standard start even then.
    return (zone % 2 ? 0 : 5) + (is_old ? 10 : 0);
}

int square_of(double metres) {
    return static_cast<int>(metres) / square_size;
}

std::optional<Mgrs_reference> utm_reference(pe_not_info_t& info, Degrees point, double shift) {
    const auto utm = to_utm(info, point, shift);
    if (!utm)
        return std::nullopt;
    const auto [easting, northing] = utm->point;
    const int column = square_of(easting), row = square_of(northing);
    // Column 0 would be less than 100 km from the zone's false origin and has no letter; the eight
    // lettered columns run from 100 to 900 km.
    if (column < 1 || column > column_count)
        return std::nullopt;
    // In zone 18 with standard letters, easting 323,383 and northing 4,308,450 give column 16 + 3
    // - 1 = 18, which is U, and row (5 + 43) % 20 = 8, which is J: "18SUJ".
    return Mgrs_reference{utm->zone,
                          utm->band,
                          first_column_letter(utm->zone) + column - 1,
                          (first_row_letter(info, utm->zone) + row) % utm_row_count,
                          {easting - column * square_size, northing - row * square_size}};
}

std::optional<Mgrs_reference> polar_reference(pe_not_info_t& info, Degrees point, double shift) {
    const bool north = point.lat > 0;
    const Polar_cap& cap = north ? north_cap : south_cap;
    const Grid_point offset = (north ? info.ups_north : info.ups_south).forward(info.sph, point);
    const double half = ups_false_origin - cap.origin;
    // Offsets count from the pole, so `half` is the reach of the lettered squares each way. The
    // negated test turns away a NaN as well.
    if (!(std::abs(offset.easting) < half && std::abs(offset.northing) < half))
        return std::nullopt;
    // Rounding to whole squares can lead beyond the last one.
    const double x = std::min(offset.easting + half + shift, 2 * half - 0.0005);
    const double y = std::min(offset.northing + half + shift, 2 * half - 0.0005);
    // The limit half a millimetre short of the edge keeps the column at 13 at most in the north
    // and 23 in the south, inside `columns`.
    const int column = square_of(x), row = square_of(y);
    return Mgrs_reference{0,
                          grid_letter_index(cap.zone_letters[x >= half]),
                          grid_letter_index(cap.columns[column]),
                          row,
                          {x - column * square_size, y - row * square_size}};
}

void write_reference(Text& text, const Mgrs_reference& reference, int precision,
                     std::string_view gap) {
    if (reference.zone)
        text.digits(reference.zone, 2);
    text << grid_alphabet[reference.band] << gap << grid_alphabet[reference.column]
         << grid_alphabet[reference.row];
    if (precision == 0)
        return;
    for (const double metres : {reference.within.easting, reference.within.northing}) {
        // Digits are cut off here, never rounded, since the shift was added before the square was
        // chosen; rounding now could need a square that is already fixed. The limit of 99,999,999
        // keeps the number within its digits. At precision 5, 23,383.7 m are 23,383,700 mm, and
        // division by 1,000 leaves 23383.
        const int millimetres = std::min(static_cast<int>(metres * 1000), powers_of_ten[8] - 1);
        (text << gap).digits(millimetres / powers_of_ten[8 - precision], precision);
    }
}

pe_not_result_t from_polar_reference(pe_not_info_t& info, const Mgrs_reference& reference) {
    const bool north = reference.band >= band_n;
    const Polar_cap& cap = north ? north_cap : south_cap;
    const std::size_t count = cap.columns.size();
    // Only in the south do column letters repeat, and there each half has its own.
    const std::size_t first = reference.band == 1 ? count / 2 : 0;
    // In the south, J stands at place 0 and again at 18. Band A takes the first and rejects what
    // lies at 12 or beyond; band B starts looking at 12 and finds the second. A letter that is not
    // found gives npos, which fails the same test.
    const std::size_t end = reference.band == 0 ? count / 2 : count;
    const std::size_t column = cap.columns.find(grid_alphabet[reference.column], first);
    if (column >= end || reference.row >= static_cast<int>(count))
        return std::nullopt;

    // Back to offsets from the pole, which `inverse` expects: -700,000 in the north and -1,200,000
    // in the south.
    const double origin = cap.origin - ups_false_origin;
    const Degrees point =
        (north ? info.ups_north : info.ups_south)
            .inverse(info.sph, {origin + column * square_size + reference.within.easting,
                                origin + reference.row * square_size + reference.within.northing});
    return std::isnan(point.lat) ? std::nullopt : pe_not_result_t(from_greenwich(info, point));
}

// The corner of a cell that reaches into its band may lie outside it, by up to its diagonal.
double band_tolerance(double cell_size) {
    // The diagonal is about 1.42 sides, so both factors leave some room: 2 m for cells up to a
    // metre, 2 km for 1 km, 15 km for 10 km and 150 km for a whole square.
    return cell_size <= 1000 ? 2 * std::max(cell_size, 1.0) : 1.5 * cell_size;
}

// The row letter tells the northing only up to multiples of 2,000 km. The band supplies the
// missing multiple, and the resulting place is then tested against that same band.
pe_not_result_t from_utm_reference(pe_not_info_t& info, const Mgrs_reference& reference,
                                   double cell_size) {
    // The zones beside it have other column letters: one of theirs is a slip that would lead up to
    // 1,500 km away.
    const int column = reference.column - first_column_letter(reference.zone);
    if (reference.row >= utm_row_count || column < 0 || column >= column_count)
        return std::nullopt;
    // Adding the row count first keeps the remainder from being negative: place 2 in zone 18 gives
    // (2 - 5 + 20) % 20 = 17.
    const int row =
        (reference.row - first_row_letter(info, reference.zone) + utm_row_count) % utm_row_count;

    // Of the rows with this letter only the nearest to the middle of the band can lie in it.
    const bool north = reference.band >= band_n;
    const auto [south_edge, north_edge] = latitudes_of(reference.band);
    // An arc on a sphere of radius sph[0] is accurate enough here, as the candidates lie 2,000 km
    // apart. Southern northings count from the false northing, so it is added to the negative arc.
    const double middle = (south_edge + north_edge) / 2 * PE_RADIANS_PER_DEGREE * info.sph[0] +
                          (north ? 0 : utm_south_false_northing);
    constexpr double cycle = utm_row_count * square_size;
    const double lowest = row * square_size + reference.within.northing;
    // For "18SUJ2338308450" the middle of band S, 36°, is near 4,007,500 m and `lowest` is 308,450
    // m. The difference is 1.85 cycles, plus 0.5 is 2.35, so two cycles lead to 4,308,450 m.
    // Adding 0.5 before the cut rounds to the nearest, and the clamp rules out negative cycles.
    const int cycles =
        static_cast<int>(std::clamp((middle - lowest) * (1 / cycle) + 0.5, 0.0, 5.0));

    // The first lettered column starts at 100,000 m, hence the 1 added to a column counted from 0.
    const auto point =
        from_utm(info, reference.zone, north,
                 {(column + 1) * square_size + reference.within.easting, lowest + cycles * cycle});
    if (!point)
        return std::nullopt;
    // Positive only beyond an edge, in degrees; the radius of curvature along the meridian, pe_m,
    // turns it into metres for the comparison. A place within the tolerance is returned as it is,
    // not moved into the band.
    const double outside = std::max(south_edge - point->lat, point->lat - north_edge);
    if (outside > 0 && outside * PE_RADIANS_PER_DEGREE *
                               pe_m(info.sph[0], info.sph[1], point->lat * PE_RADIANS_PER_DEGREE) >
                           band_tolerance(cell_size))
        return std::nullopt;
    return point;
}

} // namespace
} // namespace Pe_notations

pe_not_result_t pe_not_mgrs_to_lat_lon(pe_not_info_t& info, std::string_view text) {
    using namespace Pe_notations;
    char compact[62];
    // copy_if knows no limit of its own, so the length has to be tested before the copy, spaces
    // included.
    if (text.size() > sizeof compact)
        return std::nullopt;
    text = {compact, std::copy_if(text.begin(), text.end(), compact,
                                  [](char c) { return c != ',' && !Ascii::is_space(c); })};
    if (const std::size_t note = info.nad27_note ? text.find('(') : text.npos; note != text.npos) {
        // A note that names 27 contradicts a system without 1927 in its name, and the text is
        // refused rather than read on the wrong datum. Any other note is cut off, so that the
        // digits can be tested to the end.
        if (!info.gcs_1927 && text.find("27", note) != text.npos)
            return std::nullopt;
        text = text.substr(0, note);
    }

    // A polar reference has no leading digits, so `letters` is 0 and its first letter is the band.
    const std::size_t letters = count_leading_digits(text);
    if (text.size() < letters + 3)
        return std::nullopt;
    const std::string_view digits = text.substr(letters + 3);
    if (digits.size() > 16 || digits.size() % 2 || !all_digits(digits))
        return std::nullopt;
    const std::size_t precision = digits.size() / 2;
    // The side of the cell: five digits each make 1,000 mm and none make 100,000,000, the whole
    // square. It scales the digits below, so "23" stands for 23,000 m.
    const double millimetres = powers_of_ten[8 - precision];
    const Mgrs_reference reference{
        value_of_digits(text.substr(0, letters)),
        grid_letter_index(text[letters]),
        grid_letter_index(text[letters + 1]),
        grid_letter_index(text[letters + 2]),
        {value_of_digits(digits.substr(0, precision)) * millimetres / 1000,
         value_of_digits(digits.substr(precision)) * millimetres / 1000}};

    if (reference.zone > 60 || std::min({reference.band, reference.column, reference.row}) < 0)
        return std::nullopt;
    if (reference.zone)
        return from_utm_reference(info, reference, millimetres / 1000);
    // Without a zone number only the letters outside C to X make sense, those of the polar caps; a
    // UTM band there lacks its zone and cannot be read.
    if (reference.band < band_c || reference.band > band_x)
        return from_polar_reference(info, reference);
    return std::nullopt;
}

int pe_geog_to_mgrs_extended(const pe_object_t* gcs, int n, const double (*points)[2],
                             int precision, int round, int mode, char* const* strings) {
    using namespace Pe_notations;
    pe_not_info_t info(gcs);
    info.set_mgrs_mode(gcs, mode);
    precision = std::clamp(precision, 0, 8);
    // Half a cell, in metres: 0.5 at precision 5 and 50,000 at precision 0. Added before the
    // square is chosen, it lets a point near an edge round into the next square with matching
    // letters.
    const double shift = round ? powers_of_ten[8 - precision] / 2000.0 : truncation_margin;
    // The flag is taken from the translated mode because the older numbers 10, 11 and 12 imply it
    // as well.
    const bool wraps_at_180 = pe_mgrs_mode_fix(mode) & PE_MGRS_180_IN_ZONE_1;
    const std::string_view gap = mode & PE_MGRS_SPACES ? " " : "";

    return write_texts(info, n, points, strings, [&](Degrees point, Text& text) {
        // This comes before the choice between UTM and polar, so that the choice and the zone rest
        // on the same snapped point.
        point = snap_to_zone_borders(point);
        // The same meridian named from the other side falls in zone 1 instead of zone 60.
        if (wraps_at_180 && point.lon == 180)
            point.lon = -180;
        const auto reference = is_within_utm(point) ? utm_reference(info, point, shift)
                                                    : polar_reference(info, point, shift);
        if (!reference)
            return;
        write_reference(text, *reference, precision, gap);
        if (info.nad27_note && info.gcs_1927)
            text << " (NAD 27)";
    });
}

int pe_mgrs_to_geog_extended(const pe_object_t* gcs, int n, const char* const* strings, int mode,
                             double (*points)[2]) {
    pe_not_info_t info(gcs);
    // The parser learns of lettering and datum note only through `info`, so this has to precede
    // read_texts.
    info.set_mgrs_mode(gcs, mode);
    return Pe_notations::read_texts(info, pe_not_mgrs_to_lat_lon, n, strings, points);
}

int pe_geog_to_mgrs(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                    int round, char* const* strings) {
    return pe_geog_to_mgrs_extended(gcs, n, points, precision, round, PE_MGRS_STANDARD_LETTERS,
                                    strings);
}

int pe_mgrs_to_geog(const pe_object_t* gcs, int n, const char* const* strings,
                    double (*points)[2]) {
    return pe_mgrs_to_geog_extended(gcs, n, strings, PE_MGRS_STANDARD_LETTERS, points);
}

int pe_geog_to_usng(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                    int round, int spaces, char* const* strings) {
    const int mode = PE_MGRS_STANDARD_LETTERS | PE_MGRS_DATUM_NOTE | (spaces ? PE_MGRS_SPACES : 0);
    return pe_geog_to_mgrs_extended(gcs, n, points, precision, round, mode, strings);
}

int pe_usng_to_geog(const pe_object_t* gcs, int n, const char* const* strings,
                    double (*points)[2]) {
    // The note flag makes the reader accept a trailing "(NAD 27)", but only for a system that has
    // 1927 in its name.
    return pe_mgrs_to_geog_extended(gcs, n, strings, PE_MGRS_STANDARD_LETTERS | PE_MGRS_DATUM_NOTE,
                                    points);
}
