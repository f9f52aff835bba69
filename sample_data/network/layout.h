#pragma once

#include "sample_data/network/network_description.h"

namespace Sample_data::Network {

// A Numbering gives the elements of one kind their ids, which count from 1 level after level.
struct Numbering {
    explicit Numbering(const std::vector<int>& levels);

    std::vector<int> ids;                    // by place in the description
    std::vector<int> order;                  // the places, by id
    std::vector<std::pair<int, int>> ranges; // the last id of each level, and the level
};

// A Chain is the line of a street, cut at its junctions.
struct Chain {
    std::int32_t object_id = 0;
    std::vector<Point_2D> vertices;
    std::vector<int> junctions;
    std::vector<int> junction_vertices;
    std::vector<float> positions; // of the junctions, as fractions of the line's length
    std::vector<int> pieces;      // the edge after each junction but the last; -1 for a gap
};

// A Span says between which two junctions of which chain an edge lies.
struct Span {
    bool is_hyperedge() const { return last - first > 1; }

    int street = -1;
    int first = 0;
    int last = 0;
};

// What a search does with the turn in progress when it enters an edge.
enum class Turn_role : std::uint8_t { none, outer, inner };

// A Layout is what the tables and the index of a network must agree on. The constructor throws
// std::logic_error or a class derived from it for a description that contradicts itself.
class Layout {
public:
    explicit Layout(const Description& description);

    // The directions of travel at an edge's two ends, in degrees clockwise from north.
    std::array<double, 2> get_azimuths(int edge) const;

    // Where on its street travel over an edge begins and ends.
    std::array<double, 2> get_positions(Directed_edge way) const;

    const Description& description;
    const bool has_hierarchy;
    const Numbering edges;
    const Numbering junctions;
    std::vector<Chain> chains; // by street
    std::vector<Span> spans;   // by edge
    std::vector<Turn_role> turn_roles;

private:
    void lay_street_(int street, std::int32_t object_id);
    void claim_edge_(int edge, Span span);
    void note_turn_(const Turn& turn);

    bool in_degrees_;
};

} // namespace Sample_data::Network
