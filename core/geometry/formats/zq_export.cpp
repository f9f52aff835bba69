/*
 * Writes a geometry as a compact blob: coordinates are put on a grid, and the differences between
 * neighbours are stored as integers of varying length. The Writer's constructor brings points,
 * multipoints and paths into one form, vertex arrays with runs, and works out item count, box and
 * ranges. write then sends header, positions, z, m and any curve block through the shared pointer
 * out_, in the order in which the importer takes them. Separators and the repeated first points of
 * rings count as items like the vertices.
 */
#include "core/geometry/formats/operator_zq_shape.h"

#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/vertex_view.h"
#include "core/geometry/formats/zq_layout.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
namespace ZQ {
namespace {

// Returns the end of the code.
std::uint8_t* write_code(std::int64_t value, std::uint8_t* out) {
    // Subtracting as unsigned also works for the lowest int64, whose magnitude has no signed form.
    // The first byte holds six bits, the sign as 0x40 and 0x80 if more follows; later bytes hold
    // seven bits. So -100 becomes 36 | 0x40 | 0x80 = 0xE4, then 100 >> 6 = 1.
    std::uint64_t magnitude = value < 0 ? 0 - std::uint64_t(value) : value;
    std::uint8_t byte = (magnitude & 0x3F) | (value < 0 ? 0x40 : 0);
    for (magnitude >>= 6; magnitude != 0; magnitude >>= 7) {
        *out++ = byte | 0x80;
        byte = magnitude & 0x7F;
    }
    *out++ = byte;
    return out;
}

std::int64_t cell_of(const Axis& axis, double value) {
    const double cell = axis.unrounded_cell(value);
    // Written as a negation so that NaN fails too; the cast below is undefined outside this range.
    if (!(std::abs(cell) < 0x1p63)) [[unlikely]]
        throw_invalid_argument_exception("Coordinate is outside the range of the grid");
    return static_cast<std::int64_t>(cell);
}

// For axes on which reserved_cell marks a missing value. A real value that falls there goes to the
// next cell on its own side, so it doesn't read back as missing. Callers must sort out NaN before,
// since cell_of throws on it.
std::int64_t unreserved_cell_of(const Axis& axis, double value) {
    const std::int64_t cell = cell_of(axis, value);
    if (cell == reserved_cell) [[unlikely]]
        return value < axis.value(cell) ? cell - 1 : cell + 1;
    return cell;
}

class Writer {
public:
    // default_z counts only for a geometry without z of its own. Geometry and default must outlive
    // the Writer, which doesn't copy them.
    Writer(const Geometry& geometry, const Grid& grid, const double* default_z)
        : geometry_(geometry), grid_(grid),
          default_z_(geometry.has_attribute(Semantics::Z) ? nullptr : default_z),
          has_z_(default_z || geometry.has_attribute(Semantics::Z)),
          has_m_(geometry.has_attribute(Semantics::M)) {
        const Geometry_type type = geometry.get_geometry_type();
        if (type == Geometry::GEOMETRY_POINT)
            view_point_(static_cast<const Point&>(geometry));
        else if (Geometry::is_multi_vertex(type))
            view_vertices_(*geometry.get_impl_());
        else
            throw_invalid_argument_exception("Unsupported geometry type");

        // One separator goes between two runs: two triangles as rings make 4 + 1 + 4 = 9 items.
        for (const Vertex_run& run : runs_)
            item_count_ += run.size() + (&run != runs_.begin());
        if (item_count_ >= max_stream_size_)
            throw_invalid_argument_exception("c_geometry_too_big");
        box_ = geometry.get_envelope_2D();
        if (has_z_ && !geometry.is_empty())
            z_range_ = default_z_ ? Envelope_1D{*default_z_, *default_z_}
                                  : geometry.query_interval(Semantics::Z, 0);
        if (has_m_ && !geometry.is_empty())
            m_range_ = geometry.query_interval(Semantics::M, 0);
    }

