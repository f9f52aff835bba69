/*
 * Applies random edits to a polyline or polygon and to a plain list of vertices, and compares the
 * two after each step. Edit_trial draws a path and a position, calls the geometry's own editing
 * method and repeats the effect on its model; check() then walks the geometry beside the model.
 * Each seed starts its own generator, and a failure reports seed, step and edit. Two further tests
 * cover runs of segments added to a path, and calls that must throw and leave the geometry as it
 * was.
 */
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/model/transformation_2d.h"

#include <gtest/gtest.h>

#include <random>

namespace Vorl_runtimecore::Geometry {
namespace {

// A vertex of the plain model that edits are checked against. Its z and m follow from its id; id 0
// has the defaults. A curve that starts here is known by its points at t = 1/4 and 3/4.
struct Model_vertex {
    Point_2D xy;
    int id = 0;
    // The last vertex of an open path must stay a line here, since check() counts the curves over
    // all vertices, including those that start no segment.
    Geometry_type kind = Geometry::GEOMETRY_LINE;
    // Compared for curves only, so an edit that turns a segment into a line need not clear them.
    Point_2D early{}, late{};
};

struct Model_path {
    std::vector<Model_vertex> vertices;
    bool closed = false;

    int size() const { return static_cast<int>(vertices.size()); }
    // An open path of 4 vertices has 3 segments, a closed one 4; the lower bound keeps an empty
    // open path from giving -1.
    int segment_count() const { return std::max(size() - !closed, 0); }

    // An edit at a position replaces the segment that ended there, which is stored with the vertex
    // before it. Position 0 wraps to the last vertex, whose closing segment is meant; in an open
    // path that entry is a line already.
    void cut_before(int position) {
        if (size() > 0)
            vertices[(position + size() - 1) % size()].kind = Geometry::GEOMETRY_LINE;
    }

    void reverse() {
        const std::vector<Model_vertex> old = vertices;
        for (int i = 0; i < size(); ++i) {
            // A closed path keeps its first vertex: 0 1 2 3 becomes 0 3 2 1, while an open one
            // becomes 3 2 1 0.
            const int from = closed ? (size() - i) % size() : size() - 1 - i;
            // The segment that now leaves a vertex is the one that used to arrive there, so it is
            // read from the old predecessor. Its direction is turned, which swaps the points at
            // 1/4 and 3/4.
            const Model_vertex& incoming = old[(from + size() - 1) % size()];
            vertices[i] = {old[from].xy, old[from].id, incoming.kind, incoming.late,
                           incoming.early};
        }
    }
};

// A geometry and its model, edited alike.
class Edit_trial {
public:
    Edit_trial(bool polygon, std::mt19937& random) : polygon_(polygon), random_(random) {
        geometry_ =
            polygon ? std::unique_ptr<Multi_path>(new Polygon) : std::make_unique<Polyline>();
        // insert_foreign_path_ takes path 1 of a fresh trial, so at least two paths must be built
        // here.
        for (int i = 0; i < 3; ++i)
            build_path_();
    }

    void edit(int choice) {
        // Removals can use up all paths, and pick_ cannot draw from zero.
        if (paths_.empty())
            return build_path_();
        const int k = pick_(static_cast<int>(paths_.size()));
        Model_path& path = paths_[k];
        switch (choice) {
        case 0:
            return build_path_();
        case 1:
            geometry_->reverse_path(k);
            return path.reverse();
        case 2:
            geometry_->remove_path(k);
            paths_.erase(paths_.begin() + k);
            return;
        case 3:
        case 4:
            return remove_point_(k);
        case 5:
            return insert_point_(k);
        case 6:
            return insert_own_points_(k);
        case 7:
            return insert_foreign_path_(k);
        case 8:
            // A path index of -1 transforms the whole geometry.
            return transform_(pick_(2) ? k : -1);
        case 9:
            return split_off_(k);
        case 10:
            return open_(k, pick_(2));
        case 11:
            geometry_->line_to(append_(paths_.back(), true));
            return;
        default:
            // Later edits run on the clone, so anything it failed to take over shows up in the
            // following checks.
            geometry_.reset(static_cast<Multi_path*>(geometry_->clone().release()));
        }
    }

