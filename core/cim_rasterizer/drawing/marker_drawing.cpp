// How markers, textures and hatches are drawn with fills, strokes, texts and images.

#include "core/cim_rasterizer/drawing/scoped.h"
#include "core/cim_rasterizer/effects/paths.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/common/string_utils.h"
#include "core/hal/image_argb_32.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// A circle becomes a regular polygon around the origin, in points. With n sides the gap between a
// side and the arc is radius * (1 - cos(pi / n)), and a gap of 0.1 gives the formula below: a size
// of 10 leads to pi / acos(0.98), about 15.7, and so to 16 sides. Small sizes take a fixed 4,
// since a size under 0.1 would hand acos a value below -1.
std::shared_ptr<Polygon> outline_of(const Simple_marker& marker) {
    const double radius = marker.size_ / 2;
    auto polygon = std::make_shared<Polygon>();
    if (marker.simple_marker_type_ == Simple_marker::square) {
        polygon->add_envelope(Envelope_2D::from_corners({-radius, -radius}, {radius, radius}),
                              false);
        return polygon;
    }

    // The sides stay within a tenth of a point of the circle.
    const double sides =
        marker.size_ > 0.4 ? std::numbers::pi / std::acos(1 - 0.2 / marker.size_) : 4;
    // The cap is met at a size of about 5,250 points. It also keeps the count finite when 0.2 /
    // size is lost beside the 1 and acos gives 0.
    std::vector<Point_2D> ring(std::lround(std::min(sides, 360.0)));
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const double angle = 2 * std::numbers::pi * i / ring.size();
        // The minus sign makes the ring run clockwise where y points up.
        ring[i] = {radius * std::cos(angle), -radius * std::sin(angle)};
    }
    polygon->add_path(ring);
    return polygon;
}

// This is a run of whole numbers.
struct Index_range {
    // Both ends belong to the range. A last below the first is usable and empty, as the loops then
    // run no times. A division by a tile size of zero arrives here as infinity or NaN, and the
    // comparisons in is_usable turn it down.
    double first;
    double last;

    // Far more than any screen can tell apart is nothing, and so is what cannot be counted.
    bool is_usable() const { return last - first < 1e6 && std::abs(first) < 1e15; }
};

} // namespace

// The draw_marker below asks this before it reaches for an image, and draws the graphics
// themselves if the answer is true. At a scale within a millionth of 1 nothing is resized, so an
// image will do.
bool is_resized_line_work(const Marker& marker, const Transformation_2D& place) {
    const auto* vector = dynamic_cast<const Vector_marker*>(&marker);
    if (!vector || vector->scale_strokes_and_fills_ || std::abs(scale_of(place) - 1) < 1e-6)
        return false;
    // A fill is plain only with a solid pattern, so a fill that has no pattern is not. Other
    // layers are plain if they have no boxed form, and a null layer does not count against the
    // marker.
    const auto is_plain = [](const std::shared_ptr<Symbol_layer>& layer) {
        const auto* fill = dynamic_cast<const Fill_layer*>(layer.get());
        return fill ? dynamic_cast<const Solid_pattern*>(fill->pattern_.get()) != nullptr
                    : !layer || !layer->as_boxed();
    };
    for (std::size_t i = 0; i < vector->get_graphic_count(); ++i)
        if (const auto& symbol = vector->get_graphic_symbol(i);
            symbol && !std::ranges::all_of(symbol->get_layers(), is_plain))
            return false;
    return true;
}

void Symbol_draw_helper::draw_marker(const std::shared_ptr<Marker>& marker) {
    // The level holds a Drawing_limit, which is thus in place before the other form asks to spend.
    const Level level(*this, nullptr, nullptr);
    draw_marker(marker, {}, {});
}

