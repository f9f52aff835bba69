/*
 * Opens the files of a network index and answers queries from them. Network_index::open reads the
 * schema first, because the sizes of the sections come from it, and then maps as much of them as
 * it can. A query typically takes an id, which counts from 1, finds an offset in one section and
 * decodes the record at that offset in another. The const queries share buffers and decoders
 * inside the object, so threads need an object each, and a returned span or reference holds only
 * until the same query runs again.
 */
#include "core/geodatabase/network/network_index.h"

#include "core/geodatabase/base/exceptions.h"

#include <filesystem>
#include <fstream>
#include <limits>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

constexpr const char* adjacency_operation = "Network_index::decode_adjacencies";

// All that searches read, without the source data.
Section_sizes plan_search_mapping(const Schema& schema) {
    Section_sizes mapped = schema.section_sizes;
    // Relies on the sections of source data being the last in the enumeration. They get no mapping
    // but can still be read on demand.
    std::fill(mapped.begin() + int(Section::junction_source_indexes), mapped.end(), 0);
    return mapped;
}

// What belongs to all but the last range of the hierarchy.
Section_sizes plan_partial_mapping(const Schema& schema) {
    const Schema::Elements& junctions = schema.of(Element_type::junction);
    const Schema::Elements& edges = schema.of(Element_type::edge);
    // Needs at least two ranges for junctions and for edges, which open checks before it asks for
    // this plan.
    const std::int64_t junction_count = junctions.hierarchy_ranges.end()[-2].last_id;
    const std::int64_t edge_count = edges.hierarchy_ranges.end()[-2].last_id;
    const auto or_all = [](std::int64_t bytes) { return bytes < 0 ? INT64_MAX : bytes; };
    // The values stand in the order of the section numbers, and the sections after the tenth get
    // 0. The offsets take one number more than there are junctions, because a query also reads
    // where the next junction starts: 100 junctions need 404 bytes. INT64_MAX asks for the whole
    // section, as no more is mapped than the file holds.
    return {or_all(schema.partial_adjacency_bytes),
            4 * (junction_count + 1),
            junction_count * junctions.record_size,
            edge_count * edges.record_size,
            0,
            or_all(schema.partial_profile_bytes),
            INT64_MAX,
            schema.section_sizes[int(Section::profile_data)] > 0 ? 2 * edge_count : INT64_MAX,
            or_all(schema.partial_edge_chain_bytes),
            4 * edge_count};
}

// The position of the edge end by which a search comes to the junction, or -1.
int find_arrival(std::span<const Jtopo_read_rec> records, Network_index::Directed_edge edge,
                 bool forward) {
    // A forward search that follows an edge along its direction arrives at the edge's far end, so
    // the record wanted is not the one at its start; searching backward turns this round. An edge
    // that begins and ends at the same junction has two records there, and this tells them apart.
    const bool from_end = edge.along != forward;
    int found = -1;
    for (int i = 0; i < std::ssize(records); ++i) {
        if (records[i].edge != edge.edge || records[i].from_end != from_end)
            continue;
        if (found >= 0)
            throw_corrupt_index(adjacency_operation);
        found = i;
    }
    return found;
}

// One group of records is a dead end, two are a place where the way merely goes on, and three or
// more are an intersection. With two groups, all four policies listed here forbid turning back.
bool forbids_turning_back(Network_index::Backtrack_policy policy, int group_count) {
    switch (policy) {
        using enum Network_index::Backtrack_policy;
    case nowhere:
        return true;
    case at_dead_ends:
        return group_count >= 2;
    case at_intersections:
        return group_count <= 2;
    case at_dead_ends_and_intersections:
        return group_count == 2;
    }
    return false;
}

} // namespace

