/*
 * Builds and queries objects that pair a name with an algorithm's functions: projections and three
 * families of transformation methods. A constructor opens a Pe::Construction, then fills a new
 * record from the functions it was given or, in most families, turns to a registry by name.
 * Function getters mostly read the record first and fall back on the registry, so a record may
 * hold nulls and still answer. Parameter defaults and checks come from the registry alone, through
 * two shared helpers. The code stored in a record is its link to the registry entry.
 */
#include "core/pe_rs/objects/records.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/transformations/method_lists.h"

namespace {

// The pointer to member lets one template serve getters in all four families. The registry is
// asked only when the record's own pointer is null, and it gets the object itself. For a
// projection with its own forward but a null constfunc, the forward comes from the record and the
// constfunc from the registry.
template <class Record, class Function>
Function own_or_registry(const pe_object_t* object, Function Record::*member,
                         Function (*registry)(const pe_object_t*)) {
    const Function own = Pe::field(object, member);
    return own ? own : registry(object);
}

// The callers look up `defaults` before this function tests `object`, so the registry getters are
// called with a null object too. A result of 0 can mean a missing argument, where the slots stay
// as they were, or no defaults function, where they have been emptied.
int fill_defaults(const pe_object_t* object, pe_dflts_func defaults, pe_object_t** parameters) {
    if (!object || !parameters)
        return 0;
    // A null source makes copy_slots write null to PE_PARM_MAX slots, so the caller's array must
    // be that long. Old pointers are overwritten, not deleted: a caller who owns them has to
    // release them first. It runs before `defaults` so that slots left unfilled read as empty.
    Pe::copy_slots(nullptr, parameters);
    return defaults ? defaults(parameters) : 0;
}

// `entry` is the registry's answer for `code`; without one, `unknown_code` is reported.
template <class Entry>
int check_parameters(const char* function, const Entry* entry, int unknown_code,
                     pe_object_t* const* parameters, const char* name, int code, pe_err_t* err) {
    // Tested before the entry, because such codes pass whether or not the registry knows them.
    // Code 0 with slots gives 1 and reports nothing, while code 0 with null `parameters` falls
    // through to the error below.
    if (parameters && code <= 0)
        return 1;
    // From here the entry's own check decides the result, and it gets `err` to report into.
    if (parameters && entry)
        return entry->valid(parameters, name, err);
    // Reached with null `parameters`, whatever the code, or with a positive code that has no
    // entry. The null array takes precedence: it gives 330 even when the code is unknown as well.
    // With slots present, an unknown projection code gives 349.
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, parameters ? unknown_code : 330, function,
               's', name ? name : "");
    return 0;
}

// `one` and `other` are two names of the same algorithm.
bool same_name_or_twins(const char* a, const char* b, const char* one, const char* other) {
    // The twins are tested in both orders, so the result does not depend on which object comes
    // first. "Gauss_Kruger" against "Transverse_Mercator" fails the first test and passes the
    // second; swapped, they pass the third. One twin against an unrelated name fails all three.
    return Pe::same_name(a, b) || (Pe::same_name(a, one) && Pe::same_name(b, other)) ||
           (Pe::same_name(a, other) && Pe::same_name(b, one));
}

} // namespace

