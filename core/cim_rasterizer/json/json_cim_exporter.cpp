/*
 * Turns a symbol, or a text placement on its own, into JSON in the CIM format. All methods of the
 * exporter feed one streaming writer: `write_symbol` chooses the kind of symbol, goes down through
 * layers, markers and patterns, and comes back to itself for nested symbols. As the writer only
 * moves forward, a field name must be followed by one value, so methods check that there is
 * something to write before they add the name. Objects and arrays opened by the start methods are
 * ended by their callers. The text reaches the output string only at the end, through `append_to`.
 */
#include "core/cim_rasterizer/json/json_cim_exporter.h"

#include "core/cim_rasterizer/json/fields.h"
#include "core/cim_rasterizer/model/can_render_type.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/common/json_string_writer.h"
#include "core/common/string_utils.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/written_coordinate.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/hal/image_argb_32.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

using Symbol_type = Symbol::Symbol_type;

// The type that a symbol is written as; unspecified if it fits none.
Symbol_type get_written_type(const std::shared_ptr<Symbol>& symbol) {
    // Tested first because the lines below look into the symbol.
    if (!symbol)
        return Symbol_type::unspecified;
    const Symbol_type type = symbol->symbol_type_;
    if (type == Symbol_type::point || type == Symbol_type::line || type == Symbol_type::polygon)
        return type;
    // A symbol whose only layer is a text layer counts as text even if its type isn't set to that.
    // A symbol of type text whose first layer is something else goes on to the checks below.
    if ((type == Symbol_type::text || symbol->get_layer_count() == 1) &&
        dynamic_cast<const Text_layer*>(symbol->get_layer(0).get()))
        return Symbol_type::text;
    using enum Geometry::Geometry_type;
    // The order decides if a symbol can be drawn on several kinds of geometry: one that suits both
    // points and lines is written as a point symbol.
    return can_render_type(symbol, GEOMETRY_POINT)      ? Symbol_type::point
           : can_render_type(symbol, GEOMETRY_POLYLINE) ? Symbol_type::line
           : can_render_type(symbol, GEOMETRY_POLYGON)  ? Symbol_type::polygon
                                                        : Symbol_type::unspecified;
}

// Finds the name and the properties that a set is written with, or null if the set is null or its
// type isn't in the given table. Both `set_field_` and `write_property_set` ask here, so they
// agree on whether a set is written.
const Property_set_def* get_written_def(const Property_set* set, Property_set_defs defs) {
    if (!set)
        return nullptr;

    // The plain offset has no room for what only the offset curve has.
    using namespace Properties::Offset;
    // A set that has a count or an option, or whose method is square, is written under the other
    // name so that these aren't lost.
    if (set->type_ == Property_set_type::offset &&
        (set->get_(count) || set->get_(option) ||
         set->get_as_enum<Method>(method) == Method::square))
        return find_property_set_def("CIMGeometricEffectOffsetCurve", defs);
    return find_property_set_def(set->type_, defs);
}

// The point symbol that the reader makes this marker of.
std::shared_ptr<Symbol> get_point_symbol(const std::shared_ptr<Marker>& marker) {
    // Undoes a wrapping: a marker of a single graphic at the origin, with no size and no
    // transformation of its own, only carries a symbol, and that symbol is returned. If any
    // condition fails, the marker is put into a new symbol as its only layer. A carried symbol
    // with exactly one layer also goes that second way.
    const auto* vector = dynamic_cast<const Vector_marker*>(marker.get());
    if (vector && vector->get_graphic_count() == 1 && vector->size_ == 0 &&
        vector->get_graphics_transformation().is_identity()) {
        const auto* point =
            dynamic_cast<const Geometry::Point*>(vector->get_graphic_geometry(0).get());
        const auto& symbol = vector->get_graphic_symbol(0);
        if (point && point->is_equal_xy(0, 0) && symbol && symbol->get_layer_count() != 1)
            return symbol;
    }
    return Symbol::create(std::make_shared<Marker_layer>(marker));
}

