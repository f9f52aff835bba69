/*
 * Wraps the dynamic loader: a name becomes a path, the path a handle, and the handle gives
 * addresses of symbols until it is closed.
 */
#include "core/pe_rs/factory/loadlib.h"

#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/paths.h"

#include <dlfcn.h>

struct pe_loadlib_t {
    void* handle;
};

pe_loadlib_t* pe_loadlib_open(const char* name) {
    if (!name || !*name)
        return nullptr;
    const std::string_view file = pe_path_basename(name);
    const bool bare = !pe_path_ext_get(name);
    char path[PE_PATH_MAX];
    // "defs" becomes "libdefs.so" and "folder/libdefs" becomes "folder/libdefs.so". `length` is
    // what the full path needs, so a path that was cut short is never opened.
    const int length = std::snprintf(path, sizeof path, "%.*s%s%s%s", int(file.data() - name), name,
                                     bare && !file.starts_with("lib") ? "lib" : "", file.data(),
                                     bare ? ".so" : "");
    pe_path_fix(path, 1);
    Pe_unique_ptr<pe_loadlib_t> library(length < PE_PATH_MAX ? pe_new<pe_loadlib_t>() : nullptr);
    // RTLD_NOW makes a library with unresolved symbols fail here and not at a later call.
    return library && (library->handle = dlopen(path, RTLD_NOW)) ? library.release() : nullptr;
}

void pe_loadlib_close(pe_loadlib_t* library, int unload) {
    if (library && unload)
        dlclose(library->handle);
    pe_delete(library);
}

void* pe_loadlib_address(const pe_loadlib_t* library, const char* symbol) {
    return library && symbol ? dlsym(library->handle, symbol) : nullptr;
}
