/*
 * Replaces a layer that repeats dashes, waves, markers or hatch lines by a layer that paints with
 * one texture. Symbol_layer::get_optimized_layer picks the conversion by the kind of layer and
 * keeps the result. A conversion works out the period or tile, draws it into a Vector_marker whose
 * envelope is exactly that piece, and wraps it in a stroke or a fill. Where an effect makes the
 * repeat, the effects before it stay on the new layer, and it and the later ones are drawn into
 * the texture; otherwise all effects stay on the new layer. A refused texture travels through the
 * wrappers as null.
 */
#include "core/cim_rasterizer/drawing/texture_conversion.h"

#include "core/cim_rasterizer/effects/geometric_effect.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using Layer_ptr = std::shared_ptr<Symbol_layer>;
using Texture_ptr = std::shared_ptr<Vector_marker>;

// Null for a frame without area, of which no texture can be made.
Texture_ptr create_texture(const Envelope_2D& frame) {
    // The test is negated so that NaN sizes fail it too. The product catches infinite sides and an
    // area that overflows.
    if (!(frame.get_width() > 0 && frame.get_height() > 0 &&
          std::isfinite(frame.get_width() * frame.get_height())))
        return nullptr;
    auto texture = std::make_shared<Vector_marker>();
    texture->set_envelope(frame);
    return texture;
}

// A texture of a horizontal line through the origin.
Texture_ptr create_line_texture(const Envelope_2D& frame, double from, double to,
                                std::shared_ptr<Symbol> symbol) {
    auto texture = create_texture(frame);
    if (texture) {
        auto line = std::make_shared<Geometry::Polyline>();
        // The line may run past the frame at both ends; the frame alone decides which piece
        // repeats.
        line->start_path(from, 0);
        line->line_to(to, 0);
        texture->add_graphic(line, std::move(symbol));
    }
    return texture;
}

// All points share one symbol. A point may lie outside the frame, so that its marker reaches in
// over the edge.
Texture_ptr create_marker_texture(const Envelope_2D& frame, const std::vector<Point_2D>& points,
                                  const std::shared_ptr<Marker>& marker) {
    auto texture = create_texture(frame);
    if (texture) {
        const auto symbol = Symbol::create(std::make_shared<Marker_layer>(marker));
        for (const Point_2D point : points)
            texture->add_graphic(std::make_shared<Geometry::Point>(point), symbol);
    }
    return texture;
}

// Position 3 gives "3_0". This changes the marker in place, so the callers pass only textures that
// were just made, not a marker shared with the source layer.
void set_new_identifier(Marker& texture, std::size_t position) {
    texture.identifier_ = std::to_string(position) + "_0";
}

// Takes over the first effects in their order, as each works on what the one before it leaves. The
// count must not exceed the number of effects in the source.
Layer_ptr with_effects(Layer_ptr layer, const Symbol_layer& source, std::size_t effect_count) {
    for (std::size_t i = 0; i < effect_count; ++i)
        layer->add_effect(source.get_effect(i));
    return layer;
}

// The stroke keeps the source's first effects; the others are in the texture.
Layer_ptr to_textured_stroke(const Texture_ptr& texture, const Symbol_layer& source,
                             std::size_t effect_count, std::size_t position) {
    if (!texture)
        return nullptr;
    set_new_identifier(*texture, position);
    return with_effects(std::make_shared<Stroke_layer>(std::make_shared<Stroke>(texture)), source,
                        effect_count);
}

// Hatches and grids turn counter-clockwise, but textures clockwise.
Layer_ptr to_textured_fill(const Texture_ptr& texture, double rotation, const Symbol_layer& source,
                           std::size_t position) {
    if (!texture)
        return nullptr;
    set_new_identifier(*texture, position);
    return with_effects(
        std::make_shared<Fill_layer>(std::make_shared<Texture_pattern>(texture, -rotation)), source,
        source.get_effect_count());
}

