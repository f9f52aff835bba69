// The effects that give a path another shape as a whole.

#include "core/cim_rasterizer/effects/carto_operator.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/operators/operator_generalize.h"
#include "core/geometry/operators/operator_offset.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_union.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using Offset_join = Geometry::Operator_offset::Join_type;
using Points = std::vector<Point_2D>;

constexpr double flatten_error = 0.03; // points

// Runs a geometry operator on that many vertices. Its work also grows with the crossings of its
// paths, which can make it take minutes. Then it is given up, and the result is `otherwise`: a line
// shows better without the effect than not at all. Whoever only measures pays for every step.
template <class Operation>
Geometry_ptr unless_endless(const Geometry_ptr& otherwise, std::int64_t vertices,
                            Operation operation) {
    struct Is_endless {};
    struct Steps {
        std::int64_t paid; // by the vertices; few paths need a fifth of that
        // With 4000 vertices, 1100 steps are paid and these 1000 may follow at a price. Step 2101
        // gives up.
        std::int64_t more = 1000;
    };
    // At this price the 1000 further steps use up at most an eighth of the default limit.
    constexpr std::int64_t units_per_step = Drawing_limit::default_units / 8000;

    Geometry::Progress_tracker tracker(
        std::make_shared<Steps>(100 + vertices / 4), [](const std::shared_ptr<void>& context) {
            Steps& steps = *std::static_pointer_cast<Steps>(context);
            // While Measuring_limit is active no step counts as paid, so the operation gets just
            // the 1000 steps that cost units.
            const bool is_paid = --steps.paid >= 0 && !Measuring_limit::is_active();
            // A paid step asks the limit too, at a price of 0, so that a refusal stops the
            // operation.
            if (!Drawing_limit::spend(is_paid ? 0 : units_per_step) ||
                (!is_paid && --steps.more < 0))
                throw Is_endless();
        });
    try {
        return operation(&tracker);
    } catch (const Is_endless&) {
        Drawing_limit::note_omission();
        return otherwise;
    }
}

// In a path that is small beside its offset, the joins of all vertices cross. Without vertices that
// nobody can see, there are few enough.
Geometry_ptr without_invisible_detail(const std::shared_ptr<Multi_path>& paths, double scale) {
    constexpr std::int64_t few_vertices = 1000;
    if (paths->get_point_count() <= few_vertices)
        return paths;
    static const auto generalize = Geometry::Operator_generalize::local();
    const Envelope_2D box = paths->get_envelope_2D();
    const double size = std::max(box.get_width(), box.get_height());
    // The second bound keeps the shape of small paths. At scale 1 a path of size 2 gets a
    // tolerance of about 0.008; from size 7.68 up it is 0.03.
    return generalize->execute(paths, std::min(flatten_error * scale, size / 256), false, nullptr);
}

// A positive distance moves a path to its right. Null if nothing is left.
std::shared_ptr<Multi_path> offset_paths(const std::shared_ptr<Multi_path>& paths, double distance,
                                         Offset_join join, double scale) {
    constexpr double bevel_ratio = 4;

    // Squaring turns away not only NaN and infinity but also a distance like 1e200, whose square
    // overflows. The limit is asked last, so input that is turned away costs nothing.
    if (!paths || !std::isfinite(distance * distance) ||
        !Drawing_limit::spend(paths->get_point_count() * 4))
        return nullptr;
    static const auto offset = Geometry::Operator_offset::local();
    const Geometry_ptr visible = without_invisible_detail(paths, scale);
    // The simplified path is the input, the measure of the paid steps and the fallback. When the
    // operation is given up, the caller gets a path that has not moved.
    const Geometry_ptr result =
        unless_endless(visible, to_multi_path(visible)->get_point_count(),
                       [&](Geometry::Progress_tracker* tracker) {
                           // The tolerance grows with the distance. At scale 1 it is 0.03 up to a
                           // distance of 300, and 0.1 at 1000.
                           return offset->execute(
                               visible, nullptr, distance, join, bevel_ratio,
                               std::max(flatten_error * scale, 1e-4 * std::abs(distance)), tracker);
                       });
    return result && !result->is_empty() ? to_multi_path(result) : nullptr;
}

