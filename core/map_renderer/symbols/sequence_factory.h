#pragma once

#include "core/map_renderer/sequences/graphic_buffer.h"
#include "core/map_renderer/sequences/line_sequence.h"
#include "core/map_renderer/sequences/multi_sequence.h"
#include "core/map_renderer/view/symbol_styles.h"

namespace Vorl_runtimecore::Cim_rasterizer {
struct Text_info;
}

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace Vorl_runtimecore::Map_renderer {

class Fill_symbol;
class Line_symbol;
class Marker_symbol;
class Symbol;
class Symbol_image;
class Text_symbol;
class Textures_manager;

// Whether lines get room for the glow of selection.
enum class Line_connector_mode { connectors_when_needed = 0, connectors_always = 1 };

// The sequence factory turns a symbol on a geometry into the sequences that draw it, fit for one
// graphic buffer but not yet in it. It never changes, so any threads may use it at once.
//
// A result is null or empty where there is nothing to draw: for a geometry that is empty or does
// not suit the symbol, and once the map's pipeline is gone. Errors of the sequences pass through.
class Sequence_factory {
public:
    using Point_2D = Geometry::Point_2D;
    using Geometry_ptr = std::shared_ptr<const Geometry::Geometry>;

    // `world_width` is -1 for a world that does not wrap; `resolution` is in map units per pixel.
    // For what depends on the scale only, markers, texts and plain fills are left out.
    static std::shared_ptr<Sequence_factory> create(const std::shared_ptr<Graphic_buffer>& buffer,
                                                    double world_width, double resolution,
                                                    Sequence_factory_mode mode) {
        return std::make_shared<Sequence_factory>(buffer, world_width, resolution, mode);
    }
    Sequence_factory(std::shared_ptr<Graphic_buffer> buffer, double world_width, double resolution,
                     Sequence_factory_mode mode)
        : buffer_(std::move(buffer)), world_width_(world_width), resolution_(resolution),
          mode_(mode) {}

    // The map's, for geometries that its edge cuts. To be set before the factory is used.
    void set_reference(std::shared_ptr<Geometry::Spatial_reference> reference) {
        reference_ = std::move(reference);
    }

    // Markers and texts that are not aligned to the screen count their angles from north, unless
    // whoever turns them heeds it already: then from the y axis.
    void set_counts_from_north(bool counts) { counts_from_north_ = counts; }

    const std::shared_ptr<Graphic_buffer>& graphic_buffer() const { return buffer_; }
    double world_width() const { return world_width_; }
    double resolution() const { return resolution_; }
    Sequence_factory_mode mode() const { return mode_; }

    // Markers and texts are turned by a further `angle` degrees clockwise about `anchor`, which is
    // in points. A picture that is still to be downloaded gives a placeholder.
    Multi_sequence_ptr create(const std::shared_ptr<const Symbol>& symbol,
                              const Geometry_ptr& geometry, const Sequence_z_order& z_order,
                              double angle, std::uint32_t pick_id, Point_2D anchor,
                              Line_connector_mode connectors) const;

    // The symbol's font and place, with another text and other colours and alignments.
    Multi_sequence_ptr create_with_overrides(const Text_symbol& symbol,
                                             const Geometry_ptr& geometry, std::string_view text,
                                             const Cim_rasterizer::Text_info& info,
                                             const Sequence_z_order& z_order, double angle,
                                             std::uint32_t pick_id, Point_2D anchor) const;

    std::shared_ptr<Line_sequence> create_line_sequence(const Line_symbol& symbol,
                                                        const Geometry_ptr& geometry,
                                                        const Sequence_z_order& z_order,
                                                        std::uint32_t pick_id,
                                                        Line_connector_mode connectors) const;

    // The key of the placeholders that wait for this picture; the same before and after it arrives.
    static Common::Fixed_128 glyph_id(const Symbol_image& image);

    // What is the same for all sequences of one symbol on this geometry.
    Sequence::Setting setting_for(const Geometry::Geometry& geometry,
                                  const Sequence_z_order& z_order, std::uint32_t pick_id) const;

private:
    struct Request;
    struct Stroke;

    Multi_sequence_ptr create_(const Symbol& symbol, const Request& request) const;
    double north_for_(const Marker_symbol& symbol, Geometry::Point_2D position) const;
    Multi_sequence_ptr create_marker_(const Marker_symbol& symbol, const Request& request) const;
    Multi_sequence_ptr create_fill_(const Fill_symbol& symbol, Request request) const;
    Multi_sequence_ptr create_composite_(const Symbol& symbol, const Request& request) const;
    std::shared_ptr<Line_sequence> create_line_sequence_(const Stroke& stroke,
                                                         const Request& request) const;

    const std::shared_ptr<Graphic_buffer> buffer_;
    const double world_width_;
    std::shared_ptr<Geometry::Spatial_reference> reference_;
    bool counts_from_north_ = true;
    const double resolution_;
    const Sequence_factory_mode mode_;
};

// Where a geometry has its markers: a point, or every vertex. With `centres`, for texts, a line or
// an area has one place, the middle of its box. An envelope has none.
std::vector<Geometry::Point_2D> symbol_positions(const Geometry::Geometry& geometry, bool centres);

HAL::Orientation_mode orientation_mode_of(Marker_angle_alignment alignment);

// For an area sequence that leaves room for one, and lies just below in the symbol.
std::shared_ptr<Line_sequence> create_soft_edge(Textures_manager& textures,
                                                const Geometry::Geometry& area,
                                                const Sequence::Setting& setting,
                                                Cim_rasterizer::Color_RGBA color, double resolution,
                                                Line_connector_mode connectors);

} // namespace Vorl_runtimecore::Map_renderer
