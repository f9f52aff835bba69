/*
 * Compares a sort and three spatial indexes with plain scans over the same random data, and checks
 * call order, limits and concurrent first queries. The scan tests fill an index from generated
 * boxes, collect the expected indices with a simple loop, and then require the index to give
 * exactly those. Box coordinates are small integers, so touching borders and whole-number
 * tolerances compare exactly in doubles. Generators have fixed seeds and are consumed in sequence,
 * so an extra draw in a test changes all the data after it.
 */
#include "core/geometry/indexes/bucket_sort.h"
#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/indexes/interval_tree.h"
#include "core/geometry/indexes/quad_tree.h"

#include <gtest/gtest.h>

#include <random>
#include <thread>

namespace Vorl_runtimecore::Geometry {
namespace {

using Ids = std::vector<std::int64_t>;

// On a grid of 256 by 256, so that boxes often just touch each other and the borders of quads.
std::vector<Envelope_2D> grid_boxes(std::mt19937& random, int count, unsigned max_width,
                                    unsigned max_height) {
    // The lower corner leaves room for the largest size: with a maximum width of 6, x is at most
    // 250 and the right edge at most 256. Trees with an extent of 256 therefore accept all of
    // these boxes.
    std::vector<Envelope_2D> boxes;
    for (int i = 0; i < count; ++i) {
        const double x = random() % (257 - max_width), y = random() % (257 - max_height);
        const double width = random() % (max_width + 1), height = random() % (max_height + 1);
        boxes.push_back({x, y, x + width, y + height});
    }
    return boxes;
}

TEST(Bucket_sort, sorts_any_keys) {
    std::mt19937 random(1);
    // The scales cover equal keys (zero), subnormal keys, ordinary keys, and keys whose spread can
    // reach 3.4e308, which overflows a double when the smallest is subtracted from the largest.
    for (const double scale : {0.0, 1e-320, 1.0, 1.7e308}) {
        for (const int count : {31, 32, 1000, 70000}) {
            std::vector<double> values(count);
            for (double& value : values)
                value = std::uniform_real_distribution(-1.0, 1.0)(random) * scale;
            // Sorted output alone would also pass if values had been overwritten by copies of
            // others, so the number of positive ones must survive as well.
            const auto positive_count =
                std::ranges::count_if(values, [](double v) { return v > 0; });
            Bucket_sort::sort_by(std::span(values), std::identity(), std::less());
            EXPECT_TRUE(std::ranges::is_sorted(values)) << scale << ' ' << count;
            EXPECT_EQ(std::ranges::count_if(values, [](double v) { return v > 0; }),
                      positive_count);
        }
    }
}

TEST(Bucket_sort, keeps_to_its_range_and_survives_nan_keys) {
    struct Helper {
        double get_value(std::int64_t element) const { return element == 98 ? quiet_nan : element; }
        void user_sort(std::int64_t begin, std::int64_t end, Ids& array) const {
            std::sort(array.begin() + begin, array.begin() + end);
        }
    };
    Ids array(100);
    // The array runs from 99 down to 0, so element 98, whose key is NaN, sits at index 1, the
    // first position of the sorted range.
    std::iota(array.rbegin(), array.rend(), 0);
    Ids expected = array;
    // The end is exclusive: 100 - 5 is index 95, matching the call below. Positions 0 and 95 to 99
    // must keep 99 and 4 to 0, while 98 is expected last within the range, by its number.
    std::sort(expected.begin() + 1, expected.end() - 5);
    Bucket_sort::sort(array, 1, 95, Helper());
    EXPECT_EQ(array, expected);
}

TEST(Interval_tree, finds_what_a_scan_finds_as_intervals_come_and_go) {
    std::mt19937 random(2);
    for (const bool dynamic : {false, true}) {
        Interval_tree_impl tree(dynamic);
        // One tree serves all the counts, so each construction must also replace the intervals
        // left from the previous round.
        for (const int count : {1, 8, 9, 64, 700}) {
            const auto boxes = grid_boxes(random, count, 30, 0);
            tree.start_construction();
            for (const Envelope_2D& box : boxes)
                tree.add_interval(box.xmax, box.xmin);
            tree.end_construction();
            // A static tree holds every interval once constructed; a dynamic one starts out empty
            // and holds only what `insert` has brought in.
            std::vector<bool> present(count, !dynamic);
            for (const Envelope_2D& query : grid_boxes(random, 500, 10, 0)) {
                // Up to three random intervals are toggled before each query, with `present` kept
                // in step, so an interval is never inserted twice or removed while absent.
                for (int change = 0; dynamic && change < 3; ++change) {
                    const int i = random() % count;
                    present[i] ? tree.remove(i) : tree.insert(i);
                    present[i].flip();
                }
                Ids expected, found;
                for (int i = 0; i < count; ++i) {
                    // The tolerance of 1 widens the query at both ends and touching counts: a
                    // query from 10 to 12 finds an interval that ends at 9 or starts at 13.
                    if (present[i] && boxes[i].xmin <= query.xmax + 1 &&
                        boxes[i].xmax >= query.xmin - 1)
                        expected.push_back(i);
                }
                auto hits = tree.get_iterator({query.xmin, query.xmax}, 1);
                for (std::int64_t hit; (hit = hits.next()) != -1;)
                    found.push_back(hit);
                // The order of hits doesn't matter here, but repeats are kept, so an interval
                // reported twice fails the comparison.
                std::ranges::sort(found);
                ASSERT_EQ(found, expected);
            }
            EXPECT_EQ(tree.size(), std::count(present.begin(), present.end(), true));
        }
    }
}

TEST(Interval_tree, refuses_calls_out_of_order) {
    Interval_tree_impl tree(true);
    EXPECT_THROW(tree.add_interval(0, 1), Common::Invalid_call_exception);
    tree.start_construction();
    tree.add_interval(0, 1);
    EXPECT_THROW(tree.insert(0), Common::Invalid_call_exception);
    EXPECT_THROW(tree.get_iterator().next(), Common::Invalid_call_exception);
    tree.end_construction();
    tree.insert(0);
    tree.reset();
    // The interval from 0 to 1 inserted above would contain 0.5, so -1 shows that the reset
    // dropped it.
    EXPECT_EQ(tree.get_iterator(0.5, 0).next(), -1);
    EXPECT_THROW(tree.remove(0), Common::Invalid_argument_exception);
}

TEST(Envelope_intersector, reports_each_pair_once) {
    struct Case {
        int red_count, blue_count; // no blue boxes: one set
        unsigned width, height;    // tall boxes crowd the sweep line and bring in the tree
        double tolerance;
    };
    std::mt19937 random(3);
    Envelope_2D_intersector_impl intersector;
    for (const Case& c : {Case{9, 100, 60, 60, 0},
                          {9, 0, 150, 150, 1},
                          {10, 10, 90, 90, 0},
                          {400, 500, 9, 9, 2},
                          {900, 800, 3, 150, 0},
                          {3000, 0, 3, 120, 1},
                          {1500, 1500, 20, 200, 0},
                          {500, 0, 12, 0, 0}}) {
        const bool single = c.blue_count == 0;
        auto red = grid_boxes(random, c.red_count, c.width, c.height);
        // An empty box may not appear in any pair. Every case has at least nine red boxes, so
        // index 3 exists, and with a single set the copy below is empty there too.
        red[3].set_empty();
        const auto blue = single ? red : grid_boxes(random, c.blue_count, c.width, c.height);
        intersector.set_tolerance(c.tolerance);
        single ? intersector.start_construction() : intersector.start_red_construction();
        // Elements are the negated index, so that they differ from the handles and a mix-up of the
        // two shows.
        for (int i = 0; i < c.red_count; ++i)
            single ? intersector.add_envelope(-i, red[i])
                   : intersector.add_red_envelope(-i, red[i]);
        single ? intersector.end_construction() : intersector.end_red_construction();
        if (!single) {
            intersector.start_blue_construction();
            for (int i = 0; i < c.blue_count; ++i)
                intersector.add_blue_envelope(i, blue[i]);
            intersector.end_blue_construction();
        }

        std::vector<std::pair<std::int64_t, std::int64_t>> expected, found;
        for (int a = 0; a < c.red_count; ++a) {
            // Within one set, each pair is listed once with the larger index first and no box is
            // paired with itself.
            for (int b = 0; b < (single ? a : c.blue_count); ++b) {
                if (red[a].get_inflated(c.tolerance, c.tolerance).is_intersecting(blue[b]))
                    expected.emplace_back(a, b);
            }
        }
        while (intersector.next()) {
            // The first index is recovered from the element by negating it again; the second is
            // the handle itself, which relies on handles counting up from 0 in the order of
            // adding. A single set may report 2 and 7 either way round, and both become (7, 2).
            const auto a = -intersector.get_red_element(intersector.get_handle_a());
            const auto b = intersector.get_handle_b();
            found.emplace_back(single ? std::max(a, b) : a, single ? std::min(a, b) : b);
        }
        std::ranges::sort(found);
        // Guards against a case whose data has no pairs, where an intersector that finds nothing
        // would pass.
        EXPECT_FALSE(expected.empty());
        EXPECT_EQ(found, expected) << c.red_count << ' ' << c.blue_count;
    }
    intersector.start_red_construction();
    EXPECT_THROW(intersector.add_blue_envelope(0, {}), Common::Invalid_call_exception);
}

// Drains the iterator, translating handles to elements in the order of the hits and keeping
// repeats.
template <class Iterator>
Ids elements_of(const Quad_tree_impl& tree, Iterator hits) {
    Ids elements;
    for (std::int64_t handle; (handle = hits.next()) != -1;)
        elements.push_back(tree.get_element(handle));
    return elements;
}

// Exact on the grid.
bool segment_meets_box(Point_2D a, Point_2D b, const Envelope_2D& box) {
    // The sum reaches 4 or -4 only if all corners lie strictly on one side of the line.
    // Overlapping bounds alone aren't enough: the segment from (0, 0) to (4, 4) has bounds that
    // overlap the box from (3, 0) to (4, 1), but all its corners lie to the right, giving -4.
    int turns = 0;
    for (int corner = 0; corner < 4; ++corner)
        turns += Point_2D::orientation_robust(a, b, box.query_corner(corner));
    return Envelope_2D::from_corners(a, b).is_intersecting(box) && std::abs(turns) < 4;
}

TEST(Quad_tree, finds_what_a_scan_finds) {
    std::mt19937 random(4);
    enum Kind { filled_once, changing, with_duplicates };
    for (const Kind kind : {filled_once, changing, with_duplicates}) {
        const bool duplicates = kind == with_duplicates;
        Quad_tree_impl tree({0, 0, 256, 256}, 8, duplicates);
        auto boxes = grid_boxes(random, 3000, 6, 6);
        // The leading -1 is the "no hint" for the first insertion. It also shifts the list by one:
        // the handle of element `i` is `handles[i + 1]`.
        Ids handles{-1};
        for (int i = 0; i < std::ssize(boxes); ++i) {
            handles.push_back(tree.insert(i, boxes[i], handles.back()));
            if (kind == changing && i % 3 == 2) {
                // Because of that shift, this removes element `i - 1`, not the one just inserted,
                // so the hint for the next insertion is still a live handle. It happens at 2, 5,
                // ... 2999, a thousand times, which leaves 2000.
                tree.remove_element(handles[i]);
                boxes[i - 1].set_empty();
            }
        }
        // With duplicates the count is still 3000: an element stored in several quads counts once.
        EXPECT_EQ(tree.get_element_count(), kind == changing ? 2000 : 3000);
        int queries = 0;
        for (const Envelope_2D& query : grid_boxes(random, 150, 70, 70)) {
            // The first 99 queries run on packed boxes; the removal then forces the tree to make
            // quads, and the rest run on those.
            if (kind == filled_once && ++queries == 100) { // what was packed can still change
                tree.remove_element(handles[1]);
                boxes[0] = {128, 128, 130, 130};
                // A freed record is taken again by the next insertion, so the same handle comes
                // back and `handles` stays right.
                EXPECT_EQ(tree.insert(0, boxes[0]), handles[1]);
            }
            const int corner = random() % 4;
            // The two corners are opposite, so the segment is a diagonal of the query. The index
            // goes up to 5 and relies on `query_corner` wrapping round after 3.
            const Point_2D a = query.query_corner(corner), b = query.query_corner(corner + 2);
            Ids near_box, near_segment;
            for (int i = 0; i < std::ssize(boxes); ++i) {
                if (boxes[i].get_inflated(1, 1).is_intersecting(query))
                    near_box.push_back(i);
                if (segment_meets_box(a, b, boxes[i].get_inflated(1, 1)))
                    near_segment.push_back(i);
            }
            Ids by_box = elements_of(tree, tree.get_sorted_iterator(query, 1));
            Ids by_segment = elements_of(tree, tree.get_sorted_iterator(a, b, 1));
            if (duplicates) {
                // `std::unique` drops only adjacent repeats, which suffices because the sorted
                // iterator yields equal elements together.
                by_box.erase(std::unique(by_box.begin(), by_box.end()), by_box.end());
                by_segment.erase(std::unique(by_segment.begin(), by_segment.end()),
                                 by_segment.end());
            } else {
                // A `max_count` of 0 is no limit, whereas 5 caps the result.
                ASSERT_EQ(tree.get_intersection_count(query, 1, 0), std::ssize(near_box));
                ASSERT_EQ(tree.get_intersection_count(query, 1, 5),
                          std::min<std::int64_t>(near_box.size(), 5));
            }
            ASSERT_EQ(by_box, near_box);
            ASSERT_EQ(by_segment, near_segment);
            ASSERT_EQ(tree.has_data(query, 1), !near_box.empty());
        }
    }
}

TEST(Quad_tree, answers_several_threads_from_the_first_query_on) {
    std::mt19937 random(5);
    for (const int count : {0, 1, 8, 9, 64, 65, 5000}) {
        // A fresh tree for each count, since only the first query packs. The extent is infinite in
        // x, so its width and centre are not ordinary numbers.
        Quad_tree_impl tree({-positive_infinity, 0, positive_infinity, 256}, 16);
        for (const Envelope_2D& box : grid_boxes(random, count, 6, 6))
            tree.insert(0, box);
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i) {
            // Nothing has queried the tree yet, so the four threads compete to pack it, and each
            // must see the complete result.
            threads.emplace_back([&] {
                const Envelope_2D all{0, 0, 256, 256};
                EXPECT_EQ(std::ssize(elements_of(tree, tree.get_iterator(all, 0))), count);
                EXPECT_EQ(tree.get_intersection_count(all, 0, 0), count);
            });
        }
        // The threads refer to `tree` and `count`, so they must finish before the loop's next
        // round destroys these.
        for (std::thread& thread : threads)
            thread.join();
    }
}

TEST(Quad_tree, splits_at_the_eighth_element_and_keeps_to_its_limits) {
    Quad_tree_impl tree({0, 0, 8, 8}, 32);
    const std::int64_t straddling = tree.insert(0, {3, 3, 5, 5});
    const std::int64_t small = tree.insert(1, {8, 8, 8, 8});
    // The root holds `i` elements at each check, from 2 to 7, and is still whole; the last
    // insertion brings the eighth and splits it.
    for (int i = 2; i < 8; ++i) {
        EXPECT_EQ(tree.get_height(tree.get_quad(small)), 0);
        tree.insert(i, {8, 8, 8, 8});
    }
    EXPECT_EQ(tree.get_extent(tree.get_quad(small)), (Envelope_2D{4, 4, 8, 8}));
    // The north-east quad had seven elements, and this is its eighth. All eight are the same
    // point, so each split passes them together to the next north-east quad, down to the height
    // limit of 32. The box across the centre stays with the root.
    tree.insert(8, {8, 8, 8, 8});
    EXPECT_EQ(tree.get_height(tree.get_quad(small)), 32);
    EXPECT_EQ(tree.get_height(tree.get_quad(straddling)), 0);
    EXPECT_EQ(elements_of(tree, tree.get_iterator(Envelope_2D{0, 0, 9, 9}, 0)).size(), 9u);

    // A box that sticks out even slightly is refused rather than clipped, though touching the
    // border at 8 is allowed.
    EXPECT_EQ(tree.insert(9, {7, 7, 8.001, 8}), -1);
    EXPECT_EQ(tree.insert(9, {}), -1);
    EXPECT_EQ(tree.get_iterator().next(), -1);
    EXPECT_THROW(tree.reset({0, 0, 1, 1}, 33), Common::Invalid_argument_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
