#pragma once

#include <cstdint>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// A map of a few dozen entries at most, which forgets its oldest one to make room; looking an entry
// up does not make it younger. A `Key` has `get_hash_code` and `equals`. Not for several threads.
template <class Key, class Value>
class Object_cache_table {
public:
    explicit Object_cache_table(std::size_t capacity) : capacity_(capacity) {}

    // Null when there is none; valid until the next `add`.
    template <class Probe>
    Value* get(const Probe& key) {
        const std::int64_t hash = key.get_hash_code();
        for (Entry& entry : entries_) {
            if (entry.hash == hash && entry.key.equals(key))
                return &entry.value;
        }
        return nullptr;
    }

    // Replaces the value of an equal key.
    void add(Key key, Value value) {
        if (Value* present = get(key)) {
            *present = std::move(value);
            return;
        }
        Entry entry{key.get_hash_code(), std::move(key), std::move(value)};
        if (entries_.size() < capacity_)
            entries_.push_back(std::move(entry));
        else
            entries_[next_] = std::move(entry);
        next_ = (next_ + 1) % capacity_;
    }

private:
    struct Entry {
        std::int64_t hash;
        Key key;
        Value value;
    };

    std::size_t capacity_;
    std::size_t next_ = 0;
    std::vector<Entry> entries_;
};

} // namespace Vorl_runtimecore::Geometry
