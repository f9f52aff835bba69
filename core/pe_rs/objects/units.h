#pragma once

// Linear, angular and area units, whose factors are metres, radians and square metres per unit.
//
// A generic `unit` becomes linear or angular when its name and factor are those of a built-in unit.
// Otherwise it keeps both type flags and is accepted as either.

#include "core/pe_rs/objects/object.h"

#include <span>

inline constexpr int PE_UNIT_ABBR_MAX = 16;

// The bodies of the constructors below. The factor must be positive; null texts are empty.
pe_object_t* pe_unit_new_of_type(int type, const char* name, const char* display,
                                 const char* plural, const char* abbr, double factor,
                                 pe_err_t* err);
pe_object_t* pe_unit_new_of_type(int type, const char* name, const char16_t* display,
                                 const char16_t* plural, const char16_t* abbr, double factor,
                                 pe_err_t* err);

// The getters for a unit of any kind. The factor of an invalid one is 1. Buffers hold PE_NAME_MAX
// bytes or units, PE_UNIT_ABBR_MAX for the abbreviation.
enum class pe_unit_text_t { display, plural, abbr };
double pe_anyunit_factor(const pe_object_t* unit);
char* pe_anyunit_text(const pe_object_t* unit, pe_unit_text_t which, char* utf8);
char16_t* pe_anyunit_text(const pe_object_t* unit, pe_unit_text_t which, char16_t* utf16);

#define PE_UNIT_OPERATIONS(t, flag)                                                                \
    inline pe_object_t* pe_##t##_ext_utf8_new_errext(const char* name, const char* display,        \
                                                     const char* plural, const char* abbr,         \
                                                     double factor, pe_err_t* err) {               \
        return pe_unit_new_of_type(flag, name, display, plural, abbr, factor, err);                \
    }                                                                                              \
    inline pe_object_t* pe_##t##_ext_utf8_new(const char* name, const char* display,               \
                                              const char* plural, const char* abbr,                \
                                              double factor) {                                     \
        return pe_unit_new_of_type(flag, name, display, plural, abbr, factor, nullptr);            \
    }                                                                                              \
    inline pe_object_t* pe_##t##_ext_new_errext(const char* name, const char16_t* display,         \
                                                const char16_t* plural, const char16_t* abbr,      \
                                                double factor, pe_err_t* err) {                    \
        return pe_unit_new_of_type(flag, name, display, plural, abbr, factor, err);                \
    }                                                                                              \
    inline pe_object_t* pe_##t##_ext_new(const char* name, const char16_t* display,                \
                                         const char16_t* plural, const char16_t* abbr,             \
                                         double factor) {                                          \
        return pe_unit_new_of_type(flag, name, display, plural, abbr, factor, nullptr);            \
    }                                                                                              \
    inline pe_object_t* pe_##t##_new_errext(const char* name, double factor, pe_err_t* err) {      \
        return pe_unit_new_of_type(flag, name, "", "", "", factor, err);                           \
    }                                                                                              \
    inline pe_object_t* pe_##t##_new(const char* name, double factor) {                            \
        return pe_unit_new_of_type(flag, name, "", "", "", factor, nullptr);                       \
    }                                                                                              \
    inline double pe_##t##_factor(const pe_object_t* o) {                                          \
        return pe_anyunit_factor(pe_object_if(o, flag));                                           \
    }                                                                                              \
    inline char* pe_##t##_display(const pe_object_t* o, char* buffer) {                            \
        return pe_anyunit_text(pe_object_if(o, flag), pe_unit_text_t::display, buffer);            \
    }                                                                                              \
    inline char* pe_##t##_plural(const pe_object_t* o, char* buffer) {                             \
        return pe_anyunit_text(pe_object_if(o, flag), pe_unit_text_t::plural, buffer);             \
    }                                                                                              \
    inline char* pe_##t##_abbr(const pe_object_t* o, char* buffer) {                               \
        return pe_anyunit_text(pe_object_if(o, flag), pe_unit_text_t::abbr, buffer);               \
    }                                                                                              \
    inline char16_t* pe_##t##_udisplay(const pe_object_t* o, char16_t* buffer) {                   \
        return pe_anyunit_text(pe_object_if(o, flag), pe_unit_text_t::display, buffer);            \
    }                                                                                              \
    inline char16_t* pe_##t##_uplural(const pe_object_t* o, char16_t* buffer) {                    \
        return pe_anyunit_text(pe_object_if(o, flag), pe_unit_text_t::plural, buffer);             \
    }                                                                                              \
    inline char16_t* pe_##t##_uabbr(const pe_object_t* o, char16_t* buffer) {                      \
        return pe_anyunit_text(pe_object_if(o, flag), pe_unit_text_t::abbr, buffer);               \
    }

PE_UNIT_OPERATIONS(linunit, PE_TYPE_LINUNIT)
PE_UNIT_OPERATIONS(angunit, PE_TYPE_ANGUNIT)
PE_UNIT_OPERATIONS(areaunit, PE_TYPE_AREAUNIT)
PE_UNIT_OPERATIONS(unit, PE_TYPE_UNIT)
#undef PE_UNIT_OPERATIONS

// The reference code links a linear unit and its area unit; 0 for none. It travels together with
// the three texts, of which those given as null are skipped.
int pe_linunit_refcode(const pe_object_t* unit);
int pe_areaunit_refcode(const pe_object_t* unit);
int pe_linunit_get_refcode(const pe_object_t* unit, char16_t* display, char16_t* plural,
                           char16_t* abbr);
int pe_areaunit_get_refcode(const pe_object_t* unit, char16_t* display, char16_t* plural,
                            char16_t* abbr);
void pe_linunit_set_refcode(pe_object_t* unit, int refcode, const char16_t* display,
                            const char16_t* plural, const char16_t* abbr);
void pe_areaunit_set_refcode(pe_object_t* unit, int refcode, const char16_t* display,
                             const char16_t* plural, const char16_t* abbr);

// What turns a value in `from` into one in `to`. NaN for an invalid unit or an unknown code.
double pe_linunit_conversion_factor(const pe_object_t* from, const pe_object_t* to);
double pe_angunit_conversion_factor(const pe_object_t* from, const pe_object_t* to);
double pe_areaunit_conversion_factor(const pe_object_t* from, const pe_object_t* to);
double pe_linunit_conversion_factor_from_codes(int from, int to);
double pe_angunit_conversion_factor_from_codes(int from, int to);
double pe_areaunit_conversion_factor_from_codes(int from, int to);
double pe_linunit_factor_from_code(int code);
double pe_angunit_factor_from_code(int code);
double pe_areaunit_factor_from_code(int code);

// The exact factor of the built-in unit with this name (any name, when null) and nearly this
// factor; else `factor`. Repairs what writing a factor as text has cost.
double pe_linunit_validate(const char* name, double factor);
double pe_angunit_validate(const char* name, double factor);
double pe_areaunit_validate(const char* name, double factor);
// The same over angular, then linear units, by name only. `type` gets the flag of the kind found,
// or PE_TYPE_UNIT.
double pe_anyunit_validate(const char* name, int* type, double factor);

struct pe_unit_row_t {
    int code;
    const char* name;
    double factor;
};
extern const std::span<const pe_unit_row_t> pe_angunit_tbl, pe_linunit_tbl, pe_areaunit_tbl;
