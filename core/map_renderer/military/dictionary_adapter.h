#pragma once

#include "core/cim_rule_engine/symbol_dictionary.h"
#include "core/map_renderer/symbols/cim_symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {
class Symbol_layer;
}

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Map_renderer {

// A dictionary adapter makes symbols and pictures of what a symbol dictionary gives as JSON, and
// reads each JSON only once. Any threads may use it.
class Dictionary_adapter {
    struct Private_key {};

public:
    using Dictionary = Cim_rule_engine::Symbol_dictionary;
    using Dictionary_ptr = std::shared_ptr<Dictionary>;
    using Geometry_ptr = Cim_rule_engine::Geometry_ptr;
    using Reference_ptr = Cim_rule_engine::Spatial_reference_ptr;

    // Over the process's dictionary of that type, which is opened from the folder unless it is open
    // already. Null if there is none.
    static std::shared_ptr<Dictionary_adapter> create(const std::string& type, std::string folder);
    static std::shared_ptr<Dictionary_adapter> create(Dictionary_ptr dictionary);
    Dictionary_adapter(Private_key, Dictionary_ptr dictionary)
        : dictionary_(std::move(dictionary)) {}

    static void register_rule_engine(const std::string& type,
                                     Cim_rule_engine::Rule_engine::Factory factory) {
        Dictionary::register_rule_engine(type, factory);
    }

    // Whether a rule engine is registered under its name in lower case.
    static bool is_compatible_dictionary(const Dictionary_ptr& dictionary);

    // Appends the parts to a multi-part symbol. `scale` holds for point symbols only. Throws what
    // the rule engine does.
    void construct_cim_symbol(const Values::Attribute_map& attributes, CIM_symbol& symbol,
                              double scale);

    // The symbol on a sample of its geometry, against nothing. Null unless both sides are 10 to
    // 10,000 pixels.
    std::shared_ptr<HAL::Image_ARGB_32> get_symbol_image(const Values::Attribute_map& attributes,
                                                         int width, int height);

    // The rest is as the dictionary has it.

    const std::string& name() const { return dictionary_->name(); }
    const std::string& version() const { return dictionary_->version(); }
    auto create_search() const { return dictionary_->create_search(); }

    Geometry::Geometry_type
    symbol_attributes_to_geometry_type(const Values::Attribute_map& attributes) const {
        return dictionary_->symbol_attributes_to_geometry_type(attributes);
    }
    Geometry_ptr get_derived_geometry_from_control_points(const Values::Attribute_map& attributes,
                                                          const Geometry_ptr& control_points,
                                                          const Reference_ptr& map) const {
        return dictionary_->get_derived_geometry_from_control_points(attributes, control_points,
                                                                     map);
    }
    Geometry_ptr get_control_points_from_geometry(const Values::Attribute_map& attributes,
                                                  const Geometry_ptr& geometry,
                                                  const Reference_ptr& map) const {
        return dictionary_->get_control_points_from_geometry(attributes, geometry, map);
    }
    bool get_symbol_attribute(const std::string& symbol_name, Dictionary::Database_field field,
                              std::string& value) const {
        return dictionary_->get_symbol_attribute(symbol_name, field, value);
    }
    bool get_symbol_attributes(const std::string& symbol_name,
                               std::span<const Dictionary::Database_field> fields,
                               Cim_rule_engine::Texts& values) const {
        return dictionary_->get_symbol_attributes(symbol_name, fields, values);
    }

private:
    // Null if the JSON is no symbol.
    Cim_symbol_ptr labelled_symbol_(const std::string& key,
                                    const Cim_rule_engine::Cim_rule_symbol& part);

    const Dictionary_ptr dictionary_;

    // What is in the caches never changes: whoever draws it draws a clone.
    std::mutex cache_mutex_;
    Cim_rule_engine::Bounded_cache<Cim_symbol_ptr> symbols_;
    Cim_rule_engine::Bounded_cache<std::shared_ptr<Cim_rasterizer::Symbol_layer>> label_layers_;
};

} // namespace Vorl_runtimecore::Map_renderer
