#include "core/geometry/topology/simplificator.h"

#include "core/geometry/topology/edit_shape.h"
#include "core/geometry/topology/ranked_vertices.h"
#include "core/geometry/topology/ring_orientation_fixer.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {
namespace {

// Rings as undirected edges whose ends are joined in pairs. Edge n leads from node n to the next;
// it has the ends 2 n and 2 n + 1. Any joining at a site bounds the same even-odd area, so each
// site is put right once, by itself, and the rings are traced afterwards.
class Ring_linker {
public:
    Ring_linker(const Edit_shape& shape, std::int64_t geometry)
        : shape_(shape), ranked_(shape, {&geometry, 1}), mate_(2 * ranked_.nodes.size()) {
        for (Index n = 0; n < edge_count_(); ++n)
            join_(2 * n, 2 * ranked_.nodes[n].prev + 1);
    }

    bool has_changed() const { return changed_; }

    void cancel_overlaps() {
        for (Index n = 0; n < edge_count_(); ++n) {
            if (site_of_(2 * n) == far_site_(2 * n)) {
                bypass_(2 * n, 2 * n + 1);
                changed_ = true;
            }
        }
        for (Index site = 0; site < ranked_.site_count(); ++site) {
            gather_ends_(site);
            if (ends_.size() > 2)
                std::ranges::sort(ends_, {},
                                  [this](Index end) { return std::pair(far_site_(end), end); });
            for (std::size_t i = 0; i + 1 < ends_.size(); ++i) {
                if (far_site_(ends_[i]) == far_site_(ends_[i + 1])) {
                    bypass_(ends_[i], ends_[i + 1]);
                    bypass_(ends_[i] ^ 1, ends_[i + 1] ^ 1);
                    changed_ = true;
                    ++i;
                }
            }
        }
    }

    // Also gives each edge the direction of its ring.
    void resolve_cross_overs() {
        start_of_.assign(edge_count_(), -1);
        for (Index n = 0; n < edge_count_(); ++n)
            if (mate_[2 * n] != -1)
                for (Index end = 2 * n; start_of_[end >> 1] == -1; end = mate_[end ^ 1])
                    start_of_[end >> 1] = end;
        for (Index site = 0; site < ranked_.site_count(); ++site)
            if (ranked_.nodes_at(site).size() > 1)
                resolve_cross_overs_at_(site);
    }

    Ring_set trace_rings() && {
        Ring_set set;
        set.corners.reserve(edge_count_());
        for (Index n = 0; n < edge_count_(); ++n) {
            if (start_of_[n] == -1)
                continue;
            const auto begin = static_cast<Index>(set.corners.size());
            Index size = 0;
            bool is_original = true;
            for (Index end = start_of_[n]; start_of_[end >> 1] != -1; end = mate_[end ^ 1]) {
                start_of_[end >> 1] = -1;
                is_original &= end == 2 * (n + size++);
                set.corners.push_back({site_of_(end), node_of_(end).vertex});
            }
            const std::int64_t path = shape_.get_path_from_vertex(ranked_.nodes[n].vertex);
            is_original &= shape_.get_first_vertex(path) == ranked_.nodes[n].vertex &&
                           shape_.get_path_size(path) == size;
            set.rings.push_back({begin, begin + size, is_original ? path : -1});
        }
        set.sites = std::move(ranked_.sites);
        return set;
    }

private:
    using Index = std::int32_t;

    Index edge_count_() const { return static_cast<Index>(ranked_.nodes.size()); }
    const Ranked_vertices::Node& node_of_(Index end) const {
        const Ranked_vertices::Node& start = ranked_.nodes[end >> 1];
        return end & 1 ? ranked_.nodes[start.next] : start;
    }
    Index site_of_(Index end) const { return node_of_(end).site; }
    Index far_site_(Index end) const { return site_of_(end ^ 1); }
    bool is_start_(Index end) const { return start_of_[end >> 1] == end; }

    void join_(Index a, Index b) {
        mate_[a] = b;
        mate_[b] = a;
    }

    // Takes away two ends at one site, and joins what they were joined to.
    void bypass_(Index a, Index b) {
        join_(mate_[a], mate_[b]);
        mate_[a] = mate_[b] = -1;
    }

    void gather_ends_(Index site) {
        ends_.clear();
        for (const Index n : ranked_.nodes_at(site))
            for (const Index end : {2 * n, 2 * ranked_.nodes[n].prev + 1})
                if (mate_[end] != -1)
                    ends_.push_back(end);
    }

    // Around a site, passes that cross nothing nest like brackets, and stay. The other ends are
    // matched the same way, an arriving one with a leaving one, so that no direction changes.
    void resolve_cross_overs_at_(Index site) {
        gather_ends_(site);
        std::ranges::sort(ends_, [&](Index a, Index b) {
            return precedes_around(ranked_.sites, site, far_site_(a), far_site_(b));
        });
        std::size_t count = 0;
        for (const Index end : ends_) {
            if (count > 0 && mate_[end] == ends_[count - 1])
                --count;
            else
                ends_[count++] = end;
        }
        std::span<Index> crossing(ends_.data(), count);
        while (!crossing.empty() && mate_[crossing.front()] == crossing.back())
            crossing = crossing.subspan(1, crossing.size() - 2);

        changed_ |= !crossing.empty();
        count = 0;
        for (const Index end : crossing) {
            if (count > 0 && is_start_(end) != is_start_(crossing[count - 1]))
                join_(end, crossing[--count]);
            else
                crossing[count++] = end;
        }
    }

    const Edit_shape& shape_;
    Ranked_vertices ranked_;
    std::vector<Index> mate_;     // by end; -1 once it is gone
    std::vector<Index> start_of_; // by edge, the end at which its ring enters it
    std::vector<Index> ends_;
    bool changed_ = false;
};

// Each ring goes to the end of the geometry in turn, which leaves the obsolete paths in front.
void write_ring_set(const Ring_set& set, Edit_shape& shape, std::int64_t geometry) {
    for (const Ring_set::Ring& ring : set.rings) {
        std::int64_t path = ring.path;
        if (path != -1) {
            shape.move_path(geometry, -1, path);
        } else {
            path = shape.insert_path(geometry, -1);
            for (std::int32_t corner = ring.begin; corner < ring.end; ++corner)
                shape.add_vertex(path, set.corners[corner].vertex);
        }
        shape.set_closed_path(path, true);
        shape.set_exterior(path, ring.exterior);
    }
    while (shape.get_path_count(geometry) > std::ssize(set.rings))
        shape.remove_path(shape.get_first_path(geometry));
}

} // namespace

bool Simplificator::execute(Edit_shape& shape, std::int64_t geometry, int /*known_simplicity*/,
                            bool fix_self_tangency) {
    Ring_linker linker(shape, geometry);
    linker.cancel_overlaps();
    linker.resolve_cross_overs();
    const bool relinked = linker.has_changed();
    Ring_set set = std::move(linker).trace_rings();
    const bool oriented = Ring_orientation_fixer::execute(set, fix_self_tangency);
    write_ring_set(set, shape, geometry);
    return relinked || oriented;
}

} // namespace Vorl_runtimecore::Geometry
