/*
 * Checks the readers of the geocoding storage format, and the manager that shares memory among
 * their caches, against data laid out by hand. A reader test builds a Bits, hands its stream to a
 * decoder or to a storage's `initialize`, and compares the result with values that follow from the
 * numbers laid. Damaged data has to end in an exception, not in wrong values. The memory tests
 * pair a real manager with simple consumers, or a real storage with a simple manager, to watch how
 * limits and caches react.
 */
#include "core/geocoding/storage/geometry_storage.h"
#include "core/geocoding/storage/relationship.h"
#include "core/geocoding/storage/sparse_array.h"
#include "core/geocoding/storage/tests/hand_laid.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/references/spatial_reference.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

using Numbers = std::vector<std::uint32_t>;
using Damage = Unsupported_file_format_exception;
// Stored data names a field by its position in this list, so position 1 gives 31 and position 2
// gives 32.
const Numbers three_field_ids{30, 31, 32};

Numbers array_in(const Bits& bits) {
    Numbers values;
    deserialize_array(*bits.stream(), values);
    return values;
}

// Ten values in blocks of four.
Bits three_blocks() {
    Bits bits;
    // The array gives the position at which each block starts. Value 9 is in block 9 / 4 = 2, at
    // 150, where it has the place 9 % 4 = 1.
    bits.words({12, 10, 4}).array({50, 100, 150});
    return bits.at(50).array({0, 1, 2, 3}).at(100).array({4, 5, 6, 7}).at(150).array({8, 9});
}

// One block with z, on a grid of a thousandth around (179, 60): a point, a null shape, and a line
// of two parts that starts at the point.
Bits three_shapes(const std::string& reference, std::uint32_t max_points = 4) {
    Bits bits;
    bits.words({1000});
    // The same block goes to both positions. Coordinates are grid steps: the point's x is 179 +
    // (100 + 890) / 1000 = 179.99, and from there the line moves by (-90, 10), (-100, 0) and (0,
    // 20), to (179.9, 60.01), (179.8, 60.01) and (179.8, 60.03). The unsigned -90u wraps to 2^32 -
    // 90 and is read back as a negative step.
    for (const std::size_t position : {4, 200}) {
        bits.at(position).flags("10100").words({100, 0}).group(0).group(0).group(0).group(0);
        bits.raw_sequence(false).raw_sequence(false).raw_sequence(false);
        bits.flags("0").words({1, 1}).flags("0").words({890, 0});
        bits.flags("1");
        bits.flags("0").words({2, 2, 2}).flags("1").words({-90u, 10, -100u, 0, 0, 20});
    }
    bits.at(400).words({3, 4, 200}).words({1800, 1991, 500, 531});
    bits.at(500).storage({2, 1, 1000, 1000, 0, 7, 8, 0, 1, 0});
    bits.at(1000).words({0x10000, 2, 0, 0, 400, 412, 500, 1, std::uint32_t(reference.size())});
    bits.text(reference, 16).reals({0, 0, 0, 0, 0}).words({0, 3, 200, 3, 2, max_points});
    // The envelope is in grid steps as well: 1000 and 500 steps back from (179, 60) lies its
    // corner (178, 59.5), and 2000 by 1000 steps further the other one, (180, 60.5).
    return bits.reals({0.001, 179, 60, 2, 5, 1, 0}).words({1000, 500, 2000, 1000, 1});
}

// A cache reduced to its numbers. It takes whatever limit it is given, without holding it to
// `maximum`, and reports as used whichever is less, the limit or `needed`. With the default of
// UINT64_MAX it therefore looks full at every limit.
struct Fixed_consumer : Memory_consumer {
    explicit Fixed_consumer(std::uint64_t bytes) : maximum(bytes) {}
    std::uint64_t mc_get_unajustable_mem() const override { return 0; }
    std::uint64_t mc_get_adjustable_mem_max() const override { return maximum; }
    std::uint64_t mc_get_adjustable_mem_used() const override { return std::min(limit, needed); }
    std::uint64_t mc_get_adjustable_mem_limit() const override { return limit; }
    std::uint64_t mc_set_adjustable_mem_limit(std::uint64_t bytes) override {
        return limit = bytes;
    }
    void mc_set_memory_manager(std::uint32_t, Memory_manager* to) override { manager = to; }

