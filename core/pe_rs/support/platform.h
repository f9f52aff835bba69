#pragma once

#include <cstddef>

// Locks, searching and services of the process. Engine code that needs no handle for them uses
// std::recursive_mutex and the standard algorithms.

// A recursive mutex in the engine's memory. Null is accepted everywhere.
struct pe_mutex_t;
pe_mutex_t* pe_mutex_create();
int pe_mutex_enter(pe_mutex_t* mutex);
int pe_mutex_leave(pe_mutex_t* mutex);
void pe_mutex_delete(pe_mutex_t* mutex); // also one that the calling thread still holds

// Orders like strcmp; a search passes the key first.
using pe_compare_func = int (*)(const void* key, const void* element);

void pe_qsort(void* array, std::size_t count, std::size_t size, pe_compare_func compare);
// An element equal to `key`, or null: the first one, or if `sorted` the first that bisection meets.
const void* pe_search(const void* key, const void* array, std::size_t count, std::size_t size,
                      int sorted, pe_compare_func compare);

const char* pe_getenv(const char* name);
void pe_atexit(void (*routine)());
// Writes a line to the system console, if that can be opened.
[[gnu::format(printf, 1, 2)]] void pe_odprintf(const char* format, ...);
