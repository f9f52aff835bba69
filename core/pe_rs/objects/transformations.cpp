/*
 * Creates and reads the records for geographic and vertical transformations, coefficient arrays
 * and adjusted horizontal systems. The constructors test their arguments in turn, stop at the
 * first bad one, and hand components over only once the new record exists. Accessors check the
 * kind of object first, so a wrong one gives a neutral result. A transformation also carries
 * constants that are loaded on request: the load calls find the method's load function and run it
 * through the record's `constants` member, which the status and pointer getters read and the
 * unload calls clear.
 */
#include "core/pe_rs/objects/records.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <climits>

namespace {

// Calls a method's load function, if it has one, with the dataset's name and `arguments`.
template <class Transformation, class Load, class... Arguments>
int load_method_constants(const Transformation& transformation, Load load, Arguments... arguments) {
    // The lambda fills `constants` through the reference and returns a status, from which
    // `constants.load` makes the caller's result. This works on a const transformation, so loading
    // needs no writable object.
    return transformation.constants.load([&](pe_constants_t*& constants) {
        // The pointer is left untouched here, so only the status tells that the method has nothing
        // to load.
        if (!load)
            return PE_CONSTANTS_NOT_NEEDED;
        // Allocated before the load function runs, because that function receives the block as its
        // first argument.
        constants = pe_constants_new();
        if (!constants)
            return PE_CONSTANTS_FAILED;
        // The slot is checked before its name is read, since a method without a dataset need not
        // have a parameter there.
        const pe_object_t* dataset = transformation.parameters[PE_SLOT_DATASET];
        return load(constants, pe_parameter_p(dataset) ? dataset->name : "", arguments...);
    });
}

// A method without a usability test counts as usable once there are parameters. They are tested
// first, so `usable` is not called with a null slot array.
int is_usable(pe_usable_func usable, pe_object_t* const* parameters) {
    return parameters && (!usable || usable(parameters));
}

} // namespace

pe_object_t* pe_geogtran_new_errext(const char* name, pe_object_t* geogcs1, pe_object_t* geogcs2,
                                    pe_object_t* method, pe_object_t* const* parameters,
                                    pe_err_t* err) {
    // Carries the function name, object name and error target into each refusal below. `err` may
    // be null, as `pe_geogtran_new` passes it.
    const Pe::Construction call(__func__, name, err);
    if (!pe_geogcs_p(geogcs1))
        return call.refuse(332);
    if (!pe_geogcs_p(geogcs2))
        return call.refuse(333);
    if (!pe_method_p(method))
        return call.refuse(335);
    if (!parameters)
        return call.refuse(330);
    // Must follow the method check, because `method->code` is read here. The validator gets `err`
    // itself, so no second error is raised on failure.
    if (!pe_method_valid(parameters, call.name(), method->code, err))
        return nullptr;

    // The exits above leave the components alone, so after a null result the caller still owns
    // them. Once the record exists it takes over the three objects and the parameters.
    auto* record = call.make<pe_geogtran_t>();
    if (record) {
        record->geogcs1.reset(geogcs1);
        record->geogcs2.reset(geogcs2);
        record->method.reset(method);
        record->parameters.adopt(parameters);
    }
    return record;
}

pe_object_t* pe_geogtran_new(const char* name, pe_object_t* geogcs1, pe_object_t* geogcs2,
                             pe_object_t* method, pe_object_t* const* parameters) {
    return pe_geogtran_new_errext(name, geogcs1, geogcs2, method, parameters, nullptr);
}

pe_object_t* pe_geogtran_geogcs1(const pe_object_t* geogtran) {
    return Pe::component(geogtran, &pe_geogtran_t::geogcs1);
}

pe_object_t* pe_geogtran_geogcs2(const pe_object_t* geogtran) {
    return Pe::component(geogtran, &pe_geogtran_t::geogcs2);
}

pe_object_t* pe_geogtran_method(const pe_object_t* geogtran) {
    return Pe::component(geogtran, &pe_geogtran_t::method);
}

pe_object_t* const* pe_geogtran_parameters_ptr(const pe_object_t* geogtran) {
    return Pe::slots<pe_geogtran_t>(geogtran);
}

void pe_geogtran_parameters(const pe_object_t* geogtran, pe_object_t** parameters) {
    // Only pointers are copied. The parameter objects still belong to the record, so the caller
    // must not delete them.
    Pe::copy_slots(pe_geogtran_parameters_ptr(geogtran), parameters);
}

