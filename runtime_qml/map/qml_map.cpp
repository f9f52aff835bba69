#include "runtime_qml/map/qml_map.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/layers/layer_changes.h"
#include "runtime_qml/layers/map_item_link.h"
#include "runtime_qt/map/map_impl.h"
#include "utility_qt/list_owner.h"

#include <QMetaMethod>
#include <QMetaProperty>
#include <QQmlEngine>
#include <QTimer>

namespace {

// A side that no screen has, such as a division by zero gives, shows nothing: its pixels could not
// be counted.
QSizeF viewSizeFor(const QSizeF& size) {
    const auto side = [](qreal length) { return length > 0 && length < 1e6 ? length : 0; };
    return {side(size.width()), side(size.height())};
}

// The list that all items have.
QQmlListProperty<QObject> itemData(QQuickItem& item) {
    const QMetaObject& type = QQuickItem::staticMetaObject;
    const QVariant list = type.property(type.indexOfProperty("data")).read(&item);
    return *static_cast<const QQmlListProperty<QObject>*>(list.constData());
}

} // namespace

// At once, it would start anew for each edge of an extent.
QmlMap::QmlMap(QQuickItem* parent)
    : QQuickItem(parent), DeclaredOwner(DeclaredValues::Pace::OncePerTurn) {
    setFlag(ItemHasContents);
    setFiltersChildMouseEvents(true);
    connect(this, &QmlMap::layersChanged, this, &QmlMap::layerNamesChanged);
    create();
}

QmlMap::~QmlMap() {
    QList<VorlRuntimeQt::Layer*> staying;
    for (VorlRuntimeQt::Layer* const layer : m_map->layers()) {
        const QObject* const wrapper = QmlObject::qmlObject(layer);
        if (wrapper && wrapper->parent() != this)
            staying.append(layer);
    }
    const LayerChanges changes(staying);
    QQuickItem* view = m_view;
    tearDown();
    // The view deletes a map without a parent, and knows when that has to wait.
    if (view)
        m_map->setParent(nullptr);
    delete view;
    changes.tell();
}

void QmlMap::create() {
    using VorlRuntimeQt::Map;

    // With a parent the map outlives the window's OpenGL context, so scripts can still use it.
    m_map = new Map(this);
    MapItemLink{this, this}.storeIn(*m_map);
    m_view = VorlRuntimeQt::MapQuickItem::create(m_map, this);
    connect(m_map, &Map::mapReady, this, &QmlMap::onMapReady);
    connect(m_map, &Map::extentChanged, this, &QmlMap::onExtentChanged);
    connect(m_map->getImpl(), &VorlRuntimeQt::Map_impl::turned, this, &QmlMap::tellTurn);
    connect(m_map->getImpl(), &VorlRuntimeQt::Map_impl::limit_changed, this, &QmlMap::tellView);
    connect(m_map, &Map::progressChanged, this, &QmlMap::progressChanged);
    connect(m_map, &Map::layerAddError, this,
            [](const VorlRuntimeQt::Layer* layer, const QString& error) {
                qWarning().noquote() << "Map:" << layer->name() + ':' << error;
            });
    connectInput();
    if (m_view) {
        if (QQuickItem* bottom = childItems().constFirst(); bottom != m_view)
            m_view->stackBefore(bottom);
        m_view->setSize(viewSizeFor(size()));
    }
    for (const QPointer<QObject>& handler : std::exchange(m_handlers, {}))
        appendObject(handler);
}

// Leaves the runtime map readable, and it and its view for the caller to dispose of.
void QmlMap::tearDown() {
    disconnect(m_map, nullptr, this, nullptr);
    MapItemLink().storeIn(*m_map);
    m_map->removeAll();
    if (QQuickItem* view = std::exchange(m_view, nullptr)) {
        for (QObject* object : view->findChildren<QObject*>(QString(), Qt::FindDirectChildrenOnly))
            if (object->inherits("QQuickSinglePointHandler")) {
                object->setParent(this);
                m_handlers.append(object);
            }
        view->setParentItem(nullptr);
    }
    m_grid = nullptr;
    m_resolutionList = nullptr;
    m_positionDisplay = nullptr;
    m_pendingExtent.reset();
    m_pendingFullExtent.reset();
    forgetPendingMoves();
    m_scaleOfExtent = 0;
    m_status = QmlEnums::MapStatusUninitialized;
}

