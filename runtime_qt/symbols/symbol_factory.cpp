// The factories of Symbol, which have to know all of its kinds.

#include "core/map_renderer/symbols/symbol.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/fill_symbols.h"
#include "runtime_qt/symbols/text_symbol.h"

#include <algorithm>
#include <array>

namespace VorlRuntimeQt {

namespace {

struct Symbol_kind {
    SymbolType type;
    const char* literal;
    Symbol (*make)();
};

template <class Kind>
Symbol default_symbol_of() {
    return Kind();
}

constexpr Symbol_kind symbol_kinds[] = {
    {SymbolType::PictureMarkerSymbol, "vorlPMS", default_symbol_of<PictureMarkerSymbol>},
    {SymbolType::SimpleLineSymbol, "vorlSLS", default_symbol_of<SimpleLineSymbol>},
    {SymbolType::SimpleFillSymbol, "vorlSFS", default_symbol_of<SimpleFillSymbol>},
    {SymbolType::SimpleMarkerSymbol, "vorlSMS", default_symbol_of<SimpleMarkerSymbol>},
    {SymbolType::MultiLayerSymbol, "CIM", default_symbol_of<MultiLayerSymbol>},
    {SymbolType::TextSymbol, "vorlTS", default_symbol_of<TextSymbol>},
};

// The map and the text are the same object.
Symbol read_symbol(const QVariantMap& json, const QString& text) {
    const QString literal = json.value(QStringLiteral("type")).toString();
    for (const Symbol_kind& kind : symbol_kinds) {
        // A multi-layer symbol writes the type of its CIM symbol, such as "CIMPointSymbol".
        if (literal.compare(QLatin1String(kind.literal), Qt::CaseInsensitive) == 0 ||
            (kind.type == SymbolType::MultiLayerSymbol && literal.contains("CIM"))) {
            Symbol symbol = kind.make();
            symbol.fromJson(text);
            return symbol;
        }
    }
    return {};
}

// Only these are small, and have no picture that arrives later.
bool is_simple_symbol(const QVariantMap& json) {
    const QString type = json.value(QStringLiteral("type")).toString();
    return type == QLatin1String("vorlSMS") || type == QLatin1String("vorlSLS") ||
           type == QLatin1String("vorlSFS");
}

// QVariant itself takes 1 for "1".
bool are_identical(const QVariant& a, const QVariant& b) {
    const auto all_are = [](const auto& one, const auto& other) {
        return std::equal(one.begin(), one.end(), other.begin(), other.end(), are_identical);
    };
    if (a.userType() != b.userType())
        return false;
    if (a.userType() == QMetaType::QVariantList)
        return all_are(a.toList(), b.toList());
    if (a.userType() == QMetaType::QVariantMap)
        return a.toMap().keys() == b.toMap().keys() && all_are(a.toMap(), b.toMap());
    return a == b;
}

} // namespace

Symbol Symbol::create(Core core) {
    if (!core)
        return {};
    const SymbolType type = rtc_type_to_symbol_type(core->type());
    if (std::ranges::find(symbol_kinds, type, &Symbol_kind::type) == std::end(symbol_kinds))
        return {};
    return Symbol(std::move(core));
}

Symbol Symbol::symbolFromJson(const QString& json) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    return read_symbol(map, json);
}

// Scripts give each of thousands of graphics the same symbol, as a map of its own. As a core symbol
// that others hold is never changed, all can have one, with what is derived from it for drawing. It
// is held here too, or its only other holder would change it.
Symbol Symbol::symbolFromVariantMap(const QVariantMap& json) {
    struct Recent {
        QVariantMap json;
        Core core;
    };
    thread_local std::array<Recent, 8> recent;
    thread_local std::size_t oldest = 0;

    if (!is_simple_symbol(json))
        return read_symbol(json, JSON_helper::variant_map_to_JSON(json));
    for (const Recent& known : recent)
        if (known.core && are_identical(known.json, json))
            return Symbol(known.core);
    Symbol symbol = read_symbol(json, JSON_helper::variant_map_to_JSON(json));
    recent[oldest++ % recent.size()] = {json, symbol.core()};
    return symbol;
}

} // namespace VorlRuntimeQt