void Symbol_draw_helper::draw_marker(const std::shared_ptr<Marker>& marker, Point_2D point,
                                     const Transformation_2D& transformation) {
    if (!marker || !Drawing_limit::spend())
        return;

    // The outermost marker is laid out in points around its place in the world.
    const bool is_outermost = !is_inside_marker_();
    const double units = geom_units_per_point_;
    // With 2 units per point and a place at (100, 50), the marker's point (3, 4) lands on (106,
    // 58). A marker inside another keeps the base and takes its point into `place` instead, in the
    // points of the marker around it.
    const Scoped_value base(base_transfo_,
                            is_outermost ? Transformation_2D{units, 0, point.x, 0, units, point.y}
                                         : base_transfo_);
    Transformation_2D place = transformation;
    if (!is_outermost)
        place.shift(point.x, point.y);

    // An image gets the placement alone, before the marker's own transformation is added to it
    // below. If no image comes back, the marker is drawn from its parts.
    const bool as_image = may_use_images_() && !is_resized_line_work(*marker, place);
    if (const auto image = as_image ? get_marker_image(marker) : nullptr)
        return draw_image(image, {{},
                                  scale_of(place),
                                  clockwise_angle_of(place) + device_rotation_,
                                  place.xd,
                                  place.yd});

    // Stroke widths are multiplied by this. The scale of an outermost placement and
    // points_to_device_() both hold the reference scale ratio, so it is divided out once: with 2
    // pixels per point, a ratio of 1.5 and a placement scale of 3, this is 3 * 3 / 1.5 = 6, times
    // the resize factor.
    double pixels = points_to_device_();
    if (marker->scale_strokes_and_fills_)
        pixels *= scale_of(place) / (is_outermost ? ref_scale_ratio_ : 1) *
                  std::abs(marker->get_resize_factor());
    const auto* vector = dynamic_cast<const Vector_marker*>(marker.get());
    // The marker's own transformation goes first, and then the placement. This must follow the
    // lines above, which take the scale from the placement alone and the resize factor as a term
    // of its own.
    place.mul_left(vector ? vector->get_graphics_transformation()
                          : marker->get_rotation_and_offset());

    // A level of its own keeps the graphics from passing for the outermost symbol.
    const Level level(*this, nullptr, nullptr);
    // Graphics inside a marker are laid out in points, so one unit is one point there.
    const Scoped_push own_units(units_per_point_stack_, 1.0);
    const Scoped_push own_pixels(points_to_device_stack_, pixels);
    const Scoped_push own_place(transfo_stack_, within(transfo_stack_, place));

    // The groups around the marker are in its transformation already.
    const Scoped_value<std::vector<Point_2D>> no_offsets(align_offset_stack_, {});
    const Scoped_value<std::vector<Transformation_2D>> no_groups(internal_transfo_stack_, {});

    switch (marker->get_marker_type()) {
    case Marker_type::simple:
        return draw_simple_marker_(static_cast<const Simple_marker&>(*marker));
    case Marker_type::vector:
        return draw_vector_marker_(*vector);
    case Marker_type::character:
        return draw_character_marker_(static_cast<const Character_marker&>(*marker));
    case Marker_type::picture:
        return draw_picture_marker_(static_cast<const Picture_marker&>(*marker));
    }
}

void Symbol_draw_helper::draw_simple_marker_(const Simple_marker& marker) {
    if (!std::isfinite(marker.size_))
        return;
    const auto outline = outline_of(marker);
    // The fill goes first, so that the inner half of the outline lies on top of it.
    if (!marker.fill_color_.is_transparent())
        draw_solid_fill(*outline, marker.fill_color_);
    if (marker.outline_width_ > 0 && !marker.outline_color_.is_transparent())
        draw_stroke(*outline, marker.outline_width_ * points_to_device_(), Cap_type::butt,
                    Join_type::miter, marker.outline_color_);
}

void Symbol_draw_helper::draw_vector_marker_(const Vector_marker& marker) {
    // While this depth is above 0, draw_layer_ also fills graphics that are no areas, such as
    // lines.
    const Scoped_value depth(marker_graphic_depth_, marker_graphic_depth_ + 1);
    for (std::size_t i = 0; i < marker.get_graphic_count(); ++i)
        draw(marker.get_graphic_symbol(i), marker.get_graphic_geometry(i));
}

void Symbol_draw_helper::draw_character_marker_(const Character_marker& marker) {
    // The index is taken as a single UTF-16 unit, so only its low 16 bits count. Nothing is drawn
    // if the conversion yields no text.
    const auto character = static_cast<char16_t>(marker.character_index_);
    std::string text;
    if (Common::String_utils::UTF16_to_UTF8({&character, 1}, text) == 0)
        return;

    Text_info info; // centred on the anchor
    info.color = color_from_fill_symbol(marker.symbol_);
    double outline_width = 0;
    outline_info_from_fill_symbol(marker.symbol_, info.border_line_color, outline_width);
    info.border_line_size = static_cast<float>(outline_width);
    // The angle is read from the top of the transformation stack, so this may only run after
    // draw_marker has pushed the marker's place.
    draw_text(text, {marker.font_family_name_, static_cast<float>(marker.size_)}, info,
              {{}, 1, clockwise_angle_of(transfo_stack_.back()) + device_rotation_});
}

void Symbol_draw_helper::draw_picture_marker_(const Picture_marker& marker) {
    const auto& pixels = marker.get_image_data();
    if (!pixels || !pixels->has_data())
        return;
    const Transformation_2D& place = transfo_stack_.back();
    draw_image(std::make_shared<Image>(Image{pixels, std::clamp(marker.opacity_, 0, 255),
                                             marker.get_width(), marker.size_}),
               {{}, scale_of(place), clockwise_angle_of(place) + device_rotation_});
}

