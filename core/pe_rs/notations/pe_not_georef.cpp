/*
 * Converts between points and GEOREF texts. The writer makes a Georef_coordinate of each axis,
 * counted from 180° W and 90° S, and splits its degrees into a letter for the 15° zone and one for
 * the degree within it; the digits are minutes and their decimals. The reader undoes this and
 * returns the south-west corner of the cell.
 */
#include "core/pe_rs/notations/context.h"

namespace Pe_notations {
namespace {

struct Georef_coordinate {
    // `angle` counts from the grid's south-west corner and reaches at most `span`.
    Georef_coordinate(double angle, int span, int precision, bool round) {
        // A border that no double can hit belongs to the cell that starts there.
        const double minutes = angle * 60 + 1e-9;
        // The limit matters at the far edge: an angle of 180 with a span of 180 stays in degree
        // 179 and leaves 60 minutes for the steps below.
        degrees = std::min(static_cast<int>(minutes) / 60, span - 1);
        const int per_minute = powers_of_ten[precision - 2];
        const double scaled = (minutes - 60 * degrees) * per_minute + (round ? 0.5 : 0);
        digits = std::min(static_cast<int>(scaled), 60 * per_minute);
        // Sixty full minutes have no digits of their own. At precision 2 with rounding, 10.995°
        // has 59.7 minutes, which become 60 and move on to degree 11 with digits 0. The north pole
        // has no next degree and falls back to degree 179 and digits 59.
        if (digits < 60 * per_minute)
            return;
        // Rounded up to the next degree, which there is everywhere but at the north pole.
        const bool has_next = round && (degrees + 1 < span || span == 360);
        // The remainder takes longitude degree 359 on to 0, across the 180° meridian.
        degrees = has_next ? (degrees + 1) % span : degrees;
        digits = has_next ? 0 : digits - 1;
    }

    int degrees, digits;
};

} // namespace
} // namespace Pe_notations

pe_not_result_t pe_not_georef_to_lat_lon(pe_not_info_t& info, std::string_view text) {
    using namespace Pe_notations;
    text = Ascii::trim(text.substr(0, 63));
    while (!text.empty() && grid_letter_index(text.front()) < 0)
        text.remove_prefix(1);
    // Four letters and twice 2 to 9 digits make 8 to 22 characters; an odd count could not be
    // split between the coordinates.
    if (text.size() < 8 || text.size() > 22 || text.size() % 2 || !all_digits(text.substr(4)))
        return std::nullopt;
    const int zone = grid_letter_index(text[0]), band = grid_letter_index(text[1]);
    const int column = grid_letter_index(text[2]), row = grid_letter_index(text[3]);
    // The first letter needs no test, as the loop above stops only at a grid letter and all 24
    // zones of 15° exist.
    if (std::min({band, column, row}) < 0 || band >= 12 || column >= 15 || row >= 15)
        return std::nullopt;

    const std::size_t precision = (text.size() - 4) / 2;
    // "NGAA3015" has precision 2 and so 60 units to the degree: 30 and 15 give 0.5° E and 0.25° N.
    const double per_degree = 60.0 * powers_of_ten[precision - 2];
    return from_greenwich(
        info, {15 * zone - 180 + column + value_of_digits(text.substr(4, precision)) / per_degree,
               15 * band - 90 + row + value_of_digits(text.substr(4 + precision)) / per_degree});
}

int pe_geog_to_georef(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                      int round, char* const* strings) {
    using namespace Pe_notations;
    precision = std::clamp(precision, 2, 9);
    return write_texts(pe_not_info_t(gcs), n, points, strings, [=](Degrees point, Text& text) {
        const Georef_coordinate x(point.lon + 180, 360, precision, round);
        const Georef_coordinate y(point.lat + 90, 180, precision, round);
        text << grid_alphabet[x.degrees / 15] << grid_alphabet[y.degrees / 15]
             << grid_alphabet[x.degrees % 15] << grid_alphabet[y.degrees % 15];
        text.digits(x.digits, precision).digits(y.digits, precision);
    });
}

int pe_georef_to_geog(const pe_object_t* gcs, int n, const char* const* strings,
                      double (*points)[2]) {
    pe_not_info_t info(gcs);
    return Pe_notations::read_texts(info, pe_not_georef_to_lat_lon, n, strings, points);
}
