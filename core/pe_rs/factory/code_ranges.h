#pragma once

#include "core/pe_rs/support/types.h"

// The blocks of codes that each authority issues for each type. Blocks of different types overlap,
// so a bare code often fits several. Newer systems lie outside them and are EPSG's.

// All types that have codes.
inline constexpr int PE_TYPE_CODED = 0x418FFFF;

struct pe_coderange_t {
    int first;
    int last;          // inclusive
    char authority[8]; // "EPSG", "VORL", or "CUSTOM" for the user's own
    char version[8];
};

// Ascending. A row with the codes -1 follows the last one.
struct pe_coderanges_t {
    int count;
    pe_coderange_t rows[10];
};

// Null for a family of types and for a type without codes.
const pe_coderanges_t* pe_factory_coderanges_tbl(int type);
// The block that holds a code, or null.
const pe_coderange_t* pe_factory_coderanges_tbl_entry(const pe_coderanges_t* table, int code);
const pe_coderange_t* pe_factory_coderanges_entry(int type, int code);
// Who issued the code of a known object: outside all blocks EPSG. Null for a type without codes.
const pe_coderange_t* pe_factory_coderanges_issuer(int type, int code);
int pe_factory_coderanges_check(const pe_coderanges_t* table, int code);
// Whether a code can name an object of a type or family.
int pe_factory_coderanges_check_type(int type, int code);
// The types in `mask` whose ranges hold the code.
int pe_factory_coderanges_mask(int mask, int code);