void Network_index::open(const std::string& base_path, Schema& schema, File_sections& sections) {
    const std::string path = base_path + "_schema";
    std::error_code error; // opening a named pipe would wait for its writer
    std::ifstream file;
    if (std::filesystem::is_regular_file(path, error))
        file.open(path, std::ios::binary);
    if (!file.is_open())
        throw Transportation_network_file_open_exception("Network_index::open", this_library);
    schema = Schema::read(file);
    File_sections::check_files(base_path);

    // Ordered from the most mapping to the least; the first plan that succeeds is kept.
    std::vector<Section_sizes> plans{schema.section_sizes, plan_search_mapping(schema)};
    if (schema.of(Element_type::junction).hierarchy_ranges.size() >= 2 &&
        schema.of(Element_type::edge).hierarchy_ranges.size() >= 2)
        plans.push_back(plan_partial_mapping(schema));
    for (const Section_sizes& mapped_sizes : plans) {
        try {
            return sections.open(base_path, schema.section_sizes, mapped_sizes);
        } catch (const Common::Exception&) {
            // Less may still be mapped. Any other trouble shows again in the last attempt.
        }
    }
    // With nothing mapped, every read goes to the file. This attempt stands outside the try block,
    // so its exception reaches the caller.
    sections.open(base_path, schema.section_sizes, {});
}

Network_index::Network_index(const Schema& schema, const File_sections& sections)
    : schema_(schema), sections_(sections), turn_decoder_(schema), adjacency_decoder_(schema) {
    // Refuses to start on files that were changed after they were opened, since the schema in
    // memory may no longer describe them.
    if (sections.have_changed()) {
        throw Transportation_network_file_io_exception("Network_index::Network_index",
                                                       this_library);
    }
}

bool Network_index::is_constant_false_weight_value(Element_type type, std::int32_t column) const {
    const Weight_codec& codec = get_codec_(schema_.of(type), column);
    return codec.is_constant() && codec.get_constant() == 0;
}

Network_index::Historical_profile Network_index::get_historical_profile(Directed_edge edge,
                                                                        int day) const {
    const File_section& slots = sections_[Section::profile_slots];
    const std::int64_t index = edge.edge - 1;
    // There is one byte for each direction of each edge: edge 20 has bytes 38 and 39. A slot of 0,
    // or a section without bytes, means that the edge has no profile.
    const int slot =
        slots.get_size() > 0 ? slots.get_value<std::uint8_t>(2 * index + !edge.along) : 0;
    if (slot == 0)
        return {std::numeric_limits<double>::lowest(), -1};

    // Eight edges share a base offset, and the slot is the distance from it in bytes. Edge 20 has
    // index 19 and so belongs to block 2.
    const std::int64_t base =
        sections_[Section::profile_block_offsets].get_value<std::int32_t>(index / 8);
    // Sixteen bytes hold the seconds and seven profiles of two bytes each, enough for the days 0
    // to 6.
    Record_reader reader(
        sections_[Section::profile_data].get_little_endian_data(base + slot, 16, scratch_),
        "Network_index::get_historical_profile");
    const auto read = [&] { return load_unaligned<std::uint16_t>(reader.take(2)); };
    const double seconds = decode_logarithmic(read(), schema_.profile_codec.exponent);
    std::uint16_t profile = read();
    // The top bit marks a single profile that serves all days, so 0x8005 means profile 5 whatever
    // the day.
    if (constexpr int for_all_days = 0x8000; profile & for_all_days)
        return {seconds, profile - for_all_days};
    // The profile of day 0 has been read already; day 2 takes two more reads.
    for (; day > 0; --day)
        profile = read();
    return {seconds, profile};
}

std::int32_t Network_index::get_edge_hierarchy_value(std::int32_t edge) const {
    // The first range that reaches the edge decides. With ranges ending at 100 and 500, edge 100
    // is in the first, 101 in the second, and 501 gets -1.
    for (const auto& [last_id, value] : schema_.of(Element_type::edge).hierarchy_ranges) {
        if (edge <= last_id)
            return value;
    }
    return -1;
}

std::int32_t Network_index::get_max_edge_hierarchy_value() const {
    const auto& ranges = schema_.of(Element_type::edge).hierarchy_ranges;
    // Takes the last range for the highest, which holds as long as the values rise with the ids.
    return ranges.empty() ? -1 : ranges.back().value;
}

