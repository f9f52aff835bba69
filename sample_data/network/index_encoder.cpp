/*
 * Turns a laid-out network into the contents of its index files, returned as byte strings under
 * the endings of their names. One encoder object fills an array of sections, then joins
 * neighbouring ones into files. Its steps share members and depend on their order: restrictions
 * are listed before the adjacencies that use them, and the steps for streets, junctions and turns
 * append to one list of sources, as those for weights do to one list of definitions. The schema is
 * built last, because it states the counts, sizes and record lengths that the other steps leave
 * behind.
 */
#include "sample_data/network/index_encoder.h"

#include "sample_data/network/topology_encoder.h"
#include "sample_data/network/weight_encoder.h"

#include <algorithm>
#include <cmath>

namespace Sample_data::Network {
namespace {

using Geodatabase::Attribute_value_type;
using Geodatabase::Element_type;

// The order is part of the format. Sections are joined into files in this order, and the schema
// lists sizes by these numbers, in version 0 through a written-out list of them. A new section
// therefore also affects the table of files and both size lists.
enum Section {
    adjacency_data,
    adjacency_offsets,
    junction_weights,
    edge_weights,
    turn_weights,
    profile_data,
    profile_block_offsets,
    profile_slots,
    edge_chain_data,
    edge_chain_offsets,
    junction_source_indexes,
    junction_source_lookup,
    edge_source_lookup,
    turn_source_indexes,
    turn_element_lists,
    turn_source_lookup,
    section_count,
};

// Each file ends with the section named here.
constexpr std::pair<const char*, Section> c_data_files[] = {{"_adjacencies", adjacency_offsets},
                                                            {"_weight_values", turn_weights},
                                                            {"_historical_traffic", profile_slots},
                                                            {"_edge_chains", edge_chain_offsets},
                                                            {"_source_data", turn_source_lookup}};

// Version 0 states no record lengths, and its readers assume this one.
constexpr std::size_t c_longest_old_record = 1000;

// The values that a look-up gives, by the handles of the features.
using Lookup = std::map<std::int32_t, std::int32_t>;

// An encoder serves for one call of encode(), since its sections and lists are appended to and not
// reset. It refers to the layout and its description without copying them, so they must outlive
// it.
class Index_encoder {
public:
    Index_encoder(const Layout& layout, const Index_options& options)
        : layout_(layout), network_(layout.description), options_(options),
          first_object_id_(options.version == 3 ? 1 : 0) {
        // Version 1 is refused like any unknown number, and sparse look-ups exist in version 3
        // only.
        if ((options.version != 0 && options.version != 2 && options.version != 3) ||
            (options.sparse_lookups && options.version != 3))
            throw std::invalid_argument("There is no such form of an index.");
    }

    Index_files encode() {
        // Without this option the three lists stay empty. The adjacencies then get no restrictions
        // to repeat, and the schema writes three counts of 0.
        if (options_.restriction_bits)
            list_restrictions_();
        adjacencies_ = encode_adjacencies(layout_, restrictions_);
        sections_[adjacency_data] = std::move(adjacencies_.data);
        sections_[adjacency_offsets] = std::move(adjacencies_.offsets);
        encode_streets_();
        encode_junctions_();
        encode_turns_();
        encode_columns_(Element_type::junction, layout_.junctions.order, junction_weights);
        encode_columns_(Element_type::edge, layout_.edges.order, edge_weights);
        // The layout has no numbering for turns, so one is made here with an equal value for all
        // of them. The temporary lives until the call returns, which is long enough for the
        // reference.
        encode_columns_(Element_type::turn, Numbering(std::vector(network_.turns.size(), 1)).order,
                        turn_weights);
        // Without profiles the three traffic sections stay empty, and the schema states -1.
        if (!network_.traffic.profiles.empty())
            encode_traffic_();
        // Padding changes the sizes that the schema states, so it has to come first.
        if (options_.version == 0)
            pad_sections_();

        Index_files files{{"_schema", encode_schema_()}};
        // The counter runs on from file to file: "_adjacencies" takes sections 0 and 1,
        // "_weight_values" 2 to 4, and so on. A file whose sections are all empty is still listed,
        // as an empty string.
        int section = 0;
        for (const auto& [ending, last] : c_data_files)
            for (; section <= last; ++section)
                files[ending] += sections_[section];
        return files;
    }

private:
    // An attribute that an evaluator computes has no bits to repeat.
    void list_restrictions_() {
        // The lists hold positions in the network's attributes. One attribute can be in several
        // lists, if it has values for several kinds of element.
        for (int i = 0; i < std::ssize(network_.attributes); ++i) {
            const Attribute& attribute = network_.attributes[i];
            if (attribute.definition.usage_type != Geodatabase::Attribute_type::restriction ||
                std::ranges::count(network_.assignments, attribute.definition.name,
                                   &Definition::Assignment::attribute_name) > 0)
                continue;
            if (!attribute.junctions.empty())
                restrictions_.junctions.push_back(i);
            if (!attribute.along.empty() || !attribute.against.empty())
                restrictions_.edges.push_back(i);
            if (!attribute.turns.empty())
                restrictions_.turns.push_back(i);
        }
    }