    std::uint64_t maximum;
    std::uint64_t limit = 0;
    std::uint64_t needed = UINT64_MAX;
    Memory_manager* manager = nullptr;
};

} // namespace

TEST(Memory_manager, divides_the_budget_and_feeds_who_misses) {
    constexpr std::uint64_t mib = 1 << 20;
    const auto small = std::make_shared<Fixed_consumer>(100 * mib);
    const auto large = std::make_shared<Fixed_consumer>(300 * mib);
    {
        // The manager dies before the consumers do, so that the check after this scope sees its
        // destructor withdraw the pointer it gave them. A cache that kept it would call a manager
        // that is gone.
        Memory_manager_impl manager;
        manager.add_memory_consumer("small", small);
        manager.add_memory_consumer("large", large);
        // Consumer 0 is `small`, the first that was added. These 10,000 misses are enough for one
        // change of the limits.
        const auto miss_for_a_period = [&] {
            for (int i = 0; i < 10000; ++i)
                manager.cache_hit(0, false);
        };
        // The maxima are 1 to 3, and so are the limits, 20 and 60 MiB, which leave 20 of the 100
        // free.
        manager.set_memory_size(100 * mib);
        EXPECT_EQ(small->limit, 20 * mib);
        EXPECT_EQ(large->limit, 60 * mib);

        miss_for_a_period();
        EXPECT_EQ(small->limit, 25 * mib);

        large->limit = 75 * mib; // nothing is free now
        // With 25 + 75 MiB the budget is used up, so the next MiB for `small` has to come from
        // `large`.
        miss_for_a_period();
        EXPECT_EQ(small->limit, 26 * mib);
        EXPECT_EQ(large->limit, 74 * mib);
    }
    EXPECT_EQ(small->manager, nullptr);
}

// As in a composite of many members, which are asked one after the other.
TEST(Memory_manager, gives_the_memory_of_many_small_idle_caches_to_the_one_in_use) {
    // An even share would be 100 MiB / 400 = 262,144 bytes, far less than the 900,000 that a cache
    // needs. The budget holds 900,000 only 116 times, so the later caches depend on memory that is
    // taken back from earlier ones.
    constexpr std::uint64_t mib = 1 << 20, needed = 900'000;
    std::vector<std::shared_ptr<Fixed_consumer>> caches;
    Memory_manager_impl manager;
    for (int i = 0; i < 400; ++i) {
        caches.push_back(std::make_shared<Fixed_consumer>(5 * mib));
        caches.back()->needed = 0; // until it is asked
        manager.add_memory_consumer("", caches.back());
    }
    manager.set_memory_size(100 * mib);
    for (std::uint32_t asked = 0; asked < caches.size(); ++asked) {
        caches[asked]->needed = needed;
        for (int i = 0; i < 30000; ++i)
            manager.cache_hit(asked, false);
        ASSERT_GE(caches[asked]->limit, needed) << asked;
    }
}

// The five bits in front put every 64-bit number across nine bytes. The products wrap modulo 2^64,
// in the same way when written and when read.
TEST(Bit_stream, reads_unaligned_numbers_up_to_the_last_bit) {
    Bits bits;
    bits.put(21, 5);
    for (std::uint64_t i = 0; i < 200; ++i)
        bits.put(i * 0x9E3779B97F4A7C15, 64);
    bits.put(3, 5).flags("1").group(2);

    const auto stream = bits.stream();
    EXPECT_EQ(stream->read_number(5), 21u);
    for (std::uint64_t i = 0; i < 200; ++i)
        ASSERT_EQ(stream->read_uint64(), i * 0x9E3779B97F4A7C15);
    // The lowest five bits come first, and the set flag announces more: 3 + 2 * 32 = 67.
    EXPECT_EQ(stream->read_group_number(5), 67u);
    EXPECT_EQ(stream->get_position(), 1603);
    // Less than a byte is left, and a read past the end must throw instead of filling up with
    // zeros.
    EXPECT_THROW(stream->read_number(8), Damage);
    stream->set_position(0);
    // The low bits are the 21, and the three above them belong to the first product, which is 0.
    EXPECT_EQ(stream->read_number(8), 21u);
}

