/*
 * Builds, reads and compares spheroids, prime meridians, and geodetic and vertical datums.
 * Constructors check ranges and types before they allocate, and a datum takes over its spheroid
 * only when its record could be made; otherwise the spheroid stays with the caller. A spheroid
 * stores just its axis and flattening, and the other quantities are worked out from these at each
 * call. Names are part of every comparison, while numbers are compared with a tolerance.
 */
#include "core/pe_rs/geodesy/radii.h"
#include "core/pe_rs/objects/records.h"

pe_object_t* pe_spheroid_new_errext(const char* name, double axis, double flattening,
                                    pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (axis <= 0)
        return call.refuse(302, axis);
    // Both ends are allowed: 0 is a sphere, and 1 is a flat disc with a semi-minor axis of 0.
    if (flattening < 0 || flattening > 1)
        return call.refuse(303, flattening);

    auto* record = call.make<pe_spheroid_t>();
    if (record) {
        record->axis = axis;
        record->flattening = flattening;
    }
    return record;
}

pe_object_t* pe_spheroid_new(const char* name, double axis, double flattening) {
    return pe_spheroid_new_errext(name, axis, flattening, nullptr);
}

double pe_spheroid_axis(const pe_object_t* spheroid) {
    return Pe::field(spheroid, &pe_spheroid_t::axis, 1);
}

double pe_spheroid_flattening(const pe_object_t* spheroid) {
    return Pe::field(spheroid, &pe_spheroid_t::flattening);
}

// Follows from b = (1 - f) * a and e² = 1 - (b / a)². A flattening of 0.5 gives 1.5 * 0.5 = 0.75,
// which is 1 - 0.5².
double pe_spheroid_esquared(const pe_object_t* spheroid) {
    const double flattening = pe_spheroid_flattening(spheroid);
    return (2 - flattening) * flattening;
}

double pe_spheroid_semiminor_axis(const pe_object_t* spheroid) {
    return (1 - pe_spheroid_flattening(spheroid)) * pe_spheroid_axis(spheroid);
}

// The axes must agree first, so the meridian test below measures little but the flattening. For a
// spheroid of the Earth's size, 1 µm of quarter meridian is a change of about 2e-13 in flattening,
// or 2e-8 in an inverse flattening near 298.
bool pe_spheroid_t::equals(const pe_spheroid_t& other) const {
    if (!pe_near_equal(axis, other.axis) || !Pe::same_name(name, other.name))
        return false;
    // A rounded inverse flattening passes as long as a quarter meridian keeps its length to 1 µm.
    return pe_near_equal(flattening, other.flattening) ||
           std::abs(pe_q90(axis, pe_spheroid_esquared(this)) -
                    pe_q90(other.axis, pe_spheroid_esquared(&other))) < 1e-6;
}

const pe_spheroid_row_t* pe_spheroid_validate(const char* name, double* axis, double* flattening) {
    // A binary search for the first row that does not sort before `name`. It works only while the
    // table keeps the order of pe_strcmp_ci; a row out of place could be missed.
    const auto row = std::ranges::partition_point(pe_spheroid_tbl, [name](const auto& candidate) {
        return pe_strcmp_ci(candidate.name, name) < 0;
    });
    if (row == pe_spheroid_tbl.end() || !Pe::same_name(row->name, name))
        return nullptr;
    // Both values must be close before either is replaced, so the caller never gets a mix of its
    // own and built-in numbers. The row is returned even if they are not close, as it is found by
    // name alone; a caller who needs matching values must compare them.
    if (pe_near_equal(*axis, row->axis, 0x1p-29) &&
        pe_near_equal(*flattening, row->flattening, 0x1p-28)) {
        *axis = row->axis;
        *flattening = row->flattening;
    }
    return &*row;
}

pe_object_t* pe_primem_new_errext(const char* name, double longitude, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    // Both 180 and -180 are accepted and stored as given. They are the same meridian but do not
    // compare as equal.
    if (std::abs(longitude) > 180)
        return call.refuse(301, longitude);
    auto* record = call.make<pe_primem_t>();
    if (record)
        record->longitude = longitude;
    return record;
}

pe_object_t* pe_primem_new(const char* name, double longitude) {
    return pe_primem_new_errext(name, longitude, nullptr);
}

double pe_primem_longitude(const pe_object_t* primem) {
    return Pe::field(primem, &pe_primem_t::longitude);
}

bool pe_primem_t::equals(const pe_primem_t& other) const {
    return pe_near_equal(longitude, other.longitude) && Pe::same_name(name, other.name);
}

pe_object_t* pe_datum_new_errext(const char* name, pe_object_t* spheroid, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!pe_spheroid_p(spheroid))
        return call.refuse(327);
    auto* record = call.make<pe_datum_t>();
    if (record)
        record->spheroid.reset(spheroid);
    return record;
}

pe_object_t* pe_datum_new(const char* name, pe_object_t* spheroid) {
    return pe_datum_new_errext(name, spheroid, nullptr);
}

pe_object_t* pe_datum_spheroid(const pe_object_t* datum) {
    return Pe::component(datum, &pe_datum_t::spheroid);
}

const pe_to_wgs84_t* pe_datum_to_wgs84(const pe_object_t* datum) {
    const auto* record = Pe::as<pe_datum_t>(datum);
    return record && record->has_to_wgs84 ? &record->to_wgs84 : nullptr;
}

void pe_datum_to_wgs84_set(pe_object_t* datum, const pe_to_wgs84_t& values) {
    if (auto* record = Pe::as<pe_datum_t>(datum)) {
        record->to_wgs84 = values;
        // The flag tells seven zeros, which are a valid shift, from no shift at all. Nothing here
        // clears it again; a second call just overwrites the values.
        record->has_to_wgs84 = true;
    }
}

// Not transitive: a datum without a shift equals two others whose shifts differ from each other,
// so it must not be used to sort datums into groups.
bool pe_datum_t::equals(const pe_datum_t& other) const {
    // A datum stays the same when only one of two texts says how it leads to WGS 84.
    return Pe::same_name_without_prefix(name, other.name, "D_") &&
           Pe::same_object(spheroid, other.spheroid) &&
           (!has_to_wgs84 || !other.has_to_wgs84 || to_wgs84 == other.to_wgs84);
}

pe_object_t* pe_vdatum_new_errext(const char* name, pe_err_t* err) {
    const Pe::Construction call(__func__, name, err);
    if (!*call.name())
        return call.refuse(321);
    return call.make<pe_vdatum_t>();
}

pe_object_t* pe_vdatum_new(const char* name) {
    return pe_vdatum_new_errext(name, nullptr);
}

bool pe_vdatum_t::equals(const pe_vdatum_t& other) const {
    return Pe::same_name(name, other.name);
}
