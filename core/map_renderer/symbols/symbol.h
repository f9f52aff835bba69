#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/geometry/model/envelope_2d.h"
#include "core/map_renderer/view/symbol_styles.h"

#include <array>
#include <atomic>
#include <concepts>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Common {
class JSON_parser;
}

namespace Vorl_runtimecore::Cim_rasterizer {
class Overrides;
class Symbol;
} // namespace Vorl_runtimecore::Cim_rasterizer

namespace Vorl_runtimecore::Map_renderer {

using Cim_rasterizer::Color_RGBA;
using Cim_symbol_ptr = std::shared_ptr<Cim_rasterizer::Symbol>;

// CIM symbols in the order in which they are drawn, each with its overrides, which may be null. All
// threads share them, and drawing or measuring one fills its caches: do that with a clone.
using Cim_symbol_list =
    std::vector<std::pair<Cim_symbol_ptr, std::shared_ptr<Cim_rasterizer::Overrides>>>;

// A symbol says how a geometry looks, in the terms of the REST interface. It is drawn by way of a
// CIM symbol, its internal symbol, which is built when first needed and dropped by every change.
//
// Sizes are in points, angles in degrees clockwise. Any number of threads may draw and read a
// symbol that nobody changes. Symbols are copied by `clone`, and assigned within their own class.
class Symbol {
public:
    // For hit tests a symbol may be plainer than it is drawn: opaque, and without gaps.
    enum class Internal_symbol_use_case { drawing = 0, hit_testing = 1 };

    static constexpr int undefined_index = -1;

    virtual ~Symbol() = default;

    virtual std::shared_ptr<Symbol> clone() const = 0;

    // Reads the object at which the parser stands, or its root, and stops on the object's end.
    // Members that are null or missing leave their values as they are. Throws
    // Invalid_argument_exception and what the parser does; what was read until then stays.
    void from_JSON(Common::JSON_parser& parser) { read_JSON_(parser); }
    void from_JSON(std::string_view text);

    virtual std::string to_JSON() const = 0;

    Symbol_type type() const { return type_; }

    // Counts the symbols of the process. A copy has the index of its source.
    int index() const { return index_; }

    Color_RGBA color() const { return color_; }
    void set_color(Color_RGBA color) { change_(color_, color); }

    double reference_scale() const { return reference_scale_; }
    void set_reference_scale(double scale) { reference_scale_ = scale; }
    bool is_scale_dependent() const { return scale_dependent_; }
    void set_scale_dependent(bool dependent) { scale_dependent_ = dependent; }

    // Drops what was derived from the symbol's values.
    void set_dirty();

    // Never null; without layers if there is nothing to draw.
    Cim_symbol_ptr get_internal_symbol(Internal_symbol_use_case use_case) const;

    // Appends what draws this symbol, turned by a further `angle`.
    virtual void push_symbols(Cim_symbol_list& out, float angle,
                              Internal_symbol_use_case use_case) const;

    // How far the drawing reaches beyond its geometry. May be empty.
    virtual Geometry::Envelope_2D get_inflate_envelope() const;

    // At the screen's resolution.
    static float pixels_to_device_points(float pixels);
    static float device_points_to_pixels(float points);

protected:
    Symbol(Symbol_type type, Color_RGBA color) : color_(color), type_(type) {}
    Symbol(const Symbol& other);

    // Keeps the index and the type.
    Symbol& operator=(const Symbol& other);

    virtual void read_JSON_(Common::JSON_parser& parser) = 0;

    // Null if there is nothing to draw.
    virtual Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const = 0;

    // What `get_inflate_envelope` gives until the next change.
    virtual Geometry::Envelope_2D measure_reach_() const;

    // `overrides`, which may be null, and unless `angle` is 0 a rotation of the whole symbol.
    static std::shared_ptr<Cim_rasterizer::Overrides>
    with_rotation_(std::shared_ptr<Cim_rasterizer::Overrides> overrides, float angle);

    template <class Value>
    void change_(Value& field, const Value& value) {
        if (field == value)
            return;
        field = value;
        set_dirty();
    }

private:
    Cim_symbol_ptr cached_symbol_(Internal_symbol_use_case use_case) const;

    template <class Value, class Maker>
    Value cached_(std::optional<Value>& slot, Maker make) const;

    static inline std::atomic<int> s_symbol_index = 0;

    Color_RGBA color_;
    const Symbol_type type_;
    const int index_ = s_symbol_index++;
    double reference_scale_ = 0;
    bool scale_dependent_ = false;

    mutable std::mutex cache_mutex_;
    mutable std::array<std::optional<Cim_symbol_ptr>, 2> internal_symbols_;
    mutable std::optional<Geometry::Envelope_2D> reach_;
    unsigned change_count_ = 0;
};

using Symbol_ptr = std::shared_ptr<Symbol>;

// A clone of the symbol's own class; null for null.
template <std::derived_from<Symbol> Kind>
std::shared_ptr<Kind> clone_of(const std::shared_ptr<Kind>& symbol) {
    return symbol ? std::static_pointer_cast<Kind>(symbol->clone()) : nullptr;
}

// A member that holds a symbol, or none, and clones it when its owner is copied.
template <class Kind>
struct Owned_symbol {
    Owned_symbol() = default;
    Owned_symbol(const Owned_symbol& other) : symbol(clone_of(other.symbol)) {}
    Owned_symbol& operator=(const Owned_symbol& other) {
        symbol = clone_of(other.symbol);
        return *this;
    }

    std::shared_ptr<Kind> symbol;
};

} // namespace Vorl_runtimecore::Map_renderer
