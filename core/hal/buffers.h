#pragma once

#include "core/hal/graphics_abstraction.h"
#include "core/hal/graphics_hardware_resource.h"

namespace Vorl_runtimecore::HAL {

// Bytes on the GPU. Its factory never returns null: a buffer that could not be allocated is not
// valid, and writing to it fails. Offsets and sizes are in bytes.
class Hardware_buffer : public Graphics_hardware_resource {
public:
    using Usage = Buffer_usage;

    virtual bool is_valid() const = 0;

    // False while locked, and for a range that does not lie in the buffer. With `discard`, all
    // other content becomes undefined, which spares waiting for draws that still read it.
    virtual bool set_data(const Device_ptr& device, const void* data, int offset, int size,
                          bool discard) = 0;

    // Maps the buffer, and lets `*out` point to the byte at `offset` until `unlock`. For a buffer
    // that is locked already, returns true and leaves `*out`.
    virtual bool lock(const Device_ptr& device, void** out, int offset, bool discard,
                      bool read_only) = 0;

    // False if the content was lost meanwhile.
    virtual bool unlock(const Device_ptr& device) = 0;

    virtual void unbind(const Device_ptr& device) = 0;
};

class Vertex_buffer : public Hardware_buffer,
                      public Id_generator<Vertex_buffer>,
                      public std::enable_shared_from_this<Vertex_buffer> {
public:
    static std::shared_ptr<Vertex_buffer> create(const Device_ptr& device, int size, Usage usage);

    void print(std::ostream& out) const override { print_(out, "Vertex_buffer", id()); }

    virtual int size() const = 0;

    // `initialize` and `resize` lose the content and fail while the buffer is locked. After a
    // failed allocation only `initialize` makes it valid again.
    virtual bool initialize(const Device_ptr& device, int size, Usage usage) = 0;
    virtual bool resize(const Device_ptr& device, int size) = 0;

    // Makes it the source of a stream of the Vertex_attributes enabled next, whose strides hold.
    bool bind(const Device_ptr& device, int stride, unsigned stream);

private:
    friend class Bind_helper;

    virtual void bind_(const Device_ptr& device, int stride, unsigned stream) = 0;
    virtual void bind_named_buffer_(const Device_ptr& device) = 0;
    virtual void un_bind_named_buffer_(const Device_ptr& device) = 0;
};

// Allocating, writing or locking an index buffer also binds it.
class Index_buffer : public Hardware_buffer,
                     public Id_generator<Index_buffer>,
                     public std::enable_shared_from_this<Index_buffer> {
public:
    using Index_type = Index_data_type;

    static constexpr int sizeof_index(Index_type type) {
        return type == Index_type::uint16 ? 2 : 4;
    }

    // `count` is a number of indices, not of bytes.
    static std::shared_ptr<Index_buffer> create(const Device_ptr& device, int count,
                                                Index_type type, Usage usage);

    void print(std::ostream& out) const override { print_(out, "Index_buffer", id()); }

    virtual int count() const = 0;
    virtual Index_type index_type() const = 0;

    // `initialize` and `resize` lose the content. `initialize` ends a lock, `resize` fails under
    // one.
    virtual bool initialize(const Device_ptr& device, int count, Index_type type, Usage usage) = 0;
    virtual bool resize(const Device_ptr& device, int count) = 0;

    bool bind(const Device_ptr& device);

private:
    friend class Bind_helper;

    virtual void bind_(const Device_ptr& device) = 0;
};

} // namespace Vorl_runtimecore::HAL
