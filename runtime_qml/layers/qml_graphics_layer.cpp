/*
 * Presents a runtime graphics layer to QML, and keeps the wrappers of graphics in step with what
 * the layer holds. Graphics declared in QML wait in a list until componentComplete(); later ones
 * go straight to addGraphic(), which passes them to the runtime layer and then checks their
 * spatial reference and symbol. adoptIfHeld() ties a wrapper to its graphic so that the graphic
 * goes when the wrapper is destroyed, while wrapperOf() makes views that can go alone. Ids are
 * numbers in the runtime layer and decimal texts in QML, and -1 stands for a graphic that was not
 * added.
 */
#include "runtime_qml/layers/qml_graphics_layer.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/unadded_child.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/map.h"
#include "utility_qt/json_utility.h"

#include <QTimer>

using VorlRuntimeQt::Graphic;
using VorlRuntimeQt::GraphicsLayer;
using VorlRuntimeQt::RenderingMode;
using VorlRuntimeQt::SpatialReference;

namespace {

// Null tells addGraphic() and updateGraphic() to read the value as JSON instead.
QmlGraphic* graphicWrapperIn(const QVariant& value) {
    return qobject_cast<QmlGraphic*>(JsonUtility::unwrapped(value).value<QObject*>());
}

} // namespace

QmlGraphicsLayer::QmlGraphicsLayer(GraphicsLayer* layer, QObject* parent)
    : QmlLayer(layer, parent) {
    // The layer listens to its own signal, so whoever emits graphicsChanged need not think of the
    // count and the selection.
    connect(this, &QmlGraphicsLayer::graphicsChanged, this, &QmlGraphicsLayer::onGraphicsChanged);
    QmlGraphicsLayer::connectSignals();
}

QmlGraphicsLayer::QmlGraphicsLayer(QObject* parent) : QmlGraphicsLayer(new GraphicsLayer, parent) {
    ownRtLayer();
}

// The mode is read ahead of the other properties, because a runtime layer takes it at its
// construction. Any later change means an exchange of layers, as in setRenderingMode().
QmlGraphicsLayer::QmlGraphicsLayer(const QVariantMap& json, QObject* parent)
    : QmlGraphicsLayer(new GraphicsLayer(renderingModeOf(json)), parent) {
    ownRtLayer();
    initializeProperties(json);
}

// Static is meant by the number 0 or by the word in any case; whatever else there is, or nothing,
// gives Dynamic. toInt() returns 0 for a text that is no number too, so isNumber has to tell the
// two apart: "dynamic" yields 0 with isNumber false, fails the comparison of texts as well, and
// ends as Dynamic.
RenderingMode QmlGraphicsLayer::renderingModeOf(const QVariantMap& json) {
    const QVariant value = json.value(QStringLiteral("renderingMode"));
    bool isNumber = false;
    const bool isZero = !value.isNull() && value.toInt(&isNumber) == 0 && isNumber;
    return isZero || value.toString().compare(QLatin1String("static"), Qt::CaseInsensitive) == 0
               ? RenderingMode::Static
               : RenderingMode::Dynamic;
}

void QmlGraphicsLayer::connectSignals() {
    QmlLayer::connectSignals();
    connect(rtGraphicsLayer(), &GraphicsLayer::graphicIdsComplete, this,
            &QmlGraphicsLayer::onGraphicIdsComplete, Qt::UniqueConnection);
    // A new order changes which graphic stands at an index of `graphics`, so it counts as a change
    // of the list.
    connect(rtGraphicsLayer(), &GraphicsLayer::graphicsReordered, this,
            &QmlGraphicsLayer::graphicsChanged, Qt::UniqueConnection);
    connect(rtGraphicsLayer(), &GraphicsLayer::selectionChanged, this,
            &QmlGraphicsLayer::selectionIdsChanged, Qt::UniqueConnection);
}

// What has left the layer is not selected there either.
void QmlGraphicsLayer::onGraphicsChanged() {
    // A handler of the first signal may delete the layer, and the second step reads the runtime
    // layer.
    const QPointer<QObject> alive(this);
    emit numberOfGraphicsChanged();
    if (alive && !m_selectionIds.areLast(rtGraphicsLayer()->selectionIds()))
        emit selectionIdsChanged();
}

