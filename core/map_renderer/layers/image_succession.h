#pragma once

#include "core/map_renderer/layers/image_container.h"

namespace Vorl_runtimecore::Map_renderer {

// Drawables that take the place of others show the images of those until each has one of its own.
// If they changed over one by one, layers that had shared an image would show twice or not at all
// meanwhile, and half-transparent areas would flicker.
//
// For any threads.
class Image_succession {
public:
    // What a drawable had: the lower image shows where the upper one isn't finished.
    struct Picture {
        std::shared_ptr<Image_drawable::Image_container> lower;
        std::shared_ptr<Image_drawable::Image_container> upper;
    };
    using Pictures = std::vector<Picture>;

    enum class Role { shows_former_images, shows_nothing, shows_own_image };

    Image_succession(Pictures pictures, std::weak_ptr<Map> map)
        : pictures_(std::move(pictures)), map_(std::move(map)) {}
    Image_succession(const Image_succession&) = delete;
    Image_succession& operator=(const Image_succession&) = delete;
    ~Image_succession();

    const Pictures& pictures() const { return pictures_; }

    // From the bottom up. It has no image yet.
    void add_heir(const Image_drawable& heir);

    // Has no effect on one that has left.
    void note_image_of(const Image_drawable& heir);
    bool has_image_of(const Image_drawable& heir) const;

    // For one that has nothing to draw, or is no longer there.
    void remove_heir(const Image_drawable& heir);

    // Whether all heirs have an image.
    bool is_due() const;

    // The same for all heirs throughout the frame.
    Role role_in_frame(const Image_drawable& heir, const Display_properties_ptr& frame);

private:
    struct Heir {
        const Image_drawable* drawable;
        bool has_image;
    };

    std::vector<Heir>::const_iterator find_(const Image_drawable& heir) const;
    const Image_drawable* topmost_() const;
    bool is_due_() const;

    const Pictures pictures_;
    const std::weak_ptr<Map> map_;
    mutable std::mutex mutex_;
    std::vector<Heir> heirs_;
    std::weak_ptr<const Display_properties> frame_;
    const Image_drawable* bearer_ = nullptr; // of the former images in that frame
    bool is_over_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
