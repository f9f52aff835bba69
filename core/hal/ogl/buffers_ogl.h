#pragma once

#include "core/hal/buffers.h"

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace Vorl_runtimecore::HAL {

// An OpenGL buffer object. What touches its storage expects it to be bound.
class Buffer_object {
public:
    explicit Buffer_object(unsigned target) : target_(target) {}
    Buffer_object(const Buffer_object&) = delete;
    Buffer_object& operator=(const Buffer_object&) = delete;
    ~Buffer_object() { release(); }

    unsigned name() const { return name_; }
    int size() const { return size_; }
    bool is_locked() const { return locked_; }

    // Replaces the object with a new one, unbound and without storage.
    void generate(Buffer_usage usage);
    void release();
    void bind() const;

    // Releases the object if OpenGL fails.
    bool allocate(std::int64_t size);

    bool set_data(const void* data, int offset, int size, bool discard);
    bool lock(void** out, int offset, bool discard, bool read_only);
    bool unlock();

private:
    void orphan_();

    unsigned target_;
    unsigned name_ = 0;
    Buffer_usage usage_ = Buffer_usage::dynamic_write;
    int size_ = 0;
    int filled_ = 0; // nothing has been written from here on
    bool locked_ = false;
};

// The vertex array objects of one layout.
class Vertex_array_cache {
public:
    struct Key {
        auto operator<=>(const Key&) const = default;

        std::vector<int> vertex_buffer_ids; // of the layout's streams
        std::uintptr_t base = 0;
    };

    Vertex_array_cache() = default;
    Vertex_array_cache(const Vertex_array_cache&) = delete;
    Vertex_array_cache& operator=(const Vertex_array_cache&) = delete;
    ~Vertex_array_cache();

    // Binds the key's object; true if that is a new one, which has still to be filled.
    bool bind(const Key& key);

    void drop_users_of(int vertex_buffer_id);

private:
    std::map<Key, unsigned> arrays_;
};

class Vertex_buffer_OGL final : public Vertex_buffer {
public:
    Vertex_buffer_OGL();
    ~Vertex_buffer_OGL() override { drop_vertex_arrays_(); }

    // The cache has an array object that refers to this buffer. It would keep the storage alive and
    // go on drawing from it, so it is dropped when the buffer dies or is made anew.
    void add_user(const std::shared_ptr<Vertex_array_cache>& cache);

    bool is_valid() const override { return buffer_.name() != 0; }
    int size() const override { return buffer_.size(); }
    bool initialize(const Device_ptr& device, int size, Usage usage) override;
    bool resize(const Device_ptr& device, int size) override;
    bool set_data(const Device_ptr& device, const void* data, int offset, int size,
                  bool discard) override;
    bool lock(const Device_ptr& device, void** out, int offset, bool discard,
              bool read_only) override;
    bool unlock(const Device_ptr& device) override;
    void unbind(const Device_ptr& device) override;

private:
    void bind_(const Device_ptr& device, int stride, unsigned stream) override;
    void bind_named_buffer_(const Device_ptr& device) override;
    void un_bind_named_buffer_(const Device_ptr& device) override;

    Buffer_object& bound_buffer_(const Device_ptr& device);
    void drop_vertex_arrays_();

    Buffer_object buffer_;
    std::optional<unsigned> bound_stream_;
    std::vector<std::weak_ptr<Vertex_array_cache>> users_;
};

class Index_buffer_ogl final : public Index_buffer {
public:
    Index_buffer_ogl();

    unsigned buffer_gl() const { return buffer_.name(); }

    bool is_valid() const override { return buffer_.name() != 0; }
    int count() const override { return buffer_.size() / sizeof_index(index_type_); }
    Index_type index_type() const override { return index_type_; }
    bool initialize(const Device_ptr& device, int count, Index_type type, Usage usage) override;
    bool resize(const Device_ptr& device, int count) override;
    bool set_data(const Device_ptr& device, const void* data, int offset, int size,
                  bool discard) override;
    bool lock(const Device_ptr& device, void** out, int offset, bool discard,
              bool read_only) override;
    bool unlock(const Device_ptr& device) override;
    void unbind(const Device_ptr& device) override;

private:
    void bind_(const Device_ptr& device) override;

    Buffer_object& bound_buffer_(const Device_ptr& device);

    Buffer_object buffer_;
    Index_type index_type_ = Index_type::uint32;
};

} // namespace Vorl_runtimecore::HAL
