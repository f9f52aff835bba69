/*
 * Picks a symbol for a graphic or a table row by finding its field values among the classes in
 * `infos_`. Both overloads of `get_symbol` gather one value per field and pass them to
 * `symbol_for_`, which handles nulls, and on to `symbol_of_class_`, which finds the class by its
 * joined key or compares class by class. Keys are joined with the delimiter that holds at that
 * moment, so it has to be set before classes are added or removed. Reading JSON keeps to that
 * order by leaving the classes till last.
 */
#include "core/map_renderer/renderers/unique_value_renderer.h"

#include "core/common/string_utils.h"
#include "core/map_renderer/renderers/row_attributes.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/symbols/symbol_2d.h"

#include <charconv>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Services write a date as whole milliseconds, whereas its text has decimals like a float's.
bool is_floating(const Values::Variant& value) {
    return value.type() == Values::Variant::Type::float32 ||
           value.type() == Values::Variant::Type::float64 ||
           value.type() == Values::Variant::Type::date;
}

bool is_null(const Values::Variant& value) {
    return value.type() == Values::Variant::Type::null;
}

bool is_guid(const Values::Variant& value) {
    return value.type() == Values::Variant::Type::guid;
}

// The whole text has to be a number: `12abc` fails because the parse stops before its end.
bool fits_number(std::string_view text, const Values::Variant& value) {
    text = Common::Ascii::trim(text);
    double wanted = 0;
    if (text.empty() || Common::String_utils::str_to_double(text, wanted) != text.size())
        return false;
    // A float widened to double seldom equals the parsed text: 0.1f becomes 0.10000000149.
    // Rounding the wanted number to float as well makes `0.1` fit whatever the tolerance below.
    if (const float* narrow = value.get_if<float>(); narrow && *narrow == float(wanted))
        return true;

    double tolerance = Geometry::double_epsilon;
    // The tolerance follows the decimals written: `2.5` allows less than 1e-6, `0.12345678` with
    // its 8 decimals less than 1e-8. In a text with an `e`, the characters after the point are not
    // all decimals, so it keeps the epsilon.
    if (text.find('e') == text.npos) {
        const std::size_t point = text.find('.');
        const std::size_t decimals = point == text.npos ? 0 : text.size() - point - 1;
        tolerance = decimals > 6 ? std::pow(10.0, -double(decimals)) : 1e-6;
    }
    const double number = value.value_as_number<double>();
    return number == wanted || std::abs(number - wanted) < tolerance;
}

// Services write a GUID in capitals and between braces.
bool fits_guid(std::string_view text, const Values::Variant& value) {
    if (text.starts_with('{') && text.ends_with('}'))
        text = text.substr(1, text.size() - 2);
    return Common::Ascii::equals_ignoring_case(text, value.value_as_string());
}

// Gives at least one value, as the rest after the last delimiter is added even when empty: `A,,B`
// gives `A`, an empty text and `B`. An empty delimiter leaves the text whole; without that test
// `find` would match it at 0 for ever.
std::vector<std::string> split_values(std::string_view text, std::string_view delimiter) {
    std::vector<std::string> values;
    for (std::size_t end; !delimiter.empty() && (end = text.find(delimiter)) != text.npos;) {
        values.emplace_back(text.substr(0, end));
        text.remove_prefix(end + delimiter.size());
    }
    values.emplace_back(text);
    return values;
}

// Without a precision, `to_chars` writes the fewest digits that read back as the same number. Left
// to choose the notation, it would turn 100000 into `1e+05`, so the middle range is forced to
// fixed. Zero lies outside that range and still comes out as `0`.
std::string shortest_text_of(double value) {
    char text[32];
    const bool is_plain = std::abs(value) >= 1e-4 && std::abs(value) < 1e15;
    return {text, is_plain
                      ? std::to_chars(text, std::end(text), value, std::chars_format::fixed).ptr
                      : std::to_chars(text, std::end(text), value).ptr};
}

} // namespace

bool Unique_value_info::is_match(std::span<const Values::Variant> attributes) const {
    // Surplus attributes are ignored, so a class without values would fit everything;
    // `symbol_of_class_` passes over such classes when it compares.
    if (values.size() > attributes.size())
        return false;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const Values::Variant& value = attributes[i];
        // The attribute's type picks the comparison, so `2.50` fits the float 2.5 but not the text
        // `2.5`.
        if (!(is_floating(value) ? fits_number(values[i], value)
              : is_guid(value)   ? fits_guid(values[i], value)
                                 : values[i] == value.value_as_string()))
            return false;
    }
    return true;
}

