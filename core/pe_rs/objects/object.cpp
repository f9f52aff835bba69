/*
 * Implements what objects of all types share: cloning, deleting, comparing, naming, and the
 * attached authority, display name and metadata. A table with one row per type holds the clone,
 * delete and compare functions; pe_object_vector picks the row from the object's type flag, and
 * the public functions check an object before using it. Attached parts are owned by their object,
 * copied with it and replaced through reset. Failed allocations travel as exceptions between
 * nested copies and become null in pe_object_clone. The Pe helpers at the end serve the
 * constructors of the concrete types.
 */
#include "core/pe_rs/objects/records.h"

#include <array>
#include <bit>
#include <cstring>

namespace {

// Used in complement, so a newly added type can have an authority unless it is listed here. The
// same goes for display names, while types with metadata have to be listed one by one.
constexpr int types_without_authority =
    PE_TYPE_ADJHCS | PE_TYPE_ARRAY | PE_TYPE_AUTHORITY | PE_TYPE_DISPNAME;
constexpr int types_without_dispname = PE_TYPE_AUTHORITY | PE_TYPE_DISPNAME | PE_TYPE_METADATA;
constexpr int types_with_metadata = PE_TYPE_COORDSYS | PE_TYPE_GEOXYZCS | PE_TYPE_VERTCS |
                                    PE_TYPE_HVCOORDSYS | PE_TYPE_GEOGTRAN | PE_TYPE_VERTTRAN;

// Makes the table row for one record type. The lambdas cast without a check, so the row must be
// chosen by the object's own type, as pe_object_vector does.
template <class Record>
constexpr pe_object_vector_t vector_of(int type = Record::types) {
    return {
        type,
        [](const pe_object_t* object) -> pe_object_t* {
            // The block has an owner while the copy is built, because copying a record clones its
            // parts and can throw. The memory is then given back; once the constructor has
            // finished, the copy itself is the owner.
            std::unique_ptr<void, decltype(&pe_deallocate_rtn)> block(
                pe_allocate_rtn(sizeof(Record)), pe_deallocate_rtn);
            if (!block)
                throw std::bad_alloc();
            Record* copy = new (block.get()) Record(static_cast<const Record&>(*object));
            static_cast<void>(block.release());
            return copy;
        },
        [](pe_object_t* object) { pe_delete(static_cast<Record*>(object)); },
        [](const pe_object_t* a, const pe_object_t* b) {
            return static_cast<const Record*>(a)->equals(static_cast<const Record&>(*b));
        },
    };
}

// Row 0 must stay the generic unit, since row_of_bit and pe_object_vector fall back on that index.
// The unit rows name their type because four of them share one record; the others take it from the
// record.
constexpr pe_object_vector_t pe_object_vec_tbl[] = {
    vector_of<pe_unit_t>(PE_TYPE_UNIT),
    vector_of<pe_unit_t>(PE_TYPE_ANGUNIT),
    vector_of<pe_unit_t>(PE_TYPE_LINUNIT),
    vector_of<pe_unit_t>(PE_TYPE_AREAUNIT),
    vector_of<pe_adjhcs_t>(),
    vector_of<pe_array_t>(),
    vector_of<pe_authority_t>(),
    vector_of<pe_dispname_t>(),
    vector_of<pe_metadata_t>(),
    vector_of<pe_datum_t>(),
    vector_of<pe_geogcs_t>(),
    vector_of<pe_geogtran_t>(),
    vector_of<pe_geoxyzcs_t>(),
    vector_of<pe_htmethod_t>(),
    vector_of<pe_hvcoordsys_t>(),
    vector_of<pe_method_t>(),
    vector_of<pe_parameter_t>(),
    vector_of<pe_primem_t>(),
    vector_of<pe_projcs_t>(),
    vector_of<pe_projection_t>(),
    vector_of<pe_spheroid_t>(),
    vector_of<pe_vdatum_t>(),
    vector_of<pe_vertcs_t>(),
    vector_of<pe_verttran_t>(),
    vector_of<pe_vtmethod_t>(),
};

// The row of each single flag by the position of its bit. All others get row 0, the generic unit.
constexpr auto row_of_bit = [] {
    // There are 33 places because countr_zero gives 0 to 31 for a nonzero 32-bit value and 32 for
    // zero.
    std::array<std::uint8_t, 33> rows = {};
    // Starts at 1, as the generic unit is not found by a bit position.
    for (std::size_t row = 1; row < std::size(pe_object_vec_tbl); ++row)
        rows[std::countr_zero(unsigned(pe_object_vec_tbl[row].type))] = std::uint8_t(row);
    return rows;
}();

// An object that fails the check gives null; only a failed allocation throws. Copy constructors
// use this form because they cannot return a failure.
pe_object_t* clone_or_throw(const pe_object_t* object) {
    if (!pe_object_p(object))
        return nullptr;
    pe_object_t* copy = pe_object_vector(object->type)->clone(object);
    // Copies of parameters and methods do not inherit the original name.
    if (copy->type & (PE_TYPE_PARAMETER | PE_TYPE_METHOD))
        copy->orig_name[0] = '\0';
    return copy;
}

char* copy_name(char* buffer, const char* name) {
    if (buffer)
        pe_strncpy(buffer, name, PE_NAME_MAX);
    return buffer;
}

} // namespace

