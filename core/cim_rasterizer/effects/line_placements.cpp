// The placements of markers on paths.

#include "core/cim_rasterizer/effects/carto_operator.h"
#include "core/cim_rasterizer/effects/geometry_walker.h"
#include "core/cim_rasterizer/model/property_indexes.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using Marker_place = std::optional<Transformation_2D>;

constexpr unsigned lines_and_rings = Path_source::polylines | Path_source::polygons;

// A marker at the point, or that far to its left, and turned along the path if wanted.
Transformation_2D stand_at(const Path_location& at, bool angle_to_line, double offset = 0,
                           double size = 1) {
    // The unit direction gives the cosine and sine of the turn. The offset goes to its left: for
    // the direction (0, 1) and an offset of 2, the marker moves by (-2, 0). The size scales the
    // marker but not its offset.
    const auto [c, s] = angle_to_line ? at.direction : Point_2D{1, 0};
    return {c * size, -s * size, at.point.x - offset * s,
            s * size, c * size,  at.point.y + offset * c};
}

// The first call for a path starts a walk with a special first step; later ones find repeat_path_
// set and take the pattern's next value. Pattern and walker have to advance together.
class Operator_along_line_cursor final : public Path_transformation_cursor {
public:
    explicit Operator_along_line_cursor(const Operator_input& input)
        : Path_transformation_cursor(input, lines_and_rings), window_(input.window) {
        using namespace Properties::Along_line;
        endings_ = input.properties.get_as_enum<Endings>(endings);
        angle_to_line_ = input.properties.get_as_boolean(angle_to_line);
        offset_along_line_ = input.get_length(offset_along_line);
        custom_ending_offset_ = input.get_length(custom_ending_offset);
        offset_ = input.get_length(offset);
        pattern_.init(input.properties.get_as_double_array(placement_template), false, true);
        // Checked before scaling, so the limit is in points. The negated comparison also catches
        // NaN; an emptied pattern makes start_walk_ refuse the path.
        if (!(pattern_.length() >= Dash_pattern::finest_length))
            pattern_.set_empty();
        pattern_.scale(input.scale);
    }

private:
    using Endings = Properties::Along_line::Endings;

    Marker_place process_path(const Multi_path& paths, std::int64_t path) override {
        const bool is_ring = paths.get_geometry_type() == Geometry_type::GEOMETRY_POLYGON;
        // A ring has no free ends at which to leave a gap.
        const Endings endings =
            is_ring && endings_ == Endings::with_full_gap ? Endings::with_markers : endings_;
        // The jump goes by whole periods, so the pattern's next value still fits the place.
        if (repeat_path_)
            walker_.skip_unseen();
        else if (!start_walk_(paths, path, endings))
            return {};

        const auto at =
            walker_.next_point(repeat_path_ ? pattern_.next_value() : get_first_step_(endings));
        repeat_path_ = at && !walker_.is_path_end();
        // A marker on the path's end is dropped where the full gap must stay free, or where a
        // ring's marker at distance 0 already stands.
        const bool end_stays_free =
            endings == Endings::with_full_gap || (endings == Endings::with_markers && is_ring);
        if (!at || (walker_.is_path_end() && end_stays_free))
            return {};
        return stand_at(*at, angle_to_line_, offset_);
    }

    bool start_walk_(const Multi_path& paths, std::int64_t path, Endings endings) {
        // last_value below needs a pattern that isn't empty.
        if (!(pattern_.length() > 0))
            return false;
        // The walker fits the pattern between these offsets, so they are set before its init. A
        // custom offset is split evenly between both ends.
        pattern_.end_offset = endings == Endings::with_full_gap ? pattern_.last_value()
                              : endings == Endings::custom      ? custom_ending_offset_ / 2
                                                                : 0;
        pattern_.reset();
        if (!walker_.init(paths, path, pattern_, true))
            return false;
        // init drops the window of the path before.
        walker_.set_window(window_);
        return true;
    }

    double get_first_step_(Endings endings) {
        if (endings == Endings::with_markers)
            return 0;
        if (endings == Endings::with_full_gap)
            return pattern_.last_value();
        // Half the last value goes before the first marker and half after the last one: the values
        // 10 and 20 on a length of 60 give markers at 10, 20, 40 and 50.
        if (endings != Endings::no_constraint && endings != Endings::custom)
            return pattern_.last_value() / 2;
        // Starts the pattern at or before the path's start and runs it up to the path. With the
        // values 10 and 20 and an offset of 5, the phase of -5 is 25, and the step goes from -25
        // over -15 to 5. process_path then goes on with the 10.
        double step = -pattern_.get_phase(-offset_along_line_);
        while (step < 0)
            step += pattern_.next_value();
        return step;
    }

