import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Window 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Controls 1.0
import Kartix.Velmora.Runtime.Internal 1.0
import "WebMap.js" as JS
import "defaults.js" as Defaults

// A map that downloads a web map from a portal and shows its layers, with zoom buttons and a north arrow.
Map {
    id: webMap

    // Where the web map comes from. At first a Portal without an address. A sign-out empties the
    // map, and the next sign-in loads the `webMapId` anew, for whoever that is. A web map that was
    // refused while nobody was signed in is asked for again after the next sign-in too. That may come
    // through another Portal with this address, or through the IdentityManager: this one takes it over.
    property Portal portal: Portal {}
    // Whether the web map is missing because no answer came from the portal. The map asks again by
    // itself. Its layers tell for themselves.
    readonly property bool waitingForNetwork: !!internal.download && internal.download.isWaitingForNetwork
    // If there is one, "itemInfo.json" and "webMap.json" are written there.
    // They stay when the user signs out.
    property FileFolder fileFolder
    // The id of the portal's item. Another one starts the map anew; load() does so for the same one.
    // What the app has set, such as the position display, stays.
    property string webMapId
    // What the portal tells about the web map's item. Null while no web map is loaded.
    readonly property PortalItemInfo itemInfo: internal.download ? internal.download.itemInfo : null
    // Filled by updateLegendModel(), with the roles layerName, image, label, imageWidth and imageHeight.
    property alias legendModel: legendModel
    // The places that the web map names, with the roles name and extent.
    property alias bookmarksModel: bookmarksModel
    // Whether `debug` logs anything.
    property bool isDebug: false
    // The web map's JSON. Undefined until it has come.
    property var webMapInfo
    // The web map's settings for searches. Null if it has none.
    property var searchInfo
    // The `mapScale` in a short form, such as "50 K" or "2 M".
    property string niceScale: JS.niceScale(mapScale) || ""
    // The extent that the portal's item names, in degrees.
    property Envelope defaultExtent: Envelope {
        json: ({ xmin: -180, ymin: -90, xmax: 180, ymax: 90, spatialReference: { wkid: 4326 } })
    }
    // What the map shows first, and where its home button leads: the `defaultExtent` in the map's
    // spatial reference.
    property Envelope initialExtent
    // The map's own ZoomButtons.
    property alias mapControls: mapControls
    // The map's own NorthArrow, which shows while the map is turned.
    property alias northArrow: northArrow
    // How many layers the web map names, with those of its base map.
    property int webmapLayersCount: 0
    // How many layers were to be added above the base map, those that failed too. It counts on when
    // another web map is loaded.
    property int operationalLayersCount: 0
    // How many layers of base maps were to be added, those that failed too. It counts on when
    // another web map is loaded.
    property int basemapLayersCount: 0
    // The width that a pixel of the screen stands for, in the map's metres. In Web Mercator the
    // ground has as many only at the equator: elsewhere multiply it by the latitude's cosine.
    readonly property real pixelSize: mapScale / Screen.pixelDensity / 1000

    // The web map, its base map or some of its layers cannot be shown. The message says why. Where it
    // is no more than "Network Error 1", the details do.
    signal webMapError(var message, string details)

    // Downloads the web map with this id and shows it. Gives up what an earlier call has loaded, or
    // is still loading.
    function load(itemId) {
        internal.hasBegun = true
        internal.noteSignIn()
        internal.startAnew()
        internal.download = downloads.createObject(webMap, { portal })
        internal.download.start(itemId)
    }

    // Only logs the id, if `isDebug` is on. To load a web map, use `load` or set the `webMapId`.
    function loadItem(itemId) {
        debug("loadItem " + itemId)
    }

    // Shows a web map from the text of its JSON, in place of the former one.
    function updateMap(text) {
        const info = Velmora._jsonObject(text)
        if (!info)
            return webMapError(info === null ? "The web map is no JSON object." : "The web map is too large.", "")
        internal.hasBegun = true
        internal.startAnew()
        internal.show(info)
    }

    // Adds the layers of the base map that a web map's JSON describes. With `group`, they go into
    // one GroupLayer.
    function loadBaseMap(webMapInfo, group) {
        internal.addAll(JS.listAt(webMapInfo, "baseMap", "baseMapLayers"), group, addBaseMapLayer)
    }

    // Adds the other layers that a web map's JSON describes. With `group`, they go into one
    // GroupLayer.
    function loadOperationalLayers(webMapInfo, group) {
        internal.addAll(JS.listAt(webMapInfo, "operationalLayers"), group, addOperationalLayer)
    }

    // Adds the layer for one entry of a base map, to the GroupLayer or, for null, to the map. For an
    // entry without an address it adds a street map. `webMapError` tells of that, and of an unknown
    // kind.
    function addBaseMapLayer(groupLayer, baseMapLayer) {
        debug(baseMapLayer)
        ++basemapLayersCount
        if (!baseMapLayer.url && baseMapLayer.type === "OpenStreetMap")
            return addOpenStreetMapLayer(groupLayer, baseMapLayer)
        if (!baseMapLayer.url && !baseMapLayer.templateUrl) {
            webMapError(`Basemap is not supported. Using default. ${baseMapLayer.id} - ${baseMapLayer.type}`, "")
            baseMapLayer.url = Defaults.streetMapUrl
        }
        // Without its base map the map stays empty, so the app has to hear of that.
        const report = reason => webMapError(`The base map ${baseMapLayer.id} has failed: ${reason}`, "")
        const layer = createOperationalLayer(baseMapLayer)
        if (!layer)
            return report("its kind of layer is not supported.")
        layer.statusChanged.connect(() => layer.status === Enums.LayerStatusErrored && report(layer.error))
        internal.add(groupLayer, layer)
    }

    // Adds a layer of OpenStreetMap to the GroupLayer or, for null, to the map.
    function addOpenStreetMapLayer(groupLayer, baseMapLayer) {
        const layer = KartixRuntime.createObject("OpenStreetMapLayer")
        layer.tileServerUrls = Defaults.openStreetMapServers.map(url => url.replace(/\/$/, "")) // the layer adds a slash
        layer.attributionText = "© OpenStreetMap contributors"
        layer.minZoomLevel = 0
        layer.maxZoomLevel = 20
        internal.add(groupLayer, layer)
    }

    // Adds the layer for one entry of the web map's `operationalLayers`, to the GroupLayer or, for
    // null, to the map. A feature collection always goes to the map. An unknown kind only gives a
    // warning.
    function addOperationalLayer(groupLayer, operationalLayer) {
        debug(operationalLayer)
        ++operationalLayersCount
        if (operationalLayer.featureCollection)
            return addFeatureCollection(operationalLayer)
        const layer = createOperationalLayer(operationalLayer)
        if (!internal.add(groupLayer, layer))
            return
        for (const settings of [operationalLayer, operationalLayer.layerDefinition])
            for (const limit of ["minScale", "maxScale"])
                if (typeof JS.lookUp(settings, limit) === "number")
                    layer[limit] = settings[limit]
    }

    // The layer for an entry of the web map, or null if its kind is unknown or its address is not
    // that of a service.
    function createOperationalLayer(layerInfo) {
        const type = JS.layerTypeOf(layerInfo)
        const url = JS.ifString(layerInfo.url)
        if (type !== "WebTiledLayer" && !JS.mayBeAsked(url, portal)) {
            console.warn("Unsupported layer - Layer cannot be created.", layerInfo.id, url.split("?")[0])
            return null
        }
        switch (type) {
        case "KartixFeatureServiceLayer":
            return createFeatureServiceLayer(layerInfo)
        case "KartixFeatureLayer":
            return internal.create(serviceFeatureLayers, layerInfo,
                                   { layerInfo, url, definitionExpression: JS.filterOf(layerInfo) })
        case "KartixMapServiceLayer":
            return internal.create(dynamicLayers, layerInfo, { layerInfo, url })
        case "KartixImageServiceLayer":
            return internal.create(imageLayers, layerInfo, { url })
        case "KartixTiledMapServiceLayer":
            return internal.create(tiledLayers, layerInfo, { url })
        case "WebTiledLayer":
            return internal.create(webTiledLayers, layerInfo, { layerInfo })
        }
        console.warn("Unsupported layer - Layer cannot be created.", type, layerInfo.id)
        return null
    }

    // A FeatureLayer for an entry of the web map, which is not on the map yet.
    function createFeatureServiceLayer(layerInfo) {
        const layer = internal.create(featureLayers, layerInfo, { layerInfo })
        // It goes with the layer; one from KartixRuntime.createObject would stay for good.
        const table = serviceTables.createObject(layer, {
            url: JS.ifString(layerInfo.url), definitionExpression: JS.filterOf(layerInfo) })
        if (table.valid)
            layer.featureTable = table
        return layer
    }

    // Adds a graphics layer for each layer of the collection.
    function addFeatureCollection(layerInfo) {
        const showLegend = layerInfo.featureCollection.showLegend !== false
        internal.withinLimit(JS.listAt(layerInfo, "featureCollection", "layers")).forEach((collectionLayer, index) => {
            const layer = internal.create(graphicsLayers, layerInfo, {
                layerId: JS.ifString(layerInfo.id), layerTitle: JS.ifString(layerInfo.title), showLegend })
            layer.name = `${layerInfo.id}-${index}`
            const renderer = JS.lookUp(collectionLayer, "layerDefinition", "drawingInfo", "renderer")
            if (renderer)
                layer.renderer = KartixRuntime.createObject("Renderer", renderer)
            addLayer(layer)
            const reference = JS.lookUp(collectionLayer, "featureSet", "spatialReference") ||
                              JS.lookUp(collectionLayer, "layerDefinition", "spatialReference")
            for (const feature of internal.featuresWithinLimit(JS.listAt(collectionLayer, "featureSet", "features")))
                layer.addGraphic(internal.inMapReference(feature, reference))
            if (layer.hasRenderer && showLegend)
                layer.customLegends = getLegendInfoFromRenderer(layer.renderer, layer.layerTitle)
        })
    }

    // An entry with image, layerName, label, height and width for each of the renderer's symbols. The
    // one for what fits no class comes last.
    function getLegendInfoFromRenderer(renderer, layerName) {
        const classes = !renderer ? []
                      : renderer.uniqueValues || renderer.classBreaks || [{ symbol: renderer.symbol, label: layerName }]
        let height = -1
        let width = -1
        const shown = JS.firstOf(classes, JS.mostSymbols, "symbols", `The layer ${layerName}`)
        if (renderer && renderer.defaultSymbol)
            shown.push({ symbol: renderer.defaultSymbol, label: renderer.defaultLabel })
        return shown.filter(entry => entry.symbol).map(entry => {
            const json = entry.symbol.json
            height = JS.isDefined(json.height) ? json.height : height
            width = JS.isDefined(json.width) ? json.width : width
            // The address of a drawn picture works only while that lives, so the entry holds it.
            const drawn = json.imageData ? null : entry.symbol.symbolImage("transparent")
            const image = drawn ? String(drawn.url) : "image://KartixRuntimeSwatch/" + json.imageData
            return { image, layerName, label: JS.ifString(entry.label), height, width, drawn }
        })
    }

    // Fills the `bookmarksModel` from the web map. This happens by itself when it is loaded.
    function updateBookmarksModel() {
        bookmarksModel.clear()
        for (const bookmark of JS.firstOf(JS.listAt(webMapInfo, "bookmarks"), JS.mostBookmarks, "bookmarks", "The web map"))
            bookmarksModel.append({ name: JS.ifString(bookmark.name), extent: bookmark.extent })
    }

    // Lists the symbols of the layers that show at the current scale, the topmost first.
    function updateLegendModel() {
        legendModel.clear()
        const round = ++internal.legendRound
        for (const layer of _shownLayers().filter(internal.hasLegend)) {
            // A service is waited for in an event loop, in which the map may become another.
            const entries = layer.customLegends || internal.serviceLegendOf(layer)
            if (internal.legendRound !== round)
                return
            const room = JS.mostLegendEntries - legendModel.count
            for (const entry of JS.firstOf(entries, room, "symbols", `The rest of the legend, from the layer ${layer.name} on,`))
                legendModel.append({ layerName: entry.layerName, image: entry.image, label: entry.label,
                                     imageHeight: entry.height, imageWidth: entry.width })
        }
    }

    // The entry of the web map's JSON for the layer with this id, or null.
    function findOperationalLayer(id) {
        return JS.listAt(webMapInfo, "operationalLayers").find(layer => layer.id == id) || null
    }

    // The same for one of the sub-layers of such an entry.
    function findOperationalSubLayer(layerId, subLayerId) {
        return JS.listAt(findOperationalLayer(layerId), "layers").find(layer => layer.id == subLayerId) || null
    }

    // The layer that was made for an entry of the web map's JSON. Null if there is none.
    function _layerFor(layerInfo) {
        const layer = internal.layers[internal.layerInfos.indexOf(layerInfo)]
        return layer && layer.destroy ? layer : null // or the app has deleted it
    }

    // Those that show at the current scale, the topmost first. In place of a group come its layers.
    function _shownLayers() {
        return internal.shownLayers(layers)
    }

    // Adds the other layers and shows the `initialExtent`. Runs by itself once the base map has
    // given the map its spatial reference.
    function mapReady() {
        loadOperationalLayers(webMapInfo, false)
        initialExtent = defaultExtent.project(spatialReference)
        if (initialExtent)
            Velmora._assign(webMap, "extent", initialExtent)
        updateBookmarksModel()
    }

    // Logs a text, or an object as its JSON, if `isDebug` is on.
    function debug(obj) {
        // QML objects lead back to themselves, which JSON.stringify does not notice.
        const plain = (key, value) => Qt.isQtObject(value) ? String(value) : value
        if (isDebug)
            console.log(typeof obj === "object" ? JSON.stringify(obj, plain, 2) : obj)
    }

    // Does the same as `debug` for each element of an array.
    function printArray(arr) {
        Array.prototype.forEach.call(arr, debug)
    }

    // Shows a busy indicator. It runs until there was a `hideBusy` for each call.
    function showBusy() {
        ++internal.busyCount
    }

    // Takes back one `showBusy`.
    function hideBusy() {
        internal.busyCount = Math.max(0, internal.busyCount - 1)
    }

    // Takes back every `showBusy`.
    function clearBusy() {
        internal.busyCount = 0
    }

    wrapAroundEnabled: true
    rotationByPinchingEnabled: true
    magnifierOnPressAndHoldEnabled: true
    mapPanningByMagnifierEnabled: true
    zoomByPinchingEnabled: true
    hidingNoDataTiles: false

    onPortalChanged: {
        internal.noteSignIn()
        internal.forgetPlace()
        internal.loadIfNamed()
    }
    onWebMapIdChanged: internal.loadIfNamed()
    onStatusChanged: internal.goOnIfReady()

    Component.onCompleted: {
        const { mapRotation, minMapScale, maxMapScale } = webMap
        internal.declaredView = { mapRotation, minMapScale, maxMapScale }
        internal.noteSignIn()
        if (internal.hasBegun)
            return
        internal.hasBegun = true
        internal.loadIfNamed()
    }

    Connections {
        target: webMap.portal
        function onSignedInChanged() {
            if (internal.noteSignIn()) {
                internal.startAnew()
                internal.forgetPlace()
                internal.awaitsSignIn = true
                webMap.portal._internalObject.awaitSignIn()
            }
        }
        function onSignInComplete() {
            if (internal.awaitsSignIn)
                internal.loadIfNamed()
        }
    }

    QtObject {
        id: internal

        property bool hasBegun: false // by a call, which may come before all is completed, or by itself
        property WebMapDownload download
        property bool awaitsReadiness: false
        property bool isSignedIn: false
        property bool awaitsSignIn: false // since whoever had opened the map has signed out
        property int busyCount: 0
        property var declaredView: ({}) // what the app says of it, before the layers have a say
        property var layers: []  // those that were made for the web map
        property var layerInfos: [] // for each of them, the entry of the web map
        property int featureCount: 0 // of those that the web map brings along
        property int legendRound: 0 // another one for each legend
        property var declaredExtent: null // the corners that `defaultExtent` had before an item named others

        // Returns whether somebody has signed out. The portal also tells of that when nobody was there.
        function noteSignIn() {
            const wasSignedIn = isSignedIn
            isSignedIn = !!webMap.portal && webMap.portal.signedIn
            return wasSignedIn && !isSignedIn
        }

        function loadIfNamed() {
            if (!hasBegun)
                return
            if (webMap.portal && webMap.webMapId)
                webMap.load(webMap.webMapId)
            else
                startAnew()
        }

        function startAnew() {
            if (download)
                download.destroy()
            download = null
            featureCount = 0
            awaitsReadiness = awaitsSignIn = false
            if (!JS.isDefined(webMap.webMapInfo))
                return
            resetWithSettings()
            for (const layer of layers.splice(0))
                if (layer.destroy) // or the reset has deleted it
                    layer.destroy()
            layerInfos = []
            webMap.searchInfo = null
            webMap.webMapInfo = undefined
            bookmarksModel.clear()
            legendModel.clear()
            ++legendRound
        }

        // Where the map of a user who has left lies, and how large it is, is not for the next one.
        function forgetPlace() {
            if (!declaredExtent)
                return
            webMap.defaultExtent.setCoords(...declaredExtent)
            declaredExtent = webMap.initialExtent = null
            webMap.webmapLayersCount = webMap.operationalLayersCount = webMap.basemapLayersCount = 0
        }

        // They are the app's, for whichever web map.
        function resetWithSettings() {
            const kept = JS.mapSettings.map(name => [name, webMap[name]])
            const { grid, positionDisplay } = webMap
            webMap.reset()
            for (const [name, value] of kept)
                Velmora._assign(webMap, name, value)
            for (const name in declaredView) {
                const isBound = Velmora._moveBinding(webMap, webMap, name) // which evaluates it anew
                if (!isBound && !isNaN(declaredView[name]))
                    webMap[name] = declaredView[name]
            }
            takeOver(webMap.grid, grid, JS.gridSettings) // a reset gives the map other parts
            takeOver(webMap.positionDisplay, positionDisplay, JS.positionSettings)
        }

        function takeOver(part, former, settings) {
            for (const name of settings) {
                if (!Velmora._moveBinding(former, part, name))
                    part[name] = former[name]
            }
        }

        function show(info) {
            JS.withoutLocalAddresses(info)
            if (webMap.fileFolder)
                webMap.fileFolder.writeJsonFile("webMap.json", info)
            webMap.searchInfo = JS.lookUp(info, "applicationProperties", "viewing", "search") || null
            webMap.webMapInfo = info
            const baseCount = JS.listAt(info, "baseMap", "baseMapLayers").length
            webMap.webmapLayersCount = baseCount + JS.listAt(info, "operationalLayers").length
            if (baseCount === 0)
                webMap.webMapError("The web map has no base map.", "")
            awaitsReadiness = true
            webMap.loadBaseMap(info, false)
            goOnIfReady()
        }

        function takeDescription(json) {
            json.thumbnailUrl = JS.ifString(json.thumbnailUrl).split("?")[0] // its query holds the token
            if (webMap.fileFolder)
                webMap.fileFolder.writeJsonFile("itemInfo.json", json)
            const [lower, upper] = JS.listAt(json, "extent")
            const corners = lower && upper ? [lower[0], lower[1], upper[0], upper[1]] : [-180, -90, 180, 90]
            if (corners[2] < corners[0]) // across 180°
                corners[2] += 360
            const { xMin, yMin, xMax, yMax } = webMap.defaultExtent
            declaredExtent = declaredExtent || [xMin, yMin, xMax, yMax]
            webMap.defaultExtent.setCoords(...corners)
        }

        function goOnIfReady() {
            if (awaitsReadiness && webMap.status === Enums.MapStatusReady) {
                awaitsReadiness = false
                webMap.mapReady()
            }
        }

        function addAll(entries, inGroup, addOne) {
            const group = inGroup ? KartixRuntime.createObject("GroupLayer") : null
            for (const entry of withinLimit(entries))
                addOne(group, entry)
            if (group)
                webMap.addLayer(group)
        }

        function withinLimit(entries) {
            const room = Math.max(JS.mostLayers - layers.length, 0)
            if (entries.length > room)
                webMap.webMapError(`The web map has too many layers: ${entries.length - room} are left out.`, "")
            return entries.slice(0, room)
        }

        function featuresWithinLimit(features) {
            const shown = features.slice(0, JS.mostFeatures - featureCount)
            featureCount += shown.length
            if (shown.length < features.length)
                webMap.webMapError(`The web map has too many features of its own: ${features.length - shown.length} are left out.`, "")
            return shown
        }

        function add(group, layer) {
            return !!layer && (group ? group.add(layer) >= 0 : webMap.addLayer(layer))
        }

        function create(component, layerInfo, properties) {
            const layer = component.createObject(webMap, properties)
            layer.name = JS.ifString(layerInfo.id)
            layer.visible = layerInfo.visibility !== false
            if (typeof layerInfo.opacity === "number")
                layer.opacity = layerInfo.opacity
            layer.statusChanged.connect(() => {
                if (layer.status === Enums.LayerStatusErrored)
                    console.warn(`The layer ${layerInfo.id} has failed:`, layer.error)
            })
            layers.push(layer)
            layerInfos.push(layerInfo)
            return layer
        }

        // A graphics layer shows geometries where their coordinates lie in the map's spatial reference. `reference` is
        // that of a geometry which names none.
        function inMapReference(feature, reference) {
            const own = JS.lookUp(feature, "geometry")
            const spatialReference = JS.lookUp(own, "spatialReference") || reference
            if (!own || !spatialReference || webMap.status !== Enums.MapStatusReady)
                return feature
            const json = Object.assign({}, own, { spatialReference })
            const geometry = KartixRuntime.createObject(JS.geometryTypeOf(json), { json }).project(webMap.spatialReference)
            return Object.assign({}, feature, { geometry })
        }

        // Gives a feature layer that has come up the web map's renderer, if that has one for it.
        function styleFeatures(layer) {
            if (layer.status !== Enums.LayerStatusInitialized)
                return
            const json = JS.lookUp(layer.layerInfo, "layerDefinition", "drawingInfo", "renderer")
            const isKnown = ["simple", "uniqueValue", "classBreaks"].includes(JS.lookUp(json, "type"))
            const renderer = isKnown ? KartixRuntime.createObject("Renderer", json) : null
            if (renderer) {
                symbolPictures.fetchAll(renderer, JS.mostSymbols)
                layer.renderer = renderer
            }
            layer.customLegends = webMap.getLegendInfoFromRenderer(layer.renderer, layer.layerInfo.title || layer.name)
        }

        function showListedSubLayers(layer) {
            if (layer.status !== Enums.LayerStatusInitialized || !Array.isArray(layer.layerInfo.visibleLayers))
                return
            const isShown = {} // Qt searches a Set from end to end
            const groups = {} // by their members
            const subLayers = Array.from(layer.layers)
            for (const { layerId, subLayerIds } of subLayers)
                for (const member of subLayerIds)
                    groups[member] = layerId
            for (const listed of layer.layerInfo.visibleLayers) // a service draws nothing of hidden groups
                for (let id = listed; JS.isDefined(id) && !isShown[id]; id = groups[id])
                    isShown[id] = true
            for (const subLayer of subLayers)
                subLayer.visible = isShown[subLayer.layerId] === true
            layer.refresh()
        }

        function shownLayers(layers) {
            const found = []
            for (const layer of Array.from(layers).reverse())
                if (layer.layerType === Enums.LayerTypeGroup)
                    found.push(...(layer.visible ? shownLayers(layer.layers) : []))
                else if (layer.visible && JS.isInScaleRange(webMap, layer))
                    found.push(layer)
            return found
        }

        function hasLegend(layer) {
            return layer.layerType !== Enums.LayerTypeKartixImageService &&
                   layer.layerType !== Enums.LayerTypeKartixTiledMapService
        }

        function serviceLegendOf(layer) {
            const entries = []
            for (const info of Array.from(layer.legend || [])) // if the layer has gone meanwhile
                for (const item of Array.from(info.legendItems))
                    entries.push({ layerName: info.layerName || layer.name, image: String(item.image),
                                   label: item.label, width: -1, height: -1 })
            return entries
        }
    }

    Component {
        id: downloads

        WebMapDownload {
            // One that was given up lives until the event loop runs.
            readonly property bool isCurrent: internal.download === this

            onDescribed: if (isCurrent) internal.takeDescription(json)
            onArrived: if (isCurrent) internal.show(info)
            onFailed: if (isCurrent) webMap.webMapError(message, details)
        }
    }

    Component {
        id: featureLayers

        FeatureLayer {
            property var layerInfo
            property var customLegends
            onStatusChanged: internal.styleFeatures(this)
        }
    }

    Component {
        id: serviceFeatureLayers

        KartixFeatureLayer {
            property var layerInfo
            property var customLegends
            onStatusChanged: internal.styleFeatures(this)
        }
    }

    Component {
        id: dynamicLayers

        KartixDynamicMapServiceLayer {
            id: dynamicLayer

            property var layerInfo
            readonly property Timer refresher: Timer {
                interval: Math.min(Math.max(1000, dynamicLayer.layerInfo.refreshInterval * 60000 || 0), 0x7fffffff)
                running: dynamicLayer.layerInfo.refreshInterval > 0 &&
                         dynamicLayer.status === Enums.LayerStatusInitialized
                repeat: true
                onTriggered: dynamicLayer.refresh()
            }

            onStatusChanged: internal.showListedSubLayers(this)
        }
    }

    Component {
        id: graphicsLayers

        GraphicsLayer {
            property string layerId
            property string layerTitle
            property bool showLegend
            property var customLegends
        }
    }

    Component { id: serviceTables; GeodatabaseFeatureServiceTable {} }
    Component { id: imageLayers; KartixImageServiceLayer {} }
    Component { id: tiledLayers; KartixTiledMapServiceLayer {} }
    Component { id: webTiledLayers; WebTiledLayer {} }

    RendererPictures { id: symbolPictures }
    ListModel { id: legendModel }
    ListModel { id: bookmarksModel; dynamicRoles: true }

    NorthArrow {
        id: northArrow
        anchors { top: parent.top; right: parent.right; margins: 10 }
        map: webMap
        visible: Math.abs(Math.sin(image.rotation * Math.PI / 360)) > 0.001
    }

    ZoomButtons {
        id: mapControls
        anchors { right: parent.right; verticalCenter: parent.verticalCenter; margins: 10 }
        z: 11
        map: webMap
        homeExtent: webMap.initialExtent
    }

    BusyIndicator {
        anchors { right: parent.right; bottom: parent.bottom; margins: 10 }
        z: 11
        visible: internal.busyCount > 0
        running: visible
    }
}
