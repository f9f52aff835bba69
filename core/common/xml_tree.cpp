/*
 * Builds an Xml_tree from the events of expat, a streaming parser. `parse` registers the static
 * functions of Xml_tree_builder and passes the whole text in one call; the builder, handed back to
 * them as user data, keeps a stack of the open elements, whose last one receives new children and
 * text. The result of the parser is not looked at: after an error or a stop the tree holds what
 * was read so far, and the elements still open keep `closed` false.
 */
#include "core/common/xml_tree.h"

#include <expat.h>

#include <algorithm>
#include <climits>
#include <memory>
#include <new>

namespace Vorl_runtimecore::Common {

namespace {

struct Xml_tree_builder {
    static Xml_tree_builder& of(void* data) { return *static_cast<Xml_tree_builder*>(data); }

    static void start(void* data, const char* name, const char** attributes) {
        auto& self = of(data);
        // This may move the earlier children in memory. They have ended by now and `open` no
        // longer points to them, so the pointers in it stay valid.
        Xml_element& element = self.open.back()->children.emplace_back();
        self.open.push_back(&element);
        element.name = name;
        for (; *attributes; attributes += 2)
            element.attributes.emplace_back(attributes[0], attributes[1]);
        element.content_begin = element.content_end =
            self.position() + std::size_t(XML_GetCurrentByteCount(self.parser));
        // Counts each open name and a separator: "a" with "bc" in it makes 2 + 3 = 5. With a limit
        // of 4 the parser stops at "bc", which is in the tree already but stays unclosed.
        self.path_length += element.name.size() + 1;
        if (self.path_length > self.max_path_length)
            XML_StopParser(self.parser, false);
    }

    static void end(void* data, const char*) {
        auto& self = of(data);
        if (self.path_length > self.max_path_length) // an empty element ends even after the stop
            return;
        Xml_element& element = *self.open.back();
        self.path_length -= element.name.size() + 1;
        // The maximum keeps the content's range from having a negative length.
        element.content_end = std::max(element.content_begin, self.position());
        element.closed = true;
        self.open.pop_back();
    }

    // Expat may deliver one run of text in several pieces, and children may stand between them, so
    // each piece is appended.
    static void characters(void* data, const char* text, int length) {
        of(data).open.back()->text.append(text, length);
    }

    static void document_type(void* data, const char*, const char*, const char*, int) {
        of(data).tree.has_document_type = true;
    }

    static void cdata(void* data) { of(data).tree.has_cdata = true; }

    std::size_t position() const { return std::size_t(XML_GetCurrentByteIndex(parser)); }

    XML_Parser parser;
    std::size_t max_path_length;
    Xml_tree& tree;
    // The nameless document lies at the bottom and is never popped, since expat reports an end
    // only for an element that it started. So `back` is valid in each callback.
    std::vector<Xml_element*> open{&tree.document};
    std::size_t path_length = 0;
};

} // namespace

Xml_tree Xml_tree::parse(std::string_view text, const char* encoding, std::size_t max_path_length) {
    const std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser(XML_ParserCreate(encoding),
                                                                         XML_ParserFree);
    if (!parser)
        throw std::bad_alloc();
    Xml_tree tree;
    Xml_tree_builder builder{parser.get(), max_path_length, tree};
    XML_SetUserData(parser.get(), &builder);
    XML_SetElementHandler(parser.get(), Xml_tree_builder::start, Xml_tree_builder::end);
    XML_SetCharacterDataHandler(parser.get(), Xml_tree_builder::characters);
    XML_SetStartDoctypeDeclHandler(parser.get(), Xml_tree_builder::document_type);
    XML_SetStartCdataSectionHandler(parser.get(), Xml_tree_builder::cdata);
    // Expat takes the length as an int, so a longer text is cut there. The last argument says that
    // no more will follow, which makes a document that ends early an error.
    XML_Parse(parser.get(), text.data(), int(std::min<std::size_t>(text.size(), INT_MAX)), true);
    return tree;
}

} // namespace Vorl_runtimecore::Common