    Envelope_2D window_;
    Endings endings_;
    bool angle_to_line_;
    double offset_along_line_;
    double custom_ending_offset_;
    double offset_;
    Dash_pattern pattern_;
    Geometry_walker walker_;
};

// The markers point away from the line.
class Operator_at_extremities_cursor final : public Path_transformation_cursor {
public:
    explicit Operator_at_extremities_cursor(const Operator_input& input)
        : Path_transformation_cursor(input, Path_source::polylines) {
        using namespace Properties::At_extremities;
        ends_ = input.properties.get_as_enum<Placement>(placement);
        offset_along_line_ = input.get_length(offset_along_line);
        angle_to_line_ = input.properties.get_as_boolean(angle_to_line);
    }

private:
    using Placement = Properties::At_extremities::Placement;

    Marker_place process_path(const Multi_path& paths, std::int64_t path) override {
        if (ends_ < Placement::both || ends_ >= Placement::none)
            return {};
        // For both ends, the first call takes the start and sets repeat_path_; the second finds it
        // set, takes the end and clears it. As this precedes the lookup, a start without a point
        // doesn't cost the end its marker.
        const bool at_end = repeat_path_ || ends_ == Placement::just_end;
        repeat_path_ = ends_ == Placement::both && !at_end;
        const double factor = get_arrow_width_factor(paths);
        const auto at = get_point_along(paths, path, offset_along_line_ * factor,
                                        at_end ? Measured_from::end : Measured_from::start);
        if (!at)
            return {};
        // The direction found leads into the line from either end, so its opposite points
        // outwards.
        return stand_at({at->point, -at->direction}, angle_to_line_, 0, factor);
    }

    Placement ends_;
    double offset_along_line_;
    bool angle_to_line_;
};

// Each position is the distance from the marker before.
class Operator_decorations_cursor final : public Path_transformation_cursor {
public:
    explicit Operator_decorations_cursor(const Operator_input& input)
        : Path_transformation_cursor(input, lines_and_rings), scale_(input.scale) {
        using namespace Properties::Decorations;
        begin_position_ = input.get_length(begin_position);
        end_position_ = input.get_length(end_position);
        offset_ = input.get_length(offset);
        angle_to_line_ = input.properties.get_as_boolean(angle_to_line);
        flip_next_ = input.properties.get_as_boolean(flip_first);
        flip_all_ = input.properties.get_as_boolean(flip_all);
        as_ratio_ = input.properties.get_as_boolean(position_as_ratio);
        positions_ = input.properties.get_as_double_array(positions);
    }

private:
    Marker_place process_path(const Multi_path& paths, std::int64_t path) override {
        if (!repeat_path_) {
            available_ = paths.calculate_path_length_2D(path) - begin_position_ - end_position_;
            next_ = 0;
            // With an empty pattern and no adjusting, steps are plain distances on the path.
            if (available_ < 0 || positions_.empty() || !walker_.init(paths, path, {}, false))
                return {};
        }
        // The begin offset goes into the first step alone. With 100 available, a begin offset of
        // 10 and two ratios of 0.25, the steps are 35 and 25, and the markers stand at 35 and 60.
        const double step = (next_ == 0 ? begin_position_ : 0) +
                            std::abs(positions_[next_]) * (as_ratio_ ? available_ : scale_);
        using End_type = Geometry_walker::End_type;
        // A turned marker that would overshoot stands at the end; an unturned one is left out,
        // which finishes the path.
        const auto at = walker_.next_point(step, angle_to_line_ ? End_type::stop : End_type::fail);
        repeat_path_ = at && ++next_ < positions_.size();
        if (!at)
            return {};
        Transformation_2D place = stand_at(*at, angle_to_line_, offset_);
        // flip_next_ is cleared once read, so it works for one marker per cursor. With flip_all_
        // set as well, that marker stays as it is and the others turn. The matrix is a half turn,
        // not a mirroring.
        if (flip_all_ != std::exchange(flip_next_, false))
            place.mul_left({-1, 0, 0, 0, -1, 0});
        return place;
    }

    double scale_;
    double begin_position_;
    double end_position_;
    double offset_;
    bool angle_to_line_;
    bool flip_next_;
    bool flip_all_;
    bool as_ratio_;
    std::vector<double> positions_;
    Geometry_walker walker_;
    double available_ = 0;
    std::size_t next_ = 0;
};

// Places one marker on a path, or none if the distance reaches past it. On a length of 100, an
// offset of 10 and a factor of 2 put it at 20, 70 or 80 for the beginning, the middle or the end.
class Operator_on_line_cursor final : public Path_transformation_cursor {
public:
    explicit Operator_on_line_cursor(const Operator_input& input)
        : Path_transformation_cursor(input, lines_and_rings) {
        using namespace Properties::On_line;
        offset_ = input.get_length(start_point_offset);
        origin_ = input.properties.get_as_enum<Relative_to>(relative_to);
        angle_to_line_ = input.properties.get_as_boolean(angle_to_line);
    }

private:
    using Relative_to = Properties::On_line::Relative_to;

