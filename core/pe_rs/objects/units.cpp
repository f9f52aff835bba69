/*
 * Creates units, reads and compares them, and converts between them with the help of the built-in
 * tables. Both constructor bodies check text lengths, let `make_unit` settle the type and factor,
 * then store the texts. The public functions for each kind are thin: they pick a type flag or a
 * table and leave the work to the shared helpers above them. Table searches by factor allow a
 * small tolerance and give back the table's own value, while searches by code give NaN when
 * nothing fits.
 */
#include "core/pe_rs/objects/records.h"
#include "core/pe_rs/support/numbers.h"

namespace {

using Unit_table = std::span<const pe_unit_row_t>;

const pe_unit_row_t* find_unit(Unit_table table, const char* name, double factor) {
    for (const pe_unit_row_t& row : table) {
        // Both name and factor must fit, so a known name with a different factor is no match. With
        // a null name the first row with a close factor wins, which makes table order matter.
        if (pe_near_equal(row.factor, factor) && (!name || Pe::same_name(row.name, name)))
            return &row;
    }
    return nullptr;
}

// Replaces a nearly right factor by the table's. If a row holds 0.3048, an input of
// 0.30480000000000001 or one off by a last digit comes back as that row's value; with no match the
// input is returned unchanged.
double exact_factor(Unit_table table, const char* name, double factor) {
    const pe_unit_row_t* row = find_unit(table, name, factor);
    return row ? row->factor : factor;
}

double factor_of_code(Unit_table table, int code) {
    const auto row = std::ranges::find(table, code, &pe_unit_row_t::code);
    // NaN passes through the divisions in the functions that take two codes, so one unknown code
    // makes their whole result NaN.
    return row != table.end() ? row->factor : pe_double_nan();
}

double factor_between(int type, const pe_object_t* from, const pe_object_t* to) {
    if (!pe_object_if(from, type) || !pe_object_if(to, type))
        return pe_double_nan();
    // Both factors are relative to the same base unit, so their quotient converts directly. From
    // kilometres to metres it is 1000 / 1 = 1000, and in reverse 1 / 1000 = 0.001.
    return pe_anyunit_factor(from) / pe_anyunit_factor(to);
}

// Errors should name a constructor of the right kind, and `__func__` in the shared bodies would
// name `pe_unit_new_of_type` instead.
const char* unit_constructor_name(int type) {
    switch (type) {
    case PE_TYPE_LINUNIT:
        return "pe_linunit_new_errext";
    case PE_TYPE_ANGUNIT:
        return "pe_angunit_new_errext";
    case PE_TYPE_AREAUNIT:
        return "pe_areaunit_new_errext";
    default:
        return "pe_unit_new_errext";
    }
}

pe_unit_t* make_unit(const Pe::Construction& call, int type, double factor) {
    if (factor <= 0)
        return call.refuse(304, factor);
    // Only a generic unit is looked up, which may change both its type and its factor. This must
    // happen before the record is made, since the type goes into its creation. Units of a stated
    // kind keep the factor as given.
    if (type != PE_TYPE_LINUNIT && type != PE_TYPE_ANGUNIT && type != PE_TYPE_AREAUNIT)
        factor = pe_anyunit_validate(call.name(), &type, factor);
    auto* record = call.make<pe_unit_t>(type);
    if (record)
        record->factor = factor;
    return record;
}

// Gives a constant text for an object that is not a unit, so `pe_anyunit_text` can pass the result
// on without a null test.
const char16_t* unit_text(const pe_object_t* unit, pe_unit_text_t which) {
    const auto* record = Pe::as<pe_unit_t>(unit);
    if (!record)
        return u"";
    return which == pe_unit_text_t::display  ? record->display
           : which == pe_unit_text_t::plural ? record->plural
                                             : record->abbr;
}

int unit_text_capacity(pe_unit_text_t which) {
    return which == pe_unit_text_t::abbr ? PE_UNIT_ABBR_MAX : PE_NAME_MAX;
}

int get_unit_reference(const pe_object_t* unit, char16_t* display, char16_t* plural,
                       char16_t* abbr) {
    // The callers turn a unit of the wrong kind into null. Stopping here leaves their buffers
    // untouched, whereas `pe_anyunit_text` would write to them.
    if (!unit)
        return 0;
    pe_anyunit_text(unit, pe_unit_text_t::display, display);
    pe_anyunit_text(unit, pe_unit_text_t::plural, plural);
    pe_anyunit_text(unit, pe_unit_text_t::abbr, abbr);
    return Pe::field(unit, &pe_unit_t::refcode);
}

// The code is overwritten on each call, but a null text keeps the one already stored.
void set_unit_reference(pe_object_t* unit, int refcode, const char16_t* display,
                        const char16_t* plural, const char16_t* abbr) {
    auto* record = Pe::as<pe_unit_t>(unit);
    if (!record)
        return;
    record->refcode = refcode;
    if (display)
        pe_strncpy_u(record->display, display, PE_NAME_MAX);
    if (plural)
        pe_strncpy_u(record->plural, plural, PE_NAME_MAX);
    if (abbr)
        pe_strncpy_u(record->abbr, abbr, PE_UNIT_ABBR_MAX);
}

} // namespace

