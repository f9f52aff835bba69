/*
 * Builds symbols, with their layers, markers and patterns, from JSON. One importer object serves a
 * whole import: it picks a reader by the object's type, and that reader is called with each
 * field's name, trying the fields of its own kind before those that markers or layers share.
 * Patterns, marker graphics and character markers hold symbols themselves, so control comes back
 * to import_symbol, and one depth counter bounds that recursion. False or null travels upward and
 * drops the enclosing object unless a caller ignores it, while a broken structure leaves by
 * exception.
 */
#include "core/cim_rasterizer/json/json_cim_importer.h"

#include "core/cim_rasterizer/json/value_reader.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// The marker that draws a point symbol; null for one whose only layer is no marker.
std::shared_ptr<Marker> get_marker_from_symbol(const std::shared_ptr<Symbol>& symbol) {
    // A lone marker layer hands over its own marker, which is then shared and not copied. With no
    // layers, with several, or with one marker layer that is disabled, the whole symbol becomes
    // the single graphic of a vector marker, drawn at the point (0, 0).
    if (symbol->get_layer_count() == 1) {
        const auto* layer = dynamic_cast<const Marker_layer*>(symbol->get_layer(0).get());
        if (!layer || layer->enabled_)
            return layer ? layer->marker_ : nullptr;
    }
    auto marker = std::make_shared<Vector_marker>();
    marker->add_graphic(std::make_shared<Geometry::Point>(0, 0), symbol);
    return marker;
}

// Numbers the direct layers by their final index, so it has to run after the last add_layer. The
// marker layer at index 1 gets "L1" and its marker "M1". Layers inside a group are not visited. A
// marker taken from a placed point symbol was numbered once already within that symbol, and the
// outer number replaces the inner one. Marker layers must hold a marker here, which their import
// functions see to.
void set_identifiers(const Symbol& symbol) {
    for (std::size_t i = 0; i < symbol.get_layer_count(); ++i) {
        Symbol_layer* layer = symbol.get_layer(i).get();
        const std::string number = std::to_string(i);
        if (auto* text = dynamic_cast<Text_layer*>(layer)) {
            text->identifier_ = 'L' + number;
        } else if (auto* marker = dynamic_cast<Marker_layer*>(layer)) {
            marker->identifier_ = 'L' + number;
            marker->marker_->identifier_ = 'M' + number;
        }
    }
}

// This reads symbols. An object that fails gives null, and fails the object that needs it.
class JSON_CIM_importer : private Value_reader {
public:
    using Value_reader::Value_reader;

    std::shared_ptr<Symbol> import_symbol();

private:
    using Layer_ptr = std::shared_ptr<Symbol_layer>;
    using Name = std::string_view;
    using Value_reader::read_;

    // Symbols and groups nest by recursion, here and wherever they are copied, drawn or written.
    template <class Function>
    auto nested_(Function read) {
        constexpr int max_depth = 64;
        // The outermost symbol counts as 1, so 63 groups inside one another still fit into it and
        // a 64th throws.
        if (++depth_ > max_depth)
            throw std::invalid_argument("Invalid JSON. Symbols are nested too deeply");
        auto result = read();
        // An exception skips this line and leaves the count raised, which does no harm because the
        // importer is not used again after a throw.
        --depth_;
        return result;
    }

    // Fills a new object by calling `read` with it and each field's name.
    template <class T, class Function>
    std::shared_ptr<T> import_(Function read) {
        auto object = std::make_shared<T>();
        // A false from `read` comes back through read_object_, and the half-filled object is
        // dropped here, so callers see either a complete object or null.
        return read_object_([&](Name name) { return read(*object, name); }) ? object : nullptr;
    }

    // These overloads let symbols and patterns be read like plain fields. A failure also clears
    // what the pointer held before.
    bool read_(std::shared_ptr<Symbol>& symbol) { return (symbol = import_symbol()) != nullptr; }
    bool read_(std::shared_ptr<Pattern>& pattern) {
        return (pattern = import_pattern_()) != nullptr;
    }

