/*
 * Shows a map service, or what a geoprocessing job has drawn, as one picture for each view. The
 * public class at the end forwards to Kartix_dynamic_map_service_impl, which keeps the state. The
 * service's description comes first: it fills the sub-layers, sets the extents and completes the
 * initialisation. After that a refresh announces the dynamic layers, if there are some, and then
 * has the base class fetch a picture, for which on_request_image adds visibility, dynamic layers
 * and time to the query.
 */
#include "runtime_qt/layers/dynamic/kartix_dynamic_map_service_layer.h"

#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/geoprocessing/gp_job_resource.h"
#include "runtime_qt/geoprocessing/gp_map_image.h"
#include "runtime_qt/layers/dynamic/dynamic_layer_impl.h"
#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/network/transport/urls.h"

#include <QSet>

namespace VorlRuntimeQt {
namespace {

// With -1, a task at "x/Buffer/GPServer/Run" and the job j1 give "x/Buffer/MapServer/jobs/j1".
// Otherwise the output parameter's own path is appended to the task's URL.
QString job_map_url(const QString& task_url, const GPJobResource& job, int result_index) {
    if (result_index == -1)
        return task_url.section("GPServer", 0, 0) + "MapServer/jobs/" + job.jobId();
    const QList<GPJobParameter> results = job.outputParameters();
    // An index of -2, or one equal to the number of results, ends here; it would otherwise reach
    // an unchecked list access.
    if (result_index < 0 || result_index >= results.size())
        throw Exception(QString("The job has no result with the index %1.").arg(result_index));
    const QString path = "/jobs/" + job.jobId() + '/' + results[result_index].paramURL();
    return with_path_appended(QUrl(task_url), path).toString(QUrl::FullyEncoded);
}

// The picture is asked for whatever the service makes of these. One that does not answer is not
// asked about the rest.
Job<> announce_dynamic_layers(Service_request service, QVariantList layers) {
    // The arguments are taken by value, since the coroutine goes on after its caller has returned
    // and references could dangle at the co_await.
    for (const QVariant& layer : qAsConst(layers)) {
        Service_request request = service.below("/dynamicLayer");
        request.add("layer", layer);
        try {
            co_await request_json(request);
        } catch (const Job_failure& failure) {
            if (failure.cause() == Job_failure::Cause::no_answer)
                break;
        }
    }
}

} // namespace

class Kartix_dynamic_map_service_impl final : public Dynamic_layer_impl {
public:
    Kartix_dynamic_map_service_impl(const QString& url, UserCredentials* credentials,
                                    bool shows_job_parameter)
        : Dynamic_layer_impl(url, credentials), shows_job_parameter_(shows_job_parameter) {
        set_layer_type(LayerType::KartixDynamicMapService);
    }

    QList<MapServiceLayerInfo*> sub_layers() const { return service_info().layers(); }

    // The one gate for dynamic layers: the infos, the announcement and the requests all ask it. It
    // is false until the layer is ready, and for a single output parameter of a job.
    bool supports_dynamic_layers() const {
        return is_ready() && !shows_job_parameter_ && service_info().isDynamicLayersSupported();
    }

    DynamicLayerInfoCollection& dynamic_layer_infos() {
        // Filling the collection also changes the requests: while it is empty, refresh announces
        // no layers and none are described to the service.
        if (dynamic_layers_.isEmpty() && supports_dynamic_layers()) {
            for (const MapServiceLayerInfo* layer : sub_layers()) {
                dynamic_layers_[layer->layerId()] =
                    new DynamicLayerInfo(layer->layerId(), layer->isVisible(), this);
            }
        }
        return dynamic_layers_;
    }

    void set_dynamic_layer_infos(const DynamicLayerInfoCollection& infos) {
        if (!supports_dynamic_layers())
            return;
        dynamic_layers_ = infos;
        refresh();
    }

    TimeInfo* time_info() const {
        return is_ready() && !shows_job_parameter_ ? service_info().timeInfo() : nullptr;
    }

    TimeExtent* time_interval() const { return time_interval_; }
    void set_time_interval(TimeExtent* interval) {
        time_interval_ = interval;
        refresh();
    }
    void on_map_time_interval(TimeExtent* interval) override { set_time_interval(interval); }

    LayerTimeOptionsCollection& layer_time_options() {
        if (time_options_.isEmpty()) {
            for (const MapServiceLayerInfo* layer : sub_layers())
                time_options_[layer->layerId()] = new LayerTimeOptions(layer->layerId(), this);
        }
        return time_options_;
    }
    // Does not refresh, unlike the setters of the infos and the interval, so the options go out
    // with the next picture that is asked for.
    void set_layer_time_options(const LayerTimeOptionsCollection& options) {
        time_options_ = options;
    }

    void init(const bool& visible, const QList<int>&, const QString& name, const float&) override {
        set_visible(visible);
        set_name(name);
    }

    void initialize_native_layer() override {
        Dynamic_layer_impl::initialize_native_layer();
        initialize_min_max_scales(service_info().minScale(), service_info().maxScale());
    }

