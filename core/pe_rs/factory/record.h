#pragma once

// What definition databases store and answer with. Libraries loaded at run time fill these records,
// so their layout is fixed.

#include "core/pe_rs/support/types.h"

#include <cstddef>
#include <cstdint>

// The tables that a database has for each type, as bits.
inline constexpr int PE_DB_REC_OBJECT = 1;
inline constexpr int PE_DB_REC_CODECHANGE = 2;
inline constexpr int PE_DB_REC_DEPRECATED = 4;
inline constexpr int PE_DB_REC_SYNONYM = 8;
inline constexpr int PE_DB_REC_ALL = 15;

// What the key of a search points to.
inline constexpr int PE_DB_KEY_CODE = 1;      // an int
inline constexpr int PE_DB_KEY_NAME = 2;      // a terminated name
inline constexpr int PE_DB_KEY_TYPE_CODE = 3; // pe_db_type_code_t
inline constexpr int PE_DB_KEY_SYNONYM = 4;   // pe_db_synonym_key_t
inline constexpr int PE_DB_KEY_ACTUAL = 5;    // pe_db_synonym_key_t
inline constexpr int PE_DB_KEY_OLD_CODE = 6;  // an int
inline constexpr int PE_DB_KEY_NEW_CODE = 7;  // an int

// The records that are about an object of some type, and go by that type and its code.
inline constexpr int PE_DB_TYPES_ABOUT_OBJECTS = PE_TYPE_AREAINFO | PE_TYPE_DESCRIPTION |
                                                 PE_TYPE_DISPNAME | PE_TYPE_METADATA |
                                                 PE_TYPE_DEFSTRING;
// The types whose definitions are in the engine's registries; databases hold only their synonyms.
inline constexpr int PE_DB_TYPES_OF_REGISTRIES =
    PE_TYPE_METHOD | PE_TYPE_HTMETHOD | PE_TYPE_VTMETHOD | PE_TYPE_PROJECTION | PE_TYPE_PARAMETER;

struct pe_db_type_code_t {
    std::int32_t type;
    std::int32_t code;
};

struct pe_db_synonym_key_t {
    char name[PE_NAME_MAX];
    char naming_system[PE_VERSION_MAX]; // "*" for any, "!" for none
};

// A parameter, at its index in the parameter registry. Code 0 marks an empty slot.
struct pe_db_slot_t {
    std::int32_t code;
    std::int32_t reserved;
    double value;
};
using pe_db_slots_t = pe_db_slot_t[16];

// The part of a record that depends on its type. Components are given by their codes. Every form of
// a definition starts with its own code, which `head` reads for all of them.
union pe_db_data_t {
    struct {
        std::int32_t code;
        std::int32_t parts[4];
    } head;
    struct {
        std::int32_t code, datum, primem, unit;
    } geogcs;
    struct {
        std::int32_t code, geogcs, projection, unit;
        pe_db_slots_t slots;
    } projcs;
    struct {
        std::int32_t code, geogcs, unit;
    } geoxyzcs;
    struct {
        std::int32_t code, hvdatum, unit, reserved;
        pe_db_slots_t slots;
    } vertcs;
    struct {
        std::int32_t code, coordsys, vertcs; // either may be 0
    } hvcoordsys;
    struct {
        std::int32_t code, spheroid;
    } datum;
    struct {
        std::int32_t code, geogcs1, geogcs2, method;
        char dataset[PE_NAME_MAX];
        pe_db_slots_t slots;
    } geogtran;
    struct {
        std::int32_t code, coordsys /* or 0 */, vertcs1, vertcs2, method;
        char dataset[84];
        pe_db_slots_t slots;
    } verttran;
    struct {
        std::int32_t code, reserved;
        double factor;
        char16_t display[PE_NAME_MAX], plural[PE_NAME_MAX], abbreviation[16];
        std::int32_t refcode; // not of angular units
    } unit;
    struct {
        std::int32_t code, reserved;
        double longitude; // degrees
    } primem;
    struct {
        std::int32_t code, reserved;
        double axis, flattening;
    } spheroid;

