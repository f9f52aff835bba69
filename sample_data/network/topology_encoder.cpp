/*
 * Packs a network's topology into byte records: one adjacency record per junction, and one chain
 * per street that has edges. For adjacencies, the encoder's constructor collects and sorts the
 * edge ends, then prepares the turn records, which refer to positions in the sorted lists;
 * encode() joins both parts junction by junction. For chains, the pieces and hyperedges of a
 * street are put in bracket order and written once, and each edge on the street shares that start.
 * Ids and the order of records come from the Layout, while loops over the Description use its own
 * indices.
 */
#include "sample_data/network/topology_encoder.h"

#include <algorithm>
#include <deque>

namespace Sample_data::Network {
namespace {

// The largest id of a list is stored as it is, and every other as its distance from that.
std::vector<int> to_max_deltas(std::vector<int> ids) {
    // The list must not be empty. encode() skips junctions without exits for this reason.
    const int largest = std::ranges::max(ids);
    // {3, 9, 5} becomes {6, 9, 4}. A repeat of the largest is also stored as it is, so {4, 9, 9}
    // gives {5, 9, 9}, and no distance of 0 arises.
    for (int& id : ids)
        id = id == largest ? id : largest - id;
    return ids;
}

// The result is an inclusive bound on ids: callers count an element as major if its id is not
// above it. With fewer than two ranges the bound is 0.
int count_major_elements(const Numbering& numbering) {
    return numbering.ranges.size() < 2 ? 0 : numbering.ranges.end()[-2].first;
}

class Adjacency_encoder {
public:
    // The steps depend on each other: exits are collected, then sorted, and only then are turns
    // encoded, because a turn record holds positions in the sorted lists. Later changes to the
    // order of exits_ would make these positions wrong.
    Adjacency_encoder(const Layout& layout, const Restriction_lists& restrictions)
        : layout_(layout), network_(layout.description), restrictions_(restrictions),
          exits_(network_.junctions.size()) {
        // Each edge is entered twice, once at either end. A loop puts both entries at the same
        // junction.
        for (int edge = 0; edge < std::ssize(network_.edges); ++edge)
            for (const Directed_edge way : {Directed_edge{edge, true}, {edge, false}})
                exits_[network_.start_of(way)].push_back(way);
        // Sorting by group puts exits on the same road side by side, which lets a single flag mark
        // the end of a group. The edge index makes the order within a group definite.
        for (std::vector<Directed_edge>& exits : exits_)
            std::ranges::sort(
                exits, {}, [&](Directed_edge way) { return std::pair(get_group_(way), way.edge); });
        for (int turn = 0; turn < std::ssize(network_.turns); ++turn)
            encode_turn_(turn);
    }

    // Offsets begin with 0 and then take the end of each record, so there is one more offset than
    // junctions. Records of 10 and 6 bytes give 0, 10, 16, and a junction without exits or turns
    // repeats the previous offset.
    Adjacencies encode() {
        Adjacencies result;
        result.offsets.add_int32(0);
        for (const int junction : layout_.junctions.order) {
            const std::size_t start = result.data.size();
            if (!exits_[junction].empty())
                add_exits_(result.data, exits_[junction]);
            if (const auto turns = turn_records_.find(junction); turns != turn_records_.end())
                result.data += turns->second;
            result.offsets.add_int32(result.data.size());
            result.longest = std::max(result.longest, result.data.size() - start);
            result.largest_valence = std::max(result.largest_valence, exits_[junction].size());
            // This is overwritten at each major junction, so it ends as the end of the last major
            // record.
            if (layout_.junctions.ids[junction] <= count_major_elements(layout_.junctions))
                result.major_bytes = result.data.size();
        }
        return result;
    }

private:
    using Values = std::vector<double> Attribute::*;

    // A hyperedge and the edge below it leave a junction on the same road: changing from one to the
    // other there is turning back.
    std::tuple<int, int, bool> get_group_(Directed_edge way) const {
        // A piece with span 0 to 0 and a hyperedge with span 0 to 2, both taken along the street,
        // give (street, 0, true) and so form one group. Against the street, the hyperedge is
        // grouped with the piece whose last is 2.
        const Span& span = layout_.spans[way.edge];
        return {span.street, way.along ? span.first : span.last, way.along};
    }

    std::vector<bool> get_bits_(const std::vector<int>& attributes, Values values,
                                int element) const {
        std::vector<bool> bits;
        for (const int attribute : attributes) {
            const std::vector<double>& column = network_.attributes[attribute].*values;
            // An attribute without values for this kind of element counts as unset, but still
            // takes its bit, so that bits keep their places. A column that is not empty but too
            // short makes at() throw.
            bits.push_back(!column.empty() && column.at(element) != 0);
        }
        return bits;
    }

    std::vector<bool> get_edge_bits_(Directed_edge way) const {
        return get_bits_(restrictions_.edges, way.along ? &Attribute::along : &Attribute::against,
                         way.edge);
    }

    static void add_bits_(Bit_writer& writer, const std::vector<bool>& bits) {
        for (const bool bit : bits)
            writer.add(bit);
    }

