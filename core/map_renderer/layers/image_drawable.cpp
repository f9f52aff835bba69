#include "core/map_renderer/layers/image_drawable.h"

#include "core/common/exception.h"
#include "core/hal/device.h"
#include "core/map_renderer/layers/former_images.h"
#include "core/map_renderer/layers/opacity_pass.h"
#include "core/map_renderer/layers/picture_part.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Image_container = Image_drawable::Image_container;
using Chunks = Image_container::Chunks;
using Geometry::Envelope_2D;

constexpr double nearly_all = 0.9; // of a view
constexpr double all = 0.999;

// What a frame draws chunks with.
struct Brush {
    HAL::Device_ptr device;
    HAL::Tex_quad_shader_program& program;
    Geometry::Point_2D origin;
    float opacity;

    void draw(Image_container::Chunk& chunk, HAL::Texture_sampling_mode mode, float share,
              const Envelope_2D& part) const {
        const auto& texture = chunk.texturize(device);
        if (texture && share > 0)
            draw_picture_part(device, program, texture, chunk.coverage,
                              opacity * share * chunk.fader.opacity(), mode, chunk.extent, part,
                              origin);
    }
};

// How many times as large as another one a symbol may be before one sees the difference.
constexpr double hardly_seen = 1.5;

// Whether the image, drawn ahead, takes the other's place. Not that of one which shows symbols of
// the same size in finer pixels, nor where the other is for a much wider or narrower view.
bool replaces(const Image_container& image, const Image_container& other) {
    constexpr double step = 2.5;

    const double larger = other.symbol_resolution() / image.symbol_resolution();
    return other.resolution() < image.resolution() ? larger > hardly_seen : larger < step;
}

// Of those that replace what lies beneath them, the ones that will show as they are.
Chunks finished_chunks(const HAL::Device_ptr& device, const Chunks& chunks) {
    Chunks finished;
    std::ranges::copy_if(chunks, std::back_inserter(finished), [&](const auto& chunk) {
        return chunk->level == 0 && chunk->texturize(device) && !chunk->is_fading();
    });
    return finished;
}

// Where the `other` chunks are, these have only that opacity. Returns whether any is still fading
// in.
bool draw_chunks(const Brush& brush, const Chunks& chunks, HAL::Texture_sampling_mode mode,
                 const Chunks& other = {}, float opacity = 1) {
    for (const auto& chunk : chunks) {
        std::vector<Envelope_2D> free = {chunk->extent};
        for (std::size_t i = 0; i < other.size() && opacity < 1; ++i) {
            std::vector<Envelope_2D> rest;
            for (const Envelope_2D& box : free)
                std::ranges::copy(boxes_around(other[i]->extent, box), std::back_inserter(rest));
            free = std::move(rest);
            if (Envelope_2D shared = other[i]->extent; shared.intersect(chunk->extent))
                brush.draw(*chunk, mode, opacity, shared);
        }
        for (const Envelope_2D& box : free)
            brush.draw(*chunk, mode, 1, box);
    }
    return std::ranges::any_of(chunks, &Image_container::Chunk::is_fading);
}

} // namespace

// What a frame shows of an image, and of those that it will replace.
struct Image_drawable::Image_in_frame {
    Chunks around; // the other two
    Chunks former;
    Chunks current;
    bool is_sharp = false;
    double turned_resolution = 0; // of an image that is turned but not scaled

    bool is_empty() const { return around.empty() && former.empty() && current.empty(); }

    void fit_pixels(const Image_container& image, const Display_properties& display) {
        if (!is_same_resolution(image.resolution(), display.units_per_pixel()))
            return;
        is_sharp = std::fmod(display.rotation(), 90) == 0;
        if (!is_sharp)
            turned_resolution = image.resolution();
    }
};

// What was drawn last.
struct Image_drawable::Frame {
    Render_properties_ptr properties;
    double resolution;
    double rotation;
    double filled; // share of the view
    std::vector<Image_in_frame> images;
    float former_share = 0; // the rest is the current image's

    void step_fades() const {
        for (const Image_in_frame& image : images)
            for (const Chunks* chunks : {&image.around, &image.former, &image.current})
                for (const auto& chunk : *chunks)
                    chunk->fader.step();
    }
};

// A pointer to the map is declared before the lock throughout: as the last one it destroys the
// map, which unbinds this drawable.

