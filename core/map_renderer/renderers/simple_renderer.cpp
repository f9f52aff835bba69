/*
 * Keeps one symbol with its texts, hands it out for any graphic or row, and reads and writes it as
 * JSON. The members that concern rotation go through the base class in both directions.
 */
#include "core/map_renderer/renderers/simple_renderer.h"

#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/symbols/symbol_2d.h"

namespace Vorl_runtimecore::Map_renderer {

std::shared_ptr<Simple_renderer> Simple_renderer::create(const Symbol_ptr& symbol) {
    auto renderer = create_empty();
    // The clone keeps later changes of the caller's symbol out of this renderer; `set_symbol`
    // alone would share it.
    renderer->set_symbol(symbol ? symbol->clone() : Symbol_2D::create(Symbol_type::simple_marker));
    return renderer;
}

void Simple_renderer::set_symbol(Symbol_ptr symbol) {
    if (symbol)
        symbol_.symbol = std::move(symbol);
}

Geometry::Envelope_2D Simple_renderer::get_symbol_envelope() const {
    return symbol() ? symbol()->get_inflate_envelope() : Geometry::Envelope_2D{};
}

void Simple_renderer::get_symbols_(std::vector<Symbol_ptr>& symbols) const {
    if (symbol())
        symbols.push_back(symbol());
}

std::string Simple_renderer::to_JSON() const {
    auto json = Rest_json::begin_object("simple");
    // The order of the writes is the order of the members in the text, which the round-trip test
    // compares exactly.
    Rest_json::write_nested(json, "symbol", symbol());
    Rest_json::write_text(json, "label", label_);
    Rest_json::write_text(json, "description", description_);
    write_rotation_(json);
    return Rest_json::end_object(json);
}

void Simple_renderer::read_JSON_(Common::JSON_parser& parser) {
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "symbol") {
            symbol_.symbol = Symbol_2D::create(parser);
            // A value that makes no symbol, such as {}, is refused, whereas a text without this
            // member leaves the symbol as it was.
            if (!symbol())
                Rest_json::refuse("Invalid JSON. simpleRenderer failed to create symbol");
        } else if (name == "label") {
            label_ = parser.current_string();
        } else if (name == "description") {
            description_ = parser.current_string();
        } else {
            // "type" ends up here too and is ignored.
            read_rotation_(name, parser);
        }
    });
}

} // namespace Vorl_runtimecore::Map_renderer
