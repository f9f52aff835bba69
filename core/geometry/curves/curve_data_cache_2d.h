#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <unordered_map>

namespace Vorl_runtimecore::Geometry {

class Segment;

// Data derived from curves, found by their geometry; attributes play no part. Thread-safe.
//
// Paths rebuild a curve each time they hand it out, so what was costly to compute is kept here. The
// cache holds about one entry for each curve alive (st_total_curve_count) and drops those that were
// used longest ago. A line throws the internal error.
class Curve_data_cache_2d {
public:
    using Value = std::shared_ptr<const void>;

    // The one that the curves use. Never destroyed.
    static Curve_data_cache_2d* get_instance();

    // On a miss `value` becomes null.
    bool find_value(const Segment& curve, Value& value);

    // True if the geometry has a value already; then `value` is replaced by that one.
    bool add_value(const Segment& curve, Value& value);

    // Shrinks to the number of live curves once there are clearly more entries. Adding does it too.
    void trim_excess();

private:
    using Key = std::array<std::uint64_t, 9>;
    struct Hasher {
        std::size_t operator()(const Key& key) const noexcept;
    };
    struct Entry {
        Key key;
        Value value;
    };

    static Key key_of_(const Segment& curve);
    bool find_(const Key& key, Value& value);
    void trim_();

    std::mutex mutex_;
    std::list<Entry> entries_; // the most recently used last
    std::unordered_map<Key, std::list<Entry>::iterator, Hasher> positions_;
};

} // namespace Vorl_runtimecore::Geometry
