#pragma once

#include "core/geocoding/base/candidate.h"

namespace Vorl_runtimecore::Geocoding {

// A Ranking_strategy reads from a field of the records the rank that orders candidates of equal
// score.
class Ranking_strategy {
public:
    Ranking_strategy(std::size_t field_index, bool ascending)
        : field_index_(field_index), ascending_(ascending) {}

    // Whether the lowest rank is the best.
    bool is_ascending() const { return ascending_; }

    // Makes a value of the field count as another text.
    void map(std::wstring value, std::wstring rank_text);

    // The rank is the number that the text begins with, and 0 without one or without a record.
    void calculate_rank(Database_record* record, Candidate& candidate) const;

private:
    std::size_t field_index_;
    bool ascending_;
    std::unordered_map<std::wstring, std::wstring> rank_texts_;
};

} // namespace Vorl_runtimecore::Geocoding
