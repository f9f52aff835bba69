/*
 * Builds, reads and compares coordinate systems that are put together from other objects, and
 * clones them with another unit. A constructor checks its components before it allocates and takes
 * them over only once the record exists, so after a refusal or a failed allocation the caller
 * still owns them. The component getters lend the record's own pointers, which must not be
 * deleted. The functions that change a unit work on a clone held by a pe_object_ptr, so an early
 * return frees the clone and leaves the source as it was.
 */
#include "core/pe_rs/objects/records.h"
#include "core/pe_rs/projections/parameter_list.h"

pe_object_t* pe_geogcs_new_errext(const char* name, pe_object_t* datum, pe_object_t* primem,
                                  pe_object_t* angunit, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!pe_datum_p(datum))
        return call.refuse(334);
    if (!pe_primem_p(primem))
        return call.refuse(329);
    if (!pe_angunit_p(angunit))
        return call.refuse(322);

    auto* record = call.make<pe_geogcs_t>();
    if (record) {
        record->datum.reset(datum);
        record->primem.reset(primem);
        record->unit.reset(angunit);
    }
    return record;
}

pe_object_t* pe_geogcs_new(const char* name, pe_object_t* datum, pe_object_t* primem,
                           pe_object_t* angunit) {
    return pe_geogcs_new_errext(name, datum, primem, angunit, nullptr);
}

pe_object_t* pe_geogcs_datum(const pe_object_t* geogcs) {
    return Pe::component(geogcs, &pe_geogcs_t::datum);
}

pe_object_t* pe_geogcs_primem(const pe_object_t* geogcs) {
    return Pe::component(geogcs, &pe_geogcs_t::primem);
}

pe_object_t* pe_geogcs_unit(const pe_object_t* geogcs) {
    return Pe::component(geogcs, &pe_geogcs_t::unit);
}

// Only the unit is exchanged and no number is rescaled: the prime meridian keeps its longitude in
// degrees and the spheroid its axis in metres, whatever the angular unit is.
pe_object_t* pe_geogcs_clone_alterunits(const pe_object_t* geogcs, const pe_object_t* angunit) {
    pe_object_ptr copy(pe_geogcs_clone(geogcs));
    auto* record = Pe::as<pe_geogcs_t>(copy.get());
    if (record && pe_angunit_p(angunit)) {
        // A failure here gives null instead of a clone that still has the old unit; `copy` frees
        // the clone on the way out.
        if (!Pe::replace_by_clone(record->unit, angunit))
            return nullptr;
        Pe::forget_registration(*record);
    }
    return copy.release();
}

// The prefix may be there on one side only: "GCS_North" and "North" count as the same name. The
// components must match as well.
bool pe_geogcs_t::equals(const pe_geogcs_t& other) const {
    return Pe::same_name_without_prefix(name, other.name, "GCS_") &&
           Pe::same_object(datum, other.datum) && Pe::same_object(primem, other.primem) &&
           Pe::same_object(unit, other.unit);
}

pe_object_t* pe_geoxyzcs_new_errext(const char* name, pe_object_t* geogcs, pe_object_t* linunit,
                                    pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!pe_geogcs_p(geogcs))
        return call.refuse(331);
    if (!pe_linunit_p(linunit))
        return call.refuse(323);

    auto* record = call.make<pe_geoxyzcs_t>();
    if (record) {
        record->geogcs.reset(geogcs);
        record->unit.reset(linunit);
    }
    return record;
}

pe_object_t* pe_geoxyzcs_new(const char* name, pe_object_t* geogcs, pe_object_t* linunit) {
    return pe_geoxyzcs_new_errext(name, geogcs, linunit, nullptr);
}

pe_object_t* pe_geoxyzcs_geogcs(const pe_object_t* geoxyzcs) {
    return Pe::component(geoxyzcs, &pe_geoxyzcs_t::geogcs);
}

pe_object_t* pe_geoxyzcs_unit(const pe_object_t* geoxyzcs) {
    return Pe::component(geoxyzcs, &pe_geoxyzcs_t::unit);
}

bool pe_geoxyzcs_t::equals(const pe_geoxyzcs_t& other) const {
    return Pe::same_name(name, other.name) && Pe::same_object(geogcs, other.geogcs) &&
           Pe::same_object(unit, other.unit);
}

pe_object_t* pe_vertcs_new_errext(const char* name, pe_object_t* hvdatum,
                                  pe_object_t* const* parameters, pe_object_t* linunit,
                                  pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // Both vertical and geodetic datums pass this test. Which of them it was decides the result of
    // pe_vertcs_model later.
    if (!pe_hvdatum_p(hvdatum))
        return call.refuse(337);
    // Only the array pointer is tested. The slots are not looked into, so an array with empty
    // slots passes.
    if (!parameters)
        return call.refuse(330);
    if (!pe_linunit_p(linunit))
        return call.refuse(323);

    auto* record = call.make<pe_vertcs_t>();
    if (record) {
        record->hvdatum.reset(hvdatum);
        record->parameters.adopt(parameters);
        record->unit.reset(linunit);
    }
    return record;
}

