/*
 * Builds, reads and compares three small descriptive records: an authority, a display name and a
 * metadata entry. A constructor opens a Pe::Construction with the function's name and the error
 * record, checks its arguments through that, and fills the record only if `make` returned one.
 * Readers go from the opaque handle to the typed record and fall back to a default when that
 * fails. The display name constructors all end in the UTF-16 one, which holds the check for empty
 * text.
 */
#include "core/pe_rs/objects/records.h"

pe_object_t* pe_authority_new_errext(const char* name, int code, const char* version,
                                     pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!*call.name())
        return call.refuse_unnamed(320);
    if (code <= 0)
        return call.refuse(311, code);
    // Null and empty versions count alike. A version from the caller is kept even for the two
    // known names, and any other name gets an empty string, so `version` is not null when it is
    // copied below.
    if (!version || !*version)
        version = Pe::same_name(name, "VORL")   ? "10.2.1"
                  : Pe::same_name(name, "EPSG") ? "8.2.6"
                                                : "";

    auto* record = call.make<pe_authority_t>();
    if (record) {
        record->authcode = code;
        pe_strncpy(record->version, version, PE_VERSION_MAX);
    }
    return record;
}

pe_object_t* pe_authority_new(const char* name, int code, const char* version) {
    return pe_authority_new_errext(name, code, version, nullptr);
}

int pe_authority_authcode(const pe_object_t* authority) {
    return Pe::field(authority, &pe_authority_t::authcode);
}

char* pe_authority_version(const pe_object_t* authority, char* buffer) {
    const auto* record = Pe::as<pe_authority_t>(authority);
    if (buffer)
        pe_strncpy(buffer, record ? record->version : "", PE_VERSION_MAX);
    return buffer;
}

// The version is left out: code 4326 of "EPSG" is the same authority under versions "8.2.6" and
// "9.0".
bool pe_authority_t::equals(const pe_authority_t& other) const {
    return authcode == other.authcode && Pe::same_name(name, other.name);
}

pe_object_t* pe_dispname_new_errext_u(const char16_t* text, pe_err_t* err) {
    // The fixed function name makes the UTF-8 and UTF-16 forms report errors alike. The object's
    // own name stays empty, as the text has a field of its own.
    const Pe::Construction call("pe_dispname_new_errext", "", err);
    if (!text || !*text)
        return call.refuse_unnamed(346);
    auto* record = call.make<pe_dispname_t>();
    // The record is null here when `make` failed. The setter does its own check of the handle, so
    // none is needed before the call.
    pe_dispname_uname_set(record, text);
    return record;
}

pe_object_t* pe_dispname_new_errext(const char* text, pe_err_t* err) {
    char16_t wide[PE_NAME_MAX];
    pe_str_utf8_to_uni(wide, text, PE_NAME_MAX);
    return pe_dispname_new_errext_u(wide, err);
}

pe_object_t* pe_dispname_new_u(const char16_t* text) {
    return pe_dispname_new_errext_u(text, nullptr);
}

pe_object_t* pe_dispname_new(const char* text) {
    return pe_dispname_new_errext(text, nullptr);
}

char16_t* pe_dispname_uname(const pe_object_t* dispname, char16_t* buffer) {
    if (buffer)
        pe_strncpy_u(buffer, pe_dispname_uname_get(dispname), PE_NAME_MAX);
    return buffer;
}

void pe_dispname_uname_set(pe_object_t* dispname, const char16_t* text) {
    if (auto* record = Pe::as<pe_dispname_t>(dispname))
        pe_strncpy_u(record->text, text, PE_NAME_MAX);
}

const char16_t* pe_dispname_uname_get(const pe_object_t* dispname) {
    const auto* record = Pe::as<pe_dispname_t>(dispname);
    return record && record->text[0] ? record->text : nullptr;
}

bool pe_dispname_t::equals(const pe_dispname_t& other) const {
    return pe_strcmp_ci_u(text, other.text) == 0;
}

pe_object_t* pe_metadata_new_errext(const char* name, const pe_gcs_extent_t* extent,
                                    double accuracy, int areacode, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!extent)
        return call.refuse(353);
    if (accuracy < 0)
        return call.refuse(352, accuracy);

    auto* record = call.make<pe_metadata_t>();
    if (record) {
        record->extent = *extent;
        record->accuracy = accuracy;
        record->areacode = areacode;
    }
    return record;
}

pe_object_t* pe_metadata_new(const char* name, const pe_gcs_extent_t* extent, double accuracy,
                             int areacode) {
    return pe_metadata_new_errext(name, extent, accuracy, areacode, nullptr);
}

// The const_cast hands out a writable pointer into the record: writing through it changes the
// metadata itself, and it lasts no longer than the object.
pe_gcs_extent_t* pe_metadata_gcs_extent_ptr(const pe_object_t* metadata) {
    auto* record = Pe::as<pe_metadata_t>(const_cast<pe_object_t*>(metadata));
    return record ? &record->extent : nullptr;
}

void pe_metadata_gcs_extent(const pe_object_t* metadata, pe_gcs_extent_t* extent) {
    if (extent)
        *extent = Pe::field(metadata, &pe_metadata_t::extent);
}

double pe_metadata_accuracy(const pe_object_t* metadata) {
    return Pe::field(metadata, &pe_metadata_t::accuracy, 999);
}

int pe_metadata_areacode(const pe_object_t* metadata) {
    return Pe::field(metadata, &pe_metadata_t::areacode);
}

bool pe_metadata_t::equals(const pe_metadata_t& other) const {
    return areacode == other.areacode && Pe::same_name(name, other.name) &&
           pe_gcs_extent_eq(&extent, &other.extent) && pe_near_equal(accuracy, other.accuracy);
}
