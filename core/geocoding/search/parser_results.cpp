/*
 * Collects scored candidates and drops those that lie at the same place. Adding a candidate keeps
 * the best score and the count of perfect ones up to date. Removing duplicates first gives equal
 * places equal numbers, then sorts by number, text, score and rank, so that the candidate to keep
 * comes first in each group.
 */
#include "core/geocoding/search/parser_results.h"

#include "core/geometry/model/multi_vertex_geometry.h"
#include "core/geometry/relations/relation_operators.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace Vorl_runtimecore::Geocoding {

namespace {

// What is not a number sorts like the lowest one.
double sortable(double value) {
    // A NaN compares false with everything, itself included. That would break the ordering
    // std::sort requires, and a box holding one would not equal its own copy.
    return std::isnan(value) ? -HUGE_VAL : value;
}

// A Placed_candidate holds what is needed to compare locations, so that it is computed only once.
struct Placed_candidate {
    // Members are initialized in the order of their declaration, so `candidate` must stay ahead of
    // `geometry`, and `geometry` ahead of `kind`. The candidate must have a geometry, as it is
    // dereferenced here.
    explicit Placed_candidate(std::shared_ptr<Candidate> placed)
        : candidate(std::move(placed)), geometry(candidate->get_geometry()),
          kind(geometry->get_geometry_type()) {
        const Geometry::Envelope_2D bounds = geometry->get_envelope_2D();
        box = {sortable(bounds.xmin), sortable(bounds.ymin), sortable(bounds.xmax),
               sortable(bounds.ymax)};
    }

    bool has_box_of(const Placed_candidate& other) const {
        return kind == other.kind && box == other.box;
    }

    // For a candidate with the same box. A line is at the same place as its reverse.
    bool is_at(const Placed_candidate& other) const {
        // Equal boxes already prove two points equal. For other kinds the direct comparison comes
        // first, and the spatial operator runs only if that fails.
        return kind == Geometry::Geometry::GEOMETRY_POINT || geometry->equals(*other.geometry) ||
               Geometry::Operator_equals::local()->execute(*geometry, *other.geometry, nullptr,
                                                           nullptr);
    }

    std::span<const Geometry::Point_2D> vertices() const {
        // Kinds without a vertex list give an empty span, so they tie in the vertex comparison and
        // are told apart by is_at.
        if (!Geometry::Geometry::is_multi_vertex(kind))
            return {};
        return static_cast<const Geometry::Multi_vertex_geometry&>(*geometry).get_points();
    }

    std::shared_ptr<Candidate> candidate;
    std::shared_ptr<Geometry::Geometry> geometry;
    std::int32_t kind;
    std::array<double, 4> box;
    std::size_t location = 0; // equal for equal places, and ascending in their order
};

// The vector is taken by value, so sorting it leaves the caller's order alone. A location is the
// sorted index of the first entry at that place: for a line, another line and the first one
// reversed, all with one box, the numbers are 0, 1 and 0.
void number_locations(std::vector<Placed_candidate*> placed) {
    std::sort(placed.begin(), placed.end(), [](const auto* a, const auto* b) {
        if (!a->has_box_of(*b))
            return std::tie(a->kind, a->box) < std::tie(b->kind, b->box);
        return std::ranges::lexicographical_compare(
            a->vertices(), b->vertices(), [](Geometry::Point_2D p, Geometry::Point_2D q) {
                return std::pair(sortable(p.x), sortable(p.y)) <
                       std::pair(sortable(q.x), sortable(q.y));
            });
    });
    std::vector<const Placed_candidate*> places; // the distinct ones with the current box
    for (std::size_t i = 0; i < placed.size(); ++i) {
        Placed_candidate& current = *placed[i];
        // Entries with the same box are neighbours after the sort, so a new box means that no
        // earlier place can match. This limits the costly comparisons to one box.
        if (!places.empty() && !current.has_box_of(*places[0]))
            places.clear();
        const auto same =
            std::ranges::find_if(places, [&](const auto* place) { return current.is_at(*place); });
        current.location = same == places.end() ? i : (*same)->location;
        if (same == places.end())
            places.push_back(&current);
    }
}

} // namespace

// Without `reset_best` the old best score remains, and later candidates are still measured against
// it.
void Parser_results_array::clear(bool reset_best) {
    candidates_.clear();
    perfect_count_ = 0;
    if (reset_best)
        best_score_ = no_score;
}

bool Parser_results_array::push_back(std::shared_ptr<Candidate> candidate, bool best_only,
                                     bool at_least_best) {
    const double score = candidate->get_score();
    // Clearing also resets the best score, so the new candidate passes the next check. With a best
    // of 0.8, a 0.9 empties the list and is added, while a 0.7 is refused.
    if (best_only && score > best_score_)
        clear(true);
    // A score of 0 is refused here even when the list is empty, because the initial best is
    // slightly above 0. The negation refuses NaN too.
    if ((best_only || at_least_best) && !(score >= best_score_))
        return false;
    // fmax ignores a NaN, so a candidate without a proper score cannot spoil the best one.
    best_score_ = std::fmax(best_score_, score);
    perfect_count_ += score == 1;
    candidates_.push_back(std::move(candidate));
    return true;
}

void Parser_results_array::remove_duplicates(bool compare_text) {
    if (candidates_.size() > 1) {
        std::vector<Placed_candidate> placed(candidates_.begin(), candidates_.end());
        std::vector<Placed_candidate*> order;
        for (Placed_candidate& entry : placed)
            order.push_back(&entry);
        number_locations(order);

        // Candidates with text come before those without, and the negated score puts the highest
        // first. Without `compare_text`, the order of the texts therefore decides which candidate
        // stays before the score does. Full ties keep the order in which they were added.
        std::ranges::stable_sort(order, {}, [this](const Placed_candidate* entry) {
            const Candidate& candidate = *entry->candidate;
            const std::wstring_view text = candidate.get_text();
            const double rank = sortable(candidate.get_rank());
            return std::tuple(entry->location, text.empty(), text, -sortable(candidate.get_score()),
                              ranking_order_ ? rank : -rank);
        });
        const auto are_duplicates = [&](const Placed_candidate* a, const Placed_candidate* b) {
            return a->location == b->location &&
                   (!compare_text || a->candidate->get_text() == b->candidate->get_text());
        };
        // std::unique compares neighbours only, which suffices because the sort has brought equal
        // locations and texts together.
        order.erase(std::unique(order.begin(), order.end(), are_duplicates), order.end());

        candidates_.clear();
        for (Placed_candidate* entry : order)
            candidates_.push_back(std::move(entry->candidate));
    }
    // Counted afresh, since perfect candidates may be among those removed.
    perfect_count_ = std::ranges::count(candidates_, 1.0, &Candidate::get_score);
}

} // namespace Vorl_runtimecore::Geocoding
