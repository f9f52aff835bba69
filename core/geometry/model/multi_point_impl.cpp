/*
 * Edits a multipoint's list of vertices: it appends ranges, inserts or removes single points and
 * transforms them in place. Adding follows one order: check the range or point, widen the
 * description where the input brings attributes, let insert_vertices_ make room filled with
 * defaults, then write the values over it. Input is checked before the storage is touched, so a
 * rejected argument leaves the geometry as it was.
 */
#include "core/geometry/model/multi_point_impl.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The length of [first, end) among `count` points, a negative end meaning all the rest.
std::int64_t length_of_point_range(std::int64_t count, std::int64_t first, std::int64_t end) {
    if (end < 0)
        end = count;
    // An end beyond the count is an error and is not clamped: with 5 points, first 2 and end -1
    // give 3, while end 6 throws. The empty range from 5 to 5 is allowed and gives 0.
    if (first < 0 || first > end || end > count)
        throw_invalid_argument_exception();
    return end - first;
}

} // namespace

void Multi_point_impl::add(const Multi_vertex_geometry_impl& source, std::int64_t first,
                           std::int64_t end) {
    const std::int64_t added = length_of_point_range(source.get_point_count(), first, end);
    if (added == 0)
        return;
    // The merge comes first so that the insertion also covers the attributes just gained. Those
    // that the source lacks keep their defaults, because copy_vertices_ skips them.
    merge_vertex_description(source.get_description());
    const std::int64_t at = point_count_;
    insert_vertices_(at, added);
    copy_vertices_(at, source, first, added);
}

void Multi_point_impl::add_points(const Point_2D* points, std::int64_t count, std::int64_t first,
                                  std::int64_t end) {
    const std::int64_t added = length_of_point_range(count, first, end);
    if (added == 0)
        return;
    const std::int64_t at = point_count_;
    insert_vertices_(at, added);
    std::copy_n(points + first, added, writable_points_() + at);
}

void Multi_point_impl::add_points(const Point_3D* points, std::int64_t count, std::int64_t first,
                                  std::int64_t end) {
    const std::int64_t added = length_of_point_range(count, first, end);
    if (added == 0)
        return;
    add_attribute(Semantics::Z);
    const std::int64_t at = point_count_;
    insert_vertices_(at, added);
    // Both pointers are taken after the insertion, which may move the arrays. Z, when present, has
    // stream index 1, right behind the positions.
    Point_2D* xy = writable_points_() + at;
    double* z = static_cast<Attribute_stream_of_dbl&>(stream_(1)).data() + at;
    for (const Point_3D& point : std::span(points + first, added)) {
        *xy++ = {point.x, point.y};
        *z++ = point.z;
    }
}

std::int64_t Multi_point_impl::insertion_index_(std::int64_t index) const {
    if (index > point_count_)
        throw_out_of_range_exception();
    // An index equal to the point count appends as well.
    return index < 0 ? point_count_ : index;
}

void Multi_point_impl::insert_point(std::int64_t index, Point_2D point) {
    index = insertion_index_(index);
    insert_vertices_(index, 1);
    writable_points_()[index] = point;
}

void Multi_point_impl::insert_point(std::int64_t index, const Point& point) {
    index = insertion_index_(index);
    if (point.is_empty())
        throw_invalid_argument_exception();
    merge_vertex_description(point.get_description());
    insert_vertices_(index, 1);
    write_point_(index, point);
}

void Multi_point_impl::remove_point(std::int64_t index) {
    check_vertex_(index);
    erase_vertices_(index, 1);
}

void Multi_point_impl::reserve_rounded(std::int64_t count) {
    // Growing by half spares repeated small requests a reallocation each time: with 100 reserved,
    // asking for 101 reserves 150, while asking for 400 reserves 400.
    if (count > get_reserved_point_count())
        reserve(std::max(count, get_reserved_point_count() * 3 / 2));
}

void Multi_point_impl::apply_transformation(const Transformation_2D& transformation) {
    if (is_empty())
        return;
    transformation.transform(writable_points_(), point_count_, writable_points_());
    mark_changed_();
}

void Multi_point_impl::apply_transformation(const Transformation_3D& transformation) {
    transform_vertices_(transformation);
}

std::unique_ptr<Geometry> Multi_point_impl::create_instance() const {
    return std::make_unique<Multi_point_impl>(get_description());
}

} // namespace Vorl_runtimecore::Geometry
