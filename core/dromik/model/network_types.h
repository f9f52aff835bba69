#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/network/transportation_network_view.h"

#include <limits>

// The names of a network's types that all of network analysis uses.
namespace Vorl_runtimecore::Dromik {

using Common::Date_time;
using Geodatabase::Attribute_type;
using Geodatabase::Attribute_units;
using Geodatabase::Attribute_value;
using Geodatabase::Attribute_value_type;
using Geodatabase::Element_type;
using Geodatabase::Transportation_network;
using Geodatabase::Transportation_network_definition;
using Geodatabase::Transportation_network_view;

using Adjacency = Transportation_network_view::Adjacency;
using Backtrack_policy = Transportation_network_view::Backtrack_policy;
using Edge_position = Transportation_network_view::Edge_position;
using Edge_range = Transportation_network_view::Edge_range;
using Source_object = Transportation_network_view::Source_object;
using Source_object_position = Transportation_network_view::Source_object_position;
using Source_object_range = Transportation_network_view::Source_object_range;
using Time_usage = Transportation_network_view::Time_usage;

// The cost where there is no path, and the end of a time window that has none.
inline constexpr double unbounded = std::numeric_limits<double>::max();

} // namespace Vorl_runtimecore::Dromik