// Lengths count by their size, so a negative entry in a template cannot shrink a period or turn it
// negative.
std::vector<double> get_lengths(const Property_set& set, std::int32_t index) {
    std::vector<double> lengths = set.get_as_double_array(index);
    for (double& length : lengths)
        length = std::abs(length);
    return lengths;
}

// The band across the line that the layer covers.
Envelope_2D get_layer_width(const Symbol_layer& layer) {
    using namespace Properties;
    // Starts as the bare line, without height, and grows through the effects in the order they
    // run. Only y is of use to the callers.
    Envelope_2D band{0, 0, 0, 0};
    for (const auto& effect : layer.get_effects()) {
        if (!effect)
            continue;
        if (effect->type_ == Property_set_type::wave) {
            band.inflate(0, std::abs(effect->get_as_double(Wave::amplitude)) / 2);
        } else if (effect->type_ == Property_set_type::offset) {
            // All copies lie between the first and the last, so those two are enough. A band from
            // -2 to 2 with a step of 3 and a count of 2 gives 1 to 5 and 4 to 8, merged to 1 to 8.
            // A count below 1 is taken as 1.
            const double step = effect->get_as_double(Offset::offset);
            Envelope_2D last = band;
            last.move(0, step * std::max(1, effect->get_as_integer(Offset::count)));
            band.move(0, step);
            band.merge(last);
        } else {
            band.inflate(0, effect->get_inflate_size());
        }
    }
    if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer); marker && marker->marker_) {
        // The marker may sit anywhere in the band, so their extents add up: a band from -2 to 2
        // and a box from -1 to 3 make -3 to 5.
        const Envelope_2D box = marker->marker_->get_envelope();
        band.ymin += box.ymin;
        band.ymax += box.ymax;
    } else if (const auto* line = dynamic_cast<const Stroke_layer*>(&layer);
               line && line->stroke_) {
        band.inflate(0, line->stroke_->width_ / 2);
    }
    return band;
}

// The texture holds one period of the dashes at that index, with all that the layer does to them.
// Null if a later effect treats equal dashes differently.
Layer_ptr convert_dash(std::size_t index, const Symbol_layer& layer, std::size_t position) {
    using namespace Properties::Dashes;
    // The dashes at the index are tested as well as the effects behind them.
    if (!std::all_of(layer.get_effects().begin() + index, layer.get_effects().end(), acts_locally))
        return nullptr;
    const Layer_ptr content = layer.clone();
    // The effects before the dashes go onto the new stroke below. If they stayed in the content as
    // well, they would be applied twice.
    for (std::size_t i = 0; i < index; ++i)
        content->remove_effect(0);

    Geometric_effect& dashes = *content->get_effect(0);
    const std::vector<double> lengths = get_lengths(dashes, dash_template);
    if (lengths.empty())
        return nullptr;
    // With an odd count, dashes and gaps swap roles in the second round, so only two rounds
    // repeat: {3, 1, 2} is dash 3, gap 1, dash 2, gap 3, dash 1, gap 2, a period of 12. Lengths
    // that are all 0 give a period of 0, which create_texture refuses.
    const double period =
        std::accumulate(lengths.begin(), lengths.end(), 0.0) * (lengths.size() % 2 ? 2 : 1);

    // These endings add a dash or a gap to the line, which a single period has no room for.
    const auto kind = dashes.get_as_enum<Ending>(ending);
    if (kind == Ending::full_pattern || kind == Ending::full_gap)
        dashes.set_as_enum(ending, Ending::no_constraint);
    // The dash operator negates this offset, so the line starts one first length into the pattern,
    // where the first gap begins.
    if (kind == Ending::full_gap)
        dashes.set_as_double(offset_along_line, -lengths.front());

    // The neighbouring periods are drawn too, as their caps reach into this one.
    const double margin = kind == Ending::custom ? 0 : period;
    // With dashes {5, 3} the frame spans 0 to 8, and the line runs from -8 to 16, or just from 0
    // to 8 for a custom ending.
    const Envelope_2D band = get_layer_width(*content);
    return to_textured_stroke(create_line_texture({0, band.ymin, period, band.ymax}, -margin,
                                                  period + margin, Symbol::create(content)),
                              layer, index, position);
}