void QmlGraphicsLayer::componentComplete() {
    QmlLayer::componentComplete();
    // The list is emptied before the loop starts, so that a handler which appends or clears
    // graphics meanwhile does not alter what is being walked through.
    const auto declared = std::exchange(m_declaredGraphics, {});
    if (!declared.isEmpty())
        qCDebug(QML_FEATURE) << Q_FUNC_INFO << "Adding" << declared.size() << "declared graphics";
    for (QmlGraphic* graphic : declared)
        addGraphic(graphic);
    if (!declared.isEmpty())
        emit graphicsChanged();
}

QmlEnums::RenderingMode QmlGraphicsLayer::renderingMode() const {
    return enumCast<QmlEnums::RenderingMode>(rtGraphicsLayer()->renderingMode());
}

void QmlGraphicsLayer::setRenderingMode(QmlEnums::RenderingMode mode) {
    if (mode == renderingMode() || !acceptEnum(mode))
        return;
    // Refused once the layer is ready. Until then a change of mode means another runtime layer,
    // which gets the graphics, the settings and the renderer before it takes the former one's
    // place.
    GraphicsLayer* const former = rtGraphicsLayer();
    if (!acceptsStart(former->isReady(), "Unable to change the rendering mode on GraphicsLayer "
                                         "since it is already initialized"))
        return;
    // QML assigns declared properties in no fixed order, so none may be lost to this one.
    GraphicsLayer* const layer = createRtLayer(enumCast<RenderingMode>(mode));
    layer->takeSettingsOf(*former);
    layer->setRenderer(former->renderer());
    const QPointer<QmlGraphicsLayer> alive(this);
    exchangeRtLayer(layer);
    if (alive)
        emit renderingModeChanged();
    if (!alive || numberOfGraphics() == 0)
        return;
    // A copy of the ids, so handlers may add or remove graphics during the loop. Wrappers that
    // scripts already hold are told to read their id again, as their graphic now lies in another
    // runtime layer. The layer's own life is asked about at each turn, since every signal may end
    // it.
    const QList<qint64> newIds = rtGraphicsLayer()->graphicIds();
    for (const qint64 id : newIds) {
        QmlGraphic* const known = alive ? knownWrapperOf(rtGraphicsLayer()->graphic(id)) : nullptr;
        if (known)
            emit known->uniqueIdChanged();
    }
    if (alive)
        emit graphicsChanged();
}

// Has to run before the exchange, while rtGraphicsLayer() is still the layer to take the graphics
// from.
GraphicsLayer* QmlGraphicsLayer::createRtLayer(RenderingMode mode) const {
    auto* const layer = new GraphicsLayer(mode);
    layer->takeGraphicsOf(*rtGraphicsLayer());
    return layer;
}

QmlEnums::MarkerRotationMode QmlGraphicsLayer::markerRotationMode() const {
    return enumCast<QmlEnums::MarkerRotationMode>(rtGraphicsLayer()->markerRotationMode());
}

void QmlGraphicsLayer::setMarkerRotationMode(QmlEnums::MarkerRotationMode mode) {
    if (mode == markerRotationMode() || !acceptEnum(mode))
        return;
    rtGraphicsLayer()->setMarkerRotationMode(enumCast<VorlRuntimeQt::MarkerRotationMode>(mode));
    emit markerRotationModeChanged();
}

QmlRenderer* QmlGraphicsLayer::renderer() const {
    return lendRenderer(rtGraphicsLayer()->renderer());
}

void QmlGraphicsLayer::setRenderer(QmlRenderer* renderer) {
    changeRenderer(*rtGraphicsLayer(), renderer, &QmlGraphicsLayer::rendererChanged);
}

QQmlListProperty<QmlGraphic> QmlGraphicsLayer::graphics() {
    return objectList<&QmlGraphicsLayer::numberOfGraphics, &QmlGraphicsLayer::graphicAt,
                      &QmlGraphicsLayer::graphicAppend, &QmlGraphicsLayer::graphicsClear>(this);
}

// value() gives 0 for an index outside the list, where operator[] would read beyond its end.
QmlGraphic* QmlGraphicsLayer::graphicAt(int index) {
    return wrapperOf(rtGraphicsLayer()->graphic(rtGraphicsLayer()->graphicIds().value(index)));
}