bool Image_drawable::set_image(const Raster::Bitmap& bitmap, const Geometry::Envelope_2D& extent,
                               double resolution, bool shares_memory) {
    auto container = Image_container::create(extent, resolution, 1);
    if (!container)
        return false;
    const bool complete = container->create_chunks(bitmap, shares_memory);
    {
        const auto map = drawable_map_();
        const std::lock_guard lock(image_mutex_);
        release_containers_(map.get());
        current_ = std::move(container);
        awaited_ = false;
    }
    set_drawable_dirty_();
    return complete;
}

bool Image_drawable::clear_image() {
    if (!release_image_container_(drawable_map_()))
        return false;
    set_drawable_dirty_();
    return true;
}

void Image_drawable::initialize_image_container_(const Geometry::Envelope_2D& extent,
                                                 double resolution) {
    const auto map = drawable_map_();
    const std::lock_guard lock(image_mutex_);
    const bool rescaled = current_ && !are_nearly_equal(current_->resolution(), resolution);
    std::vector<std::shared_ptr<Image_container>> dropped;
    if (rescaled && previous_ && current_->is_partial()) {
        dropped.push_back(std::move(current_)); // the older one has all layers
    } else if (rescaled && previous_ && frame_ &&
               current_->resolution() > previous_->resolution() &&
               is_too_coarse_(*current_, frame_->resolution)) {
        // A zoom out goes on that has yet to reach it, and the older one is what shows.
        dropped = add_wider_image_(std::move(current_), previous_->resolution());
    } else if (rescaled && !current_->is_empty()) {
        // The older one may be all that fills the window, if the map zooms out before it has shown
        // the current.
        dropped = keep_former_image_(std::move(previous_));
        previous_ = std::move(current_);
    }
    for (const auto& image : dropped)
        image->dispose_chunks(map.get());
    // What replaces an older picture shows at once: half of each would be darker than either.
    const bool replaces = rescaled || previous_ || awaited_ || !wider_.empty();
    auto container = Image_container::create(extent, resolution, replaces ? 1 : 0);
    if (current_) {
        if (container)
            container->take_chunks_from(*current_);
        current_->dispose_chunks(map.get());
    }
    current_ = std::move(container);
}

bool Image_drawable::merge_image_(const Raster::Bitmap& bitmap, const Geometry::Envelope_2D& extent,
                                  double resolution, std::span<const Geometry::Envelope_2D> dirty,
                                  int level, double symbol_scale) {
    const auto map = drawable_map_();
    std::unique_lock lock(image_mutex_);
    const auto fits = [&] {
        return map && current_ && are_nearly_equal(current_->resolution(), resolution);
    };
    if (!fits())
        return false;
    const auto cutter = current_;
    lock.unlock(); // the pulse must not wait for all those pixels
    auto chunks = cutter->cut_chunks(bitmap, {extent.xmin, extent.ymin}, dirty, level);
    lock.lock();
    const bool complete = fits() && current_->merge_chunks(*map, chunks, level);
    if (complete)
        current_->symbol_scale = symbol_scale;
    if (complete && level == 0)
        awaited_ = false;
    last_fade_step_.restart();
    lock.unlock();
    set_drawable_dirty_();
    return complete;
}

Image_drawable::Images Image_drawable::Images::share() const {
    return {lower ? lower->share() : nullptr, upper ? upper->share() : nullptr};
}

Image_drawable::Images Image_drawable::share_images_() const {
    const std::lock_guard lock(image_mutex_);
    return Images{previous_, current_}.share();
}

void Image_drawable::follow_(const Image_drawable& former) {
    std::unique_lock lock(former.image_mutex_);
    const std::shared_ptr<const Frame> last = former.frame_;
    lock.unlock();
    const std::lock_guard own_lock(image_mutex_);
    if (last && (!frame_ || frame_->filled < last->filled))
        frame_ = std::make_shared<Frame>(
            Frame{nullptr, last->resolution, last->rotation, last->filled, {}});
}

void Image_drawable::invalidate_chunks_(const Geometry::Envelope_2D& area) {
    const std::lock_guard lock(image_mutex_);
    if (current_)
        current_->invalidate_chunks(area);
}

bool Image_drawable::release_image_container_(const std::shared_ptr<Map>& map) {
    awaited_ = false;
    const std::lock_guard lock(image_mutex_);
    const bool had_image = map && release_containers_(map.get());
    frame_.reset();
    return had_image;
}