pe_object_t* pe_projection_new_extended(const char* name, pe_prj_func forward, pe_prj_func inverse,
                                        pe_horizon_func horizon_gcs, pe_horizon_func horizon_pcs,
                                        pe_horizon_func horizon_gcs_raster,
                                        pe_horizon_func horizon_pcs_raster,
                                        pe_prj_constants_func constfunc, pe_err_t* err) {
    // This must come before any step that can report, because the Construction clears `err` and
    // may then leave a warning about the length of the name.
    const Pe::Construction call(__func__, name, err);
    // One missing function is enough to switch to the registry, and then the other arguments no
    // longer count. With a forward but a null inverse, the forward, the horizons and the constfunc
    // given here are all dropped in favour of the entry.
    if (!forward || !inverse) {
        const pe_prj_vector_t* entry = pe_projlist_from_name(name);
        return entry ? pe_projection_new_projlist(entry, err) : call.refuse(340);
    }
    auto* record = call.make<pe_projection_t>();
    // `make` can yield null, which then goes back to the caller as the result.
    if (record) {
        record->forward = forward;
        record->inverse = inverse;
        record->horizon_gcs = horizon_gcs;
        record->horizon_pcs = horizon_pcs;
        record->horizon_gcs_raster = horizon_gcs_raster;
        record->horizon_pcs_raster = horizon_pcs_raster;
        record->constfunc = constfunc;
        // Links the record to the registry by code. The horizon functions and the constfunc may be
        // null here, and their getters then rely on this link to find a replacement.
        pe_projlist_set_code(record);
    }
    return record;
}

pe_object_t* pe_projection_new_errext(const char* name, pe_prj_func forward, pe_prj_func inverse,
                                      pe_horizon_func horizon_gcs, pe_err_t* err) {
    // Errors carry the name pe_projection_new_extended, since that function passes its own
    // __func__ to the Construction.
    return pe_projection_new_extended(name, forward, inverse, horizon_gcs, nullptr, nullptr,
                                      nullptr, nullptr, err);
}

pe_object_t* pe_projection_new(const char* name, pe_prj_func forward, pe_prj_func inverse,
                               pe_horizon_func horizon_gcs) {
    // Without an error object, the caller sees a failure only as a null result.
    return pe_projection_new_errext(name, forward, inverse, horizon_gcs, nullptr);
}

pe_object_t* pe_projection_new_projlist(const pe_prj_vector_t* entry, pe_err_t* err) {
    return Pe::make_from_entry<pe_projection_t>(__func__, entry, err);
}

// Compares the stored pointers, not the answers of the getters. A record with a null horizon
// therefore differs from one that stores the very function the registry would supply. The
// constfunc takes no part in the comparison.
bool pe_projection_t::equals(const pe_projection_t& other) const {
    return forward == other.forward && inverse == other.inverse &&
           horizon_gcs == other.horizon_gcs && horizon_pcs == other.horizon_pcs &&
           horizon_gcs_raster == other.horizon_gcs_raster &&
           horizon_pcs_raster == other.horizon_pcs_raster &&
           same_name_or_twins(name, other.name, "Gauss_Kruger", "Transverse_Mercator");
}

// The object's own function wins over the registry's, so a caller can construct a projection under
// a registered name with a different implementation.
pe_prj_func pe_projection_forward(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::forward, pe_projlist_get_forward);
}

pe_prj_func pe_projection_inverse(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::inverse, pe_projlist_get_inverse);
}

pe_prj_constants_func pe_projection_constfunc(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::constfunc, pe_projlist_get_constfunc);
}

pe_horizon_func pe_projection_horizon_gcs(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::horizon_gcs, pe_projlist_get_horizon_gcs);
}

pe_horizon_func pe_projection_horizon_pcs(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::horizon_pcs, pe_projlist_get_horizon_pcs);
}

pe_horizon_func pe_projection_horizon_gcs_raster(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::horizon_gcs_raster,
                           pe_projlist_get_raster_gcs);
}

pe_horizon_func pe_projection_horizon_pcs_raster(const pe_object_t* projection) {
    return own_or_registry(projection, &pe_projection_t::horizon_pcs_raster,
                           pe_projlist_get_raster_pcs);
}

// The defaults function has no place in the record: it is looked up in the registry even for a
// projection built from the caller's own functions.
int pe_projection_defaults(const pe_object_t* projection, pe_object_t** parameters) {
    return fill_defaults(projection, pe_projlist_get_dfltsfunc(projection), parameters);
}

// Plain forwarding is enough here, because filling defaults takes no error object and so reports
// no function name.
int pe_parameter_projection_defaults(const pe_object_t* projection, pe_object_t** parameters) {
    return pe_projection_defaults(projection, parameters);
}