// While QML is still assigning properties, the mode, the renderer or the map may be yet to come,
// so the graphic is only remembered. componentComplete() adds it.
void QmlGraphicsLayer::graphicAppend(QmlGraphic* graphic) {
    if (isInitializing())
        m_declaredGraphics.append(graphic);
    else if (addGraphic(graphic) > 0)
        emit graphicsChanged();
}

// Declared graphics that still wait are not in the runtime layer, so removeAllGraphics() alone
// would let them appear later.
void QmlGraphicsLayer::graphicsClear() {
    m_declaredGraphics.clear();
    removeAllGraphics();
}

QStringList QmlGraphicsLayer::graphicIds() const {
    return m_graphicIds.of(rtGraphicsLayer()->graphicIds());
}

void QmlGraphicsLayer::childEvent(QChildEvent* event) {
    warnOfUnaddedChild<QmlGraphic>(this, *event, "addGraphic",
                                   [](const QmlGraphic& graphic) { return graphic.wasInLayer(); });
}

// Emits no graphicsChanged, but leaves that to the callers. So componentComplete() can send one
// signal for many graphics. The result is -1 for null, for an empty wrapper and for a graphic that
// the runtime layer refuses.
qint64 QmlGraphicsLayer::addGraphic(QmlGraphic* graphic) {
    if (!graphic) {
        raiseError(QmlEnums::CategoryParameter, "A null graphic is not added.");
        return -1;
    }
    if (!hasContent(*graphic))
        return -1;
    const qint64 id = rtGraphicsLayer()->addGraphic(graphic->rtGraphic());
    if (id == -1)
        raiseError(QmlEnums::CategoryParameter, "Failed to add graphic " + graphic->toJsonString());
    else
        adoptIfHeld(graphic, id);
    // Both checks look the graphic up by its id, and do nothing where there is none.
    checkPlace(id);
    checkSymbol(id);
    return id;
}

// A script may have looked at a graphic that was added as JSON, and has since been removed.
bool QmlGraphicsLayer::hasContent(const QmlGraphic& graphic) {
    if (!graphic.rtGraphic())
        raiseError(QmlEnums::CategoryParameter,
                   "This graphic is empty, since its layer has removed it. Keep a clone() of it.");
    return graphic.rtGraphic();
}

void QmlGraphicsLayer::checkPlace(qint64 id) {
    if (const Graphic* const graphic = rtGraphicsLayer()->graphic(id))
        checkPlace(graphic->spatialReference());
}

// Whoever gives degrees to a map in metres sees nothing. Of many such graphics, one tells of it.
void QmlGraphicsLayer::checkPlace(const SpatialReference& reference) {
    // The list serves two ends. It keeps a reference from being told of twice here: a thousand
    // graphics in WKID 4326 make one entry and at most one error. It also holds what came before
    // the map was ready, for onMapReady() to go through.
    if (reference.isEmpty() || m_references.contains(reference))
        return;
    m_references.append(reference);
    const VorlRuntimeQt::Map* const map = rtGraphicsLayer()->map();
    if (map && map->isReady())
        tellIfElsewhere(reference);
}

// The connection outlasts a move of the graphic to another layer, so the wrapper is asked where it
// belongs now. sender() is valid only within a call by a signal, so this must not be called
// directly.
void QmlGraphicsLayer::onGeometryChanged() {
    const auto* const graphic = qobject_cast<QmlGraphic*>(sender());
    if (graphic && graphic->layer() == this)
        checkPlace(graphic->rtGraphic()->spatialReference());
}

// Walks through a copy, since a handler of the raised error may add a graphic and so extend the
// list.
void QmlGraphicsLayer::onMapReady() {
    const QPointer<QmlGraphicsLayer> alive(this);
    const auto references = m_references;
    for (const SpatialReference& reference : references) {
        if (alive)
            tellIfElsewhere(reference);
    }
}

void QmlGraphicsLayer::tellIfElsewhere(const SpatialReference& reference) {
    const VorlRuntimeQt::Map* const map = rtGraphicsLayer()->map();
    if (map && !VorlRuntimeQt::GeometryEngine::isSameSystem(reference, map->spatialReference()))
        raiseError(
            QmlEnums::CategoryParameter,
            QString("A graphic is in the spatial reference %1, and its map in %2. Project its "
                    "geometry, or it is drawn elsewhere.")
                .arg(reference.wkid())
                .arg(map->spatialReference().wkid()));
}