bool Image_drawable::release_containers_(Map* map) {
    const bool had_image = current_ || previous_;
    for (auto* slot : {&previous_, &current_})
        if (const auto container = std::move(*slot))
            container->dispose_chunks(map);
    for (const auto& container : std::exchange(wider_, {}))
        container->dispose_chunks(map);
    redraw_ = fading_ = false;
    return had_image;
}

void Image_drawable::forget_wider_images_() {
    outdate_images_();
    drop_outdated_images_();
}

void Image_drawable::outdate_images_() {
    const std::lock_guard lock(image_mutex_);
    for (const auto& container : {current_, previous_})
        if (container)
            container->is_outdated = true;
    for (const auto& container : wider_)
        container->is_outdated = true;
}

void Image_drawable::drop_outdated_images_() {
    const auto map = drawable_map_();
    const std::lock_guard lock(image_mutex_);
    std::erase_if(wider_, [&](const auto& container) {
        if (container->is_outdated)
            container->dispose_chunks(map.get());
        return container->is_outdated;
    });
}

// While a zoom out has not come half the way to an image that was made for its end, what the former
// one shows has more nearly its right size. So the new one only surrounds it at first.
float Image_drawable::former_opacity_(const Display_properties& display) const {
    constexpr double fade_begin = 0.4; // shares of the way
    constexpr double fade_end = 0.6;

    if (!previous_ || previous_->is_empty())
        return 0;
    if (!display.is_animating() && !display.is_interacting())
        return 0;
    const double begin = previous_->symbol_resolution();
    const double end = current_->symbol_resolution();
    if (begin >= end || is_same_resolution(begin, end))
        return 0;
    const double covered = std::log(display.units_per_pixel() / begin) / std::log(end / begin);
    return float(std::clamp((fade_end - covered) / (fade_end - fade_begin), 0.0, 1.0));
}

// Once the current image hides the former one, or takes its place.
std::vector<std::shared_ptr<Image_container>>
Image_drawable::keep_former_image_(std::shared_ptr<Image_container> former) {
    constexpr double least_step = 8; // from one to the next

    std::vector<std::shared_ptr<Image_container>> dropped;
    const auto is_useless = [this](const auto& image) {
        return image->resolution() <= current_->resolution() ||
               !image->extent().is_intersecting(current_->extent());
    };
    std::ranges::copy_if(wider_, std::back_inserter(dropped), is_useless);
    std::erase_if(wider_, is_useless);
    if (!former)
        return dropped;
    if (former->is_outdated || former->resolution() <= current_->resolution() ||
        is_same_resolution(former->symbol_resolution(), current_->symbol_resolution()) ||
        (!wider_.empty() && former->resolution() * least_step > wider_.back()->resolution())) {
        dropped.push_back(std::move(former));
        return dropped;
    }
    wider_.push_back(std::move(former));
    drop_widest_image_(dropped);
    return dropped;
}

// Returns those whose place it takes: one that shows less at nearly the same resolution has had its
// time, or one that the map has zoomed out of.
std::vector<std::shared_ptr<Image_container>>
Image_drawable::add_wider_image_(std::shared_ptr<Image_container> image, double shown_resolution) {
    std::vector<std::shared_ptr<Image_container>> dropped;
    const auto is_replaced = [&](const auto& other) {
        const double ratio = other->symbol_resolution() / image->symbol_resolution();
        return (ratio > 0.5 && ratio < 2) || other->resolution() <= shown_resolution;
    };
    std::ranges::copy_if(wider_, std::back_inserter(dropped), is_replaced);
    std::erase_if(wider_, is_replaced);
    insert_wider_image_(std::move(image), dropped);
    return dropped;
}

void Image_drawable::insert_wider_image_(std::shared_ptr<Image_container> image,
                                         std::vector<std::shared_ptr<Image_container>>& dropped) {
    const auto is_coarser = [&](const auto& other) {
        return other->resolution() > image->resolution();
    };
    wider_.insert(std::ranges::find_if_not(wider_, is_coarser), image);
    drop_widest_image_(dropped);
}

void Image_drawable::drop_widest_image_(std::vector<std::shared_ptr<Image_container>>& dropped) {
    constexpr std::size_t most = 3;

    if (wider_.size() > most) {
        dropped.push_back(std::move(wider_.front()));
        wider_.erase(wider_.begin());
    }
}