    // The start of each of PE_DB_TYPES_ABOUT_OBJECTS, and all that display names and macros have.
    struct {
        std::int32_t code, type;
    } about;
    struct {
        std::int32_t code, type;
        char16_t name[PE_NAME_MAX], path[256]; // in the catalogue of coordinate systems
    } areainfo;
    struct {
        std::int32_t code, type;
        char16_t text[256];
    } description;
    struct {
        std::int32_t code, type, area, reserved;
        double extent[6]; // as in pe_gcs_extent_t
        double accuracy;
    } metadata;

    struct {
        std::int32_t old_code, new_code;
    } codechange;
    struct {
        std::int32_t code, status;
    } deprecated;
    struct {
        char synonym[PE_NAME_MAX], actual[PE_NAME_MAX], naming_system[PE_VERSION_MAX];
        std::int32_t flag; // 1 for a former name of the engine's own
    } synonym;
};

struct pe_db_record_t {
    char name[PE_NAME_MAX];
    char16_t display_name[PE_NAME_MAX];
    char auth_name[PE_NAME_MAX];
    char auth_version[PE_VERSION_MAX];
    char text[PE_BUFFER_MAX]; // WKT or XML of the whole object, in place of `data`
    std::int32_t status;
    std::int32_t dbid;
    std::int64_t reserved;
    pe_db_data_t data;
};

static_assert(offsetof(pe_db_record_t, display_name) == 80 &&
              offsetof(pe_db_record_t, auth_name) == 240 && offsetof(pe_db_record_t, text) == 336 &&
              offsetof(pe_db_record_t, status) == 3408 && offsetof(pe_db_record_t, data) == 3424 &&
              sizeof(pe_db_record_t) == 4104);
static_assert(offsetof(pe_db_record_t, data.projcs.slots) == 3440 &&
              offsetof(pe_db_record_t, data.vertcs.slots) == 3440 &&
              offsetof(pe_db_record_t, data.geogtran.slots) == 3520 &&
              offsetof(pe_db_record_t, data.verttran.dataset) == 3444 &&
              offsetof(pe_db_record_t, data.verttran.slots) == 3528 &&
              offsetof(pe_db_record_t, data.unit.refcode) == 3792 &&
              offsetof(pe_db_record_t, data.areainfo.path) == 3592 &&
              offsetof(pe_db_record_t, data.metadata.accuracy) == 3488 &&
              offsetof(pe_db_record_t, data.synonym.flag) == 3600);

// Empties the texts and zeroes the rest.
inline void pe_db_record_clear(pe_db_record_t* record) {
    record->name[0] = record->auth_name[0] = record->auth_version[0] = record->text[0] = '\0';
    record->display_name[0] = u'\0';
    record->reserved = record->status = record->dbid = 0;
    record->data.areainfo = {}; // the largest
}

// The parameters of a definition; null for a type that has none.
inline pe_db_slot_t* pe_db_data_slots(int type, pe_db_data_t& data) {
    return type == PE_TYPE_PROJCS     ? data.projcs.slots
           : type == PE_TYPE_VERTCS   ? data.vertcs.slots
           : type == PE_TYPE_GEOGTRAN ? data.geogtran.slots
           : type == PE_TYPE_VERTTRAN ? data.verttran.slots
                                      : nullptr;
}
inline const pe_db_slot_t* pe_db_data_slots(int type, const pe_db_data_t& data) {
    return pe_db_data_slots(type, const_cast<pe_db_data_t&>(data));
}

// The name of a transformation's grid, such as "Dataset_conus"; null for other types.
inline char* pe_db_data_dataset(int type, pe_db_data_t& data) {
    return type == PE_TYPE_GEOGTRAN   ? data.geogtran.dataset
           : type == PE_TYPE_VERTTRAN ? data.verttran.dataset
                                      : nullptr;
}
inline const char* pe_db_data_dataset(int type, const pe_db_data_t& data) {
    return pe_db_data_dataset(type, const_cast<pe_db_data_t&>(data));
}

// The bytes of `data` that a definition of a type uses, and those with the record's common part.
int pe_database_data_size(int type);
int pe_database_object_size(int type);
