/*
 * Gathers the picture symbols among those that a renderer can choose from, and empties the address
 * of each whose scheme is something other than http, https or data.
 */
#include "core/map_renderer/renderers/outside_pictures.h"

#include "core/common/ascii.h"
#include "core/map_renderer/symbols/symbol_image.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// An address without a scheme leads nowhere.
bool may_lead_to_device(std::string_view url) {
    const auto begins_with = [&](std::string_view scheme) {
        return Common::Ascii::starts_with_ignoring_case(url, scheme);
    };
    return url.find(':') != url.npos && !begins_with("http:") && !begins_with("https:") &&
           !begins_with("data:");
}

} // namespace

std::vector<std::shared_ptr<Symbol_image>> pictures_of(const Renderer_ptr& renderer) {
    std::vector<Symbol_ptr> symbols;
    if (renderer)
        renderer->get_symbols_(symbols);
    std::vector<std::shared_ptr<Symbol_image>> pictures;
    // The cast gives null for a null symbol as well as for another kind, so both are left out.
    for (const Symbol_ptr& symbol : symbols)
        if (auto picture = std::dynamic_pointer_cast<Symbol_image>(symbol))
            pictures.push_back(std::move(picture));
    return pictures;
}

void forget_pictures_on_device(const Renderer_ptr& renderer) {
    for (const auto& picture : pictures_of(renderer))
        if (may_lead_to_device(picture->url()))
            picture->set_url({});
}

} // namespace Vorl_runtimecore::Map_renderer
