/*
 * Holds what a canvas layer needs to know for drawing one picture, and puts the picture together
 * from slices. The properties keep the areas to draw, split into pieces for a map that repeats
 * around the world, and can take over a later request as long as they are in their first state.
 * The image sandwich receives slices from the layer's drawing, partial or final, applies their
 * opacity, and merges neighbours that are final. Its methods that touch the images lock one mutex,
 * so slices may arrive from several threads.
 */
#include "core/map_renderer/canvas/render_properties.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"
#include "core/map_renderer/view/view_math.h"
#include "core/raster/canvas.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Image_sandwich = Canvas_layer::Render_properties::Image_sandwich;

std::shared_ptr<Raster::Bitmap> copy_of_slice(const Raster::Bitmap& image) {
    if (auto copy = image.clone())
        return copy;
    throw Common::Internal_error_exception("Failed to allocate bitmap pixels.",
                                           Common::Library::map_renderer);
}

void apply_opacity(Raster::Bitmap& image, float opacity) {
    const unsigned factor = unsigned(std::max(opacity, 0.0f) * 255) + 1;
    for (Raster::Pixel& pixel : image.pixels()) // two channels at a time
        pixel = ((pixel & 0xff00ff) * factor >> 8 & 0xff00ff) |
                ((pixel >> 8 & 0xff00ff) * factor & 0xff00ff00);
}

// In bands on all cores, as the new picture waits for this, and most layers have ended by then.
void draw_over(Raster::Bitmap& base, const Raster::Bitmap& upper) {
    constexpr int band_height = 128;
    Common::run_in_parallel((base.height() + band_height - 1) / band_height, [&](int band) {
        Raster::Canvas(base, band * band_height, band_height).draw_bitmap(upper, 0, 0);
    });
}

} // namespace

void Canvas_layer::Render_properties::advance_(State next) {
    State present = state_;
    // A failed exchange reloads `present`, so a cancel from another thread that comes in between
    // is seen and kept. Once the state is canceled or beyond, this changes nothing.
    while (present < State::canceled && !state_.compare_exchange_weak(present, next)) {
    }
}

// Taking `areas` by value lets a caller pass the member `envelopes` itself, moved, as
// set_image_extent_() does.
void Canvas_layer::Render_properties::set_envelope_information_(
    std::vector<Geometry::Envelope_2D> areas, const Geometry::Envelope_2D& image_extent,
    Geometry::Point_2D image_origin, double width_of_world) {
    constexpr int most_worlds = 256; // beyond that, a world is a few pixels wide

    envelopes = std::move(areas);
    extent = image_extent;
    origin = image_origin;
    world_width = width_of_world;
    pieces.clear();
    for (const Geometry::Envelope_2D& area : envelopes) {
        if (!(world_width > 0)) {
            pieces.push_back({area, origin});
            continue;
        }
        // Gives a piece for every world that the area touches, shifted so that this world becomes
        // the one around 0. With a width of 360, an area from 100 to 500 that begins in world 0
        // gives 100 to 500 and -260 to 140; the next would end at -220, left of -180, so the loop
        // stops. The origin moves along, which keeps the piece's place in the picture.
        const double first = world_index_of(area.xmin, world_width);
        for (int i = 0; i < most_worlds; ++i) {
            const double shift = -(first + i) * world_width;
            if (i > 0 && !(area.xmax + shift > -world_width / 2))
                break;
            pieces.push_back({area, {origin.x + shift, origin.y}});
            pieces.back().envelope.move(shift, 0);
        }
    }
}

// Needs `units_per_pixel` to be set. The areas and the world width stay, but the pieces are made
// anew, because their origins depend on the extent.
void Canvas_layer::Render_properties::set_image_extent_(const Geometry::Envelope_2D& image_extent) {
    width = Geometry::convert_value<int>(std::round(image_extent.get_width() / units_per_pixel));
    height = Geometry::convert_value<int>(std::round(image_extent.get_height() / units_per_pixel));
    device_anchor = {width * 0.5, height * 0.5};
    set_envelope_information_(std::move(envelopes), image_extent, image_extent.get_center(),
                              world_width);
}

bool Canvas_layer::Render_properties::intersects(const Geometry::Envelope_2D& envelope) const {
    // The negative border shrinks the envelope, so one that reaches into the picture by less than
    // 25.6 pixels does not count.
    const double border = -25.6 * units_per_pixel;
    return extent.is_intersecting(envelope.get_inflated(border, border)) &&
           std::ranges::any_of(envelopes,
                               [&](const auto& area) { return area.is_intersecting(envelope); });
}