    // Handles number the features of all sources of one kind from 0.
    void encode_streets_() {
        // Each source's handles follow those of the one before. With 3 and 2 streets, version 3
        // starts the sources at 0 and 3 and has 5 handles in all. Older versions start them at 0
        // and 4 and have 7, because each source also has a place for object 0.
        std::vector<std::int32_t> counts(network_.street_sources.size()), first_handles{0};
        for (const Street& street : network_.streets)
            ++counts[street.source];
        for (const std::int32_t count : counts) {
            sources_.emplace_back(Element_type::edge, count);
            first_handles.push_back(first_handles.back() + count + 1 - first_object_id_);
        }

        std::vector<std::int32_t> handles;
        Lookup lookup;
        for (std::size_t i = 0; i < network_.streets.size(); ++i) {
            const Street& street = network_.streets[i];
            // With those 3 and 2 streets, object 1 of the second source gets handle 3 + 1 - 1 = 3
            // in version 3, and 4 + 1 - 0 = 5 before.
            handles.push_back(first_handles[street.source] + layout_.chains[i].object_id -
                              first_object_id_);
            // A street can have several edges, and the look-up gives the first of them. A street
            // without edges isn't allowed here.
            lookup[handles.back()] = layout_.edges.ids[street.edges.front()];
        }
        add_lookup_(edge_source_lookup, lookup, first_handles.back());
        chains_ = encode_chains(layout_, handles);
        sections_[edge_chain_data] = std::move(chains_.data);
        sections_[edge_chain_offsets] = std::move(chains_.offsets);
    }

    void encode_junctions_() {
        // Junctions without a feature keep -1 and get no entry in the look-up.
        std::vector<std::int32_t> handles(network_.junctions.size(), -1);
        Lookup lookup;
        std::int32_t object_id = 0;
        for (std::size_t i = 0; i < handles.size(); ++i) {
            if (network_.junctions[i].has_feature) {
                // Object ids count only the junctions that have features, from 1. The first handle
                // is thus 0 in version 3 and 1 before.
                handles[i] = ++object_id - first_object_id_;
                lookup[handles[i]] = layout_.junctions.ids[i];
            }
        }
        // This list is ordered by the layout's numbering, while the handles were given in the
        // order of the description.
        for (const int junction : layout_.junctions.order)
            sections_[junction_source_indexes].add(handles[junction]);
        add_lookup_(junction_source_lookup, lookup, object_id + 1 - first_object_id_);
        sources_.emplace_back(Element_type::junction, object_id);
    }

