#pragma once

// What the registries of projections, parameters and transformation methods share. An entry has
// `code`, `auth_name`, `auth_version` and `name`; a table is a span of pointers to entries.

#include "core/pe_rs/objects/object.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/strings.h"

#include <span>

namespace Pe_registry {

inline constexpr const char* own_authority = "VORL";
inline constexpr const char* own_version = "10.2.1";

template <class Entry>
const Entry* find_code(std::span<const Entry* const> table, int code) {
    for (const Entry* entry : table) {
        if (entry->code == code)
            return entry;
    }
    return nullptr;
}

template <class Entry>
const Entry* find_name(std::span<const Entry* const> table, const char* name) {
    for (const Entry* entry : table) {
        if (pe_strcmp_ci(entry->name, name) == 0)
            return entry;
    }
    return nullptr;
}

template <class Entry>
const Entry* at(std::span<const Entry* const> table, int index) {
    return index >= 0 && index < std::ssize(table) ? table[index] : nullptr;
}

template <class Entry, class Function>
Function function_of(const Entry* entry, Function Entry::*member) {
    return entry ? entry->*member : nullptr;
}

// Gives a valid object the code and authority of `entry`, unless that is null.
template <class Entry>
void stamp(pe_object_t* object, const Entry* entry) {
    if (entry)
        pe_object_code_set(object, entry->code, 0, entry->auth_name, entry->auth_version);
}

inline pe_object_t* with_status(pe_object_t* object, int status) {
    pe_object_status_set(object, status);
    return object;
}

// These report `number` under `function`, and return null.
inline pe_object_t* unknown_code(pe_err_t* err, int number, const char* function, int code) {
    pe_err_clear(err);
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_FACTORY, number, function, 'd', code);
    return nullptr;
}
inline pe_object_t* unknown_name(pe_err_t* err, int number, const char* function,
                                 const char* name) {
    pe_err_clear(err);
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, number, function, 's', name ? name : "");
    return nullptr;
}

// A parameter that an algorithm looks for, and the level at which its absence is reported.
struct Need {
    int code;
    int level;
};
constexpr Need needed(int code) {
    return {code, PE_ERR_ERROR};
}
constexpr Need expected(int code) {
    return {code, PE_ERR_WARNING};
}

inline void report_missing(pe_err_t* err, int level, const char* object, const char* parameter) {
    pe_err_arg(err, level, PE_ERR_TYPE_ARGUMENT, 347, object, 's', parameter);
}

// Reports each need whose slot is empty, in their order. 0 when one of them is an error. Any
// parameter in the slot will do, whatever its name.
inline int check_needs(std::span<const Need> needs, pe_object_t* const* parameters,
                       const char* name, pe_err_t* err) {
    int valid = 1;
    for (const Need& need : needs) {
        const pe_parmlist_t& entry = *pe_parmlist_from_code(need.code);
        if (!parameters[entry.slot]) {
            report_missing(err, need.level, name, entry.name);
            valid &= need.level != PE_ERR_ERROR;
        }
    }
    return valid;
}

} // namespace Pe_registry
