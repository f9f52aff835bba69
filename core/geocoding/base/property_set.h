#pragma once

#include "core/geocoding/base/variant.h"

#include <unordered_map>

namespace Vorl_runtimecore::Geocoding {

// A locator's Property_set is a collection of its variants by their UTF-8 names. Map_renderer has
// one for the map's, and symbols have one whose settings go by numbers.
class Property_set {
public:
    virtual ~Property_set() = default;

    // False, with `out` untouched, for an unknown name. A set may compute and cache its answer.
    virtual bool get_property(const std::string& name, Variant& out) = 0;

    virtual void set_property(const std::string& name, Variant value) = 0;

    // Replaces `out` by the names, in no particular order.
    virtual void get_property_keys(std::vector<std::string>& out) const = 0;
};

// This is the plain property set. Its names are case-sensitive.
class Property_set_impl final : public Property_set {
public:
    bool get_property(const std::string& name, Variant& out) override;
    void set_property(const std::string& name, Variant value) override;
    void get_property_keys(std::vector<std::string>& out) const override;

    void clear() { values_.clear(); }

    // Takes over every property of `source`; those that it lacks stay.
    void copy(Property_set& source);

private:
    std::unordered_map<std::string, Variant> values_;
};

} // namespace Vorl_runtimecore::Geocoding
