/*
 * Turns one text symbol and the places of its geometry into a stack of textured sequences.
 * Sequence_factory finds the places and hands them to a Text_builder, which serves for one build.
 * The builder draws the text either as one picture with its colours in it, or glyph by glyph:
 * background first, then halo, then letters. Pictures come from the texture manager by key, so
 * each key has to hold whatever changes the picture. The order of the add calls is the order of
 * painting, because sequence_for_ puts each new sequence above the last.
 */
#include "core/common/exception.h"
#include "core/common/unicode_text.h"
#include "core/map_renderer/sequences/point_sequence.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/glyph_rasterizer.h"
#include "core/map_renderer/symbols/sequence_factory.h"
#include "core/map_renderer/symbols/text_symbol.h"
#include "core/map_renderer/text/label_layout.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"
#include "core/raster/canvas.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

constexpr std::uint32_t bar_styles =
    Layout_engine_font::underline | Layout_engine_font::strike_through;

// Longer texts share a room, counted in letters: each takes up to 500 bytes, at every place of the
// text. One that finds no room shows its beginning.
constexpr std::size_t longest_ordinary_text = 100;
// The room holds 1,048,576 letters, which at 500 bytes each is about 500 MB. A text of 1,000
// letters at 200 places takes 200,000 of them.
constinit Common::Shared_room room_for_long_texts(1 << 20);

// The bars are drawn apart from the letters when they can be, and then the letters' pictures must
// not contain them a second time.
Layout_font_ptr without_bars(const Layout_engine_font& font) {
    Layout_engine_font::Descriptor descriptor = font.descriptor();
    descriptor.style &= ~bar_styles;
    return Layout_font_factory::create(descriptor);
}

// A unit vector with y upwards, hence the minus: 0 degrees gives (1, 0) and 90 degrees clockwise
// gives (0, -1), which points down.
Geometry::Point_2D direction_of(double clockwise_degrees) {
    const double turn = clockwise_degrees * radians_per_degree;
    return {std::cos(turn), -std::sin(turn)};
}

// A letter's place, and how many quarters of a pixel it has come from a pixel's edge.
struct Pen {
    Geometry::Point_2D place;
    unsigned quarters = 0;
};

// The screen shows a letter's picture on whole pixels. So the picture has to hold the rest of the
// way, or the gaps between small letters would be uneven.
Pen pen_near(Geometry::Point_2D place, double angle) {
    // Only the distance along the writing direction is rounded; the place across it stays. At
    // angle 0 and x = 10.3, way is 10.3 and quarters 41, so the place moves to 10.25 and the
    // picture holds 41 - 40 = 1 quarter.
    const Geometry::Point_2D along = direction_of(angle);
    const double way = place.x * along.x + place.y * along.y;
    const double quarters = std::round(4 * way);
    // The floor keeps the remainder between 0 and 3 left of the origin too: x = -0.3 gives
    // quarters -1, and -1 + 4 = 3. A plain remainder would be negative and could not become
    // unsigned.
    return {place + along * (quarters / 4 - way),
            Geometry::convert_value<unsigned>(quarters - 4 * std::floor(quarters / 4))};
}

// A box of offsets, which is turned clockwise about the text's place.
struct Turned_box {
    Geometry::Envelope_2D box;
    double angle = 0;
};

// This builder makes the sequences of one text at its places.
class Text_builder {
public:
    using Point_2D = Geometry::Point_2D;