// Nothing would show, and nothing would tell why. The symbol or the renderer may be still to come.
void QmlGraphicsLayer::checkSymbol(qint64 id) {
    // Holds the id and not the graphic, as it is asked again a second later. A graphic that has
    // been removed by then counts as no longer invisible.
    const auto isInvisible = [this, id] {
        const Graphic* const graphic = rtGraphicsLayer()->graphic(id);
        return graphic && graphic->symbol().isNull() && !rtGraphicsLayer()->renderer();
    };
    const bool isOwnLayer = isLayerType(VorlRuntimeQt::LayerType::Graphics); // others bring theirs
    if (m_looksForSymbol || !isOwnLayer || !isInvisible())
        return;
    // Stays true while the timer runs, so that a thousand graphics start one timer. If the graphic
    // is still invisible afterwards, it remains true and the warning is not repeated; otherwise it
    // turns false, and a later graphic can start another check.
    m_looksForSymbol = true;
    // With this as the context, the timer's call is dropped if the layer is deleted first.
    QTimer::singleShot(1000, this, [this, isInvisible] {
        m_looksForSymbol = isInvisible(); // of many, one tells of it
        if (m_looksForSymbol)
            qWarning().noquote() << objectType() +
                                        ": a Graphic without a symbol is invisible, as the layer "
                                        "has no renderer. Give either of them a symbol.";
    });
}

// The layer may have taken a copy. It keeps the wrapper from the collector, so whoever ends that
// means the graphic. An engine that ends takes all wrappers, and must not be called then: by that
// time the layer has no context. A wrapper that the layer itself has given to a script is only a
// view of the graphic, and goes alone.
void QmlGraphicsLayer::adoptIfHeld(QmlGraphic* graphic, qint64 id) {
    Graphic* const held = graphic->rtGraphic();
    // The runtime layer holds another object under the id, so it has made a copy. The exchange
    // comes last in the condition, so only a real copy uses up the single warning.
    if (rtGraphicsLayer()->graphic(id) != held && !std::exchange(m_hasToldOfCopy, true))
        qWarning().noquote() << objectType() +
                                    ": a Graphic that is in a layer already is added as a copy, "
                                    "which does not follow it. Give each layer its own clone().";
    // A copy has no tie to this wrapper. One that is adopted already keeps the connections it has.
    if (rtGraphicsLayer()->graphic(id) != held || graphic->layer() == this)
        return;
    graphic->setLayer(this);
    connect(graphic, &QmlGraphic::geometryChanged, this, &QmlGraphicsLayer::onGeometryChanged,
            Qt::UniqueConnection);
    disconnect(graphic, &QObject::destroyed, this, nullptr); // if it comes again
    // Removes the graphic only if the layer still holds this very object. The id is read at that
    // moment and not captured, because a change of the rendering mode can give the graphic another
    // one.
    const auto leave = [this, held = QPointer<Graphic>(held)] {
        if (held && rtGraphicsLayer()->graphic(held->uniqueId()) == held)
            removeGraphic(QString::number(held->uniqueId()));
    };
    // destroyed comes when the QmlGraphic part of the wrapper is gone already, so the graphic
    // cannot be asked from it and is captured beforehand. It is cut off from the dying wrapper
    // first, so that nothing it emits during the removal goes there.
    const auto onEnd = [this, leave, held = QPointer<Graphic>(held)](QObject* wrapper) {
        if (held)
            held->disconnect(wrapper);
        // Without a context, the removal waits in the event queue. If the layer ends before its
        // turn, the call is dropped with it.
        if (qmlContext(this))
            leave();
        else
            QMetaObject::invokeMethod(this, leave, Qt::QueuedConnection);
    };
    connect(graphic, &QObject::destroyed, this, onEnd);
}

// The reader of JSON skips what it does not understand.
void QmlGraphicsLayer::tellLeftOut(const QString& leftOut) {
    // Of the same message in a row, only the first is raised: A, A, B raises two. An empty text
    // does not touch the memory, so A, nothing, A raises one.
    if (!leftOut.isEmpty() && std::exchange(m_lastLeftOut, leftOut) != leftOut)
        raiseError(QmlEnums::CategoryParameter, leftOut);
}