// This writes symbols. Zero, false and empty values are left out where the reader starts with them.
class JSON_CIM_exporter {
public:
    // The two functions write nothing for what has no name in the format.
    void write_symbol(const std::shared_ptr<Symbol>& symbol);
    // The same set type can be named in one table and missing from another, so the caller passes
    // the table that fits the field.
    void write_property_set(const Property_set* set, Property_set_defs defs);

    // Adds to what the string already holds, and leaves it as it is if nothing was written.
    void append_to(std::string& out) const {
        if (writer_.size() > 0)
            out += writer_.get_JSON_string();
    }

private:
    using Name = std::string_view;

    // Property sets and geometries get the digits that survive any double.
    static constexpr int short_digits = 15;
    // The geometry export takes flags instead of a count of digits, so the same precision is
    // converted once here.
    static constexpr int short_coordinates = Geometry::flags_for_digits(short_digits);

    // Leaves the object open for further fields; the caller must end it.
    void start_(Name type) {
        writer_.start_object();
        writer_.add_pair("type", type);
    }
    // Leaves the array open in the same way.
    void start_array_(Name name) {
        writer_.add_field_name(name);
        writer_.start_array();
    }

    template <class T>
    void field_(Name name, const T& value, const std::type_identity_t<T>& start = {}) {
        // Leaves a value out only if it is zero, false or empty and the start is too. With a start
        // of 1, a 0 is written because the reader would otherwise keep the 1; a 1 is written as
        // well, although it equals the start.
        if (value != T{} || value != start)
            pair_(name, value);
    }
    // The overloads for colors and substitutions ignore the start value and write the field in any
    // case.
    void field_(Name name, Color_RGBA color, Color_RGBA = {});
    void field_(Name name, const Color_substitutions& list, const Color_substitutions& = {});
    void symbol_field_(Name name, const std::shared_ptr<Symbol>& symbol);
    void fill_symbol_field_(const std::shared_ptr<Symbol>& symbol);
    void geometry_field_(Name name, const Geometry::Geometry* geometry);
    void set_field_(Name name, const Property_set* set, Property_set_defs defs);
    void pattern_field_(const std::shared_ptr<Pattern>& pattern);

    // Enumerations are written even at their default, by their literal and not by their number.
    template <class Enum>
    void enum_field_(Name name, Enum value, const Literal_table& literals) {
        writer_.add_pair(name, literals.to_literal(static_cast<std::int32_t>(value)));
    }

    template <class T>
    void pair_(Name name, const T& value) {
        writer_.add_pair(name, value);
    }
    // A plain double prefers this overload to the template, so doubles that come through `field_`
    // also get the checks made here.
    void pair_(Name name, double value);

    // `T` is deduced from the object alone. A marker passed as `Marker` thus takes a table of
    // `Marker`, and the array turns into the span without a cast.
    template <class T>
    void fields_(const T& object, std::type_identity_t<Fields<T>> fields);

    void write_property_(const Property_set& set, const Property_def& def);
    void write_effects_(const Effect_chain::Effects& effects);
    void write_multi_layer_symbol_(Name type, const Symbol& symbol);
    void write_layer_(const Symbol_layer* layer);
    void start_layer_(Name type, const Symbol_layer& layer,
                      const Effect_chain::Effects& earlier = {});
    void write_box_(const Boxed_layer& layer);
    void write_stroke_layer_(const Stroke_layer& layer);
    void write_marker_layer_(const Marker_layer& layer);
    void write_placed_points_layer_(const Marker_layer& layer);
    void write_anchor_(const Marker& marker);
    void write_vector_marker_(const Vector_marker& marker);
    void write_picture_marker_(const Picture_marker& marker);
    void write_text_content_(const Text_layer& layer);
    void write_group_layer_(const Group_layer& layer);