TEST(Number_codec, decodes_symbols_through_long_codes) {
    // In this tree, the symbol s has the code of s ones and a zero.
    Bits bits;
    bits.group(9, 7).flags("001").group(0).flags("01").words({11, 4});
    // Children below 10 are nodes, and from 10 on they are leaves, so that 10 + s is the leaf of
    // symbol s. The code 1110 goes through the nodes 0, 1, 2 and 3 and then to child 13, symbol 3.
    // The last node has two leaves, 19 and 20.
    for (unsigned node = 0; node < 10; ++node)
        bits.put(10 + node, 5).put(node < 9 ? node + 1 : 20, 5);
    for (unsigned leaf = 0; leaf < 11; ++leaf)
        bits.put(leaf, 4);
    for (const unsigned symbol : {0, 1, 2, 3, 4, 5, 6, 7, 9})
        bits.flags(std::string(symbol, '1') + "0");
    // Symbols 0 to 7 are complete values, in the order 0, 1, -2, -1, 2, 3, -4, -3. Symbol 9 also
    // takes the bit after its code, here 1, and becomes 7.
    EXPECT_EQ(array_in(bits.flags("1")), (Numbers{0, 1, -2u, -1u, 2, 3, -4u, -3u, 7}));
}

TEST(Number_codec, repeats_scales_and_looks_symbols_up) {
    Bits bits; // the one leaf names the second bit string, 5, which is a difference of 3
    bits.group(3, 7).flags("1001").group(10).flags("0").words({1, 1}).flags("1");
    bits.group(2).flags("0").group(2).flags("0").group(4).put(0, 4).flags("1").group(1).put(5, 3);
    // A tree of one leaf needs no code bits, so these are the repeat flags of the three values.
    // The sums of the differences are 3, 3 again for the set flag, and 6, each times the scale of
    // 10.
    EXPECT_EQ(array_in(bits.flags("010")), (Numbers{30, 30, 60}));

    Bits wide; // the one leaf names the integer 3, which is a difference of -1
    wide.group(2, 15).flags("00000").group(1).group(0).group(1).group(3);
    std::vector<std::uint64_t> values;
    deserialize_array(*wide.stream(), values);
    // The sum goes down from 0 by 1 each time and wraps at 64 bits, not at 32.
    EXPECT_EQ(values, (std::vector{~std::uint64_t{0}, ~std::uint64_t{1}}));
}

TEST(Number_codec, refuses_damage) {
    // Two leaves need one inner node, so the children can be 0, 1 or 2, and neither 0, the root
    // itself, nor 3 will do. In the fourth case four groups of seven set bits give a count of 2^28
    // - 1, and as the leaf takes no bits, the end of the data would not stop the decoder.
    const Bits damaged[] = {
        Bits().group(1, 7).flags("00001").words({2, 1}).put(0, 4).at(100), // the root is its child
        Bits().group(1, 7).flags("00001").words({2, 1}).put(3, 4).at(100), // no such node
        Bits().group(1, 7).flags("00001").words({1 << 30, 1}).at(100),
        Bits().put(0xFFFFFF, 24).group(127, 7).flags("00001").words({1, 0}), // 2^28 free values
        Bits().array({1, 2, 3}).at(20)};
    for (const Bits& bits : damaged)
        EXPECT_THROW(array_in(bits), Damage) << &bits - damaged;
}

