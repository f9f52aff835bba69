#pragma once

#include "runtime_qt/map/map.h"

#include <QVariant>

class QmlMap;

// A link leads from a runtime map to the item that shows it. Layers lie below that item's class, so
// they get it twice: as a pointer to hand on to QML, and as an object.
struct MapItemLink {
    QmlMap* item = nullptr;
    QObject* object = nullptr;

    // Map and item are null for null, and for a map without an item.
    static MapItemLink of(const VorlRuntimeQt::Map* map);
    void storeIn(VorlRuntimeQt::Map& map) const;
};

Q_DECLARE_METATYPE(MapItemLink)

inline MapItemLink MapItemLink::of(const VorlRuntimeQt::Map* map) {
    return map ? map->property("QmlMap").value<MapItemLink>() : MapItemLink();
}

inline void MapItemLink::storeIn(VorlRuntimeQt::Map& map) const {
    map.setProperty("QmlMap", QVariant::fromValue(*this));
}
