#pragma once

#include <algorithm>
#include <map>
#include <memory>

namespace Vorl_runtimecore::Common {

// A Weak_map finds shared objects by a key, and keeps none of them alive. Adding one takes no
// longer for all the others.
template <class Key, class Value, class Less = std::less<Key>>
class Weak_map {
public:
    // Null unless somebody still holds it.
    std::shared_ptr<Value> find(const auto& key) const {
        const auto entry = entries_.find(key);
        return entry == entries_.end() ? nullptr : entry->second.lock();
    }

    // Takes the place of any other of that key.
    void add(const Key& key, const std::shared_ptr<Value>& value) {
        if (entries_.size() >= sweep_size_) {
            std::erase_if(entries_, [](const auto& entry) { return entry.second.expired(); });
            sweep_size_ = std::max(least_sweep_size, 2 * entries_.size());
        }
        entries_[key] = value;
    }

    void remove(const auto& key) {
        if (const auto entry = entries_.find(key); entry != entries_.end())
            entries_.erase(entry);
    }

    // `visit` may add and remove entries.
    void for_each(const auto& visit) const {
        for (const auto& [key, weak] : decltype(entries_)(entries_)) {
            if (const std::shared_ptr<Value> value = weak.lock())
                visit(value);
        }
    }

private:
    static constexpr std::size_t least_sweep_size = 16;

    std::map<Key, std::weak_ptr<Value>, Less> entries_;
    std::size_t sweep_size_ = least_sweep_size;
};

} // namespace Vorl_runtimecore::Common
