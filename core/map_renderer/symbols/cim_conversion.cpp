/*
 * Turns simple line, fill, marker, picture and text styles into the layers of CIM symbols. The add
 * functions append to a symbol that the caller owns, so the order of calls is the order of the
 * layers; the build and create functions wrap their result in a symbol of its own. Hatching and
 * simple markers work alike: shapes go into a vector marker and are painted by the stroke and fill
 * functions. A hatch then becomes the tile of a picture fill.
 */
#include "core/map_renderer/symbols/cim_conversion.h"

#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/cim_rasterizer/model/symbol.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/symbols/symbol_image.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

namespace Cim = Cim_rasterizer;

// An empty result means a solid line. Dashes and gaps alternate, and each pair keeps its period of
// (dash + space) * unit even when the dash is lengthened to a dot: with a unit of 1, a dash of 0
// and a space of 2 become 0.01 and 1.99.
std::vector<double> dash_template_of(Simple_line_symbol_style style, double width) {
    const double dot = std::min(0.01, width); // in points; its caps show
    const double unit = dash_unit_of(width, 1 / coarse_pixels_per_point());
    const Line_style row = line_style_of(style);
    std::vector<double> lengths;
    for (const auto [dash, space] : row.dashes) {
        const double drawn = std::max(dash * unit, dot);
        lengths.insert(lengths.end(), {drawn, (dash + space) * unit - drawn});
    }
    return lengths;
}

constexpr double hatch_tile = 7.5;

// The lines of one tile, and where its neighbours' cut its corners, unless others cover these.
void add_hatch_lines(Geometry::Polyline& lines, Hatch_lines hatch, bool corners_are_covered) {
    if (hatch == Hatch_lines())
        return;
    constexpr double reach = hatch_tile / 2 + 0.5; // half of the pen more
    const Geometry::Envelope_2D box{-reach, -reach, reach, reach};
    const Geometry::Point_2D across(hatch.across, hatch.up), along(-hatch.up, hatch.across);
    // Line i holds the points whose product with `across` is i times 7.5. A hatch of (1, 1) gives
    // last = 1, hence the middle diagonal and two that pass through opposite corners; with covered
    // corners (2 - 1) / 2 is cut to 0, and only the middle one stays. A hatch of (1, 0) has just
    // its middle line either way.
    const int last = (std::abs(hatch.across) + std::abs(hatch.up) - corners_are_covered) / 2;
    for (int i = -last; i <= last; ++i) {
        const Geometry::Point_2D middle = across * (i * hatch_tile / across.sqr_length());
        Geometry::Point_2D ends[] = {middle - along * hatch_tile, middle + along * hatch_tile};
        if (box.clip_line(ends[0], ends[1]) != 0)
            lines.add_path(ends);
    }
}

// Clockwise, with chords that lie a third of a pixel inside the circle: a quarter of a point on a
// coarse screen.
std::vector<Geometry::Point_2D> circle_ring(double size) {
    constexpr double full_turn = 2 * std::numbers::pi;
    constexpr double finest_step = full_turn / 1024;
    const double fine_size = size * std::max(pixels_per_coarse_pixel(), 1.0);
    // A size of 10 on a coarse screen gives a step of 2 * acos(0.95), about 0.635, and so 10
    // points. Up to a size of 1 the formula would leave a triangle or less, and below 0.25 acos
    // has no result, hence the square. The finest step limits a huge circle to 1024 points.
    const double step =
        fine_size <= 1 ? full_turn / 4 : std::max(2 * std::acos(1 - 0.5 / fine_size), finest_step);
    std::vector<Geometry::Point_2D> ring;
    for (int i = 0, count = int(full_turn / step + 0.5); i < count; ++i)
        ring.push_back({size / 2 * std::cos(i * step), -size / 2 * std::sin(i * step)});
    return ring;
}

Cim_symbol_ptr symbol_of_marker(std::shared_ptr<Cim::Marker> marker) {
    return Cim::Symbol::create(std::make_shared<Cim::Marker_layer>(std::move(marker)));
}

} // namespace

