/*
 * Each function switches on the type, asks that type's own list, and turns the row it gets into a
 * common `Pe_registry_entry`, so callers can treat projections, parameters and the kinds of
 * methods alike. A failed lookup and a type without a registry look the same to the caller: a
 * count of 0 or an empty optional.
 */
#include "core/pe_rs/factory/registries.h"

#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/transformations/method_lists.h"

namespace {

// Works for any row type with these four members. The entry points at the row's texts and does not
// copy them, so it is valid only as long as the row is.
template <class Row>
std::optional<Pe_registry_entry> entry_of(const Row* row) {
    if (!row)
        return std::nullopt;
    return Pe_registry_entry{row->code, row->name, row->auth_name, row->auth_version};
}

} // namespace

int pe_registry_count(int type) {
    switch (type) {
    case PE_TYPE_METHOD:
        return pe_methlist_count();
    case PE_TYPE_HTMETHOD:
        return pe_htmethlist_count();
    case PE_TYPE_VTMETHOD:
        return pe_vtmethlist_count();
    case PE_TYPE_PROJECTION:
        return pe_projlist_count();
    case PE_TYPE_PARAMETER:
        return pe_parmlist_count();
    default:
        return 0;
    }
}

std::optional<Pe_registry_entry> pe_registry_at(int type, int position) {
    // A position outside the list turns the type into `PE_TYPE_NONE`, which ends in the default
    // case. With a count of 0, no position passes, so types without a registry end there too.
    switch (position >= 0 && position < pe_registry_count(type) ? type : PE_TYPE_NONE) {
    case PE_TYPE_METHOD:
        return entry_of(pe_methlist_from_indx(position));
    case PE_TYPE_HTMETHOD:
        return entry_of(pe_htmethlist_from_indx(position));
    case PE_TYPE_VTMETHOD:
        return entry_of(pe_vtmethlist_from_indx(position));
    case PE_TYPE_PROJECTION:
        return entry_of(pe_projlist_from_indx(position));
    case PE_TYPE_PARAMETER:
        // Parameters are read straight from their table, so the range check above is all that
        // bounds this index.
        return entry_of(&pe_parmlist_tbl[position]);
    default:
        return std::nullopt;
    }
}

std::optional<Pe_registry_entry> pe_registry_from_code(int type, int code) {
    switch (type) {
    case PE_TYPE_METHOD:
        return entry_of(pe_methlist_from_code(code));
    case PE_TYPE_HTMETHOD:
        return entry_of(pe_htmethlist_from_code(code));
    case PE_TYPE_VTMETHOD:
        return entry_of(pe_vtmethlist_from_code(code));
    case PE_TYPE_PROJECTION:
        return entry_of(pe_projlist_from_code(code));
    case PE_TYPE_PARAMETER:
        return entry_of(pe_parmlist_from_code(code));
    default:
        return std::nullopt;
    }
}

std::optional<Pe_registry_entry> pe_registry_from_name(int type, const char* name) {
    switch (type) {
    case PE_TYPE_METHOD:
        return entry_of(pe_methlist_from_name(name));
    case PE_TYPE_HTMETHOD:
        return entry_of(pe_htmethlist_from_name(name));
    case PE_TYPE_VTMETHOD:
        return entry_of(pe_vtmethlist_from_name(name));
    case PE_TYPE_PROJECTION:
        return entry_of(pe_projlist_from_name(name));
    case PE_TYPE_PARAMETER:
        return entry_of(pe_parmlist_from_name(name));
    default:
        return std::nullopt;
    }
}
