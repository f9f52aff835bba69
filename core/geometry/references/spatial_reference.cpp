/*
 * Builds spatial references from ids, well-known text, engine objects or a bare unit. The ways in
 * for real coordinate systems resolve to a pair of horizontal and vertical values, from which
 * `define_reference` derives unit, ids and a default grid; local systems skip this and carry only
 * a unit and a descriptor. The finished definition is moved into a `Spatial_reference_impl`, so
 * changes such as a new precision make a new object. The data folder is state of the engine,
 * shared by the whole process and guarded by a mutex.
 */
#include "core/geometry/references/spatial_reference.h"

#include "core/common/ascii.h"
#include "core/common/string_utils.h"
#include "core/geometry/references/coordinate_system_cache.h"
#include "core/geometry/references/foreign_projections.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/references/stated_shifts.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/support/datahome.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Precision_descriptor = Spatial_reference_precision_descriptor;

constexpr double default_z_and_m_scale = 10000;

// Held by both the setter and the getter of the data folder.
std::mutex data_folder_mutex;

// A tenth of a millimetre, or a millimetre on the 32-bit grid; a tolerance of a millimetre.
// Geodatabases store these values, and `equals` compares them: with other defaults, the references
// in existing files would differ from those made of their codes.
Precision_descriptor descriptor_for_system(const Coordinate_system_cache::Values& values,
                                           Precision_descriptor::Precision precision) {
    const PE_coord_sys_value& system = *values.horizontal;
    const bool coarse = precision == Precision_descriptor::integer_32;
    const double metres = coarse ? 0.001 : 0.0001;
    const double degrees = coarse ? 5.555555555555555e-07 : 1e-09;
    // Cells per coordinate unit. For a system in metres on the 53-bit grid this is 1 / (0.0001 *
    // 1) = 10000; where a metre is 3.2808 units, about 3048. In degrees it is 1 / 1e-09, a
    // thousand million cells per degree.
    const double scale = 1 / (system.get_projcs() ? metres * system.get_one_meter_PCS_unit()
                                                  : degrees * system.get_one_degree_GCS_unit());

    Precision_descriptor descriptor;
    descriptor.precision = precision;
    // Only the lower left corner is used below, as the origin of the grid; the scale does not
    // depend on the size of the domain.
    const Envelope_2D domain = precision == Precision_descriptor::floating_point
                                   ? descriptor.get_xy_grid_range()
                                   : system.get_domain_xy();
    descriptor.set_grid_params(domain.xmin, domain.ymin, scale);
    // Reads the precision, the origin and the scale, so it has to come after all three are set.
    descriptor.snap_precision_();
    descriptor.xy_tolerance = system.get_units_per_millimiter();

    // Without a vertical system z is treated as metres, which gives a tolerance of 0.001. The m
    // tolerance keeps its tiny default, which `get_tolerance` raises to 10 / 10000 = 0.001 on a
    // grid.
    const double z_per_metre = values.vertical ? values.vertical->get_one_meter_unit() : 1;
    descriptor.z_scale = values.vertical ? 1 / (metres * z_per_metre) : default_z_and_m_scale;
    descriptor.z_tolerance = 0.001 * z_per_metre;
    descriptor.m_scale = default_z_and_m_scale;
    return descriptor;
}

// The whole 53-bit grid, centred on the origin: in cells of 0.01 mm, or over ±400 degrees.
Precision_descriptor descriptor_for_local_system(const Unit& unit) {
    Precision_descriptor descriptor;
    descriptor.precision = Precision_descriptor::integer_53;
    const double cells = descriptor.get_grid_maximum();
    // Half the width of the grid, in metres or radians until the division turns it into the given
    // unit. For metres the scale becomes 100000 cells per unit, for a foot of 0.3048 m it becomes
    // 30480.
    const double reach =
        (unit.get_unit_type() == Unit::angular ? 6.981317007977318 : std::floor(cells / 2) * 1e-5) /
        unit.get_unit_to_base_factor();
    descriptor.set_grid_params(-reach, -reach, cells / (2 * reach));
    descriptor.snap_precision_();
    // Taken after snapping, which may lower the scale, so that the tolerance is still ten cells.
    descriptor.xy_tolerance = 10 / descriptor.xy_scale;
    descriptor.z_scale = descriptor.m_scale = default_z_and_m_scale;
    return descriptor;
}

