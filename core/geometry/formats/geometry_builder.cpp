/*
 * Builds multipoints, polylines and polygons from vertices that a reader supplies.
 * Geometry_builder sizes the streams once, lets the reader fill them through raw pointers, and
 * attaches the path streams in finish. Vertex_collector serves readers that learn the counts only
 * at the end: it gathers everything in growing arrays, and build then copies them through a
 * Geometry_builder.
 */
#include "core/geometry/formats/geometry_builder.h"

#include "core/geometry/model/multi_point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"

namespace Vorl_runtimecore::Geometry {
namespace {

std::shared_ptr<Geometry> make_multi_vertex(Geometry_type type,
                                            const Vertex_description* description) {
    if (type == Geometry::GEOMETRY_POLYGON)
        return std::make_shared<Polygon>(description);
    if (type == Geometry::GEOMETRY_POLYLINE)
        return std::make_shared<Polyline>(description);
    return std::make_shared<Multi_point>(description);
}

template <class T>
T* writable_values(Multi_vertex_geometry_impl& storage, Semantics semantics) {
    if (!storage.has_attribute(semantics))
        return nullptr;
    return static_cast<Attribute_stream<T>&>(*storage.get_attribute_stream_ref(semantics)).data();
}

} // namespace

const Vertex_description* description_with(bool has_z, bool has_m, bool has_ID) {
    // A bool times a mask is either the mask or 0, so absent attributes add no bits.
    return Vertex_description_designer::get_vertex_description(
        Vertex_description::mask_of(Semantics::POSITION) |
        has_z * Vertex_description::mask_of(Semantics::Z) |
        has_m * Vertex_description::mask_of(Semantics::M) |
        has_ID * Vertex_description::mask_of(Semantics::ID));
}

Geometry_builder::Geometry_builder(Geometry_type type, const Vertex_description* description,
                                   std::int64_t vertex_count, std::int64_t path_count)
    : geometry_(make_multi_vertex(type, description)) {
    Multi_vertex_geometry_impl& storage = *geometry_->get_impl_();
    if (Geometry::is_multi_path(type)) {
        // Starts with the single entry 0, the start of the first path. Every path then adds its
        // end, which is also the next start: ends 3 and 7 give 0, 3, 7.
        path_starts_ = Attribute_stream_base::create_index_stream(1, 0);
        path_starts_->reserve(path_count + 1);
        path_flags_ = Attribute_stream_base::create_byte_stream(0);
        path_flags_->reserve(path_count + 1);
    }
    if (vertex_count == 0)
        return;
    // Must come before the pointers are taken, since resizing may move the streams.
    storage.resize_for_overwrite(vertex_count);
    xy_ = reinterpret_cast<Point_2D*>(writable_values<double>(storage, Semantics::POSITION));
    z_ = writable_values<double>(storage, Semantics::Z);
    m_ = writable_values<double>(storage, Semantics::M);
    ids_ = writable_values<std::int32_t>(storage, Semantics::ID);
}

std::shared_ptr<Geometry> Geometry_builder::finish() {
    Multi_vertex_geometry_impl& storage = *geometry_->get_impl_();
    // A last entry of 0 means that no path was added or that all of them have no vertices.
    if (path_starts_ && path_starts_->values().back() == 0) {
        storage.set_empty();
    } else if (path_starts_) {
        auto& paths = static_cast<Multi_path_impl&>(storage);
        paths.set_path_stream_ref(std::move(path_starts_));
        paths.set_path_flags_stream_ref(std::move(path_flags_));
        paths.notify_modified(Multi_path_impl::all_changed);
    }
    return std::move(geometry_);
}

void Vertex_collector::repeat_last() {
    const std::int64_t last = size() - 1;
    // Copied out first, because add may move the arrays it appends to.
    const double values[] = {xy_[last].x, xy_[last].y, value_(third_, last), value_(fourth_, last)};
    add(values, 2 + !third_.empty() + !fourth_.empty());
}

void Vertex_collector::drop_last() {
    xy_.pop_back();
    // The position is already gone, so size() is the new count. An array that was shorter anyway
    // keeps its length.
    for (Values* values : {&third_, &fourth_})
        values->resize(std::min(values->size(), size()));
}

void Vertex_collector::clear() {
    xy_.clear();
    third_.clear();
    fourth_.clear();
    path_ends_.clear();
}

// Pads with NaN up to the vertex count. With no values at all the stream keeps its defaults.
void Vertex_collector::copy_values_(const Values& values, double* out) const {
    if (out && !values.empty())
        std::fill(std::ranges::copy(values, out).out, out + size(), quiet_nan);
}

// For a multipoint no path may have been ended, as the builder has path streams only for the other
// two types.
std::shared_ptr<Geometry> Vertex_collector::build(Geometry_type type, Layout layout) const {
    Geometry_builder builder(type, description_with(layout.has_z, layout.has_m), size(),
                             path_count());
    std::ranges::copy(xy_, builder.xy());
    copy_values_(third_, builder.z());
    copy_values_(layout.has_z ? fourth_ : third_, builder.m());
    for (const Path_end& path : path_ends_)
        builder.add_path(path.vertex, path.flags);
    return builder.finish();
}

} // namespace Vorl_runtimecore::Geometry
