/*
 * Reads a label's text symbol from JSON, measures texts with it for the label engine, and tells
 * that engine what a flat map shows. Reading takes a REST or a CIM branch, and either ends in one
 * font info and one text info, or else in built-in defaults. The measuring methods ask for a
 * coarse-screen font at each call and share only the symbol. The view is kept as one or two boxes,
 * and a rotated one also keeps its display properties for exact tests.
 */
#include "core/map_renderer/symbols/label_text_symbol.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/background_task.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/text/grapheme_metrics.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// False if it has no text layer.
bool take_over_text_layer(Text_symbol& symbol, const CIM_symbol& source) {
    // Only the first part counts, and in it the first text layer in order. If there is none, the
    // symbol stays as it was.
    if (source.parts().empty() || !source.parts().front().symbol)
        return false;
    for (const auto& layer : source.parts().front().symbol->get_layers()) {
        if (const auto* text = dynamic_cast<const Cim_rasterizer::Text_layer*>(layer.get())) {
            symbol.set_font_info(text->font_info_);
            symbol.set_text_info(text->text_info_);
            return true;
        }
    }
    return false;
}

// False also if the JSON cannot be read. The exception may come when the symbol is half filled, so
// the caller must then set both the font and the text info.
bool read_label_symbol(Text_symbol& symbol, const std::string& json) {
    try {
        auto parser = Common::JSON_parser::borrowing(json);
        if (!Rest_json::is_cim_type(Rest_json::peek_type(parser))) {
            symbol.from_JSON(parser);
            return true;
        }
        const auto source = CIM_symbol::create();
        source->from_JSON(parser);
        return take_over_text_layer(symbol, *source);
    } catch (const Common::Exception&) {
        Common::report_current_exception("Labels get the default symbol");
        return false;
    }
}

} // namespace

void init_text_symbol(Text_symbol& symbol, Common::JSON_parser& parser) {
    Rest_json::is_at_object(parser);
    // The object is taken out as a string first, so a failure in reading that string does not
    // leave the outer parser halfway through the object.
    if (read_label_symbol(symbol, parser.children_as_string()))
        return;
    Cim_rasterizer::Text_info info;
    info.border_line_size = 1;
    info.color = {0, 0, 0, 136};
    symbol.set_font_info({"sans", 8});
    symbol.set_text_info(info);
}

bool Label_text_symbol_impl::equal(
    const std::shared_ptr<const Label_symbol_interface>& other) const {
    const auto* peer = dynamic_cast<const Label_text_symbol_impl*>(other.get());
    // If either side has no symbol, the two are equal only when both have none.
    if (!peer || !peer->symbol_ || !symbol_)
        return peer && peer->symbol_ == symbol_;
    return symbol_->font_info() == peer->symbol_->font_info() &&
           symbol_->text_info() == peer->symbol_->text_info();
}

void Label_text_symbol_impl::init_from_JSON(Common::JSON_parser& parser) {
    // A new symbol is made instead of refilling the old one, which clones may share and which
    // would change under them.
    symbol_ = Texture_font_symbol::create();
    init_text_symbol(*symbol_, parser);
}

Layout_font_ptr Label_text_symbol_impl::measuring_font_() const {
    return Layout_font_factory::create(Layout_engine_font::Descriptor::from_font_info(
        symbol_->font_info(), 1 / pixels_per_coarse_pixel()));
}

Cim_rasterizer::Font_info Label_text_symbol_impl::font_as_measured() const {
    Cim_rasterizer::Font_info font = symbol_->font_info();
    // The size comes from the measuring font, where it is already rounded, and is turned back into
    // points. At 1.5 coarse pixels per point, 12 would give 8.
    font.size = float(measuring_font_()->descriptor().size / coarse_pixels_per_point());
    return font;
}

float Label_text_symbol_impl::get_text_size() const {
    return symbol_ ? symbol_->font_info().size : 0;
}

std::string Label_text_symbol_impl::get_font_name() const {
    return symbol_ ? symbol_->font_info().family_name : std::string();
}

Cim_rasterizer::Text_info::Horizontal_alignment
Label_text_symbol_impl::get_horizontal_alignment() const {
    return (symbol_ ? symbol_->text_info() : Cim_rasterizer::Text_info()).horizontal_alignment;
}

float Label_text_symbol_impl::get_line_spacing() const {
    return symbol_ ? measuring_font_()->line_spacing() : 0;
}

float Label_text_symbol_impl::get_descender() const {
    return symbol_ ? -measuring_font_()->descent() : 0;
}

float Label_text_symbol_impl::get_text_outline_width() const {
    return symbol_ ? float(symbol_->text_info().border_line_size * coarse_pixels_per_point()) : 0;
}

Color_RGBA Label_text_symbol_impl::get_text_color_RGBA() const {
    return symbol_ ? symbol_->color() : Color_RGBA{};
}

Geometry::Envelope_2D Label_text_symbol_impl::measure_text(std::string_view text) const {
    if (!symbol_)
        return {0, 0, 0, 0};
    const auto info = symbol_->text_info();
    const float halo = halo_size_of(info);
    Geometry::Envelope_2D box = Text_layout::create_compatible(text)->measure(
        measuring_font_(), float(halo / pixels_per_coarse_pixel()), text, info.horizontal_alignment,
        info.vertical_alignment, Text_layout::trim_nothing);
    // A text on its baseline is measured as if it stood on its bottom.
    if (info.vertical_alignment == Text_layout::Vertical_alignment::baseline)
        box.move(0, get_descender() - halo * coarse_pixels_per_point());
    return box;
}

