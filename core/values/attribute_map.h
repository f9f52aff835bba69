#pragma once

#include "core/values/variant.h"

#include <boost/container/flat_map.hpp>

#include <functional>
#include <string>

namespace Vorl_runtimecore::Values {

// The attributes of one feature or graphic. Names are compared byte by byte, so letter case counts.
// They lie side by side in the order of their names, as most are read much more often than changed:
// adding or removing one moves others, and ends references to them. Many that come in any order are
// gathered in an `Attribute_list` first.
using Attribute_map = boost::container::flat_map<std::string, Variant, std::less<>>;
using Attribute_list = Attribute_map::sequence_type;

// Of several with one name, the last counts.
Attribute_map to_attribute_map(Attribute_list attributes);

} // namespace Vorl_runtimecore::Values
