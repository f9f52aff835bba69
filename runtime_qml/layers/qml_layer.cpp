/*
 * Wraps one runtime layer for QML: script writes go down to it, its signals come back as the
 * wrapper's own, and errors, legend and thumbnail are kept here as copies. The wrapper is deleted
 * as soon as its runtime layer goes; the reverse holds only after ownRtLayer. A new source either
 * restarts the same runtime layer through changeSource or brings another one through
 * exchangeRtLayer, which moves settings, connections and the place in the map or group. Signals
 * run script handlers that may delete the wrapper, which is why several methods check a QPointer
 * to it before they go on.
 */
#include "runtime_qml/layers/qml_layer.h"

#include "runtime_qml/base/lent_parts.h"
#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/unadded_child.h"
#include "runtime_qml/layers/map_item_link.h"
#include "runtime_qml/symbols/qml_renderer_factory.h"
#include "runtime_qt/map/layers/group_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/secret_utility.h"

using VorlRuntimeQt::Layer;

namespace {

constexpr char thumbnailImageId[] = "thumbnail";

// What a layer's source tells is left to the new one. Until it has told, all is the application's.
void carryOver(const Layer& former, Layer& layer) {
    layer.setVisible(former.visible());
    layer.setOpacity(former.opacity());
    // The override is read and not minScale(), which may give the service's own limit: copied,
    // that would count as written and win over the limit of the new source. NaN stands for nothing
    // written.
    if (const double scale = former.getImpl()->min_scale_override(); !qIsNaN(scale))
        layer.setMinScale(scale);
    if (const double scale = former.getImpl()->max_scale_override(); !qIsNaN(scale))
        layer.setMaxScale(scale);
    const VorlRuntimeQt::MapServiceInfo& told = former.getImpl()->service_info();
    // Copies a text only if it is not empty and differs from what the source told. With "Roads"
    // from the source, "Roads" stays behind and "My roads" is carried over.
    const auto carryText = [&](auto get, auto set, const QString& ofSource) {
        if (const QString text = (former.*get)(); !text.isEmpty() && text != ofSource)
            (layer.*set)(text);
    };
    carryText(&Layer::description, &Layer::setDescription, told.description());
    carryText(&Layer::copyrightText, &Layer::setCopyrightText, told.copyrightText());
    carryText(&Layer::serviceDescription, &Layer::setServiceDescription, told.serviceDescription());
    // The name and thumbnail of a ready layer stay behind, even if the application has set them.
    if (former.isReady())
        return;
    // One that has left its map still has the name that its source told.
    carryText(&Layer::name, &Layer::setName, told.mapName());
    if (!former.thumbnail().isNull())
        layer.setThumbnail(former.thumbnail());
}

void takePlaceOf(Layer& former, Layer& layer) {
    // The group is asked first, because a layer in a group can have a map too without being one of
    // the map's own layers.
    if (VorlRuntimeQt::GroupLayerBase* const group = former.group()) {
        const int index = group->getLayers().indexOf(&former);
        const bool wasStarted = former.status() != VorlRuntimeQt::LayerStatus::Uninitialized;
        // The new layer goes in before the former comes out, which shifts the former by one, so
        // its index is looked up again. [A, former, B] becomes [A, new, former, B] and then [A,
        // new, B].
        group->addLayerAt(&layer, index);
        group->remove(group->getLayers().indexOf(&former));
        // A group member begins here only if the former had begun; otherwise it stays
        // uninitialized as that was.
        if (wasStarted)
            layer.initialize();
    } else if (VorlRuntimeQt::Map* const map = former.map()) {
        const int index = map->layers().indexOf(&former);
        // Here the former leaves first, so the same index is right for the new layer: [A, former,
        // B], [A, B], [A, new, B].
        map->removeLayer(index);
        map->insertLayer(&layer, index);
    }
}

} // namespace

QmlLayer::QmlLayer(Layer* layer, QObject* parent)
    : QmlObject(parent, wrapperCaching), QmlImageSource(this), m_layer(layer) {
    endWithRtLayer();
    // Named with its class because a virtual call in a constructor doesn't reach the override of a
    // derived class. A kind with signals of its own has to connect them itself.
    QmlLayer::connectSignals();
    followMap();
    connect(this, &QmlLayer::mapChanged, this, &QmlLayer::followMap);
    connect(this, &QmlLayer::statusChanged, this, &QmlLayer::spatialReferenceChanged);
}

