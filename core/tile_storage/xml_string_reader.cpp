/*
 * Parses the text into a tree, then walks it depth first and stores each closed leaf under its
 * path. A text that fails as UTF-8 is parsed again as ISO-8859-1, and the result comes from that
 * second tree.
 */
#include "core/tile_storage/xml_string_reader.h"

#include "core/common/xml_tree.h"

#include <algorithm>

namespace Vorl_runtimecore::Tile_storage {

namespace {

using Common::Xml_element;
using Common::Xml_tree;

// Bounds the nesting, and the memory that the paths of many leaves take.
constexpr std::size_t max_xml_path_length = 512;

void store_leaves(const Xml_element& parent, const std::string& prefix,
                  Xml_properties& properties) {
    // Counted beforehand, since the first of several must get a number before the others are seen.
    std::map<std::string_view, int> occurrences;
    for (const Xml_element& child : parent.children)
        ++occurrences[child.name];

    int number = 0;
    for (const Xml_element& child : parent.children) {
        std::string path = prefix + '/' + child.name;
        // Once `number` is above 0, names that come once are numbered too. Children x, b, b, c
        // give x, b/0, b/1, c/2.
        if (number > 0 || occurrences[child.name] > 1)
            path += '/' + std::to_string(number++);
        // An element left open by a fault is still searched for finished leaves, but is no leaf
        // itself, as its text may be incomplete.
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
    // Drops whatever precedes the first tag; without a tag the text becomes empty.
    text.remove_prefix(first_tag);
    if (const auto end = text.find("?>"); text.starts_with("<?xml") && end != text.npos)
        text.remove_prefix(end + 2);

    Xml_tree tree = Xml_tree::parse(text, "UTF-8", max_xml_path_length);
    // ISO-8859-1 gives every byte a meaning, so this helps with bytes that are not UTF-8, while
    // faulty markup fails again.
    if (!tree.is_complete())
        tree = Xml_tree::parse(text, "ISO-8859-1", max_xml_path_length);
    properties.clear();
    store_leaves(tree.document, "", properties);
    return tree.is_complete();
}

} // namespace Vorl_runtimecore::Tile_storage