// Lets a request that has not started yet take the place of itself and a later one. On false
// nothing has been changed, and the later one has to be drawn on its own.
bool Canvas_layer::Render_properties::merge_(const Render_properties& later) {
    if (state_ != State::created || sandwich->slice_count() != later.sandwich->slice_count())
        return false;
    std::vector<Geometry::Envelope_2D> areas;
    const double least_size = 128 * units_per_pixel;
    // `area` is a copy, as intersect() cuts it to the new picture. What is left is kept if it is
    // larger than 128 pixels both ways and not inside a single one of the new areas.
    for (Geometry::Envelope_2D area : envelopes) {
        const auto is_covered = [&area](const auto& other) { return other.contains(area); };
        if (area.intersect(later.extent) && area.get_width() > least_size &&
            area.get_height() > least_size && std::ranges::none_of(later.envelopes, is_covered))
            areas.push_back(area);
    }
    areas.insert(areas.end(), later.envelopes.begin(), later.envelopes.end());
    // From three quarters of the picture on, one area for all of it replaces the many.
    if (total_area(areas) >= 0.75 * total_area({&later.extent, 1}))
        areas = {later.extent};

    width = later.width;
    height = later.height;
    device_anchor = later.device_anchor;
    time_extent = later.time_extent;
    sandwich = later.sandwich;
    set_envelope_information_(std::move(areas), later.extent, later.origin, later.world_width);
    return true;
}

Image_sandwich::Image_sandwich(std::span<const float> opacities, bool shows_progress)
    : shows_progress_(shows_progress) {
    for (const float opacity : opacities)
        slices_.push_back({opacity});
}

int Image_sandwich::set_image_slice(Bitmap_ptr image, std::size_t index, bool partial) {
    Slice& slice = slices_.at(index);
    // Without an image there is nothing partial: the slice then becomes final and empty. A partial
    // image is copied, so that opacity and merging do not change the bitmap that the caller still
    // holds; a final one is changed in place.
    partial = partial && image;
    if (partial)
        image = copy_of_slice(*image);
    if (image && slice.opacity < 1)
        apply_opacity(*image, slice.opacity);

    const std::lock_guard lock(mutex_);
    slice.image = std::move(image);
    slice.is_final = !partial;
    if (partial) {
        // Makes the slices take turns. If A delivers a snapshot, the others are told to skip their
        // next one. If B delivers while it is marked, only its own mark goes, and A is not marked
        // in return.
        const bool was_skipped = slice.skip_next_snapshot;
        for (Slice& other : slices_)
            other.skip_next_snapshot |= !was_skipped;
        slice.skip_next_snapshot = false;
    }
    // Tells the caller how many slices are not final yet; 0 means that the picture is complete.
    return merge_adjacent_();
}

Image_sandwich::Bitmap_ptr Image_sandwich::take_image_below(std::size_t index) {
    const std::lock_guard lock(mutex_);
    // A slice that draws on the image below it would have its opacity applied to that image too,
    // so it must be opaque.
    if (shows_progress_ || slices_.at(index).opacity < 1)
        return nullptr;
    // Looks downwards from the slice below, past final slices without an image, and stops at the
    // first that is not final, as that one still belongs in between. The image leaves its slice,
    // so the caller must bring it back within its own.
    while (index-- > 0 && slices_[index].is_final)
        if (slices_[index].image)
            return std::exchange(slices_[index].image, nullptr);
    return nullptr;
}

int Image_sandwich::merge_adjacent_() {
    int blocking = 0;
    Raster::Bitmap* base = nullptr;
    // Draws a run of final slices onto its lowest image. With final, final, unfinished, final, the
    // second goes onto the first, the fourth stays apart because the third must come between them,
    // and the result is 1. Needs the lock to be held.
    for (Slice& slice : slices_) {
        if (!slice.is_final) {
            base = nullptr;
            ++blocking;
        } else if (slice.image && !base) {
            base = slice.image.get();
        } else if (slice.image) {
            draw_over(*base, *slice.image);
            slice.image.reset();
        }
    }
    return blocking;
}

bool Image_sandwich::skips_next_snapshot(std::size_t index) const {
    const std::lock_guard lock(mutex_);
    return slices_.at(index).skip_next_snapshot;
}

Image_sandwich::Bitmap_ptr Image_sandwich::get_flattened_image() const {
    const std::lock_guard lock(mutex_);
    // Once all slices are final, merge_adjacent_() has left one image, which can be given out
    // without a copy. Before that a copy is needed, or the upper slices would be painted into the
    // lowest one for good. The result is null if no slice has an image.
    const bool complete = std::ranges::all_of(slices_, &Slice::is_final);
    Bitmap_ptr flat;
    for (const Slice& slice : slices_) {
        if (slice.image && !flat)
            flat = complete ? slice.image : copy_of_slice(*slice.image);
        else if (slice.image)
            draw_over(*flat, *slice.image);
    }
    return flat;
}

} // namespace Vorl_runtimecore::Map_renderer