    Common::JSON_string_writer writer_;
};

// The reader takes no integer beyond 32 bits for a number.
void JSON_CIM_exporter::pair_(Name name, double value) {
    // JSON has no infinity and no NaN, so the field is left out together with its name.
    if (!std::isfinite(value))
        return;
    std::string text;
    Common::String_utils::append_double(value, text);
    // 3000000000 becomes 3000000000.0, which reads as a floating-point number. Text that already
    // has a point or an exponent is one as it stands.
    if (std::abs(value) > INT32_MAX && text.find_first_of(".e") == std::string::npos)
        text += ".0";
    writer_.add_field_name(name);
    writer_.add_JSON(text, false);
}

// Written as an array of four numbers in the order red, green, blue, alpha.
void JSON_CIM_exporter::field_(Name name, Color_RGBA color, Color_RGBA) {
    start_array_(name);
    for (const std::int32_t channel : {color.red, color.green, color.blue, color.alpha})
        writer_.add_int32(channel);
    writer_.end_array();
}

void JSON_CIM_exporter::field_(Name name, const Color_substitutions& list,
                               const Color_substitutions&) {
    // An empty list still gives an empty array.
    start_array_(name);
    for (const auto& [from, to] : list) {
        start_("CIMColorSubstitution");
        field_("oldColor", from);
        field_("newColor", to);
        writer_.end_object();
    }
    writer_.end_array();
}

template <class T>
void JSON_CIM_exporter::fields_(const T& object, std::type_identity_t<Fields<T>> fields) {
    // Holds the values that a new object starts with, made once for each `T`. An abstract `T`,
    // such as `Marker`, can't be created, so a simple marker provides the members of the base
    // class.
    static const std::conditional_t<std::is_abstract_v<T>, Simple_marker, T> start{};
    for (const Field<T>& field : fields) {
        std::visit(
            [&]<class Value>(Value T::*member) {
                // An integer without literals isn't an enumeration and goes on to the next branch.
                // A member of an enumeration type without literals would be skipped by both.
                if constexpr (std::is_enum_v<Value> || std::is_same_v<Value, std::int32_t>)
                    if (field.literals)
                        return this->enum_field_(field.name, object.*member, *field.literals);
                if constexpr (!std::is_enum_v<Value>)
                    this->field_(field.name, object.*member, start.*member);
            },
            field.member);
    }
}

void JSON_CIM_exporter::symbol_field_(Name name, const std::shared_ptr<Symbol>& symbol) {
    // `write_symbol` writes nothing for such a symbol, which would leave the name without a value.
    if (get_written_type(symbol) == Symbol_type::unspecified)
        return;
    writer_.add_field_name(name);
    write_symbol(symbol);
}

// The symbol is written as a polygon symbol whatever its own type is, and without the wrapper for
// references, since this doesn't go through `write_symbol`.
void JSON_CIM_exporter::fill_symbol_field_(const std::shared_ptr<Symbol>& symbol) {
    if (!symbol)
        return;
    writer_.add_field_name("symbol");
    write_multi_layer_symbol_("CIMPolygonSymbol", *symbol);
}

void JSON_CIM_exporter::geometry_field_(Name name, const Geometry::Geometry* geometry) {
    if (!geometry || geometry->is_empty())
        return;
    writer_.add_field_name(name);
    Geometry::OperatorExportToJSONCursor::export_to_JSON(short_coordinates, geometry, nullptr,
                                                         writer_);
}

void JSON_CIM_exporter::set_field_(Name name, const Property_set* set, Property_set_defs defs) {
    // The same test as in `write_property_set`, made here before the name is out.
    if (!get_written_def(set, defs))
        return;
    writer_.add_field_name(name);
    write_property_set(set, defs);
}

