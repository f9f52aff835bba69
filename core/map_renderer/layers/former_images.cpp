/*
 * Hands images kept from earlier drawables over for disposal once the last holder lets go, and
 * picks them out of render properties that may be of another kind.
 */
#include "core/map_renderer/layers/former_images.h"

#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

Former_images::~Former_images() {
    // Null if the map has died; the images are disposed of regardless.
    const auto map = map_.lock();
    for (const auto& [lower, upper] : images_)
        for (const auto& image : {lower, upper})
            if (image)
                image->dispose_chunks(map.get());
}

std::shared_ptr<const Former_images>
Image_succession::former_of(const Drawable::Render_properties_ptr& properties) {
    const auto* succession = dynamic_cast<const Image_succession*>(properties.get());
    return succession ? succession->former_ : nullptr;
}

} // namespace Vorl_runtimecore::Map_renderer
