// How a KartixFeatureLayer is made and set, and how it queries and selects.

#include "runtime_qt/layers/features/kartix_feature_layer.h"

#include "runtime_qt/core/exception.h"
#include "runtime_qt/layers/features/kartix_feature_layer_impl.h"
#include "runtime_qt/tasks/query/query_task.h"

namespace VorlRuntimeQt {
namespace {

// Presents a Kartix_feature_layer_impl, which holds the settings and the description, as a layer
// with signals. The constructor passes the implementation's signals on as the layer's own, and
// setters write into the shared settings, some of them then starting a query or the description
// again. Queries and selections first ask `hasService`, then run `findFeatures` as a job that
// merges the answer into the graphics and ends in a completion signal or in `fail`. The count
// `shownEdits_`, raised by the editing code, tells `findFeatures` that an answer is out of date.
constexpr char collections_cannot_query[] = "Feature Collections do not support querying.";

// A NaN offset compares false here and so counts as none. A precision of 0 is coarse too, since it
// keeps no decimals; a negative one, such as the -1 that `selectFeatures` sets, is not.
bool asks_for_coarse_shapes(const Query& query) {
    return query.maxAllowableOffset() > 0 || query.geometryPrecision() >= 0;
}

} // namespace

// The other constructors all lead here, so whatever each layer needs from the start, such as these
// connections, belongs in this one.
KartixFeatureLayer::KartixFeatureLayer(const QString& url, UserCredentials* credentials,
                                       RenderingMode mode, bool useAdvancedSymbology,
                                       double maxAllowableOffset, QObject* parent)
    : GraphicsLayer(new Kartix_feature_layer_impl(mode), parent) {
    impl().set_url(url);
    if (credentials)
        impl().set_credentials(credentials);
    impl().settings.use_advanced_symbology = useAdvancedSymbology;
    impl().settings.max_allowable_offset = maxAllowableOffset;
    connect(&impl(), &Kartix_feature_layer_impl::query_error, this,
            &KartixFeatureLayer::featureLayerError);
    connect(&impl(), &Kartix_feature_layer_impl::fetch_error, this,
            &KartixFeatureLayer::fetchError);
    connect(&impl(), &Kartix_feature_layer_impl::features_merged, this,
            &KartixFeatureLayer::featuresMerged);
    // One emission of the first signal brings the second with the same pointer, so a job has to
    // name just one completion.
    connect(this, &KartixFeatureLayer::selectFeaturesComplete, this,
            &KartixFeatureLayer::selectFeatureComplete);
}

KartixFeatureLayer::KartixFeatureLayer(const QString& layerDefinition, FeatureSet* features,
                                       QueryMode mode, QObject* parent)
    : KartixFeatureLayer(parent) {
    // Comes before the definition, so that the mode already holds when the implementation takes
    // over the features.
    setOperationMode(mode);
    createFromLayerDefinition(layerDefinition, features);
}

// The cast relies on the constructor, which gives the base class an object of exactly this type.
// The reference is not const although the method is, so the const getters can share it with the
// setters.
Kartix_feature_layer_impl& KartixFeatureLayer::impl() const {
    return *static_cast<Kartix_feature_layer_impl*>(getImpl());
}

const FeatureLayerInfo& KartixFeatureLayer::info() const {
    return impl().layer_info();
}

bool KartixFeatureLayer::createFromLayerDefinition(const QString& layerDefinition,
                                                   FeatureSet* features) {
    return impl().create_from_layer_definition(layerDefinition, features);
}

bool KartixFeatureLayer::createFromLayerDefinition(const QString& layerDefinition,
                                                   RenderingMode mode) {
    // If this throws, the definition has not been touched yet. In the other order a refused mode
    // would leave the layer already made from the new definition.
    impl().change_rendering_mode(mode);
    return createFromLayerDefinition(layerDefinition);
}

bool KartixFeatureLayer::isAllowGeometryUpdates() const {
    return impl().has_layer_info() && info().isAllowGeometryUpdates();
}

bool KartixFeatureLayer::isEditable() const {
    return impl().is_editable();
}

// Null takes an earlier info away. The clone belongs to the settings, so the caller may change or
// delete its own afterwards.
void KartixFeatureLayer::setDynamicLayerInfo(DynamicLayerInfo* info) {
    if (status() != LayerStatus::Uninitialized)
        throw Exception("Cannot set dynamic layer info after layer is initialised");
    impl().settings.dynamic_layer_info.reset(info ? info->clone() : nullptr);
}

void KartixFeatureLayer::setUseAdvancedSymbology(bool use) {
    if (isReady())
        throw Exception("KartixFeatureLayer is already initialized. Cannot set advanced symbology "
                        "attribute.");
    // `std::exchange` stores the new value and gives back the old one, so the description starts
    // again only on a real change: true set over true does nothing.
    if (std::exchange(impl().settings.use_advanced_symbology, use) != use)
        impl().restart_description();
}

bool KartixFeatureLayer::useAdvancedSymbology() const {
    return impl().settings.use_advanced_symbology;
}

double KartixFeatureLayer::maxAllowableOffset() const {
    return impl().settings.max_allowable_offset;
}

void KartixFeatureLayer::setMaxAllowableOffset(double offset) {
    impl().settings.max_allowable_offset = offset;
}

int KartixFeatureLayer::bufferFactor() const {
    return impl().settings.buffer_factor;
}

void KartixFeatureLayer::setBufferFactor(int factor) {
    impl().settings.buffer_factor = factor;
}

QueryMode KartixFeatureLayer::operationMode() const {
    return impl().settings.operation_mode;
}

void KartixFeatureLayer::setOperationMode(QueryMode mode) {
    impl().settings.operation_mode = mode;
    impl().set_dirty();
}

QString KartixFeatureLayer::definitionExpression() const {
    // With nothing set, a service's own "A = 1" is what the caller reads; after setting "B = 2" it
    // is "B = 2" alone.
    const QString own = impl().settings.definition_expression;
    return own.isEmpty() ? info().definitionExpression() : own;
}

void KartixFeatureLayer::setDefinitionExpression(const QString& where) {
    if (std::exchange(impl().settings.definition_expression, where) != where)
        requery();
}

QStringList KartixFeatureLayer::outFields() const {
    return impl().with_object_id(impl().settings.out_fields);
}

// Names are kept without surrounding blanks, so " NAME" is stored as "NAME". The object id is not
// stored but put in when the list is read, and no query starts here.
void KartixFeatureLayer::setOutFields(const QStringList& names) {
    impl().settings.out_fields.clear();
    for (const QString& name : names)
        impl().settings.out_fields.append(name.trimmed());
}

TimeExtent* KartixFeatureLayer::timeInterval() const {
    return impl().time_interval();
}

void KartixFeatureLayer::setTimeInterval(TimeExtent* interval) {
    impl().set_time_interval(interval);
}

// Copies the settings as a whole, without the checks of the single setters and without starting a
// query.
void KartixFeatureLayer::takeSettingsOf(const KartixFeatureLayer& other) {
    GraphicsLayer::takeSettingsOf(other);
    impl().settings = other.impl().settings;
}

void KartixFeatureLayer::requery() {
    impl().requery();
}

void KartixFeatureLayer::refresh() {
    impl().refresh();
}

void KartixFeatureLayer::fail(const ServiceError& error, Error_signal failed) {
    // A slot of the first signal may delete the layer, and emitting the second would then use a
    // destroyed object. `failed` is null for calls without an error signal of their own.
    const QPointer<QObject> alive(this);
    emit featureLayerError(error);
    if (alive && failed)
        emit(this->*failed)(error);
}

// False means that the refusal has already been signalled. Callers return at once, since a slot
// may have deleted the layer by then.
bool KartixFeatureLayer::hasService(Error_signal failed, const char* refusal) {
    if (!impl().is_feature_collection())
        return true;
    fail({-1, refusal, {}}, failed);
    return false;
}

void KartixFeatureLayer::queryFeatures(const Query& query) {
    const auto failed = &KartixFeatureLayer::queryFeaturesError;
    if (!hasService(failed, collections_cannot_query))
        return;
    // Only the latest query counts, so the earlier job is given up before its handle is
    // overwritten.
    jobs_.drop(query_);
    query_ = start(findFeatures(impl().adjusted(query), std::nullopt),
                   &KartixFeatureLayer::queryFeaturesComplete, failed);
}

// What is selected is drawn, found again by its id, and may be edited.
void KartixFeatureLayer::selectFeatures(const Query& query, SelectionMethod method) {
    const auto failed = &KartixFeatureLayer::selectFeaturesError;
    if (!hasService(failed, collections_cannot_query))
        return;
    Query whole = impl().adjusted(query);
    whole.setReturnGeometry(true);
    whole.setOutFields(impl().with_object_id(whole.outFields()));
    // An edit sends the shape back, so a simplified one would replace the exact one on the
    // service. A query with offset 5 and precision 2 therefore goes out with 0 and -1 on an
    // editable layer.
    if (isEditable()) {
        whole.setMaxAllowableOffset(0);
        whole.setGeometryPrecision(-1);
    }
    // The handle is not kept, so unlike `queryFeatures` a new selection does not drop one that is
    // still running.
    start(findFeatures(whole, method), &KartixFeatureLayer::selectFeaturesComplete, failed);
}

// The query is taken by value because the coroutine outlives the call that started it and may send
// it more than once.
Job<std::unique_ptr<FeatureSet>>
KartixFeatureLayer::findFeatures(Query query, std::optional<SelectionMethod> selection) {
    // An answer from before an edit would undo what the layer shows of that.
    std::unique_ptr<FeatureSet> features;
    unsigned edits = 0;
    // Say the count is 3 when the request goes out and `showEdits` makes it 4 during the wait: the
    // answer is discarded and the query sent again. The loop ends with an answer during which no
    // edit was shown.
    do {
        edits = shownEdits_;
        features =
            co_await for_user(impl().user(), query_features(impl().personal_service(), query));
    } while (edits != shownEdits_);
    // An answer may come without fields, and the receiver then gets those of the layer's
    // description.
    if (features->fields().isEmpty())
        features->setFields(fields());
    // The last argument of `update_existing` is false only for an editable layer with a coarse
    // query: with an offset of 10 the attributes are still merged, but the simplified shapes must
    // not pass for ones that can be edited.
    if (selection)
        impl().feature_graphics().select(features->graphics(), *selection,
                                         operationMode() == QueryMode::SelectionOnly);
    else
        impl().feature_graphics().update_existing(features->graphics(),
                                                  !isEditable() || !asks_for_coarse_shapes(query));
    // Comes before the completion signal, so listeners to that one find the graphics already
    // merged.
    emit featuresMerged();
    co_return features;
}

void KartixFeatureLayer::queryRelatedRecords(const QList<int>& objectIds, int relationshipId,
                                             const QStringList& outFields, bool returnGeometry) {
    const auto failed = &KartixFeatureLayer::queryRelatedRecordsError;
    if (!hasService(failed, collections_cannot_query))
        return;
    QueryRelatedRecordsParameters parameters;
    parameters.setObjectIds({objectIds.begin(), objectIds.end()});
    parameters.setRelationshipId(relationshipId);
    parameters.setOutFields(outFields);
    parameters.setReturnGeometry(returnGeometry);
    // Related records do not touch the layer's graphics, so this request needs no comparison with
    // `shownEdits_`; a newer one simply replaces it.
    jobs_.drop(relatedQuery_);
    relatedQuery_ = start(query_related_records(impl().personal_service(), parameters),
                          &KartixFeatureLayer::queryRelatedRecordsComplete, failed);
}

QList<Graphic*> KartixFeatureLayer::selectedFeatures() {
    QList<Graphic*> features;
    for (const qint64 id : selectionIds())
        features.append(graphic(id));
    // An id can be selected without a graphic to show for it, and callers should not have to test
    // for null.
    features.removeAll(nullptr);
    return features;
}

int KartixFeatureLayer::addSelectedGraphic(Graphic* graphic) {
    const qint64 id = addGraphic(graphic);
    select(id);
    return int(id);
}

} // namespace VorlRuntimeQt
