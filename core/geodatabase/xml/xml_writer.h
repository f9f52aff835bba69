#pragma once

#include <boost/uuid/uuid.hpp>

#include <cstdint>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geodatabase {

// An Xml_writer builds the text of an item definition, without a declaration or line breaks. It
// checks nothing: the caller closes what it opens.
class Xml_writer {
public:
    void begin_start_element(std::string_view name);
    void add_attribute(std::string_view name, std::string_view value); // not escaped
    void end_start_element() { text_ += '>'; }
    void end_empty_element() { text_ += " />"; }
    void add_end_element(std::string_view name);

    // A text is escaped, and ends at its first zero byte. Numbers read back exactly.
    void add_content(std::string_view text);
    void add_content(const char* text) { add_content(std::string_view(text)); }
    void add_content(std::int16_t value) { add_content(std::int64_t(value)); }
    void add_content(std::int32_t value) { add_content(std::int64_t(value)); }
    void add_content(std::int64_t value);
    void add_content(float value);
    void add_content(double value);
    void add_content(bool value) { text_ += value ? "true" : "false"; }
    void add_content(const boost::uuids::uuid& guid);
    void add_raw_content(std::string_view xml) { text_ += xml; }

    // A whole start tag, with an xsi:type if one is given.
    void start_element(std::string_view name, std::string_view type = {});

    // The start tag of an item: its type is its name with the prefix "typens:", and a document's
    // root declares the namespaces.
    void start_item(std::string_view name, bool is_root);

    // Whole elements: <name>content</name>, the same around markup, <name /> and a nil one.
    template <class T>
    void add_element(std::string_view name, const T& content, std::string_view type = {}) {
        start_element(name, type);
        add_content(content);
        add_end_element(name);
    }
    void add_raw_element(std::string_view name, std::string_view xml, std::string_view type);
    void add_empty_element(std::string_view name, std::string_view type = {});
    void add_nil_element(std::string_view name);

    const std::string& get_text() const { return text_; }
    const char* get_bytes() const { return text_.c_str(); }
    std::size_t get_byte_len() const { return text_.size(); }

private:
    void begin_typed_element_(std::string_view name, std::string_view type);

    std::string text_;
};

// The namespace attributes of a root element.
void add_namespaces(Xml_writer& writer);

} // namespace Vorl_runtimecore::Geodatabase
