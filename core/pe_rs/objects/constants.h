#pragma once

// What a projection or a transformation method computes or loads once before it is used. Whoever
// fills the arrays and whoever reads them agree on their lengths.
struct pe_constants_t {
    // Owned; from pe_allocate_rtn.
    int* ivals = nullptr;
    float* fvals = nullptr;
    double* dvals = nullptr;
    // Not owned: the method that stores it (a grid) releases it in its unload function.
    void* data = nullptr;
};

// Null when there is no memory. All other functions accept null.
pe_constants_t* pe_constants_new();
void pe_constants_del(pe_constants_t* constants);

inline int pe_constants_p(const pe_constants_t* constants) {
    return constants != nullptr;
}
inline int* pe_constants_ivals(const pe_constants_t* constants) {
    return constants ? constants->ivals : nullptr;
}
inline float* pe_constants_fvals(const pe_constants_t* constants) {
    return constants ? constants->fvals : nullptr;
}
inline double* pe_constants_dvals(const pe_constants_t* constants) {
    return constants ? constants->dvals : nullptr;
}
inline void* pe_constants_data(const pe_constants_t* constants) {
    return constants ? constants->data : nullptr;
}

// The first three free the array that they replace.
void pe_constants_ivals_set(pe_constants_t* constants, int* values);
void pe_constants_fvals_set(pe_constants_t* constants, float* values);
void pe_constants_dvals_set(pe_constants_t* constants, double* values);
void pe_constants_data_set(pe_constants_t* constants, void* data);

// The constants status of a projected system or a transformation. The negative ones are final until
// the constants are unloaded.
inline constexpr int PE_CONSTANTS_NOT_LOADED = 0;
inline constexpr int PE_CONSTANTS_LOADED = 1;
inline constexpr int PE_CONSTANTS_NOT_NEEDED = 2;
inline constexpr int PE_CONSTANTS_FAILED = -1;
inline constexpr int PE_CONSTANTS_OUTSIDE_EXTENT = -2;
