/*
 * Builds projected systems from a geographic system, a projection, parameters and a linear unit,
 * then compares them, changes their units and prepares them for calculation. Parameters are stored
 * in the system's own units, with empty slots left empty. Comparison by projection works on values
 * with the implied ones filled in, and calculation on those same values converted to radians and
 * metres. The prepared setup and its constants are loaded on request and stay with the record
 * until they are unloaded.
 */
#include "core/pe_rs/objects/records.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"

namespace {

// The factor for the value in a slot, given those for angles and for lengths.
double slot_factor(const pe_projcs_t& projcs, int slot, double angular, double linear) {
    // Slots not named here count as angles, so a new slot for a length or a plain number needs its
    // own case. The factors may lead to radians and metres or from one unit to another; this
    // function only picks between them.
    switch (slot) {
    case PE_SLOT_FALSE_EASTING:
    case PE_SLOT_FALSE_NORTHING:
        return linear;
    case PE_SLOT_HEIGHT: // shared with the plain number Option
        // An empty slot has code -1 and so takes the factor 1.
        return pe_parameter_code(projcs.parameters[slot]) == PE_PAR_HEIGHT ? linear : 1;
    case PE_SLOT_SCALE_FACTOR:
    case PE_SLOT_X_SCALE:
    case PE_SLOT_Y_SCALE:
        return 1;
    default:
        return angular;
    }
}

// The values in the system's own units, with those filled in that an empty slot implies.
void effective_values(const pe_projcs_t& projcs, double* values) {
    // An empty slot reads as 0 at first. The projection's own adjustment runs next, and the rules
    // below come last, so they override what it wrote for an empty scale or parallel.
    const pe_slots_t& parameters = projcs.parameters;
    for (int slot = 0; slot < PE_PARM_MAX; ++slot)
        values[slot] = pe_parameter_value(parameters[slot]);
    if (const pe_prj_parm_func adjust = pe_projlist_get_parmfunc(projcs.projection.get()))
        adjust(parameters.data(), values);

    if (!parameters[PE_SLOT_SCALE_FACTOR])
        values[PE_SLOT_SCALE_FACTOR] = 1;
    // A single standard parallel serves as both: with 30 in the first slot and the second empty,
    // both become 30. With both empty, the second takes whatever the first holds by now.
    if (!parameters[PE_SLOT_STANDARD_PARALLEL_2])
        values[PE_SLOT_STANDARD_PARALLEL_2] = values[PE_SLOT_STANDARD_PARALLEL_1];
    else if (!parameters[PE_SLOT_STANDARD_PARALLEL_1])
        values[PE_SLOT_STANDARD_PARALLEL_1] = values[PE_SLOT_STANDARD_PARALLEL_2];
}

// A false origin of 0 and a scale of 1 equal no parameter at all.
bool same_projection_parameter(const pe_object_t* a, const pe_object_t* b) {
    // Only when exactly one side is empty does the default matter. A missing false easting equals
    // one of 0 but not one of 500000, and a parameter without one of the three codes never equals
    // an empty slot.
    if (!a == !b)
        return Pe::same_object(a, b);
    const pe_object_t* given = a ? a : b;
    const int code = pe_parameter_code(given);
    return (code == PE_PAR_FALSE_EASTING || code == PE_PAR_FALSE_NORTHING ||
            code == PE_PAR_SCALE_FACTOR) &&
           pe_near_equal(pe_parameter_value(given), pe_parmlist_default_from_code(code));
}

// Whether `unit` is valid and of another size than `current`.
bool changes_unit(const pe_object_t* current, const pe_object_t* unit, int type) {
    // A null unit or one of another type means no change. The tolerance is tight enough to tell
    // the foot of 0.3048 m from the US survey foot of about 0.3048006 m.
    return pe_object_if(unit, type) &&
           !pe_near_equal(pe_anyunit_factor(current), pe_anyunit_factor(unit));
}

int load_projcs_constants(const pe_projcs_t& projcs, pe_constants_t*& constants) {
    const pe_object_t* projection = projcs.projection.get();
    pe_projcs_setup_t& setup = projcs.setup;
    setup.forward = pe_projection_forward(projection);
    setup.inverse = pe_projection_inverse(projection);
    // Cleared first, so that they stay null when the projection needs no constants or fails to
    // compute them.
    setup.ivals = nullptr;
    setup.dvals = nullptr;
    setup.radians_per_unit = pe_angunit_factor(pe_geogcs_unit(projcs.geogcs.get()));
    setup.metres_per_unit = pe_linunit_factor(projcs.unit.get());
    pe_coordsys_spheroid_pair(&projcs, setup.sph);
    pe_projcs_parm_array(&projcs, setup.parm);

    const pe_prj_constants_func compute = pe_projection_constfunc(projection);
    if (!compute)
        return PE_CONSTANTS_NOT_NEEDED;
    constants = pe_constants_new();
    // The computation reads the spheroid and the parameters from the setup, which must therefore
    // be filled before this call.
    if (!constants || compute(constants, setup.sph, setup.parm) < 0)
        return PE_CONSTANTS_FAILED;
    // These are borrowed from the constants block and must not be used after it is unloaded.
    setup.ivals = constants->ivals;
    setup.dvals = constants->dvals;
    return PE_CONSTANTS_LOADED;
}

} // namespace