    // A failed assertion only leaves the function it stands in, also in check_segment_; the
    // caller's ASSERT_NO_FATAL_FAILURE is what stops the test.
    void check() const {
        ASSERT_EQ(geometry_->get_path_count(), std::ssize(paths_));
        std::int64_t vertex = 0, beziers = 0, arcs = 0;
        Envelope_2D corners;
        auto it = geometry_->query_segment_iterator();
        for (const Model_path& path : paths_) {
            ASSERT_TRUE(it.next_path());
            ASSERT_EQ(geometry_->get_path_start(it.get_path_index()), vertex);
            ASSERT_EQ(it.is_path_closed(), path.closed);
            for (int i = 0; i < path.size(); ++i, ++vertex) {
                const Model_vertex& expected = path.vertices[i];
                ASSERT_EQ(geometry_->get_xy(vertex), expected.xy);
                ASSERT_EQ(geometry_->get_path_index_from_point_index(vertex), it.get_path_index());
                ASSERT_EQ(geometry_->get_attribute_as_int(Semantics::ID, vertex, 0), expected.id);
                ASSERT_EQ(geometry_->get_xyz(vertex).z, expected.id * 0.5);
                // The default of m is NaN, which is unequal to itself, so a plain comparison would
                // fail for id 0.
                ASSERT_TRUE(equal_values(geometry_->get_attribute_as_dbl(Semantics::M, vertex, 0),
                                         expected.id ? -expected.id : quiet_nan));
                corners.merge(expected.xy);
                beziers += expected.kind == Geometry::GEOMETRY_CUBIC_BEZIER;
                arcs += expected.kind == Geometry::GEOMETRY_ELLIPTIC_ARC;
                // The last vertex of an open path must find the iterator at its end, that of a
                // closed path must still have the closing segment.
                ASSERT_EQ(it.has_next_segment(), i < path.segment_count());
                if (it.has_next_segment())
                    check_segment_(it.next_segment(), expected,
                                   path.vertices[(i + 1) % path.size()]);
            }
        }
        const Multi_path_impl& storage = *geometry_->get_impl_();
        ASSERT_EQ(storage.get_point_count(), vertex);
        ASSERT_EQ(storage.get_bezier_count(), beziers);
        ASSERT_EQ(storage.get_arc_count(), arcs);
        ASSERT_EQ(storage.get_curve_count(), beziers + arcs);
        // Curves can reach beyond the vertices, so the envelope need only contain the corners. The
        // next check compares it with a fresh calculation.
        ASSERT_TRUE(vertex == 0 || storage.get_envelope_2D().contains(corners));
        ASSERT_TRUE(storage.get_envelope_2D().equals(storage.calculate_envelope_2D()));
        ASSERT_TRUE(geometry_->clone()->equals(*geometry_));
    }

private:
    static void check_segment_(const Segment& segment, const Model_vertex& from,
                               const Model_vertex& to) {
        ASSERT_EQ(segment.get_geometry_type(), from.kind);
        ASSERT_EQ(segment.get_end_xy(), to.xy);
        // The id is read at the start and z at the end, so attributes from both ends are covered.
        ASSERT_EQ(segment.get_attribute_as_int_(0, Semantics::ID, 0), from.id);
        ASSERT_EQ(segment.get_xyz_(1).z, to.id * 0.5);
        if (segment.is_curve()) {
            // Vertices are compared exactly because the model runs the same transformation on
            // them. Curve points are evaluated from a transformed curve on one side and
            // transformed themselves on the other, so rounding is allowed for.
            ASSERT_LT(Point_2D::distance(segment.get_coord_2D(0.25), from.early), 1e-6);
            ASSERT_LT(Point_2D::distance(segment.get_coord_2D(0.75), from.late), 1e-6);
        }
    }

    // Gives 0 to count - 1; the count must be positive, which is why edits return early for a path
    // without vertices.
    int pick_(int count) { return static_cast<int>(random_() % count); }
    // The generator yields 32 bits, so coordinates lie between 0 and about 107.4.
    Point_2D place_() { return {random_() / 4e7, random_() / 4e7}; }

    // For vertices with a nonzero id only: id 0 would set m to zero, where check() expects the NaN
    // default.
    Point point_of_(const Model_vertex& vertex) const {
        Point point(vertex.xy.x, vertex.xy.y, vertex.id * 0.5);
        point.set_m(-vertex.id);
        point.set_ID(vertex.id);
        return point;
    }

