/*
 * Converts field types and typed values between their C++ form and the XML of item definitions. A
 * value is written as an element whose xsi:type names one of seven "xs:" types, and reading picks
 * the getter by that same text, so the two lists must change together. A type or text outside them
 * is refused through `require_xml`.
 */
#include "core/geodatabase/xml/xml_vocabulary.h"

#include "core/geodatabase/base/type_names.h"

#include <charconv>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// `Date_time::from_string` reads four characters of a year, which the earliest dates exceed. The
// Julian calendar repeats every four years, so those are read some leap cycles later.
Common::Date_time read_date(const std::string& text) {
    // For "-4712-01-01" `year` is -4712 and `end` points at "-01-01". `cycles` is 5715 / 4 = 1428,
    // so the date is read in the year 1000 and then moved back 1428 times 1461 days. The shifted
    // year is between 1000 and 1003 and keeps its place in the leap cycle.
    int year = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), year);
    if (error != std::errc() || year > -1000 || year < -9999)
        return Common::Date_time::from_string(text);
    const int cycles = (1003 - year) / 4;
    return Common::Date_time::from_string(std::to_string(year + 4 * cycles) + end) -
           std::chrono::days(1461) * cycles;
}

} // namespace

Value_type read_fieldtype_from_text(std::string_view text) {
    const std::optional<Value_type> type = type_of_name(text);
    require_xml(type.has_value());
    return *type;
}

void write_fieldtype_text(Xml_writer& writer, Value_type type) {
    const std::string_view name = name_of_type(type);
    // Checked before the writer is touched, so a refused type adds nothing to the text.
    require_xml(!name.empty());
    writer.add_content(name);
}

void write_value_with_type(Xml_writer& writer, std::string_view name, const Row_value& value) {
    // The casts select the `add_content` overload that fits the stored type.
    switch (value.get_type()) {
    case Value_type::int16:
        return writer.add_element(name, std::int16_t(value), "xs:short");
    case Value_type::int32:
        return writer.add_element(name, std::int32_t(value), "xs:int");
    case Value_type::int64:
        return writer.add_element(name, std::int64_t(value), "xs:long");
    case Value_type::float32:
        return writer.add_element(name, float(value), "xs:float");
    case Value_type::float64:
        return writer.add_element(name, double(value), "xs:double");
    case Value_type::date:
        return writer.add_element(name, value.as<Common::Date_time>().to_string(), "xs:dateTime");
    default:
        // Nulls end up here too and are refused; a caller that has one writes it with
        // `add_nil_element`.
        require_xml(value.get_type() == Value_type::string);
        return writer.add_element(name, value.as<std::string>(), "xs:string");
    }
}

void write_marker_timestamp_with_type(Xml_writer& writer, std::string_view name,
                                      Common::Date_time time) {
    // The flag asks `to_string` for the rounding, which `write_value_with_type` does not do. The
    // element reads back through `read_value_with_type` like any other date.
    writer.add_element(name, time.to_string(true), "xs:dateTime");
}

Row_value read_value_with_type(const Xml_reader& reader) {
    const std::string type = reader.get_attribute_value(Xml_types::XSITYPE);
    if (type == "xs:short")
        return Row_value(reader.get_content_as_int16());
    if (type == "xs:int")
        return Row_value(reader.get_content_as_int32());
    if (type == "xs:long")
        return Row_value(reader.get_content_as_int64());
    if (type == "xs:float")
        return Row_value(reader.get_content_as_float());
    if (type == "xs:double")
        return Row_value(reader.get_content_as_double());
    if (type == "xs:string")
        return Row_value(reader.get_content_as_string());
    if (type == "xs:dateTime")
        return Row_value(read_date(reader.get_content_as_string()));
    // Nil counts only where there is no xsi:type. An unknown type throws, even beside xsi:nil, and
    // so does an element with neither attribute.
    require_xml(type.empty() && reader.get_attribute_value(Xml_types::XSI_IS_NIL) == "true");
    return {};
}

} // namespace Vorl_runtimecore::Geodatabase
