#include "runtime_qml/map/declared_layers.h"

#include "runtime_qml/map/qml_map.h"
#include "runtime_qml/symbols/qml_graphic.h"

#include <QAbstractItemModel>
#include <QTimer>

#include <algorithm>
#include <utility>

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
    else if (isInstantiator(*object)) {
        connect(object, SIGNAL(objectAdded(int, QObject*)), SLOT(addMade(int, QObject*)));
        connect(object, SIGNAL(modelChanged()), SLOT(followModel()));
        followModelOf(*object);
    } else if (object->inherits("QQuickRepeater")) {
        QTimer::singleShot(patienceMs, object, [object] { warnOfRepeater(object); });
        connect(object, SIGNAL(itemAdded(int, QQuickItem*)), SLOT(followItem(int, QQuickItem*)));
    } else if (!qobject_cast<QmlLayer*>(object))
        return warnUnlessAdded(object);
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
    warnUnlessAdded(object);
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
    if (place >= 0 && place < m_map.layerCount())
        m_map.insertLayer(layer, place);
    else
        m_map.addLayer(layer);
}

void DeclaredLayers::followModel() {
    followModelOf(*sender());
}

// An Instantiator moves its objects without a word.
void DeclaredLayers::followModelOf(const QObject& instantiator) {
    const QObject* const model = instantiator.property("model").value<QObject*>();
    if (const auto* const rows = qobject_cast<const QAbstractItemModel*>(model))
        connect(rows, &QAbstractItemModel::rowsMoved, this, &DeclaredLayers::arrange,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::UniqueConnection));
}

// Puts the layers of each Instantiator into the order of its model, in the places that they have.
void DeclaredLayers::arrange() {
    for (const QPointer<QObject>& object : QList(m_objects)) {
        if (!object || !isInstantiator(*object))
            continue;
        QList<const QmlLayer*> layers;
        QList<int> places;
        for (const QmlLayer* const layer : layersOf(object)) {
            if (const int place = m_map.layerIndex(layer->rtLayer()); place >= 0) {
                layers.append(layer);
                places.append(place);
            }
        }
        std::sort(places.begin(), places.end());
        for (int i = 0; i < places.size(); ++i) {
            const int place = m_map.layerIndex(layers[i]->rtLayer());
            if (place <= places[i])
                continue;
            m_map.moveLayer(place, places[i]); // and the one that was there, to the place left
            m_map.moveLayer(places[i] + 1, place);
        }
    }
}

// The item of a Repeater, which is a Loader perhaps, may hold a layer. Of many only one warns.
void DeclaredLayers::followItem(int, QQuickItem* item) {
    if (!item || m_hasWarnedOfItems)
        return;
    QTimer::singleShot(patienceMs, item, [this, item, alive = QPointer<QObject>(this)] {
        for (const QmlLayer* const layer : layersOf(item) + item->findChildren<QmlLayer*>()) {
            if (alive && !QmlLayer::wasAdded(*layer) && !std::exchange(m_hasWarnedOfItems, true))
                qWarning("Map: a %s is declared in an item of a Repeater, and so not shown. An "
                         "Instantiator makes layers.",
                         qUtf8Printable(layer->objectType()));
        }
    });
}

// The graphic may be meant for a layer. Of many only one warns.
void DeclaredLayers::warnUnlessAdded(QObject* object) {
    const auto* const graphic = qobject_cast<QmlGraphic*>(object);
    if (!graphic || m_hasWarnedOfGraphics)
        return;
    QTimer::singleShot(patienceMs, graphic, [this, graphic, alive = QPointer<QObject>(this)] {
        if (alive && !graphic->wasInLayer() && !std::exchange(m_hasWarnedOfGraphics, true))
            qWarning("Map: a Graphic is declared in the map, but in no layer, and so not shown. "
                     "Declare it in a GraphicsLayer, or call addGraphic of one.");
    });
}

void DeclaredLayers::warnOfHiddenLayers() const {
    for (const QmlLayer* const layer : m_map.findChildren<QmlLayer*>()) {
        const auto* const item = qobject_cast<QQuickItem*>(layer->parent());
        if (item && item != &m_map && !QmlLayer::wasAdded(*layer))
            qWarning("Map: a %s is declared in another item, and so not shown. Declare it in the "
                     "map itself, or call addLayer.",
                     qUtf8Printable(layer->objectType()));
    }
}
