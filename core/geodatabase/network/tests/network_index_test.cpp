/*
 * Tests the reading of index files at two levels. The first tests feed hand-made bytes to the
 * codecs, the varint reader, the chain decoder and the schema reader; the later ones write the
 * files of a small town, then cut, alter or remove them before or after opening. Failures are
 * compared by exception code through failure_of. When the damage is done matters: an open network
 * may be reused, and an index that already exists may go on reading what it has.
 */
#include "core/geodatabase/network/network_index.h"
#include "core/geodatabase/network/tests/small_network.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index {
namespace {

using testing::ElementsAre;

// The code of the exception that the function throws, or 0.
int failure_of(const std::function<void()>& function) {
    // An exception of another type is not caught here, so it fails the test instead of passing for
    // a code.
    try {
        function();
    } catch (const Common::Exception& error) {
        return error.code();
    }
    return 0;
}

// Lays out the columns and reads one record through them. The codecs are asked directly, without
// the is_constant test that get_weight_value makes first.
std::vector<double> read_record(const std::vector<Byte_list>& columns, const Byte_list& record) {
    std::vector<Weight_def> definitions;
    for (const Byte_list& column : columns)
        definitions.emplace_back().decode(column.view());
    std::vector<Weight_codec> codecs;
    // The layout must account for the whole record, byte for byte; otherwise the values below
    // would come from the wrong places.
    EXPECT_EQ(Weight_codec::populate_weight_codecs(definitions, codecs), std::ssize(record.text));
    std::vector<double> values;
    for (const Weight_codec& codec : codecs)
        values.push_back(codec.get_nonconstant_weight_value(record.view().data()));
    return values;
}

// The value at index i is 1000 + i, so a result shows which index was read.
Byte_list distinct_integers(int count) {
    Byte_list column = Byte_list().bytes({0x0A}).ints({count});
    for (int i = 0; i < count; ++i)
        column.ints({1000 + i});
    return column;
}

TEST(Network_index, ColumnsLieInTheOrderOfTheirKinds) {
    const Byte_list bit = Byte_list().bytes({0x41});
    const Byte_list linear = Byte_list().bytes({0x1C}).ints({2}).add({10.0, 20.0});
    const Byte_list logarithmic = Byte_list().bytes({0x14}).ints({2}).add({0.0, 100.0});
    // The columns are passed in a different order from their bytes here, so reading them in schema
    // order would fail. The first two bytes form 0x0FFD: its low three bits, 1, 0, 1, match the
    // three `bit` columns, and the next nine give 511, which the column of 512 values turns into
    // 1000 + 511 = 1511. With 513 values the column holds the integer itself, -7.
    const Byte_list record = Byte_list()
                                 .bytes({0xFD, 0x0F, 200})
                                 .ints({-7})
                                 .add({1.5f})
                                 .add({2.25})
                                 .bytes({0x00, 0x88, 0xFF, 0xFF});
    EXPECT_THAT(read_record({linear, logarithmic, Byte_list().bytes({0x04}).ints({0}),
                             Byte_list().bytes({0x03}).ints({0}), distinct_integers(513),
                             Byte_list().bytes({0x02}).ints({2, 0, 255}), distinct_integers(512),
                             bit, Byte_list().bytes({0x61}), bit, bit},
                            record),
                ElementsAre(19.9999237060546875, 0.75, 2.25, 1.5, -7, 200, 1511, 1, 1, 0, 1));
    // 0xFFFE is the last code that gives a magnitude; 0xFFFF reads as -1 instead of the next step
    // up.
    EXPECT_EQ(decode_logarithmic(0xFFFE, -8), 127.96875);
    EXPECT_EQ(decode_logarithmic(0xFFFF, -8), -1);
    // Three values have the indexes 0 to 2, so index 3 is refused.
    EXPECT_EQ(failure_of([] { read_record({distinct_integers(3)}, Byte_list().bytes({3})); }),
              3068);
}

TEST(Network_index, Varints) {
    // The values lie on both sides of the changes in length: 0xBF 0xFF is 0x3F << 8 | 0xFF =
    // 16383, the last in two bytes, and 0xC0 0x40 0x00 is 16384. The final 0xC0 announces two more
    // bytes that are not there.
    const Byte_list bytes = Byte_list().bytes(
        {0x7F, 0x80, 0x80, 0xBF, 0xFF, 0xC0, 0x40, 0x00, 0xE0, 0x20, 0x00, 0x01, 0xC0});
    Record_reader reader(bytes.view(), "");
    for (const int expected : {127, 128, 16383, 16384, 2097153})
        EXPECT_EQ(reader.read_varint(), expected);
    EXPECT_EQ(failure_of([&] { reader.read_varint(); }), 3068);
}

// Collects the elements in decoder order: the pieces along the line first, then the hyperedges.
std::vector<Edge_info> read_chain(const Byte_list& record) {
    Edge_chain_decoder decoder;
    decoder.decode(record.view());
    std::vector<Edge_info> edges;
    for (const auto& element : decoder.get_elements())
        edges.push_back(decoder.get_info(element));
    return edges;
}

TEST(Network_index, EdgeChains) {
    const auto chain = [](std::initializer_list<std::uint8_t> bytes) {
        return Byte_list().ints({42}).bytes(bytes);
    };
    // Ids and junctions are stored as distances from the largest in their list: 2, 1, 12 gives 12
    // - 2 = 10, 12 - 1 = 11 and 12, and 4, 9, 2 gives 5, 9 and 7. Only the inner position 0.25 is
    // stored; the ends 0 and 1 are implied. Edge 12 spans both pieces.
    EXPECT_THAT(read_chain(chain({0xB9, 2, 1, 12, 4, 9, 2}).add({0.25f})),
                ElementsAre(Edge_info{10, 5, 9, 0, 0.25}, Edge_info{11, 9, 7, 0.25, 1},
                            Edge_info{12, 5, 7, 0, 1}));
    // The middle piece is a gap. It has junctions and positions but no id in the list, so two ids
    // serve three pieces.
    EXPECT_THAT(read_chain(chain({0x4C, 0x02, 1, 8, 3, 2, 1, 4}).add({0.25f, 0.5f})),
                ElementsAre(Edge_info{7, 1, 2, 0, 0.25}, Edge_info{-1, 2, 3, 0.25, 0.5},
                            Edge_info{8, 3, 4, 0.5, 1}));

    // Two hyperedges, and one over both.
    const auto nested = read_chain(
        chain({0x99, 0x39, 3, 6, 5, 4, 3, 2, 1, 7, 4, 3, 2, 1, 5}).add({0.25f, 0.5f, 0.75f}));
    // The first four elements are the pieces, which the earlier cases already cover.
    EXPECT_THAT(std::vector(nested.begin() + 4, nested.end()),
                ElementsAre(Edge_info{5, 1, 3, 0, 0.5}, Edge_info{6, 3, 5, 0.5, 1},
                            Edge_info{7, 1, 5, 0, 1}));

    // One closes before it opens, and one lacks its position.
    EXPECT_EQ(failure_of([&] { read_chain(chain({0xB6, 2, 1, 12, 4, 9, 2}).add({0.25f})); }), 19);
    // The decoder reaches the end of the record where the float should be, so this is the code of
    // a short record.
    EXPECT_EQ(failure_of([&] { read_chain(chain({0xB9, 2, 1, 12, 4, 9, 2})); }), 3068);
}

// Of 300 KB, each within the next: to match them would take minutes.
TEST(Network_index, AChainHasNoThousandsOfHyperedgesWithinEachOther) {
    constexpr std::size_t depth = 50'000;
    Byte_list chain = Byte_list().ints({42});
    // Each byte holds four marks, so depth / 4 bytes open or close all 50,000.
    chain.text += std::string(depth / 4, 0x55) + std::string(depth / 4, '\xAA'); // opening, closing
    chain.text += std::string(depth / 4, 0);
    chain.bytes({0x03, 0xC1, 0x86, 0x9F}); // 100,000 pieces
    // An id for each of the 50,000 hyperedges and 100,000 pieces, then 100,001 junctions, one more
    // than there are pieces.
    chain.text += std::string(depth * 3 + depth * 2 + 1, 1);
    chain.text += std::string((depth * 2 - 1) * sizeof(float), 0);
    // The lists have their full length, so the code is 19 and not the 3068 of a record that ends
    // early.
    EXPECT_EQ(failure_of([&] { read_chain(chain); }), 19);
}

TEST(Network_index, OldSchemasHaveTheirSectionsInAnotherOrder) {
    Byte_list file = Byte_list()
                         .ints({0, 5, 9, 0, 3, 0, 0, 0, 0, 0, 0, /* sources */ 2, 1, 99, 1, 19, -1})
                         .add({0.0});
    // After the count, 15, come the sizes in the old order.
    file.ints({15, 1, 16, 24, 32, 40, 48, 56, 64, 72, 80, 88, 96, 104, 112, 120});
    std::istringstream stream(file.text);
    const Schema schema = Schema::read(stream);
    // Fifteen stored sizes become sixteen sections: the 56 is split into 8 and 48, and the size 1
    // comes out as 8. The 88 and 96 move ahead of 64, 72 and 80.
    EXPECT_THAT(schema.section_sizes,
                ElementsAre(8, 16, 24, 32, 40, 48, 8, 48, 88, 96, 64, 72, 80, 104, 112, 120));
    // The first source takes up the handles to 99, so 105 is object 105 - 100 = 5 of the second,
    // and object 100 of the first has no handle.
    EXPECT_EQ(schema.sources.get_object(Element_type::edge, 105), (Source_oid{1, 5}));
    EXPECT_EQ(schema.sources.get_handle(Element_type::edge, {0, 100}), -1);

    const auto read = [](const std::string& text) {
        std::istringstream input(text);
        return failure_of([&] { Schema::read(input); });
    };
    EXPECT_EQ(read(file.text.substr(0, file.text.size() - 1)), 3069);
    file.text[0] = 1;
    EXPECT_EQ(read(file.text), 3073);
}

TEST(Network_index, MappedOrNotItReadsTheSame) {
    const Small_network town;
    Schema schema;
    File_sections mapped;
    Network_index::open(town.get_index_file(""), schema, mapped);
    File_sections partly;
    // This needs the section sizes that the call to open has just read into the schema. Both sets
    // of sections then serve the same schema.
    partly.open(town.get_index_file(""), schema.section_sizes, {10, 10, 10, 10});
    for (const File_sections* sections : {&mapped, &partly}) {
        const Network_index index(schema, *sections);
        using Adjacency = Network_index::Fast_adjacency;
        // Copies the span, whose contents the next query replaces.
        const auto list = [](auto span) { return std::vector(span.begin(), span.end()); };
        // The search came by edge 1, yet that edge is listed, against its direction, because the
        // default policy allows turning back at an intersection. Turn 1 leads from edge 1 into
        // edge 3.
        EXPECT_THAT(list(index.query_adjacencies(2, {1, true}, {1, true}, true, 9)),
                    ElementsAre(Adjacency{1, 1, -1, -1, false, false},
                                Adjacency{2, 3, -1, -1, true, false},
                                Adjacency{3, 4, 1, -1, true, false}));
        // Without `forward` the junction is the other end that edge 3 comes from, and `along` is
        // still its direction of travel, from 2 to 4.
        EXPECT_THAT(list(index.query_adjacencies(4, {4, true}, {5, false}, false, 9)),
                    ElementsAre(Adjacency{3, 2, 2, -1, true, false}));
        EXPECT_EQ(index.get_weight_value(Element_type::edge, 5, 3), 3);
        EXPECT_EQ(index.get_historical_profile({5, true}, 3).free_flow_seconds, 120);
        EXPECT_EQ(index.get_edge_infos_for_source_oid({0, 1}, true).size(), 3u);
        EXPECT_EQ(index.get_source_oid(Element_type::edge, 4), (Source_oid{0, 3}));
        EXPECT_THAT(index.get_eids_for_turn_source_oid({2, 2}), ElementsAre(2));
    }
}

TEST(Network_index, ShortAndMissingFilesAreReported) {
    const Small_network town;
    std::filesystem::resize_file(town.get_index_file("_weight_values"), 86);
    const auto network = town.open();
    const Network_index index(network->get_schema(), network->get_file_sections());
    // The record of edge 1 lies within the 86 bytes that are left, while that of edge 2 runs past
    // them. A short file is thus reported by the read that needs the lost part, not by opening.
    EXPECT_EQ(index.get_weight_value(Element_type::edge, 1, 0), 100);
    EXPECT_EQ(failure_of([&] { index.get_weight_value(Element_type::edge, 2, 0); }), 3069);

    std::filesystem::remove(town.get_index_file("_source_data"));
    // While the network is open, opening it again returns the same object and does not miss the
    // file. Only after close are the files looked for.
    EXPECT_EQ(town.open(), network);
    Details::Transportation_network_schema::close(network);
    EXPECT_EQ(failure_of([&] { town.open(); }), 3072);
}

// A route would go along another line than the one that was searched.
TEST(Network_index, ALineAndItsEdgesMustNameEachOther) {
    enum Damage { chain_names_another_line, lookup_names_another_line };
    for (const Damage damage : {chain_names_another_line, lookup_names_another_line}) {
        const Small_network town;
        const bool in_chain = damage == chain_names_another_line;
        // Opening for reading too keeps the contents; output alone would empty the file.
        std::fstream file(town.get_index_file(in_chain ? "_edge_chains" : "_source_data"),
                          std::ios::in | std::ios::out | std::ios::binary);
        // The handle of the line of e3, and the edge that is listed for it.
        file.seekp(in_chain ? 15 : 4 * (5 + 5 + 5));
        file.put(in_chain ? 2 : 4);
        // Closing flushes the changed byte, which must be in the file before the network opens it.
        file.close();
        const auto network = town.open();
        const Network_index index(network->get_schema(), network->get_file_sections());
        // One query goes from edge to line and the other from line to edge, and each checks the
        // way back, so either damage stops both. Edge 6 belongs to another line and shows that the
        // rest still reads.
        EXPECT_EQ(failure_of([&] { index.get_line_of_edge(3); }), 3068);
        EXPECT_EQ(failure_of([&] { index.get_edge_infos_for_source_oid({0, 2}, true); }), 3068);
        EXPECT_EQ(index.get_line_of_edge(6), (Source_oid{0, 1}));
    }
}

TEST(Network_index, FilesThatAreCutWhileOpenAreReported) {
    for (const char* suffix : {"_adjacencies", "_source_data"}) {
        const Small_network town;
        const auto network = town.open();
        const std::string file = town.get_index_file(suffix);
        std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1);
        // Constructing an index is enough to notice the change; no query is made.
        EXPECT_EQ(failure_of([&] {
                      const Network_index index(network->get_schema(),
                                                network->get_file_sections());
                  }),
                  3069);
        // The changed files are opened afresh instead of reusing the open network. As `network`
        // still holds the old object, the new one cannot have the same address.
        EXPECT_NE(town.open(), network);
    }
}

