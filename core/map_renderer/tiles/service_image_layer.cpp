/*
 * Shows a single image that a host delivers on request for the visible part of the map. `prepare`
 * decides whether the present image still serves, and if not has a background task call the host.
 * The answer comes back through `set_image`, which decodes it, shrinks and turns it where needed
 * and hands it to `Image_drawable`, from where `draw` paints it. `request_state_` remembers a
 * request that was put off, so that it is made up for later, and `request_count_` lets a newer
 * request cancel an older one that has not reached the host yet.
 */
#include "core/map_renderer/tiles/service_image_layer.h"

#include "core/common/background_task.h"
#include "core/common/exception.h"
#include "core/map_renderer/canvas/spare_memory.h"
#include "core/map_renderer/view/view_math.h"
#include "core/raster/canvas.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

using Geometry::Envelope_2D;

namespace {

// Rounds up, but not for the noise in an extent that spans a whole number of pixels.
int pixels_to_cover(double length) {
    // A length of 256.00005 gives 256 and one of 256.5 gives 257. NaN is caught first, since
    // converting it to int is undefined, and the upper bound keeps the result within int.
    return std::isnan(length) ? 0 : int(std::clamp(std::ceil(length - 1e-4), 0.0, 1e9));
}

double image_resolution(const Envelope_2D& extent, int width, int height) {
    // Measured along the longer side, where rounding to whole pixels distorts the result least.
    return height < width ? extent.get_width() / width : extent.get_height() / height;
}

// Turned clockwise about its centre, in a bitmap large enough; null without memory.
std::shared_ptr<Raster::Bitmap> rotate_bitmap(const Raster::Bitmap& source, double degrees) {
    const double width = source.width(), height = source.height();
    const double sine = std::abs(std::sin(degrees * radians_per_degree));
    const double cosine = std::abs(std::cos(degrees * radians_per_degree));
    // The size of the box around the turned picture: 100 x 50 turned by 30 degrees needs 111.6 x
    // 93.3, and so 112 x 94 pixels.
    auto turned = Raster::Bitmap::create(pixels_to_cover(width * cosine + height * sine),
                                         pixels_to_cover(width * sine + height * cosine));
    if (!turned)
        return nullptr;
    Raster::Canvas canvas(*turned);
    // The shift centres the source in the larger bitmap, and the rotation is then about the
    // source's own centre, so both centres coincide.
    canvas.translate((turned->width() - width) / 2, (turned->height() - height) / 2);
    canvas.concat(Raster::Matrix::rotation(degrees, {width / 2, height / 2}));
    canvas.draw_bitmap(source, 0, 0, {.anti_alias = true, .filter_bitmap = true});
    return turned;
}

} // namespace

std::shared_ptr<Service_image_layer>
Service_image_layer::create(std::shared_ptr<Spatial_reference_status_callback> callback,
                            std::shared_ptr<Image_request_callback_base> host) {
    if (!host)
        throw Common::Null_ptr_exception("Request callback pointer must not be null.",
                                         Common::Library::map_renderer);
    return std::make_shared<Service_image_layer>(Private_key{}, std::move(callback),
                                                 std::move(host));
}

Service_image_layer::Service_image_layer(
    Private_key, std::shared_ptr<Spatial_reference_status_callback> callback,
    std::shared_ptr<Image_request_callback_base> host)
    : Layer_2D(std::move(callback), Type::service_image), host_(std::move(host)) {}

bool Service_image_layer::initialize(Spatial_reference_ptr spatial_reference,
                                     const Envelope_2D& full_extent,
                                     const std::vector<Spatial_reference_ptr>* supported,
                                     Layer_supports_wrap_around wrap_around) {
    if (is_initialized())
        throw Common::Invalid_call_exception("Layer has already been initialized!",
                                             Common::Library::map_renderer);
    // Unlike a second initialization this is no exception: the layer stays uninitialized, and the
    // call can be repeated with better values.
    if (!spatial_reference || !has_area(full_extent))
        return false;
    // Makes the first `prepare` ask for an image even if the display is idle by then.
    request_state_ = Request_state::unless_it_fits;
    set_full_extent_(full_extent);
    supports_wrap_around_ = wrap_around == Layer_supports_wrap_around::yes;
    set_spatial_reference_(std::move(spatial_reference), supported);
    set_initialized_();
    return true;
}

