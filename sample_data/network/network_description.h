#pragma once

#include "core/geodatabase/definitions/field_definition.h"
#include "core/geodatabase/network/transportation_network_definition.h"

#include <array>
#include <compare>

// A street network as plain values. Junctions, edges, streets and turns are known by their places
// in the description's lists, from 0.
namespace Sample_data::Network {

namespace Geodatabase = Vorl_runtimecore::Geodatabase;
using Definition = Geodatabase::Transportation_network_definition;
using Vorl_runtimecore::Geometry::Point_2D;

struct Junction {
    Point_2D place;
    bool has_feature = true; // a row in the junction table; these count from 1 in list order
    Geodatabase::Row_values fields{};
    double height = 0; // the streets' lines have it, if the network has heights
};

// An Edge joins two junctions, or one to itself. It is digitized from `from` to `to`.
struct Edge {
    int from = 0;
    int to = 0;
    int level = 1;                 // of the hierarchy, from 1 for the most important roads
    std::vector<Point_2D> bends{}; // the vertices between its ends
};

struct Directed_edge {
    Directed_edge reversed() const { return {edge, !along}; }
    auto operator<=>(const Directed_edge&) const = default;

    int edge = 0;
    bool along = true;
};

// A Street is one line feature. Every edge belongs to exactly one.
struct Street {
    // These follow one another in their digitized direction. Where one does not begin at the end of
    // the last, the line runs straight across a gap without an edge.
    std::vector<int> edges;

    // Each of these is a short cut that spans two or more of the edges, and has no bends of its
    // own. They may lie in one another but not overlap. Their values and turns are given like those
    // of any other edge.
    std::vector<int> hyperedges{};

    int source = 0; // in `street_sources`; a source's object ids count from 1 in list order
    Geodatabase::Row_values fields{};
};

// A Turn is a manoeuvre over two or more edges. A search remembers only a turn's first edge, so an
// inner edge of one turn cannot be the first or last of any, and a turn holds for every way between
// its ends that uses inner edges only.
struct Turn {
    std::vector<Directed_edge> edges;
    bool shares_feature = false; // with the turn before it
};

// How the values of an attribute are stored.
enum class Encoding {
    whole,       // integers from 0 to 255 still take only a byte
    table,       // as indexes into the distinct values, if these are at most 512
    logarithmic, // doubles only; 13 bits of precision, and every negative value becomes -1
    linear,      // doubles only; the range is cut into 65,536 steps
};

// An Attribute has one value for each element of a kind, or none at all, which reads as 0. The
// values of a hierarchy attribute are the edges' levels.
struct Attribute {
    Definition::Attribute definition;
    std::vector<double> along{};
    std::vector<double> against{};
    std::vector<double> junctions{};
    std::vector<double> turns{};
    Encoding encoding = Encoding::table;
};

// Edge_traffic ties one direction of an edge to traffic profiles.
struct Edge_traffic {
    Directed_edge edge;
    double freeflow_seconds = 0;             // stored with 13 bits of precision
    std::array<std::uint16_t, 7> profiles{}; // from Sunday; profiles count from 1, and 0 is none
};

// Traffic holds the factors by which travel times vary over a day.
struct Traffic {
    int slice_minutes = 60;
    int first_minute = 0;
    bool are_speed_factors = false;              // otherwise they scale the time
    std::vector<std::vector<double>> profiles{}; // all of the same length
    std::vector<Edge_traffic> edges{};
};

// A Signpost stands at the end of its first edge, for those who go on over the others.
struct Signpost {
    static constexpr std::size_t most_texts = 10; // branches, and as many destinations

    std::vector<Directed_edge> edges;
    std::string exit_name{};
    std::vector<std::string> branches{};
    std::vector<std::string> destinations{};
};

struct Description {
    std::string name = "Roads";
    int spatial_reference = 4326;

    std::vector<std::string> street_sources{"Streets"}; // the names of their tables
    std::vector<Geodatabase::Field_definition> street_fields;
    std::vector<Geodatabase::Field_definition> junction_fields;
    bool junctions_are_locatable = false;
    bool has_heights = false;

    std::vector<Junction> junctions;
    std::vector<Edge> edges;
    std::vector<Street> streets;
    std::vector<Turn> turns;

    std::vector<Attribute> attributes;
    std::vector<Definition::Assignment> assignments;
    Traffic traffic;

    // The attribute's values count from 1 in this list of names like "Tokyo Standard Time".
    std::string time_zone_attribute;
    std::vector<std::string> time_zones;

    // The writer fills in the names of the signpost tables.
    Definition::Directions directions;
    std::vector<Signpost> signposts;

    int start_of(Directed_edge way) const {
        return way.along ? edges.at(way.edge).from : edges.at(way.edge).to;
    }
    int end_of(Directed_edge way) const { return start_of(way.reversed()); }
};

} // namespace Sample_data::Network
