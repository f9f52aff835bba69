/*
 * Answers look-ups by code, name or position in three constant method tables, and builds method
 * objects from the rows found. The three groups of functions work alike. A getter reads the code
 * of the object, finds the row with that code and picks one function out of it through a member
 * pointer. An object that has a name but no code yet must therefore go through the `_set_code`
 * function of its group before the getters can find its row.
 */
#include "core/pe_rs/transformations/method_lists.h"

#include "core/pe_rs/objects/methods.h"
#include "core/pe_rs/projections/registry_support.h"

// The getters below come through here on each call, so what they return follows the code that the
// object has at that moment.
const pe_mth_vector_t* pe_methlist_from_code(int code) {
    return Pe_registry::find_code(pe_methlist_tbl, code);
}

const pe_mth_vector_t* pe_methlist_from_name(const char* name) {
    return Pe_registry::find_name(pe_methlist_tbl, name);
}

// The index is a position in the table, from 0 to pe_methlist_count() - 1, and has nothing to do
// with the code.
const pe_mth_vector_t* pe_methlist_from_indx(int index) {
    return Pe_registry::at(pe_methlist_tbl, index);
}

// Taken from the table itself, so it follows when a row is added; the cast turns the unsigned size
// into the int that the index look-up takes.
int pe_methlist_count() {
    return int(pe_methlist_tbl.size());
}

// Looks up by name, since the code is what is being filled in. The type check comes first, so an
// object of another type is left as it is.
void pe_methlist_set_code(pe_object_t* method) {
    if (pe_method_p(method))
        Pe_registry::stamp(method, pe_methlist_from_name(method->name));
}

// The status passed on records that the object was asked for by code; the look-up by name passes
// PE_STATUS_STRING instead.
pe_object_t* pe_methlist_method_from_code(int code, pe_err_t* err) {
    if (const pe_mth_vector_t* entry = pe_methlist_from_code(code))
        return Pe_registry::with_status(pe_method_new_methlist(entry, err), PE_STATUS_CODE);
    // Reached only when no row has the code. If a row was found but the object could not be made,
    // the function has already returned, and `err` was left to the constructor.
    return Pe_registry::unknown_code(err, 215, __func__, code);
}

// Differs from the look-up by code in the status and in the error number, so a caller can tell
// which kind of request failed.
pe_object_t* pe_methlist_method_from_name(const char* name, pe_err_t* err) {
    if (const pe_mth_vector_t* entry = pe_methlist_from_name(name))
        return Pe_registry::with_status(pe_method_new_methlist(entry, err), PE_STATUS_STRING);
    return Pe_registry::unknown_name(err, 305, __func__, name);
}

// An object whose code is not in the table leads to a null row, which function_of receives in
// place of an entry.
pe_mth_func pe_methlist_get_forward(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::fwd);
}

pe_mth_func pe_methlist_get_inverse(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::inv);
}

// Rows such as Molodensky leave this function null, so test the result before calling it; HARN,
// NADCON and NTv2 have one.
pe_mth_load_func pe_methlist_get_constfunc(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::load);
}

pe_unload_func pe_methlist_get_unloadfunc(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::unload);
}

// Together with the validity function this comes from one parameter list per row, so the two agree
// on which parameters the method has.
pe_dflts_func pe_methlist_get_dfltsfunc(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::dflts);
}

pe_valid_func pe_methlist_get_validfunc(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::valid);
}

// Has to be tested for null before the call, as only the rows of grid methods fill it in.
pe_usable_func pe_methlist_get_usablefunc(const pe_object_t* method) {
    return Pe_registry::function_of(pe_methlist_from_code(pe_method_code(method)),
                                    &pe_mth_vector_t::usable);
}

// Searches the vertical table only. The same code given to the geographic or planar look-up is
// matched against other rows.
const pe_vtm_vector_t* pe_vtmethlist_from_code(int code) {
    return Pe_registry::find_code(pe_vtmethlist_tbl, code);
}

const pe_vtm_vector_t* pe_vtmethlist_from_name(const char* name) {
    return Pe_registry::find_name(pe_vtmethlist_tbl, name);
}

const pe_vtm_vector_t* pe_vtmethlist_from_indx(int index) {
    return Pe_registry::at(pe_vtmethlist_tbl, index);
}

int pe_vtmethlist_count() {
    return int(pe_vtmethlist_tbl.size());
}

