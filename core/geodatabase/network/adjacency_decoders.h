#pragma once

#include "core/geodatabase/network/index_schema.h"
#include "core/geodatabase/network/record_reader.h"

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {

// Restriction_tests tell whether a record's flags have the bit of any restriction in use.
class Restriction_tests {
public:
    // The flags have a bit for each of `carried`, from `first_bit` on. Returns those of `in_use`
    // that have none.
    std::vector<std::int32_t> select(const std::vector<std::int32_t>& carried, int first_bit,
                                     const std::vector<std::int32_t>& in_use);

    bool match(const std::uint8_t* flags) const {
        for (const auto& [offset, mask] : tests_) {
            if (flags[offset] & mask)
                return true;
        }
        return false;
    }

private:
    std::vector<std::pair<int, int>> tests_;
};

// A Jtopo_read_rec is one end of an edge at a junction.
struct Jtopo_read_rec {
    std::int32_t junction; // at the other end
    std::int32_t edge;
    std::int32_t turn; // for the query to fill in
    bool from_end;     // the edge is digitized from this junction on
    bool ends_group;   // turning back means taking an edge of the group that one came by
    bool junction_restricted;
    bool excluded; // the edge is restricted in the direction of travel, or the query rules it out
};

// A Jtopo_rec_list_decoder reads the list of edge ends with which a junction's bytes begin.
class Jtopo_rec_list_decoder {
public:
    explicit Jtopo_rec_list_decoder(const Schema& schema);

    // Leaves in the lists the restrictions that the records don't carry.
    void set_read_context(std::vector<std::int32_t>& junction_restrictions,
                          std::vector<std::int32_t>& edge_restrictions);

    // The records are valid until the next call.
    std::span<Jtopo_read_rec> decode(Record_reader& reader, bool forward);

private:
    const Schema& schema_;
    int short_width_;
    int symmetric_width_;
    int full_width_;
    Restriction_tests junction_tests_;
    Restriction_tests leaving_tests_;
    Restriction_tests arriving_tests_;
    std::vector<Jtopo_read_rec> records_;
};

// A Jturn_read_rec leads from `a` to the edge end at position `b` of the junction's list. In the
// local form `a` is such a position too; otherwise it is the edge at the turn's other end.
struct Jturn_read_rec {
    std::int32_t turn;
    std::int32_t a;
    std::int32_t b;
    bool local;
    bool backward; // unless local: which searches the record serves
    bool along;    // unless local: the direction of edge `a`
    bool restricted;
};

// A Jturn_rec_decoder reads the turn records that follow a junction's edge ends.
class Jturn_rec_decoder {
public:
    explicit Jturn_rec_decoder(const Schema& schema)
        : carried_(schema.of(Element_type::turn).restrictions) {}

    // Leaves in the list the restrictions that the records don't carry.
    void set_read_context(std::vector<std::int32_t>& restrictions);

    Jturn_read_rec decode(Record_reader& reader) const;

private:
    const std::vector<std::int32_t>& carried_;
    Restriction_tests tests_;
};

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
