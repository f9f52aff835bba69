#pragma once

#include "core/geometry/references/engine.h"
#include "core/geometry/references/horizon.h"
#include "core/geometry/references/lazy_value.h"
#include "core/geometry/references/unit.h"
#include "core/pe_rs/facade/horizons.h"

#include <array>

namespace Vorl_runtimecore::Geometry {

// An engine object and what is derived from it, shared by all spatial references of that system.
// Usable from any thread.
template <class System>
class PE_system_value {
public:
    explicit PE_system_value(Engine_ptr<System> system);

    const System& get_engine_object() const { return *system_; }
    const std::shared_ptr<Unit>& get_unit() const { return unit_; }
    std::int64_t get_hash_code() const { return hash_; }

    // 0 when there is none; the same for a system that was never renumbered.
    int get_latest_ID() const { return latest_ID_; }
    int get_old_ID() const;

private:
    Engine_ptr<System> system_;
    std::shared_ptr<Unit> unit_;
    std::int64_t hash_;
    int latest_ID_;
    Lazy_value<int> old_ID_;
};

class PE_vertical_coord_sys_value : public PE_system_value<PE::PeVertcs> {
public:
    using PE_system_value::PE_system_value;

    double get_one_meter_unit() const { return 1 / get_unit()->get_unit_to_base_factor(); }
};

class PE_coord_sys_value : public PE_system_value<PE::PeCoordsys> {
public:
    explicit PE_coord_sys_value(Engine_ptr<PE::PeCoordsys> system);

    // Null for a geographic system.
    const PE::PeProjcs* get_projcs() const { return projcs_; }

    // The system itself, or the one that it is projected from.
    const PE::PeGeogcs& get_geogcs() const { return *geogcs_; }

    // Of `get_geogcs`: radians per unit, units per degree, and degrees east of Greenwich.
    double get_GCS_unit_factor() const { return GCS_unit_factor_; }
    double get_one_degree_GCS_unit() const { return one_degree_; }
    double get_prime_meridian() const { return prime_meridian_; }

    // 0 for a geographic system.
    double get_one_meter_PCS_unit() const {
        return projcs_ ? 1 / get_unit()->get_unit_to_base_factor() : 0;
    }

    // For a geographic system, along the equator.
    double get_units_per_millimiter() const;

    // With its domain; null for a geographic system. Throws the invalid-argument error for
    // parameters that make no projection, and so does all that follows.
    const PE::PePCSInfo* get_PCS_info() const;

    // A box around all valid coordinates.
    Envelope_2D get_domain_xy() const;

    // Between the vertices of a long straight line that the projection may bend: 100 km, but more
    // on a map larger than any planet, as a damaged text may describe it. 0 for a geographic
    // system.
    double get_vertex_spacing() const;

    bool is_pannable() const { return !projcs_ || get_PCS_info()->isPannableRectangle(); }

    // Of a pannable system.
    const Envelope_2D& get_pannable_extent() const;

    // In projected coordinates; NaN for a pole that the projection cannot show, or without one.
    Point_2D get_pole(bool south) const;

    // What can be projected, and what can be unprojected. Null where there is no limit.
    const Horizon* find_GCS_horizon() const;
    const Horizon* find_PCS_horizon() const;

    // Their outlines, envelopes or polygons, which nobody may change; or null.
    std::shared_ptr<Geometry> get_GCS_horizon() const { return outline_of_(find_GCS_horizon()); }
    std::shared_ptr<Geometry> get_PCS_horizon() const { return outline_of_(find_PCS_horizon()); }
    bool get_GCS_horison_is_inclusive() const {
        return find_GCS_horizon() && find_GCS_horizon()->is_inclusive();
    }

    // Some places all over the map of a projected system, clear of its outline.
    struct Sample {
        Point_2D on_map;
        Point_2D on_globe;
    };
    const std::vector<Sample>& get_samples() const;

    // Whether the map shows the globe as seen from within, which turns rings around.
    bool is_mirrored() const;

private:
    static std::shared_ptr<Geometry> outline_of_(const Horizon* horizon) {
        return horizon ? horizon->get_outline() : nullptr;
    }

    const PE::PeProjcs* projcs_;
    const PE::PeGeogcs* geogcs_;
    double GCS_unit_factor_;
    double one_degree_;
    double prime_meridian_;

    Lazy_value<double> units_per_millimetre_;
    Lazy_value<Engine_ptr<PE::PePCSInfo>> PCS_info_;
    Lazy_value<Envelope_2D> pannable_extent_;
    Lazy_value<std::array<Point_2D, 2>> poles_;
    Lazy_value<std::unique_ptr<Horizon>> GCS_horizon_;
    Lazy_value<std::unique_ptr<Horizon>> PCS_horizon_;
    Lazy_value<std::vector<Sample>> samples_;
    Lazy_value<bool> mirrored_;
};

} // namespace Vorl_runtimecore::Geometry
