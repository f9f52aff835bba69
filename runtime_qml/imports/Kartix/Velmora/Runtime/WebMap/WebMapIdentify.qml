import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import Kartix.Velmora.Runtime.Internal 1.0
import "WebMap.js" as JS
import "defaults.js" as Defaults

// Finds what lies under a click on a WebMap: an address, and the features of layers that have popups, where the map
// shows them now. A layer of a service gives three features at most, one of a feature collection ten.
Item {
    id: root

    // The hits, with the roles category, label, geometry, distance, popup, popupInfo, attributes and icon. The outline of a
    // service's feature is only as fine as the map shows it. For its area or length, fetch it by its id with a QueryTask.
    property alias model: hits
    // How many requests are under way. When it is 0 again, all hits are in the `model`.
    property int tasksCount: 0
    // Why there may be more than the `model` holds: what the services that have failed said. Empty when
    // all have answered. Those that couldn't be reached are asked again by themselves, until the next
    // `clear`.
    readonly property string errorText: JS.distinctLines(internal.missed.map(entry => entry.text))
    // The map to look in.
    property WebMap webMap
    // The category of the address among the hits. Those of the features are numbers from 0 on.
    readonly property int categoryAddress: -1
    // The names of attributes that may label a hit where the layer doesn't tell, in small letters.
    property var defaultLabelFields: ["title", "name", "label"]
    // How far from the click a feature may lie, in pixels, where `identify` isn't told. For layers
    // of services, the display's scale factor multiplies every tolerance.
    property int defaultTolerance: 10

    // Empties the `model`. Answers that are still to come are dropped too.
    function clear() {
        queries.giveUp()
        addressLookup.giveUp()
        ++internal.round
        tasksCount = 0
        internal.missed = []
        retry.settle()
        hits.clear()
    }

    // Looks for what lies within `tolerance` pixels of a place, in place of the former hits.
    // `mousePoint` is the event of one of the map's mouse signals.
    function identify(mousePoint, tolerance) {
        clear()
        if (!JS.lookUp(webMap.searchInfo, "disablePlaceFinder")) {
            internal.lookUpAddress(mousePoint.mapPoint)
        }
        queryFeatures(mousePoint, tolerance)
    }

    // Does the same as `identify` without an address, and keeps the former hits.
    function queryFeatures(mousePoint, tolerance) {
        const pixels = tolerance || defaultTolerance
        const distance = webMap.resolution * pixels * Velmora.displayScaleFactor
        const point = mousePoint.mapPoint
        webMap.debug(`queryFeatures ${point.x} ${point.y} tolerance ${pixels} distance ${distance}`)
        const area = point.queryEnvelope().inflate(distance, distance)
        const shownLayers = webMap._shownLayers()

        JS.listAt(webMap.webMapInfo, "operationalLayers").forEach((layer, layerIndex) => {
            const ownLayer = webMap._layerFor(layer)
            const isShown = !ownLayer || shownLayers.includes(ownLayer)
            const choice = JS.choiceOf(layer, ownLayer)
            const subLayers = isShown ? JS.listAt(layer, "layers") : []
            const isHidden = subLayers.length > 0 ? JS.hiddenSubLayers(webMap, ownLayer) : {}
            subLayers.forEach((subLayer, index) => {
                if (subLayer.popupInfo && !isHidden[subLayer.id])
                    internal.query(`${layer.url}/${subLayer.id}`, area, subLayer.popupInfo, choice, layerIndex, index)
            })
            JS.listAt(layer, "featureCollection", "layers").forEach((collectionLayer, index) => {
                if (collectionLayer.popupInfo)
                    identifyFeatureCollection(layerIndex, layer, index, collectionLayer, mousePoint, pixels)
            })
            const hasFeatures = ["KartixFeatureLayer", "KartixFeatureServiceLayer"].includes(JS.layerTypeOf(layer))
            if (isShown && !layer.featureCollection && hasFeatures && layer.popupInfo && layer.url)
                internal.query(layer.url, area, JS.describedPopup(layer.popupInfo, JS.fieldsOf(ownLayer)), choice, layerIndex, -1)
        })
    }

    // A part of `queryFeatures`: looks in one layer of a feature collection, whose entries in the
    // web map's JSON and their positions there it takes.
    function identifyFeatureCollection(layerIndex, layer, collectionIndex, collectionLayer, mousePoint, tolerance) {
        const graphicsLayer = webMap.layerByName(`${layer.id}-${collectionIndex}`)
        if (!graphicsLayer)
            return console.log("identifyGraphics layer not found", layer.id)
        const round = internal.round
        ++tasksCount
        internal.awaitHits(graphicsLayer, ids => {
            if (round !== internal.round)
                return
            const fields = JS.listAt(collectionLayer, "layerDefinition", "fields")
            addGraphics(JS.describedPopup(collectionLayer.popupInfo, fields), layerIndex * 1000 + collectionIndex,
                        ids.map(id => graphicsLayer.graphic(id)))
            internal.endTask()
        })
        graphicsLayer.findGraphics(mousePoint.x, mousePoint.y, tolerance, internal.hitsOfCollectionLayer)
    }

    // Adds a hit for each Graphic of an array. `popupInfo` is the popup of their layer from the web
    // map's JSON.
    function addGraphics(popupInfo, category, graphics, labelField) {
        const fieldInfos = JS.listAt(popupInfo, "fieldInfos")
        const field = labelField || JS.lookUp(fieldInfos.find(info => info.visible), "fieldName")
        Array.from(graphics).forEach((graphic, index) => {
            const attributes = graphic.attributes
            const names = Object.keys(attributes)
            const name = names.includes(field) ? field
                       : names.find(name => defaultLabelFields.includes(name.toLowerCase())) || names[0]
            const label = name ? JS.shownText(attributes[name], fieldInfos.find(info => info.fieldName === name)) : String(index)
            hits.append({ category, label,
                          geometry: JS.shapeOf(graphic), distance: null,
                          popup: true, popupInfo, attributes, icon: "" })
        })
    }

    onWebMapChanged: internal.startAnew()

    Connections {
        target: root.webMap
        function onWebMapInfoChanged() { internal.startAnew() }
    }

    ListModel { id: hits; dynamicRoles: true }
    FeatureQueries { id: queries }
    LatestLookup { id: addressLookup }
    NetworkRetry { id: retry; onDue: internal.askAgain() }

    QtObject {
        id: internal

        // How many features a layer gives at most, and how far the address may be.
        readonly property int hitsOfServiceLayer: 3
        readonly property int hitsOfCollectionLayer: 10
        readonly property int metersToAddress: 20

        property int round: 0
        property var missed: [] // for each service that has failed, a text and whether and how to ask again
        property var addressPoint: null
        property var awaited: [] // for each graphics layer, who waits for its answers, in their order

        function startAnew() {
            awaited = []
            root.clear()
        }

        function awaitHits(layer, handler) {
            let entry = awaited.find(entry => entry.layer === layer)
            if (!entry) {
                awaited.push(entry = { layer, handlers: [] })
                layer.findGraphicsComplete.connect(ids => entry.handlers.length > 0 && entry.handlers.shift()(ids))
            }
            entry.handlers.push(handler)
        }

        function miss(url, error, ask) {
            const passesByItself = retry.passesByItself(error)
            missed = missed.concat({ text: error.message || error.details, passesByItself, ask })
            if (passesByItself)
                retry.miss(url)
        }

        function askAgain() {
            const due = missed.filter(entry => entry.passesByItself)
            missed = missed.filter(entry => !entry.passesByItself)
            due.forEach(entry => entry.ask())
        }

        function endTask() {
            if (--root.tasksCount === 0 && !missed.some(entry => entry.passesByItself))
                retry.settle()
        }

        function lookUpAddress(point) {
            ++root.tasksCount
            addressPoint = point
            addressLookup.ask(() => locator.reverseGeocode(point, metersToAddress, point.spatialReference))
        }

        function query(url, area, popupInfo, choice, layerIndex, subLayerIndex) {
            console.log("identifyFeatures", layerIndex, subLayerIndex)
            ++root.tasksCount
            const wanted = { geometry: area, maxFeatures: hitsOfServiceLayer }
            queries.run(root.webMap, url, popupInfo, choice, wanted, (result, popup) => {
                console.log("Adding Query results", result.displayFieldName, result.graphics.length)
                root.addGraphics(popup, layerIndex * 1000 + Math.max(subLayerIndex, 0), result.graphics,
                                 result.displayFieldName)
                endTask()
            }, error => {
                console.log(error.details, error.message)
                miss(url, error, () => query(url, area, popupInfo, choice, layerIndex, subLayerIndex))
                endTask()
            })
        }

        function missAddress(error) {
            const nothingThere = 400 // the code with which geocoders say so
            const hasGeocoder = Defaults.hasGeocoder || locator.url !== Defaults.geocodeServerUrl
            console.log("Reverse Geocode Error: ", error.message)
            if (hasGeocoder && error.code !== nothingThere)
                miss(locator.url, error, () => lookUpAddress(addressPoint))
        }

        function addAddress(result) {
            const label = ["Address", "Neighborhood", "City", "Region", "Postal", "CountryCode"]
                .map(field => JS.ifString(result.addressFields[field])).join(", ")
            hits.append({ category: root.categoryAddress, label, geometry: result.location.json, distance: null,
                          popup: false, popupInfo: {}, attributes: {}, icon: "" })
        }
    }

    ServiceLocator {
        id: locator
        objectName: "locator"
        url: Defaults.geocodeServerUrl

        onReverseGeocodeStatusChanged: {
            if (reverseGeocodeStatus === Enums.ReverseGeocodeStatusInProgress || !addressLookup.end())
                return
            if (reverseGeocodeStatus === Enums.ReverseGeocodeStatusCompleted)
                internal.addAddress(reverseGeocodeResult)
            else if (reverseGeocodeStatus === Enums.ReverseGeocodeStatusErrored)
                internal.missAddress(reverseGeocodeError)
            else
                console.log("Unhandled reverseGeocodeStatus", reverseGeocodeStatus)
            internal.endTask()
        }
    }
}
