// Tells the notations apart by the pattern of their letters and digits.

#include "core/pe_rs/notations/context.h"

namespace Pe_notations {
namespace {

// Printable ASCII, with '~' for the degree signs of Latin-1.
Text printable_copy(std::string_view text) {
    // Only the first 127 bytes count. Tabs and other control characters become spaces, so a tab
    // may stand between zone and easting, and a degree sign in UTF-8 turns into "?~".
    Text copy;
    for (const char c : text.substr(0, 127)) {
        const auto byte = static_cast<unsigned char>(c);
        copy << (byte < ' ' ? ' ' : byte == 0xB0 || byte == 0xBA ? '~' : byte >= 0x80 ? '?' : c);
    }
    return copy;
}

// Null when the text looks like no notation, or like one that `mode` does not accept.
pe_not_reader_t* reader_for(std::string_view text, int mode) {
    Text pattern; // "18S UJ 23" becomes "00AAA00"
    char last_letter = 0;
    for (const char c : text) {
        if (Ascii::is_alpha(c))
            last_letter = Ascii::to_upper(c);
        if (c != ' ')
            pattern << (Ascii::is_alpha(c) ? 'A' : Ascii::is_digit(c) ? '0' : c);
    }
    const std::string_view shape = pattern.view();
    const auto accepted = [mode](int notations, pe_not_reader_t* reader) {
        return mode & notations ? reader : nullptr;
    };
    // Plain degrees win over packed ones when the mode holds both.
    pe_not_reader_t* degrees = mode & PE_NOTATION_DEGREES
                                   ? pe_not_dms_to_lat_lon
                                   : accepted(PE_NOTATION_PACKED_DEGREES, pe_not_ddp_to_lat_lon);

    const std::size_t first = shape.find('A');
    // Without a letter, or with a decimal point anywhere, only degrees are possible.
    if (first == shape.npos || shape.find('.') != shape.npos)
        return degrees;
    if (shape.substr(first).starts_with("AA0"))
        return first == 3 ? accepted(PE_NOTATION_GARS, pe_not_gars_to_lat_lon) : nullptr;
    if (shape.starts_with("AAAA"))
        return accepted(PE_NOTATION_GEOREF, pe_not_georef_to_lat_lon);
    if (shape.substr(first).starts_with("AAA0"))
        return accepted(PE_NOTATION_MGRS | PE_NOTATION_USNG, pe_not_mgrs_to_lat_lon);
    // One letter alone fits a UTM zone as well as a hemisphere. "31N 5" goes to the UTM reader
    // when the mode accepts it; otherwise N is the last letter and the text is taken for degrees.
    if (first == shape.rfind('A') && mode & PE_NOTATION_UTM)
        return pe_not_utm_to_lat_lon;
    return std::string_view("NSEW").find(last_letter) != shape.npos ? degrees : nullptr;
}

// USNG goes before MGRS. For MGRS, neither letter flag or both at once give 0, so that the datum
// decides in pe_mgrs_mode.
int mgrs_mode_of(int mode) {
    if (mode & PE_NOTATION_USNG)
        return PE_MGRS_STANDARD_LETTERS | PE_MGRS_DATUM_NOTE;
    if (!(mode & PE_NOTATION_MGRS))
        return PE_MGRS_STANDARD_LETTERS;
    switch (mode & (PE_NOTATION_MGRS_STANDARD_LETTERS | PE_NOTATION_MGRS_OLD_LETTERS)) {
    case PE_NOTATION_MGRS_STANDARD_LETTERS:
        return PE_MGRS_STANDARD_LETTERS;
    case PE_NOTATION_MGRS_OLD_LETTERS:
        return PE_MGRS_OLD_LETTERS;
    default:
        return 0;
    }
}

} // namespace
} // namespace Pe_notations

int pe_notation_convert(const pe_object_t* gcs, int mode, int n, const char* const* strings,
                        const int* modes, double (*points)[2], int* statuses) {
    using namespace Pe_notations;
    if (mode == 0)
        mode = PE_NOTATION_DEFAULT;
    pe_not_info_t info(gcs);
    // Set once for the whole call from `mode`; the entries of `modes` only choose the reader of
    // each text.
    info.set_mgrs_mode(gcs, mgrs_mode_of(mode));
    info.gars_center = mode & PE_NOTATION_GARS_CENTER;
    info.utm_hemisphere_letters = mode & PE_NOTATION_UTM_HEMISPHERE_LETTERS;

    int count = 0;
    // Null strings or points give a count of 0 and leave the statuses untouched.
    for (int i = 0; strings && points && i < n; ++i) {
        const Text text = printable_copy(strings[i] ? strings[i] : "");
        // A zero entry falls back to the mode of the call. A null string counts as an empty one.
        pe_not_reader_t* reader = reader_for(text.view(), modes && modes[i] ? modes[i] : mode);
        const bool was_read =
            store_point(info, reader ? reader(info, text.view()) : std::nullopt, points[i]);
        count += was_read;
        if (statuses)
            statuses[i] = was_read ? 0 : -1;
    }
    return count;
}
