#pragma once

#include "core/common/shared_room.h"
#include "core/map_renderer/sequences/sequence.h"
#include "core/map_renderer/text/texture_mosaic.h"

namespace Vorl_runtimecore::Map_renderer {

// A point sequence holds quads that keep their size on the screen, one for each marker or glyph. It
// starts out aligned with the map.
class Point_sequence : public Sequence {
public:
    // With room for `capacity` quads. The colour only gives the base alpha.
    Point_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting, Color_RGBA color,
                   std::size_t capacity)
        : Sequence(std::move(atlas), setting, color, 4 * capacity) {}

    Sequence_type type() const override { return Sequence_type::point; }
    HAL::Vertex_attributes_format vertex_attributes_format() const final {
        return HAL::Vertex_attributes_format::point;
    }
    bool nearest_optimizable() const final;

    // The glyph's anchor lies `offset` pixels from the map position; then the quad is turned about
    // `centre`, by `angle` degrees clockwise.
    void add_glyph(const Texture_glyph& glyph, Point_2D position, Point_2D offset, Color_RGBA color,
                   double angle, Point_2D centre);

    // The picture of a small square, blown up to a box of offsets: its middle is stretched, and its
    // edges and what lies around them stay as wide as they are. `side` is the square's, in pixels.
    // Then the box is turned about the position, by `angle` degrees clockwise.
    void add_blown_up(const Texture_glyph& glyph, double side, Point_2D position,
                      const Geometry::Envelope_2D& box, Color_RGBA color, double angle);

private:
    void add_quad_(Point_2D position, const Geometry::Envelope_2D& box,
                   const Geometry::Envelope_2D& texture, const Clockwise_turn& turn,
                   Color_RGBA color);
    void on_offsets_changed_() final;
    void on_vertices_taken_(const Sequence& other) final;

    bool on_pixel_grid_ = true;
    bool is_dense_ = false;      // some picture has more texels than pixels
    double glyph_height_sq_ = 0; // of the first quad, as it was added
};

// A text sequence is a point sequence whose quads are a text or its glyphs.
class Text_sequence final : public Point_sequence {
public:
    using Point_sequence::Point_sequence;

    Sequence_type type() const override { return Sequence_type::text; }

    Common::Shared_room::Part room; // of a long text
};

// Whether an angle in degrees is a multiple of 90, within a hundredth.
bool is_quarter_turn(double angle);

} // namespace Vorl_runtimecore::Map_renderer
