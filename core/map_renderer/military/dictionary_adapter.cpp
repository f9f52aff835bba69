/*
 * Turns the JSON that a symbol dictionary gives for a set of attributes into drawable symbol
 * parts. The imported symbol of each part, with its label layers, comes from the caches, while the
 * label texts, which belong to one graphic, go beside it as overrides. That is why graphics can
 * share a cached drawing. A picture takes the same path through a temporary symbol.
 */
#include "core/map_renderer/military/dictionary_adapter.h"

#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/cim_rasterizer/model/overrides.h"
#include "core/common/ascii.h"
#include "core/common/report.h"
#include "core/map_renderer/military/symbol_draw_helper_dictionary.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Cim_rule_engine::Cim_rule_symbol;

// One damaged item must not keep the others from being drawn.
Cim_symbol_ptr import_dictionary_item(const std::string& json, const std::string& id) {
    Cim_symbol_ptr symbol;
    try {
        symbol = Cim_rasterizer::import_symbol_from_JSON(json);
    } catch (const std::exception&) {
        symbol = nullptr; // reported like JSON that is no symbol
    }
    if (!symbol)
        Common::report("Dictionary_renderer::construct_cim_symbol_ FAILED to create_ SymbolX for "
                       "id= %s, Inserted NULL",
                       id.c_str());
    return symbol;
}

// Null for a label that cannot be drawn. Overrides find the layer by the label's id.
std::shared_ptr<Cim_rasterizer::Symbol_layer>
build_label_layer(const Cim_rule_symbol::Label& label) {
    namespace Cim = Cim_rasterizer;
    const Cim_symbol_ptr lettering = import_dictionary_item(label.symbol_json, label.label_id);
    const auto placement = Cim::import_trelin_text_placement_from_JSON(label.placement_json);
    if (!lettering || !placement || lettering->get_layer_count() == 0)
        return nullptr;
    const Cim::Symbol_layers& layers = lettering->get_layers();

    // A lone text layer can carry the placement and the id itself. Anything else needs a group, so
    // that its layers are placed as one.
    if (const auto text = std::dynamic_pointer_cast<Cim::Text_layer>(layers.front());
        text && layers.size() == 1) {
        text->text_placement_ = placement;
        // This is only the dictionary's expression; construct_cim_symbol overrides it with the
        // text for each graphic.
        text->text_ = label.expression;
        text->identifier_ = label.label_id;
        return text;
    }
    const auto group = std::make_shared<Cim::Group_layer>();
    group->text_placement_ = placement;
    for (const auto& layer : layers)
        group->add_layer(layer);
    group->set_identifier(label.label_id);
    for (const auto& layer : layers) // an override does not pass from a group to its texts
        if (auto* text = dynamic_cast<Cim::Text_layer*>(layer.get()))
            text->identifier_ = label.label_id;
    return group;
}

} // namespace

std::shared_ptr<Dictionary_adapter> Dictionary_adapter::create(const std::string& type,
                                                               std::string folder) {
    // An empty folder stays empty, since a slash would turn it into the root; "a/b" becomes
    // "a/b/".
    if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\'))
        folder += '/';
    return create(Dictionary::get_instance_by_name(type, folder));
}

// The methods use dictionary_ without a check, so a null one has to stop here.
std::shared_ptr<Dictionary_adapter> Dictionary_adapter::create(Dictionary_ptr dictionary) {
    return dictionary ? std::make_shared<Dictionary_adapter>(Private_key{}, std::move(dictionary))
                      : nullptr;
}

// Only the dictionary's own name is lowered, so the listed name must itself be in lower case to
// match.
bool Dictionary_adapter::is_compatible_dictionary(const Dictionary_ptr& dictionary) {
    return dictionary && std::ranges::count(Dictionary::get_available_rule_engines(),
                                            Common::Ascii::to_lower(dictionary->name())) > 0;
}

// Needs cache_mutex_ to be held. The label layers become part of the cached symbol, so one item
// can need two entries: key "K" is kept as "+K" with labels and as "-K" without. A single entry
// would show labels on later parts or lose them on the first.
Cim_symbol_ptr Dictionary_adapter::labelled_symbol_(const std::string& key,
                                                    const Cim_rule_symbol& part) {
    // An item has labels only where it is the first part.
    return symbols_.get((part.labels().empty() ? '-' : '+') + key, [&] {
        const Cim_symbol_ptr symbol = import_dictionary_item(part.main_symbol_str(), key);
        for (const Cim_rule_symbol::Label& label : part.labels()) {
            // Label layers have a cache of their own by label id, so symbols with different keys
            // can share one.
            const auto& layer =
                label_layers_.get(label.label_id, [&] { return build_label_layer(label); });
            if (symbol && layer)
                symbol->add_layer(layer);
        }
        return symbol;
    });
}

void Dictionary_adapter::construct_cim_symbol(const Values::Attribute_map& attributes,
                                              CIM_symbol& symbol, double scale) {
    const bool is_point =
        symbol_attributes_to_geometry_type(attributes) == Geometry::Geometry::GEOMETRY_POINT;
    // This runs before the lock is taken, so the rule engine does not hold up threads that need
    // the caches. If it throws, nothing has been appended yet.
    const Dictionary::Symbol_parts parts = dictionary_->construct_cim_symbol(attributes);

    const std::lock_guard lock(cache_mutex_);
    for (const auto& [key, part] : parts) {
        Cim_symbol_ptr drawing = labelled_symbol_(key, *part);
        if (!drawing)
            continue;
        // New for each call, because the drawing is shared and must not take on the text of one
        // graphic.
        const auto texts = std::make_shared<Cim_rasterizer::Overrides>();
        for (const Cim_rule_symbol::Label& label : part->labels())
            texts->add_override(label.label_id, Cim_rasterizer::Overrides::text_index, label.text);
        // Dictionary_renderer::has_made relies on the name at the end of the id. Point symbols
        // keep to the screen and take the scale; all others follow the map and keep 1.
        symbol.append_symbol_part(
            {key + '_' + name(), std::move(drawing), texts,
             is_point ? Marker_angle_alignment::screen : Marker_angle_alignment::map,
             is_point ? float(scale) : 1});
    }
}

// A part that cannot be imported is left out of the picture, but an error of the rule engine
// passes to the caller.
std::shared_ptr<HAL::Image_ARGB_32>
Dictionary_adapter::get_symbol_image(const Values::Attribute_map& attributes, int width,
                                     int height) {
    const auto symbol = CIM_symbol::create(CIM_symbol::CIM_symbol_type::multi_part);
    construct_cim_symbol(attributes, *symbol, 1);
    return Symbol_draw_helper_dictionary::create_image(
        symbol_attributes_to_geometry_type(attributes), *symbol, width, height);
}

} // namespace Vorl_runtimecore::Map_renderer
