import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import "WebMap.js" as JS
import "defaults.js" as Defaults

// Searches the fields that a WebMap's settings name, and the places of a geocoding service; it also
// offers suggestions and recent searches, all in one model. It finds no features that a layer's filter
// or the map's time hides.
Item {
    id: root

    // The map whose layers to search.
    property WebMap webMap
    // The web map's settings for searches.
    property var info
    // The text of the last `executeSearch`. `executePlaceSearch` looks for it.
    property string searchText
    // The results by category and distance, with the roles category, displayText, geometry, distance, icon and info.
    // The outline of a service's feature is only as fine as the map shows it.
    property alias model: results
    // Whether the web map names fields to search.
    property bool canSearchLayers: false
    // Whether the web map allows a search for places.
    property bool canSearchPlaces: false
    // Whether the web map allows a search at all.
    property bool canSearch: false
    // Whether answers are still to come.
    property bool searching: tasksCount > 0
    // Why there may be more than the `model` holds: what the services that have failed said. Empty when
    // all have answered.
    readonly property string errorText: JS.distinctLines([internal.layersError, internal.placesError, suggestions.errorText])
    // The address of the geocoding service that finds places.
    property url geocodeServerUrl: Defaults.geocodeServerUrl
    // The texts that were searched for, the oldest first. An application can store them, and set
    // them again. Signing out of the map's portal forgets them.
    property var recentSearches: []
    // How many requests are under way.
    property int tasksCount: 0
    // Whether a search of layers or places has found anything.
    property bool queryResults: false
    // The category of recent searches in the `model`. That of a feature is the position of its
    // layer in the settings.
    readonly property int categoryRecentSearches: -2
    // The category of suggestions in the `model`.
    readonly property int categorySuggestions: -1
    // The category of places in the `model`.
    readonly property int categoryPlaces: 10000

    // Never emitted.
    signal searchReady()
    // Never emitted.
    signal resultsReady()
    // The suggestion at that index has got its place.
    signal resultUpdated(int index)

    // Empties the `model`. Answers that are still to come are dropped too.
    function clear() {
        internal.giveUp()
        queryResults = false
        results.clear()
    }

    // Searches the layers; executePlaceSearch() then looks for places with the same text.
    function executeSearch(text, clearPrevious) {
        if (clearPrevious)
            results.clear()
        if (!text)
            return
        addRecent(text)
        Velmora._assign(root, "searchText", text)
        internal.giveUp()
        updateSearchPoint()
        if (canSearchLayers)
            executeLayersSearch()
    }

    // Adds a text to the `recentSearches`, unless it is there. `executeSearch` does so by itself.
    function addRecent(text) {
        Velmora._assign(root, "recentSearches", Array.from(new Set(recentSearches.concat([text]))))
    }

    // Puts the `recentSearches` into the `model`.
    function addRecentSearches() {
        for (const text of recentSearches)
            results.append(internal.entry(categoryRecentSearches, text))
    }

    // Adds suggestions that complete the text to the `model`, for places near the map's centre. An
    // empty text gives up the last request.
    function suggest(text) {
        if (!text)
            return suggestions.suggestCancel()
        const extent = webMap.extent
        suggestions.suggest(text, extent.center.normalizeCentralMeridianOfGeometry().project(degrees),
                            Math.round(Math.max(extent.width, extent.height) / 2))
    }

    // Looks up the place, or the places, behind a suggestion of the `model`, whose "info" has the
    // `magicKey`. `resultUpdated` follows, or an `errorText`.
    function updateSuggestion(text, magicKey) {
        internal.magicKey = magicKey
        suggestions.find(text, magicKey)
    }

    // Looks for places with the `searchText`, and adds up to ten to the `model`.
    function executePlaceSearch() {
        webMap.debug("Searching " + searchText)
        internal.placesError = ""
        if (!placeLookup.isWanted && !placeLookup.waiting)
            ++tasksCount
        updateSearchPoint()
        placeLookup.ask(() => {
            findParameters.outSR = webMap.spatialReference
            locator.find(findParameters)
        })
    }

    // Looks for features with the `searchText`, and adds up to ten of each layer to the `model`.
    function executeLayersSearch() {
        internal.layersError = ""
        JS.listAt(info, "layers").forEach(internal.searchLayer)
    }

    // The entry with the id `subLayer` among the layers of `opLayer`, an entry of the web map's
    // JSON. Null if there is none.
    function findSubLayer(opLayer, subLayer) {
        return JS.listAt(opLayer, "layers").find(layer => layer.id == subLayer) || null
    }

    // Sets the place from which distances count: one's position if the map shows it, else the map's
    // centre.
    function updateSearchPoint() {
        const source = webMap.positionDisplay.positionSource
        const isKnown = source && source.active && source.position.latitudeValid
        const fix = isKnown ? webMap.positionDisplay.geoPoint : null
        internal.searchPoint = fix ? fix.project(webMap.spatialReference) : webMap.extent.center
    }

    // Sorts the `model` by category and distance. With `updateDistances`, the distances are
    // measured anew first.
    function sortResults(updateDistances) {
        if (updateDistances) {
            updateSearchPoint()
            for (let i = 0; i < results.count; ++i)
                results.setProperty(i, "distance", internal.distanceTo(results.get(i).geometry))
        }
        for (let i = 1; i < results.count; ++i) {
            let place = i
            while (place > 0 && compareResults(results.get(place - 1), results.get(i)))
                --place
            if (place < i)
                results.move(i, place, 1)
        }
    }

    // Whether `a` belongs after `b`.
    function compareResults(a, b) {
        return a.category > b.category || (a.category === b.category && a.distance > b.distance)
    }

    onWebMapChanged: {
        clear()
        if (!webMap || JS.isDefined(webMap.webMapInfo))
            internal.readSettings()
    }

    Connections {
        target: root.webMap
        function onWebMapInfoChanged() {
            console.log("WebMapSearch: webMapInfo changed")
            root.clear()
            internal.readSettings()
        }
    }

    Connections {
        target: root.webMap ? root.webMap.portal : null
        function onSignedInChanged() {
            if (root.webMap.portal.signedIn)
                return
            suggestions.suggestCancel()
            root.clear()
            Velmora._assign(root, "recentSearches", [])
            Velmora._assign(root, "searchText", "")
        }
    }

    ListModel { id: results; dynamicRoles: true }
    FeatureQueries { id: queries }
    LatestLookup { id: placeLookup }
    SpatialReference { id: degrees; wkid: 4326 }
    LocatorFindParameters { id: findParameters; text: root.searchText; maxLocations: 10 }

    QtObject {
        id: internal

        property Point searchPoint
        property string magicKey
        property string layersError
        property string placesError

        function readSettings() {
            const settings = root.webMap ? root.webMap.searchInfo : null
            if (root.webMap && !settings)
                console.log("No search info defined")
            root.info = settings || undefined
            root.canSearchLayers = JS.listAt(settings, "layers").length > 0
            root.canSearchPlaces = !!root.webMap && !JS.lookUp(settings, "disablePlaceFinder")
            root.canSearch = !!settings && ((!!settings.enabled && root.canSearchLayers) || root.canSearchPlaces)
        }

        function giveUp() {
            layersError = placesError = suggestions.errorText = ""
            queries.giveUp()
            placeLookup.giveUp()
            root.tasksCount = 0
        }

        // `json` is a geometry's, in the map's spatial reference.
        function distanceTo(json) {
            if (!json || !searchPoint)
                return -1
            const geometry = KartixRuntime.createObject(JS.geometryTypeOf(json), { json })
            geometry.spatialReference = searchPoint.spatialReference
            return searchPoint.distance(geometry)
        }

        function entry(category, text, geometry, info, icon) {
            return { category, displayText: JS.ifString(text), geometry: geometry || null,
                     distance: category >= 0 ? distanceTo(geometry) : -1, icon: icon || "", info: info || null }
        }

        function missPlaces(error) {
            console.log("Find Error: ", error.message)
            placesError = error.message || error.details
        }

        function addFound(entries) {
            entries.forEach(entry => results.append(entry))
            if (entries.length > 0) {
                root.queryResults = true
                root.sortResults(false)
            }
        }

        function searchLayer(settings, index) {
            console.log("searchLayer", index, JSON.stringify(settings, undefined, 2))
            const layer = root.webMap.findOperationalLayer(settings.id)
            if (!layer)
                return console.log("Operational layer not found", settings.id)
            const field = JS.lookUp(settings, "field", "name")
            const where = JS.containsClause(field, root.searchText)
            if (!where)
                return console.warn("The web map's search field is no field name:", field)
            const subLayer = root.findSubLayer(layer, settings.subLayer)
            const url = subLayer ? `${layer.url}/${settings.subLayer}` : JS.ifString(layer.url)
            const shownLayer = root.webMap._layerFor(layer)
            const popupInfo = JS.lookUp(subLayer, "popupInfo") || JS.describedPopup(layer.popupInfo, JS.fieldsOf(shownLayer))
            const query = { where, maxFeatures: 10 }

            root.webMap.debug(`Starting search ${url.split("?")[0]} ${JSON.stringify(query)}`)
            ++root.tasksCount
            const choice = JS.choiceOf(layer, shownLayer)
            queries.run(root.webMap, url, popupInfo, choice, query, (result, popup) => {
                root.webMap.debug(`QueryComplete: displayNameField ${result.displayFieldName} ${result.graphics.length} ${where}`)
                addFound(Array.from(result.graphics).map(graphic => entry(
                    index, graphic.attributeValue(field), JS.shapeOf(graphic),
                    popup ? { feature: JS.featureOf(graphic), popupInfo: popup } : { feature: JS.featureOf(graphic) })))
                --root.tasksCount
            }, error => {
                console.log("QueryError: ", error.message)
                layersError = error.message || error.details
                --root.tasksCount
            })
        }

        function placeSuggestion(locations) {
            const geometryOf = location => JS.lookUp(location, "feature", "geometry") || null
            for (let i = 0; i < results.count; ++i) {
                const { category, info } = results.get(i)
                if (category !== root.categorySuggestions || !info || info.magicKey !== magicKey)
                    continue
                if (info.isCollection) {
                    for (const location of locations)
                        results.insert(i + 1, entry(category, location.name, geometryOf(location)))
                    results.remove(i)
                } else {
                    results.setProperty(i, "geometry", geometryOf(locations[0]))
                }
                return root.resultUpdated(i)
            }
        }
    }

    SuggestionsTask {
        id: suggestions
        url: root.geocodeServerUrl
        outputSpatialReference: root.webMap ? root.webMap.spatialReference : null

        onSuggestionsChanged: {
            for (const { text, magicKey, isCollection } of this.suggestions)
                results.append(internal.entry(root.categorySuggestions, text, null, { magicKey, isCollection },
                                              isCollection ? "images/pinCollection_star_grey.png" : ""))
        }
        onLocationsChanged: internal.placeSuggestion(locations)
    }

    ServiceLocator {
        id: locator
        url: root.geocodeServerUrl

        onFindStatusChanged: {
            if (findStatus === Enums.FindStatusInProgress || !placeLookup.end())
                return
            if (findStatus === Enums.FindStatusCompleted)
                internal.addFound(Array.from(findResults).map(
                    place => internal.entry(root.categoryPlaces, place.address, place.location.json)))
            else if (findStatus === Enums.FindStatusErrored)
                internal.missPlaces(findError)
            else
                console.warn("Unhandled findStatus", findStatus)
            --root.tasksCount
        }
    }
}