void Image_drawable::keep_wider_image_(const Raster::Bitmap& bitmap,
                                       const Geometry::Envelope_2D& extent, double resolution,
                                       double symbol_scale, const std::stop_token& canceled) {
    const auto image = Image_container::create(extent, resolution, 1);
    if (!image || !image->create_chunks(bitmap))
        return;
    image->symbol_scale = symbol_scale;
    const auto map = drawable_map_();
    const std::lock_guard lock(image_mutex_);
    if (canceled.stop_requested() || !map || !current_ || current_->resolution() >= resolution)
        return;
    std::vector<std::shared_ptr<Image_container>> dropped;
    const auto is_replaced = [&](const auto& other) {
        return other->resolution() <= current_->resolution() || replaces(*image, *other);
    };
    std::ranges::copy_if(wider_, std::back_inserter(dropped), is_replaced);
    std::erase_if(wider_, is_replaced);
    insert_wider_image_(image, dropped);
    for (const auto& other : dropped)
        other->dispose_chunks(map.get());
}

bool Image_drawable::has_wider_image_(const Geometry::Envelope_2D& view,
                                      double symbol_resolution) const {
    const std::lock_guard lock(image_mutex_);
    return std::ranges::any_of(wider_, [&](const auto& image) {
        const double larger = image->symbol_resolution() / symbol_resolution;
        return !image->is_outdated && larger < hardly_seen && larger > 1 / hardly_seen &&
               image->covered_share(view) > nearly_all;
    });
}

bool Image_drawable::is_ahead_of_(const Geometry::Envelope_2D& view, double resolution) const {
    const std::lock_guard lock(image_mutex_);
    return previous_ && current_ && !current_->is_empty() && current_->resolution() < resolution &&
           current_->covered_share(view) < all;
}

bool Image_drawable::is_too_coarse_(const Image_container& image, double resolution) const {
    return image.symbol_resolution() > most_enlarged_() * resolution;
}

// How much of the view the fullest image fills that has all layers and is not too coarse for it.
double Image_drawable::filled_share_(const Display_properties& display,
                                     const Image_succession* succession) const {
    const Envelope_2D view = display.visible_bounds();
    double share = 0;
    const auto add = [&](const std::shared_ptr<Image_container>& image) {
        if (image && !is_too_coarse_(*image, display.units_per_pixel()))
            share = std::max(share, image->covered_share(view));
    };
    if (succession) {
        for (const auto& [lower, upper] : succession->former()->images()) {
            add(lower);
            add(upper);
        }
        return share;
    }
    if (current_ && !(previous_ && current_->is_partial()))
        add(current_);
    add(previous_);
    std::ranges::for_each(wider_, add);
    return share;
}

bool Image_drawable::lacks_image_for_(const Display_properties& display,
                                      const Image_succession* succession) const {
    constexpr double hardly_any = 0.1; // of a view

    const std::lock_guard lock(image_mutex_);
    if (!frame_)
        return false;
    const double filled = filled_share_(display, succession);
    if (filled >= std::min(frame_->filled, nearly_all))
        return false;
    const bool has_only_moved = is_same_resolution(frame_->resolution, display.units_per_pixel()) &&
                                frame_->rotation == display.rotation();
    const bool is_at_rest = !display.is_animating() && !display.is_interacting();
    return !has_only_moved || (is_at_rest && filled < hardly_any);
}

// The finest that nearly fills the view, and has more of it than is `covered`.
std::shared_ptr<Image_drawable::Image_container>
Image_drawable::wider_image_for_(const Geometry::Envelope_2D& view, double resolution,
                                 double covered) const {
    std::shared_ptr<Image_container> best;
    for (auto image = wider_.rbegin(); image != wider_.rend(); ++image) {
        if ((best && covered > nearly_all) || is_too_coarse_(**image, resolution))
            break;
        if (const double share = (*image)->covered_share(view); share > covered) {
            covered = share;
            best = *image;
        }
    }
    return best;
}