pe_object_t* pe_unit_new_of_type(int type, const char* name, const char* display,
                                 const char* plural, const char* abbr, double factor,
                                 pe_err_t* err) {
    const Pe::Construction call(unit_constructor_name(type), name, err);
    const auto check = [&call](const char* text, int capacity) {
        // The length is counted in UTF-16 units, as stored, and the terminator needs one place:
        // with a capacity of 16, a text of 15 fits and one of 16 draws a warning. It is only a
        // warning, so construction goes on.
        if (pe_str_utf8_to_uni_len(text) >= capacity)
            call.warn_too_long(text);
    };
    check(display, PE_NAME_MAX);
    check(plural, PE_NAME_MAX);
    check(abbr, PE_UNIT_ABBR_MAX);

    pe_unit_t* record = make_unit(call, type, factor);
    if (record) {
        pe_str_utf8_to_uni(record->display, display, PE_NAME_MAX);
        pe_str_utf8_to_uni(record->plural, plural, PE_NAME_MAX);
        pe_str_utf8_to_uni(record->abbr, abbr, PE_UNIT_ABBR_MAX);
    }
    return record;
}

pe_object_t* pe_unit_new_of_type(int type, const char* name, const char16_t* display,
                                 const char16_t* plural, const char16_t* abbr, double factor,
                                 pe_err_t* err) {
    const Pe::Construction call(unit_constructor_name(type), name, err);
    const auto check = [&call](const char16_t* text, int capacity) {
        if (pe_strlen_u(text) >= capacity)
            call.warn_too_long(call.name());
    };
    check(display, PE_NAME_MAX);
    check(plural, PE_NAME_MAX);
    check(abbr, PE_UNIT_ABBR_MAX);

    pe_unit_t* record = make_unit(call, type, factor);
    // Needs no null test, because `set_unit_reference` returns at once when it gets no unit. The
    // reference code starts as 0, meaning none.
    set_unit_reference(record, 0, display, plural, abbr);
    return record;
}

bool pe_unit_t::equals(const pe_unit_t& other) const {
    // Texts and reference code are left out, so units that differ only in their display names are
    // equal.
    return pe_near_equal(factor, other.factor) && Pe::same_name(name, other.name);
}

double pe_anyunit_factor(const pe_object_t* unit) {
    // The fallback of 1 leaves a value unchanged when it is multiplied or divided by the factor.
    return Pe::field(unit, &pe_unit_t::factor, 1);
}

char* pe_anyunit_text(const pe_object_t* unit, pe_unit_text_t which, char* utf8) {
    if (utf8)
        pe_str_uni_to_utf8(utf8, unit_text(unit, which), unit_text_capacity(which));
    return utf8;
}

char16_t* pe_anyunit_text(const pe_object_t* unit, pe_unit_text_t which, char16_t* utf16) {
    if (utf16)
        pe_strncpy_u(utf16, unit_text(unit, which), unit_text_capacity(which));
    return utf16;
}

