// Any input is read as a style, as a language, as a rule of a language and as a condition. What is
// accepted must be able to word a maneuver.

#include "core/dromik/styles/directions_rule_tokenizer.h"
#include "core/dromik/styles/json_directions_parser.h"
#include "core/dromik/text/built_in_documents.h"
#include "core/dromik/text/tests/worded_leg.h"
#include "core/dromik/text/text_generator_factory.h"

#include "core/common/exception.h"

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Dromik;

namespace {

// Runs a reader and takes these two kinds of exception as a proper refusal of the input. Others,
// such as std::out_of_range, pass through and end the run as a finding.
template <class Read>
void refusing_faults(Read read) {
    try {
        read();
    } catch (const Common::Exception&) {
    } catch (const std::runtime_error&) {
    }
}

void word_strings(const Directions_configuration::Style& style,
                  const Directions_resources::Language& language, std::size_t count) {
    // The factory is made outside the guard below, so a fault in making it goes to the caller.
    // Each string has a guard of its own, and one refused string does not keep the next from being
    // worded.
    Text_generator_factory factory(style, language);
    Worded_leg leg;
    leg.furnish();
    leg.add_signpost();
    for (std::size_t i = 0; i < std::min(count, language.strings.size()); ++i)
        refusing_faults([&] { leg.word(*factory.create(language.strings[i].first)); });
}

void read_condition(std::string_view text) {
    for (Directions_rule_tokenizer tokens(text); tokens.go_next();) {
        const std::string token = tokens.get_token_data();
        if (tokens.get_token_type() != Directions_rule_tokenizer::Token_type::function_call)
            continue;
        // Stepping through the parts of the call is the whole test, so the body is empty.
        for (Directions_rule_tokenizer::Function_tokenizer call(token); call.go_next();) {
        }
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // Style and language are built once and kept between runs, which keeps each run short.
    static const auto style = Directions_configuration::create_by_id(g_desktop_style);
    static const auto language = [] {
        auto english =
            Directions_resources::load_from_string(*directions_document("desktop", "en"));
        // The two strings go to the front because word_strings() counts from there: a count of 1
        // words "Input" alone, a count of 2 also "Tokens".
        english->strings.insert(
            english->strings.begin(),
            {{"Input", ""}, {"Tokens", "#A (#B) #C(NAME) #StopSide #ItemTime"}});
        return english;
    }();
    const std::string_view text(reinterpret_cast<const char*>(data), size);

    // Replaces the rule of "Input" on each run, so nothing of the previous input remains in the
    // shared language.
    language->strings.front().second = text;
    word_strings(*style, *language, 1);
    refusing_faults([&] { read_condition(text); });
    refusing_faults([&] {
        for (const auto& read : JSON_directions_parser::parse_directions(text))
            word_strings(*read, *language, 2);
    });
    refusing_faults([&] {
        // The result is null for a document that has no style with an id. The count of 20 bounds
        // the work for one input.
        if (const auto read = Directions_resources::load_from_string(text))
            word_strings(*style, *read, 20);
    });
    return 0;
}
