// Text and stream input must give the same tokens, values, offsets and errors; a saved position
// must bring back its token; and the compact form of a document must read as the document does.

#include "core/common/json_parser.h"
#include "core/common/json_exception.h"

#include <bit>
#include <cstdlib>
#include <sstream>

namespace {

using namespace Vorl_runtimecore::Common;

void require(bool condition) {
    if (!condition)
        std::abort();
}

// What `read` gives, or how it fails.
template <class Read>
std::string outcome(Read read) {
    try {
        return read();
    } catch (const JSON_exception& error) {
        return std::to_string(error.code()) + error.message();
    }
}

// Throwing is slow, so only the values that the token can have are asked for.
std::string describe(const JSON_parser& json) {
    const JSON_token token = json.current_token();
    std::string text = std::to_string(static_cast<int>(token)) + ' ' +
                       std::to_string(json.current_token_start_index()) + ' ' +
                       std::to_string(json.current_token_end_index()) + ' ' +
                       std::string(json.current_text());
    if (token >= JSON_token::field_name)
        text += outcome([&] { return json.current_string(); });
    if (token >= JSON_token::value_string && token <= JSON_token::value_int64)
        text += outcome([&] {
            return std::to_string(std::bit_cast<std::uint64_t>(json.current_double_value()));
        });
    if (token == JSON_token::value_int32)
        require(json.current_int32_value() == json.current_double_value());
    if (token == JSON_token::value_int64)
        require(std::to_string(json.current_int64_value()) == json.current_text());
    return text;
}

std::string step(JSON_parser& json) {
    return outcome([&] {
        json.next_token();
        return describe(json);
    });
}

// Steps ahead, comes back and steps again.
std::string step_twice(JSON_parser& json) {
    const std::string before = describe(json);
    require(json.push_position());
    const std::string after = step(json);
    require(json.pop_position());
    require(describe(json) == before);
    require(step(json) == after);
    return after;
}

void check_compact_form(const std::string& document) {
    std::istringstream stream(document);
    JSON_parser from_stream = JSON_parser::borrowing(stream);
    from_stream.next_token();
    JSON_parser compact(from_stream.children_as_string());
    JSON_parser original(document);
    do {
        require(original.next_token() == compact.next_token());
        require(original.current_text() == compact.current_text());
    } while (original.current_token() != JSON_token::none);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    JSON_parser from_text = JSON_parser::borrowing(text);
    JSON_parser from_stream(std::make_shared<std::istringstream>(std::string(text)));

    std::size_t depth = 0;
    do {
        require(step(from_text) == step_twice(from_stream));
        const JSON_token token = from_text.current_token();
        if (token == JSON_token::none)
            return 0; // refused
        depth += token == JSON_token::start_object || token == JSON_token::start_array;
        depth -= token == JSON_token::end_object || token == JSON_token::end_array;
    } while (depth > 0);

    check_compact_form(std::string(text));
    return 0;
}