void JSON_CIM_exporter::write_property_set(const Property_set* set, Property_set_defs defs) {
    const Property_set_def* def = get_written_def(set, defs);
    if (!def)
        return;
    start_(def->name);
    // Properties are written by rising id, not in the order of the definitions. With ids 0, 1 and
    // 4 the loop runs from 0 to 4 and finds nothing for 2 and 3. The definition must have at least
    // one property, as an empty range has no maximum.
    const std::int32_t last = std::ranges::max(def->defs, {}, &Property_def::id).id;
    for (std::int32_t index = 0; index <= last; ++index)
        if (const auto* property = find_property_in_set(index, def->defs);
            property && set->get_(index))
            write_property_(*set, *property);
    writer_.end_object();
}

void JSON_CIM_exporter::write_property_(const Property_set& set, const Property_def& def) {
    writer_.add_field_name(def.name);
    switch (def.type) {
    case Property_def::boolean:
        return writer_.add_bool(set.get_as_boolean(def.id));
    case Property_def::integer:
        return writer_.add_int32(set.get_as_integer(def.id));
    // Stored as an integer; the literals of the definition give it back its name.
    case Property_def::enumeration:
        return writer_.add_string(def.enum_def->to_literal(set.get_as_integer(def.id)));
    // The three differ in meaning only: the stored number is written without a conversion.
    case Property_def::number:
    case Property_def::distance:
    case Property_def::angle:
        return writer_.add_double(set.get_as_double(def.id), short_digits);
    case Property_def::string:
        return writer_.add_string(set.get_as_string(def.id));
    case Property_def::number_list:
        writer_.start_array();
        for (const double value : set.get_as_double_array(def.id))
            writer_.add_double(value, short_digits);
        return writer_.end_array();
    }
}

void JSON_CIM_exporter::write_effects_(const Effect_chain::Effects& effects) {
    // No effects means no field, not an empty array.
    if (effects.empty())
        return;
    start_array_("effects");
    // An effect that has no name in the table adds nothing, so the array can be shorter than the
    // list.
    for (const auto& effect : effects)
        write_property_set(effect.get(), s_CIM_geometric_effects);
    writer_.end_array();
}

void JSON_CIM_exporter::write_symbol(const std::shared_ptr<Symbol>& symbol) {
    const Symbol_type type = get_written_type(symbol);
    if (type == Symbol_type::unspecified)
        return;
    // A reference is an object around the symbol. It stays open while the symbol is written as its
    // last field, and is ended at the bottom.
    if (symbol->is_reference_) {
        start_("CIMSymbolReference");
        field_("name", symbol->name_);
        writer_.add_field_name("symbol");
    }
    if (type == Symbol_type::text) {
        // The cast holds because `get_written_type` returns text only after checking the type of
        // the first layer.
        const auto& text = static_cast<const Text_layer&>(*symbol->get_layer(0));
        // A text symbol is a single object without a list of layers, so the symbol's effects are
        // put in front of those of its layer. Only the first layer is written.
        start_layer_("CIMTextSymbol", text, symbol->get_effects());
        write_text_content_(text);
    } else {
        write_multi_layer_symbol_(type == Symbol_type::point  ? "CIMPointSymbol"
                                  : type == Symbol_type::line ? "CIMLineSymbol"
                                                              : "CIMPolygonSymbol",
                                  *symbol);
    }
    if (symbol->is_reference_)
        writer_.end_object();
}

void JSON_CIM_exporter::write_multi_layer_symbol_(Name type, const Symbol& symbol) {
    start_(type);
    write_effects_(symbol.get_effects());
    start_array_("symbolLayers");
    // The layers are written from last to first, so three go out as 2, 1, 0. The test comes before
    // the decrement takes effect, which keeps the unsigned index valid and lets an empty symbol
    // pass without a round.
    for (std::size_t i = symbol.get_layer_count(); i-- > 0;)
        write_layer_(symbol.get_layer(i).get());
    writer_.end_array();
    writer_.end_object();
}