    Point append_(Model_path& path, bool cuts) {
        // Paths may be left without any vertex, so an empty geometry can still have entries in the
        // model. The new path is appended to the list, which may move the others; the call
        // therefore goes on with the last entry and not with the parameter.
        if (geometry_->is_empty() && cuts) { // the line then starts a path at the origin
            paths_.push_back({{{{0, 0}}}, polygon_});
            return append_(paths_.back(), false);
        }
        // In a closed path the new vertex goes before the closing segment, which becomes a line
        // even if it was a curve.
        if (cuts)
            path.cut_before(path.size());
        path.vertices.push_back({place_(), 1 + pick_(1000)});
        return point_of_(path.vertices.back());
    }

    std::unique_ptr<Segment> any_segment_(Model_vertex& from, Point_2D to) {
        const Point_2D chord = to - from.xy;
        // The factor is -0.8, -0.3, 0.2 or 0.7 and never zero, so the arc's third point lies off a
        // chord of nonzero length, on either side.
        const Point_2D bulge =
            (from.xy + to) / 2 + Point_2D{-chord.y, chord.x} * (pick_(4) * 0.5 - 0.8);
        std::unique_ptr<Segment> segment = std::make_unique<Line>(from.xy, to);
        if (const int kind = pick_(3); kind == 0)
            segment = std::make_unique<Cubic_bezier>(from.xy, place_(), place_(), to);
        else if (kind == 1)
            segment = std::make_unique<Elliptic_arc>(from.xy, to, bulge);
        // The model learns the shape from the segment itself, through the vertex that it starts
        // from.
        from.kind = segment->get_geometry_type();
        from.early = segment->get_coord_2D(0.25);
        from.late = segment->get_coord_2D(0.75);
        return segment;
    }

    void build_path_() {
        Model_path path{{}, polygon_ || pick_(2)};
        geometry_->start_path(append_(path, false));
        // One to five segments, so a new path has two to six vertices.
        for (int i = 0, count = 1 + pick_(5); i < count; ++i) {
            const Point end = append_(path, false);
            const auto segment = any_segment_(path.vertices[i], end.get_xy());
            // The segment was made from positions alone; its ends need z, m and id before it is
            // added.
            segment->set_start(point_of_(path.vertices[i]));
            segment->set_end(end);
            geometry_->add_segment(*segment, false);
        }
        if (path.closed) {
            geometry_->close_path_with_line();
            // The path is the last one, so the last point starts the closing segment, which can
            // thus become a curve as well.
            geometry_->get_impl_()->replace_segment(
                geometry_->get_point_count() - 1,
                *any_segment_(path.vertices.back(), path.vertices[0].xy));
        }
        paths_.push_back(path);
    }

    void remove_point_(int k) {
        Model_path& path = paths_[k];
        if (path.size() == 0)
            return;
        const int position = pick_(path.size());
        geometry_->remove_point(geometry_->get_path_start(k) + position);
        // Must precede the erasure, since the position counts in the old list. Both segments at
        // the vertex give way to one line: the arriving one is cut here, the leaving one goes with
        // the vertex.
        path.cut_before(position);
        path.vertices.erase(path.vertices.begin() + position);
    }

    void insert_point_(int k) {
        Model_path& path = paths_[k];
        // The position may equal the path size, which appends.
        const int position = pick_(path.size() + 1);
        const Model_vertex vertex{place_(), pick_(2) * 77};
        // With id 0 only the position is passed, so the other attributes must get their defaults.
        vertex.id ? geometry_->insert_point(k, position, point_of_(vertex))
                  : geometry_->insert_point(k, position, vertex.xy);
        path.cut_before(position);
        path.vertices.insert(path.vertices.begin() + position, vertex);
    }

    void insert_own_points_(int k) {
        Model_path& path = paths_[k];
        if (path.size() == 0)
            return;
        // With 5 vertices and first at 3, the count is 1 or 2, so the range stays within the path.
        const int first = pick_(path.size()), count = 1 + pick_(path.size() - first);
        const int position = pick_(path.size() + 1);
        const bool forward = pick_(2);
        geometry_->insert_points(k, position, *geometry_, k, first, count, forward);
        // The new vertices are collected first, because inserting into the list would shift the
        // ones being read. They take position and id but no curve, so lines join them.
        std::vector<Model_vertex> added;
        for (int i = 0; i < count; ++i) {
            const Model_vertex& vertex = path.vertices[first + (forward ? i : count - 1 - i)];
            added.push_back({vertex.xy, vertex.id});
        }
        path.cut_before(position);
        path.vertices.insert(path.vertices.begin() + position, added.begin(), added.end());
    }

