/*
 * Brings the layers that are declared in a map into it, including those that a Loader or an
 * Instantiator makes later. `append` records the objects in their declared order and connects to
 * their signals, and `addAll` then adds what exists. From then on `addMade` puts late layers at
 * the place that the recorded order gives them, and `arrange` follows moves in a model.
 */
#include "runtime_qml/map/declared_layers.h"

#include "runtime_qml/map/qml_map.h"

#include <QAbstractItemModel>
#include <QTimer>

#include <algorithm>

namespace {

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
    // An Instantiator is no layer itself, so `take` drops it here, and the loop below asks it for
    // its objects one by one.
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
    // The delay gives the Repeater time to make its items, and the timer is dropped if it is
    // destroyed first. It isn't recorded below.
    if (object->inherits("QQuickRepeater"))
        QTimer::singleShot(1000, object, [object] { warnOfRepeater(object); });
    if (isLoader(*object)) {
        connect(object, SIGNAL(itemChanged()), SLOT(addLoaded()));
    } else if (isInstantiator(*object)) {
        connect(object, SIGNAL(objectAdded(int, QObject*)), SLOT(addMade(int, QObject*)));
        connect(object, SIGNAL(modelChanged()), SLOT(followModel()));
        followModelOf(*object);
    } else if (!qobject_cast<QmlLayer*>(object)) {
        return;
    }
    m_objects.append(object);
}

bool DeclaredLayers::addAll() {
    // Set before the loop, so that a layer made while others are being added isn't passed over by
    // `addMade`.
    m_isComplete = true;
    bool any = false;
    // Loops over a copy, so that an `append` during the loop can't disturb it.
    for (const QPointer<QObject>& object : QList(m_objects)) {
        for (QmlLayer* const layer : layersOf(object)) {
            // A layer declared directly is always handed to the map. One that was made for it may
            // already have been placed by a script, and stays there.
            if (object == layer || !QmlLayer::isInMapOrGroup(*layer))
                m_map.addLayer(layer);
            any = true;
        }
    }
    return any;
}

// An emptied Loader has a null item, which `addMade` ignores.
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
    // Say A, B and C are declared and B is new. With A at 0 and C at 1, A sets the place to 1 and
    // C no longer changes it. Without A, C at 0 gives 0, so B goes below it.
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
    // No neighbour in the map, or a place just past the last layer, means adding at the end.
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
    // Queued, so that the Instantiator can deal with the move first. Unique, as the same model may
    // be set again. A model that is a number or a plain list has no such signal and isn't
    // followed.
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
        // The sorted places are the slots to fill, so layers from elsewhere keep theirs. For
        // layers at 5, 2 and 3 the slots are 2, 3 and 5, and whatever is at 4 ends there again.
        std::sort(places.begin(), places.end());
        for (int i = 0; i < places.size(); ++i) {
            // Looked up anew, because the swaps before may have moved this layer.
            const int place = m_map.layerIndex(layers[i]->rtLayer());
            if (place <= places[i])
                continue;
            m_map.moveLayer(place, places[i]); // and the one that was there, to the place left
            m_map.moveLayer(places[i] + 1, place);
        }
    }
}
