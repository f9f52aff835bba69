#pragma once

#include "core/geodatabase/network/record_reader.h"

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

// An Edge_info says where an edge lies on its line, in fractions of the line's length.
struct Edge_info {
    std::int32_t edge;
    std::int32_t from_junction;
    std::int32_t to_junction;
    double from_position;
    double to_position;

    bool operator==(const Edge_info&) const = default;
};

// An Edge_chain_decoder reads the record of one line feature: the junctions along it, the pieces
// between them, and the hyperedges that span several pieces. It holds the last record it read.
//
// A record that contradicts itself throws Common::Internal_error_exception.
class Edge_chain_decoder {
public:
    // The element's ends are positions in the chain's row of junctions.
    struct Element {
        std::int32_t edge; // -1 for a gap
        bool opens;        // a hyperedge starts where this element starts
        bool closes;       // a hyperedge ends where this element ends
        std::int32_t from = 0;
        std::int32_t to = 0;
    };

    // `record` may go on beyond the record's end.
    void decode(Bytes record);

    // The pieces in the line's order, and then the hyperedges.
    std::span<const Element> get_elements() const { return elements_; }
    std::span<const Element> get_pieces() const {
        return get_elements().first(junctions_.size() - 1);
    }

    double get_position(std::int32_t index) const { return positions_[index]; }

    Edge_info get_info(const Element& element) const {
        return {element.edge, junctions_[element.from], junctions_[element.to],
                positions_[element.from], positions_[element.to]};
    }

private:
    std::int64_t read_codes_(Record_reader& reader);
    void insert_gaps_(Record_reader& reader, std::int64_t element_count);
    void read_ids_(Record_reader& reader, std::int64_t junction_count);
    void read_positions_(Record_reader& reader);
    void match_brackets_();

    std::vector<Element> elements_;
    std::vector<std::int32_t> junctions_;
    std::vector<double> positions_;
};

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
