/*
 * Lets scripts build, read and change a graphic, whether it stands alone or is held by a layer.
 * Changes go to the runtime Graphic, or to its holder by unique id, and the graphic's
 * displayChanged and contentChanged come back here to become QML signals, so that a change made
 * elsewhere is told as well. Static functions turn what a script passes, a wrapper or JSON, into
 * runtime graphics. setLayer and onReturned follow the graphic into and out of a layer, and decide
 * whether the wrapper holds itself against the garbage collector meanwhile.
 */
#include "runtime_qml/symbols/qml_graphic.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/unadded_child.h"
#include "runtime_qml/geometry/plain_geometry.h"
#include "runtime_qml/geometry/qml_point.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/symbols/graphics/graphic_holder.h"
#include "utility_qt/json_utility.h"

#include <QQmlListReference>

using namespace VorlRuntimeQt;

// The graphic may be null. Nothing is connected then, and setters such as setSymbol and setVisible
// return at once.
QmlGraphic::QmlGraphic(Graphic* graphic, QObject* parent, QObject* layer)
    : QmlFeature(graphic, parent, wrapperCaching), m_layer(layer) {
    if (!graphic)
        return;
    connect(graphic, &Graphic::displayChanged, this, &QmlGraphic::onDisplayChanged);
    connect(graphic, &Graphic::contentChanged, this, &QmlGraphic::onContentChanged);
}

// The new Graphic has no owner until adoptRtGraphic makes this wrapper its parent.
QmlGraphic::QmlGraphic(QObject* parent) : QmlGraphic(new Graphic, parent) {
    adoptRtGraphic();
}

QmlGraphic::QmlGraphic(const QVariantMap& json, QObject* parent) : QmlGraphic(parent) {
    QmlGraphic::setJson(json);
}

void QmlGraphic::componentComplete() {
    QmlFeature::componentComplete();
    warnIfUnseen(*this,
                 "in the map, but in no layer, and so not shown. Declare it in a GraphicsLayer, or "
                 "call addGraphic of one.",
                 [](const QmlGraphic& graphic) { return graphic.wasInLayer(); });
}

// The wrapper becomes the parent of the graphic, which is then deleted with it unless it gets
// another parent first.
QmlGraphic* QmlGraphic::owning(Graphic* graphic) {
    if (!graphic)
        return nullptr;
    auto* const wrapper = newScriptObject<QmlGraphic>(graphic, nullptr);
    wrapper->adoptRtGraphic();
    return wrapper;
}

void QmlGraphic::adoptRtGraphic() {
    rtGraphic()->setParent(this);
    rtGraphic()->setKeeper(this);
    connect(rtGraphic(), &Graphic::returned, this, &QmlGraphic::onReturned);
    setQmlObject(rtGraphic(), this);
}

// Turns an exception of readGraphic into a logged warning and null, so one bad element does not
// stop rtGraphics.
Graphic* QmlGraphic::rtGraphic(const QVariant& value, QObject* parent) {
    try {
        return readGraphic(value, parent);
    } catch (const std::exception&) {
        qWarning().noquote() << message_of_current_exception();
        return nullptr;
    }
}

// The graphic of a wrapper stays with its present owner. JSON gives a new graphic that belongs to
// `parent`, so the caller has to know which of the two it passed before deleting anything.
Graphic* QmlGraphic::readGraphic(const QVariant& value, QObject* parent) {
    const QVariant plain = JsonUtility::unwrapped(value);
    if (const auto* wrapper = qobject_cast<QmlGraphic*>(plain.value<QObject*>()))
        return wrapper->rtGraphic();
    if (plain.userType() != QMetaType::QVariantMap)
        throw Exception("Neither a Graphic nor its JSON: " + described(value));
    const QVariantMap members = plain.toMap();
    // Held by a unique_ptr because reading the JSON may throw, and the half-read graphic must not
    // stay behind under `parent`.
    auto graphic = std::make_unique<Graphic>(parent);
    graphic->fromVariantMap(QmlSymbol::jsonSymbolHelper(withPlainMembers(members)));
    // JSON has no word for some settings, such as whether a text is smoothed.
    if (const auto* symbol = qobject_cast<QmlSymbol*>(members.value("symbol").value<QObject*>()))
        graphic->setSymbol(symbol->rtSymbol());
    return graphic.release();
}

