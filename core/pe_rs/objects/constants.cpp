/*
 * Creates and frees the record of constants and swaps its three owned arrays through one template.
 * Deletion runs the same setters with null, so the arrays go before the record; `data` is not
 * touched and must be released by its owner beforehand.
 */
#include "core/pe_rs/objects/constants.h"

#include "core/pe_rs/support/memory.h"

namespace {

template <class Value>
void replace_array(pe_constants_t* constants, Value* pe_constants_t::*member, Value* values) {
    // Without a record nothing takes over `values`; they stay with the caller.
    if (!constants)
        return;
    Value* old = std::exchange(constants->*member, values);
    // Storing the same pointer again must not free it, or the record would keep a dangling array.
    if (old && old != values)
        pe_deallocate_rtn(old);
}

} // namespace

pe_constants_t* pe_constants_new() {
    return pe_new<pe_constants_t>();
}

void pe_constants_del(pe_constants_t* constants) {
    pe_constants_ivals_set(constants, nullptr);
    pe_constants_fvals_set(constants, nullptr);
    pe_constants_dvals_set(constants, nullptr);
    pe_delete(constants);
}

void pe_constants_ivals_set(pe_constants_t* constants, int* values) {
    replace_array(constants, &pe_constants_t::ivals, values);
}

void pe_constants_fvals_set(pe_constants_t* constants, float* values) {
    replace_array(constants, &pe_constants_t::fvals, values);
}

void pe_constants_dvals_set(pe_constants_t* constants, double* values) {
    replace_array(constants, &pe_constants_t::dvals, values);
}

void pe_constants_data_set(pe_constants_t* constants, void* data) {
    if (constants)
        constants->data = data;
}
