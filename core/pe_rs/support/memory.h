#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <string>
#include <utility>
#include <vector>

// The engine takes its memory through three routines that the host may replace.

using pe_allocate_func = void* (*)(void* user, std::size_t size);
using pe_reallocate_func = void* (*)(void* user, void* block, std::size_t size);
using pe_deallocate_func = void (*)(void* user, void* block);

// Has no effect when a routine is null or the engine has already allocated.
void pe_memsetfunc(void* user, pe_allocate_func allocate, pe_reallocate_func reallocate,
                   pe_deallocate_func deallocate);
// The engine never ends the process, so the routine is not kept.
void pe_mem_set_exitrtn(void (*routine)(int));

// Like malloc, realloc and free: null when there is no memory.
void* pe_allocate_rtn(std::size_t size);
void* pe_reallocate_rtn(void* block, std::size_t size);
void pe_deallocate_rtn(void* block);

// The same for the engine's callers, who release what it hands them with `pe_memdealloc`.
void* pe_memalloc(std::size_t size);
void* pe_memrealloc(void* block, std::size_t size);
void pe_memdealloc(void* block);

// What serves while no routines are installed.
void* pe_sysmem_malloc(std::size_t size);
void* pe_sysmem_calloc(std::size_t count, std::size_t size);
void* pe_sysmem_realloc(void* block, std::size_t size);
void pe_sysmem_free(void* block);
char* pe_sysmem_strdup(const char* text);

// A new `T` in the engine's memory, or null. Release it with `pe_delete`.
template <class T, class... Arguments>
T* pe_new(Arguments&&... arguments) {
    void* block = pe_allocate_rtn(sizeof(T));
    return block ? new (block) T(std::forward<Arguments>(arguments)...) : nullptr;
}

template <class T>
void pe_delete(T* object) {
    if (object) {
        object->~T();
        pe_deallocate_rtn(object);
    }
}

struct Pe_deleter {
    template <class T>
    void operator()(T* object) const {
        pe_delete(object);
    }
};
template <class T>
using Pe_unique_ptr = std::unique_ptr<T, Pe_deleter>;

// Puts standard containers into the engine's memory. They throw std::bad_alloc, which the engine's
// entry points turn into their failure result.
template <class T>
struct Pe_allocator {
    using value_type = T;

    Pe_allocator() = default;
    template <class U>
    constexpr Pe_allocator(const Pe_allocator<U>&) noexcept {}

    T* allocate(std::size_t count) {
        if (void* block = pe_allocate_rtn(count * sizeof(T)))
            return static_cast<T*>(block);
        throw std::bad_alloc();
    }
    void deallocate(T* block, std::size_t) noexcept { pe_deallocate_rtn(block); }

    template <class U>
    bool operator==(const Pe_allocator<U>&) const noexcept {
        return true;
    }
};

using Pe_string = std::basic_string<char, std::char_traits<char>, Pe_allocator<char>>;
template <class T>
using Pe_vector = std::vector<T, Pe_allocator<T>>;