    std::shared_ptr<Byte_buffer> write(int srid) {
        const std::shared_ptr<Byte_buffer> curves = has_curves_ ? curve_block_() : nullptr;
        // An upper bound, as out_ moves on without checks: the codes of the items, one for each
        // run to cover the part count and the listed lengths, and eight more for the bounds, the
        // curve block's length and the like. The 18 bytes are 10 of header and 8 of the length
        // field.
        const std::int64_t codes = item_count_ * (2 + has_z_ + has_m_) + runs_.size() + 8;
        Dynamic_array<std::uint8_t, 4096> bytes;
        bytes.resize(18 + codes * VLInt64::max_size + (curves ? curves->size() : 0));
        out_ = bytes.data();

        write_header_(srid);
        // Filled in at the end, when the length is known. The first four bytes are kept free for
        // that code, and the importer takes the flags from the sixth.
        std::uint8_t* const length_field = out_;
        add_bytes_(
            {0, 0, 0, 0, 1, has_z_ * z_flag | has_m_ * m_flag | has_curves_ * curves_flag, 0, 0});
        const std::uint8_t* const streams = out_;
        write_positions_();
        if (has_z_)
            write_values_(vertices_.z, z_range_, grid_.z, grid_.z_separator());
        if (has_m_)
            write_values_(vertices_.m, m_range_, grid_.m, reserved_cell);
        if (curves) {
            add_code_(curves->size());
            out_ = std::copy_n(curves->data(), curves->size(), out_);
        }
        // Must come before the length is written: a code of four bytes holds 6 + 3 * 7 = 27 bits,
        // and a longer one would overwrite the bytes behind.
        if (out_ - streams >= max_stream_size_)
            throw_invalid_argument_exception("c_geometry_too_big");
        write_code(out_ - streams, length_field);

        auto blob = std::make_shared<Byte_buffer>(out_ - bytes.data());
        std::memcpy(blob->data(), bytes.data(), blob->size());
        return blob;
    }

    // Rounds as the streams do, so the envelope fits the geometry that is read back. y may use the
    // reserved cell, because x alone marks a missing point.
    void query_envelope(Envelope& envelope) const {
        geometry_.query_envelope(envelope);
        if (envelope.is_empty())
            return;
        const auto snap = [](const Axis& axis, double value) {
            return std::isnan(value) ? value : axis.value(unreserved_cell_of(axis, value));
        };
        envelope.set_coords(snap(grid_.x, box_.xmin), grid_.y.value(cell_of(grid_.y, box_.ymin)),
                            snap(grid_.x, box_.xmax), grid_.y.value(cell_of(grid_.y, box_.ymax)));
        if (has_z_)
            envelope.set_interval(Semantics::Z, 0, snap(grid_.z, z_range_.vmin),
                                  snap(grid_.z, z_range_.vmax));
        if (has_m_)
            envelope.set_interval(Semantics::M, 0, snap(grid_.m, m_range_.vmin),
                                  snap(grid_.m, m_range_.vmax));
    }

private:
    static constexpr std::int64_t max_stream_size_ = 1 << 27; // what a code of four bytes holds

    // vertices_ then points at members of this Writer, so the Writer must not be copied or moved
    // afterwards.
    void view_point_(const Point& point) {
        point_xy_ = point.get_xy_unchecked();
        point_z_ = point.getZ_impl();
        point_m_ = point.is_empty() ? quiet_nan : point.get_m();
        vertices_.xy = {&point_xy_, 1};
        vertices_.z = &point_z_;
        vertices_.m = &point_m_;
        runs_.add({0, 1});
        code_ = point_code;
        kind_ = point_kind;
    }

    void view_vertices_(const Multi_vertex_geometry_impl& storage) {
        vertices_ = Vertex_view(storage);
        if (!Geometry::is_multi_path(storage.get_geometry_type())) {
            runs_.add({0, storage.get_point_count()});
            code_ = multi_point_code;
            kind_ = point_kind | multi_bit;
            return;
        }
        const auto& paths = static_cast<const Multi_path_impl&>(storage);
        // Empty paths get no run, so the blob can have fewer parts than the geometry has paths.
        // Rings are run through backwards, which the importer undoes.
        for (std::int64_t path = 0; path < paths.get_path_count(); ++path)
            if (paths.get_path_size(path) > 0)
                runs_.add({paths, path, true});
        has_curves_ = paths.has_non_linear_segments();
        code_ = paths.is_polygon() ? polygon_code : polyline_code;
        kind_ = (paths.is_polygon() ? area_kind : line_kind) | (runs_.size() > 1 ? multi_bit : 0);
    }

    // A reader takes the whole geometry from this block, so it needs the default z as well.
    std::shared_ptr<Byte_buffer> curve_block_() const {
        std::unique_ptr<Geometry> copy;
        if (default_z_) {
            copy = geometry_.clone();
            copy->get_impl_()->set_attribute_stream_ref(
                Semantics::Z,
                Attribute_stream_base::create_double_stream(std::ssize(vertices_.xy), *default_z_));
        }
        return Operator_export_to_vorl_shape::local()->execute(0, copy ? copy.get() : &geometry_,
                                                               nullptr);
    }

    void add_code_(std::int64_t value) { out_ = write_code(value, out_); }
    void add_bytes_(std::initializer_list<int> values) {
        for (const int value : values)
            *out_++ = static_cast<std::uint8_t>(value);
    }

    Int_point cells_of_(Point_2D point) const {
        if (point.is_NAN()) [[unlikely]]
            return NaN_point;
        return {unreserved_cell_of(grid_.x, point.x), cell_of(grid_.y, point.y)};
    }

