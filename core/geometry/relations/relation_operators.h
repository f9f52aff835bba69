#pragma once

// The operators for the spatial predicates. `Relational_operations` says what they mean.

#include "core/geometry/base/operator.h"
#include "core/geometry/relations/relational_operations.h"

#include <string_view>

namespace Vorl_runtimecore::Geometry {

// Prepares a polyline or polygon for being related to many others: every degree attaches a raster,
// and those above the mild one, from 20 vertices on, trees of its segments and paths. That counts
// as a change as far as threads go; the next real change drops them.
struct Accelerate_helper {
    // False for any other geometry, and for an empty one.
    static bool can_accelerate_geometry(const Geometry& geometry);
    static bool accelerate_geometry(Geometry& geometry,
                                    const std::shared_ptr<Spatial_reference>& reference,
                                    Geometry_acceleration_degree degree);
};

class Accelerating_relation_operator : public Operator {
public:
    using Operator::Operator;

    bool accelerate_geometry(Geometry& geometry,
                             const std::shared_ptr<Spatial_reference>& reference,
                             Geometry_acceleration_degree degree) const override {
        return Accelerate_helper::accelerate_geometry(geometry, reference, degree);
    }
    bool can_accelerate_geometry(const Geometry& geometry) const override {
        return Accelerate_helper::can_accelerate_geometry(geometry);
    }
};

// Whether "`a` predicate `b`" holds. The reference may be null.
class Operator_simple_relation : public Accelerating_relation_operator {
public:
    using Accelerating_relation_operator::Accelerating_relation_operator;

    virtual bool execute(const Geometry& a, const Geometry& b,
                         const std::shared_ptr<Spatial_reference>& reference,
                         Progress_tracker* tracker) const = 0;
};

template <Operator_type Type>
class Simple_relation_interface
    : public Operator_interface<Simple_relation_interface<Type>, Type, Operator_simple_relation> {
public:
    using Simple_relation_interface::Operator_interface::Operator_interface;
};

using Operator_equals = Simple_relation_interface<Operator_type::equals>;
using Operator_disjoint = Simple_relation_interface<Operator_type::disjoint>;
using Operator_intersects = Simple_relation_interface<Operator_type::intersects>;
using Operator_touches = Simple_relation_interface<Operator_type::touches>;
using Operator_crosses = Simple_relation_interface<Operator_type::crosses>;
using Operator_within = Simple_relation_interface<Operator_type::within>;
using Operator_contains = Simple_relation_interface<Operator_type::contains>;
using Operator_overlaps = Simple_relation_interface<Operator_type::overlaps>;

template <class Interface, Relation Tested, bool Expected = true>
class Simple_relation_local final : public Interface {
public:
    using Interface::Interface;

    bool execute(const Geometry& a, const Geometry& b,
                 const std::shared_ptr<Spatial_reference>& reference,
                 Progress_tracker* tracker) const override {
        return Relational_operations::relate(a, b, reference, Tested, tracker) == Expected;
    }
};

using Operator_equals_local = Simple_relation_local<Operator_equals, Relation::equals>;
using Operator_disjoint_local = Simple_relation_local<Operator_disjoint, Relation::disjoint>;
using Operator_intersects_local =
    Simple_relation_local<Operator_intersects, Relation::disjoint, false>;
using Operator_touches_local = Simple_relation_local<Operator_touches, Relation::touches>;
using Operator_crosses_local = Simple_relation_local<Operator_crosses, Relation::crosses>;
using Operator_within_local = Simple_relation_local<Operator_within, Relation::within>;
using Operator_contains_local = Simple_relation_local<Operator_contains, Relation::contains>;
using Operator_overlaps_local = Simple_relation_local<Operator_overlaps, Relation::overlaps>;

// Whether two geometries match a DE-9IM pattern such as "T*F**F***". Throws the invalid-call error
// unless that is nine characters out of "TF*012".
class Operator_relate : public Operator_interface<Operator_relate, Operator_type::relate,
                                                  Accelerating_relation_operator> {
public:
    using Operator_interface::Operator_interface;

    virtual bool execute(const Geometry& a, const Geometry& b,
                         const std::shared_ptr<Spatial_reference>& reference,
                         std::string_view pattern, Progress_tracker* tracker) const = 0;
};

class Operator_relate_local final : public Operator_relate {
public:
    using Operator_relate::Operator_relate;

    bool execute(const Geometry& a, const Geometry& b,
                 const std::shared_ptr<Spatial_reference>& reference, std::string_view pattern,
                 Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
