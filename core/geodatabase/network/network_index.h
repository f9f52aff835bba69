#pragma once

#include "core/geodatabase/network/adjacency_decoders.h"
#include "core/geodatabase/network/edge_chain_decoder.h"

#include <optional>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

// A Network_index reads the topology and the stored attribute values of a network out of its index
// files. It has buffers of its own and so serves one thread, but any number of them may share a
// schema and its sections, which must outlive them. A list that it returns by reference or as a
// span is valid until the same operation is called again.
//
// Ids count from 1. An edge is not directed here; `along` means its digitized direction. Damaged
// data throw Transportation_network_corrupt_exception.
class Network_index {
public:
    // Where turning back is allowed; any other value allows it everywhere.
    enum class Backtrack_policy : std::int32_t {
        nowhere,
        at_dead_ends,
        at_intersections,
        at_dead_ends_and_intersections,
    };

    struct Directed_edge {
        std::int32_t edge = 0; // 0 or less for none
        bool along = true;
    };

    struct Fast_adjacency {
        std::int32_t edge;
        std::int32_t junction; // at the other end
        std::int32_t turn;     // -1 for none
        std::int32_t hierarchy_value;
        bool along;
        bool junction_restricted;

        bool operator==(const Fast_adjacency&) const = default;
    };

    struct Historical_profile {
        double free_flow_seconds; // negative when there is none
        std::int32_t profile_id;  // -1 when there is none
    };

    // Reads the schema file and opens the data files, whose names are `base_path` and a suffix. It
    // maps as much of them as the system allows.
    static void open(const std::string& base_path, Schema& schema, File_sections& sections);

    Network_index(const Schema& schema, const File_sections& sections);

    // A column of any type reads as a double: false is 0 and true is 1.
    [[gnu::always_inline]] double get_weight_value(Element_type type, std::int32_t eid,
                                                   std::int32_t column) const {
        const Schema::Elements& elements = schema_.of(type);
        const Weight_codec& codec = get_codec_(elements, column);
        if (codec.is_constant())
            return codec.get_constant();
        const File_section& section =
            sections_[Section(int(Section::junction_weights) + int(type))];
        const Bytes record = section.get_little_endian_data(
            (eid - std::int64_t(1)) * elements.record_size, elements.record_size, scratch_);
        if (std::ssize(record) < elements.record_size) [[unlikely]]
            throw_corrupt_index("Network_index::get_weight_value");
        return codec.get_nonconstant_weight_value(record.data());
    }

    bool is_constant_false_weight_value(Element_type type, std::int32_t column) const;

    // `day` counts from Sunday, 0, to 6.
    Historical_profile get_historical_profile(Directed_edge edge, int day) const;

    // The edge's value and the greatest one are -1 where no range of the hierarchy applies.
    std::int32_t get_edge_hierarchy_value(std::int32_t edge) const;
    std::int32_t get_max_edge_hierarchy_value() const;

    // Makes adjacency queries honour these restriction attributes, and leaves in the lists those
    // that they cannot.
    void set_in_use_restrictions(std::vector<std::int32_t>& of_junctions,
                                 std::vector<std::int32_t>& of_edges,
                                 std::vector<std::int32_t>& of_turns);
    void set_backtrack_policy(Backtrack_policy policy) { backtrack_policy_ = policy; }

    // The edges that leave a junction, or without `forward` arrive at it, but for those that the
    // hierarchy limit, a restriction or the backtrack policy rules out. The search came by
    // `backtrack_edge`, which must end there, and turns are matched from `turn_edge`.
    std::span<const Fast_adjacency> query_adjacencies(std::int32_t junction,
                                                      Directed_edge backtrack_edge,
                                                      Directed_edge turn_edge, bool forward,
                                                      std::int32_t hierarchy_limit) const;

    // The feature that an element comes from.
    Source_oid get_source_oid(Element_type type, std::int32_t eid) const;

    // The same for an edge, but throws unless that feature in turn lists the edge. This reads more,
    // so it is for results and not for searches.
    Source_oid get_line_of_edge(std::int32_t edge) const;

    // The elements of a feature: -1 or an empty list when it has none. These throw
    // Common::Invalid_argument_exception for an object that no source of their type holds.
    std::int32_t get_eid_for_junction_source_oid(Source_oid object) const;
    std::vector<std::int32_t> get_eids_for_turn_source_oid(Source_oid object) const;
    const std::vector<Edge_info>& get_edge_infos_for_source_oid(Source_oid object,
                                                                bool include_hyperedges) const;

    // Nothing if the chain that the edge points to lacks it.
    std::optional<Edge_info> find_edge_info(std::int32_t edge) const;

    // Whether a source of that type holds the object.
    bool has_source_oid(Element_type type, Source_oid object) const {
        return schema_.sources.get_handle(type, object) >= 0;
    }

    // The pieces that an edge spans, with -1 for a gap, and the positions of their ends on the
    // line. A piece is its own only child.
    void get_hyperedge_children(std::int32_t edge, std::vector<std::int32_t>& children,
                                std::vector<double>& positions) const;

private:
    static const Weight_codec& get_codec_(const Schema::Elements& elements, std::int32_t column) {
        if (std::size_t(column) >= elements.codecs.size()) [[unlikely]]
            throw_corrupt_index("Network_index::get_weight_value");
        return elements.codecs[column];
    }

    void apply_backtrack_policy_(std::span<Jtopo_read_rec> records, int arrival) const;
    void apply_turns_(Record_reader& reader, std::span<Jtopo_read_rec> records,
                      Directed_edge turn_edge, bool forward) const;
    std::int64_t find_lookup_entry_(Element_type type, Section lookup, Source_oid object,
                                    const char* operation) const;
    std::int32_t find_edge_of_line_(Source_oid line, const char* operation) const;
    void decode_edge_chain_(std::int32_t edge) const;

    const Schema& schema_;
    const File_sections& sections_;
    Backtrack_policy backtrack_policy_ = Backtrack_policy::at_dead_ends_and_intersections;
    Jturn_rec_decoder turn_decoder_;
    mutable Jtopo_rec_list_decoder adjacency_decoder_;
    mutable Edge_chain_decoder chain_decoder_;
    mutable std::vector<std::uint8_t> scratch_;
    mutable std::vector<Fast_adjacency> adjacencies_;
    mutable std::vector<Edge_info> edge_infos_;
};

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
