#pragma once

#include "core/map_renderer/canvas/cancelable.h"
#include "core/map_renderer/canvas/canvas_layer.h"

#include <stop_token>

namespace Vorl_runtimecore::Map_renderer {

// These properties describe one pass: the drawing of some areas of the map, by a group of canvas
// layers, into one north-up image. Once it has begun, only its state and its sandwich change.
class Canvas_layer::Render_properties final : public Cancelable {
public:
    class Image_sandwich;

    enum class State { created, drawing, canceled, finished };

    // An area moved into copy 0 of the world, and the pass's origin moved with it.
    struct Piece {
        Geometry::Envelope_2D envelope;
        Geometry::Point_2D world_anchor;
    };

    // Sets those four members, and the pieces.
    void set_envelope_information_(std::vector<Geometry::Envelope_2D> areas,
                                   const Geometry::Envelope_2D& image_extent,
                                   Geometry::Point_2D image_origin, double width_of_world);

    // Makes the image cover just that extent at the pass's resolution, the origin in its middle.
    void set_image_extent_(const Geometry::Envelope_2D& image_extent);

    // Whether it draws something that matters to a view of `envelope`.
    bool intersects(const Geometry::Envelope_2D& envelope) const;

    // Becomes a pass that does the work of both, within the extent of the `later`, whose sandwich
    // it takes. False, and no change, if it has begun or has another number of layers.
    bool merge_(const Render_properties& later);

    State state() const { return state_; }
    bool canceled() const override { return state_ == State::canceled; }
    bool is_over() const { return state_ >= State::canceled; }

    // Tells of its cancellation.
    std::stop_token stop_token() const { return stop_.get_token(); }

    // These have no effect on a pass that is over.
    void begin() { advance_(State::drawing); }
    void cancel() {
        advance_(State::canceled);
        stop_.request_stop();
    }
    void finish() { advance_(State::finished); }

    double rotation = 0;                          // of the view
    double units_per_pixel = Geometry::quiet_nan; // of the image
    double scale = Geometry::quiet_nan;
    double symbol_scale = 1; // less than 1 for an image that will first show enlarged
    double detail = 1;       // the image's pixels along one that is to show
    Spatial_reference_ptr spatial_reference;
    Values::Time_extent time_extent;

    int width = 0; // pixels
    int height = 0;
    Geometry::Point_2D device_anchor{Geometry::quiet_nan, Geometry::quiet_nan}; // shows the origin

    std::vector<Geometry::Envelope_2D> envelopes; // the areas to draw
    Geometry::Envelope_2D extent;                 // of the image
    Geometry::Point_2D origin{};
    double world_width = Geometry::quiet_nan; // positive if the world wraps around
    std::vector<Piece> pieces;

    std::shared_ptr<Image_sandwich> sandwich;
    // Set by a layer whose data cannot be read just now. It has the map draw anew once they can.
    std::atomic<bool> lacks_data = false;

    bool merge_into_image = false; // else the result replaces the image that shows
    bool is_for_later = false;     // and waits for a wider view

private:
    void advance_(State next);

    std::atomic<State> state_ = State::created;
    std::stop_source stop_;
};

// The sandwich stacks the images of a pass, one slice for each layer, and melts neighbours into one
// as they arrive. For any threads; without memory it throws Internal_error_exception.
class Canvas_layer::Render_properties::Image_sandwich {
public:
    using Bitmap_ptr = std::shared_ptr<Raster::Bitmap>;

    // For each layer, from the bottom up, its opacity. All slices are pending. Only with
    // `shows_progress` may partial images be set, and what has arrived be asked for before the end.
    explicit Image_sandwich(std::span<const float> opacities, bool shows_progress = true);

    bool shows_progress() const { return shows_progress_; }

    std::size_t slice_count() const { return slices_.size(); }

    // Takes the image over, or a copy of one that is `partial`; null if nothing was drawn. Returns
    // how many slices are still pending or partial.
    int set_image_slice(Bitmap_ptr image, std::size_t index, bool partial);

    // What lies right below that slice, for its layer to draw on. It then belongs to the slice, and
    // does not show until that is set. Null if it is not final, if the slice is translucent, or if
    // the sandwich shows its progress.
    Bitmap_ptr take_image_below(std::size_t index);

    // Whether another slice has been shown since this one's last partial image.
    bool skips_next_snapshot(std::size_t index) const;

    // All that has arrived, in an image that nobody changes any more; null if there is nothing.
    Bitmap_ptr get_flattened_image() const;

private:
    struct Slice {
        float opacity = 1;
        Bitmap_ptr image{};
        bool is_final = false;
        bool skip_next_snapshot = false;
    };

    int merge_adjacent_();

    const bool shows_progress_;
    mutable std::mutex mutex_;
    std::vector<Slice> slices_;
};

} // namespace Vorl_runtimecore::Map_renderer
