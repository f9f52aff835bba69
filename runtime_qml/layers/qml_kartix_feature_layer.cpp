/*
 * Connects a feature layer to QML and swaps its runtime layer for a new one when the source or the
 * rendering mode changes. The setters of the source store their value first, then `reCreate`
 * builds a runtime layer from the stored values, carries the settings over and exchanges the two.
 * The other setters write straight to the current runtime layer. Selecting and querying go through
 * one operation each, which `connectSignals` ties to the runtime layer's signals for completion
 * and error.
 */
#include "runtime_qml/layers/qml_kartix_feature_layer.h"

#include "runtime_qml/base/part_link.h"
#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qt/layers/features/kartix_feature_layer_impl.h"

using OnlineLayer = QmlKartixFeatureLayer;

OnlineLayer::QmlKartixFeatureLayer(Runtime* layer, QObject* parent)
    : QmlGraphicsLayer(layer, parent) {
    // While the base constructor runs, a virtual call cannot reach this class's override, so the
    // connections are made here. The qualified name settles which version runs, even when a
    // derived class is being built.
    OnlineLayer::connectSignals();
}

OnlineLayer::QmlKartixFeatureLayer(QObject* parent) : OnlineLayer(new Runtime, parent) {
    ownRtLayer();
}

OnlineLayer::QmlKartixFeatureLayer(const QVariantMap& json, QObject* parent)
    : OnlineLayer(new Runtime(json["url"].toString(), nullptr, renderingModeOf(json), false),
                  parent) {
    ownRtLayer();
    // This has to come before the properties are set: `setUrl` then finds the same address and
    // returns, instead of building a second runtime layer.
    m_url = rt()->url();
    initializeProperties(json);
}

void OnlineLayer::connectSignals() {
    QmlGraphicsLayer::connectSignals();
    // Unique connections keep the signals from arriving twice if this method runs again for the
    // same runtime layer. Qt supports that for member functions but not for lambdas.
    connect(rt(), &Runtime::featuresMerged, this, &OnlineLayer::graphicsChanged,
            Qt::UniqueConnection);
    connect(rt(), &Runtime::fetchError, this, &OnlineLayer::setError, Qt::UniqueConnection);
    m_select.follow(rt(), &Runtime::selectFeaturesComplete, &Runtime::selectFeaturesError);
    m_query.follow(rt(), &Runtime::queryFeaturesComplete, &Runtime::queryFeaturesError);
    m_related.follow(rt(), &Runtime::queryRelatedRecordsComplete,
                     &Runtime::queryRelatedRecordsError);
}

void OnlineLayer::onLayerCreateComplete() {
    // A handler of any of these signals may delete this layer, so the pointer is checked before
    // each further step that uses it.
    const QPointer<QObject> alive(this);
    for (const auto changed : {&Self::displayFieldChanged, &Self::objectIdFieldChanged,
                               &Self::typeIdFieldChanged, &Self::capabilitiesChanged}) {
        if (alive)
            emit(this->*changed)();
    }
    if (alive)
        emit rendererChanged();
    if (alive)
        QmlGraphicsLayer::onLayerCreateComplete();
}

bool OnlineLayer::canRecreate(const char* what) {
    // A layer that failed counts as idle, so it can get another source. Being on a map rules that
    // out in either state: an errored layer on no map passes, an uninitialized one on a map does
    // not.
    const bool isIdle =
        status() == QmlEnums::LayerStatusUninitialized || status() == QmlEnums::LayerStatusErrored;
    return acceptsStart(!isIdle || rt()->map(),
                        QString("Layer is already initialized, %1 cannot be changed").arg(what));
}

