#pragma once

#include "runtime_qml/layers/qml_layer.h"

#include <QPointer>

class QmlMap;

// DeclaredLayers are those inside a Map in QML, bottom first, with the Loaders and Instantiators
// among them. The layers that these make join the map at the place of their maker, unless a handler
// has added them already, move with the rows of its model, and leave the map when they are
// destroyed.
class DeclaredLayers : public QObject {
    Q_OBJECT

public:
    explicit DeclaredLayers(QmlMap& map) : m_map(map) {}

    // Any other object is ignored.
    void append(QObject* object);

    // For a declaration that is complete: adds the layers to the map. Returns whether there were
    // any.
    bool addAll();

private slots:
    void addLoaded();
    void addMade(int index, QObject* object);
    void followModel();
    void arrange();

private:
    void addInPlace(QmlLayer* layer);
    void followModelOf(const QObject& instantiator);

    QmlMap& m_map;
    QList<QPointer<QObject>> m_objects;
    bool m_isComplete = false;
};