// Writes what all kinds of layers share and leaves the object open. Effects passed as `earlier`
// come before the layer's own, as the order of a chain matters.
void JSON_CIM_exporter::start_layer_(Name type, const Symbol_layer& layer,
                                     const Effect_chain::Effects& earlier) {
    start_(type);
    field_("name", layer.name_);
    // Written only when false, so a layer without this field is an enabled one.
    if (!layer.enabled_)
        writer_.add_pair("enable", false);
    field_("colorLocked", layer.color_locked_);
    // Joined in a copy, so that the layer itself isn't changed.
    Effect_chain::Effects effects = earlier;
    effects.insert(effects.end(), layer.get_effects().begin(), layer.get_effects().end());
    write_effects_(effects);
}

void JSON_CIM_exporter::write_box_(const Boxed_layer& layer) {
    set_field_("textPlacement", layer.text_placement_.get(), s_text_placements);
    set_field_("alignment", layer.alignment_.get(), s_alignments);
}

void JSON_CIM_exporter::write_layer_(const Symbol_layer* layer) {
    // Each branch also needs the part that the layer draws with: a fill without a pattern, a
    // stroke layer without a stroke or a marker layer without a marker matches none and is left
    // out whole. A null layer fails each cast and is left out too.
    if (const auto* fill = dynamic_cast<const Fill_layer*>(layer); fill && fill->pattern_) {
        start_layer_("CIMFill", *fill);
        pattern_field_(fill->pattern_);
        writer_.end_object();
    } else if (const auto* line = dynamic_cast<const Stroke_layer*>(layer); line && line->stroke_) {
        write_stroke_layer_(*line);
    } else if (const auto* mark = dynamic_cast<const Marker_layer*>(layer); mark && mark->marker_) {
        // A marker that is merely placed on the point is written as a marker of its own kind;
        // another placement needs the object for placed symbols, which has a field for it.
        if (mark->placement_ && mark->placement_->type_ != Property_set_type::on_point)
            write_placed_points_layer_(*mark);
        else
            write_marker_layer_(*mark);
    } else if (const auto* text = dynamic_cast<const Text_layer*>(layer)) {
        // There is no end of the object here because `write_text_content_` ends it.
        start_layer_("CIMTextLayer", *text);
        write_text_content_(*text);
    } else if (const auto* group = dynamic_cast<const Group_layer*>(layer)) {
        write_group_layer_(*group);
    }
}

void JSON_CIM_exporter::write_stroke_layer_(const Stroke_layer& layer) {
    start_layer_("CIMFilledStroke", layer);
    field_("width", layer.stroke_->width_);
    pattern_field_(layer.stroke_->pattern());
    fields_(*layer.stroke_, stroke_style_fields);
    writer_.end_object();
}

// The format has no texture pattern.
void JSON_CIM_exporter::pattern_field_(const std::shared_ptr<Pattern>& pattern) {
    // Returns before the name, so the field is missing altogether. The pattern must not be null.
    if (pattern->get_pattern_type() == Pattern_type::texture)
        return;
    writer_.add_field_name("pattern");
    if (const auto* solid = dynamic_cast<const Solid_pattern*>(pattern.get())) {
        start_("CIMSolidPattern");
        fields_(*solid, solid_pattern_fields);
    } else if (const auto* hatch = dynamic_cast<const Hatch_pattern*>(pattern.get())) {
        start_("CIMHatchPattern");
        if (hatch->has_lines())
            symbol_field_("lineSymbol", hatch->line_symbol());
        fields_(*hatch, hatch_pattern_fields);
    } else if (const auto* markers = dynamic_cast<const Marker_pattern*>(pattern.get())) {
        start_("CIMMarkerPattern");
        symbol_field_("symbol", markers->symbol_);
        set_field_("markerPlacement", markers->placement_.get(), s_CIM_marker_placements);
    } else if (const auto* gradient = dynamic_cast<const Gradient_pattern*>(pattern.get())) {
        start_("CIMGradientPattern");
        fields_(*gradient, gradient_pattern_fields);
        // The ramp is kept as JSON text and goes out unchanged. An empty one would leave the name
        // without a value.
        if (!gradient->color_ramp_.empty()) {
            writer_.add_field_name("colorRamp");
            writer_.add_JSON(gradient->color_ramp_, false);
        }
    } else {
        // Whatever is left is taken for a tiled pattern without a check, so a new class of pattern
        // needs a branch above this one.
        start_("CIMTiledPattern");
        fields_(static_cast<const Tiled_pattern&>(*pattern), tiled_pattern_fields);
    }
    writer_.end_object();
}

