/*
 * Turns a CIM symbol and a geometry into sequences that the map renderer can draw. The entry
 * function gives an envelope the form of a polygon and runs a builder once over the symbol's
 * parts. The builder draws a copy of each part through the base class, which calls back with
 * fills, strokes, markers and texts. A callback takes its place in the drawing order, gets a glyph
 * or tile from the textures manager, and adds a sequence to the common result. The callbacks share
 * the current setting, the marker batch and the part's scale, so their order matters.
 */
#include "core/map_renderer/symbols/cim_sequence_builder.h"

#include "core/cim_rasterizer/drawing/scoped.h"
#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/cim_rasterizer/effects/geometry_walker.h"
#include "core/cim_rasterizer/model/content_key.h"
#include "core/cim_rasterizer/model/marker.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/map_renderer/sequences/area_sequence.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "core/map_renderer/symbols/cim_lettering.h"
#include "core/map_renderer/symbols/glyph_rasterizer.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/text/textures_manager.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// This is a transformation as a scaling, then a shift, then a clockwise turn in degrees.
struct Similarity {
    double scale;
    Geometry::Point_2D shift;
    double angle;
};

// Of one that also shears or stretches, the nearest such.
Similarity breakdown_transformation(const Geometry::Transformation_2D& matrix) {
    // A quarter turn clockwise takes (1, 0) to (0, -1), and atan2(1, 0) gives 90 degrees. The
    // scale is the geometric mean of both axes, so a stretch by 4 and 1 counts as 2. The shift is
    // turned back, because a Similarity shifts before it turns: at 90 degrees, a final shift of
    // (0, -5) is stored as (5, 0).
    const double angle = std::atan2(-matrix.yx, matrix.xx) / radians_per_degree;
    return {std::sqrt(std::hypot(matrix.xx, matrix.yx) * std::hypot(matrix.xy, matrix.yy)),
            Clockwise_turn(-angle, {})({matrix.xd, matrix.yd}), angle};
}

struct Tile_stroke {
    Line_shape shape{};
    Cim_rasterizer::Color_RGBA color = Cim_rasterizer::Color_RGBA::white(); // tints the tile
};

// A dashed stroke comes as a tile, but is to have caps and joins like any other. A wave ends where
// it has come back to the line.
Tile_stroke stroke_of_tile(const Cim_rasterizer::Marker& marker) {
    namespace Cim = Cim_rasterizer;
    namespace Dashes = Cim::Properties::Dashes;
    const auto* tile = dynamic_cast<const Cim::Vector_marker*>(&marker);
    const auto content =
        tile && tile->get_graphic_count() == 1 ? tile->get_graphic_symbol(0) : nullptr;
    const auto* layer = content && content->get_layer_count() == 1
                            ? dynamic_cast<const Cim::Stroke_layer*>(content->get_layer(0).get())
                            : nullptr;
    // Only a tile of one graphic with one stroke layer can be taken apart. An empty result leaves
    // the tile as it is, drawn in its own colours.
    if (!layer || !layer->stroke_ || layer->get_effect_count() == 0)
        return {};
    if (layer->get_effect(0)->type_ == Cim::Property_set_type::wave)
        return {{.fits_whole_tiles = true}};
    if (layer->get_effect_count() > 1 ||
        layer->get_effect(0)->type_ != Cim::Property_set_type::dashes)
        return {};
    const Cim::Geometric_effect& effect = *layer->get_effect(0);
    const auto ending = effect.get_as_enum<Dashes::Ending>(Dashes::ending);
    Cim::Dash_pattern pattern;
    if (!pattern.init(effect.get_as_double_array(Dashes::dash_template), true, true))
        return {};
    // Lengths of 6 and 3 points give a dash from -3 to 3 with half_pattern, so that the line
    // starts in the middle of a dash, and from 1.5 to 7.5 with half_gap. Other endings start at
    // the offset.
    double place = ending == Dashes::Ending::half_pattern ? -pattern.first_value() / 2
                   : ending == Dashes::Ending::half_gap
                       ? pattern.last_value() / 2
                       : effect.get_as_double(Dashes::offset_along_line);
    std::vector<Line_dash> dashes;
    // An odd number of lengths makes a period of two rounds.
    const std::size_t dash_count = pattern.size() % 2 == 1 ? pattern.size() : pattern.size() / 2;
    for (std::size_t i = 0; i < dash_count; ++i) {
        const double end = place + pattern.next_value();
        dashes.push_back({place * pixels_per_point(), end * pixels_per_point()});
        place = end + pattern.next_value();
    }
    // The picture of the dashes is made without a colour, so the stroke's own goes along as the
    // tint. Both half endings are to look the same at either end of a line, which takes a whole
    // number of tiles.
    return {{.width = std::max(layer->stroke_->width_ * pixels_per_point(), 1.0),
             .cap = layer->stroke_->cap_,
             .join = layer->stroke_->join_,
             .dashes = std::move(dashes),
             .fits_whole_tiles =
                 ending == Dashes::Ending::half_pattern || ending == Dashes::Ending::half_gap},
            layer->stroke_->get_color()};
}

