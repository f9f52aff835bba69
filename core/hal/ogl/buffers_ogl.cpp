/*
 * Keeps vertex and index data in OpenGL buffer objects, and caches the vertex array objects that
 * refer to them. The vertex and index classes bind their buffer through the device's `Bind_helper`
 * and then leave the work to `Buffer_object`, whose calls act on whatever is bound to its target.
 * A vertex buffer keeps weak references to the caches that use it, and has them drop their arrays
 * when its OpenGL object goes away. A buffer whose allocation failed in OpenGL has name 0, and
 * later writes and locks return false.
 */
#include "core/hal/ogl/buffers_ogl.h"

#include "core/hal/device.h"
#include "core/hal/left_objects.h"
#include "core/hal/ogl/gl_functions.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace Vorl_runtimecore::HAL {

namespace {

// OpenGL refuses the 0 of an unknown usage.
GLenum usage_hint(Buffer_usage usage) {
    switch (usage) {
    case Buffer_usage::static_read_write:
    case Buffer_usage::static_write:
        return GL_STATIC_DRAW;
    case Buffer_usage::dynamic_read_write:
    case Buffer_usage::dynamic_write:
        return GL_DYNAMIC_DRAW;
    case Buffer_usage::stream_read_write:
    case Buffer_usage::stream_write:
        return GL_STREAM_DRAW;
    }
    return 0;
}

GLenum map_access(Buffer_usage usage) {
    const bool reads = usage == Buffer_usage::static_read_write ||
                       usage == Buffer_usage::dynamic_read_write ||
                       usage == Buffer_usage::stream_read_write;
    return reads ? GL_READ_WRITE : GL_WRITE_ONLY;
}

void delete_vertex_array(GLuint name) {
    // Holds the name by value, so it does not depend on the map entry, which is about to go.
    Left_objects::free_or_leave([name] { glDeleteVertexArrays(1, &name); });
}

} // namespace

void Buffer_object::generate(Buffer_usage usage) {
    release();
    // Kept for later: the hint goes to OpenGL with the storage, and the access mode with each
    // mapping.
    usage_ = usage;
    glGenBuffers(1, &name_);
}

void Buffer_object::release() {
    if (name_ != 0)
        Left_objects::free_or_leave([name = name_] {
            glDeleteBuffers(1, &name); // also unmaps and unbinds it
        });
    // With name 0 a second release does nothing, and `bind` would unbind the target.
    name_ = 0;
    size_ = filled_ = 0;
    locked_ = false;
}

void Buffer_object::bind() const {
    glBindBuffer(target_, name_);
}

void Buffer_object::orphan_() {
    // New storage of the same size. Draws still under way keep the old one, so the driver need not
    // wait for them before the next write. The content is undefined afterwards.
    glBufferData(target_, size_, nullptr, usage_hint(usage_));
    filled_ = 0;
}

bool Buffer_object::allocate(std::int64_t size) {
    if (name_ == 0 || locked_)
        return false;
    // The size comes in 64 bits so that a product too large for int is seen here: 600,000,000
    // indices of 4 bytes are 2,400,000,000, above the limit of 2,147,483,647.
    if (size >= 0 && size <= std::numeric_limits<int>::max()) {
        // Set first, because `orphan_` allocates this many bytes.
        size_ = int(size);
        clear_gl_errors();
        orphan_();
        if (get_gl_error() == 0)
            return true;
    }
    release();
    return false;
}

bool Buffer_object::set_data(const void* data, int offset, int size, bool discard) {
    // Written as a subtraction, since `offset + size` could overflow. With 100 bytes and offset
    // 80, a size of 30 is more than the 20 left and is refused.
    if (name_ == 0 || locked_ || offset < 0 || size < 0 || size > size_ - offset)
        return false;
    if (size == 0)
        return true;
    clear_gl_errors();
    // Old storage is given up if nothing in it is still wanted. With 60 bytes filled, writing 60
    // at offset 0 replaces it; writing 40 keeps it, as bytes 40 to 59 must survive.
    if (filled_ > 0 && (discard || (offset == 0 && size >= filled_))) // else it is new
        orphan_();
    glBufferSubData(target_, offset, size, data);
    filled_ = std::max(filled_, offset + size);
    return get_gl_error() == 0;
}

