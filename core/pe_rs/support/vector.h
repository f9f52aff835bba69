#pragma once

#include "core/pe_rs/support/platform.h"

// A growable array of elements of one size, copied as bytes: the form in which the engine hands
// lists to its callers. Functions with an int result give 0, or -1 on failure; a null vector is
// accepted everywhere. Not synchronised.
struct pe_vector_t;

// A `growth` of 0 or less fixes the capacity. Null for an `elemsize` of 0 or without memory.
pe_vector_t* pe_vector_create(int elemsize, int capacity, int growth);
void pe_vector_destroy(pe_vector_t* vector);
void pe_vector_empty(pe_vector_t* vector);

int pe_vector_length(const pe_vector_t* vector);
int pe_vector_capacity(const pe_vector_t* vector);
int pe_vector_elemsize(const pe_vector_t* vector);

int pe_vector_add(pe_vector_t* vector, const void* element);
// Inserts before the first element greater than `key`, or replaces an equal one.
int pe_vector_insert(pe_vector_t* vector, const void* key, const void* element,
                     pe_compare_func compare);
int pe_vector_set(pe_vector_t* vector, int index, const void* element);
int pe_vector_del(pe_vector_t* vector, int index);
int pe_vector_del_ptr(pe_vector_t* vector, const void* inside_element);
void pe_vector_sort(pe_vector_t* vector, pe_compare_func compare);

// These copy into `out` and return it, or lend a pointer that holds until the vector next changes;
// null when there is no such element.
void* pe_vector_get(const pe_vector_t* vector, int index, void* out);
void* pe_vector_get_ptr(const pe_vector_t* vector, int index);
void* pe_vector_find(const pe_vector_t* vector, const void* key, void* out, int sorted,
                     pe_compare_func compare);
void* pe_vector_find_ptr(const pe_vector_t* vector, const void* key, int sorted,
                         pe_compare_func compare);
int pe_vector_find_del(pe_vector_t* vector, const void* key, int sorted, pe_compare_func compare);