TEST(Network_index, ASearchGoesOnWhenItsFilesAreEmptied) {
    const Small_network town;
    const auto network = town.open();
    // The index must exist before the files are emptied, since constructing it afterwards would
    // throw, as in the test above.
    const Network_index index(network->get_schema(), network->get_file_sections());
    for (const char* suffix : {"_adjacencies", "_weight_values", "_edge_chains", "_source_data"})
        std::filesystem::resize_file(town.get_index_file(suffix), 0);
    EXPECT_EQ(index.query_adjacencies(2, {1, true}, {1, true}, true, 9).size(), 3u);
    EXPECT_EQ(index.get_weight_value(Element_type::edge, 5, 3), 3);
    EXPECT_EQ(index.get_source_oid(Element_type::edge, 4), (Source_oid{0, 3}));
}

// A large one is mapped, so the search finds zeros in what is gone.
TEST(Network_index, ASearchInALargeNetworkWhoseFilesChangeIsReported) {
    for (const bool is_cut : {true, false}) {
        const Small_network town;
        const std::string file = town.get_index_file("_adjacencies");
        // Growing the file to 20 MiB adds zeros after the records, so queries still find them at
        // their old places. It has to happen before opening, which is when the file gets mapped.
        std::filesystem::resize_file(file, 20 << 20);
        const auto network = town.open();
        const File_sections& sections = network->get_file_sections();
        const Network_index index(network->get_schema(), sections);
        const auto exits = [&] {
            return index.query_adjacencies(2, {1, true}, {1, true}, true, 9).size();
        };
        EXPECT_EQ(exits(), 3u);
        // Nothing has changed yet, so this must not throw.
        sections.check_after_reading();
        if (is_cut) {
            std::filesystem::resize_file(file, 0);
            // The query does not fail but gives an empty list, which looks like a junction without
            // exits. Whoever uses such results has to call check_after_reading before relying on
            // them.
            EXPECT_EQ(exits(), 0u);
        } else {
            // The contents stay the same here, so a new modification time alone is enough for the
            // check to report a change.
            std::filesystem::last_write_time(file, std::filesystem::file_time_type());
        }
        EXPECT_EQ(failure_of([&] { sections.check_after_reading(); }), 3069);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase::Memory_mapped_network_index