bool Buffer_object::lock(void** out, int offset, bool discard, bool read_only) {
    if (locked_)
        return true;
    if (!out)
        return false;
    *out = nullptr;
    if (name_ == 0 || offset < 0 || offset > size_)
        return false;
    if (discard)
        orphan_();
    // Maps the whole buffer; the offset is added to the pointer afterwards.
    void* start = glMapBuffer(target_, read_only ? GL_READ_ONLY : map_access(usage_));
    if (!start)
        return false;
    // The caller may write anywhere in the mapping, so all of it counts as filled.
    if (!read_only)
        filled_ = size_;
    *out = static_cast<char*>(start) + offset;
    locked_ = true;
    return true;
}

bool Buffer_object::unlock() {
    // The flag is cleared even if OpenGL returns false, which means that the content was lost
    // while mapped. If nothing was locked, OpenGL is not called and the result is true.
    return !std::exchange(locked_, false) || glUnmapBuffer(target_);
}

Vertex_array_cache::~Vertex_array_cache() {
    for (const auto& entry : arrays_)
        delete_vertex_array(entry.second);
}

bool Vertex_array_cache::bind(const Key& key) {
    // One lookup both finds and inserts; the 0 is a placeholder until OpenGL gives a name.
    const auto [entry, is_new] = arrays_.try_emplace(key, 0);
    if (is_new)
        glGenVertexArrays(1, &entry->second);
    glBindVertexArray(entry->second);
    return is_new;
}

void Vertex_array_cache::drop_users_of(int vertex_buffer_id) {
    std::erase_if(arrays_, [&](const auto& entry) {
        if (std::ranges::count(entry.first.vertex_buffer_ids, vertex_buffer_id) == 0)
            return false;
        delete_vertex_array(entry.second);
        return true;
    });
}

std::shared_ptr<Vertex_buffer> Vertex_buffer::create(const Device_ptr& device, int size,
                                                     Usage usage) {
    // `initialize` uses `shared_from_this`, so a shared pointer must own the buffer first. Its
    // result is not passed on; callers can ask `is_valid`.
    const auto buffer = std::make_shared<Vertex_buffer_OGL>();
    buffer->initialize(device, size, usage);
    return buffer;
}

Vertex_buffer_OGL::Vertex_buffer_OGL() : buffer_(GL_ARRAY_BUFFER) {}

void Vertex_buffer_OGL::add_user(const std::shared_ptr<Vertex_array_cache>& cache) {
    // Removes dead caches and this one's earlier entry, so the list holds no duplicates.
    std::erase_if(users_, [&](const auto& user) { return user.expired() || user.lock() == cache; });
    users_.push_back(cache);
}

void Vertex_buffer_OGL::drop_vertex_arrays_() {
    // The list is emptied first. A cache that has died already deleted its arrays in its
    // destructor.
    for (const auto& user : std::exchange(users_, {}))
        if (const auto cache = user.lock())
            cache->drop_users_of(id());
}

Buffer_object& Vertex_buffer_OGL::bound_buffer_(const Device_ptr& device) {
    device->get_bind_helper().bind_named_vertex_buffer(shared_from_this());
    return buffer_;
}

bool Vertex_buffer_OGL::initialize(const Device_ptr& device, int size, Usage usage) {
    if (buffer_.is_locked())
        return false;
    drop_vertex_arrays_();
    // The OpenGL object is about to be replaced, so the helper must not go on taking this buffer
    // for the bound one.
    device->get_bind_helper().un_bind_named_vertex_buffer(shared_from_this());
    buffer_.generate(usage);
    return resize(device, size);
}