    void add_exits_(Bytes& data, const std::vector<Directed_edge>& exits) const {
        // All ids are gathered before anything is written, because the distances need the largest
        // id of the whole list.
        std::vector<int> edges, far_ends;
        for (const Directed_edge way : exits) {
            edges.push_back(layout_.edges.ids[way.edge]);
            far_ends.push_back(layout_.junctions.ids[network_.end_of(way)]);
        }
        edges = to_max_deltas(std::move(edges));
        far_ends = to_max_deltas(std::move(far_ends));

        for (std::size_t i = 0; i < exits.size(); ++i) {
            data.add_varint(edges[i]);
            data.add_varint(far_ends[i]);
            const bool is_last = i + 1 == exits.size();
            const std::vector<bool> leaving = get_edge_bits_(exits[i]);
            // The reversed way gives the bits for travelling the same edge towards this junction.
            const std::vector<bool> arriving = get_edge_bits_(exits[i].reversed());
            const bool is_symmetric = leaving == arriving;
            // Edge bits are written as sparingly as the flags allow: none if no bit is set either
            // way, one set if both directions agree, otherwise both sets. With leaving {1, 0} and
            // arriving {0, 0}, both flags are 0 and the bits 1, 0, 0, 0 follow.
            const bool is_short = is_symmetric && std::ranges::count(leaving, true) == 0;

            Bit_writer flags(data);
            flags.add(exits[i].along);
            // The test for the last exit comes first, as it keeps exits[i + 1] within the list.
            flags.add(is_last || get_group_(exits[i]) != get_group_(exits[i + 1]));
            flags.add(is_last);
            flags.add(is_short);
            flags.add(is_symmetric && !is_short);
            // These bits belong to the junction at the far end of the exit, not to the one whose
            // record this is.
            add_bits_(flags, get_bits_(restrictions_.junctions, &Attribute::junctions,
                                       network_.end_of(exits[i])));
            if (!is_short)
                add_bits_(flags, leaving);
            if (!is_symmetric)
                add_bits_(flags, arriving);
        }
    }

    // The position counts from 0 in the sorted exits of the junction where the way starts, so it
    // holds only after the constructor's sort.
    int find_exit_(Directed_edge way) const {
        const std::vector<Directed_edge>& exits = exits_[network_.start_of(way)];
        return int(std::ranges::find(exits, way) - exits.begin());
    }

    // A longer turn is met at its last junction by a forward search, and at its first by a backward
    // one. Each of these records names the edge at the turn's other end.
    void encode_turn_(int turn) {
        constexpr unsigned local = 1, backward = 2, along = 4;
        const std::vector<Directed_edge>& ways = network_.turns[turn].edges;
        const Directed_edge first = ways.front(), last = ways.back();
        // The record goes to the junction where `exit` starts. `from` is a position among the
        // exits there if the form is local, and an edge id otherwise. Turns are encoded in
        // ascending order, so the records of a junction are too.
        const auto add = [&](int from, Directed_edge exit, unsigned form) {
            Bytes& data = turn_records_[network_.start_of(exit)];
            data.add_varint(turn + 1);
            data.add_varint(from);
            data.add_varint(find_exit_(exit));
            Bit_writer flags(data);
            flags.add(form, 3);
            add_bits_(flags, get_bits_(restrictions_.turns, &Attribute::turns, turn));
        };
        // Both edges of a two-edge turn meet at one junction, so a single record serves both
        // searches and can name the incoming edge by its exit position.
        if (ways.size() == 2)
            return add(find_exit_(first.reversed()), last, local);
        // If a longer turn has both end edges along, its two forms are 4 here and 6 below.
        add(layout_.edges.ids[first.edge], last, first.along ? along : 0);
        add(layout_.edges.ids[last.edge], first.reversed(), backward | (last.along ? along : 0));
    }

