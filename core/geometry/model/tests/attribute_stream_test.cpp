/*
 * Checks attribute streams by editing a short run of integers and comparing the whole contents,
 * then covers refusals, equality with hashing, and point insertion. A last test checks the array
 * type with inline room on its own.
 */
#include "core/geometry/model/attribute_stream.h"
#include "core/geometry/model/point.h"

#include <gtest/gtest.h>

#include <functional>
#include <numeric>

namespace Vorl_runtimecore::Geometry {
namespace {

using Int_stream = Attribute_stream_of_int32;

Int_stream zero_to_five() {
    Int_stream stream(6);
    std::iota(stream.data(), stream.data() + 6, 0);
    return stream;
}

TEST(Attribute_stream, edits_ranges_even_within_itself) {
    struct Case {
        std::function<void(Int_stream&)> edit;
        std::vector<int> expected;
    };
    // Stride 2 moves pairs whole: reading 0 to 5 backward gives 4 5, 2 3, 0 1. Too large a count
    // is cut for an inserted or reversed range, so 99 from position 3 gives three values. The last
    // argument of insert_range is the number of values in use: with 3, only 1 and 2 shift and the
    // 5 stays, while with 5 the old 5 is overwritten. Doubles are truncated, so -3.9 becomes -3,
    // and 1e300 is held at the largest integer.
    const Case cases[] = {
        {[](auto& s) { s.write_range(2, 4, s, 0, true, 1); }, {0, 1, 0, 1, 2, 3}},
        {[](auto& s) { s.write_range(4, 6, s, 0, false, 2); }, {0, 1, 2, 3, 4, 5, 2, 3, 0, 1}},
        {[](auto& s) { s.insert_range(1, s, 3, 99, true, 1, -1); }, {0, 3, 4, 5, 1, 2, 3, 4, 5}},
        {[](auto& s) { s.insert_range(4, s, 0, 4, false, 2, -1); }, {0, 1, 2, 3, 2, 3, 0, 1, 4, 5}},
        {[](auto& s) { s.insert_range(1, -3.9, 2, 3); }, {0, -3, -3, 1, 2, 5}},
        {[](auto& s) { s.insert_range(5, 7.0, 2, 5); }, {0, 1, 2, 3, 4, 7, 7}},
        {[](auto& s) { s.erase_range(1, 2, -1); }, {0, 3, 4, 5}},
        {[](auto& s) { s.reverse_range(0, 12, 3); }, {3, 4, 5, 0, 1, 2}},
        {[](auto& s) { s.add(s.data() + 1, 5); }, {0, 1, 2, 3, 4, 5, 1, 2, 3, 4, 5}},
        {[](auto& s) { s.resize(7, 1e300); }, {0, 1, 2, 3, 4, 5, INT32_MAX}},
    };
    for (const Case& c : cases) {
        Int_stream stream = zero_to_five();
        c.edit(stream);
        EXPECT_EQ(std::vector(stream.values().begin(), stream.values().end()), c.expected);
    }
}

TEST(Attribute_stream, refuses_bad_ranges_before_changing) {
    Int_stream s = zero_to_five();
    EXPECT_THROW(s.insert_range(7, 1.0, 1, -1), Common::Out_of_range_exception);
    // Position 2 lies inside the source range 1 to 3, unlike the insertions above, which lie at
    // its edge or outside.
    EXPECT_THROW(s.insert_range(2, s, 1, 3, true, 1, -1), Common::Not_implemented_exception);
    // Three values are no whole number of pairs.
    EXPECT_THROW(s.insert_range(0, s, 1, 3, false, 2, -1), Common::Invalid_argument_exception);
    EXPECT_THROW(s.insert_attributes(0, Point(), Semantics::ID, -1), Empty_geometry_exception);
    EXPECT_THROW(s.write_range(0, 2, Attribute_stream_of_float(2, 0), 0, true, 1),
                 Common::Invalid_argument_exception);
    // Reading four values from position 3 would need seven; write_range refuses where insert_range
    // cuts the count.
    EXPECT_THROW(s.write_range(0, 4, s, 3, true, 1), Common::Invalid_argument_exception);
    EXPECT_THROW(s.erase_range(4, 3, -1), Common::Out_of_range_exception);
    EXPECT_THROW(s.resize(-1), Common::Invalid_argument_exception);
    EXPECT_EQ(s.size(), 6);
    EXPECT_TRUE(s.equals(zero_to_five(), 0, 6));
}

TEST(Attribute_stream, equal_streams_hash_equally) {
    const auto a = Attribute_stream_base::create_attribute_stream(Semantics::M, 3);
    a->write_as_dbl(0, 0.0);
    const auto b = a->clone();
    b->write_as_dbl(0, -0.0);
    // The unwritten entry in the other stream is NaN too, so equality and hash must ignore the
    // sign of both zero and NaN.
    b->write_as_dbl(1, -quiet_nan);
    EXPECT_TRUE(a->equals(*b, 0, 3));
    EXPECT_FALSE(a->equals(*b->restricted_clone(2), 0, 3));
    EXPECT_EQ(a->calculate_hash_impl(1, 0, 9), b->calculate_hash_impl(1, 0, 9));
    EXPECT_NE(dynamic_cast<Attribute_stream_of_dbl*>(b.get()), nullptr);

    EXPECT_TRUE(Int_stream(1, -1).equals(Int_stream(1, 0), 0, 1, 1.9));
    EXPECT_FALSE(Int_stream(1, -1).equals(Int_stream(1, 1), 0, 1, 1.9));
    // In 32 bits this difference would wrap to a magnitude of 1 and pass the tolerance of 1.9.
    EXPECT_FALSE(Int_stream(1, INT32_MIN).equals(Int_stream(1, INT32_MAX), 0, 1, 1.9));
}

TEST(Attribute_stream, inserts_points) {
    Attribute_stream_of_dbl stream;
    const Point_2D points[] = {{1, 2}, {3, 4}, {5, 6}};
    stream.insert(0, {9, 9}, -1);
    // Takes the points at 1 and 2 backward, giving (5, 6), (3, 4), (9, 9); the next insertion goes
    // between the first two.
    stream.insert_range(0, points, 1, 2, false, -1);
    stream.insert_attributes(2, Point(7, 8), Semantics::POSITION, -1);
    EXPECT_TRUE(
        std::ranges::equal(stream.points(), std::vector<Point_2D>{{5, 6}, {7, 8}, {3, 4}, {9, 9}}));
}

TEST(Dynamic_array, copies_and_moves_inline_and_heap_contents) {
    // Counts 3 and 4 fit the inline room, 5 is the first that does not.
    for (const int count : {3, 4, 5, 100}) {
        Dynamic_array<int, 4> array;
        for (int i = 0; i < count; ++i)
            array.add(i);
        const Dynamic_array<int, 4> copy = array;
        Dynamic_array<int, 4> moved = std::move(array);
        // The source must be usable after the move, and filling it must not reach the moved
        // contents.
        array.resize(count, -1);
        EXPECT_TRUE(std::ranges::equal(moved, copy));
        EXPECT_EQ(moved.back(), count - 1);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