    std::shared_ptr<Symbol> import_symbol_reference_();
    std::shared_ptr<Symbol> import_multi_layer_symbol_(Symbol::Symbol_type type);
    bool read_effects_(Effect_chain& chain);
    bool read_layers_(Symbol_layers& layers);
    Layer_ptr import_layer_(const std::string& type);
    Layer_ptr import_stroke_layer_(bool is_solid);
    Layer_ptr import_placed_point_symbols_();
    Layer_ptr import_text_layer_();
    Layer_ptr import_group_layer_();
    template <class Kind>
    Layer_ptr import_marker_layer_();
    std::shared_ptr<Pattern> import_pattern_();

    // Each of these accepts a field that it does not know.
    bool read_layer_field_(Name name, Symbol_layer& layer);
    bool read_marker_field_(Name name, Marker_layer& layer);
    bool read_text_field_(Name name, Text_layer& layer);

    // An empty Outcome means that the field is not one of the marker's own and should be offered
    // to the next reader. A filled one holds whether the read succeeded. Testing an Outcome
    // therefore asks "was it known?", and only `*outcome` asks "was it good?". Overload resolution
    // on the marker's class picks the right function for import_marker_layer_.
    Outcome read_own_field_(Name name, Simple_marker& marker);
    Outcome read_own_field_(Name name, Picture_marker& marker);
    Outcome read_own_field_(Name name, Character_marker& marker);
    Outcome read_own_field_(Name name, Vector_marker& marker);
    void read_marker_graphic_(Vector_marker& marker);
    bool read_gradient_method_(std::int32_t& method);

    // The number of symbols and groups now being read, counted together because either can contain
    // the other.
    int depth_ = 0;
};

std::shared_ptr<Symbol> JSON_CIM_importer::import_symbol() {
    return nested_([this]() -> std::shared_ptr<Symbol> {
        // The type is looked up before any field is read, so it need not be the first field of the
        // object.
        const std::string type = peek_type_();
        if (type == "CIMSymbolReference")
            return import_symbol_reference_();
        if (type == "CIMPointSymbol")
            return import_multi_layer_symbol_(Symbol::Symbol_type::point);
        if (type == "CIMLineSymbol")
            return import_multi_layer_symbol_(Symbol::Symbol_type::line);
        if (type == "CIMPolygonSymbol")
            return import_multi_layer_symbol_(Symbol::Symbol_type::polygon);
        // A text symbol has no layer list: the object itself is read as one text layer and then
        // wrapped. It does not pass through set_identifiers, so its layer gets no number here.
        if (const Layer_ptr text = type == "CIMTextSymbol" ? import_text_layer_() : nullptr) {
            auto symbol = Symbol::create(text);
            symbol->symbol_type_ = Symbol::Symbol_type::text;
            return symbol;
        }
        parser_.skip_children();
        return nullptr;
    });
}

std::shared_ptr<Symbol> JSON_CIM_importer::import_symbol_reference_() {
    std::shared_ptr<Symbol> symbol;
    std::string symbol_name;
    // The results of both reads are ignored, so a bad name does not cost the symbol. A
    // "symbolName" wins over a "name" in either order: it overwrites one that came earlier, and a
    // later "name" is taken only while the string is empty.
    read_object_([&](Name name) {
        if (name == "symbol")
            read_(symbol);
        else if (name == "symbolName" || (name == "name" && symbol_name.empty()))
            read_(symbol_name);
        return true;
    });
    // Without a symbol the reference is null, even if it has a name.
    if (symbol) {
        symbol->name_ = symbol_name;
        symbol->is_reference_ = true;
    }
    return symbol;
}

std::shared_ptr<Symbol> JSON_CIM_importer::import_multi_layer_symbol_(Symbol::Symbol_type type) {
    // The layers wait here because they must be added in reverse, which is possible only when the
    // whole list is known. For a marker listed before a fill, the fill becomes layer 0 and the
    // marker layer 1.
    Symbol_layers layers;
    auto result = import_<Symbol>([&](Symbol& symbol, Name name) {
        return name == "effects" ? read_effects_(symbol)
                                 : name != "symbolLayers" || read_layers_(layers);
    });
    if (result) {
        result->symbol_type_ = type;
        for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer)
            result->add_layer(*layer); // The topmost is listed first.
        set_identifiers(*result);
    }
    return result;
}

