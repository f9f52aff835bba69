#pragma once

#include <string>
#include <unordered_map>

namespace Vorl_runtimecore::Cim_rule_engine {

// A bounded cache remembers answers under texts that a sender of messages can choose. It starts
// afresh when it is full; overlong keys fill it sooner.
template <class Value>
class Bounded_cache {
public:
    // The reference is good until the next call. `make` must not use this cache.
    template <class Maker>
    const Value& get(const std::string& key, Maker make) {
        if (const auto known = values_.find(key); known != values_.end())
            return known->second;
        Value value = make();
        if (key_bytes_ > largest_key_bytes) {
            values_.clear();
            key_bytes_ = 0;
        }
        key_bytes_ += std::max(key.size(), usual_key_size);
        return values_.emplace(key, std::move(value)).first->second;
    }

private:
    static constexpr std::size_t usual_key_size = 32;
    static constexpr std::size_t largest_key_bytes = 32'768 * usual_key_size;

    std::unordered_map<std::string, Value> values_;
    std::size_t key_bytes_ = 0;
};

} // namespace Vorl_runtimecore::Cim_rule_engine
