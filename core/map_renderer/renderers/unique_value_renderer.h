#pragma once

#include "core/map_renderer/renderers/kept_classes.h"
#include "core/map_renderer/renderers/renderer.h"

#include <span>

namespace Vorl_runtimecore::Map_renderer {

// Stands in a class's values for an attribute that is null or missing. Where no class has it, one
// with the empty text in its place takes these.
inline constexpr std::string_view null_representation = "<Null>";

// This is one class of a unique value renderer. Its copies share the symbol.
struct Unique_value_info {
    // Whether each of its values fits the one at that place: as a text, or for a floating-point
    // number or a date, within one unit of the sixth decimal or of the last that is written.
    bool is_match(std::span<const Values::Variant> attributes) const;

    std::vector<std::string> values; // one for each field of the renderer
    Symbol_ptr symbol{};             // null draws nothing
    std::string description{};
    std::string label{};
};

// A unique value renderer sorts graphics and rows into classes by the values of some fields. The
// key of a class is its values, joined by the delimiter that held when it was added.
class Unique_value_renderer final : public Renderer {
    struct Private_key {};

public:
    static std::shared_ptr<Unique_value_renderer> create() {
        return std::make_shared<Unique_value_renderer>(Private_key{});
    }
    explicit Unique_value_renderer(Private_key) : Renderer(Renderer_type::unique_value) {}

    Renderer_ptr clone() const override;
    std::string to_JSON() const override;

    const std::vector<std::string>& attribute_fields() const { return attribute_fields_; }
    void set_attribute_fields(std::vector<std::string> names) {
        attribute_fields_ = std::move(names);
    }

    const std::string& field_delimiter() const { return field_delimiter_; }
    void set_field_delimiter(std::string delimiter) { field_delimiter_ = std::move(delimiter); }

    // For what fits no class. The setter shares the symbol, and ignores null.
    const Symbol_ptr& default_symbol() const { return default_symbol_.symbol; }
    void set_default_symbol(Symbol_ptr symbol);
    const std::string& default_label() const { return default_label_; }
    void set_default_label(std::string label) { default_label_ = std::move(label); }

    // Of several classes with one key, the first stays: with `replace_unique_value_info` too.
    void add_unique_value_info(Unique_value_info info);
    void replace_unique_value_info(Unique_value_info info) {
        add_unique_value_info(std::move(info));
    }
    void set_unique_value_infos(std::vector<Unique_value_info> infos);
    void remove_unique_value_infos(std::span<const std::string> values);

    // By their keys.
    const std::map<std::string, Unique_value_info>& unique_value_infos() const { return infos_; }

    // In the order of the keys, with clones of the symbols.
    std::vector<Unique_value_info> get_unique_value_infos() const;

    // The second throws Not_implemented_exception for a field of blobs, geometries or rasters.
    Symbol_ptr get_symbol(const Graphic_base_ptr& graphic) const override;
    const Symbol_ptr& get_symbol(const Geodatabase::Cursor& cursor,
                                 const Field_names& fields) const override;

    bool uses_attributes(const Values::Attribute_map&) const override { return true; }
    void query_required_fields(std::vector<std::string>& names) const override;
    void get_symbols_(std::vector<Symbol_ptr>& symbols) const override;

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Unique_value_info read_info_(Common::JSON_parser& parser) const;
    std::string key_of_(std::span<const std::string> values) const;
    const Symbol_ptr& symbol_for_(std::span<const Values::Variant> values) const;
    const Symbol_ptr* symbol_of_class_(std::span<const Values::Variant> values) const;

    Owned_symbol<Symbol> default_symbol_;
    std::string default_label_;
    std::string field_delimiter_ = ",";
    std::vector<std::string> attribute_fields_;
    std::map<std::string, Unique_value_info> infos_;
    Kept_classes kept_; // of the last JSON
};

} // namespace Vorl_runtimecore::Map_renderer