// The texture holds one period of the wave at that index, with what later effects do to it.
Layer_ptr convert_stroke_wave(std::size_t index, const Stroke_layer& layer, std::size_t position) {
    using namespace Properties::Wave;
    const auto& wave = layer.get_effect(index);
    const auto form = wave->get_as_enum<Waveform>(waveform);
    // This relies on the order of the enumerators. A random wave does not come back to its start
    // after two periods, so no texture can hold it.
    if (form < Waveform::sinus || form >= Waveform::random)
        return nullptr;

    const Stroke& stroke = *layer.stroke_;
    // The wave swings to one side in one period and to the other in the next, so only two periods
    // repeat: a period of 6 needs a texture of 12.
    const double length = 2 * std::abs(wave->get_as_double(period));
    const auto content = std::make_shared<Stroke_layer>(layer.stroke_);
    for (std::size_t i = index; i < layer.get_effect_count(); ++i)
        content->add_effect(layer.get_effect(i));
    const auto symbol = Symbol::create(content);
    Envelope_2D band = get_layer_width(*content);
    // A mitred corner reaches further than half the stroke's width, which get_layer_width has
    // already added. A width of 2 now leaves 2 beyond the swing instead of 1.
    if (stroke.join_ == Join_type::miter)
        band.inflate(0, stroke.width_ / 2);
    if (content->get_effect_count() > 1) { // the corners of a steep wave's parallel reach far out
        const auto line = std::make_shared<Geometry::Polyline>();
        // Measures the drawn line over the same three lengths that the texture draws. The merge
        // widens x too, but only y goes into the frame.
        line->add_path(std::vector<Point_2D>{{-length, 0}, {2 * length, 0}});
        band.merge(symbol->get_graphic_envelope(line));
    }
    return to_textured_stroke(
        create_line_texture({0, band.ymin, length, band.ymax}, -length, 2 * length, symbol), layer,
        index, position);
}

// The index of the first effect that is null or makes dashes.
std::optional<std::size_t> find_dashes(const Symbol_layer& layer) {
    // A null effect counts as a hit so that the search stops there. Callers must test the effect
    // at the index, and give up if it is null.
    for (std::size_t i = 0; i < layer.get_effect_count(); ++i)
        if (!layer.get_effect(i) || layer.get_effect(i)->type_ == Property_set_type::dashes)
            return i;
    return {};
}

// The index of a wave that no later effect measures.
std::optional<std::size_t> find_last_wave(const Symbol_layer& layer) {
    // Runs from the last effect to the first; testing before the decrement keeps the unsigned
    // index from wrapping. An effect that fails acts_on_stretches ends the search, even if a wave
    // lies before it.
    for (std::size_t i = layer.get_effect_count(); i-- > 0;) {
        const auto& effect = layer.get_effect(i);
        if (effect && effect->type_ == Property_set_type::wave)
            return i;
        if (!acts_on_stretches(effect))
            break;
    }
    return {};
}