double pe_anyunit_validate(const char* name, int* type, double factor) {
    // A name is required here, unlike in `exact_factor`, because the factor alone cannot tell the
    // kinds apart: metre and radian both have a factor of 1.
    const pe_unit_row_t* angular = name ? find_unit(pe_angunit_tbl, name, factor) : nullptr;
    const pe_unit_row_t* linear = name ? find_unit(pe_linunit_tbl, name, factor) : nullptr;
    // Angular is preferred if both tables match, and the returned factor follows the same order,
    // so type and factor come from the same row.
    if (type)
        *type = angular ? PE_TYPE_ANGUNIT : linear ? PE_TYPE_LINUNIT : PE_TYPE_UNIT;
    return angular ? angular->factor : linear ? linear->factor : factor;
}

int pe_linunit_refcode(const pe_object_t* unit) {
    // With null buffers the texts are skipped and only the code is returned.
    return pe_linunit_get_refcode(unit, nullptr, nullptr, nullptr);
}

int pe_linunit_get_refcode(const pe_object_t* unit, char16_t* display, char16_t* plural,
                           char16_t* abbr) {
    return get_unit_reference(pe_object_if(unit, PE_TYPE_LINUNIT), display, plural, abbr);
}

void pe_linunit_set_refcode(pe_object_t* unit, int refcode, const char16_t* display,
                            const char16_t* plural, const char16_t* abbr) {
    set_unit_reference(pe_object_if(unit, PE_TYPE_LINUNIT), refcode, display, plural, abbr);
}

int pe_areaunit_refcode(const pe_object_t* unit) {
    return pe_areaunit_get_refcode(unit, nullptr, nullptr, nullptr);
}

int pe_areaunit_get_refcode(const pe_object_t* unit, char16_t* display, char16_t* plural,
                            char16_t* abbr) {
    return get_unit_reference(pe_object_if(unit, PE_TYPE_AREAUNIT), display, plural, abbr);
}

void pe_areaunit_set_refcode(pe_object_t* unit, int refcode, const char16_t* display,
                             const char16_t* plural, const char16_t* abbr) {
    set_unit_reference(pe_object_if(unit, PE_TYPE_AREAUNIT), refcode, display, plural, abbr);
}

double pe_linunit_conversion_factor(const pe_object_t* from, const pe_object_t* to) {
    return factor_between(PE_TYPE_LINUNIT, from, to);
}

double pe_linunit_conversion_factor_from_codes(int from, int to) {
    // No kind check is needed, since both codes are looked up in the linear table alone.
    return pe_linunit_factor_from_code(from) / pe_linunit_factor_from_code(to);
}

double pe_linunit_factor_from_code(int code) {
    return factor_of_code(pe_linunit_tbl, code);
}

double pe_linunit_validate(const char* name, double factor) {
    return exact_factor(pe_linunit_tbl, name, factor);
}

double pe_angunit_conversion_factor(const pe_object_t* from, const pe_object_t* to) {
    return factor_between(PE_TYPE_ANGUNIT, from, to);
}

double pe_angunit_conversion_factor_from_codes(int from, int to) {
    return pe_angunit_factor_from_code(from) / pe_angunit_factor_from_code(to);
}

double pe_angunit_factor_from_code(int code) {
    return factor_of_code(pe_angunit_tbl, code);
}

double pe_angunit_validate(const char* name, double factor) {
    return exact_factor(pe_angunit_tbl, name, factor);
}

double pe_areaunit_conversion_factor(const pe_object_t* from, const pe_object_t* to) {
    return factor_between(PE_TYPE_AREAUNIT, from, to);
}

double pe_areaunit_conversion_factor_from_codes(int from, int to) {
    return pe_areaunit_factor_from_code(from) / pe_areaunit_factor_from_code(to);
}

double pe_areaunit_factor_from_code(int code) {
    return factor_of_code(pe_areaunit_tbl, code);
}

double pe_areaunit_validate(const char* name, double factor) {
    return exact_factor(pe_areaunit_tbl, name, factor);
}