// For what the layer only passes on from its map.
void QmlLayer::followMap() {
    QObject* const map = MapItemLink::of(m_layer->map()).object;
    // Without this, a second report of the same map would connect its signals twice, and each
    // change would be told twice.
    if (m_followedMap == map)
        return;
    // The former is held in a QPointer, so a map item that has been deleted meanwhile reads as
    // null and is not disconnected.
    const QPointer<QObject> former = std::exchange(m_followedMap, map);
    // The signals are given as strings because the map item is known here only as a QObject.
    for (const char* const changed : {SIGNAL(extentChanged()), SIGNAL(spatialReferenceChanged())}) {
        if (former)
            disconnect(former, changed, this, changed);
        if (map)
            connect(map, changed, this, changed);
    }
    tell({&QmlLayer::extentChanged, &QmlLayer::spatialReferenceChanged});
}

// Not later: until then a script could still reach the layer through this wrapper.
void QmlLayer::endWithRtLayer() {
    connect(m_layer, &Layer::aboutToBeDestroyed, this, [this] { delete this; });
}

void QmlLayer::exchangeRtLayer(Layer* layer) {
    Layer* const former = m_layer;
    carryOver(*former, *layer);
    replaceRtObject(m_layer, layer);
    const bool isScripts = QQmlEngine::objectOwnership(this) == QQmlEngine::JavaScriptOwnership;
    ownRtLayer();
    if (isScripts) // so that the script that made it can still destroy it
        QQmlEngine::setObjectOwnership(this, QQmlEngine::JavaScriptOwnership);
    endWithRtLayer();
    // The base part is called by itself in case an override doesn't call it. If it does, the
    // unique connections keep the signals from arriving twice.
    QmlLayer::connectSignals();
    connectSignals();
    // legend() asks the runtime layer only while this list is empty, so it must be cleared along
    // with the wrappers, which are kept by index.
    m_legend.clear();
    m_legendWrappers.clear();

    const QPointer<QmlLayer> alive(this); // joining a map reports to scripts
    // Comes after the connections, so that the wrapper hears what the new layer reports while it
    // joins.
    takePlaceOf(*former, *layer);
    if (!alive)
        return;
    emit minScaleChanged();
    emit maxScaleChanged();
    emit layerIdChanged(); // also for its map, which has been without it for a moment
    emit progressChanged();
    emit statusChanged();
}

void QmlLayer::changeSource(const std::function<void()>& change) {
    const bool wasOnMap = m_layer->map() && !m_layer->group();
    const bool wasStarted = m_layer->status() != VorlRuntimeQt::LayerStatus::Uninitialized;
    bool hadError = false;
    const QPointer<QmlLayer> alive(this); // beginning reports to scripts
    // The old error is cleared right after the change and before the layer begins anew, so that an
    // error of the new attempt is not wiped out.
    m_layer->changeSource([&] {
        change();
        hadError = !std::exchange(m_error, {}).isEmpty();
    });
    if (alive && wasStarted)
        emit statusChanged();
    if (alive && wasOnMap)
        emit layerIdChanged(); // as above
    // An error that is still gone has been told by nobody: setError({}) finds the text empty
    // already and emits nothing. If the new attempt has failed, setError has emitted the signal
    // itself.
    if (alive && hadError && m_error.isEmpty())
        emit errorChanged();
}

bool QmlLayer::acceptsStart(bool hasBegun, const QString& refusal) {
    const bool isLate = hasBegun && !m_page.isGoingOn();
    if (isLate)
        raiseError(QmlEnums::CategoryProperty, refusal);
    return !isLate;
}

bool QmlLayer::changeStart(const QString& setting, const std::function<void()>& change) {
    // A layer that has failed doesn't count as begun, so its setting can change at any time, and
    // `change` then runs without a restart.
    const bool hasBegun = status() == QmlEnums::LayerStatusInitialized ||
                          status() == QmlEnums::LayerStatusInitializing;
    if (!acceptsStart(hasBegun, "It is too late to change " + setting +
                                    ": the layer has begun to initialize."))
        return false;
    // A begun layer gets here only while its page is being completed. It has already used the old
    // setting, so it must begin again.
    hasBegun ? changeSource(change) : change();
    return true;
}

void QmlLayer::componentComplete() {
    QmlObject::componentComplete();
    // As long as this goes on, acceptsStart lets the settings of a begun layer change, whatever
    // the order in which the page assigns them.
    m_page.begin();
    warnIfUnseen(*this,
                 "in another item, and so not shown. Declare it in the map itself, where an "
                 "Instantiator makes layers for a model, or call addLayer.",
                 wasAdded);
}