pe_object_t* pe_projcs_new_errext(const char* name, pe_object_t* geogcs, pe_object_t* projection,
                                  pe_object_t* const* parameters, pe_object_t* linunit,
                                  pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!pe_geogcs_p(geogcs))
        return call.refuse(331);
    if (!pe_projection_p(projection))
        return call.refuse(328);
    if (!parameters)
        return call.refuse(330);
    // This check receives err itself, so a failure returns null without a further refusal.
    if (!pe_projection_valid(parameters, call.name(), projection->code, err))
        return nullptr;
    if (!pe_linunit_p(linunit))
        return call.refuse(323);

    // Ownership moves only after all checks have passed and the record exists. On any earlier
    // return the caller still owns every argument.
    auto* record = call.make<pe_projcs_t>();
    if (record) {
        record->geogcs.reset(geogcs);
        record->projection.reset(projection);
        record->parameters.adopt(parameters);
        record->unit.reset(linunit);
    }
    return record;
}

pe_object_t* pe_projcs_new(const char* name, pe_object_t* geogcs, pe_object_t* projection,
                           pe_object_t* const* parameters, pe_object_t* linunit) {
    return pe_projcs_new_errext(name, geogcs, projection, parameters, linunit, nullptr);
}

pe_object_t* pe_projcs_geogcs(const pe_object_t* projcs) {
    return Pe::component(projcs, &pe_projcs_t::geogcs);
}

pe_object_t* pe_projcs_projection(const pe_object_t* projcs) {
    return Pe::component(projcs, &pe_projcs_t::projection);
}

pe_object_t* pe_projcs_unit(const pe_object_t* projcs) {
    return Pe::component(projcs, &pe_projcs_t::unit);
}

pe_object_t* const* pe_projcs_parameters_ptr(const pe_object_t* projcs) {
    return Pe::slots<pe_projcs_t>(projcs);
}

void pe_projcs_parameters(const pe_object_t* projcs, pe_object_t** parameters) {
    Pe::copy_slots(pe_projcs_parameters_ptr(projcs), parameters);
}

void pe_projcs_parm_array(const pe_object_t* projcs, double* values) {
    // The cast is unchecked, so the argument must be a valid projected system.
    const auto& record = static_cast<const pe_projcs_t&>(*projcs);
    const double angular = pe_angunit_factor(pe_geogcs_unit(record.geogcs.get()));
    const double linear = pe_linunit_factor(record.unit.get());
    // Implied values are filled in before the conversion, so a copied standard parallel is
    // converted as well. In a system of degrees and feet, a central meridian of -117 becomes about
    // -2.042 radians, a false easting of 500000 becomes 152400 m, and a scale of 0.9996 stays.
    effective_values(record, values);
    for (int slot = 0; slot < PE_PARM_MAX; ++slot)
        values[slot] *= slot_factor(record, slot, angular, linear);
}

void pe_coordsys_spheroid_pair(const pe_object_t* coordsys, double* sph) {
    // A projected system is replaced by its geographic one; another object is taken to be
    // geographic already.
    const pe_object_t* geogcs = pe_projcs_p(coordsys) ? pe_projcs_geogcs(coordsys) : coordsys;
    const pe_object_t* spheroid = pe_datum_spheroid(pe_geogcs_datum(geogcs));
    sph[0] = pe_spheroid_axis(spheroid);
    sph[1] = pe_spheroid_esquared(spheroid);
}

