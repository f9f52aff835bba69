import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// A handler may do again what it has just heard of.
TestCase {
    id: test
    name: "RepeatedCalls"

    function test_eachSignalComesOnce_data() {
        return [
            ["BinaryData { data: 'a' }", "clear", ["dataChanged"]],
            ["ClassBreaksRenderer { ClassBreakInfo { maximum: 1 } }", "removeAll", ["classBreaksChanged"]],
            ["DKFeaturesAsFeature { Component.onCompleted: addFeature({ geometry: { x: 1, y: 1 } }) }", "clearFeatures", ["featuresChanged"]],
            ["Feature { attributes: ({ kind: 'well' }) }", "removeAttribute", ["attributesChanged"], "kind"],
            ["GeodatabaseSyncTask {}", "cancelJob", ["generateStatusChanged", "syncStatusChanged"], null],
            ["MultiPoint { json: ({ points: [[1, 1]] }) }", "removePoint", ["geometryChanged"], 0],
            ["Portal {}", "signOut", ["signedInChanged"]],
            ["UniqueValueRenderer { UniqueValueInfo { value: ['a'] } }", "removeAll", ["uniqueValuesChanged"]],
        ].map(([source, method, signals, ...values]) => ({ tag: source.split(" ")[0] + "." + method, source, method, signals, values }))
    }

    function test_eachSignalComesOnce(row) {
        const object = Qt.createQmlObject("import QtQml 2.15; import Kartix.Velmora 1.0; import Kartix.Velmora.Runtime 1.0; " + row.source, test)
        const told = []
        for (const signal of row.signals)
            object[signal].connect(() => {
                told.push(signal)
                if (told.length < 9)
                    object[row.method](...row.values)
            })
        object[row.method](...row.values)
        compare(told, row.signals)
        object.destroy()
    }

    function test_aStopTellsOfItsAttributesOnce() {
        const stop = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; StopGraphic {}", test)
        let changes = 0
        stop.attributesChanged.connect(() => ++changes)
        stop.name = "Depot"
        compare([changes, stop.attributes.Name], [1, "Depot"])
    }

    function test_aLayerTellsOnceThatItIsReady() {
        const layer = createTemporaryQmlObject("import Kartix.Velmora.Runtime 1.0; GraphicsLayer {}", test)
        const statuses = []
        layer.statusChanged.connect(() => statuses.push(layer.status))
        layer.initialize()
        compare(statuses, [Enums.LayerStatusInitialized])
    }

    Component { id: graphics; Graphic { geometry: Point { x: 1; y: 2 } } }

    function test_twoThatFollowEachOtherComeToRest_data() {
        return [
            ["attributes", () => ({ name: "Bird", size: 5, weight: 1.5, seen: new Date(2026, 0, 1), rare: true, note: null })],
            ["geometry", () => KartixRuntime.createObject("Polyline", { json: { paths: [[[1, 2], [3, 4]]] } })],
            ["json", () => ({ geometry: { x: 3, y: 4 }, attributes: { size: 5 } })],
            ["symbol", () => KartixRuntime.createObject("SimpleMarkerSymbol", { color: "red", xAnchor: 0.2, width: 9.3 })],
        ].map(([tag, value]) => ({ tag, value }))
    }

    function test_twoThatFollowEachOtherComeToRest(row) {
        const [one, other] = [0, 1].map(() => createTemporaryObject(graphics, test))
        let changes = 0
        const follow = (leader, follower) => {
            for (const part of row.tag === "json" ? ["geometry", "attributes"] : [row.tag])
                leader[part + "Changed"].connect(() => {
                    if (++changes < 20)
                        follower[row.tag] = leader[row.tag]
                })
        }
        follow(one, other)
        follow(other, one)
        one[row.tag] = row.value()
        verify(changes > 1 && changes < 9, changes)
        compare(JSON.stringify(other[row.tag]), JSON.stringify(one[row.tag]))
    }
}
