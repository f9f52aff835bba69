/*
 * Turns the text of a locator file into a multimap and looks up keys in it. Parsing cuts the text
 * into lines and each line at its first equals sign, using views into the caller's text until a
 * pair is stored. The lookups build on find_property, so a repeated key answers with its first
 * value.
 */
#include "core/geocoding/base/locator_file.h"

#include "core/common/ascii.h"
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/input_stream.h"
#include "core/geocoding/base/variant.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

std::string_view unquoted_locator_value(std::string_view text) {
    text = Common::Ascii::trim(text);
    // A lone quote is both the front and the back of its text; the size check keeps it as the
    // value.
    if (text.size() >= 2 && text.front() == '"' && text.back() == '"')
        return Common::Ascii::trim(text.substr(1, text.size() - 2));
    return text;
}

// Removes the text up to and including the first `separator`, and returns what stood before it.
std::string_view take_until(std::string_view& text, char separator) {
    const std::string_view head = text.substr(0, text.find(separator));
    // Without a separator the head is the whole text, and the minimum keeps the cut from going one
    // past its end.
    text.remove_prefix(std::min(text.size(), head.size() + 1));
    return head;
}

} // namespace

bool less_case_cmp::operator()(std::string_view a, std::string_view b) const {
    return a.size() != b.size() ? a.size() < b.size()
                                : Common::Ascii::compare_ignoring_case(a, b) < 0;
}

const std::string* find_property(const Locator_property_map& properties, std::string_view key) {
    // New pairs go behind those with an equal key, so the range starts with the earliest one.
    const auto [first, last] = properties.equal_range(key);
    return first == last ? nullptr : &first->second;
}

std::string Prop::get_property_string(const Locator_property_map& properties, std::string_view key,
                                      bool required) {
    const std::string* value = find_property(properties, key);
    if (!value && required)
        throw_unsupported_format();
    return value ? *value : "";
}

bool Prop::get_property_bool(const Locator_property_map& properties, std::string_view key,
                             bool required) {
    return Variant(get_property_string(properties, key, required)).to_bool();
}

Locator_property_map parse_locator_file(std::string_view text) {
    Locator_property_map properties;
    while (!text.empty()) {
        // Trimming also removes the carriage return of a Windows line end.
        std::string_view line = Common::Ascii::trim(take_until(text, '\n'));
        if (line.empty() || line.front() == ';')
            continue;
        // A line without "=" becomes a key with an empty value, and "a=b=c" gives "a" the value
        // "b=c".
        const std::string_view key = Common::Ascii::trim(take_until(line, '='));
        properties.emplace(key, unquoted_locator_value(line));
    }
    return properties;
}

Locator_property_map read_locator_file(const std::string& path) {
    Plain_file file;
    file.initialize(path);
    std::string text(file.size(), '\0');
    file.read_exactly(text.data(), file.size());
    return parse_locator_file(text);
}

} // namespace Vorl_runtimecore::Geocoding
