#pragma once

#include "core/map_renderer/layers/layer.h"
#include "runtime_qt/map/layers/layer.h"
#include "runtime_qt/network/messages.h"
#include "runtime_qt/services/base/future_synchronizer.h"
#include "runtime_qt/services/map_service/map_service_info.h"
#include "utility_qt/network_retry.h"

#include <atomic>
#include <limits>

namespace Vorl_runtimecore::Geometry {
class Polygon;
}

namespace VorlRuntimeQt {

namespace Core_map = Vorl_runtimecore::Map_renderer;

class Dispatcher_thread;
class Job_failure;
class Layer_spatial_reference_status_callback;
class Service_request;
class TimeExtent;

// What all kinds of layer share; Layer describes the operations that it forwards. Used on the
// thread that made it, but any thread may read the status and emit `layer_progress`.
//
// A kind of layer
// - calls `create_native_layer` in its constructor, and `set_layer_type` unless the core layer's
//   kind tells the type;
// - in `create_native_layer` makes a core layer with a `make_status_callback()`, hands it to
//   `set_core_layer` and ends with the base's step;
// - starts `internal_init` with `begin_initialization()`, and then either completes at once or
// calls
//   `init_dispatcher_thread` and asks for its description with `signal_connect_message`;
// - reads that in `on_receive_connect_response`, and ends with `complete_initialization` or
//   `fail_initialization`;
// - configures the core layer in `initialize_native_layer`, with `initialize_min_max_scales`;
// - tells `retry` what became of its requests, and asks anew in `ask_again`.
class Layer_impl : public Object_impl {
    Q_OBJECT

public:
    using Tiled_layer_type = VorlRuntimeQt::Tiled_layer_type;

    explicit Layer_impl(QObject* parent = nullptr);
    ~Layer_impl() override;

    int layer_id() const { return layer_id_; }
    LayerType layer_type() const;
    void set_layer_type(LayerType type) { layer_type_ = type; }

    // Null before `create_native_layer` and after `recycle`.
    const Core_map::Layer_ptr& core_layer() const { return core_layer_; }
    template <class Kind>
    std::shared_ptr<Kind> core_layer_as() const {
        return std::dynamic_pointer_cast<Kind>(core_layer_);
    }

    Map* map() const { return map_; }
    virtual void set_map(Map* map) { map_ = map; }
    Layer_impl* group() const { return group_; }
    void set_group(Layer_impl* group) { group_ = group; }
    // Whether it, or a layer within it, has a map.
    virtual bool is_on_a_map() const { return map_ != nullptr; }

    // For the map that it leaves. Gives up its requests, whose answers then never arrive, and
    // becomes Uninitialized; the core layer goes unless `keeps_core_layer`.
    virtual void recycle();

    // For the map: its time interval, on joining one that has an interval and whenever that is set
    // afterwards, then also to null. It stays the application's.
    virtual void on_map_time_interval(TimeExtent*) {}

    LayerStatus status() const { return status_; }
    void set_status(LayerStatus status);
    bool is_ready() const { return status() == LayerStatus::Initialized; }
    bool is_initialized() const { return is_ready(); }
    int progress() const { return progress_; }

    // Whether `layer_progress` follows the requests of the layer. Any other is there as soon as it
    // is drawn, and the map says so.
    virtual bool tells_progress() const { return false; }

    // Whether it is getting data of which the core layer does not know yet.
    virtual bool is_fetching() const { return status() == LayerStatus::Initializing; }

    // Whether something that the map would show is missing for want of the network. The layer asks
    // for it again by itself, and at once by `retry_now`.
    virtual bool is_waiting_for_network() const { return retry_.isWaiting(); }
    // Whether it has waited for an answer for so long that none may come.
    virtual bool is_service_silent() const { return retry_.isSilent(); }
    virtual void retry_now() { retry_.askNow(); }

    // Maps and groups take a layer by its core layer, also while it waits for its address.
    void provide_core_layer() {
        if (!core_layer_)
            create_native_layer();
    }
    virtual void initialize() {
        provide_core_layer();
        internal_init();
    }
    // Gives up the requests of an initialisation that is under way.
    void reinitialize(UserCredentials* credentials);
    // Visibility, the ids of sub-layers, name and opacity at once, for the kinds that take them so.
    virtual void init(const bool&, const QList<int>&, const QString&, const float&) {}
    virtual void initialize_native_layer();

