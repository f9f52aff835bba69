// The placements of markers on points and in polygons.

#include "core/cim_rasterizer/effects/carto_operator.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/geometry/model/point.h"
#include "core/geometry/operators/operator_label_point.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

Transformation_2D translation_to(Point_2D point) {
    return {1, 0, point.x, 0, 1, point.y};
}

// Passes over other geometries, empty polygons and those whose length isn't finite; null means
// that the input has ended.
Geometry_ptr next_polygon(Geometry_cursor& input) {
    while (Geometry_ptr geometry = input.next())
        if (geometry->get_geometry_type() == Geometry_type::GEOMETRY_POLYGON &&
            !geometry->is_empty() && std::isfinite(geometry->calculate_length_2D()))
            return geometry;
    return nullptr;
}

// This cursor ends at the first geometry that is no point or multipoint.
class Operator_on_point_cursor final : public Transformation_cursor {
public:
    explicit Operator_on_point_cursor(const Operator_input& input)
        : input_(input.geometries), offset_{input.properties.get_as_double(
                                                Properties::On_point::x_offset),
                                            input.properties.get_as_double(
                                                Properties::On_point::y_offset)} {}

    bool supports_world_anchor() const override { return true; }

    std::optional<Transformation_2D> next() override {
        Point_2D anchor{};
        return next(anchor) ? std::optional(translation_to(anchor + offset_)) : std::nullopt;
    }

    std::optional<Transformation_2D> next(Point_2D& anchor) override {
        // An empty geometry leaves points_ as it was, so the loop asks for another until there is
        // a point or take_geometry_ gives up.
        while (next_ >= points_.size())
            if (!take_geometry_())
                return {};
        anchor = points_[next_++];
        // The anchor is handed out apart from the offset; the other next adds them up into one
        // translation.
        return translation_to(offset_);
    }

private:
    // False ends the cursor; true means that it can look again, not that points were found.
    bool take_geometry_() {
        const Geometry_ptr geometry = input_->next();
        if (!geometry)
            return false;
        if (geometry->is_empty())
            return true;
        if (const auto* point = dynamic_cast<const Geometry::Point*>(geometry.get()))
            points_.assign(1, point->get_xy());
        else if (geometry->get_geometry_type() == Geometry_type::GEOMETRY_MULTI_POINT)
            points_ = static_cast<Geometry::Multi_vertex_geometry&>(*geometry).get_coordinates_2D();
        else
            return false;
        next_ = 0;
        return true;
    }

    std::shared_ptr<Geometry_cursor> input_;
    Point_2D offset_;
    std::vector<Point_2D> points_;
    std::size_t next_ = 0;
};

// The grid is fixed to the origin, so that neighbouring polygons share it. All its points in a box
// around the polygon are handed out: the drawing clips them.
class Operator_inside_polygon_cursor final : public Transformation_cursor {
public:
    explicit Operator_inside_polygon_cursor(const Operator_input& input)
        : input_(input.geometries), window_(input.window) {
        using namespace Properties::Inside_polygon;
        const Point_2D step{input.get_length(step_x), input.get_length(step_y)};
        // Without a positive step in both directions, the divisions below give no usable
        // transformation, and next returns before using it.
        has_grid_ = step.x > 0 && step.y > 0;
        shift_odd_rows_ = input.properties.get_as_boolean(shift_odd_rows);
        // The offset is brought to within half a step: 130 with a step of 100 becomes 30, and 170
        // becomes -30.
        from_grid_ = {step.x, 0,      std::remainder(input.get_length(offset_x), step.x),
                      0,      step.y, std::remainder(input.get_length(offset_y), step.y)};
        const double angle = to_radians(input.properties.get_as_double(grid_angle));
        // to_grid_ undoes from_grid_: it turns back, takes off the offset and divides by the
        // steps. It has to read the offset before from_grid_ is rotated, which turns the offset as
        // well.
        to_grid_.rotate(-angle);
        to_grid_.shift(-from_grid_.xd, -from_grid_.yd);
        to_grid_.scale(1 / step.x, 1 / step.y);
        from_grid_.rotate(angle);
    }

