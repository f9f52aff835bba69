#pragma once

#include "core/map_renderer/layers/image_drawable.h"
#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/layers/render_action_tester.h"
#include "core/raster/codecs.h"

#include <algorithm>
#include <cstdint>

namespace Vorl_runtimecore::Map_renderer {

// Shows one picture for the whole view, which a host fetches for it once the view has come to
// rest. Until the next one arrives, the last is shown wherever its extent falls.
//
// The public operations that are not the map's are for any thread.
class Service_image_layer final : public Layer_2D, public Image_drawable {
    struct Private_key {};

public:
    enum class Layer_supports_wrap_around { no = 0, yes = 1 };

    // The host derives from one of the two classes below. It is called on a task thread, with a
    // size in pixels and an extent in map units, and answers with `set_image`.
    class Image_request_callback_base {
    public:
        virtual ~Image_request_callback_base() = default;
    };

    // For a picture with north at the top that covers the view however that is turned.
    class Image_request_callback : public Image_request_callback_base {
    public:
        virtual void request_image(int width, int height, double xmin, double ymin, double xmax,
                                   double ymax, const Values::Time_extent& time_extent) = 0;
    };

    // For a picture of the view as it is: the extent is that before turning it by `rotation`.
    class Image_request_callback_rotated : public Image_request_callback_base {
    public:
        virtual void request_image(int width, int height, double xmin, double ymin, double xmax,
                                   double ymax, double rotation,
                                   const Values::Time_extent& time_extent) = 0;
    };

    // `callback` may be null; throws Null_ptr_exception if `host` is.
    static std::shared_ptr<Service_image_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback,
           std::shared_ptr<Image_request_callback_base> host);

    Service_image_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback,
                        std::shared_ptr<Image_request_callback_base> host);

    // `supported` lists the other spatial references that the service draws in, and may be null.
    // False, and no change, without a spatial reference and for an extent without area. Throws
    // Invalid_call_exception after a success.
    bool initialize(Spatial_reference_ptr spatial_reference,
                    const Geometry::Envelope_2D& full_extent,
                    const std::vector<Spatial_reference_ptr>* supported,
                    Layer_supports_wrap_around wrap_around);

    // Has a new picture asked for even if the present one fits the view.
    void refresh() { request_state_ = Request_state::forced; }

    // While the map is animated, or dragged, a picture is asked for only once in so many seconds;
    // with 0, as at first, not until it rests.
    void set_request_intervals(double while_animating, double while_interacting) {
        tester_.set_intervals(while_animating, while_interacting);
    }

    // How large the picture may be that a service sends for one of this size: for a fine screen it
    // has twice as many rows and columns. A few bytes can claim far more.
    static std::int64_t most_pixels_in_answer(int width, int height) {
        return std::clamp(4 * std::int64_t{width} * height, std::int64_t{1} << 22,
                          Raster::max_decoded_pixel_count);
    }

    // The host's answer, an encoded picture, which is decoded on the calling thread. False without
    // bytes, which removes the present picture, and for bytes that are none, or a picture far
    // larger than any that was asked for, which keep it. One with far more pixels than the view
    // becomes as large as that.
    bool set_image(double xmin, double ymin, double xmax, double ymax, const void* bytes, int count,
                   double rotation);

    // The host's answer when it cannot get the picture: the present one stays.
    void give_up_image() { awaiting_image_ = false; }

    bool supports_wrap_around() const override { return supports_wrap_around_; }
    bool check_spatial_reference(const Spatial_reference_ptr& map_spatial_reference) override {
        return verify_spatial_reference(map_spatial_reference);
    }
    bool prepare(Render_properties_ptr& render_properties,
                 const Display_properties_ptr& display) override;
    bool processing_() override { return awaiting_image_ || drawable_dirty_; }
    void draw(const HAL::Device_ptr& device, const Render_properties_ptr& render_properties,
              const Display_properties_ptr& display) override;
    void release_graphics_hardware_resources() override;

private:
    enum class Request_state { none, unless_it_fits, forced };

    struct Image_request {
        int width;
        int height;
        Geometry::Envelope_2D extent;
        double rotation;
        Values::Time_extent time_extent;
        double shown_pixels = 0;
    };

    void on_unbind_from_map_() override;
    void set_drawable_dirty_() override { drawable_dirty_ = true; }

    void mark_request_due_();
    bool is_time_to_ask_(const Display_properties& display, bool changed);
    Image_request request_for_(const Display_properties& display) const;
    void request_unless_it_fits_(const Image_request& request);
    void call_host_(const Image_request& request);

    const std::shared_ptr<Image_request_callback_base> host_;
    std::atomic<bool> supports_wrap_around_ = false;
    std::atomic<Request_state> request_state_ = Request_state::none;
    std::atomic<bool> drawable_dirty_ = false;
    std::atomic<bool> awaiting_image_ = false;
    std::atomic<unsigned> request_count_ = 0;
    std::atomic<std::int64_t> most_pixels_ = most_pixels_in_answer(0, 0);
    std::atomic<double> shown_pixels_ = 0;

    // The pulse's.
    Render_action_tester tester_;
    double last_rotation_ = 0;
    Values::Time_extent last_time_extent_;
};

} // namespace Vorl_runtimecore::Map_renderer