    // The textures, the symbol and the characters of the text are not copied, so they must outlive
    // the builder. The info is copied, since drawing may change it. A text other than the symbol's
    // own gets a layout made for it.
    Text_builder(Textures_manager& textures, const Text_symbol& symbol, std::string_view text,
                 const Cim_rasterizer::Text_info& info, const Sequence::Setting& setting,
                 std::vector<Point_2D> positions)
        : textures_(textures), symbol_(symbol), text_(text), info_(info), setting_(setting),
          positions_(std::move(positions)), font_(symbol.layout_font()),
          layout_(text == symbol.text() ? symbol.layout_object()
                                        : Text_layout::create_compatible(text)),
          offset_(Point_2D{symbol.xoffset(), symbol.yoffset()} * pixels_per_point()) {
        // Text with a place for each letter is never shortened, as that would replace its layout
        // with another one.
        if (text.size() <= longest_ordinary_text || is_placed_by_letter_())
            return;
        // The size counts char units, so letters of several bytes are reckoned too high rather
        // than too low. The cap is the most a layout takes.
        const std::size_t letters = std::min(text.size(), Text_layout::most_characters);
        room_ = room_for_long_texts.take(std::int64_t(letters * positions_.size()));
        if (room_)
            return;
        // The member owns the shortened characters and text_ only looks at them, so it has to be
        // filled first. The layout belonged to the full text and is made anew.
        beginning_ = Common::Unicode::shortened(text, longest_ordinary_text);
        text_ = beginning_;
        layout_ = Text_layout::create_compatible(text_);
    }

    // `centre` is in pixels.
    Multi_sequence_ptr build(double angle, Point_2D centre) {
        // Has to be set before anything is added: the choice between snapped and finer letter
        // pictures reads it.
        angle_ = angle;
        if (!(font_->descriptor().size > 0))
            return nullptr;
        constexpr double largest_glyph =
            2048; // pixels; beyond, a few letters would fill the memory
        // The halo counts twice because it surrounds the glyph: a size of 2040 pixels with a halo
        // of 6 makes 2052 and throws. The check comes before any picture is asked for.
        if (font_->descriptor().size + 2 * halo_size_of(info_) * pixels_per_point() > largest_glyph)
            throw Common::Internal_error_exception("Failed to rasterize glyph",
                                                   Common::Library::map_renderer);
        // One picture for the whole text cannot follow letters with angles of their own, so those
        // go glyph by glyph whatever the symbol's type.
        if (symbol_.type() == Symbol_type::text && !is_placed_by_letter_())
            add_whole_image_();
        else
            add_glyph_by_glyph_();
        result_->set_orientation(orientation_mode_of(symbol_.alignment()), 0);
        // Whole turns are taken off while the angle is still a double, so a large one loses no
        // precision as a float: 725 becomes 5, and -450 becomes -90.
        if (angle != 0)
            result_->rotate(float(std::fmod(angle, 360)), centre);
        // Not null even if nothing was drawn, for instance when no picture could be had; the
        // result is then an empty sequence.
        return result_;
    }

private:
    void add_whole_image_() {
        // The texture manager says how much edge it wants around the ink; one pixel more is left
        // here, as in the other picture makers below.
        const auto make_image = [&](int halo_size) {
            return Glyph_rasterizer::create_text_image(font_, *layout_, info_, text_,
                                                       symbol_.trim_flags(), halo_size + 1);
        };
        // All members of the info go into the key, because colours, halo and alignment are part of
        // this picture. A member left out of members() would let two different texts share one
        // picture.
        const auto key = std::apply(
            [this](const auto&... members) {
                return make_glyph_key(Symbol_type::text, text_, font_->id(), symbol_.trim_flags(),
                                      pixels_per_point(), layout_ == Simple_layout::create(),
                                      members...);
            },
            info_.members());
        // White leaves the picture's colours as they are, and the angle is 0 because build() turns
        // the whole result.
        if (const auto glyph = textures_.get_marker_glyph(
                key, symbol_.has_halo(), make_image, Textures_manager::Storage_hint::own_texture))
            add_everywhere_(*glyph, Color_RGBA::white(), offset_, 0);
    }

