#pragma once

// The open definition databases. The newest is searched first, so any other can add to, replace or
// hide the built-in definitions. A database named "builtin" is those, "objedit" a folder of text
// files (objedit.h), and any other a library that exports `pe_database_vector`.
//
// Any number of threads may search, count and enumerate at once, the first time too. Opening,
// closing and changing databases need the engine alone. Results of 0 and -1 stand for success and
// failure; `kind` is one of PE_DB_REC_*.

#include "core/pe_rs/factory/record.h"
#include "core/pe_rs/support/errors.h"

inline constexpr int PE_DB_ALL_TYPES = 0x7FFFFFF;

inline constexpr int PE_DB_MODE_WRITE = 0x1;
inline constexpr int PE_DB_MODE_LOCK = 0x2;         // calls are serialised
inline constexpr int PE_DB_MODE_ANY_LOCATION = 0x4; // one instance serves every location
inline constexpr int PE_DB_MODE_IN_MEMORY = 0x8;
inline constexpr int PE_DB_MODE_LOADDATA = 0x10; // read a library whole, then unload it
inline constexpr int PE_DB_MODE_LOADLAZY = 0x20; // remember what a library answers
inline constexpr int PE_DB_MODE_RESTRICT = 0x40; // hide older databases' definitions of its types
inline constexpr int PE_DB_MODE_USERONLY = 0x80; // count only codes in the "CUSTOM" ranges
inline constexpr int PE_DB_MODE_NOUNLOAD = 0x100;

struct pe_database_info_t {
    char name[256];
    char location[256];
    char language[8];
    char user_options[256];
    std::int32_t mode;
    std::int32_t object_types;
    std::int32_t record_kinds;
    std::int32_t status;
    char auth_name[PE_NAME_MAX];
    char auth_version[PE_VERSION_MAX];
};

// Opens the built-in database and the folder of `pe_objedithome_getdir`, unless the list starts
// with '-', and then the list's items, separated by ';'. An item "-" closes all before it. Without
// a list, PEDATABASE gives one, and only the first call does anything. `object_types` 0 means all.
// The functions below do this by themselves, but for `pe_database_open`.
void pe_database_init(const char* list, int object_types);
void pe_database_uninit();
int pe_database_is_init();

// The languages, separated by ';', in which the items of a list are opened once more; at first
// those of PEDBLANG. The setter returns their number; the getter fills 128 bytes.
int pe_database_language_set(const char* list);
void pe_database_language_get(char* buffer);

// Reads "name@location(option,...)", of which only the name is needed. The options: loaddata,
// loadlazy, restrict, useronly, nounload, language=, useropts=, authname=, authver=, status=,
// objtypes=gcs+pcs, rectypes=-syn.
int pe_database_name_parse(pe_database_info_t* info, const char* text, int object_types, int mode);

// The id of the database, which may have been open already, or -1.
int pe_database_open(const pe_database_info_t* info, pe_err_t* err);
void pe_database_close(int id); // 0: all

int pe_database_num_loaded();
int pe_database_id(int position); // in the order of opening; -1 beyond it
int pe_database_info(int id, pe_database_info_t* info);
int pe_database_mode(int id);
int pe_database_mask(int id); // the types that it serves; 0: that any serves
int pe_database_is_enabled(int id);
int pe_database_enable(int id, int enabled);

// These ask the database `id`, or with 0 those of `language`, or with null all. A search that a
// restricting database ends succeeds, with an empty record of the status PE_STATUS_DONOTUSE.
int pe_database_search(int id, const char* language, int type, int kind, const void* key,
                       int key_kind, pe_db_record_t* record);
int pe_database_count(int id, const char* language, int type, int kind);
int pe_database_index(int id, int type, int kind, int position, pe_db_record_t* record);

// Make, empty and write back a table.
int pe_database_create(int id, int type, int kind, pe_err_t* err);
int pe_database_delete(int id, int type, int kind, pe_err_t* err);
int pe_database_flush(int id, int type, int kind, pe_err_t* err);
int pe_database_addrec(int id, int type, int kind, const pe_db_record_t* record, pe_err_t* err);
int pe_database_updrec(int id, int type, int kind, const pe_db_record_t* record, pe_err_t* err);
// `key` points to a code; for metadata to a pe_db_type_code_t, for a synonym to a record's `data`.
int pe_database_delrec(int id, int type, int kind, const void* key, pe_err_t* err);

// What a kind of database implements, and the descriptor that it is handed.
struct pe_database_t;

struct pe_database_vector_t {
    int (*open)(pe_database_t*, pe_err_t*);
    void (*close)(pe_database_t*);
    int (*mask)(pe_database_t*);
    int (*create)(pe_database_t*, int type, int kind, pe_err_t*);
    int (*remove)(pe_database_t*, int type, int kind, pe_err_t*);
    int (*flush)(pe_database_t*, int type, int kind, pe_err_t*);
    int (*addrec)(pe_database_t*, int type, int kind, const pe_db_record_t*, pe_err_t*);
    int (*updrec)(pe_database_t*, int type, int kind, const pe_db_record_t*, pe_err_t*);
    int (*delrec)(pe_database_t*, int type, int kind, const void* key, pe_err_t*);
    int (*count)(pe_database_t*, int type, int kind); // negative when it cannot tell
    int (*index)(pe_database_t*, int type, int kind, int position, pe_db_record_t*);
    int (*search)(pe_database_t*, int type, int kind, const void* key, int key_kind,
                  pe_db_record_t*);
};

struct pe_database_t {
    const pe_database_vector_t* vector;
    void* kind_data;
    char name[256];
    char location[256];
    char language[8];
    char user_options[256];
    std::int32_t id;
    std::int32_t enabled;
    std::int32_t mode;
    std::int32_t object_types;
    std::int32_t record_kinds;
    std::int32_t version[3];
    std::int32_t status;
    char auth_name[PE_NAME_MAX];
    char auth_version[PE_VERSION_MAX];
    std::int32_t kind_flags;
    const void* kind_vector;
    decltype(&pe_err_fmt) report; // how a library reaches the engine's message path
};

static_assert(offsetof(pe_database_t, name) == 16 && offsetof(pe_database_t, language) == 528 &&
              offsetof(pe_database_t, id) == 792 && offsetof(pe_database_t, version) == 812 &&
              offsetof(pe_database_t, auth_name) == 828 &&
              offsetof(pe_database_t, kind_flags) == 924 &&
              offsetof(pe_database_t, report) == 936 && sizeof(pe_database_t) == 944);

const pe_database_vector_t* pe_db_builtin_vector();
const pe_database_vector_t* pe_db_objedit_vector();
const pe_database_vector_t* pe_db_extern_vector();

// Open the databases that need no item in the list.
void pe_db_builtin_check(int object_types);
void pe_db_objedit_check(int object_types);
