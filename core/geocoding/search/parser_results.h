#pragma once

#include "core/geocoding/base/candidate.h"

#include <limits>

namespace Vorl_runtimecore::Geocoding {

// A Parser_results_array collects candidates, and knows their best score and how many are perfect.
class Parser_results_array {
public:
    // Among duplicates of equal score, the lowest rank stays when this is set, else the highest.
    void set_ranking_order(bool lower_first) { ranking_order_ = lower_first; }

    void clear(bool reset_best);

    // With `best_only`, a candidate above the best so far replaces all others. With that or with
    // `at_least_best`, one below it is refused, which gives false.
    bool push_back(std::shared_ptr<Candidate> candidate, bool best_only, bool at_least_best);

    // Sorts by location, text, score and rank, and keeps the first candidate of each location or,
    // with `compare_text`, of each location and text.
    void remove_duplicates(bool compare_text);

    const std::vector<std::shared_ptr<Candidate>>& candidates() const { return candidates_; }
    std::size_t size() const { return candidates_.size(); }
    bool empty() const { return candidates_.empty(); }
    std::size_t perfect_count() const { return perfect_count_; }

    // Just above 0 while there has been no candidate.
    double best_score() const { return best_score_; }

private:
    static constexpr double no_score = std::numeric_limits<double>::min();

    std::vector<std::shared_ptr<Candidate>> candidates_;
    std::size_t perfect_count_ = 0;
    double best_score_ = no_score;
    bool ranking_order_ = false;
};

} // namespace Vorl_runtimecore::Geocoding