// Lets the layers of an own copy begin with the symbol's effects if these repeat something. Only a
// layer's dashes and waves are drawn as tiles, which spares a sequence for every dash.
void move_repeats_to_layers(Cim_rasterizer::Symbol& symbol) {
    const auto repeats = [](const auto& effect) {
        return effect && (effect->type_ == Cim_rasterizer::Property_set_type::dashes ||
                          effect->type_ == Cim_rasterizer::Property_set_type::wave);
    };
    if (std::ranges::none_of(symbol.get_effects(), repeats))
        return;
    // Each layer gets clones of its own, put before its effects in the symbol's order. All effects
    // move, not just the repeating ones, because a later effect works on the result of an earlier
    // one. They must then leave the symbol, or they would apply twice.
    for (const auto& layer : symbol.get_layers())
        for (std::size_t i = 0; layer && i < symbol.get_effect_count(); ++i)
            layer->insert_effect(i, Cim_rasterizer::clone_of(symbol.get_effect(i)));
    symbol.remove_effects();
}

// Whether an effect gives a line a width in points, or moves it by as much. Waves do, too, but
// would seem to run along the line if they were drawn anew within a zoom.
bool has_size_in_shape(const Cim_rasterizer::Symbol& symbol) {
    const auto has_size = [](const auto& effect) {
        return effect && effect->type_ != Cim_rasterizer::Property_set_type::wave &&
               effect->get_inflate_size() > 0;
    };
    return std::ranges::any_of(symbol.get_effects(), has_size) ||
           std::ranges::any_of(symbol.get_layers(), [&](const auto& layer) {
               return layer && std::ranges::any_of(layer->get_effects(), has_size);
           });
}

// This back end makes a sequence of each drawing call. Its device unit is the point.
//
// Every call takes the next place in the drawing order, also one that the factory's mode skips: so
// what is built anew for another scale slips in between what stays.
class CIM_sequence_builder final : public Cim_rasterizer::Symbol_draw_helper {
public:
    using Marker_ptr = std::shared_ptr<Cim_rasterizer::Marker>;
    using Multi_path = Geometry::Multi_path;
    using Point_2D = Geometry::Point_2D;

    CIM_sequence_builder(const Sequence_factory& factory, Textures_manager& textures,
                         Cim_rasterizer::Geometry_ptr geometry, const Sequence::Setting& setting,
                         double rotation, Line_connector_mode connectors)
        : factory_(factory), textures_(textures), geometry_(std::move(geometry)), setting_(setting),
          rotation_(rotation), has_glow_(connectors == Line_connector_mode::connectors_always),
          is_point_(geometry_->get_geometry_type() == Geometry::Geometry::GEOMETRY_POINT),
          builds_all_(factory.mode() == Sequence_factory_mode::all_sequences) {
        // This is in map units: at 4 / 3 pixels to the point and 3 map units to the pixel, a point
        // covers 4.
        set_geom_units_per_point(pixels_per_point() * factory.resolution());
    }

    Multi_sequence_ptr build(std::span<const CIM_symbol::Symbol_part> parts) {
        bool follows_zoom = false;
        for (const CIM_symbol::Symbol_part& part : parts) {
            alignment_ = part.alignment;
            part_scale_ = is_point_ ? part.size_scale : 1;
            // Drawing writes into symbols and their markers, which other threads may be drawing.
            const auto symbol = Cim_rasterizer::clone_of(part.symbol);
            if (symbol)
                move_repeats_to_layers(*symbol);
            follows_zoom |= symbol && has_size_in_shape(*symbol);
            draw(symbol, geometry_, Cim_rasterizer::clone_of(part.overrides));
        }
        result_->for_each([&](const Sequence_ptr& sequence) {
            // This waits for the last part, as one part with such an effect decides for the
            // scale-dependent sequences of all parts.
            sequence->set_follows_zoom(follows_zoom && sequence->scale_dependent());
        });
        return result_;
    }

private:
    enum class Picture_kind { marker, fill_tile, line_tile };

