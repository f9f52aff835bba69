#pragma once

// What all objects of the projection engine have in common.
//
// An object is a record that starts with the head below and is handled through plain functions,
// `pe_<type>_<verb>`. None of them throws. Each accepts any pointer: one that is null, dead or of
// another type is never written to and gives a neutral result (0, -1, null or an emptied buffer).
//
// A record owns all it points to. Getters lend; setters and successful constructors take what they
// are given; constructors, clones and readers return what the caller must delete.
//
// Any number of threads may read one object at once, which includes asking for its authority,
// writing its text and loading its constants. Setters, unloading and deleting need it alone.

#include "core/pe_rs/support/errors.h"
#include "core/pe_rs/support/types.h"

#include <atomic>
#include <cmath>
#include <cstdint>
#include <memory>

inline constexpr std::uint32_t PE_MAGIC = 0x11235813;

// Parameters lie in arrays of this many slots, each at the index that the parameter registry gives
// it. An empty slot is null.
inline constexpr int PE_PARM_MAX = 16;

struct pe_object_t;
using struct_t = pe_object_t;

void pe_object_del(pe_object_t* object);

struct pe_object_deleter_t {
    void operator()(pe_object_t* object) const { pe_object_del(object); }
};
using pe_object_ptr = std::unique_ptr<pe_object_t, pe_object_deleter_t>;

// The object that a record owns in one of its members, or none. A copy is a clone, and throws
// std::bad_alloc when there is no memory for it.
class pe_component_t {
public:
    pe_component_t() = default;
    pe_component_t(const pe_component_t& other);
    pe_component_t& operator=(const pe_component_t&) = delete;
    ~pe_component_t() {
        if (pe_object_t* object = get())
            pe_object_del(object);
    }

    pe_object_t* get() const { return object_.load(std::memory_order_acquire); }
    void reset(pe_object_t* object);

    // Fills an empty member while other threads may be doing the same. Returns what it then holds.
    pe_object_t* publish(pe_object_ptr object) const;

private:
    mutable std::atomic<pe_object_t*> object_ = nullptr;
};

struct pe_object_t {
    std::uint32_t magic = PE_MAGIC;
    int type = 0;
    std::int16_t status = PE_STATUS_NEW;
    std::int16_t dbid = 0; // the definition database that supplied the object
    int code = -1;
    char name[PE_NAME_MAX] = {};
    char orig_name[PE_NAME_MAX] = {}; // the synonym under which the object was read, if any
    char auth_name[PE_NAME_MAX] = {}; // who issued `code`
    char auth_version[PE_VERSION_MAX] = {};

    // Always empty in the types that can have none.
    pe_component_t authority;
    pe_component_t dispname;
    pe_component_t metadata;
};

// The engine's equality of doubles: relative for large values, absolute near zero.
inline bool pe_near_equal(double a, double b, double tolerance = 0x1p-48) {
    return a == b || (std::isfinite(a - b) &&
                      std::abs(a - b) <= ((std::abs(a) + std::abs(b)) * 0.5 + 1) * tolerance);
}

inline int pe_object_p(const pe_object_t* object) {
    return object && object->magic == PE_MAGIC;
}

// `object` if it is alive and of one of the types in `mask`, else null.
inline pe_object_t* pe_object_if(pe_object_t* object, int mask) {
    return pe_object_p(object) && (object->type & mask) ? object : nullptr;
}
inline const pe_object_t* pe_object_if(const pe_object_t* object, int mask) {
    return pe_object_p(object) && (object->type & mask) ? object : nullptr;
}

inline int pe_object_type(const pe_object_t* object) {
    return pe_object_p(object) ? object->type : 0;
}
inline int pe_object_dbid(const pe_object_t* object) {
    return pe_object_p(object) ? object->dbid : -1;
}
inline int pe_object_status(const pe_object_t* object) {
    return pe_object_p(object) ? object->status : 0;
}
inline int pe_object_code(const pe_object_t* object) {
    return pe_object_p(object) ? object->code : -1;
}

// These functions fill a buffer of PE_NAME_MAX bytes and return it.
char* pe_object_name(const pe_object_t* object, char* buffer);
char* pe_object_orig_name(const pe_object_t* object, char* buffer);

// Texts are cut to the size of their fields; null stands for the empty text.
void pe_object_orig_name_set(pe_object_t* object, const char* name);
void pe_object_status_set(pe_object_t* object, int status);
// Leaves alone an authority record that the object already holds.
void pe_object_code_set(pe_object_t* object, int code, int dbid, const char* auth_name,
                        const char* auth_version);

// A deep copy, without loaded constants. Parameters and methods lose their `orig_name`.
pe_object_t* pe_object_clone(const pe_object_t* object);

// Whether two objects define the same thing. Names compare loosely, numbers by pe_near_equal;
// codes, status, authority, display name and metadata take no part.
int pe_object_eq(const pe_object_t* a, const pe_object_t* b);

