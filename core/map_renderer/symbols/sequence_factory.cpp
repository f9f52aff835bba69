/*
 * Turns a symbol on a geometry into the sequences that draw it. The public create repeats the work
 * for each geometry that shown_at_each_edge gives, packs what the helpers share into a Request and
 * lets create_ choose the branch by symbol type; a composite comes back to create_ for its
 * members. Markers, lines and areas first get a glyph from the Textures_manager, because their
 * sequence is built on that glyph's atlas, and without a glyph they give null. Within one symbol
 * the order of drawing is kept in sub_z, which fills and composites raise.
 */
#include "core/map_renderer/symbols/sequence_factory.h"

#include "core/cim_rasterizer/model/marker.h"
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/exception.h"
#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/point.h"
#include "core/hal/image_argb_32.h"
#include "core/map_renderer/sequences/area_sequence.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/cim_conversion.h"
#include "core/map_renderer/symbols/cim_sequence_builder.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/map_renderer/symbols/glyph_rasterizer.h"
#include "core/map_renderer/symbols/picture_symbols.h"
#include "core/map_renderer/symbols/simple_symbols.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/shown_geometry.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

// What one call hands down to the branches of create_. The textures and the geometry pointer are
// held by reference, so a Request must not outlive the call that built it.
struct Sequence_factory::Request {
    Textures_manager& textures;
    const Geometry_ptr& geometry; // not empty
    Sequence::Setting setting;
    double angle;
    Point_2D anchor;
    Line_connector_mode connectors;
};

// The part of a line symbol that drawing needs. It stands apart from the symbol so that
// create_fill_ can also make up an outline that no symbol describes.
struct Sequence_factory::Stroke {
    static Stroke of(const Line_symbol& symbol) {
        // A line symbol of any other class has no style to ask for and is drawn solid.
        const auto* simple = dynamic_cast<const Simple_line_symbol*>(&symbol);
        return {simple ? simple->style() : Simple_line_symbol_style::Solid, symbol.width_points(),
                symbol.color()};
    }

    // In pixels, to a tenth, as tiles have it. None is thinner than one, as on a canvas.
    float width() const {
        // At 1.5 pixels per point, 1.25 points are 1.875 pixels and become 1.9, while 0.5 points
        // are 0.75 pixels and become 1.
        const float pixels = std::max(float(points * pixels_per_point()), 1.0f);
        // A width of 0, a negative one or NaN gives 0, which create_line_sequence_ takes as
        // nothing to draw.
        return points > 0 ? std::round(pixels * 10) / 10 : 0;
    }

    Simple_line_symbol_style style;
    float points;
    Color_RGBA color;
};