// Null if nothing is left.
Geometry_ptr subtract(const Geometry_ptr& area, std::vector<Geometry_ptr> holes) {
    // The vertices are counted first, because the operation below moves the holes into its cursor.
    // It can therefore run only once.
    std::int64_t vertices = to_multi_path(area)->get_point_count();
    for (const Geometry_ptr& hole : holes)
        vertices += to_multi_path(hole)->get_point_count();
    static const auto unite = Geometry::Operator_union::local();
    static const auto difference = Geometry::Operator_difference::local();
    const Geometry_ptr rest =
        unless_endless(area, vertices, [&](Geometry::Progress_tracker* tracker) {
            const auto cursor =
                std::make_shared<Geometry::Simple_geometry_cursor>(std::move(holes));
            // Holes may overlap, so they are merged before they are taken away. Null means that
            // there was nothing to merge.
            const Geometry_ptr united = unite->execute(cursor, nullptr, tracker)->next();
            return united ? difference->execute(area, united, nullptr, tracker) : area;
        });
    return rest->is_empty() ? nullptr : rest;
}

// This is a line's left and right edge, each with at least one segment.
struct Band {
    // Both edges run in the direction of the line, so a walk around the band takes one of them
    // backwards.
    Points left;
    Points right;
};

// Moves the line by half the width to each side. A line from 0,0 to 4,0 with width 2 gets edges at
// y = 1 on the left and y = -1 on the right.
std::optional<Band> widen(const std::shared_ptr<Multi_path>& line, double width, Offset_join join,
                          double scale) {
    const auto edge = [&](double distance) {
        const auto moved = offset_paths(line, distance, join, scale);
        const auto points = moved ? moved->get_path_points(0) : std::span<const Point_2D>();
        return Points(points.begin(), points.end());
    };
    Band band{edge(-width / 2), edge(width / 2)};
    // beside_end reads the last two points of an edge, so a shorter edge must not get through.
    if (band.left.size() < 2 || band.right.size() < 2)
        return {};
    return band;
}

// The point that lies that far to the right of an edge's end.
Point_2D beside_end(const Points& edge, double distance) {
    const Point_2D along = (edge.back() - edge[edge.size() - 2]).get_unit_vector();
    // This turns the direction a quarter clockwise: 1,0 becomes 0,-1. A negative distance leads to
    // the left, as from 6,2 by -2 to 6,4.
    return edge.back() + Point_2D{along.y, -along.x} * distance;
}

// This collects the vertices of one open path.
class Outline_builder {
public:
    void add(Point_2D point) { points_.push_back(point); }
    void add(const Points& points) { points_.insert(points_.end(), points.begin(), points.end()); }
    void add_reversed(const Points& points) {
        points_.insert(points_.end(), points.rbegin(), points.rend());
    }

    // Makes the vertex that is added next a control point.
    Outline_builder& control() {
        // The next vertex will have the present count as its index. An add has to follow; if it
        // adds a whole edge, the edge's first vertex is marked.
        marks_.push_back(std::ssize(points_));
        return *this;
    }
    void mark_last() { marks_.push_back(std::ssize(points_) - 1); }

    std::shared_ptr<Polyline> build() const {
        auto line = std::make_shared<Polyline>();
        line->add_path(points_);
        for (const std::int64_t vertex : marks_)
            mark_control_point(*line, vertex);
        return line;
    }

private:
    Points points_;
    std::vector<std::int64_t> marks_;
};

constexpr unsigned any_paths = Path_source::polylines | Path_source::polygons |
                               Path_source::envelopes | Path_source::with_holes;

// Marks the inner vertices at which a copy of the path bends sharply. The ends are never marked.
class Operator_add_ctrl_pts_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_add_ctrl_pts_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, any_paths | Path_source::keep_curves),
          least_turn_(to_radians(180 - input.properties.get_as_double(
                                           Properties::Add_control_points::angle_tolerance))) {}

private:
    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        auto copy = copy_path(paths, path);
        const auto vertices = get_path_vertices(*copy, 0);
        if (vertices.size() < 2)
            return nullptr;
        for (std::size_t i = 1; i + 1 < vertices.size(); ++i) {
            const double turn =
                Point_2D::calculate_angle(vertices[i].point - vertices[i - 1].point,
                                          vertices[i + 1].point - vertices[i].point);
            // The turn is 0 where the path goes straight on. With a tolerance of 120 degrees
            // least_turn_ is 60, so corners narrower than 120 are marked, to either side.
            if (std::abs(turn) > least_turn_)
                mark_control_point(*copy, vertices[i].index);
        }
        return copy;
    }

    double least_turn_;
};

// Draws the outline of an arrow around a line as one polyline, with the tip on the line's last
// point.
class Operator_arrow_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_arrow_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, Path_source::polylines),
          width_(input.get_length(Properties::Arrow::width)), scale_(input.scale),
          type_(input.properties.get_as_enum<Type>(Properties::Arrow::type)) {}

