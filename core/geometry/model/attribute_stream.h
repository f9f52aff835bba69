#pragma once

#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/point_2d.h"
#include "core/geometry/model/vertex_description.h"

#include <memory>
#include <span>

namespace Vorl_runtimecore::Geometry {

class Point;
struct Transformation_2D;

template <class T>
class Attribute_stream;
class Attribute_stream_of_dbl;
using Attribute_stream_of_float = Attribute_stream<float>;
using Attribute_stream_of_int32 = Attribute_stream<std::int32_t>;
using Attribute_stream_of_int64 = Attribute_stream<std::int64_t>;
using Attribute_stream_of_int_8 = Attribute_stream<std::int8_t>;

// The values of one attribute for all vertices of a geometry: a contiguous, growable array of one
// numeric type, the components of a vertex side by side. This class serves code that works on any
// attribute; code that knows the type uses the classes below.
//
// Positions and counts are in elements, not vertices. Recurring arguments:
// - `forward`, `stride`: a copy that is not forward reverses the order of the groups of `stride`
//   elements, and keeps the order within each.
// - `valid_size`: how many leading elements are in use, negative for all. Those behind are spare
//   room, which an insertion uses up before the stream grows.
//
// Bad arguments throw the invalid-argument error, positions beyond the end the out-of-range error,
// both before anything changes. Doubles are stored as by `convert_value`.
class Attribute_stream_base {
public:
    // Without a value the elements are uninitialised.
    static std::shared_ptr<Attribute_stream_base> create_attribute_stream(Persistence persistence,
                                                                          std::int64_t size);
    static std::shared_ptr<Attribute_stream_base>
    create_attribute_stream(Persistence persistence, std::int64_t size, double value);

    // Default values for that many vertices.
    static std::shared_ptr<Attribute_stream_base>
    create_attribute_stream(Semantics semantics, std::int64_t vertex_count);

    static std::shared_ptr<Attribute_stream_of_int_8> create_byte_stream(std::int64_t size);
    static std::shared_ptr<Attribute_stream_of_int_8> create_byte_stream(std::int64_t size,
                                                                         std::int8_t value);
    static std::shared_ptr<Attribute_stream_of_dbl> create_double_stream(std::int64_t size);
    static std::shared_ptr<Attribute_stream_of_dbl> create_double_stream(std::int64_t size,
                                                                         double value);
    static std::shared_ptr<Attribute_stream_of_int64> create_index_stream(std::int64_t size);
    static std::shared_ptr<Attribute_stream_of_int64> create_index_stream(std::int64_t size,
                                                                          std::int64_t value);

    virtual ~Attribute_stream_base() = default;

    virtual std::int64_t get_size() const = 0;
    virtual Persistence get_persistence() const = 0;

    // Growing in small steps takes amortised constant time. Without a value new elements are
    // uninitialised.
    virtual void resize(std::int64_t size) = 0;
    virtual void resize(std::int64_t size, double value) = 0;

    // Resizes to the next multiple of 256 KiB.
    void resize_rounded(std::int64_t size) { resize(rounded_size_(size)); }
    void resize_rounded(std::int64_t size, double value) { resize(rounded_size_(size), value); }

    // The index is not checked.
    virtual double read_as_dbl(std::int64_t index) const = 0;
    virtual void write_as_dbl(std::int64_t index, double value) = 0;

    // Folds the elements of [start, end) that exist into `hash`.
    virtual std::int64_t calculate_hash_impl(std::int64_t hash, std::int64_t start,
                                             std::int64_t end) const = 0;

    std::shared_ptr<Attribute_stream_base> clone() const { return restricted_clone(get_size()); }

    // A copy of at most the first `size` elements.
    virtual std::shared_ptr<Attribute_stream_base> restricted_clone(std::int64_t size) const = 0;

    // Compares [start, end); NaN equals NaN. False for another element type or too short a stream.
    virtual bool equals(const Attribute_stream_base& other, std::int64_t start,
                        std::int64_t end) const = 0;
    virtual bool equals(const Attribute_stream_base& other, std::int64_t start, std::int64_t end,
                        double tolerance) const = 0;

    // Inserts at most `count` elements of a stream of the same type. That may be this stream,
    // unless `position` lies within the source range (the not-implemented error).
    virtual void insert_range(std::int64_t position, const Attribute_stream_base& source,
                              std::int64_t source_start, std::int64_t count, bool forward,
                              int stride, std::int64_t valid_size) = 0;
    virtual void insert_range(std::int64_t position, double value, std::int64_t count,
                              std::int64_t valid_size) = 0;

    // Inserts the components of one attribute of a point.
    void insert_attributes(std::int64_t position, const Point& point, Semantics semantics,
                           std::int64_t valid_size);

    // The stream shrinks by `count`.
    virtual void erase_range(std::int64_t start, std::int64_t count, std::int64_t valid_size) = 0;

    // Reverses the order of the groups; the range is cut at the end of the stream.
    virtual void reverse_range(std::int64_t start, std::int64_t count, int stride) = 0;

    // Overwrites a range, growing as needed, from a stream of the same type, which may be this one.
    virtual void write_range(std::int64_t start, std::int64_t count,
                             const Attribute_stream_base& source, std::int64_t source_start,
                             bool forward, int stride) = 0;