    // The look-up gives where a feature's run of turns begins; one more entry ends the last run.
    void encode_turns_() {
        // Take three turns of which the second shares the first one's feature, in version 3. The
        // source indexes are 0, 0, 1 and the elements 1, 2, 3. The look-up holds 0 and 2, and the
        // closing entry is 3.
        Lookup lookup;
        std::int32_t object_id = 0, turn_id = 0;
        for (const Turn& turn : network_.turns) {
            // The first turn begins a feature even if it is marked as sharing one, since there is
            // none before it.
            if (!turn.shares_feature || object_id == 0)
                lookup[++object_id - first_object_id_] = turn_id;
            sections_[turn_source_indexes].add(object_id - first_object_id_);
            sections_[turn_element_lists].add(++turn_id);
        }
        add_lookup_(turn_source_lookup, lookup, object_id + 1 - first_object_id_);
        // This entry follows the look-up in both of its forms, and the count of sparse entries
        // doesn't include it.
        sections_[turn_source_lookup].add(turn_id);
        sources_.emplace_back(Element_type::turn, object_id);
    }

    // For the entries 1 to 7 and 3 to 9 among four handles, the dense form is 0, 7, 0, 9, one
    // value for each handle. The sparse form is 1, 3, 7, 9: first the handles, which the map keeps
    // in ascending order, then their values.
    void add_lookup_(Section section, const Lookup& lookup, std::int32_t handle_count) {
        Bytes& bytes = sections_[section];
        if (options_.sparse_lookups) {
            sparse_counts_[section] = lookup.size();
            for (const auto& entry : lookup)
                bytes.add(entry.first);
            for (const auto& entry : lookup)
                bytes.add(entry.second);
        } else {
            for (std::int32_t handle = 0; handle < handle_count; ++handle)
                bytes.add_int32(lookup.contains(handle) ? lookup.at(handle) : 0);
        }
    }

    // Each attribute has two columns, the second for edges against their direction. Eight columns
    // follow that every network has.
    void encode_columns_(Element_type kind, const std::vector<int>& order, Section section) {
        std::vector<Column> columns;
        // Values are asked for by an element's number in the description but stored in the order
        // of the layout, so a row's position matches the element's id.
        const auto compute = [&](Attribute_value_type type, Encoding encoding, auto&& value_of) {
            columns.push_back({type, encoding});
            for (const int element : order)
                columns.back().values.push_back(value_of(element));
        };
        const auto copy = [&](const Attribute& attribute, const std::vector<double>& values) {
            // An attribute without values still takes up a column, so that the columns after it
            // keep their numbers.
            if (values.empty())
                return columns.push_back({attribute.definition.data_type});
            if (values.size() != order.size())
                throw std::invalid_argument(attribute.definition.name + " lacks values.");
            compute(attribute.definition.data_type, attribute.encoding,
                    [&](int element) { return values[element]; });
        };
        for (const Attribute& attribute : network_.attributes) {
            if (kind == Element_type::edge) {
                copy(attribute, attribute.along);
                copy(attribute, attribute.against);
            } else {
                copy(attribute, kind == Element_type::turn ? attribute.turns : attribute.junctions);
                // Junctions and turns have no direction. The blank column keeps the count at two
                // for each attribute, as the schema states it for all kinds.
                columns.emplace_back();
            }
        }

        using enum Attribute_value_type;
        const std::size_t own = columns.size();
        if (kind == Element_type::junction) {
            compute(float64, Encoding::whole, [&](int j) { return network_.junctions[j].place.x; });
            compute(float64, Encoding::whole, [&](int j) { return network_.junctions[j].place.y; });
        } else if (kind == Element_type::edge) {
            // The first two of the eight columns hold a junction's coordinates, so they stay blank
            // for edges. Two azimuths and four flags fill the other six.
            columns.resize(own + 2);
            for (const int end : {0, 1})
                compute(integer, Encoding::whole, [&](int edge) {
                    // Azimuths are stored in 256ths of a circle: 90 degrees become 64. An azimuth
                    // of 359.5 rounds to 256, which the remainder turns back to 0.
                    return double(std::lround(layout_.get_azimuths(edge)[end] / 360 * 256) % 256);
                });
            const auto flag = [&](auto&& holds) { compute(boolean, Encoding::whole, holds); };
            flag([&](int edge) { return layout_.get_positions({edge}) != std::array{0.0, 1.0}; });
            flag([&](int edge) { return layout_.spans[edge].is_hyperedge(); });
            flag([&](int edge) { return layout_.turn_roles[edge] != Turn_role::none; });
            flag([&](int edge) { return layout_.turn_roles[edge] == Turn_role::inner; });
        }
        // Fills up with blank columns: six for junctions, eight for turns and none for edges.
        columns.resize(own + 8);

        Encoded_weights encoded = encode_weights(columns, order.size());
        // The definitions pile up in the order of the calls, first junctions, then edges, then
        // turns. The schema writes them in that order.
        weight_definitions_ += encoded.definitions;
        sections_[section] = std::move(encoded.records);
    }