// The authority that was set, else one made on first request from a positive code and `auth_name`.
pe_object_t* pe_object_authority(const pe_object_t* object);
pe_object_t* pe_object_dispname(const pe_object_t* object);
pe_object_t* pe_object_metadata(const pe_object_t* object);

// Null removes. An object that is invalid or can hold no such record leaves it with the caller.
void pe_object_authority_set(pe_object_t* object, pe_object_t* authority);
void pe_object_dispname_set(pe_object_t* object, pe_object_t* dispname);
void pe_object_metadata_set(pe_object_t* object, pe_object_t* metadata);

// The display name, else the name, in a buffer of PE_NAME_MAX units.
char16_t* pe_object_uname(const pe_object_t* object, char16_t* buffer);
// Mode 0: display name, 1: name, 2: "display name (name)", 3: "name (display name)"; whichever is
// present when one is missing. Modes 2 and 3 need 2 * PE_NAME_MAX + 2 units.
char16_t* pe_object_uname_ext(const pe_object_t* object, int mode, char16_t* buffer);
// A null or empty text removes the display name.
void pe_object_uname_set(pe_object_t* object, const char16_t* text);

// The object types as X(name, flag), grouped by the operations they have.

// Coordinate systems and transformations: all operations.
#define PE_TYPES_WITH_METADATA(X)                                                                  \
    X(geogcs, PE_TYPE_GEOGCS)                                                                      \
    X(projcs, PE_TYPE_PROJCS)                                                                      \
    X(geoxyzcs, PE_TYPE_GEOXYZCS)                                                                  \
    X(vertcs, PE_TYPE_VERTCS)                                                                      \
    X(hvcoordsys, PE_TYPE_HVCOORDSYS)                                                              \
    X(geogtran, PE_TYPE_GEOGTRAN)                                                                  \
    X(verttran, PE_TYPE_VERTTRAN)

// All that has a definition of its own, found by code, name or synonym.
#define PE_TYPES_WITH_SYNONYMS(X)                                                                  \
    PE_TYPES_WITH_METADATA(X)                                                                      \
    X(datum, PE_TYPE_DATUM)                                                                        \
    X(vdatum, PE_TYPE_VDATUM)                                                                      \
    X(spheroid, PE_TYPE_SPHEROID)                                                                  \
    X(primem, PE_TYPE_PRIMEM)                                                                      \
    X(projection, PE_TYPE_PROJECTION)                                                              \
    X(parameter, PE_TYPE_PARAMETER)                                                                \
    X(method, PE_TYPE_METHOD)                                                                      \
    X(htmethod, PE_TYPE_HTMETHOD)                                                                  \
    X(vtmethod, PE_TYPE_VTMETHOD)                                                                  \
    X(linunit, PE_TYPE_LINUNIT)                                                                    \
    X(angunit, PE_TYPE_ANGUNIT)                                                                    \
    X(areaunit, PE_TYPE_AREAUNIT)

// Families, whose operations accept each of their members.
#define PE_TYPE_FAMILIES(X)                                                                        \
    X(unit, PE_TYPE_UNIT)                                                                          \
    X(coordsys, PE_TYPE_COORDSYS)                                                                  \
    X(hvdatum, PE_TYPE_HVDATUM)

#define PE_TYPES_WITHOUT_CODE(X)                                                                   \
    X(adjhcs, PE_TYPE_ADJHCS)                                                                      \
    X(array, PE_TYPE_ARRAY)

#define PE_ALL_TYPES(X)                                                                            \
    PE_TYPES_WITH_SYNONYMS(X)                                                                      \
    PE_TYPE_FAMILIES(X)                                                                            \
    PE_TYPES_WITHOUT_CODE(X)                                                                       \
    X(metadata, PE_TYPE_METADATA)                                                                  \
    X(authority, PE_TYPE_AUTHORITY)                                                                \
    X(dispname, PE_TYPE_DISPNAME)

// Each `pe_<type>_<verb>` below is `pe_object_<verb>` for objects of that type only.

