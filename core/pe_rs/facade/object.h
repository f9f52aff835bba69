#pragma once

// The classes through which the runtime uses the projection engine's objects.
//
// They have no data: a pointer to one is the engine's record itself, and each member forwards to
// the engine function of the same meaning (see core/pe_rs/objects). So members may be called on
// null and on an object of another type, and then give neutral results. Nothing throws; a creator
// that fails returns null, and only the engine's log learns why.
//
// `fromArgs`, `fromString` and the clones return an object that the caller must `Delete`. Getters
// lend. Setters take their argument, and so does `fromArgs`, but only when it succeeds.

#include "core/pe_rs/objects/object.h"
#include "core/pe_rs/text/wkt.h"

namespace VORL_Kartix_PE {

class PeAuthority;
class PeMetadata;
class PeObject;

// Facade objects only exist behind pointers.
class PeRecord {
public:
    PeRecord() = delete;
    PeRecord(const PeRecord&) = delete;
    PeRecord& operator=(const PeRecord&) = delete;

    struct_t* getObj() const { return reinterpret_cast<struct_t*>(const_cast<PeRecord*>(this)); }
};

// The members that every class `Self` has, for the engine type or family `Type`; 0 for any.
template <class Self, class Base, int Type>
class PeMembers : public Base {
public:
    static Self* fromObjptr(struct_t* record) { return reinterpret_cast<Self*>(record); }

    // WKT or XML. `auth` is the naming system whose spellings the text may use.
    static Self* fromString(const char* text, const char* auth = nullptr) {
        return fromObjptr(pe_wkt_read(Type, text, auth, nullptr));
    }

    Self* clone() const { return fromObjptr(pe_object_clone(typed())); }
    void Delete() { pe_object_del(typed()); }

    // `buffer` holds PE_NAME_MAX bytes.
    char* getName(char* buffer) const { return pe_object_name(typed(), buffer); }
    int getType() const { return pe_object_type(typed()); }
    int getID() const { return pe_object_dbid(typed()); }
    int getCode() const { return pe_object_code(typed()); }
    int getStatus() const { return pe_object_status(typed()); }

    bool isEqual(const PeObject* other) const {
        return pe_object_eq(typed(), pe_object_if(reinterpret_cast<const struct_t*>(other), mask));
    }

    // `buffer` holds PE_WKT_DEFAULT_SIZE bytes and stays empty when the text needs more. `flags`
    // are the PE_WKT_ ones.
    char* toString(char* buffer) const { return toString(nullptr, 0, buffer); }
    char* toString(int flags, char* buffer) const { return toString(nullptr, flags, buffer); }
    char* toString(const char* auth, char* buffer) const { return toString(auth, 0, buffer); }
    char* toString(const char* auth, int flags, char* buffer) const {
        return pe_object_to_string_auth_ext(typed(), auth, flags, buffer);
    }

    PeAuthority* getAuth() const {
        return reinterpret_cast<PeAuthority*>(pe_object_authority(typed()));
    }
    void setAuth(PeAuthority* auth) {
        pe_object_authority_set(typed(), reinterpret_cast<struct_t*>(auth));
    }

protected:
    // The record, if it is of this class's type.
    struct_t* typed() const { return pe_object_if(this->getObj(), mask); }

private:
    static constexpr int mask = Type ? Type : ~0;
};

// The same for coordinate systems and transformations.
template <class Self, class Base, int Type>
class PeMembersWithMetadata : public PeMembers<Self, Base, Type> {
public:
    PeMetadata* getMetadata() const {
        return reinterpret_cast<PeMetadata*>(pe_object_metadata(this->typed()));
    }
    void setMetadata(PeMetadata* metadata) {
        pe_object_metadata_set(this->typed(), reinterpret_cast<struct_t*>(metadata));
    }
};

class PeObject : public PeMembers<PeObject, PeRecord, PE_TYPE_NONE> {
public:
    // `type` is a single type, a family, or 0 for any.
    static PeObject* fromStringByType(int type, const char* text, const char* auth = nullptr) {
        return fromObjptr(pe_object_from_string_auth_by_type(type, text, auth));
    }
};

} // namespace VORL_Kartix_PE