int Image_drawable::get_image_status_(double resolution,
                                      const Geometry::Envelope_2D& extent) const {
    const std::lock_guard lock(image_mutex_);
    if (!current_)
        return -1;
    const Geometry::Envelope_2D& own = current_->extent();
    const bool same_extent =
        are_nearly_equal(extent.xmin, own.xmin) && are_nearly_equal(extent.ymin, own.ymin) &&
        are_nearly_equal(extent.xmax, own.xmax) && are_nearly_equal(extent.ymax, own.ymax);
    return (are_nearly_equal(current_->resolution(), resolution) ? 0 : resolution_differs) |
           (same_extent ? 0 : extent_differs);
}

Geometry::Envelope_2D Image_drawable::image_extent_() const {
    const std::lock_guard lock(image_mutex_);
    return current_ ? current_->extent() : Geometry::Envelope_2D{};
}

// Takes the wider image alone while the others are small in the view and their symbols further from
// the right size than its own, or were made for one so far away that their symbols are giants.
Image_drawable::Image_in_frame
Image_drawable::own_image_in_frame_(const Display_properties& display,
                                    const Geometry::Envelope_2D& view, float& former_share) {
    constexpr double small = 0.5;
    constexpr double much_enlarged = 2.5;

    const double resolution = display.units_per_pixel();
    Image_in_frame frame;
    if (current_) {
        const bool fades_from_now = current_->has_fades_ahead();
        if (fades_from_now) {
            fading_ = true;
            last_fade_step_.restart();
        }
        frame.current = current_->begin_frame(view);
        frame.fit_pixels(*current_, display);
        former_share = former_opacity_(display);
        if (current_->is_complete() && !fades_from_now && former_share == 0 &&
            !is_too_coarse_(*current_, resolution) &&
            (!previous_ || current_->covered_share(view) >= all))
            keep_former_image_(std::move(previous_));
    }
    if (previous_)
        frame.former = previous_->begin_frame(view);
    if (current_ && is_too_coarse_(*current_, resolution))
        frame.current.clear();
    if (previous_ && is_too_coarse_(*previous_, resolution))
        frame.former.clear();

    if (wider_.empty())
        return frame;
    double covered = 0;
    double shrunk = 0; // how many times, of the image that covers most
    double coarsest = std::numeric_limits<double>::infinity();
    for (const auto& image : {current_, previous_}) {
        if (!image || image->is_empty())
            continue;
        if (image->symbol_resolution() > much_enlarged * resolution)
            coarsest = std::min(coarsest, image->symbol_resolution());
        else if (const double share = image->covered_share(view); share > covered) {
            covered = share;
            shrunk = resolution / image->symbol_resolution();
        }
    }
    const auto wider = covered < all ? wider_image_for_(view, resolution, covered) : nullptr;
    if (wider && wider->symbol_resolution() < coarsest) {
        const double enlarged = wider->symbol_resolution() / resolution;
        if (covered == 0 || (covered < small && enlarged <= shrunk)) {
            frame = {};
            former_share = 0;
        }
        frame.around = wider->begin_frame(view);
    }
    return frame;
}

std::shared_ptr<const Image_drawable::Frame>
Image_drawable::choose_images_(const Display_properties& display,
                               const Render_properties_ptr& properties) {
    const Geometry::Envelope_2D view = display.visible_bounds();
    const double resolution = display.units_per_pixel();
    const auto* const succession = dynamic_cast<const Image_succession*>(properties.get());
    const auto frame = std::make_shared<Frame>(
        Frame{properties, resolution, display.rotation(), filled_share_(display, succession), {}});
    if (!succession) {
        frame->images.push_back(own_image_in_frame_(display, view, frame->former_share));
    } else if (succession->is_topmost()) {
        for (const auto& [lower, upper] : succession->former()->images()) {
            Image_in_frame& image = frame->images.emplace_back();
            if (lower && !is_too_coarse_(*lower, resolution))
                image.former = lower->begin_frame(view);
            if (upper && !is_too_coarse_(*upper, resolution)) {
                image.current = upper->begin_frame(view);
                image.fit_pixels(*upper, display);
            }
        }
    }
    std::erase_if(frame->images, &Image_in_frame::is_empty);
    return frame;
}