    // Null once the application has deleted them; requests go on using `shared_credentials`.
    UserCredentials* credentials() const { return credentials_.owner(); }
    const Shared_credentials& shared_credentials() const { return credentials_; }
    // Before the layer is initialized. Null, which gives it new, empty ones, at any time.
    void set_credentials(UserCredentials* credentials);

    QString url() const { return url_; }
    void set_url(const QString& url) { url_ = url; }
    QString name() const;
    void set_name(const QString& name);
    QString description() const { return description_; }
    void set_description(const QString& text) { description_ = text; }
    QString copyright_text() const { return copyright_text_; }
    void set_copyright_text(const QString& text) { copyright_text_ = text; }
    QString service_description() const { return service_description_; }
    void set_service_description(const QString& text) { service_description_ = text; }

    // The description that was read last.
    const MapServiceInfo& service_info() const { return service_info_; }

    virtual LayerLegendInfoCollection legend() { return legend_; }
    void set_legend(const LayerLegendInfoCollection& legend) { legend_ = legend; }

    // The thumbnail lives in the core layer: without one there is none.
    virtual QImage thumbnail() const;
    virtual void set_thumbnail(const QImage& image);

    bool visible() const;
    void set_visible(bool visible);
    double opacity() const;
    void set_opacity(double opacity);

    virtual double max_scale() const;
    virtual void set_max_scale(const double& scale);
    virtual double min_scale() const;
    virtual void set_min_scale(const double& scale);

    // What the application has set; NaN for nothing. These leave the core layer alone.
    double max_scale_override() const { return max_scale_override_; }
    void set_max_scale_override(double scale) { max_scale_override_ = scale; }
    double min_scale_override() const { return min_scale_override_; }
    void set_min_scale_override(double scale) { min_scale_override_ = scale; }

    // Gives the core layer the overrides, else these limits unless they are NaN.
    void initialize_min_max_scales(double service_min, double service_max);

    virtual SpatialReference default_spatial_reference() const { return default_reference_; }
    void set_default_spatial_reference(const SpatialReference& reference) {
        default_reference_ = reference;
    }
    SpatialReference spatial_reference() const;

    Envelope extent() const;
    virtual double resolution() const;

    // The core layer's unless one has been set.
    virtual Envelope full_extent() const;
    void set_full_extent(const Envelope& extent) { full_extent_ = extent; }

    // The extent lives in the core layer, whose full extent stands in for one without area.
    Envelope initial_extent() const;
    void set_initial_extent(const Envelope& extent);

    QList<double> resolution_list() const { return resolution_list_; }
    void set_resolution_list(const QList<double>& list) { resolution_list_ = list; }

    // The map's setting; false without a map.
    bool is_hiding_no_data_tiles() const;

signals:
    void layer_progress(int progress);
    void layer_create_complete();
    void layer_create_error(const QString& error);
    void waiting_for_network_changed();
    // See `Layer::pictureError`.
    void picture_error(const QString& reason);
    // One that could not be had has come.
    void legend_arrived();

    // To the dispatcher; without one they go nowhere.
    void signal_connect_message(const VorlRuntimeQt::Connect_message& message);
    void signal_tile_request(const VorlRuntimeQt::Tile_request_message& message);

    void map_service_info_ready();

protected slots:
    virtual void on_spatial_reference_status(Core_map::Layer::Spatial_reference_status status);

    // Only answers to requests of the present initialisation arrive.
    virtual void on_receive_connect_response(const VorlRuntimeQt::Connect_message& message);
    virtual void on_receive_tile_response(const VorlRuntimeQt::Tile_request_message& message);

protected:
    virtual void internal_init();

    // Applies to a new core layer what was set while there was none.
    virtual void create_native_layer();
    void set_core_layer(Core_map::Layer_ptr layer) { core_layer_ = std::move(layer); }

    // True for a kind whose content, such as graphics, lives in the core layer.
    virtual bool keeps_core_layer() const { return false; }

    // After the visibility has been set, for a kind whose labels have to follow it.
    virtual void refresh_labels() {}

    // For the error that the map has another spatial reference.
    virtual QString kind() const { return QStringLiteral("Layer"); }

    // One that reports to `on_spatial_reference_status`.
    std::shared_ptr<Layer_spatial_reference_status_callback> make_status_callback();

