/*
 * Regroups sequences into runs that share a draw state, without swapping any two that may overlap.
 * Footprints say where each sequence may tint; a coarse grid over the whole area remembers the
 * last run in each cell. plan_runs goes through the sequences once in drawing order, asks the grid
 * for the earliest run that each may join, and then tints its cells with the run it got. The list
 * is replaced only if this saves enough runs.
 */
#include "core/map_renderer/sequences/run_plan.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// This grid knows the last run that tints each of its cells; runs count from 1.
class Run_grid {
public:
    // `world_width` is not positive for a world that does not wrap.
    Run_grid(const Footprint& whole, double units_per_pixel, double world_width)
        : units_per_pixel_(units_per_pixel), world_width_(world_width), area_(box_of_(whole)) {}

    int last_run_at(const Footprint& footprint) {
        int last = 0;
        visit_(footprint, [&](std::int16_t& run) { last = std::max(last, int(run)); });
        return last;
    }

    void tint(const Footprint& footprint, int by_run) {
        visit_(footprint, [&](std::int16_t& run) { run = std::max(run, std::int16_t(by_run)); });
    }

private:
    static constexpr int side = 128; // in cells

    Geometry::Envelope_2D box_of_(const Footprint& footprint) const {
        // The reach is in pixels and the places are in map units, hence the factor; one more pixel
        // is added all round.
        const double margin = (footprint.reach + 1) * units_per_pixel_;
        return footprint.places.get_inflated(margin, margin);
    }

    template <class Visit>
    void visit_(const Footprint& footprint, Visit visit) {
        if (footprint.places.is_empty())
            return;
        Geometry::Envelope_2D box = box_of_(footprint);
        visit_box_(box, visit);
        if (!(world_width_ > 0))
            return;
        // The box is tried one world to the west, then one to the east. In a world 360 wide, a box
        // from 175 to 185 also covers -185 to -175. The test for intersection is needed because
        // visit_box_ would clamp a box outside the area to its border cells.
        box.move(-world_width_, 0);
        for (int side = 0; side < 2; ++side, box.move(2 * world_width_, 0))
            if (box.is_intersecting(area_))
                visit_box_(box, visit);
    }

    template <class Visit>
    void visit_box_(const Geometry::Envelope_2D& box, Visit visit) {
        const auto cell = [](double distance, double whole) {
            const double share = distance / whole; // NaN where an offset is absurdly large
            // Half way across gives cell 64, and the far border 127 instead of 128. NaN fails the
            // comparison and gives cell 0, so that such footprints count as overlapping.
            return share > 0 ? int(std::min(share * side, side - 1.0)) : 0;
        };
        const int west = cell(box.xmin - area_.xmin, area_.get_width());
        const int east = cell(box.xmax - area_.xmin, area_.get_width());
        const int top = cell(box.ymax - area_.ymin, area_.get_height());
        for (int row = cell(box.ymin - area_.ymin, area_.get_height()); row <= top; ++row)
            for (int column = west; column <= east; ++column)
                visit(last_runs_[std::size_t(row * side + column)]);
    }

    // The constructor computes area_ with box_of_, which reads units_per_pixel_, so that member
    // must stay declared before area_.
    const double units_per_pixel_;
    const double world_width_;
    const Geometry::Envelope_2D area_;
    std::vector<std::int16_t> last_runs_ = std::vector<std::int16_t>(side * side);
};

struct Kind {
    Sequence::Draw_state state;
    std::vector<int> runs{}; // ascending
};

} // namespace

Footprint Footprint::of(const Sequence& sequence) {
    Footprint footprint;
    float farthest_square = 0;
    const Sequence_vertex_list& list = sequence.vertex_list();
    for (const Sequence_vertex& vertex : list.vertices()) {
        // The sum is not finite if either coordinate is not, so a NaN origin adds no place that
        // would spoil the envelope.
        if (const Geometry::Point_2D place = list.origin() + vertex.position;
            std::isfinite(place.x + place.y))
            footprint.places.merge(place);
        const float square = vertex.offset_x * vertex.offset_x + vertex.offset_y * vertex.offset_y;
        farthest_square = std::max(farthest_square, square);
    }
    footprint.reach = std::sqrt(farthest_square);
    return footprint;
}

void Footprint::merge(const Footprint& other) {
    places.merge(other.places);
    reach = std::max(reach, other.reach);
}

bool plan_runs(std::vector<Drawn_sequence>& sequences, const Footprint& whole,
               double units_per_pixel) {
    if (whole.places.is_empty())
        return false;
    double world_width = 0;
    for (const Drawn_sequence& drawn : sequences)
        world_width = std::max(world_width, drawn.sequence->world_width());
    // In a coarser view the same pixels reach farther over the map, so the margins are taken for
    // the coarsest view that the plan must hold for.
    Run_grid grid(whole, units_per_pixel * coarser_views, world_width);
    std::vector<Kind> kinds;
    std::vector<std::pair<int, std::size_t>> order; // by run, and within it as before
    order.reserve(sequences.size());
    std::size_t last_kind = 0;
    int run_count = 0;
    int former_count = 0;
    for (std::size_t i = 0; i < sequences.size(); ++i) {
        Sequence::Draw_state state = sequences[i].sequence->draw_state();
        const auto kind = std::ranges::find(kinds, state, &Kind::state);
        // A new kind is at the end of the list and so never equals the last one. former_count thus
        // counts the runs of the order as given.
        const bool goes_on = i > 0 && kind == kinds.begin() + std::ptrdiff_t(last_kind);
        last_kind = std::size_t(kind - kinds.begin());
        former_count += !goes_on;

        // The glows of a run lie below all that it selects, so only neighbours may share them.
        int first_possible = grid.last_run_at(sequences[i].footprint);
        if (state.halo)
            first_possible = goes_on ? order.back().first : run_count + 1;
        if (kind == kinds.end())
            kinds.push_back({std::move(state)});
        std::vector<int>& runs = kinds[last_kind].runs;
        // Joining the very run that tinted the place last is allowed, since a run keeps the former
        // order inside. For states A B A, the third joins run 1 if it is clear of B; if it
        // overlaps B in run 2, it needs a run from 2 on and opens run 3.
        auto run = std::ranges::lower_bound(runs, first_possible);
        if (run == runs.end())
            run = runs.insert(run, ++run_count);
        order.emplace_back(*run, i);
        grid.tint(sequences[i].footprint, *run);
    }
    // At least about a quarter must be saved: of 10 former runs, 7 are accepted and 8 are not. The
    // caller's list is still untouched here.
    if (run_count > former_count * 3 / 4)
        return false;
    std::ranges::sort(order);
    std::vector<Drawn_sequence> planned;
    planned.reserve(sequences.size());
    for (const auto& [run, index] : order)
        planned.push_back(sequences[index]);
    sequences = std::move(planned);
    return true;
}

} // namespace Vorl_runtimecore::Map_renderer