// The marker and the placement must not be null, which convert_marker_layer checks. If dashes cut
// the line, they set the period, and the markers are drawn into the texture along with them.
Layer_ptr convert_along_line(const Marker_layer& layer, std::size_t position) {
    using namespace Properties::Along_line;
    if (const auto index = find_dashes(layer))
        return layer.get_effect(*index) ? convert_dash(*index, layer, position) : nullptr;

    const Marker_placement& placement = *layer.placement_;
    const std::vector<double> steps = get_lengths(placement, placement_template);
    if (steps.empty())
        return nullptr;
    // Unlike dashes and gaps, steps do not alternate, so an odd count needs no doubling.
    const double period = std::accumulate(steps.begin(), steps.end(), 0.0);
    const double across = placement.get_as_double(offset);
    const Envelope_2D box = layer.marker_->get_envelope();

    // A marker that sticks out of one end of the period comes in at the other.
    std::vector<Point_2D> points;
    // fmod keeps the sign of the offset, so the first marker starts between minus one period and
    // one period.
    double x = placement.get_as_enum<Endings>(endings) == Endings::with_half_gap
                   ? steps.back() / 2
                   : std::fmod(placement.get_as_double(offset_along_line), period);
    // One step of 10, an offset of 3 and a box from -4 to 4 try -17, -7, 3 and 13. The marker at 3
    // is kept, and so is the one at 13, whose left edge at 9 fills in what the first loses beyond
    // 0.
    for (const double step : steps) {
        for (const double copy : {x - 2 * period, x - period, x, x + period})
            if (copy + box.xmax > 0 && copy + box.xmin < period)
                points.push_back({copy, across});
        x += step;
    }
    // The frame moves across the line with the markers, so their offset is part of the texture and
    // the stroke needs none.
    return to_textured_stroke(
        create_marker_texture({0, across + box.ymin, period, across + box.ymax}, points,
                              layer.marker_),
        layer, layer.get_effect_count(), position);
}

// The tile is one cell of the grid around the marker, or two when odd rows are shifted.
Texture_ptr create_marker_inside_polygon_texture(const Marker_placement& placement,
                                                 const std::shared_ptr<Marker>& marker) {
    using namespace Properties::Inside_polygon;
    // Steps count by their size. A step of 0 leaves the frame without area, and create_texture
    // then returns null.
    const Point_2D step{std::abs(placement.get_as_double(step_x)),
                        std::abs(placement.get_as_double(step_y))};
    // The grid looks the same after a whole step, so the offset is brought to within half a step
    // of 0: 7 with a step of 10 becomes -3.
    const Point_2D origin{std::remainder(placement.get_as_double(offset_x), step.x),
                          std::remainder(placement.get_as_double(offset_y), step.y)};
    Envelope_2D frame;
    frame.set_coords(origin + marker->get_envelope().get_center(), step.x, step.y);

    std::vector<Point_2D> points{origin};
    // Steps of 10 and 8 around a marker centred on 0 give a frame from -5 to 5 and from -4 to 12.
    // The second row has markers at -5 and 5, one half of each inside, which meet when the tile
    // repeats.
    if (placement.get_as_boolean(shift_odd_rows)) {
        frame.ymax += step.y;
        points.push_back(origin + Point_2D{-step.x / 2, step.y});
        points.push_back(origin + Point_2D{step.x / 2, step.y});
    }
    return create_marker_texture(frame, points, marker);
}

Layer_ptr convert_inside_polygon(const Marker_placement& placement,
                                 const std::shared_ptr<Marker>& marker, const Symbol_layer& layer,
                                 std::size_t position) {
    return to_textured_fill(create_marker_inside_polygon_texture(placement, marker),
                            placement.get_as_double(Properties::Inside_polygon::grid_angle), layer,
                            position);
}

// Whether any piece of a line that is drawn with it looks like the next.
bool is_even_line(const Symbol& symbol) {
    // A symbol without layers passes too. Effects, markers or a pattern that is not solid could
    // make the look change along the line, so each of them rules it out.
    return symbol.get_effect_count() == 0 &&
           std::ranges::all_of(symbol.get_layers(), [](const Layer_ptr& layer) {
               const auto* line = dynamic_cast<const Stroke_layer*>(layer.get());
               return line && line->get_effect_count() == 0 && line->stroke_ &&
                      !line->stroke_->marker_ &&
                      line->stroke_->pattern()->get_pattern_type() == Pattern_type::solid;
           });
}

} // namespace

