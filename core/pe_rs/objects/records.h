#pragma once

// The records behind the objects, for this folder's sources only.
//
// A record's copy constructor is its clone and its destructor frees its tree. `equals` is the
// type's rule of equality.

#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/strings.h"

#include <algorithm>
#include <mutex>

// PE_PARM_MAX owned parameters.
class pe_slots_t {
public:
    pe_slots_t() = default;
    pe_slots_t(const pe_slots_t& other);
    pe_slots_t& operator=(const pe_slots_t&) = delete;
    ~pe_slots_t();

    // Takes the parameters into slots that are still empty.
    void adopt(pe_object_t* const* parameters) { std::copy_n(parameters, PE_PARM_MAX, slots_); }
    pe_object_t* const* data() const { return slots_; }
    pe_object_t* operator[](int slot) const { return slots_[slot]; }
    bool equals(const pe_slots_t& other) const;

private:
    pe_object_t* slots_[PE_PARM_MAX] = {};
};

// Constants that the first thread to need them loads for all. A copy starts without them.
class pe_lazy_constants_t {
public:
    pe_lazy_constants_t() = default;
    pe_lazy_constants_t(const pe_lazy_constants_t&) {}
    pe_lazy_constants_t& operator=(const pe_lazy_constants_t&) = delete;
    ~pe_lazy_constants_t() { pe_constants_del(record_); }

    int status() const { return status_.load(std::memory_order_acquire); }
    pe_constants_t* get() const { return status() == PE_CONSTANTS_LOADED ? record_ : nullptr; }

    // Whether the constants are ready. Unless that is settled, `loader` gets a place for a new
    // record and returns the status. Whatever else it writes is published along with that.
    template <class Loader>
    bool load(Loader loader) const {
        int result = status();
        if (!is_settled(result)) {
            const std::lock_guard lock(mutex_);
            result = status();
            if (!is_settled(result)) {
                result = loader(record_);
                if (result != PE_CONSTANTS_LOADED)
                    pe_constants_del(std::exchange(record_, nullptr));
                status_.store(result, std::memory_order_release);
            }
        }
        return result == PE_CONSTANTS_LOADED || result == PE_CONSTANTS_NOT_NEEDED;
    }

    void unload(pe_unload_func release_data) {
        if (release_data)
            release_data(record_);
        pe_constants_del(std::exchange(record_, nullptr));
        status_.store(PE_CONSTANTS_NOT_LOADED, std::memory_order_relaxed);
    }

private:
    static bool is_settled(int status) {
        return status != PE_CONSTANTS_NOT_LOADED && status >= PE_CONSTANTS_OUTSIDE_EXTENT &&
               status <= PE_CONSTANTS_NOT_NEEDED;
    }

    mutable std::mutex mutex_;
    mutable std::atomic<int> status_ = PE_CONSTANTS_NOT_LOADED;
    mutable pe_constants_t* record_ = nullptr;
};

template <int Types>
struct pe_record_t : pe_object_t {
    static constexpr int types = Types;
};

struct pe_authority_t : pe_record_t<PE_TYPE_AUTHORITY> {
    int authcode = 0;
    char version[PE_VERSION_MAX] = {};
    bool equals(const pe_authority_t& other) const;
};

struct pe_dispname_t : pe_record_t<PE_TYPE_DISPNAME> {
    char16_t text[PE_NAME_MAX] = {};
    bool equals(const pe_dispname_t& other) const;
};

struct pe_metadata_t : pe_record_t<PE_TYPE_METADATA> {
    pe_gcs_extent_t extent;
    double accuracy = 0;
    int areacode = 0;
    bool equals(const pe_metadata_t& other) const;
};

struct pe_unit_t : pe_record_t<PE_TYPE_UNIT | PE_TYPE_AREAUNIT> {
    double factor = 1;
    int refcode = 0;
    char16_t display[PE_NAME_MAX] = {};
    char16_t plural[PE_NAME_MAX] = {};
    char16_t abbr[PE_UNIT_ABBR_MAX] = {};
    bool equals(const pe_unit_t& other) const;
};

struct pe_spheroid_t : pe_record_t<PE_TYPE_SPHEROID> {
    double axis = 1;
    double flattening = 0;
    bool equals(const pe_spheroid_t& other) const;
};