const pe_object_vector_t* pe_object_vector(int type) {
    // The lowest set bit only proposes a row, and the comparison below confirms it. A combined
    // type of 6 has its lowest bit at position 1, whose row can only have type 2, so the result is
    // null.
    const pe_object_vector_t& row =
        pe_object_vec_tbl[type == PE_TYPE_UNIT ? 0 : row_of_bit[std::countr_zero(unsigned(type))]];
    return row.type == type ? &row : nullptr;
}

pe_component_t::pe_component_t(const pe_component_t& other)
    : object_(clone_or_throw(other.get())) {}

// Takes ownership of `object` and deletes the previous one, after the new pointer is in place.
// Setting the object already held changes nothing. The load and the store are separate steps, so
// writers must not run at the same time.
void pe_component_t::reset(pe_object_t* object) {
    pe_object_t* old = object_.load(std::memory_order_relaxed);
    object_.store(object, std::memory_order_release);
    if (old && old != object)
        pe_object_del(old);
}

// Installs the object only if the member is still empty. If another thread was first, its object
// is returned and the new one is freed with its smart pointer, so both threads end up with the
// same pointer. The member owns the result.
pe_object_t* pe_component_t::publish(pe_object_ptr object) const {
    pe_object_t* held = nullptr;
    return object_.compare_exchange_strong(held, object.get()) ? object.release() : held;
}

// Delegating makes the destructor run when a clone throws.
pe_slots_t::pe_slots_t(const pe_slots_t& other) : pe_slots_t() {
    // If the clone for slot 5 throws, slots 0 to 4 already hold objects for the destructor to
    // delete.
    for (int slot = 0; slot < PE_PARM_MAX; ++slot)
        slots_[slot] = clone_or_throw(other[slot]);
}

pe_slots_t::~pe_slots_t() {
    for (pe_object_t* parameter : slots_)
        pe_object_del(parameter);
}

// Compares slot by slot, so the same parameters in a different order are not equal.
bool pe_slots_t::equals(const pe_slots_t& other) const {
    return std::equal(slots_, slots_ + PE_PARM_MAX, other.slots_,
                      [](auto* a, auto* b) { return Pe::same_object(a, b); });
}

char* pe_object_name(const pe_object_t* object, char* buffer) {
    return copy_name(buffer, pe_object_p(object) ? object->name : "");
}

char* pe_object_orig_name(const pe_object_t* object, char* buffer) {
    return copy_name(buffer, pe_object_p(object) ? object->orig_name : "");
}

void pe_object_orig_name_set(pe_object_t* object, const char* name) {
    if (pe_object_p(object))
        copy_name(object->orig_name, name);
}

// The status is kept in 16 bits, so the value has to lie between -32768 and 32767. The same holds
// for `dbid` below.
void pe_object_status_set(pe_object_t* object, int status) {
    if (pe_object_p(object))
        object->status = std::int16_t(status);
}

// Leaves an authority object that is already attached untouched, and pe_object_authority prefers
// that one to the values set here.
void pe_object_code_set(pe_object_t* object, int code, int dbid, const char* auth_name,
                        const char* auth_version) {
    if (!pe_object_p(object))
        return;
    object->code = code;
    object->dbid = std::int16_t(dbid);
    pe_strncpy(object->auth_name, auth_name, PE_NAME_MAX);
    pe_strncpy(object->auth_version, auth_version, PE_VERSION_MAX);
}