private:
    using Type = Properties::Arrow::Type;

    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        // The cut and reverse effects below hand this factor on, so that an arrow made after them
        // still finds it.
        const double width = width_ * get_arrow_width_factor(paths);
        return type_ == Type::crossed ? crossed_arrow_(paths, path, width)
                                      : simple_arrow_(paths, path, width);
    }

    std::optional<Band> shaft_(const Multi_path& paths, std::int64_t path, double length,
                               double width) const {
        return widen(get_sub_curve(paths, path, 0, length), width, Offset_join::round, scale_);
    }

    // The head is as long as the shaft is wide, and twice as wide.
    Geometry_ptr simple_arrow_(const Multi_path& paths, std::int64_t path, double width) const {
        const double length = paths.calculate_path_length_2D(path);
        // A wide arrow on a short line is narrowed, so that the shaft keeps at least half the
        // length. Width 6 on length 10 becomes 5.
        width = std::min(width, length / 2);
        const auto shaft = shaft_(paths, path, length - width, width);
        if (!shaft)
            return nullptr;

        const bool is_closed = type_ == Type::block;
        // With width 4 on a line from 0,0 to 10,0 the shaft ends at x = 6. The outline runs from
        // 0,2 to 6,2, out to 6,4, to the tip at 10,0, then by 6,-4 and 6,-2 back to 0,-2.
        Outline_builder outline;
        (is_closed ? outline.control() : outline).add(shaft->left);
        outline.control().add(beside_end(shaft->left, -width / 2));
        outline.control().add(paths.get_path_points(path).back());
        outline.control().add(beside_end(shaft->right, width / 2));
        outline.add_reversed(shaft->right);
        // A block arrow has control points at its start too: its first vertex, marked above, and
        // the last one of the right edge. Then the first point is repeated to close the outline.
        if (is_closed) {
            outline.mark_last();
            outline.add(shaft->left.front());
        }
        return outline.build();
    }

    // The edges cross at 60 degrees before they meet the head.
    Geometry_ptr crossed_arrow_(const Multi_path& paths, std::int64_t path, double width) const {
        using std::numbers::sqrt3;
        const double length = paths.calculate_path_length_2D(path);
        // This leaves the part before the crossing at least as long as the arrow is wide. On
        // length 10 the width is at most 2.68, and 10 - 2.73 * 2.68 leaves 2.68.
        width = std::min(width, length / (2 + sqrt3));
        const auto before = shaft_(paths, path, length - (1 + sqrt3) * width, width);
        const auto behind = shaft_(paths, path, length - width, width);
        // The crossing lies halfway between the two band ends, sqrt3 / 2 widths from each. Over
        // that way an edge moves sideways by half a width, which is 30 degrees to the line and 60
        // between the edges.
        const auto crossing = get_point_along(paths, path, length - (1 + sqrt3 / 2) * width);
        if (!before || !behind || !crossing)
            return nullptr;

        Outline_builder outline;
        // The outline starts on the right edge, changes to the left side at the crossing, goes
        // around the head and returns through the same point to the left edge.
        outline.add(before->right);
        outline.mark_last();
        outline.control().add(crossing->point);
        outline.add(behind->left.back());
        outline.control().add(beside_end(behind->left, -width / 2));
        outline.control().add(paths.get_path_points(path).back());
        outline.control().add(beside_end(behind->right, width / 2));
        outline.add(behind->right.back());
        outline.control().add(crossing->point);
        outline.control().add_reversed(before->left);
        return outline.build();
    }

    double width_;
    double scale_;
    Type type_;
};

// Takes a piece off each end of a line, or with invert keeps just those pieces. Negative cuts
// count as 0.
class Operator_cut_curve_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_cut_curve_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, Path_source::polylines),
          begin_cut_(std::max(0.0, input.get_length(Properties::Cut_curve::begin_cut))),
          end_cut_(std::max(0.0, input.get_length(Properties::Cut_curve::end_cut))),
          invert_(input.properties.get_as_boolean(Properties::Cut_curve::invert)) {}

private:
    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        const double factor = get_arrow_width_factor(paths);
        const double length = paths.calculate_path_length_2D(path);
        const double from = begin_cut_ * factor;
        const double to = length - end_cut_ * factor;

        auto result = std::make_shared<Polyline>();
        if (!invert_) {
            append_sub_curve(*result, paths, path, from, to);
        } else if (from >= to) {
            // The two pieces touch or overlap and cover the whole path. Adding both would draw the
            // overlap twice.
            result->add_path(paths, path, true);
        } else {
            append_sub_curve(*result, paths, path, 0, from);
            // The end piece is turned to run inwards, from 10,0 to 7,0 for a cut of 3. Without the
            // check, the first piece would be turned when no end piece was added.
            if (append_sub_curve(*result, paths, path, to, length))
                result->reverse_path(result->get_path_count() - 1);
        }
        // The result is a new polyline, so the factor has to be passed on by hand.
        if (factor != 1)
            set_arrow_width_factor(*result, factor);
        return result->is_empty() ? nullptr : result;
    }

    double begin_cut_;
    double end_cut_;
    bool invert_;
};