void JSON_CIM_exporter::write_marker_layer_(const Marker_layer& layer) {
    // Indexed by the marker's type, so the names must stay in the order of its enumerators.
    constexpr Name types[] = {"CIMSimpleMarker", "CIMVectorMarker", "CIMCharacterMarker",
                              "CIMPictureMarker"};
    const Marker& marker = *layer.marker_;
    start_layer_(types[static_cast<int>(marker.get_marker_type())], layer);
    fields_(marker, marker_size_fields);
    field_("rotateClockwise", marker.rotate_clockwise_);
    write_anchor_(marker);
    fields_(marker, marker_fields);
    write_box_(layer);

    if (const auto* simple = dynamic_cast<const Simple_marker*>(&marker)) {
        fields_(*simple, simple_marker_fields);
    } else if (const auto* vector = dynamic_cast<const Vector_marker*>(&marker)) {
        write_vector_marker_(*vector);
    } else if (const auto* character = dynamic_cast<const Character_marker*>(&marker)) {
        fields_(*character, character_font_fields);
        fill_symbol_field_(character->symbol_);
        fields_(*character, character_shape_fields);
    } else {
        // As with patterns, the last branch casts without a check and relies on the branches above
        // for the other kinds.
        write_picture_marker_(static_cast<const Picture_marker&>(marker));
    }
    writer_.end_object();
}

// A relative anchor stays relative, in percent where the reader would take it for that.
void JSON_CIM_exporter::write_anchor_(const Marker& marker) {
    const bool is_relative = marker.anchor_point_units_ == Marker::relative_units;
    Point_2D anchor = is_relative ? marker.anchor_point_ : marker.anchor_point();
    // Each coordinate is judged on its own: a relative anchor of (1.5, 0.5) becomes (150, 0.5),
    // because only values beyond 1 in size are turned into percent.
    for (double* coordinate : {&anchor.x, &anchor.y})
        if (is_relative && std::abs(*coordinate) > 1)
            *coordinate *= 100;
    const Geometry::Point point(anchor);
    geometry_field_("anchorPoint", &point);
}

void JSON_CIM_exporter::write_vector_marker_(const Vector_marker& marker) {
    const Geometry::Envelope frame(marker.frame_);
    // An empty frame is left out by `geometry_field_`.
    geometry_field_("frame", &frame);
    start_array_("markerGraphics");
    // Graphics keep their stored order, unlike the layers of a symbol. A graphic whose geometry or
    // symbol can't be written still gets its object, so the count stays the same.
    for (std::size_t i = 0; i < marker.get_graphic_count(); ++i) {
        start_("CIMMarkerGraphic");
        geometry_field_("geometry", marker.get_graphic_geometry(i).get());
        symbol_field_("symbol", marker.get_graphic_symbol(i));
        writer_.end_object();
    }
    writer_.end_array();
}

// A picture that was given as an image goes into a data URL.
void JSON_CIM_exporter::write_picture_marker_(const Picture_marker& marker) {
    // Encoding comes last in the condition, so it is done only for a marker without a URL that has
    // an image with data. If it fails, this field is not written.
    if (std::string base64; marker.url_.empty() && marker.image_ && marker.image_->has_data() &&
                            marker.image_->get_encoded_data(Raster::Encoder_type::png, base64))
        field_("url", "data:image/png;base64," + base64);
    fields_(marker, picture_marker_fields);
}

