#pragma once

// Objects as XML, and back. An object is an element named after its type, with its values as
// attributes and its components as children:
//
//   <DATUM name="D_WGS_1984">
//    <SPHEROID name="WGS_1984" axis="6378137.0" flattening="298.257223563"/>
//   </DATUM>
//
// `auth` and `flags` are those of wkt.h, except that PE_WKT_CANONICAL only stops the look-up in
// `auth`: a name read as a synonym is still written as it was read. Readers take names as they are.

#include "core/pe_rs/objects/object.h"

struct pe_xd_t;

// These functions return 0 when the text and its terminator fit `size` bytes; else the text's
// length, and the buffer is empty. -1 for a null buffer or an invalid object.
int pe_xml_object_to_buf(const pe_object_t* object, const char* auth, unsigned flags, int size,
                         char* buffer);
int pe_xml_object_to_str(const pe_object_t* object, const char* auth, unsigned flags, int size,
                         char* buffer);

// These functions read the root element, or when that is not of a type in a non-zero `mask`, the
// first element named after the mask. They return a new object, or null with the first fault in
// `err`.
pe_object_t* pe_xml_buf_to_object(int mask, const char* text, const char* auth, pe_err_t* err);
pe_object_t* pe_xml_str_to_object(int mask, const char* text, const char* auth, pe_err_t* err);

// The same to and from the trees of xml_document.h; the caller owns the result. `type` is a single
// type or a family.
pe_xd_t* pe_xml_xd_from_object(const pe_object_t* object, const char* auth, unsigned flags);
pe_object_t* pe_xml_xd_to_object(int type, const pe_xd_t* element, pe_err_t* err);

#define PE_XML_OPERATIONS(t, flag)                                                                 \
    inline pe_xd_t* pe_xml_xd_from_##t(const pe_object_t* o, const char* auth, unsigned flags) {   \
        return pe_xml_xd_from_object(pe_object_if(o, flag), auth, flags);                          \
    }                                                                                              \
    inline pe_object_t* pe_xml_xd_to_##t(const pe_xd_t* element, const char*, pe_err_t* err) {     \
        return pe_xml_xd_to_object(flag, element, err);                                            \
    }
PE_ALL_TYPES(PE_XML_OPERATIONS)
#undef PE_XML_OPERATIONS
