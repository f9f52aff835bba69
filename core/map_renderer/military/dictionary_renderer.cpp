/*
 * Gives graphics their symbols by handing their attributes to a dictionary adapter, and writes and
 * reads its own settings as JSON. get_symbol stores the symbol it makes on the graphic, and
 * has_made can later recognise it by the id of its first part. The dictionary may be absent; then
 * no symbol is made and no JSON is written.
 */
#include "core/map_renderer/military/dictionary_renderer.h"

#include "core/common/ascii.h"
#include "core/common/report.h"
#include "core/map_renderer/military/dictionary_adapter.h"
#include "core/map_renderer/symbols/rest_json.h"

namespace Vorl_runtimecore::Map_renderer {

Dictionary_renderer::Dictionary_renderer(Private_key, Adapter_ptr dictionary,
                                         std::string field_name)
    : Renderer(Renderer_type::dictionary), dictionary_(std::move(dictionary)),
      field_name_(std::move(field_name)) {
    set_min_label_scale(0);
}

std::string Dictionary_renderer::dictionary_type() const {
    return dictionary_ ? dictionary_->name() : std::string();
}

// The adapter ends each part id with an underscore and the dictionary's name, so "K_mil2525c"
// matches a dictionary named "mil2525c". Comparing names rather than adapters also accepts symbols
// made through another adapter.
bool Dictionary_renderer::has_made(const Symbol_ptr& symbol) const {
    const auto* cim = dynamic_cast<const CIM_symbol*>(symbol.get());
    return dictionary_ && cim && !cim->parts().empty() &&
           cim->parts().front().id.ends_with('_' + dictionary_type());
}

// Every failure returns before set_symbol, so the graphic then keeps the symbol it had.
Symbol_ptr Dictionary_renderer::get_symbol(const Graphic_base_ptr& graphic) const {
    if (!dictionary_ || !graphic)
        return nullptr;
    const Values::Attribute_map& attributes = graphic->get_attributes_const_ref();
    if (!field_name_.empty() && !attributes.contains(field_name_))
        return nullptr;

    const auto symbol = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
    try {
        dictionary_->construct_cim_symbol(attributes, *symbol, symbol_scale_factor_);
    } catch (const std::exception& error) { // a layer has other graphics to draw
        Common::report("The dictionary has no symbol for a graphic: %s", error.what());
        return nullptr;
    }
    // The adapter skips parts it cannot import, so it can succeed and still leave the symbol
    // without any.
    if (symbol->parts().empty())
        return nullptr;
    graphic->set_symbol(symbol);
    return symbol;
}

bool Dictionary_renderer::uses_attribute(std::string_view name) const {
    return Common::Ascii::starts_with_ignoring_case(field_name_, name) ||
           Renderer::uses_attribute(name);
}

// The member names must stay the same as those read_JSON_ compares with, or a setting is lost
// between writing and reading.
std::string Dictionary_renderer::to_JSON() const {
    if (!dictionary_)
        return {};
    auto json = Rest_json::begin_object("dictionary");
    Rest_json::write_text(json, "description", description_);
    Rest_json::write_text(json, "dictionaryType", dictionary_->name());
    Rest_json::write_text(json, "field", field_name_);
    Rest_json::write_number(json, "symbolScaleFactor", symbol_scale_factor_);
    json.add_pair("labelsVisible", labels_visible());
    Rest_json::write_number(json, "minLabelScale", min_label_scale());
    Rest_json::write_number(json, "maxLabelScale", max_label_scale());
    return Rest_json::end_object(json);
}

// Each member is handled by itself, so their order does not matter, and a setting whose member is
// absent keeps its value.
void Dictionary_renderer::read_JSON_(Common::JSON_parser& parser) {
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "description") {
            description_ = parser.current_string();
        } else if (name == "dictionaryType") {
            const auto dictionary =
                Dictionary_adapter::Dictionary::get_instance_by_name(parser.current_string(), "");
            // This replaces the current dictionary even on failure: one without a registered rule
            // engine leaves null, and get_symbol then gives no symbols.
            dictionary_ = Dictionary_adapter::is_compatible_dictionary(dictionary)
                              ? Dictionary_adapter::create(dictionary)
                              : nullptr;
        } else if (name == "field") {
            field_name_ = parser.current_string();
        } else if (name == "symbolScaleFactor") {
            symbol_scale_factor_ = parser.current_double_value();
        } else if (name == "labelsVisible") {
            // Only a literal false hides the labels; null or 0 would show them.
            set_labels_visible(parser.current_token() != Common::JSON_token::value_false);
        } else if (name == "minLabelScale") {
            set_min_label_scale(parser.current_double_value());
        } else if (name == "maxLabelScale") {
            set_max_label_scale(parser.current_double_value());
        }
    });
}

} // namespace Vorl_runtimecore::Map_renderer
