/*
 * Stores vertex attributes as growable arrays of one numeric type and lets callers edit them
 * without knowing that type. The factories pick the concrete class from a persistence or a
 * semantics; from then on work goes through virtual methods. Operations that take a second stream
 * compare persistences before they cast it to their own class. Insertions first shift the used
 * elements to open a gap and then fill it, while block copies share one helper that can also
 * reverse groups. A resize may move the storage, so element pointers are taken after it.
 */
#include "core/geometry/model/attribute_stream.h"

#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// The most derived class of the streams of an element type.
template <class T>
using Stream_class =
    std::conditional_t<std::is_same_v<T, double>, Attribute_stream_of_dbl, Attribute_stream<T>>;

// The stride matters only for a reversed copy, which needs whole groups: 6 elements with stride 2
// pass, 5 throw. A forward copy accepts any stride, even 0.
void check_groups(std::int64_t count, bool forward, int stride) {
    if (count < 0 || (!forward && (stride < 1 || count % stride != 0)))
        throw_invalid_argument_exception();
}

// Swaps the outermost groups and works inwards, so 1 2 3 4 5 6 with stride 2 becomes 5 6 3 4 1 2.
// A middle group stays where it is, and a count of 0 makes `back` negative, which skips the loop.
// The count must be a multiple of the stride.
template <class T>
void reverse_groups(T* values, std::int64_t count, int stride) {
    if (stride == 1)
        return std::reverse(values, values + count);
    for (std::int64_t front = 0, back = count - stride; front < back;
         front += stride, back -= stride)
        std::swap_ranges(values + front, values + front + stride, values + back);
}

// The ranges may overlap.
template <class T>
void copy_groups(const T* source, std::int64_t count, T* destination, bool forward, int stride) {
    // An empty range may come with null pointers, which memmove does not accept even for zero
    // bytes.
    if (count == 0)
        return;
    // Copying first and reversing at the destination is what lets the ranges overlap: the source
    // is not read again once the reversal starts.
    std::memmove(destination, source, count * sizeof(T));
    if (!forward)
        reverse_groups(destination, count, stride);
}

// Folds one element into a running hash, so the order of the elements matters. For bytes, hash 1
// and value 2 give 1 * 33 + 2 = 35. The arithmetic is unsigned, so that overflow wraps instead of
// being undefined, and the mask keeps the low 31 bits, so these results are never negative.
template <class T>
std::int64_t hash_element(std::int64_t hash, T value) {
    const auto bits = static_cast<std::uint64_t>(hash);
    if constexpr (std::is_same_v<T, std::int8_t>)
        return (bits * 33 + value) & 0x7FFFFFFF;
    else if constexpr (std::is_same_v<T, std::int32_t>)
        return (value + (bits << 6) + (bits >> 2) + 0x1F8A1EED) & 0x7FFFFFFF;
    else if constexpr (std::is_same_v<T, std::int64_t>)
        return hash_bits(static_cast<std::int32_t>(hash), value);
    else
        return hash_double(static_cast<std::int32_t>(hash), value);
}

template <class T>
bool equal_elements(T a, T b, double tolerance) {
    if constexpr (std::is_floating_point_v<T>) {
        return equal_values(a, b, tolerance);
    } else {
        // A negative limit matches nothing, not even two equal integers.
        const auto limit = convert_value<std::int64_t>(tolerance);
        // Subtracting the smaller from the larger as unsigned gives the true distance even where a
        // signed difference would overflow, as between the lowest and highest 64-bit integers. For
        // -3 and 5 it wraps around to 8.
        const std::uint64_t difference =
            static_cast<std::uint64_t>(std::max(a, b)) - std::min(a, b);
        return limit >= 0 && difference <= static_cast<std::uint64_t>(limit);
    }
}

} // namespace

std::shared_ptr<Attribute_stream_base>
Attribute_stream_base::create_attribute_stream(Persistence persistence, std::int64_t size) {
    switch (persistence) {
    case Persistence::FLOAT:
        return std::make_shared<Attribute_stream_of_float>(size);
    case Persistence::DOUBLE:
        return create_double_stream(size);
    case Persistence::INT32:
        return std::make_shared<Attribute_stream_of_int32>(size);
    case Persistence::INT64:
        return create_index_stream(size);
    case Persistence::INT8:
        return create_byte_stream(size);
    }
    // Reached only by a value that is none of the cases above.
    throw_invalid_argument_exception();
}

