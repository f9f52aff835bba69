#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Common {

// An Xml_element is one element of a parsed document with all that it holds. Texts are UTF-8, with
// their entities replaced; prefixes are part of the names.
struct Xml_element {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;
    std::string text; // what stands directly in it, between its children too
    std::vector<Xml_element> children;

    // Where in the document's bytes its start tag ends and its end tag begins.
    std::size_t content_begin = 0;
    std::size_t content_end = 0;

    bool closed = false; // false when the document failed before its end tag
};

// An Xml_tree is a small XML document in memory, as far as it was well-formed.
struct Xml_tree {
    // Reads `text` in `encoding`, whatever it declares, and ignores what follows the root element.
    // Reading stops where the names of the open elements, each with a separator, are longer than
    // `max_path_length`.
    static Xml_tree parse(std::string_view text, const char* encoding, std::size_t max_path_length);

    bool is_complete() const {
        return !document.children.empty() && document.children.front().closed;
    }

    Xml_element document; // nameless; the root element is its child
    bool has_document_type = false;
    bool has_cdata = false;
};

} // namespace Vorl_runtimecore::Common