void Network_index::set_in_use_restrictions(std::vector<std::int32_t>& of_junctions,
                                            std::vector<std::int32_t>& of_edges,
                                            std::vector<std::int32_t>& of_turns) {
    adjacency_decoder_.set_read_context(of_junctions, of_edges);
    turn_decoder_.set_read_context(of_turns);
}

// Decodes the records of the junction, marks those that the backtrack policy or a turn excludes,
// and copies the others out. An edge id of 0 or less skips the step it belongs to. The limit is
// inclusive, and an edge outside all ranges has level -1, so it passes any limit from -1 up.
std::span<const Network_index::Fast_adjacency>
Network_index::query_adjacencies(std::int32_t junction, Directed_edge backtrack_edge,
                                 Directed_edge turn_edge, bool forward,
                                 std::int32_t hierarchy_limit) const {
    const File_section& offsets = sections_[Section::adjacency_offsets];
    // A junction's stretch ends where the next one's starts, so an empty stretch means that it has
    // no exits.
    const std::int64_t start = offsets.get_value<std::int32_t>(junction - 1);
    const std::int64_t end = offsets.get_value<std::int32_t>(junction);
    if (end <= start)
        return {};
    Record_reader reader(
        sections_[Section::adjacency_data].get_little_endian_data(start, end - start, scratch_),
        adjacency_operation);
    const std::span<Jtopo_read_rec> records = adjacency_decoder_.decode(reader, forward);
    if (backtrack_edge.edge > 0)
        apply_backtrack_policy_(records, find_arrival(records, backtrack_edge, forward));
    // The turns follow the records in the same stretch, and decoding has left the reader at the
    // first of them.
    if (turn_edge.edge > 0)
        apply_turns_(reader, records, turn_edge, forward);

    adjacencies_.clear();
    // Excluded records are dropped only now, because the arrival and the turns refer to records by
    // position, and removing one earlier would shift the others.
    for (const Jtopo_read_rec& record : records) {
        const std::int32_t level = get_edge_hierarchy_value(record.edge);
        if (!record.excluded && level <= hierarchy_limit) {
            // The flag tells how the edge is travelled and not how the search runs: a backward
            // search that stands at the far end of an edge also gets it as along.
            adjacencies_.push_back({record.edge, record.junction, record.turn, level,
                                    record.from_end == forward, record.junction_restricted});
        }
    }
    return adjacencies_;
}

void Network_index::apply_backtrack_policy_(std::span<Jtopo_read_rec> records, int arrival) const {
    // The edge given as the way here does not end at this junction, which is the caller's mistake
    // and not damage to the file.
    if (arrival < 0)
        throw Common::Invalid_argument_exception(adjacency_operation, this_library);
    const int group_count = int(std::ranges::count_if(records, &Jtopo_read_rec::ends_group));
    if (!forbids_turning_back(backtrack_policy_, group_count))
        return;
    // Goes back to the first record of the arrival's group and then excludes the group to its end.
    // If records 1 and 4 end groups and the arrival is 3, records 2, 3 and 4 are excluded. The
    // second loop relies on the last record ending a group.
    int member = arrival;
    while (member > 0 && !records[member - 1].ends_group)
        --member;
    do
        records[member].excluded = true;
    while (!records[member++].ends_group);
}

void Network_index::apply_turns_(Record_reader& reader, std::span<Jtopo_read_rec> records,
                                 Directed_edge turn_edge, bool forward) const {
    const int arrival = find_arrival(records, turn_edge, forward);
    while (!reader.at_end()) {
        const Jturn_read_rec turn = turn_decoder_.decode(reader);
        // A local turn names both of its edges by their positions among the records, so one entry
        // serves both directions, with a and b changing places. Any other turn names the edge of
        // arrival by id and direction, is meant for one direction of search, and has only its
        // target as a position.
        const bool matches = turn.local ? (forward ? turn.a : turn.b) == arrival
                                        : turn.backward != forward && turn.a == turn_edge.edge &&
                                              turn.along == turn_edge.along;
        if (!matches)
            continue;
        const std::int32_t target = turn.local && !forward ? turn.a : turn.b;
        // Checked before use, as the target indexes the records and the turn goes out to the
        // caller as an id from 1 to the count.
        if (target >= std::ssize(records) || turn.turn < 1 ||
            turn.turn > schema_.of(Element_type::turn).count)
            throw_corrupt_index(adjacency_operation);
        // Nothing here lifts an exclusion, so a restricted turn closes the exit whatever other
        // turns name it. Among unrestricted turns to the same exit, the last one read stays.
        if (turn.restricted)
            records[target].excluded = true;
        else
            records[target].turn = turn.turn;
    }
}

