#pragma once

#include "core/map_renderer/renderers/graphic.h"

#include <unordered_set>

namespace Vorl_runtimecore::Cim_rasterizer {
class Symbol_layer;
}

namespace Vorl_runtimecore::Common {
class JSON_object;
class JSON_string_writer;
} // namespace Vorl_runtimecore::Common

namespace Vorl_runtimecore::Geodatabase {
class Cursor;
}

namespace Vorl_runtimecore::Map_renderer {

class Layer;

enum class Renderer_type : std::int32_t {
    simple = 1,
    unique_value = 2,
    class_breaks = 3,
    dictionary = 4,
    temporal = 5,
};

// A renderer chooses the symbol and the angle of each graphic or row of a layer by its attributes.
//
// Any number of threads may use a renderer that nobody changes. Renderers are copied by `clone`.
class Renderer {
public:
    // Geographic angles run clockwise from north, arithmetic ones counter-clockwise from east.
    enum class Rotation_type : std::int32_t { geographic = 0, arithmetic = 1 };

    // The names of the fields that a row has, in lower case.
    using Field_names = std::unordered_set<std::string>;

    // With its defaults. Throws Invalid_argument_exception for an unknown type.
    static std::shared_ptr<Renderer> create(Renderer_type type);

    // The renderer that a REST object describes. Null, with the parser where it was, for anything
    // else than an object of a known "type". Throws what `from_JSON` does.
    static std::shared_ptr<Renderer> create(Common::JSON_parser& parser);
    static std::shared_ptr<Renderer> create(std::string_view json);

    // Throws Invalid_argument_exception for an unknown name.
    static Renderer_type type_from_string(std::string_view name);

    virtual ~Renderer() = default;

    virtual std::shared_ptr<Renderer> clone() const = 0;

    // Like those of Symbol.
    void from_JSON(Common::JSON_parser& parser) { read_JSON_(parser); }
    void from_JSON(std::string_view text);
    virtual std::string to_JSON() const = 0;

    Renderer_type type() const { return type_; }

    // Null if there is none to draw with. The second is for the cursor's current row.
    virtual Symbol_ptr get_symbol(const Graphic_base_ptr& graphic) const = 0;
    virtual const Symbol_ptr& get_symbol(const Geodatabase::Cursor& cursor,
                                         const Field_names& fields) const = 0;
    Symbol_ptr query_symbol(const Graphic_base_ptr& graphic) { return get_symbol(graphic); }

    // How far any of its symbols reaches beyond its geometry, in points.
    virtual Geometry::Envelope_2D get_symbol_envelope() const;

    // Whether a change of these attributes may change the drawing. A name counts if it is the
    // beginning of a field's, in any letter case.
    virtual bool uses_attributes(const Values::Attribute_map& attributes) const;
    virtual bool uses_attribute(std::string_view name) const;

    // Appends the names of the fields that it reads.
    virtual void query_required_fields(std::vector<std::string>& names) const;

    // For the layer, on taking the renderer and on giving it up.
    virtual void on_bind_to_layer(const std::shared_ptr<Layer>&) {}
    virtual void on_unbind_from_layer(const std::shared_ptr<Layer>&) {}

    // Append the symbols that it chooses from.
    virtual void get_symbols_(std::vector<Symbol_ptr>& symbols) const = 0;
    void query_symbols_(std::vector<Symbol_ptr>& symbols) { get_symbols_(symbols); }

    // Any other name than "arithmetic" stands for geographic.
    Rotation_type rotation_type() const { return rotation_type_; }
    void set_rotation_type(Rotation_type type) { rotation_type_ = type; }
    void set_rotation_type(std::string_view name);

    // The expression names fields in square brackets; the first holds the angle, and all else is
    // ignored. Throws Internal_error_exception for a bracket that is not closed.
    const std::string& rotation_expression() const { return rotation_expression_; }
    void set_rotation_expression(std::string expression);

    // Degrees clockwise, from 0 up to 360; 0 where the attribute is missing or no number.
    float evaluate_rotation_expression(const Graphic_base_ptr& graphic) const;
    float evaluate_rotation_expression(const Geodatabase::Cursor& cursor) const;

    // Gives the layers of its CIM symbols the drawing levels of a "symbolLayerDrawing" object, in
    // which the first one listed is on top.
    void set_symbol_layer_drawing_info(const std::shared_ptr<Common::JSON_object>& info);

    // The renderer with these levels: itself if it has them, or else a copy.
    static std::shared_ptr<Renderer>
    with_symbol_layer_drawing_info(const std::shared_ptr<Renderer>& renderer,
                                   const std::shared_ptr<Common::JSON_object>& info);

protected:
    explicit Renderer(Renderer_type type) : type_(type) {}
    Renderer(const Renderer&) = default;
    Renderer& operator=(const Renderer&) = delete;

    virtual void read_JSON_(Common::JSON_parser& parser) = 0;

    // The first reads the value of a member that is about rotation, and ignores all others.
    void read_rotation_(std::string_view name, Common::JSON_parser& parser);
    void write_rotation_(Common::JSON_string_writer& json) const;

    static const Symbol_ptr& no_symbol_();

private:
    using Level_of_layer = std::pair<std::shared_ptr<Cim_rasterizer::Symbol_layer>, int>;

    float symbol_angle_(float value) const;
    std::vector<Level_of_layer> listed_layers_(const Common::JSON_object& info) const;

    Renderer_type type_;
    Rotation_type rotation_type_ = Rotation_type::geographic;
    std::string rotation_expression_;
    std::vector<std::string> rotation_fields_;
};

using Renderer_ptr = std::shared_ptr<Renderer>;

} // namespace Vorl_runtimecore::Map_renderer