    void recycle() override {
        announcement_.cancel();
        Dynamic_layer_impl::recycle();
    }

    LayerLegendInfoCollection legend() override {
        return internal_layer_legend_infos(url(), drawn_dynamic_layers_());
    }

    // Calls that come while the dynamic layers are being announced are served together afterwards.
    void refresh() override {
        // Marks a call during an announcement, and clears the mark otherwise. Two such calls leave
        // one mark, so go_on refreshes for both at once.
        refresh_is_due_ = announcement_.is_running();
        if (refresh_is_due_)
            return;
        if (!supports_dynamic_layers() || dynamic_layers_.isEmpty())
            return Dynamic_layer_impl::refresh();
        // Serves success and failure alike, hence the open parameter list. The handle is emptied
        // before refresh is called again, which could otherwise find the announcement still
        // running and wait for an end that has passed.
        const auto go_on = [this](const auto&...) {
            announcement_ = {};
            Dynamic_layer_impl::refresh();
            if (refresh_is_due_)
                refresh();
        };
        announcement_ =
            jobs_.start(announce_dynamic_layers({url(), shared_credentials()},
                                                LayerInfo::requestValue(dynamic_layers_.infos())),
                        go_on, go_on);
    }

private:
    void on_receive_connect_response(const Connect_message& message) override {
        if (!create_map_service_info(QString::fromUtf8(message.response)))
            return;
        QVariantMap reply;
        if (!JSON_helper::load_JSON_utf8(reply, message.response) || reply.isEmpty())
            return fail_initialization(no_service_info, true);

        if (shows_job_parameter_) {
            // The image's description stands either at the top of the reply or within "value". Its
            // one extent serves as both the full and the initial extent.
            GPMapImage image;
            image.fromVariantMap(
                reply.value("mapImage", reply["value"].toMap()["mapImage"]).toMap());
            place_(image.spatialReference(), image.extent(), image.extent());
        } else {
            // Has to come before place_, which completes the initialisation with the sub-layers
            // and resolutions set so far.
            take_sub_layers_();
            const MapServiceInfo& info = service_info();
            place_(info.spatialReference(), info.fullExtent(), info.initialExtent());
        }
    }

    void take_sub_layers_() {
        QList<double> resolutions;
        for (const LOD& lod : service_info().tileInfo().lods())
            resolutions.append(lod.resolution());
        set_resolution_list(resolutions);

        // What the application has set outlasts a change of maps, but not one of services.
        if (std::exchange(described_url_, url()) != url() &&
            !dynamic_layers_.layerIds().isEmpty()) {
            // With no layer ids yet, as on the first description, nothing is cleared, and time
            // options set beforehand survive. The stored URL is replaced in any case.
            dynamic_layers_.clear();
            time_options_.clear();
            set_legend({});
        }
        QList<int> ids;
        for (const MapServiceLayerInfo* layer : sub_layers()) {
            ids.append(layer->layerId());
            // Hiding or showing a sub-layer asks for a new picture; changes of its other
            // properties do not.
            connect(layer, &MapServiceLayerInfo::propertyChanged, this,
                    [this](const QString& name, const QVariant& former, const QVariant& value) {
                        if (name == "visible" && former != value)
                            refresh();
                    });
        }
        dynamic_layers_.setLayerIds(ids);
        time_options_.setLayerIds(ids);
    }

    void place_(const SpatialReference& reference, const Envelope& full, const Envelope& initial) {
        if (!check_placement(reference, full))
            return;
        set_default_spatial_reference(reference);
        set_full_extent(full);
        set_initial_extent(initial);
        // Last, so that whoever hears of the completion finds the reference and the extents in
        // place.
        complete_initialization();
    }

    void on_request_image(Tile_request_message& request, QSize size,
                          const Envelope& view) override {
        ask_for_view(request, "/export", size, view);
        auto& query = request.parameters;
        query["format"] = "png32";
        query["transparent"] = "true";
        if (const QVariantList layers = drawn_dynamic_layers_(); !layers.isEmpty())
            query["dynamicLayers"] = JSON_helper::variant_list_to_JSON(layers);
        // The options go along even without an interval. Asking for them here also fills an empty
        // collection, so the first request has one entry for each sub-layer.
        if (time_info()) {
            query["layerTimeOptions"] = JSON_helper::variant_map_to_JSON(
                LayerTimeOptionsCollection::requestValue(layer_time_options().timeOptionsList()));
            if (time_interval_)
                query["time"] = time_interval_->toString();
        }
        if (!sub_layers().isEmpty())
            query["layers"] = "hide:" + hidden_layers_();
    }

    QVariantList drawn_dynamic_layers_() const { return LayerInfo::requestValue(drawn_infos_()); }

