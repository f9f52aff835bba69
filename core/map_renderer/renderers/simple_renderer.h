#pragma once

#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Map_renderer {

// A simple renderer draws everything with one symbol.
class Simple_renderer final : public Renderer {
    struct Private_key {};

public:
    // With a clone of `symbol`; for null, with a default simple marker.
    static std::shared_ptr<Simple_renderer> create(const Symbol_ptr& symbol = nullptr);

    // Without a symbol.
    static std::shared_ptr<Simple_renderer> create_empty() {
        return std::make_shared<Simple_renderer>(Private_key{});
    }
    explicit Simple_renderer(Private_key) : Renderer(Renderer_type::simple) {}

    Renderer_ptr clone() const override { return std::make_shared<Simple_renderer>(*this); }
    std::string to_JSON() const override;

    // Shares the symbol; ignores null.
    const Symbol_ptr& symbol() const { return symbol_.symbol; }
    void set_symbol(Symbol_ptr symbol);

    const std::string& label() const { return label_; }
    void set_label(std::string label) { label_ = std::move(label); }
    const std::string& description() const { return description_; }
    void set_description(std::string description) { description_ = std::move(description); }

    Symbol_ptr get_symbol(const Graphic_base_ptr&) const override { return symbol(); }
    const Symbol_ptr& get_symbol(const Geodatabase::Cursor&, const Field_names&) const override {
        return symbol();
    }

    // Empty without a symbol.
    Geometry::Envelope_2D get_symbol_envelope() const override;
    void get_symbols_(std::vector<Symbol_ptr>& symbols) const override;

private:
    void read_JSON_(Common::JSON_parser& parser) override;

    std::string description_;
    std::string label_;
    Owned_symbol<Symbol> symbol_;
};

} // namespace Vorl_runtimecore::Map_renderer
