/*
 * Runs the generators that combine others: each asks its inner generators for text and then joins,
 * chooses or changes what they wrote. Success and text are separate answers: a failing child
 * empties a sequence, while text_of ignores the answer and uses the text alone.
 */
#include "core/dromik/text/structure_generators.h"

#include "core/common/string_utils.h"

#include <unicode/uchar.h>

namespace Vorl_runtimecore::Dromik {

std::string text_of(const Text_generator& generator, const Text_generator::Context& context) {
    std::string text;
    generator.generate(context, text);
    return text;
}

template <class Policy>
bool Sequence_generator<Policy>::generate(const Context& context, std::string& text) const {
    text.clear();
    bool has_tokens = false;
    bool has_token_text = false;
    std::string piece;
    for (const Shared_generator& child : children_) {
        // A failing child discards what was joined before it; whether the sequence then fails too
        // is up to the policy.
        if (!child->generate(context, piece)) {
            text.clear();
            break;
        }
        if (child->get_result_type() == Result_type::token) {
            has_tokens = true;
            has_token_text = has_token_text || !piece.empty();
        }
        text += piece;
    }
    // In {, on the } #StopSide without a side, the constant has text but the one token has none,
    // so the whole sequence becomes empty.
    if (has_tokens && !has_token_text)
        text.clear();
    return Policy::succeeds_without_text || !text.empty();
}

template class Sequence_generator<Allow_empty>;
template class Sequence_generator<Restrict_empty>;

std::string Lookup_generator::get_text_(const Context& context) const {
    const std::string key = text_of(*key_, context);
    const auto entry = values_.find(key);
    std::string text;
    return entry != values_.end() && entry->second->generate(context, text) ? text : key;
}

bool Select_token::generate(const Context& context, std::string& text) const {
    return (first_->generate(context, text) && !text.empty()) || second_->generate(context, text);
}

std::string First_upper_token::get_text_(const Context& context) const {
    std::string text = text_of(*inner_, context);
    char32_t first = 0;
    const std::size_t length = Common::read_C32_from_UTF8(text, first);
    std::string capital;
    // The capital may take another number of bytes than the letter it replaces, so just the bytes
    // that were read are replaced.
    if (length > 0 && Common::append_C32_to_UTF8(char32_t(u_totitle(UChar32(first))), capital))
        text.replace(0, length, capital);
    return text;
}

} // namespace Vorl_runtimecore::Dromik