void QmlLayer::ownRtLayer() {
    // As a child, the runtime layer is deleted with the wrapper. By then ~QObject has cut the
    // wrapper's connections, so the deletion in endWithRtLayer doesn't run a second time.
    m_layer->setParent(this);
    setupNewRtPtr(m_layer);
}

void QmlLayer::connectSignals() {
    connect(m_layer, &Layer::layerCreateComplete, this, &QmlLayer::onLayerCreateComplete,
            Qt::UniqueConnection);
    connect(m_layer, &Layer::layerCreateError, this, &QmlLayer::onLayerCreateError,
            Qt::UniqueConnection);
    connect(m_layer, &Layer::layerProgress, this, &QmlLayer::progressChanged, Qt::UniqueConnection);
    connect(m_layer, &Layer::waitingForNetworkChanged, this, &QmlLayer::waitingForNetworkChanged,
            Qt::UniqueConnection);
    connect(m_layer, &Layer::pictureError, this, &QmlLayer::onPictureError, Qt::UniqueConnection);
    connect(m_layer, &Layer::legendArrived, this, &QmlLayer::legendChanged, Qt::UniqueConnection);
}

void QmlLayer::disconnectSignals() {
    // This also cuts the connection that deletes the wrapper with its layer, so it must be made
    // again at once, or m_layer could be left dangling.
    m_layer->disconnect(this);
    endWithRtLayer();
}

void QmlLayer::initializeProperties(const QVariantMap& properties) {
    static constexpr const char* layerProperties[] = {
        "name",    "description", "copyrightText", "opacity",
        "visible", "minScale",    "maxScale",      "serviceDescription"};
    for (const char* key : layerProperties) {
        // An absent key leaves the property as it is, rather than writing an invalid value to it.
        if (!properties.contains(key))
            continue;
        qCDebug(QML_LAYER) << Q_FUNC_INFO << "setProperty" << QString(key) << properties[key];
        // Goes through the Qt property, so the same setter runs as for a write from QML, with its
        // checks and signals.
        setProperty(key, properties[key]);
    }
}

void QmlLayer::tell(std::initializer_list<void (QmlLayer::*)()> changes) {
    const QPointer<QObject> alive(this);
    for (const auto changed : changes) {
        if (alive)
            emit(this->*changed)();
    }
}

// The source may have brought all this.
void QmlLayer::onLayerCreateComplete() {
    updateThumbnail();
    const QPointer<QObject> alive(this);
    // The error is cleared before the status is told, so a handler of statusChanged already reads
    // the new text. Its own signal may delete the layer, hence the check after it.
    setError({});
    if (alive)
        tell({&QmlLayer::minScaleChanged, &QmlLayer::maxScaleChanged, &QmlLayer::statusChanged,
              &QmlLayer::nameChanged, &QmlLayer::descriptionChanged,
              &QmlLayer::copyrightTextChanged, &QmlLayer::serviceDescriptionChanged,
              &QmlLayer::thumbnailUrlChanged});
}

void QmlLayer::onLayerCreateError(const QString& text) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO << metaObject()->className() << name()
                       << SecretUtility::masked(text);
    const QPointer<QObject> alive(this);
    setError(text);
    // An attempt that has failed leaves the layer without the texts that it had.
    if (alive)
        tell({&QmlLayer::statusChanged, &QmlLayer::nameChanged, &QmlLayer::descriptionChanged,
              &QmlLayer::copyrightTextChanged, &QmlLayer::serviceDescriptionChanged});
}

// Clears no error of another kind.
void QmlLayer::onPictureError(const QString& reason) {
    const QString former = std::exchange(m_pictureError, reason);
    // An empty reason takes back only the picture error told before. If that was "A" and the layer
    // now shows "B" from a failed start, "B" stays; if it still shows "A", the error is cleared.
    if (!reason.isEmpty() || errorText() == former)
        setError(reason);
}

QmlRenderer* QmlLayer::lendRenderer(VorlRuntimeQt::Renderer* renderer) const {
    // Slot 0 holds one wrapper, which is reused while it stands for this same runtime renderer, so
    // repeated reads give the same object. changeRenderer puts the application's own wrapper
    // there.
    QmlRenderer* const wrapper = m_renderer.at(
        this, 0, [&](const QmlRenderer& kept) { return kept.rtObject() == renderer; },
        [&] { return QmlRendererFactory::create(renderer); });
    return LentParts::lend(this, "renderer", wrapper);
}

