/*
 * Appends tags, attributes and contents to one growing string, in the order of the calls. A start
 * tag is built in steps: it is opened, takes its attributes, and is then closed by
 * `end_start_element` or `end_empty_element`. The functions for whole elements are made of these
 * steps and escape nothing but what goes through the text overload of `add_content`.
 */
#include "core/geodatabase/xml/xml_writer.h"

#include "core/common/string_utils.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

namespace Vorl_runtimecore::Geodatabase {

// The tag stays open, without its ">", so that attributes can follow.
void Xml_writer::begin_start_element(std::string_view name) {
    text_.append("<").append(name);
}

void Xml_writer::add_attribute(std::string_view name, std::string_view value) {
    text_.append(" ").append(name).append("=\"").append(value).append("\"");
}

void Xml_writer::add_end_element(std::string_view name) {
    text_.append("</").append(name).append(">");
}

// Turns "a<b&c" into "a&lt;b&amp;c". The five entities are those that `Xml_reader` replaces, so a
// text without zero bytes comes back unchanged; control characters and bytes from 0x80 up are
// written as they are.
void Xml_writer::add_content(std::string_view text) {
    for (const char c : text) {
        switch (c) {
        case '\0':
            return;
        case '"':
            text_ += "&quot;";
            break;
        case '&':
            text_ += "&amp;";
            break;
        case '\'':
            text_ += "&apos;";
            break;
        case '<':
            text_ += "&lt;";
            break;
        case '>':
            text_ += "&gt;";
            break;
        default:
            text_ += c;
        }
    }
}

void Xml_writer::add_content(std::int64_t value) {
    Common::String_utils::append_int64(value, text_);
}

void Xml_writer::add_content(float value) {
    // Nine significant digits are enough to tell any two IEEE floats apart.
    Common::String_utils::append_double(value, 9, text_);
}

void Xml_writer::add_content(double value) {
    Common::String_utils::append_double(value, text_);
}

void Xml_writer::add_content(const boost::uuids::uuid& guid) {
    text_ += to_string(guid, Guid_option::registry);
}

void Xml_writer::begin_typed_element_(std::string_view name, std::string_view type) {
    begin_start_element(name);
    if (!type.empty())
        add_attribute(Xml_types::XSITYPE, type);
}

void Xml_writer::start_element(std::string_view name, std::string_view type) {
    begin_typed_element_(name, type);
    end_start_element();
}

void Xml_writer::start_item(std::string_view name, bool is_root) {
    // Gives <GPSyncDataset xsi:type="typens:GPSyncDataset"> for a nested item. The namespaces are
    // attributes, so they must be added before the tag is closed.
    begin_typed_element_(name, std::string("typens:").append(name));
    if (is_root)
        add_namespaces(*this);
    end_start_element();
}

void Xml_writer::add_raw_element(std::string_view name, std::string_view xml,
                                 std::string_view type) {
    start_element(name, type);
    // The markup goes in unescaped, as `Xml_reader::get_current_xml` returns it; escaping would
    // turn its tags into text.
    add_raw_content(xml);
    add_end_element(name);
}

void Xml_writer::add_empty_element(std::string_view name, std::string_view type) {
    begin_typed_element_(name, type);
    end_empty_element();
}

void Xml_writer::add_nil_element(std::string_view name) {
    begin_start_element(name);
    // `read_value_with_type` reads this attribute, on an element without xsi:type, as an empty
    // value.
    add_attribute(Xml_types::XSI_IS_NIL, "true");
    end_empty_element();
}

// Declares the prefixes that the type attributes use. The writer must be inside an open start tag.
void add_namespaces(Xml_writer& writer) {
    writer.add_attribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    writer.add_attribute("xmlns:xs", "http://www.w3.org/2001/XMLSchema");
    writer.add_attribute("xmlns:typens", Xml_types::TYPES_NAMESPACE);
}

} // namespace Vorl_runtimecore::Geodatabase
