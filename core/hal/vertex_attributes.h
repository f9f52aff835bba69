#pragma once

#include "core/hal/graphics_hardware_resource.h"

#include <cstdint>
#include <map>
#include <string>
#include <vector>

namespace Vorl_runtimecore::HAL {

class Shader_program;

// Where a program's attributes lie in the vertices of one or more buffers, its streams.
//
// A draw binds the buffers, enables the attributes, draws, and disables them.
class Vertex_attributes : public Graphics_hardware_resource,
                          public Id_generator<Vertex_attributes> {
public:
    enum class Vertex_element_type {
        // Floats.
        map_coord = 0,
        texture_coord = 1,
        vertex = 2,
        normal = 3,
        screen_coord = 4,

        // Bytes, which the program sees as 0 to 1.
        color = 5,
        identifier = 6,
    };

    struct Vertex_element {
        Vertex_element_type type;
        std::uint8_t stream;
        int count;        // of components, 1 to 4
        std::string name; // in the GLSL program
        unsigned offset;  // in bytes
    };

    // The size in bytes of each stream's vertices.
    using Strides = std::map<std::uint8_t, unsigned>;

    // Throws Invalid_argument_exception unless elements and strides name the same streams. Without
    // either, or with an unknown type, the layout is empty.
    static std::shared_ptr<Vertex_attributes> create(const Device_ptr& device,
                                                     const std::vector<Vertex_element>& elements,
                                                     const Strides& strides);

    void print(std::ostream& out) const override { print_(out, "Vertex_attributes", id()); }

    // Finds the attributes in a GLSL program; false if it lacks one, though the others are used. An
    // ARB program reads the elements as `vertex.attrib[0]` and so on, by stream, then as given.
    virtual bool initialize(const Device_ptr& device,
                            const std::shared_ptr<Shader_program>& program) = 0;

    // `base` is added to each offset. Throws Invalid_argument_exception unless each stream has a
    // valid buffer bound.
    virtual void enable_attributes(const Device_ptr& device, const void* base = nullptr) = 0;
    virtual void disable_attributes(const Device_ptr& device) = 0;

    // Drops what was cached for the buffers drawn so far.
    virtual void reset_state(const Device_ptr& device) = 0;

private:
    virtual bool set_vertex_elements(const Device_ptr& device,
                                     const std::vector<Vertex_element>& elements,
                                     const Strides& strides) = 0;
};

} // namespace Vorl_runtimecore::HAL
