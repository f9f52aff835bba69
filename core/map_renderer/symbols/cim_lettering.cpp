/*
 * Measures how far the texts of a CIM symbol reach, by drawing the symbol with a back end that
 * paints nothing. A recursive test first finds out whether a layer is or contains lettering, which
 * spares other symbols the drawing. The drawing helper then calls the measurer with markers and
 * texts, and these add their boxes, in points, to one common envelope. A symbol that a point
 * cannot show is also drawn along a short line, and its box is widened to a square for all
 * directions.
 */
#include "core/map_renderer/symbols/cim_lettering.h"

#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/cim_rasterizer/model/can_render_type.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

bool holds_lettering(const Cim_rasterizer::Marker* marker);

// A null layer counts as none. A marker layer counts only if it is laid out like a text or has
// lettering among its graphics.
bool is_lettering(const std::shared_ptr<Cim_rasterizer::Symbol_layer>& layer) {
    const auto* marker = dynamic_cast<const Cim_rasterizer::Marker_layer*>(layer.get());
    if (!marker)
        return layer && layer->as_boxed();
    return marker->alignment_ || marker->text_placement_ || holds_lettering(marker->marker_.get());
}

// A marker that was given an envelope is meant to be cut there.
bool holds_lettering(const Cim_rasterizer::Marker* marker) {
    const auto* vector = dynamic_cast<const Cim_rasterizer::Vector_marker*>(marker);
    if (!vector || !vector->envelope_.is_empty())
        return false;
    for (std::size_t i = 0; i < vector->get_graphic_count(); ++i)
        if (const auto& symbol = vector->get_graphic_symbol(i);
            symbol && std::ranges::any_of(symbol->get_layers(), is_lettering))
            return true;
    return false;
}

// This back end collects the boxes of texts and markers. Its pixels are points.
class Lettering_measurer final : public Cim_rasterizer::Symbol_draw_helper {
public:
    using Envelope_2D = Geometry::Envelope_2D;
    using Font_info = Cim_rasterizer::Font_info;
    using Text_info = Cim_rasterizer::Text_info;

    const Envelope_2D& covered() const { return covered_; }

private:
    bool needs_(const Cim_rasterizer::Symbol_layer& layer) const override {
        return layer.as_boxed() != nullptr;
    }
    void draw_solid_fill(const Geometry::Multi_path&, Color_RGBA) override {}
    void draw_stroke(const Geometry::Multi_path&, double, Cim_rasterizer::Cap_type,
                     Cim_rasterizer::Join_type, Color_RGBA) override {}
    void draw_image(const std::shared_ptr<Cim_rasterizer::Image>&, const Placement&) override {}

    void draw_marker(const std::shared_ptr<Cim_rasterizer::Marker>& marker,
                     Geometry::Point_2D point,
                     const Geometry::Transformation_2D& transformation) override {
        Geometry::Transformation_2D place = transformation;
        place.shift(point.x, point.y);
        place.multiply(to_world_transfo());
        if (marker)
            add_(marker->get_envelope(), place);
        // The envelope added above leaves out the texts, so the base class draws the graphics as
        // well, and their texts come back through draw_text. Other markers need no second pass.
        if (holds_lettering(marker.get()))
            Symbol_draw_helper::draw_marker(marker, point, transformation);
    }

    Envelope_2D get_text_box(const std::string& text, const Font_info& font,
                             const Text_info& info) override {
        return Texture_font_symbol::create(text, font, info)->get_text_box_(1 / pixels_per_point());
    }

    void draw_text(const std::string& text, const Font_info& font, const Text_info& info,
                   const Placement& placement) override {
        const Geometry::Point_2D anchor = to_world_transfo().transform(placement.anchor);
        Geometry::Transformation_2D place;
        // The box is turned about the text's own origin first and moved after that. The offset is
        // added to the anchor in points and is not turned.
        place.rotate(-placement.angle);
        place.shift(anchor.x + placement.offset_x, anchor.y + placement.offset_y);
        add_(Texture_font_symbol::create(text, font, info)->get_inflate_envelope(), place);
    }

    // The box is taken by value, as the transformation changes it.
    void add_(Envelope_2D box, const Geometry::Transformation_2D& place) {
        if (box.is_empty())
            return;
        place.transform(box);
        covered_.merge(box);
    }

    Envelope_2D covered_;
};

} // namespace

Geometry::Envelope_2D
measure_lettering(const std::shared_ptr<Cim_rasterizer::Symbol>& symbol,
                  const std::shared_ptr<Cim_rasterizer::Overrides>& overrides) {
    if (std::ranges::none_of(symbol->get_layers(), is_lettering))
        return {};
    Lettering_measurer measurer;
    measurer.draw(symbol, std::make_shared<Geometry::Point>(0, 0), overrides);
    if (can_render_type(symbol, Geometry::Geometry::GEOMETRY_POINT))
        return measurer.covered();

    // A text reaches furthest beyond the shortest line, and that may run in any direction.
    const auto line = std::make_shared<Geometry::Polyline>();
    line->add_path(std::array{Geometry::Point_2D{0, 0}, Geometry::Point_2D{1, 0}});
    // The measurer still holds what the drawing at the point covered, and this adds to it.
    measurer.draw(symbol, line, overrides);
    const Geometry::Envelope_2D& box = measurer.covered();
    if (box.is_empty())
        return {};
    // This is the distance of the farthest corner from the origin: a box from -2 to 30 across and
    // from -4 to 5 up gives hypot(30, 5), about 30.4.
    const double radius = std::hypot(std::max(-box.xmin, box.xmax), std::max(-box.ymin, box.ymax));
    return {-radius, -radius, radius, radius};
}

Geometry::Envelope_2D
envelope_with_lettering(const std::shared_ptr<Cim_rasterizer::Marker>& marker) {
    if (!holds_lettering(marker.get()))
        return marker->get_envelope();
    // The result includes the marker's own envelope, since draw_marker adds that, too. The
    // wrapping symbol holds the marker itself and no copy, so the drawing works on the caller's
    // object.
    return measure_lettering(
        Cim_rasterizer::Symbol::create(std::make_shared<Cim_rasterizer::Marker_layer>(marker)),
        nullptr);
}

} // namespace Vorl_runtimecore::Map_renderer
