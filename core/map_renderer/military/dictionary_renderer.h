#pragma once

#include "core/map_renderer/renderers/label_visibility_control.h"
#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Map_renderer {

class Dictionary_adapter;

// A dictionary renderer has a symbol dictionary build each graphic's symbol from its attributes. It
// draws no rows of tables. Its labels show at every scale at first.
class Dictionary_renderer final : public Renderer, public Label_visibility_control {
    struct Private_key {};

public:
    using Adapter_ptr = std::shared_ptr<Dictionary_adapter>;

    static std::shared_ptr<Dictionary_renderer> create(Adapter_ptr dictionary = nullptr,
                                                       std::string field_name = {}) {
        return std::make_shared<Dictionary_renderer>(Private_key{}, std::move(dictionary),
                                                     std::move(field_name));
    }
    Dictionary_renderer(Private_key, Adapter_ptr dictionary, std::string field_name);

    // The copy shares the dictionary.
    Renderer_ptr clone() const override { return std::make_shared<Dictionary_renderer>(*this); }

    // Empty without a dictionary. On reading, a "dictionaryType" that cannot be opened leaves none.
    std::string to_JSON() const override;

    // May be null; its type is then empty.
    const Adapter_ptr& dictionary() const { return dictionary_; }
    void set_dictionary(Adapter_ptr dictionary) { dictionary_ = std::move(dictionary); }
    std::string dictionary_type() const;

    const std::string& description() const { return description_; }
    void set_description(std::string description) { description_ = std::move(description); }

    // Unless it is empty, only graphics with an attribute of exactly this name get a symbol.
    const std::string& value_attribute_field_name() const { return field_name_; }
    void set_value_attribute_field_name(std::string name) { field_name_ = std::move(name); }

    // For point symbols.
    double symbol_scale_factor() const { return symbol_scale_factor_; }
    void multiply_symbol_scale_factor(double factor) { symbol_scale_factor_ *= factor; }

    // Whether a dictionary of the same type has made the symbol, if only before it went through
    // JSON.
    bool has_made(const Symbol_ptr& symbol) const;

    // The graphic keeps the symbol as its own, until somebody takes that away. What the dictionary
    // refuses gets none, with a line on standard error.
    Symbol_ptr get_symbol(const Graphic_base_ptr& graphic) const override;
    const Symbol_ptr& get_symbol(const Geodatabase::Cursor&, const Field_names&) const override {
        return no_symbol_();
    }

    bool uses_attributes(const Values::Attribute_map&) const override { return true; }
    bool uses_attribute(std::string_view name) const override;

    Geometry::Envelope_2D get_symbol_envelope() const override { return {0, 0, 0, 0}; }
    void get_symbols_(std::vector<Symbol_ptr>&) const override {}

private:
    void read_JSON_(Common::JSON_parser& parser) override;

    double symbol_scale_factor_ = 1;
    std::string description_;
    Adapter_ptr dictionary_;
    std::string field_name_;
};

} // namespace Vorl_runtimecore::Map_renderer
