import QtQuick 2.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora.Runtime 1.0
import "../../map/tests"

// Each kind of online layer is shown while its network fails, and again where the view moves on
// during a failure. What is in view has to come by itself.
MapTestCase {
    id: test
    name: "DeadSpots"

    readonly property string good: "#00ff00"
    readonly property var everywhere: ({ xmin: -edge, ymin: -edge, xmax: edge, ymax: edge, spatialReference: { wkid: 3857 } })
    readonly property var west: [-edge, 0, -edge / 2, edge / 2]
    readonly property var east: [edge / 2, 0, edge, edge / 2]

    ScriptedServer { id: server }

    Component { id: tiles; KartixTiledMapServiceLayer { url: server.url("/s") } }
    Component { id: dynamic; KartixDynamicMapServiceLayer { url: server.url("/s") } }
    Component { id: images; KartixImageServiceLayer { url: server.url("/s") } }
    Component { id: wms; WmsDynamicMapServiceLayer { url: server.url("/s") } }
    Component { id: features; KartixFeatureLayer { url: server.url("/s") } }
    Component {
        id: tables
        FeatureLayer { featureTable: GeodatabaseFeatureServiceTable { url: server.url("/s") } }
    }
    Component { id: maps; Map { width: 256; height: 256 } }
    Component { id: localMaps; Map { width: 256; height: 256; KartixLocalTiledLayer { path: test.world } } }
    Component { id: graphics; GraphicsLayer {} }

    function mapService(view, at = "/s") {
        const levels = [0, 1, 2, 3].map(level => ({
            level: level, resolution: edge / 128 / 2 ** level, scale: edge / 128 / 2 ** level * 96 / 0.0254 }))
        server.answer(at, { json: {
            mapName: "s", spatialReference: { wkid: 3857 }, fullExtent: everywhere, initialExtent: everywhere,
            tileInfo: { rows: 256, cols: 256, dpi: 96, origin: { x: -edge, y: edge }, lods: levels } } })
        server.answer(at + "/tile/*", { body: TestTiles.png(good) })
        server.answer(at + "/export", { body: TestTiles.png(good) })
    }

    function imageService(view, at = "/s") {
        server.answer(at, { json: { name: "s", extent: everywhere, fullExtent: everywhere } })
        server.answer(at + "/exportImage", { body: TestTiles.png(good) })
    }

    function wmsService(view, at = "/s") {
        server.answer(at, { body: "<WMS_Capabilities version='1.3.0' xmlns='http://www.opengis.net/wms'><Capability>" +
            "<Request><GetMap><Format>image/png</Format></GetMap></Request><Layer><Title>All</Title>" +
            "<CRS>EPSG:3857</CRS><BoundingBox CRS='EPSG:3857' minx='" + -edge + "' miny='" + -edge +
            "' maxx='" + edge + "' maxy='" + edge + "'/><Layer><Name>a</Name><Title>A</Title></Layer></Layer>" +
            "</Capability></WMS_Capabilities>" })
        server.answer(at + "?REQUEST=GetMap", { body: TestTiles.png(good) })
    }

    function featureService(view, at = "/s") {
        const [left, bottom, right, top] = view
        server.answer(at, { json: {
            id: 0, name: "s", type: "Feature Layer", geometryType: "vorlGeometryPolygon", objectIdField: "id",
            capabilities: "Query", extent: everywhere, fields: [{ name: "id", type: "vorlFieldTypeOID" }],
            drawingInfo: { renderer: { type: "simple", symbol: {
                type: "vorlSFS", style: "vorlSFSSolid", color: [0, 255, 0, 255] } } } } })
        server.answer(at + "/query", { json: {
            objectIdFieldName: "id", geometryType: "vorlGeometryPolygon", spatialReference: { wkid: 3857 },
            fields: [{ name: "id", type: "vorlFieldTypeOID" }],
            features: [{ attributes: { id: left < 0 ? 1 : 2 }, geometry: { rings: [
                [[left, bottom], [left, top], [right, top], [right, bottom], [left, bottom]]] } }] } })
    }

    function cleanup() {
        server.setClientTimeout(0)
        server.setClientPause(0)
    }

    readonly property var kinds: [
        { tag: "tiles", layer: tiles, serve: mapService },
        { tag: "dynamic", layer: dynamic, serve: mapService },
        { tag: "images", layer: images, serve: imageService },
        { tag: "WMS", layer: wms, serve: wmsService },
        { tag: "features", layer: features, serve: featureService },
        { tag: "table", layer: tables, serve: featureService }]

    // An address may also come late, or be corrected.
    function test_anotherAddressStartsTheLayerAfresh_data() { return kinds }
    function test_anotherAddressStartsTheLayerAfresh(row) {
        server.reset()
        row.serve(west)
        const map = createTemporaryObject(maps, test)
        const isTable = row.layer === tables
        const layer = createTemporaryObject(row.layer, test, isTable ? {} : { url: "" })
        const setUrl = path => { (isTable ? layer.featureTable : layer).url = server.url(path) }
        if (isTable)
            layer.featureTable.url = ""
        map.addLayer(layer)
        wait(50)
        setUrl("/wrong")
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        setUrl("/s")
        tryCompare(map, "status", Enums.MapStatusReady)
        map.extent = envelope(...west, 3857)
        shows(map, good)
        if (isTable) // its edits would be lost
            return
        row.serve(west, "/t")
        server.answer("/s*", { status: 404 })
        setUrl("/t")
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        shows(map, good)

        layer.url = "" // as by a binding that has none for a moment
        compare(map.layerCount, 1)
        setUrl("/t")
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        shows(map, good)
    }

    function test_comesBack_data() {
        const page = "<!DOCTYPE html><html><body>Welcome to our hotel</body></html>"
        const troubles = [{ tag: "refused", reply: { hangUp: true } },
                          { tag: "hanging", reply: { stall: true } },
                          { tag: "cut", reply: { body: "half", claimedLength: 1000 } },
                          { tag: "login page", reply: { body: page }, error: /web page.*sign in/ },
                          { tag: "redirected", reply: { status: 302, headers: { Location: "/login.html" } } },
                          { tag: "router", reply: { status: 404, body: page }, picture: { status: 403, body: page },
                            error: /web page.*sign in/ },
                          { tag: "gateway", reply: { status: 503, body: page }, error: /^The service is out of order.$/ },
                          { tag: "broken down", reply: { status: 500, body: "Oops" } },
                          { tag: "not started", reply: { json: { error: { code: 500, message: "Not started" } } } },
                          { tag: "empty", reply: { body: "" } },
                          { tag: "cut without a length", reply: { body: '{"name": "s", "fields": [{}', claimedLength: -1 },
                            picture: { body: TestTiles.png(good).slice(0, 60), claimedLength: -1 } },
                          { tag: "cut by a proxy", reply: { body: '{"name": "s", "fields": [{}' },
                            picture: { body: TestTiles.png(good).slice(0, 60) } }]
        const rows = []
        for (const kind of kinds)
            for (const trouble of troubles)
                rows.push(Object.assign({}, kind, { tag: kind.tag + ", " + trouble.tag, trouble: trouble.reply,
                    pictureTrouble: kind.serve !== featureService && trouble.picture || trouble.reply,
                    pictureError: ["dynamic", "images", "WMS"].includes(kind.tag) && trouble.error || /^/ }))
        return rows
    }
    function test_comesBack(row) {
        const page = { headers: { "Content-Type": "text/html" }, body: "<script>location = '/welcome'</script>" }
        const lookAt = (map, view) => { map.extent = envelope(...view, 3857) }
        // On a busy machine a good server may be slower than one should wait for a hanging one.
        const fail = trouble => {
            server.setClientTimeout(200)
            server.answer("*", trouble)
            server.answer("/login.html", page)
        }
        const mend = view => { // at no moment does the service itself refuse
            server.setClientTimeout(5000)
            row.serve(view)
        }
        server.reset()
        server.setClientPause(100)
        fail(row.trouble)
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryObject(row.layer, test)
        map.addLayer(layer)
        tryCompare(layer, "status", Enums.LayerStatusErrored)
        tryCompare(layer, "waitingForNetwork", true)
        const errors = spyOn(layer, "statusChanged")
        wait(300)
        compare(errors.count, 0)

        mend(west)
        tryCompare(map, "status", Enums.MapStatusReady, 30000)
        lookAt(map, west)
        shows(map, good)
        tryCompare(layer, "waitingForNetwork", false)

        fail(row.pictureTrouble)
        lookAt(map, east)
        tryCompare(layer, "waitingForNetwork", true)
        tryVerify(() => row.pictureError.test(layer.error), 5000, layer.error)
        mend(east)
        shows(map, good)
        tryCompare(layer, "waitingForNetwork", false)
    }

    function test_oneTileFeelsWhetherABusyServerIsBack() {
        server.reset()
        server.setClientPause(100)
        mapService(west)
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryObject(tiles, test)
        map.addLayer(layer)
        tryCompare(map, "status", Enums.MapStatusReady)
        server.answer("/s/tile/*", { status: 503, headers: { "Retry-After": 3600 } })
        map.extent = envelope(...east, 3857)
        tryCompare(layer, "waitingForNetwork", true)
        wait(500)
        const asked = server.requestCount("/s/tile/*")
        wait(3500)
        const trials = server.requestCount("/s/tile/*") - asked
        verify(trials > 0 && trials <= 4, trials)
        mapService(east)
        shows(map, good)
        tryCompare(layer, "waitingForNetwork", false)
    }

    // Its features come in the map's spatial reference, so it depends on the layer below it.
    function test_aTableAboveAMissingLayerTells_data() {
        return [{ tag: "both are missing", trouble: { hangUp: true } },
                { tag: "login page", trouble: { body: "<html>Welcome to our hotel</html>" } },
                { tag: "the other is missing" }]
    }
    function test_aTableAboveAMissingLayerTells(row) {
        server.reset()
        server.setClientPause(100)
        server.answer("*", row.trouble || { hangUp: true })
        if (!row.trouble)
            featureService(west, "/t")
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryObject(tables, test)
        const table = layer.featureTable
        table.url = server.url("/t")
        map.addLayer(createTemporaryObject(tiles, test))
        map.addLayer(layer)
        if (row.trouble) {
            tryCompare(table, "featureTableStatus", Enums.FeatureTableStatusErrored)
            verify(table.initializationError !== "")
            compare([layer.status, layer.error, layer.waitingForNetwork],
                    [Enums.LayerStatusErrored, table.initializationError, true])
            featureService(west, "/t")
        }
        mapService(west)
        server.answer("/s/tile/*", { body: TestTiles.png("#ff0000") })
        tryCompare(layer, "status", Enums.LayerStatusInitialized)
        map.extent = envelope(...west, 3857)
        shows(map, good)
        tryCompare(layer, "waitingForNetwork", false) // the table's first features may come last
        compare([layer.error, table.initializationError], ["", ""])
        if (!row.trouble)
            compare(server.requestCount("/t"), 1)
    }

    function test_aLayerInOrderSaysWhyItShowsNothing() {
        wmsService(west)
        server.answer("/s?REQUEST=GetMap", { body: "<ServiceExceptionReport><ServiceException code='LayerNotDefined'>" +
            "No such layer</ServiceException></ServiceExceptionReport>" })
        const map = createTemporaryObject(maps, test)
        const layer = createTemporaryObject(wms, test)
        map.addLayer(layer)
        tryCompare(layer, "error", "The service sends no picture: No such layer")
        compare(layer.status, Enums.LayerStatusInitialized)

        const changes = spyOn(layer, "statusChanged")
        wmsService(west)
        layer.refresh()
        shows(map, good)
        tryCompare(layer, "error", "")
        compare(changes.count, 0)

        const degrees = { xmin: -180, ymin: -90, xmax: 180, ymax: 90, spatialReference: { wkid: 4326 } }
        server.answer("/t", { json: {
            mapName: "t", spatialReference: { wkid: 4326 }, fullExtent: degrees, initialExtent: degrees,
            tileInfo: { rows: 256, cols: 256, dpi: 96, origin: { x: -180, y: 90 },
                        lods: [{ level: 0, resolution: 0.7, scale: 3e8 }] } } })
        const other = createTemporaryObject(tiles, test, { url: server.url("/t") })
        map.addLayer(other)
        tryCompare(other, "error", "Layer has different spatial reference from the map.")
        compare(other.status, Enums.LayerStatusInitialized)
        map.removeLayer(other)
        tryCompare(other, "error", "")
    }

    function test_aServiceThatRefusesItsPicturesIsNamed_data() {
        const refusal = { json: { error: { code: 403, message: "You have no access." } } }
        return [{ tag: "tiles", layer: tiles, reply: refusal, reason: ": You have no access." },
                { tag: "tiles without a word", layer: tiles, reply: { status: 403 }, reason: "." },
                { tag: "dynamic", layer: dynamic, reply: refusal, reason: ": You have no access." },
                { tag: "dynamic without a word", layer: dynamic, reply: { status: 403 }, reason: "." }]
    }
    function test_aServiceThatRefusesItsPicturesIsNamed(row) {
        server.reset()
        mapService(west)
        server.answer("/s/tile/*", row.reply)
        server.answer("/s/export", row.reply)
        const map = createTemporaryObject(maps, test), layer = createTemporaryObject(row.layer, test)
        map.addLayer(layer)
        tryCompare(layer, "error", "The service sends no picture" + row.reason)
        tryCompare(layer, "progress", 1)
        mapService(west)
        map.zoom(0.5)
        tryCompare(layer, "error", "")
    }

    Component {
        id: trees
        FeatureLayer {
            featureTable: GeodatabaseFeatureTable {
                geodatabase: Geodatabase { path: TestGeodatabases.survey() }
                featureServiceLayerName: "Trees"
            }
        }
    }

    // The trees are in EPSG:25833.
    function test_aWmsIsAskedForTheGridOfAFile_data() {
        return [{ tag: "below", order: [wms, trees], offered: "EPSG:25833", error: "" },
                { tag: "above", order: [trees, wms], offered: "EPSG:25833", error: "" },
                { tag: "not offered", order: [trees, wms], offered: "EPSG:2180",
                  error: "The service doesn't draw in the map's spatial reference, 25833." }]
    }
    function test_aWmsIsAskedForTheGridOfAFile(row) {
        server.reset()
        server.answer("/s", { body: "<WMS_Capabilities version='1.3.0' xmlns='http://www.opengis.net/wms'><Capability>" +
            "<Request><GetMap><Format>image/png</Format></GetMap></Request><Layer><Name>a</Name><Title>All</Title>" +
            "<CRS>EPSG:3857</CRS><CRS>" + row.offered + "</CRS><EX_GeographicBoundingBox>" +
            "<westBoundLongitude>10</westBoundLongitude><eastBoundLongitude>16</eastBoundLongitude>" +
            "<southBoundLatitude>50</southBoundLatitude><northBoundLatitude>56</northBoundLatitude>" +
            "</EX_GeographicBoundingBox></Layer></Capability></WMS_Capabilities>" })
        server.answer("/s?REQUEST=GetMap", { body: TestTiles.png(good) })
        const map = createTemporaryObject(maps, test)
        const layers = row.order.map(component => createTemporaryObject(component, test))
        layers.forEach(layer => map.addLayer(layer))
        tryCompare(map, "status", Enums.MapStatusReady)
        compare(map.spatialReference.wkid, 25833)
        tryCompare(layers[row.order.indexOf(wms)], "error", row.error)
        if (row.error === "")
            tryVerify(() => server.requestCount("/s?REQUEST=GetMap&CRS=EPSG:25833") > 0)
        compare(layers[row.order.indexOf(trees)].error, "")
        compare(server.requestCount("/s?REQUEST=GetMap"), server.requestCount("/s?REQUEST=GetMap&CRS=EPSG:25833"))
    }

    function test_aPictureTakesThePlaceOfItsCross_data() {
        return [{ tag: "static", mode: Enums.RenderingModeStatic }, { tag: "dynamic", mode: Enums.RenderingModeDynamic }]
    }
    function test_aPictureTakesThePlaceOfItsCross(row) {
        server.reset()
        server.setClientPause(100)
        server.answer("*", { hangUp: true })
        const map = readyMap(localMaps)
        const layer = createTemporaryObject(graphics, test, { renderingMode: row.mode })
        map.addLayer(layer)
        const pin = KartixRuntime.createObject("Graphic")
        pin.json = { geometry: { x: 0, y: 0, spatialReference: { wkid: 3857 } },
                     symbol: { type: "vorlPMS", url: server.url("/pin.png"), width: 500, height: 500 } }
        layer.addGraphic(pin)
        eventually(() => quarters.includes(String(grabImage(map).pixel(100, 100))), false)
        server.answer("/pin.png", { body: TestTiles.png(good) })
        shows(map, good)
    }

    Component {
        id: swatches
        Image { property SymbolImage picture; source: picture.url; width: 72; height: 72 }
    }

    function test_aSymbolsPictureShowsOnceItHasCome() {
        server.reset()
        server.setClientPause(100)
        server.answer("*", { hangUp: true })
        const symbol = KartixRuntime.createObject("PictureMarkerSymbol")
        symbol.json = { type: "vorlPMS", url: server.url("/pin.png"), width: 100, height: 100 }
        const swatch = createTemporaryObject(swatches, test, { picture: symbol.symbolImage() })
        const pixel = () => String(grabImage(swatch).pixel(36, 36))
        tryVerify(() => server.requestCount("/pin.png") > 0)
        verify(pixel() !== good)
        server.answer("/pin.png", { body: TestTiles.png(good) })
        tryVerify(() => pixel() === good, 10000)
        compare(String(grabImage(createTemporaryObject(swatches, test, { picture: symbol.symbolImage() })).pixel(36, 36)), good)
    }
}