    void insert_foreign_path_(int k) {
        // Draws from the same generator, so the outer sequence continues behind the values used
        // here.
        const Edit_trial source(pick_(2), random_);
        const bool forward = pick_(2);
        geometry_->insert_path(k, *source.geometry_, 1, forward);
        Model_path path = source.paths_[1];
        if (!forward)
            path.reverse();
        // Comes after the reversal, which orders open and closed paths differently. A polygon
        // closes an open path with a line, as its last vertex already says.
        path.closed |= polygon_;
        paths_.insert(paths_.begin() + k, path);
    }

    void transform_(int k) {
        // A shift, a rotation with a shift, a mirroring and a stretch with shear, so that arcs
        // also change their turning sense and shape.
        constexpr Transformation_2D choices[] = {{1, 0, 3, 0, 1, -2},
                                                 {0.6, -0.8, 0, 0.8, 0.6, 1},
                                                 {-1, 0, 0, 0, 1, 0},
                                                 {1.1, 0.2, 0, 0, 0.9, 0}};
        const Transformation_2D& transformation = choices[pick_(4)];
        geometry_->get_impl_()->apply_transformation(transformation, k);
        for (Model_path& path : paths_)
            if (k < 0 || &path == &paths_[k])
                for (Model_vertex& vertex : path.vertices)
                    for (Point_2D* point : {&vertex.xy, &vertex.early, &vertex.late})
                        *point = transformation.transform(*point);
    }

    // Copies a run of segments into a new path.
    void split_off_(int k) {
        const Model_path path = paths_[k];
        if (path.segment_count() < 2)
            return;
        const int first = pick_(path.segment_count() - 1);
        // With 5 segments and first at 3 only a count of 2 is left; from 0 it can be 2 to 5.
        const int count = 2 + pick_(path.segment_count() - first - 1);
        geometry_->add_segments_from_path(*geometry_, k, first, count, true);

        // A polyline's piece stays closed if it starts at vertex 0 of a closed path and lacks at
        // most the closing segment: of 5 segments, 4 or 5.
        Model_path piece{{}, polygon_ || (path.closed && first == 0 && count + 1 >= path.size())};
        for (int i = first; i <= first + count; ++i)
            piece.vertices.push_back(path.vertices[i % path.size()]);
        // The run ends at the piece's last vertex, so the segment that left it in the source is
        // not taken along.
        piece.cut_before(0);
        const bool ends_in_line = piece.vertices[count - 1].kind == Geometry::GEOMETRY_LINE;
        // The run includes the source's closing segment, so its last vertex is the source's first.
        // A closed piece drops that vertex if a line led to it or if it repeats the piece's own
        // start. From 5 vertices, first 2 and count 3 give 2 3 4 0: a line leaves 2 3 4, while a
        // curve needs vertex 0 to end at.
        if (first + count == path.size() && piece.closed &&
            (ends_in_line || piece.vertices[0].xy == path.vertices[0].xy))
            piece.vertices.pop_back();
        paths_.push_back(piece);
    }

    void open_(int k, bool all) {
        if (polygon_)
            return;
        all ? geometry_->get_impl_()->open_all_paths_and_duplicate_start_vertex()
            : geometry_->get_impl_()->open_path_and_duplicate_start_vertex(k);
        for (Model_path& path : paths_) {
            if (!all && &path != &paths_[k])
                continue;
            // The copy of the start gives the former closing segment, curve or not, a vertex of
            // its own to end at.
            if (path.closed && path.size() > 0)
                path.vertices.push_back({path.vertices[0].xy, path.vertices[0].id});
            path.closed = false;
        }
    }

