#pragma once

// What the notations have in common. Not for use outside this folder.
//
// They all work in degrees: on a detour through radians a whole degree may come back a little
// short, and land in the neighbouring cell.

#include "core/common/ascii.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/notations/notations.h"
#include "core/pe_rs/objects/functions.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

namespace Pe_notations {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

// Grid letters leave out I and O.
inline constexpr std::string_view grid_alphabet = "ABCDEFGHJKLMNPQRSTUVWXYZ";

// The place of a letter of either case in `grid_alphabet`, or -1.
constexpr int grid_letter_index(char c) {
    c = Ascii::to_upper(c);
    return Ascii::is_upper(c) && c != 'I' && c != 'O' ? c - 'A' - (c > 'I') - (c > 'O') : -1;
}

inline constexpr std::array<int, 10> powers_of_ten = {
    1, 10, 100, 1'000, 10'000, 100'000, 1'000'000, 10'000'000, 100'000'000, 1'000'000'000};

inline bool all_digits(std::string_view text) {
    return std::ranges::all_of(text, Ascii::is_digit);
}

inline std::size_t count_leading_digits(std::string_view text) {
    return std::ranges::find_if_not(text, Ascii::is_digit) - text.begin();
}

// Of decimal digits; at most a thousand million.
inline int value_of_digits(std::string_view digits) {
    std::int64_t value = 0;
    for (const char digit : digits)
        value = std::min<std::int64_t>(10 * value + (digit - '0'), powers_of_ten[9]);
    return static_cast<int>(value);
}

// Digits with at most one point, and nothing else.
std::optional<double> parse_decimal(std::string_view text);

// A text on the stack, which drops what does not fit.
class Text {
public:
    static constexpr std::size_t capacity = 256;

    Text& operator<<(char c) {
        if (size_ < capacity)
            characters_[size_++] = c;
        return *this;
    }
    Text& operator<<(std::string_view text) {
        for (const char c : text)
            *this << c;
        return *this;
    }

    // The last `width` digits of `value`, with leading zeros.
    Text& digits(unsigned value, std::size_t width) {
        width = std::min(width, capacity - size_);
        size_ += width;
        for (std::size_t i = 1; i <= width; ++i, value /= 10)
            characters_[size_ - i] = static_cast<char>('0' + value % 10);
        return *this;
    }

    void replace(std::size_t position, char c) { characters_[position] = c; }
    void replace_last(char c) { replace(size_ - 1, c); }

    std::string_view view() const { return {characters_, size_}; }

private:
    char characters_[capacity];
    std::size_t size_ = 0;
};

struct Degrees {
    double lon, lat;
};

struct Grid_point { // metres, with the false origin
    double easting, northing;
};

// The UTM or UPS projection of one spheroid. Zones differ only in their central meridian and false
// origin, so one set of constants, made on first use, serves them all.
class Grid_projection {
public:
    enum Kind { utm, ups_north, ups_south };

    explicit Grid_projection(Kind kind) : kind_(kind) {}

    // Longitudes count from the central meridian, metres from the natural origin. NaN on failure.
    Grid_point forward(const double* sph, Degrees point);
    Degrees inverse(const double* sph, Grid_point point);

private:
    void convert(const double* sph, bool is_forward, double (&pair)[2]);

    struct Deleter {
        void operator()(pe_constants_t* constants) const { pe_constants_del(constants); }
    };

    Kind kind_;
    double parm_[PE_PARM_MAX] = {};
    std::unique_ptr<pe_constants_t, Deleter> constants_;
};

} // namespace Pe_notations

// What the texts of one call share.
struct pe_not_info_t {
    explicit pe_not_info_t(const pe_object_t* gcs);

    // Sets the four members below for a mode with PE_MGRS_ flags.
    void set_mgrs_mode(const pe_object_t* gcs, int mode);
    bool gcs_1927 = false;
    bool nad27_note = false;
    bool mgrs_old_letters = false;
    bool mgrs_clarke1866 = false;

    bool gars_center = false;
    bool utm_hemisphere_letters = false;

    double degrees_per_unit = 1;
    double prime_meridian = 0; // the system's own, in degrees from Greenwich
    double sph[2] = {6378137, 0.006694379990141317};
    Pe_notations::Grid_projection utm{Pe_notations::Grid_projection::utm};
    Pe_notations::Grid_projection ups_north{Pe_notations::Grid_projection::ups_north};
    Pe_notations::Grid_projection ups_south{Pe_notations::Grid_projection::ups_south};
};

// The readers of one text.
using pe_not_result_t = std::optional<Pe_notations::Degrees>;
using pe_not_reader_t = pe_not_result_t(pe_not_info_t& info, std::string_view text);

pe_not_reader_t pe_not_dms_to_lat_lon, pe_not_ddp_to_lat_lon, pe_not_gars_to_lat_lon,
    pe_not_georef_to_lat_lon, pe_not_mgrs_to_lat_lon, pe_not_utm_to_lat_lon;

namespace Pe_notations {

// From the system's prime meridian to Greenwich. Within ±180° and ±90°; nothing for a point that is
// not finite.
std::optional<Degrees> to_degrees(const pe_not_info_t& info, const double* point);

// The reverse, for what a grid reference names.
Degrees from_greenwich(const pe_not_info_t& info, Degrees point);

// Stores the result in the system's unit, or NaN; says which.
bool store_point(const pe_not_info_t& info, const pe_not_result_t& result, double* point);

int read_texts(pe_not_info_t& info, pe_not_reader_t* reader, int n, const char* const* strings,
               double (*points)[2]);

// `write(degrees, text)` leaves the text empty for a point that it cannot write.
template <class Write>
int write_texts(const pe_not_info_t& info, int n, const double (*points)[2], char* const* strings,
                Write write) {
    int count = 0;
    for (int i = 0; points && strings && i < n; ++i) {
        if (!strings[i])
            continue;
        Text text;
        if (const auto degrees = to_degrees(info, points[i]))
            write(*degrees, text);
        *std::ranges::copy(text.view(), strings[i]).out = '\0';
        count += !text.view().empty();
    }
    return count;
}

} // namespace Pe_notations
