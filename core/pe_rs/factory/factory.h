#pragma once

// Objects by well-known code, name, macro or text, from the definition databases of database.h; and
// the codes of objects that were made without one.
//
// Creators return a new object for the caller, or null. A code that no database defines is reported
// (201) if it lies outside its type's ranges; else the error record stays empty.
// Wherever a type is asked for, the families coordsys, hvdatum and unit are accepted too.
//
// Any number of threads may call these at once, the first time too; only `pe_factory_uninit` needs
// the engine alone, and resolving the code of an object needs that object alone.

#include "core/pe_rs/objects/object.h"

struct pe_db_record_t;

// Opens the databases of a list (see `pe_database_init`) unless some are set up already. Every
// other function does this by itself, with the list of the environment and with `at_exit`.
void pe_factory_init(const char* database_list, int at_exit);
// Closes all databases; the next look-up starts afresh.
void pe_factory_uninit();
// For the end of the process, through which other threads may still be looking things up: closes
// only the databases that may have changes to save.
void pe_factory_uninit_atexit();
void pe_factory_uninit_atexit_rtn(int exit_status);

// Type 0 stands for the one type whose ranges hold the code, and fails when there are several.
pe_object_t* pe_factory_by_type_errext(int type, int code, pe_err_t* err);
pe_object_t* pe_factory_by_type(int type, int code);
pe_object_t* pe_factory_errext(int code, pe_err_t* err);
pe_object_t* pe_factory(int code);

// `pe_factory_geogcs(code)`, `pe_factory_geogcs_errext(code, err)` and so on.
#define PE_FACTORY_OPERATIONS(t, flag)                                                             \
    inline pe_object_t* pe_factory_##t##_errext(int code, pe_err_t* err) {                         \
        return pe_factory_by_type_errext(flag, code, err);                                         \
    }                                                                                              \
    inline pe_object_t* pe_factory_##t(int code) {                                                 \
        return pe_factory_by_type_errext(flag, code, nullptr);                                     \
    }
PE_TYPES_WITH_SYNONYMS(PE_FACTORY_OPERATIONS)
PE_TYPE_FAMILIES(PE_FACTORY_OPERATIONS)
#undef PE_FACTORY_OPERATIONS

// Reports no unknown code. A renumbered code gives the object of the new one, with the
// status PE_STATUS_CODECHANGE.
pe_object_t* pe_factory_create_by_type(int type, int code, pe_err_t* err);
// From a database record of that single type.
pe_object_t* pe_factory_create_obj_by_type(int type, const pe_db_record_t* record, pe_err_t* err);

// The area of use and the accuracy of a definition; null when it has none.
pe_object_t* pe_factory_metadata_errext(int type, int code, pe_err_t* err);
pe_object_t* pe_factory_metadata(int type, int code);

// The square of a linear unit, and back; null when the definition names none.
pe_object_t* pe_factory_linunit_to_areaunit(pe_object_t* linunit);
pe_object_t* pe_factory_areaunit_to_linunit(pe_object_t* areaunit);

// `text` is a code, a macro ("PE_GCS_WGS_1984"), WKT or XML, or, given a type, a name or synonym.
pe_object_t* pe_factory_object_from_string_by_type_errext(int type, const char* text,
                                                          pe_err_t* err);
pe_object_t* pe_factory_object_from_string_by_type(int type, const char* text);
pe_object_t* pe_factory_object_from_string_errext(const char* text, pe_err_t* err);
pe_object_t* pe_factory_object_from_string(const char* text);

// The object's code. One that has none yet gets, and keeps, that of the equal definition of its
// name, or 0.
int pe_factory_code(pe_object_t* object);
// Resolves the code and lends the authority.
pe_object_t* pe_factory_authority(pe_object_t* object);
// How many of the object and its components have no code; projections, parameters and methods do
// not count.
int pe_factory_code_validate(pe_object_t* object);
// The object's type, with a generic unit narrowed down by its code.
int pe_factory_type(pe_object_t* object);

// The number of definitions; -1 for a type that has none.
int pe_factory_count(int type);

// A name for people, into PE_DESCRIPTION_MAX units or three times as many bytes of UTF-8. -1 and an
// empty buffer when there is none.
inline constexpr int PE_DESCRIPTION_MAX = 256;
int pe_factory_description(int type, int code, char* buffer);
int pe_factory_description_u(int type, int code, char16_t* buffer);

// The code that a macro or a number stands for, or 0. `type`, which may be null, receives the
// macro's type or all types whose ranges hold the number.
int pe_factory_defstring_to_int(int* type, const char* text);
// Writes the macro into PE_NAME_MAX bytes and returns 0, or the number and -1.
int pe_factory_int_to_defstring(int type, int code, char* buffer);

// The look-ups of synonyms.h over all databases.
const char* pe_factory_synonym_lookup_by_synonym(int type, const char* synonym,
                                                 const char* naming_system, char* name_out,
                                                 char* synonym_out);
const char* pe_factory_synonym_lookup_by_name(int type, const char* name, const char* naming_system,
                                              char* synonym_out, char* name_out);

// One side of a renumbering.
struct pe_factory_codechange_t {
    int type;
    int code;
    char authname[PE_NAME_MAX];
    char authver[PE_VERSION_MAX];
};

// Fill both sides of the renumbering in which `code` is either code, the old one (`_new` tells what
// it became) or the new one (`_old` tells what it was). -1 when there is none.
int pe_factory_codechange_lookup(int type, int code, pe_factory_codechange_t* old_out,
                                 pe_factory_codechange_t* new_out);
int pe_factory_codechange_lookup_new(int type, int code, pe_factory_codechange_t* old_out,
                                     pe_factory_codechange_t* new_out);
int pe_factory_codechange_lookup_old(int type, int code, pe_factory_codechange_t* old_out,
                                     pe_factory_codechange_t* new_out);