bool pe_geogtran_t::equals(const pe_geogtran_t& other) const {
    // Direction counts: each system is compared with its counterpart, so a transformation and its
    // reverse differ. Loaded constants play no part, so loading one of two equal records leaves
    // them equal.
    return Pe::same_name(name, other.name) && parameters.equals(other.parameters) &&
           Pe::same_object(geogcs1, other.geogcs1) && Pe::same_object(geogcs2, other.geogcs2) &&
           Pe::same_object(method, other.method);
}

int pe_geogtran_load_constants_with_extent(const pe_object_t* geogtran, int in_memory,
                                           const pe_gcs_extent_t* extent) {
    const auto* record = Pe::as<pe_geogtran_t>(geogtran);
    // An invalid object gives 0 before any method is looked up, and `&&` reduces the load result
    // to 0 or 1. The method's function is called as load(constants, dataset name, in_memory,
    // extent).
    return record && load_method_constants(*record, pe_method_constfunc(record->method.get()),
                                           in_memory, extent);
}

int pe_geogtran_load_constants(const pe_object_t* geogtran) {
    return pe_geogtran_load_constants_with_extent(geogtran, 1, nullptr);
}

void pe_geogtran_unload_constants(pe_object_t* geogtran) {
    // The unload function comes from the same method as the load function, so each method releases
    // what it loaded itself.
    if (auto* record = Pe::as<pe_geogtran_t>(geogtran))
        record->constants.unload(pe_method_unloadfunc(record->method.get()));
}

pe_constants_t* pe_geogtran_constants(const pe_object_t* geogtran) {
    const auto* record = Pe::as<pe_geogtran_t>(geogtran);
    return record ? record->constants.get() : nullptr;
}

int pe_geogtran_constants_status(const pe_object_t* geogtran) {
    const auto* record = Pe::as<pe_geogtran_t>(geogtran);
    return record ? record->constants.status() : PE_CONSTANTS_NOT_LOADED;
}

int pe_geogtran_isconstloaded(const pe_object_t* geogtran) {
    // Narrower than the result of loading: a method that needs no constants has no block to point
    // at, so it can give 0 here after a load that returned 1.
    return pe_geogtran_constants(geogtran) != nullptr;
}

int pe_geogtran_usable(const pe_object_t* geogtran) {
    return is_usable(pe_methlist_get_usablefunc(pe_geogtran_method(geogtran)),
                     pe_geogtran_parameters_ptr(geogtran));
}

pe_object_t* pe_verttran_new_errext(const char* name, pe_object_t* coordsys, pe_object_t* vertcs1,
                                    pe_object_t* vertcs2, pe_object_t* vtmethod,
                                    pe_object_t* const* parameters, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // A null system is allowed and skips both this test and the comparison with the method's
    // accepted kinds.
    if (coordsys && !pe_coordsys_p(coordsys))
        return call.refuse(338);
    if (!pe_vertcs_p(vertcs1))
        return call.refuse(341);
    if (!pe_vertcs_p(vertcs2))
        return call.refuse(342);
    if (!parameters)
        return call.refuse(330);
    // Has to come before the next steps, which ask the method for its accepted kinds and read its
    // code.
    if (!pe_vtmethod_p(vtmethod))
        return call.refuse(343);
    const int accepted = pe_vtmethod_coordsys_type(vtmethod);
    // Types are bit flags, and one shared bit is enough. If `accepted` combines two flags, a
    // system with either one passes; if it is 0, the method sets no limit.
    if (coordsys && accepted && !(coordsys->type & accepted)) {
        // Formatted here instead of through `call.refuse`, because the message names both the kind
        // given and the kind expected.
        pe_err_fmt(err, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, 312, __func__, "%s: %s should be %s",
                   call.name(), pe_type_to_name(coordsys->type), pe_type_to_name(accepted));
        return nullptr;
    }
    if (!pe_vtmethod_valid(parameters, call.name(), vtmethod->code, err))
        return nullptr;

    auto* record = call.make<pe_verttran_t>();
    if (record) {
        record->coordsys.reset(coordsys);
        record->vertcs1.reset(vertcs1);
        record->vertcs2.reset(vertcs2);
        record->vtmethod.reset(vtmethod);
        record->parameters.adopt(parameters);
    }
    return record;
}

