#include "core/map_renderer/symbols/cim_lettering.h"

#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/cim_rasterizer/model/can_render_type.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// This back end collects the boxes of texts and markers. Its pixels are points.
class Lettering_measurer final : public Cim_rasterizer::Symbol_draw_helper {
public:
    using Envelope_2D = Geometry::Envelope_2D;
    using Font_info = Cim_rasterizer::Font_info;
    using Text_info = Cim_rasterizer::Text_info;

    const Envelope_2D& covered() const { return covered_; }

private:
    void draw_solid_fill(const Geometry::Multi_path&, Color_RGBA) override {}
    void draw_stroke(const Geometry::Multi_path&, double, Cim_rasterizer::Cap_type,
                     Cim_rasterizer::Join_type, Color_RGBA) override {}
    void draw_image(const std::shared_ptr<Cim_rasterizer::Image>&, const Placement&) override {}

    void draw_marker(const std::shared_ptr<Cim_rasterizer::Marker>& marker,
                     Geometry::Point_2D point,
                     const Geometry::Transformation_2D& transformation) override {
        if (marker)
            add_(marker->get_envelope(), transformation, point);
    }

    Envelope_2D get_text_box(const std::string& text, const Font_info& font,
                             const Text_info& info) override {
        return Texture_font_symbol::create(text, font, info)->get_text_box_(1 / pixels_per_point());
    }

    void draw_text(const std::string& text, const Font_info& font, const Text_info& info,
                   const Placement& placement) override {
        Geometry::Transformation_2D place;
        place.rotate(-placement.angle);
        place.shift(placement.offset_x, placement.offset_y);
        add_(Texture_font_symbol::create(text, font, info)->get_inflate_envelope(), place,
             placement.anchor);
    }

    void add_(Envelope_2D box, Geometry::Transformation_2D place, Geometry::Point_2D point) {
        if (box.is_empty())
            return;
        place.shift(point.x, point.y);
        place.transform(box);
        covered_.merge(box);
    }

    Envelope_2D covered_;
};

bool is_lettering(const std::shared_ptr<Cim_rasterizer::Symbol_layer>& layer) {
    const Cim_rasterizer::Boxed_layer* boxed = layer ? layer->as_boxed() : nullptr;
    return boxed && (layer->get_symbol_layer_type() != Cim_rasterizer::Symbol_layer_type::marker ||
                     boxed->alignment_ || boxed->text_placement_);
}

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
    measurer.draw(symbol, line, overrides);
    const Geometry::Envelope_2D& box = measurer.covered();
    if (box.is_empty())
        return {};
    const double radius = std::hypot(std::max(-box.xmin, box.xmax), std::max(-box.ymin, box.ymax));
    return {-radius, -radius, radius, radius};
}

} // namespace Vorl_runtimecore::Map_renderer
