/*
 * Stores variants under their exact names in a hash map, and can merge in the properties of
 * another set through that set's public interface.
 */
#include "core/geocoding/base/property_set.h"

namespace Vorl_runtimecore::Geocoding {

bool Property_set_impl::get_property(const std::string& name, Variant& out) {
    const auto found = values_.find(name);
    if (found == values_.end())
        return false;
    out = found->second;
    return true;
}

void Property_set_impl::set_property(const std::string& name, Variant value) {
    values_.insert_or_assign(name, std::move(value));
}

void Property_set_impl::get_property_keys(std::vector<std::string>& out) const {
    out.clear();
    for (const auto& entry : values_)
        out.push_back(entry.first);
}

void Property_set_impl::copy(Property_set& source) {
    std::vector<std::string> names;
    // The names are collected before any value is asked for, because get_property may change the
    // source by caching while it answers.
    source.get_property_keys(names);
    for (const std::string& name : names) {
        Variant value;
        source.get_property(name, value);
        set_property(name, std::move(value));
    }
}

} // namespace Vorl_runtimecore::Geocoding
