#pragma once

// The kinds and states of engine objects, and their printable names.

// Sizes of text buffers, terminator included.
inline constexpr int PE_NAME_MAX = 80;
inline constexpr int PE_VERSION_MAX = 16;
inline constexpr int PE_MESSAGE_MAX = 256;
inline constexpr int PE_BUFFER_MAX = 3072;

// One bit a kind, so that a mask selects a family.
inline constexpr int PE_TYPE_NONE = 0;
inline constexpr int PE_TYPE_GEOGCS = 0x1;
inline constexpr int PE_TYPE_PROJCS = 0x2;
inline constexpr int PE_TYPE_GEOXYZCS = 0x4;
inline constexpr int PE_TYPE_VERTCS = 0x8;
inline constexpr int PE_TYPE_HVCOORDSYS = 0x10;
inline constexpr int PE_TYPE_DATUM = 0x20;
inline constexpr int PE_TYPE_VDATUM = 0x40;
inline constexpr int PE_TYPE_GEOGTRAN = 0x80;
inline constexpr int PE_TYPE_LINUNIT = 0x100;
inline constexpr int PE_TYPE_ANGUNIT = 0x200;
inline constexpr int PE_TYPE_PRIMEM = 0x400;
inline constexpr int PE_TYPE_SPHEROID = 0x800;
inline constexpr int PE_TYPE_METHOD = 0x1000;
inline constexpr int PE_TYPE_HTMETHOD = 0x2000;
inline constexpr int PE_TYPE_PROJECTION = 0x4000;
inline constexpr int PE_TYPE_PARAMETER = 0x8000;
inline constexpr int PE_TYPE_AUTHORITY = 0x10000;
inline constexpr int PE_TYPE_ADJHCS = 0x20000;
inline constexpr int PE_TYPE_ARRAY = 0x40000;
inline constexpr int PE_TYPE_VERTTRAN = 0x80000;
inline constexpr int PE_TYPE_VTMETHOD = 0x100000;
inline constexpr int PE_TYPE_AREAINFO = 0x200000;    // in definition databases only
inline constexpr int PE_TYPE_DESCRIPTION = 0x400000; // in definition databases only
inline constexpr int PE_TYPE_DISPNAME = 0x800000;
inline constexpr int PE_TYPE_METADATA = 0x1000000;
inline constexpr int PE_TYPE_DEFSTRING = 0x2000000; // in definition databases only
inline constexpr int PE_TYPE_AREAUNIT = 0x4000000;

inline constexpr int PE_TYPE_COORDSYS = PE_TYPE_GEOGCS | PE_TYPE_PROJCS;
inline constexpr int PE_TYPE_HVDATUM = PE_TYPE_DATUM | PE_TYPE_VDATUM;
inline constexpr int PE_TYPE_UNIT = PE_TYPE_LINUNIT | PE_TYPE_ANGUNIT;

// Where an object came from, or what its definition database says about it.
inline constexpr int PE_STATUS_NONE = 0;
inline constexpr int PE_STATUS_NEW = 1;
inline constexpr int PE_STATUS_STRING = 2;
inline constexpr int PE_STATUS_CODE = 4;
inline constexpr int PE_STATUS_USER = 8;
inline constexpr int PE_STATUS_CODECHANGE = 16;
inline constexpr int PE_STATUS_DISCONTINUED = 32;
inline constexpr int PE_STATUS_DEAD = 64;
inline constexpr int PE_STATUS_DONOTUSE = 128;

// "code" and "PE_STATUS_CODE"; the do-not-use bit is disregarded. Empty for no such status.
const char* pe_status_to_string(int status);
const char* pe_status_to_macro(int status);
// Takes either form, or a decimal number; 0 for anything else.
int pe_string_to_status(const char* text);

// "projcs" and "pcs"; empty for a flag without a name.
const char* pe_type_to_name(int type);
const char* pe_type_to_abbr(int type);
// 0 for an unknown text. The second takes names too.
int pe_name_to_type(const char* name);
int pe_abbr_to_type(const char* name_or_abbreviation);

// Auxiliary spheres go by number only: these answer -1 and the empty string.
int pe_auxiliary_sphere_name_to_code(const char* name);
const char* pe_auxiliary_sphere_code_to_name(int code);