struct pe_primem_t : pe_record_t<PE_TYPE_PRIMEM> {
    double longitude = 0;
    bool equals(const pe_primem_t& other) const;
};

struct pe_datum_t : pe_record_t<PE_TYPE_DATUM> {
    pe_component_t spheroid;
    pe_to_wgs84_t to_wgs84;
    bool has_to_wgs84 = false;
    bool equals(const pe_datum_t& other) const;
};

struct pe_vdatum_t : pe_record_t<PE_TYPE_VDATUM> {
    bool equals(const pe_vdatum_t& other) const;
};

struct pe_parameter_t : pe_record_t<PE_TYPE_PARAMETER> {
    double value = 0;
    bool equals(const pe_parameter_t& other) const;
};

struct pe_projection_t : pe_record_t<PE_TYPE_PROJECTION> {
    pe_prj_func forward = nullptr, inverse = nullptr;
    pe_horizon_func horizon_gcs = nullptr, horizon_pcs = nullptr;
    pe_horizon_func horizon_gcs_raster = nullptr, horizon_pcs_raster = nullptr;
    pe_prj_constants_func constfunc = nullptr;
    bool equals(const pe_projection_t& other) const;
};

struct pe_method_t : pe_record_t<PE_TYPE_METHOD> {
    pe_mth_func forward_ext = nullptr, inverse_ext = nullptr;
    pe_mth_load_func constfunc = nullptr;
    pe_unload_func unloadfunc = nullptr;
    pe_mth_plain_func forward = nullptr, inverse = nullptr;
    bool equals(const pe_method_t& other) const;
};

struct pe_htmethod_t : pe_record_t<PE_TYPE_HTMETHOD> {
    pe_htm_func forward = nullptr, inverse = nullptr;
    bool equals(const pe_htmethod_t& other) const;
};

struct pe_vtmethod_t : pe_record_t<PE_TYPE_VTMETHOD> {
    pe_vtm_func forward = nullptr, inverse = nullptr;
    pe_vtm_load_func constfunc = nullptr;
    pe_unload_func unloadfunc = nullptr;
    bool equals(const pe_vtmethod_t& other) const;
};

struct pe_array_t : pe_record_t<PE_TYPE_ARRAY> {
    int count = 0;
    double values[PE_ARRAY_MAX] = {};
    bool equals(const pe_array_t& other) const;
};

struct pe_geogcs_t : pe_record_t<PE_TYPE_GEOGCS> {
    pe_component_t datum, primem, unit;
    bool equals(const pe_geogcs_t& other) const;
};

struct pe_geoxyzcs_t : pe_record_t<PE_TYPE_GEOXYZCS> {
    pe_component_t geogcs, unit;
    bool equals(const pe_geoxyzcs_t& other) const;
};

struct pe_projcs_t : pe_record_t<PE_TYPE_PROJCS> {
    pe_component_t geogcs, projection, unit;
    pe_slots_t parameters;
    pe_lazy_constants_t constants;

    // Written while the constants are loaded. A clone may be taken meanwhile, so it copies nothing.
    struct Setup : pe_projcs_setup_t {
        Setup() : pe_projcs_setup_t() {}
        Setup(const Setup&) : Setup() {}
    };
    mutable Setup setup;

    bool equals(const pe_projcs_t& other) const;
};

struct pe_vertcs_t : pe_record_t<PE_TYPE_VERTCS> {
    pe_component_t hvdatum, unit;
    pe_slots_t parameters;
    bool equals(const pe_vertcs_t& other) const;
};

struct pe_hvcoordsys_t : pe_record_t<PE_TYPE_HVCOORDSYS> {
    pe_component_t coordsys, vertcs;
    bool equals(const pe_hvcoordsys_t& other) const;
};

struct pe_geogtran_t : pe_record_t<PE_TYPE_GEOGTRAN> {
    pe_component_t geogcs1, geogcs2, method;
    pe_slots_t parameters;
    pe_lazy_constants_t constants;
    ~pe_geogtran_t() { constants.unload(pe_method_unloadfunc(method.get())); }
    bool equals(const pe_geogtran_t& other) const;
};

