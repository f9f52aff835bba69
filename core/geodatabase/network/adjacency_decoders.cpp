#include "core/geodatabase/network/adjacency_decoders.h"

#include "core/geodatabase/base/exceptions.h"

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

// The bits of an edge end's flags. The restrictions of the far junction follow, then those for
// leaving by the edge, then those for arriving by it.
enum Edge_end_flag {
    from_end_flag = 1,
    ends_group_flag = 2,
    ends_list_flag = 4,
    short_form_flag = 8,      // it has no edge restrictions
    symmetric_form_flag = 16, // those for leaving hold for arriving too
};
constexpr int edge_end_flag_count = 5;
constexpr int turn_flag_count = 3;

} // namespace

std::vector<std::int32_t> Restriction_tests::select(const std::vector<std::int32_t>& carried,
                                                    int first_bit,
                                                    const std::vector<std::int32_t>& in_use) {
    tests_.clear();
    std::vector<std::int32_t> others;
    for (std::int32_t attribute : in_use) {
        const auto found = std::ranges::find(carried, attribute);
        if (found == carried.end()) {
            others.push_back(attribute);
            continue;
        }
        const int bit = first_bit + int(found - carried.begin());
        const auto test = std::ranges::find(tests_, bit / 8, &std::pair<int, int>::first);
        if (test == tests_.end())
            tests_.emplace_back(bit / 8, 1 << bit % 8);
        else
            test->second |= 1 << bit % 8;
    }
    return others;
}

Jtopo_rec_list_decoder::Jtopo_rec_list_decoder(const Schema& schema) : schema_(schema) {
    const auto width = [&](std::size_t edge_sets) {
        return int((edge_end_flag_count + schema.of(Element_type::junction).restrictions.size() +
                    edge_sets * schema.of(Element_type::edge).restrictions.size() + 7) /
                   8);
    };
    short_width_ = width(0);
    symmetric_width_ = width(1);
    full_width_ = width(2);
}

void Jtopo_rec_list_decoder::set_read_context(std::vector<std::int32_t>& junction_restrictions,
                                              std::vector<std::int32_t>& edge_restrictions) {
    const auto& of_junctions = schema_.of(Element_type::junction).restrictions;
    const auto& of_edges = schema_.of(Element_type::edge).restrictions;
    const int leaving_bit = edge_end_flag_count + int(of_junctions.size());
    junction_restrictions =
        junction_tests_.select(of_junctions, edge_end_flag_count, junction_restrictions);
    leaving_tests_.select(of_edges, leaving_bit, edge_restrictions);
    edge_restrictions =
        arriving_tests_.select(of_edges, leaving_bit + int(of_edges.size()), edge_restrictions);
}

std::span<Jtopo_read_rec> Jtopo_rec_list_decoder::decode(Record_reader& reader, bool forward) {
    constexpr const char* operation = "Jtopo_rec_list_decoder::decode";
    records_.clear();
    std::int32_t largest_edge = 0;
    std::int32_t largest_junction = 0;
    for (bool last = false; !last;) {
        if (std::ssize(records_) >= schema_.max_adjacency_count)
            throw Common::Internal_error_exception(operation, this_library);
        const std::int32_t edge = reader.read_varint();
        const std::int32_t junction = reader.read_varint();
        largest_edge = std::max(largest_edge, edge);
        largest_junction = std::max(largest_junction, junction);

        const std::uint8_t* flags = reader.take(1);
        const bool is_short = *flags & short_form_flag;
        const bool is_symmetric = *flags & symmetric_form_flag;
        reader.take((is_short ? short_width_ : is_symmetric ? symmetric_width_ : full_width_) - 1);
        const Restriction_tests& edge_tests =
            forward || is_symmetric ? leaving_tests_ : arriving_tests_;
        records_.push_back({junction, edge, -1, bool(*flags & from_end_flag),
                            bool(*flags & ends_group_flag), junction_tests_.match(flags),
                            !is_short && edge_tests.match(flags)});
        last = *flags & ends_list_flag;
    }
    if (largest_edge < 1 || largest_edge > schema_.of(Element_type::edge).count ||
        largest_junction < 1 || largest_junction > schema_.of(Element_type::junction).count)
        throw_corrupt_index(operation);
    for (Jtopo_read_rec& record : records_) {
        record.edge = from_max_delta(record.edge, largest_edge);
        record.junction = from_max_delta(record.junction, largest_junction);
    }
    records_.back().ends_group = true;
    return records_;
}

void Jturn_rec_decoder::set_read_context(std::vector<std::int32_t>& restrictions) {
    restrictions = tests_.select(carried_, turn_flag_count, restrictions);
}

Jturn_read_rec Jturn_rec_decoder::decode(Record_reader& reader) const {
    const std::int32_t turn = reader.read_varint();
    const std::int32_t a = reader.read_varint();
    const std::int32_t b = reader.read_varint();
    const std::uint8_t* flags = reader.take((turn_flag_count + std::ssize(carried_) + 7) / 8);
    return {turn, a, b, bool(*flags & 1), bool(*flags & 2), bool(*flags & 4), tests_.match(flags)};
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