// The length in `UNIT["foot",0.3048]` or its LENGTHUNIT, which such texts state once or for each
// axis. Null for one that is none, such as the size of 0 that stands for an unknown unit.
std::shared_ptr<Unit> unit_of_local_text(std::string_view text) {
    constexpr std::string_view keyword = "UNIT[";
    // The keyword is also the tail of "LENGTHUNIT[", so one search finds both forms. The
    // `std::min` turns a failed search into an empty rest, where `substr` would throw for `npos`.
    const std::string_view unit =
        first_object(text.substr(std::min(text.find(keyword), text.size())));
    const std::size_t start = unit.find('"'), end = unit.find('"', start + 1),
                      comma = unit.find(',', end);
    // Covers missing quotes too: without an opening or closing quote `end` is `npos`, and the
    // search for the comma that starts there fails as well.
    if (comma == unit.npos)
        return nullptr;
    const std::string name(unit.substr(start + 1, end - start - 1));
    double metres = 0;
    Common::String_utils::str_to_double(Common::Ascii::trim_left(unit.substr(comma + 1)), metres);
    // An angle's factor is in radians and would pass for a length: a degree, 0.01745, would become
    // a unit of 17 mm.
    const bool is_angle =
        Engine_ptr<PE::PeObject>(PE::PeFactory::fromName(PE_TYPE_ANGUNIT, name.c_str())) != nullptr;
    // Written as a negation so that NaN is turned away along with zero and negative sizes.
    if (is_angle || !(metres > 0) || !std::isfinite(metres))
        return nullptr;
    const Engine_ptr<PE::PeLinunit> length(PE::PeLinunit::fromArgs(name.c_str(), metres));
    return length ? Unit_factory_impl::create(length.get()) : nullptr;
}

// With the latest ids.
Spatial_reference_impl::Definition
define_reference(const Coordinate_system_cache::Values& values,
                 Precision_descriptor::Precision precision = Precision_descriptor::integer_53) {
    return {values.horizontal,
            values.vertical,
            values.horizontal->get_unit(),
            descriptor_for_system(values, precision),
            values.horizontal->get_latest_ID(),
            values.vertical ? values.vertical->get_latest_ID() : 0};
}

} // namespace

std::shared_ptr<Spatial_reference> Spatial_reference::create(int wkid, int vertical_wkid) {
    Spatial_reference_impl::Definition definition = define_reference(
        {Coordinate_system_cache::get_horizontal(wkid),
         vertical_wkid > 0 ? Coordinate_system_cache::get_vertical(vertical_wkid) : nullptr});
    // `define_reference` has filled in the latest ids; the ones asked for replace them here. A
    // negative vertical id becomes 0, in line with the test above that takes it for none.
    definition.ID = wkid;
    definition.vertical_ID = std::max(vertical_wkid, 0);
    return std::make_shared<Spatial_reference_impl>(std::move(definition));
}

std::shared_ptr<Spatial_reference> Spatial_reference::create_with_text(int wkid,
                                                                       std::string_view text) {
    auto reference = create(wkid);
    // Shifts belong to datums, so a projected system is first traced to the geographic one
    // underneath. The text goes to `Stated_shifts` alone; the reference is the one that the id
    // gives.
    const auto& system = Spatial_reference_impl::of(*reference).get_GCS_impl().get_value();
    Stated_shifts::note(std::string(text), *system.get_geogcs().getDatum());
    return reference;
}

std::shared_ptr<Spatial_reference> Spatial_reference::create(std::string_view text) {
    // Local text is sorted out before the cache is asked. If no usable length is found in it, the
    // null unit makes `create_local` fall back to metres.
    if (is_local_text(text))
        return create_local(unit_of_local_text(text));
    return std::make_shared<Spatial_reference_impl>(
        define_reference(Coordinate_system_cache::get(text)));
}

std::shared_ptr<Spatial_reference> Spatial_reference::create(const char* text) {
    // Has to come before the conversion, as a `std::string_view` must not be made from a null
    // pointer.
    if (!text)
        throw_invalid_argument_exception("wkt == nullptr");
    return create(std::string_view(text));
}

std::shared_ptr<Spatial_reference> Spatial_reference::create(const pe_object_t* horizontal,
                                                             const pe_object_t* vertical) {
    return Spatial_reference_impl::create_impl(
        PE::PeCoordsys::fromObjptr(const_cast<pe_object_t*>(horizontal)),
        PE::PeVertcs::fromObjptr(const_cast<pe_object_t*>(vertical)),
        Precision_descriptor::integer_53, true);
}

