/*
 * Implements the methods that pass on, join, cut and translate text. Each calculate reads its
 * arguments from the parameter buffer and writes one Variant; the cutting and translating methods
 * first reject a wrong number of arguments. Only the translating method keeps state: its two lists
 * come from the settings and serve calls that bring no lists of their own.
 */
#include "core/geocoding/plugins/text_plugins.h"

#include <algorithm>
#include <bitset>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Where a character is listed twice, its last place counts.
std::wstring translated(std::wstring_view text, std::wstring_view from, std::wstring_view to) {
    // Characters from 128 up have no bit and are always searched for, so the set affects speed but
    // not the result.
    std::bitset<128> listed; // spares most characters the search
    const auto is_small = [&](wchar_t character) { return std::size_t(character) < listed.size(); };
    for (const wchar_t character : from)
        if (is_small(character))
            listed.set(std::size_t(character));

    std::wstring result;
    result.reserve(text.size());
    for (const wchar_t character : text) {
        const bool is_listed = !is_small(character) || listed[std::size_t(character)];
        const std::size_t place = is_listed ? from.rfind(character) : from.npos;
        // An unlisted character is kept, and one whose place lies beyond the second list is
        // dropped. With "abca" and "xy", "abcd" becomes "yd": a counts at place 3 and c at 2, both
        // too far, b gives y, and d is unlisted.
        if (place == from.npos)
            result += character;
        else if (place < to.size())
            result += to[place];
    }
    return result;
}

} // namespace

void Plugin_NOP::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    result = argument_count(parameters) > 0 ? argument(parameters, 0) : Variant();
}

void Plugin_concatenate::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    const std::size_t count = argument_count(parameters);
    std::wstring text;
    for (std::size_t i = 0; i < count; ++i)
        text += argument(parameters, i).to_wstring();
    // No arguments give an empty Variant, not an empty text.
    result = count > 0 ? Variant(std::move(text)) : Variant();
}

void Plugin_substring::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    if (argument_count(parameters) != 3)
        throw_wrong_argument();
    const std::wstring text = argument(parameters, 0).to_wstring();
    // 64 bits keep the sums and the absolute value below from overflowing for 32-bit arguments.
    std::int64_t start = argument(parameters, 1).to_int();
    const std::int64_t length = argument(parameters, 2).to_int();
    if (start < 0)
        start += std::ssize(text) + 1;
    if (length < 0)
        start += length;
    // For "ABCDEF", -1 and -2, the start becomes 6 and then 4, and two characters give "EF". The
    // clamp is needed because substr throws for a start beyond the end.
    result = Variant(
        text.substr(std::clamp<std::int64_t>(start, 0, std::ssize(text)), std::abs(length)));
}

void Plugin_translate::read_settings_(Property_set& settings, const Field_positions&) {
    // A list that is not set becomes empty; with an empty first list the text comes back
    // unchanged.
    from_ = setting_or(settings, "Translate::From", L"").to_wstring();
    to_ = setting_or(settings, "Translate::To", L"").to_wstring();
}

void Plugin_translate::calculate(Value_buffer* parameters, Property_set*, Variant& result) {
    const std::size_t count = argument_count(parameters);
    if (count != 1 && count != 3)
        throw_wrong_argument();
    const std::wstring text = argument(parameters, 0).to_wstring();
    result = Variant(count == 1 ? translated(text, from_, to_)
                                : translated(text, argument(parameters, 1).to_wstring(),
                                             argument(parameters, 2).to_wstring()));
}

} // namespace Vorl_runtimecore::Geocoding