Source_oid Network_index::get_source_oid(Element_type type, std::int32_t eid) const {
    std::int32_t handle = -1;
    if (type == Element_type::edge) {
        // An edge has no handle section of its own: the handle of its line is the first four bytes
        // of its chain record.
        const auto start = sections_[Section::edge_chain_offsets].get_value<std::int32_t>(eid - 1);
        Record_reader reader(
            sections_[Section::edge_chain_data].get_little_endian_data(start, 4, scratch_),
            "Network_index::get_edge_source_oid");
        handle = load_unaligned<std::int32_t>(reader.take(4));
    } else {
        const Section handles = type == Element_type::junction ? Section::junction_source_indexes
                                                               : Section::turn_source_indexes;
        handle = sections_[handles].get_value<std::int32_t>(eid - 1);
    }
    return schema_.sources.get_object(type, handle);
}

// The position of an object's value in a look-up section, or -1 when it has none.
std::int64_t Network_index::find_lookup_entry_(Element_type type, Section lookup, Source_oid object,
                                               const char* operation) const {
    const std::int32_t handle = schema_.sources.get_handle(type, object);
    if (handle < 0)
        throw Common::Invalid_argument_exception(operation, this_library);
    const Schema::Elements& elements = schema_.of(type);
    // A full look-up has a value for each handle, so the handle is the position.
    if (!elements.lookup_sparse)
        return handle;
    // Searches the ascending handles in the first half; the values follow in the same order. With
    // the handles 4, 9 and 20, handle 9 is found at 1 and its value is at 3 + 1 = 4. A count of 0
    // or less finds nothing.
    for (std::int64_t low = 0, high = elements.sparse_count - std::int64_t(1); low <= high;) {
        const std::int64_t middle = low + (high - low) / 2;
        const auto key = sections_[lookup].get_value<std::int32_t>(middle);
        if (key == handle)
            return elements.sparse_count + middle;
        if (key < handle)
            low = middle + 1;
        else
            high = middle - 1;
    }
    return -1;
}

std::int32_t Network_index::get_eid_for_junction_source_oid(Source_oid object) const {
    constexpr Section lookup = Section::junction_source_lookup;
    const std::int64_t entry = find_lookup_entry_(Element_type::junction, lookup, object,
                                                  "Network_index::get_eid_for_junction_source_oid");
    const std::int32_t junction = entry < 0 ? -1 : sections_[lookup].get_value<std::int32_t>(entry);
    // A value below 1 is no id, so an object listed without a junction gives the same answer as
    // one that is not listed.
    return junction < 1 ? -1 : junction;
}

std::vector<std::int32_t> Network_index::get_eids_for_turn_source_oid(Source_oid object) const {
    constexpr Section lookup = Section::turn_source_lookup;
    const std::int64_t entry = find_lookup_entry_(Element_type::turn, lookup, object,
                                                  "Network_index::get_eids_for_turn_source_oid");
    std::vector<std::int32_t> turns;
    if (entry < 0)
        return turns;
    // The object's turns end where those of the next entry start, so a value must follow the last
    // entry too. Values of 0, 2 and 2 give the first object the list places 0 and 1, and the
    // second object none.
    const auto end = sections_[lookup].get_value<std::int32_t>(entry + 1);
    for (auto i = sections_[lookup].get_value<std::int32_t>(entry); i < end; ++i)
        turns.push_back(sections_[Section::turn_element_lists].get_value<std::int32_t>(i));
    return turns;
}