QmlMap::Readings QmlMap::readings() const {
    Readings readings;
    const auto add = [&](int signal, const QVariant& value) {
        readings[signal].append(QJsonValue::fromVariant(value)); // where all NaN are alike
    };
    for (int i = QQuickItem::staticMetaObject.propertyCount(); i < staticMetaObject.propertyCount();
         ++i) {
        const QMetaProperty property = staticMetaObject.property(i);
        const bool isObject =
            QMetaType::typeFlags(property.userType()) & QMetaType::PointerToQObject;
        if (property.hasNotifySignal() && !isObject)
            add(property.notifySignalIndex(), property.read(this));
    }
    const auto signal = [](void (QmlMap::*changed)()) {
        return QMetaMethod::fromSignal(changed).methodIndex();
    };
    const auto jsonOf = [](const VorlRuntimeQt::Envelope& box) {
        return QmlEnvelope(box).toJsonString();
    };
    add(signal(&QmlMap::extentChanged), jsonOf(comingExtent()));
    add(signal(&QmlMap::fullExtentChanged),
        jsonOf(m_pendingFullExtent.value_or(m_map->fullExtent())));
    add(signal(&QmlMap::spatialReferenceChanged), m_map->spatialReference().toJson());
    add(signal(&QmlMap::timeIntervalChanged), m_toldInterval.has_value());
    add(signal(&QmlMap::layersChanged), layerCount());
    return readings;
}

void QmlMap::reset() {
    const Readings former = readings();
    const LayerChanges changes(m_map->layers());
    // Not at once: this may be a handler of an event that the view is being given.
    if (m_view) {
        connect(m_view, &QObject::destroyed, m_map, &QObject::deleteLater);
        m_view->deleteLater();
    } else {
        m_map->deleteLater();
    }
    tearDown();
    create();
    m_toldView = view();
    m_toldInterval.reset();

    const Readings current = readings();
    const int reference = QMetaMethod::fromSignal(&QmlMap::spatialReferenceChanged).methodIndex();
    if (current.at(reference) != former.at(reference))
        forgetSpatialReference();
    const QPointer<QmlMap> alive(this);
    emit partsRenewed();
    for (const auto& [signal, values] : current) {
        if (alive && values != former.at(signal)) // a handler may reset the map again
            staticMetaObject.method(signal).invoke(this, Qt::DirectConnection);
    }
    changes.tell();
}

void QmlMap::classBegin() {
    m_declared.begin();
    QQuickItem::classBegin();
    qCDebug(QML_MAP) << Q_FUNC_INFO;
}

void QmlMap::componentComplete() {
    m_declared.complete();
    QQuickItem::componentComplete();
    qCDebug(QML_MAP) << Q_FUNC_INFO;
    m_page.begin();
    if (m_declaredLayers.addAll())
        QTimer::singleShot(0, this, &QmlMap::warnOfGraphicsAlone);
}

// A map without a spatial reference stays empty, and has no error to tell.
void QmlMap::warnOfGraphicsAlone() const {
    bool isAlone = layerCount() > 0;
    for (int i = 0; i < layerCount(); ++i)
        isAlone &= m_map->layer(i)->layerType() == VorlRuntimeQt::LayerType::Graphics;
    if (isAlone && m_status != QmlEnums::MapStatusReady)
        qWarning(
            "Map: a GraphicsLayer gives the map no spatial reference, so it shows nothing until "
            "another layer does.");
}

void QmlMap::geometryChanged(const QRectF& geometry, const QRectF& oldGeometry) {
    if (m_view)
        m_view->setSize(viewSizeFor(size()));
    QQuickItem::geometryChanged(geometry, oldGeometry);
}

void QmlMap::setPropertyNullWarning(const char* propertyName) const {
    qCWarning(QML_MAP) << "Null value" << (m_declared.isDeclaring() ? "declaration" : "assignment")
                       << ": objectType=" << objectType() << "propertyName=" << propertyName;
}

void QmlMap::setStatus(QmlEnums::MapStatus status) {
    if (std::exchange(m_status, status) != status)
        emit statusChanged();
}

void QmlMap::onMapReady() {
    forgetSpatialReference();
    applyPendingView();
    for (int i = 0; i < layerCount(); ++i) {
        if (QmlLayer* const layer = layerByIndex(i))
            layer->onMapReady();
    }
    m_toldView = view();
    setStatus(QmlEnums::MapStatusReady);
    emit spatialReferenceChanged();
    emit extentChanged();
    emit mapScaleChanged();
    // The first layer's, if the application has set none.
    emit fullExtentChanged();
    emit minMapScaleChanged();
    emit maxMapScaleChanged();
}

void QmlMap::onExtentChanged() {
    {
        const TellingScope telling;
        emit extentChanged();
    }
    tellView();
}

QQmlListProperty<QObject> QmlMap::objects() {
    using List = QQmlListProperty<QObject>;
    return {this,
            ListOwner::keyOf(this),
            [](List* list, QObject* object) {
                if (auto* const map = ListOwner::of<QmlMap>(list))
                    map->appendObject(object);
            },
            [](List*) {
                qCDebug(QML_MAP) << Q_FUNC_INFO;
                return 0;
            },
            [](List*, int index) -> QObject* {
                qCDebug(QML_MAP) << Q_FUNC_INFO << index;
                return nullptr;
            },
            [](List*) { qCDebug(QML_MAP) << Q_FUNC_INFO; }};
}

