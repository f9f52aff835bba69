/*
 * Builds one instance of each listed operator class and hands them out by operator type. The first
 * call to `get_instance` creates the factory, has `add_operators` fill its map through `add_`, and
 * only then publishes it; later calls return the same factory. Lookups read the map without
 * changing it, so they take no lock. A lookup returns the stored pointer, so callers share the
 * operators.
 */
#include "core/geometry/base/operator.h"

#include "core/geometry/editing/operator_auto_complete.h"
#include "core/geometry/editing/operator_cut.h"
#include "core/geometry/editing/operator_extend.h"
#include "core/geometry/editing/operator_reshape.h"
#include "core/geometry/formats/operator_geojson.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/formats/operator_vorl_shape.h"
#include "core/geometry/formats/operator_wkb.h"
#include "core/geometry/formats/operator_wkt.h"
#include "core/geometry/formats/operator_zq_shape.h"
#include "core/geometry/geodesic/operator_geodesic_buffer.h"
#include "core/geometry/geodesic/operator_geodetic_area.h"
#include "core/geometry/geodesic/operator_geodetic_densify.h"
#include "core/geometry/geodesic/operator_geodetic_length.h"
#include "core/geometry/operators/operator_append_cursors.h"
#include "core/geometry/operators/operator_boundary.h"
#include "core/geometry/operators/operator_buffer.h"
#include "core/geometry/operators/operator_convex_hull.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/operators/operator_distance.h"
#include "core/geometry/operators/operator_generalize.h"
#include "core/geometry/operators/operator_label_point.h"
#include "core/geometry/operators/operator_multi_part_to_single_part.h"
#include "core/geometry/operators/operator_offset.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/operators/operator_sub_curve.h"
#include "core/geometry/overlay/operator_clip.h"
#include "core/geometry/overlay/operator_difference.h"
#include "core/geometry/overlay/operator_intersection.h"
#include "core/geometry/overlay/operator_symmetric_difference.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/relations/relation_operators.h"
#include "core/geometry/topology/operator_simplify.h"

#include <unordered_map>

namespace Vorl_runtimecore::Geometry {
namespace {

class OperatorFactoryLocalImpl final : public Operator_factory_local {
public:
    // Must finish before the factory is shared, as it changes the map without a lock. If two
    // classes report the same type, the earlier line wins.
    void add_operators() {
        // A type without a line here is unsupported.
        add_<Operator_append_cursors_local>();
        add_<Operator_boundary_local>();
        add_<Operator_clip_local>();
        add_<Operator_import_from_JSON_local>();
        add_<Operator_export_to_JSON_local>();
        add_<Operator_import_from_GeoJSON_local>();
        add_<Operator_export_to_GeoJSON_local>();
        add_<Operator_import_from_WKB_local>();
        add_<Operator_export_to_WKB_local>();
        add_<Operator_import_from_WKT_local>();
        add_<Operator_export_to_WKT_local>();
        add_<Operator_import_from_vorl_shape_local>();
        add_<Operator_export_to_vorl_shape_local>();
        add_<Operator_import_from_zq_shape_local>();
        add_<Operator_export_to_zq_shape_local>();
        add_<Operator_densify_local>();
        add_<Operator_densify_by_length_local>();
        add_<Operator_buffer_local>();
        add_<Operator_convex_hull_local>();
        add_<Operator_distance_local>();
        add_<Operator_generalize_local>();
        add_<Operator_label_point_local>();
        add_<Operator_multi_part_to_single_part_local>();
        add_<Operator_offset_local>();
        add_<Operator_proximity_2D_local>();
        add_<Operator_sub_curve_local>();
        add_<Operator_relate_local>();
        add_<Operator_equals_local>();
        add_<Operator_disjoint_local>();
        add_<Operator_intersects_local>();
        add_<Operator_touches_local>();
        add_<Operator_crosses_local>();
        add_<Operator_within_local>();
        add_<Operator_contains_local>();
        add_<Operator_overlaps_local>();
        add_<Operator_simplify_local>();
        add_<Operator_simplify_OGC_local>();
        add_<Operator_auto_complete_local>();
        add_<Operator_cut_local>();
        add_<Operator_extend_local>();
        add_<Operator_reshape_local>();
        add_<Operator_difference_local>();
        add_<Operator_intersection_local>();
        add_<Operator_symmetric_difference_local>();
        add_<Operator_union_local>();
        add_<Operator_project_local>();
        add_<Operator_geodesic_buffer_local>();
        add_<Operator_geodetic_area_local>();
        add_<Operator_geodetic_densify_by_length_local>();
        add_<Operator_geodetic_distance_local>();
        add_<Operator_geodetic_length_local>();
        add_<Operator_shape_preserving_area_local>();
        add_<Operator_shape_preserving_densify_local>();
        add_<Operator_shape_preserving_length_local>();
    }

    // True for exactly those types for which `get_operator` returns instead of throwing.
    bool is_operator_supported(Operator_type type) const override {
        return operators_.contains(type);
    }

    std::shared_ptr<Operator> get_operator(Operator_type type) override {
        // `operator[]` would insert a null pointer for an unknown type, and
        // `is_operator_supported` would answer true from then on.
        const auto found = operators_.find(type);
        if (found == operators_.end())
            throw_invalid_argument_exception("Unsupported operator.");
        return found->second;
    }

private:
    // `Implementation` must derive from `Operator` and be constructible from a pointer to this
    // factory.
    template <class Implementation>
    void add_() {
        // The operator receives a plain pointer, so factory and operator form no cycle of shared
        // owners. The map is still being filled here: a constructor that looked up another
        // operator would find only those added before it.
        const std::shared_ptr<Operator> instance = std::make_shared<Implementation>(this);
        // The key is what the instance itself reports. `emplace` leaves an existing entry alone,
        // so a second class of the same type is dropped without an error.
        operators_.emplace(instance->get_operator_type(), instance);
    }

    // Only read once the factory is handed out.
    std::unordered_map<Operator_type, std::shared_ptr<Operator>> operators_;
};

} // namespace

// The local static is initialised once, while other threads that arrive wait. If a constructor
// throws, it stays uninitialised and the next call starts over with a new factory.
const std::shared_ptr<Operator_factory_local>& Operator_factory_local::get_instance() {
    // Never destroyed: other threads may still be at work when the process exits.
    static const auto* const instance = [] {
        auto factory = std::make_shared<OperatorFactoryLocalImpl>();
        // Comes before the pointer is published, so no caller sees a half-filled map.
        factory->add_operators();
        // This pointer on the heap holds a reference that is never released, which keeps the
        // factory pointers given to the operators valid.
        return new std::shared_ptr<Operator_factory_local>(std::move(factory));
    }();
    return *instance;
}

} // namespace Vorl_runtimecore::Geometry
