#include "core/tile_storage/xml_string_reader.h"

#include <expat.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <new>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

namespace {

struct Xml_element {
    std::string name;
    std::string text;
    std::vector<Xml_element> children;
    bool closed = false;
};

class Xml_tree_builder {
public:
    // Whatever follows the root element is ignored.
    bool parse(std::string_view text, const char* encoding) {
        const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(
            XML_ParserCreate(encoding), XML_ParserFree);
        if (!parser)
            throw std::bad_alloc();
        parser_ = parser.get();
        document = {};
        open_ = {&document};
        path_length_ = 0;
        XML_SetUserData(parser_, this);
        XML_SetElementHandler(parser_, start_, end_);
        XML_SetCharacterDataHandler(parser_, characters_);
        XML_Parse(parser_, text.data(), int(std::min<std::size_t>(text.size(), INT_MAX)), true);
        return !document.children.empty() && document.children.front().closed;
    }

    Xml_element document;

private:
    // Bounds the nesting, and the memory that the paths of many leaves take.
    static constexpr std::size_t max_path_length = 512;

    static void start_(void* data, const char* name, const char**) {
        auto& self = *static_cast<Xml_tree_builder*>(data);
        self.open_.push_back(&self.open_.back()->children.emplace_back());
        self.open_.back()->name = name;
        self.path_length_ += self.open_.back()->name.size() + 1;
        if (self.path_length_ > max_path_length)
            XML_StopParser(self.parser_, false);
    }

    static void end_(void* data, const char*) {
        auto& self = *static_cast<Xml_tree_builder*>(data);
        if (self.path_length_ > max_path_length) // an empty element ends even after the stop
            return;
        self.path_length_ -= self.open_.back()->name.size() + 1;
        self.open_.back()->closed = true;
        self.open_.pop_back();
    }

    static void characters_(void* data, const char* text, int length) {
        static_cast<Xml_tree_builder*>(data)->open_.back()->text.append(text, length);
    }

    XML_Parser parser_ = nullptr;
    std::vector<Xml_element*> open_;
    std::size_t path_length_ = 0;
};

void store_leaves(const Xml_element& parent, const std::string& prefix,
                  Xml_properties& properties) {
    std::map<std::string_view, int> occurrences;
    for (const Xml_element& child : parent.children)
        ++occurrences[child.name];

    int number = 0;
    for (const Xml_element& child : parent.children) {
        std::string path = prefix + '/' + child.name;
        if (number > 0 || occurrences[child.name] > 1)
            path += '/' + std::to_string(number++);
        if (!child.children.empty())
            store_leaves(child, path, properties);
        else if (child.closed)
            properties[path] = child.text;
    }
}

} // namespace

bool Xml_string_reader::parse_xml(std::string_view text, Xml_properties& properties) {
    // Writers of caches are careless about the declaration, and about the encoding that it names.
    const std::size_t first_tag = std::min(text.find('<'), text.size());
    text.remove_prefix(first_tag);
    if (const auto end = text.find("?>"); text.starts_with("<?xml") && end != text.npos)
        text.remove_prefix(end + 2);

    Xml_tree_builder builder;
    const bool complete = builder.parse(text, "UTF-8") || builder.parse(text, "ISO-8859-1");
    properties.clear();
    store_leaves(builder.document, "", properties);
    return complete;
}

} // namespace Vorl_runtimecore::Map_renderer
