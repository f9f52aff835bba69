// The factories of Symbol, which have to know all of its kinds.

#include "core/map_renderer/symbols/symbol.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/symbols/fill_symbols.h"
#include "runtime_qt/symbols/symbols/text_symbol.h"

namespace VorlRuntimeQt {

namespace {

// Each row ties a public type to the "type" text of its JSON and to a maker of a default symbol.
// `create` searches by type, `read_symbol` by text.
struct Symbol_kind {
    SymbolType type;
    const char* literal;
    Symbol (*make)();
};

// Returning a Kind as a Symbol cuts it down to its base, which loses nothing as long as the
// derived classes add no state.
template <class Kind>
Symbol default_symbol_of() {
    return Kind();
}

// A kind without a row comes out null from both `create` and `read_symbol`, as composites and
// picture fills do.
constexpr Symbol_kind symbol_kinds[] = {
    {SymbolType::PictureMarkerSymbol, "vorlPMS", default_symbol_of<PictureMarkerSymbol>},
    {SymbolType::SimpleLineSymbol, "vorlSLS", default_symbol_of<SimpleLineSymbol>},
    {SymbolType::SimpleFillSymbol, "vorlSFS", default_symbol_of<SimpleFillSymbol>},
    {SymbolType::SimpleMarkerSymbol, "vorlSMS", default_symbol_of<SimpleMarkerSymbol>},
    {SymbolType::MultiLayerSymbol, "CIM", default_symbol_of<MultiLayerSymbol>},
    {SymbolType::TextSymbol, "vorlTS", default_symbol_of<TextSymbol>},
};

// Both are the same object.
Symbol read_symbol(const QVariantMap& json, const QString& text) {
    // A missing "type" gives an empty text, which fits no row and ends in a null symbol.
    const QString literal = json.value(QStringLiteral("type")).toString();
    for (const Symbol_kind& kind : symbol_kinds) {
        // A multi-layer symbol writes the type of its CIM symbol, such as "CIMPointSymbol".
        if (literal.compare(QLatin1String(kind.literal), Qt::CaseInsensitive) == 0 ||
            (kind.type == SymbolType::MultiLayerSymbol && literal.contains("CIM"))) {
            // `fromJson` does nothing without a core, so a default symbol comes first; members
            // that the text lacks keep its values.
            Symbol symbol = kind.make();
            symbol.fromJson(text);
            return symbol;
        }
    }
    return {};
}

} // namespace

Symbol Symbol::create(Core core) {
    if (!core)
        return {};
    // Taken before the core is moved away. A texture font counts as TextSymbol here and so passes
    // by the "vorlTS" row.
    const SymbolType type = rtc_type_to_symbol_type(core->type());
    if (std::ranges::find(symbol_kinds, type, &Symbol_kind::type) == std::end(symbol_kinds))
        return {};
    return Symbol(std::move(core));
}

Symbol Symbol::symbolFromJson(const QString& json) {
    QVariantMap map;
    // The map serves only to find the type; the symbol itself reads the original text.
    JSON_helper::load_JSON(map, json);
    return read_symbol(map, json);
}

Symbol Symbol::symbolFromVariantMap(const QVariantMap& json) {
    // The core reads text, so the map is written out first. Equal maps still give separate cores.
    return read_symbol(json, JSON_helper::variant_map_to_JSON(json));
}

} // namespace VorlRuntimeQt