bool JSON_CIM_importer::read_effects_(Effect_chain& chain) {
    return read_array_([&] {
        // Each effect calls the one before it, so their number is a depth too.
        constexpr std::size_t max_effect_count = 64;
        // Checked before the next effect is read, so 64 are accepted and the 65th throws. The
        // chain's own count is used, which also covers effects from an earlier field of the same
        // name.
        if (chain.get_effect_count() == max_effect_count)
            throw std::invalid_argument("Invalid JSON. Too many geometric effects");
        std::shared_ptr<Geometric_effect> effect;
        // The result is not looked at, so an effect that merely fails to read does not fail the
        // list. Exceptions still pass through.
        read_(effect, s_CIM_geometric_effects);
        chain.add_effect(effect);
        return true;
    });
}

bool JSON_CIM_importer::read_layers_(Symbol_layers& layers) {
    return read_array_([&] {
        const std::string type = peek_type_();
        // A clipping group is passed over without failing the list, and takes no place in the
        // numbering. For other types the null of a failed layer is stored first and then makes the
        // result false. Callers must therefore not use the list after a failure.
        return type == "CIMClippingGroup" || layers.emplace_back(import_layer_(type)) != nullptr;
    });
}

auto JSON_CIM_importer::import_layer_(const std::string& type) -> Layer_ptr {
    if (type == "CIMFill")
        return import_<Fill_layer>([this](Fill_layer& layer, Name name) {
            return name == "pattern" ? read_(layer.pattern_) : read_layer_field_(name, layer);
        });
    if (type == "CIMSolidStroke" || type == "CIMFilledStroke")
        return import_stroke_layer_(type == "CIMSolidStroke");
    if (type == "CIMSimpleMarker")
        return import_marker_layer_<Simple_marker>();
    if (type == "CIMPictureMarker")
        return import_marker_layer_<Picture_marker>();
    if (type == "CIMCharacterMarker")
        return import_marker_layer_<Character_marker>();
    if (type == "CIMVectorMarker")
        return import_marker_layer_<Vector_marker>();
    if (type == "CIMPlacedPointSymbols")
        return import_placed_point_symbols_();
    if (type == "CIMTextLayer")
        return import_text_layer_();
    // Groups go through nested_ because they can hold groups without any symbol in between, which
    // import_symbol would not count.
    if (type == "CIMGroupLayer")
        return nested_([this] { return import_group_layer_(); });
    // An unknown type is reported and also fails the list that holds it, and so the whole symbol.
    report_unknown_part(type);
    return nullptr;
}

bool JSON_CIM_importer::read_layer_field_(Name name, Symbol_layer& layer) {
    if (name == "effects")
        return read_effects_(layer);
    if (name == "name")
        return read_(layer.name_);
    if (name == "enable")
        return read_(layer.enabled_);
    if (name == "colorLocked")
        return read_(layer.color_locked_);
    // Null for layers that are not boxed. For those the two fields below count as unknown and are
    // accepted unread.
    Boxed_layer* boxed = layer.as_boxed();
    if (boxed && name == "textPlacement")
        return read_(boxed->text_placement_, s_text_placements);
    if (boxed && name == "alignment")
        return read_(boxed->alignment_, s_alignments);
    return true;
}