std::shared_ptr<Attribute_stream_base>
Attribute_stream_base::create_attribute_stream(Persistence persistence, std::int64_t size,
                                               double value) {
    // Starting empty lets the virtual resize convert the double to the element type, so no second
    // switch over the types is needed.
    auto stream = create_attribute_stream(persistence, 0);
    stream->resize(size, value);
    return stream;
}

std::shared_ptr<Attribute_stream_base>
Attribute_stream_base::create_attribute_stream(Semantics semantics, std::int64_t vertex_count) {
    // Converts vertices to elements: 5 vertices of a two-component attribute need 10.
    return create_attribute_stream(Vertex_description::get_persistence(semantics),
                                   vertex_count *
                                       Vertex_description::get_component_count(semantics),
                                   Vertex_description::get_default_value(semantics));
}

std::shared_ptr<Attribute_stream_of_int_8>
Attribute_stream_base::create_byte_stream(std::int64_t size) {
    return std::make_shared<Attribute_stream_of_int_8>(size);
}

std::shared_ptr<Attribute_stream_of_int_8>
Attribute_stream_base::create_byte_stream(std::int64_t size, std::int8_t value) {
    return std::make_shared<Attribute_stream_of_int_8>(size, value);
}

std::shared_ptr<Attribute_stream_of_dbl>
Attribute_stream_base::create_double_stream(std::int64_t size) {
    return std::make_shared<Attribute_stream_of_dbl>(size);
}

std::shared_ptr<Attribute_stream_of_dbl>
Attribute_stream_base::create_double_stream(std::int64_t size, double value) {
    return std::make_shared<Attribute_stream_of_dbl>(size, value);
}

std::shared_ptr<Attribute_stream_of_int64>
Attribute_stream_base::create_index_stream(std::int64_t size) {
    return std::make_shared<Attribute_stream_of_int64>(size);
}

std::shared_ptr<Attribute_stream_of_int64>
Attribute_stream_base::create_index_stream(std::int64_t size, std::int64_t value) {
    return std::make_shared<Attribute_stream_of_int64>(size, value);
}

void Attribute_stream_base::insert_attributes(std::int64_t position, const Point& point,
                                              Semantics semantics, std::int64_t valid_size) {
    const int count = Vertex_description::get_component_count(semantics);
    // Opens the gap for all components at once, filled with the first one, so the elements behind
    // move only once. The loop then overwrites the rest of the gap.
    insert_range(position, point.get_attribute_as_dbl(semantics, 0), count, valid_size);
    for (int i = 1; i < count; ++i)
        write_as_dbl(position + i, point.get_attribute_as_dbl(semantics, i));
}

std::int64_t Attribute_stream_base::rounded_size_(std::int64_t size) const {
    // The step is counted in elements, so it depends on their size: 32768 for 8-byte doubles.
    // Sizes 1 and 32768 then both give 32768, 32769 gives 65536, and 0 stays 0.
    const std::int64_t step =
        256 * 1024 / Vertex_description::get_persistence_size(get_persistence());
    // The upper bound keeps the addition below from overflowing.
    if (size < 0 || size > std::numeric_limits<std::int64_t>::max() - step)
        throw_invalid_argument_exception();
    return (size + step - 1) / step * step;
}

template <class T>
Attribute_stream<T>::Attribute_stream(const Attribute_stream& other, std::int64_t size)
    : Attribute_stream(std::min(size, other.size())) {
    std::copy_n(other.data(), this->size(), data());
}

// Element types are told apart by kind and width alone. Each instantiated type must map to its own
// value, because the casts between streams rely on it.
template <class T>
Persistence Attribute_stream<T>::get_persistence() const {
    if constexpr (std::is_floating_point_v<T>)
        return sizeof(T) == 4 ? Persistence::FLOAT : Persistence::DOUBLE;
    else
        return sizeof(T) == 1   ? Persistence::INT8
               : sizeof(T) == 4 ? Persistence::INT32
                                : Persistence::INT64;
}

template <class T>
void Attribute_stream<T>::set_range(T value, std::int64_t start, std::int64_t count) {
    check_range_(start, count);
    std::fill_n(data() + start, count, value);
}

template <class T>
void Attribute_stream<T>::read_range(std::int64_t start, std::int64_t count, T* out, bool forward,
                                     int stride) const {
    check_range_(start, count);
    check_groups(count, forward, stride);
    copy_groups(data() + start, count, out, forward, stride);
}

