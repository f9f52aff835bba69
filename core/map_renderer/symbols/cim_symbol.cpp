/*
 * Reads a CIM symbol from JSON as one part or as several, writes it back, and hands the parts'
 * symbols to drawing and hit testing. `read_JSON_` notes which of the two forms it met, and
 * `to_JSON` follows that note as well as the symbol's type. The parts' symbols are shared with
 * copies of this object, so code here that has to alter one works on a clone. Changes to the list
 * of parts call `set_dirty`.
 */
#include "core/map_renderer/symbols/cim_symbol.h"

#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/json/json_cim_exporter.h"
#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/map_renderer/symbols/cim_lettering.h"
#include "core/map_renderer/symbols/rest_json.h"

#include <stdexcept>

namespace Vorl_runtimecore::Map_renderer {

namespace {

namespace Cim = Cim_rasterizer;

// Written by `to_JSON` and looked for by `read_JSON_`. Both must use the same name, or JSON
// written as parts would be read as a single symbol.
constexpr std::string_view multi_part_type = "vorlMultiPartCIMSymbol";

// Callers of `from_JSON` know only the core's exceptions.
Cim_symbol_ptr import_cim_symbol(std::string_view json) {
    // Only logic errors are translated. The result may also be null, which `read_JSON_` refuses
    // and `read_symbol_part` skips.
    try {
        return Cim::import_symbol_from_JSON(json);
    } catch (const std::logic_error& error) {
        throw Common::Invalid_argument_exception("Invalid JSON. ", error.what(),
                                                 Common::Library::map_renderer);
    }
}

CIM_symbol::Symbol_part read_symbol_part(Common::JSON_parser& parser) {
    CIM_symbol::Symbol_part part;
    // The first content that is not null becomes the part's symbol, with its type and effects.
    // Later ones give only their layers, so the runs made by `write_part_content` join into one
    // symbol again.
    const auto add_content = [&] {
        Cim_symbol_ptr content = import_cim_symbol(parser.children_as_string());
        if (!part.symbol)
            part.symbol = std::move(content);
        else if (content)
            for (const auto& layer : content->get_layers())
                part.symbol->add_layer(layer);
    };
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "id")
            part.id = parser.current_string();
        else if (name == "content")
            Rest_json::read_elements(parser, add_content);
    });
    return part;
}

// Writes into the layers it is given, so they must belong to a clone. Texts inside groups are
// reached by recursion.
void write_texts(const Cim::Symbol_layers& layers, const Cim::Overrides& overrides) {
    for (const auto& layer : layers) {
        if (auto* text = dynamic_cast<Cim::Text_layer*>(layer.get()))
            overrides.get_override(text->identifier_, Cim::Overrides::text_index, text->text_);
        else if (const auto* group = dynamic_cast<const Cim::Group_layer*>(layer.get()))
            write_texts(group->get_layers(), overrides);
    }
}

// JSON has no overrides, so the texts are written as they are drawn.
//
// A text is a symbol of its own in JSON, so the layers are written in runs, in their order. The
// effects go with the first run, even an empty one: on reading, the others' layers join that.
void write_part_content(Common::JSON_string_writer& json, const CIM_symbol::Symbol_part& part) {
    using Type = Cim::Symbol::Symbol_type;
    const Cim::Symbol& source = *part.symbol;
    const Cim_symbol_ptr piece = source.clone();
    if (part.overrides)
        write_texts(piece->get_layers(), *part.overrides);
    const Cim::Symbol_layers layers = piece->get_layers();
    const Type type = source.symbol_type_ == Type::text ? Type::point : source.symbol_type_;
    const auto write_piece = [&](Type piece_type) {
        std::string text;
        piece->symbol_type_ = piece_type;
        // An empty piece without effects writes nothing, so two texts in a row leave no empty run
        // between them.
        if (piece->get_layer_count() > 0 || piece->get_effect_count() > 0)
            Cim::export_symbol_to_JSON(piece, text);
        if (!text.empty())
            json.add_JSON(text, true);
        piece->remove_layers();
        piece->remove_effects();
    };

    // `layers` still holds the layers once the piece is emptied, so each can be put back in its
    // run. Fill, text and stroke give three pieces: the fill under `type`, the text as a text, and
    // the stroke under `type` again.
    piece->remove_layers();
    for (const auto& layer : layers) {
        const bool is_text = dynamic_cast<const Cim::Text_layer*>(layer.get());
        if (is_text)
            write_piece(type);
        if (layer)
            piece->add_layer(layer);
        if (is_text)
            write_piece(Type::text);
    }
    write_piece(type);
}

// Null for a layer that is solid as it is.
std::shared_ptr<Cim::Symbol_layer> solid_stand_in(const Cim::Symbol_layer* layer) {
    if (!layer || !layer->enabled_)
        return nullptr;
    Color_RGBA color;
    const bool has_effects = layer->get_effect_count() > 0;
    if (const auto* fill = dynamic_cast<const Cim::Fill_layer*>(layer);
        fill && fill->pattern_ && (has_effects || !fill->pattern_->get_color(color)))
        return std::make_shared<Cim::Fill_layer>(
            std::make_shared<Cim::Solid_pattern>(Color_RGBA::white()));
    if (const auto* line = dynamic_cast<const Cim::Stroke_layer*>(layer);
        line && line->stroke_ && (has_effects || !line->stroke_->pattern()->get_color(color)))
        return std::make_shared<Cim::Stroke_layer>(
            std::make_shared<Cim::Stroke>(line->stroke_->width_, Color_RGBA::white(),
                                          Cim::Cap_type::butt, Cim::Join_type::round));
    return nullptr;
}