auto JSON_CIM_importer::import_stroke_layer_(bool is_solid) -> Layer_ptr {
    // The stroke is filled beside its layer and attached at the end, since its fields and the
    // layer's own come mixed in one JSON object.
    const auto stroke = std::make_shared<Stroke>();
    auto result = import_<Stroke_layer>([&](Stroke_layer& layer, Name name) {
        if (name == "width")
            return read_(stroke->width_);
        // Both stroke types end in a stroke with a pattern. A solid one reads "color" and wraps it
        // in a Solid_pattern, a filled one reads "pattern". The field of the other type is not
        // taken here.
        if (name == (is_solid ? "color" : "pattern")) {
            Color_RGBA color;
            std::shared_ptr<Pattern> pattern;
            if (!(is_solid ? read_(color) : read_(pattern)))
                return false;
            stroke->set_pattern(is_solid ? std::make_shared<Solid_pattern>(color) : pattern);
            return true;
        }
        const Outcome own = read_field_(name, *stroke, stroke_style_fields);
        return own ? *own : read_layer_field_(name, layer);
    });
    if (result)
        result->stroke_ = stroke;
    return result;
}

template <class Kind>
auto JSON_CIM_importer::import_marker_layer_() -> Layer_ptr {
    const auto marker = std::make_shared<Kind>();
    // Set before reading, so that these values hold when the JSON leaves the fields out.
    marker->rotate_clockwise_ = false;
    marker->anchor_point_ = {0, 0};
    const auto layer = std::make_shared<Marker_layer>(marker);
    const bool is_good = read_object_([&](Name name) {
        const Outcome own = read_own_field_(name, *marker);
        return own ? *own : read_marker_field_(name, *layer);
    });
    // Has to wait until the object is read, because the fields may come in any order and the
    // anchor point may be the last. After a failed read it still runs, but the marker is then
    // dropped.
    marker->normalize_cim_anchor_point();
    return is_good ? layer : nullptr;
}

bool JSON_CIM_importer::read_marker_field_(Name name, Marker_layer& layer) {
    Marker& marker = *layer.marker_;
    if (name == "rotateClockwise")
        return read_(marker.rotate_clockwise_);
    if (name == "anchorPoint") {
        Geometry_ptr geometry;
        // The result can be ignored: a null geometry makes the cast below give null, which fails
        // the field just as a geometry other than a point does.
        read_(geometry);
        const auto* point = dynamic_cast<const Geometry::Point*>(geometry.get());
        if (point)
            marker.anchor_point_ = point->get_xy_unchecked();
        return point != nullptr;
    }
    for (const auto fields : {Fields<Marker>(marker_size_fields), Fields<Marker>(marker_fields)})
        if (const Outcome outcome = read_field_(name, marker, fields))
            return *outcome;
    // Reported but not failed: control goes on to the layer fields, which accept a name they do
    // not know.
    if (name == "markerPlacement") // only placed point symbols and patterns have one
        report_unknown_part("markerPlacement");
    return read_layer_field_(name, layer);
}

auto JSON_CIM_importer::read_own_field_(Name name, Simple_marker& marker) -> Outcome {
    return read_field_(name, marker, simple_marker_fields);
}

auto JSON_CIM_importer::read_own_field_(Name name, Picture_marker& marker) -> Outcome {
    return read_field_(name, marker, picture_marker_fields);
}

auto JSON_CIM_importer::read_own_field_(Name name, Character_marker& marker) -> Outcome {
    if (name == "symbol")
        return read_(marker.symbol_);
    const Outcome font = read_field_(name, marker, character_font_fields);
    return font ? font : read_field_(name, marker, character_shape_fields);
}

auto JSON_CIM_importer::read_own_field_(Name name, Vector_marker& marker) -> Outcome {
    // The value is thrown away, but it is still read as a string, so a value that cannot be read
    // as one fails the marker.
    if (std::string unused; name == "primitiveName")
        return read_(unused);
    if (name == "markerGraphics")
        return read_array_([&] {
            read_marker_graphic_(marker);
            return true;
        });
    if (name != "frame")
        return {};
    Geometry_ptr frame;
    // The order matters: the geometry may be looked at only if the read succeeded. A point such as
    // {"x":1,"y":1} is a good geometry but no envelope, and fails the marker.
    if (!read_(frame) || frame->get_geometry_type() != Geometry::Geometry::GEOMETRY_ENVELOPE)
        return false;
    marker.frame_ = frame->get_envelope_2D();
    return true;
}