namespace {

using Storage_hint = Textures_manager::Storage_hint;

// The picture of a larger marker has its own texture, which would cost more than it is worth.
int density_of_marker(bool is_turned, Raster::Size size) {
    // The longer side decides: 64 by 20 pixels may still get the finer density, 65 by 20 gets 1.
    constexpr int largest_finer_side = 64;
    return std::max(size.width, size.height) > largest_finer_side
               ? 1
               : Glyph_rasterizer::density_for(is_turned);
}

std::optional<Texture_glyph> simple_marker_glyph(Textures_manager& textures,
                                                 const Simple_marker_symbol& symbol,
                                                 bool is_turned) {
    // Put as a negation so that NaN is turned away together with zero and negative widths.
    if (!(symbol.width() > 0))
        return std::nullopt;
    const Marker_look look = symbol.look();
    const double scale = pixels_per_point();
    const int side = Geometry::convert_value<int>(symbol.width() * scale);
    const int density = density_of_marker(is_turned, {side, side});
    // Captures locals by reference, so it can be called only until this function returns.
    const auto make_image = [&](int halo_size) {
        const Cim_symbol_ptr drawing = create_symbol_sms(look);
        const auto& layer =
            dynamic_cast<const Cim_rasterizer::Marker_layer&>(*drawing->get_layer(0));
        return Glyph_rasterizer::create_symbol_image(layer.marker_, scale, halo_size + 1, density);
    };
    // All that shapes the picture has to be in the key, since markers with equal keys share one
    // glyph. A property that changes the drawing but is not among look.members() would bring up
    // the picture of another marker.
    const auto key = std::apply(
        [&](const auto&... members) {
            return make_glyph_key(symbol.type(), scale, density, members...);
        },
        look.members());
    return textures.get_marker_glyph(key, symbol.has_halo(), make_image, Storage_hint::shared);
}

// A marker's picture has a margin and is anchored as the marker says; without one it is a tile. A
// side of 0 points is the picture's own.
std::optional<Texture_glyph> picture_glyph(Textures_manager& textures, const Symbol_image& source,
                                           float width, float height, const Marker_symbol* marker,
                                           bool is_turned = false) {
    const Symbol_image::Image_ptr picture = source.image();
    // An image that has not arrived or holds no data gives no glyph. Callers that want a
    // placeholder must therefore ask image_download_required first.
    if (!picture || !picture->has_data())
        return std::nullopt;
    // Each side is decided on its own: a width of 0 with a height of 10 points takes the picture's
    // width in pixels unscaled and only the height from the symbol.
    const auto pixels_of = [](float points, int own) {
        return points == 0 ? own : Geometry::convert_value<int>(points * pixels_per_point() + 0.5);
    };
    const Raster::Size size{pixels_of(width, picture->width()),
                            pixels_of(height, picture->height())};
    // Negative sides, and those too small to come to one pixel, leave nothing to draw.
    if (size.width < 1 || size.height < 1)
        return std::nullopt;
    // A finer density pays only if the picture has more pixels than are shown. One that is 64 wide
    // and shown at 32 may get it; shown at 64 or 100 it has none to add and stays at 1.
    const int density = picture->width() > size.width ? density_of_marker(is_turned, size) : 1;
    const auto make_image = [&](int halo_size) {
        return Glyph_rasterizer::create_picture_image(*picture, size, marker ? halo_size : 0,
                                                      density);
    };
    // The type in the key keeps a marker and a fill with the same picture and size apart, because
    // only the marker's image gets room for a halo. The checksum stands for the content, so equal
    // pictures from different places share a glyph.
    auto glyph = textures.get_marker_glyph(
        make_glyph_key(marker ? Symbol_type::picture_marker : Symbol_type::picture_fill,
                       picture->checksum(), picture->width(), size, density),
        marker && marker->has_halo(), make_image,
        marker ? Storage_hint::shared : Storage_hint::own_texture);
    const double pixels = points_per_anchor_pixel * pixels_per_point();
    // The anchor is not part of the key. It shifts only this copy of the glyph, so markers that
    // differ in nothing but their anchor share one picture.
    if (glyph && marker)
        glyph->rectangle.move(-marker->xanchor() * pixels, marker->yanchor() * pixels);
    return glyph;
}

// A picture keeps its colours: of the symbol's own only the alpha counts.
Color_RGBA tint_of_picture(Color_RGBA color) {
    // A symbol colour of 200, 0, 0 with alpha 128 becomes 255, 255, 255 with alpha 128.
    return Color_RGBA::white().with_alpha(color.alpha);
}

Sequence_ptr placeholder_for(const Symbol_image& image, Sequence_type type) {
    return Placeholder_sequence::create(Sequence_factory::glyph_id(image), type);
}

// Null if it comes to no triangle.
Sequence_ptr area_of(const Fill_symbol& symbol, Textures_manager& textures,
                     const Geometry::Geometry& geometry, const Sequence::Setting& setting,
                     bool has_soft_edge) {
    const auto* picture = dynamic_cast<const Picture_fill_symbol*>(&symbol);
    // Has to come before picture_glyph, which gives nothing for a picture without data, so that
    // the area would be dropped instead of getting its placeholder.
    if (picture && picture->image_download_required())
        return placeholder_for(*picture, Sequence_type::area);
    const auto glyph =
        picture ? picture_glyph(textures, *picture, picture->width(), picture->height(), nullptr)
                : textures.get_fill_glyph(dynamic_cast<const Simple_fill_symbol&>(symbol).style());
    if (!glyph)
        return nullptr;
    const Color_RGBA color = picture ? tint_of_picture(symbol.color()) : symbol.color();
    const auto area = std::make_shared<Area_sequence>(glyph->atlas, setting, color);
    if (picture)
        area->set_orientation(HAL::Orientation_mode::screen_aligned, picture->angle());
    if (has_soft_edge)
        area->leave_room_for_soft_edge();
    area->add_fill(geometry, *glyph, color, picture ? picture->xscale() : 1,
                   picture ? picture->yscale() : 1);
    return area->vertex_list().is_empty() ? nullptr : area;
}

// Tells whether a line may bend: a path of more than two points, a curve, or a geometry that is no
// path at all, such as an envelope. Any number of paths with two points each and straight segments
// gives false. create_line_sequence_ marks lines that bend as dependent on the scale.
bool has_turns(const Geometry::Geometry& geometry) {
    const auto* paths = dynamic_cast<const Geometry::Multi_path*>(&geometry);
    for (std::int64_t path = 0; paths && path < paths->get_path_count(); ++path)
        if (paths->get_path_size(path) > 2)
            return true;
    return !paths || paths->has_non_linear_segments();
}

} // namespace

