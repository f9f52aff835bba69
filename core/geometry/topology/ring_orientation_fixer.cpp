/*
 * Gives the rings of a set the direction and order of a polygon, with the interior to the right
 * and each exterior followed by its holes. On request, rings that touch themselves are first split
 * into loops, which are then classified like other rings. A sweep over the ranked sites judges a
 * ring where it first meets it, by the edge to its left. The findings gather in roles_, from which
 * the rings are finally put in order and, where needed, reversed.
 */
#include "core/geometry/topology/ring_orientation_fixer.h"

#include "core/geometry/topology/planar_sweep.h"
#include "core/geometry/topology/ranked_vertices.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

bool Ring_orientation_fixer::execute(Ring_set& set, bool fix_self_tangency) {
    Ring_orientation_fixer fixer(set);
    const bool split = fix_self_tangency && fixer.fix_ring_self_tangency_();
    // The call stands first so that the orientation is handled even when a split has already
    // decided the result.
    return fixer.fix_ring_orientation_() || split;
}

// Each ring is written anew over itself. Coming to a site that it has already closes a loop, which
// moves out.
bool Ring_orientation_fixer::fix_ring_self_tangency_() {
    std::vector<Ring_set::Corner>& corners = set_.corners;
    std::vector<Index> corner_at(set_.sites.size(), -1); // may be stale
    const std::vector<Ring_set::Ring> whole = std::exchange(set_.rings, {});
    for (const Ring_set::Ring& ring : whole) {
        const std::size_t first_part = set_.rings.size();
        set_.rings.push_back(ring);
        Index kept = ring.begin;
        for (Index i = ring.begin; i < ring.end; ++i) {
            const Ring_set::Corner corner = corners[i];
            const Index seen = corner_at[corner.site];
            // An entry counts only if it points into the part of this ring kept so far and the
            // corner there is still at this site. Earlier rings and loops moved out leave old
            // entries behind.
            if (seen < ring.begin || seen >= kept || corners[seen].site != corner.site) {
                corner_at[corner.site] = kept;
                corners[kept++] = corner;
                continue;
            }
            const auto loop = static_cast<Index>(corners.size());
            corners.push_back(corner);
            // The loop is the shared corner and what was kept after its first visit. For sites A B
            // C D B E, the second B moves out B C D, and A B E remains.
            for (Index moved = seen + 1; moved < kept; ++moved)
                corners.push_back(corners[moved]);
            set_.rings.push_back({loop, static_cast<Index>(corners.size()), -1});
            kept = seen + 1;
        }
        if (kept < ring.end)
            set_.rings[first_part] = {ring.begin, kept, -1};
        // The entries added are those of the ring and its loops, which are marked together if
        // anything moved out.
        roles_.resize(set_.rings.size(), {.split_off = kept < ring.end});
    }
    return set_.rings.size() > whole.size();
}

bool Ring_orientation_fixer::fix_ring_orientation_() {
    classify_rings_();
    bool changed = false;
    std::vector<Ring_set::Ring> ordered;
    ordered.reserve(set_.rings.size());
    for (Index first = 0; first < std::ssize(set_.rings); ++first) {
        if (!set_.rings[first].exterior)
            continue;
        // The exterior heads a list of its holes, so they follow it directly in the new order.
        for (Index r = first; r != -1; r = roles_[r].next_hole) {
            Ring_set::Ring& ring = ordered.emplace_back(set_.rings[r]);
            const auto corners = std::span(set_.corners).first(ring.end).subspan(ring.begin);
            // Whichever way it was joined to others, so that a second run gives the same ring.
            if (roles_[r].split_off && !ring.exterior)
                std::ranges::rotate(corners,
                                    std::ranges::min_element(corners, {}, &Ring_set::Corner::site));
            if (roles_[r].reversed) {
                // The first corner keeps its place: 1 2 3 4 becomes 1 4 3 2.
                std::ranges::reverse(corners.subspan(1));
                ring.path = -1;
                changed = true;
            }
        }
    }
    set_.rings = std::move(ordered);
    return changed;
}

void Ring_orientation_fixer::classify_rings_() {
    roles_.resize(set_.rings.size());
    ring_of_.resize(set_.corners.size());
    std::vector<Index> first_at(set_.sites.size(), -1); // lists of the corners at each site
    std::vector<Index> next_at(set_.corners.size());
    for (Index r = 0; r < std::ssize(set_.rings); ++r) {
        for (Index corner = set_.rings[r].begin; corner < set_.rings[r].end; ++corner) {
            ring_of_[corner] = r;
            // Puts the corner at the front of its site's list, which ends with -1.
            next_at[corner] = std::exchange(first_at[start_site_(corner)], corner);
        }
    }

    // Sites are numbered in the order of the sweep, so the higher number is the upper end.
    const auto upper_site = [this](Index edge) {
        return std::max(start_site_(edge), end_site_(edge));
    };
    Planar_sweep sweep(set_.corners.size(), [&](Index edge) {
        return std::pair(set_.sites[std::min(start_site_(edge), end_site_(edge))],
                         set_.sites[upper_site(edge)]);
    });
    std::vector<Index> ending, starting;
    std::size_t unresolved = set_.rings.size();
    for (Index site = 0; unresolved > 0 && site < std::ssize(set_.sites); ++site) {
        if (first_at[site] == -1)
            continue;
        ending.clear();
        starting.clear();
        for (Index corner = first_at[site]; corner != -1; corner = next_at[corner])
            for (const Index edge : {corner, prev_(corner)})
                (upper_site(edge) == site ? ending : starting).push_back(edge);
        if (starting.size() > 1)
            std::sort(starting.begin(), starting.end(), [&](Index a, Index b) {
                // The order around a site takes upward edges from right to left; with the
                // arguments exchanged they come from left to right.
                return precedes_around(set_.sites, site, upper_site(b), upper_site(a));
            });
        Index left = sweep.advance(set_.sites[site], ending, starting);
        for (const Index edge : starting) {
            if (!roles_[ring_of_[edge]].known) {
                classify_(edge, left);
                --unresolved;
            }
            // Each starting edge is the left neighbour of the next, and its ring is known by now,
            // as classify_ requires.
            left = edge;
        }
    }
}

// `edge` is the first that the sweep meets of its ring, which therefore lies wholly to its right.
// The interior is to the right of every edge that, put right, runs upward.
void Ring_orientation_fixer::classify_(Index edge, Index left_edge) {
    const Index ring = ring_of_[edge];
    // The left edge counts in the direction it will have once its ring is put right, since the
    // corners themselves are reversed only later.
    const bool is_hole =
        left_edge != -1 && runs_up_(left_edge) != roles_[ring_of_[left_edge]].reversed;
    roles_[ring].known = true;
    // An exterior has to begin upward and a hole downward. With nothing to the left and a downward
    // edge, both sides are false, so the ring is to be reversed.
    roles_[ring].reversed = runs_up_(edge) == is_hole;
    set_.rings[ring].exterior = !is_hole;
    // The hole goes in behind the ring of the left edge. Whether that is the exterior or another
    // of its holes, it joins the same list.
    if (is_hole)
        roles_[ring].next_hole = std::exchange(roles_[ring_of_[left_edge]].next_hole, ring);
}

} // namespace Vorl_runtimecore::Geometry