TEST(String_array, expands_references_and_joins_surrogates) {
    const auto strings_with = [](std::uint32_t distance, std::uint32_t length) {
        Bits bits;
        bits.group(3, 7).flags("1").group(16).raw_sequence(true).raw_sequence(true);
        // A flag of 0 precedes a literal byte, and a flag of 1 a reference back. Distance 2 and
        // length 4 repeat the two bytes of the 'a' twice, which gives "aaa". The source overlaps
        // the copy, so bytes have to be copied in order.
        bits.flags("0").put('a', 8).flags("0").put(0, 8).flags("1").words({distance, length});
        for (const unsigned byte : {10, 0, 0, 0, 0x42, 0xD8, 0xB7, 0xDF, 0, 0})
            bits.flags("0").put(byte, 8);
        return deserialize_string_array(*bits.flags("1").words({0}).stream());
    };
    const String_array strings = strings_with(2, 4);
    EXPECT_EQ(strings[0], L"aaa");
    // A line feed ended the first string and a zero ends this one, with nothing between them.
    EXPECT_EQ(strings[1], L"");
    // The units 0xD842 and 0xDFB7 give 0x10000 + (0x42 << 10) + 0x3B7 = 0x20BB7.
    EXPECT_EQ(strings[2], L"\U00020BB7");
    // Only two bytes precede the reference, so 3 reaches back before the start. A length of 15
    // after those two makes 17 bytes, one more than the 16 announced.
    EXPECT_THROW(strings_with(3, 4), std::invalid_argument);
    EXPECT_THROW(strings_with(2, 15), std::invalid_argument);
}

TEST(Compressed_storage, keeps_its_cache_within_the_limit) {
    const Bits bits = three_blocks();
    Compressed_storage_uint32 storage;
    storage.initialize(bits.stream(), 0, 1);
    // Values 3 and 4 lie in different blocks, so this one read loads two.
    EXPECT_EQ(storage.read(3, 2), (Numbers{3, 4}));
    EXPECT_EQ(storage.mc_get_adjustable_mem_used(), 188u + 72 + 72);
    EXPECT_EQ(storage.at(9), 9u);
    // The third block has pushed out one of the others. It holds two values instead of four and so
    // takes 8 bytes less.
    EXPECT_EQ(storage.mc_get_adjustable_mem_used(), 188u + 72 + 64);
    storage.mc_set_adjustable_mem_limit(188 + 64);
    EXPECT_EQ(storage.mc_get_adjustable_mem_used(), 188u + 64);
    EXPECT_THROW(storage.at(10), Damage);
    // A block size of zero has to be refused here, before a lookup could divide by it.
    EXPECT_THROW(storage.initialize(Bits().words({12, 1, 0}).array({0}).stream(), 0, 1), Damage);
}

TEST(Compressed_storage, survives_an_eviction_by_the_lookup_itself) {
    struct Evictor : Memory_manager {
        // Called in the middle of a lookup, this lowers the limit to a few bytes, so the storage
        // must keep hold of the block it is reading even if its cache drops it.
        void cache_hit(std::uint32_t, bool) override {
            storage.mc_set_adjustable_mem_limit(++calls);
        }
        void add_memory_consumer(std::string, std::shared_ptr<Memory_consumer>) override {}
        void set_memory_size(std::uint64_t) override {}
        void get_memory_info(std::uint64_t&, std::uint64_t&, std::uint64_t&,
                             std::uint64_t&) const override {}
        Compressed_storage_uint32 storage;
        int calls = 0;
    } manager;
    const Bits bits = three_blocks();
    manager.storage.initialize(bits.stream(), 0, 1);
    manager.storage.mc_set_memory_manager(0, &manager);
    // Values 2 to 8 touch all three blocks, which makes one call for each.
    EXPECT_EQ(manager.storage.read(2, 7), (Numbers{2, 3, 4, 5, 6, 7, 8}));
    EXPECT_EQ(manager.calls, 3);
}

