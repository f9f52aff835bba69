#pragma once

#include "core/common/xml_tree.h"

#include <boost/uuid/uuid.hpp>

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

// Throws Bad_xml_exception unless the condition holds.
void require_xml(bool condition);

// An Xml_reader walks the elements of a stored item definition. Names are compared whole, prefix
// and letter case included. Every refusal is a Bad_xml_exception.
//
// Texts may hold any bytes, as the names and values in them may; the document must outlive the
// reader. Document types, CDATA sections and UTF-16 are refused.
class Xml_reader {
public:
    Xml_reader() = default;
    explicit Xml_reader(std::string_view text) { load(text); }
    Xml_reader(const Xml_reader&) = delete;
    Xml_reader& operator=(const Xml_reader&) = delete;

    // Makes the root element the current one.
    void load(std::string_view text);

    // Behind the last sibling the current element has no name, content or attributes.
    bool is_element_name_equals(std::string_view name) const;
    const std::string& get_current_element_name() const;
    bool has_content() const;

    // Empty when there is no such attribute.
    std::string get_attribute_value(std::string_view name) const;

    // The content as it stands, markup and entities included, for `Xml_writer::add_raw_content`.
    std::string get_current_xml() const;

    // The content with its entities and character references replaced.
    std::string get_content_as_string() const;

    // What is no number reads as 0, and all but "true" as false.
    std::int16_t get_content_as_int16() const;
    std::int32_t get_content_as_int32() const;
    std::int64_t get_content_as_int64() const;
    float get_content_as_float() const;
    double get_content_as_double() const;
    bool get_content_as_bool() const;
    boost::uuids::uuid get_content_as_guid() const;

    // Descends to the first child; false, without moving, when there is none.
    bool move_to_inner();
    bool move_to_inner(std::string_view current_name);
    void move_to_nonempty_inner(std::string_view current_name);

    // The same for an item's element, whose name may have the prefix "typens:".
    void move_into_item(std::string_view name);
    bool is_item(std::string_view name) const;

    void move_out_of_inner();

    // To the next sibling, or the next of that name; false when they run out.
    bool move_next();
    bool move_next(std::string_view name);

    // Moves on by so many siblings, which must be there, whatever their names.
    void pass_over(int count = 1);

    // The current element must have the name. With `next`, a sibling must follow, and becomes
    // current.
    void skip_element(std::string_view name, bool next = true);
    std::string read_string(std::string_view name, bool next = true);
    std::int32_t read_int32(std::string_view name, bool next = true);
    std::int64_t read_int64(std::string_view name, bool next = true);
    double read_double(std::string_view name, bool next = true);
    bool read_bool(std::string_view name, bool next = true);
    boost::uuids::uuid read_guid(std::string_view name, bool next = true);

    // Calls `read` with the reader on each of the current element's children in turn, up to the
    // first of another name, and returns to the element.
    template <class Read>
    void for_each_child(std::string_view name, Read&& read) {
        if (!move_to_inner())
            return;
        for (; is_element_name_equals(name); move_next())
            read();
        move_out_of_inner();
    }

private:
    struct Parse_frame {
        const Common::Xml_element* parent;
        std::size_t child;
    };

    const Common::Xml_element& current_() const;
    std::string_view content_() const;
    template <class T>
    T read_(std::string_view name, bool next, T (Xml_reader::*get)() const);

    std::string_view text_;
    Common::Xml_tree tree_;
    std::vector<Parse_frame> stack_;
};

} // namespace Vorl_runtimecore::Geodatabase