QString QmlGraphicsLayer::addGraphic(const QVariant& graphic) {
    const QVariant plain = JsonUtility::unwrapped(graphic); // copies all of a script's object
    QmlGraphic* const wrapper = graphicWrapperIn(plain);
    // guarded() supplies -1 if the JSON cannot be read. What was left out is worked out before
    // release(), while the content still belongs to this method, but told only after the graphic
    // has been added.
    const qint64 id = wrapper ? addGraphic(wrapper) : guarded(qint64(-1), [&] {
        std::unique_ptr<Graphic> content(QmlGraphic::readGraphic(plain, nullptr));
        const QString leftOut = QmlGraphic::leftOut(plain.toMap(), *content);
        const qint64 added = rtGraphicsLayer()->addGraphic(content.release());
        checkPlace(added);
        checkSymbol(added);
        if (added > 0)
            tellLeftOut(leftOut);
        return added;
    });
    if (id > 0)
        emit graphicsChanged();
    return QString::number(id);
}

bool QmlGraphicsLayer::updateGraphic(const QString& id, const QVariant& graphic) {
    const qint64 number = Utility::fromQString(id);
    Graphic* const held = rtGraphicsLayer()->graphic(number);
    // Held by a QPointer, since the update may run handlers that delete the wrapper before it can
    // be adopted.
    const QPointer<QmlGraphic> wrapper = graphicWrapperIn(graphic);
    if (wrapper && !hasContent(*wrapper))
        return false;
    if (!held) {
        raiseError(QmlEnums::CategoryParameter, "Cannot update the graphic " + id);
        return false;
    }
    const QPointer<QmlGraphicsLayer> alive(this);
    if (wrapper) {
        rtGraphicsLayer()->updateGraphic(number, wrapper->rtGraphic());
        if (alive && wrapper)
            adoptIfHeld(wrapper, number);
    } else {
        // What an app has declared stays its object's.
        QString leftOut;
        // The content is replaced last. If the JSON cannot be read, the graphic stays as it was.
        // The object itself remains, and with it its id and the wrappers that scripts hold.
        const auto rewrite = [&] {
            const std::unique_ptr<Graphic> content(QmlGraphic::readGraphic(graphic, nullptr));
            leftOut = QmlGraphic::leftOut(JsonUtility::unwrapped(graphic).toMap(), *content);
            held->replaceContent(*content);
        };
        if (!succeeds(rewrite))
            return false;
        if (alive)
            tellLeftOut(leftOut);
    }
    if (alive)
        checkPlace(number);
    return true;
}

// A wrapper counts only while this is its layer. For any other the result is null, and wrapperOf()
// makes a view.
QmlGraphic* QmlGraphicsLayer::knownWrapperOf(const Graphic* graphic) const {
    auto* const known = qobject_cast<QmlGraphic*>(qmlObject(graphic));
    return known && known->layer() == this ? known : nullptr;
}

QmlGraphic* QmlGraphicsLayer::wrapperOf(Graphic* graphic) {
    if (QmlGraphic* const known = knownWrapperOf(graphic))
        return known;
    // Made for null too, so graphic() answers an unknown id with an empty wrapper and not with
    // null. Such a wrapper has nothing to stay with, and hasContent() refuses it if it is given
    // back.
    auto* const view = newScriptObject<QmlGraphic>(graphic, nullptr, this);
    if (graphic)
        view->stayWithGraphic(qjsEngine(this));
    connect(view, &QmlGraphic::geometryChanged, this, &QmlGraphicsLayer::onGeometryChanged);
    return view;
}

// The ownership is set to what it is already, which is not idle. Qt hands a parentless object that
// a method returns to the collector unless its ownership has been set explicitly, and this call
// does so.
QmlGraphic* QmlGraphicsLayer::graphic(const QString& id) {
    QmlGraphic* const wrapper = wrapperOf(rtGraphicsLayer()->graphic(Utility::fromQString(id)));
    // The collector would take what a method returns, and it may be a Loader's.
    QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::objectOwnership(wrapper));
    return wrapper;
}

