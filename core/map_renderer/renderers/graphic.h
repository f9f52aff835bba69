#pragma once

#include "core/geometry/model/geometry.h"
#include "core/map_renderer/renderers/graphic_display.h"
#include "core/map_renderer/symbols/symbol.h"
#include "core/values/attribute_map.h"
#include "core/values/time_extent.h"

#include <map>
#include <optional>

namespace Vorl_runtimecore::Map_renderer {

// What a member of a JSON object of attributes is read as. Any other number skips the member.
using Attribute_type = Values::Variant::Type;
using Attribute_type_map = std::map<std::string, Attribute_type, std::less<>>;

// This is what a renderer sees of a graphic: its attributes, and its own symbol.
class Graphic_base {
public:
    virtual ~Graphic_base() = default;

    // Null leaves the choice to the layer's renderer.
    virtual const Symbol_ptr& symbol() const = 0;
    virtual void set_symbol(Symbol_ptr symbol) = 0;

    // Empty if there is none.
    const Values::Variant& get_attribute(std::string_view name) const;

    // Nothing if there is none, and for null and all else that is no number.
    std::optional<double> get_number(std::string_view name) const;

    Values::Attribute_map get_attributes() const { return attributes_; }
    const Values::Attribute_map& get_attributes_const_ref() const { return attributes_; }
    void set_attribute(std::string name, Values::Variant value);
    void set_attributes(Values::Attribute_map attributes) { attributes_ = std::move(attributes); }
    void remove_attribute(std::string_view name);

protected:
    Graphic_base() = default;
    Graphic_base(const Graphic_base&) = default;
    Graphic_base& operator=(const Graphic_base&) = default;

private:
    Values::Attribute_map attributes_;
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

    using Display = Graphic_display;
    const Display& display() const { return settings_.display; }
    virtual void set_display(const Display& display) = 0;

    int draw_index() const { return display().draw_index; }
    bool visible() const { return display().visible; }
    bool selected() const { return display().selected; }
    void set_draw_index(int index) { change_display_(&Display::draw_index, index); }
    void set_visible(bool visible) { change_display_(&Display::visible, visible); }
    void set_selected(bool selected) { change_display_(&Display::selected, selected); }

    // Given by the container; -1 outside of one.
    int id() const { return settings_.id; }
    void set_id(int id) { settings_.id = id; }

    const Symbol_ptr& symbol() const final { return symbol_.symbol; }
    const Symbol_ptr& query_symbol() { return symbol_.symbol; }
    Symbol_ptr symbol_copy() const { return clone_of(symbol()); }
    Symbol_type symbol_type() const { return symbol() ? symbol()->type() : Symbol_type::none; }

    // Shared, and never changed in place: other threads may be reading it. May be null.
    const std::shared_ptr<Geometry::Geometry>& geometry() const { return geometry_; }
    void set_geometry(std::shared_ptr<Geometry::Geometry> value) { geometry_ = std::move(value); }
    Geometry::Geometry_type geometry_type() const;

    // Of the symbol's texts.
    bool text_visible() const { return settings_.text_visible; }
    virtual void set_text_visible(bool visible) = 0;

    std::uint8_t alpha() const { return settings_.alpha; }
    virtual void set_alpha(std::uint8_t alpha) = 0;

    // Degrees clockwise, and a factor on the symbol's size.
    float orientation_angle() const { return settings_.orientation_angle; }
    double scale_factor() const { return settings_.scale_factor; }

    // Whether its sequences have to be built anew when the map's scale changes.
    bool is_scale_dependent() const { return scale_dependent_; }
    bool follows_zoom() const { return follows_zoom_; } // while the scale still changes, too

    const std::string& info_template_name() const { return settings_.info_template_name; }
    const std::string& info_template_string() const { return settings_.info_template_string; }
    void set_info_template_name(std::string name) {
        settings_.info_template_name = std::move(name);
    }
    void set_info_template_string(std::string text) {
        settings_.info_template_string = std::move(text);
    }

    // The attributes as a JSON object.
    virtual std::string to_JSON() const = 0;

    // These replace the attributes, and nothing else.
    void from_JSON(std::string_view json, const Attribute_type_map& field_types);
    void from_JSON(Common::JSON_parser& parser, const Attribute_type_map& field_types);

    // The members of a JSON object; none for any other value. With field types, only nulls and the
    // members that they name are taken; without, each value's own kind decides. Throws what the
    // parser does, and Invalid_argument_exception for a malformed GUID.
    static Values::Attribute_map attributes_from_JSON(std::string_view json,
                                                      const Attribute_type_map& field_types);
    static Values::Attribute_map attributes_from_JSON(Common::JSON_parser& parser,
                                                      const Attribute_type_map& field_types);

    // The times in two attributes, plus `offset` milliseconds. With only one of them it is an
    // instant, with neither all time. Null counts as 1970, so it doesn't show at all times.
    Values::Time_extent graphic_time(std::string_view start_field, std::string_view end_field,
                                     std::int64_t offset) const;
    bool is_in_time_extent(const Values::Time_extent& extent, std::string_view start_field,
                           std::string_view end_field, std::int64_t offset) const;

protected:
    struct Settings {
        int id = -1;
        Display display;
        std::string info_template_name;
        std::string info_template_string;
        bool text_visible = true;
        std::uint8_t alpha = 255;
        float orientation_angle = 0;
        float scale_factor = 1;
    };

    Graphic() = default;
    Graphic(const Graphic& other);
    Graphic& operator=(const Graphic& other);

    std::string attributes_to_JSON_() const;

    template <class Value>
    void change_display_(Value Display::*part, Value value) {
        Display changed = display();
        changed.*part = value;
        set_display(changed);
    }

    Settings settings_;
    bool scale_dependent_ = false; // this and the next belong to the sequences, and are not copied
    bool follows_zoom_ = false;
    Owned_symbol<Symbol> symbol_;
    std::shared_ptr<Geometry::Geometry> geometry_;
};

} // namespace Vorl_runtimecore::Map_renderer
