#include "core/map_renderer/sequences/point_sequence.h"

#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

bool is_quarter_turn(double angle) {
    return std::abs(std::remainder(angle, 90)) < 0.01;
}

bool Point_sequence::nearest_optimizable() const {
    return orientation_mode_ == HAL::Orientation_mode::screen_aligned && on_pixel_grid_ &&
           !is_dense_ && is_quarter_turn(orientation());
}

void Point_sequence::add_glyph(const Texture_glyph& glyph, Point_2D position, Point_2D offset,
                               Color_RGBA color, double angle, Point_2D centre) {
    Geometry::Envelope_2D box = glyph.rectangle;
    box.move(offset.x, offset.y);
    add_quad_(position, box, glyph.texture_coordinates, {angle, centre}, color);
    on_pixel_grid_ &= is_quarter_turn(angle);
    is_dense_ |= glyph.density > 1;
}

void Point_sequence::add_quad(const Texture_glyph& glyph, Point_2D position, Point_2D corner_a,
                              Point_2D corner_b, Color_RGBA color) {
    const auto box = Geometry::Envelope_2D::from_corners(corner_a, corner_b);
    Geometry::Envelope_2D texture = glyph.texture_coordinates;
    texture.xmax = texture.xmin + texture.get_width() * box.get_width() / glyph.nominal_size.x;
    texture.ymax = texture.ymin + texture.get_height() * box.get_height() / glyph.nominal_size.y;
    add_quad_(position, box, texture, {0, zero_zero}, color);
}

void Point_sequence::add_quad_(Point_2D position, const Geometry::Envelope_2D& box,
                               const Geometry::Envelope_2D& texture, const Clockwise_turn& turn,
                               Color_RGBA color) {
    if (vertex_list().is_empty())
        glyph_height_sq_ = box.get_height() * box.get_height();
    const Point_2D relative = normalize_relative_(position);
    const auto add_corner = [&](int corner) {
        const Point_2D texel = texture.query_corner(corner);
        return append_unique_vertex(relative, turn(box.query_corner(corner)), texel.x, texel.y,
                                    color);
    };
    enum { lower_left, upper_left, upper_right, lower_right };
    add_corner(upper_left);
    const std::uint32_t second = add_corner(lower_left);
    append_shared_vertex(add_corner(upper_right));
    append_shared_vertex(second);
    add_corner(lower_right);
}

// Each quad's first two vertices are the ends of its left edge.
void Point_sequence::on_offsets_changed_() {
    const auto vertices = vertex_list().vertices();
    on_pixel_grid_ = true;
    for (std::size_t i = 0; on_pixel_grid_ && i + 1 < vertices.size();
         i += vertex_list().is_indexed() ? 4 : 6) {
        const Point_2D edge{vertices[i].offset_x - vertices[i + 1].offset_x,
                            vertices[i].offset_y - vertices[i + 1].offset_y};
        on_pixel_grid_ = is_quarter_turn(std::atan2(edge.y, edge.x) / radians_per_degree) &&
                         (i > 0 || std::abs(edge.sqr_length() - glyph_height_sq_) < 0.25);
    }
}

void Point_sequence::on_vertices_taken_(const Sequence& other) {
    if (const auto* points = dynamic_cast<const Point_sequence*>(&other)) {
        glyph_height_sq_ = points->glyph_height_sq_;
        is_dense_ = points->is_dense_;
    }
    on_offsets_changed_();
}

} // namespace Vorl_runtimecore::Map_renderer
