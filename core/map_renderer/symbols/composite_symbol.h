#pragma once

#include "core/map_renderer/symbols/symbol_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// A composite symbol draws its members on one geometry, the first at the bottom. It shares them,
// also with its copies. It has no JSON form: reading and writing throw Not_implemented_exception.
class Composite_symbol final : public Symbol_2D {
    struct Private_key {};

public:
    static std::shared_ptr<Composite_symbol> create() {
        return std::make_shared<Composite_symbol>(Private_key{});
    }
    explicit Composite_symbol(Private_key)
        : Symbol_2D(Symbol_type::composite, Color_RGBA::white()) {}
    Composite_symbol(const Composite_symbol&) = default;

    // Throws like `add_symbol`.
    Composite_symbol& operator=(const Composite_symbol& other);

    Symbol_ptr clone() const override { return std::make_shared<Composite_symbol>(*this); }
    std::string to_JSON() const override;

    // Ignores null. Throws Invalid_argument_exception if this composite would lie inside itself.
    void add_symbol(Symbol_ptr symbol);

    const std::vector<Symbol_ptr>& get_symbols() const { return members_; }

    // The three mean the first member with that `index`, and give null or false without one.
    Symbol_ptr query_symbol(int index) const;
    bool remove_symbol(int index);
    bool remove_symbol(const Symbol_ptr& symbol) {
        return symbol && remove_symbol(symbol->index());
    }

    void push_symbols(Cim_symbol_list& out, float angle,
                      Internal_symbol_use_case use_case) const override;

    // Always holds the origin.
    Geometry::Envelope_2D get_inflate_envelope() const override;

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case) const override { return {}; }
    void check_not_inside_(const Symbol& symbol) const;

    std::vector<Symbol_ptr> members_;
};

} // namespace Vorl_runtimecore::Map_renderer
