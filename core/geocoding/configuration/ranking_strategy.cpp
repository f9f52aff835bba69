/*
 * Turns the text of one record field into a candidate's rank, after replacing it with the text
 * that map() set for exactly that value, if any.
 */
#include "core/geocoding/configuration/ranking_strategy.h"

#include "core/common/string_utils.h"
#include "core/geocoding/base/wide_text.h"

#include <cmath>

namespace Vorl_runtimecore::Geocoding {

void Ranking_strategy::map(std::wstring value, std::wstring rank_text) {
    rank_texts_.insert_or_assign(std::move(value), std::move(rank_text));
}

void Ranking_strategy::calculate_rank(Database_record* record, Candidate& candidate) const {
    double rank = 0;
    if (std::wstring text; record && record->get_value(field_index_, text)) {
        if (const auto mapped = rank_texts_.find(text); mapped != rank_texts_.end())
            text = mapped->second;
        // A NaN compares false with every number, so it could not order candidates.
        if (Common::String_utils::str_to_double(to_utf8(trim_left(text)), rank) == 0 ||
            std::isnan(rank))
            rank = 0;
    }
    candidate.set_rank(rank);
}

} // namespace Vorl_runtimecore::Geocoding
