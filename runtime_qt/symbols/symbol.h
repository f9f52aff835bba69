#pragma once

#include "runtime_qt/geometry/geometry.h"

#include <QColor>
#include <QImage>
#include <QUrl>
#include <QVariantMap>

namespace Vorl_runtimecore::Map_renderer {
class Symbol;
enum class Symbol_type : std::int32_t;
} // namespace Vorl_runtimecore::Map_renderer

namespace VorlRuntimeQt {

namespace Core_renderer = Vorl_runtimecore::Map_renderer;

enum class SymbolType {
    Symbol = 0, // none
    MarkerSymbol = 1,
    LineSymbol = 2,
    FillSymbol = 3,
    Kind2048 = 4,
    MultiLayerSymbol = 5,
    CompositeSymbol = 6,
    SimpleMarkerSymbol = 7,
    PictureMarkerSymbol = 8,
    TextureFontMarkerSymbol = 9,
    TextSymbol = 10,
    SimpleLineSymbol = 11,
    SimpleFillSymbol = 12,
    PictureFillSymbol = 13,
};

// A symbol says how a geometry looks. It is a value: copies are cheap and independent, and may be
// handed to other threads. Its core symbol is cloned before a change if anybody else holds it, so
// what a graphic, a renderer or an outline was given stays as it is until it is assigned again.
//
// The classes derived from it add no state. Each is a view that can be made from any `Symbol`; on a
// symbol of another kind it reads like a null one and writes nothing. Sizes are in points, angles
// in degrees clockwise.
class Symbol {
public:
    using Core = std::shared_ptr<Core_renderer::Symbol>;

    // Null.
    Symbol() = default;

    // Shares `core`. Null for null, and for the kinds without a public class: composites and
    // picture fills.
    static Symbol create(Core core);

    // Null unless "type" is that of a public class, in any letter case, or of a CIM symbol. Throws
    // like `fromJson`.
    static Symbol symbolFromJson(const QString& json);
    static Symbol symbolFromVariantMap(const QVariantMap& json);

    bool isNull() const { return !core_; }
    SymbolType symbolType() const;
    SymbolType type() const { return symbolType(); }

    // Empty for a null symbol.
    QString toJson() const;
    QVariantMap toVariantMap() const;

    // Takes the members that the text has; a null symbol stays null. Throws the core's exceptions
    // for JSON that it refuses, and then has changed nothing.
    void fromJson(const QString& json);

    // Whether their JSON is the same; anchors, for example, are no part of that.
    bool operator==(const Symbol& other) const { return toJson() == other.toJson(); }

    // The symbol on a standard shape of the geometry's kind. Transparent for an empty geometry and
    // where it cannot be drawn; otherwise null for a null symbol.
    QImage createSymbolImage(const Geometry& geometry, int width, int height,
                             const QColor& background) const;

    // Pair by pair; none if the lists differ in length.
    static QList<QImage> createSymbolImages(const QList<Symbol>& symbols,
                                            const QList<Geometry>& geometries, int width,
                                            int height, const QColor& background);

    // Shared with other values and with drawing threads: whoever wants to change it clones it.
    const Core& core() const { return core_; }

    // 0 for what has no counterpart. Both of the core's kinds of text are a TextSymbol.
    static SymbolType rtc_type_to_symbol_type(Core_renderer::Symbol_type type);
    static Core_renderer::Symbol_type symbol_type_to_rtc_type(SymbolType type);

protected:
    // `typeIfNull` is the type that it reports without a core symbol.
    explicit Symbol(Core core, SymbolType typeIfNull = SymbolType::Symbol)
        : core_(std::move(core)), typeIfNull_(typeIfNull) {}

    // The core symbol, or null if it is no T.
    template <class T>
    const T* read() const {
        return dynamic_cast<const T*>(core_.get());
    }

    // What a getter of the core's class T gives; `otherwise` if the symbol is no T.
    template <class T, class Result>
    auto get(Result (T::*getter)() const, std::remove_cvref_t<Result> otherwise = {}) const {
        const T* const symbol = read<T>();
        return symbol ? (symbol->*getter)() : otherwise;
    }

    // Calls a setter of the core's class T on a symbol that nobody else holds, if it is a T.
    template <class T, class Parameter, class Value>
    void set(void (T::*setter)(Parameter), Value&& value) {
        if (T* const symbol = edit<T>())
            (symbol->*setter)(std::forward<Value>(value));
    }

    template <class T>
    T* edit() {
        return read<T>() ? static_cast<T*>(privateCore()) : nullptr;
    }

    // The file that a picture marker's image was loaded from, which the core does not know.
    QUrl localUrl_;

private:
    Core_renderer::Symbol* privateCore();

    Core core_;
    SymbolType typeIfNull_ = SymbolType::Symbol;
};

// A multi-layer symbol is described by CIM JSON, and has no properties of its own. Its JSON is that
// of its first part.
class MultiLayerSymbol : public Symbol {
public:
    // Without parts, and yet not null.
    MultiLayerSymbol();

    // Throws like `fromJson`.
    explicit MultiLayerSymbol(const QString& json) : MultiLayerSymbol() { fromJson(json); }
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Symbol)
