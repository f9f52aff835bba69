#include "runtime_qml/map/declared_layers.h"

#include "runtime_qml/map/qml_map.h"

#include <QTimer>

namespace {

constexpr int patienceMs = 1000;

// Qt has no public headers for these types.
bool isLoader(const QObject& object) {
    return object.inherits("QQuickLoader");
}

bool isInstantiator(const QObject& object) {
    return object.inherits("QQmlInstantiator");
}

// The layers that the object has made, or itself.
QList<QmlLayer*> layersOf(QObject* object) {
    QList<QmlLayer*> layers;
    const auto take = [&](QObject* candidate) {
        if (auto* const layer = qobject_cast<QmlLayer*>(candidate))
            layers.append(layer);
    };
    if (!object)
        return layers;
    take(isLoader(*object) ? object->property("item").value<QObject*>() : object);
    for (int i = 0; isInstantiator(*object) && i < object->property("count").toInt(); ++i) {
        QObject* made = nullptr;
        QMetaObject::invokeMethod(object, "objectAt", Q_RETURN_ARG(QObject*, made), Q_ARG(int, i));
        take(made);
    }
    return layers;
}

void warnOfRepeater(const QObject* repeater) {
    QQuickItem* first = nullptr;
    QMetaObject::invokeMethod(const_cast<QObject*>(repeater), "itemAt",
                              Q_RETURN_ARG(QQuickItem*, first), Q_ARG(int, 0));
    if (!first && repeater->property("count").toInt() > 0)
        qWarning("Map: a Repeater makes only items. An Instantiator makes layers.");
}

} // namespace

void DeclaredLayers::append(QObject* object) {
    if (!object)
        return;
    if (isLoader(*object))
        connect(object, SIGNAL(itemChanged()), SLOT(addLoaded()));
    else if (isInstantiator(*object))
        connect(object, SIGNAL(objectAdded(int, QObject*)), SLOT(addMade(int, QObject*)));
    else if (object->inherits("QQuickRepeater"))
        QTimer::singleShot(patienceMs, object, [object] { warnOfRepeater(object); });
    else if (!qobject_cast<QmlLayer*>(object))
        return;
    m_objects.append(object);
}

bool DeclaredLayers::addAll() {
    m_isComplete = true;
    QTimer::singleShot(patienceMs, this, &DeclaredLayers::warnOfHiddenLayers);
    bool any = false;
    for (const QPointer<QObject>& object : QList(m_objects)) {
        for (QmlLayer* const layer : layersOf(object)) {
            if (object == layer || !QmlLayer::isInMapOrGroup(*layer))
                m_map.addLayer(layer);
            any = true;
        }
    }
    return any;
}

void DeclaredLayers::addLoaded() {
    addMade(0, sender()->property("item").value<QObject*>());
}

void DeclaredLayers::addMade(int, QObject* object) {
    if (auto* const layer = qobject_cast<QmlLayer*>(object); layer && m_isComplete)
        QTimer::singleShot(0, layer, [this, layer, alive = QPointer<QObject>(this)] {
            if (alive && !QmlLayer::isInMapOrGroup(*layer))
                addInPlace(layer);
        });
}

// Above the next lower one that is in the map, or else below the next upper one.
void DeclaredLayers::addInPlace(QmlLayer* layer) {
    int place = -1;
    bool isPassed = false;
    for (const QPointer<QObject>& object : m_objects) {
        for (const QmlLayer* const other : layersOf(object)) {
            const int index = m_map.layerIndex(other->rtLayer());
            isPassed |= other == layer;
            if (index >= 0 && (!isPassed || place < 0))
                place = isPassed ? index : index + 1;
        }
    }
    const int top = m_map.layerCount();
    if (m_map.addLayer(layer) && place >= 0 && place < top)
        m_map.moveLayer(top, place);
}

void DeclaredLayers::warnOfHiddenLayers() const {
    for (const QmlLayer* const layer : m_map.findChildren<QmlLayer*>()) {
        const auto* const item = qobject_cast<QQuickItem*>(layer->parent());
        if (item && item != &m_map && !QmlLayer::isInMapOrGroup(*layer))
            qWarning("Map: a %s is declared in another item, and so not shown. Declare it in the "
                     "map itself, or call addLayer.",
                     qUtf8Printable(layer->objectType()));
    }
}
