import QtQml.Models 2.15
import QtQuick 2.15
import QtQuick.Controls 2.15 as Controls
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../map/tests"

MapTestCase {
    id: test

    property Item openPage
    property var legends: []
    property bool isPageSeen

    name: "Layer"

    ScriptedServer { id: server }

    Component { id: picture; Image { width: 16; height: 16; cache: false } }
    Component {
        id: localLayer

        KartixLocalTiledLayer {
            property string raised

            onError: raised = error.description
        }
    }
    Component {
        id: serviceMap

        Map {
            width: 256
            height: 256

            KartixTiledMapServiceLayer { url: server.url("/world") }
        }
    }
    Component {
        id: streetMap

        Map {
            id: streets

            property url tiles
            property int mode: Enums.RenderingModeDynamic
            property var account: null
            property int size: 256
            property var told: []

            width: 256
            height: 256
            Component.onCompleted: { // as stored settings come
                tiles = server.url("/streets/{z}/{x}/{y}.png")
                mode = Enums.RenderingModeStatic
                account = KartixRuntime.createObject("UserCredentials", {userName: "ann"})
                size = 512
            }

            OpenStreetMapLayer { tileServerUrls: [streets.tiles] }
            GraphicsLayer { onStatusChanged: streets.told.push(status) }
            GraphicsLayer {
                renderingMode: streets.mode
                Graphic { geometry: Point { x: 0; y: 0; spatialReference: SpatialReference { wkid: 102100 } } }
            }
            KartixFeatureLayer { renderingMode: streets.mode; credentials: streets.account }
            WmsDynamicMapServiceLayer { credentials: streets.account; url: server.url("/wms") }
            TiledMapServiceLayer {
                defaultSpatialReference: SpatialReference { wkid: 102100 }
                fullExtent: Envelope { xMin: -edge; yMin: -edge; xMax: edge; yMax: edge }
                tileInfo: TileInfo {
                    rows: streets.size; cols: streets.size; dpi: 96
                    origin: Point { x: -edge; y: edge }
                    lods: [LOD { level: 0; resolution: edge / 256; scale: resolution * 96 / 0.0254 }]
                }
            }
        }
    }
    Component { id: pageInPieces; Loader { asynchronous: true; sourceComponent: streetMap } }
    Component { id: streetLayer; OpenStreetMapLayer {} }
    Component { id: legendView; ListView { property var source; model: source ? source.legend : []; delegate: Item {} } }
    Component {
        id: page

        Rectangle {
            id: shown

            signal opened(var layer)

            width: 256
            height: 256
            color: "red"
            Component.onCompleted: test.openPage = this
            onOpened: {
                closing.start()
                const seen = test.legends // which is out of reach once the page has closed
                seen.push(layer.legend.length)
            }

            Map {
                width: 100
                height: 100

                KartixTiledMapServiceLayer {
                    url: server.url("/world")
                    onStatusChanged: if (status === Enums.LayerStatusInitialized) shown.opened(this)
                }
            }
        }
    }
    Component { id: loader; Loader { sourceComponent: page; function close() { sourceComponent = undefined } } }
    Component { id: stack; Controls.StackView { width: 256; height: 256; initialItem: page; function close() { clear() } } }
    Component { id: repeater; Item { function close() { pages.model = 0 } Repeater { id: pages; model: 1; delegate: page } } }
    Component { id: list; ListView { width: 256; height: 256; model: 1; delegate: page; function close() { model = 0 } } }
    Component { id: maker; Instantiator { delegate: page; function close() { active = false } } }
    Component {
        id: holder

        Item {
            id: held

            property Item made: page.createObject(held)

            function close() { made.destroy() }
        }
    }
    Timer { id: closing; property var view; interval: 1; onTriggered: { view.close(); answering.start() } }
    Timer {
        id: answering

        interval: 50
        onTriggered: {
            test.isPageSeen = Qt.colorEqual(grabImage(test).pixel(200, 200), "red")
            server.release("legend")
        }
    }
    Component {
        id: scriptedMap

        Map {
            property url tile

            width: 256
            height: 256

            TiledMapServiceLayer {
                defaultSpatialReference: SpatialReference { wkid: 102100 }
                fullExtent: Envelope { xMin: -edge; yMin: -edge; xMax: edge; yMax: edge }
                tileInfo: TileInfo {
                    cols: 256; rows: 256; dpi: 96
                    origin: Point { x: -edge; y: edge }
                    lods: [LOD { level: 0; resolution: edge / 256; scale: resolution * 96 / 0.0254 }]
                }
                onRequestTile: setTile(level, col, row, col === 1 && row === 0 ? tile : "")
            }
        }
    }

    readonly property var description: ({
        copyrightText: "© Zürich",
        spatialReference: {wkid: 102100},
        fullExtent: {xmin: -edge, ymin: -edge, xmax: edge, ymax: edge},
        tileInfo: {rows: 256, cols: 256, dpi: 96, origin: {x: -edge, y: edge},
                   lods: [{level: 0, resolution: edge / 128, scale: edge / 128 * 96 / 0.0254}]}
    })
    // One pixel of #ff0000.
    readonly property string swatch:
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC"

    function init() {
        server.reset()
    }

    function pictureFile(color) {
        const path = TestFiles.temporaryFolder() + "/picture.png"
        TestFiles.writeBytes(path, TestTiles.png(color))
        return TestFiles.url(path)
    }

    function test_madeByName() {
        const layer = KartixRuntime.createObject("KartixLocalTiledLayer", {path: world})
        createTemporaryObject(streetMap, this).addLayer(layer) // which takes it along in the end
        compare([layer.layerTypeString, layer.statusString],
                ["LayerTypeKartixLocalTiled", "LayerStatusInitialized"])
        const changes = spyOn(layer, "opacityChanged")
        layer.opacity = 0.3
        layer.opacity = 0.3
        layer.brightness = 12.3
        compare([changes.count, layer.opacity, layer.brightness], [1, 0.3, 12.3])
    }

    function test_aLayerThatIsOffTheMapIsAdjustedAllTheSame() {
        const map = createTemporaryObject(streetMap, this)
        const layer = createTemporaryObject(localLayer, this, {path: world, brightness: 10, contrast: 20})
        map.addLayer(layer)
        map.removeLayer(layer)
        compare([layer.brightness, layer.contrast], [10, 20])
        layer.brightness = -40
        layer.contrast = 0
        map.addLayer(layer)
        compare([layer.brightness, layer.contrast], [-40, 0])
    }

    function test_missingPackageThenARightOne() {
        const layer = createTemporaryObject(localLayer, this, {path: "~/none.tpk"})
        compare([layer.status, layer.error],
                [Enums.LayerStatusErrored, TestFiles.homeFolder() + "/none.tpk does not exist."])
        const errors = spyOn(layer, "errorChanged")
        layer.path = "~/other.tpk"
        compare([errors.count, layer.error], [1, TestFiles.homeFolder() + "/other.tpk does not exist."])
        layer.path = world
        compare([layer.status, layer.error, layer.resolutionList.length],
                [Enums.LayerStatusInitialized, "", 4])
    }

    function test_aNewPackageInThePlaceOfAnother() {
        const path = TestFiles.temporaryFolder() + "/map.tpk"
        TestFiles.writeBytes(path, TestFiles.readBytes(world))
        const layer = createTemporaryObject(localLayer, this, {path: path})
        const changes = spyOn(layer, "pathChanged")
        layer.path = path
        compare(changes.count, 0)
        TestFiles.remove(path)
        TestFiles.writeBytes(path, TestFiles.readBytes(TestTiles.worldPackage(["red"])))
        layer.path = path
        compare([changes.count, layer.status], [1, Enums.LayerStatusInitialized])
    }

    function test_changedThumbnailIsShown() {
        const layer = createTemporaryObject(localLayer, this, {path: world, thumbnail: pictureFile("red")})
        const image = createTemporaryObject(picture, this)
        image.source = Qt.binding(() => layer.thumbnail)
        shows(image, "#ff0000")
        layer.thumbnail = pictureFile("blue")
        shows(image, "#0000ff")
        layer.thumbnail = "file:///none.png"
        compare(layer.raised, "Error loading image from:/none.png")
    }

    function test_serviceWithLegend() {
        server.answer("/world", {json: description})
        server.answer("/world/tile/*", {body: TestTiles.png("lime")})
        server.answer("/world/legend", {json: {layers: [{layerId: 3, layerName: "Roads", legend: [
            {label: "Paved", contentType: "image/png", imageData: swatch, values: ["1", "2"]}]}]}})
        const map = readyMap(serviceMap)
        const layer = map.layers[0]
        shows(map, "#00ff00")
        tryCompare(layer, "progress", 1)
        compare([layer.copyrightText, layer.tileInfo.lods.length], ["© Zürich", 1])

        const info = layer.legend[0], item = info.legendItems[0]
        compare([layer.legend.length, info.layerId, info.layerName, item.label, item.values.join()],
                [1, 3, "Roads", "Paved", "1,2"])
        compare(server.requestCount("/world/legend"), 1)
        shows(createTemporaryObject(picture, this, {source: item.image}), "#ff0000")
        info.json = {legend: [{label: "a"}, {label: "b"}]}
        compare(info.legendItems.length, 2)
    }

    function test_aLegendComesOnceTheNetworkIsBack() {
        server.answer("/world", {json: description})
        server.answer("/world/legend", [{status: 503}, {hangUp: true}, {hangUp: true}, {hangUp: true},
                                        {json: {layers: [{layerId: 3, layerName: "Roads"}]}}])
        server.setClientPause(50)
        const layer = readyMap(serviceMap).layers[0]
        const view = createTemporaryObject(legendView, this, {source: layer})
        compare(view.count, 0)
        tryCompare(view, "count", 1)
        compare(layer.legend[0].layerName, "Roads")
        server.setClientPause(0)
    }

    function test_aPageMayCloseWhileOneOfItsHandlersWaits_data() {
        return [{tag: "Loader", view: loader}, {tag: "StackView", view: stack}, {tag: "Repeater", view: repeater},
                {tag: "ListView", view: list}, {tag: "Instantiator", view: maker}, {tag: "destroy", view: holder}]
    }
    function test_aPageMayCloseWhileOneOfItsHandlersWaits(data) {
        server.answer("/world", {json: description})
        server.answer("/world/legend", {json: {layers: [{layerId: 3}]}, heldUntil: "legend"})
        legends = []
        closing.view = createTemporaryObject(data.view, this)
        tryCompare(test.legends, "length", 1)
        compare([legends[0], isPageSeen], [1, false])
        tryCompare(test, "openPage", null)
    }

    function test_credentialsRetryAFailedLayer() {
        server.answer("/world", {json: {error: {code: 499, message: "Token Required"}}})
        server.answer("/world?token=open", {json: description})
        const map = createTemporaryObject(serviceMap, this)
        const layer = map.layers[0]
        compare(map.status, Enums.MapStatusInitializing)
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        compare(layer.error, "Layer could not obtain service info.")

        layer.credentials = KartixRuntime.createObject("UserCredentials", {token: "open"})
        gc()
        tryCompare(map, "status", Enums.MapStatusReady)
        compare(layer.credentials.token, "open")
    }

    function test_failedLayerIsTriedAgain() {
        server.answer("/world", {status: 404})
        const map = createTemporaryObject(serviceMap, this)
        const layer = map.layers[0]
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        server.answer("/world", {json: description})
        layer.initialize()
        tryCompare(map, "status", Enums.MapStatusReady)
    }

    function test_aDescriptionThatWouldHoldUpTheWindowIsRefused_data() {
        const extent = { xmin: 0, ymin: 0, xmax: 9, ymax: 9, spatialReference: { wkid: 3857 } }
        const json = count => JSON.stringify({ spatialReference: extent.spatialReference, extent, initialExtent: extent, fullExtent: extent, more: [] })
                                  .replace("[]", `[${"0,".repeat(count)}0]`)
        const box = '<CRS>EPSG:3857</CRS><BoundingBox CRS="EPSG:3857" minx="0" miny="0" maxx="9" maxy="9"/>'
        return [{ tag: "KartixFeatureLayer", body: json(1e6) },
                { tag: "FeatureLayer", inTable: "GeodatabaseFeatureServiceTable", body: json(2e5) },
                { tag: "KartixDynamicMapServiceLayer", body: json(2e5) },
                { tag: "WmsDynamicMapServiceLayer", body: `<WMS_Capabilities version="1.3.0"><Capability><Layer>${box + "<Layer/>".repeat(1e5)}</Layer></Capability></WMS_Capabilities>` }]
    }
    function test_aDescriptionThatWouldHoldUpTheWindowIsRefused(row) {
        server.answer("/large", { body: row.body })
        const address = `url: "${server.url("/large")}"`
        const members = row.inTable ? `featureTable: ${row.inTable} { ${address} }` : address
        const layer = createTemporaryQmlObject(`import Kartix.Velmora.Runtime 1.0; ${row.tag} { ${members} }`, this)
        createTemporaryObject(serviceMap, this).addLayer(layer)
        tryCompare(layer, "error", "The layer's description is too large.")
    }

    function test_anAnswerOfVeryManyFeaturesIsShownInPart_data() {
        const ring = "[[1,1],[1,2],[2,1],[1,1]],"
        return [{ tag: "points", type: "Point", features: '{"geometry":{"x":1,"y":1}},'.repeat(60000), shown: 50000 },
                { tag: "parts", type: "Polygon", features: [60000, 2].map(parts => `{"geometry":{"rings":[${ring.repeat(parts).slice(0, -1)}]}},`).join(""),
                  shown: 1 }]
    }
    function test_anAnswerOfVeryManyFeaturesIsShownInPart(row) {
        const log = createTemporaryQmlObject("import Testing 1.0; LogSpy {}", this)
        const extent = { xmin: 0, ymin: 0, xmax: 9, ymax: 9, spatialReference: { wkid: 3857 } }
        server.answer("/many" + row.type, { json: { name: "many", type: "Feature Layer", geometryType: "vorlGeometry" + row.type, extent, fields: [] } })
        server.answer(`/many${row.type}/query`, { body: `{"features":[${row.features}{}]}` })
        const layer = createTemporaryQmlObject(`import Kartix.Velmora.Runtime 1.0; KartixFeatureLayer { url: "${server.url("/many" + row.type)}" }`, this)
        createTemporaryObject(serviceMap, this).addLayer(layer)
        tryCompare(layer, "numberOfGraphics", row.shown, 30000)
        verify(log.warnings.some(line => line.includes(`/many${row.type}: There is room for 50000 of an answer`)), log.warnings)
    }

    function test_aLayerShowsAlsoWhenThoseBelowFailAfterItHasOpened() {
        const extent = { xmin: 0, ymin: 0, xmax: 9, ymax: 9, spatialReference: { wkid: 3857 } }
        server.answer("/world", { status: 404, heldUntil: "failure" })
        server.answer("/trees", { json: { name: "Trees", type: "Feature Layer", geometryType: "vorlGeometryPoint", extent, fields: [] } })
        server.answer("/trees/query", { json: { features: [{ geometry: { x: 1, y: 1 } }] } })
        const map = createTemporaryObject(serviceMap, this)
        const trees = createTemporaryQmlObject(`import Kartix.Velmora.Runtime 1.0; KartixFeatureLayer { url: "${server.url("/trees")}" }`, this)
        map.addLayer(trees)
        tryCompare(trees, "status", Enums.LayerStatusInitialized)
        server.release("failure")
        tryCompare(map, "status", Enums.MapStatusReady)
        tryCompare(trees, "numberOfGraphics", 1)
    }

    function test_scriptSuppliesTiles() {
        const map = readyMap(scriptedMap, {tile: pictureFile("red")})
        shows(map, ["#eeeeee", "#ff0000", "#eeeeee", "#eeeeee"])
        map.tile = pictureFile("blue")
        map.layers[0].clearTiles()
        shows(map, ["#eeeeee", "#0000ff", "#eeeeee", "#eeeeee"])
        compare(map.layers[0].resolutionList, [edge / 256])
    }

    function test_streetMap() {
        const unused = createTemporaryObject(streetLayer, this, {minZoomLevel: 5})
        unused.maxZoomLevel = 2
        compare([unused.minZoomLevel, unused.maxZoomLevel], [2, 5])

        server.answer("/streets/*", {body: TestTiles.png("blue")})
        const map = readyMap(streetMap)
        shows(map, "#0000ff")
        compare(map.told, [Enums.LayerStatusInitialized])
        map.layers[0].tileServerUrls = []
        compare(map.layers[0].tileServerUrls.length, 1)
    }

    function test_aValueThatComesWhileThePageIsCompletedCounts() {
        server.answer("/wms", { heldUntil: "the end" })
        const loader = createTemporaryObject(pageInPieces, this)
        tryVerify(() => loader.status === Loader.Ready)
        for (const map of [createTemporaryObject(streetMap, this), loader.item]) {
            const [streets, , graphics, features, wms, tiles] = Array.from({length: 6}, (_, index) => map.layerByIndex(index))
            compare([graphics.renderingMode, graphics.numberOfGraphics, features.renderingMode, features.credentials.userName,
                     wms.credentials.userName, tiles.tileInfo.rows], [0, 1, 0, "ann", "ann", 512])
            compare(graphics.graphic(graphics.graphicIds[0]), graphics.graphics[0])
            wait(50)
            const refusals = [graphics, features, wms, tiles].map(layer => spyOn(layer, "error"))
            graphics.renderingMode = features.renderingMode = Enums.RenderingModeDynamic
            wms.credentials = KartixRuntime.createObject("UserCredentials", {userName: "bob"})
            tiles.tileInfo = null
            compare(refusals.map(spy => spy.count), [1, 1, 1, 1])
            compare([graphics.renderingMode, features.renderingMode, wms.credentials.userName, tiles.tileInfo.rows], [0, 0, "ann", 512])
        }
    }

    Component { id: wmsComponent; WmsDynamicMapServiceLayer {} }

    function test_keepsCredentialsThatAScriptMade() {
        const layer = createTemporaryObject(wmsComponent, this)
        const signIn = () => { layer.credentials = KartixRuntime.createObject("UserCredentials", {userName: "ann"}) }
        signIn()
        gc()
        wait(20)
        compare(layer.credentials.userName, "ann")
    }
}