QQmlListProperty<QObject> QmlMap::data() {
    QQmlListProperty<QObject> list = itemData(*this);
    list.append = [](QQmlListProperty<QObject>* list, QObject* object) {
        static_cast<QmlMap*>(list->object)->appendObject(object);
    };
    return list;
}

// Qt Quick keeps a finger that a TapHandler watches from the handler's item, but not the mouse. The
// map is to be panned and tapped by either.
static void shareFingers(QObject& handler, QJSEngine* engine) {
    if (!engine)
        return;
    const QString script = R"((handler => {
        const exclusive = 0x10
        let watched = null
        const share = point => { if (point) point.accepted = false }
        handler.grabChanged.connect((transition, point) => {
            if (transition < exclusive)
                share(watched = point)
        })
        if (handler.tapped) {
            handler.tapped.connect(share)
            handler.pressedChanged.connect(() => share(watched)) // a long press ends in no tap
        }
    }))";
    engine->evaluate(script).call({engine->newQObject(&handler)});
}

void QmlMap::appendObject(QObject* object) {
    if (auto* layer = qobject_cast<QmlLayer*>(object)) {
        if (m_declared.isDeclaring())
            m_declaredLayers.append(layer);
        else
            addLayer(layer);
    } else {
        // Pointer handlers only work from there. The view accepts each press, so what follows one
        // point has to see it there; what drags or pinches takes over, and moves this item. The
        // mouse hovers over the map also where another item lies on the view.
        const bool isForView = m_view && object && object->inherits("QQuickSinglePointHandler") &&
                               !object->inherits("QQuickHoverHandler");
        QQuickItem* const owner = isForView ? m_view : static_cast<QQuickItem*>(this);
        QQmlListProperty<QObject> list = itemData(*owner);
        list.append(&list, object);
        if (isForView) {
            shareFingers(*object, qjsEngine(this));
            if (object->property("target").value<QQuickItem*>() == m_view)
                object->setProperty("target", QVariant::fromValue<QQuickItem*>(this));
        }
        m_declaredLayers.append(object);
    }
}

QmlSpatialReference* QmlMap::spatialReference() {
    if (!m_spatialReference) {
        m_spatialReference = new QmlSpatialReference(m_map->spatialReference(), this);
        if (!m_map->isReady())
            m_spatialReference->classBegin(); // bindings wait for the next one, and do not fail
    }
    return m_spatialReference;
}

// Coordinates that an app has kept go on meaning the same: what they are in stays, as a child.
void QmlMap::forgetSpatialReference() {
    if (m_spatialReference && m_spatialReference->rtSpatialReference().isEmpty())
        m_spatialReference->deleteLater(); // it may be telling of itself
    m_spatialReference = nullptr;
}

QmlGrid* QmlMap::grid() {
    if (!m_grid)
        m_grid = new QmlGrid(m_map, this);
    return m_grid;
}

QmlResolutionList* QmlMap::resolutionList() {
    if (!m_resolutionList)
        m_resolutionList = new QmlResolutionList(*m_map->resolutionList(), this);
    return m_resolutionList;
}

QmlPositionDisplay* QmlMap::positionDisplay() {
    if (!m_positionDisplay)
        m_positionDisplay = new QmlPositionDisplay(m_map, this);
    return m_positionDisplay;
}

QmlTimeExtent* QmlMap::timeInterval() const {
    if (!m_timeInterval || !m_map->timeInterval())
        return nullptr;
    return QmlObject::newScriptObject<QmlTimeExtent>(*m_timeInterval);
}

void QmlMap::setTimeInterval(QmlTimeExtent* interval) {
    if (!interval)
        setPropertyNullWarning("timeInterval");
    m_declared.note("timeInterval", this, &QmlMap::setTimeInterval, interval);
    const auto former = // for as long as the layers point to it
        std::exchange(m_timeInterval, interval ? std::optional(interval->held()) : std::nullopt);
    m_map->setTimeInterval(interval ? interval->rtObject() : nullptr);
    const auto shown = interval ? std::optional(interval->rtObject()->core()) : std::nullopt;
    if (std::exchange(m_toldInterval, shown) != shown)
        emit timeIntervalChanged();
}

void QmlMap::setHidingNoDataTiles(bool hiding) {
    if (hiding == hidingNoDataTiles())
        return;
    try {
        if (m_page.isGoingOn())
            m_map->getImpl()->take_hiding_no_data_tiles(hiding);
        else
            m_map->setHidingNoDataTiles(hiding);
    } catch (const std::exception& refusal) {
        qCCritical(QML_MAP) << Q_FUNC_INFO << refusal.what();
        return;
    }
    emit hidingNoDataTilesChanged();
}
