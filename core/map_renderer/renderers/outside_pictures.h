#pragma once

#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Map_renderer {

class Symbol_image;

// The pictures of all symbols from which a renderer chooses. Null has none.
std::vector<std::shared_ptr<Symbol_image>> pictures_of(const Renderer_ptr& renderer);

// For a renderer that came with the data of others. They may name pictures on the web, but not
// files on this device: its symbols lose such addresses. Null is passed over.
void forget_pictures_on_device(const Renderer_ptr& renderer);

} // namespace Vorl_runtimecore::Map_renderer
