// A layer's description and, after a line feed, a reply with its features.

#include "core/common/exception.h"
#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/map_renderer/feature_cache/feature_source.h"

// Feeds arbitrary bytes to the parsing of a layer's description and the import of its rows, as
// libFuzzer's entry point. Rejections by exceptions of the two caught kinds count as normal, while
// others escape and end the run.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace Vorl_runtimecore;
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    // Without a line feed, all of the text is the description and the reply is empty.
    const std::size_t end = std::min(text.find('\n'), size);
    try {
        const auto description = std::make_shared<Common::JSON_object>(text.substr(0, end));
        const auto cache = Map_renderer::Feature_cache::create();
        auto reply = Common::JSON_parser::borrowing(text.substr(end));
        cache->insert_feature_source(description, 0, nullptr)->import_rows(reply, true);
    } catch (const Common::Exception&) {
    } catch (const std::runtime_error&) { // a malformed GUID
    }
    return 0;
}