void QmlGraphicsLayer::removeGraphic(const QString& id) {
    // Comparing the counts keeps an id that is not in the layer from causing a signal.
    const int former = numberOfGraphics();
    rtGraphicsLayer()->removeGraphic(Utility::fromQString(id));
    if (numberOfGraphics() != former)
        emit graphicsChanged();
}

void QmlGraphicsLayer::removeAllGraphics() {
    const bool hadGraphics = numberOfGraphics() > 0;
    rtGraphicsLayer()->removeAll();
    if (hadGraphics)
        emit graphicsChanged();
}

// Returns nothing itself. The ids arrive through onGraphicIdsComplete(), which passes them on as
// findGraphicsComplete.
void QmlGraphicsLayer::findGraphics(float xPixel, float yPixel, int tolerance,
                                    int numberOfResults) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO << "X=" << xPixel << "Y=" << yPixel
                       << "Tolerance=" << tolerance;
    rtGraphicsLayer()->graphicIds(xPixel, yPixel, tolerance, numberOfResults);
}

void QmlGraphicsLayer::onGraphicIdsComplete(const QList<qint64>& graphicIDs) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO << graphicIDs.size();
    emit findGraphicsComplete(Utility::toQStringList(graphicIDs));
}

// Emits nothing here. The runtime layer tells of a new order by graphicsReordered, which
// connectSignals() joins to graphicsChanged.
void QmlGraphicsLayer::bringGraphicToFront(const QString& id) {
    rtGraphicsLayer()->bringToFront(Utility::fromQString(id));
}

void QmlGraphicsLayer::sendGraphicToBack(const QString& id) {
    rtGraphicsLayer()->sendToBack(Utility::fromQString(id));
}

bool QmlGraphicsLayer::updateGraphicDrawOrder(const QString& id, int drawOrder) {
    return rtGraphicsLayer()->updateGraphic(Utility::fromQString(id), drawOrder);
}

bool QmlGraphicsLayer::isGraphicVisible(const QString& id) const {
    return rtGraphicsLayer()->isGraphicVisible(Utility::fromQString(id));
}

void QmlGraphicsLayer::setGraphicVisible(const QString& id, bool visible) {
    rtGraphicsLayer()->setGraphicVisible(Utility::fromQString(id), visible);
}

QStringList QmlGraphicsLayer::selectionIds() const {
    return m_selectionIds.of(rtGraphicsLayer()->selectionIds());
}

// selectionIdsChanged follows from the runtime layer's own signal, so emitting it here would send
// it twice.
void QmlGraphicsLayer::selectGraphic(const QString& id) {
    rtGraphicsLayer()->select(Utility::fromQString(id));
}

void QmlGraphicsLayer::unselectGraphic(const QString& id) {
    rtGraphicsLayer()->unselect(Utility::fromQString(id));
}

bool QmlGraphicsLayer::isGraphicSelected(const QString& id) const {
    return rtGraphicsLayer()->isGraphicSelected(Utility::fromQString(id));
}

void QmlGraphicsLayer::setSelectionColor(const QColor& color) {
    // QColor's own comparison looks at the colour model as well, so one red given as RGB and as
    // HSV would count as a change.
    if (color.rgba() == selectionColor().rgba())
        return;
    rtGraphicsLayer()->setSelectionColor(color);
    emit selectionColorChanged();
}

QmlSymbol* QmlGraphicsLayer::selectionSymbol() const {
    return writablePart(this, "selectionSymbol",
                        QmlSymbolFactory::create(rtGraphicsLayer()->selectionSymbol()));
}

void QmlGraphicsLayer::setSelectionSymbol(QmlSymbol* symbol) {
    // Kept to compare with the symbol afterwards, so that the signal follows a real change only.
    // Whatever acceptObject() turns down clears the symbol instead of leaving the former one in
    // place.
    const auto former = rtGraphicsLayer()->selectionSymbol();
    if (acceptObject("selectionSymbol", &QmlGraphicsLayer::setSelectionSymbol, symbol))
        rtGraphicsLayer()->setSelectionSymbol(symbol->rtSymbol());
    else
        rtGraphicsLayer()->clearSelectionSymbol();
    tellIfOther(former, rtGraphicsLayer()->selectionSymbol(),
                &QmlGraphicsLayer::selectionSymbolChanged);
}