bool Vertex_buffer_OGL::resize(const Device_ptr& device, int size) {
    const bool allocated = bound_buffer_(device).allocate(size);
    // A resize keeps the name, so existing arrays stay usable. They are dropped if OpenGL failed
    // and `allocate` released the object; a refusal because of a lock leaves it valid.
    if (!is_valid())
        drop_vertex_arrays_();
    return allocated;
}

bool Vertex_buffer_OGL::set_data(const Device_ptr& device, const void* data, int offset, int size,
                                 bool discard) {
    return bound_buffer_(device).set_data(data, offset, size, discard);
}

bool Vertex_buffer_OGL::lock(const Device_ptr& device, void** out, int offset, bool discard,
                             bool read_only) {
    return bound_buffer_(device).lock(out, offset, discard, read_only);
}

bool Vertex_buffer_OGL::unlock(const Device_ptr& device) {
    return !buffer_.is_locked() || bound_buffer_(device).unlock();
}

void Vertex_buffer_OGL::unbind(const Device_ptr& device) {
    const auto self = shared_from_this();
    Bind_helper& cache = device->get_bind_helper();
    cache.un_bind_named_vertex_buffer(self);
    // Another buffer may have taken over the stream since, and must stay bound.
    if (bound_stream_ && cache.vertex_buffer(*bound_stream_) == self)
        cache.un_bind_vertex_buffer(*bound_stream_);
    bound_stream_.reset();
}

void Vertex_buffer_OGL::bind_(const Device_ptr& device, int, unsigned stream) {
    bound_buffer_(device);
    bound_stream_ = stream;
}

void Vertex_buffer_OGL::bind_named_buffer_(const Device_ptr&) {
    buffer_.bind();
}

void Vertex_buffer_OGL::un_bind_named_buffer_(const Device_ptr&) {
    glBindBuffer(GL_ARRAY_BUFFER, 0);
}

std::shared_ptr<Index_buffer> Index_buffer::create(const Device_ptr& device, int count,
                                                   Index_type type, Usage usage) {
    const auto buffer = std::make_shared<Index_buffer_ogl>();
    buffer->initialize(device, count, type, usage);
    return buffer;
}

Index_buffer_ogl::Index_buffer_ogl() : buffer_(GL_ELEMENT_ARRAY_BUFFER) {}

// Always tells OpenGL, whose binding changes with the vertex array object.
Buffer_object& Index_buffer_ogl::bound_buffer_(const Device_ptr& device) {
    // With the record cleared, the `bind` below reaches OpenGL even if this buffer was the last
    // one bound.
    device->get_bind_helper().un_bind_index_buffer();
    bind(device);
    return buffer_;
}

bool Index_buffer_ogl::initialize(const Device_ptr& device, int count, Index_type type,
                                  Usage usage) {
    // Must come before `resize`, which turns the count into bytes with it.
    index_type_ = type;
    buffer_.generate(usage);
    return resize(device, count);
}

bool Index_buffer_ogl::resize(const Device_ptr& device, int count) {
    return bound_buffer_(device).allocate(std::int64_t{count} * sizeof_index(index_type_));
}

bool Index_buffer_ogl::set_data(const Device_ptr& device, const void* data, int offset, int size,
                                bool discard) {
    // Offset and size are in bytes, not indices: the index at position 10 of a 16 bit buffer
    // starts at 20.
    return bound_buffer_(device).set_data(data, offset, size, discard);
}

bool Index_buffer_ogl::lock(const Device_ptr& device, void** out, int offset, bool discard,
                            bool read_only) {
    return bound_buffer_(device).lock(out, offset, discard, read_only);
}

bool Index_buffer_ogl::unlock(const Device_ptr& device) {
    return !buffer_.is_locked() || bound_buffer_(device).unlock();
}

void Index_buffer_ogl::unbind(const Device_ptr& device) {
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    device->get_bind_helper().un_bind_index_buffer();
}

void Index_buffer_ogl::bind_(const Device_ptr&) {
    buffer_.bind();
}

} // namespace Vorl_runtimecore::HAL
