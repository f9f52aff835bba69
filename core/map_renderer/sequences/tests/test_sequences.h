/*
 * Gives the tests short ways to put lines, fills and square markers into a buffer. Each maker gets
 * a glyph from the textures manager of the buffer's pipeline, builds a sequence on that glyph's
 * atlas, fills in the geometry, and adds the sequence to the buffer last. A caller may therefore
 * change the returned sequence or drop it, as it is already in the buffer.
 */
#pragma once

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/polyline.h"
#include "core/map_renderer/sequences/area_sequence.h"
#include "core/map_renderer/sequences/line_sequence.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "testing/map/vector_scene.h"

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Point_2D;
using Testing::Vector_scene;
using Programs = Testing::GL_context::Programs;

inline constexpr Raster::Color red{255, 0, 0, 255};
inline constexpr Raster::Color green{0, 255, 0, 255};

// This makes sequences of simple glyphs, and adds them to a buffer.
struct Sequence_maker {
    // The index flag is taken from the buffer, so the same maker works for buffers with and
    // without indices.
    Sequence::Setting setting_for(const Geometry::Geometry& geometry, std::uint32_t id) const {
        return {Sequence::calc_local_origin(&geometry, world_width),
                world_width,
                {},
                id,
                buffer->uses_index_buffer()};
    }

    Textures_manager& textures() const { return buffer->pipeline()->textures_manager(); }

    Sequence_ptr line(std::vector<Point_2D> points, float width, double resolution = 1,
                      Simple_line_symbol_style style = Simple_line_symbol_style::Solid,
                      std::uint32_t id = 1, Line_shape shape = {},
                      Raster::Color color = red) const {
        Geometry::Polyline path;
        path.add_path(points);
        const auto glyph = *textures().get_line_glyph(style, width);
        // Overrides any width the caller put in shape, so the line and its glyph agree.
        shape.width = width;
        const auto made =
            std::make_shared<Line_sequence>(glyph.atlas, setting_for(path, id), color);
        made->add_lines_with_connectors(glyph, path, color, resolution, shape);
        // Added only once its vertices are complete, because another thread may be drawing the
        // buffer.
        made->add_to_buffer(buffer);
        return made;
    }

    Sequence_ptr area(const Geometry::Geometry& shape, Raster::Color color, std::uint32_t id = 1,
                      Simple_fill_symbol_style style = Simple_fill_symbol_style::Solid) const {
        const auto glyph = *textures().get_fill_glyph(style);
        const auto made =
            std::make_shared<Area_sequence>(glyph.atlas, setting_for(shape, id), color);
        made->add_fill(shape, glyph, color);
        made->add_to_buffer(buffer);
        return made;
    }

    // An upright square around each place.
    Sequence_ptr squares(std::vector<Point_2D> places, int side, Raster::Color color,
                         std::uint32_t id = 1) const {
        // The manager chooses the margin. With side 4 and margin 1 the bitmap is 6 by 6 and its
        // centre (3, 3), so the square stays centred on its place whatever the margin. It is white
        // so that the sequence's colour decides what is seen.
        const auto make_image = [=](int margin) {
            const auto square = Raster::Bitmap::create(side, side);
            square->fill(Raster::Color::white());
            const auto bitmap = Raster::Bitmap::create(side + 2 * margin, side + 2 * margin);
            bitmap->copy_from(*square, margin, margin);
            return Glyph_image{bitmap, {bitmap->width() / 2.0, bitmap->height() / 2.0}};
        };
        // The key holds only the side, as colour is not part of the image: red and green squares
        // of one size share a glyph.
        const auto glyph = *textures().get_marker_glyph({0, std::uint64_t(side)}, true, make_image,
                                                        Textures_manager::Storage_hint::shared);
        // The origin comes from a fixed unit envelope, not from the places, so squares made with
        // one world_width share it wherever they lie.
        const auto made = std::make_shared<Point_sequence>(
            glyph.atlas, setting_for(Geometry::Envelope(0, 0, 1, 1), id), color, 1);
        made->set_orientation(HAL::Orientation_mode::screen_aligned, 0);
        for (const Point_2D place : places)
            made->add_glyph(glyph, place, {}, color, 0, {});
        made->add_to_buffer(buffer);
        return made;
    }

    // Must be set before any method is called, since all of them go through it. Tests fill this
    // struct by position, so the order of the two fields matters.
    std::shared_ptr<Graphic_buffer> buffer;
    double world_width = -1;
};

} // namespace Vorl_runtimecore::Map_renderer