// A graphic that fails is left out.
void JSON_CIM_importer::read_marker_graphic_(Vector_marker& marker) {
    if (peek_type_() != "CIMMarkerGraphic")
        return;
    Geometry_ptr geometry;
    std::shared_ptr<Symbol> symbol;
    // Returning true for each field keeps a bad geometry or symbol from ending the read early. The
    // test for both pointers afterwards decides whether the graphic is kept.
    read_object_([&](Name name) {
        if (name == "geometry")
            read_(geometry);
        else if (name == "symbol")
            read_(symbol);
        return true;
    });
    if (geometry && symbol)
        marker.add_graphic(geometry, symbol);
}

auto JSON_CIM_importer::import_placed_point_symbols_() -> Layer_ptr {
    // Takes the values of marker fields that this layer type repeats. They are read, so a bad one
    // fails the layer, and are then discarded, since the marker comes from the point symbol.
    Simple_marker unused;
    auto result = import_<Marker_layer>([&](Marker_layer& layer, Name name) {
        if (name == "pointSymbolPlacementEffect")
            return read_(layer.placement_, s_CIM_marker_placements);
        std::shared_ptr<Symbol> first;
        if (name == "pointSymbol") {
            read_(first);
        } else if (name == "pointSymbols") {
            // Only the first symbol is used, but the rest are read too, and a bad one at any place
            // throws. An empty list leaves `first` null and fails the layer below.
            read_array_([&] {
                const auto symbol = import_symbol();
                if (!symbol)
                    throw std::invalid_argument("Invalid JSON. Invalid symbol");
                first = first ? first : symbol;
                return true;
            });
        } else {
            const Outcome repeated = read_field_<Marker>(name, unused, placed_marker_fields);
            return repeated ? *repeated : read_layer_field_(name, layer);
        }
        // If both spellings are present, the later one sets the marker. A symbol whose only layer
        // is a fill gives no marker, so it fails the layer.
        layer.marker_ = first ? get_marker_from_symbol(first) : nullptr;
        return layer.marker_ != nullptr;
    });
    // Neither field need be present, so the marker is checked once more. Without this,
    // set_identifiers could follow a null marker.
    return result && result->marker_ ? result : nullptr;
}

auto JSON_CIM_importer::import_text_layer_() -> Layer_ptr {
    return import_<Text_layer>([this](Text_layer& layer, Name name) {
        // Text objects may spell the offsets in two ways. The changed spelling is used for the
        // text_fields lookup only.
        const Name spelling = name == "x_offset"   ? "xOffset"
                              : name == "y_offset" ? "yOffset"
                                                   : name;
        const Outcome plain = read_field_(spelling, layer, text_fields);
        return plain ? *plain : read_text_field_(name, layer);
    });
}

bool JSON_CIM_importer::read_text_field_(Name name, Text_layer& layer) {
    // Reads a value of the type that the setter takes, deduced from the member pointer, and calls
    // the setter only after a good read. `literals` is empty for plain values, or holds the table
    // that maps names to enum values.
    const auto set = [&]<class Value>(void (Text_layer::*setter)(Value), const auto&... literals) {
        Value value{};
        if (!this->read_(value, literals...))
            return false;
        (layer.*setter)(std::move(value));
        return true;
    };
    if (name == "fontFamilyName")
        return read_(layer.font_info_.family_name);
    if (name == "fontStyleName")
        return set(&Text_layer::set_font_style_name);
    if (name == "symbol")
        return set(&Text_layer::set_fill_symbol);
    if (name == "horizontalAlignment")
        return set(&Text_layer::set_text_horizontal_alignment, s_text_horizontal_alignment);
    if (name == "verticalAlignment")
        return set(&Text_layer::set_text_vertical_alignment, s_text_vertical_alignment);
    if (name == "textCase")
        return read_(layer.text_case_, s_text_case);
    if (name == "textDirection")
        return set(&Text_layer::set_text_direction, s_text_direction);
    if (name == "height")
        return set(&Text_layer::set_height);
    if (name == "letterWidth")
        return read_(layer.letter_width_);
    if (name == "strikethrough" || name == "underline") {
        bool is_on = false;
        const bool is_good = read_(is_on);
        layer.font_info_.set_flag(
            name == "underline" ? Font_info::underline : Font_info::strikethrough, is_on);
        return is_good;
    }

    // In texts and groups, a field of the wrong kind that all layers have is passed over.
    read_layer_field_(name, layer);
    return true;
}