void add_stroke_layer(Cim::Symbol& target, Color_RGBA color, double width,
                      Simple_line_symbol_style style, Cim::Cap_type cap) {
    namespace Dashes = Cim::Properties::Dashes;
    // The width is tested this way round so that one that is not a number is turned away, too.
    if (color.is_transparent() || !(width > 0) || style == Simple_line_symbol_style::Null)
        return;
    auto layer = std::make_shared<Cim::Stroke_layer>(
        std::make_shared<Cim::Stroke>(width, color, cap, Cim::Join_type::round));
    if (std::vector<double> lengths = dash_template_of(style, width); !lengths.empty()) {
        auto dashes = std::make_shared<Cim::Geometric_effect>(Cim::Property_set_type::dashes);
        dashes->set_as_double_array(Dashes::dash_template, std::move(lengths));
        dashes->set_as_enum(Dashes::ending, Dashes::Ending::half_pattern);
        dashes->set_as_double(Dashes::offset_along_line, 0);
        dashes->set_as_double(Dashes::custom_ending_offset, 0);
        layer->add_effect(std::move(dashes));
    }
    target.add_layer(std::move(layer));
}

void add_fill_layer(Cim::Symbol& target, Color_RGBA color, Simple_fill_symbol_style style) {
    if (color.is_transparent())
        return;
    if (style == Simple_fill_symbol_style::Solid)
        return target.add_layer(
            std::make_shared<Cim::Fill_layer>(std::make_shared<Cim::Solid_pattern>(color)));

    auto lines = std::make_shared<Geometry::Polyline>();
    const auto [first, second] = fill_style_of(style).hatch;
    // In a diagonal cross of (1, 1) and (1, -1), the middle line of one hatch runs through the
    // corners that the other would cut, so neither needs its corner pieces.
    const bool is_mirrored = first == Hatch_lines{second.across, -second.up};
    add_hatch_lines(*lines, first, is_mirrored);
    add_hatch_lines(*lines, second, is_mirrored);
    if (lines->is_empty())
        return;
    auto pen = std::make_shared<Cim::Symbol>();
    add_stroke_layer(*pen, color, 1, Simple_line_symbol_style::Solid);
    auto tile = std::make_shared<Cim::Vector_marker>();
    tile->add_graphic(std::move(lines), std::move(pen));
    constexpr double half = hatch_tile / 2;
    // The lines run half a point beyond this envelope, so their ends are cut off and the strokes
    // of adjoining tiles meet.
    tile->set_envelope({-half, -half, half, half});
    add_picture_fill_layer(target, std::move(tile), 0);
}

// A transparent colour or a width of 0 leaves out its layer; with neither layer the symbol is
// empty, not null.
Cim_symbol_ptr build_fill_symbol(Color_RGBA fill_color, Color_RGBA outline_color,
                                 double outline_width) {
    auto symbol = std::make_shared<Cim::Symbol>();
    add_fill_layer(*symbol, fill_color, Simple_fill_symbol_style::Solid);
    add_stroke_layer(*symbol, outline_color, outline_width, Simple_line_symbol_style::Solid);
    return symbol;
}

Cim_symbol_ptr create_symbol_sms(const Marker_look& look, double angle, Geometry::Point_2D offset) {
    // Catches zero, negative, infinite and undefined sizes before any shape is computed from them.
    // The caller still gets a symbol, with a default marker.
    if (!(look.size > 0) || !std::isfinite(look.size))
        return symbol_of_marker(std::make_shared<Cim::Simple_marker>());

    auto marker = std::make_shared<Cim::Vector_marker>();
    marker->size_ = look.size;
    marker->rotation_ = angle;
    marker->offset_x_ = offset.x;
    marker->offset_y_ = offset.y;
    if (const Marker_style style = marker_style_of(look.style); !style.name.empty()) {
        auto shape = std::make_shared<Geometry::Polygon>();
        shape->add_path(style.corners ? style.corners(look.size) : circle_ring(look.size));
        // Corners are control points, at which the dashes of an outline begin anew.
        for (int corner = 1; style.corners && corner < shape->get_point_count(); ++corner)
            shape->set_attribute(Geometry::Semantics::ID, corner, 0, 1);
        auto paint = std::make_shared<Cim::Symbol>();
        add_fill_layer(*paint, look.color, Simple_fill_symbol_style::Solid);
        add_stroke_layer(*paint, look.outline_color,
                         std::min<double>(look.outline_width, look.size / 3.0), look.outline_style);
        marker->add_graphic(std::move(shape), std::move(paint));
    }
    return symbol_of_marker(std::move(marker));
}