    void write_header_(int srid) {
        const int count = static_cast<int>(item_count_);
        // Numbers go out with the lowest byte first; of the srid only the low 24 bits are kept.
        // The code's two lowest bits tell of z and m.
        add_bytes_({signature, srid, srid >> 8, srid >> 16, count, count >> 8, count >> 16,
                    count >> 24, code_ + 2 * has_z_ + has_m_, kind_});
        if (item_count_ >= min_items_for_bounds) {
            for (const Point_2D corner : {Point_2D{box_.xmin, box_.ymin}, {box_.xmax, box_.ymax}}) {
                add_code_(cells_of_(corner).x);
                add_code_(cells_of_(corner).y);
            }
        }
        if (runs_.size() > 1)
            add_code_(runs_.size() - 1);
        // The last part isn't listed, since the item count gives it. The 1 is the separator behind
        // the part: two triangles write a 1 for the further part, then 4 + 1 = 5.
        for (std::int64_t part = 0; part + 1 < runs_.size(); ++part)
            add_code_(runs_[part].size() + 1);
    }

    // Calls `add` with each item: the separator, or what `item_of` makes of a vertex.
    template <class Item, class Adder, class Coder>
    void for_each_item_(Item between_paths, Coder item_of, Adder add) const {
        for (const Vertex_run& run : runs_) {
            if (&run != runs_.begin())
                add(between_paths);
            run.for_each([&](std::int64_t vertex) { add(item_of(vertex)); });
        }
    }

    void write_positions_() {
        Int_point previous;
        // A separator is coded as a difference too and becomes the base for the next point.
        for_each_item_(
            separator, [&](std::int64_t vertex) { return cells_of_(vertices_.xy[vertex]); },
            [&](Int_point point) {
                add_code_(subtract(point.x, previous.x));
                add_code_(subtract(point.y, previous.y));
                previous = point;
            });
    }

    void write_values_(const double* values, const Envelope_1D& range, const Axis& axis,
                       std::int64_t between_paths) {
        if (range.is_empty())
            return add_bytes_({no_values});
        // Compares addresses, so the axis must be the member of grid_ itself and not a copy. Where
        // the default applies, a multi-vertex geometry has no z array to read.
        const bool is_default = default_z_ && &axis == &grid_.z;
        const std::uint8_t* const first = out_;
        std::int64_t previous = 0;
        for_each_item_(
            between_paths,
            [&](std::int64_t vertex) {
                const double value = is_default ? *default_z_ : values[vertex];
                return std::isnan(value) ? reserved_cell : unreserved_cell_of(axis, value);
            },
            [&](std::int64_t cell) {
                // The importer skips the stream if its first byte is the marker, so a first value
                // of -2 takes a longer code.
                if (cell == -2 && out_ == first)
                    add_bytes_({no_values | 0x80, 0}); // the same number, but not the marker
                else
                    add_code_(subtract(cell, previous));
                previous = cell;
            });
    }

    const Geometry& geometry_;
    // Held by value, since the export function passes a temporary.
    const Grid grid_;
    const double* const default_z_; // null unless it applies
    const bool has_z_;
    const bool has_m_;
    bool has_curves_ = false;
    int code_ = 0;
    int kind_ = 0;
    Vertex_view vertices_;
    Dynamic_array<Vertex_run> runs_;
    std::int64_t item_count_ = 0;
    Envelope_2D box_;
    Envelope_1D z_range_;
    Envelope_1D m_range_;
    Point_2D point_xy_{};
    double point_z_ = 0;
    double point_m_ = 0;
    std::uint8_t* out_ = nullptr;
};

} // namespace
} // namespace ZQ

void VLInt64::Compress(std::int64_t value, std::vector<std::uint8_t>& out) {
    std::uint8_t code[max_size];
    out.insert(out.end(), code, ZQ::write_code(value, code));
}

std::shared_ptr<Byte_buffer>
export_to_zq_shape_function(const Geometry& geometry, int srid,
                            const Spatial_reference_precision_descriptor& grid,
                            const double* default_z, Envelope* envelope) {
    ZQ::Writer writer(geometry, ZQ::Grid(grid), default_z);
    std::shared_ptr<Byte_buffer> blob = writer.write(srid);
    if (envelope)
        writer.query_envelope(*envelope);
    return blob;
}

std::shared_ptr<Byte_buffer> Operator_export_to_zq_shape_local::execute(
    const Geometry* geometry, int srid, const Spatial_reference_precision_descriptor& grid,
    const double* default_z, Envelope* envelope, Progress_tracker*) const {
    if (!geometry)
        throw_invalid_argument_exception();
    return export_to_zq_shape_function(*geometry, srid, grid, default_z, envelope);
}

} // namespace Vorl_runtimecore::Geometry