QList<Graphic*> QmlGraphic::rtGraphics(const QVariant& value, QObject* parent) {
    QList<Graphic*> graphics;
    const QVariant plain = JsonUtility::unwrapped(value);
    // In a plain list, an unreadable element leaves a null at its place, so callers must expect
    // nulls.
    if (plain.userType() != qMetaTypeId<QQmlListReference>()) {
        for (const QVariant& element : plain.toList())
            graphics.append(rtGraphic(element, parent));
        return graphics;
    }
    const auto list = plain.value<QQmlListReference>();
    if (!list.isReadable() || list.listElementType() != &staticMetaObject)
        return graphics;
    for (int i = 0; i < list.count(); ++i) {
        auto* const wrapper = qobject_cast<QmlGraphic*>(list.at(i));
        if (!wrapper)
            continue;
        // A wrapper that is the parent of its graphic is spared below, since deleting it would
        // take along the graphic just appended.
        graphics.append(wrapper->rtGraphic());
        // A list may make its wrappers as it is read, and no collector knows of these.
        if (!wrapper->parent() && !qjsEngine(wrapper) && !wrapper->isParentOf(graphics.last()) &&
            QQmlEngine::objectOwnership(wrapper) == QQmlEngine::JavaScriptOwnership)
            wrapper->deleteLater();
    }
    return graphics;
}

// Gives only the first problem, in the order geometry, symbol, misplaced members, attributes.
QString QmlGraphic::leftOut(const QVariantMap& json, const Graphic& graphic) {
    const auto isMissing = [&](const char* name, bool isThere) {
        // Null and an empty map both count as deliberately none: {"geometry": {}} is no error,
        // while a filled map that was read as a null geometry is.
        const QVariant given = json.value(name);
        return !isThere && !given.isNull() && given != QVariantMap();
    };
    if (isMissing("geometry", !graphic.geometry().isNull()))
        return "A graphic's geometry cannot be read: " + described(json["geometry"]);
    if (isMissing("symbol", !graphic.symbol().isNull()))
        return "A graphic's symbol cannot be read: " + described(json["symbol"]);
    // Looks for coordinates written beside the attributes, and only if there is no `geometry` at
    // all. Keys that are properties of the type pass. The map is sorted, so of several strange
    // keys the alphabetically first is named.
    for (auto member = json.begin(); !json.contains("geometry") && member != json.end(); ++member) {
        if (staticMetaObject.indexOfProperty(member.key().toUtf8()) < 0)
            return "A graphic has its place in `geometry`, not in " + member.key();
    }
    return attributesLeftOut(json.value("attributes").toMap(), graphic);
}

QVariantMap QmlGraphic::toVariantMap(const Graphic* graphic) {
    if (!graphic)
        return {};
    return {{"geometry", QmlGeometry::toVariantMap(graphic->geometry())},
            {"symbol", QmlSymbol::toVariantMap(graphic->symbol())},
            {"attributes", graphic->attributes()}};
}

void QmlGraphic::setJson(const QVariantMap& json) {
    const QPointer<QmlGraphic> alive(this); // scripts are told
    QVariantMap readable;
    if (!succeeds([&] { readable = QmlSymbol::jsonSymbolHelper(json); },
                  QmlEnums::CategoryProperty))
        return;
    // Silences onDisplayChanged and onContentChanged, so that no handler is told of single parts
    // while the graphic is only half read.
    m_readsJson = true;
    QmlFeature::setJson(readable);
    // A handler may have deleted this object by now, so no member may be touched before this
    // check.
    if (!alive)
        return;
    m_readsJson = false;
    if (inLayer())
        emit objectChanged();
}

void QmlGraphic::setGeometry(QmlGeometry* geometry) {
    if (!rtGraphic())
        return;
    // Kept for comparison, since writing null leaves the geometry as it is and must not emit
    // objectChanged.
    const Geometry former = rtGraphic()->geometry();
    QmlFeature::setGeometry(geometry);
    if (rtGraphic() && !readsAlike(former, rtGraphic()->geometry()))
        emit objectChanged();
}

QmlSymbol* QmlGraphic::symbol() const {
    return writablePart(this, "symbol",
                        rtGraphic() ? QmlSymbolFactory::create(rtGraphic()->symbol()) : nullptr);
}

void QmlGraphic::setSymbol(QmlSymbol* symbol) {
    Graphic* const graphic = rtGraphic();
    if (!graphic)
        return;
    const bool given = acceptObject("symbol", &QmlGraphic::setSymbol, symbol);
    // Two graphics that follow each other would go on without end. Thousands that nobody follows
    // need no comparison.
    const bool isHeard = isSignalConnected(QMetaMethod::fromSignal(&QmlGraphic::symbolChanged)) ||
                         isSignalConnected(QMetaMethod::fromSignal(&QmlGraphic::objectChanged));
    // Null is compared as an empty Symbol, so writing null to a graphic without a symbol ends
    // here, too.
    if (isHeard && isSameSymbol(given ? symbol->rtSymbol() : Symbol(), graphic->symbol()))
        return;
    const bool isSet = succeeds([&] {
        if (given)
            graphic->setSymbol(symbol->rtSymbol());
        else if (inLayer())
            graphic->holder()->set_held_symbol(int(graphic->uniqueId()), {});
    });
    // Emitted on the runtime graphic, so that everything connected to it hears of the change.
    // Here, onContentChanged makes it symbolChanged.
    if (isSet && !given)
        emit graphic->contentChanged(Feature::Content::Symbol);
    if (isSet)
        emit objectChanged();
}

