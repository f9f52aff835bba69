/*
 * Implements a geometry value whose copies share one core geometry until one of them is written
 * to. Readers go through getImpl or test isNull before they dereference impl_. Writers call
 * privateCore, which first separates this value from its copies, while clear and the changes of
 * spatial reference build a new Geometry and assign it. One table translates between the public
 * kinds and the core's types, so the core can answer the questions about a kind.
 */
#include "runtime_qt/geometry/geometry.h"

#include "core/geometry/model/geometry.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/envelope.h"
#include "runtime_qt/geometry/wrap_around_util.h"

#include <algorithm>
#include <array>

namespace VorlRuntimeQt {

namespace {

using Any_core = Core_geometry::Geometry;

// By GeometryType.
constexpr std::array core_types = {Any_core::GEOMETRY_UNKNOWN,     Any_core::GEOMETRY_POINT,
                                   Any_core::GEOMETRY_LINE,        Any_core::GEOMETRY_ENVELOPE,
                                   Any_core::GEOMETRY_MULTI_POINT, Any_core::GEOMETRY_POLYLINE,
                                   Any_core::GEOMETRY_POLYGON};

// The cast turns a negative value into a huge index, so the single bound check catches values on
// both sides of the table.
Any_core::Geometry_type core_type(GeometryType type) {
    const auto index = static_cast<std::size_t>(type);
    return index < core_types.size() ? core_types[index] : Any_core::GEOMETRY_UNKNOWN;
}

} // namespace

std::int32_t Geometry_impl::convert_to_core_geometry_type(GeometryType type) {
    return core_type(type);
}

// The position in the table is the enum value: GEOMETRY_POLYLINE stands at index 5, which is
// GeometryType::Polyline. A core type that is not listed gives 0.
GeometryType Geometry_impl::convert_from_core_geometry_type(std::int32_t type) {
    const auto found = std::find(core_types.begin(), core_types.end(), type);
    return static_cast<GeometryType>(found == core_types.end() ? 0 : found - core_types.begin());
}

Geometry Geometry_impl::create(Core core, const SpatialReference& reference) {
    if (!core ||
        convert_from_core_geometry_type(core->get_geometry_type()) == GeometryType::Geometry)
        return {};
    return {std::move(core), reference};
}

Geometry::Geometry(Geometry_impl::Core core, const SpatialReference& reference)
    : impl_(cow_ptr<Geometry_impl>::make(std::move(core), reference)) {}

// The static null object lets callers read the core and the reference without a test, and it
// outlives the reference that spatialReference returns.
const Geometry_impl* Geometry::getImpl() const {
    static const Geometry_impl null(nullptr, {});
    return impl_ ? impl_.get() : &null;
}

// The core must not be null; edit makes sure of that by reading first. Sharing happens on two
// levels: w() gives this value its own Geometry_impl, but that copy still points to the same core,
// so the core is cloned if it has another holder. Without the clone a write would show in the
// copies.
Any_core* Geometry::privateCore() {
    Geometry_impl::Core& core = impl_.w()->core_;
    if (cow_ptr<Geometry_impl>::is_shared(core))
        core = core->clone();
    return core.get();
}

void Geometry::clear() {
    Geometry_impl::Core emptied;
    if (isSegment(geometryType()))
        emptied = getImpl()->core(); // a segment always has its two ends
    else if (!isNull())
        emptied = getImpl()->core()->create_instance();
    *this = Geometry(std::move(emptied), {});
}

void Geometry::setSpatialReference(const SpatialReference& reference) {
    if (spatialReference().isEmpty() && !reference.isEmpty())
        replaceSpatialReference(reference);
}

// The new value shares the old core, since only the reference differs. A null geometry can hold a
// reference too and stays null.
void Geometry::replaceSpatialReference(const SpatialReference& reference) {
    *this = Geometry(getImpl()->core(), reference);
}

GeometryType Geometry::geometryType() const {
    return isNull()
               ? GeometryType::Geometry
               : Geometry_impl::convert_from_core_geometry_type(impl_->core()->get_geometry_type());
}

bool Geometry::isEmpty() const {
    return isNull() || impl_->core()->is_empty();
}
int Geometry::dimension() const {
    return dimensionFromType(geometryType());
}
double Geometry::calculateArea2D() const {
    return isNull() ? 0 : Wrap_around_util::by_short_way(*this).impl_->core()->calculate_area_2D();
}

double Geometry::calculateLength2D() const {
    if (isNull())
        return 0;
    // Cutting an area at the edge of the world adds sides along the cut, which would count as
    // length; lines gain none, so they skip the second step.
    const Geometry plain = Wrap_around_util::by_short_way(*this);
    // An area has no border where the edge of the world has cut it.
    const Geometry measured = dimension() == 2 ? Engine_frame::in_one_piece(plain) : plain;
    return measured.impl_->core()->calculate_length_2D();
}

bool Geometry::hasZ() const {
    return !isNull() && impl_->core()->has_attribute(Core_geometry::Semantics::Z);
}

bool Geometry::hasM() const {
    return !isNull() && impl_->core()->has_attribute(Core_geometry::Semantics::M);
}

Envelope Geometry::queryEnvelope() const {
    if (isNull())
        return {};
    return {impl_->core()->get_envelope_2D(), spatialReference()};
}

// Once the kinds match and this geometry is not null, the other cannot be null either, so both
// impl_ may be dereferenced below. Two null geometries are equal if their spatial references are.
bool Geometry::operator==(const Geometry& other) const {
    const GeometryType kind = geometryType();
    if (kind != other.geometryType() || spatialReference() != other.spatialReference())
        return false;
    if (isNull())
        return true;
    if (kind == GeometryType::Envelope)
        return !isEmpty() && Envelope(*this).box() == Envelope(other).box();
    if (kind == GeometryType::Point && isEmpty())
        return false;
    return impl_->core()->equals(*other.impl_->core());
}

// GeometryType::Geometry and values outside the enum reach the core as GEOMETRY_UNKNOWN, here and
// in the tests below.
int Geometry::dimensionFromType(GeometryType type) {
    return Any_core::get_dimension_from_type(core_type(type));
}

bool Geometry::isPoint(GeometryType type) {
    return Any_core::is_point(core_type(type));
}
bool Geometry::isLinear(GeometryType type) {
    return Any_core::is_linear(core_type(type));
}
bool Geometry::isArea(GeometryType type) {
    return Any_core::is_area(core_type(type));
}
bool Geometry::isSegment(GeometryType type) {
    return Any_core::is_segment(core_type(type));
}
bool Geometry::isMultiVertex(GeometryType type) {
    return Any_core::is_multi_vertex(core_type(type));
}
bool Geometry::isMultipath(GeometryType type) {
    return Any_core::is_multi_path(core_type(type));
}

} // namespace VorlRuntimeQt
