/*
 * Compares, quotes, splits and builds the names that go into SQL and into the schema. Comparison
 * rests on one function, so the map order and the equality test cannot disagree. Functions that
 * build a new name first strip the quotes from its parts, since a quote left inside would become
 * part of the name. Placeholders and name checking share one marker: a name that contains it is
 * refused as a real name, which keeps it free for aliases.
 */
#include "core/geodatabase/base/names.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/base/exceptions.h"

namespace Vorl_runtimecore::Geodatabase {

namespace {

constexpr std::string_view placeholder_marker = "_____";
// Counted in characters by is_valid_name but used as a number of bytes by
// construct_table_view_name, which is the stricter of the two for text beyond ASCII.
constexpr std::size_t longest_name = 128;

// Negative, zero or positive, as for a string comparison. Unquoting builds new strings, so it is
// done only when a first character suggests quotes; two bare names are compared in place.
int compare_names(std::string_view a, std::string_view b) {
    const auto may_be_quoted = [](std::string_view name) {
        return name.starts_with('"') || name.starts_with('\'');
    };
    // One quoted name is enough to send both through unquote_name, so that "Roads" in quotes and a
    // bare roads compare as equal.
    if (may_be_quoted(a) || may_be_quoted(b))
        return Common::Ascii::compare_ignoring_case(unquote_name(a), unquote_name(b));
    return Common::Ascii::compare_ignoring_case(a, b);
}

// Shortens to at most max_bytes without splitting a UTF-8 character. It steps back until the first
// byte to be dropped is one that begins a character: an "a" followed by a two-byte letter, cut to
// 2, would split the letter, so only the "a" stays.
void cut_between_characters(std::string& text, std::size_t max_bytes) {
    // Also keeps text[max_bytes] below within the text.
    if (text.size() <= max_bytes)
        return;
    while (max_bytes > 0 && !Common::invalid_UTF8_point(text[max_bytes]))
        --max_bytes;
    text.resize(max_bytes);
}

} // namespace

bool iless::operator()(std::string_view a, std::string_view b) const {
    return compare_names(a, b) < 0;
}

bool same_name(std::string_view a, std::string_view b) {
    return compare_names(a, b) == 0;
}

std::string quote_only_if_required(std::string_view name) {
    constexpr std::string_view special = "\"' .";
    if (!is_quoted_name(name))
        return name.find_first_of(special) == name.npos ? std::string(name) : quote_name(name);
    // The search starts after the opening quote, so in a plain name the first special character is
    // the closing quote itself. For "abc" in quotes that is position 4 of 5 bytes, and the quotes
    // go; for "a b" it is the blank at 2, and they stay.
    const bool plain = name.back() == '"' && name.find_first_of(special, 1) == name.size() - 1;
    return plain ? unquote_name(name) : std::string(name);
}

// Quoting both parts keeps a dot inside a name apart from the dot between them, so unqualify can
// find the last part again.
std::string qualify(std::string_view first, std::string_view second) {
    return quote_name(first) + '.' + quote_name(second);
}

std::string unqualify(std::string_view name) {
    return unquote_name(split_outside_quotes(name, '.').back());
}

// The pieces are views into `text` and are valid only as long as it is. They keep their blanks and
// quotes: a,"b,c",d gives three pieces, the second still quoted.
std::vector<std::string_view> split_outside_quotes(std::string_view text, char separator) {
    std::vector<std::string_view> pieces;
    std::size_t start = 0;
    bool quoted = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // A doubled quote inside a quoted name flips this twice and so leaves it as it was.
        if (text[i] == '"') {
            quoted = !quoted;
        } else if (text[i] == separator && !quoted) {
            pieces.push_back(text.substr(start, i - start));
            start = i + 1;
        }
    }
    // The rest after the last separator, which may be empty. It is added in any case, so callers
    // may use back() without a check.
    pieces.push_back(text.substr(start));
    return pieces;
}

bool is_valid_name(std::string_view name) {
    const std::size_t characters = std::ranges::count_if(name, Common::invalid_UTF8_point);
    return !is_placeholder(name) && characters <= longest_name;
}

// Table roads and column name give _____roads_____name, in quotes.
std::string make_placeholder(std::string_view table, std::string_view column) {
    const std::string marker(placeholder_marker);
    return quote_name(marker + unquote_name(table) + marker + unquote_name(column));
}

bool is_placeholder(std::string_view name) {
    return name.find(placeholder_marker) != name.npos;
}

// Takes the last marker as the one between table and column. In _____roads_____name it is at 10,
// so the table is the 5 bytes from 5 and the column starts at 15, which gives roads.name.
std::string read_placeholder(std::string_view name) {
    const std::size_t length = placeholder_marker.size();
    const std::size_t second = name.rfind(placeholder_marker);
    // A marker that starts within the first five bytes leaves no room for a leading one before it,
    // so the name is not split.
    if (second == name.npos || second < length)
        return std::string(name);
    return quote_only_if_required(name.substr(length, second - length)) + '.' +
           quote_only_if_required(name.substr(second + length));
}

// Each vowel of `name` after its first byte, unless it follows an underscore, removes one equal
// letter from the result. With parcel_area the result goes through prcel_area, prcl_area and
// prcl_ara to prcl_ra: the last a has removed the one after the underscore.
std::string trim_name(std::string_view name, std::uint64_t max_length) {
    constexpr std::string_view vowels = "aeiouAEIOU";
    std::string result = unquote_name(name);
    for (std::size_t i = 1; i < name.size(); ++i) {
        if (vowels.find(name[i]) == vowels.npos || name[i - 1] == '_')
            continue;
        // The first of its kind goes, not this one: the index names in files were made that way.
        if (const std::size_t first = result.find(name[i]); first != result.npos)
            result.erase(first, 1);
    }
    // Cut last, so that the removed vowels have already made room.
    cut_between_characters(result, max_length);
    return result;
}

// Table roads and column shape give st_spindex__roads_shape or rtree_roads_shape. With
// shape_buffer storage the table and column play no part: where_part_ in Query_filter recognizes
// the fixed name and writes a MATCH condition in place of a search in an index table.
std::string create_spatial_index_name(std::string_view table, std::string_view column,
                                      Geometry_storage storage) {
    const std::string ending = unquote_name(table) + '_' + unquote_name(column);
    switch (storage) {
    case Geometry_storage::shape_buffer:
        return quote_name(virtual_spatial_index);
    case Geometry_storage::zq_shape:
        return quote_name("st_spindex__" + ending);
    case Geometry_storage::geopackage:
        return quote_name("rtree_" + ending);
    }
    return quote_name("");
}

std::string construct_table_view_name(std::string_view table) {
    constexpr std::string_view suffix = "_evw";
    std::string view = unquote_name(table);
    // Leaves 124 bytes for the table's name, so the suffix always fits.
    cut_between_characters(view, longest_name - suffix.size());
    view += suffix;
    // The length is already within bounds here, so what can still fail is the placeholder marker,
    // for instance where a name that ends in four underscores meets the one that begins the
    // suffix.
    if (!is_valid_name(view))
        throw Name_longer_than_128_characters_exception(view, this_library);
    return view;
}

} // namespace Vorl_runtimecore::Geodatabase
