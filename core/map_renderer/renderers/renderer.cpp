/*
 * Holds what renderers have in common: turning symbols by an attribute, telling which fields they
 * need, and giving symbol layers their drawing levels. Setting the rotation expression extracts
 * its bracketed field names, and the evaluating methods later look up the first of them in a
 * graphic or a cursor row. Drawing levels come from a JSON list that is matched by name against
 * the layers of the renderer's symbols, and are then written into those layers, either in place or
 * in a copy.
 */
#include "core/map_renderer/renderers/renderer.h"

#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/ascii.h"
#include "core/common/json_object.h"
#include "core/map_renderer/renderers/row_attributes.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// By the name of a symbol followed by that of one of its layers.
std::map<std::string, int> drawing_levels_of(const Common::JSON_array& entries) {
    std::map<std::string, int> levels;
    // Levels count down, so that the first entry gets the highest. Entries without both names use
    // up no level, but a repeated pair does, and keeps its first one: A, A, B gives A 3 and B 1.
    int level = static_cast<int>(entries.size());
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const auto* entry = dynamic_cast<const Common::JSON_object*>(entries[i].get());
        if (entry && entry->has_pair("symbolReferenceName") && entry->has_pair("symbolLayerName"))
            levels.emplace(entry->get_string("symbolReferenceName") +
                               entry->get_string("symbolLayerName"),
                           level--);
    }
    return levels;
}

} // namespace

void Renderer::from_JSON(std::string_view text) {
    auto parser = Common::JSON_parser::borrowing(text);
    read_JSON_(parser);
}

const Symbol_ptr& Renderer::no_symbol_() {
    static const Symbol_ptr none;
    return none;
}

Geometry::Envelope_2D Renderer::get_symbol_envelope() const {
    std::vector<Symbol_ptr> symbols;
    get_symbols_(symbols);
    // Since this starts at the origin, the result takes in that point even if all symbols lie to
    // one side of it, and is that point alone if there are none.
    Geometry::Envelope_2D reach{0, 0, 0, 0};
    for (const Symbol_ptr& symbol : symbols)
        reach.merge(symbol->get_inflate_envelope());
    return reach;
}

bool Renderer::uses_attributes(const Values::Attribute_map& attributes) const {
    return std::ranges::any_of(attributes,
                               [this](const auto& entry) { return uses_attribute(entry.first); });
}

bool Renderer::uses_attribute(std::string_view name) const {
    std::vector<std::string> fields;
    query_required_fields(fields);
    return std::ranges::any_of(fields, [name](const std::string& field) {
        return Common::Ascii::starts_with_ignoring_case(field, name);
    });
}

void Renderer::query_required_fields(std::vector<std::string>& names) const {
    names.insert(names.end(), rotation_fields_.begin(), rotation_fields_.end());
}

void Renderer::set_rotation_type(std::string_view name) {
    rotation_type_ = name == "arithmetic" ? Rotation_type::arithmetic : Rotation_type::geographic;
}

void Renderer::set_rotation_expression(std::string expression) {
    rotation_expression_ = std::move(expression);
    // The fields are collected afresh, so "[A] + [B]" leaves A and B whatever was there before. If
    // a bracket throws, the new expression and the fields found ahead of it stay.
    rotation_fields_.clear();
    const std::string_view text = rotation_expression_;
    for (std::size_t open = text.find('['); open != text.npos; open = text.find('[', open + 1)) {
        const std::size_t close = text.find(']', open);
        if (close == text.npos)
            throw Common::Internal_error_exception(
                "There is no closing bracket to match the opening bracket of the renderer "
                "rotation expression.",
                Common::Library::map_renderer);
        const std::string_view name = text.substr(open + 1, close - open - 1);
        // The search for the closing bracket runs past further opening ones: "[A + [B]" gives the
        // name "A + [B", which is caught here.
        if (name.find('[') != name.npos)
            throw Common::Internal_error_exception(
                "the renderer rotation expression is missing a closing bracket.",
                Common::Library::map_renderer);
        rotation_fields_.emplace_back(name);
    }
}