bool Service_image_layer::prepare(Render_properties_ptr&, const Display_properties_ptr& display) {
    const bool changed = take_dirty_();
    // Read and cleared in one step, so that an image arriving from another thread in between is
    // not lost.
    const bool image_changed = drawable_dirty_.exchange(false);
    if (!display || !is_initialized())
        return changed;
    if (!effective_visible() || !is_in_scale_range(display->scale())) {
        // A hidden layer gives up its image when memory is short. The request is then marked as
        // due, so that the image is fetched again once the layer can be seen.
        if (is_memory_short() && release_image_container_(bound_map()))
            mark_request_due_();
        return changed;
    }
    if (is_time_to_ask_(*display, changed))
        request_unless_it_fits_(request_for_(*display));
    return image_changed || changed || redraw_;
}

void Service_image_layer::mark_request_due_() {
    // Moves only from `none`, so a request that is already `forced` is not weakened. If the
    // exchange fails, something is due anyway, and no retry is needed.
    auto expected = Request_state::none;
    request_state_.compare_exchange_strong(expected, Request_state::unless_it_fits);
}

bool Service_image_layer::is_time_to_ask_(const Display_properties& display, bool changed) {
    using enum Render_action_tester::Status;
    const auto status = tester_.get_status(display, changed, is_time_aware());
    // While the view is still changing no request is sent, but it is noted as due. A later call
    // that finds the tester idle makes up for it below.
    if (status == defer || (display.is_changed() && !tester_.pending())) {
        mark_request_due_();
        return false;
    }
    return status == request || (status == idle && request_state_ != Request_state::none);
}

Service_image_layer::Image_request
Service_image_layer::request_for_(const Display_properties& display) const {
    double resolution = display.units_per_pixel();
    // A coarser resolution of the layer's own means more map units per pixel: 48 on a screen of 96
    // doubles them. A finer one than the screen's is cut down to it and changes nothing.
    if (const float own = render_pixels_per_inch(); own > 0)
        resolution = resolution * pixels_per_inch() / std::min(own, pixels_per_inch());

    Image_request request{display.width(), display.height(), {}, 0, display.time_extent()};
    // A host that can turn images gets the display's own size, an extent about the centre of the
    // view and the rotation. Another gets the upright box around the visible part, with no
    // rotation.
    if (dynamic_cast<Image_request_callback_rotated*>(host_.get())) {
        const auto center = display.display_to_map({request.width * 0.5, request.height * 0.5});
        request.extent.set_coords(center, resolution * request.width, resolution * request.height);
        request.rotation = display.rotation();
    } else {
        const Envelope_2D view = display.visible_bounds();
        request.width = pixels_to_cover(view.get_width() / resolution);
        request.height = pixels_to_cover(view.get_height() / resolution);
        // The extent is recomputed from the whole-numbered size, to keep the pixels square. A view
        // of 1000 units at 3 units per pixel needs 334 pixels, and so covers 1002 units.
        request.extent.set_coords(view.xmin, view.ymin, view.xmin + resolution * request.width,
                                  view.ymin + resolution * request.height);
    }
    const double enlargement = resolution / display.units_per_pixel();
    // Counts pixels of the screen, not of the image: 500 x 400 at twice the screen's units per
    // pixel fill 1000 x 800. `set_image` uses this to judge whether an answer is too large.
    request.shown_pixels = request.width * enlargement * request.height * enlargement;
    return request;
}

void Service_image_layer::request_unless_it_fits_(const Image_request& request) {
    const double resolution = image_resolution(request.extent, request.width, request.height);
    // The exchange must stay first in this chain, as the later conditions may be skipped but the
    // state has to be cleared in any case. Only `forced` leads to a request by itself; otherwise
    // the rotation, the time or the fit of the present image must call for one.
    const bool due = request_state_.exchange(Request_state::none) == Request_state::forced ||
                     request.rotation != last_rotation_ ||
                     (is_time_aware() && request.time_extent != last_time_extent_) ||
                     get_image_status_(resolution, request.extent) != 0;
    // Written as a negation so that it also stops NaN, which an empty view gives as 0 / 0.
    if (!due || !(resolution > Geometry::double_epsilon))
        return;
    last_rotation_ = request.rotation;
    last_time_extent_ = request.time_extent;
    // Set before the task starts, since an answer that came at once would otherwise be cleared
    // first and then marked as awaited for good.
    awaiting_image_ = true;
    // The task holds the layer only weakly, and gives way to a later one that may have passed it.
    Common::run_in_background("Service_image_layer::prepare", [weak = weak_from_this(), request,
                                                               number = ++request_count_] {
        // Locking the pointer keeps the layer alive during the call to the host. If request 8 has
        // been counted before task 7 gets here, task 7 does nothing.
        const auto layer = std::static_pointer_cast<Service_image_layer>(weak.lock());
        if (layer && layer->request_count_ == number)
            layer->call_host_(request);
    });
}

