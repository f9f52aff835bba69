/*
 * Reads the values of symbols from the parser's current token. The simple overloads of read_
 * compare the token with the kind they want and return false without moving if it differs, while
 * the compound ones go through read_object_ and read_array_, which always run to the closing
 * token. A property set is read twice: once for its "type", which picks the definition, and again
 * from the start for its fields, so the parser must be able to go back.
 */
#include "core/cim_rasterizer/json/value_reader.h"

#include "core/common/ascii.h"
#include "core/common/report.h"
#include "core/geometry/formats/operator_json.h"

#include <algorithm>
#include <mutex>
#include <set>

namespace Vorl_runtimecore::Cim_rasterizer {

void report_unknown_part(const std::string& name) {
    // The same symbols come again and again, and their names from outside.
    constexpr std::size_t most_names = 100;
    constexpr std::size_t longest_name = 60;
    static std::mutex mutex;
    static std::set<std::string> reported;

    // Only short names of letters and digits get as far as the log. An empty name, one of 61
    // characters or one with a space is dropped silently.
    if (name.empty() || name.size() > longest_name ||
        !std::ranges::all_of(name, Common::Ascii::is_alnum))
        return;
    const std::lock_guard lock(mutex);
    // The size is tested first, so once 100 names are held the set stops growing and further names
    // go unreported. The insertion gives false for a name that is already there.
    if (reported.size() < most_names && reported.insert(name).second)
        Common::report("Symbols with a \"%s\" are drawn without it or not at all, as it is not "
                       "supported there.",
                       name.c_str());
}

Value_reader::Value_reader(Common::JSON_parser& parser) : parser_(parser) {
    if (is_at_(Token::none))
        parser_.next_token();
    if (!is_at_(Token::start_object))
        throw std::invalid_argument("Invalid JSON. Current token is not a start object");
}

std::string Value_reader::peek_type_() {
    std::string type;
    if (!is_at_(Token::start_object))
        return type;
    parser_.push_position();
    // "type" may stand anywhere in the object, so the fields before it are stepped over together
    // with all they contain. A null "type" does not end the search, but one that is not a string
    // does, and leaves the result empty.
    while (parser_.next_token() == Token::field_name) {
        const bool is_type = parser_.current_string_view() == "type";
        if (parser_.next_token() != Token::value_null && is_type) {
            read_(type);
            break;
        }
        parser_.skip_children();
    }
    // The caller goes on to read the same object from its start, which is impossible if the parser
    // could not return there.
    if (!parser_.pop_position())
        throw std::invalid_argument("Invalid JSON. The input cannot be read twice");
    return type;
}

bool Value_reader::read_(bool& value) {
    if (!is_at_(Token::value_true) && !is_at_(Token::value_false))
        return false;
    value = is_at_(Token::value_true);
    return true;
}

bool Value_reader::read_(std::int32_t& value) {
    // A number that comes as a double is refused, not rounded, and the value stays as it was.
    if (!is_at_(Token::value_int32))
        return false;
    value = parser_.current_int32_value();
    return true;
}

bool Value_reader::read_(double& value) {
    // A whole number such as 5 can come as an integer token, so both kinds are taken.
    if (!is_at_(Token::value_double) && !is_at_(Token::value_int32))
        return false;
    value = parser_.current_double_value();
    return true;
}

bool Value_reader::read_(std::string& value) {
    if (!is_at_(Token::value_string))
        return false;
    value = parser_.current_string();
    return true;
}

bool Value_reader::read_(std::int32_t& value, const Literal_table& literals) {
    // An enumeration may be given by name or by number. A string counts as read whatever number
    // the table gives for it.
    if (!is_at_(Token::value_string))
        return read_(value);
    value = literals.to_value(parser_.current_string_view());
    return true;
}

bool Value_reader::read_(Color_RGBA& value) {
    // A colour is either one packed integer or an array of exactly four integers from 0 to 255.
    // The value is overwritten even on failure: [255, 0, 0] leaves 255, 0, 0, 0 and returns false.
    if (std::int32_t word = 0; read_(word)) {
        value = Color_RGBA::from_word(word);
        return true;
    }
    std::uint8_t channels[4] = {};
    std::size_t count = 0;
    const bool is_good = read_array_([&] {
        std::int32_t channel = 0;
        // The count is tested before anything is stored, so a fifth element fails instead of being
        // written past the end of the array.
        if (count == std::size(channels) || !read_(channel) || channel < 0 || channel > 255)
            return false;
        channels[count++] = static_cast<std::uint8_t>(channel);
        return true;
    });
    value = {channels[0], channels[1], channels[2], channels[3]};
    return is_good && count == std::size(channels);
}

bool Value_reader::read_(Color_substitutions& value) {
    value.clear();
    return read_array_([&] {
        // The pair is added before it is read, so after a failure the list ends with an unfinished
        // one. Fields with other names are ignored, and a colour that is missing keeps its
        // default.
        auto& pair = value.emplace_back();
        return peek_type_() == "CIMColorSubstitution" && read_object_([&](std::string_view name) {
                   return name == "oldColor" ? read_(pair.first)
                                             : name != "newColor" || read_(pair.second);
               });
    });
}

bool Value_reader::read_(Geometry_ptr& value) {
    // Anything but an object gives null without reaching the importer.
    value = is_at_(Token::start_object)
                ? Geometry::Operator_import_from_JSON::local()->import_geometry(
                      0, Geometry::Geometry::GEOMETRY_UNKNOWN, parser_, nullptr)
                : nullptr;
    return value != nullptr;
}

void Value_reader::read_property_set(Property_set& set, Property_set_defs defs) {
    const std::string type = peek_type_();
    const Property_set_def* def = find_property_set_def(type, defs);
    if (!def) {
        // An empty type is not reported, so values without one are skipped silently. Skipping
        // leaves the parser on the closing brace, just as reading does.
        report_unknown_part(type);
        return parser_.skip_children();
    }
    set.type_ = def->type;
    // Unknown fields and those marked not_kept are passed over, and the answer is always true, so
    // that one of them does not stop the rest. A null field does not get here and adds no
    // property.
    read_object_([&](std::string_view name) {
        const Property_def* property = find_property_in_set(name, def->defs);
        if (property && property->id != Property_def::not_kept)
            set.add_(property->id, read_property_(*property));
        return true;
    });
}

// These are more lenient than the fields of layers, and throw where they fail.
Property Value_reader::read_property_(const Property_def& def) {
    switch (def.type) {
    case Property_def::boolean:
        // Every token but `true` gives false here, even a number or a string.
        return {is_at_(Token::value_true)};
    case Property_def::integer:
        return {parser_.current_int32_value()};
    case Property_def::enumeration:
        if (std::int32_t value = 0; read_(value, *def.enum_def))
            return {value};
        throw std::invalid_argument("Invalid JSON. Property type should be a string");
    case Property_def::number:
    case Property_def::distance:
    case Property_def::angle:
        return {parser_.current_double_value()};
    case Property_def::string:
        return {parser_.current_string()};
    case Property_def::number_list: {
        std::vector<double> values;
        const bool is_list = read_array_([&] {
            values.push_back(parser_.current_double_value());
            return true;
        });
        if (!is_list)
            throw std::invalid_argument("Invalid JSON. Property type should be an array");
        return {std::move(values)};
    }
    }
    throw std::invalid_argument("Invalid JSON. Unknown property type");
}

} // namespace Vorl_runtimecore::Cim_rasterizer