auto JSON_CIM_importer::import_group_layer_() -> Layer_ptr {
    return import_<Group_layer>([this](Group_layer& group, Name name) {
        if (name != "symbolLayers") {
            // As for texts, a bad shared field does not fail the group. A bad layer list does.
            read_layer_field_(name, group);
            return true;
        }
        Symbol_layers layers;
        if (!read_layers_(layers))
            return false;
        // Added in the order listed, unlike the layers of a symbol, which are reversed.
        for (const auto& layer : layers)
            group.add_layer(layer);
        return true;
    });
}

std::shared_ptr<Pattern> JSON_CIM_importer::import_pattern_() {
    const std::string type = peek_type_();
    if (type == "CIMSolidPattern")
        return import_<Solid_pattern>([this](Solid_pattern& pattern, Name name) {
            // value_or(true) accepts a field that the table does not know, while a known field
            // with a bad value still gives false.
            return read_field_(name, pattern, solid_pattern_fields).value_or(true);
        });
    if (type == "CIMHatchPattern")
        return import_<Hatch_pattern>([this](Hatch_pattern& pattern, Name name) {
            if (name != "lineSymbol")
                return read_field_(name, pattern, hatch_pattern_fields).value_or(true);
            // Goes through import_symbol, so line symbols within hatch patterns count toward the
            // nesting limit. The setter is called even with null, but the pattern is then dropped.
            const auto symbol = import_symbol();
            pattern.set_line_symbol(symbol);
            return symbol != nullptr;
        });
    if (type == "CIMGradientPattern")
        return import_<Gradient_pattern>([this](Gradient_pattern& pattern, Name name) {
            if (name == "colorRamp") {
                // The ramp is kept as JSON text and not interpreted here.
                pattern.color_ramp_ = parser_.children_as_string();
                return true;
            }
            return name == "gradientMethod"
                       ? read_gradient_method_(pattern.method_)
                       : read_field_(name, pattern, gradient_pattern_fields).value_or(true);
        });
    if (type == "CIMMarkerPattern")
        return import_<Marker_pattern>([this](Marker_pattern& pattern, Name name) {
            return name == "symbol" ? read_(pattern.symbol_)
                                    : name != "markerPlacement" ||
                                          read_(pattern.placement_, s_CIM_marker_placements);
        });
    if (type == "CIMTiledPattern")
        return import_<Tiled_pattern>([this](Tiled_pattern& pattern, Name name) {
            return read_field_(name, pattern, tiled_pattern_fields).value_or(true);
        });
    report_unknown_part(type);
    return nullptr;
}

// Two of the methods are written under other names than they come with.
bool JSON_CIM_importer::read_gradient_method_(std::int32_t& method) {
    // The token kind is tested first, so the string is fetched only when there is one. A name
    // missing from s_gradient_pattern_style, or a value that is no string, is left to the other
    // table, whose read decides on success.
    const bool is_as_written = is_at_(Token::value_string) &&
                               s_gradient_pattern_style.find_value(parser_.current_string_view());
    return read_(method, is_as_written ? s_gradient_pattern_style : s_gradient_pattern_method);
}

} // namespace

// Each call makes a new importer, so the nesting count starts at 0, whatever an earlier import
// did.
std::shared_ptr<Symbol> import_symbol_from_JSON(Common::JSON_parser& parser) {
    return JSON_CIM_importer(parser).import_symbol();
}

std::shared_ptr<Symbol> import_symbol_from_JSON(std::string_view text) {
    if (text.empty())
        return nullptr;
    auto parser = Common::JSON_parser::borrowing(text);
    return import_symbol_from_JSON(parser);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
