/*
 * Tells OpenGL where the attributes of a shader program lie in the bound vertex buffers. Elements
 * are first grouped by stream and given their strides, then `initialize` finds their locations in
 * a program, and after that a draw stands between `enable_attributes` and `disable_attributes`.
 * Where vertex array objects exist, a cache keyed by base pointer and buffer ids spares a draw the
 * setup that an earlier one has recorded. Elsewhere the attributes are switched on and off
 * directly.
 */
#include "core/common/exception.h"
#include "core/hal/device.h"
#include "core/hal/ogl/buffers_ogl.h"
#include "core/hal/ogl/gl_functions.h"
#include "core/hal/ogl/shader_program_ogl.h"
#include "core/hal/vertex_attributes.h"

#include <algorithm>

namespace Vorl_runtimecore::HAL {

namespace {

[[noreturn]] void refuse_layout(std::string_view message) {
    throw Common::Invalid_argument_exception("Vertex_attributes_OGL::", message,
                                             Common::Library::hal);
}

// The binding of an index buffer belongs to the vertex array object. Ours have one only while they
// are bound: so none keeps a dead buffer's storage, and the device's cache holds across them.
void rebind_index_buffer(const Bind_helper& cache) {
    // If the device's cache has no index buffer, nothing is called, and a binding that the current
    // array object already has stays.
    if (const auto* buffer = static_cast<const Index_buffer_ogl*>(cache.index_buffer().get()))
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer->buffer_gl());
}

class Vertex_attributes_OGL final : public Vertex_attributes {
public:
    bool initialize(const Device_ptr& device,
                    const std::shared_ptr<Shader_program>& program) override {
        if (!program || !program->is_valid())
            return false;
        // Recorded array objects hold the locations of the former program, and their key does not
        // tell programs apart, so they have to go.
        reset_state(device);
        const auto* glsl = dynamic_cast<const Shader_program_OGL*>(program.get());
        bool found_all = true;
        int number = 0;
        for (auto& [stream, attributes] : attributes_by_stream_) {
            for (Attribute_data& attribute : attributes) {
                // Without a GLSL program the locations are counted, by ascending stream and then
                // in the order of the elements: two elements in stream 0 and one in stream 2 get
                // 0, 1 and 2.
                attribute.location =
                    glsl ? glGetAttribLocation(glsl->program_gl(), attribute.element.name.c_str())
                         : number++;
                // A missing name does not end the search: the others still get their locations,
                // and `enable_attributes_` passes over the negative one.
                found_all &= attribute.location >= 0;
            }
        }
        return found_all;
    }

    void enable_attributes(const Device_ptr& device, const void* base) override {
        Bind_helper& cache = device->get_bind_helper();
        // Even a layout without streams needs one bound buffer.
        if (cache.vertex_buffer_count() < std::max<std::size_t>(attributes_by_stream_.size(), 1))
            refuse_layout("set_vertex_elements ERROR, there are no bound vertex buffers!");
        key_.base = std::uintptr_t(base);
        key_.vertex_buffer_ids.clear();
        for (const auto& [stream, attributes] : attributes_by_stream_) {
            const auto buffer = cache.vertex_buffer(stream);
            if (!buffer || !buffer->is_valid())
                refuse_layout("enable_attributes ERROR, no valid buffer is bound to stream!");
            key_.vertex_buffer_ids.push_back(buffer->id());
        }
        if (!supports_vertex_array_objects())
            return enable_attributes_(cache);
        // True means that the attributes have yet to be set up; the array object now bound records
        // them for later draws with the same key.
        if (arrays_->bind(key_))
            enable_attributes_(cache);
        rebind_index_buffer(cache);
    }

    void disable_attributes(const Device_ptr& device) override {
        if (!supports_vertex_array_objects())
            return disable_attributes_();
        // The order matters. This takes the index buffer out of our array object while that is
        // still bound. After the return to the default one, its binding is cleared as well, since
        // `rebind_index_buffer` would leave an old one there if the cache has none.
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
        glBindVertexArray(0);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
        rebind_index_buffer(device->get_bind_helper());
    }

    void reset_state(const Device_ptr&) override {
        arrays_ = std::make_shared<Vertex_array_cache>();
    }

private:
    struct Attribute_data {
        Vertex_element element;
        unsigned stride;
        int location = -1;
    };

    bool set_vertex_elements(const Device_ptr&, const std::vector<Vertex_element>& elements,
                             const Strides& strides) override {
        if (elements.empty() || strides.empty())
            return false;
        // Built aside, so that a refused layout leaves the former one as it was.
        decltype(attributes_by_stream_) streams;
        for (const Vertex_element& element : elements) {
            if (unsigned(element.type) > unsigned(Vertex_element_type::identifier))
                return false;
            streams[element.stream].push_back({element, 0});
        }
        // Equal counts, together with the lookup of each stream below, ensure that elements and
        // strides name exactly the same streams.
        if (streams.size() != strides.size())
            refuse_layout("set_vertex_elements ERROR, number of elemnt streams does not mathc the "
                          "number of strides!");
        for (auto& [stream, attributes] : streams) {
            if (!strides.contains(stream))
                refuse_layout("set_vertex_elements ERROR, mismatched stream IDs between elements "
                              "and strides!");
            for (Attribute_data& attribute : attributes)
                attribute.stride = strides.at(stream);
        }
        attributes_by_stream_ = std::move(streams);
        return true;
    }

    void enable_attributes_(Bind_helper& cache) {
        for (const auto& [stream, attributes] : attributes_by_stream_) {
            const auto buffer = cache.vertex_buffer(stream);
            static_cast<Vertex_buffer_OGL&>(*buffer).add_user(arrays_);
            // glVertexAttribPointer takes its buffer from the current GL_ARRAY_BUFFER binding, so
            // this has to come before the pointers are set.
            cache.bind_named_vertex_buffer(buffer);
            for (const auto& [element, stride, location] : attributes) {
                if (location < 0)
                    continue;
                // Types from `color` on are read as unsigned bytes and normalized: 51 reaches the
                // shader as 51 / 255 = 0.2. A new type made of floats therefore has to stand
                // before `color` in the enumeration.
                const bool bytes = element.type >= Vertex_element_type::color;
                glEnableVertexAttribArray(location);
                glVertexAttribPointer(location, element.count, bytes ? GL_UNSIGNED_BYTE : GL_FLOAT,
                                      bytes, stride,
                                      reinterpret_cast<const void*>(key_.base + element.offset));
            }
        }
    }

    void disable_attributes_() {
        for (const auto& [stream, attributes] : attributes_by_stream_)
            for (const Attribute_data& attribute : attributes)
                if (attribute.location >= 0)
                    glDisableVertexAttribArray(attribute.location);
    }

    std::map<std::uint8_t, std::vector<Attribute_data>> attributes_by_stream_;
    std::shared_ptr<Vertex_array_cache> arrays_ = std::make_shared<Vertex_array_cache>();
    Vertex_array_cache::Key key_; // of the current draw; a member, so that a draw allocates nothing
};

} // namespace

std::shared_ptr<Vertex_attributes>
Vertex_attributes::create(const Device_ptr& device, const std::vector<Vertex_element>& elements,
                          const Strides& strides) {
    const std::shared_ptr<Vertex_attributes> layout = std::make_shared<Vertex_attributes_OGL>();
    layout->set_vertex_elements(device, elements, strides);
    return layout;
}

} // namespace Vorl_runtimecore::HAL
