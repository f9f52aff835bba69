#pragma once

#include "core/cim_rasterizer/color_rgba.h"
#include "core/geometry/model/envelope_2d.h"
#include "core/map_renderer/view/selection_glow.h"
#include "core/map_renderer/view/support.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Raster {
class Bitmap;
}

namespace Vorl_runtimecore::Map_renderer {

// What every layer has, however it draws: identity, spatial reference, visibility, opacity and
// scale range. A virtual base of its subclasses.
//
// One thread at a time changes a layer, usually the GUI thread; any thread may read it.
class Layer {
public:
    // Other layers pass numbers of their own.
    enum class Type : std::int32_t {
        unknown = 0,
        grid = 1,
        service_image = 2,
        canvas = 3,
        tile_2D = 1029,
        group = 1030,
    };

    // How the layer's spatial reference suits the map's.
    enum class Spatial_reference_status : std::int32_t {
        unset = -2,   // the layer has not been told its own yet
        pending = -1, // not compared yet
        unsupported = 0,
        any = 1,       // it has none, and takes the map's
        supported = 2, // the map's is another that it can draw in
        equivalent = 3,
    };

    class Spatial_reference_status_callback {
    public:
        virtual ~Spatial_reference_status_callback() = default;

        // Once, on the thread that verifies, with no lock of the layer held.
        virtual void callback(Spatial_reference_status status) = 0;
    };

    Layer(const Layer&) = delete;
    Layer& operator=(const Layer&) = delete;
    virtual ~Layer() = default;

    // Unique in the process, but for the copies in snapshots.
    int id() const { return id_; }
    Type layer_type() const { return type_; }

    // Whether the layer's own `initialize` has run.
    bool is_initialized() const { return initialized_; }

    // Whether its owner has given up initialising it. A map then takes nothing from it.
    bool has_failed() const { return failed_; }
    void set_failed(bool failed) { failed_ = failed; }

    std::string name() const;
    void set_name(std::string name);

    // The layer's own values. Opacity is clamped to 0..1. Scales are denominators, so the minimum
    // scale is the larger number; one that is not positive is no limit.
    bool visible() const { return visible_; }
    float opacity() const { return opacity_; }
    double minimum_scale() const { return minimum_scale_; }
    double maximum_scale() const { return maximum_scale_; }
    virtual void set_visible(bool visible);
    virtual void set_opacity(float opacity);
    virtual void set_minimum_scale(double scale);
    virtual void set_maximum_scale(double scale);

    // Combined with those of the enclosing groups. Of two scale limits the tighter holds.
    bool effective_visible() const { return visible_ && group_visible_ && effective_opacity() > 0; }
    float effective_opacity() const { return opacity_ * group_opacity_; }
    double effective_minimum_scale() const;
    double effective_maximum_scale() const;

    // Within the effective limits, these included.
    bool is_in_scale_range(double scale) const;

    // For the enclosing group, to hand down its effective values.
    virtual void set_group_visible_(bool visible);
    virtual void set_group_opacity_(float opacity);
    virtual void set_group_minimum_scale_(double scale);
    virtual void set_group_maximum_scale_(double scale);

    // For a layer that leaves its group; calls none of its hooks.
    virtual void reset_group_values_();

    // May be null.
    Spatial_reference_ptr spatial_reference() const;
    Spatial_reference_status spatial_reference_status() const { return status_; }

    // `supported` lists the others it can draw in, and may be null. The status becomes pending.
    void set_spatial_reference_(Spatial_reference_ptr spatial_reference,
                                const std::vector<Spatial_reference_ptr>* supported);

    // For a layer that decides its status itself.
    void set_spatial_reference_(Spatial_reference_ptr spatial_reference,
                                Spatial_reference_status status);

    // Settles a pending status, and says whether the layer can draw in the map.
    virtual bool verify_spatial_reference(const Spatial_reference_ptr& map_spatial_reference);

    // A map takes these three from the layer that gives it its spatial reference. They are called
    // with the map's mutex held.

    // The extent of the data; by default what `set_full_extent_` was given, unless that is empty.
    virtual std::optional<Geometry::Envelope_2D> full_extent() const;

    // What to show first; may be empty.
    Geometry::Envelope_2D initial_extent() const;
    void set_initial_extent(const Geometry::Envelope_2D& extent);

