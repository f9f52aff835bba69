/*
 * Exercises path geometries, point sets, segment iterators and tolerance helpers through their
 * public calls, and goes through get_impl_() where storage, remembered results or search trees
 * matter. Two small builders supply most shapes: one turns lists of points into paths, the other
 * makes a square whose closing side is an arc. Several tests read a measure, change the geometry
 * and read again, so a remembered length, area or box that outlives a change shows up. Vertex
 * numbers run on from one path to the next, and many expected indices rest on that.
 */
#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/transformation_3d.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <barrier>
#include <numbers>
#include <random>
#include <thread>

namespace Vorl_runtimecore::Geometry {
namespace {

using Places = std::vector<Point_2D>;

// Each inner list becomes one path, in the order given, so a list's position is its path index.
template <class Kind>
Kind with_paths(std::initializer_list<Places> paths) {
    Kind geometry;
    for (const Places& path : paths)
        geometry.add_path(path);
    return geometry;
}

// The square (0, 0) to (2, 2), clockwise, with a half circle below it as its closing segment.
Polygon square_with_half_circle() {
    Polygon polygon;
    polygon.add_envelope(Envelope_2D{0, 0, 2, 2}, false);
    // Segment 3 runs from the last vertex (2, 0) back to (0, 0). The arc keeps both ends and
    // passes through (1, -1), so no vertex moves.
    polygon.get_impl_()->replace_segment(3, Elliptic_arc({2, 0}, {0, 0}, {1, -1}));
    return polygon;
}

// Reads M for each vertex across path borders, giving one flat list to compare.
std::vector<double> measures_of(const Multi_vertex_geometry& geometry) {
    std::vector<double> values;
    for (std::int64_t i = 0; i < geometry.get_point_count(); ++i)
        values.push_back(geometry.get_attribute_as_dbl(Semantics::M, i, 0));
    return values;
}

// A start point stays pending until a segment follows. Here (1, 1) is replaced by (2, 2, 7) before
// any line is drawn and never becomes a vertex, while the trailing (9, 9, 8) is not counted yet. A
// line_to on an empty geometry starts at the origin.
TEST(Multi_path, StartsAPathWithItsFirstSegment) {
    Polyline line;
    line.line_to(5, 5);
    line.start_path(1, 1);
    line.start_path(Point_3D{2, 2, 7});
    line.line_to(3, 3);
    line.start_path(Point_3D{9, 9, 8});
    EXPECT_EQ(line.get_coordinates_3D(),
              (std::vector<Point_3D>{{0, 0, 0}, {5, 5, 0}, {2, 2, 7}, {3, 3, 0}}));

    // The pending start travels with the copy, Z included: line_to on the copy turns it into
    // vertex 4 of a third path, and the source keeps its two paths.
    Polyline copy = line;
    copy.line_to(10, 10);
    EXPECT_EQ(copy.get_path_count(), 3);
    EXPECT_EQ(copy.get_impl_()->get_xyz(4), (Point_3D{9, 9, 8}));
    EXPECT_EQ(line.get_path_count(), 2);
    EXPECT_EQ(line.get_segment_count(), 2);

    // set_empty also drops the pending start, as (9, 9) does not turn up below. The envelope
    // becomes a closed path even in a polyline, hence four segments for four vertices.
    line.set_empty();
    line.add_envelope(Envelope(0, 0, 2, 1), true);
    EXPECT_EQ(line.get_coordinates_2D(), (Places{{2, 0}, {2, 1}, {0, 1}, {0, 0}}));
    EXPECT_EQ(line.get_segment_count(), 4);
}

// Clockwise rings count positive and counter-clockwise ones negative: 16 - 0.5 = 15.5. Reversing
// the inner ring makes it an exterior ring, which raises the OGC polygon count to 2. Each change
// comes after a read, so a stale result would be caught.
TEST(Multi_path, MeasuresFollowEveryChange) {
    Polygon polygon =
        with_paths<Polygon>({{{0, 0}, {0, 4}, {4, 4}, {4, 0}}, {{1, 1}, {2, 1}, {1, 2}}});
    EXPECT_EQ(polygon.calculate_area_2D(), 15.5);
    EXPECT_EQ(polygon.calculate_ring_area_2D(1), -0.5);
    EXPECT_EQ(polygon.get_impl_()->get_OGC_polygon_count(), 1);
    polygon.reverse_path(1);
    EXPECT_EQ(polygon.get_impl_()->get_OGC_polygon_count(), 2);
    polygon.remove_path(1);
    EXPECT_EQ(polygon.calculate_ring_area_2D(0), 16);
    EXPECT_EQ(polygon.get_envelope_2D(), (Envelope_2D{0, 0, 4, 4}));
    // Moving the corner (4, 0)-(4, 4) side's upper end to (4, 7) gives sides of 4, 5, 7 and 4,
    // which add up to exactly 20.
    polygon.set_xy(2, 4, 7);
    EXPECT_EQ(polygon.calculate_length_2D(), 20);
    EXPECT_EQ(polygon.get_envelope_2D(), (Envelope_2D{0, 0, 4, 7}));

    Polyline line = with_paths<Polyline>({{{0, 0}, {0, 1}, {1, 1}, {1, 0}}});
    EXPECT_EQ(line.calculate_length_2D(), 3);
    // Going from vertex 3 to vertex 1 has to wrap past the end of the path, which needs a closing
    // segment. Once closed, the way is 3 to 0 to 1, with length 1 + 1 = 2. A closed polyline still
    // has no area.
    EXPECT_THROW(line.get_impl_()->calculate_sub_length_2D(0, 3, 1),
                 Common::Invalid_argument_exception);
    line.close_path_with_line();
    EXPECT_EQ(line.calculate_length_2D(), 4);
    EXPECT_EQ(line.get_impl_()->calculate_sub_length_2D(0, 3, 1), 2);
    EXPECT_EQ(line.calculate_area_2D(), 0);
    line.get_impl_()->open_path(0);
    EXPECT_EQ(line.calculate_length_2D(), 3);
}

// The half circle has radius 1, so it adds pi / 2 to the area, replaces a side of 2 by an arc of
// pi, and pulls the box down to y = -1. The loose envelope may be larger than the exact one, but
// must not be smaller beyond rounding.
TEST(Multi_path, MeasuresCurves) {
    const Polygon polygon = square_with_half_circle();
    Envelope_2D loose;
    polygon.query_loose_envelope(loose);
    EXPECT_TRUE(polygon.get_envelope_2D().equals({0, -1, 2, 2}, 1e-14));
    EXPECT_TRUE(loose.get_inflated(1e-14, 1e-14).contains(polygon.get_envelope_2D()));
    EXPECT_NEAR(polygon.calculate_area_2D(), 4 + std::numbers::pi / 2, 1e-14);
    EXPECT_NEAR(polygon.calculate_length_2D(), 6 + std::numbers::pi, 1e-14);

    Point point;
    // Three straight sides use up 6, and another pi / 2 reaches the middle of the arc on segment
    // 3. A distance past the end stops at the end of the last segment; a negative one returns -1
    // and empties the point.
    EXPECT_EQ(polygon.query_point_along_path(0, 6 + std::numbers::pi / 2, point), 3);
    EXPECT_TRUE(point.is_equal_xy(1, -1, 1e-12));
    EXPECT_EQ(polygon.query_point_along_path(0, 99, point), 3);
    EXPECT_TRUE(point.is_equal_xy(0, 0));
    EXPECT_EQ(polygon.query_point_along_path(0, -1, point), -1);
    EXPECT_TRUE(point.is_empty());
}

// Near 2^60 neighbouring doubles lie 256 apart, so a plain running sum would swallow each of the
// 4096 unit segments that follow the long one. The exact total is itself a double, which allows a
// strict comparison.
TEST(Multi_path, SumsDoNotLoseShortSegments) {
    Places points{{-0x1p60, 0}};
    for (int i = 0; i <= 4096; ++i)
        points.push_back({0, static_cast<double>(i)});
    EXPECT_EQ(with_paths<Polyline>({points}).calculate_length_2D(), 0x1p60 + 4096);
}

TEST(Multi_path, InterpolatesAttributesByDistance) {
    // The paths are 4 and 6 long, and the gap between them adds no distance. A rise from 0 to 20
    // over 10 units is 2 per unit, so the end of the first path and the start of the second both
    // get 8. Without measures at the two ends the call throws.
    Polyline line = with_paths<Polyline>({{{0, 0}, {1, 0}, {4, 0}}, {{0, 5}, {4, 5}, {6, 5}}});
    EXPECT_THROW(line.interpolate_attributes(Semantics::M, 0, 0, 1, 2),
                 Common::Invalid_argument_exception);
    line.set_attribute(Semantics::M, 0, 0, 0);
    line.set_attribute(Semantics::M, 5, 0, 20);
    line.interpolate_attributes(0, 0, 1, 2);
    EXPECT_EQ(measures_of(line), (std::vector<double>{0, 2, 8, 8, 16, 20}));

    Polygon ring = with_paths<Polygon>({{{0, 0}, {0, 3}, {1, 3}, {1, 0}}});
    for (int i = 1; i < 4; ++i)
        ring.set_attribute(Semantics::M, i, 0, i * 4);
    // From vertex 3 to vertex 1 the way leads over the closing segment: 1 unit to vertex 0, then 3
    // more. A quarter of the way from 12 to 4 gives 10.
    ring.interpolate_attributes(Semantics::M, 0, 3, 1);
    EXPECT_EQ(measures_of(ring), (std::vector<double>{10, 4, 8, 12}));
}

TEST(Multi_path, EqualityAndHashIgnoreWhatIsCached) {
    const Polygon a = square_with_half_circle();
    Polygon b = square_with_half_circle();
    // Vertex 1 is already at (0, 2), so only the sign of zero differs. Since the two zeros compare
    // equal, the hashes have to agree as well.
    b.set_xy(1, -0.0, 2);
    // Asks only one of the two for ring orientation, so that they differ in what has been worked
    // out but not in content.
    EXPECT_TRUE(a.get_impl_()->is_exterior_ring(0));
    EXPECT_TRUE(a.equals(b));
    EXPECT_EQ(a.get_hash_code(), b.get_hash_code());
    // Equality also looks at the kind of geometry: neither the implementation object nor the
    // boundary equals the polygon itself.
    EXPECT_FALSE(a.equals(*a.get_impl_()));
    EXPECT_FALSE(a.equals(*a.get_boundary()));

    // Only the shape of the arc changes, by about 1e-6 at its lowest point, while all vertices
    // stay. That is within 1e-3 but not within 1e-9.
    b.get_impl_()->replace_segment(3, Elliptic_arc({2, 0}, {0, 0}, {1, -0.999999}));
    EXPECT_FALSE(a.equals(b));
    EXPECT_TRUE(a.equals(b, 1e-3));
    EXPECT_FALSE(a.equals(b, 1e-9));
    b = a;
    b.set_fill_rule(Fill_rule::winding);
    EXPECT_FALSE(a.equals(b));
}

TEST(Multi_path, StateFlagCountsOnThroughSwapsAndMoves) {
    Polygon a = square_with_half_circle(), b;
    Polyline line;
    std::int32_t state = a.get_state_flag();
    // Returns how far the flag has moved since the last call and stores the new value as the next
    // starting point.
    const auto advance = [&] {
        return a.get_state_flag() - std::exchange(state, a.get_state_flag());
    };
    // Two changes with no read of the flag in between count as a single step, even though the
    // second restores the old position.
    a.set_xy(1, 0, 3);
    a.set_xy(1, 0, 2);
    EXPECT_EQ(advance(), 1);
    a.copy_to(a);
    EXPECT_EQ(advance(), 0);
    // The flag belongs to the object and not to its content: taking over the content of b moves it
    // one step on, so a holder of the old value notices the exchange.
    a.swap(b);
    EXPECT_EQ(advance(), 1);
    a = std::move(b);
    EXPECT_EQ(advance(), 1);
    // b was moved from just before and has to accept a new value. Swapping or copying between
    // different kinds of geometry throws.
    b = a;
    EXPECT_TRUE(b.equals(square_with_half_circle()));
    EXPECT_THROW(a.swap(line), Common::Invalid_argument_exception);
    EXPECT_THROW(a.swap(*b.get_impl_()), Common::Invalid_argument_exception);
    EXPECT_THROW(a.copy_to(line), Common::Invalid_argument_exception);
}

TEST(Multi_path, RemembersSimplicityUntilItChanges) {
    Polygon polygon = square_with_half_circle();
    double tolerance = -1;
    // A stored answer holds for tolerances up to the one it was stored with: 0.3 finds it, 0.7
    // yields -1 for unknown. It goes along with a copy, but not to the boundary, and adding a
    // segment discards it.
    polygon.get_impl_()->set_is_simple(2, 0.5, false);
    EXPECT_EQ(Polygon(polygon).get_impl_()->get_is_simple(0.3, tolerance), 2);
    EXPECT_EQ(tolerance, 0.5);
    EXPECT_EQ(polygon.get_impl_()->get_is_simple(0.7), -1);
    EXPECT_EQ(polygon.get_boundary()->get_impl_()->get_is_simple(0), -1);
    polygon.get_impl_()->set_is_simple(1, 0.5, false);
    EXPECT_EQ(polygon.get_impl_()->get_is_simple(0.5), 1);
    polygon.line_to(5, 5);
    EXPECT_EQ(polygon.get_impl_()->get_is_simple(0), -1);
}

TEST(Multi_path, TakesOverTheStreamsOfAReader) {
    auto positions = std::make_shared<Attribute_stream_of_dbl>();
    const double xy[] = {0, 0, 0, 1, 1, 0};
    positions->add(xy, 6);
    // The path stream holds the start of each path plus a final entry with the vertex count, here
    // 0 and 3.
    auto starts = Attribute_stream_base::create_index_stream(1, 0);
    starts->add(3);

    Polygon polygon;
    Multi_path_impl& storage = *polygon.get_impl_();
    storage.set_attribute_stream_ref(Semantics::POSITION, positions);
    storage.set_attribute_stream_ref(Semantics::Z, nullptr);
    storage.set_path_stream_ref(starts);
    // Streams are swapped in beneath the geometry, so it has to be told before anything is
    // measured or added.
    storage.notify_modified(Multi_path_impl::all_changed);
    EXPECT_EQ(polygon.calculate_area_2D(), 0.5);
    // The null Z stream counts as no Z values. The first vertex with a Z brings the attribute in,
    // and the three older ones read as 0.
    polygon.line_to(Point_3D{1, -1, 4});
    EXPECT_EQ(polygon.get_coordinates_3D(),
              (std::vector<Point_3D>{{0, 0, 0}, {0, 1, 0}, {1, 0, 0}, {1, -1, 4}}));
}

TEST(Multi_path, DebugTextReadsBack) {
    const Testing::Temporary_folder folder;
    Polyline line = with_paths<Polyline>({{{0.1, 1e7}, {-3, 2.5}}, {{1, 1}, {2, 1}, {1, 2}}}), read;
    line.close_path_with_line();
    // The loaded polyline equals the source only after the source has dropped its attributes, so
    // the added ID does not come back from the text. Coordinates such as 0.1 must return exactly,
    // as the comparison has no tolerance.
    line.add_attribute(Semantics::ID);
    ASSERT_TRUE(line.get_impl_()->save_to_text_file_dbg(folder.file("line")));
    ASSERT_TRUE(read.get_impl_()->load_from_text_file_dbg(folder.file("line")));
    line.drop_all_attributes();
    EXPECT_TRUE(read.equals(line));
    // A path that cannot be written makes saving return false, whereas malformed text makes
    // loading throw.
    EXPECT_FALSE(line.get_impl_()->save_to_text_file_dbg(folder.file("no/such")));
    EXPECT_THROW((void)read.get_impl_()->load_from_text_file_dbg(folder.write("bad", "1 2\n")),
                 Common::Invalid_argument_exception);
}

// Has its full force under the thread sanitizer.
TEST(Multi_path, EightThreadsReadAtOnce) {
    // Runs the same eight queries starting at a different one for each order. Results are stored
    // by query and not by turn, so each order must fill the same array.
    const auto read = [](const Polygon& polygon, int order) {
        std::array<double, 8> seen{};
        for (int i = 0; i < 8; ++i) {
            const int what = (i + order) % 8;
            double& result = seen[what];
            Envelope envelope;
            Envelope_2D loose;
            if (what == 0)
                result = polygon.calculate_length_2D() + polygon.get_state_flag();
            if (what == 1)
                result = polygon.calculate_area_2D() + polygon.calculate_ring_area_2D(5);
            if (what == 2) {
                polygon.query_envelope(envelope);
                result = envelope.get_box().ymin + envelope.query_interval(Semantics::Z, 0).vmax;
            }
            if (what == 3) {
                polygon.query_loose_envelope(loose);
                result = loose.contains(1, -0.5) && polygon.estimate_memory_size() > 0;
            }
            if (what == 4)
                result = static_cast<double>(polygon.get_impl_()->get_OGC_polygon_count());
            if (what == 5)
                result = polygon.clone()->equals(polygon) + polygon.get_hash_code();
            if (what == 6) {
                polygon.get_impl_()->set_is_simple(1, 0.1, false);
                result = polygon.get_impl_()->get_is_simple(0.1);
            }
            for (int vertex = 0; what == 7 && vertex < polygon.get_point_count(); ++vertex)
                result += polygon.query_segment_iterator_at_vertex(vertex)
                              .next_segment()
                              .calculate_length_2D();
        }
        return seen;
    };
    Polygon model;
    for (int i = 0; i < 8; ++i)
        model.add(square_with_half_circle(), i % 2);
    model.get_impl_()->replace_segment(0, Cubic_bezier({0, 0}, {-1, 0}, {-1, 2}, {0, 2}));
    model.set_xyz(1, {0, 2, 9});
    // The copies are made before anything is measured, so the threads are the first to ask them.
    // The expected values come from a separate copy.
    const std::vector<Polygon> unread(40, model);
    const auto expected = read(Polygon(model), 0);

    // Lets all eight threads go at each polygon together, so that their first queries overlap.
    std::barrier start(8);
    // Declared after the barrier, the polygons and the expected values, so the threads are joined
    // before any of these is destroyed.
    std::vector<std::jthread> threads;
    for (int order = 0; order < 8; ++order)
        threads.emplace_back([&, order] {
            for (const Polygon& polygon : unread) {
                start.arrive_and_wait();
                // Must not become an ASSERT: that would return from the lambda, and the other
                // threads would wait at the barrier for good.
                EXPECT_EQ(read(polygon, order), expected);
            }
        });
}

TEST(Segment_iterator, MovesBothWaysAndAround) {
    Polyline line = with_paths<Polyline>({{{7, 7}}, {{0, 0}, {1, 0}, {1, 1}}});
    line.close_path_with_line();
    // A fresh iterator stands before the first path, so asking for a segment throws until a path
    // is entered. After reset_to_last_path it takes previous_path to enter the last one.
    auto it = line.query_segment_iterator();
    EXPECT_THROW(it.next_segment(), Common::Out_of_range_exception);
    it.reset_to_last_path();
    ASSERT_TRUE(it.previous_path());
    EXPECT_EQ(it.previous_segment().get_end_xy(), (Point_2D{0, 0}));
    EXPECT_TRUE(it.is_closing_segment());
    EXPECT_EQ(it.get_end_point_index(), 1);

    // Going back leaves the iterator in front of the closing segment, so the copy returns that
    // segment once more and then has reached the end. As a circulator, the original carries on
    // with the first segment.
    Segment_iterator copy = it;
    EXPECT_EQ(copy.next_segment().get_start_xy(), (Point_2D{1, 1}));
    EXPECT_THROW(copy.next_segment(), Common::Out_of_range_exception);
    it.set_circulator(true);
    it.next_segment();
    EXPECT_EQ(it.next_segment().get_start_xy(), (Point_2D{0, 0}));

    // The single point (7, 7) is a path without segments, so there is nothing to step to, not even
    // for a circulator.
    ASSERT_TRUE(it.previous_path());
    EXPECT_THROW(it.previous_segment(), Common::Out_of_range_exception);
    EXPECT_FALSE(it.previous_path());

    const Polygon curved = square_with_half_circle();
    it = curved.query_segment_iterator_at_vertex(1);
    // Starting at vertex 1, this skips the two straight sides that are left and stops on the arc,
    // the only curve.
    ASSERT_TRUE(it.next_curve());
    EXPECT_EQ(it.get_start_point_index(), 3);
    EXPECT_FALSE(it.next_curve());
}

// Plain box tests over all segments give the expected list. The limited search has to return the
// same start vertices in the same order, with or without a tree.
TEST(Segment_iterator, FindsTheSameSegmentsNearABoxWithAndWithoutATree) {
    std::mt19937 random(1);
    Polygon polygon = square_with_half_circle();
    for (int i = 0; i < 300; ++i) {
        // Braces evaluate from left to right, so the two draws come in a fixed order and the shape
        // is the same in each run.
        const Point_2D place{i / 20 + random() % 100 / 50.0, random() % 100 / 20.0 - 2};
        i % 20 ? polygon.line_to(place) : polygon.start_path(place);
    }
    Polygon indexed = polygon;
    indexed.get_impl_()->SetEnvelopeForImport(Envelope(0, 0, 1, 1)); // as a damaged file may claim
    indexed.get_impl_()->build_quad_tree_accelerator_(Geometry_acceleration_degree::medium);

    // The first box lies inside the half circle without touching the arc, yet counts because the
    // test is on segment envelopes. The second lies outside the false envelope set above, and the
    // third is far from all segments.
    for (const Envelope_2D box : {Envelope_2D{0.9, -0.9, 1, -0.8}, {5, 0, 7, 1}, {50, 0, 51, 1}}) {
        std::vector<std::int64_t> expected;
        for (auto it = polygon.query_segment_iterator(); it.next_path();)
            while (it.has_next_segment())
                if (it.next_segment().get_envelope_2D().is_intersecting(box))
                    expected.push_back(it.get_start_point_index());
        for (const Polygon* geometry : {&polygon, &indexed}) {
            std::vector<std::int64_t> found;
            for (auto it = geometry->get_impl_()->query_limited_segment_iterator(box);
                 it.next_segment();)
                found.push_back(it.get_start_point_index());
            EXPECT_EQ(found, expected);
        }
    }
    // The tree describes the old order of vertices, so a change to the geometry has to drop it.
    indexed.reverse_path(1);
    EXPECT_FALSE(indexed.get_impl_()->get_accelerators_());
}

TEST(Multi_point, NewPointsHaveDefaults) {
    Multi_point points;
    points.add_attribute(Semantics::M);
    points.reserve(100);
    points.add(1, 2);
    points.add(3, 4, 5);
    points.set_attribute(Semantics::M, 1, 0, 6);
    // Shrinking and growing again must give a fresh point at the origin with no measure, not bring
    // back (3, 4, 5) and its 6.
    points.get_impl_()->resize(1);
    points.get_impl_()->resize(2);
    points.insert_point(0, Point(7, 8, 9));
    // Source and target are the same object; vertex 0, the point just inserted, is appended as a
    // copy.
    points.add(points, 0, 1);
    points.remove_point(1);
    EXPECT_EQ(points.get_coordinates_3D(),
              (std::vector<Point_3D>{{7, 8, 9}, {0, 0, 0}, {7, 8, 9}}));
    EXPECT_TRUE(points.query_interval(Semantics::M, 0).is_empty());

    // Fields not named keep their defaults, which here leaves a plain shift by 1 in x and 2 in z.
    points.apply_transformation(Transformation_3D{.xd = 1, .zd = 2});
    Envelope_3D box;
    points.query_envelope(box);
    EXPECT_EQ(box, (Envelope_3D{1, 0, 2, 8, 8, 11}));
    Point_2D out[8];
    // The end of 99 is cut to the three points present. The result is 3, where the range ended,
    // though only vertices 1 and 2 lie in it.
    EXPECT_EQ(points.query_coordinates(out, 8, 1, 99), 3);
    EXPECT_THROW(points.insert_point(4, Point_2D{}), Common::Out_of_range_exception);
    EXPECT_THROW(points.add_points(out, 2, 0, 3), Common::Invalid_argument_exception);
    points.set_empty();
    points.query_envelope(box);
    EXPECT_TRUE(box.is_empty());
}

TEST(Multi_point, NeedsLittleMoreMemoryThanItsCoordinates) {
    Multi_point points;
    for (int i = 1; i <= 400'000; ++i) {
        points.add(i, -i);
        // Storage that doubles when full would break this limit right after growing. Small counts
        // are left out because fixed costs weigh more there.
        if (i >= 100'000 && i % 1000 == 0) {
            ASSERT_LT(points.estimate_memory_size(), 1.2 * i * sizeof(Point_2D));
        }
    }
}

TEST(Internal_utils, ToleranceIsTheLargerOfReferenceAndRounding) {
    const auto reference =
        Spatial_reference::create_local(nullptr, {.xy_tolerance = 0.001, .z_tolerance = 0.001});
    const Envelope_2D box{0, 0, 10, 10};
    // Without a reference only the rounding part remains, which grows with the size of the
    // coordinates. With one, its 0.001 dominates for this small box, while a height of 1e12 lets
    // rounding win by far.
    EXPECT_DOUBLE_EQ(Internal_utils::calculate_tolerance_from_geometry(nullptr, box, true),
                     4 * 2100 * double_epsilon);
    EXPECT_DOUBLE_EQ(Internal_utils::calculate_tolerance_from_geometry(reference.get(), box, true),
                     0.0011);
    EXPECT_GT(Internal_utils::calculate_z_tolerance_from_geometry(reference.get(),
                                                                  Point(0, 0, 1e12), false),
              0.04);
}

TEST(Internal_utils, PairsUpNearbyPartsAndTellsOrientation) {
    // The doubled corner (9, 9) puts a segment of no length at the extreme point of the ring, and
    // orientation must still come out right.
    const Polygon frame = with_paths<Polygon>(
        {{{0, 0}, {0, 9}, {9, 9}, {9, 9}, {9, 0}}, {{1, 1}, {8, 1}, {8, 8}, {1, 8}}});
    EXPECT_TRUE(Internal_utils::is_clockwise_ring(*frame.get_impl_(), 0));
    EXPECT_FALSE(Internal_utils::is_clockwise_ring(*frame.get_impl_(), 1));

    const Polyline line = with_paths<Polyline>({{{20, 0}, {21, 0}}, {{7, 4}, {7.95, 4}}});
    // Flattens the hits into red, blue, red, blue. A null intersector reads as no hits.
    const auto pairs = [](const std::unique_ptr<Envelope_2D_intersector_impl>& intersector) {
        std::vector<std::int64_t> found;
        while (intersector && intersector->next())
            found.insert(found.end(), {intersector->get_red_element(intersector->get_handle_a()),
                                       intersector->get_blue_element(intersector->get_handle_b())});
        return found;
    };
    const Multi_path_impl &red = *frame.get_impl_(), &blue = *line.get_impl_();
    // The short line ends at x = 7.95, within 0.1 of the inner ring's side at x = 8. That side
    // starts at vertex 6, the line at vertex 2.
    EXPECT_EQ(pairs(Internal_utils::get_envelope_2D_intersector(red, blue, 0.1)),
              (std::vector<std::int64_t>{6, 2}));
    // Here the numbers are paths. The box of the inner ring also holds the short line, but with
    // both flags set only the clockwise outer ring is paired with it.
    EXPECT_EQ(
        pairs(Internal_utils::get_envelope_2D_intersector_for_parts(red, blue, 0, true, true)),
        (std::vector<std::int64_t>{0, 1}));
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