// Replaces a line by the straight connection of its ends with a jog in it. The vertices between
// the ends are dropped.
class Operator_jog_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_jog_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, Path_source::polylines | Path_source::keep_curves) {
        const double angle =
            to_radians(90 - input.properties.get_as_double(Properties::Jog::angle));
        // At angle 0 the jog points along y, so length 2 gives the half jog 0,1. The sign of the
        // length has no effect.
        half_jog_ = Point_2D{std::cos(angle), std::sin(angle)} *
                    std::abs(input.get_length(Properties::Jog::length) / 2);
        share_ =
            std::clamp(input.properties.get_as_double(Properties::Jog::position), 20., 80.) / 100;
    }

private:
    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        const auto points = paths.get_path_points(path);
        if (points.size() < 2 || paths.calculate_path_length_2D(path) == 0)
            return nullptr;
        const Point_2D middle = points.front() + (points.back() - points.front()) * share_;
        auto line = std::make_shared<Polyline>();
        line->add_path(
            std::array{points.front(), middle - half_jog_, middle + half_jog_, points.back()});
        // The next path gets the mirrored jog. A path turned away above does not count. The result
        // thus depends on the order of the paths.
        half_jog_.y = -half_jog_.y;
        return line;
    }

    Point_2D half_jog_; // mirrored from path to path
    double share_;      // of the chord, before the jog
};

// Makes parallels of each path, at 1, 2, 3 and more steps from it. process_path sets repeat_path_
// to get the same path again, and done_ holds the number of the current copy, for process_holes
// too.
class Operator_offset_curve_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_offset_curve_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, any_paths),
          step_(input.get_length(Properties::Offset::offset)), scale_(input.scale),
          join_(to_join_(input.properties.get_as_enum<Method>(Properties::Offset::method))),
          count_(input.properties.get_as_integer(Properties::Offset::count)) {}

private:
    using Method = Properties::Offset::Method;

    static Offset_join to_join_(Method method) {
        return method == Method::mitered    ? Offset_join::miter
               : method == Method::bevelled ? Offset_join::bevel
               : method == Method::rounded  ? Offset_join::round
                                            : Offset_join::square;
    }

    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        constexpr std::int32_t near_copies = 16;

        // The further out a copy lies, the more of it loops and has to be cut away.
        done_ = repeat_path_ ? done_ + 1 : 1;
        // From copy 17 on there is an extra price that rises with the number: copy 20 of a path of
        // size 100 costs 16000 units.
        if (done_ > near_copies && !Drawing_limit::spend(paths.get_path_size(path) * done_ * 8)) {
            repeat_path_ = false;
            return nullptr;
        }
        // Each copy is made from the original path and not from the copy before, so errors do not
        // add up.
        auto result = offset_paths(copy_path(paths, path), -step_ * done_, join_, scale_);
        // Once a copy has vanished, no further one is tried. A count of 0 or less still gives one
        // copy.
        repeat_path_ = result && done_ < count_;
        return result;
    }

    // Holes that grow may run into each other, and through the ring around them.
    Geometry_ptr process_holes(Geometry_ptr area, const Multi_path& paths, std::int64_t first,
                               std::int64_t end) override {
        const bool is_reversed = area->calculate_area_2D() < 0;
        std::vector<Geometry_ptr> holes;
        // The holes move by the same signed distance as the ring. As they run the other way round,
        // they shrink when it grows. Those that vanish are left out.
        for (std::int64_t path = first; path < end; ++path)
            if (auto hole = offset_paths(copy_path(paths, path), -step_ * done_, join_, scale_))
                holes.push_back(std::move(hole));
        // Here the holes do not grow, so they stay apart and adding them is enough. A ring of area
        // 400 with a hole of 16, both square, gives 484 - 4 at offset 1.
        if ((step_ >= 0) != is_reversed) {
            for (const Geometry_ptr& hole : holes)
                to_multi_path(area)->add(*to_multi_path(hole), false);
            return area;
        }
        if (!Drawing_limit::spend(to_multi_path(area)->get_point_count() * 4))
            return nullptr;
        // The overlay gets all rings in the same direction, as areas of their own, so either the
        // outer ring or the holes are reversed. The vector copies only pointers; the rings
        // themselves change.
        for (const Geometry_ptr& ring : is_reversed ? std::vector{area} : holes)
            to_multi_path(ring)->reverse_all_paths();
        return subtract(area, std::move(holes));
    }

    double step_; // to the left
    double scale_;
    Offset_join join_;
    std::int32_t count_;
    std::int32_t done_ = 0;
};