void Image_drawable::draw_(const HAL::Device_ptr& device, Display_properties_ptr display,
                           float opacity, const Render_properties_ptr& properties) {
    const auto program = adjusted_program_(device);
    const auto map = drawable_map_();
    std::shared_ptr<const Frame> frame;
    if (program) {
        const std::lock_guard lock(image_mutex_);
        if (frame_ && properties && frame_->properties == properties &&
            !Image_succession::former_of(properties))
            frame_->step_fades();
        else
            frame_ = choose_images_(*display, properties);
        frame = frame_;
    }
    if (!frame || frame->images.empty()) {
        note_fade_(false);
        return;
    }
    const std::vector<Image_in_frame>& images = frame->images;
    const float former_share = frame->former_share;

    display = display->with_origin_in_view();
    float matrix[16];
    display->query_model_view_proj_mat(matrix);

    const bool blends = former_share > 0 && former_share < 1;
    const bool is_single =
        images.size() == 1 && images[0].former.empty() && images[0].around.empty();
    Opacity_pass pass(device, map.get(), *display, is_single ? 1 : opacity,
                      blends ? Opacity_pass::Overlap::sum : Opacity_pass::Overlap::cover);
    if (!pass.is_ready())
        return;
    bool fading = false;
    for (const Image_in_frame& image : images) {
        const double turned = image.turned_resolution;
        if (turned > 0 && !blends)
            device->set_straight_alpha_blend_function();
        if (turned > 0 ? !program->begin_sharpened_draw(device, matrix, turned)
            : blends   ? !program->begin_draw(device, matrix, 1)
                       : !program->begin_blended_draw(device, matrix))
            return;
        using enum HAL::Texture_sampling_mode;
        const Brush brush{device, *program, display->world_origin(), is_single ? opacity : 1};
        const auto mode = image.is_sharp ? nearest : linear;
        const Chunks finished = image.former.empty() && image.around.empty()
                                    ? Chunks()
                                    : finished_chunks(device, image.current);
        if (!image.around.empty()) {
            Chunks others = finished;
            std::ranges::copy(image.former, std::back_inserter(others));
            draw_chunks(brush, image.around, linear, others, 0);
        }
        if (former_share > 0) {
            fading |= draw_chunks(brush, image.current, mode, image.former, 1 - former_share);
            fading |= draw_chunks(brush, image.former, linear, image.current, former_share);
        } else {
            fading |= draw_chunks(brush, image.former, linear, finished, 0);
            fading |= draw_chunks(brush, image.current, mode);
        }
        program->finish_draw(device);
    }
    device->set_enable_blending(true);
    pass.finish();
    note_fade_(fading);
}

void Image_drawable::note_fade_(bool fading) {
    const std::lock_guard lock(image_mutex_);
    redraw_ = fading_ = fading;
    if (fading)
        last_fade_step_.restart();
}

bool Image_drawable::is_fading_() {
    constexpr double longest_wait = 1; // seconds from one frame to the next

    const std::lock_guard lock(image_mutex_);
    if (last_fade_step_.elapsed() < longest_wait)
        return fading_ || (current_ && current_->has_fades_ahead());
    if (current_)
        current_->skip_fades_ahead();
    return false;
}

bool Image_drawable::init_graphics_hardware_resources_(const HAL::Device_ptr& device) {
    return adjusted_program_(device) != nullptr;
}

void Image_drawable::release_graphics_hardware_resources() {
    awaited_ = false;
    const std::lock_guard lock(image_mutex_);
    release_containers_(nullptr);
    frame_.reset();
    release_program_();
}

std::shared_ptr<Map> Image_drawable::drawable_map_() const {
    const std::lock_guard lock(image_mutex_);
    return image_map_.lock();
}

void Image_drawable::bind_drawable_to_map_(const std::shared_ptr<Map>& map) {
    const auto present = drawable_map_();
    if (present && present != map)
        throw Common::Internal_error_exception("Drawable is bound to another map.",
                                               Common::Library::map_renderer);
    const std::lock_guard lock(image_mutex_);
    image_map_ = map;
    ++image_binding_count_;
}

void Image_drawable::lock_drawable_to_map_binding_() {
    const std::lock_guard lock(image_mutex_);
    ++image_binding_count_;
}

void Image_drawable::unlock_drawable_to_map_binding_() {
    std::unique_lock lock(image_mutex_);
    if (image_binding_count_ == 0 || --image_binding_count_ > 0)
        return;
    const auto map = std::exchange(image_map_, {}).lock();
    lock.unlock();
    if (auto program = release_program_(); map)
        map->dispose_gpresource(std::move(program));
    on_remove_from_map_(map);
}

} // namespace Vorl_runtimecore::Map_renderer
