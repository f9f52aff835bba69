/*
 * Writes a geometry as a binary shape record: a type word, then either one point or bounds, counts
 * and blocks of coordinates and attributes. The constructor settles which attributes are kept and
 * adds up the exact size; write() then emits the same parts, and both must change together. Paths,
 * points and curves are reached through shared for_each helpers, so the measured counts match what
 * is written. Points are numbered by their place in the record, which can differ from their index
 * in the geometry.
 */
#include "core/geometry/formats/operator_vorl_shape.h"

#include "core/geometry/curves/curve_segment_helper.h"
#include "core/geometry/formats/shape_bytes.h"
#include "core/geometry/formats/shape_type.h"
#include "core/geometry/formats/vertex_view.h"
#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/segment_buffer.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Measures the record of a geometry, which must outlive it, and writes it.
class Shape_exporter {
public:
    Shape_exporter(int flags, const Geometry* geometry) : flags_(flags), geometry_(geometry) {
        // Without a geometry the size stays at its initial 4, and the record is the type word
        // alone.
        if (!geometry)
            return;
        const Geometry_type given = geometry->get_geometry_type();
        if (given == Geometry::GEOMETRY_ENVELOPE || Geometry::is_segment(given)) {
            // Envelopes and segments are converted from a clone, which leaves the caller's
            // geometry untouched. stand_in_ owns the result that geometry_ points to from here on.
            stand_in_ = Internal_utils::convert_geometry(geometry->clone());
            geometry_ = stand_in_.get();
        }
        type_.geometry = geometry_->get_geometry_type();
        // These flags must be set before anything is measured, since point_size_() depends on
        // them.
        type_.has_z = geometry->has_attribute(Semantics::Z) && !(flags & shape_export_drop_z);
        type_.has_m = geometry->has_attribute(Semantics::M) && !(flags & shape_export_drop_m);
        type_.has_IDs = geometry->has_attribute(Semantics::ID) && !(flags & shape_export_drop_IDs);
        if (type_.geometry == Geometry::GEOMETRY_POINT)
            size_ += point_size_();
        else
            measure_vertices_();
    }

    std::int64_t size() const { return size_; }

    void write(Byte_buffer& target) const {
        if (target.size() < size_)
            throw_Buffer_is_too_small_exception();
        // A second buffer over the same memory, cut to the record's size. Its byte order can be
        // set without changing that of the target, and bytes behind the record stay as they are.
        Byte_buffer buffer(size_, target.data());
        if (flags_ & shape_export_buffer_order)
            buffer.set_byte_order(target.get_byte_order());
        Byte_writer out(buffer, 0);
        out.add_int32(type_.to_word());
        if (type_.geometry == Geometry::GEOMETRY_POINT)
            write_point_(static_cast<const Point&>(*geometry_), out);
        else if (geometry_)
            write_vertices_(out);
    }

private:
    // Also the share of one vertex in larger records, though its values are then spread over
    // several blocks. With z and an ID it is 16 + 8 + 4 = 28 bytes.
    int point_size_() const { return 16 + 8 * (type_.has_z + type_.has_m) + 4 * type_.has_IDs; }

    // Replaces NaN by the lowest finite double unless the flags ask for true NaNs.
    double stored_(double value) const {
        return std::isnan(value) && !(flags_ & shape_export_true_NaNs)
                   ? std::numeric_limits<double>::lowest()
                   : value;
    }

    // Calls `visit(run, number of its first point in the record)`.
    template <class Visitor>
    void for_each_part_(Visitor visit) const {
        // Without paths, all points form a single run.
        if (!paths_)
            return visit(Vertex_run(0, geometry_->get_impl_()->get_point_count()), 0);
        std::int64_t first_point = 0;
        for (std::int64_t path = 0; path < paths_->get_path_count(); ++path) {
            const Vertex_run run(*paths_, path, false);
            // Adds up run sizes to number the points: runs of 5 and 4 points start at 0 and 5.
            visit(run, std::exchange(first_point, first_point + run.size()));
        }
    }

    template <class Visitor>
    void for_each_point_(Visitor visit) const {
        for_each_part_([&](Vertex_run run, std::int64_t) { run.for_each(visit); });
    }

    // Calls `visit(curve, number of its start point in the record)`.
    template <class Visitor>
    void for_each_curve_(Visitor visit) const {
        Segment_buffer buffer;
        for_each_part_([&](Vertex_run run, std::int64_t first_point) {
            // A run of n points has n - 1 segments, the last point starting none.
            for (std::int64_t i = 0; i + 1 < run.size(); ++i) {
                const int kind = paths_->get_segment_flags(run.start + i);
                if ((kind & Multi_path_impl::segment_kind_mask) == Multi_path_impl::segment_line)
                    continue;
                paths_->get_segment(run.start + i, buffer, true);
                visit(*buffer.get(), first_point + i);
            }
        });
    }