// The entry is looked up before the code is tested, so the registry is also asked about codes of 0
// or less; check_parameters then accepts those without using the answer.
int pe_projection_valid(pe_object_t* const* parameters, const char* name, int code, pe_err_t* err) {
    return check_parameters(__func__, pe_projlist_from_code(code), 349, parameters, name, code,
                            err);
}

// Repeats the call instead of forwarding to pe_projection_valid, because __func__ has to be the
// name of this function in the report.
int pe_parameter_projection_valid(pe_object_t* const* parameters, const char* name, int code,
                                  pe_err_t* err) {
    return check_parameters(__func__, pe_projlist_from_code(code), 349, parameters, name, code,
                            err);
}

pe_object_t* pe_method_new_errext(const char* name, pe_mth_plain_func forward,
                                  pe_mth_plain_func inverse, pe_err_t* err) {
    // The name is written out, so both constructors of the plain pair report as pe_method_new.
    // With __func__ the text would change to the longer name.
    const Pe::Construction call("pe_method_new", name, err);
    if (!forward || !inverse)
        return call.refuse(340);
    auto* record = call.make<pe_method_t>();
    if (record) {
        // Code 0 marks a method without a registry entry. Passed on to pe_method_valid together
        // with slots, it gives 1 and asks for no parameters.
        record->code = 0;
        record->forward = forward;
        record->inverse = inverse;
    }
    return record;
}

pe_object_t* pe_method_new(const char* name, pe_mth_plain_func forward, pe_mth_plain_func inverse) {
    return pe_method_new_errext(name, forward, inverse, nullptr);
}

pe_object_t* pe_method_new_extended(const char* name, pe_mth_func forward, pe_mth_func inverse,
                                    pe_mth_load_func constfunc, pe_unload_func unloadfunc,
                                    pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // As for projections, a single null function discards the rest. The loader and unloader given
    // here are not merged into the registry's method.
    if (!forward || !inverse) {
        const pe_mth_vector_t* entry = pe_methlist_from_name(name);
        return entry ? pe_method_new_methlist(entry, err) : call.refuse(340);
    }
    auto* record = call.make<pe_method_t>();
    if (record) {
        record->forward_ext = forward;
        record->inverse_ext = inverse;
        record->constfunc = constfunc;
        record->unloadfunc = unloadfunc;
        // An extended method gets its code from the registry, in contrast to the plain pair's
        // fixed 0. A constfunc left null above can then be answered through the entry.
        pe_methlist_set_code(record);
    }
    return record;
}

pe_object_t* pe_method_ext_new_errext(const char* name, pe_mth_func forward, pe_mth_func inverse,
                                      pe_err_t* err) {
    // The null loader leaves both the loader and the unloader to the registry, as
    // pe_method_unloadfunc looks at the constfunc first.
    return pe_method_new_extended(name, forward, inverse, nullptr, nullptr, err);
}

pe_object_t* pe_method_ext_new(const char* name, pe_mth_func forward, pe_mth_func inverse) {
    return pe_method_ext_new_errext(name, forward, inverse, nullptr);
}

pe_object_t* pe_method_new_methlist(const pe_mth_vector_t* entry, pe_err_t* err) {
    return Pe::make_from_entry<pe_method_t>(__func__, entry, err);
}

// Two methods named "HARN" and "NADCON" are equal when their stored extended functions match,
// whichever of them comes first.
bool pe_method_t::equals(const pe_method_t& other) const {
    return forward_ext == other.forward_ext && inverse_ext == other.inverse_ext &&
           same_name_or_twins(name, other.name, "HARN", "NADCON");
}

// The registry has no part in this getter or in the plain inverse: a method without a plain pair
// of its own gets no substitute.
pe_mth_plain_func pe_method_forward(const pe_object_t* method) {
    return Pe::field(method, &pe_method_t::forward);
}

pe_mth_plain_func pe_method_inverse(const pe_object_t* method) {
    return Pe::field(method, &pe_method_t::inverse);
}

