/*
 * Builds the quads of markers and glyphs and tracks whether their texels can fall one to one on
 * pixels. Both ways of adding end in add_quad_, which turns the corners and appends them in a
 * fixed order. After a rotation, a scaling or a transfer, on_offsets_changed_ relies on that order
 * to work out on_pixel_grid_ anew from the vertices.
 */
#include "core/map_renderer/sequences/point_sequence.h"

#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

bool is_quarter_turn(double angle) {
    // The remainder is to the nearest multiple, between -45 and 45, so 359.995 gives -0.005 and
    // passes.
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
    // The sequence has one draw state, so one slanted or dense glyph decides for all, and a later
    // upright one does not undo it.
    on_pixel_grid_ &= is_quarter_turn(angle);
    is_dense_ |= glyph.density > 1;
}

void Point_sequence::add_blown_up(const Texture_glyph& glyph, double side, Point_2D position,
                                  const Geometry::Envelope_2D& box, Color_RGBA color,
                                  double angle) {
    const Clockwise_turn turn{angle, zero_zero};
    const Geometry::Envelope_2D& texture = glyph.texture_coordinates;
    const Point_2D middle = texture.get_center();
    const double margin = (glyph.rectangle.get_width() - side) / 2;
    // With a side of 20 in a picture 26 wide, the margin is 3. A box 100 wide keeps 13 pixels at
    // either end and stretches over the 80 between; in one 12 wide, across is 6 and the middle
    // column has no width.
    const double across = std::min(side, box.get_width()) / 2;
    const double up = std::min(side, box.get_height()) / 2;
    const double x[] = {box.xmin - margin, box.xmin + across, box.xmax - across, box.xmax + margin};
    const double y[] = {box.ymin - margin, box.ymin + up, box.ymax - up, box.ymax + margin};
    const double s[] = {texture.xmin, middle.x, middle.x, texture.xmax};
    const double t[] = {texture.ymin, middle.y, middle.y, texture.ymax};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            add_quad_(position, {x[column], y[row], x[column + 1], y[row + 1]},
                      {s[column], t[row], s[column + 1], t[row + 1]}, turn, color);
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
    // The triangles are 0 1 2 and 2 1 3, wound alike. The stride in on_offsets_changed_ depends on
    // this: four vertices a quad if indexed, else six.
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
        // Scaling acts on all quads alike, so the first one's height reveals it: a height of 20
        // gives 400, and a ratio of 1.01 about 408, beyond the tolerance.
        on_pixel_grid_ = is_quarter_turn(std::atan2(edge.y, edge.x) / radians_per_degree) &&
                         (i > 0 || std::abs(edge.sqr_length() - glyph_height_sq_) < 0.25);
    }
}

void Point_sequence::on_vertices_taken_(const Sequence& other) {
    if (const auto* points = dynamic_cast<const Point_sequence*>(&other)) {
        // The check at the end compares with this height, so it must be taken over first.
        glyph_height_sq_ = points->glyph_height_sq_;
        is_dense_ = points->is_dense_;
    }
    on_offsets_changed_();
}

} // namespace Vorl_runtimecore::Map_renderer