    void measure_vertices_() {
        // Four bounds and the point count take 32 + 4 bytes; z and m each add a minimum and a
        // maximum. A line of one path with three x, y points comes to 4 + 36 + 8 + 48 = 96 bytes
        // in total.
        size_ += 36 + 16 * (type_.has_z + type_.has_m);
        if (Geometry::is_multi_path(type_.geometry)) {
            // Must precede the loops below, which would otherwise treat the geometry as one run.
            paths_ = static_cast<const Multi_path_impl*>(geometry_->get_impl_());
            type_.has_curves = paths_->has_non_linear_segments();
            size_ += 4 + 4 * paths_->get_path_count();
        }
        for_each_part_([&](Vertex_run run, std::int64_t) { point_count_ += run.size(); });
        // The record stores point numbers and their count in 32 bits.
        if (point_count_ > std::numeric_limits<std::int32_t>::max())
            throw_invalid_argument_exception("c_geometry_too_big");
        size_ += point_count_ * point_size_();
        if (!type_.has_curves)
            return;
        size_ += 4;
        for_each_curve_([&](const Segment& curve, std::int64_t) {
            // The 8 bytes are the start point and the curve type. The data size added here must
            // equal the record size by which write_curves_ advances.
            size_ += 8 + Curve_segment_helper::export_to_shape_data_size(curve);
            ++curve_count_;
        });
    }

    void write_point_(const Point& point, Byte_writer& out) const {
        const auto add = [&](Semantics semantics, int ordinate) {
            // An empty point still fills its full size: its ordinates pass through stored_ as NaN,
            // and its ID is 0.
            out.add_double(stored_(
                point.is_empty() ? quiet_nan : point.get_attribute_as_dbl(semantics, ordinate)));
        };
        add(Semantics::POSITION, 0);
        add(Semantics::POSITION, 1);
        if (type_.has_z)
            add(Semantics::Z, 0);
        if (type_.has_m)
            add(Semantics::M, 0);
        if (type_.has_IDs)
            out.add_int32(point.is_empty() ? 0 : point.get_ID());
    }

    void write_vertices_(Byte_writer& out) const {
        const Vertex_view vertices(*geometry_->get_impl_());
        const Envelope_2D box = geometry_->get_envelope_2D();
        for (const double bound : {box.xmin, box.ymin, box.xmax, box.ymax})
            out.add_double(bound);
        // The order is fixed: path count, point count, then the first point of each path. The
        // coordinates follow, then z, m, curves and finally IDs, each as a block of its own.
        if (paths_)
            out.add_int32(paths_->get_path_count());
        out.add_int32(point_count_);
        if (paths_)
            for_each_part_([&](Vertex_run, std::int64_t first) { out.add_int32(first); });
        for_each_point_([&](std::int64_t i) {
            out.add_double(vertices.xy[i].x);
            out.add_double(vertices.xy[i].y);
        });
        if (type_.has_z)
            write_values_(Semantics::Z, vertices.z, out);
        if (type_.has_m)
            write_values_(Semantics::M, vertices.m, out);
        if (type_.has_curves)
            write_curves_(out);
        if (type_.has_IDs)
            for_each_point_([&](std::int64_t i) { out.add_int32(vertices.ids[i]); });
    }

    void write_values_(Semantics semantics, const double* values, Byte_writer& out) const {
        // The range comes ahead of the values, and NaN is replaced in both alike.
        const Envelope_1D range = geometry_->query_interval(semantics, 0);
        out.add_double(stored_(range.vmin));
        out.add_double(stored_(range.vmax));
        for_each_point_([&](std::int64_t i) { out.add_double(stored_(values[i])); });
    }

    void write_curves_(Byte_writer& out) const {
        out.add_int32(curve_count_);
        for_each_curve_([&](const Segment& curve, std::int64_t start_point) {
            const auto type = Curve_segment_helper::get_record_type(curve);
            out.add_int32(start_point);
            out.add_int32(type);
            // advance() reserves the curve's bytes and returns their offset, where the helper
            // writes directly into the buffer.
            Curve_segment_helper::export_to_shape_data(
                curve, out.buffer(), out.advance(Curve_segment_helper::get_record_size(type)));
        });
    }

    const int flags_;
    const Geometry* geometry_;
    std::shared_ptr<Geometry> stand_in_; // for an envelope or a segment
    const Multi_path_impl* paths_ = nullptr;
    Shape_type type_;
    std::int64_t point_count_ = 0;
    std::int64_t curve_count_ = 0;
    std::int64_t size_ = 4;
};

} // namespace

std::int64_t Operator_export_to_vorl_shape_local::execute(int flags, const Geometry* geometry,
                                                          Byte_buffer* out,
                                                          Progress_tracker*) const {
    const Shape_exporter exporter(flags, geometry);
    // A null buffer asks for the size alone.
    if (out)
        exporter.write(*out);
    return exporter.size();
}

std::shared_ptr<Byte_buffer> Operator_export_to_vorl_shape_local::execute(int flags,
                                                                          const Geometry* geometry,
                                                                          Progress_tracker*) const {
    const Shape_exporter exporter(flags, geometry);
    auto buffer = std::make_shared<Byte_buffer>(exporter.size());
    exporter.write(*buffer);
    return buffer;
}

} // namespace Vorl_runtimecore::Geometry