TEST(Sparse_array, finds_tuples_with_and_without_wildcards) {
    // The array holds (0, 5, 7), (0, 5, 9), (0, 5, 12), (0, 6, 9) and (1, 6, 9).
    const Bits bits = Bits().storage(
        {3, 2, 4, 9, 2, 5, 6, 12, 17, 1, 6, 20, 40, 3, 7, 9, 12, 43, 1, 9, 44, 1, 9});
    constexpr auto any = Sparse_array::wildcard;
    // Values count up from 40 in the order of the tuples: (0, 5, 9) is the second and has 41, (1,
    // 6, 9) the fifth and has 44. (1, 5, 9) is asked before and after (0, 5, 9), since a hit must
    // not change the answer for its neighbour.
    const std::pair<Numbers, Numbers> cases[] = {{{0, 5, any}, {40, 41, 42}},
                                                 {{any, any, 9}, {41, 43, 44}},
                                                 {{1, 5, 9}, {}},
                                                 {{0, 5, 9}, {41}},
                                                 {{1, 5, 9}, {}},
                                                 {{2, 6, 9}, {}}};
    Sparse_array array;
    array.initialize(bits.stream(), true);
    for (const auto& [keys, expected] : cases) {
        Numbers values;
        EXPECT_EQ(array.at(keys, values), !expected.empty());
        EXPECT_EQ(values, expected);
    }
    std::uint32_t value = 0;
    EXPECT_FALSE(array.at(Numbers{0, 5, 8}, value));
    EXPECT_TRUE(array.at(Numbers{0, 5, 12}, value));
    EXPECT_EQ(value, 42u);
    EXPECT_THROW(array.at(Numbers{0, 5}, value), Damage);
}

TEST(Relationship, enumerates_ids_runs_and_pairs) {
    // A plain number is one id, ~0u is followed by the first id and the length of a run, and a set
    // top bit means the id and the next. So 5, then ~0u, 10, 3, then 0x80000014 give 5, then 10 to
    // 12, then 20 and 21.
    const Bits bits =
        Bits().words({0, 1, 2}).storage({3, 4, 10, 11, 5, 5, ~0u, 10, 3, 0x80000014, 0, 2, ~0u, 1});
    Relationship_impl relationship;
    relationship.initialize(bits.stream(), three_field_ids);
    EXPECT_EQ(relationship.get_field(0), 32u);

    const auto links = relationship.get_links(0);
    Numbers ids;
    Search_result_item item;
    while (links->next(&item))
        ids.push_back(item.id);
    EXPECT_EQ(ids, (Numbers{5, 10, 11, 12, 20, 21}));
    // The original is exhausted by now, yet its clone starts from the beginning.
    EXPECT_TRUE(links->clone()->next(&item) && item.id == 5);
    EXPECT_FALSE(relationship.get_links(1)->has_results());
    // This list breaks off inside a run, after its first id.
    EXPECT_THROW(relationship.get_links(2), Damage);
    EXPECT_THROW(relationship.initialize(bits.stream(), Numbers{30}), Damage);
}

TEST(Relationship_reverse, reads_fields_of_each_kind) {
    Bits bits;
    bits.words({0, 3, 2, 1, 0, 1, 3, 0, 1, 2, 100, 200, 300}).at(100).storage({7});
    bits.at(200).words({~0u, 24, 0, 1, 1, 4}); // the wide header, whose index is the base 31 + 1
    bits.group(1, 15).flags("001").group(31).flags("01").group(1).group(1).put(1, 1);
    // The index counts from the start of its storage: 200 + 32 = 232.
    bits.at(232).group(1, 15).flags("00001").group(1).group(2).put(3, 2);
    bits.at(300).storage_head(1).group(1, 7).flags("0").group(8, 7).text("Elm\n", 16);

    Relationship_reverse_impl table;
    table.initialize(bits.stream(), three_field_ids);
    const std::wstring expected[] = {L"7", L"18446744073709551615", L"Elm"};
    std::wstring text;
    for (std::size_t field = 0; field < 3; ++field) {
        EXPECT_TRUE(table.get_value(0, field, text));
        EXPECT_EQ(text, expected[field]);
    }
    std::uint32_t number = 0;
    // 2^64 - 1 does not fit 32 bits, and -1 becomes the largest size_t, which is no field. Both
    // give false, not an exception.
    EXPECT_FALSE(table.get_value(0, 1, number));
    EXPECT_FALSE(table.get_value(0, -1, number));
    // A third of 1000 is 333 whole bytes, and three fields take 999.
    EXPECT_EQ(table.mc_set_adjustable_mem_limit(1000), 999u);
}

