import QtQuick 2.15
import QtQuick.Window 2.15
import Kartix.Velmora.Runtime 1.0

// What a map's picture shows, with each frame. The map's own signals come about once a second while it
// glides, and not while it is dragged.
Item {
    id: view

    property Map map
    // Map units per pixel; 0 until the map is ready.
    property real resolution: 0
    // The middle of the view. It is another object after each move.
    property Point center: null

    function update() {
        const isReady = !!map && map.status === Enums.MapStatusReady
        const point = isReady ? map.toMapPoint(map.width / 2, map.height / 2) : null
        if (!point || !center || point.x !== center.x || point.y !== center.y)
            center = point
        resolution = isReady ? map.resolution : 0
    }

    visible: false
    onMapChanged: update()

    Connections {
        target: view.map
        function onStatusChanged() { view.update() }
        function onExtentChanged() { view.update() }
    }
    Connections { target: view.Window.window; function onAfterAnimating() { view.update() } }
}