pe_unload_func pe_method_unloadfunc(const pe_object_t* method) {
    // A loader and its unloader belong together, so the choice hangs on the loader. If the method
    // has its own loader and a null unloader, the answer is null; taking the registry's unloader
    // would hand it data that a different loader produced.
    return Pe::field(method, &pe_method_t::constfunc) ? Pe::field(method, &pe_method_t::unloadfunc)
                                                      : pe_methlist_get_unloadfunc(method);
}

pe_mth_func pe_method_forward_ext(const pe_object_t* method) {
    return own_or_registry(method, &pe_method_t::forward_ext, pe_methlist_get_forward);
}

pe_mth_func pe_method_inverse_ext(const pe_object_t* method) {
    return own_or_registry(method, &pe_method_t::inverse_ext, pe_methlist_get_inverse);
}

pe_mth_load_func pe_method_constfunc(const pe_object_t* method) {
    return own_or_registry(method, &pe_method_t::constfunc, pe_methlist_get_constfunc);
}

// The registry decides by the object, so a method built with a plain pair gets defaults only if
// the registry finds a function for it.
int pe_method_defaults(const pe_object_t* method, pe_object_t** parameters) {
    return fill_defaults(method, pe_methlist_get_dfltsfunc(method), parameters);
}

int pe_parameter_method_defaults(const pe_object_t* method, pe_object_t** parameters) {
    return pe_method_defaults(method, parameters);
}

// An unknown positive code is reported as 350, which tells methods apart from projections with 349
// and vertical methods with 351.
int pe_method_valid(pe_object_t* const* parameters, const char* name, int code, pe_err_t* err) {
    return check_parameters(__func__, pe_methlist_from_code(code), 350, parameters, name, code,
                            err);
}

int pe_parameter_method_valid(pe_object_t* const* parameters, const char* name, int code,
                              pe_err_t* err) {
    return check_parameters(__func__, pe_methlist_from_code(code), 350, parameters, name, code,
                            err);
}

pe_object_t* pe_htmethod_new_errext(const char* name, pe_htm_func forward, pe_htm_func inverse,
                                    pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // The registry path needs both the name and an entry; 340 is reported when a function is
    // missing and the name finds nothing.
    if (!forward || !inverse) {
        const pe_htm_vector_t* entry = pe_htmethlist_from_name(name);
        return entry ? pe_htmethod_new_htmethlist(entry, err) : call.refuse(340);
    }
    auto* record = call.make<pe_htmethod_t>();
    if (record) {
        record->forward = forward;
        record->inverse = inverse;
        pe_htmethlist_set_code(record);
    }
    return record;
}

pe_object_t* pe_htmethod_new(const char* name, pe_htm_func forward, pe_htm_func inverse) {
    return pe_htmethod_new_errext(name, forward, inverse, nullptr);
}

pe_object_t* pe_htmethod_new_htmethlist(const pe_htm_vector_t* entry, pe_err_t* err) {
    auto* record = Pe::make_from_entry<pe_htmethod_t>(__func__, entry, err);
    if (record) {
        // Stores the entry's functions in the record, since equality compares stored pointers. A
        // method made from the entry can then equal one constructed with the same two functions
        // and the same name.
        record->forward = entry->fwd;
        record->inverse = entry->inv;
    }
    return record;
}

// Unlike projections, planar methods have no twin names: functions and name must both match.
bool pe_htmethod_t::equals(const pe_htmethod_t& other) const {
    return forward == other.forward && inverse == other.inverse && Pe::same_name(name, other.name);
}

pe_htm_func pe_htmethod_forward(const pe_object_t* htmethod) {
    return own_or_registry(htmethod, &pe_htmethod_t::forward, pe_htmethlist_get_forward);
}

pe_htm_func pe_htmethod_inverse(const pe_object_t* htmethod) {
    return own_or_registry(htmethod, &pe_htmethod_t::inverse, pe_htmethlist_get_inverse);
}