Cim_symbol_ptr simplified_for_hit_tests(const Cim_symbol_ptr& source) {
    const Cim_symbol_ptr copy = source->clone();
    bool differs = false;
    for (std::size_t i = 0; i < copy->get_layer_count(); ++i) {
        if (auto solid = solid_stand_in(copy->get_layer(i).get())) {
            copy->remove_layer(i);
            copy->insert_layer(i, std::move(solid));
            differs = true;
        }
    }
    return differs ? copy : source;
}

} // namespace

void CIM_symbol::append_symbol_part(Symbol_part part) {
    // The type given at creation decides, so a standard symbol refuses parts even after it has
    // read JSON of several.
    if (cim_symbol_type_ == CIM_symbol_type::standard)
        throw Common::Internal_error_exception("Can't append part to a standard CIM Symbol",
                                               Common::Library::map_renderer);
    parts_.push_back(std::move(part));
    set_dirty();
}

void CIM_symbol::read_JSON_(Common::JSON_parser& parser) {
    Rest_json::require_object(parser);
    // The old parts go before the new ones are read, so a failed read does not bring them back.
    parts_.clear();
    set_dirty();
    // The type is only peeked at, because either branch still reads the whole object.
    read_as_parts_ = Rest_json::peek_type(parser) == multi_part_type;
    if (read_as_parts_) {
        Rest_json::read_members(parser, [&](std::string_view name) {
            if (name == "parts")
                Rest_json::read_elements(parser,
                                         [&] { parts_.push_back(read_symbol_part(parser)); });
        });
        return;
    }
    const std::string text = parser.children_as_string();
    Cim_symbol_ptr symbol = import_cim_symbol(text);
    if (!symbol)
        Rest_json::refuse("Invalid JSON.");
    // The id comes from the JSON text, so equal texts get the same id. `std::hash` promises equal
    // results only within one run of the program.
    parts_.push_back({std::to_string(std::hash<std::string>()(text)), std::move(symbol)});
}

std::string CIM_symbol::to_JSON() const {
    if (parts_.empty())
        return {};
    // This form holds only the first part and leaves out its overrides. A standard symbol that was
    // read from several parts therefore takes the form below.
    if (cim_symbol_type_ == CIM_symbol_type::standard && !read_as_parts_) {
        std::string text;
        Cim::export_symbol_to_JSON(Cim::clone_of(parts_.front().symbol), text);
        return text;
    }
    if (cim_symbol_type_ != CIM_symbol_type::multi_part && !read_as_parts_)
        throw Common::Internal_error_exception("Unknown type", Common::Library::map_renderer);

    auto json = Rest_json::begin_object(multi_part_type);
    json.add_field_name("parts");
    json.start_array();
    for (const Symbol_part& part : parts_) {
        json.start_object();
        json.add_pair("id", std::string_view(part.id));
        json.add_field_name("content");
        // A part without a symbol still gets an empty array, so its id and its place in the list
        // survive.
        json.start_array();
        if (part.symbol)
            write_part_content(json, part);
        json.end_array();
        json.end_object();
    }
    json.end_array();
    return Rest_json::end_object(json);
}

// Only the symbols are cloned. The overrides stay shared with the copies.
void CIM_symbol::own_parts() {
    for (Symbol_part& part : parts_)
        part.symbol = Cim::clone_of(part.symbol);
}

// Except in hit tests, `out` receives the shared symbols themselves, so a change made through it
// would show in the copies of this object too.
void CIM_symbol::push_symbols(Cim_symbol_list& out, float angle,
                              Internal_symbol_use_case use_case) const {
    const bool is_hit_test = use_case == Internal_symbol_use_case::hit_testing;
    for (const Symbol_part& part : parts_)
        if (part.symbol)
            out.emplace_back(is_hit_test ? simplified_for_hit_tests(part.symbol) : part.symbol,
                             with_rotation_(part.overrides, angle));
}

Geometry::Envelope_2D CIM_symbol::measure_reach_() const {
    Geometry::Envelope_2D reach{0, 0, 0, 0};
    for (const Symbol_part& part : parts_) {
        if (const Cim_symbol_ptr symbol = Cim::clone_of(part.symbol)) {
            reach.merge(symbol->get_inflate_envelope());
            // Lives until the end of the block, so it is in place while the lettering of this part
            // is measured.
            const Cim::Measuring_limit limit;
            reach.merge(measure_lettering(symbol, Cim::clone_of(part.overrides)));
        }
    }
    return reach;
}

CIM_symbol::Highlight_type CIM_symbol::check_highlight_type_() const {
    bool has_fill = false;
    bool has_stroke = false;
    // Each match overwrites the one before, so an opaque fill below a transparent one counts as no
    // fill. A fill without a single colour leaves the answer as it was, and layers inside groups
    // are not looked at.
    for (const Symbol_part& part : parts_) {
        for (const auto& layer : part.symbol ? part.symbol->get_layers() : Cim::Symbol_layers()) {
            Color_RGBA color;
            if (const auto* fill = dynamic_cast<const Cim::Fill_layer*>(layer.get());
                fill && fill->enabled_ && fill->pattern_ && fill->pattern_->get_color(color))
                has_fill = !color.is_transparent();
            if (const auto* line = dynamic_cast<const Cim::Stroke_layer*>(layer.get());
                line && line->enabled_ && line->stroke_)
                has_stroke =
                    !line->stroke_->get_color().is_transparent() && line->stroke_->width_ > 0;
        }
    }
    return has_fill && !has_stroke ? Highlight_type::fill : Highlight_type::other;
}

} // namespace Vorl_runtimecore::Map_renderer