    // A record is found by a byte for its edge and direction, added to an offset that eight edges
    // share. The byte 0 means none, so each offset points one byte before its first record.
    void encode_traffic_() {
        std::vector<const Edge_traffic*> slots(2 * network_.edges.size());
        for (const Edge_traffic& traffic : network_.traffic.edges) {
            // Edge ids start at 1, and each edge has two slots, the first along it and the second
            // against it. Edge 3 against its direction has slot 2 * 2 + 1 = 5. Slots without
            // traffic stay null.
            slots[2 * (layout_.edges.ids.at(traffic.edge.edge) - 1) + !traffic.edge.along] =
                &traffic;
            // The codes of all records are relative to this value, so the whole loop must end
            // before the first record is written.
            longest_freeflow_ = std::max(longest_freeflow_, traffic.freeflow_seconds);
        }
        Bytes& data = sections_[profile_data];
        // With this byte in front, the first offset is 0 and not -1, and the first record starts
        // at 1.
        data.push_back(0);
        std::size_t base = 0;
        for (std::size_t slot = 0; slot < slots.size(); ++slot) {
            if (slot % 16 == 0)
                sections_[profile_block_offsets].add_int32(base = data.size() - 1);
            // The slot is written before its record, while the size of the data is still the place
            // where the record will begin. All records of a block must begin at most 255 bytes
            // after its base, since only eight bits are kept.
            sections_[profile_slots].add(std::uint8_t(slots[slot] ? data.size() - base : 0));
            if (slots[slot])
                add_traffic_record_(data, *slots[slot]);
            // Remembers the size of the data after the last slot whose edge has a level below this
            // bound. The schema states it beside the matching sizes for adjacencies and chains.
            if (network_.edges[layout_.edges.order[slot / 2]].level <
                layout_.edges.ranges.back().second)
                major_profile_bytes_ = data.size();
        }
    }

    void add_traffic_record_(Bytes& data, const Edge_traffic& traffic) const {
        data.add(to_logarithmic_code(traffic.freeflow_seconds, longest_freeflow_));
        // If all seven profiles are equal, one is written with its top bit set: profile 5 becomes
        // 0x8005. That bit tells the two forms apart, so profile numbers must stay below 0x8000.
        if (std::ranges::count(traffic.profiles, traffic.profiles[0]) == 7)
            data.add(std::uint16_t(0x8000 | traffic.profiles[0]));
        else
            data.add(traffic.profiles);
    }

    // In version 0 every size is a multiple of 8, and the two traffic look-ups share one.
    void pad_sections_() {
        if (std::max(adjacencies_.longest, chains_.longest) > c_longest_old_record)
            throw std::length_error("A record is too long for version 0.");
        for (int section = 0; section < section_count; ++section) {
            // The block offsets get no padding of their own, and the slots make up for both. With
            // 17 edges there are 12 bytes of offsets and 34 slots, 46 in all, so two zero bytes
            // follow.
            const std::size_t before = section == profile_slots ? sections_[section - 1].size() : 0;
            while (section != profile_block_offsets && (before + sections_[section].size()) % 8)
                sections_[section].push_back(0);
        }
    }