// QML assigns declared properties in no fixed order, so none may be lost to a later one.
void OnlineLayer::reCreate(QmlEnums::RenderingMode mode, void (Self::*changed)()) {
    Runtime* const former = rt();
    // A layer definition takes precedence over the URL, which stays in `m_url`. Setting the
    // definition back to an empty text therefore brings the service at that URL back.
    auto* const layer = new Runtime(m_layerDefinition.isEmpty() ? m_url : QString(),
                                    credentials() ? credentials()->rtObject() : nullptr,
                                    enumCast<VorlRuntimeQt::RenderingMode>(mode), false);
    layer->takeSettingsOf(*former);
    // What the former source has supplied is no setting: the new one brings its own.
    const auto& described =
        static_cast<VorlRuntimeQt::Kartix_feature_layer_impl*>(former->getImpl())->layer_info();
    // A renderer that differs from the described one was set on the layer and has to survive the
    // change of source.
    if (former->renderer() != described.renderer())
        layer->setRenderer(former->renderer());
    if (former->name() == described.name())
        former->setName({});
    // The link made in `setTimeInterval` belongs to the former runtime layer, so the new one needs
    // its own. This is what `m_interval` keeps the wrapper for.
    linkPart(layer, "timeInterval", &Runtime::timeInterval, &Runtime::setTimeInterval,
             m_interval.wrapper.data());

    // The collection is read here and not when it is set, so QML may assign it before or after the
    // definition. Without a definition it has no effect yet.
    const auto define = [&] {
        return layer->createFromLayerDefinition(
            m_layerDefinition, featureCollection() ? featureCollection()->rtFeatureSet() : nullptr);
    };
    // A failure does not stop the exchange: the property keeps the new definition, and its change
    // is still announced.
    if (!m_layerDefinition.isEmpty() && !guarded(false, define, QmlEnums::CategoryProperty))
        qCCritical(QML_LAYER) << "Failed to initialize KartixFeatureLayer from layerDefinition"
                              << m_layerDefinition;
    const QPointer<QObject> alive(this);
    exchangeRtLayer(layer);
    if (alive)
        emit(this->*changed)();
}

void OnlineLayer::setUrl(const QString& url) {
    // There is no call of `canRecreate` here, so a layer that is on a map or initialized is
    // rebuilt too.
    if (url == m_url)
        return;
    m_url = url;
    reCreate(renderingMode(), &Self::urlChanged);
}

void OnlineLayer::setLayerDefinition(const QString& definition) {
    // The comparison comes first, so writing the same definition again is ignored at any time and
    // never reaches the check that can refuse it.
    if (definition == m_layerDefinition || !canRecreate("layerDefinition"))
        return;
    m_layerDefinition = definition;
    reCreate(renderingMode(), &Self::layerDefinitionChanged);
}

void OnlineLayer::setCredentials(QmlUserCredentials* credentials) {
    // Null skips `canRecreate` because taking credentials away needs no new runtime layer.
    if (credentials == this->credentials() || (credentials && !canRecreate("credentials")))
        return;
    m_givenCredentials.keep(credentials);
    if (!credentials) {
        rt()->setCredentials(nullptr);
        return emit credentialsChanged();
    }
    reCreate(renderingMode(), &Self::credentialsChanged);
}

void OnlineLayer::setFeatureCollection(QmlFeatureSet* features) {
    if (!features || features == featureCollection() || !canRecreate("feature collection"))
        return;
    m_collection.keep(features);
    reCreate(renderingMode(), &Self::featureCollectionChanged);
}

void OnlineLayer::setRenderingMode(QmlEnums::RenderingMode mode) {
    // The mode is not stored in this class but handed to the new runtime layer. The other callers
    // of `reCreate` pass the current mode, or it would be lost with the former layer.
    if (mode != renderingMode() && acceptEnum(mode) && canRecreate("RenderingMode"))
        reCreate(mode, &Self::renderingModeChanged);
}

void OnlineLayer::setUseAdvancedSymbology(bool use) {
    if (use != useAdvancedSymbology() &&
        succeeds([&] { rt()->setUseAdvancedSymbology(use); }, QmlEnums::CategoryProperty))
        emit useAdvancedSymbologyChanged();
}

void OnlineLayer::setMaxAllowableOffset(double offset) {
    const auto former = rt()->maxAllowableOffset();
    rt()->setMaxAllowableOffset(offset);
    // The value is read back, so the signal follows what the runtime layer now holds rather than
    // what was asked for.
    tellIfOther(former, rt()->maxAllowableOffset(), &OnlineLayer::maxAllowableOffsetChanged);
}

QmlTimeExtent* OnlineLayer::timeInterval() const {
    return getWrapper<VorlRuntimeQt::TimeExtent, QmlTimeExtent>(rt()->timeInterval());
}

void OnlineLayer::setTimeInterval(QmlTimeExtent* interval) {
    acceptObject("timeInterval", &OnlineLayer::setTimeInterval, interval);
    m_interval.keep(interval);
    if (linkPart(rt(), "timeInterval", &Runtime::timeInterval, &Runtime::setTimeInterval, interval))
        emit timeIntervalChanged();
}