std::vector<Geometry::Point_2D> symbol_positions(const Geometry::Geometry& geometry, bool centres) {
    if (geometry.is_empty())
        return {};
    if (const auto* point = dynamic_cast<const Geometry::Point*>(&geometry))
        return {point->get_xy()};
    const auto* vertices = dynamic_cast<const Geometry::Multi_vertex_geometry*>(&geometry);
    if (!vertices)
        return {};
    // Only lines and areas shrink to one place. A multipoint keeps all its points even with
    // `centres`, so each of them gets its text.
    if (centres && Geometry::Geometry::is_multi_path(geometry.get_geometry_type()))
        return {geometry.get_envelope_2D().get_center()};
    return vertices->get_coordinates_2D();
}

std::shared_ptr<Line_sequence> create_soft_edge(Textures_manager& textures,
                                                const Geometry::Geometry& area,
                                                const Sequence::Setting& setting,
                                                Cim_rasterizer::Color_RGBA color, double resolution,
                                                Line_connector_mode connectors) {
    const auto glyph = textures.get_line_glyph(Simple_line_symbol_style::Solid, 1);
    if (!glyph)
        return nullptr;
    const auto edge = std::make_shared<Line_sequence>(glyph->atlas, setting, color);
    // Set whatever the shape is, while create_line_sequence_ looks for gaps and turns first.
    edge->set_scale_dependent(true);
    edge->add_lines_with_connectors(
        *glyph, area, color, resolution,
        {.width = 1,
         .has_glow = connectors == Line_connector_mode::connectors_always,
         .is_soft_edge = true});
    return edge;
}

HAL::Orientation_mode orientation_mode_of(Marker_angle_alignment alignment) {
    return alignment == Marker_angle_alignment::map ? HAL::Orientation_mode::map_aligned
                                                    : HAL::Orientation_mode::screen_aligned;
}

// The buffer must already be owned by a shared_ptr, or shared_from_this throws. The factory then
// shares that ownership and keeps the buffer alive.
std::shared_ptr<Sequence_factory>
Graphic_buffer::create_sequence_factory(Sequence_factory_mode mode, double world_width,
                                        double resolution) {
    return Sequence_factory::create(shared_from_this(), world_width, resolution, mode);
}

// Built from the URL, which is known before the download, unlike the checksum in picture_glyph.
// Symbol_type::none keeps the key apart from those of glyphs, which begin with the type of their
// symbol.
Common::Fixed_128 Sequence_factory::glyph_id(const Symbol_image& image) {
    return make_glyph_key(Symbol_type::none, image.url());
}

Sequence::Setting Sequence_factory::setting_for(const Geometry::Geometry& geometry,
                                                const Sequence_z_order& z_order,
                                                std::uint32_t pick_id) const {
    // The local origin comes from the geometry itself, so each geometry needs a setting of its
    // own, even under the same symbol.
    return {Sequence::calc_local_origin(&geometry, world_width_), world_width_, z_order, pick_id,
            buffer_->uses_index_buffer()};
}

