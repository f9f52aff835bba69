#pragma once

#include "core/geometry/model/geometry.h"
#include "core/map_renderer/symbols/symbol.h"
#include "core/values/attribute_map.h"
#include "core/values/time_extent.h"

#include <map>
#include <optional>

namespace Vorl_runtimecore::Map_renderer {

// What a member of a JSON object of attributes is read as. Any other number skips the member.
using Attribute_type = Variant::Type;
using Attribute_type_map = std::map<std::string, Attribute_type, std::less<>>;

// This is what a renderer sees of a graphic: its attributes, and its own symbol.
class Graphic_base {
public:
    virtual ~Graphic_base() = default;

    // Null leaves the choice to the layer's renderer.
    virtual const Symbol_ptr& symbol() const = 0;
    virtual void set_symbol(Symbol_ptr symbol) = 0;

    // Empty if there is none.
    const Variant& get_attribute(std::string_view name) const;

    // Nothing if there is none, and for a text that holds no number. Null counts as 0.
    std::optional<double> get_number(std::string_view name) const;

    Attribute_map get_attributes() const { return attributes_; }
    const Attribute_map& get_attributes_const_ref() const { return attributes_; }
    void set_attribute(std::string name, Variant value);
    void set_attributes(Attribute_map attributes) { attributes_ = std::move(attributes); }
    void remove_attribute(std::string_view name);

protected:
    Graphic_base() = default;
    Graphic_base(const Graphic_base&) = default;
    Graphic_base& operator=(const Graphic_base&) = default;

private:
    Attribute_map attributes_;
};

using Graphic_base_ptr = std::shared_ptr<Graphic_base>;

// A graphic is an object of the application on the map: a geometry, attributes, and how it shows.
//
// It has no lock; the container that holds it guards it. A copy has a symbol and a geometry of its
// own.
class Graphic : public Graphic_base {
public:
    // With `symbol`, the layer shows the selection by a symbol of its own.
    enum class Selection_draw_mode : std::int32_t { halo = 0, symbol = 1 };

    virtual std::shared_ptr<Graphic> clone() const = 0;

    // Given by the container; -1 outside of one.
    int id() const { return values_.id; }
    void set_id(int id) { values_.id = id; }

    const Symbol_ptr& symbol() const final { return symbol_.symbol; }
    const Symbol_ptr& query_symbol() { return symbol_.symbol; }
    Symbol_ptr symbol_copy() const { return clone_of(symbol()); }
    Symbol_type symbol_type() const { return symbol() ? symbol()->type() : Symbol_type::none; }

    // Shared, and never changed in place: other threads may be reading it. May be null.
    const std::shared_ptr<Geometry::Geometry>& geometry() const { return geometry_; }
    void set_geometry(std::shared_ptr<Geometry::Geometry> value) { geometry_ = std::move(value); }
    Geometry::Geometry_type geometry_type() const;

    // Higher ones are drawn later.
    int draw_index() const { return values_.draw_index; }
    virtual void set_draw_index(int index) = 0;

    bool visible() const { return values_.visible; }
    virtual void set_visible(bool visible) = 0;

    // Of the symbol's texts.
    bool text_visible() const { return values_.text_visible; }
    virtual void set_text_visible(bool visible) = 0;

    std::uint8_t alpha() const { return values_.alpha; }
    virtual void set_alpha(std::uint8_t alpha) = 0;

    bool selected() const { return values_.selected; }
    void set_selected(bool selected) { values_.selected = selected; }

    // Degrees clockwise, and a factor on the symbol's size.
    float orientation_angle() const { return values_.orientation_angle; }
    double scale_factor() const { return values_.scale_factor; }

    // Whether its sequences have to be built anew when the map's scale changes.
    bool is_scale_dependent() const { return scale_dependent_; }

    const std::string& info_template_name() const { return values_.info_template_name; }
    const std::string& info_template_string() const { return values_.info_template_string; }
    void set_info_template_name(std::string name) { values_.info_template_name = std::move(name); }
    void set_info_template_string(std::string text) {
        values_.info_template_string = std::move(text);
    }

    // The attributes as a JSON object.
    virtual std::string to_JSON() const = 0;

    // These replace the attributes, and nothing else.
    void from_JSON(std::string_view json, const Attribute_type_map& field_types);
    void from_JSON(Common::JSON_parser& parser, const Attribute_type_map& field_types);

    // The members of a JSON object; none for any other value. With field types, only nulls and the
    // members that they name are taken; without, each value's own kind decides. Throws what the
    // parser does, and Invalid_argument_exception for a malformed GUID.
    static Attribute_map attributes_from_JSON(std::string_view json,
                                              const Attribute_type_map& field_types);
    static Attribute_map attributes_from_JSON(Common::JSON_parser& parser,
                                              const Attribute_type_map& field_types);

    // The times in two attributes, plus `offset` milliseconds. With only one of them it is an
    // instant, with neither all time.
    Time_extent graphic_time(std::string_view start_field, std::string_view end_field,
                             std::int64_t offset) const;
    bool is_in_time_extent(const Time_extent& extent, std::string_view start_field,
                           std::string_view end_field, std::int64_t offset) const;

protected:
    struct Values {
        int id = -1;
        int draw_index = 0;
        std::string info_template_name;
        std::string info_template_string;
        bool visible = true;
        bool text_visible = true;
        bool selected = false;
        std::uint8_t alpha = 255;
        float orientation_angle = 0;
        float scale_factor = 1;
    };

    Graphic() = default;
    Graphic(const Graphic& other);
    Graphic& operator=(const Graphic& other);

    std::string attributes_to_JSON_() const;

    Values values_;
    bool scale_dependent_ = false; // belongs to the sequences, and so is not copied
    Owned_symbol<Symbol> symbol_;
    std::shared_ptr<Geometry::Geometry> geometry_;
};

} // namespace Vorl_runtimecore::Map_renderer
