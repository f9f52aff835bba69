#pragma once

#include <QQuickItem>

namespace VorlRuntimeQt {

class Map;

// The Qt Quick item that shows one map and hands it the user's input. It needs the OpenGL scene
// graph, and warns where that is missing.
//
// A map without a Qt parent belongs to its item, which deletes it on the GUI thread: along with
// itself, or soon after the window's OpenGL context has gone. Hold such a map in a QPointer.
class MapQuickItem : public QQuickItem {
    Q_OBJECT

public:
    // Initializes `map`, which may be null. Returns null, with a warning, if that fails.
    static MapQuickItem* create(Map* map, QQuickItem* parent);

    // Null once it is deleted.
    virtual Map* map() const = 0;

    // For the item around this one, which filters its children's events: with it, the map takes
    // over the drags that begin on other items in there, unless they use them.
    virtual void noteChildEvent(QQuickItem& child, const QEvent& event) = 0;

protected:
    explicit MapQuickItem(QQuickItem* parent) : QQuickItem(parent) {}
};

} // namespace VorlRuntimeQt
