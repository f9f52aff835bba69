#pragma once

#include "core/common/ascii.h"
#include "core/values/variant.h"

#include <map>
#include <vector>

namespace Vorl_runtimecore::Values {

// Named values. Names compare without regard to letter case, and keep that of their last setting.
class Property_set {
public:
    Property_set() = default;
    Property_set(const Property_set&) = default;
    Property_set(Property_set&&) = default;
    Property_set& operator=(const Property_set&) = default;
    Property_set& operator=(Property_set&&) = default;
    virtual ~Property_set() = default;

    void set_property(std::string name, Variant value);
    bool exists(std::string_view name) const { return properties_.contains(name); }

    // False if there is none.
    bool remove(std::string_view name);

    // Empty if there is none.
    const Variant& property(std::string_view name) const;

    // Removes the value and returns it.
    Variant take(std::string_view name);

    // The name as it is stored, or else the argument itself.
    const std::string& name(const std::string& name) const;

    // In the order of the names.
    std::vector<Variant> values() const;
    std::vector<std::string> names() const;

    int count() const { return static_cast<int>(properties_.size()); }

private:
    static const Variant m_empty;

    std::map<std::string, Variant, Common::Case_independent_less> properties_;
};

} // namespace Vorl_runtimecore::Values
