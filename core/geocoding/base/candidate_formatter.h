#pragma once

#include "core/geocoding/base/candidate.h"

namespace Vorl_runtimecore::Geocoding {

// A Candidate_formatter builds a candidate's display text from a list of computed values.
//
// It binds the candidate's virtual row while it works, and leaves it unbound however it ends.
class Candidate_formatter final : public Virtual_record_base {
public:
    Candidate_formatter() = default;
    Candidate_formatter(Candidate_formatter&& other) noexcept;

    // `separator` is written only between two texts. A text that equals `null_text`, in any case,
    // is left out. `source_path` descends through source candidates, counted from 1, to the one
    // that the value is computed for; where there is no such source, the entry is left out.
    void add_entry(std::unique_ptr<Virtual_value> value, std::wstring separator,
                   std::wstring null_text, std::vector<std::uint64_t> source_path);

    void format_candidate(Candidate& candidate, std::wstring& out);

    // Makes the result the candidate's text.
    void format_candidate(Candidate& candidate);

private:
    struct Entry {
        std::unique_ptr<Virtual_value> value;
        std::wstring separator;
        std::wstring null_text;
        std::vector<std::uint64_t> source_path;
    };

    std::wstring text_of_(const Entry& entry, Candidate& candidate);

    std::vector<Entry> entries_;
};

} // namespace Vorl_runtimecore::Geocoding