    // Background, halo and letters have to be added in this order, since what comes later covers
    // what came before.
    void add_glyph_by_glyph_() {
        const Text_layout::Glyph_runs block = layout_->layout(
            font_, halo_size_of(info_), text_, info_.horizontal_alignment, info_.vertical_alignment,
            Text_layout::Layout_metrics::angles, symbol_.trim_flags());
        // After this move the box contains the symbol's offset, so the code below works from the
        // box and does not add offset_ again.
        Geometry::Envelope_2D box = aligned_box_of(block, *font_, info_);
        box.move(offset_.x, offset_.y);
        const Turned_box text_box = is_placed_by_letter_()
                                        ? box_around_letters_(block, box)
                                        : Turned_box{letters_box_of(block, box, *font_, info_)};
        // Text along a bend gets no box, so its background colour serves as a halo instead.
        // Clearing the background colour also makes the halo count as the lowest part of the text
        // when the glow is decided.
        if (text_box.box.is_empty() && !(halo_size_of(info_) > 0)) { // or the letters may be lost
            constexpr float usual_halo = 1.5;                        // points
            info_.border_line_size = usual_halo;
            info_.border_line_color = std::exchange(info_.background_color, {});
        }
        if (const auto ground = background_box_of(text_box.box, *font_, info_); !ground.is_empty())
            add_background_({ground, text_box.angle});
        if (halo_size_of(info_) > 0) {
            // Opaque halos can overlap unseen, so they go letter by letter and share pictures with
            // other texts. Only see-through ones need the common picture, and they too go letter
            // by letter if it cannot be made.
            if (info_.border_line_color.alpha == 255 || !add_common_halo_(block, box))
                add_glyphs_(block, box, Layout_engine_font::draw_halo, info_.border_line_color);
            // Forces the letters into a sequence of their own above the halo, even where atlas and
            // alpha are the same.
            current_.reset();
        }
        if (!info_.color.is_transparent())
            add_glyphs_(block, box, Layout_engine_font::draw_fill, info_.color);
    }

    bool is_placed_by_letter_() const {
        return dynamic_cast<const Label_layout*>(layout_.get()) != nullptr;
    }

