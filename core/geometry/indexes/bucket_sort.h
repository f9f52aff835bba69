#pragma once

#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/numbers.h"

#include <numeric>
#include <span>

namespace Vorl_runtimecore::Geometry {

// Sorts by a numeric key in about linear time: values are dealt into equally wide buckets, and a
// comparison sort finishes each. The comparison must agree with the key (a smaller key sorts
// first) and decides the ties. Keys that are not finite cost speed, never safety.
class Bucket_sort {
public:
    // `key(value)` gives a double, `less(a, b)` the order.
    template <class T, class Key, class Less>
    static void sort_by(std::span<T> values, Key key, Less less) {
        sort_(values, key, [&](std::int64_t begin, std::int64_t end) {
            std::sort(values.begin() + begin, values.begin() + end, less);
        });
    }

    // Sorts [begin, end) of a contiguous array. `helper.get_value(element)` gives the key,
    // `helper.user_sort(begin, end, array)` sorts a stretch by comparison.
    template <class Array, class Helper>
    static void sort(Array& array, std::int64_t begin, std::int64_t end, Helper helper) {
        sort_(
            std::span(array.data() + begin, array.data() + end),
            [&](const auto& element) { return helper.get_value(element); },
            [&](std::int64_t from, std::int64_t to) {
                helper.user_sort(begin + from, begin + to, array);
            });
    }

private:
    static constexpr std::int64_t min_count_ = 32;
    static constexpr std::int64_t max_bucket_count_ = 65536;

    template <class T>
    using Scratch = Dynamic_array<T, 128>; // the frequent small sorts of a sweep don't allocate

    template <class T, class Key, class Sort_stretch>
    static void sort_(std::span<T> values, Key key, Sort_stretch sort_stretch) {
        Scratch<std::int64_t> ends;
        if (std::ssize(values) < min_count_ || !distribute_(values, key, ends))
            return sort_stretch(0, std::ssize(values));
        std::int64_t begin = 0;
        for (const std::int64_t end : ends) {
            if (end - begin > 1)
                sort_stretch(begin, end);
            begin = end;
        }
    }

    // Gives the end of each bucket. False, with the values untouched, where buckets can't help.
    template <class T, class Key>
    static bool distribute_(std::span<T> values, Key key, Scratch<std::int64_t>& ends) {
        double low = positive_infinity, high = -positive_infinity;
        for (const T& value : values) {
            const double k = key(value);
            low = std::min(low, k);
            high = std::max(high, k);
        }
        const std::int64_t count = std::ssize(values);
        const std::int64_t last = std::min(count, max_bucket_count_) - 1;
        const double scale = static_cast<double>(last) / (high - low);
        if (!(scale > 0 && std::isfinite(scale)))
            return false;

        Scratch<T> copy;
        Scratch<std::uint16_t> bucket_of;
        try {
            copy.add(values.data(), count);
            bucket_of.resize(count);
            ends.resize(last + 1, 0);
        } catch (const std::bad_alloc&) {
            return false; // the comparison sort needs no memory
        }
        for (std::int64_t i = 0; i < count; ++i) {
            const double place = (key(copy[i]) - low) * scale;
            bucket_of[i] = static_cast<std::uint16_t>(place < last ? place : last); // NaN goes last
            ++ends[bucket_of[i]];
        }
        std::exclusive_scan(ends.begin(), ends.end(), ends.begin(), std::int64_t{0});
        for (std::int64_t i = 0; i < count; ++i)
            values[ends[bucket_of[i]]++] = copy[i];
        return true;
    }
};

} // namespace Vorl_runtimecore::Geometry
