#pragma once

// Objects as well-known text, and back:
//
//   GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,298.257223563]],
//   PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433]]
//
// `auth` is a naming system ("EPSG", ...) whose spellings of names are to be written, or may be met
// when reading; null or empty for the engine's own. A double quote inside a name is doubled.

#include "core/pe_rs/objects/object.h"

// Writer flags. "TOP" and "ALL" of one kind together mean neither.
inline constexpr unsigned PE_WKT_AUTH_TOP = 0x1;     // AUTHORITY of the outermost object
inline constexpr unsigned PE_WKT_AUTH_ALL = 0x2;     // AUTHORITY wherever there is one
inline constexpr unsigned PE_WKT_AUTH_VERSION = 0x4; // as "name:version"
inline constexpr unsigned PE_WKT_DISPNAME_TOP = 0x10;
inline constexpr unsigned PE_WKT_DISPNAME_ALL = 0x20;
inline constexpr unsigned PE_WKT_UNIT_TEXTS = 0x40; // display name, plural and abbreviation
inline constexpr unsigned PE_WKT_CANONICAL = 0x80;  // own names, not those read or of `auth`
inline constexpr unsigned PE_WKT_PRETTY = 0x100;    // an element a line, indented by blanks
inline constexpr unsigned PE_WKT_PRETTY_TABS = 0x200;
inline constexpr unsigned PE_WKT_XML = 0x2000; // the XML form instead
inline constexpr unsigned PE_WKT_NO_METADATA = 0x4000;
inline constexpr unsigned PE_WKT_NESTED = 0x8000; // part of a larger text: never laid out

// The size of the buffers of the writers that take no size, and what a negative size means.
inline constexpr int PE_WKT_DEFAULT_SIZE = PE_BUFFER_MAX;

// Returns 0 when the text and its terminator fit `size` bytes; else the text's length, and the
// buffer is empty. -1 for a null buffer, an invalid object, or no memory to lay the text out.
int pe_object_to_string_auth_len(const pe_object_t* object, const char* auth, unsigned flags,
                                 int size, char* buffer);

// Reads the first element of the given type or family anywhere in `text`: the geographic system of
// a projected one, say. Type 0 reads whatever the text starts with. A text that starts with "<" is
// XML. Elements may come in any order and unknown ones are skipped. A coordinate system may be in
// the words of the second edition; see wkt2.h.
//
// Returns a new object, or null with the reason in `err`. Without `err`, reading goes on after a
// fault so that the log hears of all of them, and optional parts that cannot be read are left out.
pe_object_t* pe_object_from_string_auth_by_type_errext(int type, const char* text, const char* auth,
                                                       pe_err_t* err);
pe_object_t* pe_object_from_string_by_type_errext(int type, const char* text, pe_err_t* err);
pe_object_t* pe_object_from_string_auth_by_type(int type, const char* text, const char* auth);
pe_object_t* pe_object_from_string_by_type(int type, const char* text);

// The same for one of the types or families of PE_ALL_TYPES, or 0, reporting under its own name.
pe_object_t* pe_wkt_read(int type, const char* text, const char* auth, pe_err_t* err);

// The short forms, as `pe_object_*` and for each type. Writers that return the buffer leave it
// empty when they fail.
#define PE_WKT_SHORT_FORMS(t, flag)                                                                \
    inline int pe_##t##_to_string_len(const pe_object_t* o, unsigned flags, int size,              \
                                      char* buffer) {                                              \
        return pe_##t##_to_string_auth_len(o, nullptr, flags, size, buffer);                       \
    }                                                                                              \
    inline char* pe_##t##_to_string_auth_ext(const pe_object_t* o, const char* auth,               \
                                             unsigned flags, char* buffer) {                       \
        pe_##t##_to_string_auth_len(o, auth, flags, PE_WKT_DEFAULT_SIZE, buffer);                  \
        return buffer;                                                                             \
    }                                                                                              \
    inline char* pe_##t##_to_string_ext(const pe_object_t* o, unsigned flags, char* buffer) {      \
        return pe_##t##_to_string_auth_ext(o, nullptr, flags, buffer);                             \
    }                                                                                              \
    inline char* pe_##t##_to_string_auth(const pe_object_t* o, const char* auth, char* buffer) {   \
        return pe_##t##_to_string_auth_ext(o, auth, 0, buffer);                                    \
    }                                                                                              \
    inline char* pe_##t##_to_string(const pe_object_t* o, char* buffer) {                          \
        return pe_##t##_to_string_auth_ext(o, nullptr, 0, buffer);                                 \
    }                                                                                              \
    inline pe_object_t* pe_##t##_from_string_auth_errext(const char* text, const char* auth,       \
                                                         pe_err_t* err) {                          \
        return pe_wkt_read(flag, text, auth, err);                                                 \
    }                                                                                              \
    inline pe_object_t* pe_##t##_from_string_errext(const char* text, pe_err_t* err) {             \
        return pe_wkt_read(flag, text, nullptr, err);                                              \
    }                                                                                              \
    inline pe_object_t* pe_##t##_from_string_auth(const char* text, const char* auth) {            \
        return pe_wkt_read(flag, text, auth, nullptr);                                             \
    }                                                                                              \
    inline pe_object_t* pe_##t##_from_string(const char* text) {                                   \
        return pe_wkt_read(flag, text, nullptr, nullptr);                                          \
    }

#define PE_WKT_OPERATIONS(t, flag)                                                                 \
    inline int pe_##t##_to_string_auth_len(const pe_object_t* o, const char* auth, unsigned flags, \
                                           int size, char* buffer) {                               \
        return pe_object_to_string_auth_len(pe_object_if(o, flag), auth, flags, size, buffer);     \
    }                                                                                              \
    PE_WKT_SHORT_FORMS(t, flag)

PE_WKT_SHORT_FORMS(object, 0)
PE_ALL_TYPES(PE_WKT_OPERATIONS)
#undef PE_WKT_OPERATIONS
#undef PE_WKT_SHORT_FORMS

// Writes `TYPE["name"` and returns its length without the type's. `out` must have room for it, with
// every double quote of the name doubled.
int pe_wkt_header(char* out, const char* type_name, const char* name);

// Lays out a compact text with one element a line, each starting with `prefix` and one blank (a tab
// with PE_WKT_PRETTY_TABS) for each level. `destination` may be `source`; it is returned, empty
// when `size` bytes do not hold the result.
char* pe_str_expand_wkt(const char* source, const char* prefix, unsigned flags, int size,
                        char* destination);