Renderer_ptr Unique_value_renderer::clone() const {
    auto copy = std::make_shared<Unique_value_renderer>(*this);
    for (auto& [key, info] : copy->infos_)
        info.symbol = clone_of(info.symbol);
    return copy;
}

void Unique_value_renderer::set_default_symbol(Symbol_ptr symbol) {
    if (symbol)
        default_symbol_.symbol = std::move(symbol);
}

std::string Unique_value_renderer::key_of_(std::span<const std::string> values) const {
    // Delimiters are not escaped: with a comma, the values `A` and `B` have the same key as the
    // single value `A,B`.
    std::string key;
    for (std::size_t i = 0; i < values.size(); ++i)
        key.append(i > 0 ? std::string_view(field_delimiter_) : "").append(values[i]);
    return key;
}

void Unique_value_renderer::add_unique_value_info(Unique_value_info info) {
    // The key has to be built before `info` is moved from. `try_emplace` does nothing for a key
    // that is already there, so exchanging a class takes a removal first.
    std::string key = key_of_(info.values);
    infos_.try_emplace(std::move(key), std::move(info));
}

void Unique_value_renderer::set_unique_value_infos(std::vector<Unique_value_info> infos) {
    infos_.clear();
    for (Unique_value_info& info : infos)
        add_unique_value_info(std::move(info));
}

void Unique_value_renderer::remove_unique_value_infos(std::span<const std::string> values) {
    infos_.erase(key_of_(values));
}

std::vector<Unique_value_info> Unique_value_renderer::get_unique_value_infos() const {
    std::vector<Unique_value_info> copies;
    for (const auto& [key, info] : infos_)
        copies.emplace_back(info).symbol = clone_of(info.symbol);
    return copies;
}

const Symbol_ptr&
Unique_value_renderer::symbol_for_(std::span<const Values::Variant> values) const {
    // Points to the class's symbol pointer, to tell a class that draws nothing from no class at
    // all: the first gives its null symbol, the second the default one. The reference returned
    // lies inside this renderer, so removing the class ends it.
    const Symbol_ptr* found = nullptr;
    if (std::ranges::none_of(values, is_null))
        found = symbol_of_class_(values);
    else
        for (const std::string_view missing : {null_representation, std::string_view()}) {
            // All nulls get the same text in one pass: for `A` and null, `A,<Null>` is tried
            // first, then `A,`. What the first pass finds is kept.
            std::vector<Values::Variant> texts(values.begin(), values.end());
            std::ranges::replace_if(texts, is_null, Values::Variant(missing));
            found = found ? found : symbol_of_class_(texts);
        }
    return found ? *found : default_symbol();
}

// Null if the values fit no class.
const Symbol_ptr*
Unique_value_renderer::symbol_of_class_(std::span<const Values::Variant> values) const {
    // Floating-point numbers and GUIDs can be written in several ways, so their text is no use as
    // a key. One of them is enough for the classes to be tried one by one in the order of their
    // keys, and the first that fits wins.
    if (std::ranges::any_of(values, is_floating) || std::ranges::any_of(values, is_guid)) {
        for (const auto& [key, info] : infos_)
            if (!info.values.empty() && info.is_match(values))
                return &info.symbol;
        return nullptr;
    }
    // This must join the values exactly as `key_of_` does.
    std::string key;
    for (std::size_t i = 0; i < values.size(); ++i)
        key.append(i > 0 ? std::string_view(field_delimiter_) : "")
            .append(values[i].value_as_string());
    const auto found = infos_.find(key);
    return found == infos_.end() ? nullptr : &found->second.symbol;
}

Symbol_ptr Unique_value_renderer::get_symbol(const Graphic_base_ptr& graphic) const {
    if (!graphic)
        return nullptr;
    std::vector<Values::Variant> values;
    for (const std::string& field : attribute_fields_) {
        const Values::Variant& value = graphic->get_attribute(field);
        // Both types count as null here, so a class for nulls can take them, whereas the overload
        // for a cursor throws on `other`.
        const bool is_missing = value.type() == Values::Variant::Type::empty ||
                                value.type() == Values::Variant::Type::other;
        values.push_back(is_missing ? Values::Variant(Values::Variant::Null{}) : value);
    }
    return symbol_for_(values);
}