    // Some services refuse a request that both describes and hides a layer.
    QList<DynamicLayerInfo*> drawn_infos_() const {
        if (!supports_dynamic_layers())
            return {};
        // An info is drawn if it is visible itself and its sub-layer is not hidden, directly or
        // through a hidden layer above it.
        const QList<int> ids = hidden_sub_layers_(false);
        const QSet<int> hidden(ids.begin(), ids.end());
        QList<DynamicLayerInfo*> drawn;
        for (DynamicLayerInfo* const info : dynamic_layers_.visibleList()) {
            if (!hidden.contains(info->layerId()))
                drawn.append(info);
        }
        return drawn;
    }

    QList<int> hidden_sub_layers_(bool hides_all) const {
        QList<int> ids;
        for (const MapServiceLayerInfo* layer : sub_layers()) {
            // A hidden layer takes its own sub-layers with it, so an id can come twice: with 0
            // above 1 and 2, hiding 0 and 1 gives 0, 1, 2, 1. The callers remove the repeats.
            if (hides_all || !layer->isVisible())
                ids += QList{layer->layerId()} + layer->subLayerIds();
        }
        return ids;
    }

    QString hidden_layers_() const {
        // A request without dynamic layers would draw all of them.
        const bool hides_all = supports_dynamic_layers() && !dynamic_layers_.infos().isEmpty() &&
                               drawn_infos_().isEmpty();
        QStringList ids;
        for (const int id : hidden_sub_layers_(hides_all))
            ids.append(QString::number(id));
        ids.removeDuplicates();
        // With 2 and 5 hidden the request says "hide:2,5", and with none hidden "hide:-1", so that
        // the list has an id in it.
        return ids.isEmpty() ? "-1" : ids.join(',');
    }

    const bool shows_job_parameter_;
    QString described_url_;
    QPointer<TimeExtent> time_interval_;
    DynamicLayerInfoCollection dynamic_layers_;
    LayerTimeOptionsCollection time_options_;
    Job_handle announcement_;
    bool refresh_is_due_ = false;
    // Declared last and so destroyed first, while the fields that go_on uses still exist.
    Job_runner jobs_{this};
};

KartixDynamicMapServiceLayer::KartixDynamicMapServiceLayer(const QString& url,
                                                           UserCredentials* credentials,
                                                           QObject* parent)
    : DynamicLayer(new Kartix_dynamic_map_service_impl(url, credentials, false), parent) {}

// A single output parameter is shown without dynamic layers and time; with -1 the job's map is
// treated like an ordinary map service. No credentials are passed on in either case.
KartixDynamicMapServiceLayer::KartixDynamicMapServiceLayer(const QString& taskUrl,
                                                           const GPJobResource& job,
                                                           int resultIndex, QObject* parent)
    : DynamicLayer(new Kartix_dynamic_map_service_impl(job_map_url(taskUrl, job, resultIndex),
                                                       nullptr, resultIndex != -1),
                   parent) {}

// The cast is unchecked and relies on both constructors handing this kind of object to the base
// class.
Kartix_dynamic_map_service_impl& KartixDynamicMapServiceLayer::impl() const {
    return static_cast<Kartix_dynamic_map_service_impl&>(*getImpl());
}

QList<MapServiceLayerInfo*> KartixDynamicMapServiceLayer::layers() const {
    return impl().sub_layers();
}

MapServiceLayerInfo* KartixDynamicMapServiceLayer::subLayer(int id) const {
    return impl().service_info().layer(id);
}

MapServiceLayerInfo* KartixDynamicMapServiceLayer::subLayer(const QString& name) const {
    const QList<MapServiceLayerInfo*> all = layers();
    const auto found = std::ranges::find(all, name, &MapServiceLayerInfo::name);
    return found == all.end() ? nullptr : *found;
}

bool KartixDynamicMapServiceLayer::isDynamicLayersSupported() const {
    return impl().supports_dynamic_layers();
}

DynamicLayerInfoCollection& KartixDynamicMapServiceLayer::dynamicLayerInfos() {
    return impl().dynamic_layer_infos();
}

void KartixDynamicMapServiceLayer::setDynamicLayerInfos(const DynamicLayerInfoCollection& infos) {
    impl().set_dynamic_layer_infos(infos);
}

TimeInfo* KartixDynamicMapServiceLayer::timeInfo() const {
    return impl().time_info();
}

TimeExtent* KartixDynamicMapServiceLayer::timeExtent() const {
    // timeInfo is null unless the service knows of time, so the check must come first.
    return isTimeAware() ? timeInfo()->timeExtent() : nullptr;
}

TimeExtent* KartixDynamicMapServiceLayer::timeInterval() const {
    return impl().time_interval();
}

void KartixDynamicMapServiceLayer::setTimeInterval(TimeExtent* interval) {
    impl().set_time_interval(interval);
}

LayerTimeOptionsCollection& KartixDynamicMapServiceLayer::layerTimeOptionsCollection() {
    return impl().layer_time_options();
}

void KartixDynamicMapServiceLayer::setLayerTimeOptionsCollection(
    const LayerTimeOptionsCollection& options) {
    impl().set_layer_time_options(options);
}

} // namespace VorlRuntimeQt
