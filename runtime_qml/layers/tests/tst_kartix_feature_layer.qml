import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../map/tests"

// The service's observations 1 to 3 lie 100 m apart, from west to east.
MapTestCase {
    id: test
    name: "KartixFeatureLayer"

    FeatureService { id: service }
    ScriptedServer { id: server }
    Component {
        id: maps

        Map {
            width: 256
            height: 256

            KartixFeatureLayer {
                layerDefinition: JSON.stringify({ extent: {
                    xmin: 0, ymin: 0, xmax: 9e6, ymax: 9e6, spatialReference: { wkid: 3857 } } })
            }
        }
    }
    Component { id: bareMaps; Map { width: 256; height: 256 } }
    Component { id: layers; KartixFeatureLayer { readonly property string title: name + (hasRenderer ? ":" : "") } }
    Component {
        id: periods

        KartixFeatureLayer {
            property int start: 2000
            timeInterval: TimeExtent { startDate: new Date(start); endDate: new Date(9000) }
        }
    }
    Component { id: views; Repeater { delegate: Item { readonly property var id: () => modelData.uniqueId } } }
    Component {
        id: repeaters
        Repeater { delegate: Item { readonly property var shown: () => modelData.toText() } }
    }
    Component {
        id: collections

        KartixFeatureLayer {
            layerDefinition: JSON.stringify({
                name: "Notes", type: "Feature Layer", geometryType: "vorlGeometryPoint",
                drawingInfo: { renderer: { type: "simple", symbol: {
                    type: "vorlSMS", style: "vorlSMSSquare", size: 20, color: [255, 0, 255, 255] } } } })
            featureCollection: FeatureSet {
                json: ({ spatialReference: { wkid: 3857 }, features: [
                             { attributes: { VISIBLE: null }, geometry: { x: 1476200, y: 7086000 } },
                             { attributes: { VISIBLE: 0 }, geometry: { x: 1476100, y: 7086000 } }] })
            }
        }
    }

    function init() {
        service.reset()
    }

    function lookAt(map, x, reach) {
        map.extent = envelope(x - reach, 7086000 - reach, x + reach, 7086000 + reach)
    }

    function newLayer(properties) {
        const layer = createTemporaryObject(layers, test, properties || {})
        layer.url = service.url(0)
        return layer
    }

    function shown(layer, reach) {
        const map = readyMap(maps)
        lookAt(map, 1476200, reach || 256)
        map.addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        return map
    }

    function objectIds(layer, graphicIds) {
        return (graphicIds || layer.graphicIds).map(id => layer.graphic(id).attributes.OBJECTID).sort()
    }

    function select(layer, where, method) {
        layer.selectFeatures({ where: where }, method)
        tryCompare(layer, "selectFeaturesStatus", Enums.SelectFeaturesStatusCompleted)
    }

    // A function of its own, so that no variable keeps the features.
    function showSelected(view, layer) {
        view.model = layer.selectedFeatures()
    }

    function test_followsTheViewAndKeepsTheSelection() {
        const layer = newLayer()
        const map = shown(layer, 60)
        compare(layer.title, "Observations:")
        eventually(() => objectIds(layer), [2])
        eventually(() => grabImage(map).pixel(128, 128) != grabImage(map).pixel(128, 20), true)
        select(layer, "Kind = 2", Enums.SelectionMethodNew)
        const result = layer.selectFeaturesResult, ids = layer.graphicIds.slice()

        const queries = service.requestCount("Query")
        for (const reach of [300, 400, 256])
            lookAt(map, 1476200, reach)
        eventually(() => objectIds(layer), [1, 2, 3])
        compare(service.requestCount("Query"), queries + 1)
        compare(layer.selectionIds, ids)
        const rows = createTemporaryObject(views, test)
        showSelected(rows, layer)
        gc()
        wait(1)
        compare([rows.count, rows.itemAt(0).id()], [1, ids[0]])

        service.troubleNext("Query", "Refuse")
        layer.requery()
        tryVerify(() => service.requestCount("Query") === queries + 2 && layer.progress === 1)
        compare(objectIds(layer), [1, 2, 3])

        lookAt(map, 1476300, 60)
        eventually(() => objectIds(layer), [3])
        compare(result.graphics[0].attributes.Note, "observation 2")
    }

    function test_viewsKeepTheObjectsOfTheirRows() {
        const layer = newLayer()
        shown(layer)
        eventually(() => layer.graphicIds.length, 3)
        select(layer, "Kind = 2", Enums.SelectionMethodNew)
        for (const model of [layer.graphics, layer.selectedFeatures()]) {
            const rows = createTemporaryObject(repeaters, test, { model: model })
            const before = rows.itemAt(0).shown()
            gc()
            wait(0)
            compare(rows.itemAt(0).shown(), before)
        }
    }

    function test_givesABareMapItsSpatialReference() {
        const map = createTemporaryObject(bareMaps, test)
        const layer = newLayer({ operationMode: Enums.QueryModeSnapshot })
        map.addLayer(layer)
        tryCompare(map, "status", Enums.MapStatusReady)
        eventually(() => objectIds(layer), [1, 2, 3])
        compare([layer.name, layer.isEditable, layer.objectIdField], ["Observations", true, "OBJECTID"])
    }

    function test_aMapMayStartWithALayerWithoutFeatures() {
        const map = createTemporaryObject(bareMaps, test)
        map.addLayer(createTemporaryObject(layers, test, { layerDefinition: JSON.stringify({ extent: {
            xmin: "NaN", ymin: "NaN", xmax: "NaN", ymax: "NaN", spatialReference: { wkid: 3857 } } }) }))
        tryCompare(map, "status", Enums.MapStatusReady)
    }

    function test_settingsOutlastTheUrl() {
        const layer = newLayer({ definitionExpression: "Kind = 1 OR Kind = 3", outFields: [" Kind "],
                                 operationMode: Enums.QueryModeSnapshot })
        shown(layer, 10)
        eventually(() => objectIds(layer), [1, 3])
        compare(layer.graphics[0].attributeNames.slice().sort(), ["Kind", "OBJECTID"])

        service.edit(0, { GlobalID: service.rows(0)[2].GlobalID, Kind: 1 })
        layer.queryFeatures({ where: "Count > 1" })
        tryCompare(layer, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        compare(layer.queryFeaturesResult.count, 1)
        compare([layer.graphics[1].attributes.Kind, layer.graphics[1].geometry.x], [1, 1476300])

        ignoreWarning(/Cannot fetch the features/)
        layer.definitionExpression = "Knd = 2"
        tryVerify(() => layer.error !== "")
        layer.definitionExpression = "Kind = 2"
        eventually(() => objectIds(layer), [2])
        compare(layer.error, "")
    }

    function test_anotherUrlBringsItsOwnNameAndRenderer() {
        const layer = newLayer()
        const map = shown(layer)
        map.removeLayer(layer)
        layer.url = service.url(1)
        map.addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        compare([layer.name, layer.renderer.json.symbol.type], ["Trails", "vorlSLS"])
    }

    function test_suitsAMapOfAnotherSpatialReference() {
        const map = createTemporaryObject(bareMaps, test)
        map.addLayer(createTemporaryObject(layers, test, { layerDefinition: JSON.stringify({ extent: {
            xmin: 13.25, ymin: 53.54, xmax: 13.27, ymax: 53.56, spatialReference: { wkid: 4326 } } }) }))
        const layer = newLayer()
        map.addLayer(layer)
        eventually(() => objectIds(layer), [1, 2, 3])
        fuzzyCompare(layer.graphics[0].geometry.x, 1476100 / 6378137 * 180 / Math.PI, 1e-8)
    }

    function test_whatCanBeEditedComesWithItsHeights() {
        server.answer("/0", { json: { name: "Masts", capabilities: "Query,Editing", hasZ: true } })
        server.answer("/0/query", { json: { features: [] } })
        shown(createTemporaryObject(layers, test, { url: server.url("/0") }))
        tryVerify(() => server.requestCount("/0/query") > 0)
        const asked = server.requests("/0/query")[0].query
        compare([asked.returnZ, asked.returnM], ["true", "false"])
    }

    function test_coarseAnswersLeaveTheShapesOfWhatCanBeEdited() {
        const features = x => ({ json: { features: [
            { attributes: { OBJECTID: 1, Note: "" + x }, geometry: { x: x, y: 7086000 } }] } })
        server.answer("/1", { json: { name: "Masts", capabilities: "Query,Editing", fields: [
            { name: "OBJECTID", type: "vorlFieldTypeOID" }] } })
        server.answer("/1/query", features(1476200.25))
        server.answer("/1/query?geometryPrecision=0", features(1476200))
        const layer = createTemporaryObject(layers, test, { url: server.url("/1") })
        shown(layer)
        eventually(() => layer.graphicIds.length, 1)
        layer.queryFeatures({ where: "1=1", geometryPrecision: 0 })
        tryCompare(layer, "queryFeaturesStatus", Enums.QueryFeaturesStatusCompleted)
        compare([layer.graphics[0].attributes.Note, layer.graphics[0].geometry.x], ["1476200", 1476200.25])
    }

    function test_followsTheTimesOfItsInterval() {
        server.answer("/2", { json: { name: "Counts", capabilities: "Query", timeInfo: { startTimeField: "Seen" } } })
        server.answer("/2/query", { json: { features: [] } })
        const layer = createTemporaryObject(periods, test, { url: server.url("/2") })
        shown(layer)
        tryVerify(() => server.requestCount("/2/query?time=2000*9000") > 0)
        layer.start = 3000
        tryVerify(() => server.requestCount("/2/query?time=3000*9000") > 0)
    }

    function test_aCollectionHidesGraphicsThatWereAddedBeforehand() {
        const layer = createTemporaryObject(layers, test, { layerDefinition: '{"name": "Notes"}' })
        const ids = [0, 1].map(visible => layer.addGraphic({
            attributes: { Visible: visible }, geometry: { x: 1476200, y: 7086000 } }))
        shown(layer)
        compare(ids.map(id => layer.graphic(id).visible), [false, true])
    }

    function test_showsOnlyTheSelection() {
        const layer = newLayer({ operationMode: Enums.QueryModeSelectionOnly })
        shown(layer)
        for (const [where, method, expected] of [["Kind < 3", Enums.SelectionMethodNew, [1, 2]],
                                                 ["Kind > 1", Enums.SelectionMethodAdd, [1, 2, 3]],
                                                 ["Kind = 2", Enums.SelectionMethodSubtract, [1, 3]],
                                                 ["Kind = 9", Enums.SelectionMethodNew, []]]) {
            select(layer, where, method)
            compare([objectIds(layer), objectIds(layer, layer.selectionIds)], [expected, expected])
        }
        layer.queryRelatedRecords([2], 0, ["*"], false)
        tryCompare(layer, "queryRelatedRecordsStatus", Enums.QueryRelatedRecordsStatusCompleted)
        compare(layer.queryRelatedRecordsResult.relatedRecordGroups[0].graphics.length, 2)
    }

    function test_aFailedStartIsTold() {
        service.troubleNext("LayerInfo", "LoginPage")
        const layer = newLayer()
        const changes = spyOn(layer, "statusChanged")
        readyMap(maps).addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        verify(changes.count > 0)
    }

    function test_aCollectionNeedsNoService() {
        const layer = createTemporaryObject(collections, test)
        gc()
        const map = shown(layer)
        eventually(() => String(grabImage(map).pixel(128, 128)), "#ff00ff")
        verify(String(grabImage(map).pixel(78, 128)) !== "#ff00ff")
        layer.selectFeatures({ where: "1=1" }, Enums.SelectionMethodNew)
        compare(layer.selectFeaturesError.message, "Feature Collections do not support querying.")
    }

    // The map has no spatial reference before its first layer has started.
    function test_aCollectionMustSuitTheMap() {
        const extent = { xmin: 0, ymin: 0, xmax: 9e6, ymax: 9e6, spatialReference: { wkid: 3857 } }
        for (const [definition, neighbours] of [[{ extent: extent }, []], [{}, [newLayer()]]]) {
            const map = createTemporaryObject(bareMaps, test)
            const layer = createTemporaryObject(collections, test, { layerDefinition: JSON.stringify(definition) })
            layer.featureCollection.json = { spatialReference: { wkid: 4326 }, features: [
                { attributes: {}, geometry: { x: 13.26, y: 53.55 } }] }
            for (const next of neighbours.concat(layer))
                map.addLayer(next)
            tryCompare(layer, "status", Enums.LayerStatusErrored)
            compare(layer.numberOfGraphics, 0)
        }
    }
}
