/*
 * Loads an OpenStreetMap PBF file into vectors of nodes, ways and relations that can be searched
 * by id. The Collector receives the elements while the file is read. Afterwards read_extract sets
 * the corners, sorts by id and gives ways their positions, in that order, because the lookups are
 * binary searches.
 */
#include "sample_data/osm/extract.h"

#include <algorithm>
#include <osmium/handler.hpp>
#include <osmium/io/pbf_input.hpp>
#include <osmium/visitor.hpp>

namespace Sample_data::Osm {

namespace {

Position position_of(const osmium::Location& location) {
    return {location.lon(), location.lat()};
}

Tags tags_of(const osmium::OSMObject& element) {
    Tags tags;
    for (const osmium::Tag& tag : element.tags())
        tags.emplace_back(tag.key(), tag.value());
    return tags;
}

Member::Kind kind_of(osmium::item_type type) {
    if (type == osmium::item_type::node)
        return Member::Kind::node;
    return type == osmium::item_type::way ? Member::Kind::way : Member::Kind::relation;
}

struct Collector : osmium::handler::Handler {
    void node(const osmium::Node& node) {
        extract.nodes.push_back({node.id(), position_of(node.location()), tags_of(node)});
        // The box grows with each node, to stand in if the header declares no valid one.
        box_of_nodes.extend(node.location());
    }

    void way(const osmium::Way& way) {
        Way& added = extract.ways.emplace_back(Way{way.id(), {}, {}, tags_of(way)});
        // Only ids are kept here; positions wait until the nodes are sorted.
        for (const osmium::NodeRef& node : way.nodes())
            added.node_ids.push_back(node.ref());
    }

    void relation(const osmium::Relation& relation) {
        Relation& added =
            extract.relations.emplace_back(Relation{relation.id(), {}, tags_of(relation)});
        for (const osmium::RelationMember& member : relation.members())
            added.members.push_back({kind_of(member.type()), member.ref(), member.role()});
    }

    Extract extract;
    osmium::Box box_of_nodes;
};

// The elements must be sorted by id. The result points into the vector and is null if the id is
// absent.
template <class Element>
const Element* find_by_id(const std::vector<Element>& elements, std::int64_t id) {
    const auto found = std::ranges::lower_bound(elements, id, {}, &Element::id);
    return found != elements.end() && found->id == id ? &*found : nullptr;
}

} // namespace

// The first tag with the key wins. A missing key gives an empty view, just as an empty value does.
std::string_view Tags::get(std::string_view key) const {
    for (const auto& [name, value] : *this)
        if (name == key)
            return value;
    return {};
}

const Node* Extract::find_node(std::int64_t id) const {
    return find_by_id(nodes, id);
}

const Way* Extract::find_way(std::int64_t id) const {
    return find_by_id(ways, id);
}

Extract read_extract(const std::string& path) {
    osmium::io::Reader reader(osmium::io::File(path, "pbf"));
    const osmium::Box declared = reader.header().box();
    Collector collector;
    osmium::apply(reader, collector);
    // Closing explicitly lets late read errors surface as exceptions, which the destructor would
    // swallow.
    reader.close();

    Extract& extract = collector.extract;
    // If neither box is valid, the corners keep their initial values.
    if (const osmium::Box box = declared.valid() ? declared : collector.box_of_nodes; box.valid()) {
        extract.south_west = position_of(box.bottom_left());
        extract.north_east = position_of(box.top_right());
    }
    std::ranges::sort(extract.nodes, {}, &Node::id);
    std::ranges::sort(extract.ways, {}, &Way::id);
    std::ranges::sort(extract.relations, {}, &Relation::id);
    for (Way& way : extract.ways) {
        // Ids of nodes outside the extract are dropped first, so the lookup below cannot be null
        // and positions match node_ids one to one.
        std::erase_if(way.node_ids, [&](std::int64_t id) { return !extract.find_node(id); });
        for (const std::int64_t id : way.node_ids)
            way.positions.push_back(extract.find_node(id)->position);
    }
    // `extract` is a reference to the collector's member, so returning it without the move would
    // copy everything.
    return std::move(extract);
}

std::string town_extract_path() {
    return TOWN_EXTRACT;
}

} // namespace Sample_data::Osm
