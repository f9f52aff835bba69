/*
 * Converts between points and GARS cells by counting whole steps of 5′ from 180° W and 90° S. The
 * writer splits the two counts into column number, row letters, quadrant and key, and the reader
 * puts them together again. Both index the same two strings, so their order and the arithmetic on
 * either side must change together.
 */
#include "core/pe_rs/notations/context.h"

namespace Pe_notations {
namespace {

// Row by row from the south-west: the quadrants of a 30′ cell, and the 5′ keys of a quadrant.
constexpr std::string_view gars_quadrants = "3412", gars_keys = "789456123";

// A border that no double can hit belongs to the cell that starts there.
int gars_steps(double degrees) {
    return static_cast<int>(degrees * 12 + 1e-9);
}

// Longitude 0 on the equator is step 2160 east and 1080 north: column 361, row 180 as letters 7
// and 12, quadrant 3 and key 7, which is "361HN37".
void write_gars(Degrees point, Text& text) {
    // Longitude 180° wraps to the first column, while the north pole, step 2160, is held in the
    // last row, 2159.
    const int x = gars_steps(point.lon + 180) % (360 * 12);
    const int y = std::min(gars_steps(point.lat + 90), 180 * 12 - 1);
    text.digits(x / 6 + 1, 3) << grid_alphabet[y / 6 / 24] << grid_alphabet[y / 6 % 24]
                              << gars_quadrants[y / 3 % 2 * 2 + x / 3 % 2]
                              << gars_keys[y % 3 * 3 + x % 3];
}

} // namespace
} // namespace Pe_notations

pe_not_result_t pe_not_gars_to_lat_lon(pe_not_info_t& info, std::string_view text) {
    using namespace Pe_notations;
    if (text.size() < 5 || !all_digits(text.substr(0, 3)))
        return std::nullopt;
    const int column = value_of_digits(text.substr(0, 3)) - 1;
    const int first = grid_letter_index(text[3]), second = grid_letter_index(text[4]);
    const int row = 24 * first + second;
    // A missing quadrant or key counts as place 0, the south-western one, so a short text starts
    // at the corner of its larger cell.
    const int quadrant = text.size() > 5 ? static_cast<int>(gars_quadrants.find(text[5])) : 0;
    const int key = text.size() > 6 ? static_cast<int>(gars_keys.find(text[6])) : 0;
    // A character that find does not know gives npos, which the cast turns into -1, and column 000
    // becomes -1 too, so one test for negatives covers them all.
    if (std::min({column, first, second, quadrant, key}) < 0 || column >= 720 || row >= 360)
        return std::nullopt;

    const int size = text.size() == 5 ? 6 : text.size() == 6 ? 3 : 1; // in steps of 5′
    const double inset = info.gars_center ? size / 2.0 : 0;
    return from_greenwich(info, {(6 * (column - 360) + quadrant % 2 * 3 + key % 3 + inset) / 12,
                                 (6 * (row - 180) + quadrant / 2 * 3 + key / 3 + inset) / 12});
}

int pe_geog_to_gars(const pe_object_t* gcs, int n, const double (*points)[2],
                    char* const* strings) {
    using namespace Pe_notations;
    return write_texts(pe_not_info_t(gcs), n, points, strings, write_gars);
}

int pe_gars_to_geog(const pe_object_t* gcs, int n, const char* const* strings, int mode,
                    double (*points)[2]) {
    pe_not_info_t info(gcs);
    info.gars_center = mode == PE_GARS_CENTER;
    return Pe_notations::read_texts(info, pe_not_gars_to_lat_lon, n, strings, points);
}