pe_object_t* pe_vtmethod_new_extended(const char* name, pe_vtm_func forward, pe_vtm_func inverse,
                                      pe_vtm_load_func constfunc, pe_unload_func unloadfunc,
                                      pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // The same rule as for the extended geographic methods: the constfunc and unloadfunc arguments
    // count only when both functions are given.
    if (!forward || !inverse) {
        const pe_vtm_vector_t* entry = pe_vtmethlist_from_name(name);
        return entry ? pe_vtmethod_new_vtmethlist(entry, err) : call.refuse(340);
    }
    auto* record = call.make<pe_vtmethod_t>();
    if (record) {
        record->forward = forward;
        record->inverse = inverse;
        record->constfunc = constfunc;
        record->unloadfunc = unloadfunc;
        // The registry answers pe_vtmethod_coordsys_type by this code, so the record needs it even
        // when all its functions are its own.
        pe_vtmethlist_set_code(record);
    }
    return record;
}

pe_object_t* pe_vtmethod_new_errext(const char* name, pe_vtm_func forward, pe_vtm_func inverse,
                                    pe_err_t* err) {
    return pe_vtmethod_new_extended(name, forward, inverse, nullptr, nullptr, err);
}

pe_object_t* pe_vtmethod_new(const char* name, pe_vtm_func forward, pe_vtm_func inverse) {
    return pe_vtmethod_new_errext(name, forward, inverse, nullptr);
}

pe_object_t* pe_vtmethod_new_vtmethlist(const pe_vtm_vector_t* entry, pe_err_t* err) {
    return Pe::make_from_entry<pe_vtmethod_t>(__func__, entry, err);
}

// The loader and unloader are left out, so methods that differ only in those are equal.
bool pe_vtmethod_t::equals(const pe_vtmethod_t& other) const {
    return forward == other.forward && inverse == other.inverse && Pe::same_name(name, other.name);
}

int pe_vtmethod_coordsys_type(const pe_object_t* vtmethod) {
    // The type is not kept in the record but read from the entry of its code. A method without an
    // entry gives 0, the same answer as an entry that accepts any system.
    const pe_vtm_vector_t* entry = pe_vtmethlist_from_code(pe_vtmethod_code(vtmethod));
    return entry ? entry->coordsys_type : 0;
}

pe_vtm_func pe_vtmethod_forward(const pe_object_t* vtmethod) {
    return own_or_registry(vtmethod, &pe_vtmethod_t::forward, pe_vtmethlist_get_forward);
}

pe_vtm_func pe_vtmethod_inverse(const pe_object_t* vtmethod) {
    return own_or_registry(vtmethod, &pe_vtmethod_t::inverse, pe_vtmethlist_get_inverse);
}

pe_vtm_load_func pe_vtmethod_constfunc(const pe_object_t* vtmethod) {
    return own_or_registry(vtmethod, &pe_vtmethod_t::constfunc, pe_vtmethlist_get_constfunc);
}

pe_unload_func pe_vtmethod_unloadfunc(const pe_object_t* vtmethod) {
    return own_or_registry(vtmethod, &pe_vtmethod_t::unloadfunc, pe_vtmethlist_get_unloadfunc);
}

int pe_vtmethod_defaults(const pe_object_t* vtmethod, pe_object_t** parameters) {
    return fill_defaults(vtmethod, pe_vtmethlist_get_dfltsfunc(vtmethod), parameters);
}

int pe_parameter_vtmethod_defaults(const pe_object_t* vtmethod, pe_object_t** parameters) {
    return pe_vtmethod_defaults(vtmethod, parameters);
}

int pe_vtmethod_valid(pe_object_t* const* parameters, const char* name, int code, pe_err_t* err) {
    return check_parameters(__func__, pe_vtmethlist_from_code(code), 351, parameters, name, code,
                            err);
}

// Calls the helper directly for the sake of __func__, like the other pe_parameter_ checks.
int pe_parameter_vtmethod_valid(pe_object_t* const* parameters, const char* name, int code,
                                pe_err_t* err) {
    return check_parameters(__func__, pe_vtmethlist_from_code(code), 351, parameters, name, code,
                            err);
}