#define PE_BASIC_OPERATIONS(t, flag)                                                               \
    inline int pe_##t##_p(const pe_object_t* o) {                                                  \
        return pe_object_if(o, flag) != nullptr;                                                   \
    }                                                                                              \
    inline int pe_##t##_type(const pe_object_t* o) {                                               \
        return pe_object_type(pe_object_if(o, flag));                                              \
    }                                                                                              \
    inline int pe_##t##_dbid(const pe_object_t* o) {                                               \
        return pe_object_dbid(pe_object_if(o, flag));                                              \
    }                                                                                              \
    inline int pe_##t##_status(const pe_object_t* o) {                                             \
        return pe_object_status(pe_object_if(o, flag));                                            \
    }                                                                                              \
    inline void pe_##t##_status_set(pe_object_t* o, int status) {                                  \
        pe_object_status_set(pe_object_if(o, flag), status);                                       \
    }                                                                                              \
    inline char* pe_##t##_name(const pe_object_t* o, char* buffer) {                               \
        return pe_object_name(pe_object_if(o, flag), buffer);                                      \
    }                                                                                              \
    inline pe_object_t* pe_##t##_clone(const pe_object_t* o) {                                     \
        return pe_object_clone(pe_object_if(o, flag));                                             \
    }                                                                                              \
    inline void pe_##t##_del(pe_object_t* o) {                                                     \
        pe_object_del(pe_object_if(o, flag));                                                      \
    }                                                                                              \
    inline int pe_##t##_eq(const pe_object_t* a, const pe_object_t* b) {                           \
        return pe_object_eq(pe_object_if(a, flag), pe_object_if(b, flag));                         \
    }

#define PE_CODE_OPERATIONS(t, flag)                                                                \
    inline int pe_##t##_code(const pe_object_t* o) {                                               \
        return pe_object_code(pe_object_if(o, flag));                                              \
    }                                                                                              \
    inline void pe_##t##_code_set(pe_object_t* o, int code, int dbid, const char* auth_name,       \
                                  const char* auth_version) {                                      \
        pe_object_code_set(pe_object_if(o, flag), code, dbid, auth_name, auth_version);            \
    }                                                                                              \
    inline pe_object_t* pe_##t##_authority(const pe_object_t* o) {                                 \
        return pe_object_authority(pe_object_if(o, flag));                                         \
    }                                                                                              \
    inline void pe_##t##_authority_set(pe_object_t* o, pe_object_t* authority) {                   \
        pe_object_authority_set(pe_object_if(o, flag), authority);                                 \
    }

#define PE_DISPNAME_OPERATIONS(t, flag)                                                            \
    inline pe_object_t* pe_##t##_dispname(const pe_object_t* o) {                                  \
        return pe_object_dispname(pe_object_if(o, flag));                                          \
    }                                                                                              \
    inline void pe_##t##_dispname_set(pe_object_t* o, pe_object_t* dispname) {                     \
        pe_object_dispname_set(pe_object_if(o, flag), dispname);                                   \
    }                                                                                              \
    inline char16_t* pe_##t##_uname(const pe_object_t* o, char16_t* buffer) {                      \
        return pe_object_uname(pe_object_if(o, flag), buffer);                                     \
    }                                                                                              \
    inline char16_t* pe_##t##_uname_ext(const pe_object_t* o, int mode, char16_t* buffer) {        \
        return pe_object_uname_ext(pe_object_if(o, flag), mode, buffer);                           \
    }                                                                                              \
    inline void pe_##t##_uname_set(pe_object_t* o, const char16_t* text) {                         \
        pe_object_uname_set(pe_object_if(o, flag), text);                                          \
    }

#define PE_ORIG_NAME_OPERATIONS(t, flag)                                                           \
    inline char* pe_##t##_orig_name(const pe_object_t* o, char* buffer) {                          \
        return pe_object_orig_name(pe_object_if(o, flag), buffer);                                 \
    }

#define PE_METADATA_OPERATIONS(t, flag)                                                            \
    inline pe_object_t* pe_##t##_metadata(const pe_object_t* o) {                                  \
        return pe_object_metadata(pe_object_if(o, flag));                                          \
    }                                                                                              \
    inline void pe_##t##_metadata_set(pe_object_t* o, pe_object_t* metadata) {                     \
        pe_object_metadata_set(pe_object_if(o, flag), metadata);                                   \
    }

PE_ALL_TYPES(PE_BASIC_OPERATIONS)

PE_TYPES_WITH_SYNONYMS(PE_CODE_OPERATIONS)
PE_TYPE_FAMILIES(PE_CODE_OPERATIONS)
PE_CODE_OPERATIONS(metadata, PE_TYPE_METADATA)

PE_TYPES_WITH_SYNONYMS(PE_DISPNAME_OPERATIONS)
PE_TYPE_FAMILIES(PE_DISPNAME_OPERATIONS)
PE_TYPES_WITHOUT_CODE(PE_DISPNAME_OPERATIONS)

PE_TYPES_WITH_SYNONYMS(PE_ORIG_NAME_OPERATIONS)
PE_ORIG_NAME_OPERATIONS(unit, PE_TYPE_UNIT)

PE_TYPES_WITH_METADATA(PE_METADATA_OPERATIONS)
PE_METADATA_OPERATIONS(coordsys, PE_TYPE_COORDSYS)

#undef PE_BASIC_OPERATIONS
#undef PE_CODE_OPERATIONS
#undef PE_DISPNAME_OPERATIONS
#undef PE_ORIG_NAME_OPERATIONS
#undef PE_METADATA_OPERATIONS