pe_object_t* pe_vertcs_new(const char* name, pe_object_t* hvdatum, pe_object_t* const* parameters,
                           pe_object_t* linunit) {
    return pe_vertcs_new_errext(name, hvdatum, parameters, linunit, nullptr);
}

pe_object_t* pe_vertcs_hvdatum(const pe_object_t* vertcs) {
    return Pe::component(vertcs, &pe_vertcs_t::hvdatum);
}

pe_object_t* pe_vertcs_unit(const pe_object_t* vertcs) {
    return Pe::component(vertcs, &pe_vertcs_t::unit);
}

pe_object_t* const* pe_vertcs_parameters_ptr(const pe_object_t* vertcs) {
    return Pe::slots<pe_vertcs_t>(vertcs);
}

// The pointers are copied, not the parameters, which still belong to the vertical system and go
// away with it.
void pe_vertcs_parameters(const pe_object_t* vertcs, pe_object_t** parameters) {
    Pe::copy_slots(pe_vertcs_parameters_ptr(vertcs), parameters);
}

// The model is not stored but derived from the type of the datum at each call. An invalid system
// has no datum to offer, so both tests fail and the result is -1.
int pe_vertcs_model(const pe_object_t* vertcs) {
    const pe_object_t* hvdatum = pe_vertcs_hvdatum(vertcs);
    return pe_vdatum_p(hvdatum) ? 1 : pe_datum_p(hvdatum) ? 2 : -1;
}

pe_object_t* pe_vertcs_clone_alterunits(const pe_object_t* vertcs, const pe_object_t* linunit) {
    pe_object_ptr copy(pe_vertcs_clone(vertcs));
    auto* record = Pe::as<pe_vertcs_t>(copy.get());
    // The old factor comes from the source, so it does not matter that the clone's unit is
    // replaced further down.
    const double old_factor = pe_linunit_factor(pe_vertcs_unit(vertcs));
    const double new_factor = pe_linunit_factor(linunit);
    // This also guards the division below, since a `linunit` of another kind never gets that far.
    // A unit of equal size leaves by this way too, so the clone keeps its old unit object and its
    // identity, even if the new unit has another name.
    if (!record || !pe_linunit_p(linunit) || pe_near_equal(old_factor, new_factor))
        return copy.release();

    if (!Pe::replace_by_clone(record->unit, linunit))
        return nullptr;
    pe_object_t* shift = record->parameters[PE_SLOT_VERTICAL_SHIFT];
    // Keeps the length of the shift while its unit changes: 3 in metres (factor 1) becomes 3 * (1
    // / 0.3048), about 9.84, in feet. The direction in slot 1 has no unit and stays.
    pe_parameter_value_set(shift, pe_parameter_value(shift) * (old_factor / new_factor));
    Pe::forget_identity(*record);
    return copy.release();
}

bool pe_vertcs_t::equals(const pe_vertcs_t& other) const {
    return Pe::same_name(name, other.name) && parameters.equals(other.parameters) &&
           Pe::same_object(hvdatum, other.hvdatum) && Pe::same_object(unit, other.unit);
}

pe_object_t* pe_hvcoordsys_new_extended_errext(const char* name, pe_object_t* coordsys,
                                               pe_object_t* vertcs, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // Either part may be missing, but not both, and a part that is given must be of the right
    // kind: a null `coordsys` with a valid `vertcs` passes, a valid `coordsys` with a spheroid as
    // `vertcs` does not.
    if ((!coordsys && !vertcs) || (coordsys && !pe_coordsys_p(coordsys)) ||
        (vertcs && !pe_vertcs_p(vertcs)))
        return call.refuse(339);

    auto* record = call.make<pe_hvcoordsys_t>();
    if (record) {
        record->coordsys.reset(coordsys);
        record->vertcs.reset(vertcs);
    }
    return record;
}

pe_object_t* pe_hvcoordsys_new_extended(const char* name, pe_object_t* coordsys,
                                        pe_object_t* vertcs) {
    return pe_hvcoordsys_new_extended_errext(name, coordsys, vertcs, nullptr);
}

// Errors are reported under the name of the extended form, because the Construction is set up
// there.
pe_object_t* pe_hvcoordsys_new_errext(pe_object_t* coordsys, pe_object_t* vertcs, pe_err_t* err) {
    return pe_hvcoordsys_new_extended_errext("", coordsys, vertcs, err);
}

pe_object_t* pe_hvcoordsys_new(pe_object_t* coordsys, pe_object_t* vertcs) {
    return pe_hvcoordsys_new_errext(coordsys, vertcs, nullptr);
}

pe_object_t* pe_hvcoordsys_coordsys(const pe_object_t* hvcoordsys) {
    return Pe::component(hvcoordsys, &pe_hvcoordsys_t::coordsys);
}

pe_object_t* pe_hvcoordsys_vertcs(const pe_object_t* hvcoordsys) {
    return Pe::component(hvcoordsys, &pe_hvcoordsys_t::vertcs);
}

// The name does not count, so a pair made without one equals a named pair of the same parts.
bool pe_hvcoordsys_t::equals(const pe_hvcoordsys_t& other) const {
    return Pe::same_object(coordsys, other.coordsys) && Pe::same_object(vertcs, other.vertcs);
}
