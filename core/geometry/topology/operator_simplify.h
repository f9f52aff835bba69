/*
 * Declares two operators, one for the feature rules and one for the OGC rules, built alike: an
 * abstract class with tests and a virtual `execute` over cursors, and a final local class that
 * implements them. Callers use a test to learn whether a geometry is simple and `execute` to get a
 * simple one. The `execute` for a single geometry is not virtual; it runs the cursor version, so
 * an implementation has one simplifying method to write.
 */
#pragma once

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/base/operator.h"
#include "core/geometry/topology/non_simple_result.h"

namespace Vorl_runtimecore::Geometry {

// Makes geometries fit to be stored as features, and tells whether they are. The rules are those of
// `OperatorSimplifyLocalHelper`. The reference and `result` may be null; `force` ignores what a
// geometry remembers about being simple.
class Operator_simplify : public Operator_interface<Operator_simplify, Operator_type::simplify> {
public:
    using Operator_interface::Operator_interface;

    // `result`, when given, is first reset to no reason and then takes the violation found. A
    // verdict that the geometry remembered comes without one, so pass `force` when the reason
    // matters.
    virtual bool is_simple_as_feature(const Geometry& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      bool force, Non_simple_result* result,
                                      Progress_tracker* tracker) const = 0;
    // Accepts a remembered verdict and reports no violation.
    bool is_simple_as_feature(const Geometry& geometry,
                              const std::shared_ptr<Spatial_reference>& reference,
                              Progress_tracker* tracker) const {
        return is_simple_as_feature(geometry, reference, false, nullptr, tracker);
    }

    // Stricter for lines and multipoints than anything that `execute` establishes.
    virtual bool is_simple_planar_DO_NOT_USE(const Geometry& geometry,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             bool force, Non_simple_result* result,
                                             Progress_tracker* tracker) const = 0;

    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference, bool force,
            Progress_tracker* tracker) const = 0;
    // Throws the invalid-argument error for null. The result may be the very object passed in, as
    // for an empty geometry or a point, so it must not be taken for a copy.
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      bool force, Progress_tracker* tracker) const;
};

// The using-declarations matter: the overrides below would otherwise hide the base overloads of
// the same name, such as `execute` for one geometry.
class Operator_simplify_local final : public Operator_simplify {
public:
    using Operator_simplify::execute;
    using Operator_simplify::is_simple_as_feature;
    using Operator_simplify::Operator_simplify;

    bool is_simple_as_feature(const Geometry& geometry,
                              const std::shared_ptr<Spatial_reference>& reference, bool force,
                              Non_simple_result* result, Progress_tracker* tracker) const override;
    // For a segment this gives the feature verdict, as the helper hands segments on to that test.
    bool is_simple_planar_DO_NOT_USE(const Geometry& geometry,
                                     const std::shared_ptr<Spatial_reference>& reference,
                                     bool force, Non_simple_result* result,
                                     Progress_tracker* tracker) const override;
    // The returned cursor takes over `input` and shares ownership of the reference.
    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             bool force, Progress_tracker* tracker) const override;
};

// The same by the rules of the OGC simple-feature model; these always do the work.
class Operator_simplify_OGC
    : public Operator_interface<Operator_simplify_OGC, Operator_type::simplify_OGC> {
public:
    using Operator_interface::Operator_interface;

    virtual bool is_simple(const Geometry& geometry,
                           const std::shared_ptr<Spatial_reference>& reference, bool force,
                           Non_simple_result* result, Progress_tracker* tracker) const = 0;

    virtual std::shared_ptr<Geometry_cursor>
    execute(std::shared_ptr<Geometry_cursor> input,
            const std::shared_ptr<Spatial_reference>& reference, bool force,
            Progress_tracker* tracker) const = 0;
    // Throws the invalid-argument error for null, before a cursor is made.
    std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                      const std::shared_ptr<Spatial_reference>& reference,
                                      bool force, Progress_tracker* tracker) const;
};

class Operator_simplify_OGC_local final : public Operator_simplify_OGC {
public:
    using Operator_simplify_OGC::execute;
    using Operator_simplify_OGC::Operator_simplify_OGC;

    // An empty geometry counts as simple, and so does an envelope wider and higher than the
    // tolerance.
    bool is_simple(const Geometry& geometry, const std::shared_ptr<Spatial_reference>& reference,
                   bool force, Non_simple_result* result, Progress_tracker* tracker) const override;
    std::shared_ptr<Geometry_cursor> execute(std::shared_ptr<Geometry_cursor> input,
                                             const std::shared_ptr<Spatial_reference>& reference,
                                             bool force, Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
