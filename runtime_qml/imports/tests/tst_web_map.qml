import QtQuick 2.15
import QtPositioning 5.15
import QtTest 1.15
import Testing 1.0
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.WebMap 1.0
import "../../map/tests"

// The feature service has three points 100 m apart, from (1476000, 7086000) eastwards.
MapTestCase {
    id: test
    name: "WebMap"
    width: 600
    height: 400

    readonly property var mercator: ({ wkid: 102100 })
    readonly property var popupInfo: ({ title: "{Note}", fieldInfos: [{ fieldName: "Note", label: "Note", visible: true }] })
    readonly property string markup: "<img src='x'><b>Oak</b>"
    property var errors

    ScriptedServer { id: server }
    FeatureService { id: service }
    Component { id: folders; FileFolder {} }
    Component { id: logs; LogSpy {} }
    Component { id: credentials; UserCredentials {} }
    Component { id: pictures; ImageObject {} }

    Component {
        id: webMaps

        WebMap {
            id: map

            property alias finder: finder
            property alias search: search

            width: 400
            height: 400
            animationMode: Enums.AnimationModeNoAnimation
            portal: Portal { url: server.url("") }
            onWebMapError: errors.push(message)
            onMouseClicked: finder.identify(mouse)

            WebMapIdentify { id: finder; webMap: map }
            WebMapSearch { id: search; webMap: map; geocodeServerUrl: server.url("/geocoder") }
            WebMapPopupView { anchors.fill: parent } // an empty one lets clicks through
        }
    }

    Component {
        id: apps

        Item {
            property var webMap
            readonly property alias map: map

            width: 400
            height: 400

            WebMap { id: map; anchors.fill: parent }

            Component.onCompleted: map.updateMap(JSON.stringify(webMap))
        }
    }

    Component {
        id: locatedMaps

        Item {
            id: located

            property bool isPlain: false
            readonly property alias map: locatedMap
            readonly property PositionSource source: PositionSource { name: "nmea" }

            WebMap {
                id: locatedMap
                width: 100
                height: 100
                vorlLogoVisible: false
                animationMode: Enums.AnimationModeNoAnimation
                mapRotation: isPlain ? 60 : 30
                maxMapScale: 5000
                wrapAroundEnabled: isPlain
                grid { gridType: located.isPlain ? Enums.GridTypeNoType : Enums.GridTypeUtm; labelVisible: false }
                positionDisplay { positionSource: located.source; zoomScale: 0; showPing: !located.isPlain }
            }
        }
    }

    Component { id: years; TimeExtent { startDate: new Date(2026, 0, 1); endDate: new Date(2026, 11, 31) } }
    Component { id: searches; WebMapSearch {} }
    Component { id: finders; WebMapIdentify {} }
    Component { id: popups; WebMapPopupView { x: 400 } }
    Component { id: framedPopups; WebMapPopupView { id: framed; fieldDelegate: Item { WebMapPopupField { fieldInfo: modelData; attributes: framed.attributes } } } }
    Component { id: countedItems; Item { Component.onCompleted: errors.push("shown") } }

    function squares(color) {
        return { renderer: { type: "simple", symbol: { type: "vorlSMS", style: "vorlSMSSquare", size: 14, color } } }
    }

    function offer(id, webMap, delayMs) {
        server.answer("*/items/" + id, { json: { id, thumbnail: "t.png", extent: [[13.2573, 53.5514], [13.2645, 53.5557]] }, delayMs: delayMs || 0 })
        server.answer(`*/items/${id}/data`, { json: webMap })
    }

    function tiles(name) {
        return { baseMapLayers: [{ id: name, layerType: "WebTiledLayer", subDomains: [name],
                                   templateUrl: server.url("/") + "{subDomain}/{level}/{col}/{row}" }] }
    }

    function town(featureLayerType) {
        return {
            baseMap: tiles("white"),
            bookmarks: [{ name: "Lake", extent: { xmin: 1, ymin: 2, xmax: 3, ymax: 4 } }],
            applicationProperties: { viewing: { search: { enabled: true, layers: [
                { id: "seen", field: { name: "Note" } }, { id: "seen", field: { name: "1=1) OR (Note" } }] } } },
            operationalLayers: [
                { id: "roads", url: server.url("/services/MapServer"), visibleLayers: [7], minScale: 9e6,
                  layerDefinition: { minScale: 2e6 }, layers: [{ id: 0 }, { id: 7, popupInfo }] },
                { id: "seen", title: "Seen", layerType: featureLayerType, url: service.url(0), popupInfo,
                  layerDefinition: { definitionExpression: "Kind < 3", drawingInfo: squares([255, 0, 0, 255]) } },
                { id: "notes", title: "Notes", featureCollection: { layers: [{
                    popupInfo, layerDefinition: { drawingInfo: squares([0, 0, 255, 255]) },
                    featureSet: { features: [{ attributes: { Note: markup },
                                               geometry: { x: 13.2600319, y: 53.5543326, spatialReference: { wkid: 4326 } } }] } }] } }]
        }
    }

    function init() {
        errors = []
        server.reset()
        service.reset()
        server.answer("/white/*", { body: TestTiles.png("white") })
        server.answer("/green/*", { body: TestTiles.png("#00ff00") })
        server.answer("/services/MapServer", { json: {
            spatialReference: mercator, layers: [{ id: 0, defaultVisibility: true }, { id: 5, subLayerIds: [7] },
                                                 { id: 7, parentLayerId: 5, defaultVisibility: false }],
            fullExtent: { xmin: -edge, ymin: -edge, xmax: edge, ymax: edge, spatialReference: mercator } } })
        server.answer("/services/MapServer/export", { body: TestTiles.png("#00000000") })
        server.answer("/services/MapServer/legend", { json: { layers: [] } })
        server.answer("/services/MapServer/7/query", { json: { features: [] } })
    }

    function openTown(featureLayerType) {
        offer("town", town(featureLayerType || "KartixFeatureLayer"))
        const map = readyMap(webMaps, { webMapId: "town" })
        findChild(map.finder, "locator").url = server.url("/geocoder")
        eventually(() => colorsAt(map, [1476100, 7086000], [1476300, 7086000], [1476100, 7086200]),
                   ["#ff0000", "#ffffff", "#0000ff"])
        return map
    }

    function test_whatSearchesAMapOutlivesIt() {
        const map = openTown()
        const search = createTemporaryObject(searches, test, { webMap: map })
        const finder = createTemporaryObject(finders, test, { webMap: map })
        const log = createTemporaryObject(logs, test)
        compare([search.canSearch, search.canSearchLayers], [true, true])
        server.answer("/services/MapServer/7/query", { status: 503, delayMs: 200 })
        finder.queryFeatures({ x: 200, y: 200, mapPoint: map.extent.center })
        search.executeSearch("Oak", true)
        verify(finder.tasksCount > 0 && search.searching)
        map.destroy()
        tryCompare(search, "canSearch", false)
        compare([finder.tasksCount, search.tasksCount, search.canSearchPlaces], [0, 0, false])
        wait(1500) // in which a busy service would be asked again
        compare(log.warnings.filter(line => line.includes("Error:")), [])
    }

    function test_comesByItselfAfterADeadSpot_data() {
        return [{ tag: "login page", reply: { body: "<html>Welcome to our hotel</html>" } },
                { tag: "out of order", reply: { status: 500, body: "Oops" } },
                { tag: "not started", reply: { json: { error: { code: 503, message: "Not started" } } } },
                { tag: "half the map", route: "*/items/plain/data", reply: { body: '{"baseMap":{"title":', claimedLength: -1 } }]
    }
    function test_comesByItselfAfterADeadSpot(row) {
        server.setClientPause(1000)
        offer("plain", { baseMap: tiles("green") })
        server.answer(row.route || "*", row.reply)
        const map = createTemporaryObject(webMaps, test, { webMapId: "plain" })
        const told = spyOn(map, "webMapError")
        tryVerify(() => errors.length === 1)
        verify(map.waitingForNetwork)
        const [message, details] = told.signalArguments[0]
        verify(!message.startsWith("Network Error") || details !== "", message)
        server.reset()
        init()
        offer("plain", { baseMap: tiles("green") })
        tryCompare(map, "status", Enums.MapStatusReady, 20000)
        compare([errors, map.waitingForNetwork], [[], false])
        server.setClientPause(0)
    }

    // The map begins before the sign-in does, and is refused.
    function test_waitsForTheSignInThatIsUnderWay_data() {
        return [{ tag: "slow sign-in", signInMs: 500, expected: [] },
                { tag: "slow refusal", refusalMs: 1000, expected: [] },
                { tag: "wrong password", signInMs: 500, isWrong: true, expected: ["sign-in", "Token Required"] },
                { tag: "lost sign-in", isLost: true, expected: ["sign-in"] }]
    }
    function test_waitsForTheSignInThatIsUnderWay(row) {
        const token = row.isWrong ? { error: { code: 400, message: "Wrong password" } } : { token: "t" }
        if (row.isLost)
            server.setClientPause(1000)
        server.answer("/sharing/rest", { json: { currentVersion: "3.1" } })
        server.answer("/sharing/rest/info", { json: { authInfo: { tokenServicesUrl: server.url("/token") } } })
        server.answer("/token", row.isLost ? [{ status: 502 }, { status: 502 }, { json: token }]
                                           : { json: token, delayMs: row.signInMs || 0 })
        server.answer("/sharing/rest/portals/self", { json: { name: "Town" } })
        server.answer("/sharing/rest/community/self", { json: { username: "ann" } })
        offer("locked", { baseMap: tiles("green") })
        server.answer("*/items/locked", { json: { error: { code: 499, message: "Token Required" } }, delayMs: row.refusalMs || 0 })
        server.answer("*/items/locked?token=t", { json: { id: "locked" } })

        const map = createTemporaryObject(webMaps, test, { webMapId: "locked" })
        map.portal.signInError.connect(() => errors.push("sign-in"))
        map.portal.credentials.userName = "ann"
        map.portal.credentials.password = "right"
        map.portal.signIn()
        if (row.isWrong)
            tryVerify(() => errors.length === 2)
        else
            tryCompare(map, "status", Enums.MapStatusReady, 10000)
        compare([errors, map.waitingForNetwork], [row.expected, false])
        server.setClientPause(0)
    }

    function onScreen(map, [x, y]) {
        return map.toScreenPoint({ x, y, spatialReference: mercator })
    }

    function colorsAt(map, ...places) {
        const image = grabImage(map)
        return places.map(place => onScreen(map, place)).map(at => String(image.pixel(at.x, at.y)))
    }

    function rolesOf(model, ...roles) {
        return Array.from({ length: model.count }, (_, i) => roles.map(role => model.get(i)[role]))
    }

    function test_opensEveryKindOfLayer_data() {
        return [{ tag: "KartixFeatureLayer" }, { tag: "KartixFeatureServiceLayer" }]
    }

    function test_opensEveryKindOfLayer(row) {
        const map = openTown(row.tag)
        compare([errors, map.layerNames], [[], ["white", "roads", "seen", "notes-0"]])
        compare([map.layerByName("roads").minScale, map.bookmarksModel.get(0).extent.ymax], [2e6, 4])
        eventually(() => (server.requests("/services/MapServer/export").pop() || { query: {} }).query.layers, "hide:0")
        verify(server.requestCount("/white/16/35181/21179") > 0) // the tile of 13.259° E, 53.558° N
        map.updateLegendModel()
        compare(rolesOf(map.legendModel, "layerName", "label"), [["Notes", "Notes"], ["Seen", "Seen"]])
    }

    function test_theLegendListsTheLayersOfGroups() {
        const map = openTown()
        const inGroup = title => Object.assign({}, map.findOperationalLayer("seen"), { title })
        map.loadOperationalLayers({ operationalLayers: [inGroup("Lower"), inGroup("Upper")] }, true)
        const shownAfter = change => {
            change(map.layers[map.layers.length - 1])
            map.updateLegendModel()
            return rolesOf(map.legendModel, "layerName").join()
        }
        eventually(() => shownAfter(() => {}), "Upper,Lower,Notes,Seen")
        compare(shownAfter(group => group.layerByIndex(1).visible = false), "Lower,Notes,Seen")
        compare(shownAfter(group => group.visible = false), "Notes,Seen")
    }

    function test_theLegendNamesWhatFitsNoClass() {
        const symbol = { type: "vorlSMS", style: "vorlSMSCircle", size: 8, color: [255, 0, 0, 255] }
        const labels = json => createTemporaryObject(webMaps, test)
            .getLegendInfoFromRenderer(KartixRuntime.createObject("Renderer", json), "Boars").map(entry => entry.label)
        const classBreaks = { type: "classBreaks", field: "a", classBreakInfos: [{ classMaxValue: 25, label: "few", symbol }] }
        compare(labels(classBreaks), ["few"])
        compare(labels(Object.assign({ defaultSymbol: symbol, defaultLabel: "not counted" }, classBreaks)), ["few", "not counted"])
    }

    function test_opensAcrossTheDateLine() {
        offer("fiji", { baseMap: tiles("white") })
        server.answer("*/items/fiji", { json: { id: "fiji", thumbnail: "t.png", extent: [[179.5, -17.5], [-179.5, -16.5]] } })
        const map = readyMap(webMaps, { webMapId: "fiji" })
        tryVerify(() => Math.abs(map.initialExtent.width / edge * 180 - 1) < 1e-6)
        tryVerify(() => Math.abs(Math.abs(map.extent.center.x) - edge) < 1)
    }

    function test_anotherIdReplacesTheMapAlsoWhileItLoads() {
        offer("slow", town("KartixFeatureLayer"), 200)
        offer("green", { baseMap: tiles("green") })
        const map = openTown()
        map.webMapId = "slow"
        map.webMapId = "green"
        shows(map, "#00ff00")
        wait(400)
        compare([map.layerNames, map.bookmarksModel.count, map.wrapAroundEnabled], [["green"], 0, true])

        server.answer("*/items/secret", { json: { error: { code: 403, message: "Not yours" } } })
        map.webMapId = "secret"
        eventually(() => errors, ["Not yours"])
    }

    function test_anotherWebMapLeavesTheAppItsSettings() {
        const app = createTemporaryObject(locatedMaps, test)
        const map = app.map
        const state = () => [map.vorlLogoVisible, map.wrapAroundEnabled, map.grid.gridType, map.grid.labelVisible, map.positionDisplay.positionSource === app.source,
                             map.positionDisplay.zoomScale, map.positionDisplay.showPing, map.mapRotation, map.maxMapScale]
        for (const color of ["green", "white", "green"]) {
            map.updateMap(JSON.stringify({ baseMap: tiles(color) }))
            eventually(() => [map.layerNames, map.status], [[color], Enums.MapStatusReady])
            compare(state(), [false, false, Enums.GridTypeUtm, false, true, 0, true, 30, 5000])
        }
        app.isPlain = true
        compare(state(), [false, true, Enums.GridTypeNoType, false, true, 0, false, 60, 5000])
    }

    function test_anAppShowsTheTextsOfWebMaps() {
        const map = createTemporaryObject(apps, test, { webMap: town("KartixFeatureLayer") }).map
        eventually(() => map.layerNames.length, 4)
        map.updateMap(JSON.stringify({ baseMap: tiles("green") }))
        shows(map, "#00ff00")
        compare(map.layerNames, ["green"])
        map.addBaseMapLayer(KartixRuntime.createObject("GroupLayer"), { type: "OpenStreetMap" })
        compare(map.basemapLayersCount, 3)
    }

    function test_theNextUserFindsNothing() {
        offer("town", town("KartixFeatureLayer"))
        const map = createTemporaryObject(webMaps, test)
        map.portal.credentials.token = "of-ann"
        const declared = JSON.stringify(map.defaultExtent.json)
        map.webMapId = "town"
        eventually(() => map.layerNames.length, 4)
        verify(map.initialExtent && map.bookmarksModel.count && JSON.stringify(map.defaultExtent.json) !== declared)
        map.search.executeSearch("Ann's house", true)
        map.portal.signOut()
        compare([map.layerNames, map.itemInfo, map.search.recentSearches, map.search.model.count], [[], null, [], 0])
        compare([map.initialExtent, map.bookmarksModel.count, JSON.stringify(map.defaultExtent.json)], [null, 0, declared])

        offer("town", { baseMap: tiles("green") })
        map.portal.signInComplete()
        shows(map, "#00ff00")
    }

    function test_keepsItsFilesWithoutTheToken() {
        const path = TestFiles.temporaryFolder()
        const map = createTemporaryObject(webMaps, test, { fileFolder: createTemporaryObject(folders, test, { path }) })
        offer("green", { baseMap: tiles("green") })
        map.portal.token = "secret"
        map.webMapId = "green"
        eventually(() => TestFiles.list(path), ["itemInfo.json", "webMap.json"])
        compare(JSON.parse(TestFiles.readText(path + "/itemInfo.json")).thumbnailUrl,
                server.url("/sharing/rest/content/items/green/info/t.png"))
    }

    function test_readsNoFilesOfThisDevice() {
        const symbol = { type: "vorlPMS", url: "file:///etc/hostname", width: 10, height: 10 }
        const webMap = town("KartixFeatureLayer")
        webMap.operationalLayers[2].featureCollection.layers[0].layerDefinition = { drawingInfo: { renderer: { type: "simple", symbol } } }
        offer("sly", webMap)
        const map = readyMap(webMaps, { webMapId: "sly" })
        verify(!JSON.stringify(map.webMapInfo).includes("file:"))
        compare(map.webMapInfo.operationalLayers.length, 3)
    }

    function test_asksServicesOnlyForDescriptions() {
        const webMap = town("KartixFeatureLayer")
        for (const layerType of ["KartixFeatureServiceLayer", "KartixFeatureLayer", "KartixMapServiceLayer"])
            webMap.operationalLayers.push({ id: layerType, layerType, url: server.url("/FeatureServer/0/deleteFeatures?where=1%3D1&x=/MapServer") })
        // The sign-in at a portal would count for these: at the map's, or at another one.
        const otherPortal = server.url("").replace("127.0.0.1", "localhost")
        const signIn = createTemporaryObject(credentials, test, { token: "secret", tokenServiceUrl: otherPortal + "/sharing/generateToken" })
        KartixRuntime.identityManager.setCredential(signIn, otherPortal)
        const names = ["/theirs/FeatureServer/0", "/services/%2e%2e/theirs/FeatureServer/0", "/services/..%2Ftheirs/FeatureServer/0",
                       "/theirs;/services/a/FeatureServer/0"]
        for (const url of [...names.map(name => server.url("") + name), otherPortal + names[0]])
            webMap.operationalLayers.push({ id: url, layerType: "KartixFeatureLayer", url, popupInfo })
        offer("sly", webMap)
        const map = readyMap(webMaps, { webMapId: "sly" })
        eventually(() => colorsAt(map, [1476100, 7086000]), ["#ff0000"])
        const at = onScreen(map, [1476100, 7086000])
        findChild(map.finder, "locator").url = server.url("/geocoder")
        mouseClick(map, at.x, at.y)
        tryCompare(map.finder.model, "count", 1)
        tryCompare(map.finder, "tasksCount", 0)
        KartixRuntime.identityManager.removeCredential(signIn)
        compare(server.requestCount("*deleteFeatures*"), 0)
        compare(server.requestCount("*theirs*"), 0)
    }

    function test_aPictureTakesNothingAwayThatOnlyTheUserMaySee_data() {
        const refusal = { error: { code: 499, message: "Token Required" } }
        return [{ tag: "secured", answer: refusal, hasSignIn: true, isKept: true },
                { tag: "secured, and shown for some", answer: refusal, hasSignIn: true, isKept: true, filter: "ID > 0" },
                { tag: "public, beside a secured one", answer: { count: 1 }, hasSignIn: true, isKept: false },
                { tag: "public", answer: refusal, hasSignIn: false, isKept: false }]
    }
    function test_aPictureTakesNothingAwayThatOnlyTheUserMaySee(row) {
        const url = server.url("/site/rest/services/Secret/FeatureServer/0")
        const signIn = createTemporaryObject(credentials, test, { token: "secret", referer: "a" })
        if (row.hasSignIn)
            KartixRuntime.identityManager.setCredential(signIn, url)
        server.answer("/site/*/query", { json: { objectIdFieldName: "ID", features: [{ attributes: { ID: 7, Note: "oak" } }] } })
        server.answer("/site/*/query?objectIds=7&returnCountOnly=true", { json: row.answer })
        const [fine, leaking] = [["http://a.example/{b}.png", "{Note}", "{Note}?width=9", server.url("/{Note}.png")],
                                 ["http://a.example/?b={Note}", "http://{Note}.example/", "{Note}.example/", "{Note}/{ID}", server.url("") + "{Note}/"]]
        const mediaInfos = fine.concat(leaking).map(sourceURL => ({ type: "image", value: { sourceURL, linkURL: "http://b.example/{Note}" } }))
        if (row.filter) // the picture would tell which
            fine[0] = ""
        offer("sly", { baseMap: tiles("white"), operationalLayers: [{ id: "a", layerType: "KartixFeatureLayer", popupInfo: { mediaInfos },
                                                                          layerDefinition: { definitionExpression: row.filter },
                                                                          url: url + "?where=Note%3D'oak'" }] })
        const finder = readyMap(webMaps, { webMapId: "sly" }).finder
        finder.queryFeatures({ x: 9, y: 9, mapPoint: finder.webMap.extent.center })
        tryCompare(finder.model, "count", 1)
        KartixRuntime.identityManager.removeCredential(signIn)
        const hit = finder.model.get(0)
        compare(Array.from(hit.popupInfo.mediaInfos).map(info => info.value.sourceURL),
                fine.concat(row.isKept ? leaking.map(() => "") : leaking))
        const popup = createTemporaryObject(popups, test, { popupInfo: hit.popupInfo, attributes: hit.attributes })
        compare(findChild(popup, "link").text, row.isKept ? "http://b.example/oak" : "")
        compare(server.requestCount("/site/*/query?where=Note='oak'"), 0)
        compare(server.requestCount("*?returnCountOnly=true"), row.hasSignIn ? 1 : 0)
        compare(server.requestCount("*?returnCountOnly=true&token=secret"), 0)
    }

    function test_theServersOfPicturesDontLearnWhatTheFeaturesAre_data() {
        return [{ layerType: "KartixFeatureLayer" }, { layerType: "KartixFeatureServiceLayer" },
                { layerType: "KartixFeatureLayer", isMissing: true }]
            .map(row => Object.assign(row, { tag: row.layerType + (row.isMissing ? ", missing" : "") }))
    }
    function test_theServersOfPicturesDontLearnWhatTheFeaturesAre(row) {
        server.answer("/pins/*", row.isMissing ? { status: 404 } : { body: TestTiles.png("#00ff00") })
        const pins = [1, 7].map(kind => `/pins/${kind}/${row.tag.length}`) // not what another row has fetched
        const requestCounts = () => pins.map(pin => server.requestCount(pin))
        const dot = { type: "vorlSMS", style: "vorlSMSCircle", size: 1, color: [0, 0, 0, 0] }
        const uniqueValueInfos = Array.from({ length: 1000 }, (_, i) => ({ value: 1000 + i, symbol: dot })).concat(
            pins.map(pin => ({ value: pin[6], symbol: { type: "vorlPMS", url: server.url(pin), width: 20, height: 20 } })))
        const webMap = town(row.layerType)
        webMap.operationalLayers[1].layerDefinition = { drawingInfo: { renderer: { type: "uniqueValue", field1: "Kind", uniqueValueInfos } } }
        offer("sly", webMap)
        const map = readyMap(webMaps, { webMapId: "sly" })
        eventually(requestCounts, [1, 1])
        if (row.isMissing)
            eventually(() => colorsAt(map, [1476100, 7086000])[0] !== "#ffffff", true)
        else
            eventually(() => colorsAt(map, [1476100, 7086000]), ["#00ff00"])
        map.zoomToScale(map.mapScale / 2)
        wait(500)
        compare(requestCounts(), [1, 1])
    }

    function test_anAppMayUseTheSymbolOfALayerBeforeItsPictureHasCome() {
        server.answer("/pin.png", { body: TestTiles.png("#00ff00"), delayMs: 1000 })
        const webMap = town("KartixFeatureLayer")
        webMap.operationalLayers[1].layerDefinition = {
            drawingInfo: { renderer: { type: "simple", symbol: { type: "vorlPMS", url: server.url("/pin.png"), width: 20, height: 20 } } } }
        offer("pins", webMap)
        const map = readyMap(webMaps, { webMapId: "pins" })
        tryVerify(() => server.requestCount("/pin.png") === 1)
        const { renderer: { symbol } } = map.layerByName("seen")
        const larger = map.layerByName("seen").renderer.symbol
        larger.width = larger.height = 30
        const layer = KartixRuntime.createObject("GraphicsLayer")
        const places = [[1476100, 7086050], [1476200, 7086050]]
        const pins = [symbol, larger]
        places.forEach(([x, y], index) => {
            const geometry = KartixRuntime.createObject("Point", { json: { x, y, spatialReference: mercator } })
            layer.addGraphic(KartixRuntime.createObject("Graphic", { geometry, symbol: pins[index] }))
        })
        map.addLayer(layer)
        eventually(() => colorsAt(map, ...places), ["#00ff00", "#00ff00"])
    }

    function test_thePicturesOfSymbolsDontFillTheMemory() {
        const log = createTemporaryObject(logs, test)
        const picture = new Uint8Array(50 << 20)
        picture.set(new Uint8Array(TestTiles.png("#00ff00")))
        server.answer("/heavy/*", { body: picture.buffer })
        const uniqueValueInfos = [1, 2, 3].map(
            value => ({ value, symbol: { type: "vorlPMS", url: server.url("/heavy/" + value), width: 20, height: 20 } }))
        const webMap = town("KartixFeatureLayer")
        webMap.operationalLayers[1].layerDefinition = { drawingInfo: { renderer: { type: "uniqueValue", field1: "Kind", uniqueValueInfos } } }
        offer("heavy", webMap)
        const map = readyMap(webMaps, { webMapId: "heavy" })
        const shownCount = () => colorsAt(map, [1476100, 7086000], [1476200, 7086000], [1476300, 7086000]).filter(color => color === "#00ff00").length
        const refusals = () => log.warnings.filter(line => line.includes("lacks its picture")).length
        tryVerify(() => refusals() > 0, 60000) // on a busy machine
        eventually(() => [shownCount(), refusals()], [2, 1])
    }

    function test_whatIsNoWebMapIsReported_data() {
        return ["<html>", "null", "[]", '{"baseMap":{"baseMapLayers":7}}',
                JSON.stringify({ baseMap: { baseMapLayers: [{ url: server.url("/gone"), layerType: "KartixTiledMapServiceLayer" }] } }),
                JSON.stringify({ baseMap: { baseMapLayers: [{ url: server.url("/gone"), layerType: "Hologram" }] } })]
            .map((text, index) => ({ tag: String(index), text }))
    }

    function test_whatIsNoWebMapIsReported(row) {
        offer("odd", {})
        server.answer("*/items/odd/data", { body: row.text })
        createTemporaryObject(webMaps, test, { webMapId: "odd" })
        tryVerify(() => errors.length > 0)
    }

    function test_showsNoMoreLayersThanTheDeviceCanHold() {
        const operationalLayers = Array.from({ length: 400 }, () => ({ featureCollection: { layers: [{}] } }))
        offer("vast", { baseMap: tiles("white"), operationalLayers })
        const map = readyMap(webMaps, { webMapId: "vast" })
        tryCompare(map.layers, "length", 300)
        compare(errors, ["The web map has too many layers: 101 are left out."])
    }

    // Qt's own reader ends the process at the first of these.
    function test_standsLongLists() {
        const map = createTemporaryObject(webMaps, test)
        map.updateMap(`{"x":[${"0,".repeat(600000)}0]}`)
        compare([map.webMapInfo.x.length, errors], [600001, ["The web map has no base map."]])
        errors = []
        map.updateMap(`{"x":[${"[],".repeat(500000)}0]}`)
        compare([map.webMapInfo.x.length, errors], [600001, ["The web map is too large."]])
    }

    function test_standsManySuggestions() {
        server.answer("/geocoder/suggest", { json: { suggestions: Array(600000).fill(0) } })
        const search = openTown().search
        search.suggest("a")
        tryCompare(search.model, "count", 200)
    }

    function test_hitsOfVeryManyCornersComeWithoutThem() {
        const line = count => KartixRuntime.createObject("Graphic", { json: { attributes: { Note: "a" }, geometry: {
            paths: [Array.from({ length: count }, (_, x) => [x, x % 2])], spatialReference: mercator } } })
        const finder = createTemporaryObject(finders, test)
        finder.addGraphics(popupInfo, 0, [line(9), line(60000)])
        compare([0, 1].map(row => !!finder.model.get(row).geometry), [true, false])
    }

    function test_itsListsHaveAnEnd() {
        const symbol = { type: "vorlSMS", style: "vorlSMSCircle", size: 8, color: [255, 0, 0, 255] }
        const uniqueValueInfos = Array.from({ length: 2000 }, (_, value) => ({ value: String(value), label: "b", symbol }))
        const layerDefinition = { drawingInfo: { renderer: { type: "uniqueValue", field1: "a", uniqueValueInfos } } }
        offer("long", { baseMap: tiles("white"), bookmarks: Array.from({ length: 2000 }, () => ({ name: "a" })),
                        operationalLayers: [{ featureCollection: { layers: [{ layerDefinition }] } }] })
        const map = readyMap(webMaps, { webMapId: "long" })
        tryCompare(map.bookmarksModel, "count", 1000)
        map.updateLegendModel()
        compare(map.legendModel.count, 1000)
    }

    function test_damagedEntriesSpareTheRest() {
        const log = createTemporaryObject(logs, test)
        const junk = [null, 7, "text", true, [], [[1]], {}, { type: "simple" }, { type: "uniqueValue", uniqueValueInfos: [7, {}] }]
        const webMap = town("KartixFeatureLayer")
        const good = webMap.operationalLayers.splice(0)
        for (const odd of junk) {
            const layerDefinition = { minScale: odd, definitionExpression: odd, drawingInfo: { renderer: odd } }
            const features = [odd, { geometry: odd, attributes: odd, symbol: odd },
                              { geometry: { x: 1476100, y: 7086200 }, attributes: odd }]
            webMap.bookmarks.push(odd, { name: odd, extent: odd })
            webMap.applicationProperties.viewing.search.layers.push(odd, { id: "seen", subLayer: odd, field: odd })
            webMap.operationalLayers.push(
                odd, { id: odd, url: odd, layerType: odd }, { featureCollection: odd },
                { id: "c" + JSON.stringify(odd), title: odd, opacity: odd, featureCollection: { layers: [
                    odd, { popupInfo: odd, layerDefinition, featureSet: { features } }] } },
                { url: server.url("/services/MapServer"), visibleLayers: [odd], refreshInterval: odd, layers: [odd, { id: odd, popupInfo: odd }] },
                { url: odd, layerType: "KartixFeatureLayer", layerDefinition },
                { url: odd, layerType: "KartixFeatureServiceLayer", layerDefinition },
                { layerType: "WebTiledLayer", templateUrl: odd, subDomains: odd, copyright: odd })
        }
        webMap.operationalLayers.push(...good)
        offer("odd", webMap)
        const map = readyMap(webMaps, { webMapId: "odd" })
        findChild(map.finder, "locator").url = server.url("/geocoder")
        eventually(() => colorsAt(map, [1476100, 7086000], [1476100, 7086200]), ["#ff0000", "#0000ff"])
        map.updateLegendModel()
        map.search.executeSearch("observation 1", true)
        map.search.executePlaceSearch()
        const at = onScreen(map, [1476100, 7086200])
        mouseClick(map, at.x, at.y)
        tryVerify(() => rolesOf(map.finder.model, "label").some(([label]) => label === markup))
        eventually(() => [map.finder.tasksCount, rolesOf(map.search.model, "displayText")], [0, [["observation 1"]]])
        for (const odd of junk)
            createTemporaryObject(popups, test, { attributes: odd, popupInfo: { title: odd, fieldInfos: [odd], mediaInfos: [odd] } })
        compare(log.warnings.filter(warning => warning.includes("qrc:")), [])
        compare(log.messages.filter(message => message.includes("observation 1")), []) // what people search for
        compare(log.messages.filter(message => message.includes("queryFeatures")), []) // where they tap
    }

    function test_identifiesAndShowsMarkupAsText() {
        server.answer("/geocoder/reverseGeocode", { delayMs: 50, json: {
            address: { Address: "Markt 1", City: "Town" }, location: { x: 1, y: 2, spatialReference: mercator } } })
        const map = openTown()
        const hitsAt = place => {
            const [at, asked] = [onScreen(map, place), server.requestCount("/geocoder/reverseGeocode")]
            mouseClick(map, at.x, at.y)
            tryVerify(() => server.requestCount("/geocoder/reverseGeocode") > asked)
            tryCompare(map.finder, "tasksCount", 0)
            return rolesOf(map.finder.model, "category", "label").sort()
        }
        const address = [-1, "Markt 1, , Town, , , "]
        compare(hitsAt([1476100, 7086000]), [address, [1000, "observation 1"]])
        compare(hitsAt([1476100, 7086200]), [address, [2000, markup]])

        const hit = [0, 1].map(i => map.finder.model.get(i)).find(hit => hit.popup)
        const popup = createTemporaryObject(popups, test, { popupInfo: hit.popupInfo, attributes: hit.attributes })
        const value = () => findChild(popup, "value").text
        compare([popup.title, /[<>]/.test(value())], [markup, false])
        popup.linkText = "more"
        popup.attributes = { Note: 'https://a.example/"onclick' }
        compare(value(), '<a href="https://a.example/&#34;onclick">more</a>')
        popup.attributes = { Note: "https://good.example@evil.example/" }
        compare(value(), "https://good.example@evil.example/")
        popup.attributes = { Note: "\u202egpj.exe" }
        compare(value(), "gpj.exe")
    }

    function test_aClickFindsWhatTheMapShows_data() {
        return [{ tag: "KartixFeatureLayer" }, { tag: "KartixFeatureServiceLayer" }]
    }
    function test_aClickFindsWhatTheMapShows(row) {
        const geometry = { x: 1476300, y: 7086000 } // where the map hides the third observation
        for (const [Kind, Note] of [[3, "hidden"], [4, "hidden"], [1, "shown"]])
            service.edit(0, { Kind, Note, geometry })
        const sign = { json: { displayFieldName: "Note", features: [{ attributes: { Note: "sign" } }] } }
        server.answer("/services/MapServer/7/query", sign)
        offer("town", town(row.tag))
        const map = readyMap(webMaps, { webMapId: "town" })
        eventually(() => colorsAt(map, [1476300, 7086000]), ["#ff0000"])
        const found = () => {
            const at = onScreen(map, [1476300, 7086000])
            map.finder.clear()
            map.finder.queryFeatures({ x: at.x, y: at.y, mapPoint: map.toMapPoint(at.x, at.y) })
            tryCompare(map.finder, "tasksCount", 0)
            return rolesOf(map.finder.model, "label").map(([label]) => label).sort()
        }
        const [roads, seen] = ["roads", "seen"].map(name => map.layerByName(name))
        compare(found(), ["shown", "sign"])
        seen.visible = false
        compare(found(), ["sign"])
        seen.visible = true
        seen.minScale = map.mapScale / 2
        compare(found(), ["sign"])
        roads.subLayerById(7).visible = false
        seen.minScale = 0
        compare(found(), ["shown"])

        const year = createTemporaryObject(years, test)
        map.timeInterval = year
        roads.subLayerById(7).visible = true
        compare(found(), ["shown", "sign"])
        compare(server.requests("/services/MapServer/7/query").pop().query.time, `${+year.startDate}, ${+year.endDate}`)
    }

    function test_aCollectionNamesItsReferenceOnce_data() {
        const point = { x: 13.2600319, y: 53.5543326 }
        return [{ tag: "for the features", featureSet: { spatialReference: { wkid: 4326 } } },
                { tag: "for the layer", layerDefinition: { spatialReference: { wkid: 4326 } } },
                { tag: "another one in the feature", featureSet: { spatialReference: { wkid: 3857 } }, own: { wkid: 4326 } }]
            .map(row => Object.assign(row, { geometry: Object.assign({}, point, row.own ? { spatialReference: row.own } : {}) }))
    }
    function test_aCollectionNamesItsReferenceOnce(row) {
        const webMap = town("KartixFeatureLayer")
        const [layer] = webMap.operationalLayers[2].featureCollection.layers
        Object.assign(layer.layerDefinition, row.layerDefinition)
        layer.featureSet = Object.assign({ features: [{ geometry: row.geometry }] }, row.featureSet)
        offer("once", webMap)
        const map = readyMap(webMaps, { webMapId: "once" })
        eventually(() => colorsAt(map, [1476100, 7086200]), ["#0000ff"])
    }

    function test_popupsShowPictures() {
        const picture = createTemporaryObject(pictures, test)
        picture.clear(30, 20)
        const path = TestFiles.temporaryFolder() + "/a.png"
        verify(picture.save(path))
        server.answer("/oak.png", [{ status: 503 }, { headers: { "Content-Type": "text/html" }, body: "<html>Sign in" },
                                   { body: TestFiles.readBytes(path) }])
        server.setClientPause(50)
        const media = { type: "image", value: { sourceURL: server.url("/{Note}.png") } }
        const popup = createTemporaryObject(popups, test, { popupInfo: { mediaInfos: [media] }, attributes: { Note: "oak" } })
        tryVerify(() => findChild(popup, "picture").implicitWidth === 30)
        server.setClientPause(0)

        picture.clear(3000, 2000)
        verify(picture.save(path + ".bmp")) // 18 MB, and a popup may have many
        server.answer("/elm.png", { body: TestFiles.readBytes(path + ".bmp") })
        popup.attributes = { Note: "elm" }
        tryVerify(() => findChild(popup, "picture").implicitWidth === 2048)
        verify(String(findChild(popup, "picture").source).length < 1000000)
    }

    function test_aServiceThatFailsIsNoEmptyResult() {
        const map = openTown()
        const busy = { json: { error: { code: 503, message: "The geocoder rests." } } }
        server.answer("/geocoder/*", busy)
        const [finder, search] = [map.finder, map.search]
        const click = () => {
            const at = onScreen(map, [1476100, 7086000])
            const asked = server.requestCount("/geocoder/reverseGeocode")
            mouseClick(map, at.x, at.y)
            tryVerify(() => server.requestCount("/geocoder/reverseGeocode") > asked)
            tryCompare(finder, "tasksCount", 0)
        }
        server.answer("/services/MapServer/7/query", { json: { error: { code: 400, message: "No such layer." } } })
        click()
        compare([finder.model.count, finder.errorText.split("\n").sort()], [1, ["No such layer.", "The geocoder rests."]])
        server.answer("/geocoder/reverseGeocode", { json: { address: { City: "Town" }, location: { x: 0, y: 0 } } })
        tryCompare(finder.model, "count", 2, 10000)
        compare(finder.errorText, "No such layer.")
        server.answer("/services/MapServer/7/query", { json: { features: [] } })
        server.answer("/geocoder/reverseGeocode", { json: { error: { code: 400, message: "Nobody lives there." } } })
        click()
        compare([finder.model.count, finder.errorText], [1, ""])

        search.executeSearch("observation", true)
        search.executePlaceSearch()
        tryCompare(search, "searching", false)
        compare([search.model.count, search.errorText], [2, "The geocoder rests."])
        search.clear()
        compare(search.errorText, "")
        search.suggest("caf")
        tryCompare(search, "errorText", "The geocoder rests.")
    }

    function test_popupsNameCodesAndTellDates_data() {
        return [{ tag: "KartixFeatureLayer" }, { tag: "KartixFeatureServiceLayer" }]
    }
    function test_popupsNameCodesAndTellDates(row) {
        const when = new Date(2024, 1, 29, 8, 0)
        const attributes = { Status: "done", Seen: +when }
        service.edit(0, Object.assign({ Kind: 1, geometry: { x: 1476100, y: 7086200 } }, attributes))
        const webMap = town(row.tag)
        const [, seen, { featureCollection }] = webMap.operationalLayers
        const [notes] = featureCollection.layers
        notes.featureSet.features[0].attributes = attributes
        notes.layerDefinition.fields = [{ name: "Seen", type: "vorlFieldTypeDate" },
            { name: "Status", type: "vorlFieldTypeString", domain: { type: "codedValue", codedValues: [{ code: "done", name: "Done" }] } }]
        seen.popupInfo = notes.popupInfo = { title: "{Status}, {Seen}", fieldInfos: [{ fieldName: "Status" }, { fieldName: "Seen" }] }
        offer("coded", webMap)
        const map = readyMap(webMaps, { webMapId: "coded" })
        eventually(() => colorsAt(map, [1476100, 7086000], [1476100, 7086200]), ["#ff0000", "#0000ff"])
        const at = onScreen(map, [1476100, 7086200])
        map.finder.queryFeatures({ x: at.x, y: at.y, mapPoint: map.toMapPoint(at.x, at.y) })
        tryCompare(map.finder, "tasksCount", 0)
        const shown = `Done, ${when.toLocaleDateString(Qt.locale(), Locale.ShortFormat)} ${when.toLocaleTimeString(Qt.locale(), Locale.ShortFormat)}`
        compare(rolesOf(map.finder.model, "popupInfo", "attributes").map(([popupInfo, attributes]) =>
            createTemporaryObject(popups, test, { popupInfo, attributes }).title), [shown, shown])
    }

    function test_popupsShowNumbersAndDatesAsTheMapSays_data() {
        const when = new Date(2024, 1, 29, 8, 0)
        const date = when.toLocaleDateString(Qt.locale(), Locale.ShortFormat)
        return [
            { value: when.getTime(), format: { dateFormat: "shortDate" }, text: date },
            { value: when.getTime(), format: { dateFormat: "shortDateShortTime24" }, text: date + " 08:00" },
            { value: when.getTime(), format: { dateFormat: "year" }, text: "2024" },
            { value: 2 / 3, format: { places: 2, digitSeparator: true }, text: "0.67" },
            { value: 5, format: { places: 1 }, text: "5.0" },
            { value: 0.1 + 0.2, text: "0.3" },
            { value: "007", text: "007" },
        ].map(row => Object.assign(row, { tag: JSON.stringify(row.format || {}) + row.value }))
    }

    function test_popupsShowNumbersAndDatesAsTheMapSays(row) {
        const fieldInfos = [{ fieldName: "Seen", visible: true, format: row.format }]
        const popup = createTemporaryObject(popups, test, {
            popupInfo: { title: "Inspection {Seen}", fieldInfos }, attributes: { Seen: row.value } })
        compare([popup.title, findChild(popup, "value").text], ["Inspection " + row.text, row.text])
    }

    // A report of some pages is whole, and a word without end has places to break at.
    function test_popupsShowLongTexts() {
        const word = "A".repeat(300000)
        const shown = text => text.replace(/\u200b/g, "")
        const address = "https://a.example/" + word.slice(0, 7000)
        const popup = createTemporaryObject(popups, test, {
            popupInfo: { title: "{Note}", fieldInfos: [{ fieldName: "Note", label: word, visible: true }],
                         mediaInfos: [{ title: "{Note}", caption: "{Note}" }] },
            attributes: { Note: word } })
        const value = findChild(popup, "value")
        compare(shown(value.text), word.slice(0, 50000) + "…")
        verify(value.text.split("\u200b").every(part => part.length < 300))
        popup.attributes = { Note: address }
        compare(shown(value.text), `<a href="${address}">${address}</a>`)
        popup.attributes = { Note: address + address } // which no server takes
        compare(shown(value.text), address + address)
        const report = "Der Stützpfeiler 7 ist ausgespült.\n".repeat(1400)
        popup.attributes = { Note: report }
        compare(value.text, report.replace(/\n/g, "<br>"))
    }

    // They are a few hundred bytes when they come.
    function test_noValueHoldsUpAPopup_data() {
        return [{ tag: "backslashes", value: "http:" + "\\".repeat(200000) }, { tag: "letters", value: "http:" + "a".repeat(10000000) }]
    }

    function test_noValueHoldsUpAPopup(row) {
        const secondsWith = value => {
            const start = TestFiles.processorSeconds()
            createTemporaryObject(popups, test, { attributes: { Note: value }, popupInfo: {
                title: "{Note}", fieldInfos: Array(300).fill({ fieldName: "Note", visible: true }),
                mediaInfos: Array(100).fill({ title: "{Note}", caption: "{Note}", value: { linkURL: "{Note}" } }) } })
            return TestFiles.processorSeconds() - start
        }
        const usual = secondsWith("oak")
        const ofLong = secondsWith(row.value)
        verify(ofLong < 10 * usual, ofLong + " s, not " + usual)
    }

    function test_theTextsOfAPopupShareALimit_data() {
        return [{ tag: "own", view: popups }, { tag: "with the app's delegate", view: framedPopups }]
    }

    // One text that is listed again and again must not fill the memory, nor hide the others.
    function test_theTextsOfAPopupShareALimit(row) {
        const shownIn = item => Array.from(item.children).reduce(
            (texts, child) => texts.concat(shownIn(child)), item.objectName === "value" ? [item.text.replace(/\u200b/g, "").length] : [])
        const popup = createTemporaryObject(row.view, test, {
            attributes: { Note: "a".repeat(40000), Faces: "\u{1f468}".repeat(40000), Name: "oak" },
            popupInfo: { fieldInfos: ["Name", "Note", "Note", "Note", "Note", "Faces", "Name"].map(fieldName => ({ fieldName, visible: true })) } })
        compare(shownIn(popup), [3, 40000, 40000, 19998, 101, 3, 3])
    }

    // Each takes a while to lay out.
    function test_aPopupMakesTheFieldsThatAreNear() {
        const popup = createTemporaryObject(popups, test, { attributes: { Note: "oak" }, popupInfo: {
            fieldInfos: Array(1000).fill({ fieldName: "Note", label: "Note", visible: true }) } })
        const valuesIn = item => Array.from(item.children).reduce((sum, child) => sum + valuesIn(child), item.objectName === "value")
        wait(200)
        const first = valuesIn(popup)
        verify(first >= 20 && first < 100, first)
        const list = Array.from(popup.children).find(child => child.contentHeight > 0)
        list.contentY = list.contentHeight - list.height
        tryVerify(() => valuesIn(popup) > first)
    }

    function test_popupsHaveAnEnd() {
        const many = Array(9000).fill({})
        createTemporaryObject(popups, test, { fieldDelegate: countedItems, mediaDelegate: countedItems,
                                              popupInfo: { fieldInfos: many, mediaInfos: many } })
        tryCompare(errors, "length", 1100)
    }

    function test_aSearchMayEndWhileItAsks() {
        for (let round = 0; round < 20; ++round) {
            let search = searches.createObject(null)
            search.updateSuggestion("Cafés", "k")
            if (round % 2)
                search.destroy()
            search = null
            gc()
            wait(5)
            gc()
        }
    }

    function test_searchesLayersAndPlaces() {
        service.edit(0, { Kind: 1, Note: "Ann's 5% OBSERVATION", geometry: { x: 1476000, y: 7090000 } })
        server.answer("/geocoder/find", { json: { spatialReference: mercator, locations: [
            { name: "Far", feature: { geometry: { x: 0, y: 0 }, attributes: {} } },
            { name: "Near", feature: { geometry: { x: 1476000, y: 7086000 }, attributes: {} } }] } })
        server.answer("/geocoder/suggest", { json: { suggestions: [{ text: "Cafés", magicKey: "k&1", isCollection: true }] } })
        const search = openTown().search
        const found = () => {
            tryCompare(search, "searching", false)
            return rolesOf(search.model, "category", "displayText")
        }
        verify(search.canSearch && search.canSearchLayers && search.canSearchPlaces)

        search.executeSearch("observation", true) // overtaken by the next
        search.executeSearch("'s 5%", true)
        compare(found(), [[0, "Ann's 5% OBSERVATION"]])
        search.executeSearch("n_", true)
        search.executePlaceSearch()
        compare(found(), [[10000, "Near"], [10000, "Far"]])
        compare(server.requests("/geocoder/find")[0].query.sourceCountry, undefined)

        search.clear()
        search.suggest("caf")
        eventually(found, [[-1, "Cafés"]])
        search.updateSuggestion("Cafés", "k&1")
        eventually(found, [[-1, "Near"], [-1, "Far"]])
        compare(server.requests("/geocoder/find")[1].query.magicKey, "k&1")
    }
}