void QmlLayer::setError(const QString& text) {
    // The text is stored before the signal, so handlers read the new one. The same text again
    // tells nothing.
    if (std::exchange(m_error, text) != text)
        emit errorChanged();
}

QString QmlLayer::layerTypeString() const {
    return QMetaEnum::fromType<QmlEnums::LayerType>().valueToKey(m_layer->type());
}

QString QmlLayer::statusString() const {
    // A value without a key makes valueToKey return null, which becomes an empty string.
    return QMetaEnum::fromType<QmlEnums::LayerStatus>().valueToKey(status());
}

void QmlLayer::initialize() {
    const QmlEnums::LayerStatus former = status();
    // Copied, because the call below can overwrite m_error through onLayerCreateError.
    const QString formerError = m_error;
    const QPointer<QObject> alive(this);
    m_layer->initialize();
    if (!alive)
        return;
    if (former == QmlEnums::LayerStatusInitialized && status() == former)
        setError(formerError); // the call has been refused, and the layer works as before
    const bool wasIdle =
        former == QmlEnums::LayerStatusErrored || former == QmlEnums::LayerStatusUninitialized;
    // Only the step from idle to initializing is told here. If the layer has finished or failed
    // within the call, onLayerCreateComplete or onLayerCreateError has told its status already.
    if (wasIdle && status() == QmlEnums::LayerStatusInitializing) // or its outcome has been told
        emit statusChanged();
}

QmlUserCredentials* QmlLayer::credentials() const {
    return QmlUserCredentials::partOf(this, m_layer->credentials());
}

void QmlLayer::setCredentials(QmlUserCredentials* credentials) {
    if (!credentials) {
        if (std::exchange(m_credentials, {}).isUndefined())
            return;
        m_layer->setCredentials(nullptr);
        return emit credentialsChanged();
    }
    const QmlEnums::LayerStatus formerStatus = status();
    const auto* const former = m_layer->credentials();
    const bool isRetry = formerStatus == QmlEnums::LayerStatusErrored;
    // Writing the same credentials again does nothing, except after a failure, when it is a
    // request to try again.
    if (credentials->rtObject() == former && !isRetry)
        return;
    const QPointer<QObject> alive(this);
    const auto change = [&] {
        if (QJSEngine* const engine = qjsEngine(credentials))
            m_credentials = engine->toScriptValue<QObject*>(credentials);
        if (isRetry)
            m_layer->reinitialize(credentials->rtObject());
        else
            m_layer->setCredentials(credentials->rtObject());
    };
    // If the change is refused, the lambda has not run, so the held script value and the layer's
    // credentials are both as before.
    if (!changeStart("the credentials", change) || !alive)
        return;
    // A retry with the same credentials is no change of them; only the status is told then.
    if (m_layer->credentials() != former)
        emit credentialsChanged();
    if (alive && status() != formerStatus)
        emit statusChanged();
}

void QmlLayer::setOpacity(double value) {
    // In double, 0.1 differs from the kept 0.1f, which is about 0.100000001, and so the same write
    // would count as a change each time.
    if (float(value) == float(opacity())) // the precision in which it is kept
        return;
    m_layer->setOpacity(value);
    emit opacityChanged();
}

// A scale that reads the same already is passed on too: that may be a limit of the service, or none
// because the service has yet to tell.
void QmlLayer::setMinScale(double scale) {
    const double former = minScale();
    m_layer->setMinScale(scale);
    if (minScale() != former)
        emit minScaleChanged();
}

void QmlLayer::setMaxScale(double scale) {
    const double former = maxScale();
    m_layer->setMaxScale(scale);
    if (maxScale() != former)
        emit maxScaleChanged();
}

QmlEnvelope* QmlLayer::extent() const {
    return newScriptObject<QmlEnvelope>(m_layer->extent());
}

QmlEnvelope* QmlLayer::fullExtent() const {
    return writablePart(this, "fullExtent", newScriptObject<QmlEnvelope>(m_layer->fullExtent()));
}

QmlSpatialReference* QmlLayer::spatialReference() const {
    return newScriptObject<QmlSpatialReference>(m_layer->spatialReference());
}

QmlSpatialReference* QmlLayer::defaultSpatialReference() const {
    return writablePart(this, "defaultSpatialReference",
                        newScriptObject<QmlSpatialReference>(m_layer->defaultSpatialReference()));
}