    Marker_place process_path(const Multi_path& paths, std::int64_t path) override {
        const double factor = get_arrow_width_factor(paths);
        const double distance = offset_ * factor;
        std::optional<Path_location> at;
        if (origin_ == Relative_to::beginning) {
            at = get_point_along(paths, path, distance);
        } else if (origin_ == Relative_to::middle) {
            at = get_point_along(paths, path, paths.calculate_path_length_2D(path) / 2 + distance);
        } else if (origin_ == Relative_to::end) {
            // Seen from the end, the direction runs backwards; reversing it lets the marker follow
            // the path.
            if ((at = get_point_along(paths, path, distance, Measured_from::end)))
                at->direction = -at->direction;
        }
        return at ? Marker_place(stand_at(*at, angle_to_line_, 0, factor)) : std::nullopt;
    }

    double offset_;
    Relative_to origin_;
    bool angle_to_line_;
};

class Operator_on_vertices_cursor final : public Path_transformation_cursor {
public:
    explicit Operator_on_vertices_cursor(const Operator_input& input)
        : Path_transformation_cursor(input, lines_and_rings | Path_source::keep_curves) {
        using namespace Properties::On_vertices;
        on_end_points_ = input.properties.get_as_boolean(end_points);
        on_control_points_ = input.properties.get_as_boolean(control_points);
        on_regular_vertices_ = input.properties.get_as_boolean(regular_vertices);
        angle_to_line_ = input.properties.get_as_boolean(angle_to_line);
    }

private:
    Marker_place process_path(const Multi_path& paths, std::int64_t path) override {
        const bool is_closed = paths.is_closed_path(path);
        if (!repeat_path_) {
            vertices_ = get_path_vertices(paths, path);
            // A closed path repeats its first vertex as its last, so starting at 1 meets it once,
            // between the last segment and the first.
            next_ = is_closed ? 1 : 0;
            if (vertices_.size() < 2)
                return {};
        }
        const std::size_t i = next_++;
        const std::size_t last = vertices_.size() - 1;
        // Set before the choices below, so that a vertex without a marker doesn't end the path.
        repeat_path_ = i < last;

        const Point_2D point = vertices_[i].point;
        if (!is_closed && (i == 0 || i == last)) {
            if (!on_end_points_)
                return {};
            return stand_at({point, get_direction_(i == 0 ? 0 : last - 1)}, angle_to_line_);
        }
        if (!(vertices_[i].is_control_point ? on_control_points_ : on_regular_vertices_))
            return {};
        const Point_2D before = get_direction_(i - 1);
        // Two unit vectors add up to the bisector: (1, 0) and then (0, 1) give 45 degrees. The
        // modulo wraps the closing vertex of a ring to segment 0.
        const Point_2D sum = before + get_direction_(i % last);
        // Where the path goes straight back, the two cancel out and have no unit vector; the left
        // normal of the segment before is used instead.
        const bool turns_back = sum.sqr_length() < 1e-24;
        return stand_at({point, turns_back ? Point_2D{-before.y, before.x} : sum.get_unit_vector()},
                        angle_to_line_);
    }

    // get_path_vertices merges equal neighbours, so no segment has a length of zero.
    Point_2D get_direction_(std::size_t segment) const {
        return (vertices_[segment + 1].point - vertices_[segment].point).get_unit_vector();
    }

    bool on_end_points_;
    bool on_control_points_;
    bool on_regular_vertices_;
    bool angle_to_line_;
    std::vector<Path_vertex> vertices_;
    std::size_t next_ = 0;
};

} // namespace

std::shared_ptr<Transformation_cursor> Carto_operator::along_line(const Operator_input& input) {
    return std::make_shared<Operator_along_line_cursor>(input);
}

std::shared_ptr<Transformation_cursor> Carto_operator::at_extremities(const Operator_input& input) {
    return std::make_shared<Operator_at_extremities_cursor>(input);
}

std::shared_ptr<Transformation_cursor> Carto_operator::decorations(const Operator_input& input) {
    return std::make_shared<Operator_decorations_cursor>(input);
}

std::shared_ptr<Transformation_cursor> Carto_operator::on_line(const Operator_input& input) {
    return std::make_shared<Operator_on_line_cursor>(input);
}

std::shared_ptr<Transformation_cursor> Carto_operator::on_vertices(const Operator_input& input) {
    return std::make_shared<Operator_on_vertices_cursor>(input);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