template <class T>
void Attribute_stream<T>::write_range(std::int64_t start, std::int64_t count, const T* in,
                                      bool forward, int stride) {
    check_range_(start, count);
    check_groups(count, forward, stride);
    copy_groups(in, count, data() + start, forward, stride);
}

template <class T>
void Attribute_stream<T>::write_range(std::int64_t start, std::int64_t count,
                                      const Attribute_stream_base& source,
                                      std::int64_t source_start, bool forward, int stride) {
    const Attribute_stream& from = of_same_type_(source);
    from.check_range_(source_start, count);
    check_groups(count, forward, stride);
    // Only a negative start is refused; one beyond the end makes the stream grow. With size 10,
    // writing 4 elements at 12 resizes to 16 and leaves elements 10 and 11 uninitialised. An empty
    // write returns before any growth.
    if (start < 0)
        throw_invalid_argument_exception();
    if (count == 0)
        return;
    if (size() < start + count)
        resize(start + count);
    // Both pointers are fetched after the resize, since the source may be this very stream.
    copy_groups(from.data() + source_start, count, data() + start, forward, stride);
}

template <class T>
std::int64_t Attribute_stream<T>::calculate_hash_impl(std::int64_t hash, std::int64_t start,
                                                      std::int64_t end) const {
    // Each result seeds the next step. The end is clipped to the stream but the start is not
    // checked, so it must not be negative.
    for (std::int64_t i = start; i < std::min(end, size()); ++i)
        hash = hash_element(hash, read(i));
    return hash;
}

template <class T>
std::shared_ptr<Attribute_stream_base>
Attribute_stream<T>::restricted_clone(std::int64_t size) const {
    // Doubles need the derived class here, so that a clone can still be used as a stream of
    // points.
    auto copy = std::make_shared<Stream_class<T>>();
    copy->add(data(), std::min(size, this->size()));
    return copy;
}

template <class T>
bool Attribute_stream<T>::equals(const Attribute_stream_base& other, std::int64_t start,
                                 std::int64_t end) const {
    return equals(other, start, end, 0);
}

template <class T>
bool Attribute_stream<T>::equals(const Attribute_stream_base& other, std::int64_t start,
                                 std::int64_t end, double tolerance) const {
    // The type test comes first because the cast below depends on it. Both streams must reach
    // `end`; an empty range within that bound compares equal.
    if (other.get_persistence() != get_persistence() || size() < end || other.get_size() < end)
        return false;
    const T* others = static_cast<const Attribute_stream&>(other).data();
    for (std::int64_t i = start; i < end; ++i) {
        if (!equal_elements(read(i), others[i], tolerance))
            return false;
    }
    return true;
}

template <class T>
void Attribute_stream<T>::insert_range(std::int64_t position, const Attribute_stream_base& source,
                                       std::int64_t source_start, std::int64_t count, bool forward,
                                       int stride, std::int64_t valid_size) {
    const Attribute_stream& from = of_same_type_(source);
    if (position > size() || source_start < 0 || source_start >= from.size())
        throw_out_of_range_exception();
    // The groups are checked after the count is cut. Asking for 6 elements where 5 remain
    // therefore throws for a reversed copy with stride 2, though 6 would have fitted.
    count = std::min(count, from.size() - source_start);
    check_groups(count, forward, stride);
    if (&from == this) {
        if (source_start < position && position < source_start + count)
            throw_not_implemented_exception();
        // Opening the gap shifts this stream's elements and may move its storage, so the source is
        // saved first. Inserting exactly at either end of the source range is allowed.
        Attribute_stream aside;
        aside.add(data() + source_start, count);
        return copy_groups(aside.data(), count, open_gap_(position, count, valid_size), forward,
                           stride);
    }
    copy_groups(from.data() + source_start, count, open_gap_(position, count, valid_size), forward,
                stride);
}

template <class T>
void Attribute_stream<T>::insert_range(std::int64_t position, double value, std::int64_t count,
                                       std::int64_t valid_size) {
    std::fill_n(open_gap_(position, count, valid_size), count, convert_value<T>(value));
}