const Symbol_ptr& Unique_value_renderer::get_symbol(const Geodatabase::Cursor& cursor,
                                                    const Field_names& fields) const {
    std::vector<Values::Variant> values;
    for (const std::string& field : attribute_fields_) {
        // One missing field is enough for the default symbol; the classes for nulls are not tried.
        if (!fields.contains(Common::Ascii::to_lower(field)))
            return default_symbol();
        values.push_back(value_of_field(cursor, field));
        if (values.back().type() == Values::Variant::Type::other)
            throw Common::Not_implemented_exception("Geodatabase::Value_type default",
                                                    Common::Library::map_renderer);
    }
    return symbol_for_(values);
}

void Unique_value_renderer::query_required_fields(std::vector<std::string>& names) const {
    names.insert(names.end(), attribute_fields_.begin(), attribute_fields_.end());
    Renderer::query_required_fields(names);
}

void Unique_value_renderer::get_symbols_(std::vector<Symbol_ptr>& symbols) const {
    for (const auto& [key, info] : infos_)
        if (info.symbol)
            symbols.push_back(info.symbol);
    if (default_symbol())
        symbols.push_back(default_symbol());
}

std::string Unique_value_renderer::to_JSON() const {
    auto json = Rest_json::begin_object("uniqueValue");
    for (std::size_t i = 0; i < attribute_fields_.size(); ++i)
        json.add_pair("field" + std::to_string(i + 1), std::string_view(attribute_fields_[i]));
    Rest_json::write_text(json, "fieldDelimiter", field_delimiter_);
    Rest_json::write_nested(json, "defaultSymbol", default_symbol());
    Rest_json::write_text(json, "defaultLabel", default_label_);
    write_rotation_(json);
    if (!infos_.empty()) {
        json.add_field_name("uniqueValueInfos");
        json.start_array();
        for (const auto& [key, info] : infos_) {
            json.start_object();
            json.add_pair("value", std::string_view(key));
            json.add_pair("label", std::string_view(info.label));
            json.add_pair("description", std::string_view(info.description));
            Rest_json::write_nested(json, "symbol", info.symbol);
            json.end_object();
        }
        json.end_array();
    }
    return Rest_json::end_object(json);
}

// Relies on the fields and the delimiter being set already. A number becomes a single value and is
// not split; 2.0 read as a double becomes `2`.
Unique_value_info Unique_value_renderer::read_info_(Common::JSON_parser& parser) const {
    Unique_value_info info;
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "value" && parser.current_token() == Common::JSON_token::value_string)
            // The value of a single field may well hold the delimiter.
            info.values = split_values(parser.current_string_view(),
                                       attribute_fields_.size() == 1 ? "" : field_delimiter_);
        else if (name == "value" && parser.current_token() == Common::JSON_token::value_double)
            info.values.push_back(shortest_text_of(parser.current_double_value()));
        else if (name == "value")
            info.values.push_back(parser.current_string());
        else if (name == "label")
            info.label = parser.current_string();
        else if (name == "description")
            info.description = parser.current_string();
        else if (name == "symbol")
            info.symbol = Symbol_2D::create(parser);
    });
    return info;
}

void Unique_value_renderer::read_JSON_(Common::JSON_parser& parser) {
    // The delimiter, the default symbol and its label are not reset, so they stay as they were if
    // the JSON lacks them.
    attribute_fields_.clear();
    infos_.clear();
    kept_ = {};
    std::string fields[3];
    std::string infos; // read last, when the delimiter is known
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "field1" || name == "field2" || name == "field3")
            fields[name.back() - '1'] = parser.current_string();
        else if (name == "fieldDelimiter" && !parser.current_string_view().empty())
            field_delimiter_ = parser.current_string();
        else if (name == "defaultSymbol")
            default_symbol_.symbol = Symbol_2D::create(parser);
        else if (name == "defaultLabel")
            default_label_ = parser.current_string();
        else if (name == "uniqueValueInfos")
            infos = parser.children_as_string();
        else
            read_rotation_(name, parser);
    });

    // Empty names close up: with only `field1` and `field3` there are two fields. This has to
    // precede the classes, since `read_info_` looks at the number of fields.
    for (std::string& field : fields)
        if (!field.empty())
            attribute_fields_.push_back(std::move(field));
    if (infos.empty())
        return;
    auto list = Common::JSON_parser::borrowing(infos);
    list.next_token();
    Rest_json::read_elements(list, [&] {
        if (kept_.fits_beside(infos_.size()))
            add_unique_value_info(read_info_(list));
    });
    kept_.report_lack(attribute_fields_.empty() ? "" : attribute_fields_.front(), infos_.size());
}

} // namespace Vorl_runtimecore::Map_renderer