struct pe_verttran_t : pe_record_t<PE_TYPE_VERTTRAN> {
    pe_component_t coordsys, vertcs1, vertcs2, vtmethod;
    pe_slots_t parameters;
    pe_lazy_constants_t constants;
    ~pe_verttran_t() { constants.unload(pe_vtmethod_unloadfunc(vtmethod.get())); }
    bool equals(const pe_verttran_t& other) const;
};

struct pe_adjhcs_t : pe_record_t<PE_TYPE_ADJHCS> {
    pe_component_t coordsys, htmethod, array, unit;
    bool equals(const pe_adjhcs_t& other) const;
};

// The operations that differ from type to type. `eq` takes two valid objects of the row's record.
struct pe_object_vector_t {
    int type;
    pe_object_t* (*clone)(const pe_object_t* object); // throws std::bad_alloc
    void (*del)(pe_object_t* object);
    bool (*eq)(const pe_object_t* a, const pe_object_t* b);
};

// The row of exactly this flag, or null.
const pe_object_vector_t* pe_object_vector(int type);

namespace Pe {

// The record of a valid object of its type, else null.
template <class Record>
const Record* as(const pe_object_t* object) {
    return static_cast<const Record*>(pe_object_if(object, Record::types));
}
template <class Record>
Record* as(pe_object_t* object) {
    return static_cast<Record*>(pe_object_if(object, Record::types));
}

// A member of a valid object, else `fallback`.
template <class Record, class Value>
Value field(const pe_object_t* object, Value Record::*member,
            std::type_identity_t<Value> fallback = {}) {
    const Record* record = as<Record>(object);
    return record ? record->*member : fallback;
}

template <class Record>
pe_object_t* component(const pe_object_t* object, pe_component_t Record::*member) {
    const Record* record = as<Record>(object);
    return record ? (record->*member).get() : nullptr;
}

template <class Record>
pe_object_t* const* slots(const pe_object_t* object) {
    const Record* record = as<Record>(object);
    return record ? record->parameters.data() : nullptr;
}

// Copies the pointers of `slots`, or nulls when there are none, unless `out` is null.
void copy_slots(pe_object_t* const* slots, pe_object_t** out);

inline bool same_name(const char* a, const char* b) {
    return pe_strcmp_ci(a, b) == 0;
}

// Also true when a name only lacks `prefix`, which is matched with case.
bool same_name_without_prefix(const char* a, const char* b, std::string_view prefix);

// True when both are absent, too.
inline bool same_object(const pe_object_t* a, const pe_object_t* b) {
    return (!a && !b) || pe_object_eq(a, b);
}
inline bool same_object(const pe_component_t& a, const pe_component_t& b) {
    return same_object(a.get(), b.get());
}

// One call of a constructor: what it reports, and the new record. The functions that refuse return
// null, for the constructor to pass on.
class Construction {
public:
    // Clears `err` and warns of a name that is too long.
    Construction(const char* function, const char* name, pe_err_t* err);

    const char* name() const { return name_; }

    void warn_too_long(const char* text) const;
    std::nullptr_t refuse(int number) const; // names the object
    std::nullptr_t refuse_unnamed(int number) const;
    std::nullptr_t refuse(int number, double value) const;
    std::nullptr_t refuse(int number, int value) const;

    // A record with its head filled, or null after a report.
    template <class Record>
    Record* make(int type = Record::types) const {
        Record* record = pe_new<Record>();
        if (!record) {
            report_no_memory();
            return nullptr;
        }
        record->type = type;
        pe_strncpy(record->name, name_, PE_NAME_MAX);
        return record;
    }

private:
    void report_no_memory() const;

    const char* function_;
    const char* name_;
    pe_err_t* err_;
};

// A record with the name, code and authority of a registry entry.
template <class Record, class Entry>
Record* make_from_entry(const char* function, const Entry* entry, pe_err_t* err) {
    if (!entry)
        return nullptr;
    Record* record = Construction(function, entry->name, err).template make<Record>();
    pe_object_code_set(record, entry->code, 0, entry->auth_name, entry->auth_version);
    return record;
}

// Turns a clone into an object that no definition knows: status, code and authority start anew.
void forget_registration(pe_object_t& object);
// The same, and it also loses the name it was read under, its display name and its metadata.
void forget_identity(pe_object_t& object);

// Puts a clone of `source` into `member`. False when there is no memory.
bool replace_by_clone(pe_component_t& member, const pe_object_t* source);

} // namespace Pe
