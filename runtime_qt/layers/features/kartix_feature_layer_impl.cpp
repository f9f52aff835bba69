/*
 * Keeps the graphics of a map layer in step with a feature service, or fills them once from a
 * collection of features given with a JSON definition. For a service, the description is fetched
 * first, then the container is set up and the first query starts. Later changes of the map, the
 * time or the user lead to requery(), which replaces the query under way. A query whose answer was
 * cut goes on to fetch the rest in parts. The mark dirty_ says that the shown features are out of
 * date, and it survives every attempt that could not start.
 */
#include "runtime_qt/layers/features/kartix_feature_layer_impl.h"

#include "core/map_renderer/map/map.h"
#include "core/map_renderer/renderers/outside_pictures.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/service/layer_requests.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/layers/features/map_reference.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/services/dynamic_layers/data_source.h"
#include "runtime_qt/tasks/query/left_out_features.h"
#include "runtime_qt/tasks/query/query_task.h"

namespace VorlRuntimeQt {
namespace {

// The view counts as at rest when it has not changed for so long.
constexpr std::chrono::milliseconds view_resting_time(50);

// A few kilobytes on the way can be any number of features here, and each takes some in turn. These
// are more than anybody tells apart on a map.
constexpr int most_features_of_answer = 50'000;
// Three answers of the greatest size, 3 x 50,000, use this up, whichever layers they belong to.
constexpr int most_features_of_all = 150'000;
// With constinit the room is ready before any code runs, whatever the order in which other static
// objects are set up.
constinit Vorl_runtimecore::Common::Shared_room room_for_features(most_features_of_all);

// This runs on the pool, so it holds a share of the room of its own, and the room stays even if
// the layer goes meanwhile.
std::unique_ptr<FeatureSet> read_what_fits(QByteArray answer, std::shared_ptr<Feature_room> room) {
    auto features = std::make_unique<FeatureSet>();
    features->fromJsonUtf8(answer, *room);
    return features;
}

// A null value counts as shown, so features without this attribute are not hidden. A value hides
// the feature when toInt() gives 0 for it, which is also the case for text that is no number.
bool is_shown_by_attribute(const Graphic& feature) {
    const QVariant visible = feature.attributeValue("visible");
    return visible.isNull() || visible.toInt() != 0;
}

QVariantMap read_description(QByteArray text) {
    constexpr int most_values = 1'000'000; // some have the names of many codes
    // The check comes before the parsing, so a refused text never gets built into a map of values.
    if (const QString danger = Service_json::danger_in(text, most_values); !danger.isEmpty())
        throw Job_failure(danger);
    QVariantMap description;
    if (!JSON_helper::load_JSON_utf8(description, Service_json::without_surplus_classes(text)))
        throw Job_failure("The service's reply is no JSON object.");
    return description;
}

std::unique_ptr<DrawingInfo> read_drawing(QVariantMap json) {
    auto drawing = std::make_unique<DrawingInfo>();
    drawing->fromVariantMap(json);
    return drawing;
}

// What a service says of a layer. A renderer may have very many classes, so the pool reads it.
struct Layer_description {
    QVariantMap json; // but for "drawingInfo"
    // The shared pointer lets a description be copied, while the inner one can still be released
    // through a const reference, as request_layer_info_() does. The inner one stays null when the
    // service sends no drawing.
    std::shared_ptr<std::unique_ptr<DrawingInfo>> drawing;
};

Job<Layer_description> fetch_description(Service_request request) {
    const QByteArray text = co_await request_json_text(request);
    Layer_description description;
    description.json = co_await on_pool(read_description, text);
    description.drawing = std::make_shared<std::unique_ptr<DrawingInfo>>();
    // Since take() removes the drawing from the json, read_layer_info_() does not go through all
    // its classes again.
    QVariantMap drawing = description.json.take("drawingInfo").toMap();
    if (!drawing.isEmpty())
        *description.drawing = co_await on_pool(read_drawing, std::move(drawing));
    co_return description;
}

constexpr char unprojected_collection[] = "The Feature collection need to be projected.";

} // namespace

// An empty description is there from the start, so layer_info() can return a reference before any
// reply has come.
Kartix_feature_layer_impl::Kartix_feature_layer_impl(RenderingMode mode)
    : Graphics_layer_impl(false, mode), layer_info_(new FeatureLayerInfo(this)) {
    set_layer_type(LayerType::KartixFeatureService);
}

// What is under way for the map is asked anew, for the next user.
void Kartix_feature_layer_impl::on_user_left() {
    // The new source is in place before the old one is stopped, so whatever runs on the stop and
    // calls user() already gets the token of the next user.
    std::exchange(user_, {}).request_stop();
    dirty_ = has_former_users_features_ = true;
    if (!query_.is_running())
        return;
    stop_job_();
    // A slot may delete the layer, so after a signal no member is touched until this pointer has
    // been looked at. The handlers in requery() do the same.
    const QPointer<QObject> alive(this);
    emit layer_progress(100);
    if (alive)
        requery();
}

// This also decides in adjusted() whether shapes may come simplified or must come with all their
// heights and measures.
bool Kartix_feature_layer_impl::is_editable() const {
    return !feature_collection_ &&
           layer_info_->capabilities().contains("editing", Qt::CaseInsensitive);
}

// The features remain the caller's. They are only watched through a QPointer until initialization
// clones them, so if they are deleted before that, the layer starts without them. After a first
// definition that is refused, internal_init() fails, because has_layer_info_ is still false.
bool Kartix_feature_layer_impl::create_from_layer_definition(const QString& json,
                                                             FeatureSet* features) {
    feature_collection_ = true;
    feature_set_ = features;
    return read_layer_info_(Service_json::parse(json));
}

// A former description stays the layer's child: its renderer may be the one that is in use.
bool Kartix_feature_layer_impl::read_layer_info_(const QVariantMap& json) {
    if (json.isEmpty() || json["type"] == "Group Layer")
        return false;
    // The new description takes its place only once it is filled. If reading throws, the
    // unique_ptr deletes it and the former one stays in use.
    auto info = std::make_unique<FeatureLayerInfo>(this);
    info->fromVariantMap(json, url());
    layer_info_ = info.release();
    has_layer_info_ = true;
    has_ownership_rules_ = !json["ownershipBasedAccessControlForFeatures"].toMap().isEmpty();
    return true;
}

void Kartix_feature_layer_impl::internal_init() {
    if (!begin_initialization())
        return;
    // A collection that has its definition needs no request. One without it, or a service without
    // a URL, has nothing that could be asked for.
    if (feature_collection_ && has_layer_info_)
        return complete_initialization();
    if (feature_collection_ || url().isEmpty())
        return fail_initialization("Failed to initialize layer");
    if (const QString refusal = why_not_dynamic_(); !refusal.isEmpty())
        return fail_initialization(refusal);
    request_layer_info_();
}

// An empty text means that nothing speaks against it. With dynamic layer information set, a URL
// that contains "FeatureServer" in any letter case is refused, and so is a raster source. Other
// kinds of source make the cast give null and pass.
QString Kartix_feature_layer_impl::why_not_dynamic_() const {
    if (!settings.dynamic_layer_info)
        return {};
    if (url().contains("featureserver", Qt::CaseInsensitive))
        return "Feature service does not support dynamic layers";
    const auto* data = qobject_cast<LayerDataSource*>(settings.dynamic_layer_info->layerSource());
    if (data && data->dataSource() && data->dataSource()->type() == DataSourceTypeRaster)
        return "Raster data source is not valid for feature layers";
    return {};
}

void Kartix_feature_layer_impl::request_layer_info_() {
    Service_request request = service();
    if (settings.dynamic_layer_info)
        request.add("layer", settings.dynamic_layer_info->toVariantMap());
    if (settings.use_advanced_symbology)
        request.add("returnAdvancedSymbols", "true");
    const auto read = [this](const Layer_description& description) {
        // Whatever the reading throws ends here as a failed initialization with its message.
        try {
            if (!read_layer_info_(description.json))
                throw Job_failure("Failed to initialize layer");
        } catch (const std::exception&) {
            return fail_initialization(message_of_current_exception());
        }
        // This has to follow read_layer_info_(), which has just replaced layer_info_: the drawing
        // becomes the child of the new description. It also has to precede
        // complete_initialization(), since initialize_native_layer() asks the description for its
        // renderer.
        if (DrawingInfo* const drawing = description.drawing->release()) {
            drawing->setParent(layer_info_);
            layer_info_->setDrawingInfo(drawing);
        }
        complete_initialization();
    };
    stop_job_();
    retry().expect();
    job_->start(fetch_description(request), read, [this](const Job_failure& failure) {
        fail_initialization(failure.error().message(), is_lost(failure, retry()));
    });
}

// A layer that is ready keeps its description and asks only for its features.
void Kartix_feature_layer_impl::ask_again() {
    if (is_ready())
        requery();
    else
        Graphics_layer_impl::ask_again();
}

void Kartix_feature_layer_impl::initialize_native_layer() {
    // The first source that has something to say gives the default reference: the described
    // extent, then the first graphic of the collection, then the reference of an extent that is
    // itself empty. Only the first also gives a full extent. Without one, a query that is not tied
    // to the view asks for all features.
    if (const Envelope extent(layer_info_->extent()); !extent.isEmpty()) {
        set_full_extent(extent);
        set_default_spatial_reference(extent.spatialReference());
    } else if (feature_set_ && !feature_set_->graphics().isEmpty()) {
        set_default_spatial_reference(feature_set_->graphics().first()->spatialReference());
    } else if (!extent.spatialReference().isEmpty()) { // a service without features
        set_default_spatial_reference(extent.spatialReference());
    }
    if (feature_set_)
        collected_reference_ = feature_set_->spatialReference();
    // Where no reference is shared yet, the layer's own default is compared with that of the
    // collection.
    const SpatialReference shared = spatial_reference();
    if (!suits_collection_(shared.isEmpty() ? default_spatial_reference() : shared))
        return fail_initialization(unprojected_collection);
    if (name().isEmpty())
        set_name(layer_info_->name());
    // The pictures are dropped even if the application has set a renderer, which wins over the
    // described one, for described_renderer() still hands this one out.
    if (Renderer* const described = layer_info_->renderer()) {
        Core_map::forget_pictures_on_device(described->core());
        if (!container().renderer())
            set_renderer(described);
    }
    init_container_();
    initialize_min_max_scales(layer_info_->minScale(), layer_info_->maxScale());
    requery();
    add_collected_features_(); // last, for it tells the application
}

// A layer within a group changes maps as it is, without another initialization.
void Kartix_feature_layer_impl::set_map(Map* map) {
    if (map == this->map())
        return;
    Graphics_layer_impl::set_map(map);
    // Deleting the receiver cuts the connections to the former map, so its signals cannot start
    // queries for the new one.
    map_receiver_.reset();
    // A wait for the former map's reference is pointless now, so the container is settled for the
    // new map, or a new wait begins.
    if (std::exchange(reference_wait_, nullptr))
        init_container_();
    if (!map)
        return;
    map_receiver_ = std::make_unique<QObject>();
    connect(map, &Map::mapReady, map_receiver_.get(), [this] { on_map_ready_(); });
    connect(map, &Map::extentChanged, map_receiver_.get(), [this] { on_map_extent_changed_(); });
    if (is_ready()) // later, for a query tells the application
        QMetaObject::invokeMethod(
            this, [this] { requery(); }, Qt::QueuedConnection);
}

// A service sends its features in the map's spatial reference, so the layer suits any. It names its
// own only where the map has that one, or may take it from this layer, which may come to light only
// when those below have failed.
void Kartix_feature_layer_impl::init_container_() {
    // The wait calls this method again, so each call drops the old wait and decides afresh.
    reference_wait_.reset();
    const Map* const view = map();
    if (!feature_collection_ && view && !view->isReady() && !gives_reference_to(*view, *this)) {
        reference_wait_ = await_reference(*view, [this] { init_container_(); });
        return;
    }
    // For example, a layer described in 4326 on a ready map in 3857 does not name its own. A
    // collection does so in any case, as no service converts its features.
    const bool names_its_own =
        feature_collection_ || !view || !view->isReady() ||
        GeometryEngine::isSameSystem(view->spatialReference(), default_spatial_reference());
    if (names_its_own)
        init_layer();
    else if (!container().is_initialized())
        container().initialize(nullptr, nullptr, nullptr);
}

void Kartix_feature_layer_impl::add_collected_features_() {
    if (!feature_collection_)
        return;
    // Graphics that are already there are only ever hidden here. One that was hidden for another
    // reason does not come back because of its attribute.
    for (const qint64 id : graphic_ids()) {
        if (!is_shown_by_attribute(*graphic(id)))
            graphic(id)->setVisible(false);
    }
    // Taking the pointer out makes sure that a second initialization does not add the same
    // features again.
    FeatureSet* const features = std::exchange(feature_set_, nullptr);
    if (!features)
        return;
    if (features->fields().isEmpty())
        features->setFields(layer_info_->fields());
    QList<Graphic*> clones;
    for (const Graphic* feature : features->graphics()) {
        clones.append(feature->clone());
        clones.last()->setVisible(is_shown_by_attribute(*feature));
    }
    // The ids are kept so that on_map_ready_() can take back just these graphics.
    collected_ids_ = add_graphics(clones);
    emit features_merged();
}

// Before initialization the setting goes into the first request anyway, and a collection sends
// none.
void Kartix_feature_layer_impl::restart_description() {
    if (status() == LayerStatus::Initializing && !feature_collection_)
        request_layer_info_();
}

void Kartix_feature_layer_impl::recycle() {
    stop_job_();
    Graphics_layer_impl::recycle();
}

// With "OBJECTID" as the id field, {"name"} becomes {"name", "OBJECTID"}, while an empty list and
// one with "*" stay as they are. The id is what Feature_graphics tells features apart by, so a
// selection of fields must not lose it.
QStringList Kartix_feature_layer_impl::with_object_id(QStringList fields) const {
    const QString id = layer_info_->objectIdField();
    if (!fields.isEmpty() && !id.isEmpty() && !fields.contains(id) && !fields.contains("*"))
        fields.append(id);
    return fields;
}

// The filters of the description, the settings and the query all apply together. The fields do not
// add up: those of the settings replace the query's, and "*" steps in only if neither names any.
Query Kartix_feature_layer_impl::adjusted(Query query) const {
    const QString filter =
        join_where_clauses(layer_info_->definitionExpression(), settings.definition_expression);
    query.setWhere(join_where_clauses(filter, query.where()));
    if (!settings.out_fields.isEmpty())
        query.setOutFields(with_object_id(settings.out_fields));
    else if (query.outFields().isEmpty())
        query.setOutFields({"*"});
    if (!spatial_reference().isEmpty())
        query.setOutSpatialReference(spatial_reference());
    if (settings.dynamic_layer_info)
        query.setDynamicLayerInfo(settings.dynamic_layer_info.get());
    if (layer_info_->timeInfo() && time_interval_)
        query.setTimeExtent(time_interval_);
    // NaN means that no offset was set. An editable layer asks for exact shapes, since an edited
    // feature would otherwise carry its simplified shape back to the service.
    if (!is_editable() && !qIsNaN(settings.max_allowable_offset))
        query.setMaxAllowableOffset(settings.max_allowable_offset);
    // A feature that came without its heights or measures would lose them with its next update.
    if (is_editable()) {
        query.setReturnZ(query.isReturnZ() || layer_info_->hasZ());
        query.setReturnM(query.isReturnM() || layer_info_->hasM());
    }
    return query;
}

// The interval is only watched, not owned. If it is null or has been deleted, adjusted() leaves
// the time out.
void Kartix_feature_layer_impl::set_time_interval(TimeExtent* interval) {
    time_interval_ = interval;
    requery();
}

// An empty reference on either side counts as suitable. A layer without a feature set therefore
// never conflicts with its map.
bool Kartix_feature_layer_impl::suits_collection_(const SpatialReference& reference) const {
    return collected_reference_.isEmpty() || reference.isEmpty() ||
           collected_reference_ == reference;
}

// Another layer may have given the map its spatial reference meanwhile.
void Kartix_feature_layer_impl::on_map_ready_() {
    if (!is_ready() || suits_collection_(map()->spatialReference()))
        return requery();
    remove_graphics(std::exchange(collected_ids_, {}), true);
    fail_initialization(unprojected_collection);
}

void Kartix_feature_layer_impl::on_map_extent_changed_() {
    // While the map goes on moving, a query that takes long would never end.
    if (query_.is_running() && map()->getImpl()->get_core_map()->animating()) {
        // The running query finishes first. Its handler then finds this mark and asks for the
        // extent of that moment.
        dirty_ = true;
        return;
    }
    // Outside the on-demand mode the query covers the full extent, so a move alone makes nothing
    // out of date.
    if (dirty_ || settings.operation_mode == QueryMode::OnDemand)
        requery();
}

void Kartix_feature_layer_impl::refresh() {
    // Zooming in needs no new query: a last extent from 0 to 10 contains a view from 2 to 5, but
    // not one from 8 to 12.
    const bool has_moved_out = settings.operation_mode == QueryMode::OnDemand &&
                               !last_extent_.box().contains(extent().box());
    if (visible() && (dirty_ || has_moved_out))
        requery();
}

void Kartix_feature_layer_impl::restart_query() {
    if (query_.is_running())
        requery();
}

void Kartix_feature_layer_impl::stop_job_() {
    job_ = std::make_unique<Job_runner>(this);
}

void Kartix_feature_layer_impl::requery() {
    // The mark is set before the checks, so a request that cannot start yet is remembered for the
    // next change of the map or refresh().
    dirty_ = true;
    if (!is_ready() || feature_collection_ || settings.operation_mode == QueryMode::SelectionOnly ||
        !map() || map()->width() <= 0 || map()->height() <= 0 || extent().isEmpty())
        return;
    // It is cleared before the start, not at the end, so that a change during the query marks the
    // layer again and is not lost.
    dirty_ = false;
    last_extent_ = settings.operation_mode == QueryMode::OnDemand ? extent() : full_extent();

    const auto show = [this](FeatureSet* answer) {
        // The answer is owned from the first line on, so it is freed even if a slot deletes the
        // layer.
        const std::unique_ptr<FeatureSet> features(answer);
        retry().settle();
        const QPointer<QObject> alive(this);
        feature_graphics().reset(features->graphics());
        emit layer_progress(100);
        if (alive)
            emit features_merged();
        if (alive)
            emit fetch_error({});
        if (alive && dirty_) // the map has moved on
            requery();
    };
    const auto fail = [this](const Job_failure& failure) {
        const ServiceError error = failure.error();
        // The next change of the map's extent tries again.
        dirty_ = true;
        // A failure that does not count as a lost connection is reported each time and may call
        // for a sign-in. A loss that has been reported already only ends the progress, without
        // another warning or error signal.
        if (!is_lost(failure, retry())) {
            retry().settle();
            look_for_sign_in();
        } else if (!retry().miss(url())) { // reported already
            return emit layer_progress(100);
        }
        qWarning("Cannot fetch the features of %s: %s", qUtf8Printable(name()),
                 qUtf8Printable(error.message()));
        const QPointer<QObject> alive(this);
        emit layer_progress(100);
        if (alive)
            emit query_error(error);
        if (alive)
            emit fetch_error(error.message());
    };
    // The old job has to stop before the graphics are cleared, or its answer could still bring
    // back features of the former user.
    stop_job_();
    if (std::exchange(has_former_users_features_, false))
        feature_graphics().reset({}); // the service may refuse the next one
    retry().expect();
    query_ = job_->start(fetch_features_(), show, fail);
}

// The room is added to rooms_ before the reading starts, so afterwards rooms_.back() belongs to
// this answer. fetch_features_() relies on that to learn whether it is worth going on.
Job<std::unique_ptr<FeatureSet>> Kartix_feature_layer_impl::read_answer_(QByteArray answer) {
    const auto room = std::make_shared<Feature_room>(most_features_of_answer, room_for_features);
    rooms_.push_back(room);
    auto features = co_await on_pool(read_what_fits, answer, room);
    if (room->was_too_small())
        warn_of_lack(
            service().url(),
            QString("There is room for %1 of an answer, and for %2 of all, where each part "
                    "of a feature counts.")
                .arg(most_features_of_answer)
                .arg(most_features_of_all));
    co_return features;
}

Job<std::unique_ptr<FeatureSet>> Kartix_feature_layer_impl::fetch_features_() {
    emit layer_progress(0);
    // A requery() during the pause starts it over. Outside an animation, changes that come 20 ms
    // apart therefore send nothing until 50 ms have passed without one.
    co_await pause_for(view_resting_time);
    Query query;
    if (!last_extent_.isEmpty())
        query.setGeometry(last_extent_);
    else
        query.setWhere("1=1");
    // The parts that follow are derived from this same query, so a setting that changes meanwhile
    // cannot mix two filters in one result.
    const Query whole = adjusted(query);
    QByteArray answer = co_await request_json_text(query_request(service(), whole));
    rooms_.clear();
    auto features = co_await read_answer_(answer);
    if (features->fields().isEmpty())
        features->setFields(layer_info_->fields());
    // With no room left, it is not worth asking which features are missing.
    if (rooms_.back()->was_full())
        co_return features;
    const QString id_field = layer_info_->objectIdField();
    // Nothing comes back here when the answer was complete, and then there is no rest to fetch.
    const auto arrived = co_await on_pool(read_ids_if_cut, answer, id_field);
    if (!arrived)
        co_return features;

    // What has come shows at once. The former features of a map that never rests must not add up.
    if (graphic_ids().size() < Left_out_features::most)
        feature_graphics().insert(features->graphics());
    Left_out_features rest =
        co_await find_left_out_features(service(), whole, *arrived, id_field, {});
    if (!rest.is_empty()) {
        // What belongs to the view is what has arrived and what is still missing. If 1 to 5 are
        // shown, 4 to 6 have arrived and 3 and 7 are left out, then 1 and 2 go, while 3 stays
        // visible until its part comes.
        QSet<qint64> in_view(rest.ids().begin(), rest.ids().end());
        for (const Graphic* const feature : features->graphics())
            in_view.insert(Feature_graphics::object_id_of(*feature, id_field));
        feature_graphics().remove_others(in_view);
    }
    // This ends when nothing is left out or when a part has filled its room.
    while (!rest.is_empty() && !rooms_.back()->was_full()) {
        const Query next = rest.next(whole);
        Service_request request = query_request(service(), next);
        // A part that fails ends the whole query as a failure, hence the further tries.
        answer = co_await request_json_text(request.retries(3, std::chrono::seconds(5)));
        const auto part = co_await read_answer_(answer);
        part->setFields(features->fields());
        feature_graphics().insert(part->graphics());
        // The part is deleted at the end of each round and would take its graphics along, so they
        // first become children of the set that is returned.
        const QList<Graphic*> added = part->graphics();
        for (Graphic* const feature : added)
            feature->setParent(features.get());
        features->setGraphics(features->graphics() + added);
        rest.note(answer);
    }
    co_return features;
}

} // namespace VorlRuntimeQt
