/*
 * Turns points into texts in degrees, in degrees and minutes, or in degrees, minutes and seconds.
 * The three entry points differ only in the field count they hand to write_degree_texts, which
 * gives write_texts one lambda to run over the points. That lambda writes the latitude and then
 * the longitude through write_angle, which drops the sign, so the hemisphere letter has to carry
 * it.
 */
#include "core/pe_rs/notations/context.h"

#include <charconv>

namespace Pe_notations {
namespace {

// Degrees, and as many sixtieths after them as make `fields`; the last field has the decimals.
void write_angle(Text& text, double angle, std::size_t degree_width, int fields, int precision) {
    unsigned whole = 0; // all fields but the last, in units of the last but one
    double last = std::abs(angle);
    for (int field = 1; field < fields; ++field) {
        const auto part = static_cast<unsigned>(last);
        whole = 60 * whole + part;
        last = (last - part) * 60;
    }

    char buffer[32];
    // The result needs no check: three digits, a point and 16 decimals, the most that the clamp of
    // precision allows, are 20 characters of the 32.
    const char* end =
        std::to_chars(buffer, std::end(buffer), last, std::chars_format::fixed, precision).ptr;
    const std::string_view rounded(buffer, end - buffer);
    const std::size_t point = count_leading_digits(rounded);
    unsigned units = value_of_digits(rounded.substr(0, point));

    if (fields > 1) {
        // With two fields and two decimals, 45.99999 leaves 59.9994 minutes, which print as 60.00;
        // the carry makes that 46 and 00.00. With three fields `whole` counts minutes, so the
        // carry reaches the degrees too.
        whole += units / 60; // when rounding has made it 60
        units %= 60;
        text.digits(fields == 3 ? whole / 60 : whole, degree_width) << ' ';
        if (fields == 3)
            text.digits(whole % 60, 2) << ' ';
    }
    text.digits(units, fields == 1 ? degree_width : 2) << rounded.substr(point);
}

int write_degree_texts(const pe_object_t* gcs, int n, const double (*points)[2], int fields,
                       int precision, char* const* strings) {
    precision = std::clamp(precision, 0, 16);
    pe_not_info_t info(gcs);
    info.prime_meridian = 0; // unlike grid references, degrees stay the system's own
    return write_texts(info, n, points, strings, [=](Degrees point, Text& text) {
        write_angle(text, point.lat, 2, fields, precision);
        // The letter comes from the unrounded value: -0.001 with two decimals still gets an S.
        text << (point.lat >= 0 ? 'N' : 'S') << ' ';
        write_angle(text, point.lon, 3, fields, precision);
        text << (point.lon >= 0 ? 'E' : 'W');
    });
}

} // namespace
} // namespace Pe_notations

int pe_geog_to_dd(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                  char* const* strings) {
    return Pe_notations::write_degree_texts(gcs, n, points, 1, precision, strings);
}

int pe_geog_to_ddm(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                   char* const* strings) {
    return Pe_notations::write_degree_texts(gcs, n, points, 2, precision, strings);
}

int pe_geog_to_dms(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                   char* const* strings) {
    return Pe_notations::write_degree_texts(gcs, n, points, 3, precision, strings);
}
