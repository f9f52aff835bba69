#pragma once

#include "core/geometry/model/point_3d.h"
#include "core/labeling/model/feature_id.h"
#include "core/labeling/model/label_position.h"
#include "core/labeling/model/points.h"

#include <string>
#include <type_traits>

namespace Vorl_runtimecore::Labeling {

// The engine places labels in two dimensions. Only data sources and their records come in three.
enum Dimension { two_dimensions = 2, three_dimensions = 3 };

// This record carries one feature from a data source to the engine, which fills the same one again
// and again. Its geometry is a list of parts: paths, rings or groups of points, in map units.
template <Dimension D>
class Feature_data {
    static constexpr bool is_flat = D == two_dimensions;

public:
    using Point = std::conditional_t<is_flat, Geometry::Point_2D, Geometry::Point_3D>;
    using Part = std::conditional_t<is_flat, Points, std::vector<Point>>;

    const Feature_id& get_id() const { return id_; }
    void set_id(const Feature_id& id) { id_ = id; }

    // What the parts are; `feature_none` leaves it to the label class.
    Label_feature_type get_type() const { return type_; }
    void set_type(Label_feature_type type) { type_ = type; }

    // The size of the feature's symbol on the screen, which point labels keep clear of.
    double get_width_pixel() const { return width_pixel_; }
    void set_width_pixel(double width) { width_pixel_ = width; }

    // Whether the symbol draws anything that others' labels could hide.
    bool has_ink() const { return has_ink_; }
    void set_has_ink(bool has_ink) { has_ink_ = has_ink; }

    const std::string& get_text() const { return text_; }
    std::string& get_text() { return text_; }
    void set_text(std::string text) { text_ = std::move(text); }

    // In radians, for `Label_position::point_attribute_angle`.
    double get_offset_angle() const { return offset_angle_; }
    void set_offset_angle(double angle) { offset_angle_ = angle; }

    // If the parts leave out what cannot be seen in a view, its map units per pixel; or else 0. In
    // a much closer view the engine asks for the feature again.
    double get_resolution() const { return resolution_; }
    void set_resolution(double units_per_pixel) { resolution_ = units_per_pixel; }

    const std::vector<Part>& parts() const { return parts_; }
    std::vector<Part>& parts() { return parts_; }

    // Appends a part. In two dimensions an empty one is refused.
    bool add_geometry(std::vector<Point> points) {
        if (is_flat && points.empty())
            return false;
        parts_.emplace_back(std::move(points));
        return true;
    }

    bool add_point(Point point) { return add_geometry({point}); }

    // Appends a part of that many points at the origin, and returns the first for the caller to
    // write them; null for none.
    Point* get_new_begin(std::size_t count) {
        Part& part = parts_.emplace_back(std::vector<Point>(count));
        if (count == 0)
            return nullptr;
        if constexpr (is_flat)
            return part.edit_points().data();
        else
            return part.data();
    }

    // Removes the parts and nothing else.
    void clear() { parts_.clear(); }

    void swap_geometry(Feature_data& other) { parts_.swap(other.parts_); }

    // Replaces the parts by these, without their heights.
    void set_geometries(const std::vector<std::vector<Geometry::Point_3D>>& parts) requires(
        D == two_dimensions) {
        parts_.resize(parts.size());
        for (std::size_t i = 0; i < parts.size(); ++i) {
            std::vector<Point>& points = parts_[i].edit_points();
            points.clear();
            for (const Geometry::Point_3D& point : parts[i])
                points.push_back({point.x, point.y});
        }
    }

private:
    Feature_id id_;
    std::vector<Part> parts_;
    Label_feature_type type_ = Label_feature_type::feature_none;
    double width_pixel_ = 0;
    bool has_ink_ = true;
    std::string text_;
    double offset_angle_ = 0;
    double resolution_ = 0;
};

using Feature_data_2D_ = Feature_data<two_dimensions>;
using Feature_data_3D_ = Feature_data<three_dimensions>;

} // namespace Vorl_runtimecore::Labeling