QUrl QmlLayer::thumbnail() {
    // requestImage serves the copy in m_thumbnail, so that is brought up to date before its
    // address is given out.
    updateThumbnail();
    return requestImageUrl(thumbnailImageId);
}

void QmlLayer::setThumbnail(const QUrl& url) {
    // Writing back the address that was just read must end here, as it names the provided picture
    // and no file.
    if (url == thumbnail())
        return;
    const QString path = FileUtility::resolvedPath(url, true);
    const QImage image = PictureUtility::readFile(path);
    // A picture that can't be read raises an error and leaves the former one in place.
    if (image.isNull()) {
        qCWarning(QML_LAYER) << Q_FUNC_INFO << "Failed to load image" << SecretUtility::masked(url)
                             << path;
        raiseError(QmlEnums::CategoryProperty, QString("Error loading image from:%1").arg(path));
        return;
    }
    m_layer->setThumbnail(image);
    updateThumbnail();
    emit thumbnailUrlChanged();
}

void QmlLayer::updateThumbnail() {
    const QImage image = m_layer->thumbnail();
    if (image == m_thumbnail)
        return;
    // The image-loading thread reads m_thumbnail, so it is replaced under the lock. The layer
    // itself is asked before that, in this thread.
    const auto lock = QmlImageProvider::lockSources();
    m_thumbnail = image;
    markImagesChanged();
}

QImage QmlLayer::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    if (id != thumbnailImageId)
        return defaultImage(id, size, requestedSize);
    *size = m_thumbnail.size();
    // The picture is returned in its full size, whatever size was requested. The returned QImage
    // shares its data by reference count, so a later replacement of m_thumbnail leaves it valid.
    return m_thumbnail;
}

QQmlListProperty<QmlLayerLegendInfo> QmlLayer::legend() {
    // An empty legend is not remembered as an answer: each read asks again until there are
    // entries.
    if (m_legend.isEmpty()) {
        const QPointer<QmlLayer> alive(this);
        // Asking may wait and let the wrapper be deleted meanwhile, so the result goes into a
        // local first, and m_legend is touched only after the check.
        const auto entries = m_layer->legend().layerLegendInfos();
        if (!alive)
            return {};
        m_legend = entries;
        qCDebug(QML_LAYER) << Q_FUNC_INFO << "count=" << m_legend.size();
    }
    return objectList<&QmlLayer::legendCount, &QmlLayer::legendAt>(this);
}

QmlLayerLegendInfo* QmlLayer::legendAt(int index) {
    // `index` must be below legendCount(), since the list is read without a check.
    return m_legendWrappers.at(this, index, m_legend[index]);
}

void QmlLayer::joinHolder(QObject& holder) {
    // Set even if the parent stays, and not reset when the layer leaves, so that wasAdded remains
    // true.
    m_wasAdded = true;
    const QObject* const owner = parent();
    const bool isOfFormerHolder =
        owner && (owner->inherits("QmlMap") || qobject_cast<const QmlLayer*>(owner));
    // A layer without a parent, or with a map or another layer as its parent, goes over to the new
    // holder. One declared in some other item stays that item's child.
    if (!owner || isOfFormerHolder)
        setParent(&holder);
}

QmlMap* QmlLayer::map() const {
    return MapItemLink::of(m_layer->map()).item;
}

bool QmlLayer::move(QmlEnums::MoveOperation operation) {
    VorlRuntimeQt::Map* map = m_layer->map();
    // A layer in a group is not among the map's own layers, so indexOf gives -1 for it, as for one
    // without a map.
    const int index = map ? map->layers().indexOf(m_layer) : -1;
    if (index < 0)
        return false;
    const int last = map->layerCount() - 1;
    // The highest index is the top. With four layers, moving up from 3 gives 4 and moving down
    // from 0 gives -1, both refused below; moving to the top from 3 gives 3 again, which is no
    // move.
    const int target = operation == QmlEnums::MoveOperationUp         ? index + 1
                       : operation == QmlEnums::MoveOperationDown     ? index - 1
                       : operation == QmlEnums::MoveOperationToTop    ? last
                       : operation == QmlEnums::MoveOperationToBottom ? 0
                                                                      : index;
    if (target == index || target < 0 || target > last || !map->moveLayer(index, target))
        return false;
    // The item is known only as a QObject, so its signal is emitted by name.
    if (QObject* const item = MapItemLink::of(map).object)
        QMetaObject::invokeMethod(item, "layersChanged");
    return true;
}