std::shared_ptr<Spatial_reference_impl>
Spatial_reference_impl::create_impl(const PE::PeCoordsys* horizontal, const PE::PeVertcs* vertical,
                                    Descriptor::Precision precision, bool use_cache) {
    if (!horizontal || horizontal->getType() == PE_TYPE_NONE)
        throw_invalid_argument_exception("!PE_coord_sys");
    if (vertical && vertical->getType() == PE_TYPE_NONE)
        throw_invalid_argument_exception();
    // `use_cache` concerns the horizontal system only: without it the value gets a clone of its
    // own, while a vertical system is looked up in the cache either way.
    return std::make_shared<Spatial_reference_impl>(define_reference(
        {use_cache ? Coordinate_system_cache::get(*horizontal)
                   : std::make_shared<PE_coord_sys_value>(clone_engine_object(*horizontal)),
         vertical ? Coordinate_system_cache::get(*vertical) : nullptr},
        precision));
}

std::shared_ptr<Spatial_reference> Spatial_reference::create_local(std::shared_ptr<Unit> unit) {
    // Settled before the call below, because the descriptor is computed from the unit itself.
    // There the unit is copied and not moved: the order in which arguments are evaluated is
    // unspecified, and `*unit` is read in the same call.
    if (!unit)
        unit = Unit::create(9001);
    return create_local(unit, descriptor_for_local_system(*unit));
}

std::shared_ptr<Spatial_reference>
Spatial_reference::create_local(std::shared_ptr<Unit> unit,
                                const Precision_descriptor& descriptor) {
    // Leaves the horizontal and vertical systems and the ids at their defaults. The null check is
    // repeated because callers can reach this overload directly.
    return std::make_shared<Spatial_reference_impl>(Spatial_reference_impl::Definition{
        .unit = unit ? std::move(unit) : Unit::create(9001), .descriptor = descriptor});
}

std::shared_ptr<Spatial_reference>
Spatial_reference::create_with_new_precision(const std::shared_ptr<Spatial_reference>& reference,
                                             const Precision_descriptor& descriptor) {
    if (!reference)
        throw_invalid_argument_exception();
    // A copy, so the given reference keeps its own descriptor; ids, unit and systems carry over to
    // the new one.
    auto definition = Spatial_reference_impl::of(*reference).get_definition();
    definition.descriptor = descriptor;
    return std::make_shared<Spatial_reference_impl>(std::move(definition));
}

bool Spatial_reference::is_valid_horizontal_wkid(int wkid) {
    // Asks the engine to build the system and frees the result at once; the cache is not involved.
    return Engine_ptr<PE::PeCoordsys>(PE::PeFactory::coordsys(wkid)) != nullptr;
}

bool Spatial_reference::is_valid_vertical_wkid(int wkid) {
    return Engine_ptr<PE::PeVertcs>(PE::PeFactory::vertcs(wkid)) != nullptr;
}

bool Spatial_reference::is_local_text(std::string_view text) {
    text = Common::Ascii::trim_left(text);
    // The bracket is part of each prefix, so a longer keyword that merely begins alike does not
    // match.
    return Common::Ascii::starts_with_ignoring_case(text, "LOCAL_CS[") ||
           Common::Ascii::starts_with_ignoring_case(text, "ENGCRS[") ||
           Common::Ascii::starts_with_ignoring_case(text, "ENGINEERINGCRS[");
}

bool Spatial_reference::is_valid_spatial_reference_wkt(const char* text) {
    const Engine_ptr<PE::PeHVCoordsys> systems(text ? PE::PeHVCoordsys::fromString(text) : nullptr);
    // Text that yields a vertical system alone is not enough; there must be a horizontal one.
    return systems && systems->getCoordsys();
}

void Spatial_reference::set_pedata_folder(const char* folder) {
    const std::lock_guard lock(data_folder_mutex);
    pe_datahome_setdir(folder);
}

std::string Spatial_reference::get_pedata_folder() {
    const std::lock_guard lock(data_folder_mutex);
    // The returned string is made before the lock is released, so a folder set from another thread
    // cannot change it halfway.
    return pe_datahome_getdir();
}

} // namespace Vorl_runtimecore::Geometry