    Bytes encode_schema_() {
        Bytes schema;
        schema.add_int32(options_.version);
        for (const std::size_t count : {network_.junctions.size(), network_.edges.size(),
                                        network_.turns.size(), adjacencies_.largest_valence})
            schema.add_int32(count);
        for (const Numbering* numbering : {&layout_.junctions, &layout_.edges}) {
            // Without a hierarchy a count of 0 is written and no ranges follow.
            const std::size_t count = layout_.has_hierarchy ? numbering->ranges.size() : 0;
            schema.add_int32(count);
            for (std::size_t i = 0; i < count; ++i)
                schema.add(std::array{numbering->ranges[i].first, numbering->ranges[i].second});
        }
        // Must equal the number of columns that encode_columns_() builds, two for each attribute
        // and eight more.
        schema.add_int32(2 * network_.attributes.size() + 8);
        schema += weight_definitions_;
        for (const auto& list :
             {restrictions_.junctions, restrictions_.edges, restrictions_.turns}) {
            schema.add_int32(list.size());
            for (const int attribute : list)
                schema.add_int32(attribute);
        }
        add_sources_(schema);
        const std::size_t profiles = network_.traffic.profiles.size();
        schema.add_int32(profiles == 0 ? -1 : std::int64_t(profiles));
        // The traffic records hold only codes relative to this value, so a reader needs it to get
        // seconds back.
        schema.add(longest_freeflow_);
        add_sizes_(schema);
        return schema;
    }

    void add_sources_(Bytes& schema) {
        if (options_.version == 3) {
            for (const Section section :
                 {junction_source_lookup, edge_source_lookup, turn_source_lookup})
                schema.add_int32(sparse_counts_[section]);
            // One byte for each of the three look-ups, all alike, since the option applies to them
            // together.
            schema.append(3, options_.sparse_lookups);
        }
        schema.add_int32(sources_.size());
        for (const auto& [kind, last_object_id] : sources_) {
            if (options_.version == 3) {
                // Version 3 stores the kind in a single byte and adds the first object id. Older
                // versions write the kind at its full width and leave the id out.
                schema.add(std::uint8_t(kind));
                schema.add(first_object_id_);
            } else {
                schema.add(kind);
            }
            schema.add(last_object_id);
        }
    }

    void add_sizes_(Bytes& schema) const {
        if (options_.version == 0) {
            schema.add_int32(15);
            // Here the sections of the edge chains come after the look-up for edges. Section 6 is
            // missing from the list, because its size is added to that of section 7, with which it
            // was padded.
            for (const int section : {0, 1, 2, 3, 4, 5, 7, 10, 11, 12, 8, 9, 13, 14, 15})
                schema.add_int32(sections_[section].size() +
                                 (section == profile_slots ? sections_[section - 1].size() : 0));
            return;
        }
        schema.add_int32(sections_.size());
        for (const Bytes& section : sections_)
            schema.add_int32(section.size());
        for (const std::size_t size :
             {adjacencies_.longest, chains_.longest, adjacencies_.major_bytes, major_profile_bytes_,
              chains_.major_bytes})
            schema.add_int32(size);
    }

    const Layout& layout_;
    const Description& network_;
    const Index_options options_;
    const std::int32_t first_object_id_; // older versions keep a place for an object 0

    std::array<Bytes, section_count> sections_;
    Restriction_lists restrictions_;
    Adjacencies adjacencies_;
    Records chains_;
    Bytes weight_definitions_;
    std::vector<std::pair<Element_type, std::int32_t>> sources_; // with their last object ids
    std::map<Section, std::size_t> sparse_counts_;
    // Starts at 1, so a network without traffic still states a positive value.
    double longest_freeflow_ = 1;
    std::size_t major_profile_bytes_ = 0;
};

} // namespace

// Throws std::invalid_argument for an unknown form or an attribute with the wrong number of
// values, and std::length_error for a network too large for the format.
Index_files encode_index(const Layout& layout, const Index_options& options) {
    return Index_encoder(layout, options).encode();
}

} // namespace Sample_data::Network
