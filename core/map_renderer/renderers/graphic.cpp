/*
 * Keeps a graphic's attributes by name, turns them into JSON and back, and works out from two of
 * them the time at which the graphic shows. Reading goes through attributes_from_JSON(), which
 * picks a type for a member and leaves the conversion to read_typed_attribute(). The from_JSON()
 * overloads store the result once the whole object is read, so JSON that is refused leaves the
 * former attributes in place. Copying a graphic clones its geometry.
 */
#include "core/map_renderer/renderers/graphic.h"

#include "core/map_renderer/symbols/rest_json.h"

#include <boost/uuid/string_generator.hpp>

#include <stdexcept>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Common::JSON_token;

// Turns the error of Boost into the one that JSON reading reports. refuse() must not come back, as
// nothing is returned after it.
boost::uuids::uuid guid_from_text(const std::string& text) {
    try {
        return boost::uuids::string_generator()(text);
    } catch (const std::runtime_error&) {
        Rest_json::refuse("Invalid JSON. The text of a GUID is malformed");
    }
}

std::optional<Values::Variant> read_typed_attribute(const Common::JSON_parser& parser,
                                                    Attribute_type type) {
    switch (type) {
        using enum Values::Variant::Type;
    case string:
        return parser.current_string();
    case int16:
        return static_cast<std::int16_t>(parser.current_int32_value());
    case uint16:
        return static_cast<std::uint16_t>(parser.current_int32_value());
    case int32:
        return parser.current_int32_value();
    case uint32:
        // Read with 64 bits because the upper half of the unsigned range, such as 4000000000, does
        // not fit into an int32.
        return static_cast<std::uint32_t>(parser.current_int64_value());
    case float64:
        return parser.current_double_value();
    case int64:
        return parser.current_int64_value();
    case uint64:
        return static_cast<std::uint64_t>(parser.current_int64_value());
    case boolean:
        return Values::Variant(parser.current_token() != JSON_token::value_false);
    case float32:
        return Rest_json::read_float(parser);
    case date:
        return Values::Variant::Date_wrapper{parser.current_double_value()};
    case guid:
        return guid_from_text(parser.current_string());
    case other:
        return Values::Variant::Unknown{};
    case empty:
        return Values::Variant();
    // Covers the type null and numbers outside the enumeration. They give nothing, which makes
    // attributes_from_JSON() skip the member.
    default:
        return std::nullopt;
    }
}

// Used if no field types are given. Arrays and objects have no type here, so members that hold
// them are skipped.
std::optional<Attribute_type> natural_type_of(JSON_token token) {
    switch (token) {
    case JSON_token::value_string:
        return Attribute_type::string;
    case JSON_token::value_double:
        return Attribute_type::float64;
    case JSON_token::value_int32:
        return Attribute_type::int32;
    case JSON_token::value_int64:
        return Attribute_type::int64;
    case JSON_token::value_true:
    case JSON_token::value_false:
        return Attribute_type::boolean;
    default:
        return std::nullopt;
    }
}

// JSON keeps less than the variant does: a date becomes a plain number and a GUID a string, so
// reading them back as such takes field types.
void write_attribute(Common::JSON_writer& json, const Values::Variant& value) {
    switch (value.type()) {
        using enum Values::Variant::Type;
    case null:
        return json.add_null();
    case int16:
    case uint16:
    case int32:
    case uint32:
    case int64:
    case uint64:
        return json.add_int64(value.value_as_number<std::int64_t>());
    case float32:
    case float64:
    case date:
        return json.add_double(value.value_as_number<double>());
    case boolean:
        return json.add_bool(value.value_as_bool());
    default:
        return json.add_string(value.value_as_string());
    }
}

// An open end stays open, and no other moves past one.
std::int64_t shifted_time(std::int64_t time, std::int64_t offset, std::int64_t open) {
    // Starts as the time itself, so that an open end skips the addition and comes back unchanged.
    // Otherwise the builtin stores the sum here and reports an overflow, and the result is then
    // the open start for a negative offset and the open end for a positive one.
    std::int64_t sum = time;
    if (time != open && __builtin_add_overflow(time, offset, &sum))
        return offset < 0 ? Values::Time_extent::open_start : Values::Time_extent::open_end;
    return sum;
}

} // namespace

const Values::Variant& Graphic_base::get_attribute(std::string_view name) const {
    // Static, so that the reference returned for a missing name outlives the call.
    static const Values::Variant none;
    const auto found = attributes_.find(name);
    return found == attributes_.end() ? none : found->second;
}

std::optional<double> Graphic_base::get_number(std::string_view name) const {
    return get_attribute(name).number_if_any();
}

