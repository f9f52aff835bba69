#include "core/kartix_rest/json_properties.h"

#include "core/common/json_exception.h"

namespace Vorl_runtimecore::Kartix_rest {

using Common::JSON_token;

namespace {

// The handler is never destroyed, as a thread may still read while the process exits.
Unknown_JSON_handler& unknown_JSON_handler() {
    static auto* const handler = new Unknown_JSON_handler;
    return *handler;
}

} // namespace

void set_unknown_JSON_handler(Unknown_JSON_handler handler) {
    unknown_JSON_handler() = std::move(handler);
}

Unknown_JSON_handler get_unknown_JSON_handler() {
    return unknown_JSON_handler();
}

void Detail::expect_start(Common::JSON_parser& parser, JSON_token token) {
    if (parser.current_token() == JSON_token::none)
        parser.next_token();
    if (parser.current_token() == token)
        return;
    const std::string_view text = parser.current_text();
    const std::size_t offset = parser.current_token_start_index();
    if (token == JSON_token::start_array)
        throw Common::JSON_object_expecting_start_array_exception(text, offset,
                                                                  Common::Library::cim);
    throw Common::JSON_object_expecting_start_object_exception(text, offset, Common::Library::cim);
}

std::string Detail::read_unknown(Common::JSON_parser& parser, const char* class_name,
                                 const std::string& field_name) {
    std::string text = parser.children_as_string();
    if (text.empty())
        text = parser.current_text();
    if (const auto handler = get_unknown_JSON_handler())
        handler(class_name, field_name.c_str(), text.c_str());
    return text;
}

} // namespace Vorl_runtimecore::Kartix_rest