std::shared_ptr<Cim::Marker> create_picture_marker(std::shared_ptr<HAL::Image_ARGB_32> image,
                                                   const Picture_placement& placement) {
    if (!image || !image->has_data() || !(placement.width > 0) || !(placement.height > 0))
        return nullptr;
    image = Symbol_image::image_for_size(std::move(image), placement.width, placement.height);
    auto marker = std::make_shared<Cim::Picture_marker>(image);
    marker->size_ = placement.height;
    // The size sets the height, and the width follows from the picture's proportions. A picture of
    // 64 by 32 pixels placed at 40 by 40 would be 80 wide, so the factor is 32 * 40 / 64 / 40 =
    // 0.5. The pixel counts must be those of the picture that image_for_size returned.
    marker->scale_x_ =
        double(image->height()) * placement.width / image->width() / placement.height;
    marker->rotation_ = placement.angle;
    marker->offset_x_ = placement.offset.x;
    marker->offset_y_ = placement.offset.y;
    // The transformation is read from the angle and the offset set just above, so these must be in
    // place before it. Without either, an anchor of (4, 8) puts the middle at (-3, 6): anchors
    // count downwards, offsets upwards.
    const Geometry::Point_2D middle = marker->get_rotation_and_offset().transform(
        Geometry::Point_2D{-placement.anchor.x, placement.anchor.y} * points_per_anchor_pixel);
    marker->offset_x_ = middle.x;
    marker->offset_y_ = middle.y;
    marker->opacity_ = placement.opacity;
    marker->anchor_point_ = placement.anchor;
    return marker;
}

Cim_symbol_ptr create_symbol_pms(std::shared_ptr<HAL::Image_ARGB_32> image,
                                 const Picture_placement& placement) {
    return symbol_of_marker(create_picture_marker(std::move(image), placement));
}

void add_picture_fill_layer(Cim::Symbol& target, std::shared_ptr<Cim::Marker> tile, double angle) {
    target.add_layer(std::make_shared<Cim::Fill_layer>(
        std::make_shared<Cim::Texture_pattern>(std::move(tile), angle)));
}

void add_text_layer(Cim::Symbol& target, std::string text, const Cim::Font_info& font,
                    const Cim::Text_info& info, double angle, double x_offset, double y_offset) {
    using Flag = Cim::Font_info::Flag;
    constexpr const char* style_names[] = {"Regular", "Bold", "Italic", "Bold Italic"};

    auto layer = std::make_shared<Cim::Text_layer>();
    layer->text_ = std::move(text);
    layer->font_info_ = font;
    layer->text_info_ = info;
    // The index relies on bold being bit 1 and italic bit 2; both together give 3, the last name.
    layer->set_font_style_name(style_names[font.flags & (Flag::bold | Flag::italic)]);
    layer->set_height(font.size);
    layer->set_fill_symbol(
        build_fill_symbol(info.color, info.border_line_color, info.border_line_size));
    layer->set_text_direction(info.right_to_left ? Cim::Text_direction::right_to_left
                                                 : Cim::Text_direction::left_to_right);
    layer->angle_ = angle;
    layer->x_offset_ = x_offset;
    layer->y_offset_ = y_offset;
    layer->text_placement_ =
        std::make_shared<Cim::Text_placement>(Cim::Property_set_type::text_on_point);
    target.add_layer(std::move(layer));
}

} // namespace Vorl_runtimecore::Map_renderer