pe_object_t* pe_verttran_new(const char* name, pe_object_t* coordsys, pe_object_t* vertcs1,
                             pe_object_t* vertcs2, pe_object_t* vtmethod,
                             pe_object_t* const* parameters) {
    return pe_verttran_new_errext(name, coordsys, vertcs1, vertcs2, vtmethod, parameters, nullptr);
}

pe_object_t* pe_verttran_coordsys(const pe_object_t* verttran) {
    return Pe::component(verttran, &pe_verttran_t::coordsys);
}

pe_object_t* pe_verttran_vertcs1(const pe_object_t* verttran) {
    return Pe::component(verttran, &pe_verttran_t::vertcs1);
}

pe_object_t* pe_verttran_vertcs2(const pe_object_t* verttran) {
    return Pe::component(verttran, &pe_verttran_t::vertcs2);
}

pe_object_t* pe_verttran_vtmethod(const pe_object_t* verttran) {
    return Pe::component(verttran, &pe_verttran_t::vtmethod);
}

pe_object_t* const* pe_verttran_parameters_ptr(const pe_object_t* verttran) {
    return Pe::slots<pe_verttran_t>(verttran);
}

void pe_verttran_parameters(const pe_object_t* verttran, pe_object_t** parameters) {
    Pe::copy_slots(pe_verttran_parameters_ptr(verttran), parameters);
}

bool pe_verttran_t::equals(const pe_verttran_t& other) const {
    return Pe::same_name(name, other.name) && parameters.equals(other.parameters) &&
           Pe::same_object(coordsys, other.coordsys) && Pe::same_object(vertcs1, other.vertcs1) &&
           Pe::same_object(vertcs2, other.vertcs2) && Pe::same_object(vtmethod, other.vtmethod);
}

int pe_verttran_load_constants_with_extent(const pe_object_t* verttran, int in_memory,
                                           const pe_gcs_extent_t* extent) {
    const auto* record = Pe::as<pe_verttran_t>(verttran);
    // Returns early because the parameter slots are read below, before the shared helper is
    // reached.
    if (!record)
        return 0;
    const double value = pe_parameter_value(record->parameters[PE_SLOT_INTERPOLATION_TYPE]);
    // Converting a double outside the range of int is undefined behaviour, so such values become
    // INT_MAX. For example, 2.9 is cut to 2, while 1e12, -1e12 and NaN, for which the comparison
    // is false, all give INT_MAX.
    const int interpolation_type = std::abs(value) < INT_MAX ? int(value) : INT_MAX;
    // Vertical load functions take the interpolation type ahead of the two arguments that
    // geographic ones get, so the two kinds of function cannot be exchanged.
    return load_method_constants(*record, pe_vtmethod_constfunc(record->vtmethod.get()),
                                 interpolation_type, in_memory, extent);
}

int pe_verttran_load_constants(const pe_object_t* verttran, int in_memory) {
    // The caller chooses `in_memory` here, whereas the short geographic form passes 1.
    return pe_verttran_load_constants_with_extent(verttran, in_memory, nullptr);
}

void pe_verttran_unload_constants(pe_object_t* verttran) {
    if (auto* record = Pe::as<pe_verttran_t>(verttran))
        record->constants.unload(pe_vtmethod_unloadfunc(record->vtmethod.get()));
}

pe_constants_t* pe_verttran_constants(const pe_object_t* verttran) {
    const auto* record = Pe::as<pe_verttran_t>(verttran);
    return record ? record->constants.get() : nullptr;
}

int pe_verttran_constants_status(const pe_object_t* verttran) {
    const auto* record = Pe::as<pe_verttran_t>(verttran);
    return record ? record->constants.status() : PE_CONSTANTS_NOT_LOADED;
}

int pe_verttran_isconstloaded(const pe_object_t* verttran) {
    return pe_verttran_constants(verttran) != nullptr;
}

int pe_verttran_usable(const pe_object_t* verttran) {
    // Uses the vertical method list, which is separate from the geographic one; the rule for
    // missing tests or parameters is shared.
    return is_usable(pe_vtmethlist_get_usablefunc(pe_verttran_vtmethod(verttran)),
                     pe_verttran_parameters_ptr(verttran));
}

pe_object_t* pe_array_new_errext(const char* name, int count, const double* values, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // Guards the fixed storage in the record: counts of 1 and 16 pass, 0 and 17 are refused with
    // the count in the error.
    if (count < 1 || count > PE_ARRAY_MAX)
        return call.refuse(310, count);
    if (!values)
        return call.refuse(326);

    auto* record = call.make<pe_array_t>();
    if (record) {
        record->count = count;
        // The numbers are copied, so the caller keeps its buffer. A count of 3 fills elements 0 to
        // 2 and leaves the other 13 as the new record has them.
        std::copy_n(values, count, record->values);
    }
    return record;
}

