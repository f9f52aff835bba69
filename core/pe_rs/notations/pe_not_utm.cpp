#include "core/pe_rs/notations/utm_zones.h"

#include <charconv>

namespace Pe_notations {
namespace {

// What the letter after the zone's number says: a band of latitude, or no more than a hemisphere.
struct Utm_zone {
    int number;
    bool north;
    std::optional<int> band;
    bool may_reach_beyond; // as the grid of a whole country does
};

// Whether a place lies where its text says. A lost digit, or northing and easting exchanged, mostly
// leads out of there.
bool is_in_zone(const Utm_zone& zone, double latitude, double easting) {
    constexpr double tolerance = 0.01; // degrees; texts are rounded, or count on another datum
    const auto [south, north] = zone.band ? latitudes_of(*zone.band) : utm_latitudes;
    if (latitude < south - tolerance || latitude > north + tolerance)
        return false;
    // Whole countries are surveyed in one zone, up to some 650 km from its middle.
    double farthest = 750'000;
    // But whoever writes bands means the grid's own zone, and the 40 km that its maps add.
    if (!zone.may_reach_beyond) {
        constexpr double metres_per_degree = 111'320, overlap = 45'000;
        const auto is_in = [&](int band) {
            const auto [from, to] = latitudes_of(band);
            return latitude > from - tolerance && latitude < to + tolerance;
        };
        const bool is_around_norway = is_in(band_v) || is_in(band_x);
        farthest = (is_around_norway ? 6 : 3) * metres_per_degree *
                       std::cos(latitude * PE_RADIANS_PER_DEGREE) +
                   overlap;
    }
    return std::abs(easting - utm_false_easting) <= farthest;
}

// Takes "33T" or "33 T" from the front of `text`.
std::optional<Utm_zone> take_utm_zone(const pe_not_info_t& info, std::string_view& text) {
    const std::size_t digits = count_leading_digits(text);
    const int number = value_of_digits(text.substr(0, digits));
    text = Ascii::trim_left(text.substr(digits));
    if (number < 1 || number > 60 || text.empty())
        return std::nullopt;
    const char letter = Ascii::to_upper(text.front());
    text = Ascii::trim_left(text.substr(1));

    const int band = grid_letter_index(letter);
    if (info.utm_hemisphere_letters ? letter != 'N' && letter != 'S'
                                    : band < band_c || band > band_x)
        return std::nullopt;
    if (info.utm_hemisphere_letters)
        return Utm_zone{number, letter == 'N', std::nullopt, true};
    // To most people an N is the hemisphere here, too. An S cannot be: its band lies in the north.
    return Utm_zone{number, band >= band_n, band == band_n ? std::nullopt : std::optional(band),
                    false};
}

// NaN when the text does not start with a number. A unit may follow, as in "500000mE".
double leading_metres(std::string_view text) {
    text.remove_prefix(text.starts_with('+'));
    double value = PE_NAN;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// NaN for anything but digits, perhaps with a sign.
double whole_metres(std::string_view text) {
    const bool has_sign = text.starts_with('+') || text.starts_with('-');
    return text.size() <= 63 && all_digits(text.substr(has_sign)) ? leading_metres(text) : PE_NAN;
}

// "500000 4649776" or "5000004649776".
Grid_point plain_utm_coordinates(std::string_view text) {
    std::size_t cut = std::ranges::find_if(text, Ascii::is_space) - text.begin();
    if (cut == text.size())
        cut = all_digits(text) ? text.size() / 2 : 0;
    return {whole_metres(text.substr(0, cut)), whole_metres(Ascii::trim_left(text.substr(cut)))};
}

} // namespace
} // namespace Pe_notations

pe_not_result_t pe_not_utm_to_lat_lon(pe_not_info_t& info, std::string_view text) {
    using namespace Pe_notations;
    text = Ascii::trim(text.substr(0, 127));
    std::optional<Utm_zone> zone;
    Grid_point point{};
    if (const auto commas = std::ranges::count(text, ','); commas == 0) {
        zone = take_utm_zone(info, text);
        point = plain_utm_coordinates(text);
    } else if (commas == 2) {
        point = {leading_metres(text),
                 leading_metres(Ascii::trim_left(text.substr(text.find(',') + 1)))};
        text = Ascii::trim_left(text.substr(text.rfind(',') + 1));
        zone = take_utm_zone(info, text);
    }
    if (!zone || !std::isfinite(point.easting + point.northing))
        return std::nullopt;
    const auto place = from_utm(info, zone->number, zone->north, point);
    return place && is_in_zone(*zone, place->lat, point.easting) ? place : std::nullopt;
}

int pe_geog_to_utm(const pe_object_t* gcs, int n, const double (*points)[2], int mode,
                   char* const* strings) {
    using namespace Pe_notations;
    pe_not_info_t info(gcs);
    constexpr double to_nearest_metre = 0.5;
    const std::string_view gap = mode & PE_UTM_SPACES ? " " : "";
    return write_texts(info, n, points, strings, [&](Degrees point, Text& text) {
        point = snap_to_zone_borders(point);
        const auto utm =
            is_within_utm(point) ? to_utm(info, point, to_nearest_metre) : std::nullopt;
        if (!utm)
            return;
        const char hemisphere = utm->band >= band_n ? 'N' : 'S';
        text.digits(utm->zone, 2) << (mode & PE_UTM_HEMISPHERE_LETTERS ? hemisphere
                                                                       : grid_alphabet[utm->band])
                                  << gap;
        text.digits(static_cast<unsigned>(utm->point.easting), 6) << gap;
        text.digits(static_cast<unsigned>(utm->point.northing), 7);
    });
}

int pe_utm_to_geog(const pe_object_t* gcs, int n, const char* const* strings, int mode,
                   double (*points)[2]) {
    pe_not_info_t info(gcs);
    info.utm_hemisphere_letters = mode & PE_UTM_HEMISPHERE_LETTERS;
    return Pe_notations::read_texts(info, pe_not_utm_to_lat_lon, n, strings, points);
}
