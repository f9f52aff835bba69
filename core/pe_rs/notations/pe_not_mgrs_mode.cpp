// Maps on the spheroids of Clarke and Bessel letter their rows ten squares further on, so that a
// reference to one datum is not taken for one to another.

#include "core/pe_rs/notations/context.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/objects/records.h"

#include <span>

namespace {

// clang-format off
constexpr const char* clarke_1866_datums[] = {
    "D_Old_Hawaiian", "D_Puerto_Rico", "D_American_Samoa_1962", "D_Bermuda_1957", "D_Luzon_1911",
    "D_North_American_1927", "D_Guam_1963", "D_Cape_Canaveral", "D_LC5_1961"};
// The names here and in the three other lists count only together with the axis that pe_mgrs_mode
// pairs with the list.
constexpr const char* bessel_1841_datums[] = {
    "D_Batavia", "D_Bukit_Rimpah", "D_Massawa", "D_Tokyo", "D_Gunung_Segara", "D_Estonia_1937",
    "D_Hermannskogel"};
constexpr const char* bessel_namibia_datums[] = {"D_Schwarzeck"};
constexpr const char* clarke_1880_datums[] = {
    "D_Dabola_1981", "D_Adindan", "D_Arc_1950", "D_Arc_1960", "D_Cape", "D_Carthage", "D_Leigon",
    "D_Liberia_1964", "D_Mahe_1971", "D_Merchich", "D_Minna", "D_Mporaloko", "D_Nahrwan_1967",
    "D_Pointe_Noire", "D_Voirol_1875", "D_Voirol_Unifie_1960", "D_Nord_Sahara_1959",
    "D_Antigua_1943", "D_Montserrat_1958", "D_Point_58", "D_Voirol_1879", "D_Ayabelle",
    "D_Viti_Levu_1916", "D_Deception_Island", "D_Sierra_Leone_1960", "D_Oman",
    "D_Fort_Thomas_1955"};
// clang-format on

} // namespace

// Turns the small numbers 1, 2 and 9 to 12 into flags and lets other values through as flags they
// already hold, cut to their low 13 bits. So 11 gives PE_MGRS_180_IN_ZONE_1 with standard letters,
// and 0 stays 0, which leaves the choice of letters to the datum.
int pe_mgrs_mode_fix(int mode) {
    switch (mode &= 0x1fff) {
    case 1:
        return PE_MGRS_STANDARD_LETTERS;
    case 2:
        return PE_MGRS_OLD_LETTERS;
    case 9:
        return 0;
    case 10:
        return PE_MGRS_180_IN_ZONE_1;
    case 11:
        return PE_MGRS_180_IN_ZONE_1 | PE_MGRS_STANDARD_LETTERS;
    case 12:
        return PE_MGRS_180_IN_ZONE_1 | PE_MGRS_OLD_LETTERS;
    default:
        return mode;
    }
}

// An explicit choice of letters wins over the datum, and the standard ones win when both flags are
// set. `clarke1866` is then 0 whatever the datum, as nothing has been looked up.
void pe_mgrs_mode(const pe_object_t* datum, const pe_object_t* spheroid, int mode, int* old_letters,
                  int* clarke1866) {
    *clarke1866 = 0;
    *old_letters = !(mode & PE_MGRS_STANDARD_LETTERS) && (mode & PE_MGRS_OLD_LETTERS);
    if (mode & (PE_MGRS_STANDARD_LETTERS | PE_MGRS_OLD_LETTERS))
        return;

    // The variants of one spheroid, which authorities assign differently, are centimetres apart.
    const auto is_one_of = [&](std::span<const char* const> names, double axis) {
        char name[PE_NAME_MAX];
        // Both must match, the axis and a name in the list. The four axes lie more than 40 apart,
        // so the tolerance cannot mix them up.
        return std::abs(pe_spheroid_axis(spheroid) - axis) < 0.1 && pe_datum_name(datum, name) &&
               std::ranges::any_of(names, [&](const char* listed) {
                   return Pe::same_name_without_prefix(name, listed, "D_");
               });
    };
    *clarke1866 = is_one_of(clarke_1866_datums, 6378206.4);
    *old_letters = *clarke1866 || is_one_of(bessel_1841_datums, 6377397.155) ||
                   is_one_of(bessel_namibia_datums, 6377483.865) ||
                   is_one_of(clarke_1880_datums, 6378249.145);
}

void pe_not_info_t::set_mgrs_mode(const pe_object_t* gcs, int mode) {
    // Taken from the mode as passed, before pe_mgrs_mode_fix reduces it, and set even when `gcs`
    // is no geographic system; the other fields then keep their values.
    nad27_note = mode & PE_MGRS_DATUM_NOTE;
    if (!pe_geogcs_p(gcs))
        return;
    char name[PE_NAME_MAX];
    gcs_1927 = std::string_view(pe_geogcs_name(gcs, name)).find("1927") != std::string_view::npos;
    const pe_object_t* datum = pe_geogcs_datum(gcs);
    int old_letters, clarke1866;
    pe_mgrs_mode(datum, pe_datum_spheroid(datum), pe_mgrs_mode_fix(mode), &old_letters,
                 &clarke1866);
    mgrs_old_letters = old_letters;
    mgrs_clarke1866 = clarke1866;
}