void OnlineLayer::setOperationMode(QmlEnums::QueryMode mode) {
    if (!acceptEnum(mode))
        return;
    const auto former = rt()->operationMode();
    rt()->setOperationMode(enumCast<VorlRuntimeQt::QueryMode>(mode));
    tellIfOther(former, rt()->operationMode(), &OnlineLayer::operationModeChanged);
}

void OnlineLayer::setDynamicLayerInfo(QmlDynamicLayerInfo* dynamicLayerInfo) {
    if (dynamicLayerInfo)
        succeeds([&] { rt()->setDynamicLayerInfo(dynamicLayerInfo->rtDynamicLayerInfo()); });
}

QmlTimeExtent* OnlineLayer::timeExtent() const {
    return getWrapper<VorlRuntimeQt::TimeExtent, QmlTimeExtent>(rt()->timeExtent());
}

QmlTimeInfo* OnlineLayer::timeInfo() const {
    return getWrapper<VorlRuntimeQt::TimeInfo, QmlTimeInfo>(rt()->timeInfo());
}

// An array, as a script cannot read a list property that a method returns.
QVariantList OnlineLayer::selectedFeatures() {
    QVariantList features;
    for (const QString& id : selectionIds())
        features.append(QVariant::fromValue<QObject*>(graphic(id)));
    // The array's wrappers need a reference that outlasts the call, or the garbage collector could
    // delete them while a view still shows them.
    m_lastSelection.keepLatest(features, qjsEngine(this));
    return features;
}

int OnlineLayer::addSelectedGraphic(const QVariant& graphic) {
    const QPointer<QObject> alive(this);
    const QString id = addGraphic(graphic);
    if (alive)
        selectGraphic(id);
    // `toInt` turns a text that is no number into 0, so a failure shows as -1 only if `addGraphic`
    // gives the text "-1".
    return id.toInt();
}

QmlGraphic* OnlineLayer::createFeatureWithTemplate(QmlFeatureTemplate* featureTemplate,
                                                   QmlGeometry* geometry) {
    if (!featureTemplate || !geometry)
        return nullptr;
    // The new graphic is in no layer that could own it, so its wrapper does.
    return QmlGraphic::owning(
        rt()->createFeatureWithTemplate(featureTemplate->rtValue(), geometry->rtGeometry()));
}

QmlGraphic* OnlineLayer::createFeatureWithType(QmlFeatureType* featureType, QmlGeometry* geometry) {
    if (!featureType || !geometry)
        return nullptr;
    return QmlGraphic::owning(
        rt()->createFeatureWithType(featureType->rtValue(), geometry->rtGeometry()));
}

QmlEditCapabilities* OnlineLayer::editCapabilities(const QVariant& graphic) {
    // This local object owns a graphic that is made from JSON, which therefore ends with the
    // method. The result must not refer to it.
    QObject madeFromJson;
    return newScriptObject<QmlEditCapabilities>(rt()->editCapabilities(
        graphic.isNull() ? nullptr : QmlGraphic::rtGraphic(graphic, &madeFromJson)));
}

QmlEditInfo* OnlineLayer::editInfo(const QVariant& graphic, QmlEnums::ActionType actionType) {
    QObject madeFromJson;
    return newScriptObject<QmlEditInfo>(
        rt()->editInfo(QmlGraphic::rtGraphic(graphic, &madeFromJson), actionType));
}

void OnlineLayer::selectFeatures(const QVariant& query, QmlEnums::SelectionMethod selectionMethod) {
    // An invalid method is turned away before the operation starts, so the status, result and
    // error of the last selection stay as they are.
    if (acceptEnum(selectionMethod))
        m_select.start([&] {
            rt()->selectFeatures(QmlQuery::rtQuery(query),
                                 enumCast<VorlRuntimeQt::SelectionMethod>(selectionMethod));
        });
}

void OnlineLayer::queryFeatures(const QVariant& query) {
    // The query is converted inside the callback, as part of the operation. The callbacks of all
    // three operations capture their arguments by reference, so `start` must run them before it
    // returns.
    m_query.start([&] { rt()->queryFeatures(QmlQuery::rtQuery(query)); });
}

void OnlineLayer::queryRelatedRecords(const QList<int>& objectIds, int relationshipId,
                                      const QStringList& outFields, bool returnGeometry) {
    m_related.start(
        [&] { rt()->queryRelatedRecords(objectIds, relationshipId, outFields, returnGeometry); });
}