Multi_sequence_ptr Sequence_factory::create(const std::shared_ptr<const Symbol>& symbol,
                                            const Geometry_ptr& given,
                                            const Sequence_z_order& z_order, double angle,
                                            std::uint32_t pick_id, Point_2D anchor,
                                            Line_connector_mode connectors) const {
    // Fetched once, so that the check and the use below see the same pipeline.
    const auto pipeline = buffer_->pipeline();
    if (!symbol || !pipeline || is_null_or_empty(given))
        return nullptr;
    Multi_sequence_ptr all;
    // The loop variable is a pointer of its own because the Request refers to it until create_
    // returns. Each geometry gets its own setting and with it its own local origin.
    for (const Geometry_ptr geometry : shown_at_each_edge(
             std::const_pointer_cast<Geometry::Geometry>(given), reference_, world_width_)) {
        const Multi_sequence_ptr sequences =
            create_(*symbol, {pipeline->textures_manager(), geometry,
                              setting_for(*geometry, z_order, pick_id), angle, anchor, connectors});
        // The first result that is not null becomes the collection and later ones are added to it.
        // If no geometry gives one, the result stays null.
        if (all && sequences)
            all->add(*sequences);
        else if (sequences)
            all = sequences;
    }
    return all;
}

std::shared_ptr<Line_sequence>
Sequence_factory::create_line_sequence(const Line_symbol& symbol, const Geometry_ptr& geometry,
                                       const Sequence_z_order& z_order, std::uint32_t pick_id,
                                       Line_connector_mode connectors) const {
    const auto pipeline = buffer_->pipeline();
    if (!pipeline || is_null_or_empty(geometry))
        return nullptr;
    // Unlike create, this does not go through shown_at_each_edge: the line is built for the
    // geometry just as it is given.
    return create_line_sequence_(Stroke::of(symbol), {pipeline->textures_manager(),
                                                      geometry,
                                                      setting_for(*geometry, z_order, pick_id),
                                                      0,
                                                      {},
                                                      connectors});
}

// The type of a symbol and its class must agree, since a cast to a reference throws std::bad_cast
// if they do not.
Multi_sequence_ptr Sequence_factory::create_(const Symbol& symbol, const Request& request) const {
    switch (symbol.type()) {
    case Symbol_type::simple_marker:
    case Symbol_type::picture_marker:
        return create_marker_(dynamic_cast<const Marker_symbol&>(symbol), request);
    case Symbol_type::text:
    case Symbol_type::texture_font: {
        const auto& text = dynamic_cast<const Text_symbol&>(symbol);
        // A text counts from north as it is at the middle of the geometry's box, once for the
        // whole geometry, whereas markers ask for it at each position.
        const double north = north_for_(text, request.geometry->get_envelope_2D().get_center());
        return create_with_overrides(text, request.geometry, text.text(), text.text_info(),
                                     request.setting.z_order, request.angle + north,
                                     request.setting.pick_id, request.anchor);
    }
    case Symbol_type::simple_line:
        return Multi_sequence::create(
            create_line_sequence_(Stroke::of(dynamic_cast<const Line_symbol&>(symbol)), request));
    case Symbol_type::simple_fill:
    case Symbol_type::picture_fill:
        return create_fill_(dynamic_cast<const Fill_symbol&>(symbol), request);
    case Symbol_type::composite:
        return create_composite_(symbol, request);
    case Symbol_type::cim:
        return build_cim_sequences(*this, request.textures, dynamic_cast<const CIM_symbol&>(symbol),
                                   request.geometry, request.setting, request.angle,
                                   request.connectors);
    default:
        throw Common::Internal_error_exception("Uknown symbol type", Common::Library::map_renderer);
    }
}

// The turn is added only to symbols aligned to the map, and only if the caller does not already
// account for north. All others get 0 and so count from the y axis.
double Sequence_factory::north_for_(const Marker_symbol& symbol, Point_2D position) const {
    return counts_from_north_ && symbol.alignment() == Marker_angle_alignment::map
               ? turn_to_north(reference_, position)
               : 0;
}