    bool polygon_;
    std::mt19937& random_;
    std::unique_ptr<Multi_path> geometry_;
    std::vector<Model_path> paths_;
};

TEST(Multi_path_editing, KeepsEveryAttributeAndCurveOnItsOwnVertices) {
    // Each trial is destroyed before the next starts, so a difference at the end would mean curves
    // kept or released twice.
    const std::int64_t curves_before = st_total_curve_count;
    for (int seed = 0; seed < 200; ++seed) {
        std::mt19937 random(seed);
        // Odd seeds test a polygon, even ones a polyline.
        Edit_trial trial(seed % 2, random);
        for (int step = 0; step < 30; ++step) {
            const int choice = static_cast<int>(random() % 13);
            trial.edit(choice);
            ASSERT_NO_FATAL_FAILURE(trial.check())
                << "seed " << seed << ", step " << step << ", edit " << choice;
        }
    }
    EXPECT_EQ(st_total_curve_count, curves_before);
}

TEST(Multi_path_editing, ContinuesAPathWithARunOfSegments) {
    Polyline source;
    source.start_path(0, 0);
    source.line_to(1, 0);
    const Cubic_bezier curve({1, 0}, {1, 1}, {2, 1}, {2, 0});
    source.add_segment(curve, false);
    source.line_to(3, 0);

    Polyline target;
    target.add_segments_from_path(source, 0, 0, 1, false);
    // Continues behind the one line copied before, so the result must equal the source without a
    // doubled vertex at (1, 0).
    target.add_segments_from_path(source, 0, 1, 2, false);
    EXPECT_TRUE(target.equals(source));

    // An empty path takes the ends of the segments only, unless a curve needs its start.
    Polygon ring;
    ring.add_path(nullptr, 0, true);
    // Gives the ends (1, 0), (2, 0), (3, 0), so the curve starts at vertex 0. The second run
    // begins with the curve and takes its start too, which again makes three vertices, with the
    // curve at 3.
    ring.add_segments_from_path(source, 0, 0, 3, false);
    ring.add_path(nullptr, 0, true);
    ring.add_segments_from_path(source, 0, 1, 2, false);
    ASSERT_EQ(ring.get_point_count(), 6);
    for (const int vertex : {0, 3}) {
        Segment_buffer buffer;
        ring.get_segment(vertex, buffer);
        EXPECT_TRUE(buffer.get()->equals(curve));
    }
}

TEST(Multi_path_editing, RefusesBeforeChangingAnything) {
    using Common::Invalid_argument_exception, Common::Out_of_range_exception;
    const Point_2D points[] = {{0, 0}, {1, 0}, {1, 1}};
    Polyline line, empty;
    line.add_path(points);
    const Polyline before = line;

    EXPECT_THROW(line.line_to(Point()), Invalid_argument_exception);
    EXPECT_THROW(line.insert_point(0, 1, Point()), Invalid_argument_exception);
    EXPECT_THROW(line.add_path(points, -1, true), Invalid_argument_exception);
    EXPECT_THROW(line.add_path(empty, -1, true), Invalid_argument_exception);
    EXPECT_THROW(line.add_path(line, 0, true), Invalid_argument_exception);
    // The curve starts at (5, 5) while the path ends at (1, 1).
    EXPECT_THROW(line.add_segment(Cubic_bezier({5, 5}, {6, 6}, {7, 6}, {8, 5}), false),
                 Invalid_argument_exception);
    // Three vertices allow positions 0 to 3.
    EXPECT_THROW(line.insert_point(0, 4, Point_2D{}), Out_of_range_exception);
    EXPECT_THROW(line.insert_points(0, 0, before, 0, 2, 2, true), Out_of_range_exception);
    EXPECT_THROW(line.insert_points(0, 0, empty, -1, 0, 1, true), Out_of_range_exception);
    // Three open vertices make two segments, and a run of two from segment 1 would need a third.
    EXPECT_THROW(line.add_segments_from_path(before, 0, 1, 2, true), Out_of_range_exception);
    EXPECT_THROW(line.remove_point(0, 3), Out_of_range_exception);
    EXPECT_THROW(line.get_path_size(1), Out_of_range_exception);
    EXPECT_THROW(line.get_path_start(-1), Out_of_range_exception);
    EXPECT_THROW(empty.remove_point(-1), Out_of_range_exception);
    EXPECT_THROW(empty.remove_path(-1), Invalid_argument_exception);
    EXPECT_THROW(empty.reverse_path(-1), Invalid_argument_exception);
    // An empty envelope throws nothing but must add no path either.
    line.add_envelope(Envelope_2D{}, false);
    EXPECT_TRUE(line.equals(before));
    EXPECT_EQ(line.get_path_count(), 1);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
