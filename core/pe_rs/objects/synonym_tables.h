#pragma once

// `pe_obj_<type>_synonym_tbl_rtn()`: the built-in synonyms of each type that can have some.

#include "core/pe_rs/objects/object.h"
#include "core/pe_rs/support/synonyms.h"

#define PE_SYNONYM_TABLE(t, flag)                                                                  \
    inline const pe_synonym_tbl_t* pe_obj_##t##_synonym_tbl_rtn() {                                \
        return pe_synonym_tbl(flag);                                                               \
    }
PE_TYPES_WITH_SYNONYMS(PE_SYNONYM_TABLE)
#undef PE_SYNONYM_TABLE
