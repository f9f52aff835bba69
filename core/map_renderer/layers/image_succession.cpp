/*
 * Decides whether a drawable shows its own image, the former images or nothing. Heirs report their
 * images through note_image_of, and the first role_in_frame call of a new frame turns those flags
 * into a decision that the rest of the frame repeats. One mutex guards the heirs and the state of
 * the frame.
 */
#include "core/map_renderer/layers/image_succession.h"

#include "core/map_renderer/map/map.h"

namespace Vorl_runtimecore::Map_renderer {

Image_succession::~Image_succession() {
    // The map may have died already, in which case dispose_chunks gets null.
    const auto map = map_.lock();
    for (const Picture& picture : pictures_)
        for (const auto& image : {picture.lower, picture.upper})
            if (image)
                image->dispose_chunks(map.get());
}

void Image_succession::add_heir(const Image_drawable& heir) {
    const std::lock_guard lock(mutex_);
    heirs_.push_back({&heir, false});
}

std::vector<Image_succession::Heir>::const_iterator
Image_succession::find_(const Image_drawable& heir) const {
    return std::ranges::find(heirs_, &heir, &Heir::drawable);
}

void Image_succession::note_image_of(const Image_drawable& heir) {
    const std::lock_guard lock(mutex_);
    if (const auto found = find_(heir); found != heirs_.end())
        heirs_[found - heirs_.begin()].has_image = true;
}

bool Image_succession::has_image_of(const Image_drawable& heir) const {
    const std::lock_guard lock(mutex_);
    const auto found = find_(heir);
    return found != heirs_.end() && found->has_image;
}

void Image_succession::remove_heir(const Image_drawable& heir) {
    const std::lock_guard lock(mutex_);
    if (const auto found = find_(heir); found != heirs_.end())
        heirs_.erase(found);
    // Without a new choice here, no heir would match the bearer and the former images would be
    // missing for the rest of the frame.
    if (bearer_ == &heir)
        bearer_ = topmost_();
}

// It bears the former images, so that no layer vanishes below one that has come between them.
const Image_drawable* Image_succession::topmost_() const {
    return heirs_.empty() ? nullptr : heirs_.back().drawable;
}

bool Image_succession::is_due_() const {
    return std::ranges::all_of(heirs_, &Heir::has_image);
}

bool Image_succession::is_due() const {
    const std::lock_guard lock(mutex_);
    return is_due_();
}

Image_succession::Role Image_succession::role_in_frame(const Image_drawable& heir,
                                                       const Display_properties_ptr& frame) {
    const std::lock_guard lock(mutex_);
    if (frame_.lock() != frame) {
        frame_ = frame;
        // Once true it stays true, so an heir added later can't bring the former images back. An
        // empty list counts as due.
        is_over_ = is_over_ || is_due_();
        bearer_ = topmost_();
    }
    if (is_over_)
        return Role::shows_own_image;
    return bearer_ == &heir ? Role::shows_former_images : Role::shows_nothing;
}

} // namespace Vorl_runtimecore::Map_renderer