// Arithmetic angles run counterclockwise from east, the result clockwise from north. So 30 becomes
// 90 - 30 = 60, and 120 becomes -30, which is brought into range as 330.
float Renderer::symbol_angle_(float value) const {
    const float angle = float(Geometry::Angle_utils::convert_to_360_range(
        rotation_type_ == Rotation_type::arithmetic ? 90 - double(value) : double(value)));
    return angle == 360 ? 0 : angle; // a float may round up to it
}

float Renderer::evaluate_rotation_expression(const Graphic_base_ptr& graphic) const {
    if (!graphic || rotation_fields_.empty())
        return 0;
    const std::optional<double> value = graphic->get_number(rotation_fields_.front());
    // A missing value gives 0 directly. Passing 0 through the conversion would give 90 for the
    // arithmetic type.
    return value ? symbol_angle_(float(*value)) : 0;
}

float Renderer::evaluate_rotation_expression(const Geodatabase::Cursor& cursor) const {
    if (rotation_fields_.empty())
        return 0;
    const std::optional<double> value = number_of_field(cursor, rotation_fields_.front());
    return value ? symbol_angle_(float(*value)) : 0;
}

// The two pairs may come in either order, because the type is applied only when an angle is
// evaluated.
void Renderer::read_rotation_(std::string_view name, Common::JSON_parser& parser) {
    if (name == "rotationType")
        set_rotation_type(parser.current_string_view());
    else if (name == "rotationExpression")
        set_rotation_expression(parser.current_string());
}

void Renderer::write_rotation_(Common::JSON_string_writer& json) const {
    // Without an expression the type is left out too, even if it was set.
    if (rotation_expression_.empty())
        return;
    json.add_pair("rotationType",
                  rotation_type_ == Rotation_type::arithmetic ? "arithmetic" : "geographic");
    json.add_pair("rotationExpression", std::string_view(rotation_expression_));
}

// Pairs each layer that the list names with its level, but changes nothing itself, so that callers
// can compare before they write. Layers that the list doesn't name are absent from the result.
std::vector<Renderer::Level_of_layer>
Renderer::listed_layers_(const Common::JSON_object& info) const {
    if (!info.has_pair("symbolLayers"))
        return {};
    const std::map<std::string, int> levels =
        drawing_levels_of(*info.get_JSON_array("symbolLayers"));

    std::vector<Symbol_ptr> symbols;
    get_symbols_(symbols);
    Cim_symbol_list drawn;
    for (const Symbol_ptr& symbol : symbols)
        symbol->push_symbols(drawn, 0, Symbol::Internal_symbol_use_case::drawing);
    std::vector<Level_of_layer> listed;
    for (const auto& [symbol, overrides] : drawn) {
        for (const auto& layer : symbol->get_layers()) {
            // A null layer is treated like a name that isn't found. The key has to be joined in
            // the same order as in the map: symbol name, then layer name.
            const auto level = layer ? levels.find(symbol->name_ + layer->name_) : levels.end();
            if (level != levels.end())
                listed.emplace_back(layer, level->second);
        }
    }
    return listed;
}

void Renderer::set_symbol_layer_drawing_info(const std::shared_ptr<Common::JSON_object>& info) {
    if (!info)
        return;
    for (const auto& [layer, level] : listed_layers_(*info))
        layer->index_ = level;
}

std::shared_ptr<Renderer>
Renderer::with_symbol_layer_drawing_info(const std::shared_ptr<Renderer>& renderer,
                                         const std::shared_ptr<Common::JSON_object>& info) {
    const auto has_level = [](const Level_of_layer& listed) {
        return listed.first->index_ == listed.second;
    };
    // This also holds if no layer is listed at all, so a copy is made only when at least one level
    // would change.
    if (!renderer || !info || std::ranges::all_of(renderer->listed_layers_(*info), has_level))
        return renderer;
    std::shared_ptr<Renderer> copy = renderer->clone();
    std::vector<Symbol_ptr> symbols;
    copy->query_symbols_(symbols);
    // This has to come before the levels are set: they are written into the layers themselves, and
    // any that the copy still shared would change in the original renderer too.
    for (const Symbol_ptr& symbol : symbols)
        if (auto* cim = dynamic_cast<CIM_symbol*>(symbol.get()))
            cim->own_parts();
    copy->set_symbol_layer_drawing_info(info);
    return copy;
}

} // namespace Vorl_runtimecore::Map_renderer
