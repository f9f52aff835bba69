/*
 * Keeps named values in a map whose comparison ignores letter case, so a lookup in one spelling
 * finds an entry stored under another.
 */
#include "core/values/property_set.h"

namespace Vorl_runtimecore::Values {

const Variant Property_set::m_empty;

void Property_set::set_property(std::string name, Variant value) {
    // emplace leaves an existing entry alone, and assigning to that entry would keep the old
    // spelling of its key. With the entry removed first, the new name and value both go in.
    remove(name);
    properties_.emplace(std::move(name), std::move(value));
}

bool Property_set::remove(std::string_view name) {
    const auto found = properties_.find(name);
    if (found == properties_.end())
        return false;
    properties_.erase(found);
    return true;
}

const Variant& Property_set::property(std::string_view name) const {
    const auto found = properties_.find(name);
    return found == properties_.end() ? m_empty : found->second;
}

Variant Property_set::take(std::string_view name) {
    // Copied before the removal, because property returns a reference into the entry that remove
    // destroys.
    Variant value = property(name);
    remove(name);
    return value;
}

const std::string& Property_set::name(const std::string& name) const {
    const auto found = properties_.find(name);
    // The result may be the argument itself, so it must not be kept longer than that.
    return found == properties_.end() ? name : found->first;
}

std::vector<Variant> Property_set::values() const {
    std::vector<Variant> result;
    for (const auto& [name, value] : properties_)
        result.push_back(value);
    return result;
}

std::vector<std::string> Property_set::names() const {
    std::vector<std::string> result;
    for (const auto& [name, value] : properties_)
        result.push_back(name);
    return result;
}

} // namespace Vorl_runtimecore::Values
