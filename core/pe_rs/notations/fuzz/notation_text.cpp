// Any text goes to every reader: what is read must be a place on Earth, and what is not must be
// NaN. The same bytes, taken as a point, go to every writer, whose texts must fit their buffers and
// be readable.

#include "core/pe_rs/notations/notations.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace {

// A count of 1 must come with a point in range and a count of 0 with two NaNs; any other count
// aborts, which the fuzzer records as a crash. The range test is negated as a whole so that a NaN
// returned with a count of 1 fails it as well.
void read_everywhere(const char* text) {
    double point[1][2];
    const auto check = [&](int count) {
        // GEOREF takes up to 99 minutes.
        if (count == 1 ? !(std::abs(point[0][0]) <= 360 && std::abs(point[0][1]) < 91)
                       : count != 0 || !std::isnan(point[0][0]) || !std::isnan(point[0][1]))
            std::abort();
    };
    check(pe_dms_to_geog(nullptr, 1, &text, point));
    check(pe_gars_to_geog(nullptr, 1, &text, PE_GARS_CENTER, point));
    check(pe_georef_to_geog(nullptr, 1, &text, point));
    check(pe_usng_to_geog(nullptr, 1, &text, point));
    check(pe_utm_to_geog(nullptr, 1, &text, 0, point));
    check(pe_utm_to_geog(nullptr, 1, &text, PE_UTM_HEMISPHERE_LETTERS, point));
    for (const int mode : {PE_NOTATION_DEFAULT, PE_NOTATION_PACKED_DEGREES})
        check(pe_notation_convert(nullptr, mode, 1, &text, nullptr, point, nullptr));
}

// Writes the point in each notation and reads the text back. Only readability is checked, not that
// the same place returns, since the grids give a cell and not the point.
void write_everywhere(const double (*point)[2], int precision) {
    const auto check = [](int size, auto write, auto read) {
        // A heap buffer of exactly the promised size lets a memory checker notice a single
        // character too many.
        std::vector<char> buffer(size);
        char* text = buffer.data();
        double back[1][2];
        // A writer that returns 0 has refused the point, which is allowed, so its text is not
        // read.
        if (write(&text) == 1 && read(&text, back) != 1)
            std::abort();
    };
    using Texts = char**;
    using Points = double(*)[2];
    for (const auto writer : {pe_geog_to_dd, pe_geog_to_ddm, pe_geog_to_dms}) {
        check(
            PE_DEGREES_BUFFER_SIZE,
            [&](Texts t) { return writer(nullptr, 1, point, precision, t); },
            [](Texts t, Points p) { return pe_dms_to_geog(nullptr, 1, t, p); });
    }
    check(
        PE_GARS_BUFFER_SIZE, [&](Texts t) { return pe_geog_to_gars(nullptr, 1, point, t); },
        [](Texts t, Points p) { return pe_gars_to_geog(nullptr, 1, t, 0, p); });
    check(
        PE_UTM_BUFFER_SIZE, [&](Texts t) { return pe_geog_to_utm(nullptr, 1, point, 1, t); },
        [](Texts t, Points p) { return pe_utm_to_geog(nullptr, 1, t, 0, p); });
    for (const int round : {0, 1}) {
        check(
            PE_GEOREF_BUFFER_SIZE,
            [&](Texts t) { return pe_geog_to_georef(nullptr, 1, point, precision, round, t); },
            [](Texts t, Points p) { return pe_georef_to_geog(nullptr, 1, t, p); });
        check(
            PE_MGRS_BUFFER_SIZE,
            [&](Texts t) { return pe_geog_to_usng(nullptr, 1, point, precision, round, 1, t); },
            [](Texts t, Points p) { return pe_usng_to_geog(nullptr, 1, t, p); });
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The copy adds the terminator that the raw bytes lack. A zero byte among them ends the text
    // early for the readers.
    read_everywhere(std::string(reinterpret_cast<const char*>(data), size).c_str());
    double point[1][2];
    if (size > sizeof point) {
        std::memcpy(point, data, sizeof point);
        // The first 16 bytes become the two doubles, whatever their bits mean, and the 17th the
        // precision, hence the strict comparison of the size. The result runs from -1 to 18 and so
        // passes both ends of each writer's precision range.
        write_everywhere(point, data[sizeof point] % 20 - 1);
    }
    return 0;
}