// The band is as wide at its end as at its start.
class Operator_tapered_polygon_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_tapered_polygon_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, Path_source::polylines),
          width_(input.get_length(Properties::Tapered_polygon::from_width)), scale_(input.scale) {}

private:
    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        auto band = widen(copy_path(paths, path), width_, Offset_join::miter, scale_);
        if (!band)
            return nullptr;
        // Left edge forwards and right edge backwards make one ring: 0,1 4,1 4,-1 0,-1 for width 2
        // on length 4.
        band->left.insert(band->left.end(), band->right.rbegin(), band->right.rend());
        auto polygon = std::make_shared<Polygon>();
        polygon->add_path(band->left);
        return polygon;
    }

    double width_;
    double scale_;
};

// This runs a function on whole geometries, and passes over those that it makes nothing of.
template <class Function>
class Whole_geometry_cursor final : public Geometry_cursor {
public:
    Whole_geometry_cursor(std::shared_ptr<Geometry_cursor> input, Function function)
        : input_(std::move(input)), function_(function) {}

    Geometry_ptr next() override {
        while (const Geometry_ptr geometry = input_ ? input_->next() : nullptr)
            if (Geometry_ptr result = geometry->is_empty() ? nullptr : function_(geometry))
                return result;
        return nullptr;
    }
    // This is the ID of the geometry read last, which is the one behind the latest result.
    std::int64_t get_geometry_ID() const override {
        return input_ ? input_->get_geometry_ID() : -1;
    }

private:
    std::shared_ptr<Geometry_cursor> input_;
    Function function_;
};

template <class Function>
std::shared_ptr<Geometry_cursor> for_each_geometry(const Operator_input& input, Function function) {
    return std::make_shared<Whole_geometry_cursor<Function>>(input.geometries, function);
}

} // namespace

std::shared_ptr<Geometry_cursor> Carto_operator::add_control_points(const Operator_input& input) {
    return std::make_shared<Operator_add_ctrl_pts_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::arrow(const Operator_input& input) {
    return std::make_shared<Operator_arrow_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::cut_curve(const Operator_input& input) {
    return std::make_shared<Operator_cut_curve_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::jog(const Operator_input& input) {
    return std::make_shared<Operator_jog_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::offset_curve(const Operator_input& input) {
    return std::make_shared<Operator_offset_curve_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::tapered_polygon(const Operator_input& input) {
    return std::make_shared<Operator_tapered_polygon_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::reverse(const Operator_input& input) {
    const bool reverses = input.properties.get_as_boolean(Properties::Reverse::reverse);
    return for_each_geometry(input, [reverses](const Geometry_ptr& geometry) -> Geometry_ptr {
        if (geometry->get_geometry_type() != Geometry_type::GEOMETRY_POLYLINE)
            return nullptr;
        const auto& line = static_cast<const Polyline&>(*geometry);
        auto copy = std::make_shared<Polyline>(line);
        if (reverses) {
            copy->reverse_all_paths();
            // The factor is read from the line as it was before the reversal. A line without this
            // attribute gets none.
            if (copy->has_attribute(Geometry::Semantics::TEXTURE_1D))
                set_arrow_width_factor(*copy, get_arrow_width_factor(line));
        }
        return copy;
    });
}

std::shared_ptr<Geometry_cursor> Carto_operator::rotate(const Operator_input& input) {
    const double angle = to_radians(input.properties.get_as_double(Properties::Rotate::angle));
    return for_each_geometry(input, [angle](const Geometry_ptr& geometry) -> Geometry_ptr {
        const Geometry_type type = geometry->get_geometry_type();
        // A point is its own centre, so it passes unchanged, even when the angle is not finite.
        if (type == Geometry_type::GEOMETRY_POINT)
            return geometry;
        if (!Geometry::Geometry::is_multi_vertex(type) || !std::isfinite(angle))
            return nullptr;
        Transformation_2D rotation;
        // The centre is that of the bounding box: a line from 0,0 to 4,0 turned by 90 degrees runs
        // from 2,-2 to 2,2.
        rotation.set_rotate(std::cos(angle), std::sin(angle),
                            geometry->get_envelope_2D().get_center());
        Geometry_ptr copy = geometry->clone();
        copy->apply_transformation(rotation);
        return copy;
    });
}

} // namespace Vorl_runtimecore::Cim_rasterizer
