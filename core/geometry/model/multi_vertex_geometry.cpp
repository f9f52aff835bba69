/*
 * Manages the ownership of the storage object behind a multipoint, polyline or polygon: copying
 * clones it, while moving and swapping hand it over without touching vertices. Whenever storage
 * changes hands, state_offset_ is adjusted so that the state flag seen from outside moves on by
 * one instead of jumping to the flag of the new storage. Comparison and memory estimates are
 * forwarded to the storage.
 */
#include "core/geometry/model/multi_vertex_geometry.h"

#include <utility>

namespace Vorl_runtimecore::Geometry {
namespace {

std::unique_ptr<Multi_vertex_geometry_impl>
copy_of_storage(const Multi_vertex_geometry_impl& storage) {
    // A storage object returns itself from get_impl_, so the released pointer and the one taken
    // over here are the same object, now with its full type.
    std::unique_ptr<Multi_vertex_geometry_impl> copy(
        storage.create_instance().release()->get_impl_());
    storage.copy_to_unsafe(*copy);
    return copy;
}

} // namespace

Multi_vertex_geometry::Multi_vertex_geometry(const Multi_vertex_geometry& other)
    : Geometry(), impl_(copy_of_storage(*other.impl_)) {}

Multi_vertex_geometry::Multi_vertex_geometry(Multi_vertex_geometry&& other) noexcept {
    // The inner exchange empties the other geometry and the outer one installs its storage here;
    // each side counts one change.
    exchange_storage_(other.exchange_storage_(nullptr));
}

Multi_vertex_geometry& Multi_vertex_geometry::operator=(const Multi_vertex_geometry& other) {
    // Existing storage is reused. Only a geometry that was moved from has none and needs a new
    // copy.
    if (impl_)
        other.copy_to(*this);
    else
        exchange_storage_(copy_of_storage(*other.impl_));
    return *this;
}

Multi_vertex_geometry& Multi_vertex_geometry::operator=(Multi_vertex_geometry&& other) noexcept {
    exchange_storage_(other.exchange_storage_(nullptr));
    return *this;
}

Multi_vertex_geometry::Storage Multi_vertex_geometry::exchange_storage_(Storage storage) noexcept {
    // Must be computed before the swap, while the old storage still counts. With a flag of 7 and
    // new storage at 3, the offset becomes 5, so the flag reads 8. Unsigned arithmetic lets the
    // difference wrap without harm.
    const std::uint32_t next_state = static_cast<std::uint32_t>(get_state_flag()) + 1;
    impl_.swap(storage);
    state_offset_ = next_state - (impl_ ? impl_->get_state_flag() : 0);
    return storage;
}

std::int32_t Multi_vertex_geometry::get_state_flag() const {
    return static_cast<std::int32_t>((state_offset_ + (impl_ ? impl_->get_state_flag() : 0)) &
                                     0x7FFFFFFF);
}

std::vector<Point_2D> Multi_vertex_geometry::get_coordinates_2D() const {
    const std::span<const Point_2D> points = get_points();
    return {points.begin(), points.end()};
}

std::vector<Point_3D> Multi_vertex_geometry::get_coordinates_3D() const {
    std::vector<Point_3D> points(get_point_count());
    query_coordinates(points.data(), std::ssize(points));
    return points;
}

std::unique_ptr<Geometry> Multi_vertex_geometry::create_instance() const {
    return create(get_geometry_type(), get_description());
}

void Multi_vertex_geometry::copy_to(Geometry& destination) const {
    impl_->copy_to(destination);
}

// A storage object has the same type number, but is its own storage.
bool Multi_vertex_geometry::is_same_kind_(const Geometry& other) const {
    return other.get_geometry_type() == get_geometry_type() && other.get_impl_() != &other;
}

void Multi_vertex_geometry::swap(Geometry& other) {
    if (!is_same_kind_(other))
        throw_invalid_argument_exception();
    if (&other == this)
        return;
    // Each exchange counts as one change, so the storage goes over directly.
    auto& partner = static_cast<Multi_vertex_geometry&>(other);
    // Taken before impl_ is moved out, since the flag includes that of the storage.
    const std::uint32_t next_state = static_cast<std::uint32_t>(get_state_flag()) + 1;
    impl_ = partner.exchange_storage_(std::move(impl_));
    state_offset_ = next_state - impl_->get_state_flag();
}

bool Multi_vertex_geometry::equals(const Geometry& other) const {
    return is_same_kind_(other) && impl_->equals(other);
}

bool Multi_vertex_geometry::equals(const Geometry& other, double tolerance) const {
    return is_same_kind_(other) && impl_->equals(other, tolerance);
}

std::int64_t Multi_vertex_geometry::estimate_memory_size() const {
    return std::int64_t{sizeof(*this)} + impl_->estimate_memory_size();
}

} // namespace Vorl_runtimecore::Geometry