    virtual std::int64_t estimate_memory_size() const = 0;

protected:
    Attribute_stream_base() = default;
    Attribute_stream_base(const Attribute_stream_base&) = default;
    Attribute_stream_base& operator=(const Attribute_stream_base&) = default;

private:
    std::int64_t rounded_size_(std::int64_t size) const;
};

// A stream of known element type. Single elements are accessed unchecked; pointers and spans last
// until the stream next grows.
template <class T>
class Attribute_stream : public Attribute_stream_base {
public:
    explicit Attribute_stream(std::int64_t size = 0) { values_.resize(size); }
    Attribute_stream(std::int64_t size, T value) { values_.resize(size, value); }

    // A copy of at most the first `size` elements.
    Attribute_stream(const Attribute_stream& other, std::int64_t size);

    std::int64_t size() const { return values_.size(); }
    T* data() { return values_.data(); }
    const T* data() const { return values_.data(); }
    std::span<T> values() { return {values_.begin(), values_.end()}; }
    std::span<const T> values() const { return {values_.begin(), values_.end()}; }

    T read(std::int64_t index) const { return values_[index]; }
    void write(std::int64_t index, T value) { values_[index] = value; }
    T* get_element_address(std::int64_t index) { return data() + index; }
    const T* get_element_address(std::int64_t index) const { return data() + index; }

    void set_bits(std::int64_t index, T mask) requires std::integral<T> { values_[index] |= mask; }
    void clear_bits(std::int64_t index, T mask) requires std::integral<T> {
        values_[index] &= ~mask;
    }

    void reserve(std::int64_t capacity) { values_.reserve(capacity); }
    void add(T value) { values_.add(value); }
    void add(const T* values, std::int64_t count) { values_.add(values, count); }

    // These three throw the invalid-argument error unless the range lies inside the stream.
    void set_range(T value, std::int64_t start, std::int64_t count);
    void read_range(std::int64_t start, std::int64_t count, T* out, bool forward = true,
                    int stride = 1) const;
    void write_range(std::int64_t start, std::int64_t count, const T* in, bool forward = true,
                     int stride = 1);

    std::int64_t get_size() const final { return size(); }
    Persistence get_persistence() const final;
    void resize(std::int64_t size) final { values_.resize(size); }
    void resize(std::int64_t size, double value) final {
        values_.resize(size, convert_value<T>(value));
    }
    double read_as_dbl(std::int64_t index) const final { return static_cast<double>(read(index)); }
    void write_as_dbl(std::int64_t index, double value) final {
        write(index, convert_value<T>(value));
    }
    std::int64_t calculate_hash_impl(std::int64_t hash, std::int64_t start,
                                     std::int64_t end) const final;
    std::shared_ptr<Attribute_stream_base> restricted_clone(std::int64_t size) const final;
    bool equals(const Attribute_stream_base& other, std::int64_t start,
                std::int64_t end) const final;
    bool equals(const Attribute_stream_base& other, std::int64_t start, std::int64_t end,
                double tolerance) const final;
    void insert_range(std::int64_t position, const Attribute_stream_base& source,
                      std::int64_t source_start, std::int64_t count, bool forward, int stride,
                      std::int64_t valid_size) final;
    void insert_range(std::int64_t position, double value, std::int64_t count,
                      std::int64_t valid_size) final;
    void erase_range(std::int64_t start, std::int64_t count, std::int64_t valid_size) final;
    void reverse_range(std::int64_t start, std::int64_t count, int stride) final;
    void write_range(std::int64_t start, std::int64_t count, const Attribute_stream_base& source,
                     std::int64_t source_start, bool forward, int stride) final;
    std::int64_t estimate_memory_size() const final;

protected:
    // Moves the used elements from `position` on up by `count` and returns the gap.
    T* open_gap_(std::int64_t position, std::int64_t count, std::int64_t valid_size);

private:
    std::int64_t used_size_(std::int64_t valid_size) const {
        return valid_size < 0 ? size() : std::min(valid_size, size());
    }
    void check_range_(std::int64_t start, std::int64_t count) const;
    const Attribute_stream& of_same_type_(const Attribute_stream_base& other) const;

    // Room for the corners of a box, which spares small shapes a second allocation.
    Dynamic_array<T, 8> values_;
};

extern template class Attribute_stream<float>;
extern template class Attribute_stream<double>;
extern template class Attribute_stream<std::int8_t>;
extern template class Attribute_stream<std::int32_t>;
extern template class Attribute_stream<std::int64_t>;

// A stream of doubles, which can also be seen as points: vertex v has x at the even index 2 v and y
// behind it.
class Attribute_stream_of_dbl final : public Attribute_stream<double> {
public:
    using Attribute_stream::Attribute_stream;
    using Attribute_stream::insert_range;
    using Attribute_stream::write;

    // Indexed by vertex; includes the spare room.
    std::span<Point_2D> points() {
        return {reinterpret_cast<Point_2D*>(data()), static_cast<std::size_t>(size() / 2)};
    }
    std::span<const Point_2D> points() const {
        return {reinterpret_cast<const Point_2D*>(data()), static_cast<std::size_t>(size() / 2)};
    }

    const Point_2D& read_point_2D(std::int64_t index) const {
        return *reinterpret_cast<const Point_2D*>(data() + index);
    }
    void write(std::int64_t index, Point_2D point) {
        write(index, point.x);
        write(index + 1, point.y);
    }

    void insert(std::int64_t index, Point_2D point, std::int64_t valid_size);

    // Inserts `count` points from `source[source_start]` on, which must not lie in this stream.
    void insert_range(std::int64_t index, const Point_2D* source, std::int64_t source_start,
                      std::int64_t count, bool forward, std::int64_t valid_size);

    void apply_transformation(const Transformation_2D& transformation, std::int64_t start,
                              std::int64_t point_count);
};

} // namespace Vorl_runtimecore::Geometry