    // The markers that one layer puts along a line share a sequence.
    struct Marker_batch {
        Marker_ptr marker;
        // The key and the box are kept with the marker, so that they are worked out once and not
        // for every place along the line.
        Common::MD5::Digest content{};
        Geometry::Envelope_2D box{};
        std::shared_ptr<Point_sequence> sequence{};
    };

    Sequence::Setting next_setting_() {
        // Any call that comes here ends the batch. If later markers went on joining the old
        // sequence, they would be drawn at its earlier place, before what came in between. The
        // caller gets the setting as it was before the order is raised.
        batch_ = {};
        const Sequence::Setting setting = setting_;
        setting_.z_order.raise_sub_z();
        return setting;
    }

    // The paths within a marker come in its own coordinates.
    const Multi_path& in_world_(const Multi_path& path) {
        if (!draws_line_work_)
            return path;
        // A member owns the moved copy, because the function returns a reference; the next such
        // call replaces it.
        moved_path_ = path.clone();
        moved_path_->apply_transformation(to_world_transfo());
        return static_cast<const Multi_path&>(*moved_path_);
    }

    // A fill follows the scale only where an effect has shaped it.
    template <class Get_glyph>
    void add_area_(const Multi_path& path, Get_glyph get_glyph, Color_RGBA color, double angle,
                   bool has_soft_edge = false) {
        const Sequence::Setting setting = next_setting_();
        // Another address than that of the builder's geometry means that an effect or a marker
        // produced the path. An unshaped fill is built only in the mode for all sequences, but its
        // place in the order has been taken by then.
        const bool is_shaped = &path != geometry_.get();
        const std::optional<Texture_glyph> glyph =
            builds_all_ || is_shaped ? get_glyph() : std::nullopt;
        if (!glyph)
            return;
        const auto area = std::make_shared<Area_sequence>(glyph->atlas, setting, color);
        area->set_scale_dependent(is_shaped);
        area->set_orientation(HAL::Orientation_mode::screen_aligned, float(angle));
        if (has_soft_edge)
            area->leave_room_for_soft_edge();
        area->add_fill(in_world_(path), *glyph, color);
        if (!area->vertex_list().is_empty())
            result_->add(area);
    }

    // Lines are built whatever the mode, since their connectors are computed for one resolution. A
    // missing glyph still uses up a place in the order.
    void add_line_(const Multi_path& path, const std::optional<Texture_glyph>& glyph,
                   Color_RGBA color, const Line_shape& shape) {
        const Sequence::Setting setting = next_setting_();
        if (!glyph)
            return;
        const auto line = std::make_shared<Line_sequence>(glyph->atlas, setting, color);
        line->set_scale_dependent(true);
        line->add_lines_with_connectors(*glyph, in_world_(path), color, factory_.resolution(),
                                        shape);
        result_->add(line);
    }

    // Nothing for a marker without extent. `shape` is that of a line.
    std::optional<Texture_glyph> tile_of_(const Marker_ptr& marker, Picture_kind kind,
                                          const Line_shape& shape = {}) const {
        const bool is_line = kind == Picture_kind::line_tile;
        const Geometry::Envelope_2D box = marker ? marker->get_envelope() : Geometry::Envelope_2D{};
        if (!has_area(box))
            return std::nullopt;
        const double scale = pixels_per_point();
        const auto make_image = [&](int halo_size) {
            return !shape.dashes.empty() ? create_dashed_image(shape.width, box.get_width() * scale,
                                                               shape.dashes, shape.cap, halo_size)
                   : is_line ? Glyph_rasterizer::create_line_tile(marker, scale, halo_size + 1)
                             : Glyph_rasterizer::create_fill_tile(marker, scale);
        };
        // The shape is not in the key: what the picture takes from it is derived from the marker
        // and the pixels per point, which the key has. A shape from anywhere else would have to be
        // added, or different tiles would share a picture.
        auto glyph = textures_.get_symbol_glyph(
            make_glyph_key(Symbol_type::cim, kind, get_content_key(*marker), scale), is_line,
            make_image, Textures_manager::Storage_hint::own_texture);
        if (!glyph)
            throw Common::Internal_error_exception(is_line ? "Failed: draw_textured_stroke"
                                                           : "Failed: draw_textured_fill",
                                                   Common::Library::map_renderer);
        return glyph;
    }

    void draw_solid_fill(const Multi_path& path, Color_RGBA color) override {
        add_area_(
            path, [&] { return textures_.get_fill_glyph(Simple_fill_symbol_style::Solid); }, color,
            0, true);
        // The soft edge takes a place of its own after the fill. The cast relies on
        // connectors_always having the value 1, as has_glow_ is true for that mode alone.
        result_->add(create_soft_edge(textures_, in_world_(path), next_setting_(), color,
                                      factory_.resolution(), Line_connector_mode(has_glow_)));
    }

