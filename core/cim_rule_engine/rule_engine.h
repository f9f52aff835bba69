#pragma once

#include "core/cim_rule_engine/dictionary_data_provider.h"
#include "core/cim_rule_engine/symbol_attributes.h"
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {
class Spatial_reference;
}

namespace Vorl_runtimecore::Cim_rule_engine {

using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;
using Spatial_reference_ptr = std::shared_ptr<Geometry::Spatial_reference>;

// A rule engine knows a standard of symbols, which the dictionary does not. The dictionary calls it
// under its lock.
class Rule_engine {
public:
    using Factory = std::shared_ptr<Rule_engine> (*)();

    virtual ~Rule_engine() = default;

    // The keys of the items that draw the symbol, the lowest first.
    virtual Texts get_symbol_names(const Attribute_map& attributes) = 0;
    virtual Texts symbol_attributes_to_label_ids(const Attribute_map& attributes) = 0;

    // These two go between a multipoint of control points and the geometry that the symbol is drawn
    // on, which lies in `map_reference`. The points lie there too, unless the attributes name a
    // reference of their own. Null if the one does not give the other.
    virtual Geometry_ptr
    get_derived_geometry_from_control_points(const Attribute_map& attributes,
                                             const Geometry_ptr& control_points,
                                             const Spatial_reference_ptr& map_reference) = 0;
    virtual Geometry_ptr
    get_control_points_from_geometry(const Attribute_map& attributes, const Geometry_ptr& geometry,
                                     const Spatial_reference_ptr& map_reference) = 0;

    // Point, polyline or polygon.
    virtual Geometry::Geometry_type get_geometry_type(const Attribute_map& attributes) = 0;

    virtual void set_data_provider(const Dictionary_data_provider_ptr& provider) = 0;
};

} // namespace Vorl_runtimecore::Cim_rule_engine