template <class T>
void Attribute_stream<T>::erase_range(std::int64_t start, std::int64_t count,
                                      std::int64_t valid_size) {
    // Comes before the range check, so erasing nothing succeeds for any start.
    if (count == 0)
        return;
    if (start < 0 || count < 0 || count > size() - start)
        throw_out_of_range_exception();
    const std::int64_t used = used_size_(valid_size);
    // Only used elements behind the erased range move down. With size 10 and 6 in use, erasing 2
    // at 1 moves elements 3 to 5 to 1 to 3 and shrinks the stream to 8; the 4 spare elements
    // remain, and the caller must lower its own count to 4.
    if (start + count < used)
        std::copy(data() + start + count, data() + used, data() + start);
    resize(size() - count);
}

template <class T>
void Attribute_stream<T>::reverse_range(std::int64_t start, std::int64_t count, int stride) {
    if (stride < 1 || count % stride != 0)
        throw_invalid_argument_exception();
    if (start < 0 || start >= size() || count < 0)
        throw_out_of_range_exception();
    // The cut keeps whole groups: with size 10, start 3 and stride 2, at most 6 of the 7 remaining
    // elements are reversed and the last stays put.
    reverse_groups(data() + start, std::min(count, (size() - start) / stride * stride), stride);
}

// Counts the elements held, not capacity reserved beyond them.
template <class T>
std::int64_t Attribute_stream<T>::estimate_memory_size() const {
    return sizeof *this + values_.size() * sizeof(T);
}

// With size 10, 6 in use, position 2 and count 3, elements 2 to 5 move to 5 to 8 and the size
// stays 10. If all 10 were in use, the stream would grow to 13. The gap keeps stale or
// uninitialised values until the caller fills it.
template <class T>
T* Attribute_stream<T>::open_gap_(std::int64_t position, std::int64_t count,
                                  std::int64_t valid_size) {
    if (position < 0 || position > size())
        throw_out_of_range_exception();
    if (count < 0)
        throw_invalid_argument_exception();
    // A position inside the spare room counts everything before it as used, so nothing has to
    // move.
    const std::int64_t used = std::max(used_size_(valid_size), position);
    if (used + count > size())
        resize(used + count);
    // Copies from the back because the ranges can overlap towards higher indices; a forward copy
    // would overwrite elements not yet moved.
    std::copy_backward(data() + position, data() + used, data() + used + count);
    return data() + position;
}

template <class T>
void Attribute_stream<T>::check_range_(std::int64_t start, std::int64_t count) const {
    // Comparing with the remaining length avoids an overflow in start + count. An empty range at
    // the very end passes.
    if (start < 0 || count < 0 || count > size() - start)
        throw_invalid_argument_exception();
}

template <class T>
const Attribute_stream<T>&
Attribute_stream<T>::of_same_type_(const Attribute_stream_base& other) const {
    if (other.get_persistence() != get_persistence())
        throw_invalid_argument_exception();
    return static_cast<const Attribute_stream&>(other);
}

// The method bodies live here and the header declares these instantiations extern, so a new
// element type must be added in both places.
template class Attribute_stream<float>;
template class Attribute_stream<double>;
template class Attribute_stream<std::int8_t>;
template class Attribute_stream<std::int32_t>;
template class Attribute_stream<std::int64_t>;

void Attribute_stream_of_dbl::insert(std::int64_t index, Point_2D point, std::int64_t valid_size) {
    open_gap_(index, 2, valid_size);
    write(index, point);
}

void Attribute_stream_of_dbl::insert_range(std::int64_t index, const Point_2D* source,
                                           std::int64_t source_start, std::int64_t count,
                                           bool forward, std::int64_t valid_size) {
    // A point takes two elements, hence the doubled count. Copying whole points with stride 1
    // keeps x before y when reversed: (1, 2), (3, 4) is stored as 3 4 1 2.
    auto* gap = reinterpret_cast<Point_2D*>(open_gap_(index, 2 * count, valid_size));
    copy_groups(source + source_start, count, gap, forward, 1);
}

void Attribute_stream_of_dbl::apply_transformation(const Transformation_2D& transformation,
                                                   std::int64_t start, std::int64_t point_count) {
    // The start is an element index and must be even to fall on an x, while the count is in
    // points: with size 10 and start 4, at most 3 fit.
    if (start < 0 || start % 2 != 0 || start + 2 * point_count > size())
        throw_invalid_argument_exception();
    // Transforms in place, with the same address as source and destination.
    if (point_count > 0)
        transformation.transform(data() + start, point_count, data() + start);
}

} // namespace Vorl_runtimecore::Geometry
