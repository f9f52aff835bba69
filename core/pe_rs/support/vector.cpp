/*
 * Keeps elements of one size side by side in a single block and moves them as raw bytes. The
 * public functions check their arguments and then work through the struct, whose `insert` is the
 * one place where a filled vector grows. Look-ups by key or index yield addresses inside the
 * block, and deletion by pointer turns such an address back into an index. Growth may move the
 * block, and insertion and deletion shift what follows, so these addresses do not outlast a
 * change.
 */
#include "core/pe_rs/support/vector.h"

#include "core/pe_rs/support/memory.h"

#include <climits>
#include <cstring>
#include <functional>

// `length` never exceeds `capacity`, and `data` stays null until the first successful `reserve`.
struct pe_vector_t {
    // The index is widened before multiplying, so that a large vector does not overflow int.
    // `at(length)`, one past the last element, serves as the end when sizes are worked out.
    char* at(int index) const { return data + std::size_t(index) * elemsize; }

    // `data` and `capacity` change together and only on success, so a failed call leaves the
    // vector usable. The first call passes a null `data`.
    bool reserve(int count) {
        void* larger = pe_reallocate_rtn(data, std::size_t(count) * elemsize);
        if (larger) {
            data = static_cast<char*>(larger);
            capacity = count;
        }
        return larger != nullptr;
    }

    int insert(int index, const void* element) {
        // The limit is tested by subtraction because `capacity + growth` itself could overflow.
        if (length == capacity &&
            (growth <= 0 || growth > INT_MAX - capacity || !reserve(capacity + growth)))
            return -1;
        // Opens a gap of one element. Putting 20 at index 1 of 10, 31, 50 moves two elements; at
        // the end nothing moves.
        std::memmove(at(index + 1), at(index), at(length) - at(index));
        std::memcpy(at(index), element, elemsize);
        ++length;
        return 0;
    }

    // pe_vector_create fills the first two fields by position, so their order matters.
    int elemsize;
    int growth;
    int capacity = 0;
    int length = 0;
    char* data = nullptr;
};

pe_vector_t* pe_vector_create(int elemsize, int capacity, int growth) {
    pe_vector_t* vector =
        elemsize > 0 ? pe_new<pe_vector_t>(pe_vector_t{elemsize, growth}) : nullptr;
    if (vector && capacity > 0 && !vector->reserve(capacity)) {
        // Without a block there is nothing but the struct to release.
        pe_delete(vector);
        return nullptr;
    }
    return vector;
}

// Frees the block, but not what the elements may point to, for they are mere bytes here.
void pe_vector_destroy(pe_vector_t* vector) {
    if (vector && vector->data)
        pe_deallocate_rtn(vector->data);
    pe_delete(vector);
}

// Keeps the block and its capacity for reuse.
void pe_vector_empty(pe_vector_t* vector) {
    if (vector)
        vector->length = 0;
}

int pe_vector_length(const pe_vector_t* vector) {
    return vector ? vector->length : 0;
}

int pe_vector_capacity(const pe_vector_t* vector) {
    return vector ? vector->capacity : 0;
}

int pe_vector_elemsize(const pe_vector_t* vector) {
    return vector ? vector->elemsize : 0;
}

int pe_vector_add(pe_vector_t* vector, const void* element) {
    return vector && element ? vector->insert(vector->length, element) : -1;
}

// Walks from the front to the first element not less than the key, so the vector must already be
// in the order of `compare`. The key is the first argument of `compare`.
int pe_vector_insert(pe_vector_t* vector, const void* key, const void* element,
                     pe_compare_func compare) {
    if (!vector || !key || !element || !compare)
        return -1;
    for (int i = 0; i < vector->length; ++i) {
        const int order = compare(key, vector->at(i));
        if (order <= 0)
            return order == 0 ? pe_vector_set(vector, i, element) : vector->insert(i, element);
    }
    return pe_vector_add(vector, element);
}

int pe_vector_set(pe_vector_t* vector, int index, const void* element) {
    void* place = pe_vector_get_ptr(vector, index);
    if (!place || !element)
        return -1;
    // `element` may point into the vector itself, even at `place`, which memmove permits.
    std::memmove(place, element, vector->elemsize);
    return 0;
}

int pe_vector_del(pe_vector_t* vector, int index) {
    void* place = pe_vector_get_ptr(vector, index);
    if (!place)
        return -1;
    // Closes the gap; for the last element the size is 0. The capacity stays.
    std::memmove(place, vector->at(index + 1), vector->at(vector->length) - vector->at(index + 1));
    --vector->length;
    return 0;
}

// The division rounds down to the element: with 4-byte elements, byte 7 belongs to index 1.
int pe_vector_del_ptr(pe_vector_t* vector, const void* inside_element) {
    const auto* byte = static_cast<const char*>(inside_element);
    // std::less orders unrelated pointers too, for which a plain `<` promises no result.
    constexpr std::less<const char*> before;
    if (!vector || before(byte, vector->data) || !before(byte, vector->at(vector->length)))
        return -1;
    return pe_vector_del(vector, int((byte - vector->data) / vector->elemsize));
}

void pe_vector_sort(pe_vector_t* vector, pe_compare_func compare) {
    if (vector && compare)
        pe_qsort(vector->data, vector->length, vector->elemsize, compare);
}

void* pe_vector_get(const pe_vector_t* vector, int index, void* out) {
    const void* element = pe_vector_get_ptr(vector, index);
    return element && out ? std::memcpy(out, element, vector->elemsize) : nullptr;
}

void* pe_vector_get_ptr(const pe_vector_t* vector, int index) {
    return vector && index >= 0 && index < vector->length ? vector->at(index) : nullptr;
}

void* pe_vector_find(const pe_vector_t* vector, const void* key, void* out, int sorted,
                     pe_compare_func compare) {
    const void* element = pe_vector_find_ptr(vector, key, sorted, compare);
    return element && out ? std::memmove(out, element, vector->elemsize) : nullptr;
}

// The result can be written to even though the vector is const; changing the part that `compare`
// reads may break the order that sorted searches rely on.
void* pe_vector_find_ptr(const pe_vector_t* vector, const void* key, int sorted,
                         pe_compare_func compare) {
    if (!vector || !key || !compare)
        return nullptr;
    return const_cast<void*>(
        pe_search(key, vector->data, vector->length, vector->elemsize, sorted, compare));
}

// A failed search gives null, which pe_vector_del_ptr turns into -1.
int pe_vector_find_del(pe_vector_t* vector, const void* key, int sorted, pe_compare_func compare) {
    return pe_vector_del_ptr(vector, pe_vector_find_ptr(vector, key, sorted, compare));
}
