#pragma once

#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/cim_rasterizer/model/types.h"

#include <string>
#include <variant>

namespace Vorl_runtimecore::Cim_rasterizer {

class Text_transformation_cursor;
class Transformation_cursor;

// This is one setting's value. A copy shares the marker, symbol, pattern or placement that it
// refers to, and a clone has its own.
struct Property {
    std::variant<bool, std::int32_t, double, Color_RGBA, std::string, std::vector<double>,
                 std::shared_ptr<Marker>, std::shared_ptr<Symbol>, std::shared_ptr<Pattern>,
                 std::shared_ptr<Marker_placement>>
        value;

    Property clone() const;
};

// This holds the settings of an effect, a placement or an alignment: a type, and values under the
// indexes that property_indexes.h names for that type.
class Property_set {
public:
    using Entry = std::pair<std::int32_t, Property>;

    explicit Property_set(Property_set_type type = Property_set_type::unknown) : type_(type) {}
    Property_set(const Property_set&) = delete;
    Property_set& operator=(const Property_set&) = delete;
    virtual ~Property_set() = default;

    virtual std::unique_ptr<Property_set> create_instance() const;
    std::unique_ptr<Property_set> clone() const;

    // The target keeps the values that this set lacks.
    void copy_to(Property_set& target) const;

    // Entries stand in the order in which they were first set. Throws std::out_of_range.
    std::size_t get_property_count() const { return properties_.size(); }
    const Entry& get_property(std::size_t position) const;

    // Null if the index holds nothing.
    const Property* get_(std::int32_t index) const;
    void add_(std::int32_t index, Property value);

    // An index that holds nothing, or a value of another kind, gives zero, false or empty.
    template <class T>
    T get_as(std::int32_t index) const {
        const Property* property = get_(index);
        const T* value = property ? std::get_if<T>(&property->value) : nullptr;
        return value ? *value : T{};
    }
    template <class Enum>
    Enum get_as_enum(std::int32_t index) const {
        return static_cast<Enum>(get_as_integer(index));
    }
    bool get_as_boolean(std::int32_t index) const { return get_as<bool>(index); }
    std::int32_t get_as_integer(std::int32_t index) const { return get_as<std::int32_t>(index); }
    double get_as_double(std::int32_t index) const { return get_as<double>(index); }
    std::int32_t get_as_color(std::int32_t index) const { return get_as_integer(index); }
    Color_RGBA get_as_RGBA(std::int32_t index) const { return get_as<Color_RGBA>(index); }
    std::string get_as_string(std::int32_t index) const;
    std::vector<double> get_as_double_array(std::int32_t index) const;
    std::shared_ptr<Marker> get_as_marker(std::int32_t index) const;
    std::shared_ptr<Symbol> get_as_symbol(std::int32_t index) const;
    std::shared_ptr<Pattern> get_as_pattern(std::int32_t index) const;
    std::shared_ptr<Marker_placement> get_as_marker_placement(std::int32_t index) const;

    template <class Enum>
    void set_as_enum(std::int32_t index, Enum value) {
        set_as_integer(index, static_cast<std::int32_t>(value));
    }
    void set_as_boolean(std::int32_t index, bool value);
    void set_as_integer(std::int32_t index, std::int32_t value);
    void set_as_double(std::int32_t index, double value);
    void set_as_color(std::int32_t index, std::int32_t value) { set_as_integer(index, value); }
    void set_as_RGBA(std::int32_t index, Color_RGBA value);
    void set_as_string(std::int32_t index, std::string value);
    void set_as_double_array(std::int32_t index, std::vector<double> value);
    void set_as_marker(std::int32_t index, std::shared_ptr<Marker> value);
    void set_as_symbol(std::int32_t index, std::shared_ptr<Symbol> value);
    void set_as_pattern(std::int32_t index, std::shared_ptr<Pattern> value);
    void set_as_marker_placement(std::int32_t index, std::shared_ptr<Marker_placement> value);

    Property_set_type type_;

private:
    std::vector<Entry> properties_;
};

// This reshapes a geometry before it is drawn.
//
// `scale` is the number of geometry units in a point. A `window` that is not empty allows the
// effect to leave out or simplify what lies outside it. A result is valid until the cursor's next.
class Geometric_effect final : public Property_set {
public:
    using Property_set::Property_set;
    std::unique_ptr<Property_set> create_instance() const override;

    std::shared_ptr<Geometry_cursor> execute(Geometry_ptr geometry, double scale,
                                             const Envelope_2D& window = {}) const;
    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input, double scale,
                                             const Envelope_2D& window = {}) const;

    // How far the effect may move a geometry, in points; never negative.
    double get_inflate_size() const;
};

// This says where on a geometry markers stand. `scale` and `window` are as for an effect.
class Marker_placement final : public Property_set {
public:
    using Property_set::Property_set;
    std::unique_ptr<Property_set> create_instance() const override;

    std::shared_ptr<Transformation_cursor> execute(Geometry_ptr geometry, double scale,
                                                   const Envelope_2D& window = {}) const;
    std::shared_ptr<Transformation_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                                   double scale,
                                                   const Envelope_2D& window = {}) const;

    // How far from the geometry a marker may stand, in points; never negative.
    double get_inflate_size() const;
};

// This says where on a geometry a text stands.
class Text_placement final : public Property_set {
public:
    using Property_set::Property_set;
    std::unique_ptr<Property_set> create_instance() const override;

    // `symbol_envelope` is what the symbol's other layers cover around the anchor, in points.
    std::shared_ptr<Text_transformation_cursor>
    execute(const Geometry_ptr& geometry, const Envelope_2D& symbol_envelope, double scale) const;
};

// This sets a layer's box against that of the layer before it.
class Alignment final : public Property_set {
public:
    using Property_set::Property_set;
    std::unique_ptr<Property_set> create_instance() const override;

    // The shift in points that the drawing has worked out. It is not copied.
    Point_2D get_offset() const { return offset_; }
    void set_offset(double x, double y) { offset_ = {x, y}; }

private:
    Point_2D offset_{};
};

} // namespace Vorl_runtimecore::Cim_rasterizer
