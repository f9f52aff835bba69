import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

// What the tests of maps and their layers share.
TestCase {
    width: 256
    height: 256
    visible: true
    when: windowShown

    // Half the width of the world in Web Mercator.
    readonly property real edge: 20037508.342789244
    readonly property var quarters: ["#ff0000", "#00ff00", "#0000ff", "#ffff00"]
    readonly property string world: TestTiles.worldPackage(quarters)

    Component { id: spyComponent; SignalSpy {} }
    Component { id: envelopeComponent; Envelope {} }

    function spyOn(target, signalName) {
        return createTemporaryObject(spyComponent, this, {target: target, signalName: signalName})
    }

    function readyMap(component, properties) {
        const map = createTemporaryObject(component, this, properties || {})
        verify(map)
        tryCompare(map, "status", Enums.MapStatusReady)
        return map
    }

    function envelope(xMin, yMin, xMax, yMax, wkid) {
        const result = createTemporaryObject(envelopeComponent, this).setCoords(xMin, yMin, xMax, yMax)
        result.spatialReference = KartixRuntime.createObject("SpatialReference", {wkid: wkid || 102100})
        return result
    }

    // Waits until `read()` gives `expected`.
    function eventually(read, expected) {
        let found = read() // once for each look: colours that fade into each other waver by one
        for (let i = 0; i < 500 && JSON.stringify(found) !== JSON.stringify(expected); ++i) {
            wait(20)
            found = read()
        }
        compare(found, expected)
    }

    // The colours in the middle of each quarter of the item, row by row; or one for all.
    function shows(item, colors) {
        eventually(() => {
            const image = grabImage(item)
            return [0, 1, 2, 3].map(i => String(image.pixel(item.width * (1 + i % 2 * 2) / 4,
                                                            item.height * (1 + (i & 2)) / 4)))
        }, Array.isArray(colors) ? colors : [colors, colors, colors, colors])
    }

    // The extent's bounds, in 128ths of the edge: the pixels of level 0.
    function hasExtent(map, bounds) {
        eventually(() => {
            const extent = map.extent
            return [extent.xMin, extent.yMin, extent.xMax, extent.yMax].map(
                       bound => Math.round(bound / edge * 128) + 0)
        }, bounds)
    }
}