    using Transformation_cursor::next;
    std::optional<Transformation_2D> next() override {
        if (!has_grid_ || !Drawing_limit::spend())
            return {};
        // The row's end is checked before the polygon's, so a finished last row makes row_ pass
        // ymax and brings the next polygon.
        if (column_ > cells_.xmax)
            start_row_(row_ + 1);
        // The negated comparison also holds for NaN, so such bounds lead to the next polygon too.
        while (!(row_ <= cells_.ymax)) {
            const Geometry_ptr polygon = next_polygon(*input_);
            if (!polygon)
                return {};
            cells_ = get_cells_(static_cast<const Polygon&>(*polygon));
            start_row_(cells_.ymin);
        }
        return translation_to(from_grid_.transform({column_++ + (is_shifted_() ? 0.5 : 0), row_}));
    }

private:
    // The range of columns and rows; empty where there are none, or they cannot be counted.
    Envelope_2D get_cells_(const Polygon& polygon) const {
        // In grid coordinates the steps are 1 and the angle is gone, so whole numbers are the
        // grid's points. An empty window doesn't narrow the box.
        Envelope_2D box;
        for (const Point_2D point : polygon.get_points())
            box.merge(to_grid_.transform(point));
        if (Envelope_2D seen = window_; !seen.is_empty()) {
            to_grid_.transform(seen);
            if (!box.intersect(seen))
                return {};
        }
        // Below 1e15 a double still tells whole and half numbers apart, so that column_ can count
        // up by one.
        if (!Envelope_2D{-1e15, -1e15, 1e15, 1e15}.contains(box))
            return {};
        // Rounds to the nearest whole numbers: 2.3 to 5.6 becomes 2 to 6. Points up to half a step
        // outside the box are thus included.
        box.move(0.5, 0.5);
        return {std::floor(box.xmin), std::floor(box.ymin), std::floor(box.xmax),
                std::floor(box.ymax)};
    }

    // fmod keeps the sign, giving -1 for odd rows below zero, so the test is for not being 0.
    bool is_shifted_() const { return shift_odd_rows_ && std::fmod(row_, 2) != 0; }

    void start_row_(double row) {
        row_ = row;
        // The shift to the right would leave a gap at the left, so a shifted row starts one column
        // earlier: with xmin at 2, its first point is at 1.5.
        column_ = cells_.xmin - (is_shifted_() ? 1 : 0);
    }

    std::shared_ptr<Geometry_cursor> input_;
    Envelope_2D window_;
    bool has_grid_;
    bool shift_odd_rows_;
    Transformation_2D from_grid_;
    Transformation_2D to_grid_;
    Envelope_2D cells_;
    double column_ = 0; // whole numbers, which at street zoom outgrow 32 bits
    double row_ = 0;
};

// Method 0 takes the middle of the polygon's box, other methods the label point, whose box is the
// point itself. A polygon for which no place is found is passed over.
class Operator_polygon_center_cursor final : public Transformation_cursor {
public:
    explicit Operator_polygon_center_cursor(const Operator_input& input)
        : input_(input.geometries), offset_{input.get_length(Properties::Polygon_center::offset_x),
                                            input.get_length(Properties::Polygon_center::offset_y)},
          at_label_point_(input.properties.get_as_integer(Properties::Polygon_center::method) !=
                          0) {}

    using Transformation_cursor::next;
    std::optional<Transformation_2D> next() override {
        while (const Geometry_ptr polygon = next_polygon(*input_)) {
            const Geometry_ptr place =
                at_label_point_ ? Geometry::Operator_label_point::local()->execute(polygon, nullptr)
                                : polygon;
            if (place && !place->is_empty())
                return translation_to(place->get_envelope_2D().get_center() + offset_);
        }
        return {};
    }

private:
    std::shared_ptr<Geometry_cursor> input_;
    Point_2D offset_;
    bool at_label_point_;
};

} // namespace

std::shared_ptr<Transformation_cursor> Carto_operator::on_point(const Operator_input& input) {
    return std::make_shared<Operator_on_point_cursor>(input);
}

std::shared_ptr<Transformation_cursor> Carto_operator::inside_polygon(const Operator_input& input) {
    return std::make_shared<Operator_inside_polygon_cursor>(input);
}

std::shared_ptr<Transformation_cursor> Carto_operator::polygon_center(const Operator_input& input) {
    return std::make_shared<Operator_polygon_center_cursor>(input);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