Multi_sequence_ptr Sequence_factory::create_marker_(const Marker_symbol& symbol,
                                                    const Request& request) const {
    if (mode_ == Sequence_factory_mode::scale_dependent_only)
        return Multi_sequence::create();
    const std::vector<Point_2D> positions = symbol_positions(*request.geometry, false);
    if (positions.empty())
        return nullptr;
    const auto* picture = dynamic_cast<const Picture_marker_symbol*>(&symbol);
    // Asked after the positions, so a geometry that has no place for a marker gets no placeholder
    // either.
    if (picture && picture->image_download_required())
        return Multi_sequence::create(placeholder_for(*picture, Sequence_type::point));
    // The glyph is chosen by the sum of both angles. On the screen, 30 from the request and 60
    // from the symbol make a quarter turn and count as unturned; 30 alone does not. A marker
    // aligned to the map counts as turned at any angle, since north is added later for each
    // position.
    const double angle = request.angle + symbol.angle();
    const bool is_turned =
        !is_quarter_turn(angle) || symbol.alignment() == Marker_angle_alignment::map;
    const auto glyph =
        picture ? picture_glyph(request.textures, *picture, symbol.width(), symbol.height(),
                                &symbol, is_turned)
                : simple_marker_glyph(request.textures,
                                      dynamic_cast<const Simple_marker_symbol&>(symbol), is_turned);
    if (!glyph)
        return nullptr;

    // White leaves the colours of a simple marker's glyph as they were drawn. A picture is tinted
    // too, but only by its alpha.
    const Color_RGBA color = picture ? tint_of_picture(symbol.color()) : Color_RGBA::white();
    const auto markers =
        std::make_shared<Point_sequence>(glyph->atlas, request.setting, color, positions.size());
    // The angle of the sequence stays 0 because each marker brings its own to add_glyph: the turn
    // to north can differ from one position to the next.
    markers->set_orientation(orientation_mode_of(symbol.alignment()), 0);
    const double scale = pixels_per_point();
    // Offset and anchor are in points and are scaled to pixels here, while the position stays in
    // map units.
    for (const Point_2D position : positions)
        markers->add_glyph(*glyph, position, Point_2D{symbol.xoffset(), symbol.yoffset()} * scale,
                           color, angle + north_for_(symbol, position), request.anchor * scale);
    auto result = Multi_sequence::create(markers);
    if (picture && picture->has_error_icon()) // the picture may still arrive
        result->add(placeholder_for(*picture, Sequence_type::point));
    return result;
}

std::shared_ptr<Line_sequence>
Sequence_factory::create_line_sequence_(const Stroke& stroke, const Request& request) const {
    // A point, a multipoint or a path with a single vertex has no segment and ends in null. An
    // envelope is no Multi_path but has sides to draw, so it is let in by its type.
    const Geometry::Geometry& geometry = *request.geometry;
    const auto* paths = dynamic_cast<const Geometry::Multi_path*>(&geometry);
    const bool has_segments =
        paths ? paths->get_point_count() >= 2
              : geometry.get_geometry_type() == Geometry::Geometry::GEOMETRY_ENVELOPE;
    // The textures are asked only when there is something to draw. As widths are rounded to a
    // tenth, lines of 1.92 and 1.94 pixels both ask for the glyph of 1.9.
    const auto glyph = has_segments && stroke.width() > 0
                           ? request.textures.get_line_glyph(stroke.style, stroke.width())
                           : std::nullopt;
    if (!glyph)
        return nullptr;

    const auto line = std::make_shared<Line_sequence>(glyph->atlas, request.setting, stroke.color);
    std::vector<Line_dash> dashes = dashes_of_line(stroke.width(), stroke.style);
    // Noted before the dashes are moved into the options below, since the vector cannot be relied
    // on after that.
    const bool has_gaps = !dashes.empty();
    // The line is laid out for resolution_. A solid line without turns has neither dashes nor
    // joins that depend on it and is not marked.
    line->set_scale_dependent(has_gaps || has_turns(geometry));
    line->add_lines_with_connectors(
        *glyph, geometry, stroke.color, resolution_,
        {.width = stroke.width(),
         .cap = simple_line_cap,
         .has_glow = request.connectors == Line_connector_mode::connectors_always,
         .dashes = std::move(dashes),
         .fits_whole_tiles = has_gaps});
    return line;
}