// Compares everything but the systems' own names. The components must match first, which also puts
// both sets of values in the same units, so that they can be compared unconverted.
int pe_projcs_eqnn(const pe_object_t* a, const pe_object_t* b) {
    const auto* first = Pe::as<pe_projcs_t>(a);
    const auto* second = Pe::as<pe_projcs_t>(b);
    if (!first || !second || !Pe::same_object(first->geogcs, second->geogcs) ||
        !Pe::same_object(first->projection, second->projection) ||
        !Pe::same_object(first->unit, second->unit))
        return 0;
    if (std::equal(first->parameters.data(), first->parameters.data() + PE_PARM_MAX,
                   second->parameters.data(), same_projection_parameter))
        return 1;

    // Different parameter sets can still define one projection, for example when a lone standard
    // parallel sits in the first slot on one side and in the second on the other. Only the
    // projection can judge that, and without such a function the systems differ.
    const pe_prj_comp_func equivalent = pe_projlist_get_compfunc(first->projection.get());
    if (!equivalent)
        return 0;
    double first_values[PE_PARM_MAX], second_values[PE_PARM_MAX];
    effective_values(*first, first_values);
    effective_values(*second, second_values);
    return equivalent(first_values, second_values);
}

bool pe_projcs_t::equals(const pe_projcs_t& other) const {
    return Pe::same_name(name, other.name) && pe_projcs_eqnn(this, &other);
}

pe_object_t* pe_projcs_clone_alterunits(const pe_object_t* projcs, const pe_object_t* linunit,
                                        const pe_object_t* angunit) {
    // All changes are made to this copy, which is deleted on an early return; the source is never
    // altered.
    pe_object_ptr copy(pe_projcs_clone(projcs));
    auto* record = Pe::as<pe_projcs_t>(copy.get());
    if (!record)
        return nullptr;
    auto* geogcs = Pe::as<pe_geogcs_t>(record->geogcs.get());

    double linear = 1, angular = 1;
    if (changes_unit(record->unit.get(), linunit, PE_TYPE_LINUNIT)) {
        // The factor needs the old unit, so it is taken before the unit is replaced.
        linear = pe_linunit_conversion_factor(record->unit.get(), linunit);
        if (!Pe::replace_by_clone(record->unit, linunit))
            return nullptr;
        Pe::forget_identity(*record);
    }
    if (changes_unit(geogcs->unit.get(), angunit, PE_TYPE_ANGUNIT)) {
        angular = pe_angunit_conversion_factor(geogcs->unit.get(), angunit);
        if (!Pe::replace_by_clone(geogcs->unit, angunit))
            return nullptr;
        // The angular unit belongs to the geographic system, but changing it alters the projected
        // definition too, so both records lose their identity.
        Pe::forget_identity(*geogcs);
        Pe::forget_identity(*record);
    }
    // Stored values are scaled, not effective ones, so empty slots stay empty. From metres to
    // feet, a false easting of 500000 becomes about 1640419.95. A unit that did not change has the
    // factor 1.
    for (int slot = 0; slot < PE_PARM_MAX; ++slot) {
        pe_object_t* parameter = record->parameters[slot];
        pe_parameter_value_set(parameter, pe_parameter_value(parameter) *
                                              slot_factor(*record, slot, angular, linear));
    }
    return copy.release();
}

const pe_projcs_setup_t* pe_projcs_setup(const pe_object_t* projcs) {
    const auto* record = Pe::as<pe_projcs_t>(projcs);
    const auto loader = [record](pe_constants_t*& constants) {
        return load_projcs_constants(*record, constants);
    };
    // The null test comes first because the loader dereferences the record. The result points into
    // the object and is lent, not given.
    return record && record->constants.load(loader) ? &record->setup : nullptr;
}

int pe_projcs_load_constants(const pe_object_t* projcs) {
    return pe_projcs_setup(projcs) != nullptr;
}

void pe_projcs_unload_constants(pe_object_t* projcs) {
    if (auto* record = Pe::as<pe_projcs_t>(projcs))
        record->constants.unload(nullptr);
}

pe_constants_t* pe_projcs_constants(const pe_object_t* projcs) {
    const auto* record = Pe::as<pe_projcs_t>(projcs);
    return record ? record->constants.get() : nullptr;
}

int pe_projcs_constants_status(const pe_object_t* projcs) {
    const auto* record = Pe::as<pe_projcs_t>(projcs);
    return record ? record->constants.status() : PE_CONSTANTS_NOT_LOADED;
}

int pe_projcs_isconstloaded(const pe_object_t* projcs) {
    // Also 0 when the projection needs no constants, since no block is made then; the status tells
    // this from a failure.
    return pe_projcs_constants(projcs) != nullptr;
}
