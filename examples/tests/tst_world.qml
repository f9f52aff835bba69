import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../world" as World

TestCase {
    width: 256
    height: 256
    visible: true
    when: windowShown

    Map {
        id: map
        anchors.fill: parent
        wrapAroundEnabled: true
        animationMode: Enums.AnimationModeNoAnimation

        KartixLocalTiledLayer { path: TestTiles.worldPackage(["white", "white", "white", "white"]) }
        World.Measurement { id: measurement }
    }

    function test_theAppCompiles() {
        const app = Qt.createComponent("../world/main.qml")
        compare(app.errorString(), "")
    }

    function test_measuresAcrossTheAntimeridianOnATurnedMap() {
        tryCompare(map, "status", Enums.MapStatusReady)
        const east = KartixRuntime.geometryEngine.project(170, 0, map.spatialReference)
        map.zoomToResolution(20000, east)
        map.mapRotation = 90
        measurement.addEnd(east)
        measurement.addEnd(KartixRuntime.geometryEngine.project(-170, 0, map.spatialReference))
        fuzzyCompare(measurement.meters, 6378137 * Math.PI / 9, 0.001)

        // East is up now.
        const end = Math.round(128 - measurement.meters / 20000)
        const isMarked = (x, y) => Qt.colorEqual(grabImage(map).pixel(x, y), "#c2185b")
        tryVerify(() => isMarked(128, 100) && isMarked(128, 40) && isMarked(131, end))
        verify(!isMarked(128, 150) && !isMarked(128, end - 12))
    }
}
