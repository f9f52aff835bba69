/*
 * Translates the numbers of object kinds and states to printable names and back, by walking two
 * constant tables from the top. The way from number to text goes through a finder that gives a row
 * or null, and null becomes an empty string. The way from text to number compares with
 * pe_strcmp_i, which disregards case and takes a hyphen for an underscore. The texts returned lie
 * in the tables, so they last as long as the program and are not to be freed.
 */
#include "core/pe_rs/support/types.h"

#include "core/common/ascii.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/strings.h"

namespace {

// The texts are stored in the row itself, so a new one must fit with its terminator.
// "PE_STATUS_DISCONTINUED" takes 23 of the 24 bytes.
struct Status_name {
    int status;
    char macro[24];
    char name[16];
};

// The last row serves look-ups by text only, because find_status_name masks out bit 128 before it
// compares.
constexpr Status_name pe_name_statuses[] = {
    {PE_STATUS_NONE, "PE_STATUS_NONE", "none"},
    {PE_STATUS_NEW, "PE_STATUS_NEW", "new"},
    {PE_STATUS_STRING, "PE_STATUS_STRING", "string"},
    {PE_STATUS_CODE, "PE_STATUS_CODE", "code"},
    {PE_STATUS_USER, "PE_STATUS_USER", "user"},
    {PE_STATUS_CODECHANGE, "PE_STATUS_CODECHANGE", "codechange"},
    {PE_STATUS_DISCONTINUED, "PE_STATUS_DISCONTINUED", "discontinued"},
    {PE_STATUS_DEAD, "PE_STATUS_DEAD", "dead"},
    {PE_STATUS_DONOTUSE, "PE_STATUS_DONOTUSE", "do_not_use"},
};

// "description" fills its 12 bytes exactly, so a longer name needs a larger array.
struct Type_name {
    int type;
    char name[12];
    char abbreviation[4];
};

// Masks that join several kinds, such as PE_TYPE_COORDSYS, have rows of their own, since a type is
// matched as a whole and not bit by bit.
constexpr Type_name pe_name_types[] = {
    {PE_TYPE_GEOGCS, "geogcs", "gcs"},
    {PE_TYPE_PROJCS, "projcs", "pcs"},
    {PE_TYPE_COORDSYS, "coordsys", "crs"},
    {PE_TYPE_VERTCS, "vertcs", "vcs"},
    {PE_TYPE_GEOXYZCS, "geoxyzcs", "xyz"},
    {PE_TYPE_HVCOORDSYS, "hvcoordsys", "hvc"},
    {PE_TYPE_DATUM, "datum", "dat"},
    {PE_TYPE_VDATUM, "vdatum", "vdt"},
    {PE_TYPE_HVDATUM, "hvdatum", "hvd"},
    {PE_TYPE_GEOGTRAN, "geogtran", "gtf"},
    {PE_TYPE_VERTTRAN, "verttran", "vtf"},
    {PE_TYPE_LINUNIT, "linunit", "lin"},
    {PE_TYPE_ANGUNIT, "angunit", "ang"},
    {PE_TYPE_AREAUNIT, "areaunit", "are"},
    {PE_TYPE_UNIT, "unit", "uni"},
    {PE_TYPE_PRIMEM, "primem", "pri"},
    {PE_TYPE_SPHEROID, "spheroid", "sph"},
    {PE_TYPE_METHOD, "method", "mth"},
    {PE_TYPE_HTMETHOD, "htmethod", "htm"},
    {PE_TYPE_VTMETHOD, "vtmethod", "vtm"},
    {PE_TYPE_PROJECTION, "projection", "prj"},
    {PE_TYPE_PARAMETER, "parameter", "par"},
    {PE_TYPE_AUTHORITY, "authority", "ath"},
    {PE_TYPE_DISPNAME, "dispname", "dsp"},
    {PE_TYPE_ADJHCS, "adjhcs", "adj"},
    {PE_TYPE_ARRAY, "array", "arr"},
    {PE_TYPE_AREAINFO, "areainfo", "inf"},
    {PE_TYPE_DESCRIPTION, "description", "dsc"},
    {PE_TYPE_METADATA, "metadata", "mda"},
    {PE_TYPE_DEFSTRING, "defstring", "def"},
};

// Looks at the low eight bits and compares the lower seven. 0x84 becomes 4 and finds "code"; 0x80
// becomes 0 and finds "none". 0 itself and 0x100 have no low bits set and give null.
const Status_name* find_status_name(int status) {
    for (const Status_name& row : pe_name_statuses) {
        if ((status & 0xFF) != 0 && row.status == (status & 0x7F))
            return &row;
    }
    return nullptr;
}

const Type_name* find_type_name(int type) {
    for (const Type_name& row : pe_name_types) {
        if (row.type == type)
            return &row;
    }
    return nullptr;
}

} // namespace

const char* pe_status_to_string(int status) {
    const Status_name* row = find_status_name(status);
    return row ? row->name : "";
}

const char* pe_status_to_macro(int status) {
    const Status_name* row = find_status_name(status);
    return row ? row->macro : "";
}

// A leading digit decides for a number, which may be a mix of flags that no row names, such as 5.
// A sign is no digit, so "-1" is looked up as a name and gives 0. The null test protects the read
// of the first character.
int pe_string_to_status(const char* text) {
    if (text && Vorl_runtimecore::Common::Ascii::is_digit(*text))
        return pe_atoi(text) & 0xFF;
    for (const Status_name& row : pe_name_statuses) {
        if (pe_strcmp_i(text, row.name) == 0 || pe_strcmp_i(text, row.macro) == 0)
            return row.status;
    }
    return PE_STATUS_NONE;
}

const char* pe_type_to_name(int type) {
    const Type_name* row = find_type_name(type);
    return row ? row->name : "";
}

const char* pe_type_to_abbr(int type) {
    const Type_name* row = find_type_name(type);
    return row ? row->abbreviation : "";
}

int pe_name_to_type(const char* name) {
    for (const Type_name& row : pe_name_types) {
        if (pe_strcmp_i(name, row.name) == 0)
            return row.type;
    }
    return PE_TYPE_NONE;
}

// Tests both texts of a row before moving on, so "PCS" and "projcs" give the same type, whereas
// pe_name_to_type knows "projcs" alone.
int pe_abbr_to_type(const char* text) {
    for (const Type_name& row : pe_name_types) {
        if (pe_strcmp_i(text, row.name) == 0 || pe_strcmp_i(text, row.abbreviation) == 0)
            return row.type;
    }
    return PE_TYPE_NONE;
}

int pe_auxiliary_sphere_name_to_code(const char*) {
    return -1;
}

const char* pe_auxiliary_sphere_code_to_name(int) {
    return "";
}