// Emits nothing itself, and neither do the next two setters: onDisplayChanged does the telling.
void QmlGraphic::setDrawOrder(int order) {
    if (rtGraphic())
        rtGraphic()->setDrawOrder(order);
}

void QmlGraphic::setVisible(bool visible) {
    if (rtGraphic())
        rtGraphic()->setVisible(visible);
}

void QmlGraphic::setSelected(bool selected) {
    if (rtGraphic())
        rtGraphic()->setSelected(selected);
}

// Another wrapper or the layer may have made the change.
void QmlGraphic::onDisplayChanged(const Graphic::Display& former, const Graphic::Display& present) {
    if (m_readsJson)
        return;
    // Each part is compared by itself: a draw_index going from 3 to 5 emits drawOrderChanged
    // alone.
    if (former.draw_index != present.draw_index)
        emit drawOrderChanged();
    if (former.visible != present.visible)
        emit visibleChanged();
    if (former.selected != present.selected)
        emit selectedChanged();
}

void QmlGraphic::onContentChanged(Feature::Content content) {
    if (m_readsJson)
        return;
    switch (content) {
    case Feature::Content::Geometry:
        return emit geometryChanged();
    case Feature::Content::Attributes:
        return emit attributesChanged();
    case Feature::Content::Symbol:
        return emit symbolChanged();
    }
}

void QmlGraphic::setLayer(QObject* layer) {
    // Only a repeated layer is ignored. Null goes on, so that the reference is dropped and
    // layerChanged emitted in any case.
    if (layer && layer == m_layer) // which is null already while the layer is being deleted
        return;
    m_layer = layer;
    m_wasInLayer |= layer != nullptr;
    // An undefined m_keptForLayer means that nothing is held yet. Clearing it lets the wrapper be
    // held again in its next layer.
    if (!layer)
        m_keptForLayer = {};
    else if (rtGraphic() && !parent() && m_keptForLayer.isUndefined())
        stayWithGraphic(qjsEngine(this));
    // On the way out, onReturned emits this before it calls setLayer.
    if (layer)
        emit uniqueIdChanged();
    emit layerChanged();
}

void QmlGraphic::stayWithGraphic(QJSEngine* engine) {
    setQmlObject(rtGraphic(), this);
    if (!engine)
        return;
    // A script value that refers to its own wrapper keeps the collector away, even when no script
    // variable names the graphic any more. It has to be cleared at some time, or the wrapper would
    // never be collected.
    m_keptForLayer = engine->toScriptValue<QObject*>(this);
    // Unique, because a graphic may enter layers repeatedly.
    connect(rtGraphic(), &QObject::destroyed, this, &QmlGraphic::letCollectorTakeIt,
            Qt::UniqueConnection);
}

void QmlGraphic::onReturned() {
    // A handler of uniqueIdChanged may delete the wrapper.
    const QPointer<QmlGraphic> alive(this);
    emit uniqueIdChanged();
    if (alive)
        setLayer(nullptr);
}

// The check has to come first, as holder() is used without a test for null.
void QmlGraphic::bringToFront() {
    if (inLayerCheck())
        rtGraphic()->holder()->bring_held_to_front(int(rtGraphic()->uniqueId()));
}

void QmlGraphic::sendToBack() {
    if (inLayerCheck())
        rtGraphic()->holder()->send_held_to_back(int(rtGraphic()->uniqueId()));
}

void QmlGraphic::moveTo(const QVariant& point) {
    if (!inLayerCheck())
        return;
    const Point target = QmlPoint::rtPoint(point);
    if (target.isEmpty())
        return raiseError(QmlEnums::CategoryParameter, "Cannot move to null point");
    Graphic* const graphic = rtGraphic();
    // The holder moves the graphic, and listeners are told only if that succeeded.
    if (succeeds([&] { graphic->holder()->move_held(int(graphic->uniqueId()), target); }))
        emit graphic->contentChanged(Feature::Content::Geometry);
}

// Raises the error itself, so callers just return on false.
bool QmlGraphic::inLayerCheck() {
    if (inLayer())
        return true;
    raiseError(QmlEnums::CategoryProperty, "Graphic is not in a layer");
    return false;
}
