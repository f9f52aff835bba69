#pragma once

#include "core/map_renderer/layers/image_container.h"

namespace Vorl_runtimecore::Map_renderer {

// What drawables showed whose place others have taken, the heirs. Until each heir has an image of
// its own, they show these. If they changed over one by one, layers that had shared an image would
// show twice or not at all meanwhile, and half-transparent areas would flicker.
class Former_images {
public:
    // In drawing order.
    using List = std::vector<Image_drawable::Images>;

    Former_images(List images, std::weak_ptr<Map> map)
        : images_(std::move(images)), map_(std::move(map)) {}
    Former_images(const Former_images&) = delete;
    Former_images& operator=(const Former_images&) = delete;
    ~Former_images();

    const List& images() const { return images_; }

private:
    const List images_;
    const std::weak_ptr<Map> map_;
};

// The render properties of an heir for as long as it must not show its own image. They stand in the
// map's list of drawables, so all heirs change over in the same frame.
class Image_succession : public Drawable::Render_properties {
public:
    // Of the heirs in a list, the topmost shows the former images for all: no layer may vanish
    // below one that has come between them.
    Image_succession(std::shared_ptr<const Former_images> former, bool is_topmost)
        : former_(std::move(former)), is_topmost_(is_topmost) {}

    // Null if `properties` are others or null.
    static std::shared_ptr<const Former_images>
    former_of(const Drawable::Render_properties_ptr& properties);

    const std::shared_ptr<const Former_images>& former() const { return former_; }
    bool is_topmost() const { return is_topmost_; }

private:
    const std::shared_ptr<const Former_images> former_;
    const bool is_topmost_;
};

} // namespace Vorl_runtimecore::Map_renderer
