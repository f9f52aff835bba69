#pragma once

// Shared libraries by name.
struct pe_loadlib_t;

// "folder/defs" stands for "folder/libdefs.so"; a name with an extension is taken as it is. Null on
// failure.
pe_loadlib_t* pe_loadlib_open(const char* name);
// Frees the handle; with `unload` 0 the library stays in the process.
void pe_loadlib_close(pe_loadlib_t* library, int unload);
void* pe_loadlib_address(const pe_loadlib_t* library, const char* symbol);
