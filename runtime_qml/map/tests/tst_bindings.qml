import QtQuick 2.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0

// Binds to each property of a map and of what is on it, and looks for bindings that go on showing an
// old value.
MapTestCase {
    id: test
    name: "Bindings"

    // The engine warns of bindings to these.
    readonly property var withoutSignal: ["defaultSpatialReference", "groupLayerId", "selectionIds", "json"]
    // Tables and geodatabases have bindings of their own, the parameters have the time in them, and
    // off the map a layer has no brightness.
    readonly property var excepted: ["parts", "objects", "featureTable", "geodatabase", "geodatabaseFeatureTables",
                                     "registerParameters", "brightness"]

    Component {
        id: scene

        Map {
            property alias path: geodatabase.path
            property alias layerName: table.featureServiceLayerName
            readonly property var parts: ({map: this, grid: grid, position: positionDisplay,
                                           features: features, tiles: tiles, group: group,
                                           grouped: grouped, dots: dots, graphic: graphic, table: table,
                                           geodatabase: geodatabase})
            readonly property int tableId: table.featureServiceLayerId

            width: 256
            height: 256

            Geodatabase { id: geodatabase }
            FeatureLayer {
                id: features
                featureTable: GeodatabaseFeatureTable {
                    id: table
                    geodatabase: geodatabase
                    featureServiceLayerName: "Water"
                }
            }
            KartixLocalTiledLayer { id: tiles; path: world }
            GroupLayer {
                id: group
                GraphicsLayer { id: grouped }
            }
            GraphicsLayer {
                id: dots
                Graphic { id: graphic; geometry: Point { x: 1; y: 2 } symbol: SimpleMarkerSymbol {} }
            }
        }
    }
    Component { id: plainItem; Item {} }
    Component {
        id: binding

        QtObject {
            property var object
            property string name
            readonly property string shown: test.textOf(object[name])
        }
    }

    function textOf(value) {
        return value && value.attributes ? JSON.stringify(value.attributes)
             : value && value.xMin !== undefined ? [value.xMin, value.yMin, value.xMax, value.yMax].join()
             : value && value.toJSON ? JSON.stringify(value.toJSON())
             : typeof value === "object" && value && value.length !== undefined ? Array.from(value).map(element => element && (element.name || textOf(element))).join() + " elements"
             : String(value)
    }

    function test_showWhatIsThere() {
        const map = createTemporaryObject(scene, this)
        const item = createTemporaryObject(plainItem, this)
        const bound = []
        for (const part in map.parts) {
            const object = map.parts[part]
            for (const name in object) {
                if (name in item || excepted.includes(name) || typeof object[name] === "function" ||
                        (object !== map && withoutSignal.includes(name)))
                    continue
                bound.push({part: part, binding: binding.createObject(map, {object: object, name: name})})
            }
        }
        verify(bound.length > 100)
        const former = map.parts

        for (const change of [
                 () => { map.path = TestFiles.townGeodatabase(); tryCompare(map, "status", Enums.MapStatusReady) },
                 () => map.layerName = "Buildings",
                 () => map.path = "",
                 () => map.path = TestFiles.townGeodatabase(),
                 () => map.grid.gridType = Enums.GridTypeUtm,
                 () => map.fullExtent = map.extent,
                 () => map.zoom(0.5),
                 () => map.parts.grouped.minScale = 5000,
                 () => map.layerName = "Observations",
                 () => map.parts.features.selectFeature("1"),
                 () => map.parts.table.updateFeature("1", {attributes: {Note: "renamed"}}),
                 () => map.parts.table.addFeature({geometry: {x: 1477900, y: 7086700}}),
                 () => map.parts.table.deleteFeature("1"),
                 () => map.parts.table.clearEdits(),
                 () => map.parts.graphic.moveTo({x: 5, y: 6}),
                 () => map.parts.graphic.drawOrder = 3,
                 () => map.removeLayer(map.parts.features),
                 () => map.insertLayer(map.parts.features, 0),
                 () => map.removeLayer(map.parts.group),
                 () => map.addLayer(map.parts.group),
                 () => map.parts.group.removeAllLayers(),
                 () => map.removeAll(),
                 () => map.addLayer(map.parts.tiles),
                 () => former.position.zoomScale = 500,
                 () => map.reset(),
                 () => tryCompare(former.grid, "levelCount", 0)]) { // its map is deleted later
            change()
            eventually(() => bound.map(({part, binding}) => [part + "." + binding.name, binding.shown,
                                                             textOf(binding.object[binding.name])])
                                  .filter(([name, shown, value]) => shown !== value).join("; "), "")
        }
        verify(map.tableId >= 0)
    }
}