    // For a layer of tiles, the map units per pixel of its last level of detail.
    virtual std::optional<double> finest_resolution() const { return std::nullopt; }

    virtual std::string legend_json() const;
    virtual void set_legend_json(std::string json);
    virtual std::shared_ptr<const HAL::Image_ARGB_32> thumbnail() const;
    virtual void set_thumbnail(std::shared_ptr<const HAL::Image_ARGB_32> thumbnail);

    // On finer screens canvases are drawn at this resolution, in pixels per inch, and enlarged.
    static constexpr float finest_canvas = 240;

    // The resolution that symbols are drawn at; 0 stands for the screen's.
    float render_pixels_per_inch() const { return render_pixels_per_inch_; }
    virtual void set_render_pixels_per_inch(float value) { render_pixels_per_inch_ = value; }

    // Of the glow around what is selected.
    Cim_rasterizer::Color_RGBA selection_color() const { return selection_color_; }
    void set_selection_color(Cim_rasterizer::Color_RGBA color);

    // Whether the map's time extent filters the data.
    bool is_time_aware() const { return time_aware_; }
    void set_time_aware(bool aware) { time_aware_ = aware; }

    // Says that the next `prepare` has work to do.
    void set_dirty() { dirty_ = true; }

protected:
    Layer() = default;

    // For snapshots: without the values of groups, legend and thumbnail, and not dirty.
    explicit Layer(const Layer* source);

    void set_up_(std::shared_ptr<Spatial_reference_status_callback> callback, Type type);
    void set_initialized_(bool initialized = true) { initialized_ = initialized; }
    void set_full_extent_(const Geometry::Envelope_2D& extent);

    // Reads and clears the dirty flag in one step, so that no change is lost.
    bool take_dirty_() { return dirty_.exchange(false); }
    bool is_dirty_() const { return dirty_; }

    // Drops the callback, and has the status settled again by the next map.
    void forget_verification_();

    // Called only when what the user sees can change; the layer is dirty afterwards.
    virtual void on_visibility_changed_() {}
    virtual void on_opacity_changed_() {}
    virtual void on_max_scale_changed_() {}
    virtual void on_min_scale_changed_() {}

private:
    Spatial_reference_status judge_(const Spatial_reference_ptr& map_spatial_reference) const;
    void change_visibility_(std::atomic<bool>& field, bool value, bool other_factor);
    void change_opacity_(std::atomic<float>& field, float value, float other_factor);
    void change_minimum_scale_(std::atomic<double>& field, double value);
    void change_maximum_scale_(std::atomic<double>& field, double value);

    static inline std::atomic<int> m_next_layer_id = 0;

    const int id_ = m_next_layer_id++;
    Type type_ = Type::unknown;

    std::atomic<bool> initialized_ = false;
    std::atomic<bool> failed_ = false;
    std::atomic<bool> dirty_ = false;
    std::atomic<bool> time_aware_ = false;
    std::atomic<bool> visible_ = true;
    std::atomic<bool> group_visible_ = true;
    std::atomic<float> opacity_ = 1;
    std::atomic<float> group_opacity_ = 1;
    std::atomic<double> minimum_scale_ = 0;
    std::atomic<double> maximum_scale_ = 0;
    std::atomic<double> group_minimum_scale_ = 0;
    std::atomic<double> group_maximum_scale_ = 0;
    std::atomic<float> render_pixels_per_inch_ = 0;
    std::atomic<Cim_rasterizer::Color_RGBA> selection_color_ = selection_glow_color;

    mutable std::mutex layer_mutex_; // for writing the status, and for all that follows it
    std::atomic<Spatial_reference_status> status_ = Spatial_reference_status::unset;
    Spatial_reference_ptr spatial_reference_;
    std::vector<Spatial_reference_ptr> supported_spatial_references_;
    std::shared_ptr<Spatial_reference_status_callback> status_callback_;
    Geometry::Envelope_2D full_extent_;
    Geometry::Envelope_2D initial_extent_;
    std::string name_;
    std::string legend_json_;
    std::shared_ptr<const HAL::Image_ARGB_32> thumbnail_;
};

using Layer_ptr = std::shared_ptr<Layer>;
using Spatial_reference_status = Layer::Spatial_reference_status;
using Spatial_reference_status_callback = Layer::Spatial_reference_status_callback;

} // namespace Vorl_runtimecore::Map_renderer
