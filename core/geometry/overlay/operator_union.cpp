#include "core/geometry/overlay/operator_union.h"

#include "core/geometry/base/geometry_cursors.h"
#include "core/geometry/indexes/envelope_2d_intersector.h"
#include "core/geometry/model/multi_vertex_geometry.h"
#include "core/geometry/overlay/topological_operations.h"
#include "core/geometry/topology/operator_simplify.h"

#include <algorithm>
#include <bit>
#include <map>
#include <numeric>

namespace Vorl_runtimecore::Geometry {
namespace {

std::int64_t get_vertex_count_(const Geometry& geometry) {
    if (Geometry::is_multi_vertex(geometry.get_geometry_type()))
        return static_cast<const Multi_vertex_geometry&>(geometry).get_point_count();
    return 1 << geometry.get_dimension(); // a point, a segment or an envelope
}

// Unites neighbours first: what overlaps then vanishes early, instead of being cracked against
// everything else that covers it.
class Neighbourhood_union {
public:
    Neighbourhood_union(const std::shared_ptr<Spatial_reference>& reference,
                        Progress_tracker* tracker)
        : reference_(reference), tracker_(tracker) {}

    // For one or more geometries of the same dimension.
    std::shared_ptr<Geometry>
    execute(const std::vector<std::shared_ptr<Geometry>>& geometries) const {
        std::vector<Item> items;
        std::int64_t vertex_count = 0;
        for (const std::shared_ptr<Geometry>& geometry : geometries) {
            const Point_2D centre = geometry->get_envelope_2D().get_center();
            items.push_back(
                {centre.is_NAN() ? Point_2D{} : centre, get_vertex_count_(*geometry), &geometry});
            vertex_count += items.back().vertex_count;
        }
        if (geometries[0]->get_dimension() < 2 || vertex_count <= batch_size_)
            return dissolve_(geometries);
        // The few that are large by themselves join at the end: among their neighbours they would
        // be worked over again at each step.
        const auto large = std::stable_partition(items.begin(), items.end(), [&](const Item& item) {
            return item.vertex_count <= vertex_count / large_share_;
        });
        Parts parts;
        gather_groups_({items.begin(), large}, parts);
        gather_groups_({large, items.end()}, parts);
        return dissolve_(parts);
    }

private:
    using Parts = std::vector<std::shared_ptr<Geometry>>;

    static constexpr std::int64_t batch_size_ = 700;  // vertices
    static constexpr std::size_t merge_count_ = 16;   // partial unions
    static constexpr std::ptrdiff_t small_group_ = 4; // not worth a partial union
    static constexpr std::int64_t large_share_ = 16;  // of all vertices, one in so many

    struct Item {
        Point_2D centre;
        std::int64_t vertex_count;
        const std::shared_ptr<Geometry>* geometry;
        std::size_t group = 0;
    };

    std::shared_ptr<Geometry> dissolve_(std::span<const std::shared_ptr<Geometry>> parts) const {
        return parts.size() == 1
                   ? parts[0]
                   : Topological_operations::dissolve_dirty(parts, reference_, tracker_);
    }

    // Sorts the items into groups whose boxes do not meet, so that no geometry is worked over for
    // the sake of others that it has nothing to do with. Leaves one group where most boxes meet
    // many others: little could be set apart there, and much vanishes early.
    static void find_groups_(std::span<Item> items) {
        Envelope_2D_intersector_impl pairs;
        pairs.start_construction();
        for (const Item& item : items)
            pairs.add_envelope(0, (*item.geometry)->get_envelope_2D());
        pairs.end_construction();

        std::vector<std::size_t> parent(items.size());
        std::iota(parent.begin(), parent.end(), 0);
        const auto root = [&](std::size_t i) {
            while (parent[i] != i)
                i = parent[i] = parent[parent[i]];
            return i;
        };
        for (std::size_t count = 0; pairs.next(); ++count) {
            if (count == 8 * items.size())
                return;
            const std::size_t a = root(pairs.get_handle_a()), b = root(pairs.get_handle_b());
            parent[std::max(a, b)] = std::min(a, b);
        }
        for (std::size_t i = 0; i < items.size(); ++i)
            items[i].group = root(i);
        std::ranges::stable_sort(items, {}, &Item::group);
    }

    void gather_groups_(std::span<Item> items, Parts& parts) const {
        find_groups_(items);
        for (auto group = items.begin(); group != items.end();) {
            const auto end = std::find_if(
                group, items.end(), [&](const Item& item) { return item.group != group->group; });
            if (end - group <= small_group_)
                std::transform(group, end, std::back_inserter(parts),
                               [](const Item& item) { return *item.geometry; });
            else
                gather_({group, end}, parts);
            group = end;
        }
    }

    // Appends the unions of batches of neighbours, found by halving along the longer side.
    void gather_(std::span<Item> items, Parts& parts) const {
        Envelope_2D box;
        std::int64_t vertex_count = 0;
        for (const Item& item : items) {
            box.merge(item.centre);
            vertex_count += item.vertex_count;
        }
        if (vertex_count <= batch_size_ || items.size() <= 4) {
            Parts batch;
            for (const Item& item : items)
                batch.push_back(*item.geometry);
            return parts.push_back(dissolve_(batch));
        }
        const std::size_t half = items.size() / 2, first = parts.size();
        const auto axis = box.get_width() > box.get_height() ? &Point_2D::x : &Point_2D::y;
        std::ranges::nth_element(items, items.begin() + half, {},
                                 [axis](const Item& item) { return item.centre.*axis; });
        gather_(items.first(half), parts);
        gather_(items.subspan(half), parts);
        if (parts.size() - first >= merge_count_) {
            parts[first] = dissolve_(std::span(parts).subspan(first));
            parts.resize(first + 1);
        }
    }

    const std::shared_ptr<Spatial_reference>& reference_;
    Progress_tracker* tracker_;
};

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
    static constexpr std::int64_t full_bin_ = 1'000'000; // vertices

    struct Bin_type {
        std::int64_t vertex_count = 0;
        std::vector<Geometry_ptr> geometries;
    };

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
            geometry = Neighbourhood_union(reference_, &tracker_).execute(bin->second.geometries);
            bins_.erase(bin);
        }
    }

    Geometry_ptr get_result_geometry() {
        std::vector<Geometry_ptr> rest;
        for (const auto& [level, bin] : std::exchange(bins_, {}))
            rest.insert(rest.end(), bin.geometries.begin(), bin.geometries.end());
        if (input_count_ == 1)
            return rest[0];
        const Geometry_ptr all = Neighbourhood_union(reference_, &tracker_).execute(rest);
        return Operator_simplify::local()->execute(all, reference_, false, &tracker_);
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
