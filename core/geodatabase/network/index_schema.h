#pragma once

#include "core/geodatabase/network/weight_codec.h"

#include <iosfwd>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

// A Source_def is the range of object ids of one source; an empty one ends just before its start.
struct Source_def {
    Element_type element_type;
    std::int32_t first_object_id;
    std::int32_t last_object_id;
};

struct Source_oid {
    std::int32_t source_index = -1;
    std::int32_t object_id = -1;

    bool operator==(const Source_oid&) const = default;
};

// Source_defs number the objects of all sources of one element type from 0, source after source.
// Such a number is an object's handle.
class Source_defs {
public:
    // Throws Common::Invalid_argument_exception for an impossible range.
    void add_source(const Source_def& source);

    // -1 unless the source is of that type and holds the object.
    std::int32_t get_handle(Element_type type, Source_oid object) const;

    // The source and the object id, both -1 for a handle that names no object.
    Source_oid get_object(Element_type type, std::int32_t handle) const;

private:
    std::array<std::int32_t, 3> totals_{};
    std::vector<Source_def> sources_;
    std::vector<std::int32_t> first_handles_;
};

// A Schema is the content of an index's schema file, ready for the readers of the data files.
struct Schema {
    struct Hierarchy_range {
        std::int32_t last_id;
        std::int32_t value;
    };

    // What the schema says of junctions, of edges and of turns. Edges are not directed here.
    struct Elements {
        std::int32_t count = 0;
        std::vector<Hierarchy_range> hierarchy_ranges; // ascending; turns have none
        std::vector<Weight_codec> codecs;              // by column
        std::int32_t record_size = 0;

        // The attributes that adjacency and turn records carry as bits, in the order of the bits.
        std::vector<std::int32_t> restrictions;

        // A sparse look-up lists the handles that have elements, and then their values.
        bool lookup_sparse = false;
        std::int32_t sparse_count = -1;
    };

    // Throws Transportation_network_unsupported_exception for an unknown version, and
    // Transportation_network_file_io_exception when the file ends early.
    static Schema read(std::istream& file);

    const Elements& of(Element_type type) const { return elements[int(type)]; }

    std::int32_t version = 0;
    std::array<Elements, 3> elements;
    std::int32_t max_adjacency_count = 0;
    Source_defs sources;
    Historical_profile_codec profile_codec;
    Section_sizes section_sizes{};
    std::int32_t max_adjacency_bytes = 1000;
    std::int32_t max_edge_chain_bytes = 1000;

    // How much of three sections serves the greater roads; -1 stands for all.
    std::int32_t partial_adjacency_bytes = -1;
    std::int32_t partial_profile_bytes = -1;
    std::int32_t partial_edge_chain_bytes = -1;
};

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