    bool supports_fill_textures() const override { return true; }
    void draw_textured_fill(const Multi_path& path, const Marker_ptr& marker,
                            double angle) override {
        add_area_(
            path, [&] { return tile_of_(marker, Picture_kind::fill_tile); }, Color_RGBA::white(),
            angle);
    }

    void draw_stroke(const Multi_path& path, double width, Cim_rasterizer::Cap_type cap,
                     Cim_rasterizer::Join_type join, Color_RGBA color) override {
        // Half a point at 4 / 3 pixels to the point would be two thirds of a pixel, and is drawn 1
        // pixel wide. Glyph and shape must get the same width.
        const double pixels = std::max(width * pixels_per_point(), 1.0);
        add_line_(path, textures_.get_line_glyph(Simple_line_symbol_style::Solid, float(pixels)),
                  color, {.width = pixels, .cap = cap, .join = join, .has_glow = has_glow_});
    }

    bool supports_stroke_textures() const override { return true; }
    void draw_textured_stroke(const Multi_path& path, const Marker_ptr& marker) override {
        Tile_stroke stroke = marker ? stroke_of_tile(*marker) : Tile_stroke{};
        stroke.shape.has_glow = has_glow_;
        add_line_(path, tile_of_(marker, Picture_kind::line_tile, stroke.shape), stroke.color,
                  stroke.shape);
    }

    // Pictures are markers, and never get here.
    void draw_image(const std::shared_ptr<Cim_rasterizer::Image>&, const Placement&) override {}

    // A marker that is larger than a screen is drawn smaller, and stretched.
    std::optional<Texture_glyph> marker_glyph_(double scale, double angle) const {
        constexpr double largest_side = 1024;
        constexpr double largest_finer_side = 64; // or it would need its own texture
        const double side = std::max(batch_.box.get_width(), batch_.box.get_height());
        if (!(side * scale > 0 && std::isfinite(side * scale)))
            return std::nullopt;
        // A side of 100 at a scale of 20 would take 2000 pixels, so the marker is drawn at 10.24,
        // which makes 1024, and its rectangle is stretched below by 20 / 10.24, about 1.95. The
        // key has the scale that is drawn, so all larger sizes of this marker share one picture.
        const auto drawn_scale = float(std::min(scale, largest_side / side));
        // Up to 64 pixels the density depends on whether the marker stands at a quarter turn. It
        // is part of the key, as one marker at one scale can be needed in both ways.
        const int density = side * scale > largest_finer_side
                                ? 1
                                : Glyph_rasterizer::density_for(!is_quarter_turn(angle));
        const auto make_image = [&](int halo_size) {
            return Glyph_rasterizer::create_symbol_image(batch_.marker, drawn_scale, halo_size + 2,
                                                         density);
        };
        auto glyph =
            textures_.get_symbol_glyph(make_glyph_key(Symbol_type::cim, Picture_kind::marker,
                                                      batch_.content, drawn_scale, density),
                                       true, make_image, Textures_manager::Storage_hint::shared);
        if (glyph && side * scale > largest_side)
            glyph->rectangle.scale(scale / drawn_scale);
        return glyph;
    }

    using Symbol_draw_helper::draw_marker;
    void draw_marker(const Marker_ptr& marker, Point_2D position,
                     const Geometry::Transformation_2D& transformation) override {
        if (!marker || (is_point_ && !builds_all_))
            return;
        // Such a marker does not become a picture: the base class draws its graphics through the
        // other callbacks. The scoped value makes in_world_ move their paths, and ends with this
        // block.
        if (!is_point_ && Cim_rasterizer::is_resized_line_work(*marker, transformation)) {
            const Cim_rasterizer::Scoped_value line_work(draws_line_work_, true);
            return Symbol_draw_helper::draw_marker(marker, position, transformation);
        }
        if (marker != batch_.marker)
            batch_ = {marker, get_content_key(*marker), envelope_with_lettering(marker)};
        const Similarity place = breakdown_transformation(transformation);
        const double pixels = part_scale_ * pixels_per_point();
        const auto glyph = marker_glyph_(place.scale * pixels, rotation_ + place.angle);
        if (!glyph)
            return;

        // A batch also splits when the glyph lies in another atlas, since a sequence draws from
        // one. The setting is used directly here, because next_setting_ would clear the batch that
        // is being filled.
        if (!batch_.sequence || batch_.sequence->mosaic() != glyph->atlas) {
            batch_.sequence =
                std::make_shared<Point_sequence>(glyph->atlas, setting_, Color_RGBA::white(), 1);
            setting_.z_order.raise_sub_z();
            // A part's alignment counts only along lines; on points and in polygons, markers are
            // aligned to the screen.
            const bool follows_path = Geometry::Geometry::is_linear(geometry_->get_geometry_type());
            batch_.sequence->set_orientation(
                orientation_mode_of(follows_path ? alignment_ : Marker_angle_alignment::screen), 0);
            // Along a line or in a polygon the places of the markers change with the map's scale;
            // at a point they do not.
            batch_.sequence->set_scale_dependent(!is_point_);
            result_->add(batch_.sequence);
        }
        batch_.sequence->add_glyph(*glyph, position, place.shift * pixels, Color_RGBA::white(),
                                   rotation_ + place.angle, {});
    }