void JSON_CIM_exporter::write_placed_points_layer_(const Marker_layer& layer) {
    start_layer_("CIMPlacedPointSymbols", layer);
    start_array_("pointSymbols");
    // The marker goes back into a point symbol, as the only element of the array.
    write_multi_layer_symbol_("CIMPointSymbol", *get_point_symbol(layer.marker_));
    writer_.end_array();
    set_field_("pointSymbolPlacementEffect", layer.placement_.get(), s_CIM_marker_placements);
    // Size, rotation and angles appear a second time here, on the outer object, beside those of
    // the marker inside.
    fields_(*layer.marker_, placed_marker_fields);
    write_box_(layer);
    writer_.end_object();
}

// Also ends the object.
void JSON_CIM_exporter::write_text_content_(const Text_layer& layer) {
    using Vertical = Text_info::Vertical_alignment;
    const Font_info& font = layer.font_info_;
    // The layer holds the vertical alignment in another enumeration than the one the literals
    // belong to, so it is translated below. A value that is not bottom, top or baseline becomes
    // center.
    const Vertical vertical = layer.text_info_.vertical_alignment;

    field_("fontFamilyName", font.family_name);
    field_("fontStyleName", layer.font_style_name_);
    fill_symbol_field_(layer.fill_symbol_);
    enum_field_("horizontalAlignment", layer.text_info_.horizontal_alignment,
                s_text_horizontal_alignment);
    enum_field_("verticalAlignment",
                vertical == Vertical::bottom     ? Text_vertical_alignment::bottom
                : vertical == Vertical::top      ? Text_vertical_alignment::top
                : vertical == Vertical::baseline ? Text_vertical_alignment::baseline
                                                 : Text_vertical_alignment::center,
                s_text_vertical_alignment);
    enum_field_("textCase", layer.text_case_, s_text_case);
    enum_field_("textDirection", layer.text_direction_, s_text_direction);

    // Until a height is set, the font's size is another, and that is what the text is drawn in.
    pair_("height", static_cast<float>(layer.height_) == font.size ? layer.height_ : font.size);
    // Written with `pair_` so that a width of 0 is kept too, which `field_` could leave out.
    pair_("letterWidth", layer.letter_width_);
    // Both decorations are flags of the font, not members of the layer, which is why no table
    // holds them.
    field_("strikethrough", font.has_flag(Font_info::strikethrough));
    field_("underline", font.has_flag(Font_info::underline));
    fields_(layer, text_fields);
    write_box_(layer);
    writer_.end_object();
}

void JSON_CIM_exporter::write_group_layer_(const Group_layer& layer) {
    start_layer_("CIMGroupLayer", layer);
    start_array_("symbolLayers");
    // Children go out in their stored order, not reversed as in `write_multi_layer_symbol_`.
    // Groups inside groups are handled by the recursion through `write_layer_`.
    for (const auto& child : layer.get_layers())
        write_layer_(child.get());
    writer_.end_array();
    write_box_(layer);
    writer_.end_object();
}

} // namespace

// Each call uses a new exporter, as a writer holds one document. For a null symbol, or one that
// fits no type, the string stays unchanged.
void export_symbol_to_JSON(const std::shared_ptr<Symbol>& symbol, std::string& out) {
    JSON_CIM_exporter exporter;
    exporter.write_symbol(symbol);
    exporter.append_to(out);
}

// A null placement, or one without a name among the text placements, likewise adds nothing.
void export_text_placement_to_JSON(const std::shared_ptr<Text_placement>& placement,
                                   std::string& out) {
    JSON_CIM_exporter exporter;
    exporter.write_property_set(placement.get(), s_text_placements);
    exporter.append_to(out);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