// Takes the request by value because it changes the connectors and raises the z order step by step
// for the edge and the outline, which the caller must not notice. In a composite the same request
// goes on to the next member.
Multi_sequence_ptr Sequence_factory::create_fill_(const Fill_symbol& symbol,
                                                  Request request) const {
    using enum Line_connector_mode;
    if (!Geometry::Geometry::is_area(request.geometry->get_geometry_type()))
        return nullptr;
    const auto result = Multi_sequence::create(2);
    const auto* simple = dynamic_cast<const Simple_fill_symbol*>(&symbol);
    std::optional<Stroke> outline;
    if (symbol.outline())
        outline = Stroke::of(*symbol.outline());
    // An outline that would not show counts as none, so it cannot keep a solid fill from getting
    // its soft edge. The negated test also catches a width of NaN.
    if (outline && (outline->style == Simple_line_symbol_style::Null || !(outline->points > 0)))
        outline = std::nullopt;

    // An opaque outline hides the steps of an edge.
    const bool has_soft_edge = simple && simple->style() == Simple_fill_symbol_style::Solid &&
                               (!outline || outline->color.alpha < 255);
    // Only the area depends on the mode. The soft edge and the outline below are built in both
    // modes and raise the z order equally, so lines made anew for another scale keep their place
    // above the area.
    if (mode_ == Sequence_factory_mode::all_sequences) {
        result->add(
            area_of(symbol, request.textures, *request.geometry, request.setting, has_soft_edge));
        // Without an area only the lines are left to show the shape. Asking for connectors makes
        // sure that there is one: a fill with neither soft edge nor outline gets a line of style
        // Null further down.
        if (result->is_empty())
            request.connectors = connectors_always;
        const auto* picture = dynamic_cast<const Picture_fill_symbol*>(&symbol);
        if (picture && picture->has_error_icon())
            result->add(placeholder_for(*picture, Sequence_type::area));
    }

    if (has_soft_edge) {
        // Puts the edge above the area, which was built with the z order as it came in.
        request.setting.z_order.raise_sub_z();
        result->add(create_soft_edge(request.textures, *request.geometry, request.setting,
                                     symbol.color(), resolution_, request.connectors));
    }

    // The glow of selection needs a line to carry it.
    if (!outline && !has_soft_edge && request.connectors == connectors_always)
        outline = Stroke{Simple_line_symbol_style::Null, 1, symbol.color()};
    if (outline) {
        // With a soft edge this is the second raise, so the outline lies above both; without one
        // it comes straight after the area.
        request.setting.z_order.raise_sub_z();
        result->add(create_line_sequence_(*outline, request));
    }
    return result;
}

Multi_sequence_ptr Sequence_factory::create_composite_(const Symbol& symbol,
                                                       const Request& request) const {
    // Each member gets a band of 64 steps, in which its own order is kept: a sequence with sub_z 1
    // in the member at index 2 comes to 2 * 64 + 1 = 129.
    constexpr std::int64_t sub_z_per_member = 64;
    const auto& members = dynamic_cast<const Composite_symbol&>(symbol).get_symbols();
    const auto result = Multi_sequence::create(members.size());
    for (std::int64_t index = 0; index < std::ssize(members); ++index) {
        // An empty place in the list is skipped but still counts, so the members after it keep
        // their bands.
        const Multi_sequence_ptr part =
            members[index] ? create_(*members[index], request) : nullptr;
        if (!part)
            continue;
        for (const Sequence_ptr& sequence : part->sequences()) {
            Sequence_z_order z_order = sequence->z_order();
            // The sum is taken in 64 bits and capped before it becomes a short. Index 512 would
            // give 32768, which as a short turns negative and would put the member below all
            // others; capped, it stays on top.
            z_order.sub_z =
                short(std::min<std::int64_t>(index * sub_z_per_member + z_order.sub_z, 32767));
            sequence->change_z_order(z_order);
            result->add(sequence);
        }
    }

    // A refresh builds all lines anew, so all must give way to it.
    if (result->scale_dependent())
        for (const Sequence_ptr& sequence : result->sequences())
            if (sequence->type() == Sequence_type::line)
                sequence->set_scale_dependent(true);
    // If no member gives a sequence, this is an empty collection and not null.
    return result;
}

} // namespace Vorl_runtimecore::Map_renderer