void Network_index::decode_edge_chain_(std::int32_t edge) const {
    // Old schemas don't tell the longest record, so a mapped one may be as long as it likes.
    const File_section& chains = sections_[Section::edge_chain_data];
    // Data in the mapping is handed out in place, so a generous limit costs nothing there;
    // otherwise the limit bounds what is read into the scratch buffer.
    const std::int64_t limit =
        chains.is_wholly_mapped() ? chains.get_size() : schema_.max_edge_chain_bytes;
    const auto start = sections_[Section::edge_chain_offsets].get_value<std::int32_t>(edge - 1);
    chain_decoder_.decode(chains.get_little_endian_data(start, limit, scratch_));
}

// An edge of the line, or -1 when it has none.
std::int32_t Network_index::find_edge_of_line_(Source_oid line, const char* operation) const {
    // The look-up names just one edge of a line; its other edges are found through the chain
    // record that they share.
    constexpr Section lookup = Section::edge_source_lookup;
    const std::int64_t entry = find_lookup_entry_(Element_type::edge, lookup, line, operation);
    const std::int32_t edge = entry < 0 ? -1 : sections_[lookup].get_value<std::int32_t>(entry);
    return edge < 1 ? -1 : edge;
}

Source_oid Network_index::get_line_of_edge(std::int32_t edge) const {
    constexpr const char* operation = "Network_index::get_line_of_edge";
    const Source_oid line = get_source_oid(Element_type::edge, edge);
    const std::int32_t listed = find_edge_of_line_(line, operation);
    const File_section& chains = sections_[Section::edge_chain_offsets];
    // Edges of one line share a chain record, so the listed edge and this one must have the same
    // offset. Comparing the offsets proves that both belong together without decoding the chain.
    if (listed < 0 || chains.get_value<std::int32_t>(listed - std::int64_t(1)) !=
                          chains.get_value<std::int32_t>(edge - std::int64_t(1)))
        throw_corrupt_index(operation);
    return line;
}

const std::vector<Edge_info>&
Network_index::get_edge_infos_for_source_oid(Source_oid object, bool include_hyperedges) const {
    constexpr const char* operation = "Network_index::get_edge_infos_for_source_oid";
    edge_infos_.clear();
    const std::int32_t edge = find_edge_of_line_(object, operation);
    if (edge < 0)
        return edge_infos_;
    // The edge must name the line in return, or the look-up and the chain contradict each other.
    if (get_source_oid(Element_type::edge, edge) != object)
        throw_corrupt_index(operation);
    decode_edge_chain_(edge);
    for (const Edge_chain_decoder::Element& element :
         include_hyperedges ? chain_decoder_.get_elements() : chain_decoder_.get_pieces()) {
        // An element with -1 has no edge and is left out of the result.
        if (element.edge != -1)
            edge_infos_.push_back(chain_decoder_.get_info(element));
    }
    return edge_infos_;
}

std::optional<Edge_info> Network_index::find_edge_info(std::int32_t edge) const {
    decode_edge_chain_(edge);
    const auto elements = chain_decoder_.get_elements();
    const auto own = std::ranges::find(elements, edge, &Edge_chain_decoder::Element::edge);
    // The chain may lack the edge, which is reported as an empty result here, while
    // get_hyperedge_children throws.
    return own == elements.end() ? std::nullopt : std::optional(chain_decoder_.get_info(*own));
}

void Network_index::get_hyperedge_children(std::int32_t edge, std::vector<std::int32_t>& children,
                                           std::vector<double>& positions) const {
    children.clear();
    positions.clear();
    decode_edge_chain_(edge);
    const auto elements = chain_decoder_.get_elements();
    const auto own = std::ranges::find(elements, edge, &Edge_chain_decoder::Element::edge);
    if (own == elements.end()) {
        throw Common::Invalid_argument_exception("Network_index::get_hyperedge_children",
                                                 this_library);
    }
    // There is one position more than there are children, as positions bound them on both sides.
    // From 2 to 5, the children are elements 2, 3 and 4, and the positions are those numbered 2 to
    // 5.
    for (std::int32_t i = own->from; i <= own->to; ++i) {
        if (i < own->to)
            children.push_back(elements[i].edge);
        positions.push_back(chain_decoder_.get_position(i));
    }
}

} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
