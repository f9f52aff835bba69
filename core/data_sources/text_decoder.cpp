/*
 * Turns texts of a declared or guessed code page into UTF-8 by way of iconv. The constructor
 * settles on a converter once: by the code page's name, else by the language byte, else by trying
 * UTF-8 with CP1252 to fall back on. Decoding then runs each text that is not plain ASCII through
 * it and puts a replacement character for each byte that fails. The converters keep state between
 * calls and are shared by copies of a decoder, so neither a decoder nor its copies may decode on
 * two threads at once.
 */
#include "core/data_sources/text_decoder.h"

#include "core/common/report.h"
#include "core/common/string_utils.h"

#include <iconv.h>

namespace Vorl_runtimecore::Data_sources::Shape_file {

namespace {

// The code pages that byte 29 of a .dbf file stands for.
struct Language_drivers {
    const char* encoding;
    // The view ends before the literal's closing zero, so a language byte of 0 is in no list and
    // leads to the guess.
    std::string_view bytes;
};

// clang-format off
constexpr Language_drivers language_drivers[] = {
    {"CP437", "\x01\x09\x0B\x0D\x0F\x11\x15\x18\x19\x1B"},
    {"CP850", "\x02\x0A\x0E\x10\x12\x14\x16\x1A\x1D\x25\x37"},
    {"CP852", "\x1F\x22\x23\x40\x64\x87"},
    {"CP1252", "\x03\x57\x58\x59"},
    {"CP865", "\x08\x17\x66"}, {"CP932", "\x13\x7B"}, {"CP863", "\x1C\x6C"}, {"CP860", "\x24"},
    {"CP866", "\x26\x65"}, {"CP936", "\x4D\x7A"}, {"CP949", "\x4E\x79"}, {"CP950", "\x4F\x78"},
    {"CP874", "\x50\x7C"}, {"CP861", "\x67"}, {"CP737", "\x6A\x86"}, {"CP857", "\x6B\x88"},
    {"CP1255", "\x7D"}, {"CP1256", "\x7E"}, {"CP1250", "\xC8"}, {"CP1251", "\xC9"},
    {"CP1254", "\xCA"}, {"CP1253", "\xCB"}, {"CP1257", "\xCC"},
    {"MACINTOSH", "\x04"}, {"MAC-CYRILLIC", "\x96"}, {"MAC-CENTRALEUROPE", "\x97"},
};
// clang-format on

std::shared_ptr<void> open_converter(const std::string& encoding) {
    // iconv reports failure as -1, which becomes null here so that callers can test for it. An
    // empty name is kept from iconv_open, which may take it for the encoding of the locale.
    const iconv_t converter =
        encoding.empty() ? iconv_t(-1) : iconv_open("UTF-8", encoding.c_str());
    return converter == iconv_t(-1) ? nullptr : std::shared_ptr<void>(converter, iconv_close);
}

// The name by which iconv knows what a .cpg file calls "ANSI 1251", "88591" or "Big5".
std::string encoding_of(std::string_view code_page) {
    // Without a space rfind gives npos, and npos + 1 is 0, so the whole name stays. "ANSI 1251"
    // leaves "1251", which ends as "CP1251".
    std::string name = Common::Ascii::to_upper(code_page.substr(code_page.rfind(' ') + 1));
    // This also keeps out "/", with which iconv begins options such as "//IGNORE".
    if (!std::ranges::all_of(
            name, [](char c) { return Common::Ascii::is_alnum(c) || c == '-' || c == '_'; }))
        return "";
    if (name == "65001")
        return "UTF-8";
    // Both spellings work: "88591" gives "ISO-8859-1" and "8859-15" gives "ISO-8859-15".
    if (name.starts_with("8859"))
        return "ISO-8859-" + name.substr(name.starts_with("8859-") ? 5 : 4);
    return !name.empty() && Common::Ascii::is_digit(name[0]) ? "CP" + name : name;
}

// The name comes from a file and may be anything.
void report_unknown(std::string_view code_page) {
    std::string name(code_page.substr(0, 40));
    std::ranges::replace_if(
        name, [](char c) { return c < ' ' || c > '~'; }, '?');
    Common::report("Nothing reads the code page \"%s\" of an attribute table, so it is guessed.",
                   name.c_str());
}

// Returns whether all of the text made sense.
bool convert(iconv_t converter, std::string_view text, std::string& result) {
    constexpr std::string_view replacement = "\xEF\xBF\xBD";
    constexpr std::size_t most_bytes_per_byte = 12; // four characters, in a Tamil code page
    // The extra place leaves room for what the last call below may still write.
    result.resize(most_bytes_per_byte * (text.size() + 1));
    char* in = const_cast<char*>(text.data());
    char* out = result.data();
    std::size_t in_left = text.size();
    std::size_t out_left = result.size();
    bool clean = true;
    // iconv stops at a byte it cannot read or at a letter cut off by the end. One byte is then
    // replaced and skipped: in UTF-8, "a\xFFb" gives "a", U+FFFD and "b".
    while (iconv(converter, &in, &in_left, &out, &out_left) == std::size_t(-1) && in_left > 0 &&
           out_left >= replacement.size()) {
        clean = false;
        out = std::ranges::copy(replacement, out).out;
        out_left -= replacement.size();
        ++in;
        --in_left;
    }
    // This call also puts the converter back into its initial state, so that the next text starts
    // afresh.
    iconv(converter, nullptr, nullptr, &out, &out_left); // some hold a letter back for its accent
    result.resize(out - result.data());
    return clean;
}

} // namespace

Text_decoder::Text_decoder(std::string_view code_page, std::uint8_t language_driver)
    : converter_(open_converter(encoding_of(code_page))) {
    if (!converter_ && !code_page.empty())
        report_unknown(code_page);
    for (const Language_drivers& drivers : language_drivers) {
        if (!converter_ && drivers.bytes.find(char(language_driver)) != drivers.bytes.npos)
            converter_ = open_converter(drivers.encoding);
    }
    if (!converter_) {
        first_guess_ = open_converter("UTF-8");
        converter_ = open_converter("CP1252");
    }
}

std::string Text_decoder::decode(std::string_view text) const {
    if (!converter_ || Common::String_utils::UTF8_is_ASCII(text))
        return std::string(text);
    std::string result;
    // The guess counts only if the whole text is valid UTF-8. A lone \xE9 is not, so the second
    // conversion starts over, overwrites the result and reads it as "é".
    if (!first_guess_ || !convert(first_guess_.get(), text, result))
        convert(converter_.get(), text, result);
    return result;
}

} // namespace Vorl_runtimecore::Data_sources::Shape_file
