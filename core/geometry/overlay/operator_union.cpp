#include "core/geometry/overlay/operator_union.h"

#include "core/geometry/model/internal_utils.h"
#include "core/geometry/model/multi_vertex_geometry.h"
#include "core/geometry/operators/geometry_cursors.h"
#include "core/geometry/overlay/topological_operations.h"

#include <bit>
#include <map>

namespace Vorl_runtimecore::Geometry {
namespace {

// Inputs wait in bins by size, so that each union combines geometries that are about equally large
// and no large partial result is worked over again for every small input.
class OperatorUnionCursor final : public Geometry_cursor {
public:
    using Geometry_ptr = std::shared_ptr<Geometry>;

    OperatorUnionCursor(std::shared_ptr<Geometry_cursor> input,
                        std::shared_ptr<Spatial_reference> reference, Progress_tracker* tracker)
        : input_(std::move(input)), reference_(std::move(reference)), tracker_(tracker) {}

    Geometry_ptr next() override {
        while (!tock()) {
        }
        if (bins_.empty())
            return nullptr;
        id_ = 0;
        return get_result_geometry();
    }

    std::int64_t get_geometry_ID() const override { return id_; }

    bool tock() override {
        const Geometry_ptr geometry = input_ ? input_->next() : nullptr;
        if (!geometry) {
            input_.reset();
            return true;
        }
        if (geometry->get_dimension() > dimension_) {
            dimension_ = geometry->get_dimension();
            bins_.clear();
            input_count_ = 0;
        }
        if (geometry->get_dimension() == dimension_) {
            ++input_count_;
            add_geom(geometry);
        }
        return false;
    }

private:
    static constexpr std::int64_t full_bin_ = 10'000; // vertices

    struct Bin_type {
        std::int64_t vertex_count = 0;
        std::vector<Geometry_ptr> geometries;
    };

    static std::int64_t get_vertex_count_(const Geometry& geometry) {
        const Geometry_type type = geometry.get_geometry_type();
        if (Geometry::is_multi_vertex(type))
            return static_cast<const Multi_vertex_geometry&>(geometry).get_point_count();
        return 1 << geometry.get_dimension(); // a point, a segment or an envelope
    }

    // The logarithm to the base 4, rounded.
    static int get_level_(std::int64_t vertex_count) {
        return std::bit_width(static_cast<std::uint64_t>(vertex_count)) / 2;
    }

    void add_geom(Geometry_ptr geometry) {
        for (;;) {
            const std::int64_t vertex_count = get_vertex_count_(*geometry);
            const auto bin = bins_.try_emplace(get_level_(vertex_count)).first;
            bin->second.vertex_count += vertex_count;
            bin->second.geometries.push_back(std::move(geometry));
            if (bin->second.vertex_count <= full_bin_ || bin->second.geometries.size() < 2)
                return;
            geometry = Topological_operations::dissolve_dirty(bin->second.geometries, reference_,
                                                              &tracker_);
            bins_.erase(bin);
        }
    }

    Geometry_ptr get_result_geometry() {
        std::vector<Geometry_ptr> rest;
        for (const auto& [level, bin] : std::exchange(bins_, {}))
            rest.insert(rest.end(), bin.geometries.begin(), bin.geometries.end());
        if (input_count_ == 1)
            return rest[0];
        const Geometry_ptr all =
            rest.size() == 1 ? rest[0]
                             : Topological_operations::dissolve_dirty(rest, reference_, &tracker_);
        const double tolerance =
            Internal_utils::calculate_tolerance_from_geometry(reference_, *all, true);
        return Topological_operations::planar_simplify(
            Topological_operations::prepare_operand(all, tolerance, &tracker_), tolerance, false,
            false, &tracker_);
    }

    std::shared_ptr<Geometry_cursor> input_; // null once it has run out
    std::shared_ptr<Spatial_reference> reference_;
    Progress_tracker tracker_;
    std::int64_t id_ = -1;

    // Of the highest dimension so far.
    int dimension_ = -1;
    std::int64_t input_count_ = 0;
    std::map<int, Bin_type> bins_;
};

} // namespace

std::shared_ptr<Geometry>
Operator_union::execute(const std::shared_ptr<Geometry>& a, const std::shared_ptr<Geometry>& b,
                        const std::shared_ptr<Spatial_reference>& reference,
                        Progress_tracker* tracker) const {
    Simple_geometry_cursor both(Simple_geometry_cursor::List{a, b});
    return execute(borrow_cursor(both), reference, tracker)->next();
}

std::shared_ptr<Geometry_cursor>
Operator_union_local::execute(std::shared_ptr<Geometry_cursor> input,
                              const std::shared_ptr<Spatial_reference>& reference,
                              Progress_tracker* tracker) const {
    return std::make_shared<OperatorUnionCursor>(std::move(input), reference, tracker);
}

} // namespace Vorl_runtimecore::Geometry