std::shared_ptr<const Labeling::Grapheme_metrics>
Label_text_symbol_impl::calc_grapheme_metrics(std::string_view text) const {
    // Unlike in measure_text, there is no halo here, and the text is centred vertically whatever
    // the symbol's own vertical alignment is.
    if (!symbol_)
        return nullptr;
    return std::make_shared<Grapheme_metrics>(Text_layout::create_compatible(text)->layout(
        measuring_font_(), 0, text, get_horizontal_alignment(),
        Text_layout::Vertical_alignment::middle, Text_layout::Layout_metrics::flags,
        Text_layout::trim_nothing));
}

// Without wrap-around the world's width is -1, so the methods below test for a width above 0 or
// clamp it. At 2 map units per pixel and 2 pixels per coarse pixel, a coarse pixel has 4 units.
Label_extent_2D::Label_extent_2D(const Display_properties_ptr& view)
    : Label_extent_2D(view->normalized_view_extent(), view->scale(),
                      view->units_per_pixel() * pixels_per_coarse_pixel(), view->rotation(),
                      view->is_wrap_around() ? view->world_width() : -1) {
    if (orientation_ != 0)
        turned_view_ = view;
}

bool Label_extent_2D::equals(const Extent& other) const {
    const auto* peer = dynamic_cast<const Label_extent_2D*>(&other);
    return peer && extent_.count == peer->extent_.count && orientation_ == peer->orientation_ &&
           extent_.envelopes[0].equals(peer->extent_.envelopes[0]) &&
           (extent_.count == 1 || extent_.envelopes[1].equals(peer->extent_.envelopes[1]));
}

bool Label_extent_2D::contains(Geometry::Point_2D point) const {
    if (!extent_.envelopes[0].contains(point) &&
        !(extent_.count == 2 && extent_.envelopes[1].contains(point)))
        return false;
    // The boxes are exact for an unturned view. Around a turned one they also take in corners that
    // it does not show, so the point must be tested in the window itself.
    if (!turned_view_)
        return true;
    const Geometry::Envelope_2D window{0, 0, double(turned_view_->width()),
                                       double(turned_view_->height())};
    const auto shows = [&](double x) {
        return window.contains(turned_view_->map_to_display({x, point.y}));
    };
    const double world = std::max(wrap_around_width_, 0.0);
    // The copy of the point nearest to the window's centre is tried first, then those one world to
    // each side, since a turned window can miss the nearest and show another. In a world 360 wide
    // with the centre at 170, a point at -175 is tried at 185, -175 and 545.
    const double x = nearest_x(point.x, turned_view_->display_to_map(window.get_center()).x, world);
    return shows(x) || (world > 0 && (shows(x - world) || shows(x + world)));
}

bool Label_extent_2D::contains(const Geometry::Envelope_2D& box) const {
    const auto& [west, east] = extent_.envelopes;
    if (!(wrap_around_width_ > 0))
        return west.contains(box) || (extent_.count == 2 && east.contains(box));
    if (!(box.ymin >= west.ymin && box.ymax <= west.ymax))
        return false;
    if (extent_.count != 1 && box.xmin >= east.xmin && box.xmax <= east.xmax)
        return true;
    // The eastern box is moved one world to the west, where it joins the western one. In a world
    // 360 wide, boxes of -180 to -170 and 170 to 180 make one span from -190 to -170, which
    // contains a box from -185 to -175. A span as wide as the world contains every x.
    const double left = extent_.count == 1 ? west.xmin : east.xmin - wrap_around_width_;
    return west.xmax - left >= wrap_around_width_ || (box.xmin >= left && box.xmax <= west.xmax);
}

std::array<Geometry::Point_2D, 4> Label_extent_2D::get_corners() const {
    if (turned_view_) {
        const double width = turned_view_->width();
        const double height = turned_view_->height();
        const auto at = [&](double x, double y) { return turned_view_->display_to_map({x, y}); };
        return {at(0, 0), at(width, 0), at(width, height), at(0, height)};
    }
    const auto& [west, east] = extent_.envelopes;
    // The same joined span as in contains(). The clamp keeps a width of -1 from shifting the edge.
    const double left =
        extent_.count == 2 ? east.xmin - std::max(wrap_around_width_, 0.0) : west.xmin;
    return {{{left, west.ymin}, {west.xmax, west.ymin}, {west.xmax, west.ymax}, {left, west.ymax}}};
}

bool Label_extent_2D::is_zero() const {
    // A box that is empty does not count as flat; one shrunk to a point or a line does.
    const auto is_flat = [](const Geometry::Envelope_2D& box) {
        return !box.is_empty() && !has_area(box);
    };
    return is_flat(extent_.envelopes[0]) && (extent_.count == 1 || is_flat(extent_.envelopes[1]));
}

bool Label_extent_2D::is_visible(double min_scale, double max_scale) const {
    // Scales are denominators, and both limits are inclusive: from 10000 to 1000, a scale of 5000
    // is visible, but 20000 and 500 are not. A limit of 0 is no limit.
    return !(scale_ < max_scale) && (min_scale == 0 || scale_ <= min_scale);
}

bool Label_extent_2D::is_change_simple_pan(const Extent& other) const {
    return scale_ != other.get_scale() || orientation_ != other.get_orientation_deg() ||
           wrap_around_width_ != other.get_wrap_around_width();
}

bool Label_extent_2D::is_change_significant_scale(const Extent& other) const {
    // A scale of 0 is taken as not known and never gives a significant change. Against 1000, a
    // scale of 1500 is significant and 1300 is not.
    return scale_ != 0 && other.get_scale() != 0 && scale_ > 1.4 * other.get_scale();
}

} // namespace Vorl_runtimecore::Map_renderer