// Dashes go before waves. If convert_dash gives up, the wave is not tried, as its texture would
// have to hold the dashes or be cut by them.
Layer_ptr convert_stroke_layer(const Stroke_layer& layer, std::size_t position) {
    if (!layer.stroke_ || layer.get_effects().empty())
        return nullptr;
    if (const auto index = find_dashes(layer))
        return layer.get_effect(*index) ? convert_dash(*index, layer, position) : nullptr;
    const auto wave = find_last_wave(layer);
    return wave ? convert_stroke_wave(*wave, layer, position) : nullptr;
}

Layer_ptr convert_marker_layer(const Marker_layer& layer, std::size_t position) {
    if (!layer.marker_ || !layer.placement_)
        return nullptr;
    if (layer.placement_->type_ == Property_set_type::along_line)
        return convert_along_line(layer, position);
    if (layer.placement_->type_ == Property_set_type::inside_polygon)
        return convert_inside_polygon(*layer.placement_, layer.marker_, layer, position);
    return nullptr;
}

Layer_ptr convert_fill_layer(const Fill_layer& layer, std::size_t position) {
    if (const auto* hatch = dynamic_cast<const Hatch_pattern*>(layer.pattern_.get())) {
        constexpr double short_piece = 8;
        const double side = std::abs(hatch->separation_);
        // A line that looks the same everywhere needs only a short piece: a separation of 20 takes
        // a texture of 20 by 8 instead of 20 by 20.
        const double length =
            is_even_line(*hatch->line_symbol()) ? std::min(side, short_piece) : side;
        return to_textured_fill(
            create_line_texture({0, -side / 2, length, side / 2}, 0, length, hatch->line_symbol()),
            hatch->rotation_, layer, position);
    }
    const auto* markers = dynamic_cast<const Marker_pattern*>(layer.pattern_.get());
    if (!markers || !markers->placement_)
        return nullptr;
    // Wraps the symbol in a marker with one point at the origin, so that the pattern can take the
    // same way as a marker layer.
    const auto marker = std::make_shared<Vector_marker>();
    marker->add_graphic(std::make_shared<Geometry::Point>(0, 0), markers->symbol_);
    return convert_inside_polygon(*markers->placement_, marker, layer, position);
}

// Looks at neither dashes nor the waveform, so the period can be above 0 for a layer that is not
// converted, such as one with a random wave.
double get_period_along_line(const Symbol_layer& layer) {
    if (const auto* marker = dynamic_cast<const Marker_layer*>(&layer)) {
        if (!marker->placement_ || marker->placement_->type_ != Property_set_type::along_line)
            return 0;
        const std::vector<double> steps =
            get_lengths(*marker->placement_, Properties::Along_line::placement_template);
        return std::accumulate(steps.begin(), steps.end(), 0.0);
    }
    const auto wave = find_last_wave(layer);
    return wave && layer.get_symbol_layer_type() == Symbol_layer_type::stroke
               ? 2 * std::abs(layer.get_effect(*wave)->get_as_double(Properties::Wave::period))
               : 0;
}

// The first call converts; later calls return the same result and ignore their position, so the
// identifier keeps the first one. The reference is to a member and lasts no longer than the layer.
const Layer_ptr& Symbol_layer::get_optimized_layer(std::size_t position) const {
    if (optimized_done_)
        return optimized_layer_;
    if (const auto* fill = dynamic_cast<const Fill_layer*>(this))
        optimized_layer_ = convert_fill_layer(*fill, position);
    else if (const auto* stroke = dynamic_cast<const Stroke_layer*>(this))
        optimized_layer_ = convert_stroke_layer(*stroke, position);
    else if (const auto* marker = dynamic_cast<const Marker_layer*>(this))
        optimized_layer_ = convert_marker_layer(*marker, position);
    // Set for a null result as well, so a layer that cannot be converted is tried only once.
    optimized_done_ = true;
    return optimized_layer_;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
