#include "core/geocoding/base/candidate_formatter.h"

#include "core/geocoding/base/wide_text.h"

namespace Vorl_runtimecore::Geocoding {

Candidate_formatter::Candidate_formatter(Candidate_formatter&& other) noexcept
    : entries_(std::move(other.entries_)) {
    for (const Entry& entry : entries_)
        entry.value->set_host(this);
}

void Candidate_formatter::add_entry(std::unique_ptr<Virtual_value> value, std::wstring separator,
                                    std::wstring null_text,
                                    std::vector<std::uint64_t> source_path) {
    value->set_host(this);
    entries_.push_back(
        {std::move(value), std::move(separator), std::move(null_text), std::move(source_path)});
}

void Candidate_formatter::format_candidate(Candidate& candidate, std::wstring& out) {
    const struct Unbinder {
        ~Unbinder() {
            candidate.reset_data();
            formatter.set_data(nullptr, nullptr);
        }
        Candidate& candidate;
        Candidate_formatter& formatter;
    } unbinder{candidate, *this};

    std::wstring result;
    for (const Entry& entry : entries_) {
        const std::wstring text = text_of_(entry, candidate);
        if (!text.empty() && !result.empty())
            result += entry.separator;
        result += text;
    }
    out = std::move(result);
}

void Candidate_formatter::format_candidate(Candidate& candidate) {
    std::wstring text;
    format_candidate(candidate, text);
    candidate.set_text(std::move(text));
}

std::wstring Candidate_formatter::text_of_(const Entry& entry, Candidate& candidate) {
    Candidate* source = &candidate;
    for (const std::uint64_t number : entry.source_path) {
        if (number == 0 || number > source->get_source_candidates_count())
            return {};
        source = source->get_source_candidate(number - 1).get();
    }
    set_data(source->get_record(), source);
    candidate.set_data(*source);

    Variant value;
    entry.value->get_value(value);
    std::wstring text = value.to_wstring();
    if (equals_ignoring_case(text, entry.null_text))
        text.clear();
    return text;
}

} // namespace Vorl_runtimecore::Geocoding