void Symbol_draw_helper::draw_textured_fill(const Multi_path& path,
                                            const std::shared_ptr<Marker>& marker, double) {
    if (!marker)
        return;
    // The tile's box comes in points and is scaled to the units of the path, so that both can be
    // compared below.
    Envelope_2D tile = marker->get_envelope();
    tile.scale(units_per_point_());
    const Envelope_2D area = path.get_envelope_2D();
    Envelope_2D seen = area;
    if (!window_.is_empty() && !seen.intersect(window_))
        return;

    // Tiles count from the upper left corner of the path's envelope.
    const Point_2D size{tile.get_width(), tile.get_height()};
    // For an area that starts at 100, a seen part from 125 to 160 and tiles 10 wide, this gives
    // columns 2 to 6. Rows count downwards from the top in the same way.
    const Index_range columns{std::floor((seen.xmin - area.xmin) / size.x),
                              std::floor((seen.xmax - area.xmin) / size.x)};
    const Index_range rows{std::floor((area.ymax - seen.ymax) / size.y),
                           std::floor((area.ymax - seen.ymin) / size.y)};
    if (!columns.is_usable() || !rows.is_usable())
        return;

    const Drawing_limit limit;
    // The tile's box has the reference scale ratio in it outside a marker, so the marker must be
    // drawn at that ratio too, or the tiles would not meet.
    const double scale = is_inside_marker_() ? 1 : ref_scale_ratio_;
    draw_clipped(*this, path, [&] {
        // Both loops ask the limit, as two usable ranges may still make close to 1e12 tiles.
        // Taking off the tile's own corner puts its edge on the grid: a box from -5 to 5 in column
        // 2 of an area at 100 is drawn at 125 and covers 120 to 130.
        for (double row = rows.first; row <= rows.last && Drawing_limit::spend(1); ++row)
            for (double column = columns.first; column <= columns.last && Drawing_limit::spend(1);
                 ++column)
                draw_marker(
                    marker,
                    {area.xmin - tile.xmin + column * size.x, area.ymax - tile.ymax - row * size.y},
                    {scale, 0, 0, 0, scale, 0});
    });
}

void Symbol_draw_helper::draw_textured_stroke(const Multi_path& path,
                                              const std::shared_ptr<Marker>& marker) {
    using namespace Properties::Along_line;
    if (!marker)
        return;
    const Envelope_2D box = marker->get_envelope();
    Marker_layer layer(marker);
    // The texture is laid as markers along the line, one box width apart, so that each begins
    // where the one before it ends.
    layer.placement_ = std::make_shared<Marker_placement>(Property_set_type::along_line);
    layer.placement_->set_as_double_array(placement_template, {box.get_width()});
    layer.placement_->set_as_enum(endings, Endings::with_markers);
    layer.placement_->set_as_boolean(angle_to_line, true);

    const double reach =
        2 * units_per_point_() * std::max({-box.xmin, -box.ymin, box.xmax, box.ymax});
    // A marker whose centre is just outside the window may still reach into it. A box from (-4,
    // -2) to (6, 2) at 0.5 units per point widens the window by 2 * 0.5 * 6 = 6.
    const Scoped_value window(window_, window_.get_inflated(reach, reach));
    draw_marker_layer_(layer, path.clone());
}

std::shared_ptr<Polyline> Symbol_draw_helper::build_hatch_polyline_(const Hatch_pattern& hatch,
                                                                    const Multi_path& path) const {
    const double units = units_per_point_();
    // The sign of the separation does not matter. The test below is written so that NaN fails it
    // as well as 0, and the null result makes draw return at once.
    const double gap = std::abs(hatch.separation_ * units);
    if (!(gap > 0))
        return nullptr;

    // In the hatch's own axes, the lines run along x at whole multiples of the gap from `shift`.
    const double rotation = hatch.rotation_ - rotation_override_;
    // A line looks the same after half a turn, so the angle is folded into 0 to 180: -30 becomes
    // 150, and 200 becomes 20.
    const double angle = to_radians(std::fmod(std::fmod(rotation, 180) + 180, 180));
    Transformation_2D to_hatch, from_hatch;
    to_hatch.rotate(-angle);
    from_hatch.rotate(angle);
    // Only the part of the offset across the lines moves them. Whole gaps change nothing, so an
    // offset of 25 with a gap of 10 is a shift of 5.
    const double shift =
        std::fmod(to_hatch.transform(Point_2D{hatch.offset_x_, hatch.offset_y_}).y * units, gap);

    Envelope_2D area = path.get_envelope_2D().get_inflated(gap / 2, gap / 2);
    Envelope_2D seen = area;
    const Envelope_2D window = get_window_(*hatch.line_symbol(), path);
    if (area.is_empty() || (!window.is_empty() && !seen.intersect(window)))
        return nullptr;
    // Each box becomes the one around its turned self, so lines may start outside the path. The
    // caller's clip cuts them off.
    to_hatch.transform(area);
    to_hatch.transform(seen);

    const Index_range lines{std::ceil((seen.ymin - shift) / gap),
                            std::floor((seen.ymax - shift) / gap)};
    if (!lines.is_usable())
        return nullptr;
    auto result = std::make_shared<Polyline>();
    for (double line = lines.first; line <= lines.last && Drawing_limit::spend(); ++line) {
        // Lines span the whole area and not just the seen part. The window thus changes how many
        // there are but not where each begins, and dashes along them stay put when the view moves.
        result->start_path(from_hatch.transform(Point_2D{area.xmin, shift + line * gap}));
        result->line_to(from_hatch.transform(Point_2D{area.xmax, shift + line * gap}));
    }
    return result;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
