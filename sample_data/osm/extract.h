#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// An OpenStreetMap extract as plain values, for the writers of sample data.
namespace Sample_data::Osm {

// A Position is a place in degrees on WGS 84.
struct Position {
    double lon = 0;
    double lat = 0;

    bool operator==(const Position&) const = default;
};

// Tags are the keys and values of one element, in the order of the file.
struct Tags : std::vector<std::pair<std::string, std::string>> {
    // Returns an empty text if the key is missing.
    std::string_view get(std::string_view key) const;
    bool has(std::string_view key) const { return !get(key).empty(); }
};

struct Node {
    std::int64_t id = 0;
    Position position;
    Tags tags;
};

// A Way is a line through nodes. `node_ids` and `positions` run side by side, and leave out the
// nodes that the extract lacks.
struct Way {
    std::int64_t id = 0;
    std::vector<std::int64_t> node_ids;
    std::vector<Position> positions;
    Tags tags;

    bool is_closed() const { return node_ids.size() > 3 && node_ids.front() == node_ids.back(); }
};

struct Member {
    enum class Kind { node, way, relation };

    Kind kind = Kind::node;
    std::int64_t id = 0;
    std::string role;
};

struct Relation {
    std::int64_t id = 0;
    std::vector<Member> members;
    Tags tags;
};

// An Extract holds all elements of a file, each kind sorted by id.
struct Extract {
    // These corners are the box that the file declares, or else the box around its nodes. Ways may
    // reach beyond it.
    Position south_west;
    Position north_east;

    std::vector<Node> nodes;
    std::vector<Way> ways;
    std::vector<Relation> relations;

    // These return null for an element that the extract lacks.
    const Node* find_node(std::int64_t id) const;
    const Way* find_way(std::int64_t id) const;
};

// Reads an ".osm.pbf" file. Throws a std::exception if it is missing or damaged.
Extract read_extract(const std::string& path);

// Returns the path of the town that comes with the sources; see sample_data/town/README.md.
std::string town_extract_path();

} // namespace Sample_data::Osm