void Service_image_layer::call_host_(const Image_request& request) {
    // This and `shown_pixels_` are set before the host is called, which may answer from within the
    // call. The limit never shrinks, so a late answer to an earlier, larger request can still be
    // decoded.
    most_pixels_ =
        std::max<std::int64_t>(most_pixels_, most_pixels_in_answer(request.width, request.height));
    shown_pixels_ = request.shown_pixels;
    const auto [xmin, ymin, xmax, ymax] = request.extent;
    // The same test as in `request_for_`, in the same order, so that the host gets the kind of
    // request that was built for it. A host of neither type will not answer, so nothing is
    // awaited.
    if (auto* rotated = dynamic_cast<Image_request_callback_rotated*>(host_.get()))
        rotated->request_image(request.width, request.height, xmin, ymin, xmax, ymax,
                               request.rotation, request.time_extent);
    else if (auto* plain = dynamic_cast<Image_request_callback*>(host_.get()))
        plain->request_image(request.width, request.height, xmin, ymin, xmax, ymax,
                             request.time_extent);
    else
        awaiting_image_ = false;
}

bool Service_image_layer::set_image(double xmin, double ymin, double xmax, double ymax,
                                    const void* bytes, int count, double rotation) {
    bool shown = false;
    if (!bytes || count <= 0) {
        clear_image();
    } else if (auto bitmap =
                   Raster::decode_image(
                       {static_cast<const std::uint8_t*>(bytes), std::size_t(count)}, most_pixels_)
                       .bitmap) {
        // With 1,000,000 pixels on the screen an image of 2,100,000 is scaled down, while one of
        // 1,900,000 is left as it is. A count of 0 means that no request has set it.
        if (const double shown = shown_pixels_;
            double(bitmap->width()) * bitmap->height() > 2 * shown && shown > 0)
            scale_down(bitmap, shown);
        Envelope_2D extent{xmin, ymin, xmax, ymax};
        // Computed after any scaling, so that it matches the bitmap that is kept.
        const double resolution = image_resolution(extent, bitmap->width(), bitmap->height());
        // Turning enlarges the bitmap, so the extent grows about the same centre: 100 x 50 pixels
        // at 10 units, turned by 90 degrees, cover 500 x 1000 units. Without memory the bitmap
        // becomes null, and the result is false.
        if (rotation != 0 && (bitmap = rotate_bitmap(*bitmap, rotation)))
            extent.set_coords(extent.get_center(), bitmap->width() * resolution,
                              bitmap->height() * resolution);
        shown = bitmap && Image_drawable::set_image(*bitmap, extent, resolution, true);
    }
    note_end_of_heavy_work();
    // Cleared for an empty or undecodable answer too, as the host has replied in either case.
    awaiting_image_ = false;
    return shown;
}

void Service_image_layer::draw(const HAL::Device_ptr& device, const Render_properties_ptr&,
                               const Display_properties_ptr& display) {
    // The same conditions as in `prepare`, so a layer for which no image is requested is not drawn
    // either.
    if (display && effective_visible() && is_in_scale_range(display->scale()))
        draw_(device, display, effective_opacity());
}

void Service_image_layer::release_graphics_hardware_resources() {
    Image_drawable::release_graphics_hardware_resources();
    // Lets the next suitable `prepare` check whether the image still serves, even if the view has
    // not moved.
    mark_request_due_();
}

void Service_image_layer::on_unbind_from_map_() {
    // The image is released while the map is passed along, and the request is marked as due so
    // that a later binding starts by asking again.
    release_image_container_(bound_map());
    mark_request_due_();
}

} // namespace Vorl_runtimecore::Map_renderer
