#pragma once

// The small objects that describe other objects: authority, display name and metadata.
//
// Here as for all types, a constructor clears `err` (which may be null), warns of a name of
// PE_NAME_MAX bytes or more and cuts it, and returns null after reporting a bad argument. The form
// without "_errext" is the same with no error record.

#include "core/pe_rs/objects/object.h"

struct pe_gcs_extent_t;

// Who issued a code. Needs a name and a positive code. Without a version, "EPSG" and "VORL" get
// that of the built-in definitions.
pe_object_t* pe_authority_new_errext(const char* name, int code, const char* version,
                                     pe_err_t* err);
pe_object_t* pe_authority_new(const char* name, int code, const char* version);
// 0 for an invalid object.
int pe_authority_authcode(const pe_object_t* authority);
// The buffer holds PE_VERSION_MAX bytes.
char* pe_authority_version(const pe_object_t* authority, char* buffer);

// A name for people, of 1 to 79 UTF-16 units. The forms without "_u" take UTF-8.
pe_object_t* pe_dispname_new_errext_u(const char16_t* text, pe_err_t* err);
pe_object_t* pe_dispname_new_errext(const char* text, pe_err_t* err);
pe_object_t* pe_dispname_new_u(const char16_t* text);
pe_object_t* pe_dispname_new(const char* text);
char16_t* pe_dispname_uname(const pe_object_t* dispname, char16_t* buffer);
void pe_dispname_uname_set(pe_object_t* dispname, const char16_t* text);
// The text inside the record; null when it is empty.
const char16_t* pe_dispname_uname_get(const pe_object_t* dispname);

// The area of use of a system or transformation, and its accuracy in metres. `extent` is copied.
pe_object_t* pe_metadata_new_errext(const char* name, const pe_gcs_extent_t* extent,
                                    double accuracy, int areacode, pe_err_t* err);
pe_object_t* pe_metadata_new(const char* name, const pe_gcs_extent_t* extent, double accuracy,
                             int areacode);
pe_gcs_extent_t* pe_metadata_gcs_extent_ptr(const pe_object_t* metadata);
// Zeros for an invalid object.
void pe_metadata_gcs_extent(const pe_object_t* metadata, pe_gcs_extent_t* extent);
// 999, which stands for unknown, for an invalid object.
double pe_metadata_accuracy(const pe_object_t* metadata);
int pe_metadata_areacode(const pe_object_t* metadata);