    // Makes the core layer if it is missing. Then either becomes Initializing and returns true, or
    // reports "Layer already initialized". One that has failed begins anew, and so does one that
    // began by itself.
    bool begin_initialization();
    // Initialized, `initialize_native_layer` and, unless that fails it, `layer_create_complete`.
    void complete_initialization();
    // What layers of several kinds fail with.
    static constexpr char no_service_info[] = "Layer could not obtain service info.";
    static constexpr char no_spatial_reference[] = "Layer does not have a valid spatial reference.";
    static constexpr char no_full_extent[] = "Layer does not have a valid full extent.";
    static constexpr char no_tile_info[] = "Layer does not have a valid tile information.";
    // One that is `lost` for want of the network is tried again, and then reports no such failure
    // a second time.
    void fail_initialization(const QString& error, bool lost = false);

    void set_picture_error(const QString& reason);

    NetworkRetry& retry() { return retry_; }
    // Asks anew for what is missing. The base initializes a layer that has failed.
    virtual void ask_again();

    // Something has been refused. If that was for want of a sign-in, the layer asks anew after one.
    void look_for_sign_in();
    virtual void on_sign_in_found() { ask_again(); }
    // What the layer shows was got for somebody who has signed out, or was taken away from it.
    virtual void on_user_left() {}

    // Starts the thread that serves the two request signals, unless it runs. `recycle` and
    // `reinitialize` end it.
    void init_dispatcher_thread();

    // Reads a map service's description and takes its texts, and its name unless the application
    // has given the layer one.
    // For a service's error: clears the description, fails the initialisation and returns false.
    bool create_map_service_info(const QString& json);
    void set_service_info(MapServiceInfo info) { service_info_ = std::move(info); }

    // The stored legend; while that is empty, that of the map service at `url`, asked for in a
    // local event loop. The layer may have been deleted when it returns. The legend of dynamic
    // layers is asked for each time, and not stored. One that is missing for want of the network is
    // asked for again by itself; call this once more after `legend_arrived`.
    LayerLegendInfoCollection internal_layer_legend_infos(const QString& url,
                                                          const QVariantList& dynamic_layers = {});

    // The shape to look for what lies under a tap, in device pixels. The point and the tolerance
    // are in item pixels. Null for a point that no screen has.
    std::shared_ptr<Vorl_runtimecore::Geometry::Polygon> circle_under_tap(float x, float y,
                                                                          int tolerance) const;
    // The most to find there if the app has said a negative number.
    static constexpr int usual_hit_count = 10;

    // The layer's jobs on a thread pool. The base waits for them when it is destroyed; a kind whose
    // jobs use its own members has to wait itself.
    FutureSynchronizer<void>& futures() { return futures_; }

private:
    struct Missed_legend;

    static constexpr double unset_ = std::numeric_limits<double>::quiet_NaN();
    static inline std::atomic<int> m_next_layer_id = 0;

    void give_up_requests_();
    void miss_legend_(const Service_request& request, const Job_failure& failure);
    void ask_for_legend_again_();
    void update_core_render_pixels_per_inch_();

    const int layer_id_ = m_next_layer_id++;
    mutable LayerType layer_type_ = LayerType::NoType;
    std::atomic<LayerStatus> status_ = LayerStatus::Uninitialized;
    std::atomic<int> progress_ = 0;
    Map* map_ = nullptr;
    Layer_impl* group_ = nullptr;
    Core_map::Layer_ptr core_layer_;

    Shared_credentials credentials_;
    std::unique_ptr<Dispatcher_thread> dispatcher_;
    unsigned initialization_number_ = 0;
    NetworkRetry retry_;
    bool begins_by_itself_ = false;
    bool is_quiet_ = false; // the present initialisation began by itself
    bool is_description_lost_ = false;
    QString picture_error_;

    QString url_;
    QString description_;
    QString copyright_text_;
    QString service_description_;
    MapServiceInfo service_info_;
    LayerLegendInfoCollection legend_;
    std::unique_ptr<Missed_legend> missed_legend_;
    SpatialReference default_reference_;
    Envelope full_extent_;
    QList<double> resolution_list_;
    double min_scale_override_ = unset_;
    double max_scale_override_ = unset_;

    // These count while there is no core layer.
    QString stored_name_;
    bool stored_visibility_ = true;
    double stored_opacity_ = 1;
    // As last set, for the next core layer.
    QImage stored_thumbnail_;
    Envelope stored_initial_extent_;

    FutureSynchronizer<void> futures_; // the first to go
};

} // namespace VorlRuntimeQt
