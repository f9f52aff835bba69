/*
 * Routes the engine's allocations to the host's three routines or, while none are installed, to
 * the C library. The first allocation or reallocation sets a flag that freezes this choice.
 */
#include "core/pe_rs/support/memory.h"

#include <atomic>
#include <cstdlib>
#include <cstring>

namespace {

struct Memory_hooks {
    void* user = nullptr;
    pe_allocate_func allocate = nullptr;
    pe_reallocate_func reallocate = nullptr;
    pe_deallocate_func deallocate = nullptr;
};

constinit Memory_hooks memory_hooks;
constinit std::atomic<bool> allocation_started = false;

void note_allocation() {
    // Writing only once keeps the flag's cache line shared between threads.
    if (!allocation_started.load(std::memory_order_relaxed))
        allocation_started.store(true, std::memory_order_relaxed);
}

} // namespace

// The three are taken together and only before the first allocation, because a block must be
// released by the same family that made it. Otherwise a block from malloc could reach the host's
// `deallocate`.
void pe_memsetfunc(void* user, pe_allocate_func allocate, pe_reallocate_func reallocate,
                   pe_deallocate_func deallocate) {
    if (allocate && reallocate && deallocate && !allocation_started)
        memory_hooks = {user, allocate, reallocate, deallocate};
}

void pe_mem_set_exitrtn(void (*)(int)) {}

void* pe_allocate_rtn(std::size_t size) {
    // Noted before the attempt, so even an allocation that fails freezes the routines.
    note_allocation();
    return memory_hooks.allocate ? memory_hooks.allocate(memory_hooks.user, size)
                                 : pe_sysmem_malloc(size);
}

void* pe_reallocate_rtn(void* block, std::size_t size) {
    note_allocation();
    return memory_hooks.reallocate ? memory_hooks.reallocate(memory_hooks.user, block, size)
                                   : pe_sysmem_realloc(block, size);
}

void pe_deallocate_rtn(void* block) {
    if (memory_hooks.deallocate)
        memory_hooks.deallocate(memory_hooks.user, block);
    else
        pe_sysmem_free(block);
}

void* pe_memalloc(std::size_t size) {
    return pe_allocate_rtn(size);
}

void* pe_memrealloc(void* block, std::size_t size) {
    return pe_reallocate_rtn(block, size);
}

void pe_memdealloc(void* block) {
    pe_deallocate_rtn(block);
}

void* pe_sysmem_malloc(std::size_t size) {
    return std::malloc(size);
}

void* pe_sysmem_calloc(std::size_t count, std::size_t size) {
    return std::calloc(count, size);
}

void* pe_sysmem_realloc(void* block, std::size_t size) {
    return std::realloc(block, size);
}

void pe_sysmem_free(void* block) {
    std::free(block);
}

// The copy comes from malloc whatever routines are installed, so it belongs to `pe_sysmem_free`
// and not to `pe_memdealloc`.
char* pe_sysmem_strdup(const char* text) {
    return strdup(text);
}
