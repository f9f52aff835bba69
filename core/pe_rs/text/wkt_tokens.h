#pragma once

// The two stages of reading well-known text: one element is split into tokens, and element readers
// build objects from those.

#include "core/pe_rs/objects/object.h"
#include "core/pe_rs/support/strings.h"

// DATUM["D",SPHEROID["S",1,0]] gives DATUM at level 0; D and SPHEROID at level 1; S, 1 and 0 at
// level 2. The tokens point into the record, so it cannot be copied.
struct pe_objtokens_t {
    pe_objtokens_t() = default;
    pe_objtokens_t(const pe_objtokens_t&) = delete;
    pe_objtokens_t& operator=(const pe_objtokens_t&) = delete;

    struct Token {
        const char* text;
        int level;
    };

    char text[PE_BUFFER_MAX];
    Token tokens[PE_TOKEN_MAX];
    int count;

    // What the tokenizer has to report; level 0 for nothing.
    int message_level;
    int message_number;
    char message_text[PE_MESSAGE_MAX];
};

// Fills `list` from the first element of `text` that has this keyword or, without one, from the
// element that the text starts with. Returns 0, possibly with a warning in the list, or -1.
int pe_objstring_to_tokens(pe_objtokens_t* list, const char* text, const char* keyword);

// The first place where `text` loosely holds `keyword` outside the quoted names of its elements, or
// null.
const char* pe_wkt_find_keyword(const char* text, const char* keyword);

// The type that a keyword stands for ("ELLIPSOID": PE_TYPE_SPHEROID), or 0.
int pe_wkt_keyword_type(const char* keyword);

// A new object of a type with a record, or PE_TYPE_UNIT, from the element whose keyword is token
// `start`; or null. `end`, unless null, gets the index after the element, also on failure.
pe_object_t* pe_object_from_tokens(int type, const pe_objtokens_t* list, const char* auth,
                                   int start, int* end, pe_err_t* err);

#define PE_ELEMENT_READER(t, flag)                                                                 \
    inline pe_object_t* pe_##t##_from_tokens(const pe_objtokens_t* list, const char* auth,         \
                                             int start, int* end, pe_err_t* err) {                 \
        return pe_object_from_tokens(flag, list, auth, start, end, err);                           \
    }
PE_TYPES_WITH_SYNONYMS(PE_ELEMENT_READER)
PE_TYPES_WITHOUT_CODE(PE_ELEMENT_READER)
PE_ELEMENT_READER(unit, PE_TYPE_UNIT)
PE_ELEMENT_READER(metadata, PE_TYPE_METADATA)
PE_ELEMENT_READER(authority, PE_TYPE_AUTHORITY)
PE_ELEMENT_READER(dispname, PE_TYPE_DISPNAME)
#undef PE_ELEMENT_READER