// A geographic or planar method object fails the type check and keeps its code, even if its name
// occurs in this table.
void pe_vtmethlist_set_code(pe_object_t* vtmethod) {
    if (pe_vtmethod_p(vtmethod))
        Pe_registry::stamp(vtmethod, pe_vtmethlist_from_name(vtmethod->name));
}

// Follows pe_methlist_method_from_code, with the constructor for vertical methods and an error
// number of its own.
pe_object_t* pe_vtmethlist_vtmethod_from_code(int code, pe_err_t* err) {
    if (const pe_vtm_vector_t* entry = pe_vtmethlist_from_code(code))
        return Pe_registry::with_status(pe_vtmethod_new_vtmethlist(entry, err), PE_STATUS_CODE);
    return Pe_registry::unknown_code(err, 222, __func__, code);
}

pe_object_t* pe_vtmethlist_vtmethod_from_name(const char* name, pe_err_t* err) {
    if (const pe_vtm_vector_t* entry = pe_vtmethlist_from_name(name))
        return Pe_registry::with_status(pe_vtmethod_new_vtmethlist(entry, err), PE_STATUS_STRING);
    return Pe_registry::unknown_name(err, 307, __func__, name);
}

pe_vtm_func pe_vtmethlist_get_forward(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::fwd);
}

pe_vtm_func pe_vtmethlist_get_inverse(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::inv);
}

// Null for the two vertical offset rows, which work from parameters alone.
pe_vtm_load_func pe_vtmethlist_get_constfunc(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::load);
}

pe_unload_func pe_vtmethlist_get_unloadfunc(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::unload);
}

pe_dflts_func pe_vtmethlist_get_dfltsfunc(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::dflts);
}

pe_valid_func pe_vtmethlist_get_validfunc(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::valid);
}

pe_usable_func pe_vtmethlist_get_usablefunc(const pe_object_t* vtmethod) {
    return Pe_registry::function_of(pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod)),
                                    &pe_vtm_vector_t::usable);
}

// Planar rows have no load, parameter or usability functions, so this group has getters for the
// two directions and the coefficient array alone.
const pe_htm_vector_t* pe_htmethlist_from_code(int code) {
    return Pe_registry::find_code(pe_htmethlist_tbl, code);
}

const pe_htm_vector_t* pe_htmethlist_from_name(const char* name) {
    return Pe_registry::find_name(pe_htmethlist_tbl, name);
}

const pe_htm_vector_t* pe_htmethlist_from_indx(int index) {
    return Pe_registry::at(pe_htmethlist_tbl, index);
}

int pe_htmethlist_count() {
    return int(pe_htmethlist_tbl.size());
}

// Needs the name to be in place already, as the row is found by it.
void pe_htmethlist_set_code(pe_object_t* htmethod) {
    if (pe_htmethod_p(htmethod))
        Pe_registry::stamp(htmethod, pe_htmethlist_from_name(htmethod->name));
}

pe_object_t* pe_htmethlist_htmethod_from_code(int code, pe_err_t* err) {
    if (const pe_htm_vector_t* entry = pe_htmethlist_from_code(code))
        return Pe_registry::with_status(pe_htmethod_new_htmethlist(entry, err), PE_STATUS_CODE);
    return Pe_registry::unknown_code(err, 216, __func__, code);
}

pe_object_t* pe_htmethlist_htmethod_from_name(const char* name, pe_err_t* err) {
    if (const pe_htm_vector_t* entry = pe_htmethlist_from_name(name))
        return Pe_registry::with_status(pe_htmethod_new_htmethlist(entry, err), PE_STATUS_STRING);
    return Pe_registry::unknown_name(err, 306, __func__, name);
}

pe_htm_func pe_htmethlist_get_forward(const pe_object_t* htmethod) {
    return Pe_registry::function_of(pe_htmethlist_from_code(pe_htmethod_code(htmethod)),
                                    &pe_htm_vector_t::fwd);
}

pe_htm_func pe_htmethlist_get_inverse(const pe_object_t* htmethod) {
    return Pe_registry::function_of(pe_htmethlist_from_code(pe_htmethod_code(htmethod)),
                                    &pe_htm_vector_t::inv);
}

// Unlike the getters, this calls the function of the row and returns its result, so each
// successful call makes another array.
pe_object_t* pe_htmethlist_array(const pe_object_t* htmethod) {
    const pe_htm_vector_t* entry = pe_htmethlist_from_code(pe_htmethod_code(htmethod));
    // The row is tested here because the call goes through it directly, without function_of; an
    // unknown code gives null.
    return entry ? entry->array() : nullptr;
}