pe_object_t* pe_array_new(const char* name, int count, const double* values) {
    return pe_array_new_errext(name, count, values, nullptr);
}

int pe_array_num_values(const pe_object_t* array) {
    return Pe::field(array, &pe_array_t::count);
}

const double* pe_array_values_pointer(const pe_object_t* array) {
    const auto* record = Pe::as<pe_array_t>(array);
    return record ? record->values : nullptr;
}

void pe_array_values_copy(const pe_object_t* array, double* values) {
    // Copies the whole fixed storage, not just `count` values, so the buffer needs room for
    // PE_ARRAY_MAX doubles even when the array has 3. An invalid array leaves the buffer
    // unchanged.
    if (const auto* record = Pe::as<pe_array_t>(array); record && values)
        std::ranges::copy(record->values, values);
}

int pe_array_values_set(pe_object_t* array, int count, const double* values) {
    auto* record = Pe::as<pe_array_t>(array);
    // The length is fixed at creation: an array of 7 accepts exactly 7 new values. Refusing before
    // the copy keeps the old values whole.
    if (!record || count != record->count || !values)
        return 0;
    std::copy_n(values, count, record->values);
    return 1;
}

int pe_array_name_set(pe_object_t* array, const char* name) {
    if (!pe_array_p(array))
        return 0;
    pe_strncpy(array->name, name, PE_NAME_MAX);
    return 1;
}

pe_object_t* pe_array_htmethod_default(const pe_object_t* htmethod) {
    return pe_htmethlist_array(htmethod);
}

bool pe_array_t::equals(const pe_array_t& other) const {
    // Equal counts are established first, so the same range is valid in both arrays. Values match
    // within a tolerance, which lets coefficients that differ only by rounding compare equal.
    return count == other.count && Pe::same_name(name, other.name) &&
           std::equal(values, values + count, other.values,
                      [](double a, double b) { return pe_near_equal(a, b); });
}

pe_object_t* pe_adjhcs_new_errext(const char* name, pe_object_t* coordsys, pe_object_t* htmethod,
                                  pe_object_t* array, pe_object_t* unit, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // All four components are required, unlike the optional system of a vertical transformation.
    if (!pe_coordsys_p(coordsys))
        return call.refuse(338);
    if (!pe_array_p(array))
        return call.refuse(325);
    if (!pe_htmethod_p(htmethod))
        return call.refuse(336);
    if (!pe_unit_p(unit))
        return call.refuse(324);

    auto* record = call.make<pe_adjhcs_t>();
    if (record) {
        // The record becomes the owner of all four, so one array or unit object must not be handed
        // to two systems.
        record->coordsys.reset(coordsys);
        record->htmethod.reset(htmethod);
        record->array.reset(array);
        record->unit.reset(unit);
    }
    return record;
}

pe_object_t* pe_adjhcs_new(const char* name, pe_object_t* coordsys, pe_object_t* htmethod,
                           pe_object_t* array, pe_object_t* unit) {
    return pe_adjhcs_new_errext(name, coordsys, htmethod, array, unit, nullptr);
}

pe_object_t* pe_adjhcs_coordsys(const pe_object_t* adjhcs) {
    return Pe::component(adjhcs, &pe_adjhcs_t::coordsys);
}

pe_object_t* pe_adjhcs_htmethod(const pe_object_t* adjhcs) {
    return Pe::component(adjhcs, &pe_adjhcs_t::htmethod);
}

pe_object_t* pe_adjhcs_array(const pe_object_t* adjhcs) {
    return Pe::component(adjhcs, &pe_adjhcs_t::array);
}

pe_object_t* pe_adjhcs_unit(const pe_object_t* adjhcs) {
    return Pe::component(adjhcs, &pe_adjhcs_t::unit);
}

bool pe_adjhcs_t::equals(const pe_adjhcs_t& other) const {
    // The unit counts as well as the array, because the same coefficients in another unit describe
    // a different adjustment.
    return Pe::same_name(name, other.name) && Pe::same_object(coordsys, other.coordsys) &&
           Pe::same_object(htmethod, other.htmethod) && Pe::same_object(array, other.array) &&
           Pe::same_object(unit, other.unit);
}