void Graphic_base::set_attribute(std::string name, Values::Variant value) {
    attributes_.insert_or_assign(std::move(name), std::move(value));
}

void Graphic_base::remove_attribute(std::string_view name) {
    if (const auto found = attributes_.find(name); found != attributes_.end())
        attributes_.erase(found);
}

// The id comes along with settings_, while the two flags about sequences start as false.
Graphic::Graphic(const Graphic& other)
    : Graphic_base(other), settings_(other.settings_), symbol_(other.symbol_),
      geometry_(other.geometry_ ? other.geometry_->clone() : nullptr) {}

Graphic& Graphic::operator=(const Graphic& other) {
    if (this == &other)
        return *this;
    Graphic_base::operator=(other);
    settings_ = other.settings_;
    symbol_ = other.symbol_;
    geometry_ = other.geometry_ ? other.geometry_->clone() : nullptr;
    return *this;
}

Geometry::Geometry_type Graphic::geometry_type() const {
    return geometry_ ? geometry_->get_geometry_type() : Geometry::Geometry::GEOMETRY_UNKNOWN;
}

void Graphic::from_JSON(std::string_view json, const Attribute_type_map& field_types) {
    set_attributes(attributes_from_JSON(json, field_types));
}

void Graphic::from_JSON(Common::JSON_parser& parser, const Attribute_type_map& field_types) {
    set_attributes(attributes_from_JSON(parser, field_types));
}

Values::Attribute_map Graphic::attributes_from_JSON(std::string_view json,
                                                    const Attribute_type_map& field_types) {
    auto parser = Common::JSON_parser::borrowing(json);
    return attributes_from_JSON(parser, field_types);
}

Values::Attribute_map Graphic::attributes_from_JSON(Common::JSON_parser& parser,
                                                    const Attribute_type_map& field_types) {
    if (!Rest_json::is_at_object(parser))
        return {};
    Values::Attribute_list attributes;
    while (parser.next_token() == JSON_token::field_name) {
        std::string name = parser.current_string();
        const JSON_token token = parser.next_token();
        std::optional<Attribute_type> type;
        if (field_types.empty())
            type = natural_type_of(token);
        else if (const auto known = field_types.find(name); known != field_types.end())
            type = known->second;

        // Null is kept under any name, even one that the field types lack. Without field types,
        // {"a": 1, "b": null, "c": [2]} gives a as a number and b as null, and c is dropped.
        if (token == JSON_token::value_null)
            attributes.emplace_back(std::move(name), Values::Variant::Null{});
        else if (auto value = type ? read_typed_attribute(parser, *type) : std::nullopt)
            attributes.emplace_back(std::move(name), std::move(*value));
        // Steps over an array or object that was not read. Otherwise the loop would take its
        // contents for members of the outer object or end too early.
        parser.skip_children();
    }
    return to_attribute_map(std::move(attributes));
}

std::string Graphic::attributes_to_JSON_() const {
    Common::JSON_string_writer json;
    json.start_object();
    for (const auto& [name, value] : get_attributes_const_ref()) {
        json.add_field_name(name);
        write_attribute(json, value);
    }
    return Rest_json::end_object(json);
}

Values::Time_extent Graphic::graphic_time(std::string_view start_field, std::string_view end_field,
                                          std::int64_t offset) const {
    // A missing attribute or a text that is no number gives nothing, whereas null goes on to be
    // converted to a number.
    const auto time_in = [this](std::string_view field) -> std::optional<std::int64_t> {
        const Values::Variant& time = get_attribute(field);
        const bool is_null = time.type() == Values::Variant::Type::null;
        if (field.empty() || !(is_null || time.number_if_any()))
            return std::nullopt;
        return time.value_as_number<std::int64_t>();
    };
    const auto start = time_in(start_field);
    const auto end = time_in(end_field);
    if (!start && !end)
        return {};
    // A single time fills both ends: a start of 1000 without an end, with an offset of 500, gives
    // 1500 to 1500.
    return {shifted_time(start ? *start : *end, offset, Values::Time_extent::open_start),
            shifted_time(end ? *end : *start, offset, Values::Time_extent::open_end)};
}

bool Graphic::is_in_time_extent(const Values::Time_extent& extent, std::string_view start_field,
                                std::string_view end_field, std::int64_t offset) const {
    const auto [start, end] = graphic_time(start_field, end_field, offset);
    // One hit is enough: the span as a whole, or its start or its end taken as an instant.
    return extent.overlaps({start, end}) || extent.overlaps({start, start}) ||
           extent.overlaps({end, end});
}

} // namespace Vorl_runtimecore::Map_renderer