pe_object_t* pe_object_clone(const pe_object_t* object) {
    try {
        return clone_or_throw(object);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

void pe_object_del(pe_object_t* object) {
    if (!pe_object_p(object))
        return;
    // Volatile, or the compiler drops a store into an object that is about to die.
    *static_cast<volatile std::uint32_t*>(&object->magic) = 0;
    // Looks up the row by type alone, which still works now that the magic is zero.
    pe_object_vector(object->type)->del(object);
}

int pe_object_eq(const pe_object_t* a, const pe_object_t* b) {
    // The type of `b` is checked against that of `a` first, because the comparison casts both to
    // the same record. Two null objects are not equal.
    return pe_object_p(a) && pe_object_if(b, a->type) && pe_object_vector(a->type)->eq(a, b);
}

// Creates the authority on first request and keeps it, though the object is const. With code 4326
// and the name "EPSG", the first call builds it and later calls return the same pointer. The
// object owns it, so the caller must not delete it.
pe_object_t* pe_object_authority(const pe_object_t* object) {
    if (!pe_object_if(object, ~types_without_authority))
        return nullptr;
    if (pe_object_t* held = object->authority.get())
        return held;
    if (object->code <= 0 || !object->auth_name[0])
        return nullptr;
    return object->authority.publish(
        pe_object_ptr(pe_authority_new(object->auth_name, object->code, object->auth_version)));
}

pe_object_t* pe_object_dispname(const pe_object_t* object) {
    return pe_object_p(object) ? object->dispname.get() : nullptr;
}

pe_object_t* pe_object_metadata(const pe_object_t* object) {
    return pe_object_p(object) ? object->metadata.get() : nullptr;
}

// Ownership passes only if the type may have an authority; otherwise the argument is neither
// stored nor deleted. The two setters below work alike.
void pe_object_authority_set(pe_object_t* object, pe_object_t* authority) {
    if (pe_object_if(object, ~types_without_authority))
        object->authority.reset(authority);
}

void pe_object_dispname_set(pe_object_t* object, pe_object_t* dispname) {
    if (pe_object_if(object, ~types_without_dispname))
        object->dispname.reset(dispname);
}

void pe_object_metadata_set(pe_object_t* object, pe_object_t* metadata) {
    if (pe_object_if(object, types_with_metadata))
        object->metadata.reset(metadata);
}

char16_t* pe_object_uname(const pe_object_t* object, char16_t* buffer) {
    return pe_object_uname_ext(object, 0, buffer);
}

char16_t* pe_object_uname_ext(const pe_object_t* object, int mode, char16_t* buffer) {
    if (!buffer)
        return nullptr;
    // Ends the text first, so that an object without a display name type gives an empty string.
    buffer[0] = 0;
    if (pe_object_if(object, ~types_without_dispname))
        pe_str_names_to_buf(buffer, object->name, pe_dispname_uname_get(object->dispname.get()),
                            mode);
    return buffer;
}

void pe_object_uname_set(pe_object_t* object, const char16_t* text) {
    // Null or empty text removes the display name instead of storing an empty one.
    if (pe_object_if(object, ~types_without_dispname))
        object->dispname.reset(text && *text ? pe_dispname_new_u(text) : nullptr);
}

namespace Pe {

// Copies pointers, not objects, so ownership is unchanged. A null `out` does nothing, and null
// `slots` empties `out`.
void copy_slots(pe_object_t* const* slots, pe_object_t** out) {
    for (int slot = 0; out && slot < PE_PARM_MAX; ++slot)
        out[slot] = slots ? slots[slot] : nullptr;
}

// The prefix is removed from each name separately, so it may be on both, one or neither. With the
// prefix "D_", "D_WGS_1984" matches "WGS_1984". The prefix itself is matched with regard to case.
bool same_name_without_prefix(const char* a, const char* b, std::string_view prefix) {
    const auto strip = [prefix](const char* name) {
        return std::strncmp(name, prefix.data(), prefix.size()) == 0 ? name + prefix.size() : name;
    };
    return same_name(strip(a), strip(b));
}

Construction::Construction(const char* function, const char* name, pe_err_t* err)
    : function_(function), name_(name ? name : ""), err_(err) {
    pe_err_clear(err);
    // A name of exactly PE_NAME_MAX characters is already too long, as the terminator needs a
    // place. This is a warning, so construction goes on.
    if (std::strlen(name_) >= PE_NAME_MAX)
        warn_too_long(name_);
}

void Construction::warn_too_long(const char* text) const {
    pe_err_arg(err_, PE_ERR_WARNING, PE_ERR_TYPE_ARGUMENT, 354, function_, 's', text);
}

// The null pointer type converts to any pointer, which lets a constructor report and return in one
// statement.
std::nullptr_t Construction::refuse(int number) const {
    pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, number, function_, 's', name_);
    return nullptr;
}

std::nullptr_t Construction::refuse_unnamed(int number) const {
    pe_err_set(err_, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, number, function_);
    return nullptr;
}

std::nullptr_t Construction::refuse(int number, double value) const {
    pe_err_fmt(err_, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, number, function_, "%s: %f", name_, value);
    return nullptr;
}

std::nullptr_t Construction::refuse(int number, int value) const {
    pe_err_fmt(err_, PE_ERR_ERROR, PE_ERR_TYPE_ARGUMENT, number, function_, "%s: %d", name_, value);
    return nullptr;
}

void Construction::report_no_memory() const {
    pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_MEMORY, PE_ERR_NO_MEMORY, function_, 's', name_);
}

void forget_registration(pe_object_t& object) {
    object.status = PE_STATUS_NEW;
    // The code of -1 keeps pe_object_authority from building a new authority. The reset below is
    // needed too, because one already held would be returned whatever the code.
    pe_object_code_set(&object, -1, 0, "", "");
    object.authority.reset(nullptr);
}

// Drops the attached parts and the original name as well, but keeps the object's name.
void forget_identity(pe_object_t& object) {
    forget_registration(object);
    object.orig_name[0] = '\0';
    object.dispname.reset(nullptr);
    object.metadata.reset(nullptr);
}

bool replace_by_clone(pe_component_t& member, const pe_object_t* source) {
    // The clone is made before the old object is deleted, so `source` may be the object that
    // `member` holds. If cloning fails, the old object is gone and the member is empty.
    member.reset(pe_object_clone(source));
    return member.get() != nullptr;
}

} // namespace Pe
