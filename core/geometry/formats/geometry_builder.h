#pragma once

#include "core/geometry/model/multi_path_impl.h"

#include <span>

namespace Vorl_runtimecore::Geometry {

// The description with x, y and the attributes named.
const Vertex_description* description_with(bool has_z, bool has_m, bool has_ID = false);

// Lets a reader that knows its sizes write straight into the streams of a new multipoint, polyline
// or polygon. Nothing is checked: the reader stays within the counts it gave.
class Geometry_builder {
public:
    // Room for at most that many vertices and paths. A multipoint has exactly that many vertices.
    Geometry_builder(Geometry_type type, const Vertex_description* description,
                     std::int64_t vertex_count, std::int64_t path_count);

    // Positions are uninitialised, attributes have their defaults. Null for an absent attribute,
    // and when there is no room at all.
    Point_2D* xy() const { return xy_; }
    double* z() const { return z_; }
    double* m() const { return m_; }
    std::int32_t* ids() const { return ids_; }

    // Adds the path from the end of the last one up to the vertex `end`, with its `Path_flags`.
    void add_path(std::int64_t end, int flags) {
        path_starts_->add(end);
        path_flags_->add(static_cast<std::int8_t>(flags));
    }

    // Called once. Vertices behind the last path are left out.
    std::shared_ptr<Geometry> finish();

private:
    std::shared_ptr<Geometry> geometry_;
    std::shared_ptr<Attribute_stream_of_int64> path_starts_;
    std::shared_ptr<Attribute_stream_of_int_8> path_flags_;
    Point_2D* xy_ = nullptr;
    double* z_ = nullptr;
    double* m_ = nullptr;
    std::int32_t* ids_ = nullptr;
};

// Gathers vertices whose number is not known beforehand, as in a text. A typical feature fits in
// the collector itself, so that its streams are allocated once and at their final size.
class Vertex_collector {
public:
    // What the geometry makes of the values behind x and y.
    struct Layout {
        bool has_z = false; // the third value
        bool has_m = false; // the fourth with z, else the third
    };

    std::int64_t size() const { return xy_.size(); }
    std::int64_t path_count() const { return path_ends_.size(); }

    // How many vertices were added since the last path ended.
    std::int64_t open_path_size() const { return size() - open_path_start_(); }

    // Takes two to four values. One that other vertices have and this one lacks is NaN.
    void add(const double* values, int count) {
        if (count > 2)
            add_value_(third_, values[2]);
        if (count > 3)
            add_value_(fourth_, values[3]);
        xy_.add({values[0], values[1]});
    }
    void repeat_last();
    void drop_last();

    // Whether `equal(a, b)` holds for all values of the open path's first and last vertex.
    template <class Equal>
    bool ends_where_it_starts(Equal equal) const {
        const std::int64_t first = open_path_start_(), last = size() - 1;
        return equal(xy_[first].x, xy_[last].x) && equal(xy_[first].y, xy_[last].y) &&
               (third_.empty() || equal(value_(third_, first), value_(third_, last))) &&
               (fourth_.empty() || equal(value_(fourth_, first), value_(fourth_, last)));
    }

    // With the `Path_flags` of the path.
    void end_path(int flags) { path_ends_.add({size(), flags}); }

    void clear();

    // An attribute that no vertex gave a value for has its default.
    std::shared_ptr<Geometry> build(Geometry_type type, Layout layout) const;

private:
    using Values = Dynamic_array<double, 256>; // may be shorter than the positions

    struct Path_end {
        std::int64_t vertex;
        int flags;
    };

    std::int64_t open_path_start_() const {
        return path_ends_.empty() ? 0 : path_ends_.back().vertex;
    }
    static double value_(const Values& values, std::int64_t vertex) {
        return vertex < values.size() ? values[vertex] : quiet_nan;
    }
    void add_value_(Values& values, double value) {
        values.resize(size(), quiet_nan);
        values.add(value);
    }
    void copy_values_(const Values& values, double* out) const;

    Dynamic_array<Point_2D, 256> xy_;
    Values third_;
    Values fourth_;
    Dynamic_array<Path_end, 16> path_ends_;
};

} // namespace Vorl_runtimecore::Geometry
