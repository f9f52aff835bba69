#include "core/pe_rs/support/platform.h"

#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/numbers.h"

#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <string_view>

struct pe_mutex_t {
    std::recursive_mutex mutex;
    int depth = 0;
};

pe_mutex_t* pe_mutex_create() {
    return pe_new<pe_mutex_t>();
}

int pe_mutex_enter(pe_mutex_t* mutex) {
    if (mutex) {
        mutex->mutex.lock();
        ++mutex->depth;
    }
    return 0;
}

int pe_mutex_leave(pe_mutex_t* mutex) {
    if (mutex) {
        --mutex->depth;
        mutex->mutex.unlock();
    }
    return 0;
}

void pe_mutex_delete(pe_mutex_t* mutex) {
    while (mutex && mutex->depth > 0)
        pe_mutex_leave(mutex);
    pe_delete(mutex);
}

void pe_qsort(void* array, std::size_t count, std::size_t size, pe_compare_func compare) {
    if (count > 1)
        std::qsort(array, count, size, compare);
}

const void* pe_search(const void* key, const void* array, std::size_t count, std::size_t size,
                      int sorted, pe_compare_func compare) {
    for (std::size_t low = 0, high = count; low < high;) {
        const std::size_t probe = sorted ? (low + high) / 2 : low;
        const void* element = static_cast<const char*>(array) + probe * size;
        const int order = compare(key, element);
        if (order == 0)
            return element;
        if (sorted && order < 0)
            high = probe;
        else
            low = probe + 1;
    }
    return nullptr;
}

const char* pe_getenv(const char* name) {
    return std::getenv(name);
}

void pe_atexit(void (*routine)()) {
    std::atexit(routine);
}

void pe_odprintf(const char* format, ...) {
    char text[4095];
    std::va_list arguments;
    va_start(arguments, format);
    pe_vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    if (std::FILE* console = std::fopen("/dev/console", "w")) {
        std::fprintf(console, "%s%s", text, std::string_view(text).ends_with('\n') ? "" : "\n");
        std::fclose(console);
    }
}