    // In the direction in which they read. Empty where they follow a line that bends: a box around
    // them would hide much of the map.
    Turned_box box_around_letters_(const Text_layout::Glyph_runs& block,
                                   const Geometry::Envelope_2D& box) const {
        // Letters at 0 and 20 degrees have a mean of 10 and pass. Letters at 0 and 40 lie 20 from
        // their mean, and cos 20 = 0.94 is below cos 15 = 0.97, so they get no box.
        const double least_alignment = std::cos(15 * radians_per_degree);

        // Directions are summed rather than angles, so that 350 and 10 degrees average to 0 and
        // not to 180.
        Point_2D sum{};
        for (const Text_layout::Glyph_run& run : block.runs)
            for (const float angle : run.angles)
                sum = sum + direction_of(angle);
        const double angle = -std::atan2(sum.y, sum.x) / radians_per_degree;
        // Corners are turned back by the mean angle before they are merged, so the box fits
        // closely in the reading direction. Whoever draws it has to turn it by the returned angle
        // again.
        const Clockwise_turn to_level{-angle, {}};
        Geometry::Envelope_2D letters;
        for (const Text_layout::Glyph_run& run : block.runs)
            for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
                // The x of this direction is the cosine of the difference, so angles a full turn
                // apart count as equal.
                if (direction_of(run.angles[i] - angle).x < least_alignment)
                    return {};
                const Clockwise_turn turn{run.angles[i], {}};
                // Positions within a run have y downwards, boxes have it upwards, hence the minus.
                const Point_2D start =
                    start_of_(run, box) + Point_2D{run.positions[i].x, -run.positions[i].y};
                const Geometry::Envelope_2D cell = cell_of(run, i, *font_);
                for (int corner = 0; corner < 4; ++corner)
                    letters.merge(to_level(start + turn(cell.query_corner(corner))));
            }
        const double halo = halo_size_of(info_) * pixels_per_point();
        return {letters.get_inflated(halo, halo), angle};
    }

    // Rounds a run's start to whole pixels: xmin 2.3 with anchor 4.4 gives 7. The common halo
    // rounds in the same way, and the two must stay alike or the halo would shift against its
    // letters.
    static Point_2D start_of_(const Text_layout::Glyph_run& run, const Geometry::Envelope_2D& box) {
        return {std::round(box.xmin + run.anchor.x), std::round(box.ymax - run.anchor.y)};
    }

    // One small white square serves the backgrounds of all texts; it is stretched over the box and
    // tinted. That is why the key holds neither colour nor size of the box.
    void add_background_(const Turned_box& ground) {
        constexpr int side = 3;
        const auto make_square = [](int halo_size) {
            // With a halo_size of 2 the margin is 3, and the bitmap has 9 by 9 pixels with 3 by 3
            // white ones in the middle. The loop ends at once if there is no bitmap.
            const int margin = halo_size + 1;
            const auto bitmap = Raster::Bitmap::create(side + 2 * margin, side + 2 * margin);
            for (int y = 0; bitmap && y < side; ++y)
                std::ranges::fill(bitmap->row(margin + y).subspan(margin, side), 0xFFFFFFFF);
            return Glyph_image{bitmap};
        };
        const auto square =
            textures_.get_symbol_glyph(make_glyph_key(Symbol_type::texture_font, side), true,
                                       make_square, Textures_manager::Storage_hint::letters);
        if (!square)
            return;
        for (const Point_2D position : positions_)
            sequence_for_(*square, info_.background_color)
                .add_blown_up(*square, side, position, ground.box, info_.background_color,
                              ground.angle);
    }

    // All halos as one picture: those of neighbours overlap, and see-through ones would add up.
    // False if it would be too large.
    bool add_common_halo_(const Text_layout::Glyph_runs& block, const Geometry::Envelope_2D& box) {
        constexpr double largest_side = 2048;

        // The font is owned by the run in the block, so a Letter must not outlive the block.
        struct Letter {
            const Layout_engine_font* font;
            Raster::Glyph_id glyph;
            Raster::Matrix matrix;
        };
        std::vector<Letter> letters;
        // Whole pixels, because the picture is placed here. Everything below is measured from this
        // corner, with y downwards.
        const Point_2D corner{std::floor(box.xmin), std::ceil(box.ymax)};
        const double halo = halo_size_of(info_) * pixels_per_point();
        Geometry::Envelope_2D ink; // y downwards
        std::string description;
        // The picture has one density for all its letters, so a single slanted letter makes the
        // whole of it finer.
        bool is_turned = symbol_.alignment() == Marker_angle_alignment::map;
        for (const Text_layout::Glyph_run& run : block.runs) {
            const Raster::Point start{std::round(box.xmin + run.anchor.x) - corner.x,
                                      corner.y - std::round(box.ymax - run.anchor.y)};
            for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
                if (run.font->is_coloured(run.glyphs[i]))
                    continue;
                // The letter turns about its own origin first and then moves to its place; the
                // other order would swing it around the corner.
                const Letter letter{
                    run.font.get(), run.glyphs[i],
                    Raster::Matrix::rotation(run.angles[i])
                        .then(Raster::Matrix::translation(start.x + run.positions[i].x,
                                                          start.y + run.positions[i].y))};
                const Raster::Rect reach = letter.matrix.map_rect(
                    run.font->raster_font().measure({&letter.glyph, 1}).bounds.outset(halo));
                ink.merge(Geometry::Envelope_2D{reach.left, reach.top, reach.right, reach.bottom});
                is_turned |= !is_quarter_turn(angle_ + run.angles[i]);
                // Takes the bytes as they lie in memory, so only values whose bytes are equal when
                // they are equal may be described. The halo's colour is left out, as the picture
                // is white.
                const auto describe = [&](const auto& value) {
                    description.append(reinterpret_cast<const char*>(&value), sizeof value);
                };
                describe(run.font->id());
                describe(letter.glyph);
                describe(letter.matrix);
                letters.push_back(letter);
            }
        }
        // Only coloured glyphs, which have no halo. True keeps the caller from trying again letter
        // by letter.
        if (letters.empty())
            return true;
        if (!(std::max(ink.get_width(), ink.get_height()) < largest_side))
            return false;

        const int density = Glyph_rasterizer::density_for(is_turned);
        const auto make_image = [&](int margin) -> Glyph_image {
            const Raster::Point left_top{std::floor(ink.xmin) - margin - 1,
                                         std::floor(ink.ymin) - margin - 1};
            // For ink from 0.4 to 20.2, a margin of 2 and a density of 2, left_top is -3 and the
            // side is 2 * (21 + 2 + 1 + 3) = 54 pixels.
            const auto side = [&](double end, double start) {
                return density * int(std::ceil(end) + margin + 1 - start);
            };
            const auto bitmap =
                Raster::Bitmap::create(side(ink.xmax, left_top.x), side(ink.ymax, left_top.y));
            if (!bitmap)
                return {};
            // Opaque white halos merge into one even shape where they overlap. The see-through
            // colour is applied once, when the picture is drawn.
            Cim_rasterizer::Text_info white;
            white.border_line_color = Color_RGBA::white();
            white.border_line_size = info_.border_line_size;
            Raster::Canvas canvas(*bitmap);
            const Raster::Matrix to_bitmap = Raster::Matrix::translation(-left_top.x, -left_top.y)
                                                 .then(Raster::Matrix::scaling(density, density));
            for (const Letter& letter : letters) {
                canvas.set_matrix(letter.matrix.then(to_bitmap));
                letter.font->draw_glyphs_to(Layout_engine_font::sink_of(canvas), white,
                                            Layout_engine_font::draw_halo, {}, {&letter.glyph, 1},
                                            {});
            }
            // The anchor is where the corner lies in the bitmap: with left_top at -3 and density 2
            // it is 6.
            return {.bitmap = bitmap,
                    .anchor = {-left_top.x * density, -left_top.y * density},
                    .density = density};
        };
        const auto picture = textures_.get_symbol_glyph(
            make_glyph_key(Symbol_type::texture_font, std::string_view(description),
                           info_.border_line_size, density),
            info_.background_color.is_transparent(), make_image,
            Textures_manager::Storage_hint::own_texture);
        if (picture)
            add_everywhere_(*picture, info_.border_line_color, corner, 0);
        // Also false if no picture could be had, so that the caller falls back to single letters.
        return picture.has_value();
    }

    void add_glyphs_(const Text_layout::Glyph_runs& block, const Geometry::Envelope_2D& box,
                     std::uint32_t pass, Color_RGBA color) {
        for (const Text_layout::Glyph_run& run : block.runs) {
            const Point_2D start = start_of_(run, box);
            const auto place_of = [&](std::size_t i) {
                return start + Point_2D{run.positions[i].x, -run.positions[i].y};
            };
            // A copy of its own, as its rectangle is changed for each glyph below. Without bars to
            // stretch, the letters keep the font that has them built in.
            std::optional<Texture_glyph> bars = bars_of_(*run.font, pass);
            const Layout_font_ptr letters = bars ? without_bars(*run.font) : run.font;
            for (std::size_t i = 0; i < run.glyphs.size(); ++i) {
                const bool coloured = letters->is_coloured(run.glyphs[i]);
                if (coloured && pass == Layout_engine_font::draw_halo)
                    continue;
                // White keeps the glyph's own colours, while the alpha still fades it along with
                // the rest of the text.
                const Color_RGBA tint =
                    coloured ? Color_RGBA::white().with_alpha(color.alpha) : color;
                // What turns with the map has its letters between the screen's pixels, too.
                const bool is_turned = symbol_.alignment() == Marker_angle_alignment::map ||
                                       !is_quarter_turn(angle_ + run.angles[i]);
                // Letters at quarter turns are snapped, and their picture holds the rest of the
                // way. Others keep their exact place with 0 quarters.
                const Pen pen = is_turned ? Pen{place_of(i)} : pen_near(place_of(i), run.angles[i]);
                if (const auto picture = Glyph_rasterizer::density_for(is_turned) > 1
                                             ? finer_glyph_of_(*letters, run.glyphs[i], pass)
                                             : glyph_of_(*letters, run.glyphs[i], pass,
                                                         halo_size_of(info_), pen.quarters))
                    add_everywhere_(*picture, tint, pen.place, run.angles[i]);
            }

            const double halo = pass == Layout_engine_font::draw_halo
                                    ? halo_size_of(info_) * pixels_per_point()
                                    : 0;
            // The bars stick out by the halo only at the two ends of a run. With advances 8 and 10
            // and a halo of 2, the pieces reach from -2 to 8 and from 0 to 12.
            for (std::size_t i = 0; bars && i < run.glyphs.size(); ++i) {
                bars->rectangle.xmin = i == 0 ? -halo : 0;
                bars->rectangle.xmax = run.font->getGlyphAdvance(run.glyphs[i]) +
                                       (i + 1 == run.glyphs.size() ? halo : 0);
                add_everywhere_(*bars, color, place_of(i), run.angles[i]);
            }
        }
    }

    // A cross section of the underline and strike-through, from the middle of a blank. Stretched
    // over each glyph, its pieces meet exactly, where the glyphs' own soft ends would leave gaps.
    std::optional<Texture_glyph> bars_of_(const Layout_engine_font& font,
                                          std::uint32_t pass) const {
        // Glyph 0 stands for a character the font lacks, and its picture would not be a blank.
        const Raster::Glyph_id blank = font.mapCharToGlyph(' ');
        auto bars = blank != 0 && (font.descriptor().style & bar_styles)
                        ? glyph_of_(font, blank, pass, halo_size_of(info_))
                        : std::nullopt;
        if (bars) {
            Geometry::Envelope_2D& texture = bars->texture_coordinates;
            // With both edges on one column, every point across the piece reads the same texels,
            // however far it is stretched.
            texture.xmin = texture.xmax = texture.get_center().x;
        }
        return bars;
    }

    // White, so that texts of all colours share it. A blank has none.
    std::optional<Texture_glyph> glyph_of_(const Layout_engine_font& font, Raster::Glyph_id glyph,
                                           std::uint32_t pass, float halo_points,
                                           unsigned quarters = 0) const {
        if (font.raster_font().measure(std::span(&glyph, 1)).bounds.is_empty())
            return std::nullopt;
        Cim_rasterizer::Text_info white;
        white.color = white.border_line_color = Color_RGBA::white();
        // The fill ignores the halo's width, so that texts with and without a halo share their
        // letters.
        white.border_line_size = pass == Layout_engine_font::draw_halo ? halo_points : 0;
        const auto make_image = [&](int halo_size) {
            const auto [bitmap, pen] =
                font.draw_glyph(white, pass, halo_size + 1, glyph, quarters / 4.0);
            return Glyph_image{bitmap, pen};
        };
        const auto halo_bits =
            std::bit_cast<std::uint32_t>(float(white.border_line_size * pixels_per_point()));
        // First word: type from bit 0, quarters from bit 16, font from bit 32. Second word: glyph
        // below, halo width above. Each part must fit its bits or keys would run together. The
        // pass is missing because only a halo has a width above 0.
        const Common::Fixed_128 key{std::uint64_t(Symbol_type::texture_font) |
                                        std::uint64_t{quarters} << 16 |
                                        std::uint64_t{font.id()} << 32,
                                    glyph | std::uint64_t{halo_bits} << 32};
        // The lowest part of a text has the glow: its background, its halo or its letters.
        const bool has_glow = info_.background_color.is_transparent() &&
                              (pass == Layout_engine_font::draw_halo || !(halo_size_of(info_) > 0));
        return textures_.get_symbol_glyph(key, has_glow, make_image,
                                          Textures_manager::Storage_hint::letters);
    }

    // From a picture of twice the size; or else some slanted letters would be pale, others dark.
    std::optional<Texture_glyph> finer_glyph_of_(const Layout_engine_font& font,
                                                 Raster::Glyph_id glyph, std::uint32_t pass) const {
        // A font of size 12 with a halo of 1.5 is drawn at 24 with 3, then shown at half that
        // size. The larger font brings its own id into the key, so the two sizes do not mix.
        Layout_engine_font::Descriptor descriptor = font.descriptor();
        descriptor.size *= 2;
        auto finer = glyph_of_(*Layout_font_factory::create(descriptor), glyph, pass,
                               2 * halo_size_of(info_));
        if (finer) {
            finer->rectangle.scale(0.5);
            finer->density = 2;
        }
        return finer;
    }

    void add_everywhere_(const Texture_glyph& glyph, Color_RGBA color, Point_2D offset,
                         double angle) {
        Text_sequence& sequence = sequence_for_(glyph, color);
        for (const Point_2D position : positions_)
            sequence.add_glyph(glyph, position, offset, color, angle, offset);
    }

    // A sequence has one atlas and one base alpha; each new one lies above those before it.
    Text_sequence& sequence_for_(const Texture_glyph& glyph, Color_RGBA color) {
        // Only the latest sequence is compared. Going back to an earlier atlas starts a third
        // sequence, which keeps the order of painting at the cost of another sequence.
        if (!current_ || current_->mosaic() != glyph.atlas ||
            current_->base_alpha() != color.alpha) {
            current_ = std::make_shared<Text_sequence>(glyph.atlas, setting_, color, 1);
            // The first sequence takes the room over, so it stays taken after the builder is gone.
            if (room_)
                current_->room = std::move(room_);
            // Raised after the sequence is made, so the new height counts for the next one.
            setting_.z_order.raise_sub_z();
            result_->add(current_);
        }
        return *current_;
    }

    Textures_manager& textures_;
    const Text_symbol& symbol_;
    std::string_view text_;
    std::string beginning_;
    Common::Shared_room::Part room_;
    // A copy that add_glyph_by_glyph_ may change, turning the background into a halo.
    Cim_rasterizer::Text_info info_;
    Sequence::Setting setting_;
    const std::vector<Point_2D> positions_;
    const Layout_font_ptr font_;
    std::shared_ptr<const Text_layout> layout_;
    const Point_2D offset_; // pixels
    // Clockwise degrees of the whole text, to which each letter's own angle is added.
    double angle_ = 0;

    const Multi_sequence_ptr result_ = Multi_sequence::create();
    // The sequence that still takes glyphs; null at the start and after a halo.
    std::shared_ptr<Text_sequence> current_;
};

} // namespace

Multi_sequence_ptr Sequence_factory::create_with_overrides(
    const Text_symbol& symbol, const Geometry_ptr& geometry, std::string_view text,
    const Cim_rasterizer::Text_info& info, const Sequence_z_order& z_order, double angle,
    std::uint32_t pick_id, Point_2D anchor) const {
    // An empty sequence here, while null below means that there is no pipeline or no place to draw
    // at.
    if (mode_ == Sequence_factory_mode::scale_dependent_only)
        return Multi_sequence::create();
    const auto pipeline = buffer_->pipeline();
    // A null geometry yields no positions, so the code that dereferences it below is reached only
    // with a geometry.
    auto positions = geometry ? symbol_positions(*geometry, true) : std::vector<Point_2D>();
    if (!pipeline || positions.empty())
        return nullptr;
    // The builder lives just for this statement, within which the symbol and text it refers to
    // stay alive. The symbol's own angle is added to the given one, and the anchor is turned from
    // points into pixels.
    return Text_builder(pipeline->textures_manager(), symbol, text, info,
                        setting_for(*geometry, z_order, pick_id), std::move(positions))
        .build(angle + symbol.angle(), anchor * pixels_per_point());
}

} // namespace Vorl_runtimecore::Map_renderer