    const Layout& layout_;
    const Description& network_;
    const Restriction_lists& restrictions_;
    std::vector<std::vector<Directed_edge>> exits_; // by junction, group after group
    std::map<int, Bytes> turn_records_;             // by junction
};

// The values are written as 2-bit codes by add_chain, so the order of the enumerators is part of
// the format.
enum class Bracket : unsigned { none, opens, closes, last };

struct Chain_element {
    int edge; // -1 for a gap
    Bracket bracket = Bracket::none;
};

// An edge opens a bracket where it is the first of the smallest hyperedge around it, and closes one
// where it is the last.
Bracket find_bracket(const Layout& layout, int edge) {
    const Span& own = layout.spans[edge];
    const Span* parent = nullptr;
    for (const int hyperedge : layout.description.streets[own.street].hyperedges) {
        const Span& span = layout.spans[hyperedge];
        // An edge is not its own parent. Among the other hyperedges that cover it, the one with
        // the shortest span wins.
        if (hyperedge != edge && span.first <= own.first && own.last <= span.last &&
            (!parent || span.last - span.first < parent->last - parent->first))
            parent = &span;
    }
    if (parent && parent->first == own.first)
        return Bracket::opens;
    return parent && parent->last == own.last ? Bracket::closes : Bracket::none;
}

// The pieces, and then the hyperedges in the order in which a reader pairs their brackets: it goes
// round a queue of them, and takes each opening one that a closing one follows.
std::vector<Chain_element> list_chain_elements(const Layout& layout, int street) {
    // For pieces 0, 1, 2 and hyperedges A over 0 to 1 and B over 0 to 2, the queue starts as opens
    // 0, closes 1, closes 2. The first two are replaced by A, which itself opens B and joins the
    // back. After closes 2 has gone round, opens 0 and closes 2 are in front and B is placed.
    std::vector<Chain_element> elements;
    std::deque<std::pair<Bracket, int>> queue;
    const auto add = [&](int edge) {
        const Bracket bracket = edge < 0 ? Bracket::none : find_bracket(layout, edge);
        elements.push_back({edge, bracket});
        if (bracket != Bracket::none)
            queue.emplace_back(bracket, bracket == Bracket::opens ? layout.spans[edge].first
                                                                  : layout.spans[edge].last);
    };
    std::ranges::for_each(layout.chains[street].pieces, add);

    const std::vector<int>& hyperedges = layout.description.streets[street].hyperedges;
    const auto is_in_front = [&](int hyperedge) {
        return queue[0] == std::pair(Bracket::opens, layout.spans[hyperedge].first) &&
               queue[1] == std::pair(Bracket::closes, layout.spans[hyperedge].last);
    };
    for (std::size_t placed = 0, idle = 0; placed < hyperedges.size();) {
        // Two entries are needed for is_in_front. `idle` counts the rotations since the last
        // match, and more than a full round without one means that no hyperedge can be placed any
        // more.
        if (queue.size() < 2 || idle++ > queue.size())
            throw std::invalid_argument("Hyperedges overlap, or end at a gap.");
        if (const auto next = std::ranges::find_if(hyperedges, is_in_front);
            next != hyperedges.end()) {
            queue.erase(queue.begin(), queue.begin() + 2);
            add(*next);
            ++placed;
            idle = 0;
        } else {
            queue.push_back(queue.front());
            queue.pop_front();
        }
    }
    // The end of the list replaces whatever bracket the final element had.
    elements.back().bracket = Bracket::last;
    return elements;
}

void add_chain(Bytes& data, const Layout& layout, int street) {
    const Chain& chain = layout.chains[street];
    const std::vector<Chain_element> elements = list_chain_elements(layout, street);

    std::vector<int> edges, junctions;
    Bit_writer codes(data);
    for (const auto& [edge, bracket] : elements) {
        if (edge >= 0) {
            codes.add(unsigned(bracket), 2);
            edges.push_back(layout.edges.ids[edge]);
        }
    }
    // The chain needs at least two junctions, its ends, or this count would be negative.
    const int inner_junctions = int(chain.junctions.size()) - 2;
    // A small count goes into the bits left over after the bracket codes: 2 inner junctions are
    // the value 4 in 3 bits. It needs one bit more than the count, hence the strict comparison.
    if (inner_junctions < codes.get_free_bits())
        codes.add(1u << inner_junctions, inner_junctions + 1);
    else
        data.add_varint(inner_junctions);

    // Gaps have neither code nor id, so their places are marked here, with one bit for each
    // element, hyperedges included. A chain without gaps omits this.
    if (edges.size() < elements.size()) {
        Bit_writer gaps(data);
        for (const Chain_element& element : elements)
            gaps.add(element.edge < 0);
    }
    for (const int junction : chain.junctions)
        junctions.push_back(layout.junctions.ids[junction]);
    for (const std::vector<int>& ids : {edges, junctions})
        for (const int delta : to_max_deltas(ids))
            data.add_varint(delta);
    // Only inner junctions get a position; the first and the last are skipped.
    for (int i = 1; i <= inner_junctions; ++i)
        data.add(chain.positions[i]);
}

} // namespace

Adjacencies encode_adjacencies(const Layout& layout, const Restriction_lists& restrictions) {
    return Adjacency_encoder(layout, restrictions).encode();
}

Records encode_chains(const Layout& layout, const std::vector<std::int32_t>& handles) {
    Records result;
    std::vector<std::optional<std::size_t>> starts(layout.chains.size());
    for (const int edge : layout.edges.order) {
        const int street = layout.spans[edge].street;
        // The chain is written when the first of its edges comes up. Later edges on the street
        // only repeat its start, so edges on streets 0, 0, 1 get offsets 0, 0 and the length of
        // the first chain.
        if (!starts[street]) {
            starts[street] = result.data.size();
            result.data.add(handles[street]);
            add_chain(result.data, layout, street);
            result.longest = std::max(result.longest, result.data.size() - *starts[street]);
        }
        result.offsets.add_int32(*starts[street]);
        if (layout.edges.ids[edge] <= count_major_elements(layout.edges))
            result.major_bytes = result.data.size();
    }
    return result;
}

} // namespace Sample_data::Network