    std::shared_ptr<Text_symbol> text_symbol_(const std::string& text,
                                              Cim_rasterizer::Font_info font,
                                              const Cim_rasterizer::Text_info& info) const {
        font.size *= part_scale_;
        return Texture_font_symbol::create(text, std::move(font), info);
    }

    Geometry::Envelope_2D get_text_box(const std::string& text,
                                       const Cim_rasterizer::Font_info& font,
                                       const Cim_rasterizer::Text_info& info) override {
        // The text is measured at its scaled size, and the factor brings the box back to the
        // symbol's unscaled points. With a part scale of 2 and 4 / 3 pixels to the point it is
        // 0.375, so a box 80 pixels wide counts as 30 points.
        return text_symbol_(text, font, info)
            ->get_text_box_(1 / (part_scale_ * pixels_per_point()));
    }

    void draw_text(const std::string& text, const Cim_rasterizer::Font_info& font,
                   const Cim_rasterizer::Text_info& info, const Placement& placement) override {
        const Sequence::Setting setting = next_setting_();
        const Point_2D offset = Point_2D{placement.offset_x, placement.offset_y} * part_scale_;
        const auto symbol = text_symbol_(text, font, info);
        symbol->set_offset(float(offset.x), float(offset.y));
        symbol->set_alignment(alignment_);
        const Multi_sequence_ptr sequences = factory_.create(
            symbol, std::make_shared<Geometry::Point>(placement.anchor), setting.z_order,
            placement.angle / radians_per_degree + rotation_, setting.pick_id, offset, {});

        // Room for background, halo and letters.
        setting_.z_order.raise_sub_z();
        // As next_setting_ has raised the order once, this makes three places. They are taken even
        // if no sequences come back, so that what follows keeps its place whatever the mode.
        setting_.z_order.raise_sub_z();
        if (!sequences)
            return;
        sequences->for_each([](const Sequence_ptr& sequence) { sequence->set_symbol_text(true); });
        result_->add(*sequences);
    }

    const Sequence_factory& factory_;
    Textures_manager& textures_;
    // This has to be declared before is_point_, whose initializer reads it; the constructor's
    // argument has been moved from by then.
    const Cim_rasterizer::Geometry_ptr geometry_;
    Sequence::Setting setting_;
    const double rotation_;
    const bool has_glow_;
    const bool is_point_;
    const bool builds_all_;
    const Multi_sequence_ptr result_ = Multi_sequence::create();

    // Of the part that is being drawn.
    Marker_angle_alignment alignment_{};
    float part_scale_ = 1;
    Marker_batch batch_;
    bool draws_line_work_ = false;
    Cim_rasterizer::Geometry_ptr moved_path_;
};

} // namespace

Multi_sequence_ptr build_cim_sequences(const Sequence_factory& factory, Textures_manager& textures,
                                       const CIM_symbol& symbol,
                                       const Sequence_factory::Geometry_ptr& geometry,
                                       const Sequence::Setting& setting, double rotation,
                                       Line_connector_mode connectors) {
    auto shape =
        std::const_pointer_cast<Geometry::Geometry>(geometry); // drawing does not change it
    if (shape->get_geometry_type() == Geometry::Geometry::GEOMETRY_ENVELOPE) {
        // The callbacks for fills and strokes take multi-paths, which an envelope is not. The
        // polygon becomes the builder's geometry, so add_area_ can still tell an unshaped fill by
        // its address.
        const auto ring = std::make_shared<Geometry::Polygon>();
        ring->add_envelope(shape->get_envelope_2D(), false);
        shape = ring;
    }
    // The builder serves for this one call: its result and its drawing order are not reset, so a
    // second build would add to the first.
    return CIM_sequence_builder(factory, textures, std::move(shape), setting, rotation, connectors)
        .build(symbol.parts());
}

} // namespace Vorl_runtimecore::Map_renderer