TEST(Geometry_storage, decodes_points_and_lines) {
    const Bits bits = three_shapes("");
    Geometry_storage_impl storage;
    storage.initialize(bits.stream(), three_field_ids);
    EXPECT_EQ(storage.get_field(), 31u);
    EXPECT_TRUE(storage.get_envelope()->equals(Geometry::Envelope(178, 59.5, 180, 60.5), 1e-9));

    Geometry::Polyline line;
    line.start_path(Geometry::Point(179.99, 60, 1985));
    line.line_to(Geometry::Point(179.9, 60.01, 1805));
    line.start_path(Geometry::Point(179.8, 60.01, 1605));
    line.line_to(Geometry::Point(179.8, 60.03, 1605));
    EXPECT_TRUE(storage.get_geometry(0)->equals(Geometry::Point(179.99, 60, 1985), 1e-9));
    EXPECT_TRUE(storage.get_geometry(2)->equals(line, 1e-9));
    EXPECT_TRUE(storage.get_geometry(1)->is_empty());
    EXPECT_THROW(storage.get_geometry(3), std::out_of_range);

    const Bits overlong = three_shapes("no system", 3);
    Geometry_storage_impl damaged;
    damaged.initialize(overlong.stream(), three_field_ids);
    // A text that names no known system gives null and leaves the storage usable.
    EXPECT_EQ(damaged.get_spatial_reference(), nullptr);
    // The line has four points, one more than the three allowed here. The second call must refuse
    // as well, whatever the first has left behind.
    EXPECT_THROW(damaged.get_geometry(2), Damage);
    EXPECT_THROW(damaged.get_geometry(2), Damage);
}

TEST(Geometry_storage, searches_by_true_distance_and_across_the_date_line) {
    const Bits bits = three_shapes(Geometry::Spatial_reference::create(4326)->get_text());
    Geometry_storage_impl storage;
    storage.initialize(bits.stream(), three_field_ids);
    // At latitude 60 a degree of longitude is half as long, so 0.01 reaches about 0.02 degrees
    // east: 179.805 passes the line at 179.8, while 179.795 in the next check falls short.
    EXPECT_EQ(storage.get_geometries_indexes({179.785, 60}, 0.01), Numbers{2});
    EXPECT_EQ(storage.get_geometries_indexes({179.775, 60}, 0.01), Numbers{});
    // -179.995 is 180.005 on the other side of the date line, 0.015 from the point at 179.99. The
    // null shape, 1, is in none of these results, not even for the huge distance below.
    EXPECT_EQ(storage.get_geometries_indexes({-179.995, 60}, 0.01), (Numbers{0, 2}));
    EXPECT_EQ(storage.get_geometries_indexes({0, 0}, 1e300), (Numbers{0, 2}));
    // 179.99 - 360 = -180.01 lies within -190 to -170.
    EXPECT_TRUE(storage.is_geometry_intersects(0, Geometry::Envelope(-190, 59, -170, 61)));
    EXPECT_FALSE(storage.is_geometry_intersects(0, Geometry::Envelope(170, 59, 179, 61)));
}

} // namespace Vorl_runtimecore::Geocoding
